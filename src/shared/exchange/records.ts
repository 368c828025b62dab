// What a book knows of its sendings and its arrival.

import type { Numbering } from '../bookStyle/chapterNumbers'
import type { ChangedPage } from './handoff'

export type PageChange = Omit<ChangedPage, 'kind'> & { kind: ChangedPage['kind'] | 'renamed' }

export interface ChangesSinceSent {
  /** The version last sent. */
  since: number
  /** In book order, with the removed pages last. */
  changed: PageChange[]
}

export interface SentCopy {
  /** Its name among the book's sent copies. */
  file: string
  version: number
  sentAt: number
  bytes: number
}

/** How a review copy's chapters were arranged when it first arrived. */
export interface Arrival {
  order: string[]
  unnumbered: string[]
  numbering: Numbering
  /** The files as they arrived, by the files now. Without it, a page that was renamed is known only by its words. */
  pages?: Record<string, string>
}
