// The author and her editor have both changed a passage: the editor's changes, made in her words.

import { PARAGRAPH_BREAK, type Span } from './align'
import {
  type Atom,
  areParted,
  atomsOf,
  bareWord,
  type Gap,
  gapsBetween,
  heirsOf,
  heirsOfWords,
  isSign,
  isStop,
  NONE,
  withChangedWords,
  withSigned,
  withStops,
} from './heirs'
import { isTelling } from './moves'
import { endsSentence } from './sentenceGaps'
import { linesOf } from './suggestionEdits'

/** The author's atoms, and what the editor's changes make of them. */
interface Draft {
  atoms: Atom[]
  removed: Set<number>
  /** New ones, by the index of the atom before which they go. */
  added: Map<number, Atom[]>
}

function put({ added }: Draft, at: number, atoms: Atom[]): void {
  added.set(at, [...(added.get(at) ?? []), ...atoms])
}

/**
 * What both sides have made of `find`: `own` the author, and `wanted` the editor. All are paragraphs. Undefined when she
 * has changed words that the editor changes, or has taken out those to which his belong.
 */
export function merged(
  find: readonly string[],
  wanted: readonly string[],
  own: readonly string[],
  elsewhere: (word: string) => boolean = () => false,
): string[] | undefined {
  const [f, r, t] = [atomsOf(find), atomsOf(wanted), atomsOf(own)]
  const kept = withSigned(f, r, withStops(f, r, heirsOf(find, wanted)))
  const heirs = withStops(f, t, heirsOf(find, own))
  if (!everyLineIsLeft(f, heirs)) return undefined

  const draft: Draft = { atoms: t, removed: new Set(), added: new Map() }
  const inherited = new Set(heirs)
  // A quotation mark that opens is not one that closes.
  const isOther = (heir: number, k: number) => isSign(r[k]) && touchesWord(t, heir) !== touchesWord(r, k)
  const made = heirsOf(wanted, own).map((heir, k) => (inherited.has(heir) || isOther(heir, k) ? NONE : heir))
  const others = new Set(t.flatMap((atom, index) => (inherited.has(index) ? [] : bareWord(atom))))
  const isElsewhere = (word: string) => isTelling(word) && (others.has(word) || elsewhere(word))
  /** What she has taken out, too, or has parted, must not come back elsewhere. */
  const taken = new Set<string>()
  const brought: Atom[] = []
  const beside = withChangedWords(f, t, heirs, true)
  const changed = withChangedWords(f, t, heirs)
  const signed = withSigned(f, t, heirs, true)
  const ownGaps = gapsBetween(heirs, t.length)

  /** Returns false when she has changed the same words, or taken out those to which his belong. */
  function make({ gone, came }: Gap): boolean {
    const [old, words] = [f.slice(...gone), r.slice(...came)]
    const [places, ownMade] = [heirs.slice(...gone), made.slice(...came)]
    const part = words.length > 0 ? stretchMade(t, words, ownMade, heirs, gone) : undefined
    if (part) {
      const stays = new Set(words.map(bareWord))
      const left = old.filter((_, k) => places[k] === NONE).map(bareWord)
      const out = left.filter((word) => !stays.has(word))
      if (out.some(isElsewhere)) return false
      for (const word of out) taken.add(word)
      if (part.length > 0) replaceWords(draft, part, words)
      brought.push(...words.filter((_, k) => ownMade[k] === NONE))
      return true
    }
    if (old.length === 0) {
      const beginsNext = startsSentence(f, gone[0]) && startsSentence(r, came[0]) && !startsSentence(r, came[1])
      const place = beginsNext
        ? startOfSentence(f, t, changed, gone[0], words)
        : words[0]?.first
          ? placeOfLine(f, t, f[gone[0]]?.first === false ? heirs : beside, gone[0], r[came[1]]?.first ?? true)
          : opensNext(r, came)
            ? startOfWord(t, changed[gone[0]])
            : placeBeside(f, t, heirs, changed, gone[0], words)
      if (place === undefined) return false
      put(draft, place, words)
      brought.push(...words)
      return true
    }
    const standing = signed.slice(...gone)
    if (standing.every((place, k) => place >= 0 && place === (standing[0] ?? 0) + k)) {
      if (old.some(({ key }, k) => key !== t[standing[k] ?? NONE]?.key)) return false
      // She has gone on with a sentence that he ends.
      const isContinued = isStop(f[gone[1]]) && !inherited.has((standing.at(-1) ?? 0) + 1)
      if (isContinued && words.some(isStop)) return false
      // He makes one sentence of two between which she has written or put a paragraph break.
      const next = (standing.at(-1) ?? 0) + 1
      const joinsNext = startsSentence(f, gone[1]) && !startsSentence(r, came[1])
      if (joinsNext && (changed[gone[1]] !== next || t[next]?.first !== f[gone[1]]?.first)) return false
      const isParted = areParted(f, t, signed, gone)
      if (isParted && words.length > 0) return false
      if (isParted) for (const atom of old) taken.add(bareWord(atom))
      // The first word of a paragraph may have gone, and the next one not begin it.
      const endsLine = r[came[1]]?.first ?? words.length === 0
      if (!endsLine && old.some(({ first }) => first))
        for (const place of standing) t[place] = { ...(t[place] as Atom), first: false }
      replaceWords(draft, standing, words, old[0])
      brought.push(...words)
      return true
    }
    /** Her own change that took them out. Where it took no others, her words there are what she has made of them. */
    const own = ownGaps.find(({ gone: [start, end] }) => start <= gone[0] && gone[1] <= end)
    const isReplaced = own && own.came[0] < own.came[1] && own.gone[1] - own.gone[0] === old.length
    if (!own || isReplaced || words.length > 0) return false
    for (const atom of old) taken.add(bareWord(atom))
    // With the words on both sides: "had had" says little of where the sentence is.
    const around = f.slice(Math.max(0, gone[0] - 1), gone[1] + 1).map(bareWord)
    return !around.some(isElsewhere)
  }
  if (!gapsBetween(kept, r.length).every(make)) return undefined
  if (brought.some((atom) => isTelling(bareWord(atom)) && taken.has(bareWord(atom)))) return undefined
  if (!followKept(f, r, t, kept, withChangedWords(f, t, heirs))) return undefined
  const lines = paragraphsOf(draft)
  // Each of them may have put a sign there.
  const isKnown = (signs: string) => [...wanted, ...own].some((line) => line.includes(signs))
  return lines.every((line) => (line.match(/[,;:.!?…—–]{2,}/g) ?? []).every(isKnown)) ? lines : undefined
}

