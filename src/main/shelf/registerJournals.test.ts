/*
 * Drives the journal commands through the api of a test host, with real files under its journals
 * root, and checks both the answers and what is left on disk. The cases cover listing, naming,
 * opening, renaming, turning a journal into a book and trashing. Each test builds its own host, so
 * no journal or setting carries over from one to the next.
 */
import { existsSync, readdirSync, readFileSync, utimesSync } from 'node:fs'
import { basename, join } from 'node:path'
import { expect, test } from 'vitest'
import { tempBook } from '../../../test/support/tempBook'
import { type FileTree, writeFiles } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { clubJournalFolder } from '../../core/shelf/journals'
import { NEW_BOOK_FOLDERS } from '../../shared/book/folders'

/**
 * The files are written once the host exists, because its environment decides where the journals
 * root is.
 */
async function withJournals(files: FileTree = {}) {
  const app = await testHost()
  const root = app.host.env.journalsRoot
  writeFiles(root, files)
  return { ...app, root }
}

const bookJson = (title: string, format = 'markdown') =>
  JSON.stringify({ format, folders: NEW_BOOK_FOLDERS, meta: { title } })

test('journals are listed with their words, the one written in last first', async () => {
  // Old has four words: three in a.md, where the comment that spans two lines and the lone dash do
  // not count, and one in b.md. The dotted folder and the loose file must not show up as journals.
  const { api, root } = await withJournals({
    'Old/book.json': bookJson('Dreams'),
    'Old/Journal/a.md': 'One two <!-- not\nthese --> — three',
    'Old/Journal/b.md': '# Четыре',
    'Plain/Journal/a.md': 'One',
    'Empty/book.json': bookJson('Travels'),
    '.hidden/Journal/a.md': 'One',
    'notes.txt': '',
  })
  // Sets the file times by hand, so the order does not hang on how fast the files were written.
  // The times are in seconds, while changedAt is in milliseconds: 30 becomes 30_000.
  for (const [file, seconds] of [
    ['Old/Journal/a.md', 10],
    ['Old/Journal/b.md', 30],
    ['Plain/Journal/a.md', 20],
  ] as const)
    utimesSync(join(root, file), seconds, seconds)
  // A journal without a book.json takes its folder name as title, and one without entries has
  // changedAt 0 and so comes last.
  expect(await api.journalsList()).toEqual([
    { folder: join(root, 'Old'), title: 'Dreams', entries: 2, words: 4, changedAt: 30_000 },
    { folder: join(root, 'Plain'), title: 'Plain', entries: 1, words: 1, changedAt: 20_000 },
    { folder: join(root, 'Empty'), title: 'Travels', entries: 0, words: 0, changedAt: 0 },
  ])
})

// The journal on disk has the title Dreams in the folder Old, so title and folder can clash
// separately. Titles are compared without regard to case or outer spaces; “Old?” clashes only once
// the question mark is dropped for the folder name.
test.each([
  [' \t', 'Give the journal a name.'],
  ['?*: ...', 'Give the journal a name.'],
  [' dreams ', 'You already have a journal named “Dreams”. Choose another name.'],
  ['Old?', 'There is already a folder named “Old” where your journals are kept. Choose another name.'],
])('the name %j is refused before anything is made', async (name, problem) => {
  const { api, root } = await withJournals({ 'Old/book.json': bookJson('Dreams') })
  expect(await api.journalNameCheck(name)).toBe(problem)
  // The command must refuse by itself, since the window might call it without asking for the check
  // first.
  await expect(api.journalNew(name)).rejects.toThrow(problem)
  expect(readdirSync(root)).toEqual(['Old'])
})

// Columns are the name typed, the title kept and the folder made. The title keeps its dots, but
// the folder loses them, so “../up” stays inside the root. A title is cut at 120 characters; 53 of
// the wide characters take 159 bytes in UTF-8, so the folder name is not cut by characters alone.
test.each([
  ['...and then', '...and then', 'and then'],
  ['../up', '../up', 'up'],
  ['x'.repeat(130), 'x'.repeat(120), 'x'.repeat(100)],
  ['語'.repeat(100), '語'.repeat(100), '語'.repeat(53)],
])('%s becomes a journal, and stays off the shelf', async (name, title, folder) => {
  const { api, host, root } = await withJournals()
  expect(await api.journalNew(name)).toMatchObject({ folder: join(root, folder), journalOnly: true, meta: { title } })
  expect((await host.settings.get()).shelf).toEqual([])
})

