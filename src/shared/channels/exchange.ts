import type { ProjectRecord } from '../book/project'
import type { AuthorChanges, CopiesSize, CopiesSummary, SendCheck, TakingAnswer, VersionCopy } from '../exchange/copies'
import type { BookStage, ExchangeDashboard } from '../exchange/dashboard'
import type { Person } from '../exchange/handoff'
import type { AddressKind, BookPublisher, ExchangePerson, InviteAnswer, InviteResult } from '../exchange/people'
import type { Review } from '../reviews/review'
import { bookChange, event, request, type Unbuilt } from './kinds'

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
  'exchange-open-review': request<Unbuilt>(),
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
  'send-to-editor': request<Unbuilt>(),
  'sent-copies': request<Unbuilt>(),
  'sent-copy-open': request<Unbuilt>(),
  'export-docx': request<Unbuilt>(),
  'open-book-from-author': request<Unbuilt>(),
  'send-to-author-file': request<Unbuilt>(),
  'open-book-from-editor': request<Unbuilt>(),
  'handoff-base': request<Unbuilt>(),
  'handoff-arrived': request<Unbuilt>(),
  'changed-since-sent': request<Unbuilt>(),
  'changed-seen': request<Unbuilt>(),
  'save-review': request<Unbuilt>(),
  'open-review': request<Unbuilt>(),
  'open-word-review': request<Unbuilt>(),
  'review-add-page': request<Unbuilt>(),
  'review-current': request<Unbuilt>(),
  'review-outcomes': request<Unbuilt>(),
  'ai-disclosure': request<Unbuilt>(),
  'watermark-picture-choose': request<Unbuilt>(),
  'watermark-picture-seal': request<Unbuilt>(),
  'watermark-picture-preview': request<Unbuilt>(),
  'page-mark-picture': request<Unbuilt>(),
}

export const events = {
  'review-arrived': event<unknown>(),
}
