import { join } from 'node:path'
import type { ProjectRecord } from '../../shared/book/project'
import { withFileLock } from '../files/fileLock'
import { assertBookIsThere } from './bookPaths'
import { inBookTurn } from './bookTurn'
import { finishMoves } from './moveFiles'
import { hasPlan } from './movePlan'
import { readProject } from './readProject'

/**
 * Runs a page operation while no other runs on this book, in any process. It gets the book as it is by then, since
 * its caller's record may be some operations old, and reads it again with `readProject`.
 */
export function changePages<T>(root: string, operation: (project: ProjectRecord) => Promise<T>): Promise<T> {
  return inBookTurn(root, async () => {
    await assertBookIsThere(root)
    return withFileLock(join(root, 'pages'), async () => {
      await finishMoves(root)
      return operation(await readProject(root))
    })
  })
}

/** Reads any folder as a book. A renaming that is under way is waited for, and one that was cut off is finished. */
export async function loadProject(root: string): Promise<ProjectRecord> {
  const wasMoving = await hasPlan(root)
  const project = await readProject(root)
  if (!wasMoving && !(await hasPlan(root))) return project
  // On a disk that can't be written the book still opens, with the pages under the names they have.
  return changePages(root, async (finished) => finished).catch(() => readProject(root))
}
