/*
 * Runs the reading tools and the book_details prompt through a test connector. A test writes books
 * into temporary folders, opens a connector with chosen rights and calls a tool by name, then
 * checks the answer, which is either JSON to parse or a plain sentence to match. Rights live in a
 * data folder, so a test can grant others while the same connector goes on and expect its next
 * call to follow them. One check bypasses the connector and reads a page directly, because the
 * page must change after its project was loaded.
 */
import { readdirSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { connectorOn, grant, testConnector } from '../../test/support/connector'
import { editorsCopy, houseCopy, translationOf, writeBooks } from '../../test/support/shelvedBooks'
import { tempBook } from '../../test/support/tempBook'
import { tempFolder, writeFiles } from '../../test/support/tempFolder'
import { loadProject } from '../core/book/loadProject'
import { setTranslationKeyDirs } from '../core/book/translationLink'
import { makeTranslation } from '../core/translation/makeTranslation'
import { readInside } from './pages'

const titlesIn = (listed: string) => (JSON.parse(listed) as { title: string }[]).map(({ title }) => title)

describe('which books can be reached', () => {
  test('received copies, house copies and made translations each need their right, from the next call on', async () => {
    const own = writeBooks({ Tides: {}, Received: editorsCopy(1), Housed: houseCopy('text'), Unshelved: {} })
    // Stray translates a book that is not among the shelf's folders, so it should stay out of
    // reach even with each right granted.
    const made = writeBooks({ Mareas: translationOf(own.Tides, 'es'), Stray: translationOf(own.Unshelved, 'es') })
    const noBook = tempFolder({ 'Ebb.md': 'Low water' })
    // The last three entries must add nothing: a folder without a book, a relative name, and the
    // path of Tides again with a slash at its end.
    const books = [own.Tides, own.Received, own.Housed, noBook, 'Tides', `${own.Tides}/`]
    const { call, dataFolder } = await testConnector({ books })
    const madeList = [made.Mareas, made.Stray, own.Unshelved].map((folder) => ({ folder, at: 1 }))
    // Unshelved is entered here although it is no translation, to show that an entry in this list
    // does not by itself open a folder.
    writeFiles(dataFolder, { 'connector-made.json': JSON.stringify(madeList) })

    expect(JSON.parse(await call('list_books'))).toEqual([{ title: 'Tides', author: '', folder: own.Tides }])
    // A book without its right and a folder without a book get the same refusal.
    for (const book of ['Received', own.Housed, own.Unshelved, made.Mareas, noBook])
      await expect(call('book_outline', { book })).rejects.toThrow(/^No book called/)
    // Asking about a plain folder must not turn it into a book by writing anything there.
    expect(readdirSync(noBook)).toEqual(['Ebb.md'])

    const rights = { editor: true, translateAi: true, translateMake: true }
    // Granted into the data folder of the running connector, so no restart stands between the new
    // rights and the next call.
    await grant({ books, ...rights, houseAi: [own.Housed, own.Unshelved] }, dataFolder)
    const listed = await call('list_books')
    // The shelf's own order comes first and the made translation last. Stray and Unshelved are
    // still absent.
    expect(titlesIn(listed)).toEqual(['Tides', 'Received', 'Housed', 'Mareas'])
    expect(listed).toContain('straight into its pages (the Text), which the person has checked out')

    // With the rights file gone the call still answers, and the shelf counts as empty.
    rmSync(join(dataFolder, 'connector.json'))
    expect(await call('list_books')).toMatch(/^No books are on the Folvane Bookshelf/)
  })

  test('a house’s review copy is never reached, whatever the rights', async () => {
    const house = { bookId: crypto.randomUUID(), as: 'proofreader', basedOn: 1 } as const
    const { Lent, Received } = writeBooks({ Lent: editorsCopy(1, {}, { house }), Received: editorsCopy(1) })
    // Lent has its place on the shelf, the editor right and the house right, so its absence can
    // only come from the kind of copy it is.
    const { call } = await testConnector({ books: [Lent, Received], editor: true, houseAi: [Lent] })
    expect(titlesIn(await call('list_books'))).toEqual(['Received'])
    await expect(call('read_page', { book: Lent, page: 'One' })).rejects.toThrow(/^No book called/)
  })

  test('a title opens the first book that has it; a folder, or a link to it, opens that one', async () => {
    const meta = { title: 'Tides' }
    const { A, B } = writeBooks({ A: { meta }, B: { meta, files: { 'Chapters/One.md': 'The second.' } } })
    const link = join(tempFolder(), 'link')
    symlinkSync(B, link)
    const { call } = await testConnector({ books: [A, B] })
    // The stray spaces and capitals check that titles and page names are matched loosely. A and B
    // share a title, and A wins because it comes first in the list.
    const texts = await Promise.all([' tides', B, link].map((book) => call('read_page', { book, page: 'ONE ' })))
    expect(texts).toEqual(['The tide came.', 'The second.', 'The second.'])
  })
})

describe('reading', () => {
  // One page for each kind of folder. The word “secret” stands in the chapter, the journal and the
  // research, so a search that strays shows at once.
  const files = {
    'Chapters/Ebb.md': '# Ebb\n\nIt’s a well-kept secret: שָׁלוֹם.',
    'Production Notes/Ebb.md': 'A note',
    'Journal/Diary.md': 'My secret',
    'Research/Maps.md': 'A secret map',
  }

  test('the outline has the book and its notes, and a translation’s facts only with the right', async () => {
    const link = translationOf('/Tides', 'he').files
    const { root } = await tempBook(
      { ...files, ...link },
      { leftOut: ['Chapters/Ebb.md'], meta: { title: 'Tides', language: 'he-IL' } },
    )
    const { call, dataFolder } = await testConnector({ books: [root] })
    // The six words are Ebb, It’s, a, well-kept, secret and the Hebrew word, which its vowel
    // points must not split. Journal and research pages are not listed, and nothing is said of a
    // translation yet.
    expect(JSON.parse(await call('book_outline', { book: root }))).toEqual({
      title: 'Tides',
      language: 'Hebrew',
      format: 'markdown',
      sections: [
        { section: 'the book', pages: [{ page: 'Ebb', kind: 'chapter', words: 6, leftOut: true }] },
        { section: 'production notes', pages: [{ page: 'Ebb', kind: 'chapter', words: 2 }] },
      ],
    })
    await grant({ books: [root], translate: true }, dataFolder)
    const { translation } = JSON.parse(await call('book_outline', { book: root }))
    expect(translation).toMatchObject({ language: 'Hebrew', from: 'English', original: 'Original' })
  })

  test('private pages need both the asking and the author’s leave, and are never searched', async () => {
    const { root: book } = await tempBook(files)
    const { call, dataFolder } = await testConnector({ books: [book] })
    const asking = { book, include_private: true }
    // Ebb is an ordinary chapter: asking for private pages without leave is refused whichever page
    // is named.
    await expect(call('read_page', { ...asking, page: 'Ebb' })).rejects.toThrow(/^The author has not let AI apps/)

    await grant({ books: [book], privatePages: true }, dataFolder)
    await expect(call('read_page', { book, page: 'Diary' })).rejects.toThrow('is one of the author’s private pages')
    expect(await call('read_page', { ...asking, page: 'Diary' })).toBe('My secret')
    // Leave for private pages opens the journal, not the research, and a path is not taken for a
    // page's name.
    for (const page of ['Maps', '../Journal/Diary'])
      await expect(call('read_page', { ...asking, page })).rejects.toThrow('is not a page of this book')
    // The asking is passed here too, yet the journal's “My secret” stays out of the hits.
    expect(JSON.parse(await call('search_book', { ...asking, query: 'SECRET' }))).toEqual([
      { page: 'Ebb', text: 'It’s a well-kept secret: שָׁלוֹם.' },
    ])
  })

  test('a page is found however its name writes an accent', async () => {
    // The file name has a plain e followed by a combining accent, while the call below asks with
    // the single capital letter.
    const { root: book } = await tempBook({ 'Chapters/Cafe\u0301.md': 'Coffee' })
    const { call } = await testConnector({ books: [book] })
    expect(await call('read_page', { book, page: 'CAF\u00c9' })).toBe('Coffee')
  })

  test('a page that is too large, or has become a link out of the book or into its records, is not read', async () => {
    const book = await tempBook({ 'Chapters/Huge.md': 'x'.repeat(2_000_001), '.kvlettrow/kept.md': 'Kept' })
    const { call } = await testConnector({ books: [book.root] })
    await expect(call('read_page', { book: book.root, page: 'Huge' })).rejects.toThrow('That page cannot be read.')
    for (const target of [join(tempFolder({ secret: 'Secret' }), 'secret'), join(book.root, '.kvlettrow/kept.md')]) {
      // The project was loaded while this was a plain file, so its page record is out of date. The
      // check has to happen when the page is read.
      const page = book.project.chapters[0]!
      rmSync(join(book.root, page.file))
      // The first target lies outside the book and the second inside it, among its records. Being
      // within the book's folder is therefore not enough.
      symlinkSync(target, join(book.root, page.file))
      expect(readInside(book.project, page)).toBeUndefined()
    }
  })

  test('a search shows the place: a classic book’s line, or the part of a long paragraph; fifty at most', async () => {
    // The hit begins at 1404, after 1400 characters of “before ” and “the ”. A window of 400
    // leaves 197 characters before Heron and 198 behind it.
    const long = `${'before '.repeat(200)}the Heron stood ${'after '.repeat(200)}`
    const text = `First line\nA heron flew.\n${long}\n${'gull\n'.repeat(60)}The gull’s cry`
    const { root: book } = await tempBook({ 'Chapters/Ebb.md': text }, { format: 'classic' })
    const { call } = await testConnector({ books: [book] })
    const [short, cut] = JSON.parse(await call('search_book', { book, query: 'heron' }))
    expect(short.text).toBe('A heron flew.')
    expect(cut.text).toMatch(/^.{190,200}Heron.{190,200}$/)
    // Sixty lines of “gull” and the last line make 61 matches, of which 50 come back.
    expect(JSON.parse(await call('search_book', { book, query: 'gull' }))).toHaveLength(50)
    expect(await call('search_book', { book, query: "gull's" })).toContain('The gull’s cry')
    expect(await call('search_book', { book, query: ' Tern' })).toBe('“tern” does not appear in the book’s pages.')
  })
})

test('the Book Details prompt asks for the named or the empty fields, and tells namesakes apart', async () => {
  const filled = Object.fromEntries(
    ['subtitle', 'description', 'kindleDescription', 'tagline', 'backLine', 'authorBio'].map((key) => [key, 'x']),
  )
  // Audience is the one field left empty in A and B, so it is the one the prompt should ask for.
  const meta = { ...filled, title: 'Tides', keywords: ['x'], categories: ['x'] }
  const { A, B, Full } = writeBooks({
    A: { meta },
    B: { meta },
    Full: { meta: { ...meta, title: 'Full', audience: 'x' } },
  })
  const { prompt } = await testConnector({ books: [A, B, Full] })
  // Twelve characters of each dashed line are enough to tell the fields apart without fixing their
  // full wording here.
  const asked = (text: string) => text.match(/^- .{12}/gm)

  const second = await prompt('book_details', { book: B })
  expect(asked(second)).toEqual(['- the audience'])
  expect(second).toContain(`name the book as book: “${B}”.`)
  await expect(prompt('book_details', { book: 'Full' })).rejects.toThrow('filled in already')
  // Fields asked for by name are listed although they are filled. Capitals do not matter, and the
  // lines do not follow the order of the names.
  const again = await prompt('book_details', { book: 'Full', fields: 'KEYWORDS; Description title' })
  expect(asked(again)).toEqual(['- the back cov', '- up to 7 keyw'])
  // No other book is called Full, so its title is enough and no folder has to be repeated.
  expect(again).not.toContain('In every call')
})

test('for a translation it also asks for what is still in the original’s words, and quotes them', async () => {
  const { Tides } = writeBooks({ Tides: { meta: { title: 'Tides', subtitle: 'A novel' } } })
  const dataFolder = tempFolder()
  setTranslationKeyDirs(dataFolder)
  const book = await makeTranslation(await loadProject(Tides), 'es')
  // Pointed at an empty folder once the translation is made, so the prompt cannot rely on this
  // setting still being the one used above.
  setTranslationKeyDirs(tempFolder())
  const text = await connectorOn(await grant({ books: [book] }, dataFolder)).prompt('book_details', { book })
  expect(text).toContain('a Spanish translation of “Tides” (English)')
  // The new translation still has the original's subtitle, so the field is filled and yet has to
  // be asked for.
  expect(text).toContain('\n- subtitle: A novel\n')
})
