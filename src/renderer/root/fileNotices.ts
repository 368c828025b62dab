// What the window says by itself about the open book's files: a page that is not saved or has gone, and damage.

import { BOOK_FILE, FOLDER_GONE } from '../../shared/book/folders'
import { pageNameOf } from '../../shared/book/names'
import { CHANGED_ELSEWHERE } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { shownNames } from '../../shared/bookStyle/chapterNumbers'
import type { PageSessionState } from '../editor/session/pageSession'
import type { SliceTools } from './store'

/** Begins what the author is told when a page that cannot be saved keeps her from leaving it. */
export const STAYS_OPEN = 'This page could not be saved, so it stays open.'

export function fileNotices(get: SliceTools['get']) {
  let saveErrorShown: string | null = null
  const damageTold = new Set<string>()

  /** In a book that numbers its chapters, the file “4” may be of the page that the sidebar calls 6. */
  function named(file: string): string {
    const [name, fileName] = [shownNames(get().project)({ file }), pageNameOf(file)]
    return name === fileName ? `“${name}”` : `“${name}” (the file “${fileName}”)`
  }

  return {
    /** Call it while the book still has the page. */
    pageGone: (file: string) =>
      get().showNotice(`The page ${named(file)} is gone: its file was moved, renamed or deleted outside the app.`),

    pageMadeAgain: (file: string) =>
      get().showNotice(
        `The page ${named(file)} was moved, renamed or deleted outside the app while you were writing in it, so it was saved again under that name. If it was renamed, your book now has it twice.`,
      ),

    damage({ folder, title, damagedCopy }: ProjectRecord): void {
      if (!damagedCopy || damageTold.has(folder + damagedCopy)) return
      damageTold.add(folder + damagedCopy)
      get().showNotice(
        `The ${BOOK_FILE} of “${title}” was damaged, so its page order, details and settings were reset. Its pages are untouched. The damaged file is kept in its folder as “${damagedCopy}”.`,
      )
    },

    saveState({ saveState, saveError, unreadable }: PageSessionState): void {
      const { notice, showNotice } = get()
      // An unreadable page and a conflict have bars of their own.
      if (saveState === 'error' && saveError && !unreadable && saveError !== CHANGED_ELSEWHERE) {
        const folderGone = saveError.startsWith(FOLDER_GONE)
        // Shown once: every retry fails the same way, and the status bar still says "Not saved".
        if (saveErrorShown && (!folderGone || saveErrorShown === saveError)) return
        saveErrorShown = folderGone ? saveError : `This page could not be saved. The app keeps trying. ${saveError}`
        showNotice(saveErrorShown)
      } else if (saveState === 'saved') {
        // Or it would go on saying that saved words are in danger.
        if (notice && (notice === saveErrorShown || notice.startsWith(STAYS_OPEN))) showNotice(null)
        saveErrorShown = null
      }
    },
  }
}
