import { act, screen, waitFor } from '@testing-library/react'
import { expect, test } from 'vitest'
import { developmentAccount } from '../../../test/support/fakeAccounts'
import { renderApp } from '../../../test/support/renderApp'
import { JOURNAL_PRIVATE } from '../../shared/shelf/journals'

test('a command that needs a book says so until one is open', async () => {
  const { root, chooseMenu } = await renderApp({})
  await chooseMenu('New Chapter')
  await waitFor(() => expect(root().notice).toMatch(/^Open a book first/))
  await chooseMenu('My Journal')
  await waitFor(() => expect(root().project?.journalOnly).toBe(true))
  expect(root().notice).toBeNull()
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
