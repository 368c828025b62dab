import type { Api } from '../../shared/channels/mainWindow'
import { houseSaid } from '../../shared/house/houseName'
import type { Review } from '../../shared/reviews/review'
import { reviewFromEditedCopy } from '../editor/review/editedCopy'

/** What the house has changed since its last send to the author, to send as suggestions. Null before the first send. */
export async function houseChangesAsReview(
  api: Pick<Api, 'houseSendSources'>,
  book: string,
  houseName: string,
): Promise<Review | null> {
  const sources = await api.houseSendSources(book)
  if (!sources) return null
  const { format, pages, notes, base, current } = sources
  const draft = reviewFromEditedCopy({
    format,
    chapters: pages.filter(({ file }) => !notes.includes(file)),
    notes: pages.filter(({ file }) => notes.includes(file)),
    base,
    now: current,
  })
  return {
    ...draft,
    format: draft.pages.length + draft.renamed.length > 0 ? 2 : 1,
    bookVersion: 0,
    handoffId: '',
    title: '',
    editor: houseSaid(houseName),
    letter: '',
    returnedAt: Date.now(),
    edits: draft.edits.map((edit) => ({ ...edit, id: '' })),
  }
}
