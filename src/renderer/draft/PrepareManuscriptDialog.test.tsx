/*
 * Checks Prepare Manuscript on a book with a single page: it is refused outside Editor view,
 * applies look and text rules in one go, and shows what was really written even if the run fails.
 * `asEditor` has to switch the view before the menu command is given.
 */
import { act, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { press } from '../../../test/support/screenSteps'

const EBB = 'Chapters/Ebb.md'

async function asEditor(text: string) {
  const app = await renderApp({ files: { [EBB]: text } })
  await act(() => app.root().storeView('editor'))
  return app
}

test('the author’s view is told where to find it', async () => {
  const { menu } = await renderApp({ files: { [EBB]: 'Out.\n' } })
  await menu('prepare')
  expect(screen.getByRole('alert')).toHaveTextContent('Prepare Manuscript is for Editor view')
})

test('the look and the ticked rules are applied together, and the open page shows the result', async () => {
  const { root, book, menu } = await asEditor('# Chapter 1\n\n"Go," she said--now.\n\n# Chapter 2\n\nHe went.\n')
  await menu('prepare')
  await press(/^Two hyphens/, 'checkbox')
  await press('Memoir', 'radio')
  await userEvent.selectOptions(screen.getByLabelText('Page size'), '5 × 8 in')
  await press('Prepare…')
  // The first button only asks for confirmation; the file still has its straight quotes until Go
  // Ahead.
  expect(book.read(EBB)).toContain('"Go,"')
  await press('Go Ahead')
  await screen.findByText(/1 page rewritten, 1 page made/)

  // The quotes are curled, while the hyphens stay since their rule was unticked. The second
  // heading has moved to a page of its own.
  expect(root().editor.getText()).toBe('Chapter 1\n\n“Go,” she said--now.')
  expect(root().project).toMatchObject({
    chapters: [{ name: 'Ebb' }, { name: 'Chapter 2' }],
    pageSetup: { size: 'novel5x8' },
    style: { theme: 'memoir' },
  })
  expect(screen.queryByText(/^To apply/)).toBeNull()
  // The unticked rule is ticked again after the run.
  expect(screen.getByRole('checkbox', { name: /^Two hyphens/ })).toBeChecked()
})

test('after a clean-up that stops half-way, the editor shows the pages that it did rewrite', async () => {
  const { root, book, menu } = await asEditor('"Go."\n')
  // Writes the page and then fails, as a run would that stops after its first file. The editor
  // must show the new text although the call was rejected.
  root().bookSession.api.prepareApply = async () => {
    book.write({ [EBB]: '“Go.”\n' })
    throw new Error('The disk is full.')
  }
  await menu('prepare')
  await screen.findByRole('checkbox', { name: /^Straight quotes/ })
  await press('Prepare…')
  await press('Go Ahead')
  await screen.findByText('The disk is full.')
  expect(root().editor.getText()).toBe('“Go.”')
  expect(screen.queryByText('Done.')).toBeNull()
})
