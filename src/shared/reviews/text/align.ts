// Which paragraphs of an edited page stand for which paragraphs of the page as it was.

import { sum } from '../../values'
import { lcsPairs, type Pair } from './lcs'
import { PARAGRAPH_BREAK } from './lines'
import { bareText, hasMostOf, hasPhrase, hasPhraseOf, isTelling, phrasesIn, wordsIn } from './phrases'
import { comparableTokens, keptInLong } from './wordDiff'

const ALIGN_CELL_LIMIT = 60_000
const WINDOW = Math.floor(Math.sqrt(ALIGN_CELL_LIMIT))
/** Paragraphs count as split or merged only when at most this share of their text changed too. */
const MOST_CHANGED = 0.5
/** How many new ones may stand between two parts of a paragraph. */
const MOST_BETWEEN = 12

/** Indexes from the first up to, but not including, the second. */
export type Span = [number, number]

/** Base paragraphs, and the returned paragraphs that took their place. */
interface AlignedRun {
  gone: Span
  came: Span
}

/** `same` is one untouched paragraph, `changed` an aligned run, and `unaligned` what lies between those. */
export interface Stretch extends AlignedRun {
  kind: 'same' | 'changed' | 'unaligned'
}

/**
 * Both lists from start to end, in stretches that stand for each other. Only an unaligned one has an empty side.
 * With `pairLone`, one paragraph in the place of one is `changed` however unlike they are, which saves comparing them. With
 * `mayPart`, new ones may stand between the parts of a paragraph.
 */
export function alignedStretches(
  base: string[],
  returned: string[],
  { pairLone = false, mayPart = false } = {},
): Stretch[] {
  const stretches: Stretch[] = []
  let [i, j] = [0, 0]
  function skipTo(nextI: number, nextJ: number) {
    if (i < nextI || j < nextJ) stretches.push({ kind: 'unaligned', gone: [i, nextI], came: [j, nextJ] })
  }
  function add(gone: Span, came: Span) {
    skipTo(gone[0], came[0])
    const isSame = gone[1] - gone[0] === 1 && came[1] - came[0] === 1 && base[gone[0]] === returned[came[0]]
    stretches.push({ kind: isSame ? 'same' : 'changed', gone, came })
    i = gone[1]
    j = came[1]
  }

  for (const [anchorI, anchorJ] of [...anchorsOf(base, returned), [base.length, returned.length] as const]) {
    const [startI, startJ] = [i, j]
    if (pairLone && anchorI - i === 1 && anchorJ - j === 1) add([i, anchorI], [j, anchorJ])
    for (const { gone, came } of alignRuns(base.slice(i, anchorI), returned.slice(j, anchorJ), mayPart))
      add([gone[0] + startI, gone[1] + startI], [came[0] + startJ, came[1] + startJ])
    if (anchorI < base.length) add([anchorI, anchorI + 1], [anchorJ, anchorJ + 1])
  }
  skipTo(base.length, returned.length)
  return stretches
}

/** As many paragraphs as can be stay, and of two that have changed places, the longer. */
const weightOf = (text: string) => 1e9 + text.length

/**
 * The untouched paragraphs. A passage of nothing but repeated lines, such as a lone scene break, is left out: it may be
 * paired with the wrong one, and whatever lies between the two would be cut and added again.
 */
function anchorsOf(base: string[], returned: string[]): Pair[] {
  const repeated = new Set([...repeatedIn(base), ...repeatedIn(returned)])
  const passages: Pair[][] = []
  for (const [i, j] of lcsPairs(base, returned, weightOf)) {
    const passage = passages.at(-1)
    const [lastI, lastJ] = passage?.at(-1) ?? []
    if (lastI === i - 1 && lastJ === j - 1) passage?.push([i, j])
    else passages.push([[i, j]])
  }
  return passages.filter((passage) => passage.some(([i]) => !repeated.has(base[i] ?? ''))).flat()
}

function repeatedIn(texts: string[]): string[] {
  const seen = new Set<string>()
  return texts.filter((text) => seen.size === seen.add(text).size)
}

