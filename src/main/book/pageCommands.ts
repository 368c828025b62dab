/*
 * Carries the window's page requests to the operations that change a book. A handler takes the
 * current record when the request arrives, waits for the operation and passes the record it yields
 * to `adoptIfCurrent`, so that later requests can build on it. The context menu changes nothing
 * itself and only answers with the chosen item.
 */
import { assertBookFile } from '../../core/book/bookPaths'
import { createPage, movePage, reorderChapters } from '../../core/book/pages/pageOperations'
import { renameChapter } from '../../core/book/pages/renamePages'
import {
  setPageKind,
  setPageLeftOut,
  setPageNumbered,
  setPageSide,
  setPageSpaced,
  setPageStart,
  setPageStatus,
  setPageStatuses,
} from '../../core/book/settings/pageMarks'
import type { PageChoice } from '../../shared/book/pages/pageChoices'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { JOURNAL_ONLY } from '../../shared/shelf/journals'
import { asRecord, plainText } from '../../shared/values'
import type { Host } from '../host'
import type { KeptMarks } from './keptMarks'
import { pageMenu } from './pageMenu'

/** Channels that create, rename, move and mark pages. The operations validate their arguments. */
export function registerPageCommands({ book, handle, window }: Host, marks: KeptMarks): void {
  const { current, adoptIfCurrent: adopt } = book

  // For operations that answer with more than the record: the record inside is adopted, and the
  // window still gets the whole result. A bare record goes straight to `adopt`.
  function adoptWithin<Result extends { project: ProjectRecord }>(result: Result): Result {
    adopt(result.project)
    return result
  }

  handle('createPage', (page) => {
    // A request that names no section counts as one for outside the journal, so a journal-only
    // book refuses it too.
    if (current().journalOnly && asRecord(page).section !== 'journal') refuse(JOURNAL_ONLY)
    return createPage(current(), page).then(adoptWithin)
  })

  handle('movePage', (file, to) => {
    if (current().journalOnly) refuse(JOURNAL_ONLY)
    return movePage(current(), file, to).then(adoptWithin)
  })

  handle('renameChapter', (file, name) => renameChapter(current(), file, plainText(name)).then(adoptWithin))
  handle('reorderChapters', (files) =>
    reorderChapters(current(), Array.isArray(files) ? files : refuse('Invalid page order')).then(adopt),
  )

  handle('setPageKind', (file, kind) => setPageKind(current(), file, kind).then(adopt))
  handle('setPageStart', (file, start) => setPageStart(current(), file, start).then(adopt))
  handle('setPageSide', (file, side) => setPageSide(current(), file, side).then(adopt))
  handle('setPageSpaced', (file, spaced) => setPageSpaced(current(), file, spaced).then(adopt))
  handle('setPageStatus', (file, status) => setPageStatus(current(), file, status).then(adopt))
  handle('setPageStatuses', (statuses) => setPageStatuses(current(), statuses).then(adopt))

  handle('setPageLeftOut', async (file, leftOut) => {
    const project = await setPageLeftOut(current(), file, leftOut)
    marks.markSet(project, 'leftOut', file)
    return adopt(project)
  })

  handle('setPageNumbered', async (file, numbered) => {
    const project = await setPageNumbered(current(), file, numbered)
    // Noted only once the setting has gone through, and under the opposite of the argument's name,
    // whether `numbered` is true or false.
    marks.markSet(project, 'unnumbered', file)
    return adopt(project)
  })

  handle('chapterContextMenu', async (file, left) => {
    assertBookFile(current(), file)
    // Without a window, or when the menu is closed without a choice, the answer is null. Only an
    // explicit `false` hides the left side; leaving the argument out shows it.
    const chosen = await window.get()?.popUpMenu(pageMenu(current(), file, left !== false))
    return (chosen as PageChoice | undefined) ?? null
  })
}
