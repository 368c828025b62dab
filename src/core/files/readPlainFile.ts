// Reads files that a stranger may have made. Reading a FIFO blocks a thread for ever, and then the process cannot exit.

import type { Stats } from 'node:fs'
import { lstat, readFile, realpath, stat } from 'node:fs/promises'
import { basename, dirname, relative, sep } from 'node:path'
import { refuse } from '../../shared/errors'
import { ifThere } from './errorCode'
import { realFolder } from './folders'
import { isWithin } from './insideFolder'

const MAX_RECORD_BYTES = 64 * 1024 * 1024

function readIfPlain(path: string, entry: Stats, mostBytes: number): Promise<Buffer> {
  if (!entry.isFile()) refuse(`${basename(path)} is not an ordinary file, so it was not read.`)
  if (entry.size > mostBytes) refuse(`The file ${basename(path)} is too large to be read.`)
  return readFile(path)
}

/** Follows links, so check the path first. */
export async function readPlainFile(path: string, mostBytes = Infinity): Promise<Buffer> {
  return readIfPlain(path, await stat(path), mostBytes)
}

/**
 * The bytes of a record, or undefined when nothing has its name. `path` is below `folder`; throws unless it
 * is a plain file that really lies there.
 */
export async function readRecordFile(folder: string, path: string): Promise<Buffer | undefined> {
  const entry = await ifThere(lstat(path))
  if (!entry) return undefined
  // The usual case has no link on the way, and every load of a book comes here several times.
  if (!entry.isSymbolicLink() && realFolder(folder, ...relative(folder, dirname(path)).split(sep).filter(Boolean)))
    return ifThere(readIfPlain(path, entry, MAX_RECORD_BYTES))
  const [realRoot, real] = await Promise.all([realpath(folder), ifThere(realpath(path))])
  if (real ? !isWithin(realRoot, real) : entry.isSymbolicLink())
    refuse(`The file ${basename(path)} is a link to somewhere else on the disk, so it was not read.`)
  return ifThere(readPlainFile(path, MAX_RECORD_BYTES))
}
