/*
 * Works the App Settings tabs through the screen and checks what ends up stored. Most tests run
 * the whole app and read back the host's settings, the profile or the connector's preferences;
 * where an answer has to fail or stay away, a window with a scripted main side is used instead.
 * Each test opens its tab with openSettingsAt and finds the controls by the labels a user reads.
 * The tabs store in the background, so results are polled for and not read once.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { screen, waitFor, within } from '@testing-library/react'
import { userEvent } from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { fakeBook, pageSettings } from '../../../test/support/fakeBooks'
import { renderApp } from '../../../test/support/renderApp'
import { renderWindow, settling } from '../../../test/support/renderWindow'
import { tempFolder, writeFiles } from '../../../test/support/tempFolder'
import { connectorPrefs } from '../../core/ai/connectorFile'
import { refuse } from '../../shared/errors'
import { openSettingsAt } from '../style/state'

const files = { 'Chapters/Ebb.md': 'Low water\n' }
/**
 * Matches buttons only, so the same words in a heading or a note do not make the search ambiguous.
 */
const press = async (name: string) => userEvent.click(await screen.findByText(name, { selector: 'button' }))
/**
 * Searches inside the labelled row, since an option's name may occur in more than one.
 */
const choose = async (group: string, name: string) =>
  userEvent.click(within(await screen.findByLabelText(group)).getByText(name))
const resetButton = () => screen.getByText('Reset to App Defaults')

test('colours and size apply at once, outlast Cancel, and leave no key behind after a reset', async () => {
  const { root, host } = await renderApp({ files })
  await settling(() => openSettingsAt(root(), 'app'))
  // Kept from before the first choice and compared as a whole at the end. A reset that stored the
  // default values as keys, where there were none, would fail there.
  const before = await host.settings.get()
  await choose('Color scheme', 'Sage')
  await choose('Appearance', 'Dark')
  await choose('Sidebars', 'Light')
  await choose('Text size', 'Larger')
  // Cancel drops the draft of Book Settings only, so the four choices must still be stored after
  // it.
  await press('Cancel')
  await expect.poll(host.settings.get).toMatchObject({ scheme: 'sage', theme: 'dark', lightSides: true, textSize: 1.3 })
  // The whole dataset is compared, so a leftover or extra attribute on the root element fails too.
  expect({ ...document.documentElement.dataset }).toEqual({ scheme: 'sage', theme: 'dark', sides: 'light' })

  await settling(() => openSettingsAt(root(), 'app'))
  await press('Reset to App Defaults')
  await waitFor(() => expect(resetButton()).toBeDisabled())
  await expect.poll(host.settings.get).toEqual(before)
})

test('hidden cards are stored in the order of the page, and the club’s card follows the monthly prompt', async () => {
  const { root, host } = await renderApp({ files })
  await settling(() => openSettingsAt(root(), 'dashboard'))
  // The challenge is clicked before the words written, but the list is expected the other way
  // round. The tab itself appends each card, so this shows that the order of clicks is not what
  // gets stored.
  for (const label of ['The writing challenge', 'Words written', /^Show the monthly prompt/])
    await userEvent.click(await screen.findByLabelText(label))
  // The club's card cannot be switched while the monthly prompt is hidden.
  expect(screen.getByLabelText('Lantern Circle')).toBeDisabled()
  await expect
    .poll(host.settings.get)
    .toMatchObject({ dashboardHidden: ['words-written', 'challenge'], clubHidden: true })
})

test('a card is hidden beside those that are stored, also when the settings were not read at the start', async () => {
  const main = fakeBook({ 'Ebb.md': 'Low water\n' })
  // The first read of the settings never settles, so the window starts without knowing what is
  // stored.
  main.answer({ getSettings: () => new Promise<never>(() => {}), setLayout: () => {} })
  const { root } = await renderWindow(main)
  main.answer({ getSettings: () => refuse('Unreadable.') })
  // When the settings cannot be read, amendLayout has to fail and not write a list built on
  // nothing. The exact list of setLayout calls at the end proves that this attempt wrote nothing.
  await expect(root().amendLayout(() => ({ dashboardHidden: [] }))).rejects.toThrow('Unreadable.')

  // Now the read succeeds, and the card already stored has to stay in the list beside the one
  // clicked.
  main.answer({ getSettings: () => pageSettings({ dashboardHidden: ['words-written'] }) })
  await settling(() => openSettingsAt(root(), 'dashboard'))
  await userEvent.click(await screen.findByLabelText('The writing challenge'))
  await expect.poll(() => main.calls('setLayout')).toEqual([[{ dashboardHidden: ['words-written', 'challenge'] }]])
})

