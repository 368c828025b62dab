import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { screen, waitFor, within } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { renderApp, windowOf } from '../../../test/support/renderApp'
import { press } from '../../../test/support/screenSteps'
import { testHost } from '../../../test/support/testHost'

const variables = {
  MRVA_ACCOUNT_FAKE: '1',
  MRVA_ACCOUNT_FAKE_EMAIL: 'ada@example.com',
  MRVA_CLUB_FAKE: '1',
  MRVA_EBOOKS_FAKE: '1',
}

test('a new month is announced until it is seen, and hiding it hides it everywhere', async () => {
  const app = await renderApp({ variables })
  await press('Dashboard', 'tab')
  await screen.findByRole('region', { name: /^Lantern Circle, / })
  await press(/^Notices/, 'tab')
  screen.getByRole('tab', { name: /^Club ?New$/ })
  await press('Open the Club')
  await screen.findByRole('tab', { name: 'Club' })
  await waitFor(async () => expect((await app.host.settings.get()).clubSeen).toMatch(/^\d{4}-\d\d$/))

  await press('Hide')
  await screen.findByText(/^The monthly prompt is hidden/)
  expect(screen.queryByText(/Ada Merrow/)).toBeNull()
  await press('Show the Monthly Prompt')
  await screen.findByRole('button', { name: /· Ada Merrow$/ })
})

test('months that could not be fetched are not called unpublished, and can be asked for again', async () => {
  const main = await testHost({ variables })
  const answers = vi.fn(main.api.clubPrompts).mockResolvedValue({ prompts: [], at: null, offline: true })
  await windowOf({ ...main, api: { ...main.api, clubPrompts: answers } })
  await press('Club', 'tab')
  await screen.findByText(/^No internet just now/)
  answers.mockImplementation(main.api.clubPrompts)
  await press('Try Again')
  await screen.findByRole('region', { name: /^Lantern Circle, / })
})

test('each month’s answer comes to the front, also when the journal is open on another', async () => {
  const rows = ['2025-06', '2025-05'].map((month) => ({
    id: month,
    month,
    woman: 'Ada',
    work: 'Tides',
    year: 1884,
    prompt: 'Why\nso?\n\n*Say*.',
  }))
  const app = await renderApp({ variables: { ...variables, MRVA_CLUB_FAKE_ROWS: JSON.stringify(rows) } })
  await app.chooseMenu('Club')
  await press('Answer in Your Club Journal')
  await waitFor(() => expect(app.root()).toMatchObject({ area: null, current: 'Journal/2025-06 Ada.md' }))
  expect(readFileSync(join(app.host.book.folder(), 'Journal/2025-06 Ada.md'), 'utf8')).toMatch(
    /^# Ada: Tides \(1884\)\n\n\*Lantern Circle · June 2025\*\n\n> Why so\?\n>\n> \\\*Say\\\*\.\n/,
  )
  await waitFor(() =>
    expect(app.root().editor.state.selection.$from).toMatchObject({ depth: 1, parent: { childCount: 0 } }),
  )

  await app.chooseMenu('Club')
  await press(/^Earlier Months/, 'tab')
  await press('May 2025, Ada: show the prompt')
  await press('Answer in Your Club Journal')
  await waitFor(() => expect(app.root()).toMatchObject({ area: null, current: 'Journal/2025-05 Ada.md' }))
})

test('an ebook is downloaded, opened, and offered again when its file is gone', async () => {
  const app = await renderApp({ variables })
  await app.chooseMenu('Club')
  await press('Download the ebook')
  await screen.findByText(/^Letters from the Salt Marsh is in Club Books/)
  await press('Open the ebook')
  await waitFor(() => expect(app.shell.openedPaths).toHaveLength(1))

  rmSync(app.shell.openedPaths[0]!)
  await press('Open the ebook')
  await screen.findByText(/Download it again\.$/)
  await within(screen.getByRole('region', { name: 'Club' })).findByRole('button', { name: 'Download the ebook' })
})
