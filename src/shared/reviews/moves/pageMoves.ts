// Paragraphs that one edit takes out and another brings, on whatever pages.

import { groupBy } from '../../values'
import { merged } from '../merge/merge'
import type { ReviewPage, SuggestedEdit } from '../review'
import { alignedStretches, heirsInPlace, type Span } from '../text/align'
import { isMostLeft, keptShare } from '../text/heirs'
import { commonEnds } from '../text/lcs'
import { BREAK, type Change, linesBrought, linesOf, linesTaken, PARAGRAPH_BREAK, partsBeside } from '../text/lines'
import { bareText, hasMostOf, isLong, phraseSearch, phrasesOf, sharingSearch } from '../text/phrases'
import { SENTENCE_GAP } from '../text/sentenceGaps'
import { partedExchanges } from './exchangedSentences'
import { isNewTitle } from './moves'
import { type PageTexts, rarityInBook, tellsMove } from './tellingPassages'

type PageEdit = Pick<SuggestedEdit, 'page' | 'file' | 'find' | 'replace' | 'style'>

/** A paragraph that an edit takes away or brings. */
interface Line {
  edit: number
  words: string
}

interface Move {
  taken: Line
  brought: Line
}

/** With less of its words, a line is a new one in the place of what goes, and has “went down to the” by chance. */
const LEAST_KEPT = 0.75

/** Fewer phrases than this may be alike by chance. */
const LEAST_PHRASES = 3

/** Of paragraphs, from one edit to another, on whatever page. */
function movesOfParagraphs(edits: readonly PageEdit[]): Move[] {
  const [taken, brought]: [Line[], Line[]] = [[], []]
  for (const [edit, change] of edits.entries()) {
    const { find, replace, style } = change
    if (style !== undefined || isNewTitle(change)) continue
    const [was, now] = [new Set(linesOf(find).map(bareText)), new Set(linesOf(replace).map(bareText))]
    // Also as a part of a paragraph, to which it was joined or from which it was split.
    const [stood, stands] = [phraseSearch(find), phraseSearch(replace)]
    for (const words of was) if (words && !stands(words)) taken.push({ edit, words })
    for (const words of now) if (words && !stood(words)) brought.push({ edit, words })
  }
  const [takers, bringers] = [taken, brought].map((lines) => new Set(lines.map(({ words }) => words)))
  const corrected = correctedMoves(
    taken.filter(({ words }) => !bringers?.has(words)),
    brought.filter(({ words }) => !takers?.has(words)),
  )
  return [...onlyOnce(taken, brought), ...corrected].filter(({ taken, brought }) => taken.edit !== brought.edit)
}

/** Those that one edit takes and one brings. */
function onlyOnce(taken: Line[], brought: Line[]): Move[] {
  const bringers = groupBy(brought, ({ words }) => words)
  return [...groupBy(taken, ({ words }) => words)].flatMap(([words, [first, ...others]]) => {
    const [second, ...more] = bringers.get(words) ?? []
    return second && others.length + more.length === 0 ? { taken: first, brought: second } : []
  })
}

/** The author may since have put one of the two paragraphs on another page. */
const isBetweenPages = (edits: readonly PageEdit[]) => (move: Move) => {
  const [from, to] = [edits[move.taken.edit], edits[move.brought.edit]]
  return from?.page !== to?.page || (!!from?.file && !!to?.file && from.file !== to.file)
}

/** The editor may have corrected what he moved. Each paragraph goes with the one that is most like it. */
function correctedMoves(taken: Line[], brought: Line[]): Move[] {
  const sharing = sharingSearch(brought, ({ words }) => phrasesOf(words))
  return taken.flatMap((line) => {
    const phrases = phrasesOf(line.words)
    const [likest] = [...sharing(phrases)].sort(([, a], [, b]) => b - a)
    if (!likest) return []
    const [other, count] = likest
    const isMove = count >= LEAST_PHRASES && count * 2 >= Math.min(phrases.length, phrasesOf(other.words).length)
    return isMove ? { taken: line, brought: other } : []
  })
}

/** A scene break has no words. */
const keyOf = (line: string) => bareText(line) || line.trim()
/** But for signs and capitals. */
export const haveSameWords = (line: string, other: string) => keyOf(line) === keyOf(other)

/** A paragraph that the editor takes off a page. */
interface Taken {
  page: string
  line: string
}

/**
 * Returns where one of the paragraphs that he has `taken` elsewhere stands among these, be it corrected. Of several that are
 * alike, such as “Yes.”, each comes in its turn. Undefined if it could be another.
 */
