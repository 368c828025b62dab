/*
 * Leaves folders half made under chosen process ids, then runs the start-up cleaning over them,
 * and checks how a failed build is reported.
 */
import { spawnSync } from 'node:child_process'
import { existsSync, readdirSync, renameSync, writeFileSync } from 'node:fs'
import { writeFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { buildBeside, clearHalfMade } from './buildBeside'

/** Begins a folder in `parent` that is never finished, as a process of this id. Returns the path of its hidden half. */
async function beginAs(pid: number, parent: string): Promise<string> {
  // The hidden folder's name carries the process id, by which the cleaning tells a crashed build
  // from a running one.
  const own = vi.spyOn(process, 'pid', 'get').mockReturnValue(pid)
  const half = await new Promise<string>((begun) => {
    void buildBeside(join(parent, 'Book'), async (staging) => {
      await writeFile(join(staging, 'One.md'), 'words')
      begun(staging)
      // Never settles, so the `finally` that would discard the hidden folder is not reached, as in
      // a crash.
      return new Promise(() => {})
    })
  })
  own.mockRestore()
  return half
}

test('the next start removes what a crash left half made, in any folder, and nothing else', async () => {
  const data = tempFolder()
  const [parent, drive, book] = [
    tempFolder(),
    join(tempFolder({ 'Drive/mine.md': '' }), 'Drive'),
    tempFolder({ a: '' }),
  ]
  // Tells `buildBeside` where to keep its notes; without this first call it writes none.
  await clearHalfMade(data)
  const gone = spawnSync(process.execPath, ['-v']).pid
  const left = [await beginAs(gone, parent), await beginAs(gone, drive)]
  const live = await beginAs(process.ppid, parent)
  // This note holds the path of a real folder whose name differs from the note's, so only the note
  // may go.
  writeFileSync(join(data, `.new-copy.${gone}-0123abcd.kvl-tmp`), book)

  // With the parent folder out of reach the note must survive, or the later call could not find
  // what was left.
  renameSync(drive, `${drive} away`)
  await clearHalfMade(data)
  expect([...left, live, join(book, 'a')].map((path) => existsSync(path))).toEqual([false, false, true, true])
  renameSync(`${drive} away`, drive)
  expect(existsSync(left[1]!)).toBe(true)
  await clearHalfMade(data)
  expect([readdirSync(drive), readdirSync(data)]).toEqual([['mine.md'], readdirSync(parent)])
})

test('a failure names the folder that was to be made, not its hidden half', async () => {
  const parent = tempFolder()
  const made = buildBeside(join(parent, 'Book'), (staging) => writeFile(join(staging, 'No/One.md'), ''))
  await expect(made).rejects.toThrow(`'${join(parent, 'Book/No/One.md')}'`)
})
