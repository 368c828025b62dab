import { cpSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { chapterFiles, historyOf, type TempBook, tempBook } from '../../../../test/support/tempBook'
import { tempFolder } from '../../../../test/support/tempFolder'
import { createPage, deleteChapter } from './pageOperations'
import { readChapterFile, restoreSnapshot, SNAPSHOT_EVERY_MS, saveChapterFile } from './pageStore'
import { renamePageFile } from './renamePages'
import { renumberChapters } from './renumbering'
import { listSnapshots, takeSnapshot } from './snapshots'

const ONE = 'Chapters/2 One.md'
const OTHER = 'Chapters/2 Other.md'

/** What may happen after another program has written over a page, or removed it. Returns where the page's History is. */
const NEXT: Record<string, (book: TempBook) => Promise<string>> = {
  'the page is saved again': async ({ root }) => {
    await readChapterFile(root, ONE)
    await saveChapterFile(root, ONE, 'later')
    return ONE
  },
  'the page is renamed': async ({ project }) => (await renamePageFile(project, ONE, 'New')).file,
  'the chapters are renumbered': async ({ project }) => {
    await renumberChapters(project, true)
    return 'Chapters/1 One.md'
  },
  'an earlier text is restored': async ({ root }) => {
    await takeSnapshot(root, ONE, 'earlier')
    const [earlier] = await listSnapshots(root, ONE)
    await restoreSnapshot(root, ONE, earlier!.id)
    return ONE
  },
  'the page goes into the trash': async ({ project }) => {
    await deleteChapter(project, ONE, async (path) => rmSync(path))
    return ONE
  },
  'a page of its name is created': async ({ root, project }) => {
    rmSync(join(root, ONE))
    return (await createPage(project, { section: 'book', name: '2 One', text: 'new' })).file
  },
  'another page gets its name': async ({ root, project }) => {
    await saveChapterFile(root, OTHER, 'other words')
    rmSync(join(root, ONE))
    return (await renamePageFile(project, OTHER, '2 One')).file
  },
}

test.each(Object.entries(NEXT))('saved words that are overwritten are in History when %s', async (_, next) => {
  const book = await tempBook(chapterFiles('2 One', '2 Other'))
  await saveChapterFile(book.root, ONE, 'saved words')
  book.write({ [ONE]: 'an older version' })
  const file = await next(book)
  expect((await historyOf(book.root, file)).filter((text) => text === 'saved words')).toHaveLength(1)
})

test('what is typed while a page waits for the author’s choice is in History, as often as if it were saved', async () => {
  vi.useFakeTimers({ toFake: ['Date'] })
  onTestFinished(() => void vi.useRealTimers())
  const { root, read, write } = await tempBook(chapterFiles('A'))
  const type = (text: string) => saveChapterFile(root, 'Chapters/A.md', text)
  await type('saved')
  write({ 'Chapters/A.md': 'theirs' })
  for (let count = 1; count <= 5; count++) {
    expect(await type(`typed ${count}`)).toMatchObject({ ok: false, changedElsewhere: true })
    vi.advanceTimersByTime(SNAPSHOT_EVERY_MS / 3)
  }
  expect(read('Chapters/A.md')).toBe('theirs')
  expect(await historyOf(root, 'Chapters/A.md')).toEqual(['typed 5', 'typed 4', 'saved', 'text of A'])
})

test('a copied book has the times of its earlier texts, and of the latest', async () => {
  vi.useFakeTimers({ toFake: ['Date'], now: new Date('2025-03-04T09:15:02.117Z') })
  onTestFinished(() => void vi.useRealTimers())
  const { root } = await tempBook(chapterFiles('A'))
  await saveChapterFile(root, 'Chapters/A.md', 'new')
  const copy = join(tempFolder(), 'Copy')
  cpSync(root, copy, { recursive: true })
  expect(await listSnapshots(copy, 'Chapters/A.md')).toMatchObject([{ takenAt: Date.now() }])
  writeFileSync(join(copy, 'Chapters/A.md'), 'theirs')
  expect(await listSnapshots(copy, 'Chapters/A.md')).toMatchObject([
    { takenAt: Date.now() + 1 },
    { takenAt: Date.now() },
  ])
})
