import { act, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { developmentAccount } from '../../../test/support/fakeAccounts'
import { renderApp } from '../../../test/support/renderApp'
import { press } from '../../../test/support/screenSteps'
import { JOURNAL_PRIVATE } from '../../shared/shelf/journals'

const LEADING_AWAY = ['Your Profile…', 'New Book…', 'Open Book…', 'New Chapter']

test('a command that needs a book says so until one is open', async () => {
  const { root, chooseMenu } = await renderApp({})
  await chooseMenu('New Chapter')
  await waitFor(() => expect(root().notice).toMatch(/^Open a book first/))
  await chooseMenu('My Journal')
  await waitFor(() => expect(root().project?.journalOnly).toBe(true))
  expect(root().notice).toBeNull()
})

test('no command takes the place of a form that the author has begun, which says why', async () => {
  const { chooseMenu } = await renderApp({})
  await chooseMenu('New Book…')
  await press(/starting fresh/)
  await userEvent.keyboard('Tides')
  for (const leave of [() => userEvent.keyboard('{Escape}'), ...LEADING_AWAY.map((label) => () => chooseMenu(label))]) {
    await leave()
    expect(await screen.findByRole('alert')).toHaveTextContent('what you filled in is not lost')
    await userEvent.keyboard('!')
    expect(screen.queryByRole('alert')).toBeNull()
  }
  expect(screen.getByLabelText('Book title')).toHaveValue('Tides!!!!!')

  await press('Cancel')
  await chooseMenu('Your Profile…')
  expect(await screen.findByRole('dialog')).toHaveAccessibleName(/profile/i)
})

test('Help makes way for where a command leads', async () => {
  const { chooseMenu } = await renderApp({})
  const help = () => screen.queryByRole('dialog', { name: 'Help' })
  await chooseMenu('Folvane Penmark Help')
  await waitFor(() => expect(help()).toBeVisible())
  await chooseMenu('Zoom In')
  expect(help()).toBeVisible()
  await chooseMenu('Bookshelf')
  await waitFor(() => expect(help()).toBeNull())
})

test('a journal is not offered for sending or publishing', async () => {
  const { root, chooseMenu } = await renderApp({
    variables: developmentAccount('ada@b.example', 'publisher'),
  })
  await chooseMenu('My Journal')
  await waitFor(() => expect(root().project?.journalOnly).toBe(true))

  for (const label of ['Send to Editor…', 'Send to Author…', 'Publish as Template…', 'Proof Book (Print)']) {
    act(() => root().showNotice(null))
    await chooseMenu(label)
    await waitFor(() => expect(root().notice, label).toBe(JOURNAL_PRIVATE))
    expect(screen.queryByRole('dialog')).toBeNull()
  }
})
