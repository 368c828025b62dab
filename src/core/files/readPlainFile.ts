// Reads files that a stranger may have made. Reading a FIFO blocks a thread for ever, and then the process cannot exit.

import { lstat, readFile, realpath, stat } from 'node:fs/promises'
import { basename } from 'node:path'
import { refuse } from '../../shared/errors'
import { ifThere } from './errorCode'
import { isWithin } from './insideFolder'

const MAX_RECORD_BYTES = 64 * 1024 * 1024

/** Follows links, so check the path first. */
export async function readPlainFile(path: string, mostBytes = Infinity): Promise<Buffer> {
  const entry = await stat(path)
  if (!entry.isFile()) refuse(`${basename(path)} is not an ordinary file, so it was not read.`)
  if (entry.size > mostBytes) refuse(`The file ${basename(path)} is too large to be read.`)
  return readFile(path)
}

/** The bytes of a record, or undefined when nothing has its name. Throws unless it is a plain file inside `folder`. */
export async function readRecordFile(folder: string, path: string): Promise<Buffer | undefined> {
  const entry = await ifThere(lstat(path))
  if (!entry) return undefined
  const [realFolder, real] = await Promise.all([realpath(folder), ifThere(realpath(path))])
  if (real ? !isWithin(realFolder, real) : entry.isSymbolicLink())
    refuse(`The file ${basename(path)} is a link to somewhere else on the disk, so it was not read.`)
  return ifThere(readPlainFile(path, MAX_RECORD_BYTES))
}
