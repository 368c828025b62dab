import { existsSync, mkdirSync, readFileSync, symlinkSync, utimesSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { chapterFiles, pageNames, tempBook } from '../../../test/support/tempBook'
import { type FileTree, tempFolder } from '../../../test/support/tempFolder'
import { NEW_BOOK_FOLDERS } from '../../shared/book/folders'
import { assertBookFile } from './bookPaths'
import { setJournalsRoot } from './journalsFolder'
import { rememberPage } from './lastPage'
import { loadProject } from './loadProject'
import { latestPublished } from './published'

const pages = (...files: string[]): FileTree => Object.fromEntries(files.map((file) => [file, 'Words.']))
const ID = '12345678-1234-1234-1234-123456789abc'

test.each([
  [
    pages('CHAPTERS/a.md', 'notes/a.md', 'production-notes/a.md'),
    { chapters: 'CHAPTERS', journal: 'notes', notes: 'production-notes' },
  ],
  [
    { 'a.md': '', 'b.md': '', ...pages('Draft/a.md', 'Draft/illustrations/a.png') },
    { chapters: 'Draft', illustrations: 'Draft/illustrations' },
  ],
  [pages('a.md', 'B/a.md', 'node_modules/a.md', 'node_modules/b.md'), { chapters: '' }],
  [pages('01_Summer/a.md', '02_Silence/a.md', '02_Silence/b.md'), { chapters: '' }],
])('finds the folders of %j', async (files, folders) => {
  expect((await loadProject(tempFolder(files))).folders).toEqual({ ...NEW_BOOK_FOLDERS, ...folders })
})

test('a plain folder is set up once, and loads the same from then on', async () => {
  const root = tempFolder({
    'book.json': JSON.stringify({ pageSetup: { size: 'letter' }, meta: { year: 2026 } }),
    'Chapters/00_Title_Page.md': ':c: The Sea',
    ...chapterFiles('Chapter 10', 'Chapter 2'),
  })
  const project = await loadProject(root)
  expect(pageNames(project)).toEqual(['00 Title Page', 'Chapter 2', 'Chapter 10'])
  const setUp = { format: 'classic', pageSetup: { size: 'trade6x9' } }
  expect(project).toMatchObject({ ...setUp, meta: { title: basename(root), year: '2026' } })
  expect(JSON.parse(readFileSync(join(root, 'book.json'), 'utf8'))).toMatchObject({
    ...setUp,
    frontMatter: { '00_Title_Page.md': 'title' },
  })
  expect(JSON.stringify(await loadProject(root))).toBe(JSON.stringify(project))
})

test('a folder without pages is not written to, and one that is gone does not load', async () => {
  const root = tempFolder()
  expect((await loadProject(root)).chapters).toEqual([])
  expect(existsSync(join(root, 'book.json'))).toBe(false)
  await expect(loadProject(join(root, 'gone'))).rejects.toMatchObject({ code: 'ENOENT' })
})

test('with a damaged book.json the pages are all there', async () => {
  const root = tempFolder({ 'book.json': '{"order": [', ...chapterFiles('A', 'B') })
  expect(pageNames(await loadProject(root))).toEqual(['A', 'B'])
})

test('in a book without an order, a sync service’s copy is unplaced and comes last', async () => {
  const { project } = await tempBook(chapterFiles('A', 'A (conflicted copy)', 'B'))
  expect(project.chapters.map(({ name, unplaced }) => [name, unplaced])).toEqual([
    ['A', undefined],
    ['B', undefined],
    ['A (conflicted copy)', true],
  ])
})

test('pages come in their order, with the marks that suit their kinds', async () => {
  const others = pages('Chapters/One/D.md', 'Journal/J.md', 'Production Notes/N.md', 'Research/R.md', 'Publish/P.md')
  const notPages = pages('Chapters/AGENTS.md', 'Chapters/.E.md', 'Chapters/A.md.1-00000000.kvl-tmp')
  const { root } = await tempBook(
    { ...chapterFiles('A', 'B', 'C', '_ideas'), ...others, ...notPages },
    {
      folders: { ...NEW_BOOK_FOLDERS, parts: ['One'] },
      order: ['One/D.md', 'gone.md', 'C.md', 'C.md'],
      frontMatter: { 'C.md': 'dedication' },
      parts: ['C.md', 'One/D.md'],
      starts: { 'Chapters/C.md': 0, 'Chapters/A.md': 2 },
      sides: { 'Chapters/One/D.md': 'left', 'Chapters/A.md': 'next' },
      spaced: ['Chapters/A.md', 'Chapters/C.md'],
      leftOut: ['Chapters/B.md'],
      status: { 'Journal/J.md': 'work' },
    },
  )
  symlinkSync('A.md', join(root, 'Chapters/link.md'))
  const project = await loadProject(root)
  expect(project.chapters).toStrictEqual([
    { file: 'Chapters/One/D.md', name: 'D', kind: 'part' },
    { file: 'Chapters/C.md', name: 'C', kind: 'dedication', start: 0 },
    { file: 'Chapters/A.md', name: 'A', kind: 'chapter', side: 'next', spaced: true, unplaced: true },
    { file: 'Chapters/B.md', name: 'B', kind: 'chapter', leftOut: true, unplaced: true },
  ])
  expect(project).toMatchObject({
    journal: [{ file: 'Journal/J.md', status: 'work' }, { file: 'Chapters/_ideas.md' }],
    notes: [{ name: 'N' }],
    extras: [{ folder: 'Research', pages: [{ file: 'Research/R.md' }] }],
  })
})

test('the records that a book carries are loaded, and a damaged one is passed over', async () => {
  const { root, write } = await tempBook(pages('Chapters/1 A/a.md', 'Chapters/2 B/b.md'), { meta: { id: ID } })
  const original = join(root, '.kvlettrow/original')
  write({
    '.kvlettrow/handoff/handoff.json': JSON.stringify({ id: ID, sentAt: 1 }),
    '.kvlettrow/house.json': JSON.stringify({ bookId: ID }),
    '.kvlettrow/template.json': '{',
    '.kvlettrow/translation.json': JSON.stringify({
      version: 1,
      language: 'fr',
      of: { title: 'Sea', language: 'en', folder: original },
    }),
  })
  mkdirSync(original)
  await rememberPage(root, 'Chapters/Wait....md')
  const project = await loadProject(root)
  expect(project).toMatchObject({
    bookId: ID,
    handoff: { id: ID },
    house: { bookId: ID },
    translation: { title: 'Sea', language: 'en', withOriginal: true },
    lastPage: 'Chapters/Wait....md',
  })
  expect([project.startedFrom, project.partFoldersFound, 'id' in project.meta]).toEqual([undefined, undefined, false])
})

test('a folder directly inside the journals root has private pages only', async () => {
  const journals = tempFolder(pages('Book/Journal/Monday.md', 'Book/Chapters/A.md', 'Book/Chapters/_ideas.md'))
  setJournalsRoot(journals)
  onTestFinished(() => setJournalsRoot(''))
  expect(await loadProject(join(journals, 'Book'))).toMatchObject({
    journalOnly: true,
    chapters: [],
    journal: [{ name: 'Monday' }],
    meta: { title: 'Book' },
  })

  const linked = join(tempFolder(), 'Journals')
  symlinkSync(journals, linked)
  for (const [root, other] of [
    [linked, journals],
    [journals, linked],
  ] as const) {
    setJournalsRoot(root)
    expect((await loadProject(join(other, 'Book'))).journalOnly).toBe(true)
  }
})

test.each([
  'Chapters/../x.md',
  'Chapters/.x.md',
  'Illustrations/a.md',
  'Chapters/AGENTS.md',
  'Chapters/a.txt',
  '/a.md',
  7,
])('%s is not a book file', async (file) => {
  const { project } = await tempBook()
  expect(() => assertBookFile(project, file)).toThrow(`Not a book file: ${file}`)
})

test('the latest output is the newest file that is not hidden', async () => {
  const root = tempFolder(
    pages('Publish/a.pdf', 'Publish/b.pdf', 'Publish/c.pdf', 'Publish/.DS_Store', 'Publish/Drafts/d.pdf'),
  )
  for (const [name, time] of Object.entries({ a: 1, b: 3, c: 2 }))
    utimesSync(join(root, `Publish/${name}.pdf`), time, time)
  expect(await latestPublished(root)).toBe(join(root, 'Publish/b.pdf'))
})

test('a received copy whose record has no time of sending still loads the same each time', async () => {
  const handoff = JSON.stringify({ id: '0a1b2c3d-0000-4000-8000-000000000001' })
  const { root, project } = await tempBook({ '.kvlettrow/handoff/handoff.json': handoff })
  vi.setSystemTime(Date.now() + 60_000)
  onTestFinished(() => void vi.useRealTimers())
  expect(project.handoff).toBeDefined()
  expect(JSON.stringify(await loadProject(root))).toBe(JSON.stringify(project))
})
