/*
 * Drives the progress log through real book folders on disk, with saves through the page store
 * standing for writing here and plain `write` or renames for what other programs do. Each count
 * gets its day as an argument, so gaps between days need no waiting. The order of saves and counts
 * matters, because `recordProgress` remembers the last count of a book and compares the next one
 * with it.
 */
import { existsSync, mkdirSync, readdirSync, renameSync, rmdirSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { chapterFiles, tempBook } from '../../../test/support/tempBook'
import { readPageText, saveChapterFile } from '../book/pages/pageStore'
import { readLog, recordProgress } from './progressLog'

// The real functions still run. The spy only records their calls, for the last test.
vi.mock('../book/pages/pageStore', { spy: true })

const LOG = '.kvlettrow/progress.json'
/**
 * One minute past midnight, local time: where clocks are ahead of UTC, a day taken from UTC would
 * be the one before.
 */
const on = (day: number) => new Date(2026, 0, day, 0, 1)

test('a day keeps its last total, and a day after a gap also the one before it', async () => {
  const { project, root } = await tempBook({ 'Chapters/A.md': 'one two', 'Journal/B.md': 'private' })
  const count = async (day: number, text: string) => {
    await saveChapterFile(root, 'Chapters/A.md', text)
    return recordProgress(project, on(day))
  }
  await count(1, 'one')
  await count(1, 'one two')
  const { ino } = statSync(join(root, LOG))
  // Still two words: the comment is dropped and a dash alone has no letter or digit. The total
  // equals the one logged for the day, so the file is not written again and keeps its inode.
  await count(1, 'one <!-- no --> — 2')
  expect(statSync(join(root, LOG)).ino).toBe(ino)
  await count(2, 'one two three')
  await count(5, 'one two three four')
  await count(5, 'one two three four five')
  expect(await readLog(root)).toEqual({
    days: { '2026-01-01': 2, '2026-01-02': 3, '2026-01-05': 5 },
    starts: { '2026-01-01': 1, '2026-01-05': 3 },
  })
})

test('only what is written here is logged, not what is opened or arrives from another computer', async () => {
  const { project, root, write } = await tempBook(chapterFiles('A', 'B'))
  await recordProgress(project, on(1))
  write({ 'Chapters/B.md': 'ten words that were written on the author’s other computer' })
  // Three words in A and ten in B. No page was saved here, so the total is returned but not
  // logged.
  expect(await recordProgress(project, on(1))).toEqual({ total: 13, log: { days: {} } })
  expect(existsSync(join(root, LOG))).toBe(false)

  await saveChapterFile(root, 'Chapters/A.md', 'text of A and more')
  // The day starts from the last count, 13, though that was never logged, so only the two words
  // added here count as written.
  const log = { days: { '2026-01-01': 15 }, starts: { '2026-01-01': 13 } }
  expect(await recordProgress(project, on(1))).toEqual({ total: 15, log })
  write({ 'Chapters/B.md': 'one' })
  expect((await recordProgress(project, on(2))).log).toEqual(log)
})

test('a log that cannot be read for a moment is not replaced, and a damaged one is kept aside', async () => {
  const history = JSON.stringify({ days: { '2026-01-01': 12.6, '2025-1-05': 1 } })
  const { project, root, write } = await tempBook({ ...chapterFiles('A'), [LOG]: history })
  const log = join(root, LOG)
  await saveChapterFile(root, 'Chapters/A.md', 'three new words')
  renameSync(log, `${log}.held`)
  // A folder in the log's place makes reading fail without the log being missing or damaged.
  mkdirSync(log)
  await expect(recordProgress(project, on(2))).rejects.toThrow('could not be read just now')
  rmdirSync(log)
  renameSync(`${log}.held`, log)
  // The failed count was not remembered, so the same save is still news. Cleaning rounds 12.6 to
  // 13 and drops the malformed date.
  expect((await recordProgress(project, on(2))).log).toEqual({ days: { '2026-01-01': 13, '2026-01-02': 3 } })

  write({ [LOG]: history.slice(0, -1) })
  await saveChapterFile(root, 'Chapters/A.md', 'two words')
  await recordProgress(project, on(3))
  expect(readdirSync(join(root, '.kvlettrow'))).toContainEqual(expect.stringMatching(/^progress\.unreadable-/))
})

test('a page that is away for a moment is not logged as deleted, nor as written when it is back', async () => {
  const { project, root } = await tempBook(chapterFiles('A', 'B'))
  const page = join(root, 'Chapters/B.md')
  await saveChapterFile(root, 'Chapters/A.md', 'three new words')
  await recordProgress(project, on(1))
  renameSync(page, `${page}.held`)
  await saveChapterFile(root, 'Chapters/A.md', 'three other words')
  // Three is less than the 6 counted before and a page is missing, so neither day is logged and 6
  // stays the last count.
  for (const day of [1, 5]) expect((await recordProgress(project, on(day))).total).toBe(3)
  renameSync(`${page}.held`, page)
  // Had the 3 been remembered, the fifth would start at 3 and show three words as written.
  const totals = { '2026-01-01': 6, '2026-01-05': 6 }
  expect((await recordProgress(project, on(5))).log).toEqual({ days: totals, starts: totals })
})

test('the count after a save reads that page and no other', async () => {
  const { project, root, write } = await tempBook(chapterFiles(...Array.from({ length: 100 }, (_, n) => `C${n}`)))
  expect((await recordProgress(project)).total).toBe(300)
  write({ 'Chapters/C7.md': 'four words stand here' })
  // Forgets the calls of the first count, which had to read the pages.
  vi.mocked(readPageText).mockClear()
  expect((await recordProgress(project)).total).toBe(301)
  expect(vi.mocked(readPageText).mock.calls).toEqual([[root, 'Chapters/C7.md']])
})