/**
 * Gives the author's words the punctuation that the editor gave the ones he kept, and his paragraph breaks before them.
 * Returns false when she has changed those, too.
 */
function followKept(
  find: Atom[],
  wanted: Atom[],
  own: Atom[],
  kept: readonly number[],
  heirs: readonly number[],
): boolean {
  /** The kept word before. */
  let last = NONE
  for (const [index, next] of kept.entries()) {
    const [was, is] = [find[index], wanted[next]]
    if (!was || !is) continue
    const [before, isNextTo] = [heirs[last] ?? 0, next === (kept[last] ?? NONE) + 1]
    // Where only the words at the start of a paragraph went, the next one begins it now.
    const breaks = was.first !== is.first && !(is.first && isNextTo && isParted(find, last, index))
    const place = heirs[index] ?? NONE
    const now = own[place]
    const isBeside = now?.first === false && heirs[index - 1] === place - 1 && place - before === index - last
    last = index
    const isOpened = !isNextTo && opensNext(wanted, [next - 1, next])
    const joins = !isOpened && was.first === is.first && touchesWord(find, index) !== touchesWord(wanted, next)
    // A dash that joins two words cannot go where she has parted them.
    if (joins && !isBeside) return false
    if (was.text !== is.text || joins || isOpened) {
      const text = now && textOfBoth(was.text, is.text, now.text)
      if (!now || text === undefined) return false
      own[place] = { ...now, text, lead: isOpened && !breaks ? '' : now.lead }
    }
    if (!breaks && !joins) continue
    const start = breaks && is.first ? placeOfBreak(find, own, heirs, index) : startOfWord(own, place)
    const head = own[start ?? NONE]
    if (start === undefined || !head) return false
    // She has joined this line to another than the editor has.
    if (breaks && !is.first && !head.first && isParted(own, before, place)) return false
    own[start] = { ...head, lead: is.lead, first: is.first }
  }
  return true
}

/**
 * The atom of hers before which a paragraph break goes that the editor has put before the atom `at` of `find`. Where that
 * begins a sentence, hers may have other words there. Undefined when there is no such sentence any more.
 */
function placeOfBreak(find: Atom[], own: Atom[], heirs: readonly number[], at: number): number | undefined {
  const [before, after] = [heirs[at - 1] ?? NONE, startOfWord(own, heirs[at])]
  if (!startsSentence(find, at)) return after
  const isRewritten = before >= 0 && !heirs.includes(before + 1)
  let start = after ?? (isRewritten ? before + 1 : own.length)
  while (start > 0 && !heirs.includes(start - 1) && !startsSentence(own, start)) start--
  return startsSentence(own, start) ? start : undefined
}

