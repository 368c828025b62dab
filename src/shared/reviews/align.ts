// Which paragraphs of an edited page stand for which paragraphs of the page as it was.

import { lcsPairs, type Pair } from './lcs'
import { wordDiff } from './wordDiff'

export const PARAGRAPH_BREAK = '\n\n'

const ALIGN_CELL_LIMIT = 60_000
/** Paragraphs count as split or merged only when at most this share of their text changed too. */
const MOST_CHANGED = 0.35

/** Indexes from the first up to, but not including, the second. */
type Span = [number, number]

/** Base paragraphs, and the returned paragraphs that took their place. */
export interface AlignedRun {
  gone: Span
  came: Span
}

/**
 * What lies before each untouched paragraph, and last what lies before the end. Most gaps are empty.
 * The untouched paragraph stands at the end of both spans.
 */
export function gapsBetweenAnchors(base: string[], returned: string[]): AlignedRun[] {
  const anchors: Pair[] = [...lcsPairs(base, returned), [base.length, returned.length]]
  return anchors.map(([i, j], index) => {
    const [lastI, lastJ] = anchors[index - 1] ?? [-1, -1]
    return { gone: [lastI + 1, i], came: [lastJ + 1, j] }
  })
}

/** The runs of a gap, by the page's indexes, each with the unaligned paragraphs before it. The last run is empty. */
export function runsOfGap(base: string[], returned: string[], gap: AlignedRun) {
  const [[goneStart, goneEnd], [cameStart, cameEnd]] = [gap.gone, gap.came]
  const runs = alignRuns(base.slice(...gap.gone), returned.slice(...gap.came)).map(
    ({ gone, came }): AlignedRun => ({
      gone: [gone[0] + goneStart, gone[1] + goneStart],
      came: [came[0] + cameStart, came[1] + cameStart],
    }),
  )
  runs.push({ gone: [goneEnd, goneEnd], came: [cameEnd, cameEnd] })
  return runs.map((run, index): { unaligned: AlignedRun; run: AlignedRun } => ({
    unaligned: {
      gone: [runs[index - 1]?.gone[1] ?? goneStart, run.gone[0]],
      came: [runs[index - 1]?.came[1] ?? cameStart, run.came[0]],
    },
    run,
  }))
}

/** Pairs similar paragraphs, and grows a pair where a paragraph was split or several were merged. */
export function alignRuns(base: string[], returned: string[]): AlignedRun[] {
  const distanceOf = ({ gone, came }: AlignedRun) =>
    changedShare(base.slice(...gone).join(' '), returned.slice(...came).join(' '))

  function grown(pair: AlignedRun, side: keyof AlignedRun, [least, most]: Span): AlignedRun | undefined {
    let best = { run: pair, distance: distanceOf(pair) }
    while (best.distance > 0) {
      const last = best
      const [start, end] = last.run[side]
      const longer: Span[] = []
      if (end < most) longer.push([start, end + 1])
      if (start > least) longer.push([start - 1, end])
      for (const span of longer) {
        const run = { ...pair, [side]: span }
        const distance = distanceOf(run)
        if (distance < best.distance) best = { run, distance }
      }
      if (best === last) break
    }
    return best.run !== pair && best.distance <= MOST_CHANGED ? best.run : undefined
  }

  const pairs = alignParagraphs(base, returned)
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

/** The pairs in order with the highest total likeness. Very long lists are paired from the start while they agree. */
function alignParagraphs(base: string[], returned: string[]): Pair[] {
  const a = base.map(wordSet)
  const b = returned.map(wordSet)
  const pairs: Pair[] = []
  if (a.length * b.length > ALIGN_CELL_LIMIT) {
    for (let i = 0; likeness(a[i], b[i]) > 0; i++) pairs.push([i, i])
    return pairs
  }

  const width = b.length + 1
  const totals = new Float64Array((a.length + 1) * width)
  const total = (i: number, j: number) => totals[i * width + j] ?? 0
  function totalIfPaired(i: number, j: number): number {
    const score = likeness(a[i], b[j])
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

function wordSet(text: string): Set<string> {
  return new Set(text.toLowerCase().match(/[\p{L}\p{N}']+/gu))
}

/** 0 unless at least half of the shorter paragraph's words are in the other. */
function likeness(a?: Set<string>, b?: Set<string>): number {
  if (!a?.size || !b?.size) return 0
  let shared = 0
  for (const word of a) if (b.has(word)) shared++
  return shared >= Math.min(a.size, b.size) / 2 ? 0.001 + shared / Math.max(a.size, b.size) : 0
}

/** From 0 for the same words to 2 for a whole rewrite. */
function changedShare(a: string, b: string): number {
  const size = (text: string) => text.replace(/\s/g, '').length
  const changed = wordDiff(a, b).reduce((sum, { type, text }) => (type === 'same' ? sum : sum + size(text)), 0)
  return changed && changed / Math.max(size(a), size(b))
}
