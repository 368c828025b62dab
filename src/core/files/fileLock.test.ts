/*
 * Takes the lock in real temporary folders, against rivals in this process, against files left by
 * others, and with removals that fail. An empty folder afterwards shows that no lock file stayed
 * behind.
 */
import { spawnSync } from 'node:child_process'
import { readdirSync, utimesSync } from 'node:fs'
import { rm, unlink } from 'node:fs/promises'
import { join } from 'node:path'
import { setTimeout as pause } from 'node:timers/promises'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { withFileLock } from './fileLock'

// The real functions still run, but a single call can be made to fail.
vi.mock('node:fs/promises', { spy: true })

test('only one holds the lock at a time', async () => {
  const path = join(tempFolder(), 'book.json')
  let count = 0
  // Reads, waits, then writes, so two holders at once would lose a count and end below six.
  const slowIncrement = async () => {
    const before = count
    await pause(2)
    count = before + 1
  }
  await Promise.all(Array.from({ length: 6 }, () => withFileLock(path, slowIncrement)))
  expect(count).toBe(6)
})

test('the lock of a process that is gone counts for nothing, nor one whose id has gone to another', async () => {
  const ofGone = `book.json.lock-${spawnSync(process.execPath, ['--version']).pid}-00000000.kvl-tmp`
  // The parent process is running, so only the file's old time shows that this lock is abandoned.
  const ofYesterday = `book.json.lock-${process.ppid}-00000000.kvl-tmp`
  const folder = tempFolder({ [ofGone]: '', [ofYesterday]: '' })
  const yesterday = new Date(Date.now() - 86_400_000)
  utimesSync(join(folder, ofYesterday), yesterday, yesterday)

  await expect(withFileLock(join(folder, 'book.json'), () => Promise.reject(new Error('ran')))).rejects.toThrow('ran')
  expect(readdirSync(folder)).toEqual([])
})

test('a lock whose file could not be removed holds up nobody, and goes as soon as that works again', async () => {
  const folder = tempFolder()
  const path = join(folder, 'book.json')
  const readOnly = () => Promise.reject(new Error('EROFS: read-only file system'))
  vi.mocked(unlink).mockImplementationOnce(readOnly)
  // `release` falls back to `rm` when `unlink` fails, so both must fail for the file to stay.
  vi.mocked(rm).mockImplementationOnce(readOnly)
  await withFileLock(path, async () => {})
  expect(readdirSync(folder)).toHaveLength(1)

  const begun = Date.now()
  // The leftover is fresh and its process is running, so it is passed over only because this
  // process remembers that the lock is over.
  await withFileLock(path, async () => {})
  expect(readdirSync(folder)).toEqual([])
  expect(Date.now() - begun).toBeLessThan(5000)

  vi.mocked(unlink).mockImplementationOnce(readOnly)
  vi.mocked(rm).mockImplementationOnce(readOnly)
  await withFileLock(path, async () => {})
  // No further call takes the lock here, so the timed retry must remove the file.
  await vi.waitFor(() => expect(readdirSync(folder)).toEqual([]), 5000)
})
