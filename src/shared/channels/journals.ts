import type { ProjectRecord } from '../book/project'
import type { JournalChoice, JournalSummary } from '../shelf/journals'
import { request } from './kinds'

export const requests = {
  'journals-list': request<() => JournalSummary[]>(),
  /** The three checks return why the name will not do, or the empty text. */
  'journal-name-check': request<(name: string) => string>(),
  'journal-rename-check': request<(folder: string, name: string) => string>(),
  'journal-book-name-check': request<(name: string) => string>(),
  /** These four open the journal, or the new book. */
  'journal-new': request<(name: string) => ProjectRecord>(),
  'journal-open': request<(folder: string) => ProjectRecord>(),
  'open-my-journal': request<() => ProjectRecord>(),
  'journal-make-book': request<(folder: string, name: string) => ProjectRecord>(),
  /** Returns the journal when it is the open book. */
  'journal-rename': request<(folder: string, name: string) => ProjectRecord | null>(),
  'journal-menu': request<(folder: string) => JournalChoice | null>(),
  /** Asks first. False when the author kept it. */
  'journal-trash': request<(folder: string) => boolean>(),
}
