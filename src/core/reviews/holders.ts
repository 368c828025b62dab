// What holds a paragraph: a list, a table's cell or the page. No change may bring one into a list from beside it, nor into a cell
// from above or below the table.

import type { ReadBlock } from '../../shared/pageHtml/pageBlocks'
import type { PageParagraph } from '../../shared/reviews/fromCopy/pageSteps'
import { type Change, linesOf } from '../../shared/reviews/text/lines'

type Holder = 'cell' | 'list'

/** By their texts, the paragraphs in lists and tables, and the headings. */
export interface Known {
  holders: ReadonlyMap<string, Holder>
  headings: ReadonlySet<string>
}

/** A heading that the editor has put in the place of another is known by his edits, oldest first. */
export function knownIn(hers: readonly ReadBlock[], edits: readonly Change[]): Known {
  const headings = new Set(hers.flatMap(({ text, heading }) => (heading ? text.trim() : [])))
  for (const { find, replace } of edits) {
    const [was, now] = [linesOf(find), linesOf(replace)]
    if (was.length === now.length)
      for (const [index, line] of now.entries()) if (headings.has(was[index] ?? '')) headings.add(line)
  }
  return {
    holders: new Map(
      hers.flatMap(({ text, cell, list }) => (cell || list ? [[text.trim(), cell ? 'cell' : 'list'] as const] : [])),
    ),
    headings,
  }
}

interface Merged {
  /** What the author has in the place of each paragraph. */
  before?: readonly (string | undefined)[]
  /** Those of the editor. */
  edits?: readonly Change[]
}

/** The paragraphs of a page, each with what begins or ends before it. */
export function withBorders(
  known: Known,
  lines: readonly string[],
  { before = lines, edits = [] }: Merged = {},
): PageParagraph[] {
  // What is new belongs to the paragraph before it, or to the next if the editor has put it before that.
  const leading = new Set(
    edits.flatMap(({ find, replace }) => {
      const [[first = ''], now] = [linesOf(find), linesOf(replace)]
      return now.slice(0, Math.max(0, now.indexOf(first)))
    }),
  )
  const holders = lines.map((line, index) => {
    const by = leading.has(line) ? 1 : -1
    let at = index
    while (at in before && before[at] === undefined) at += by
    const holder = known.holders.get(before[at] ?? '')
    return at !== index && holder === 'cell' ? undefined : holder
  })
  return lines.map((text, index) => {
    const [last, own] = [holders[index - 1], holders[index]]
    const walled = own === 'cell' || last === 'cell'
    return { text, walled, apart: own !== last || walled, heading: known.headings.has(before[index] ?? text) }
  })
}
