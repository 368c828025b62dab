import { join } from 'node:path'
import { folderGoneOnSave } from '../../shared/book/folders'
import { isBookFile, type ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { isFolder, makeFolder } from '../files/folders'
import { namesIn } from '../files/freeName'
import { isInnerPath, realPathInside } from '../files/insideFolder'

function refuseFile(file: unknown): never {
  return refuse(`Not a book file: ${file}`)
}

/** Every page path that comes from outside passes here first. */
export function assertBookFile(project: ProjectRecord, file: unknown): asserts file is string {
  if (!isInnerPath(file) || !isBookFile(project, file)) refuseFile(file)
}

/** The real path of a file in the book. Refuses when a symlink leads out of the book. */
export async function realPathInBook(root: string, file: string): Promise<string> {
  return (await realPathInside(root, file)) ?? refuseFile(file)
}

/** False also for an empty folder, which is all that an unplugged disk leaves behind on some systems. */
export async function hasBookFiles(root: string): Promise<boolean> {
  return (await namesIn(root)).some((name) => !name.startsWith('.'))
}

export async function assertBookIsThere(root: string): Promise<void> {
  if (!(await isFolder(root))) refuse(folderGoneOnSave(root))
}

/** Makes a folder of the book with its parents, but never the book folder itself. Returns its absolute path. */
export async function makeBookFolder(root: string, folder: string): Promise<string> {
  await assertBookIsThere(root)
  if (!folder) return root
  await realPathInBook(root, folder)
  let path = root
  for (const segment of folder.split('/')) {
    path = join(path, segment)
    await makeFolder(path)
  }
  return path
}
