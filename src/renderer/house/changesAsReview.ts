import type { Api } from '../../shared/channels/mainWindow'
import { houseSaid } from '../../shared/house/houseName'
import { type Review, reviewOfDraft } from '../../shared/reviews/review'
import { reviewFromEditedCopy } from '../editor/review/fromCopy/editedCopy'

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
    sender: houseSaid(houseName),
  })
  return reviewOfDraft(draft, { bookVersion: 0, handoffId: '', title: '', editor: houseSaid(houseName), letter: '' })
}
