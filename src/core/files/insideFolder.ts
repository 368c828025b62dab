// Validates paths that come from a window, a stored record or the connector.

import { lstat, realpath } from 'node:fs/promises'
import { basename, dirname, isAbsolute, join, relative, resolve, sep } from 'node:path'
import { ifThere } from './errorCode'

/** A lexical check: relative, "/"-separated, and no segment starts with a dot, which also rules out "..". */
export function isInnerPath(path: unknown, platform = process.platform): path is string {
  if (typeof path !== 'string' || path.includes('\0')) return false
  // On Windows "\" is a separator too, and ":" names a drive or an alternate data stream.
  if (platform === 'win32' && /[\\:]/.test(path)) return false
  return path.split('/').every((segment) => segment !== '' && !segment.startsWith('.'))
}

/** Whether the absolute path is the folder or lies below it. Links are not followed. */
export function isWithin(folder: string, path: string): boolean {
  const way = relative(folder, path)
  return way !== '..' && !way.startsWith(`..${sep}`) && !isAbsolute(way)
}

/**
 * The absolute path, or undefined when `path` escapes. Lexical only: use `realPathInside` before reading or writing.
 */
export function resolveInside(folder: string, path: unknown): string | undefined {
  if (!isInnerPath(path)) return undefined
  const full = resolve(folder, path)
  return isWithin(folder, full) ? full : undefined
}

/** Where the path leads through its links, or undefined when that cannot be told. */
export const realOf = (path: string) => realpath(path).catch(() => undefined)

/**
 * Like `realpath`, but the last segments need not exist. Undefined for a dangling symlink. A name that is not there may
 * be there in another Unicode form, in which the "é" of a file that came from a Mac is two characters.
 */
async function leadsTo(path: string): Promise<string | undefined> {
  const real = await ifThere(realpath(path))
  if (real) return real
  if (dirname(path) === path) return undefined
  const above = await leadsTo(dirname(path))
  if (!above) return undefined
  const name = basename(path)
  for (const form of new Set([name, name.normalize('NFC'), name.normalize('NFD')])) {
    const there = join(above, form)
    if (await ifThere(lstat(there))) return ifThere(realpath(there))
  }
  return join(above, name)
}

/**
 * The real path, or undefined when `path` escapes the folder, lexically or through a symlink. Call before reading or
 * writing. The file need not exist; a missing folder throws.
 */
export async function realPathInside(folder: string, path: unknown): Promise<string | undefined> {
  const full = resolveInside(folder, path)
  if (!full) return undefined
  const [realFolder, real] = await Promise.all([realpath(folder), leadsTo(full)])
  return real && isWithin(realFolder, real) ? real : undefined
}
