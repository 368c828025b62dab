import { partFolders } from '../../shared/book/folders'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { assertBookFile, assertBookIsThere } from './bookPaths'
import { inBookTurn, inPageTurn, withPagesLock } from './bookTurn'
import { listerOf } from './listing'
import { storeNamesOnDisk } from './namesOnDisk'
import { finishMoves } from './pages/moveFiles'
import { hasPlan } from './pages/movePlan'
import { carryRenamedElsewhere } from './pages/pageMemory'
import { readProject } from './readProject'

/** Operations rewrite the page order from what they list, so an unreadable folder must fail them. */
async function readEveryPage(root: string): Promise<ProjectRecord> {
  const list = listerOf(root)
  const project = await readProject(root, list)
  for (const folder of [project.folders.chapters, ...partFolders(project.folders)]) {
    if ((await list(folder)).unreadable)
      refuse(`The folder ${folder || project.title} could not be read just now, so nothing was changed.`)
  }
  return project
}

async function holdingPages<T>(root: string, operation: (project: ProjectRecord) => Promise<T>): Promise<T> {
  await assertBookIsThere(root)
  return withPagesLock(root, async () => {
    await finishMoves(root)
    await storeNamesOnDisk(root)
    return operation(await readEveryPage(root))
  })
}

/**
 * Runs a page operation under the book's cross-process lock. The operation gets a fresh record, since the caller's may
 * be stale, and uses `readProject` to read it again.
 */
export function changePages<T>(root: string, operation: (project: ProjectRecord) => Promise<T>): Promise<T> {
  return inBookTurn(root, () => holdingPages(root, operation))
}

/** Like `changePages`, for one page. The operation gets the page's current path, already validated. */
export function changePage<T>(
  root: string,
  file: string,
  operation: (project: ProjectRecord, file: string) => Promise<T>,
): Promise<T> {
  return inPageTurn(root, file, (file) =>
    holdingPages(root, (project) => {
      assertBookFile(project, file)
      return operation(project, file)
    }),
  )
}

/** Reads any folder as a book. Waits for a rename in progress, and finishes one that was interrupted. */
export async function loadProject(root: string): Promise<ProjectRecord> {
  const wasMoving = await hasPlan(root)
  let project = await readProject(root)
  // On a read-only disk the book still opens, with its pages under their present names.
  if (wasMoving || (await hasPlan(root)))
    project = await changePages(root, async (finished) => finished).catch(() => readProject(root))
  for (const move of project.translation?.renamed ?? []) carryRenamedElsewhere(root, move)
  return project
}
