/*
 * Builds records of a book and its settings, and a scripted main process that keeps the book in
 * memory. `disk` holds the text of each page, and `lastSeen` the text that was last read, shown or
 * saved. Where the two differ, a save is refused unless it insists. The project is worked out from
 * `disk` at each request, so a page added or removed there shows in the next answer, unless `more`
 * brings its own chapters.
 */
import { SIGNED_OUT_STATUS } from '../../src/shared/account/status'
import { EMPTY_META } from '../../src/shared/book/details/details'
import { NEW_BOOK_FOLDERS } from '../../src/shared/book/folders'
import { CHANGED_ELSEWHERE, type PageEntry } from '../../src/shared/book/pages/pages'
import { DEFAULT_PAGE_SETUP } from '../../src/shared/book/paper/pageSetup'
import type { ProjectRecord } from '../../src/shared/book/project'
import { DEFAULT_BOOK_STYLE } from '../../src/shared/bookStyle/bookStyle'
import { refuse } from '../../src/shared/errors'
import { DEFAULTS, type PageSettings } from '../../src/shared/settings/settings'
import { fakeApi } from './fakeApi'

export function pageSettings(more: Partial<PageSettings> = {}): PageSettings {
  return { ...DEFAULTS, shelf: [], customLooks: [], ...more }
}

export function chapterEntry(file: string, more: Partial<PageEntry> = {}): PageEntry {
  // The pattern takes off both the folders and the ending, for which it needs the `g` flag:
  // `Chapters/One.md` becomes `One`.
  return { file, name: file.replace(/^.*\/|\.md$/g, ''), kind: 'chapter', ...more }
}

export function projectRecord(files: string[], more: Partial<ProjectRecord> = {}): ProjectRecord {
  return {
    folder: '/books/Tides',
    title: 'Tides',
    format: 'markdown',
    folders: NEW_BOOK_FOLDERS,
    chapters: files.map((file) => chapterEntry(file)),
    journal: [],
    notes: [],
    extras: [],
    pageSetup: DEFAULT_PAGE_SETUP,
    style: DEFAULT_BOOK_STYLE,
    meta: EMPTY_META,
    ...more,
  }
}

/**
 * A fake main process, without accounts, whose last book has these chapters. It guards a page as the store does.
 * To change `disk` is to change the book from outside.
 */
export function fakeBook(pages: Record<string, string>, more: Partial<ProjectRecord> = {}) {
  const disk = { ...pages }
  const lastSeen: Record<string, string> = {}
  const project = () => projectRecord(Object.keys(disk), more)
  // A page that was never seen, or that is gone from `disk`, does not count as changed, so a save
  // of it goes through.
  const changed = (file: string) => file in disk && file in lastSeen && disk[file] !== lastSeen[file]

  const main = fakeApi({
    getSettings: () => pageSettings(),
    accountStatus: () => SIGNED_OUT_STATUS,
    reopenLastFolder: project,
    refreshProject: project,
    checkPictures: () => null,
    rememberPage: () => {},
    keepCopy: () => {},
    chapterChangedOnDisk: changed,
    chapterShown(file, text) {
      lastSeen[file] = text
    },
    readChapter(file, remember) {
      const text = disk[file] ?? refuse('There is no such file.')
      if (remember !== false) lastSeen[file] = text
      return text
    },
    readAllChapters: () => project().chapters.map((page) => ({ ...page, text: disk[page.file] ?? '' })),
    saveChapter(file, text, keepMine) {
      if (changed(file) && !keepMine) return { ok: false, error: CHANGED_ELSEWHERE, changedElsewhere: true }
      // Both are set together, or the next save would take this one for a change from outside.
      disk[file] = lastSeen[file] = text
      return { ok: true, savedAt: Date.now() }
    },
    createPage({ name, text }) {
      disk[`${name}.md`] = text
      return { project: project(), file: `${name}.md` }
    },
  })
  return { ...main, disk, project }
}
