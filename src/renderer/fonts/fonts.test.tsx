/*
 * Drives the whole app through its user interface to check how fonts are added, used, removed and
 * listed. Each test starts its own app with renderApp, acts by visible labels, then reads either
 * the screen or the state behind it through root(), host or the document. The steps depend on one
 * another: a font must be added before it can be used, and used before its removal can leave the
 * book without it.
 */
import { screen, waitFor, within } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { fontZip } from '../../../test/support/fontZips'
import { renderApp } from '../../../test/support/renderApp'
import { settling } from '../../../test/support/renderWindow'
import { openSettingsWindow } from '../style/state'

const files = { 'Chapters/Ebb.md': 'Low water\n' }
/**
 * findByText waits for the button, so a press also waits for the window or panel that the previous
 * step opened.
 */
const press = async (name: string) => userEvent.click(await screen.findByText(name, { selector: 'button' }))
/**
 * Gives undefined when the element does not exist, so the later check for '' also proves that the
 * element is still there.
 */
const declared = () => document.getElementById('user-fonts')?.textContent

test('a font is added and becomes the book’s text, and once it is removed the book says that it is missing', async () => {
  const { root, shell } = await renderApp({ files })
  await settling(() => openSettingsWindow(root(), 'text'))
  // Both answers are queued before the first press. The Lora zip meets the first Add Font, and the
  // Tide zip the second.
  shell.openAnswers.push([await fontZip('Lora')], [await fontZip('Tide', { weight: 300, weightMax: 500 })])
  await press('Add Font from Zip…')
  expect(await screen.findByText(/^Lora comes with the app/)).toBeVisible()
  await userEvent.selectOptions(screen.getByLabelText('Kind of font'), 'Handwriting')
  await press('Add Font from Zip…')
  await screen.findByText(/^Tide is added/)
  expect(screen.queryByText(/^Lora comes with the app/)).toBeNull()
  // The address carries the weights given to fontZip: 300 to 500.
  expect(declared()).toContain('book-font://font/tide/tide-300-500-normal.ttf')

  await press('Use for the Book Text')
  expect(screen.getByLabelText('Book font')).toHaveDisplayValue('Tide')
  await press('Titles')
  // The options' texts run together here. A range of 300 to 500 offers three weights, Light,
  // Regular and Medium.
  expect(screen.getByLabelText('Title weight')).toHaveTextContent('LightRegularMedium')
  await press('OK')
  await waitFor(() => expect(root().project?.pageSetup.fontFamily).toBe("'Tide', cursive"))
  expect(root().notice).toBeNull()

  await settling(() => openSettingsWindow(root(), 'text'))
  await press('Remove')
  await screen.findByText(/^The font Tide is not on this computer/)
  expect(declared()).toBe('')
})

test('Manage Fonts decides what the Font box lists, and leaves the page alone', async () => {
  const { root, host } = await renderApp({ files })
  async function fontBox() {
    // The box is looked for first, because a click while it is already showing could close what
    // holds it.
    if (!screen.queryByLabelText('Font')) await userEvent.click(screen.getByLabelText('More formatting'))
    return screen.getByLabelText('Font')
  }
  // The result follows the order of this array, not that of the box, so the checks say which fonts
  // are listed but not in what order.
  const listedIn = (box: HTMLElement) => ['Lora', 'Spectral', 'Heebo'].filter((name) => within(box).queryByText(name))
  expect(listedIn(await fontBox())).toEqual(['Lora', 'Spectral'])
  await userEvent.selectOptions(await fontBox(), 'Manage Fonts…')
  const serif = within(await screen.findByLabelText('Serif: for the text of a book', { selector: 'fieldset' }))
  expect(root().question).toBeNull()

  await userEvent.click(serif.getByLabelText('Lora'))
  // Lora is now off while others of its group stay on, so the group's own box is neither checked
  // nor clear.
  expect(serif.getByLabelText(/^Serif/)).toBePartiallyChecked()
  await userEvent.click(screen.getByLabelText(/^Hebrew/, { selector: 'input' }))
  // Polls because the settings are written after the click. toMatchObject ignores any other
  // settings that are stored.
  await expect.poll(host.settings.get).toMatchObject({ fontsShown: { Lora: false, Heebo: true } })
  await press('Done')
  expect(listedIn(await fontBox())).toEqual(['Spectral', 'Heebo'])
  expect(await fontBox()).toHaveValue('')
})
