import type { BookNamed } from '../book/bookJson'
import type { WritingChallenge } from '../book/challenge'
import type { BookMeta } from '../book/details/details'
import type { BookFormat } from '../book/formats'
import type { PageChoice } from '../book/pages/pageChoices'
import type {
  NewPage,
  PageMove,
  PageSide,
  PageStatus,
  PageWithText,
  SaveResult,
  SnapshotEntry,
} from '../book/pages/pages'
import type { PageSetup } from '../book/paper/pageSetup'
import type { PictureCheck, PictureForEditing, PictureHome, PictureTarget } from '../book/pictures/pictures'
import type { ProjectRecord } from '../book/project'
import type { BookStyle } from '../bookStyle/bookStyle'
import type { DraftInspection } from '../draft/draft'
import { bookChange, event, message, request } from './kinds'

// A request that changes the book returns the reloaded book. Null means that a dialog was cancelled.

/** The book, and the path that the page has in it now. */
export interface PlacedPage {
  project: ProjectRecord
  file: string
}

/** `said` is a sentence for the author; it is empty when the author cancelled. */
export type CommandResult =
  { done: false; said: string } | { done: true; said: string; project: ProjectRecord; touched: PageMove[] }

export const requests = {
  // Opening and closing
  /** A folder that holds a draft and is no book yet is not opened, but offered for import. */
  'open-folder': request<() => ProjectRecord | { importDraft: DraftInspection } | null>(),
  'reopen-last-folder': request<() => ProjectRecord | null>(),
  'choose-folder': request<(title: string) => string | null>(),
  'default-book-location': request<() => string>(),
  'open-book-above': request<() => ProjectRecord | null>(),
  'close-book': request<() => void>(),
  'refresh-project': request<() => ProjectRecord | null>(),

  // The text of pages
  /** Pass false unless the text goes into the editor: any other read becomes what the next save is checked against. */
  'read-chapter': request<(file: string, remember?: boolean) => string>(),
  'read-all-chapters': request<() => PageWithText[]>(),
  'remember-page': bookChange<(file: string) => void>(),
  /** Creates a file that is missing, so a page that was renamed or trashed must not be saved under its old name. */
  'save-chapter': bookChange<(file: string, content: string, keepMine?: boolean) => SaveResult>(
    (file, content, keepMine) => [file, content, keepMine === true],
  ),
  'chapter-changed-on-disk': request<(file: string) => boolean>(),
  'keep-copy': bookChange<(file: string, content: string) => void>(),
  'list-snapshots': request<(file: string) => SnapshotEntry[]>(),
  'restore-snapshot': bookChange<(file: string, id: string) => string>(),

  // Pages
  'create-page': bookChange<(page: NewPage) => PlacedPage>(),
  'rename-chapter': bookChange<(file: string, newName: string) => PlacedPage & { retitled: boolean }>(),
  'reorder-chapters': bookChange<(files: string[]) => ProjectRecord>(),
  'move-page': bookChange<(file: string, to: 'notes' | 'journal') => PlacedPage>(),
  'set-page-kind': bookChange<(file: string, kind: 'chapter' | 'part' | 'plain' | 'prologue') => ProjectRecord>(),
  'set-page-start': bookChange<(file: string, start?: number | null) => ProjectRecord>(),
  'set-page-side': bookChange<(file: string, side?: PageSide | null) => ProjectRecord>(),
  'set-page-spaced': bookChange<(file: string, spaced: boolean) => ProjectRecord>(),
  'set-page-status': bookChange<(file: string, status?: PageStatus | null) => ProjectRecord>(),
  /** For a whole review, which may change hundreds of pages. One that is gone by then is passed over. */
  'set-page-statuses': bookChange<(statuses: Record<string, PageStatus | null>) => ProjectRecord>(),
  'set-page-left-out': bookChange<(file: string, leftOut: boolean) => ProjectRecord>(),
  'set-page-numbered': bookChange<(file: string, numbered: boolean) => ProjectRecord>(),
  /** `left`: whether opening on a left-hand page may be offered. */
  'chapter-context-menu': request<(file: string, left?: boolean | null) => PageChoice | null>((file, left) => [
    file,
    left !== false,
  ]),

  // The book
  'set-book-named': bookChange<(named: BookNamed | null) => ProjectRecord>(),
  'rename-book-folder': bookChange<(name: string) => ProjectRecord>(),
  'adopt-part-folders': bookChange<() => ProjectRecord>(),
  'decline-part-folders': bookChange<() => ProjectRecord>(),
  'set-page-setup': bookChange<(setup: PageSetup) => ProjectRecord>(),
  'set-book-settings': bookChange<(setup: PageSetup, style: BookStyle) => ProjectRecord>(),
  'set-format': bookChange<(format: BookFormat) => ProjectRecord>(),
  /** A field that is left out is cleared. With `edited`, the fields that it does not name stay as they are stored. */
  'set-book-meta': bookChange<(meta: BookMeta, edited?: string[]) => ProjectRecord>(),
  'set-challenge': bookChange<(challenge: Omit<WritingChallenge, 'baseline'> | null) => ProjectRecord>(),

  // Pictures. Those that put one into the book answer its path.
  'check-pictures': request<() => PictureCheck | null>(),
  'import-image': bookChange<(target?: PictureTarget) => string | null>(),
  /** For an ornament or a scene break. Unlike a cover, it cannot be a PDF. */
  'import-mark-picture': bookChange<(target: 'cover' | 'images') => string | null>(),
  'read-page-picture': request<(src: string, where?: PictureHome) => PictureForEditing>(),
  'save-page-picture':
    bookChange<(src: string, bytes: Uint8Array, kind: 'png' | 'jpg', where?: PictureHome, edit?: object) => string>(),
  'import-cover-file': bookChange<() => string | null>(),
  /** Deletes the copy that was last imported for the cover, when the window finds that it cannot be read. */
  'discard-cover-import': bookChange<(file: string) => void>(),
  'house-mark': bookChange<() => string>(),

  // These ask the author first, all but the count.
  'renumber-chapters': bookChange<() => CommandResult>(),
  'auto-number-chapters': bookChange<() => CommandResult>(),
  /** Returns the files of the chapters that got their title. */
  'title-untitled-chapters': bookChange<() => string[]>(),
  'typed-chapter-numbers': request<() => number>(),
  'delete-chapter': bookChange<(file: string) => ProjectRecord | null>(),
}

export const messages = {
  /** A book that was opened is on the screen. Without it, the next start does not reopen that book. */
  'book-drawn': message<() => void>(),
  'show-published': message<() => void>(),
  'show-in-folder': message<(path: string) => void>(),
}

export const events = {
  /** Paths from the book folder. */
  'book-changed': event<{ files: string[] }>(),
}
