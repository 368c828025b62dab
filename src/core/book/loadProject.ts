import { join } from 'node:path'
import { partFolders } from '../../shared/book/folders'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { withFileLock } from '../files/fileLock'
import { assertBookFile, assertBookIsThere } from './bookPaths'
import { inBookTurn, inPageTurn } from './bookTurn'
import { listerOf } from './listing'
import { finishMoves } from './pages/moveFiles'
import { hasPlan } from './pages/movePlan'
import { readProject } from './readProject'

/** Operations write the order of the pages that they see, so none may be hidden from them. */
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
  return withFileLock(join(root, 'pages'), async () => {
    await finishMoves(root)
    return operation(await readEveryPage(root))
  })
}

/**
 * Runs a page operation while no other runs on this book, in any process. It gets the book as it is by then, since
 * its caller's record may be some operations old, and reads it again with `readProject`.
 */
export function changePages<T>(root: string, operation: (project: ProjectRecord) => Promise<T>): Promise<T> {
  return inBookTurn(root, () => holdingPages(root, operation))
}

/** As `changePages`, for one page. The operation gets the name that the page has by then, and it has been checked. */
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

/** Reads any folder as a book. A renaming that is under way is waited for, and one that was cut off is finished. */
export async function loadProject(root: string): Promise<ProjectRecord> {
  const wasMoving = await hasPlan(root)
  const project = await readProject(root)
  if (!wasMoving && !(await hasPlan(root))) return project
  // On a disk that can't be written the book still opens, with the pages under the names they have.
  return changePages(root, async (finished) => finished).catch(() => readProject(root))
}
