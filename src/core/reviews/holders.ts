// What holds a paragraph: a list, a quotation, a table's cell or the page. No change may bring one into a list or quotation from
// beside it, nor into a cell from above or below the table.

import type { ReadBlock } from '../../shared/pageHtml/pageBlocks'
import type { PageParagraph } from '../../shared/reviews/fromCopy/pageSteps'
import { alignedStretches } from '../../shared/reviews/text/align'
import { type Change, linesOf } from '../../shared/reviews/text/lines'

type Holder = 'cell' | 'list' | 'quotation'

export interface Known {
  /** By their texts, the author's paragraphs in lists, quotations and tables. */
  holders: ReadonlyMap<string, Holder>
  /** What holds the editor's new paragraphs, if anything does. */
  added: ReadonlyMap<string, Holder | undefined>
  headings: ReadonlySet<string>
}

function holdersIn(blocks: readonly ReadBlock[]): [string, Holder][] {
  return blocks.flatMap(({ text, cell, list, quoted }) => {
    const holder = cell ? 'cell' : list ? 'list' : quoted && 'quotation'
    return holder ? [[text.trim(), holder]] : []
  })
}

/**
 * What the editor has added, and a heading that he has put in the place of another, is known by his edits, oldest first. They quote
 * the pages that were `sent`.
 */
export function knownIn(hers: readonly ReadBlock[], sent: readonly ReadBlock[], edits: readonly Change[]): Known {
  const headings = new Set(hers.flatMap(({ text, heading }) => (heading ? text.trim() : [])))
  const holders = new Map(holdersIn(hers))
  const quoted = new Map([...holders, ...holdersIn(sent)])
  const added = new Map<string, Holder | undefined>()
  for (const { find, replace } of edits) {
    const [was, now] = [linesOf(find), linesOf(replace)]
    if (was.length === now.length)
      for (const [index, line] of now.entries()) if (headings.has(was[index] ?? '')) headings.add(line)
    for (const { kind, gone, came } of alignedStretches(was, now, { pairLone: true })) {
      if (kind === 'same') continue
      // What takes the place of none is where both are between which it stands.
      const beside = gone[0] < gone[1] ? was.slice(...gone) : was.slice(Math.max(0, gone[0] - 1), gone[0] + 1)
      const [holder, ...others] = new Set(beside.map((line) => quoted.get(line) ?? added.get(line)))
      for (const line of now.slice(...came)) added.set(line, others.length > 0 ? undefined : holder)
    }
  }
  return { holders, added, headings }
}

/** The paragraphs of a page, each with what begins or ends before it. `before` has what the author has in the place of each. */
export function withBorders(
  { holders, added, headings }: Known,
  lines: readonly string[],
  before: readonly (string | undefined)[] = lines,
): PageParagraph[] {
  let last: Holder | undefined
  const end = before.findLastIndex((old) => old !== undefined)
  return lines.map((text, index) => {
    const old = before[index]
    const own = added.has(text) ? added.get(text) : old === undefined ? last : holders.get(old)
    // What is new would become a part of the list or quotation with which her page ends.
    const walled = own === 'cell' || last === 'cell' || (index > end && !own && !!last)
    const apart = own !== last || walled
    last = own
    return { text, walled, apart, heading: headings.has(old ?? text) }
  })
}
