// The application cannot call the AI app, so the author carries a request for a change there.

import { signerName } from '../../shared/ai/aiApps'
import { INBOX } from '../../shared/ai/inbox'
import { type ProjectRecord, pageOf, titleOf } from '../../shared/book/project'
import { REVIEW_EXT } from '../../shared/reviews/review'
import type { Root } from '../root/store'
import type { ProposedChange } from './change'
import { reviewsOf } from './state'

/** `words` are those of the highlight as they stand on the page now. */
function requestText(book: ProjectRecord, { edit, file }: ProposedChange, words: string): string {
  // `page` is undefined when the book has no page for `file`. The request then names the page as
  // the edit does, and treats it as not private.
  const page = pageOf(book, file)
  const isPrivate = page && book.journal.includes(page)
  // Empty parts are filtered out before the join, so a remark of spaces only leaves three
  // paragraphs, not four with a gap.
  return [
    `In my Folvane book “${titleOf(book)}” (${book.folder}), on the ${isPrivate ? 'private page' : 'page'} “${page?.name ?? edit.page}”, this passage is highlighted:`,
    words,
    edit.reason.trim() && `The remark on it: ${edit.reason.trim()}`,
    `Propose a change to the passage, for me to accept or reject in Folvane. Send it with Folvane’s tool suggest_edits${isPrivate ? ' (with include_private: true)' : ''}; if you work in the book’s folder instead, put a .${REVIEW_EXT} file into ${INBOX}.`,
  ]
    .filter(Boolean)
    .join('\n\n')
}

/**
 * Does nothing without an open book or when `id` is no longer among the changes. The notice waits
 * for the clipboard: if writing fails, the promise rejects and nothing is said to be copied. An
 * empty signer name also falls back to “your AI app”, hence `||` and not `??`.
 */
export async function copyEditRequest(root: Root, id: string, words: string): Promise<void> {
  const highlight = reviewsOf(root).changes.get(id)
  if (!root.project || !highlight) return
  await navigator.clipboard.writeText(requestText(root.project, highlight, words))
  const app = signerName(highlight.edit.by ?? '') || 'your AI app'
  root.showGoodNews(
    `A request for a change to this passage is copied: paste it into ${app}. What it proposes comes back here, for you to accept or reject.`,
  )
}
