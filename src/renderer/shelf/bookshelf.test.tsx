/*
 * Runs the bookshelf in the rendered app against real book folders, and checks both what the
 * screen shows and what ends up in each `book.json`. Most shelf tests start from `openShelf`,
 * which puts extra books behind an open one called “Open” and returns a `choose` helper for the
 * books' menus. Menu choices and folder answers are queued before the press that uses them. Steps
 * within a test build on each other, so their order matters.
 */
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { fireEvent, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { describe, expect, test, vi } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { settling } from '../../../test/support/renderWindow'
import { press } from '../../../test/support/screenSteps'
import { type BookFiles, editorsCopy, writeBooks } from '../../../test/support/shelvedBooks'
import { writeFiles } from '../../../test/support/tempFolder'
import { cleanDesign } from '../../shared/cover/cleanDesign'
import { detailsOf } from '../details/state'
import { editingOffered } from '../orders/editingRequests'
import { openSettingsAt } from '../style/state'

/**
 * Waits for the button to appear, so it also serves as a check that the screen has got that far.
 */
const button = (name: string | RegExp) => screen.findByRole('button', { name })
const goTo = async (row: RegExp) => userEvent.click(await screen.findByRole('tab', { name: row }))
/**
 * Titles in page order, which is how the tests check sorting. It matches the cover view only, as
 * table rows have no `slot` class.
 */
const covers = () => [...document.querySelectorAll('.slot .strong')].map((title) => title.textContent)
/**
 * Reads the file on disk and not the app's state, so it proves that a change was saved.
 */
const metaOf = (folder: string) => JSON.parse(readFileSync(join(folder, 'book.json'), 'utf8')).meta

/** The Bookshelf, with these books behind the open one, "Open". */
async function openShelf<Name extends string>(books: Record<Name, BookFiles>) {
  // The open book must exist first: its shelf entry is kept and the others are added after it.
  const app = await renderApp({ files: { 'Chapters/One.md': 'Alpha\n' }, keys: { meta: { title: 'Open' } } })
  const folders = writeBooks(books)
  await app.host.settings.update(({ shelf }) => ({ shelf: [...shelf, ...Object.values<string>(folders)] }))
  await app.menu('bookshelf')
  // The shelf is ready once the open book's options button is there; tests can then query without
  // waiting.
  await button('Options for Open')

  async function choose(title: string, item: string): Promise<void> {
    // The choice is queued first, because the press is what brings up the menu that consumes it.
    app.window.popUpChoices.push(item)
    await press(`Options for ${title}`)
  }
  return { ...app, folders, choose }
}

describe('a shelf', () => {
  test('is searched, filtered and sorted, and opens a book', async () => {
    const { root, folders } = await openShelf({
      Salt: { meta: { author: 'Ann', bookType: 'poetry' } },
      Brine: { meta: { author: 'Bo' } },
      Lent: editorsCopy(2, { author: 'Cy' }),
    })
    // Lent is a copy received for review, so it is absent here and turns up under Shared instead.
    expect(covers()).toEqual(['Brine', 'Open', 'Salt'])
    await userEvent.selectOptions(screen.getByLabelText('Sort by'), 'Last Opened')
    // The order is also kept in local storage, beyond the life of the view.
    expect([covers()[0], localStorage.getItem('shelf.order')]).toEqual(['Open', 'opened'])
    await userEvent.selectOptions(screen.getByLabelText('Which kind of book to show'), 'Poetry')
    expect(covers()).toEqual(['Salt'])
    // “bo” fits Brine's author, but the poetry filter has left only Salt, so nothing matches and
    // the message has to name both conditions.
    await userEvent.type(screen.getByPlaceholderText('Find a book'), 'bo')
    screen.getByText('No book here matches “bo” · Poetry.')
    await userEvent.selectOptions(screen.getByLabelText('Which kind of book to show'), 'All types')

    await goTo(/^Shared 1/)
    screen.getByText('From Cy · v2')
    await goTo(/^Drafts 3/)
    // A string given to `getByTitle` must equal the whole title, so this also checks that no
    // folder or translation note was added for Salt.
    await userEvent.click(screen.getByTitle('Open “Salt”'))
    await waitFor(() => expect(root().editor.getText()).toBe('The tide came.'))
    // A null area means that the shelf has made way for the book's pages.
    expect([root().project?.folder, root().area]).toEqual([folders.Salt, null])
  })

  test('lists books of one title with their folders in the sidebar', async () => {
    const { folders, root } = await openShelf({ Tides: {}, Backup: { meta: { title: 'Tides' } } })
    // Both books are called Tides, so the row's label adds the folder name to tell them apart.
    await press('Tides · Backup')
    await waitFor(() => expect(root().project?.folder).toBe(folders.Backup))
  })

  test('moves books to other shelves, and tells of one that has gone since', async () => {
    const { root, choose, folders } = await openShelf({ Salt: {} })
    await choose('Open', 'Archived')
    await screen.findByRole('tab', { name: 'Archived 1' })
    // Open leaves the drafts on screen, and the project in memory has the new shelf too.
    expect([covers(), root().project?.shelf?.is]).toEqual([['Salt'], 'archived'])
    // The folder is deleted after the shelf was drawn, so Salt still looks present and its button
    // can be pressed. The failed opening has to raise the alert and then mark the book as missing.
    rmSync(folders.Salt, { recursive: true })
    await userEvent.click(screen.getByTitle('Open “Salt”'))
    expect(await screen.findByRole('alert')).toHaveTextContent('folder is not where it was')
    await screen.findByText('Folder not found')
  })

  test('shows what was typed into Book Details just before', async () => {
    const { root, menu } = await openShelf({})
    await settling(() => root().goToArea('details'))
    // The shelf is opened straight after the edit, with no wait for a save, and must still show
    // the new title.
    detailsOf(root()).updateDetails({ title: 'Tides' })
    await menu('bookshelf')
    await button('Options for Tides')
  })

  test('saves the open book before it goes to the Trash, and shows it closed even when that fails', async () => {
    const { root, choose, shell, book, type } = await openShelf({})
    type('Last words. ')
    // Only the first call fails; later ones reach the spied method itself, so the second press can
    // succeed.
    const trash = vi.spyOn(shell, 'trash').mockRejectedValueOnce(new Error('The Trash is full.'))
    await choose('Open', 'Remove')
    await userEvent.click(await screen.findByLabelText('Also move its folder to the Trash'))
    await press('Move to Trash')
    await within(screen.getByRole('dialog')).findByText('The Trash is full.')
    // By the time the Trash refuses, the text has been saved and the book closed. Null here shows
    // that the failure does not leave it looking open.
    expect([root().project, book.read('Chapters/One.md')]).toEqual([null, expect.stringContaining('Last words.')])
    await press('Move to Trash')
    await screen.findByText(/^No drafts yet/)
    expect(trash).toHaveBeenCalledTimes(2)
  })
})

test('a book’s menu offers to send it only when it is there, and is one’s own', async () => {
  const id = crypto.randomUUID()
  // Keyed by book id, so only Theirs, which gets this id below, has an owner other than the user.
  const standing = { [id]: { standing: 'editor', owner_email: 'cy@books.example' } }
  const maker = { MRVA_ACCOUNT_FAKE: '1', MRVA_ACCOUNT_FAKE_KIND: 'publisher', MRVA_ACCOUNT_FAKE_OWNER: '1' }
  const { host, root, menu, window } = await renderApp({
    variables: {
      ...maker,
      MRVA_ACCOUNT_FAKE_EMAIL: 'pellow@books.example',
      MRVA_SHELF_FAKE_STANDING: JSON.stringify(standing),
    },
  })
  await waitFor(() => expect(root().account.signedIn).toBe(true))
  const manifest = JSON.stringify({ version: 1, house: { bookId: crypto.randomUUID(), as: 'author' } })
  const Housed = { files: { '.kvlettrow/handoff/handoff.json': manifest } }
  const folders = writeBooks({ Mine: {}, Theirs: { meta: { id } }, Gone: {}, Housed })
  // Removed before the settings list it, so Gone is on the shelf with no folder from the start.
  rmSync(folders.Gone, { recursive: true })
  await host.settings.update({ shelf: Object.values(folders) })
  await settling(() => root().storeLayout({ edition: 'publisher' }))
  await menu('bookshelf')

  async function offersOf(title: string) {
    // The count before the press is the index of the menu to come: with 2 menus recorded, the new
    // one is at index 2.
    const shown = window.popUps.length
    await press(`Options for ${title}`)
    const items = await vi.waitUntil(() => window.popUps[shown])
    // Separators and items without a label become empty texts, which the filter then drops.
    const labels = items.map((item) => (item !== 'separator' && item.label) || '')
    return labels.filter((label) => /Share|Request|Email/.test(label))
  }
  await screen.findByText('Owned by cy')
  // Standings and the editing offer arrive on their own time. A menu read before them would lack
  // items and fail the comparison.
  await waitFor(() => expect(editingOffered(root())).toBe(true))
  expect(await offersOf('Mine')).toEqual(['Share Book…', 'Request Editing…'])
  expect(await offersOf('Theirs')).toEqual(['Share Book…', 'Email the Owner…'])
  // The calls run one after the other, which `offersOf` needs, as it finds its menu by counting.
  expect([await offersOf('Gone'), await offersOf('Housed')]).toEqual([[], []])
})

describe('series', () => {
  const inSeries = (seriesName: string, seriesNumber: string) => ({ meta: { seriesName, seriesNumber } })
  async function edit(series: string, item: string): Promise<void> {
    await press(`Edit “${series}”`)
    await userEvent.click(screen.getByText(item))
  }

  test('are started from a book’s menu, added to, merged and deleted', async () => {
    const { choose, folders, root } = await openShelf({ Salt: {}, Brine: inSeries('The Sea', '4') })
    await choose('Open', 'Series…')
    // The dialog starts at “The Sea”, the one series on the shelf, so a new one has to be chosen
    // first.
    await userEvent.selectOptions(await screen.findByRole('combobox', { name: 'Series' }), 'New series…')
    // Typed without a click: the name input takes the focus when it appears.
    await userEvent.keyboard('Sea')
    await userEvent.type(screen.getByLabelText('Number in the series'), '1')
    await press('Save')
    await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
    expect(root().project?.meta).toMatchObject({ seriesName: 'Sea', seriesNumber: '1' })

    await goTo(/^Series/)
    await press('New Series…')
    // Blanks and case differ from “Sea”, yet the book is expected to join that series under its
    // existing spelling.
    await userEvent.keyboard(' sea {Enter}')
    await userEvent.selectOptions(screen.getByLabelText('Its first book…'), 'Salt')
    await press('Add')
    await screen.findByText('“Salt” is in “Sea” now, as book 1.')

    await userEvent.click(screen.getAllByText('Merge them')[0]!)
    await screen.findByText('“The Sea” is merged into “Sea”: its book is in “Sea” now, each at its number.')
    // A merge changes the series name in Brine's file and leaves its number, 4, alone.
    expect(metaOf(folders.Brine)).toMatchObject({ seriesName: 'Sea', seriesNumber: '4' })

    await edit('Sea', 'Delete…')
    await press('Delete the Series')
    await screen.findByText(/^No book on the shelf is in a series yet/)
    // Deleting a series empties both fields in its books; the books themselves stay.
    expect(metaOf(folders.Brine)).toMatchObject({ seriesName: '', seriesNumber: '' })
    // The button that opened the dialog flow is gone, so the focus must land on something that
    // still exists.
    await waitFor(() => expect(screen.getByText('New Series…')).toHaveFocus())
  })

  test('one refused book does not stop a rename, and an archived series leaves the sidebar', async () => {
    const { folders, api } = await openShelf({
      New: { ...inSeries('Sea', '1'), keys: { format: null } },
      Salt: inSeries('Sea', '2'),
    })
    await api.coverSaveSeriesLook('sea', cleanDesign({ layers: [] })!)
    await goTo(/^Series/)
    await screen.findByText('2 books · 1 cover template')
    await edit('Sea', 'Rename…')
    await userEvent.keyboard('Ocean')
    // An Escape pressed while an input method is composing belongs to that input method. It must
    // not cancel the rename, which the Enter below still completes.
    fireEvent.keyDown(document.activeElement!, { key: 'Escape', isComposing: true })
    await userEvent.keyboard('{Enter}')
    await screen.findByText(/^Renamed “Ocean”, but not on one book: New: Open this book once first/)
    expect(metaOf(folders.Salt)).toMatchObject({ seriesName: 'Ocean', seriesNumber: '2' })
    // The template keeps its own name, “sea”, and only the series it is for follows the rename.
    expect(await api.coverSeriesLooks()).toMatchObject([{ name: 'sea', forSeries: 'Ocean' }])

    // “Sea” still exists because the refused book stayed in it, which gives two series to work
    // with from here.
    await edit('Sea', 'Archive')
    const sidebar = within(screen.getByRole('complementary', { name: 'Sidebar' }))
    // Archived series are stored by their lower-case key, not by the name shown.
    expect([sidebar.queryByText('Sea'), localStorage.getItem('series.archived')]).toEqual([null, '["sea"]'])
    await press('Show archived series (1)')
    await edit('Sea', 'Bring Back')
    sidebar.getByText('Sea')

    await edit('Sea', 'Archive')
    await edit('Ocean', 'Rename…')
    // Renaming onto an archived series brings it back to the sidebar, as the last check shows.
    await userEvent.keyboard('Sea{Enter}')
    await screen.findByText(/^“Ocean” is now “Sea”/)
    sidebar.getByText('Sea')
  })
})

test('author names are merged, except in a book whose author has changed meanwhile', async () => {
  const by = (author: string) => ({ meta: { author } })
  // Three spellings over four books. A and B already have the one that is kept, so only C and D
  // are to change.
  const { folders, root } = await openShelf({ A: by('J. Roe'), B: by('J. Roe'), C: by('J Roe'), D: by('j roe') })
  await settling(() => root().openDialog('merge-author-names'))
  for (const name of ['J Roe 1 book', 'J. Roe 2 books', 'j roe 1 book'])
    await userEvent.click(await screen.findByRole('checkbox', { name: `${name} · spelled alike` }))
  await press('Next…')
  // C gets another author after the merge was set up and before it is confirmed. It must be
  // refused, while D is still changed: 1 of the 2 books.
  writeFiles(folders.C, { 'book.json': JSON.stringify(by('Someone')) })
  await press('Change 2 Books')
  await screen.findByText('1 book now says “J. Roe”. 1 could not be changed: each says why, below.')
  screen.getByText('Its author is “Someone” now, not “J Roe”: nothing was changed.')
  expect(metaOf(folders.D).author).toBe('J. Roe')
})

test('App Settings finds the books of an added folder, and the shelf shows them', async () => {
  const { root, shell } = await openShelf({})
  // The answer to the folder chooser is the parent of the book's folder, so the search has to look
  // inside the added folder.
  shell.openAnswers.push([join(writeBooks({ Found: {} }).Found, '..')])
  await settling(() => openSettingsAt(root(), 'app'))
  await press('Add Folder…')
  await press('Find Books Now')
  await screen.findByText('1 book added to your Bookshelf.')
  // The shelf shows the found book without being opened again.
  await waitFor(() => expect(covers()).toEqual(['Found', 'Open']))
})

test('New Book warns of a title that is on the shelf, and opens that book instead', async () => {
  const { root, menu, folders } = await openShelf({ 'Sea Salt': {} })
  await menu('new-book')
  await press(/^No, I’m starting fresh/)
  // Case and hyphen differ from “Sea Salt”, and it still counts as the same title.
  await userEvent.keyboard('sea-salt')
  await screen.findByText('You already have a book called “Sea Salt”.')
  await press('Next')
  // The warning does not block: a second book stays on offer beside opening the first.
  await button('Create a Second Book')
  await press('Open the One You Have')
  await waitFor(() =>
    expect(root()).toMatchObject({ dialog: null, area: null, project: { folder: folders['Sea Salt'] } }),
  )
})
