/*
 * Runs the Book Details sheet inside the whole app, on books in temporary folders, and checks what
 * reaches the files as well as what the screen shows. openSheet starts the app with a given
 * book.json and files, and hands back ways to read the stored details and to save pending edits at
 * once. Failed saves are staged by overriding setBookMeta, which otherwise does its real work.
 * Proposals are staged as a JSON file in the book’s folder, so the tests can follow what is left
 * in it after each use or dismissal.
 */
import { existsSync } from 'node:fs'
import { join } from 'node:path'
import { act, fireEvent, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { describe, expect, test, vi } from 'vitest'
import { coverOf } from '../../../test/support/covers'
import { renderApp } from '../../../test/support/renderApp'
import { historyOf, tempBook } from '../../../test/support/tempBook'
import type { FileTree } from '../../../test/support/tempFolder'
import { setBookMeta } from '../../core/book/settings/bookSettings'
import { textLayer } from '../../shared/cover/layers'
import { detailsOf } from './state'

// With `spy` the module keeps its real functions, so saves reach the disk except while failSaves
// overrides setBookMeta.
vi.mock('../../core/book/settings/bookSettings', { spy: true })

const PROPOSAL = '.kvlettrow/details-suggested.json'

/**
 * `keys` go into the book’s settings file, `files` beside the one default chapter, which a file of
 * the same path replaces.
 */
async function openSheet(keys: object = {}, files: FileTree = {}) {
  const app = await renderApp({ files: { 'Chapters/One.md': 'Alpha\n', ...files }, keys })
  await act(() => app.root().goToArea('details'))
  // Inside `act`, so that the sheet has subscribed to the root before the first key.
  await act(vi.dynamicImportSettled)
  // `meta` reads the stored book anew at each call, so it shows what was saved and not what is
  // pending. `save` flushes the edits of the root that is current when it is called.
  return { ...app, meta: () => app.book.stored().meta, save: () => act(() => detailsOf(app.root()).flush()) }
}

/**
 * Sets the whole value in one change event, not key by key.
 */
const fill = (label: string, value: string) => fireEvent.change(screen.getByLabelText(label), { target: { value } })
/**
 * Limited to buttons, since notes and headings may hold the same words.
 */
const press = async (name: string) => userEvent.click(await screen.findByText(name, { selector: 'button' }))
/**
 * Rejects each save until mendSaves is called, not just the next one.
 */
const failSaves = () => vi.mocked(setBookMeta).mockRejectedValue(new Error('The disk is full.'))
/**
 * The reset takes the refusal away and brings the real function back, which the saves that follow
 * it rely on.
 */
const mendSaves = () => vi.mocked(setBookMeta).mockReset()

describe('saving', () => {
  // The title is trimmed for the file but not in the box, or the space between two words could not
  // be typed. Keyword 3 is stored at index 2, with empty strings holding the two places before it.
  test('stores doubtful values beside their warnings, and leaves the white space in the box', async () => {
    const { meta, save } = await openSheet()
    fill('Book title', 'The River ')
    fill('Keyword 3', 'river')
    fill('Paperback ISBN', '123')
    // getByText throws when nothing matches, so these two lines are checks although they stand
    // without `expect`.
    screen.getByText(/^Box 3: These words are already in the title/)
    screen.getByText(/^Paperback ISBN: An ISBN is 13 digits/)
    await save()
    expect(meta()).toMatchObject({ title: 'The River', keywords: ['', '', 'river'], isbn: '123' })
    expect(screen.getByLabelText('Book title')).toHaveValue('The River ')
  })

  // “Nell” is still pending when the other subtitle arrives. Saving must write the author alone:
  // writing back all the sheet first loaded would undo “Theirs”.
  test('a change from elsewhere shows, and a save of another field keeps it', async () => {
    const { root, book, meta, save } = await openSheet()
    fill('Subtitle', 'Mine')
    await save()
    fill('Author', 'Nell')
    await act(() => root().bookSession.setBookMeta({ ...book.project.meta, subtitle: 'Theirs' }))
    expect(screen.getByLabelText('Subtitle')).toHaveValue('Theirs')
    await save()
    expect(meta()).toMatchObject({ subtitle: 'Theirs', author: 'Nell' })
  })

  test('a save keeps what the connector has written and the window has not read yet', async () => {
    const { book, meta, save } = await openSheet({ meta: { title: 'Rain' } })
    fill('Author', 'Nell')
    // Written straight to the file, so the window still holds “Rain” as the title when the author
    // is saved.
    book.write({ 'book.json': JSON.stringify({ ...book.stored(), meta: { title: 'Lluvia' } }) })
    await save()
    expect(meta()).toMatchObject({ title: 'Lluvia', author: 'Nell' })
  })

  // There is no call of `save`: opening the other folder has to store the pending subtitle first,
  // and in the book it was typed in.
  test('the last key goes to its own book when another opens', async () => {
    const [{ root, shell, meta }, other] = await Promise.all([openSheet(), tempBook({ 'Chapters/A.md': 'A' })])
    // Answers the folder dialog that openFolder brings up.
    shell.openAnswers.push([other.root])
    fill('Subtitle', 'Mine')
    await act(root().openFolder)
    expect(meta()).toMatchObject({ subtitle: 'Mine' })
    expect(root().project).toMatchObject({ folder: other.root, meta: { subtitle: '' } })
    expect(other.read('book.json')).not.toContain('Mine')
  })

  test('a refused save is shown and stays pending until it works, or is given up', async () => {
    const { root, meta, save } = await openSheet()
    failSaves()
    fill('Subtitle', 'Mine')
    // No flush is asked for here, so this waits for the sheet’s own save to fail.
    await screen.findByText(/Book Details could not be saved.*The disk is full/)
    expect(screen.getByLabelText('Subtitle')).toHaveValue('Mine')
    // Leaving must be refused as long as the edit is unsaved, or it would be lost with the book.
    await expect(root().leaveBook(async () => {})).rejects.toThrow('The disk is full.')
    mendSaves()
    await save()
    expect(meta()).toMatchObject({ subtitle: 'Mine' })
    expect(screen.queryByText(/could not be saved/)).toBeNull()

    failSaves()
    fill('Subtitle', 'Second thoughts')
    await press('Discard Unsaved Changes')
    mendSaves()
    // Discarding goes back to the last value that was saved, “Mine” from the first half, not to
    // the empty subtitle the book began with.
    expect(screen.getByLabelText('Subtitle')).toHaveValue('Mine')
  })
})

test('the public-domain tick replaces a typed copyright notice, which goes to History', async () => {
  const page = 'Chapters/Copyright.md'
  const { root, book, save } = await openSheet(
    { frontMatter: { 'Copyright.md': 'copyright' } },
    { [page]: 'Copyright © 1901 Nell\n' },
  )
  // The public-domain row is drawn in the editor view alone.
  await act(() => root().chooseView('editor'))
  await userEvent.click(screen.getByLabelText('The text of this book is in the public domain'))
  await save()
  // The typed notice gives way to a placeholder, and the old wording must be found in the page’s
  // history.
  expect(book.read(page)).toContain('{{copyright}}')
  expect(await historyOf(book.root, page)).toContain('Copyright © 1901 Nell\n')
})

// The colon and the question mark are dropped for the folder’s name but stay in the title of the
// details. The author is typed just before the rename, to see that a pending edit comes along.
test('the draft’s title is taken, and the folder renamed after it with all that was typed', async () => {
  const { root } = await openSheet({ named: { folder: 'Book', draft: 'River: A Story?' } })
  await press('Use This Title')
  await screen.findByText(/Rename it “River A Story”/)
  fill('Author', 'Nell')
  await press('Rename Folder')
  await waitFor(() => expect(root().project?.title).toBe('River A Story'))
  expect(root().project?.meta).toMatchObject({ title: 'River: A Story?', author: 'Nell' })
})

test('the Author box suggests the names on the shelf', async () => {
  await openSheet({ meta: { author: 'Nell Gray' } })
  // `list` is the datalist tied to the input. Its options come in later, hence the wait below.
  const { list } = screen.getByLabelText<HTMLInputElement>('Author')
  await waitFor(() => expect([...list!.options].map(({ value }) => value)).toEqual(['Nell Gray']))
})

// Neither `save` nor a flush is called: the font belongs to the page setup and is expected in the
// file as soon as it is chosen.
test('a Hebrew book is offered Hebrew fonts, and a choice is stored at once', async () => {
  const { book } = await openSheet({ meta: { language: 'he-IL' } })
  const fonts = screen.getByLabelText('Hebrew text font')
  expect(fonts).toHaveDisplayValue('Georgia (no Hebrew letters)')
  await userEvent.selectOptions(fonts, within(fonts).getByText(/^Frank Ruhl Libre: /))
  await screen.findByText(/Hebrew faces have no italic/)
  expect(book.stored().pageSetup).toMatchObject({ fontFamily: expect.stringContaining('Frank Ruhl Libre') })
})

test('the request asks for what is empty, and goes to the clipboard', async () => {
  const user = userEvent.setup()
  await openSheet({ meta: { title: 'Tides', subtitle: 'A novel' } })
  await press('Get Book Details from Your AI…')
  // Audience is ticked at first, being empty, and this click takes it out of the request. Title
  // and subtitle are filled in, so neither is asked for.
  await user.click(screen.getByText('Audience'))
  expect(screen.getByLabelText<HTMLTextAreaElement>('The request').value).toContain('suggest_book_details')
  await user.click(screen.getByText('In a chat (paste the book in yourself)'))
  await press('Copy the Request')
  await screen.findByText('Copied')
  const request = await navigator.clipboard.readText()
  // The `s` flag lets the dot run across line breaks, from the title down to the list. The
  // description has to come first there, right after “Write only these”.
  expect(request).toMatch(/my book “Tides”\..*Write only these:\n- the back cover description/s)
  expect(request).not.toContain('the audience')
})

describe('proposals', () => {
  const proposing = (fields: object) => ({ [PROPOSAL]: JSON.stringify({ format: 'folvane.details/1', fields }) })
  // Finds a proposal’s row by its aria-label, which is the field’s label, and keeps the search for
  // “Use” and “Dismiss” inside it.
  const row = async (label: string) => within(await screen.findByRole('listitem', { name: label }))

  // With the save refused, the file must still hold the keywords. After the second try “a; b” is
  // stored as two keywords and the tagline is still empty, since one row’s Use takes that row
  // alone.
  test('one is dismissed only once it is saved, and the file goes with the last', async () => {
    const { book, meta } = await openSheet(
      { meta: { keywords: ['old', 'older'] } },
      proposing({ keywords: 'a; b', tagline: 'T' }),
    )
    const keywords = await row('Keywords')
    keywords.getByText('Now: old · older')
    failSaves()
    await userEvent.click(keywords.getByText('Use'))
    await screen.findByText('The disk is full.')
    expect(book.read(PROPOSAL)).toContain('keywords')
    mendSaves()
    await userEvent.click(keywords.getByText('Use'))
    await waitFor(() => expect(screen.queryByText('a · b')).toBeNull())
    expect(meta()).toMatchObject({ keywords: ['a', 'b'], tagline: '' })

    await userEvent.click((await row('Tagline (the cover line)')).getByText('Dismiss'))
    await waitFor(() => expect(screen.queryByText(/^Proposed by/)).toBeNull())
    expect(existsSync(join(book.root, PROPOSAL))).toBe(false)
  })

  test('a biography that would be cut stays a proposal, and the rest is used', async () => {
    // One character more than the 1,200 allowed, the smallest length that is turned down. The
    // tagline beside it is saved and leaves the file.
    const { book, meta } = await openSheet(
      { meta: { authorBio: 'Mine' } },
      proposing({ authorBio: 'x'.repeat(1201), tagline: 'T' }),
    )
    await press('Use All')
    await screen.findByText(/holds 1,200 characters and this proposal has 1,201/)
    expect(meta()).toMatchObject({ authorBio: 'Mine', tagline: 'T' })
    expect(Object.keys(JSON.parse(book.read(PROPOSAL)).fields)).toEqual(['authorBio'])
  })

  const of = { title: 'Tides', language: 'en', folder: '/books/Tides' }
  // A book translated from `of`, with a proposed title and proposed words for the cover, keyed by
  // the id of their box.
  const translating = (cover: object) => ({
    '.kvlettrow/translation.json': JSON.stringify({ version: 1, language: 'es', of }),
    [PROPOSAL]: JSON.stringify({ format: 'folvane.details/1', fields: { title: 'Mareas' }, cover }),
  })

  test('a translation’s cover words go into their own box, and leave the others', async () => {
    const design = 'Cover/cover-design.json'
    const boxes = Object.entries({ t1: 'A novel', t2: 'Book one' }).map(([id, text]) =>
      textLayer('custom', 'front', { id, text }),
    )
    const { book } = await openSheet(
      {},
      { ...translating({ t1: 'Novela', t2: 'Libro uno' }), [design]: JSON.stringify(coverOf(boxes)) },
    )
    // Both cover rows are labelled “On the cover”, so `row` would find two; the text the box has
    // now tells them apart.
    const words = within((await screen.findByText('Now: A novel')).closest('li')!)
    await userEvent.click(words.getByText('Use'))
    await waitFor(() => expect(screen.queryByText('Novela')).toBeNull())
    expect(JSON.parse(book.read(design)).layers).toMatchObject([{ text: 'Novela' }, { text: 'Book one' }])
    // The proposal for t2 must outlive the use of t1, just as the t2 box keeps its words.
    expect(JSON.parse(book.read(PROPOSAL)).cover).toEqual({ t2: 'Libro uno' })
  })

  // The two halves are independent: the title is saved and its proposal gone, while the cover’s
  // words wait in the file for a design.
  test('a translation’s cover words stay when there is no design to put them on', async () => {
    const { book, meta } = await openSheet({}, translating({ t1: 'Novela' }))
    await press('Use All')
    await screen.findByText('The cover’s words were not changed: This book has no cover design to put the words on.')
    expect(meta()).toMatchObject({ title: 'Mareas' })
    expect(JSON.parse(book.read(PROPOSAL))).toMatchObject({ fields: {}, cover: { t1: 'Novela' } })
  })
})

// Starts without openSheet, since the way into the sheet is what is tested; the Publish dialog has
// to close behind it.
test('Publish leads to Book Details', async () => {
  const { root, chooseMenu } = await renderApp({ files: { 'Chapters/One.md': 'Alpha\n' } })
  await chooseMenu('Publish…')
  await press('Edit Book Details…')
  await waitFor(() => expect(root()).toMatchObject({ area: 'details', dialog: null }))
})
