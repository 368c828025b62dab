import { mkdirSync, readdirSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { chapterFiles, historyOf, pageNames, tempBook } from '../../../../test/support/tempBook'
import { NEW_BOOK_FOLDERS } from '../../../shared/book/folders'
import { loadProject } from '../loadProject'
import { createPage, deleteChapter, movePage, reorderChapters } from './pageOperations'

const FRONT = {
  order: ['Title.md', 'Epigraph.md', 'A.md', 'B.md'],
  frontMatter: { 'Title.md': 'title', 'Epigraph.md': 'epigraph' },
  plain: ['B.md'],
}
const bookWithFront = () => tempBook(chapterFiles('Title', 'Epigraph', 'A', 'B'), FRONT)

test.each([
  [{ kind: 'dedication' }, 1],
  [{ kind: 'prologue' }, 2],
  [{ kind: 'part', after: 'Chapters/A.md' }, 3],
  [{ kind: 'plain', after: '' }, 0],
  [{ kind: 'chapter', after: 'Chapters/gone.md' }, 4],
])('a new page %j takes place %i', async (request, place) => {
  const { project, read } = await bookWithFront()
  const made = await createPage(project, { name: 'New', text: 'Words.', ...request })
  expect(made.project.chapters[place]).toEqual({ file: 'Chapters/New.md', name: 'New', kind: request.kind })
  expect(read(made.file)).toBe('Words.')
})

test.each([
  ['a', 'a 2.md'],
  ['Folder', 'Folder 2.md'],
  ['AGENTS', 'AGENTS 2.md'],
  ['claude', 'claude 2.md'],
  ['GEMINI', 'GEMINI 2.md'],
  ['Gemini', 'Gemini.md'],
  ['Claude.local', 'Claude.local 2.md'],
  ['../Up', 'Up.md'],
])('a new page called %s gets the file %s', async (name, file) => {
  const { root, project } = await tempBook(chapterFiles('A'))
  mkdirSync(join(root, 'Chapters/folder.md'))
  const made = await createPage(project, { name, text: '' })
  expect([made.file, made.project.chapters.length]).toEqual([`Chapters/${file}`, 2])
})

test('a classic book’s underscores are kept up, and a new page joins its neighbour’s part folder', async () => {
  const keys = { format: 'classic', folders: { ...NEW_BOOK_FOLDERS, parts: ['One', 'Two'] } }
  const { project } = await tempBook(chapterFiles('One/The_Sea', 'Two/The End'), keys)
  expect((await createPage(project, { name: 'Dark Night', text: '', after: '' })).file).toBe(
    'Chapters/One/Dark_Night.md',
  )
  expect((await createPage(project, { name: 'Dark Night', text: '' })).file).toBe('Chapters/Two/Dark Night.md')
})

test.each([
  ['Chapters/A.md', ['A', 'New', 'B?', 'C?']],
  ['Chapters/B.md', ['A', 'B', 'New', 'C?']],
])('a page from outside is unplaced until one is made behind it: after %s', async (after, names) => {
  const { project } = await tempBook(chapterFiles('A', 'B', 'C'), { order: ['A.md'] })
  const made = await createPage(project, { name: 'New', text: '', after })
  expect(made.project.chapters.map(({ name, unplaced }) => (unplaced ? `${name}?` : name))).toEqual(names)
})

test('pages made at once all keep their places, and none inherits the marks of a page that is gone', async () => {
  const { root, project } = await tempBook(chapterFiles('A'), { leftOut: ['Chapters/New.md'] })
  await Promise.all([1, 2, 3].map(() => createPage(project, { name: 'New', text: '', after: '' })))
  const after = await loadProject(root)
  expect(pageNames(after)).toEqual(['New 3', 'New 2', 'New', 'A'])
  expect(after.chapters.some((page) => page.leftOut)).toBe(false)
})

test.each([
  [{ name: 'A' }, 'Invalid page'],
  [{ name: '...', text: '' }, 'Please enter a name.'],
])('the request %j is refused and touches nothing', async (request, sentence) => {
  const { root, project } = await tempBook()
  await expect(createPage(project, request)).rejects.toThrow(sentence)
  expect(readdirSync(root)).toEqual(['book.json'])
})

test('a chapter takes its status and its history to the notes, and no note is replaced', async () => {
  const A = 'Chapters/A.md'
  const { root, project, read, stored } = await tempBook(
    { ...chapterFiles('A'), 'Production Notes/a.md': 'note', '.kvlettrow/snapshots/Chapters - A/1.md': 'earlier' },
    { order: ['A.md'], parts: ['A.md'], leftOut: [A], starts: { [A]: 1 }, status: { [A]: 'work' } },
  )
  const { file, project: after } = await movePage(project, A, 'notes')
  expect(after.notes[0]).toEqual({ file: 'Production Notes/A 2.md', name: 'A 2', kind: 'chapter', status: 'work' })
  expect([read(file), read('Production Notes/a.md'), await historyOf(root, file)]).toEqual([
    'text of A',
    'note',
    ['earlier'],
  ])
  expect(JSON.stringify({ ...stored(), status: undefined })).not.toContain('.md')
  expect((await movePage(project, file, 'journal')).file).toBe('Journal/A 2.md')
})

test.each([
  ['Chapters/Title.md', 'notes'],
  ['Chapters/B.md', 'notes'],
  ['Chapters/A.md', 'journal'],
  ['Journal/J.md', 'journal'],
])('%s cannot be moved to the %s', async (file, to) => {
  const { project } = await bookWithFront()
  await expect(movePage(project, file, to)).rejects.toThrow(
    'Only journal pages, production notes and chapters can be moved this way.',
  )
})

test('a trashed page leaves book.json and keeps its history; one that the trash refuses stays', async () => {
  const { root, project, read } = await bookWithFront()
  const file = 'Chapters/Title.md'
  await expect(deleteChapter(project, file, () => Promise.reject(new Error('no trash')))).rejects.toThrow('no trash')
  expect(await loadProject(root)).toEqual(project)

  expect(pageNames(await deleteChapter(project, file, async (path) => rmSync(path)))).toEqual(['Epigraph', 'A', 'B'])
  expect(read('book.json')).not.toContain('Title.md')
  expect(await historyOf(root, file)).toContain('text of Title')
})

test('pages that a new order leaves out come last, and a path that is no page refuses it', async () => {
  const { project } = await tempBook(chapterFiles('A', 'B', 'C'))
  expect(pageNames(await reorderChapters(project, ['Chapters/C.md', 'Chapters/A.md']))).toEqual(['C', 'A', 'B'])
  await expect(reorderChapters(project, ['../x.md'])).rejects.toThrow('Not a book file: ../x.md')
})

test('a page whose new folder went away before a move was finished goes home with its marks', async () => {
  const via = 'Chapters/~renaming-0-A.md'
  const moves = [{ from: 'Chapters/A.md', via, to: 'Production Notes/A.md' }]
  const { project } = await tempBook(
    { ...chapterFiles('~renaming-0-A', 'B'), '.kvlettrow/moves.json': JSON.stringify({ moves, parked: true }) },
    { order: ['~renaming-0-A.md', 'B.md'], leftOut: [via] },
  )
  expect(project.chapters).toMatchObject([{ file: 'Chapters/A.md', leftOut: true }, { name: 'B' }])
  expect(pageNames(await reorderChapters(project, ['Chapters/B.md']))).toEqual(['B', 'A'])
})

test('the pages of a part that cannot be listed just now keep their order', async () => {
  const order = ['A.md', 'Part 1/Z.md', 'Part 1/Y.md']
  const { root, project, stored } = await tempBook(chapterFiles('A'), {
    folders: { ...NEW_BOOK_FOLDERS, parts: ['Part 1'] },
    order,
  })
  // Permissions would not stop every user.
  symlinkSync('Part 1', join(root, 'Chapters/Part 1'))
  await expect(createPage(project, { name: 'B', text: '' })).rejects.toThrow('Part 1 could not be read just now')
  expect(stored().order).toEqual(order)
})
