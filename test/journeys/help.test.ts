/*
 * Walks through the Help dialog: opening it by key, following a link, searching, and leaving it
 * again. The parts build on each other, since the last step expects the topic that the search had
 * found.
 */
import { expect, test } from 'vitest'
import { axeFaults } from '../support/axe'
import { launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'

test('Help is searched by keyboard, remembers its topic, and gives the caret back', async () => {
  const book = await tempBook({ 'Chapters/One.md': 'Low water.\n' })
  const app = await launchApp({ book: book.root })
  const { page } = app
  const { keyboard } = app.frame
  const help = page.getByRole('dialog', { name: 'Help' })
  // Asking for the focused input makes the wait cover the focus as well, so the first typed
  // letters are not lost.
  const searching = help.locator('input:focus')
  await page.locator('.ProseMirror:focus').waitFor()

  await keyboard.press('F1')
  await help.getByRole('heading', { name: 'How the app is laid out' }).waitFor()
  expect(await axeFaults(page)).toEqual([])
  await help.getByRole('link').first().press('Enter')
  // The old heading must go away, which shows that Enter on the link changed the topic.
  await help.getByRole('heading', { name: 'How the app is laid out' }).waitFor({ state: 'detached' })

  await app.chooseMenu('Edit', 'Find…')
  await searching.waitFor()
  await keyboard.type('keyboard shortc')
  await help.getByRole('heading', { name: 'Keyboard shortcuts' }).waitFor()
  expect(await axeFaults(page)).toEqual([])

  // The first Escape leads from the search to the starting topic with Help still open; the second
  // returns the focus to the page.
  await keyboard.press('Escape')
  await help.getByRole('heading', { name: 'Getting started' }).waitFor()
  await keyboard.press('Escape')
  await page.locator('.ProseMirror:focus').waitFor()
  await page.getByRole('button', { name: 'Help', exact: true }).click()
  // Reopened by its button, Help shows the topic found by search and not the one it starts with.
  await help.getByRole('heading', { name: 'Keyboard shortcuts' }).waitFor()
})