/** Pairs similar paragraphs, and grows a pair where a paragraph was split or several were merged. */
function alignRuns(base: string[], returned: string[], mayPart: boolean): AlignedRun[] {
  if (base.length === 0 || returned.length === 0) return []
  const sides = { gone: base, came: returned }
  // A sentence that is parted begins anew with a capital.
  const textOf = (side: keyof AlignedRun, parts: readonly Span[]) =>
    parts
      .flatMap((part) => sides[side].slice(...part))
      .join(PARAGRAPH_BREAK)
      .toLowerCase()

  function grown(pair: AlignedRun, side: keyof AlignedRun, [least, most]: Span): AlignedRun | undefined {
    if (least === pair[side][0] && most === pair[side][1]) return undefined
    const other = side === 'gone' ? 'came' : 'gone'
    const whole = textOf(other, [pair[other]])
    const withParts = (parts: readonly Span[]) => ({ parts, distance: changedShare(textOf(side, parts), whole) })
    const spanOf = (parts: readonly Span[]): Span => [parts[0]?.[0] ?? least, parts.at(-1)?.[1] ?? most]
    const isIn = hasMostOf(whole)
    const lineAt = (index: number) => (index >= least && index < most && sides[side][index]) || ''
    /** Some word or other of a short line is in any paragraph. Where one was parted, the line may begin within it. */
    function isPart(index: number): boolean {
      const line = lineAt(index)
      if (!line || line.length * 3 >= whole.length) return line !== ''
      const [words, bare] = [wordsIn(line), bareText(whole)]
      const telling = [...phrasesIn(words, Math.min(2, words.length)), ...words.filter(isTelling)]
      return words.length === 0 || telling.some((part) => bare.includes(part))
    }
    /** With a line go those behind it that stand there, too: a book of one paragraph may have been parted into thousands. */
    function lastFrom(first: number, by: 1 | -1): number {
      let last = first
      if (hasPhrase(lineAt(first)))
        for (let at = first; isIn(lineAt(at)); at += by) if (hasPhrase(lineAt(at))) last = at
      return last
    }
    let best = withParts([pair[side]])
    while (best.distance > 0) {
      const last = best
      const [start, end] = spanOf(last.parts)
      // However long the new ones between its parts are.
      for (let by = 0; by <= (mayPart ? MOST_BETWEEN : 0) && best === last; by++) {
        const [before, after] = [start - by - 1, end + by]
        const longer = [
          ...(isPart(after) ? [withParts([...last.parts, [after, lastFrom(after, 1) + 1]])] : []),
          ...(isPart(before) ? [withParts([[lastFrom(before, -1), before + 1], ...last.parts])] : []),
        ]
        for (const parts of longer) if (parts.distance < best.distance) best = parts
      }
      if (best === last) break
    }
    return best.parts.length > 1 && best.distance <= MOST_CHANGED ? { ...pair, [side]: spanOf(best.parts) } : undefined
  }

  const pairs = alignedPairs(base.map(wordSet), returned.map(wordSet), likeness).filter(
    ([i, j]) => !isByChance(base[i] ?? '', returned[j] ?? ''),
  )
  const runs: AlignedRun[] = []
  for (const [index, [i, j]] of pairs.entries()) {
    const pair: AlignedRun = { gone: [i, i + 1], came: [j, j + 1] }
    const [nextI, nextJ] = pairs[index + 1] ?? [base.length, returned.length]
    const last = runs.at(-1)
    runs.push(
      grown(pair, 'came', [last?.came[1] ?? 0, nextJ]) ?? grown(pair, 'gone', [last?.gone[1] ?? 0, nextI]) ?? pair,
    )
  }
  return runs
}

/** From 0 for two that cannot be paired. */
type Likeness<T> = (a: T, b: T) => number

/**
 * The pairs in order with the highest total likeness. Lists too long for one table are aligned a window at a time, so that
 * a long page costs linear time.
 */
export function alignedPairs<T>(a: readonly T[], b: readonly T[], likeness: Likeness<T>): Pair[] {
  const pairs: Pair[] = []
  let [i, j] = [0, 0]
  const shifted = (found: Pair[]) => found.map(([k, l]): Pair => [i + k, j + l])
  while ((a.length - i) * (b.length - j) > ALIGN_CELL_LIMIT) {
    const found = shifted(bestPairs(a.slice(i, i + WINDOW), b.slice(j, j + WINDOW), likeness))
    // Towards the window's end, a paragraph's true partner may lie outside it.
    const trusted = found.slice(0, Math.ceil(found.length / 2))
    const last = trusted.at(-1)
    if (!last) return pairs
    pairs.push(...trusted)
    i = last[0] + 1
    j = last[1] + 1
  }
  return [...pairs, ...shifted(bestPairs(a.slice(i), b.slice(j), likeness))]
}

function bestPairs<T>(a: readonly T[], b: readonly T[], likeness: Likeness<T>): Pair[] {
  const pairs: Pair[] = []
  const width = b.length + 1
  const totals = new Float64Array((a.length + 1) * width)
  const total = (i: number, j: number) => totals[i * width + j] ?? 0
  function totalIfPaired(i: number, j: number): number {
    const score = likeness(a[i] as T, b[j] as T)
    return score > 0 ? score + total(i + 1, j + 1) : -1
  }
  for (let i = a.length - 1; i >= 0; i--)
    for (let j = b.length - 1; j >= 0; j--)
      totals[i * width + j] = Math.max(total(i + 1, j), total(i, j + 1), totalIfPaired(i, j))
  for (let i = 0, j = 0; i < a.length && j < b.length; ) {
    if (total(i, j) === totalIfPaired(i, j)) pairs.push([i++, j++])
    else if (total(i + 1, j) >= total(i, j + 1)) i++
    else j++
  }
  return pairs
}

/** A paragraph without words, such as a scene break, is like its equals only. */
export function wordSet(text: string): Set<string> {
  const words = wordsIn(text)
  return new Set(words.length > 0 ? words : [text])
}

/** 0 unless at least half of the shorter paragraph's words are in the other. */
export function likeness(a: ReadonlySet<string>, b: ReadonlySet<string>): number {
  let shared = 0
  for (const word of a) if (b.has(word)) shared++
  return shared >= Math.min(a.size, b.size) / 2 ? 0.001 + shared / Math.max(a.size, b.size) : 0
}

/** A long paragraph has most words of many a short line, but whole phrases only of one that it may have been cut down to. */
function isByChance(line: string, other: string): boolean {
  const [short = '', long = ''] = [line, other].sort((a, b) => a.length - b.length)
  return short.length * 3 < long.length && !hasPhraseOf(long, short)
}

/** From 0 for the same words to 2 for a whole rewrite. */
function changedShare(a: string, b: string): number {
  const size = (words: readonly string[]) => sum(words.map(({ length }) => length))
  const [was, now] = comparableTokens(a, b).map((side) => side.filter((token) => token.trim())) as [string[], string[]]
  const kept = keptInLong(was, now).map(([index]) => was[index] ?? '')
  const changed = size(was) + size(now) - 2 * size(kept)
  return changed && changed / Math.max(size(was), size(now))
}
