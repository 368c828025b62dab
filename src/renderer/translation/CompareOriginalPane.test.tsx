/*
 * Runs the app on real book folders and checks what the compare pane shows of the original. The
 * first test makes the two books differ, so a value taken from the wrong side would show. The
 * second moves the original's folder away and back.
 */
import { renameSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { act, screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { press } from '../../../test/support/screenSteps'
import { detailsOf } from '../details/state'
// Compiled now, not while the test waits for the lazy pane.
import './CompareOriginalPane'

const STORM = 'Chapters/02 The Storm.md'

test('the original’s page has its own details, contents and chapter number, whatever the translation’s are', async () => {
  const { root, api } = await renderApp({
    files: {
      'Chapters/01 The Calm.md': '# The Calm\n\nIt was still.\n',
      [STORM]: '# The Storm\n\nIt rained on {{author}}.\n\n{{original}}\n\n{{contents}}\n',
    },
    keys: { meta: { title: 'Rain', author: 'Ada' }, style: { chapterNumbers: 'roman', dropCap: 2 } },
  })
  await act(() => root().bookSession.open(() => api.makeTranslation('es')))
  // Written only after the translation has opened: `root().project` is the translation by then, so
  // the original's first chapter keeps its heading.
  writeFileSync(join(root().project!.folder, 'Chapters/01 The Calm.md'), '# La calma\n')
  await act(async () => detailsOf(root()).updateDetails({ author: 'Adela' }))
  await act(() => root().selectPage(STORM))
  act(() => root().setComparing(true))

  const original = await screen.findByLabelText('Original page text')
  // Waiting for the translation's own values comes first, so that their absence from the original,
  // checked below, means something.
  await waitFor(() => expect(screen.getByLabelText('Page text')).toHaveTextContent(/Adela.*Título original.*La calma/))
  expect(original).toHaveTextContent(/on Ada\..*The Calm/)
  expect(original).not.toHaveTextContent(/Título original|La calma/)
  // The Storm is the second chapter and the style numbers in roman, so 2 is shown as II.
  expect(original.querySelector('h1')).toHaveAttribute('data-chapter-number', 'Chapter II')
  expect(original.querySelector('.drop-cap-2')).not.toBeNull()
})

test('an original that has been put back is found without leaving the page', async () => {
  const { root, api, book } = await renderApp({ files: { [STORM]: 'It rained.' }, keys: { meta: { title: 'Rain' } } })
  await act(() => root().bookSession.open(() => api.makeTranslation('es')))
  // Moved before comparing starts, so the very first load already fails.
  renameSync(book.root, `${book.root} away`)
  act(() => root().setComparing(true))
  await screen.findByText(/^“Rain” is no longer at /)
  renameSync(`${book.root} away`, book.root)
  await press('Try Again')
  expect(await screen.findByLabelText('Original page text')).toHaveTextContent('It rained.')
})
