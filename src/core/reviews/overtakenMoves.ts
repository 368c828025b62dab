// Loaded only when a review is opened: it places edits, for which the start has no use.

import type { ProjectRecord } from '../../shared/book/project'
import { pageBlocks } from '../../shared/pageHtml/pageBlocks'
import { movesBetweenPages } from '../../shared/reviews/moves'
import { placeEdits } from '../../shared/reviews/placeEdits'
import { isChange, type SuggestedEdit } from '../../shared/reviews/review'
import { readPageText } from '../book/pages/pageStore'

/**
 * A paragraph that the editor moved to another page stays where it is when the author has changed or moved it since:
 * brought there without being taken from its old place it would be doubled, and taken from its new place it would be lost.
 */
export async function withoutOvertakenMoves({ folder, format = 'markdown' }: ProjectRecord, edits: SuggestedEdit[]) {
  const overtaken = new Set<SuggestedEdit>()
  for (const [index, awaited] of movesBetweenPages(edits)) {
    const taker = edits[index]
    if (!taker?.file || taker.outcome) continue
    const bringers = awaited.flatMap((other) => edits[other] ?? [])
    const onPage = edits.filter((edit) => edit.file === taker.file && isChange(edit))
    const placements = placeEdits(pageBlocks(await readPageText(folder, taker.file), format), onPage)
    const isThere = placements[onPage.indexOf(taker)]?.status === 'placed'
    if (!isThere || bringers.some(({ file }) => file === taker.file))
      for (const edit of [taker, ...bringers]) overtaken.add(edit)
  }
  return edits.map((edit) => (overtaken.has(edit) && !edit.outcome ? { ...edit, outcome: 'gone' as const } : edit))
}
