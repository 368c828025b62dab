import { rename } from 'node:fs/promises'
import { setTimeout as pause } from 'node:timers/promises'
import { errorCode } from './errorCode'
import { exists } from './exists'

const HELD_CODES = ['EPERM', 'EBUSY', 'EACCES']
const PAUSES_MS = [10, 30, 100, 300, 600, 1000]

/** Retries, since Windows refuses to rename while a virus scanner or sync client has the file open. */
export async function renameOver(from: string, to: string): Promise<void> {
  for (const wait of process.platform === 'win32' ? PAUSES_MS : []) {
    try {
      return await rename(from, to)
    } catch (failure) {
      if (!HELD_CODES.includes(errorCode(failure) ?? '')) throw failure
      await pause(wait)
    }
  }
  await rename(from, to)
}

/** Throws EEXIST where a plain rename would overwrite the target. */
export async function renameToFree(from: string, to: string): Promise<void> {
  if (await exists(to)) throw Object.assign(new Error(`EEXIST: file already exists, '${to}'`), { code: 'EEXIST' })
  await renameOver(from, to)
}