test('My Journal and the club’s journal outlive a rename', async () => {
  const { api, window } = await withJournals()
  // Two openings at once must agree on one folder instead of making two.
  const [mine, again] = await Promise.all([api.openMyJournal(), api.openMyJournal()])
  expect(again.folder).toBe(mine.folder)
  // An empty answer means no problem: a journal does not clash with its own title.
  expect(await api.journalRenameCheck(mine.folder, 'my journal')).toBe('')
  expect(await api.journalRename(mine.folder, 'Diary')).toMatchObject({ folder: mine.folder, meta: { title: 'Diary' } })
  expect(window.title).toBe('Diary — Folvane Penmark')
  // The renamed journal keeps its folder, so the next My Journal needs a numbered one, while its
  // stored title stays plain.
  expect(await api.openMyJournal()).toMatchObject({ title: 'My Journal 2', meta: { title: 'My Journal' } })

  const club = await clubJournalFolder('2025-03')
  // Null, because the club's journal is not the open one. It is still found for another month of
  // 2025 after its rename; a month of 2026 gets a new journal.
  expect(await api.journalRename(club, 'Answers')).toBeNull()
  expect(await clubJournalFolder('2025-11')).toBe(club)
  expect(basename(await clubJournalFolder('2026-01'))).toBe('Lantern Circle 2026')
  await expect(clubJournalFolder('soon')).rejects.toThrow('That month is not known.')
})

test('a book made from a journal has its entries, their format and only the pictures that they name', async () => {
  // The first picture has an encoded space in its name and belongs to the journal; the second
  // points to a folder outside it.
  const first = '<p>Tide</p>\n![](../Illustrations/sea%20wall.png) ![](../../Other/secret.png)'
  const { api, host, root } = await withJournals({
    'Sea/book.json': bookJson('Sea', 'classic'),
    'Sea/Journal/2026-01-02_0900.md': 'Second',
    'Sea/Journal/2026-01-01_0900.md': first,
    'Sea/Illustrations/sea wall.png': 'wall',
    'Sea/Illustrations/private.png': 'private',
    'Other/secret.png': 'secret',
  })
  // A book on the shelf gives the new one a place, since Tides is expected right beside it, and a
  // title to clash with.
  const shelved = await tempBook({}, { meta: { title: 'Taken' } })
  await host.settings.update({ shelf: [shelved.root] })
  const journal = join(root, 'Sea')
  expect(await api.journalBookNameCheck('taken')).toMatch(/^You already have a book named “Taken”/)
  await expect(api.journalMakeBook(journal, 'Book')).rejects.toThrow('where your books are kept')
  await expect(api.journalMakeBook(join(root, 'Other'), 'Tides')).rejects.toThrow('This journal has no entries yet.')

  const book = await api.journalMakeBook(journal, 'Tides')
  expect(book).toMatchObject({
    folder: join(shelved.root, '../Tides'),
    format: 'classic',
    meta: { title: 'Tides' },
    chapters: [{ name: 'January 1, 2026' }, { name: 'January 2, 2026' }],
  })
  // The entry's text goes over unchanged below the date heading, even the link whose picture is
  // not copied.
  expect(readFileSync(join(book.folder, book.chapters[0]!.file), 'utf8')).toBe(`# January 1, 2026\n\n${first}`)
  expect(readdirSync(join(book.folder, 'Illustrations'))).toEqual(['sea wall.png'])
  expect(existsSync(join(book.folder, '../Other'))).toBe(false)
  expect((await host.settings.get()).shelf).toContain(book.folder)
  // Making the book copies the entries; the journal keeps both of its own.
  expect(readdirSync(join(journal, 'Journal'))).toHaveLength(2)
})

test('only a journal goes to the Trash, after a yes, and is then no longer open', async () => {
  const { api, host, shell, root } = await withJournals()
  const { folder } = await api.journalNew('Dreams')
  // The folder that holds the journals is not itself a journal, so it cannot be trashed whole.
  await expect(api.journalTrash(root)).rejects.toThrow('That is not one of your journals.')
  // With no answer queued for the dialog, the journal counts as kept and stays open.
  expect(await api.journalTrash(folder)).toBe(false)
  expect(host.book.get()).toBeDefined()
  shell.boxAnswers.push('Move to Trash')
  expect(await api.journalTrash(folder)).toBe(true)
  expect([shell.trashed, host.book.get()]).toEqual([[folder], undefined])
})
