import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { act, screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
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
  writeFileSync(join(root().project!.folder, 'Chapters/01 The Calm.md'), '# La calma\n')
  await act(async () => detailsOf(root()).updateDetails({ author: 'Adela' }))
  await act(() => root().selectPage(STORM))
  act(() => root().setComparing(true))

  const original = await screen.findByLabelText('Original page text')
  await waitFor(() => expect(screen.getByLabelText('Page text')).toHaveTextContent(/Adela.*Título original.*La calma/))
  expect(original).toHaveTextContent(/on Ada\..*The Calm/)
  expect(original).not.toHaveTextContent(/Título original|La calma/)
  expect(original.querySelector('h1')).toHaveAttribute('data-chapter-number', 'Chapter II')
  expect(original.querySelector('.drop-cap-2')).not.toBeNull()
})
