// Edits in whose words the author has written since: what they become, merged with hers.

import { mergedTogether } from '../merge/merge'
import type { Span } from '../text/align'
import { commonEnds } from '../text/lcs'
import { areSame, linesOf, linesTaken, PARAGRAPH_BREAK } from '../text/lines'
import { placeIn, proseOf, type TextBlock } from '../text/locate'
import { isMostLeft } from '../text/phrases'
import { suggestionEdits } from '../text/suggestionEdits'
import type { Edit, Placed } from './quotedEdit'

/**
 * Unlike a found edit with a place already made, an accepted one here carries no place.
 */
export type Found = Placed | { status: 'accepted' | 'ambiguous' | 'not_found' }

const isBetweenPages = ({ movesTo, takenFrom }: Edit) => !!(movesTo?.length || takenFrom?.length)

/**
 * One result for each edit, in the same order. `spans` runs parallel to `edits`: each is a range
 * of paragraph indexes, its end not included, or undefined where the edit has no paragraphs here.
 * Undefined as the whole result means that the edits cannot be merged together, not that none was
 * found.
 */
export function inHerWords(
  blocks: readonly TextBlock[],
  edits: readonly Edit[],
  spans: readonly (Span | undefined)[],
): Found[] | undefined {
  const prose = proseOf(blocks)
  const { paragraphs } = prose
  const here = spans.flatMap((span) => (span ? [span] : []))
  // Ranges that only touch, such as [2, 4] and [4, 5], do not meet. [2, 4] and [3, 5] do, and
  // paragraph 3 would be merged twice.
  const meet = here.some(([start, end], index) =>
    here.some((other, k) => k !== index && start < other[1] && other[0] < end),
  )
  if (here.length === 0 || meet) return undefined
  const ids = new Set(edits.map(({ id }) => id))
  // Lines that these edits take out have no other end among `edits` that brings them back.
  const leaving = edits.flatMap(({ find, replace, movesTo, standsOn }) =>
    standsOn !== undefined || movesTo?.some((id) => !ids.has(id))
      ? suggestionEdits(find, replace).flatMap(({ gone }) => linesOf(gone))
      : [],
  )
  // An edit without a span gets no paragraphs, and so an empty text in the merge.
  const own = spans.map((span) => paragraphs.slice(...(span ?? [0, 0])).map(({ trimmed }) => trimmed))
  // What she adds to a paragraph goes along with it. Of one that is quoted only in part, all the rest would.
  const isMove = edits.length > 1 || edits.some(isBetweenPages)
  const takesRest = (edit: Edit, hers = '') => linesTaken(edit).length > 0 && !isMostLeft(hers, edit.find)
  // One such edit turns down all of them, as they are merged as one.
  if (isMove && edits.some((edit, index) => spans[index] && takesRest(edit, own[index]?.join('\n')))) return undefined
  const together = mergedTogether(
    edits.map(({ find, replace }, index) => ({ was: find, wished: replace, own: [(own[index] ?? []).join('\n')] })),
    leaving,
  )
  return together?.made.map(({ pages, inPart }, index): Found => {
    const [edit, hers, [now = []], [start]] = [edits[index] as Edit, own[index] ?? [], pages, spans[index] ?? [0, 0]]
    // Half of a move between pages would not match its other end.
    if (inPart !== undefined && isBetweenPages(edit)) return { status: 'not_found' }
    // The merge brings lines, but there is no paragraph to put them at.
    if (!spans[index] && now.length > 0) return { status: 'not_found' }
    // She has made that herself, or has cut what moves.
    if (areSame(hers, now)) return { status: 'accepted' }
    // Only the paragraphs that differ are replaced. With hers A, B, C and now A, X, C, both ends
    // are 1 long, so `first` and `last` are both B, and X replaces it.
    const { head, tail } = changedLines(hers, now)
    const [first, last] = [paragraphs[start + head], paragraphs[start + hers.length - tail - 1]]
    if (!first || !last) return { status: 'not_found' }
    // White space around the outer paragraphs stays out of the place.
    const at = placeIn(prose, first.pos + first.text.indexOf(first.trimmed), last.pos + last.text.trimEnd().length)
    return { status: 'placed', at, replace: now.slice(head, now.length - tail).join(PARAGRAPH_BREAK), inPart }
  })
}

/** With her lines on both sides of what is only added. */
function changedLines(hers: readonly string[], now: readonly string[]) {
  const { head, tail } = commonEnds(hers, now)
  // Here none of her lines goes, so the place would be empty. From A, B to A, N, B, both ends
  // shrink from 1 to 0, and A, B is replaced by all three.
  if (head + tail < hers.length) return { head, tail }
  return { head: Math.max(0, head - 1), tail: Math.max(0, tail - 1) }
}
