// A cross-process lock. Each contender creates a uniquely named file, then looks for the others' files: of two that
// race, at least one sees the other and backs off. Names are never reused, so removing a dead process's file cannot
// remove a live lock.

import { lstat, readdir, rm, unlink, utimes, writeFile } from 'node:fs/promises'
import { basename, dirname, join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { refuse } from '../../shared/errors'
import { errorCode, ifThere } from './errorCode'
import { asFailureOf, TEMP_SUFFIX, tempTail } from './tempName'

const TOUCH_EVERY_MS = 2000
/** A process id may be reused after a restart, or come from another computer through a synced folder. */
const ABANDONED_AFTER_MS = 20_000
const GIVE_UP_AFTER_MS = 30_000
const REMOVE_AGAIN_MS = 500

/** Locks of this process that are over, but whose files could not be removed, as on a disk that became read-only. */
const stuck = new Set<string>()

async function isHeld(lock: string, pid: number): Promise<boolean> {
  const touched = !stuck.has(lock) && isRunning(pid) && (await ifThere(lstat(lock)))?.mtimeMs
  if (touched && Math.abs(Date.now() - touched) < ABANDONED_AFTER_MS) return true
  await release(lock)
  return false
}

async function hasRival(folder: string, prefix: string, own: string): Promise<boolean> {
  for (const name of await readdir(folder)) {
    if (name === own || !name.startsWith(prefix) || !name.endsWith(TEMP_SUFFIX)) continue
    if (await isHeld(join(folder, name), Number.parseInt(name.slice(prefix.length), 10))) return true
  }
  return false
}

async function release(lock: string): Promise<void> {
  try {
    // Every save comes here, and `rm` takes three calls. Its retries are for Windows' virus scanners.
    await unlink(lock).catch(() => rm(lock, { force: true, maxRetries: 3 }))
    stuck.delete(lock)
  } catch {
    stuck.add(lock)
    // Another process takes it for a lock that is held.
    setTimeout(() => stuck.has(lock) && release(lock), REMOVE_AGAIN_MS).unref()
  }
}

/** Runs `work` holding the lock of this path. The lock is not fair, so queue first within a process. */
export async function withFileLock<T>(path: string, work: () => Promise<T>): Promise<T> {
  const folder = dirname(path)
  const prefix = `${basename(path)}.lock-`
  const deadline = Date.now() + GIVE_UP_AFTER_MS
  do {
    const name = prefix + tempTail()
    const lock = join(folder, name)
    await writeFile(lock, '', { flag: 'wx' }).catch((failure) => Promise.reject(asFailureOf(path, lock, failure)))
    const touching = setInterval(() => utimes(lock, new Date(), new Date()).catch(() => {}), TOUCH_EVERY_MS)
    try {
      if (!(await hasRival(folder, prefix, name))) return await work()
    } finally {
      clearInterval(touching)
      await release(lock)
    }
    await pause(2 + Math.random() * 20)
  } while (Date.now() < deadline)
  return refuse('Another program is changing this book just now, so nothing was changed. Please try again.')
}

/** Whether a local process has this id. After a restart the id may have been reused. */
export function isRunning(pid: number): boolean {
  try {
    return pid > 0 && process.kill(pid, 0)
  } catch (failure) {
    return errorCode(failure) === 'EPERM'
  }
}
