/*
 * Follows one template through the whole rendered window: a book is started from it, version 2 is
 * published, a second book is started and then taken off the shelf. The steps build on each other,
 * so their order is fixed. Calls to the API prepare the state, and clicks, typing and visible text
 * carry the part under test.
 */
import { existsSync } from 'node:fs'
import { act, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { developmentAccount } from '../../../test/support/fakeAccounts'
import { renderApp } from '../../../test/support/renderApp'
import { settling } from '../../../test/support/renderWindow'
import { chapterFiles } from '../../../test/support/tempBook'
import { chooseRow } from '../root/navigation'
import { openBook } from '../root/shelf'

const variables = {
  ...developmentAccount('house@example.com', 'publisher'),
  MRVA_ACCOUNT_FAKE_OWNER: '1',
}

/**
 * Waits for the button to appear and then to be enabled, since a click on a disabled one would do
 * nothing. `scope` narrows the search where several books show a button of the same name.
 */
async function press(name: string, scope = document.body): Promise<void> {
  const button = await within(scope).findByText(name, { selector: 'button' })
  await waitFor(() => expect(button).toBeEnabled())
  await userEvent.click(button)
}

test('a started book is told of a newer version, starts again under a free name, and comes off the shelf', async () => {
  const app = await renderApp({ variables, keys: { meta: { title: 'thirty days' } } })
  app.book.write(chapterFiles('Day 1'))
  const source = app.book.root
  await waitFor(() => expect(app.root().accountKnown).toBe(true))
  // The book is put on the shelf by hand, so that `shelfOpen` and the later steps find it there.
  await app.host.settings.update({ shelf: [source] })
  await app.api.shelfOpen(source)
  const draft = { templateId: '', title: 'Thirty Days', description: 'Small thanks.', category: 'Workbook' }
  const { templateId } = await app.api.forBook(source).templatesPublish(draft)
  // Started before version 2 is published, which is what makes “First” the older copy. It also
  // takes the folder name that is tried again below.
  await app.api.templatesStart(templateId, 'First')
  await act(() => openBook(app.root(), source))

  await app.chooseMenu('Publish as Template…')
  await screen.findByDisplayValue('Small thanks.')
  await press('Publish Version 2')
  await screen.findByText(/^“Thirty Days” is published as version 2 of its template/)

  const showGuided = () => settling(() => chooseRow(app.root(), 'bookshelf', 'guided'))
  await showGuided()
  await screen.findByText(/Version 2 is newer: your book stays as you wrote it\./)
  await press('Start Again')
  // Typed without a click, so the name field must already hold the focus. The later `
  // again{Enter}` adds to the same text and gives “First again”.
  await userEvent.keyboard('First')
  await screen.findByText(/^There is already a folder named “First”/)
  await userEvent.keyboard(' again{Enter}')
  await screen.findByText(/^“First again” is a new, separate copy of “Thirty Days”, open now\. You have 2 books/)
  // `project` is kept from here because the root’s own becomes null once the book is removed, and
  // its folder is still needed for the last check.
  const { area, project } = app.root()
  expect([area, project?.startedFrom]).toEqual([null, { templateId, version: 2 }])

  await showGuided()
  await press('Remove…', await screen.findByLabelText('First again', { selector: 'article' }))
  screen.getByText(/It is the book that is open, so it will be closed\.$/)
  await press('Remove It')
  await screen.findByText(/^You started this on /)
  // The shelf may tell of it before the window has followed.
  await waitFor(() => expect(app.root().project).toBeNull())
  // Removing a book takes it off the shelf and closes it, but its folder stays on the disk.
  expect(existsSync(project!.folder)).toBe(true)
})
