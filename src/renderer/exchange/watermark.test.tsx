/*
 * Follows the watermark from where it is set to where it is drawn, in the rendered app with
 * temporary files. The first test covers the settings for all books, the second one book's own
 * choice, and the table at the end what a review copy shows. Each reads back what was stored or
 * drawn, not only what the controls say.
 */
import { join } from 'node:path'
import { act, screen, waitFor } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { settling } from '../../../test/support/renderWindow'
import { type FileTree, tempFolder } from '../../../test/support/tempFolder'
import { detailsOf } from '../details/state'
import { openSettingsAt } from '../style/state'

const files = { 'Chapters/Ebb.md': 'Low water\n' }
/**
 * In base64 these four bytes are `/9j/AQ==`, the text that the tests look for to know that this
 * very picture is shown.
 */
const JPEG = Buffer.from([255, 216, 255, 1])
const press = async (name: string) => userEvent.click(await screen.findByText(name))

test('App Settings stores the words when their field is left, and only a real picture', async () => {
  const { root, host, shell } = await renderApp({ files })
  const stored = async () => (await host.settings.get()).watermark
  await settling(() => openSettingsAt(root(), 'watermark'))
  // Typed with spare spaces to show that they are trimmed and joined: 'Not final' is stored.
  // Pressing 'A picture' takes the focus from the field, which stores the words, but the style
  // stays 'repeat' as long as no picture is chosen.
  await userEvent.type(await screen.findByLabelText('The watermark’s words'), '  Not   final ')
  await press('A picture')
  await expect.poll(stored).toEqual({ style: 'repeat', words: 'Not final', picture: '' })
  await screen.findByText(/^None yet/)
  expect(screen.queryByText('Use the Pellow Press seal')).toBeNull()

  // 2,000,000 bytes divided by 1,048,576 give 1.9 MB, the size in the refusal. The second file has
  // the right ending but the wrong content.
  const folder = tempFolder({ 'big.png': Buffer.alloc(2_000_000), 'text.png': 'text', 'photo.png': JPEG })
  for (const [name, says] of [
    ['big.png', /^This picture is 1.9 MB/],
    ['text.png', 'This file is not a PNG or JPEG picture.'],
    ['photo.png', 'Remove'],
  ] as const) {
    // The answer has to be waiting before the button is pressed, as the file dialog takes it from
    // this list.
    shell.openAnswers.push([join(folder, name)])
    await press('Choose a File…')
    await screen.findByText(says)
  }
  expect(await screen.findByAltText('The watermark picture')).toHaveAttribute('src', 'data:image/jpeg;base64,/9j/AQ==')
  // The stored name ends in .jpg although 'photo.png' was chosen: the ending follows the content.
  // Removing the picture brings back 'repeat' and the words typed earlier.
  await expect.poll(stored).toMatchObject({ style: 'picture', picture: expect.stringMatching(/\.jpg$/) })
  await press('Remove')
  await expect.poll(stored).toEqual({ style: 'repeat', words: 'Not final', picture: '' })
  await userEvent.type(screen.getByLabelText('The watermark’s words'), ' yet{Escape}')
  await expect.poll(stored).toMatchObject({ words: 'Not final yet' })
})

test('Book Details gives one book its own watermark, and tells the words of an AI', async () => {
  // Page 0 has 1 word and Page 9 has 10. The list must start with Page 9, so the largest counts
  // come first, and 8 of the 10 pages are named before 'and 2 more pages'.
  const entries = Array.from({ length: 10 }, (_, n) => ({ page: `Page ${n}`, words: n + 1 }))
  const { root, book } = await renderApp({
    files: { ...files, '.kvlettrow/assistant-ledger.json': JSON.stringify({ entries }) },
    keys: { meta: { watermarkText: 'Old' } },
  })
  const save = () => act(() => detailsOf(root()).flush())
  await act(() => root().goToArea('details'))
  await act(vi.dynamicImportSettled)
  expect((await screen.findByText('and 2 more pages')).parentElement).toHaveTextContent(/^Page 9: 10 words/)

  const menu = screen.getByLabelText('This book’s watermark')
  await userEvent.selectOptions(menu, 'Words, once')
  // The field starts with the book's older text 'Old', so typing ' tide' makes 'Old tide'. Saving
  // moves the words into `watermarkOwn` and empties `watermarkText`.
  await userEvent.type(screen.getByLabelText('The watermark’s words'), ' tide')
  screen.getByText(/^Their copy shows “Old tide” once on every page/)
  await save()
  expect(book.stored().meta).toMatchObject({ watermarkText: '', watermarkOwn: { style: 'once', words: 'Old tide' } })
  await userEvent.selectOptions(menu, 'As in App Settings (words, repeated)')
  await save()
  // Going back to the App Settings removes the key altogether, instead of storing a copy of those
  // settings.
  expect(book.stored().meta).not.toHaveProperty('watermarkOwn')
})

/**
 * The angle brackets and the ampersand must come out escaped, since the words are put into SVG
 * markup.
 */
const words = { watermark: '<Marian> & Co' }
const picture = { ...words, watermarkStyle: 'picture', watermarkPicture: 'review-watermark.jpg' }
const house = { bookId: crypto.randomUUID(), as: 'author', houseName: 'Saltmarsh' }

// Each row gives the handoff's fields, extra files in the book, the expected tiling and a piece of
// the image. In the third row the picture is named but has no file, so the words are shown, tiled.
test.each<[string, object, FileTree, string, string]>([
  ['words once', { ...words, watermarkStyle: 'once' }, {}, 'page', '>&lt;Marian&gt; &amp; Co<'],
  ['a picture', picture, { 'review-watermark.jpg': JPEG }, 'page', 'base64,/9j/AQ=='],
  ['the words for a picture that is gone', picture, {}, 'tile', 'Marian'],
  ['another house’s name', { house }, {}, 'page', '>Saltmarsh<'],
])('a review copy shows %s', async (_, mark, more, tiling, shown) => {
  const handoff = JSON.stringify({ id: crypto.randomUUID(), ...mark })
  await renderApp({ files: { ...files, ...more, '.kvlettrow/handoff/handoff.json': handoff } })
  const area = document.querySelector<HTMLElement>('.page-area')!
  await waitFor(() => expect(area).toHaveAttribute('data-watermark', tiling))
  // The SVG sits percent-encoded in the CSS property, so it is decoded before its text is
  // searched. The line for 'you' appears because no profile name or email is set here.
  const svg = decodeURIComponent(area.style.getPropertyValue('--review-watermark'))
  expect(svg).toContain(shown)
  expect(svg).toContain('Review copy for you · not for sharing')
})
