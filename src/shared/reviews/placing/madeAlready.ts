// Whether edits are in the page's words already, since she has accepted them or made them herself.

import type { Span } from '../text/align'
import { commonEnds } from '../text/lcs'
import { linesBrought, linesOf, linesTaken } from '../text/lines'
import { findPlaces, findWordPlaces, paragraphsAt, proseOf, type TextBlock } from '../text/locate'
import { asWords } from '../text/suggestionEdits'
import type { Edit, Quoted } from './quotedEdit'
import type { StandsIn } from './standing'

/** Whether all that they bring stands where they bring it, and what they take out nowhere else. */
export function areMade(
  blocks: readonly TextBlock[],
  edits: readonly Edit[],
  quoted: readonly Quoted[],
  spans: readonly (Span | undefined)[],
  standsIn: StandsIn,
): boolean {
  const within = (span: Span = [0, 0]) => proseOf(blocks).paragraphs.slice(...span)
  const taken = edits.map(linesTaken)
  // Of lines alike, only the one that is quoted was to go.
  const left = taken.flatMap((lines, index) =>
    lines.flatMap((line) =>
      quoted[index]?.at ? within(spans[index]).filter(({ text }) => text.includes(line)) : within(standsIn(line)),
    ),
  )
  // What she has cut of what moves has not come.
  const cut = new Set(taken.flat().filter((line) => findPlaces(blocks, line).length === 0))
  const brought = edits.flatMap((edit, index) => {
    const lines = linesBrought(edit).filter((line) => !cut.has(line))
    return lines.length > 0 ? placesOf(blocks, edit, lines, spans[index]) : []
  })
  return brought.length > 0 && !brought.includes(-1) && left.every(({ index }) => brought.includes(index))
}

/** Which paragraphs have the lines that an edit brings: where it reads as he wrote it, or beside what she has made of that. */
function placesOf(
  blocks: readonly TextBlock[],
  { find, replace }: Edit,
  lines: readonly string[],
  span?: Span,
): number[] {
  const [made] = findWordPlaces(blocks, replace)
  const [start, end] = made ? paragraphsAt(blocks, made) : (span ?? [0, 0])
  const { head, tail } = commonEnds(linesOf(find), linesOf(replace))
  const most = made ? 0 : lines.length
  // On one side, if only that is known.
  const [before, behind] = [head > 0 && tail === 0 ? 0 : most, tail > 0 && head === 0 ? 0 : most]
  const near = proseOf(blocks).paragraphs.slice(Math.max(0, start - before), end + behind)
  const isIn = (line: string, text: string) => (span ? text === line : text.includes(line))
  return lines.map((line) => near.find(({ trimmed }) => isIn(asWords(line), asWords(trimmed)))?.index ?? -1)
}
