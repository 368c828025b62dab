/*
 * Drives the picture panel through the whole rendered app and judges it by what the author sees
 * and by the text saved in the page's file. The helpers open the pane, offer files to the file
 * dialog and save the page before it is read. A file has to be offered before the press that asks
 * for one.
 */
import { act, fireEvent, screen, waitFor } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { pngHeader } from '../../../test/support/docx'
import { renderApp } from '../../../test/support/renderApp'
// Compiled now, not while a test waits for the lazy pane.
import './PicturePanel'
import { savingPicture } from './state'

const PAGE = 'Chapters/Tide.md'

async function panelFor(text: string, keys?: object) {
  const files = {
    [PAGE]: text,
    'Chapters/images/a map.svg': '<svg/>',
    '../new.png': pngHeader(9),
    '../words.txt': 'words',
  }
  const app = await renderApp({ files, keys })
  // The editor may hold changes that are not in the file yet, so they are written out before it is
  // read.
  const saved = async () => {
    await act(() => app.root().pageSession.flush())
    return app.book.read(PAGE)
  }
  // The pane is loaded lazily, so its text for an empty selection is awaited.
  const open = async () => {
    act(() => app.root().showRightPane('picture'))
    await screen.findByText('No picture chosen')
  }
  const offer = (name: string) => app.shell.openAnswers.push([`${app.book.root}/../${name}`])
  return { ...app, saved, open, offer }
}

const press = (name: string | RegExp, role = 'button') => userEvent.click(screen.getByRole(role, { name }))

test('a picture in the text is sized, placed, described, replaced and deleted', async () => {
  const { saved, open, offer } = await panelFor('![](images/a%20map.svg)\n\nWords ![](b.png)\n')
  await open()
  // Nothing is selected yet: the gallery tells only the number of pictures, and the settings are
  // disabled.
  expect(screen.getByRole('button', { name: 'Gallery 2 on this page' })).toBeVisible()
  expect(screen.getByRole('radio', { name: 'Small' })).toBeDisabled()
  expect(screen.queryByRole('radio', { name: 'Fill the page' })).toBeNull()

  await press('Picture 1')
  // Whether a picture can be edited is known only once it has been read, so the tip is awaited.
  await waitFor(() => expect(screen.getByRole('button', { name: 'Edit' }).title).toMatch(/^Only a photo/))
  await press('Small', 'radio')
  expect(screen.getByRole('radio', { name: 'Centered' })).toBeChecked()
  await press('At the left', 'radio')
  await press(/^Keep with its caption/, 'checkbox')
  await userEvent.type(screen.getByLabelText('The picture’s description'), 'A map')
  // The refused file leaves the picture in place, and the next Replace works as if nothing had
  // happened.
  offer('words.txt')
  await press('Replace')
  expect(await screen.findByRole('alert')).toHaveTextContent('Unsupported image type')
  offer('new.png')
  await press('Replace')
  await screen.findByText('Chapters/images/new.png')
  // With its settings the picture is saved as a tag, and its alignment goes on the paragraph
  // around it. The untouched second picture stays as it was written.
  const picture = '<img src="images/new.png" alt="A map" data-size="small" data-keep="no">'
  expect(await saved()).toBe(`<p style="text-align: left">${picture}</p>\n\nWords ![](b.png)\n`)

  await press('Picture 2')
  expect(screen.getByRole('button', { name: 'Gallery 2 of 2' })).toBeVisible()
  await press('Delete')
  expect(await saved()).not.toContain('b.png')
})

test('an inserted illustration opens the panel, and its caption is saved while the field still has the focus', async () => {
  const { saved, chooseMenu, offer, root } = await panelFor('\n', { format: 'classic' })
  await chooseMenu('Picture…')
  // No file was offered to the first try, so nothing is inserted and the pane stays shut.
  expect(root().rightPaneOpen).toBe(false)
  offer('new.png')
  await chooseMenu('Picture…')
  const caption = await screen.findByLabelText('The picture’s caption')
  fireEvent.change(screen.getByRole('slider'), { target: { value: '60' } })
  await userEvent.type(caption, 'The quay {Enter}at --> dawn')
  expect(caption).toHaveValue('The quay \nat --> dawn')
  // The line break is saved as two slashes. The typed arrow is dropped, because it would end the
  // HTML comment that holds the caption.
  expect(await saved()).toBe('<!-- ILLUS: new.png | The quay // at dawn | w=60 -->\n')
  // A picture that fills its page has no width of its own, so "full" takes the place of "w=60".
  await press('Own page', 'radio')
  expect(await saved()).toBe('<!-- ILLUS: new.png | The quay // at dawn | full -->\n')
})

test('what leads away from the book is refused for as long as an edited picture is being saved', async () => {
  const { root } = await panelFor('Words\n')
  const leave = () => root().unsavedWork.flushOthers('page', root().project?.folder)
  const saved: (() => void)[] = []
  // The saving lasts until the returned function is called, which is kept for that.
  act(() => void saved.push(savingPicture(root())))
  expect(await leave()).toMatchObject({ ok: false, error: expect.stringContaining('still being saved') })
  act(() => saved[0]!())
  expect(await leave()).toEqual({ ok: true })
})
