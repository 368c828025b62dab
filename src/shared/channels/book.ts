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
  openFolder: request<() => ProjectRecord | { importDraft: DraftInspection } | null>(),
  reopenLastFolder: request<() => ProjectRecord | null>(),
  chooseFolder: request<(title: string) => string | null>(),
  defaultBookLocation: request<() => string>(),
  openBookAbove: request<() => ProjectRecord | null>(),
  closeBook: request<() => void>(),
  refreshProject: request<() => ProjectRecord | null>(),

  // The text of pages
  /** Pass false unless the text goes into the editor: any other read becomes what the next save is checked against. */
  readChapter: request<(file: string, remember?: boolean) => string>(),
  readAllChapters: request<() => PageWithText[]>(),
  rememberPage: bookChange<(file: string) => void>(),
  /** Creates a file that is missing, so a page that was renamed or trashed must not be saved under its old name. */
  saveChapter: bookChange<(file: string, content: string, keepMine?: boolean) => SaveResult>(
    (file, content, keepMine) => [file, content, keepMine === true],
  ),
  chapterChangedOnDisk: request<(file: string) => boolean>(),
  /** The editor shows this text, which was read with `remember` off. A save fails while the file holds any other. */
  chapterShown: request<(file: string, text: string) => void>(),
  keepCopy: bookChange<(file: string, content: string) => void>(),
  listSnapshots: request<(file: string) => SnapshotEntry[]>(),
  restoreSnapshot: bookChange<(file: string, id: string) => string>(),

  // Pages
  createPage: bookChange<(page: NewPage) => PlacedPage>(),
  renameChapter: bookChange<(file: string, newName: string) => PlacedPage & { retitled: boolean }>(),
  reorderChapters: bookChange<(files: string[]) => ProjectRecord>(),
  movePage: bookChange<(file: string, to: 'notes' | 'journal') => PlacedPage>(),
  setPageKind: bookChange<(file: string, kind: 'chapter' | 'part' | 'plain' | 'prologue') => ProjectRecord>(),
  setPageStart: bookChange<(file: string, start?: number | null) => ProjectRecord>(),
  setPageSide: bookChange<(file: string, side?: PageSide | null) => ProjectRecord>(),
  setPageSpaced: bookChange<(file: string, spaced: boolean) => ProjectRecord>(),
  setPageStatus: bookChange<(file: string, status?: PageStatus | null) => ProjectRecord>(),
  /** For a whole review, which may change hundreds of pages. One that is gone by then is passed over. */
  setPageStatuses: bookChange<(statuses: Record<string, PageStatus | null>) => ProjectRecord>(),
  setPageLeftOut: bookChange<(file: string, leftOut: boolean) => ProjectRecord>(),
  setPageNumbered: bookChange<(file: string, numbered: boolean) => ProjectRecord>(),
  /** `left`: whether opening on a left-hand page may be offered. */
  chapterContextMenu: request<(file: string, left?: boolean | null) => PageChoice | null>((file, left) => [
    file,
    left !== false,
  ]),

  // The book
  setBookNamed: bookChange<(named: BookNamed | null) => ProjectRecord>(),
  renameBookFolder: bookChange<(name: string) => ProjectRecord>(),
  adoptPartFolders: bookChange<() => ProjectRecord>(),
  declinePartFolders: bookChange<() => ProjectRecord>(),
  setPageSetup: bookChange<(setup: PageSetup) => ProjectRecord>(),
  setBookSettings: bookChange<(setup: PageSetup, style: BookStyle) => ProjectRecord>(),
  setFormat: bookChange<(format: BookFormat) => ProjectRecord>(),
  /** A field that is left out is cleared. With `edited`, the fields that it does not name stay as they are stored. */
  setBookMeta: bookChange<(meta: BookMeta, edited?: string[]) => ProjectRecord>(),
  setChallenge: bookChange<(challenge: Omit<WritingChallenge, 'baseline'> | null) => ProjectRecord>(),

  // Pictures. Those that put one into the book answer its path.
  checkPictures: request<() => PictureCheck | null>(),
  importImage: bookChange<(target?: PictureTarget) => string | null>(),
  /** For an ornament or a scene break. Unlike a cover, it cannot be a PDF. */
  importMarkPicture: bookChange<(target: 'cover' | 'images') => string | null>(),
  readPagePicture: request<(src: string, where?: PictureHome) => PictureForEditing>(),
  savePagePicture:
    bookChange<(src: string, bytes: Uint8Array, kind: 'png' | 'jpg', where?: PictureHome, edit?: object) => string>(),
  importCoverFile: bookChange<() => string | null>(),
  /** Deletes the copy that was last imported for the cover, when the window finds that it cannot be read. */
  discardCoverImport: bookChange<(file: string) => void>(),
  houseMark: bookChange<() => string>(),

  // These ask the author first, all but the count.
  renumberChapters: bookChange<() => CommandResult>(),
  autoNumberChapters: bookChange<() => CommandResult>(),
  /** Returns the files of the chapters that got their title. */
  titleUntitledChapters: bookChange<() => string[]>(),
  typedChapterNumbers: request<() => number>(),
  deleteChapter: bookChange<(file: string) => ProjectRecord | null>(),
}

export const messages = {
  /** A book that was opened is on the screen. Without it, the next start does not reopen that book. */
  bookDrawn: message<() => void>(),
  showPublished: message<() => void>(),
  showInFolder: message<(path: string) => void>(),
}

export const events = {
  /** Paths from the book folder. */
  onBookChanged: event<{ files: string[] }>(),
}
