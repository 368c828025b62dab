import type { ProjectRecord } from '../book/project'
import type { JournalChoice, JournalSummary } from '../shelf/journals'
import { request } from './kinds'

export const requests = {
  journalsList: request<() => JournalSummary[]>(),
  /** The three checks return why the name will not do, or the empty text. */
  journalNameCheck: request<(name: string) => string>(),
  journalRenameCheck: request<(folder: string, name: string) => string>(),
  journalBookNameCheck: request<(name: string) => string>(),
  /** These four open the journal, or the new book. */
  journalNew: request<(name: string) => ProjectRecord>(),
  journalOpen: request<(folder: string) => ProjectRecord>(),
  openMyJournal: request<() => ProjectRecord>(),
  journalMakeBook: request<(folder: string, name: string) => ProjectRecord>(),
  /** Returns the journal when it is the open book. */
  journalRename: request<(folder: string, name: string) => ProjectRecord | null>(),
  journalMenu: request<(folder: string) => JournalChoice | null>(),
  /** Asks first. False when the author kept it. */
  journalTrash: request<(folder: string) => boolean>(),
}