export function movedSearch(lines: readonly string[], taken: readonly Taken[]) {
  const takenBy = groupBy(taken, ({ line }) => keyOf(line))
  const standing = groupBy([...lines.keys()], (index) => keyOf(lines[index] ?? ''))
  // One that he took elsewhere as it was is no other one corrected.
  const left = [...standing].flatMap(([key, places]) => (takenBy.has(key) ? [] : places))
  return (one: Taken): number | undefined => {
    const key = keyOf(one.line)
    const alike: readonly Taken[] = takenBy.get(key) ?? []
    const same: readonly number[] = standing.get(key) ?? []
    const inTurn = alike.length === same.length && alike.every(({ page }) => page === one.page)
    if (same.length > 0 || alike.length > 1) return inTurn ? same[alike.indexOf(one)] : undefined
    const [found, second] = left.filter((index) => isMostLeft([one.line], [lines[index] ?? '']))
    return second === undefined ? found : undefined
  }
}

/** What the editor has moved, and may have joined, with what both have corrected. Undefined where that is the same. */
export function inWordsOfBoth(was: string[], his: string, own: readonly string[]): readonly string[] | undefined {
  if (was.join(PARAGRAPH_BREAK) === his) return own
  const whole = was.join(' ')
  const beside = ` ${his} `.split(` ${whole} `)
  // Between other sentences, what she has written there stays with these. He may have got it with an earlier return.
  const isHis = (sentence: string) => beside.join().includes(sentence)
  const isPut = beside.length === 2 && !own.flatMap((line) => line.split(SENTENCE_GAP)).some(isHis)
  const moved = isPut ? whole : his
  // Where she has changed the same signs, hers stay.
  const both = merged(was, linesOf(moved), own) ?? (haveSameWords(moved, whole) ? own : undefined)
  return both && isPut ? linesOf(beside.join(` ${both.join(PARAGRAPH_BREAK)} `)) : both
}

/**
 * Where an edit takes only the first or the last sentences of a paragraph: these, and what the author has made of them if hers
 * is `own` now.
 */
export function endTaken(edit: Change, own?: string): { end: string; own?: string } | undefined {
  const [[line = '', ...more], [left = '', ...others]] = [linesTaken(edit), linesBrought(edit)]
  const [end] = more.length + others.length > 0 ? [] : partsBeside(line, [left])
  if (!end) return undefined
  const parts = line.startsWith(left) ? [left, end] : [end, left]
  const hers = own ? merged([line], parts, linesOf(own)) : undefined
  const made = hers?.length === 2 ? hers[parts.indexOf(end)] : undefined
  // She may have put it behind the rest, or behind the next paragraph.
  return { end, own: made && isMostLeft([end], [made]) ? made : undefined }
}

/** Where the editor has parted what he moved: the lines around this one that have its words, too. */
function partsAround(
  lines: readonly string[],
  at: number,
  was: readonly string[],
  isOther: (at: number) => boolean,
): Span {
  const isOfThem = hasMostOf(was.join('\n'))
  const isPart = (k: number) => !!lines[k] && !isOther(k) && isOfThem(lines[k])
  let [start, end] = [at, at + 1]
  while (isPart(start - 1)) start--
  while (isPart(end)) end++
  return [start, end]
}

/**
 * What an edit brings now of what the `cuts` that wait for it take from other pages: nothing of those that are not made, as
 * their paragraphs are `staying` there, and the others in the words that the author has given them since. Undefined if that
 * is no change, if not every one of those paragraphs can be told, or if nothing else is brought.
 */
