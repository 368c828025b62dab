import { lstatSync } from 'node:fs'
import { mkdir, readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { errorCode } from './errorCode'

/** Follows links. */
export async function isFolder(path: string): Promise<boolean> {
  return (await stat(path).catch(() => undefined))?.isDirectory() ?? false
}

/** Whether each step from `root` is a folder itself, not a link to one. */
export function realFolder(root: string, ...segments: string[]): boolean {
  try {
    return segments.every((_, last) => lstatSync(join(root, ...segments.slice(0, last + 1))).isDirectory())
  } catch {
    return false
  }
}

/** Creates one folder unless the name exists. Not recursive: its parents may have been moved away on purpose. */
export async function makeFolder(path: string): Promise<void> {
  await mkdir(path).catch((failure) => {
    if (errorCode(failure) !== 'EEXIST') throw failure
  })
}

/**
 * Creates a folder with its parents. Node's own way to do so says "not found" whatever kept it from making one, such as a
 * disk that is full or cannot be written to. Asked for that one alone, it gives the reason.
 */
export async function makeFolders(path: string): Promise<void> {
  try {
    await mkdir(path, { recursive: true })
  } catch (failure) {
    const { code, path: refused } = failure as NodeJS.ErrnoException
    if (code !== 'ENOENT' || !refused) throw failure
    await mkdir(refused)
    await makeFolders(path)
  }
}

/** The regular files below a folder of `root`, as paths from `root`. Skips links, hidden names and what cannot be read. */
export async function filesUnder(root: string, folder: string): Promise<string[]> {
  if (!folder) return []
  const files: string[] = []
  for (const entry of await readdir(join(root, folder), { withFileTypes: true }).catch(() => [])) {
    if (entry.name.startsWith('.')) continue
    const path = `${folder}/${entry.name}`
    if (entry.isDirectory()) files.push(...(await filesUnder(root, path)))
    else if (entry.isFile()) files.push(path)
  }
  return files
}
