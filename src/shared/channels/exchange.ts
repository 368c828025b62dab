import type { ProjectRecord } from '../book/project'
import type { AiDisclosure } from '../exchange/aiDisclosure'
import type { AuthorChanges, CopiesSize, CopiesSummary, SendCheck, TakingAnswer, VersionCopy } from '../exchange/copies'
import type { BookStage, ExchangeDashboard } from '../exchange/dashboard'
import type { Person } from '../exchange/handoff'
import type { AddressKind, BookPublisher, ExchangePerson, InviteAnswer, InviteResult } from '../exchange/people'
import type { Arrival, ChangesSinceSent, SentCopy } from '../exchange/records'
import type { CopyPicture, StoredPicture } from '../exchange/watermark'
import type { CurrentReview, DueRemarks, OpenedReview } from '../reviews/conversation'
import type { EditOutcome, Review } from '../reviews/review'
import type { Change } from '../reviews/text/lines'
import type { ExportedPage } from '../word/asRead'
import type { DocxBook } from '../word/docxBook'
import type { PlacedPage } from './book'
import type { ReturnedToHouse } from './house'
import { bookChange, event, request } from './kinds'

export const requests = {
  exchangeDashboard: request<() => ExchangeDashboard>(),
  exchangePeople: request<() => ExchangePerson[]>(),
  exchangePeopleOf: request<(bookId: string) => ExchangePerson[]>(),
  exchangeInvite: bookChange<(address: string) => InviteResult>(),
  exchangeAnswerInvite: request<(bookId: string, yes: boolean) => InviteAnswer>(),
  /** The book id may be `current`, for the open book. */
  exchangeConfirmReviewer: request<(bookId: string, userId: string) => void>(),
  /** Without a book id, of the open book. Without a user id, it cancels the address's pending invitation. */
  exchangeRemoveEditor: request<(person: { id?: string; email: string }, bookId?: string) => void>(),
  exchangeSend: bookChange<(note: string, publishBy?: string[]) => { version: number; editors: number }>(),
  exchangePublisher: request<() => BookPublisher | null>(),
  exchangeOpenVersion:
    request<(handoffId: string, anyway?: boolean) => ProjectRecord | { unreturned: VersionCopy } | null>(),
  exchangeCanReturn: request<() => boolean>(),
  /** Returns what became of the review only when a house has it. */
  exchangeReturn: bookChange<(review: Partial<Review>) => ReturnedToHouse | undefined>(),
  exchangeReturnTo: request<() => Person | null>(),
  /** Opens the book that the review is of. Null when that is open already. */
  exchangeReviewBook: request<(reviewId: string, title?: string) => ProjectRecord | null>(),
  exchangeCopiesHere: request<() => Record<string, CopiesSize>>(),
  exchangeOnShelf: request<(bookIds: string[]) => Record<string, string>>(),
  exchangeCopiesOf: request<(bookId: string) => CopiesSummary>(),
  exchangeCopiesRemove: request<(bookId: string, alsoUnreturned?: boolean) => { moved: number; closed: boolean }>(),
  exchangeOpenReview: bookChange<(reviewId: string) => OpenedReview>(),
  exchangeSetStage: request<(bookId: string, stage: BookStage) => void>(),
  exchangeLookup: request<(address: string) => AddressKind>(),
  exchangeSendCheck: request<(address: string) => SendCheck>(),
  exchangeSendToAuthor:
    bookChange<
      (address: string, note: string, mode?: 'copy' | 'handover') => { title: string; to: string; copy: boolean }
    >(),
  exchangeOpenSentBook: request<(sentId: string, replace?: boolean) => TakingAnswer>(),
  authorChanges: request<() => AuthorChanges | null>(),
  authorChangesSeen: bookChange<(files: string[] | '*') => ProjectRecord>(),
  editingFolder: request<() => string | null>(),
  chooseEditingFolder: request<() => string | null>(),
  sendToEditor: bookChange<() => { file: string; version: number } | null>(),
  sentCopies: request<() => SentCopy[]>(),
  openSentCopy: request<(file: string) => ProjectRecord>(),
  exportDocx: request<(book: DocxBook) => string | null>(),
  openBookFromAuthor: request<() => ProjectRecord | null>(),
  sendToAuthorFile: bookChange<() => { file: string } | null>(),
  openBookFromEditor: request<(replace?: boolean) => TakingAnswer | null>(),
  /** A review copy's pages as they arrived, by file. */
  handoffBase: request<() => Record<string, string>>(),
  handoffArrived: request<() => Arrival | null>(),
  changedSinceSent: request<() => ChangesSinceSent | null>(),
  changedSeen: bookChange<(file: string) => void>(),
  saveReview: bookChange<(review: Partial<Review>) => string | null>(),
  openReview: bookChange<() => OpenedReview | null>(),
  /** The window calls it through `renderer/word/wordFiles.ts`, which reads the pages. */
  openWordReview: bookChange<(pages: ExportedPage[]) => OpenedReview | null>(),
  reviewAddPage: bookChange<(conversationId: string, index: number) => PlacedPage>(),
  reviewCurrent: request<() => CurrentReview | null>(),
  /** By edit id. Null takes a decision back. */
  reviewOutcomes: bookChange<(conversationId: string, outcomes: Record<string, EditOutcome | null>) => void>(),
  /** How changes read among the words that the author has written around them, by edit id. */
  reviewRebased: bookChange<(conversationId: string, edits: Record<string, Change | undefined>) => void>(),
  /** The files to which changes went with their words, by edit id. */
  reviewFollowed: bookChange<(conversationId: string, files: Record<string, string>) => void>(),
  reviewRemarksDue: bookChange<() => DueRemarks[]>(),
  /** Also of remarks that have no place on their page. */
  reviewNotesMade: bookChange<(conversationId: string, editIds: string[]) => void>(),
  aiDisclosure: request<() => AiDisclosure>(),
  watermarkPictureChoose: request<() => StoredPicture | null>(),
  watermarkPictureSeal: request<() => StoredPicture>(),
  /** This and the next return a data URL. */
  watermarkPicturePreview: request<(name: string) => string | null>(),
  pageMarkPicture: request<(name: 'seal' | CopyPicture) => string | null>(),
}

export const events = {
  onReviewArrived: event<OpenedReview>(),
}
