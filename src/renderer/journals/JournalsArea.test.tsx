/*
 * Runs the whole app through a journal's life: started, written in, made into a book, or refused
 * by the Trash. Answers to menus and boxes are queued before the press that opens them, and each
 * step waits for its text on the screen before the next begins.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { press } from '../../../test/support/screenSteps'
import { dayString } from '../../shared/days'
import { entryTitles } from '../../shared/shelf/journals'

test('a new journal opens on its first entry, and becomes a book with the last word typed', async () => {
  const app = await renderApp({ files: { 'Chapters/One.md': 'Text' }, keys: { meta: { title: 'Tides' } } })
  await press('Journals', 'tab')
  await press('New Journal…')
  await userEvent.type(await screen.findByLabelText('The journal’s name'), 'Tides')
  await screen.findByText('That name is free.')
  await press('Start the Journal')
  await screen.findByText('Your journal “Tides” is open, on its first entry.')
  app.type('Low water at six.')

  await press('Journals', 'tab')
  await screen.findByText(/^1 entry · 4 words · changed .* · open$/)
  app.window.popUpChoices.push('Make It a Book…')
  await press('Options for Tides')
  // “Tides” was free as a journal's name, but the open book's title is “Tides” too, so the new
  // book needs another.
  await screen.findByText('You already have a book named “Tides” on your shelf. Choose another name.')
  await userEvent.keyboard('Low Water{Enter}')
  await screen.findByText(/^“Low Water” is a new book on your Drafts shelf/)
  const { folder, chapters } = app.root().project!
  const [day] = entryTitles([dayString()])
  // Reads the files from disk: the words typed just before must have been saved without any step
  // that asks for it.
  expect(chapters.map(({ name, file }) => [name, readFileSync(join(folder, file), 'utf8').trim()])).toEqual([
    [day, `# ${day}\n\nLow water at six.`],
  ])
  expect(app.root().area).toBeNull()
})

test('an open journal is closed in the window too when the Trash refuses it', async () => {
  const app = await renderApp()
  await press('My Journal')
  await screen.findByText('No entries yet')
  await press('Journals', 'tab')
  vi.spyOn(app.shell, 'trash').mockRejectedValue(new Error('The Trash is full.'))
  app.window.popUpChoices.push('Move to Trash…')
  app.shell.boxAnswers.push('Move to Trash')
  await press('Options for My Journal')
  await screen.findByText('The Trash is full.')
  // The project is gone although the Trash refused, so the window keeps no journal open after the
  // failed move. The journal is still listed, and the next press opens it again.
  expect(app.root().project).toBeNull()
  await press(/^My Journal No\sentries\syet$/)
  await waitFor(() => expect(app.root().project?.journalOnly).toBe(true))
})
