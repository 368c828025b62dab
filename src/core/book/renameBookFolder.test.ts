import { mkdirSync, readdirSync, rmSync, writeFileSync } from 'node:fs'
import { rename } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { chapterFiles, tempBook } from '../../../test/support/tempBook'
import { loadProject } from './loadProject'
import { changedOnDisk, readChapterFile } from './pages/pageStore'
import { renameBookFolder } from './renameBookFolder'

vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  return { ...fs, rename: vi.fn(fs.rename) }
})

test.each(['The Sea', 'BOOK'])(
  'a book renamed to %s forgets its first name and keeps guarding its pages',
  async (name) => {
    const { root } = await tempBook(chapterFiles('A'), { named: { folder: 'Book' } })
    await readChapterFile(root, 'Chapters/A.md')
    const renamed = await renameBookFolder(root, `${name}...?`)
    expect([readdirSync(dirname(root)), (await loadProject(renamed)).named]).toEqual([[name], undefined])
    writeFileSync(join(renamed, 'Chapters/A.md'), 'theirs')
    expect(await changedOnDisk(renamed, 'Chapters/A.md')).toBe(true)
  },
)

test('a name that is taken, in whatever letter case, renames nothing', async () => {
  const { root } = await tempBook()
  mkdirSync(join(root, '../sea'))
  await expect(renameBookFolder(root, 'Sea')).rejects.toThrow(
    'There is already a folder named “Sea” beside this book. Nothing was renamed.',
  )
})

test('a rename in two steps is undone when the second fails', async () => {
  const { root } = await tempBook()
  const renames = vi.mocked(rename)
  renames.mockImplementationOnce(renames.getMockImplementation()!).mockRejectedValueOnce(new Error('disk'))
  await expect(renameBookFolder(root, 'BOOK')).rejects.toThrow('disk')
  expect(readdirSync(dirname(root))).toEqual(['Book'])
})

test('a failure after the rename tells where the book is now', async () => {
  const { root } = await tempBook()
  rmSync(join(root, 'book.json'))
  mkdirSync(join(root, 'book.json'))
  await expect(renameBookFolder(root, 'Sea')).rejects.toMatchObject({ folder: join(root, '../Sea') })
})
