import type { ProjectRecord } from '../book/project'
import type { AiDisclosure } from '../exchange/aiDisclosure'
import type { AuthorChanges, CopiesSize, CopiesSummary, SendCheck, TakingAnswer, VersionCopy } from '../exchange/copies'
import type { BookStage, ExchangeDashboard } from '../exchange/dashboard'
import type { Person } from '../exchange/handoff'
import type { AddressKind, BookPublisher, ExchangePerson, InviteAnswer, InviteResult } from '../exchange/people'
import type { Arrival, ChangesSinceSent, SentCopy } from '../exchange/records'
import type { CopyPicture, StoredPicture } from '../exchange/watermark'
import type { CurrentReview, OpenedReview } from '../reviews/conversation'
import type { EditOutcome, Review } from '../reviews/review'
import type { ExportedPage } from '../word/asRead'
import type { DocxBook } from '../word/docxBook'
import type { PlacedPage } from './book'
import { bookChange, event, request } from './kinds'

export const requests = {
  'exchange-dashboard': request<() => ExchangeDashboard>(),
  'exchange-people': request<() => ExchangePerson[]>(),
  'exchange-people-of': request<(bookId: string) => ExchangePerson[]>(),
  'exchange-invite': bookChange<(address: string) => InviteResult>(),
  'exchange-answer-invite': request<(bookId: string, yes: boolean) => InviteAnswer>(),
  /** The book id may be `current`, for the open book. */
  'exchange-confirm-reviewer': request<(bookId: string, userId: string) => void>(),
  /** Without a book id, of the open book. Without a user id, it cancels the address's pending invitation. */
  'exchange-remove-editor': request<(person: { id?: string; email: string }, bookId?: string) => void>(),
  'exchange-send': bookChange<(note: string, publishBy?: string[]) => { version: number; editors: number }>(),
  'exchange-publisher': request<() => BookPublisher | null>(),
  'exchange-open-version':
    request<(handoffId: string, anyway?: boolean) => ProjectRecord | { unreturned: VersionCopy } | null>(),
  'exchange-can-return': request<() => boolean>(),
  'exchange-return': bookChange<(review: Partial<Review>) => void>(),
  'exchange-return-to': request<() => Person | null>(),
  /** Opens the book that the review is of. Null when that is open already. */
  'exchange-review-book': request<(reviewId: string, title?: string) => ProjectRecord | null>(),
  'exchange-copies-here': request<() => Record<string, CopiesSize>>(),
  'exchange-on-shelf': request<(bookIds: string[]) => Record<string, string>>(),
  'exchange-copies-of': request<(bookId: string) => CopiesSummary>(),
  'exchange-copies-remove': request<(bookId: string, alsoUnreturned?: boolean) => { moved: number; closed: boolean }>(),
  'exchange-open-review': bookChange<(reviewId: string) => OpenedReview>(),
  'exchange-set-stage': request<(bookId: string, stage: BookStage) => void>(),
  'exchange-lookup': request<(address: string) => AddressKind>(),
  'exchange-send-check': request<(address: string) => SendCheck>(),
  'exchange-send-to-author':
    bookChange<
      (address: string, note: string, mode?: 'copy' | 'handover') => { title: string; to: string; copy: boolean }
    >(),
  'exchange-open-sent-book': request<(sentId: string, replace?: boolean) => TakingAnswer>(),
  'author-changes': request<() => AuthorChanges | null>(),
  'author-changes-seen': bookChange<(files: string[] | '*') => ProjectRecord>(),
  'editing-folder': request<() => string | null>(),
  'choose-editing-folder': request<() => string | null>(),
  'send-to-editor': bookChange<() => { file: string; version: number } | null>(),
  'sent-copies': request<() => SentCopy[]>(),
  'sent-copy-open': request<(file: string) => ProjectRecord>(),
  'export-docx': request<(book: DocxBook) => string | null>(),
  'open-book-from-author': request<() => ProjectRecord | null>(),
  'send-to-author-file': bookChange<() => { file: string } | null>(),
  'open-book-from-editor': request<(replace?: boolean) => TakingAnswer | null>(),
  /** A review copy's pages as they arrived, by file. */
  'handoff-base': request<() => Record<string, string>>(),
  'handoff-arrived': request<() => Arrival | null>(),
  'changed-since-sent': request<() => ChangesSinceSent | null>(),
  'changed-seen': bookChange<(file: string) => void>(),
  'save-review': bookChange<(review: Partial<Review>) => string | null>(),
  'open-review': bookChange<() => OpenedReview | null>(),
  /** The window calls it through `renderer/word/wordFiles.ts`, which reads the pages. */
  'open-word-review': bookChange<(pages: ExportedPage[]) => OpenedReview | null>(),
  'review-add-page': bookChange<(conversationId: string, index: number) => PlacedPage>(),
  'review-current': request<() => CurrentReview | null>(),
  /** By edit id. Null takes a decision back. */
  'review-outcomes': bookChange<(conversationId: string, outcomes: Record<string, EditOutcome | null>) => void>(),
  'ai-disclosure': request<() => AiDisclosure>(),
  'watermark-picture-choose': request<() => StoredPicture | null>(),
  'watermark-picture-seal': request<() => StoredPicture>(),
  /** This and the next return a data URL. */
  'watermark-picture-preview': request<(name: string) => string | null>(),
  'page-mark-picture': request<(name: 'seal' | CopyPicture) => string | null>(),
}

export const events = {
  'review-arrived': event<OpenedReview>(),
}
