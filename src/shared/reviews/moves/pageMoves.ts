// Paragraphs that one edit takes out and another brings, on whatever pages.

import { groupBy } from '../../values'
import { merged } from '../merge/merge'
import type { SuggestedEdit } from '../review'
import { heirsInPlace, type Span } from '../text/align'
import { isMostLeft } from '../text/heirs'
import { BREAK, linesOf, linesTaken, PARAGRAPH_BREAK } from '../text/lines'
import { bareText, hasMostOf } from '../text/phrases'
import { SENTENCE_GAP } from '../text/sentenceGaps'

type PageEdit = Pick<SuggestedEdit, 'page' | 'file' | 'find' | 'replace' | 'style'>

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
