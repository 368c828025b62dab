// Edits in whose words the author has written since: what they become, merged with hers.

import { mergedTogether } from '../merge/merge'
import type { Span } from '../text/align'
import { commonEnds } from '../text/lcs'
import { linesBrought, linesOf, linesTaken, PARAGRAPH_BREAK } from '../text/lines'
import { findPlaces, paragraphsWith, placeIn, proseOf, type TextBlock } from '../text/locate'
import { asWords, suggestionEdits } from '../text/suggestionEdits'
import type { Edit, Placed, Quoted } from './quotedEdit'
import type { StandsIn } from './standing'

export type Found = Placed | { status: 'accepted' | 'ambiguous' | 'not_found' }

const areSame = (lines: readonly string[], others: readonly string[]) => lines.join('\n') === others.join('\n')

const isBetweenPages = ({ movesTo, takenFrom }: Edit) => !!(movesTo?.length || takenFrom?.length)

export function inHerWords(
  blocks: readonly TextBlock[],
  edits: readonly Edit[],
  spans: readonly (Span | undefined)[],
): Found[] | undefined {
  const prose = proseOf(blocks)
  const { paragraphs } = prose
  const here = spans.flatMap((span) => (span ? [span] : []))
  const meet = here.some(([start, end], index) =>
    here.some((other, k) => k !== index && start < other[1] && other[0] < end),
  )
  if (here.length === 0 || meet) return undefined
  const ids = new Set(edits.map(({ id }) => id))
  const leaving = edits.flatMap(({ find, replace, movesTo, standsOn }) =>
    standsOn !== undefined || movesTo?.some((id) => !ids.has(id))
      ? suggestionEdits(find, replace).flatMap(({ gone }) => linesOf(gone))
      : [],
  )
  const own = spans.map((span) => paragraphs.slice(...(span ?? [0, 0])).map(({ trimmed }) => trimmed))
  const together = mergedTogether(
    edits.map(({ find, replace }, index) => ({ was: find, wished: replace, own: [(own[index] ?? []).join('\n')] })),
    leaving,
  )
  return together?.made.map(({ pages, inPart }, index): Found => {
    const [edit, hers, [now = []], [start]] = [edits[index] as Edit, own[index] ?? [], pages, spans[index] ?? [0, 0]]
    if (inPart !== undefined && (areSame(hers, now) || isBetweenPages(edit))) return { status: 'not_found' }
    if (!spans[index] && now.length > 0) return { status: 'not_found' }
    // She has made that herself, or has cut what moves.
    if (areSame(hers, now)) return { status: 'accepted' }
    const { head, tail } = changedLines(hers, now)
    const [first, last] = [paragraphs[start + head], paragraphs[start + hers.length - tail - 1]]
    if (!first || !last) return { status: 'not_found' }
    const at = placeIn(prose, first.pos + first.text.indexOf(first.trimmed), last.pos + last.text.trimEnd().length)
    return { status: 'placed', at, replace: now.slice(head, now.length - tail).join(PARAGRAPH_BREAK), inPart }
  })
}

/** With a line of hers beside what is only added. */
function changedLines(hers: readonly string[], now: readonly string[]) {
  const { head, tail } = commonEnds(hers, now)
  if (head + tail < hers.length) return { head, tail }
  return head > 0 ? { head: head - 1, tail } : { head, tail: tail - 1 }
}

/** Whether all that they bring stands where they bring it, and what they take out nowhere else. */
export function areMade(
  blocks: readonly TextBlock[],
  edits: readonly Edit[],
  quoted: readonly Quoted[],
  spans: readonly (Span | undefined)[],
  standsIn: StandsIn,
): boolean {
  const { paragraphs } = proseOf(blocks)
  const isThere = (line: string) => findPlaces(blocks, line).length > 0 || !!standsIn(line)
  // What she has cut of what moves has not come.
  const taken = new Set(edits.flatMap(linesTaken))
  const cut = new Set([...taken].filter((line) => !isThere(line)))
  const places = edits.flatMap((edit, index) => {
    const [lines, span] = [linesBrought(edit).filter((line) => !cut.has(line)), spans[index]]
    if (!span)
      return findPlaces(blocks, edit.replace).length > 0 ? lines.flatMap((line) => paragraphsWith(blocks, line)) : -1
    const { head, tail } = commonEnds(linesOf(edit.find), linesOf(edit.replace))
    // On one side, if only that is known.
    const [isBehind, isBefore] = [head > 0 && tail === 0, tail > 0 && head === 0]
    const [start, end] = [span[0] - (isBehind ? 0 : lines.length), span[1] + (isBefore ? 0 : lines.length)]
    const near = paragraphs.slice(Math.max(0, start), end)
    return lines.map((line) => {
      const own = near.find(({ trimmed }) => asWords(trimmed) === asWords(line))
      const alike = own || taken.has(line) ? [] : paragraphs.filter(({ trimmed }) => trimmed === line)
      return (own ?? (alike.length === 1 ? alike[0] : undefined))?.index ?? -1
    })
  })
  // What has moved is only where it was brought.
  const areOver = (edit: Edit, index: number) =>
    linesTaken(edit).every((line) => {
      const [start, end] = (quoted[index]?.at ? spans[index] : standsIn(line)) ?? [0, 0]
      const standing = paragraphs
        .slice(start, end)
        .filter(({ trimmed }) => !quoted[index]?.at || trimmed.includes(line))
      return standing.every(({ index }) => places.includes(index))
    })
  return places.length > 0 && !places.includes(-1) && edits.every(areOver)
}