export function broughtNow(
  staying: readonly PageEdit[],
  { find, replace }: PageEdit,
  cuts: readonly (PageEdit & Pick<SuggestedEdit, 'rebased'>)[],
): string | undefined {
  const [lines, left] = [replace.split(BREAK), linesOf(find).map(keyOf)]
  const takenBy = cuts.map((cut) => linesTaken(cut).map((line): Taken => ({ page: cut.page, line })))
  const placeOfMoved = movedSearch(lines, takenBy.flat())
  const moved = cuts.flatMap((cut, index) => {
    const taken = takenBy[index] ?? []
    const own = staying.includes(cut) ? [] : linesTaken(cut.rebased ?? cut)
    const heirs = taken.length === 1 ? [[0, own.length] as const] : heirsInPlace(linesTaken(cut), own)
    const starts = heirs.flatMap((heir) => (heir ? heir[0] : []))
    return taken.map((one, k) => {
      const heir = heirs[k]
      // With what she has written behind it.
      const now = heir && own.slice(heir[0], Math.min(own.length, ...starts.filter((start) => start >= heir[1])))
      return { one, now, isChanged: now?.length !== 1 || now[0] !== one.line }
    })
  })
  const changed = new Map<number, readonly string[]>()
  // He may have joined several.
  const places = groupBy(moved, ({ one }) => placeOfMoved(one))
  for (const [at = -1, joined] of places) {
    if (!joined.some(({ isChanged }) => isChanged)) continue
    const was = joined.map(({ one }) => one.line)
    const [start, end] = partsAround(lines, at, was, (k) => places.has(k) || left.includes(keyOf(lines[k] ?? '')))
    const his = lines.slice(start, end).join(PARAGRAPH_BREAK)
    // What he has corrected would be lost with what goes.
    const isTold = joined.every(({ now }) => now && (now.length > 0 || keyOf(his) === keyOf(was.join(' '))))
    const own = joined.flatMap(({ now = [] }) => now)
    const both = isTold ? inWordsOfBoth(was, his, own) : undefined
    if (!his || !both || left.includes(keyOf(his))) return undefined
    for (let k = start; k < end; k++) changed.set(k, k === start ? both : [])
  }
  const brings = lines.flatMap((line, at) => changed.get(at) ?? line).join(PARAGRAPH_BREAK)
  return changed.size > 0 && bareText(brings) !== bareText(find) ? brings : undefined
}

/** Whether what one of the `cuts` takes can come in the author's own words. She may have corrected what the editor has, too. */
export function canComeAs(own: string, cut: PageEdit, bringer: PageEdit, cuts: readonly PageEdit[]): boolean {
  const inHers = cuts.map((one) => ({ ...one, rebased: one === cut ? { find: own, replace: '' } : undefined }))
  return own === cut.find || broughtNow([], bringer, inHers) !== undefined
}

/**
 * Whether words that the author has cut of what an edit takes would come back on its new page, where the `bringers` have them.
 * `own` is the edit as it can be made now.
 */
export function bringsBackCut(edit: Change, own: Change, bringers: readonly Change[]): boolean {
  const comes = phraseSearch(bringers.flatMap(linesBrought).join('\n'))
  const isLeft = phraseSearch(linesTaken(own).join('\n'))
  return linesTaken(edit).some((line) => phrasesOf(line).some((phrase) => comes(phrase) && !isLeft(phrase)))
}

/** Whether one of these paragraphs stands among the others, be it as a part of one. */
function areAmong(lines: readonly string[], others: readonly string[]): boolean {
  const isThere = hasMostOf(others.join('\n'))
  return lines.some((line) => others.includes(line) || isThere(line))
}

/** Whether one change brings words that the other takes out. */
function isMoveBetween(taker: Change, bringer: Change): boolean {
  const [taken, brought] = [linesTaken(taker), linesBrought(bringer)]
  return areAmong(taken, brought) || areAmong(brought, taken)
}

/**
 * An edit that brings a paragraph from elsewhere, or takes one to another page, may do other things besides, such as to
 * correct the one beside it. Each is parted from the rest, or all of it would have to wait for the other page, and end with
 * its move. A line such as “Yes.”, which several of the book's pages have, comes and goes by itself. New pages
 * bring theirs without an edit.
 */
export function partPageMoves(
  changes: readonly SuggestedEdit[],
  texts: PageTexts,
  newPages: readonly ReviewPage[] = [],
): SuggestedEdit[] {
  const exchanges = partedExchanges(changes)
  const added = newPages.map(({ name, text }) => ({ id: '', page: name, find: '', replace: text, reason: '' }))
  const edits = [...changes, ...added]
  const isParted = ({ edit }: Line) => exchanges.has(changes[edit])
  const found = movesOfParagraphs(edits).filter(({ taken, brought }) => !isParted(taken) && !isParted(brought))
  const isRare = rarityInBook(
    texts,
    found.map(({ taken }) => taken.words),
  )
  const isFar = isBetweenPages(edits)
  const isMove = (move: Move) => {
    const { taken, brought } = move
    const ends = [edits[taken.edit], edits[brought.edit]].flatMap((edit) => edit ?? [])
    return (!isFar(move) || isRare(taken.words)) && tellsMove([{ kind: 'line', text: taken.words }], ends)
  }
  const moves = found.filter(isMove)
  const corrected = new Set(
    moves.flatMap(({ taken, brought }) => (taken.words === brought.words ? [] : [taken.words, brought.words])),
  )
  const [comings, goings] = [
    groupBy(moves, ({ brought }) => brought.edit),
    groupBy(moves.filter(isFar), ({ taken }) => taken.edit),
  ]
  return changes.flatMap((edit, index) => {
    const exchanged = exchanges.get(edit)
    if (exchanged) return exchanged
    const comes = new Set(comings.get(index)?.map(({ brought }) => brought.words))
    const goes = new Set(goings.get(index)?.map(({ taken }) => taken.words))
    return comes.size + goes.size === 0 ? edit : parted(edit, { comes, goes, corrected })
  })
}

