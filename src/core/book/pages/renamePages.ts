import { join } from 'node:path'
import { entryOf, fileNameOf, folderOf } from '../../../shared/book/folders'
import { cleanName } from '../../../shared/book/names'
import { fileAfter } from '../../../shared/book/pages/pageRecords'
import { type PageEntry, type PageMove, readsAsChapter } from '../../../shared/book/pages/pages'
import { bookPage, orderOf, type ProjectRecord } from '../../../shared/book/project'
import { beginsWithTitle, headingsOf, withHeadingAt, withTitleLine } from '../../../shared/book/text/headings'
import {
  addedTitle,
  asRenamed,
  nameOnPage,
  readsAs,
  renamedHeading,
  titleForName,
} from '../../../shared/book/text/renamedHeading'
import type { PlacedPage } from '../../../shared/channels/book'
import { readsAsSpread } from '../../../shared/spread/spreadText'
import { assertBookFile } from '../bookPaths'
import { changePages } from '../loadProject'
import { readProject } from '../readProject'
import { updateBookJson } from '../settings/bookJsonFile'
import { moveFiles } from './moveFiles'
import type { Naming, WantedName } from './movePlan'
import { uniqueName } from './pageNames'
import { rewritePage } from './pageStore'

/** Call inside `changePages`. Returns the moves that were made. */
export async function renameInPlace(project: ProjectRecord, wanted: WantedName[], naming: Naming): Promise<PageMove[]> {
  const { folder: root, folders } = project
  // Pages missing from book.json's order are sorted by name, so renaming them could reorder the book.
  const order = orderOf(project)
  const chapters = wanted.map(({ file }) => entryOf(folders.chapters, file)).filter((entry) => order.includes(entry))
  await updateBookJson(root, (book) =>
    chapters.every((entry) => book.order.includes(entry)) ? book : { ...book, order },
  )
  return moveFiles(root, wanted, naming)
}

async function rename(project: ProjectRecord, file: string, newName: string): Promise<string> {
  assertBookFile(project, file)
  const stem = cleanName(newName)
  const classic = project.format === 'classic'
  const current = fileNameOf(file)
  if ((await uniqueName(join(project.folder, folderOf(file)), stem, current, classic)) === current) return file
  return fileAfter(await renameInPlace(project, [{ file, stem }], { classic }), file)
}

/** Changes the name only; `renameChapter` lets the heading follow. */
export function renamePageFile({ folder: root }: ProjectRecord, file: string, newName: string): Promise<PlacedPage> {
  return changePages(root, async (project) => {
    const renamed = await rename(project, file, newName)
    return { project: await readProject(root), file: renamed }
  })
}

/** Pages may trade names. `files` are the new paths in the order of the requests. */
export function renamePageFiles(
  { folder: root }: ProjectRecord,
  requests: readonly { file: string; to: string }[],
): Promise<{ project: ProjectRecord; files: string[] }> {
  return changePages(root, async (project) => {
    const stems = new Map<string, string>()
    for (const { file, to } of requests) {
      assertBookFile(project, file)
      stems.set(file, cleanName(to))
    }
    const wanted = [...stems].map(([file, stem]) => ({ file, stem }))
    const moves = await renameInPlace(project, wanted, { classic: project.format === 'classic' })
    return { project: await readProject(root), files: requests.map(({ file }) => fileAfter(moves, file)) }
  })
}

function retitle(project: ProjectRecord, page: PageEntry, text: string, newName: string): string {
  const [from, to] = [nameOnPage(project, page), titleForName(project, page, newName)]
  const lines = asRenamed(project, page, headingsOf(text, project.format), beginsWithTitle(text))
  const named = lines.find(({ heading }) => readsAs(heading, from) || readsAs(heading, to))
  // The window has given the open page's title the new name already. A section may still have the old one.
  if (named && !readsAs(named.heading, from)) return text
  const headings = lines.map(({ heading, level }) => ({ text: heading, level }))
  const change = renamedHeading(headings, from, to)
  const line = change && lines[change.index]?.line
  if (change && line !== undefined) return withHeadingAt(text, line, change.heading, project.format)
  const title = addedTitle(project, page, lines, to)
  return title && !readsAsSpread(text, project.meta) ? withTitleLine(text, title) : text
}

export function renameChapter(
  { folder: root }: ProjectRecord,
  file: string,
  newName: string,
): Promise<PlacedPage & { retitled: boolean }> {
  return changePages(root, async (project) => {
    const renamed = await rename(project, file, newName)
    const page = bookPage(project, file)
    const retitled =
      page !== undefined &&
      (readsAsChapter(page.kind) || page.kind === 'part') &&
      (await rewritePage(
        root,
        renamed,
        (text) => retitle(project, page, text, newName),
        'The page was renamed, but its heading could not be changed: ',
      ))
    return { project: await readProject(root), file: renamed, retitled }
  })
}