test('the editor’s marks and colour are offered, and reset, only outside the Author view', async () => {
  const { root, host, api } = await renderApp({ files, settings: { edition: 'editor' } })
  await settling(() => openSettingsAt(root(), 'editing'))
  await choose('Words you cut', 'Not shown')
  await choose('Words you add', 'Highlighted')
  await choose('Changes that arrive', 'Put into the page, in bold')
  await userEvent.click(screen.getByLabelText('teal'))
  const editMarks = { cut: 'hidden', added: 'highlight' }
  await expect.poll(host.settings.get).toMatchObject({ editMarks, outsideBold: true })

  // In the Author view the editor's rows are gone, and the reset must leave alone what it no
  // longer shows.
  await settling(() => root().storeView('author'))
  expect(screen.queryByText('Words you cut')).toBeNull()
  await press('Reset to App Defaults')
  // The reset passes false, but a value at its default is not kept, so the test looks for a
  // missing key.
  await expect.poll(host.settings.get).not.toHaveProperty('outsideBold')
  // The marks and the color chosen as an editor have to survive the author's reset.
  expect([(await host.settings.get()).editMarks, (await api.getProfile()).editColor]).toEqual([editMarks, 'teal'])

  await settling(() => root().storeView('editor'))
  await press('Reset to App Defaults')
  // The button is disabled only when the settings and the color are both at their defaults.
  // Waiting for it therefore covers both writes of the editor's reset.
  await waitFor(() => expect(resetButton()).toBeDisabled())
  expect((await api.getProfile()).editColor).toBe('blue')
})

test('the box for updates shows what the updater says, and only where this copy can update itself', async () => {
  const main = fakeBook({ 'Ebb.md': 'Low water\n' })
  const state = { can: true, auto: true, phase: 'ready' } as const
  // The updater reports that it is on, and refuses to be switched.
  main.answer({
    updatesState: () => state,
    updatesSetAuto: () => Promise.reject(new Error('The disk is full.')),
  })
  const { root } = await renderWindow(main)
  await settling(() => openSettingsAt(root(), 'app'))
  const box = await screen.findByLabelText('Check for updates automatically')
  await userEvent.click(box)
  await screen.findByText('The disk is full.')
  // The click asked once for false and was refused. The box stays checked because it follows the
  // updater's state, not the click.
  expect(main.calls('updatesSetAuto')).toEqual([[false]])
  expect(box).toBeChecked()

  // A state sent by the main side is what unchecks the box, with no further click.
  await settling(() => main.emit('onUpdatesState', { ...state, auto: false }))
  expect(box).not.toBeChecked()
  expect(screen.getByText(/already downloaded is still put in/)).toBeVisible()
  await settling(() => main.emit('onUpdatesState', { ...state, can: false }))
  expect(box).not.toBeInTheDocument()
  expect(screen.getByText(/^This copy is updated by hand/)).toBeVisible()
})

test('the AI choices reach the connector at once, and the guide’s row follows the book', async () => {
  const { root, shell, dataFolder } = await renderApp({ files })
  await settling(() => openSettingsAt(root(), 'ai'))
  await choose('Private pages and your AI', 'It may read them when I ask')
  await userEvent.selectOptions(screen.getByLabelText(/^Sets of suggestions/), 'No limit')
  // “No limit” is stored as 0, which is a choice of its own; after the reset the value is
  // undefined.
  await expect.poll(() => connectorPrefs(dataFolder)).toMatchObject({ privatePages: true, perHour: 0 })
  await press('Reset to App Defaults')
  await expect.poll(() => connectorPrefs(dataFolder)).toMatchObject({ privatePages: false, perHour: undefined })

  // The answer must be waiting before the press that opens the message box.
  shell.boxAnswers.push('Add Guide')
  await press('Add Instructions…')
  await screen.findByText('Added to this book')
})

test('the connector is added, copied and taken out, and a failure is told', async () => {
  // Called for its side effect: it puts a clipboard in place that the test can read back below.
  userEvent.setup()
  // Valid JSON, but a list, so the first attempt to add the connector has to fail with a message.
  const folder = tempFolder({ 'config.json': '[]' })
  const { root, shell } = await renderApp({ files, variables: { MRVA_CLAUDE_CONFIG: join(folder, 'config.json') } })
  await settling(() => openSettingsAt(root(), 'ai'))
  await press('Connect Your AI App…')
  await screen.findByText(/^Your AI can reach the one book/)
  // One answer for each box, in the order they open: the attempt that fails, the one that
  // succeeds, a removal called off, and the removal itself.
  shell.boxAnswers.push('Add to Claude Desktop', 'Add to Claude Desktop', 'Cancel', 'Take It Out')
  await press('Add to Claude Desktop…')
  expect(await screen.findByRole('alert')).toHaveTextContent('not in the form it should be')
  // A file with nothing but a space in it is accepted as a start, unlike the list before.
  writeFiles(folder, { 'config.json': ' ' })
  await press('Add to Claude Desktop…')
  await screen.findByText(/^Folvane is added to Claude Desktop/)

  await press('Copy the Setup')
  await screen.findByText('Copied')
  // The file ends with a line break that the copied text lacks, so one is added before comparing.
  expect(`${await navigator.clipboard.readText()}\n`).toBe(readFileSync(join(folder, 'config.json'), 'utf8'))

  await press('Take It Out…')
  // Waits until the cancelled removal is over. That the button is still there, and enabled, shows
  // that the connector was not taken out.
  await waitFor(() => expect(screen.getByText('Take It Out…')).toBeEnabled())
  await press('Take It Out…')
  await screen.findByText('Claude Desktop is on this computer and does not have Folvane yet.')
})
