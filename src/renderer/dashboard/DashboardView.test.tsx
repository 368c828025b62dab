/*
 * Runs the whole app against temporary books and checks the dashboard as a reader sees it: word
 * counts over several books, the change of day, the life of a challenge and hidden cards. Progress
 * logs are written as files before the app starts, with days counted back from today, so the first
 * test does not depend on the date it runs on.
 */
import { act, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, onTestFinished, test, vi } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { press } from '../../../test/support/screenSteps'
import { tempBook } from '../../../test/support/tempBook'
import { addDays, dayString } from '../../shared/days'

const ago = (days: number) => addDays(dayString(), -days)
/**
 * The log holds each day's running total of the book, not the words gained that day.
 */
const logFile = (log: object) => ({ '.kvlettrow/progress.json': JSON.stringify(log) })
const words = (count: number) => 'word '.repeat(count).trim()

// In “Tides” the day five back gives 700 - 400 = 300, as `starts` sets where that day began. The
// fall to 650 counts as 0, yesterday gives 900 - 650 = 250 and today 3: 553 in all. “Bread” has
// nothing before its 5000, so only the 40 after it count, which makes 593. The goal is 7 × 500.
test('a week of writing in two books adds up, with the words that were just typed', async () => {
  const app = await renderApp({
    files: {
      'Chapters/One.md': words(900),
      ...logFile({ days: { [ago(9)]: 100, [ago(5)]: 700, [ago(4)]: 650, [ago(1)]: 900 }, starts: { [ago(5)]: 400 } }),
    },
    keys: { meta: { title: 'Tides' } },
  })
  const other = await tempBook(logFile({ days: { [ago(2)]: 5000, [ago(1)]: 5040 } }), { meta: { title: 'Bread' } })
  await app.host.settings.update({ shelf: [other.root, app.book.root] })
  await screen.findByText('900 / 900 words')
  app.type(' and three more ')
  await app.menu('dashboard')

  await screen.findByRole('img', { name: '3 words written today in all your books, of a goal of 500' })
  await press('This week', 'radio')
  screen.getByRole('img', { name: '593 words written this week in all your books, of a goal of 3,500' })
  expect(screen.getByRole('list', { name: 'By book, this week' })).toHaveTextContent('“Tides”+553“Bread”+40')
  screen.getByText(/^In all your books · this week · 3 writing days · best \w+: 300$/)
})

test('a new day begins at midnight, also when summer time skips that hour', async () => {
  // In this zone the clocks go from midnight straight to one o'clock on 6 September 2026, so that
  // day has no 00:00.
  vi.stubEnv('TZ', 'America/Santiago')
  // Months count from 0, so 8 is September. `setTimeout` stays real and the faked clock moves
  // along with real time, so waiting for the screen does not stall.
  vi.useFakeTimers({
    toFake: ['Date', 'setInterval', 'clearInterval'],
    shouldAdvanceTime: true,
    now: new Date(2026, 8, 5, 23, 59),
  })
  onTestFinished(() => void vi.useRealTimers().unstubAllEnvs())
  const app = await renderApp({ files: { 'Chapters/One.md': words(3), ...logFile({ days: { '2026-09-04': 3 } }) } })
  await screen.findByText('3 / 3 words')
  app.type('Two more ')
  await app.menu('dashboard')
  await screen.findByRole('img', { name: /^2 words written today/ })
  act(() => void vi.advanceTimersByTime(60_000))
  await screen.findByRole('img', { name: /^0 words written today/ })
  // Two words typed after the logged 3 make a total of 5 for the 5th. The new day has no entry, as
  // nothing was written in it.
  const days = { '2026-09-04': 3, '2026-09-05': 5 }
  expect(JSON.parse(app.book.read('.kvlettrow/progress.json'))).toEqual({ days })
})

test('a challenge is started, looked at day by day, changed and ended', async () => {
  const app = await renderApp({ files: { 'Chapters/One.md': words(1000) } })
  await screen.findByText('1,000 / 1,000 words')
  await press('Challenge', 'tab')
  await press('Start a Challenge…')
  const goal = await screen.findByRole('spinbutton', { name: 'Goal in words' })
  await userEvent.clear(goal)
  expect(screen.getByRole('button', { name: 'Start the Challenge' })).toBeDisabled()
  await userEvent.type(goal, '10000')
  expect(screen.getByRole('dialog')).toHaveTextContent('100 words a day, counting the 1,000 words the book already has')
  await press('Start the Challenge')
  await screen.findByRole('img', { name: '90 days left. Day 1 of 90' })
  // The 1,000 words already there are the baseline, so 9,000 remain over 90 days: 100 a day. The
  // 120 words typed next therefore put the writer 20 ahead.
  expect(app.book.stored().challenge).toEqual({ start: dayString(), days: 90, words: 10_000, baseline: 1000 })

  await act(() => app.root().showBookPage())
  app.type(` ${words(120)} `)
  await act(() => app.root().pageSession.flush())
  await app.chooseMenu('Writing Challenge…')
  const dialog = await screen.findByRole('dialog')
  await within(dialog).findByText(/Today’s goal is met. You are 20 words ahead./)
  await press('1')
  expect(dialog).toHaveTextContent('120 words, the day’s goal met')
  await press('Change…')
  await press('End Challenge')
  await waitFor(() => expect(screen.queryByRole('dialog')).toBeNull())
  expect(app.book.stored().challenge).toBeUndefined()
})

// With no book open the page cannot send the reader to Settings, so it offers a button that shows
// the cards again. Both cards must then explain themselves without a book.
test('hidden cards can be brought back without a book', async () => {
  const app = await renderApp()
  await act(() =>
    app.root().storeLayout({ dashboardHidden: ['words-written', 'guided-pick', 'challenge'], clubHidden: true }),
  )
  await app.menu('dashboard')
  await press('Show All Cards')
  await screen.findByText(/^What you write in your books is counted here/)
  screen.getByText(/^A challenge belongs to a book/)
})
