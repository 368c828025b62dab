import { existsSync, readdirSync } from 'node:fs'
import { rename, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { chapterFiles, historyOf, pageNames, tempBook } from '../../../../test/support/tempBook'
import type { FileTree } from '../../../../test/support/tempFolder'
import { loadProject } from '../loadProject'
import { setPageLeftOut } from '../settings/pageMarks'
import { deleteChapter, movePage } from './pageOperations'
import { changedOnDisk, readChapterFile, saveChapterFile } from './pageStore'
import { renameChapter, renamePageFile, renamePageFiles } from './renamePages'

vi.mock('node:fs/promises', async (original) => {
  const fs = await original<typeof import('node:fs/promises')>()
  return { ...fs, rename: vi.fn(fs.rename) }
})

const [A, B] = ['Chapters/A.md', 'Chapters/B.md']
const TRADE = [
  { file: A, to: 'B' },
  { file: B, to: 'A' },
]
const SENT = '.kvlettrow/handoff/sent.json'
const LINK = '.kvlettrow/translation.json'

const planned = (...moves: object[]): FileTree => ({
  '.kvlettrow/moves.json': JSON.stringify({ moves, parked: false }),
})

const markedBook = () =>
  tempBook(
    {
      ...chapterFiles('A', 'B'),
      '.kvlettrow/snapshots/Chapters - A/1.md': 'earlier A',
      '.kvlettrow/snapshots/Chapters - B/1.md': 'earlier B',
      [SENT]: JSON.stringify({ version: 1, pages: { [A]: 'print of A', [B]: 'print of B' } }),
      [LINK]: JSON.stringify({
        version: 1,
        language: 'fr',
        of: { language: 'en', folder: '/o' },
        pages: { [A]: 'a.md' },
      }),
    },
    { order: ['A.md', 'B.md'], plain: ['B.md'], leftOut: [A], status: { [B]: 'done' } },
  )

/** Checks that everything known of the page that was A is under `a` now, and of B under `b`. */
async function expectWhole({ root, read }: Awaited<ReturnType<typeof markedBook>>, a: string, b: string) {
  const { chapters } = await loadProject(root)
  expect(chapters.map(({ name: _, ...page }) => page)).toEqual([
    { file: a, kind: 'chapter', leftOut: true },
    { file: b, kind: 'plain', status: 'done' },
  ])
  expect([read(a), await historyOf(root, a), await historyOf(root, b)]).toEqual([
    'text of A',
    ['earlier A'],
    ['earlier B'],
  ])
  expect(JSON.parse(read(LINK)).pages).toEqual({ [a]: 'a.md' })
  const renamed = a === A ? undefined : { [a]: A, [b]: B }
  expect(JSON.parse(read(SENT))).toEqual({ version: 1, pages: { [a]: 'print of A', [b]: 'print of B' }, renamed })
  expect(existsSync(join(root, '.kvlettrow/moves.json'))).toBe(false)
}

/** Every write ends in a rename, so this makes the disk fail at a chosen step. Returns whether it came to that. */
async function withFailingRenames(
  fails: (step: number, to: string) => boolean,
  work: () => Promise<unknown>,
): Promise<boolean> {
  const real = vi.mocked(rename).getMockImplementation()!
  const restore = () => void vi.mocked(rename).mockImplementation(real)
  onTestFinished(restore)
  let step = 0
  vi.mocked(rename).mockImplementation((from, to) =>
    fails(step++, String(to)) ? Promise.reject(new Error('disk')) : real(from, to),
  )
  return work()
    .then(
      () => false,
      () => true,
    )
    .finally(restore)
}

test('pages trade names with all that is known of them, and trade back', async () => {
  const book = await markedBook()
  expect((await renamePageFiles(book.project, TRADE)).files).toEqual([B, A])
  await expectWhole(book, B, A)
  await renamePageFiles(book.project, TRADE)
  await expectWhole(book, A, B)
})

test.each([
  ['once', (step: number, at: number) => step === at],
  ['from then on', (step: number, at: number) => step >= at],
])('at whichever step the disk fails %s, the next load finds the trade made or not made', async (_, fails) => {
  const outcomes = new Set<boolean>()
  for (let at = 0, failed = true; failed; at++) {
    const book = await markedBook()
    failed = await withFailingRenames(
      (step) => fails(step, at),
      () => renamePageFiles(book.project, TRADE),
    )
    const traded = (await loadProject(book.root)).chapters[0]?.file === B
    await (traded ? expectWhole(book, B, A) : expectWhole(book, A, B))
    if (failed) outcomes.add(traded)
  }
  expect(outcomes.size).toBe(2)
})

test('a page that its new folder will not take stays as it was, and the book can still be changed', async () => {
  const book = await markedBook()
  const isToNotes = (_: number, to: string) => to.includes('Production Notes')
  expect(await withFailingRenames(isToNotes, () => movePage(book.project, A, 'notes'))).toBe(true)
  await expectWhole(book, A, B)
})

test('finishing replaces no page that has taken the name meanwhile, and follows no path out of the book', async () => {
  const moves = [
    { from: A, via: 'Chapters/~renaming-0-A.md', to: B },
    { from: 'Chapters/C.md', via: 'Chapters/C.md', to: '../C.md' },
  ]
  const { project, read } = await tempBook(
    { ...chapterFiles('~renaming-0-A', 'B', 'C'), '.kvlettrow/moves.json': JSON.stringify({ moves, parked: true }) },
    { order: ['~renaming-0-A.md'] },
  )
  expect([pageNames(project), read(B)]).toEqual([['B 2', 'B', 'C'], 'text of B'])
})

test('after a trade neither page counts as changed outside, and both are still guarded', async () => {
  const { root, project, write } = await tempBook(chapterFiles('A', 'B'))
  for (const file of [A, B]) await readChapterFile(root, file)
  await renamePageFiles(project, TRADE)
  expect([await changedOnDisk(root, A), await changedOnDisk(root, B)]).toEqual([false, false])
  write({ [B]: 'theirs' })
  expect(await saveChapterFile(root, B, 'mine')).toMatchObject({ changedElsewhere: true })
})

test('a save that waits behind a trade goes to its own page', async () => {
  const { root, project, read } = await tempBook(chapterFiles('A', 'B'))
  await Promise.all([renamePageFiles(project, TRADE), saveChapterFile(root, A, 'more of A')])
  expect([read(A), read(B)]).toEqual(['text of B', 'more of A'])
})

test('a mark or a trashing that waits behind a trade goes to its own page', async () => {
  const { root, project, read } = await tempBook(chapterFiles('A', 'B'))
  await Promise.all([renamePageFiles(project, TRADE), setPageLeftOut(project, A, true), deleteChapter(project, B, rm)])
  expect((await loadProject(root)).chapters).toMatchObject([{ file: B, leftOut: true }])
  expect(read(B)).toBe('text of A')
})

test.each([
  ['a', 'a.md'],
  ['A', 'A.md'],
  ['CAFÉ', 'CAFÉ 2.md'],
  ['Agents', 'Agents 2.md'],
])('the new name %s gives the file %s and costs no other page', async (name, file) => {
  const { root, project } = await tempBook(chapterFiles('A', 'Cafe\u0301'))
  expect((await renamePageFile(project, A, name)).file).toBe(`Chapters/${file}`)
  expect(readdirSync(join(root, 'Chapters')).sort()).toEqual([file, 'Cafe\u0301.md'].sort())
})

test('pages renamed alike at the same time both survive', async () => {
  const { project, read } = await tempBook(chapterFiles('A', 'B'))
  await Promise.all([A, B].map((file) => renamePageFile(project, file, 'C')))
  expect([read('Chapters/C.md'), read('Chapters/C 2.md')]).toEqual(['text of A', 'text of B'])
})

test('a page that book.json does not list yet keeps its place', async () => {
  const unlisted = async () => (await tempBook(chapterFiles('A', 'B', 'C'), { order: ['C.md'] })).project
  const renamed = [
    await renameChapter(await unlisted(), A, 'Z'),
    await renamePageFiles(await unlisted(), [{ file: A, to: 'Z' }]),
  ]
  for (const { project } of renamed) expect(pageNames(project)).toEqual(['C', 'Z', 'B'])
})

test('a page that takes the name of one that is gone gets its history, but not its marks', async () => {
  const snapshots = {
    '.kvlettrow/snapshots/Chapters - A/1.md': 'of A',
    '.kvlettrow/snapshots/Chapters - B/1.md': 'of B',
  }
  const { root, project } = await tempBook({ ...chapterFiles('A'), ...snapshots }, { leftOut: [B] })
  expect((await renamePageFile(project, A, 'B')).project.chapters).toEqual([{ file: B, name: 'B', kind: 'chapter' }])
  expect((await historyOf(root, B)).sort()).toEqual(['of A', 'of B'])
})

test('one bad request renames nothing', async () => {
  const book = await markedBook()
  await expect(renamePageFiles(book.project, [TRADE[0]!, { file: B, to: '?' }])).rejects.toThrow('Please enter a name.')
  await expectWhole(book, A, B)
})

test.each([
  ['# A\n\nWords.', 'Why?', 'none', '# Why?\n\nWords.'],
  ['A\n===\n\nWords.', 'The Sea', 'number', '# The Sea\n\nWords.'],
  ['Words.', 'The Sea', 'number', '# The Sea\n\nWords.'],
  ['Words.', 'A', 'number', '# A\n\nWords.'],
  ['Words.', 'Chapter 12', 'number', 'Words.'],
  ['Words.', 'Chapter 2: The Sea', 'number', '# The Sea\n\nWords.'],
  ['# A\n\nWords.', 'Chapter Two: The Sea', 'number', '# The Sea\n\nWords.'],
  ['# A\n\nWords.\n\n## A', 'Chapter 2', 'number', 'Words.\n\n## A'],
  ['# The Sea\n\nWords.', 'Chapter 2', 'number', '# The Sea\n\nWords.'],
  ['# A\n\nWords.', 'Chapter 2 The Sea', 'none', '# Chapter 2 The Sea\n\nWords.'],
  ['Words.', 'The Sea', 'none', 'Words.'],
  ['Words on a spread.\n\n![](a.png)', 'The Sea', 'number', 'Words on a spread.\n\n![](a.png)'],
])('the chapter %j renamed to %s with numbers %s reads %j', async (before, name, chapterNumbers, after) => {
  const { root, project, read } = await tempBook(
    { [A]: before },
    { style: { chapterNumbers }, meta: { bookType: 'children' } },
  )
  const { file, retitled } = await renameChapter(project, A, name)
  expect([read(file), retitled, await historyOf(root, file)]).toEqual([
    after,
    after !== before,
    retitled ? [before] : [],
  ])
})

test.each([
  ['Words.\n\n# A Letter', '# The Sea\n\nWords.\n\n# A Letter'],
  ['<!-- NOTE: x -->\n\n# A Letter', '<!-- NOTE: x -->\n\n# The Sea'],
])('of a chapter that was called by its number only the title changes: %j', async (before, after) => {
  const { project, read } = await tempBook({ 'Chapters/1.md': before }, { style: { chapterNumbers: 'number' } })
  expect(read((await renameChapter(project, 'Chapters/1.md', 'The Sea')).file)).toBe(after)
})

test('the new name stays when the heading cannot be changed', async () => {
  const { project, read } = await tempBook({ [A]: '# A', '.kvlettrow/recovery': 'not a folder' })
  await expect(renameChapter(project, A, 'B')).rejects.toThrow(
    /^The page was renamed, but its heading could not be changed: This book’s/,
  )
  expect(read(B)).toBe('# A')
})

test.each<[string, FileTree]>([
  ['a folder', { '.kvlettrow/moves.json/file': '' }],
  ['a temporary name nowhere', planned({ from: A, via: 'Nowhere/~.md', to: B })],
  ['a page for a folder', planned({ from: A, via: `${A}/~.md`, to: B })],
  ['too long a name', planned({ from: A, via: 'Chapters/~.md', to: `Chapters/${'x'.repeat(300)}.md` })],
])('a plan of moves that makes no sense, with %s, is set aside', async (_, plan) => {
  const { root, project } = await tempBook({ ...chapterFiles('A'), ...plan })
  const { project: renamed } = await renamePageFile(project, A, 'New')
  expect([pageNames(renamed), existsSync(join(root, '.kvlettrow/moves.json'))]).toEqual([['New'], false])
  expect(readdirSync(join(root, '.kvlettrow')).join()).toMatch(/^moves\.json\.unreadable-/)
})
