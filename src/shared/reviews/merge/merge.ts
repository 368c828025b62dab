// The author and her editor have both changed a passage: the editor's changes, made in her words.

import type { Span } from '../text/align'
import {
  type Atom,
  atomsOf,
  bareWord,
  isOpened,
  isSign,
  paragraphSpans,
  sentenceSpans,
  sentencesOf,
  startsSentence,
  touchesWord,
} from '../text/atoms'
import {
  areParted,
  besideTaken,
  type Gap,
  gapsBetween,
  heirsOf,
  heirsOfWords,
  NONE,
  withChangedWords,
  withSigned,
  withStops,
} from '../text/heirs'
import { lcsPairs } from '../text/lcs'
import { linesOf, PARAGRAPH_BREAK } from '../text/lines'
import { isLong, isTelling } from '../text/phrases'
import { jointsAround, startsWithAnd } from '../text/series'
import { meetInWord } from '../text/words'
import { cutByBoth, withoutAtoms } from './cutByBoth'
import { placeOfBreak, placeOfNew, startOfWord, type Versions } from './newPlaces'
import { inHerOrder } from './sentenceChanges'

/** Quotation marks, brackets and asterisks, but no apostrophes. */
const PAIRED_MARKS = /["“”„«»()[\]*]|(?<!\p{L})['‘’]|['’](?!\p{L})/gu
/** Whether one of them opens or closes nothing. */
export const lacksMark = (text: string) => (text.match(PAIRED_MARKS) ?? []).length % 2 === 1

const followsWord = (atom?: Atom) => !!atom && isSign(atom) && (atom.lead === '' || /^[-–—]/.test(atom.text))

const textOf = (atoms: readonly Atom[]) => atoms.map(({ lead, text }) => lead + text).join('')

/** What is made of the author's words. */
interface Merge extends Versions {
  /** The heirs, with those of which she has changed only the sign behind them. */
  signed: readonly number[]
  /** The heirs of the words that the editor has left, too. */
  common: readonly number[]
  /** Whether she has written what stands at this place. */
  isNew: (place: number) => boolean
  /** For each atom of `wanted`, the one that she has written herself. */
  hers: readonly number[]
  /** Whether a word stands where she has put it, and not where he had it. */
  isElsewhere: (word: string) => boolean
  /** The telling words that he takes out in one place and puts in at another. */
  moved: ReadonlySet<string>
  removed: Set<number>
  /** New ones, by the index of the atom before which they go. */
  added: Map<number, Atom[]>
  /** What she has taken out, too, or has parted, must not come back elsewhere. */
  taken: Set<string>
  brought: Atom[]
}

/**
 * What both sides have made of what was `sent`: `own` the author, and `wished` the editor. All are paragraphs. Undefined when
 * she has changed words that the editor changes, or has taken out those to which his belong.
 */
export function merged(
  sent: readonly string[],
  wished: readonly string[],
  own: readonly string[],
  elsewhere: (word: string) => boolean = () => false,
): string[] | undefined {
  if (own.join('\n') === wished.join('\n')) return [...own]

  const [find, wanted] = inHerOrder(sent, wished, own)
  const [all, r, t] = [atomsOf(find), atomsOf(wanted), atomsOf(own)]
  const left = withSigned(all, r, withStops(all, r, heirsOf(find, wanted, true)))
  const hers = besideTaken(all, t, heirsOf(find, own, true), (at) => left[at - 1] === NONE && left[at] === NONE)
  // His comma would follow a word that she has taken out.
  const his = besideTaken(all, r, left, (at) => hers[at - 1] === NONE && hers[at] !== NONE && all[at]?.text === ',')
  if (!everyLineIsLeft(all, hers, left)) return undefined

  const inherited = new Set(hers)
  const others = new Set(t.flatMap((atom, index) => (inherited.has(index) ? [] : bareWord(atom))))
  const isElsewhere = (word: string) => isTelling(word) && (others.has(word) || elsewhere(word))
  const cut = cutByBoth(all, gapsBetween(his, r.length), gapsBetween(hers, t.length), isElsewhere)
  const f = withoutAtoms(all, cut)
  const [heirs, kept] = [hers, his].map((places) => places.filter((_, k) => !cut.has(k))) as [number[], number[]]
  // A quotation mark that opens is not one that closes.
  const isOther = (heir: number, k: number) => isSign(r[k]) && touchesWord(t, heir) !== touchesWord(r, k)
  const stays = new Set(kept)
  const came = new Set(r.flatMap((atom, k) => (isTelling(bareWord(atom)) && !stays.has(k) ? bareWord(atom) : [])))
  const merge: Merge = {
    find: f,
    wanted: r,
    own: t,
    heirs,
    changed: withChangedWords(f, t, heirs),
    signed: withSigned(f, t, heirs, true),
    common: heirs.map((heir, k) => (kept[k] === NONE || isSign(f[k]) ? NONE : heir)),
    isNew: (place) => !inherited.has(place),
    hers: heirsOf(small(wanted), small(own)).map((heir, k) => (inherited.has(heir) || isOther(heir, k) ? NONE : heir)),
    isElsewhere,
    moved: new Set(f.flatMap((atom, k) => (kept[k] === NONE && came.has(bareWord(atom)) ? bareWord(atom) : []))),
    removed: new Set(),
    added: new Map(),
    taken: new Set(all.flatMap((atom, k) => (cut.has(k) ? bareWord(atom) : []))),
    brought: [],
  }
  const { taken, brought } = merge
  const gaps = gapsBetween(kept, r.length)
  if (gaps.some((gap, k) => isMixed(merge, gap, gaps[k + 1])) || !gaps.every((gap) => make(merge, gap)))
    return undefined
  if (brought.some((atom) => isTelling(bareWord(atom)) && taken.has(bareWord(atom)))) return undefined
  if (!followKept(merge, kept)) return undefined
  const lines = paragraphsOf(merge)
  const [isOpen, ...wereOpen] = [lines, wanted, own].map((side) => lacksMark(side.join('\n')))
  if (isOpen && !wereOpen.includes(true)) return undefined
  // Each of them may have put a sign there.
  const isKnown = (signs: string) => [...wanted, ...own].some((line) => line.includes(signs))
  return lines.every((line) => (line.match(/[,;:.!?…—–]{2,}/g) ?? []).every(isKnown)) ? lines : undefined
}

/** What begins a sentence for one of them may be within one for the other. */
const small = (lines: readonly string[]) => lines.map((line) => line.toLowerCase())

/** Whether she has taken out the words between two of his changes, and so both have rewritten one clause. */
function isMixed({ find, heirs, changed }: Merge, { gone: [start, end] }: Gap, next?: Gap): boolean {
  const between = find.slice(end, next?.gone[0])
  if (!next || between.every(isSign) || changed.slice(end, next.gone[0]).some((place) => place >= 0)) return false
  return heirs.slice(start, next.gone[1]).some((heir) => heir >= 0)
}

/** Whether both have written the same there, each in another way. "And so he" and "then he" lead to one word. */
function isSaidTwice({ wanted, own, heirs, common, isNew }: Merge, { gone, came }: Gap): boolean {
  const words = wanted.slice(...came).flatMap((atom) => (isSign(atom) ? [] : bareWord(atom)))
  // A paragraph may say again what the one before it says.
  if (words.length === 0 || wanted[came[0]]?.first) return false
  const isSentence = startsSentence(wanted, came[0])
  const hersBetween = (places: readonly number[]) => {
    let [place, end] = stretchBetween(places, gone, own)
    return sentencesOf(own.slice(place, end)).flatMap((sentence, k) => {
      const hers = sentence.flatMap((atom) => (isNew(place++) ? bareWord(atom) : []))
      // Another sentence of hers may have a word that he adds to this one, such as "again".
      const said = hers.filter(isTelling)
      const isOther = k > 0 && !isSentence && said.filter((word) => words.includes(word)).length < said.length / 2
      return isOther ? [] : hers
    })
  }
  const [telling, beside] = [words.filter(isTelling), hersBetween(heirs)]
  const [his, hers] = telling.length > 0 ? [telling, hersBetween(common)] : [words, beside]
  const again = his.filter((word) => hers.includes(word))
  return words.at(-1) === beside.at(-1) || again.length >= his.length / 2
}

/** What stands between those of these places that are next to a change. */
function stretchBetween(places: readonly number[], [start, end]: Span, own: readonly Atom[]): Span {
  let [before, after] = [start - 1, end]
  while (places[before] === NONE) before--
  while (places[after] === NONE) after++
  return [(places[before] ?? NONE) + 1, places[after] ?? own.length]
}

/** Words that need the next one. */
const DEGREE =
  /^(?:very|too|so|quite|rather|fairly|really|much|more|most|less|least|almost|nearly|hardly|extremely|terribly|sehr|zu|ganz|ziemlich|très|trop|assez|plus|muy|molto|troppo|heel|erg|zeer)$/i

/** Whether she has gone on with words that he takes away from before hers: "cold and damp" in "a cold cellar". */
function isPartedFrom({ find, wanted, own, heirs, isNew, moved }: Merge, { gone: [start, end], came }: Gap): boolean {
  const [gone, words] = [find.slice(start, end), wanted.slice(...came).map(bareWord)]
  const [first, place] = [heirs[start] ?? NONE, (heirs[end - 1] ?? NONE) + 1]
  const led = isNew(first - 1) ? own[first - 1] : undefined
  const isCut = gone.length === 1 && words.length === 0
  // "Very" goes with "quickly", and "both" or "fresh" with the "milk" of "milk and honey".
  const isFirst = words.length === 0 && startsWithAnd(gone.slice(1).at(-1)?.text ?? '')
  const belongs = ({ text }: Atom) => DEGREE.test(text) || moved.has(gone.map(bareWord).join())
  if (led && !isSign(led) && (isFirst ? isTelling(bareWord(led)) : isCut && belongs(led))) return true
  // Of "cold and damp and dark", "cold and dark" is left.
  const isAlike = [own[place], gone[0]].every((atom) => startsWithAnd(atom?.text ?? ''))
  // A comma parts hers from them, but not where he joins them to a speech.
  const isJoined = !isSign(own[place]) || lacksMark(gone.map(({ text }) => text).join(' '))
  const isEnd = isSign(find[end]) || startsWithAnd(find[end]?.text ?? '')
  const goesOn = isEnd && isNew(place) && isJoined && !isAlike && !startsSentence(own, place)
  const isMoved = start === end && words.some((word) => moved.has(word))
  return goesOn && (isMoved || (words.length === 0 && end > start + 1))
}

/** Whether both have put a small word between the same two, as "a man" and "an old man" for "man". */
function areRivals({ find, wanted, own, heirs }: Merge, { gone: [start, end], came }: Gap): boolean {
  const [before, after] = [heirs[start - 1] ?? NONE, heirs[end] ?? NONE]
  if (start < end || before < 0 || after <= before + 1 || isSign(find[end]) || startsSentence(find, end)) return false
  return [wanted[came[0]], own[before + 1]].every((atom) => atom && !isSign(atom) && !isTelling(bareWord(atom)))
}

/** Whether he puts an “and” for other words behind one that she has taken out: of “cold, dark, empty”, “and empty” would stay. */
function joinsTaken({ find, wanted, changed }: Merge, { gone: [start, end], came: [place] }: Gap): boolean {
  const last = find.slice(0, start).findLastIndex((atom) => !isSign(atom))
  return start < end && startsWithAnd(wanted[place]?.text ?? '') && changed[last] === NONE
}

/** Returns false when she has changed the same words, or taken out those to which his belong. */
function make(merge: Merge, gap: Gap): boolean {
  const begun = stretchMade(merge, gap)
  if (begun?.length !== 0 && joinsTaken(merge, gap)) return false
  if (begun) return finish(merge, gap, begun)
  if (addBesideSame(merge, gap)) return true
  if (areRivals(merge, gap) || isSaidTwice(merge, gap) || isPartedFrom(merge, gap)) return false
  if (gap.gone[0] === gap.gone[1]) return add(merge, gap)
  const places = merge.signed.slice(...gap.gone)
  const [start = NONE] = places
  const isTogether = start >= 0 && places.every((place, k) => place === start + k)
  return isTogether ? change(merge, gap, places) : isTakenOut(merge, gap)
}

/** Makes what is left of a change that she has made herself, in this stretch of hers. */
function finish(merge: Merge, { gone, came }: Gap, stretch: readonly number[]): boolean {
  const { find, wanted, heirs, changed, hers, taken, brought } = merge
  const words = wanted.slice(...came)
  // His last word leads to one that she has taken out or elsewhere.
  const leadsOn = stretch.length > 0 && !isSign(find[gone[1]]) && !startsSentence(wanted, came[1])
  if (leadsOn && changed[gone[1]] === NONE) return false
  const stays = new Set(words.map(bareWord))
  const left = find.slice(...gone).filter((_, k) => heirs[gone[0] + k] === NONE)
  const out = left.map(bareWord).filter((word) => !stays.has(word))
  if (out.some(merge.isElsewhere)) return false
  for (const word of out) taken.add(word)
  if (stretch.length > 0) replaceWords(merge, stretch, words)
  brought.push(...words.filter((_, k) => hers[came[0] + k] === NONE))
  return true
}

/**
 * Where both have added some sentence and gone on, each in another way: puts in only what she has not. An editor may have
 * got hers with an earlier return.
 */
function addBesideSame(merge: Merge, { gone, came }: Gap): boolean {
  const { wanted, own, heirs, brought } = merge
  const partsLine = wanted[came[1]]?.first === false && wanted.slice(...came).some(({ first }) => first)
  if (gone[0] < gone[1] || (heirs[gone[0] - 1] ?? NONE) === NONE || partsLine) return false
  const stretch = stretchBetween(heirs, gone, own)
  const [his, hers] = [wanted.slice(...came), own.slice(...stretch)].map(sentencesOf) as [Atom[][], Atom[][]]
  const said = (sentence: Atom[]) => sentence.map(({ first, key }) => (first ? PARAGRAPH_BREAK : '') + key).join(' ')
  const pairs = lcsPairs(his.map(said), hers.map(said))
  // Both may have written “Yes.”, each in an exchange of their own. Then only what both begin with is the same.
  const isTold = pairs.some(([k]) => isLong(said(his[k] ?? [])))
  const same = new Map(pairs.filter(([k, there], index) => isTold || (k === index && there === index)))
  // A paragraph that begins otherwise than hers is one of his own.
  const startOf = (k: number) => his.slice(0, k + 1).findLastIndex(([atom]) => atom?.first)
  const isTorn = [...same.keys()].some((k) => startOf(k) >= 0 && !same.has(startOf(k)))
  const [firstSame] = same.values()
  if (firstSame === undefined || isTorn) return false
  const placeOf = (sentence: number) => stretch[0] + hers.slice(0, sentence).flat().length
  let place = placeOf(firstSame)
  for (const [k, words] of his.entries()) {
    const there = same.get(k)
    if (there !== undefined) {
      place = placeOf(there + 1)
      continue
    }
    // A paragraph of his goes behind hers.
    while (words[0]?.first && own[place]?.first === false) place++
    put(merge, place, words)
    brought.push(...words)
  }
  return true
}

/** Puts in words where the editor has taken none out. */
function add(merge: Merge, gap: Gap): boolean {
  const { find, heirs } = merge
  const words = merge.wanted.slice(...gap.came)
  // A thing before the last of several, which she has taken out with its "and", would come behind hers.
  const next = find[gap.gone[0]]?.text === ',' ? gap.gone[0] + 1 : gap.gone[0]
  if (words[0]?.text === ',' && startsWithAnd(find[next]?.text ?? '') && heirs[next] === NONE) return false
  if (isBesideMoved(merge, gap)) return false
  const place = placeOfNew(merge, gap, words)
  if (place === undefined || !fitsHerCut(merge, gap.gone[0], words, place)) return false
  put(merge, place, words)
  merge.brought.push(...words)
  return true
}

/** Whether she has the sentences elsewhere beside which he adds one: those that stand here are not what she has made of them. */
function isBesideMoved({ find, wanted, heirs, isElsewhere }: Merge, { gone: [at], came: [start, end] }: Gap): boolean {
  if (!startsSentence(find, at) || !startsSentence(wanted, start) || !startsSentence(wanted, end)) return false
  const isMoved = ([from, to]: Span) => {
    const telling = [...find.keys()].slice(from, to).filter((k) => isTelling(bareWord(find[k] as Atom)))
    return telling.length > 0 && telling.every((k) => heirs[k] === NONE && isElsewhere(bareWord(find[k] as Atom)))
  }
  // Not those of the next paragraph, or of the one before.
  const beside = sentenceSpans(find).filter(
    ([from, to]) => (to === at && !wanted[start]?.first) || (from === at && wanted[end]?.first === false),
  )
  return beside.length > 0 && beside.every(isMoved)
}

/**
 * Whether they fit beside words that she has cut, or replaced by fewer. That is asked as if he had cut, and she had added
 * these: of “long and mournful”, the “and” then goes along with “mournful”.
 */
function fitsHerCut({ find, own, heirs }: Merge, at: number, words: readonly Atom[], place: number): boolean {
  const isThere = ({ gone: [from, to], came }: Gap) => from <= at && at <= to && came[1] - came[0] < to - from
  const gap = gapsBetween(heirs, own.length).find(isThere)
  if (!gap || startsSentence(find, at) || place < gap.came[0] || place > gap.came[1]) return true
  const { gone, came } = gap
  let [start, end] = gone
  while (!startsSentence(find, start)) start--
  while (!startsSentence(find, end)) end++
  const [before, after] = [find.slice(start, gone[0]), find.slice(gone[1], end)]
  const [sent, without, added, both] = [
    find.slice(start, end),
    [...before, ...own.slice(...came), ...after],
    [...find.slice(start, at), ...words, ...find.slice(at, end)],
    [...before, ...own.slice(came[0], place), ...words, ...own.slice(place, came[1]), ...after],
  ].map((atoms) => linesOf(textOf(atoms))) as [string[], string[], string[], string[]]
  return merged(sent, without, added)?.join() === both.join()
}

/** How many sentences begin there. */
const countStarts = (atoms: readonly Atom[], [start, end]: Span) =>
  atoms.slice(start, end).filter((_, k) => startsSentence(atoms, start + k)).length

/** Takes out words that she has left at these places, or replaces them. */
function change(merge: Merge, { gone, came }: Gap, places: readonly number[]): boolean {
  const { find, wanted, own, heirs, changed, isNew, taken, brought } = merge
  const [old, words] = [find.slice(...gone), wanted.slice(...came)]
  if (old.some(({ key }, k) => key !== own[places[k] ?? NONE]?.key)) return false
  const next = (places.at(-1) ?? 0) + 1
  // He joins or parts two sentences between which she has written or put a paragraph break.
  const joinsOrParts = startsSentence(find, gone[1]) !== startsSentence(wanted, came[1])
  if (joinsOrParts && (changed[gone[1]] !== next || own[next]?.first !== find[gone[1]]?.first)) return false
  const [before, start] = [heirs[gone[0] - 1] ?? NONE, places[0] ?? 0]
  // She has put brackets, quotation marks or dashes around them, which would part nothing. Commas go along.
  const isHerMark = (place: number) => isNew(place) && isSign(own[place]) && own[place]?.text !== ','
  if (words.length === 0 && [start - 1, next].every(isHerMark)) return false
  const isBehindHers = !startsSentence(find, gone[0]) && countStarts(own, [before + 1, start + 1]) > 0
  if (isBehindHers && countStarts(find, gone) > countStarts(wanted, came)) return false
  if (areParted(find, own, merge.signed, gone)) {
    if (words.length > 0) return false
    for (const atom of old) taken.add(bareWord(atom))
  }
  // Her paragraph begins among them. What would begin it now belongs to the words before.
  const isHead = places.some((place, k) => own[place]?.first && !old[k]?.first)
  if (isHead && followsWord(words[0] ?? own[next])) return false
  // The first word of a paragraph may have gone, and the next one not begin it.
  const endsLine = wanted[came[1]]?.first ?? words.length === 0
  if (!endsLine && old.some(({ first }) => first))
    for (const place of places) own[place] = { ...(own[place] as Atom), first: false }
  if (words.length < old.length) removeJoint(merge, [places[0] ?? 0, next], words, heirs[gone[0] - 1])
  replaceWords(merge, places, words, old[0])
  brought.push(...words)
  return true
}

/** What joins her words to those that go. `last` is where the word before those is now. */
function removeJoint({ own, isNew, removed }: Merge, [start, end]: Span, words: readonly Atom[], last = NONE): void {
  let [from, to] = [start, end]
  while (from > 0 && isNew(from - 1) && !own[from]?.first) from--
  while (to < own.length && isNew(to) && !own[to]?.first) to++
  const [ahead, after] = jointsAround({
    // She may have put her comma for an "and".
    before: last === from - 1 ? textOf(own.slice(from - 1, from)) : '',
    ahead: textOf(own.slice(from, start)),
    gone: textOf(own.slice(start, end)),
    insert: textOf(words),
    after: textOf(own.slice(end, to)),
    behind: own[to]?.first ? '' : textOf(own.slice(to, to + 1)),
  })
  if (ahead) removed.add(start - 1)
  if (after) removed.add(end)
}

/** Whether she has taken out what the editor takes out, and he puts nothing there. */
function isTakenOut({ find, own, heirs, taken, isElsewhere }: Merge, { gone, came }: Gap): boolean {
  const hers = gapsBetween(heirs, own.length).find(({ gone: [start, end] }) => start <= gone[0] && gone[1] <= end)
  // Where she took out no others, her words there are what she has made of these.
  const isReplaced = hers && hers.came[0] < hers.came[1] && hers.gone[0] === gone[0] && hers.gone[1] === gone[1]
  if (!hers || isReplaced || came[0] < came[1]) return false
  for (const atom of find.slice(...gone)) taken.add(bareWord(atom))
  // With the words on both sides: "had had" says little of where the sentence is.
  const around = find.slice(Math.max(0, gone[0] - 1), gone[1] + 1).map(bareWord)
  return !around.some(isElsewhere)
}

/**
 * Gives the author's words the punctuation that the editor gave the ones he kept, and his paragraph breaks before them.
 * Returns false when she has changed those, too.
 */
function followKept(versions: Versions, kept: readonly number[]): boolean {
  const { find, wanted, own, changed } = versions
  /** The kept word before. */
  let last = NONE
  for (const [index, next] of kept.entries()) {
    const [was, is] = [find[index], wanted[next]]
    if (!was || !is) continue
    const [before, isNextTo] = [changed[last] ?? 0, next === (kept[last] ?? NONE) + 1]
    // Where only the words at the start of a paragraph went, the next one begins it now.
    const breaks = was.first !== is.first && !(is.first && isNextTo && isParted(find, last, index))
    const place = changed[index] ?? NONE
    const now = own[place]
    const isBeside = now?.first === false && changed[index - 1] === place - 1 && place - before === index - last
    last = index
    const opensNow = !isNextTo && isOpened(wanted, next)
    const joins = !opensNow && was.first === is.first && touchesWord(find, index) !== touchesWord(wanted, next)
    // A dash that joins two words cannot go where she has parted them.
    if (joins && !isBeside) return false
    if (was.text !== is.text || joins || opensNow) {
      const text = now && textOfBoth(was.text, is.text, now.text)
      if (!now || text === undefined) return false
      own[place] = { ...now, text, lead: opensNow && !breaks ? '' : now.lead }
    }
    if (!breaks && !joins) continue
    const start = !breaks ? place : is.first ? placeOfBreak(versions, index) : startOfWord(own, place)
    const head = own[start ?? NONE]
    if (start === undefined || !head) return false
    // She has joined this line to another than the editor has.
    if (breaks && !is.first && !head.first && isParted(own, before, place)) return false
    own[start] = { ...head, lead: is.lead, first: is.first }
  }
  return true
}

/** One side may have other quotation marks. Undefined when both have changed the same. */
function textOfBoth(was: string, is: string, now: string): string | undefined {
  if (was === is) return now
  return now === was || now === is ? is : undefined
}

const isParted = (atoms: readonly Atom[], before: number, at: number) =>
  atoms.slice(before + 1, at + 1).some(({ first }) => first)

/** A line that is only quoted tells which of several like ones beside it is meant. */
function everyLineIsLeft(atoms: readonly Atom[], hers: readonly number[], his: readonly number[]): boolean {
  const isIn = (heirs: readonly number[], line: [number, number]) =>
    heirsOfWords(atoms.slice(...line), heirs.slice(...line)).some((heir) => heir >= 0)
  return paragraphSpans(atoms).every((line) => isIn(hers, line) || !isIn(his, line))
}

/**
 * Where she has made the editor's change already: the places of her words that his take, none when she has all of his. She
 * may have made it as it was before he went on, and then has only his words there and those that he replaces. Undefined
 * when she has not made it.
 */
function stretchMade({ own, wanted, heirs, hers }: Merge, { gone, came }: Gap): number[] | undefined {
  const words = wanted.slice(...came)
  const [start, end] = stretchBetween(heirs, gone, own)
  const standing = new Set(hers.slice(...came).filter((place) => place >= 0))
  const left = new Set(heirs.slice(...gone).filter((heir) => heir >= 0))
  if (standing.size === 0 || [...standing].some((place) => place < start || place >= end)) return undefined
  const beginsAlike = own[Math.min(...standing)]?.first === words[0]?.first
  if (standing.size === words.length && left.size === 0) return beginsAlike ? [] : undefined
  const stretch = [...own.keys()].slice(start, end)
  const isHis = stretch.every((place) => standing.has(place) || left.has(place))
  const isInLine = [...words.slice(1), ...own.slice(start + 1, end)].every(({ first }) => !first)
  return isHis && isInLine && own[start]?.first === words[0]?.first ? stretch : undefined
}

/** `was` is what the first of the words replaces for the editor. Where it stood as his does, his stands as hers. */
function replaceWords(merge: Merge, places: readonly number[], words: Atom[], was?: Atom): void {
  for (const place of places) merge.removed.add(place)
  const [start = 0] = places
  const [head, now] = [words[0], merge.own[start]]
  if (!head || !now) return
  const inPlace =
    head.first === was?.first && head.lead === was.lead ? { ...head, lead: now.lead, first: now.first } : head
  put(merge, start, [inPlace, ...words.slice(1)])
}

function put({ added }: Merge, at: number, atoms: Atom[]): void {
  added.set(at, [...(added.get(at) ?? []), ...atoms])
}

function paragraphsOf({ own, removed, added }: Merge): string[] {
  const parts: string[] = []
  // Where the first words of a paragraph go, the next ones begin it.
  let startsLine = false
  for (let index = 0; index <= own.length; index++) {
    const atom = own[index]
    const isRemoved = removed.has(index)
    for (const { text, lead } of [...(added.get(index) ?? []), ...(atom && !isRemoved ? [atom] : [])]) {
      // The two sides' words may meet where neither had a space.
      const partsWords = !lead && meetInWord(parts.at(-1) ?? '', text)
      parts.push(startsLine ? PARAGRAPH_BREAK : partsWords ? ' ' : lead, text)
      startsLine = false
    }
    if (isRemoved && !added.has(index)) startsLine ||= atom?.first === true
  }
  return linesOf(parts.join(''))
}
