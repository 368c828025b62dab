/*
 * Runs the whole app on a book with one page and checks the spread designer both on the screen and
 * in the file. inLayout opens the page in Layout mode, and its `layers` flushes pending edits
 * before it parses the comment at the top of the page, so an expectation sees what was really
 * saved. The tests arrange and edit boxes, try to change the text under the canvas, turn a page
 * into a spread while it is written, reach the limits on boxes, and go from single pages to a
 * spread. Pictures get a made-up size, on which the expected ratios rest.
 */
import { act, fireEvent, screen, waitFor, within } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { pngHeader } from '../../../test/support/docx'
import { renderApp } from '../../../test/support/renderApp'
import { press } from '../../../test/support/screenSteps'
import { numbersFrom, readSpreadComment } from '../../shared/spread/design'
import { runMenuCommand } from '../window/menuCommands'
// Compiled now, not while a test waits for a lazy screen.
import './SinglePages'
import './SpreadCanvas'
import './SpreadPanel'

// jsdom loads no pictures.
vi.mock('../editor/pictureAddresses', async (original) => ({
  ...(await original<object>()),
  // Height over width is 100 / 200, the ratio of 0.5 expected below.
  pictureSize: async () => ({ width: 200, height: 100 }),
}))

const PAGE = 'Chapters/Tide.md'
/**
 * The picture and "One" fall on the left page, "Two" on the right. The words are paragraphs 1 and
 * 2 of the page.
 */
const TEXT = '![](../a.png)\n\nOne\n\n<!-- PAGEBREAK -->\n\nTwo\n'

async function inLayout(text: string) {
  const app = await renderApp({
    files: { [PAGE]: text, '../new.png': pngHeader(9) },
    keys: { meta: { bookType: 'children' } },
  })
  // The pane is opened at Picture, so that the first test can see the app itself turn to the
  // Spread tab.
  act(() => {
    app.root().takeSettings({ edition: 'editor', layoutMode: true })
    app.root().showRightPane('picture')
  })
  async function layers() {
    await act(() => app.root().pageSession.flush())
    // Cuts the page off after its first "-->", so only a comment at the top is read. In TEXT that
    // leaves everything up to the page break, which holds no spread and gives undefined.
    return readSpreadComment(app.book.read(PAGE).replace(/(?<=-->).*/s, ''))?.layers
  }
  return { ...app, layers }
}

test('boxes are arranged, set, removed and placed again, and all of it is saved in the page', async () => {
  const { layers, shell, book, chooseMenu, root } = await inLayout(TEXT)
  expect(await screen.findByRole('tab', { name: 'Spread', selected: true })).toBeVisible()
  expect(await layers()).toBeUndefined()
  const rightPage = within(await screen.findByRole('radiogroup', { name: 'Right page layout' }))
  // The page's one picture is on the left, so the right page has none to show.
  expect(rightPage.getByRole('radio', { name: 'Picture only' })).toBeDisabled()

  await press('One picture across')
  await press('Words “One”')
  await userEvent.click(within(screen.getByRole('tabpanel')).getByRole('button', { name: 'Bold' }))
  // The picture lies lowest and so comes first, then "One", which was made bold, then "Two".
  expect(await layers()).toMatchObject([{ panel: 'spread', ratio: 0.5 }, { bold: true }, { bold: false }])

  fireEvent.keyDown(screen.getByRole('application'), { key: 'Delete' })
  expect(screen.getByText('1 paragraph is not placed yet, and will not print.')).toBeVisible()
  await press('Place')
  await press('Hide “Two”')
  // "One" was deleted and placed anew, so it now comes after "Two".
  expect(await layers()).toMatchObject([{}, { para: 2, hidden: true }, { para: 1, panel: 'left' }])

  shell.openAnswers.push([`${book.root}/../new.png`])
  await chooseMenu('Picture…')
  await screen.findByRole('button', { name: 'Picture: new.png' })
  // Second in the list: over the first picture, but under the words.
  expect((await layers())?.[1]).toMatchObject({ file: 'Illustrations/new.png', panel: 'left' })

  act(() => root().takeSettings({ layoutMode: false }))
  expect(screen.getByRole('tab', { name: 'Picture', selected: true })).toBeVisible()
  expect(screen.getByText('Two')).toBeVisible()
})

test('neither the toolbar nor the menu changes the text under the canvas', async () => {
  const { root } = await inLayout(TEXT)
  await screen.findByRole('application')
  const { doc } = root().editor.state
  const tools = within(screen.getByRole('toolbar', { name: 'Formatting' }))
  expect(tools.getByRole('button', { name: 'Bold' })).toBeDisabled()
  expect(tools.getByRole('button', { name: 'Insert picture' })).toBeEnabled()
  for (const id of ['insert-page-break', 'insert-scene-break', 'insert-note', 'insert-field:title', 'replace'] as const)
    act(() => runMenuCommand(root(), id))
  // The same object, not just an equal one: the editor's document is replaced by any edit, so this
  // shows that none took place.
  expect(root().editor.state.doc).toBe(doc)
  expect(screen.queryByRole('search')).toBeNull()

  await press('Words only')
  await userEvent.click(tools.getByRole('button', { name: 'Undo' }))
  expect(root().editor.state.doc.eq(doc)).toBe(true)
})

test('a page that becomes a spread while it is written stays in view until the author asks', async () => {
  const { root } = await inLayout('# Tide\n\n![](../a.png)\n\nOne\n')
  // The heading takes six positions, four letters and its two ends, so this removes it whole and
  // leaves a picture with words.
  act(() => void root().editor.commands.deleteRange({ from: 0, to: 6 }))
  await act(() => root().pageSession.flush())
  expect(screen.getByText('One')).toBeVisible()
  expect(screen.queryByRole('application')).toBeNull()
  await press('Show the Spread')
  expect(await screen.findByRole('application')).toBeVisible()
})

// The page has 61 paragraphs, so either case leaves some unplaced and the button enabled: 21 after
// forty boxes of one paragraph, one after a single box of sixty.
test.each([
  [numbersFrom(1, 40).map((para) => ({ para })), /at most 40 boxes/],
  [[{ para: 1, to: 60 }], /only the first 60 paragraphs/],
])('a box for which there is no room is refused with the reason (%#)', async (boxes, reason) => {
  const comment = JSON.stringify({ layers: boxes.map((box) => ({ ...box, kind: 'text', panel: 'left' })) })
  const { layers } = await inLayout(`<!-- SPREAD: ${comment} -->\n\n${'Word\n\n'.repeat(61)}`)
  await userEvent.click(await screen.findByText('Add Words'))
  expect(await screen.findByText(reason)).toBeVisible()
  expect(await layers()).toHaveLength(boxes.length)
})

test('single pages show one side at a time, always the one with the caret, until they become a spread', async () => {
  const { layers, book, root } = await inLayout(`<!-- SINGLE PAGES -->\n\n${TEXT}`)
  const hiddenWords = () => [...document.querySelectorAll('p.other-side')].map((p) => p.textContent).join('')
  await press('Right page')
  expect(hiddenWords()).toBe('One')
  act(() => void root().editor.commands.setTextSelection(5))
  expect(hiddenWords()).toBe('Two')

  await press('Lay Out as a Spread')
  await waitFor(async () => expect(await layers()).toMatchObject([{ ratio: 0.5 }, { para: 1 }, { para: 2 }]))
  // The picture's line and the page break have left the text; only the words follow the comment.
  expect(book.read(PAGE)).toMatch(/\} -->\n\nOne\n\nTwo\n$/)
  expect(hiddenWords()).toBe('')
})
