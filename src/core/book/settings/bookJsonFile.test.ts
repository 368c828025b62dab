import { mkdirSync, readdirSync, renameSync, rmSync, statSync, symlinkSync } from 'node:fs'
import { readFile } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { chapterFiles, tempBook } from '../../../../test/support/tempBook'
import { FOLDER_GONE } from '../../../shared/book/folders'
import { shortDigest } from '../../files/fitName'
import { deleteChapter } from '../pages/pageOperations'
import { type OwnChange, onOwnChange, readBookJson, updateBookJson } from './bookJsonFile'

vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  return { ...fs, readFile: vi.fn(fs.readFile) }
})

const append = (root: string, entry: string) =>
  updateBookJson(root, (book) => ({ ...book, order: [...book.order, entry] }))

test('changes that overlap all arrive, under whatever path, and one that fails stops no other', async () => {
  const { root, stored } = await tempBook()
  symlinkSync(root, `${root} alias`)
  const failing = updateBookJson(root, () => JSON.parse('{'))
  const changes = [root, `${root}/`, `${root} alias`].flatMap((path) => [...'abc'].map((entry) => append(path, entry)))
  await expect(failing).rejects.toThrow(SyntaxError)
  await Promise.all(changes)
  expect(stored().order).toHaveLength(9)
  expect(readdirSync(root)).toEqual(['book.json'])
})

test.each(['{"order": [', '[1]'])('%s is kept aside once, and replaced by the next change', async (damaged) => {
  const { root, read, write, stored } = await tempBook()
  const copy = `book.unreadable-${shortDigest(damaged)}.json`
  write({ 'book.json': damaged })
  expect((await readBookJson(root)).order).toEqual([])
  const { ino } = statSync(join(root, copy))
  await append(root, 'a.md')
  expect([read(copy), statSync(join(root, copy)).ino, stored().order]).toEqual([damaged, ino, ['a.md']])
})

test('a damaged file stays when no copy of it can be kept', async () => {
  const { root, read, write } = await tempBook()
  write({ 'book.json': '{' })
  mkdirSync(join(root, `book.unreadable-${shortDigest('{')}.json`))
  await expect(append(root, 'a.md')).rejects.toThrow('no copy of it could be kept')
  expect(read('book.json')).toBe('{')
})

test.each(['', '{"order": ["a'])(
  'a file caught at %j while another program writes it is read again',
  async (caught) => {
    const { root, stored } = await tempBook({}, { order: ['a.md'] })
    vi.mocked(readFile).mockResolvedValueOnce(Buffer.from(caught))
    await append(root, 'b.md')
    expect(stored().order).toEqual(['a.md', 'b.md'])
    expect(readdirSync(root)).toEqual(['book.json'])
  },
)

test('a file that cannot be read for a moment is not replaced', async () => {
  const { root, stored } = await tempBook({}, { order: ['a.md'] })
  vi.mocked(readFile).mockRejectedValueOnce(Object.assign(new Error('busy'), { code: 'EBUSY' }))
  await expect(append(root, 'b.md')).rejects.toThrow('busy')
  expect(stored().order).toEqual(['a.md'])
})

test('a book that was moved away says so', async () => {
  const { root } = await tempBook()
  renameSync(root, `${root} moved`)
  await expect(append(root, 'a.md')).rejects.toThrow(FOLDER_GONE)
})

test('an own change tells its difference and the pages that went', async () => {
  const { root, project } = await tempBook(chapterFiles('A'), { leftOut: ['Chapters/A.md'] })
  const changes: OwnChange[] = []
  onTestFinished(onOwnChange((change) => changes.push(change)))
  await deleteChapter(project, 'Chapters/A.md', async (path) => rmSync(path))
  expect(changes).toMatchObject([
    { folder: root, before: { leftOut: ['Chapters/A.md'] }, renamed: [], gone: ['Chapters/A.md'] },
  ])
  expect(changes[0]!.after.leftOut).toBeUndefined()
})
