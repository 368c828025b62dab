// Operations that change which pages a book has, and in what order.

import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { entryOf, fileNameOf, folderOf, inFolder } from '../../../shared/book/folders'
import { cleanName, withoutMd } from '../../../shared/book/names'
import { cleanPage, folderForPage, placeForPage } from '../../../shared/book/pages/newPage'
import { fileAfter, withKind, withoutPages } from '../../../shared/book/pages/pageRecords'
import { bookPage, orderWith, type ProjectRecord } from '../../../shared/book/project'
import type { PlacedPage } from '../../../shared/channels/book'
import { refuse } from '../../../shared/errors'
import { createAtomic } from '../../files/writeAtomic'
import { assertBookFile, makeBookFolder } from '../bookPaths'
import { changePage, changePages } from '../loadProject'
import { readProject } from '../readProject'
import { updateBookJson } from '../settings/bookJsonFile'
import { followArrival, forgetDeleted } from './followRecords'
import { moveFiles } from './moveFiles'
import { forgetPage } from './pageMemory'
import { uniqueName } from './pageNames'
import { readPageBytes, readPageText } from './pageStore'
import { takeSnapshot } from './snapshots'

interface NewPageFile {
  classic?: boolean
  /** Gives the page its place and marks before it is there, so that a crash cannot leave it without them. */
  enter?(file: string): Promise<unknown>
}

/** Creates a page under a free name. Call inside `changePages`. Returns its path from the book folder. */
export async function createPageFile(
  root: string,
  folder: string,
  stem: string,
  text: string,
  { classic, enter }: NewPageFile = {},
): Promise<string> {
  const path = await makeBookFolder(root, folder)
  const name = await uniqueName(path, stem, undefined, classic)
  const file = inFolder(folder, name)
  await forgetDeleted(root, [file])
  await enter?.(file)
  await createAtomic(join(path, name), text)
  forgetPage(root, file)
  return file
}

export async function createPage({ folder: root }: ProjectRecord, request: unknown): Promise<PlacedPage> {
  const page = cleanPage(request)
  const stem = cleanName(page.name)
  return changePages(root, async (project) => {
    function enter(file: string) {
      const entry = entryOf(project.folders.chapters, file)
      const order = orderWith(project, placeForPage(project, page), entry)
      // A page of this name that another program deleted may have left its marks behind.
      return updateBookJson(root, (book) => ({ ...withKind(withoutPages(book, [file]), entry, page.kind), order }), {
        gone: [file],
      })
    }
    const file = await createPageFile(root, folderForPage(project, page), stem, page.text, {
      classic: project.format === 'classic',
      enter: page.section === 'book' ? enter : undefined,
    })
    return { project: await readProject(root), file }
  })
}

/** Removes a page that was created with this text, unless it has been changed since. */
export function takeBackPage({ folder: root }: ProjectRecord, file: string, text: string): Promise<void> {
  return changePage(root, file, async (_, file) => {
    if ((await readPageText(root, file)) !== text) return
    await rm(join(root, file))
    forgetPage(root, file)
    await updateBookJson(root, (book) => withoutPages(book, [file]), { gone: [file] })
  })
}

function mayMove(project: ProjectRecord, file: string, target: string): boolean {
  const { journal, notes } = project.folders
  const kind = bookPage(project, file)?.kind
  if (folderOf(file) === target) return false
  if (kind) return target === notes && (kind === 'chapter' || kind === 'part')
  return folderOf(file) === journal || folderOf(file) === notes
}

/** Moves a page to the production notes, or with any other `to` to the journal. */
export function movePage({ folder: root }: ProjectRecord, file: string, to: unknown): Promise<PlacedPage> {
  return changePages(root, async (project) => {
    assertBookFile(project, file)
    const folder = to === 'notes' ? project.folders.notes : project.folders.journal
    if (!mayMove(project, file, folder))
      refuse('Only journal pages, production notes and chapters can be moved this way.')
    await makeBookFolder(root, folder)
    const moves = await moveFiles(root, [{ file, stem: withoutMd(fileNameOf(file)), folder }])
    return { project: await readProject(root), file: fileAfter(moves, file) }
  })
}

/** `trash` puts the file at an absolute path into the system's trash. The page's history stays in the book. */
export function deleteChapter(
  { folder: root }: ProjectRecord,
  file: string,
  trash: (path: string) => Promise<void>,
): Promise<ProjectRecord> {
  return changePage(root, file, async (_, file) => {
    await takeSnapshot(root, file, await readPageBytes(root, file))
    await trash(join(root, file))
    forgetPage(root, file)
    await updateBookJson(root, (book) => withoutPages(book, [file]), { gone: [file] })
    await followArrival(root, [{ from: file, to: '' }]).catch(() => {})
    return readProject(root)
  })
}

/** Pages that the list leaves out come last. */
export function reorderChapters({ folder: root }: ProjectRecord, files: readonly unknown[]): Promise<ProjectRecord> {
  return changePages(root, async (project) => {
    const order = files.map((file) => {
      assertBookFile(project, file)
      return entryOf(project.folders.chapters, file)
    })
    await updateBookJson(root, (book) => ({ ...book, order }))
    return readProject(root)
  })
}
