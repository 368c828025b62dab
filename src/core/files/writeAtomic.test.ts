/*
 * Checks writing through a temporary file by what can be seen from outside: permissions, error
 * messages, the folder's entries and the state of the disk at the flush.
 */
import { chmodSync, readdirSync, readFileSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { setImmediate } from 'node:timers/promises'
import { expect, test } from 'vitest'
import { spyOnSync } from '../../../test/support/spyOnSync'
import { tempFolder } from '../../../test/support/tempFolder'
import { withFileLock } from './fileLock'
import { createAtomic, writeAtomic } from './writeAtomic'

test.skipIf(process.platform === 'win32')(
  'a replaced file keeps its permissions unless others are asked for',
  async () => {
    const path = join(tempFolder({ 'a.md': 'old' }), 'a.md')
    chmodSync(path, 0o660)
    await writeAtomic(path, 'new')
    expect(statSync(path).mode & 0o777).toBe(0o660)
    await writeAtomic(path, 'secret', 0o600)
    expect(statSync(path).mode & 0o777).toBe(0o600)
  },
)

// `gone` does not exist, so opening the temporary file fails; `folder` is a directory, so only the
// last rename onto it does.
test.each([
  ['a write', 'gone/a.md', (path: string) => writeAtomic(path, '')],
  ['the rename', 'folder', (path: string) => writeAtomic(path, '')],
  ['a lock', 'gone/a.md', (path: string) => withFileLock(path, async () => {})],
])('a failure of %s names the file, not its temporary one', async (_, file, write) => {
  const path = join(tempFolder({ 'folder/a.md': '' }), file)
  const { code, message } = await write(path).catch((failure) => failure)
  expect(code).toMatch(/^E/)
  // A rename error quotes both paths, the temporary one first; from the first quote on, only the
  // target may be left.
  expect(message.slice(message.indexOf("'"))).toBe(`'${path}'`)
})

test('creating never replaces, and leaves no temporary file', async () => {
  const folder = tempFolder()
  await createAtomic(join(folder, 'a.md'), 'first')
  await expect(createAtomic(join(folder, 'a.md'), 'second')).rejects.toMatchObject({ code: 'EEXIST' })
  expect(readFileSync(join(folder, 'a.md'), 'utf8')).toBe('first')
  // A hard link gives the file a second name, so the temporary one has to go after success as well
  // as after EEXIST.
  expect(readdirSync(folder)).toEqual(['a.md'])
})

test('the whole new content is flushed to the disk before it replaces the old', async () => {
  const folder = tempFolder({ 'a.md': 'old' })
  const texts = () => readdirSync(folder).map((name) => readFileSync(join(folder, name), 'utf8'))
  const whenFlushed: string[][] = []
  const sync = await spyOnSync()
  sync.mockImplementation(async () => {
    // The wait gives a rename that did not await the flush time to happen, which the recorded
    // texts would then show.
    await setImmediate()
    whenFlushed.push(texts())
  })
  await writeAtomic(join(folder, 'a.md'), 'new')
  // One flush, with the old file still in place beside the complete new text; afterwards a single
  // file.
  expect([whenFlushed, texts()]).toEqual([[['old', 'new']], ['new']])
})