/** One side may have other quotation marks. Undefined when both have changed the same. */
function textOfBoth(was: string, is: string, now: string): string | undefined {
  if (was === is) return now
  return now === was || now === is ? is : undefined
}

const OPENING = /^["“‘«„‚([]$/
const CLOSING = /^["”’“»)\]]$/

/** Whether what stands there is a quotation mark or bracket that opens what follows. */
function opensNext(atoms: Atom[], [start, end]: Span): boolean {
  const [mark, next] = [atoms[start], atoms[end]]
  return end === start + 1 && OPENING.test(mark?.text ?? '') && mark?.lead !== '' && next?.lead === ''
}

/** The place of a word, or of the mark that the author has put right before it. */
function startOfWord(own: Atom[], place = NONE): number | undefined {
  if (place < 0) return undefined
  return opensNext(own, [place - 1, place]) ? place - 1 : place
}

/** As the second of two words with a dash between them does. */
const touchesWord = (atoms: Atom[], at: number) => atoms[at]?.lead === ''

const isParted = (atoms: Atom[], before: number, at: number) =>
  atoms.slice(before + 1, at + 1).some(({ first }) => first)

/** A line that is only quoted tells which of several like ones beside it is meant. */
function everyLineIsLeft(atoms: Atom[], heirs: readonly number[]): boolean {
  const starts = [...atoms.keys()].filter((index) => atoms[index]?.first)
  return starts.slice(1).every((end, k) => {
    const line = [starts[k], end] as const
    return heirsOfWords(atoms.slice(...line), heirs.slice(...line)).some((heir) => heir >= 0)
  })
}

/**
 * Where she has made the editor's change already: the places of her words that his take, none when she has all of his. She
 * may have made it as it was before he went on, and then has only his words there and those that he replaces. Undefined
 * when she has not made it.
 */
function stretchMade(
  own: Atom[],
  words: Atom[],
  places: readonly number[],
  heirs: readonly number[],
  [start, end]: Span,
): number[] | undefined {
  const before = heirs.slice(0, start).findLast((heir) => heir >= 0) ?? NONE
  const after = heirs.slice(end).find((heir) => heir >= 0) ?? own.length
  const standing = new Set(places.filter((place) => place >= 0))
  const left = new Set(heirs.slice(start, end).filter((heir) => heir >= 0))
  if (standing.size === 0 || [...standing].some((place) => place <= before || place >= after)) return undefined
  // A full stop alone may be hers by chance.
  if ([...standing].every((place) => isSign(own[place])) && !words.every(isSign)) return undefined
  const beginsAlike = own[Math.min(...standing)]?.first === words[0]?.first
  if (standing.size === words.length && left.size === 0) return beginsAlike ? [] : undefined
  const stretch = [...own.keys()].slice(before + 1, after)
  const isHis = stretch.every((place) => standing.has(place) || left.has(place))
  const isInLine = [...words.slice(1), ...own.slice(before + 2, after)].every(({ first }) => !first)
  return isHis && isInLine && own[before + 1]?.first === words[0]?.first ? stretch : undefined
}

/** `was` is what the first of the words replaces for the editor. Where it stood as his does, his stands as hers. */
function replaceWords(draft: Draft, places: readonly number[], words: Atom[], was?: Atom): void {
  for (const place of places) draft.removed.add(place)
  const [start = 0] = places
  const [head, now] = [words[0], draft.atoms[start]]
  if (!head || !now) return
  const inPlace =
    head.first === was?.first && head.lead === was.lead ? { ...head, lead: now.lead, first: now.first } : head
  put(draft, start, [inPlace, ...words.slice(1)])
}

/** Where words go that begin the sentence `at` for the editor. Where it begins a paragraph of hers, so do they now. */
function startOfSentence(find: Atom[], own: Atom[], places: readonly number[], at: number, words: Atom[]) {
  const start = startOfWord(own, places[at])
  const [next, head] = [own[start ?? NONE], words[0]]
  if (start === undefined || !next || !head || !startsSentence(own, start)) return undefined
  if (head.first === find[at]?.first) words[0] = { ...head, lead: next.lead, first: next.first }
  own[start] = { ...next, lead: ' ', first: false }
  return start
}

/** Whether a sentence starts there, or all ends. */
function startsSentence(atoms: readonly Atom[], at: number): boolean {
  const [atom, before] = [atoms[at], atoms.slice(Math.max(0, at - 3), at)]
  return !atom || atom.first || (atom.lead !== '' && endsSentence(before.map(({ text }) => text).join('')))
}

/**
 * The atom of hers before which the words go that the editor put in before the atom `at` of `find`, when she may have
 * written there, too. `places` are the heirs, with those of words that she has changed. Undefined when what they belong
 * to has gone.
 */
function placeBeside(
  find: Atom[],
  own: Atom[],
  heirs: readonly number[],
  places: readonly number[],
  at: number,
  words: Atom[],
) {
  const [before, after] = [places[at - 1] ?? NONE, heirs[at] ?? NONE]
  const isSignNext = !find[at] || find[at].first || isSign(find[at])
  const isClause = /^[,;:(—–]/.test(words[0]?.text ?? '') && (isSignNext || isSign(words.at(-1)))
  if (before < 0) {
    const start = find.slice(0, at - 1).findLastIndex((atom) => isStop(atom) || atom.first)
    const last = heirs.slice(0, at).findLast((heir) => heir >= 0) ?? NONE
    // It belongs to the whole sentence, of which she has rewritten the end.
    if (isClause && isStop(find[at]) && heirs.slice(start + 1, at).includes(last) && last >= 0 && after > last + 1)
      return after
    // A comma needs a word before it.
    const isLoose = words[0]?.lead !== '' || !heirs.includes(after - 1)
    return after >= 0 && !isSignNext && !own[after]?.first && isLoose ? after : undefined
  }
  // A sentence is not added to one that goes on.
  if (isStop(find[at - 1]) && !isStop(own[before])) return undefined
  // The word may be there by chance when she has changed those on both sides of it.
  const isFirst = find[at - 1]?.first && heirs[at - 1] === before
  if (!isFirst && !isStop(find[at - 1]) && after !== before + 1 && heirs[at - 2] !== before - 1) return undefined
  // She may have put the sentence in quotation marks.
  const isQuoted = isStop(find[at - 1]) && own[before + 1]?.lead === '' && CLOSING.test(own[before + 1]?.text ?? '')
  if (!isClause) return isQuoted && !heirs.includes(before + 1) ? before + 2 : before + 1
  // She has replaced the words before which it goes.
  if (!isSignNext && after < 0) return before + 1
  // It goes behind all that she has added to the word.
  const next = places.find((place, k) => k >= at && place > before)
  const end = own.findIndex((atom, k) => k > before && (atom.first || isSign(atom) || k === next))
  if (end < 0) return own.length
  return isSignNext && !own[end]?.first && !isSign(own[end]) ? undefined : end
}

/** Whether she has made one paragraph of the two that meet there, and changed neither's sentence. */
function isJoint(find: Atom[], own: Atom[], heirs: readonly number[], at: number): boolean {
  const [before, after] = [heirs[at - 1] ?? NONE, heirs[at] ?? NONE]
  return !!find[at]?.first && before >= 0 && after === before + 1 && !own[after]?.first && isStop(own[before])
}

/** The same for words that begin a paragraph. With `endsLine`, they are whole ones, which must not part hers. */
function placeOfLine(find: Atom[], own: Atom[], heirs: readonly number[], at: number, endsLine: boolean) {
  const after = heirs[at] ?? NONE
  // Where she has joined the two paragraphs that it parts, they are parted again.
  if (endsLine && isJoint(find, own, heirs, at)) {
    own[after] = { ...(own[after] as Atom), lead: PARAGRAPH_BREAK, first: true }
    return after
  }
  if (!endsLine) return after >= 0 && own[after]?.first ? after : undefined
  const line = find.slice(0, at).findLastIndex(({ first }) => first)
  const beside = line < 0 ? NONE : Math.max(...heirsOfWords(find.slice(line, at), heirs.slice(line, at)))
  const next = own.findIndex(({ first }, k) => first && k > beside)
  if (beside >= 0) return next < 0 ? own.length : next
  return after >= 0 ? own.findLastIndex(({ first }, k) => first && k <= after) : undefined
}

function paragraphsOf({ atoms, removed, added }: Draft): string[] {
  const parts: string[] = []
  // Where the first words of a paragraph go, the next ones begin it.
  let startsLine = false
  for (let index = 0; index <= atoms.length; index++) {
    const atom = atoms[index]
    const isRemoved = removed.has(index)
    for (const { text, lead, first } of [...(added.get(index) ?? []), ...(atom && !isRemoved ? [atom] : [])]) {
      // The two sides' words may meet where neither had a space.
      const partsWords = !lead && /[\p{L}\p{N}]$/u.test(parts.at(-1) ?? '') && /^[\p{L}\p{N}]/u.test(text)
      parts.push(startsLine && !first ? PARAGRAPH_BREAK : partsWords ? ' ' : lead, text)
      startsLine = false
    }
    if (isRemoved && !added.has(index)) startsLine ||= atom?.first === true
  }
  return linesOf(parts.join(''))
}
