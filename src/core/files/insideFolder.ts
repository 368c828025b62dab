// The one judge of paths that come from a page, a stored record or the connector.

import { lstat, realpath } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import { ifThere } from './errorCode'

/** By its text alone: relative, "/"-separated, and through nothing hidden, which rules out ".." too. */
export function isInnerPath(path: unknown, platform = process.platform): path is string {
  if (typeof path !== 'string' || path.includes('\0')) return false
  // There "\" parts folders too, and ":" names a drive or a file's hidden stream.
  if (platform === 'win32' && /[\\:]/.test(path)) return false
  return path.split('/').every((segment) => segment !== '' && !segment.startsWith('.'))
}

/** Whether the absolute path is the folder or lies below it. Links are not followed. */
export function isWithin(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/** The absolute path, or undefined when `path` does not stay inside. Enough for naming a file, not for its bytes. */
export function resolveInside(folder: string, path: unknown): string | undefined {
  if (!isInnerPath(path)) return undefined
  const full = resolve(folder, path)
  return isWithin(folder, full) ? full : undefined
}

/** Where a path leads, also when its last steps are yet to be made. A link to nowhere has no answer. */
async function leadsTo(path: string): Promise<string | undefined> {
  const real = await ifThere(realpath(path))
  if (real) return real
  if ((await ifThere(lstat(path)))?.isSymbolicLink() || dirname(path) === path) return undefined
  const above = await leadsTo(dirname(path))
  return above && join(above, basename(path))
}

/**
 * The real path, or undefined when `path` leads out of the folder by its text or through a link. Ask this before
 * bytes are read or written. The file need not exist; a folder that is gone fails with the file system's error.
 */
export async function realPathInside(folder: string, path: unknown): Promise<string | undefined> {
  const full = resolveInside(folder, path)
  if (!full) return undefined
  const [realFolder, real] = await Promise.all([realpath(folder), leadsTo(full)])
  return real && isWithin(realFolder, real) ? real : undefined
}
