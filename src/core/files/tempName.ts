// The names of temporary files and locks. They tell who made them, so that what a crash left can be removed.

import { randomBytes } from 'node:crypto'
import { basename, dirname, join } from 'node:path'
import { fitName, MAX_NAME_BYTES } from './fitName'

export const TEMP_SUFFIX = '.kvl-tmp'

/** The suffix of temporary files and locks: unique, and with the process id in it. */
export function tempTail(): string {
  return `${process.pid}-${randomBytes(4).toString('hex')}${TEMP_SUFFIX}`
}

/** What a temporary file or a lock is for and who made it. Undefined for any other name. */
export function parseTempName(name: string): { target: string; pid: number } | undefined {
  const [, target, pid] = /^(.+)[.-](\d+)-[0-9a-f]{8}\.kvl-tmp$/s.exec(name) ?? []
  return target ? { target, pid: Number(pid) } : undefined
}

export function tempPathFor(path: string): string {
  const tail = `.${tempTail()}`
  return join(dirname(path), fitName(basename(path), MAX_NAME_BYTES - tail.length) + tail)
}

/** The message reaches the author, who knows `path` but not the temporary file or lock that stood in for it. */
export function asFailureOf(path: string, temp: string, failure: unknown): unknown {
  if (failure instanceof Error) failure.message = failure.message.replace(`'${temp}' -> `, '').replace(temp, () => path)
  return failure
}
