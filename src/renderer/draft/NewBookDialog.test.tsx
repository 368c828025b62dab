/*
 * Walks the New Book dialog in the rendered app from the first question to a finished book, with
 * real files in temporary folders. `withFolder` sets up the files and the app, `choose` answers a
 * file dialog, and `create` makes the book and returns what the checks need. Answers to file
 * dialogs come from a queue, so they must be in it before the button is pressed. Results are read
 * from the store, the screen and the disk, which shows that the three agree.
 */
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { act, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { docx, heading, paragraph, pngHeader, run } from '../../../test/support/docx'
import { renderApp } from '../../../test/support/renderApp'
import { press } from '../../../test/support/screenSteps'
import { historyOf } from '../../../test/support/tempBook'
import { type FileTree, tempFolder, writeFiles } from '../../../test/support/tempFolder'

const field = (name: string | RegExp) => screen.getByLabelText(name)
const dialog = () => screen.getByRole('dialog', { name: 'New Book' })

/**
 * Paste goes to whatever has the focus, and it is `clear` that puts the focus in the field.
 * Without that first step the text would land elsewhere or be added to what was there.
 */
async function enter(name: string | RegExp, text: string): Promise<void> {
  await userEvent.clear(field(name))
  await userEvent.paste(text)
}

/** The window, and a folder of this name with these files. */
async function withFolder(name: string, files: FileTree) {
  const folder = join(tempFolder(), name)
  // With no files given, `.keep` is the only one in the folder, and the dialog still treats such a
  // folder as empty.
  writeFiles(folder, { '.keep': '', ...files })
  const app = await renderApp()

  async function choose(button: string | RegExp, ...path: string[]): Promise<void> {
    // Queued before the press, because the click asks for the answer at once. Without a `path` the
    // answer is the folder itself; with one it is a file inside.
    app.shell.openAnswers.push([join(folder, ...path)])
    await press(button)
  }

  /** Returns the book once it has its first look. */
  async function create() {
    await press('Create Book')
    await waitFor(() => expect(app.root().project?.style.slot).toBeDefined())
    expect(screen.queryByRole('dialog')).toBeNull()
    const book = app.root().project!
    // Finds the page's file by the page's name, as file names may differ from it. A name the book
    // does not have makes the test fail here with an error.
    const read = (name: string) =>
      readFileSync(join(book.folder, book.chapters.find((page) => page.name === name)!.file), 'utf8')
    return { ...book, read, names: book.chapters.map(({ name }) => name) }
  }
  return { ...app, folder, choose, create }
}

test('a fresh book has the pages of its type, and a failed try keeps the answers', async () => {
  const { folder, store, choose, create } = await withFolder('Pictures', { 'cover.png': pngHeader(1600, 2560) })
  await press('New Book…')
  await press(/starting fresh/)
  // Nothing has been typed yet, and this step cannot be left without a title.
  expect(screen.getByRole('button', { name: 'Next' })).toBeDisabled()
  // Typed without clicking a field, so it also proves that the title has the focus when the step
  // opens. The colon and the last space are there for the folder name, which is checked to lack
  // both.
  await userEvent.keyboard('Plain Bread: Forty Loaves ')
  await press('Nonfiction', 'radio')
  await enter(/Or start with/, '2')
  await press('Next')
  await press(/^5 × 8/, 'radio')
  await choose('Choose Cover Image…', 'cover.png')
  await screen.findByText('cover.png')
  // The cover is deleted after it was chosen, so the first try to create the book fails. Putting
  // it back lets the second try succeed with the same answers.
  rmSync(join(folder, 'cover.png'))
  await press('Create Book')
  expect(await screen.findByRole('alert')).toHaveTextContent('cover.png is no longer there')

  writeFiles(folder, { 'cover.png': pngHeader(1600, 2560) })
  // Collects the size at each change of the store, from before the book exists. A book shown first
  // with a default size and restyled afterwards would leave two sizes here.
  const sizes = new Set<string>()
  store.subscribe(({ project }) => project && sizes.add(project.pageSetup.size))
  const book = await create()
  expect([...sizes], 'it is never shown without its look').toEqual(['novel5x8'])
  expect(book.folder).toMatch(/Plain Bread Forty Loaves$/)
  expect(book.names.join()).toBe('Title Page,Copyright,Dedication,Contents,Introduction,Chapter 1,Chapter 2,Conclusion')
  expect(book).toMatchObject({
    meta: { title: 'Plain Bread: Forty Loaves', bookType: 'nonfiction', cover: expect.stringContaining('cover') },
    journal: [{ name: expect.stringContaining('Book Plan') }],
  })
})

test('an empty folder becomes the book, and a draft that was given up stays out of it', async () => {
  const { folder, shell, choose, create } = await withFolder('New Folder (2)', {})
  const draft = tempFolder()
  writeFiles(draft, { 'One.md': '# Left out' })
  await choose('Open Book…')
  await press('Set Up New Book…')
  await press(/I have a draft/)
  // This draft lies in another folder than the one opened. Going back and starting fresh must drop
  // it, or its page would turn up in the book.
  shell.openAnswers.push([join(draft, 'One.md')])
  await press('Choose Folder or Files…')
  await screen.findByText('New Book: Import')
  await press('Back')
  await press(/starting fresh/)
  await enter('Book title', 'Tides')
  // The empty line between the two names makes no chapter of its own.
  await enter(/Chapter outline/, 'Ebb\n\nFlood')
  await press('Next')
  const book = await create()
  // The first five pages are the ones the app adds itself; after them come the outline's two
  // chapters, numbered.
  expect([book.folder, book.names.slice(5)]).toEqual([folder, ['01 Ebb', '02 Flood']])
})

test('a folder of chapters that is opened is set up where it is, with only the fixes left ticked', async () => {
  const original = '# Ebb\n\n"Go," she said--and went.\n'
  const { folder, choose, create } = await withFolder('Tides', { 'Ebb.md': original, 'Flood.md': '# Flood\n\nUp.\n' })
  await choose('Open Book…')
  await screen.findByText('“Go,” she said—and went.')
  expect(field('Book title')).toHaveValue('Tides')
  // Unticking one rule takes back its change alone: the quotes stay curly while the two hyphens
  // return.
  await press(/^Two hyphens/, 'checkbox')
  await screen.findByText('“Go,” she said--and went.')

  const inPlace = screen.getByRole('radio', { name: 'Set up the book right there' })
  // Setting up in place needs both files in the book. Sending one to the Journal disables and
  // unticks the choice, and bringing it back ticks it again without a click.
  await userEvent.selectOptions(field('Where Flood.md goes'), 'Journal')
  expect(inPlace).toBeDisabled()
  expect(inPlace).not.toBeChecked()
  await userEvent.selectOptions(field('Where Flood.md goes'), 'In the book')
  expect(inPlace).toBeChecked()

  // The title was filled in from the folder's name, so it is the type of book that is still
  // missing.
  expect(screen.getByRole('button', { name: 'Next' })).toBeDisabled()
  await press('Memoir', 'radio')
  await press('Next')
  const book = await create()
  expect([book.folder, book.read('Ebb')]).toEqual([folder, '# Ebb\n\n“Go,” she said--and went.\n'])
  // The fix was written over the author's own file, so its first text has to be found in History.
  expect(await historyOf(folder, 'Ebb.md')).toContain(original)
})

test('the author’s own headings split a file into as many pages as the dialog says', async () => {
  // The headings are plain lower-case lines without any marks, which is why they have to be named
  // by hand.
  const text = 'Tides\n\nby Ann Lee\n\nlow water\n\nOut it went.\n\nhigh water\n\nIn it came.\n'
  const { root, folder, choose, create } = await withFolder('Drafts', {
    'all.txt': text,
    'later.md': '# Later\n\n![](gone.png)\n',
  })
  await choose('Open Book…')
  await screen.findByText('New Book: Import')
  // The folder is called Drafts, and that is not offered as a title.
  expect(field('Book title')).toHaveValue('')
  await userEvent.click(screen.getAllByRole('button', { name: 'Look for chapters…' })[0]!)
  // One of the three lines is not in the text. It is reported, yet the other two still split the
  // file, which with `later.md` makes 3 pages. Keeping the words before the first heading as a
  // page makes it 4.
  await enter('Chapter headings in all.txt', 'low water\nslack water\nhigh water')
  await press('Find Chapters')
  expect(await screen.findByRole('alert')).toHaveTextContent(/^Not found in the file: slack water$/)
  expect(dialog()).toHaveTextContent('3 pages for the book')
  await userEvent.selectOptions(field(/^Where the words before/), 'page')
  expect(dialog()).toHaveTextContent('4 pages for the book')

  await enter('Book title', 'Tides')
  await press('Poetry', 'radio')
  await press('Next')
  const book = await create()
  // Past the three pages the app adds, the words before the first heading form a page named after
  // their file.
  expect(book.names.slice(3)).toEqual(['01 all', '02 low water', '03 high water', 'later'])
  expect(readFileSync(join(folder, 'all.txt'), 'utf8')).toBe(text)
  await screen.findByText(/the new book does not have it: gone.png/)
  // Opens the same project under another folder, which counts as another book, so the notice about
  // the missing picture has to go.
  await act(() => root().bookSession.open(async () => ({ ...root().project!, folder: tempFolder() })))
  expect(root().notice, 'it goes with its book').toBeNull()
})

test('a Word file says what it leaves out, and survives a second choice that is refused', async () => {
  const equation = '<m:oMath><m:r><m:t>x</m:t></m:r></m:oMath>'
  const { choose, create } = await withFolder('Word', {
    'Tides.docx': await docx(heading('Part One') + heading('Ebb [draft]') + paragraph(run('Out it went.') + equation)),
    'Broken.docx': 'not a zip',
  })
  await press('New Book…')
  await press(/I have a draft/)
  await choose('Choose Folder or Files…', 'Tides.docx')
  await screen.findByText('Not brought in: 1 equation.')
  // Of a part's page there is only a title to show.
  await screen.findByText(/^Ebb \[draft\], its first lines/)
  screen.getByTitle('Ebb [draft] (from Tides.docx)')
  // The second file is not a real Word file and is refused. The draft read before must stay, which
  // the page read at the end confirms.
  await choose('Choose Again…', 'Broken.docx')
  await screen.findByRole('alert')
  await enter('Book title', 'Tides')
  await press('Fiction (novel)', 'radio')
  await press('Next')
  expect((await create()).read('Ebb [draft]')).toContain('Out it went.')
})

test('a Hebrew draft becomes a book that runs from right to left, in a font with its letters', async () => {
  // The Latin name in the middle of the Hebrew sentence must not sway the language found for the
  // book.
  const { choose, create } = await withFolder('Draft', { 'a.md': '# פרק ראשון\n\nהסירה של Nell הגיעה מאוחר.\n' })
  await press('New Book…')
  await press(/I have a draft/)
  await choose('Choose Folder or Files…', 'a.md')
  await screen.findByText('New Book: Import')
  await enter('Book title', 'הים')
  await press('Fiction (novel)', 'radio')
  await press('Next')
  expect(field('Book font')).toHaveDisplayValue('Frank Ruhl Libre')
  expect((await create()).meta.language).toBe('he')
})
