import { existsSync } from 'node:fs'
import { act, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { type ExchangeServer, stubServer, substituteServer } from '../../../../test/support/exchangeServer'
import { windowOf } from '../../../../test/support/renderApp'
import { settling } from '../../../../test/support/renderWindow'
import { enabled, press, shows } from '../../../../test/support/screenSteps'
import { tempBook } from '../../../../test/support/tempBook'
import { tempFolder, writeFiles } from '../../../../test/support/tempFolder'
import type { TestHost } from '../../../../test/support/testHost'
import { UNREACHABLE } from '../../../shared/account/accountError'
import type { AccountKind } from '../../../shared/account/status'
import type { ProjectRecord } from '../../../shared/book/project'
import { reloadExchange } from '../state'

const [ADA, ED] = ['ada@books.example', 'ed@desk.example']
const EBB = 'Chapters/Ebb.md'
/**
 * One id for “Tides” throughout, so the tests can answer invitations for it and recognise it as
 * the open project. Other books get a fresh id where they are opened.
 */
const TIDES = crypto.randomUUID()

/**
 * Waits for the button to appear and fails if several match, so a name has to be unique on the
 * screen at that moment.
 */
const button = (name: string | RegExp) => screen.findByRole<HTMLButtonElement>('button', { name })
/**
 * Looks at the text of the whole page and passes at once if the text is not there. It therefore
 * proves a disappearance only after an earlier step has shown that the text was present.
 */
const lacks = (text: string) => waitFor(() => expect(document.body.textContent).not.toContain(text))

/**
 * Clicks the tabs one after the other, looking each one up only after the previous click has
 * settled, because an inner tab may not exist until its area is open.
 */
async function goTo(...tabs: RegExp[]): Promise<void> {
  for (const name of tabs) {
    const tab = await screen.findByRole('tab', { name })
    await settling(() => tab.click())
  }
}

/**
 * Opens a temporary book with a single chapter in the given account's app. The last book opened is
 * the current one, and several tests open a second book to make use of that.
 */
async function openBook({ shell, api }: TestHost, title = 'Tides', id = TIDES) {
  const book = await tempBook({ [EBB]: 'The water is low.\n' }, { meta: { id, title, author: 'Ada Marsh' } })
  // The folder choice has to be queued before openFolder asks for it.
  shell.openAnswers.push([book.root])
  await api.openFolder()
  return book
}

/** Ada has “Tides” open, and Ed is its editor. */
async function sharedBook(server: ExchangeServer = substituteServer(), adaKind?: AccountKind) {
  // The sign-ins run one after the other, Ada first. Ed is always an editor, while Ada's kind can
  // be chosen by the test.
  const [ada, ed] = [await server.signIn(ADA, adaKind), await server.signIn(ED, 'editor')]
  // Gives Ed a temporary editing folder before any version is opened.
  await ed.host.settings.update({ editingFolder: tempFolder() })
  await openBook(ada)
  await ada.api.exchangeInvite(ED)
  // The answer names the book by its id, so it can only follow the invitation for that same book.
  await ed.api.exchangeAnswerInvite(TIDES, true)

  // Sends the next version from Ada's side and opens it on Ed's, returning the project record of
  // his copy. Each call makes one more version, so calling it twice leaves him with copies of
  // versions 1 and 2.
  async function sendAndOpen(): Promise<ProjectRecord> {
    await ada.api.exchangeSend('')
    // Takes the first version of the first book as the one just sent, which holds because Ed has
    // one shared book and its newest version comes first.
    const { id } = (await ed.api.exchangeDashboard()).books[0]!.versions[0]!
    return (await ed.api.exchangeOpenVersion(id, true)) as ProjectRecord
  }
  return { ada, ed, sendAndOpen }
}

// Follows one invitation through its states from both windows: pending, invited, accepted,
// confirmed, and finally removed.
test('a fellow author is invited to the chosen book, accepts, is confirmed and is taken off again', async () => {
  const server = stubServer()
  const [ada, bo] = [await server.signIn(ADA), await server.signIn('bo@books.example')]
  await openBook(ada)
  // With a second book on the shelf, opened last, the form cannot simply assume “Tides”; the test
  // has to choose it.
  await openBook(ada, 'Bread', crypto.randomUUID())
  // No account signs in with this address, which gives the pending state and its own message. The
  // invitation is cancelled below before the real one is made.
  await ada.api.exchangeInvite('typo@books.example')

  const { root } = await windowOf(ada)
  await goTo(/^Editing/, /^Invitations/)
  await shows('No answer yet: no account signs in with this address.')
  await press('Cancel Invitation')
  await lacks('People you have invited')
  // Waits until the choice is enabled again, since the cancelling just before may still be
  // running.
  await userEvent.selectOptions(await enabled(() => screen.getByLabelText('The book to invite them to')), 'Tides')
  await shows('To read “Tides” and suggest changes')
  // Typed with a capital letter, yet the next line expects the address in lower case.
  await userEvent.type(screen.getByLabelText('Fellow author’s email address'), 'Bo@Books.example{Enter}')
  await shows('bo@books.example sees your invitation on their Dashboard.')
  await shows('No answer yet. They see the invitation')
  expect(root().area).toBe('editing')

  await windowOf(bo)
  await goTo(/^Dashboard/, /^Notices/)
  await shows('asks you to review “Tides”.')
  await press('Answer')
  // The server carries out the acceptance but its answer gets lost. Withdraw must still appear,
  // because the lists are read again after a failed request too.
  server.backend.failCall(1, 'after', ({ path }) => path.endsWith('answer_review_invite'))
  await press('Accept')
  await button('Withdraw')

  await windowOf(ada)
  await goTo(/^Editing \(1 waiting\)/, /^Invitations 1/)
  await press('Confirm')
  await shows('is confirmed. Nothing has gone to them yet: send “Tides”')
  // Offered only because exactly one book on the shelf is called “Tides”; the second book has
  // another title.
  await press('Send the Book Now…')
  await press('Send Version 1')
  await shows('They can open what you send. Version 1 went on')
  await lacks('Nothing has gone to them yet')
  await press('Take Off…')
  await press('Yes, Take Them Off')
  await lacks('People you have invited')
  // Asks the server from the other account, so the removal is proved there and not just on Ada's
  // screen.
  expect((await bo.api.exchangeDashboard()).books).toEqual([])
})

// With the last invitation gone the Editing tab disappears, so the open area has to fall back to
// the bookshelf instead of staying on a page without a tab.
test('an author who declines their only invitation loses the area', async () => {
  const server = substituteServer()
  const [ada, bo] = [await server.signIn(ADA), await server.signIn('bo@books.example')]
  await openBook(ada)
  await ada.api.exchangeInvite('bo@books.example')
  const { root } = await windowOf(bo)
  await goTo(/^Editing/, /^Invitations/)
  await press('Decline')
  await waitFor(() => expect(root().area).toBe('bookshelf'))
  expect(screen.queryByRole('tab', { name: /^Editing/ })).toBeNull()
})

test('an archived book comes back with its next version, and unreturned copies are removed only with the tick', async () => {
  const { ada, ed, sendAndOpen } = await sharedBook()
  const first = await sendAndOpen()
  // Changes the copy of version 1 before version 2 is opened, so that copy holds work never
  // returned to the author. The removal below must ask about exactly this one.
  writeFiles(first.folder, { [EBB]: 'The water is very low.\n' })
  const second = await sendAndOpen()

  const { root } = await windowOf(ed)
  await goTo(/^Editing/)
  await shows('On this computer: 2 copies')
  await shows('Ada Marsh’s book, sent to you to review: your copy of version 2.')
  await press('Archive “Tides”')
  await shows('Every book here is archived.')
  await shows('The open copy, “Tides”, is archived. Sent to Me > Archived shows it.')
  // Archiving shows in two places: the bookshelf counts the book as archived, and so does the
  // filter in the Editing area.
  await goTo(/^Bookshelf/, /^Archived 1/, /^Editing/)
  await press('Archived 1')
  await button('Unarchive “Tides”')
  // A new version brings the archived book back. The filter, which stood on Archived, is then
  // expected to have moved to All.
  await ada.api.exchangeSend('Third time.')
  await press('Check for updates')
  await screen.findByRole('radio', { name: 'All 1', checked: true })
  await shows('Third time.')
  // Three versions have been sent by now, and the newest stands alone above the fold.
  await press('Show 2 earlier versions')
  await button('Open (from here)')

  await press('Remove “Tides” from this computer…')
  // Two copies and not three: version 3 was sent but never opened, so it has no folder on this
  // computer.
  await shows('All 2 copies of “Tides” you were sent (versions 1 and 2)')
  expect((await button('Move to Trash')).disabled).toBe(true)
  // The button stays disabled until this box is ticked, as the changes in version 1 exist nowhere
  // else.
  await userEvent.click(screen.getByLabelText(/^Version 1 has changes you never returned to the author. Move it/))
  await press('Move to Trash')
  await lacks('On this computer')
  // Both folders are gone, and the project is null because the copy that was open was one of them.
  expect([existsSync(first.folder), existsSync(second.folder), root().project]).toEqual([false, false, null])
})

test('a review that is back shows on the shelf, and opens its book from there', async () => {
  const { ada, ed, sendAndOpen } = await sharedBook()
  await sendAndOpen()
  await ed.api.exchangeReturn({ format: 1, editor: 'Ed Quill', letter: 'Nearly there.', edits: [] })
  // Puts another book in front, so that opening the review has to switch Ada back to “Tides” for
  // the check on the project to pass.
  await openBook(ada, 'Bread', crypto.randomUUID())

  const { root } = await windowOf(ada)
  await goTo(/^Bookshelf/, /^Shared 1 ?\(1 book here has a review back\)/)
  await shows('Shared by you')
  await press(/^Review back: Ed Quill returned a review of “Tides”, version 1/)
  // An area of null means the book itself is in view, no longer one of the areas.
  await waitFor(() => expect([root().project?.bookId, root().area]).toEqual([TIDES, null]))
  await goTo(/^Details/)
  expect(await screen.findByRole('list', { name: 'Shared with' })).toHaveTextContent(/ed@desk.example.*Can open/)
  await goTo(/^Editing$/, /^Shared by Me/)
  await shows('Review opened')
})

test('a card folds no version away whose review is still unopened', async () => {
  const { ada, ed, sendAndOpen } = await sharedBook()
  await sendAndOpen()
  await ed.api.exchangeReturn({ format: 1, editor: 'Ed Quill', letter: 'Nearly there.', edits: [] })
  // Three more versions push the reviewed version 1 out of the newest two, so only its unopened
  // review can keep it in sight.
  for (let version = 2; version <= 4; version++) await ada.api.exchangeSend('')

  const { root } = await windowOf(ada)
  await goTo(/^Editing/, /^Shared by Me 1/)
  await userEvent.click(await screen.findByRole('radio', { name: 'Cards' }))
  // Versions 4, 3 and 1 are in sight, which leaves version 2 folded.
  await shows('Show 1 earlier version')
  await press('Open Review')
  await waitFor(() => expect(root().area).toBeNull())
  await goTo(/^Editing$/, /^Shared by Me$/)
  // Once the review has been opened, version 1 folds as well, which makes two.
  await shows('Show 2 earlier versions')
})

test('a publisher gives a book from the shelf, and the author takes it from a notice', async () => {
  const server = substituteServer()
  const [ada, pat] = [await server.signIn(ADA), await server.signIn('pat@house.example', 'publisher')]
  await openBook(pat)
  await pat.host.settings.update({ edition: 'editor' })
  // The first of two gifts of the same book goes out through the api; the second is sent from the
  // shelf below. Together they make the one row that counts two sendings on a day.
  await pat.api.exchangeSendToAuthor(ADA, '', 'copy')

  await windowOf(pat)
  await goTo(/^Bookshelf/)
  // The menu choice has to be waiting before the options button is pressed, since the menu takes
  // its answer from this list.
  pat.window.popUpChoices.push('Share Book…')
  await press('Options for Tides')
  await userEvent.type(await screen.findByLabelText('Author’s email address'), `${ADA}{Enter}`)
  await press('Send a Copy')
  await goTo(/^Editing/, /^Sent to Authors/)
  await shows('Sent 2 times that day')

  await windowOf(ada)
  await goTo(/^Dashboard/, /^Notices/)
  // The book was sent twice, so there can be more than one such button; the first is enough.
  await userEvent.click((await screen.findAllByRole('button', { name: 'Open the Book' }))[0]!)
  await shows('“Tides” is yours')
  await goTo(/^Editing/, /^Sent to Me 1/)
  await within(await screen.findByRole('region', { name: 'Books sent to you' })).findByText('Open Again')
})

// Two rules in one story: a failed refresh keeps the lists already on screen, and a change of
// account drops them together with the error.
test('offline the last dashboard stays, and nothing of it shows to the next account', async () => {
  const server = stubServer()
  const { ada } = await sharedBook(server, 'publisher')
  await ada.api.exchangeSend('')
  await ada.host.settings.update({ edition: 'author' })
  const { root } = await windowOf(ada)
  await goTo(/^Editing/, /^Shared by Me/)
  await userEvent.selectOptions(await screen.findByLabelText('Where “Tides” stands'), 'Revisions')
  await waitFor(() => expect(screen.getByLabelText('Where “Tides” stands')).toHaveValue('revisions'))

  server.backend.offline = true
  // The refresh fails with an alert, and the earlier status of the sent version must still be
  // readable beside it.
  await press('Check for updates')
  await screen.findByRole('alert')
  await shows('Sent, not opened yet')
  server.backend.offline = false

  const next = 'cy@desk.example'
  server.backend.profileOf(next).kind = 'editor'
  // The order matters: the code read from the server for the last step exists only once it has
  // been sent to that address.
  await act(() =>
    root().changeAccount(async () => {
      await ada.api.accountSignOut()
      await ada.api.accountSendCode(next)
      return ada.api.accountVerify(next, server.backend.auth.codes.get(next)!)
    }),
  )
  await goTo(/^Editing/)
  await shows(`An invitation (to ${next}) is answered at the top of this page`)
  expect(screen.getByRole('region', { name: 'Editing' })).not.toHaveTextContent('Tides')
  expect(screen.queryByRole('alert')).toBeNull()
})

// Runs once for each of three areas that share the same lists. The first answer fails, and an
// empty text at that point would claim something nobody knows yet.
test.each([
  [/^Editing/, /^Sent to Me/, 'No book has been sent to you yet.'],
  [/^Dashboard/, /^Notices/, 'Nothing waiting.'],
  [/^Bookshelf/, /^Shared/, 'Nothing shared yet.'],
])('in %s, %s is not called empty before the server has answered', async (area, row, empty) => {
  const ed = await substituteServer().signIn(ED, 'editor')
  const answers = vi.fn(ed.api.exchangeDashboard).mockRejectedValue(new Error(UNREACHABLE))
  await windowOf({ ...ed, api: { ...ed.api, exchangeDashboard: answers } })
  await goTo(area, row)
  await shows(UNREACHABLE)
  expect(document.body).not.toHaveTextContent(empty)
  // Puts the real call back, so Try Again gets a true empty list and the empty text becomes
  // correct.
  answers.mockImplementation(ed.api.exchangeDashboard)
  await press('Try Again')
  await shows(empty)
})

test('a version that arrives shows among the notices that are being looked at', async () => {
  const { ada, ed } = await sharedBook()
  const { root } = await windowOf(ed)
  await goTo(/^Dashboard/, /^Notices/)
  await shows('Nothing waiting.')
  await ada.api.exchangeSend('')
  // Reads the lists again as the app would, while the notices stay open, so the new entry has to
  // appear without any navigation.
  await act(() => reloadExchange(root()))
  await shows('sent version 1 of “Tides” to edit.')
  await press('Open the Version')
  await waitFor(() => expect(root().project?.handoff?.version).toBe(1))
})