/** Paragraphs by their words. */
interface Moving {
  comes: ReadonlySet<string>
  /** To other pages. */
  goes: ReadonlySet<string>
  /** Those of all edits that the editor has corrected as he moved them, as they were and as they are. */
  corrected: ReadonlySet<string>
}

/** With no more of what stays than tells the place. The author may have written between the rest, or have cut of it. */
function withNearest(was: readonly string[], now: readonly string[]) {
  const { head, tail } = commonEnds(was, now)
  const start = Math.max(0, was.slice(0, head).findLastIndex(isLong))
  const last = was.slice(was.length - tail).findIndex(isLong)
  const left = last < 0 ? 0 : tail - last - 1
  return { find: was.slice(start, was.length - left), replace: now.slice(start, now.length - left) }
}

/**
 * The lines that go, each by itself, as the author may have rewritten one of them. A few words go with what stands above
 * them.
 */
function oneByOne(lines: readonly string[], isGoing: (line: string) => boolean): string[][] {
  const all: string[][] = []
  let last: string[] | undefined
  for (const line of lines)
    if (!isGoing(line)) last = undefined
    else if (last && !(isLong(line) && last.some(isLong))) last.push(line)
    else {
      last = [line]
      all.push(last)
    }
  return all
}

/** The edit as several: what comes, what goes, and the rest. Only itself where they cannot be told from each other. */
function parted(edit: SuggestedEdit, { comes, goes, corrected }: Moving): SuggestedEdit[] {
  const [was, now] = [linesOf(edit.find), linesOf(edit.replace)]
  const isGoing = (line: string) => goes.has(bareText(line))
  const stretches = alignedStretches(was, now).map(({ kind, gone, came }) => {
    const [old, others] = [was.slice(...gone), now.slice(...came)]
    const moved = others.filter((line) => comes.has(bareText(line)))
    // New paragraphs that stand together come together, or they would lose their order.
    return { kind, old, others, coming: kind === 'unaligned' && moved.length > 0 ? others : moved }
  })
  // One that was also joined to a paragraph of this page cannot be told from it. Nor may an earlier wording of one go
  // unless that comes.
  const isJoined = stretches.some(({ kind, old, others, coming }) => {
    const isCorrected = (line: string) => corrected.has(bareText(line))
    const isReplaced = coming.length > 0 && !old.every(isGoing)
    // The other page has only got a copy of it.
    const isKept = coming.length === 0 && old.some(isGoing) && keptShare(old, others) >= LEAST_KEPT
    return kind === 'changed' && (isReplaced || isKept || [...others, ...old].some(isCorrected))
  })
  if (isJoined) return [edit]

  // What gives way to a paragraph from elsewhere goes as that comes, by one decision.
  const withComing = stretches.flatMap(({ old, coming }) => [
    ...coming,
    ...(coming.length > 0 ? old.filter(isGoing) : old),
  ])
  const withRest = stretches.flatMap(({ old, others, coming }) => [
    ...others.filter((line) => !coming.includes(line)),
    ...(coming.length > 0 ? old : old.filter(isGoing)),
  ])
  const going = oneByOne(was, isGoing)
  // A few words alone may stand there more than once.
  const isTold = going.length === 1 || going.every((lines) => lines.some(isLong))
  const parts = [
    { find: was, replace: withComing },
    withNearest(was, withRest),
    ...(isTold
      ? going.map((find) => ({ find, replace: [] }))
      : [{ find: was, replace: was.filter((line) => !isGoing(line)) }]),
  ]
    .map(({ find, replace }) => ({ find: find.join(PARAGRAPH_BREAK), replace: replace.join(PARAGRAPH_BREAK) }))
    .filter(({ find, replace }) => find !== replace)
  const isTorn = parts.some((one) => parts.some((other) => one !== other && isMoveBetween(one, other)))
  if (parts.length === 1 || isTorn) return [edit]
  return parts.map((part, k) => ({ ...edit, id: k === 0 ? edit.id : crypto.randomUUID(), ...part }))
}
