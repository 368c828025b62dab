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

  function adoptWithin<Result extends { project: ProjectRecord }>(result: Result): Result {
    adopt(result.project)
    return result
  }

  handle('create-page', (page) => {
    if (current().journalOnly && asRecord(page).section !== 'journal') refuse(JOURNAL_ONLY)
    return createPage(current(), page).then(adoptWithin)
  })

  handle('move-page', (file, to) => {
    if (current().journalOnly) refuse(JOURNAL_ONLY)
    return movePage(current(), file, to).then(adoptWithin)
  })

  handle('rename-chapter', (file, name) => renameChapter(current(), file, plainText(name)).then(adoptWithin))
  handle('reorder-chapters', (files) =>
    reorderChapters(current(), Array.isArray(files) ? files : refuse('Invalid page order')).then(adopt),
  )

  handle('set-page-kind', (file, kind) => setPageKind(current(), file, kind).then(adopt))
  handle('set-page-start', (file, start) => setPageStart(current(), file, start).then(adopt))
  handle('set-page-side', (file, side) => setPageSide(current(), file, side).then(adopt))
  handle('set-page-spaced', (file, spaced) => setPageSpaced(current(), file, spaced).then(adopt))
  handle('set-page-status', (file, status) => setPageStatus(current(), file, status).then(adopt))
  handle('set-page-statuses', (statuses) => setPageStatuses(current(), statuses).then(adopt))

  handle('set-page-left-out', async (file, leftOut) => {
    const project = await setPageLeftOut(current(), file, leftOut)
    marks.markSet(project, 'leftOut', file)
    return adopt(project)
  })

  handle('set-page-numbered', async (file, numbered) => {
    const project = await setPageNumbered(current(), file, numbered)
    marks.markSet(project, 'unnumbered', file)
    return adopt(project)
  })

  handle('chapter-context-menu', async (file, left) => {
    assertBookFile(current(), file)
    const chosen = await window.get()?.popUpMenu(pageMenu(current(), file, left !== false))
    return (chosen as PageChoice | undefined) ?? null
  })
}
