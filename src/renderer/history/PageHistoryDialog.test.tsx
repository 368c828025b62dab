/*
 * Restores earlier copies of a page through the real dialog, once with success and once when the
 * page on disk has changed underneath. Both compare the file with the editor, since a restore must
 * leave them in agreement.
 */
import { act, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { historyOf } from '../../../test/support/tempBook'

const EBB = 'Chapters/Ebb.md'
/**
 * With its line break this is 1536 bytes, or 1.5 KB, which the dialog rounds to “2 KB”.
 */
const OLD = `${'a'.repeat(1535)}\n`

test('an earlier text comes back, and the words that were not yet saved go to History', async () => {
  const { root, book, menu, type } = await renderApp({ files: { [EBB]: OLD } })
  await menu('history')
  await screen.findByText('No earlier versions yet.')
  await userEvent.keyboard('{Escape}')
  type('Saved ')
  // Saves the page as leaving it would, and so makes the first copy in its history.
  await act(root().beforeLeave)
  type('unsaved ')

  await menu('history')
  await screen.findByText('2 KB')
  await userEvent.click(screen.getByRole('button', { name: 'Restore' }))
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect([book.read(EBB), `${root().editor.getText()}\n`]).toEqual([OLD, OLD])
  expect(await historyOf(book.root, EBB)).toContain(`Saved unsaved ${OLD}`)
})

test('a page that cannot be saved is not restored over', async () => {
  const { root, book, menu, type } = await renderApp({ files: { [EBB]: OLD } })
  type('Saved ')
  await act(root().beforeLeave)
  await menu('history')
  const restore = await screen.findByRole('button', { name: 'Restore' })
  type('mine ')
  // The file changes behind typing that is not yet saved, so the save before the restore must
  // fail.
  book.write({ [EBB]: 'Theirs\n' })
  await userEvent.click(restore)
  await screen.findByText(/^This page could not be saved, so it stays open/)
  expect([book.read(EBB), root().editor.getText().slice(0, 11)]).toEqual(['Theirs\n', 'Saved mine '])
})
