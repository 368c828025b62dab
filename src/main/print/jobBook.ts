// A job names the book that it was built from, and is accepted only while that book is open. After that it reads and
// writes its own folder, whichever book is opened meanwhile.

import type { ProjectRecord } from '../../shared/book/project'
import { errorText, refuse } from '../../shared/errors'
import { REVIEW_COPY_NO_OUTPUT } from '../../shared/exchange/reviewCopy'
import { JOURNAL_PRIVATE } from '../../shared/shelf/journals'
import type { Host } from '../host'

const NO_BOOK = 'No book is open.'
const ANOTHER_BOOK = 'Another book was opened before these pages could be laid out.'

export function assertJobBook(
  book: ProjectRecord | undefined,
  folder: string,
  inJournal = NO_BOOK,
): asserts book is ProjectRecord {
  if (!book) refuse(NO_BOOK)
  if (book.folder !== folder) refuse(ANOTHER_BOOK)
  if (book.journalOnly) refuse(inJournal)
}

/** Throws in a review copy. Any other failure is returned as a result. */
export async function publishOpenBook<Made>(
  host: Host,
  folder: string,
  make: (book: ProjectRecord) => Promise<Made>,
): Promise<Made | { ok: false; error: string }> {
  // The book that is open as the job arrives, however long the account takes to answer.
  const book = host.book.get()
  if (await host.outputOff()) refuse(REVIEW_COPY_NO_OUTPUT)
  try {
    assertJobBook(book, folder, JOURNAL_PRIVATE)
    return await make(book)
  } catch (failure) {
    return { ok: false, error: errorText(failure) }
  }
}
