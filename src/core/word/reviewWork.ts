// From a Word file to a review. It goes through a whole book, so `wordReview.worker.ts` serves it.

import { stat } from 'node:fs/promises'
import { refuse } from '../../shared/errors'
import { cleanReview, type Review } from '../../shared/reviews/review'
import type { ExportedPage } from '../../shared/word/asRead'
import { hasChanges } from '../../shared/word/trackedChanges'
import { type WordCopy, type WordReviewMeta, wordReviewOf } from '../../shared/word/wordReview'
import { readPlainFile } from '../files/readPlainFile'
import { readWordReview } from './readWordReview'

/**
 * Counts the bytes on disk, 104,857,600, and a file of exactly that size still passes. The
 * unpacked parts have a limit of their own in `openWordFile`.
 */
const MAX_FILE_BYTES = 100 * 1024 ** 2
const NO_CHANGES =
  'This Word file has no tracked changes and no comments. If your editor changed it with Track Changes off, ask them to turn it on (Review > Track Changes) and send it again, or compare it by eye with your book.'

export const reviewWork = {
  async reviewInFile(
    file: string,
    pages: ExportedPage[],
    meta: WordReviewMeta,
  ): Promise<{ review: Review; copy: WordCopy }> {
    // The size comes from the file system, so a huge file is turned away before its bytes fill the
    // memory.
    if ((await stat(file)).size > MAX_FILE_BYTES) refuse('This file is too large to be a book’s Word document.')
    const word = await readWordReview(await readPlainFile(file))
    // Comes before `wordReviewOf`, so a file without changes ends in advice, not in a review.
    if (!hasChanges(word)) refuse(NO_CHANGES)
    const { review, copy } = wordReviewOf(word, pages, meta)
    // Only the review is cleaned; the copy goes out as `wordReviewOf` returned it.
    return { review: cleanReview(review), copy }
  },
}
