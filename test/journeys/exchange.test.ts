/*
 * Plays one book's way between an author and an editor through two app windows, from invitation to
 * a second version. The steps run once per launcher: one gives the apps a common folder through
 * environment variables, the other a backend object in the test process. Both launchers return the
 * same kind of function, so the journey does not know which it is on. Each step needs what the one
 * before it left behind, so their order is fixed.
 */
import { expect, test } from 'vitest'
import type { AccountKind } from '../../src/shared/account/status'
import { axeFaults } from '../support/axe'
import { addExchange } from '../support/backend/exchangeSchema'
import { onlineApp } from '../support/backend/onlineApp'
import { StubBackend } from '../support/backend/stubBackend'
import { editAndReturn, inviteAndSend, person } from '../support/bookSteps'
import { type App, launchApp } from '../support/launchApp'
import { tempBook } from '../support/tempBook'
import { tempFolder } from '../support/tempFolder'

type Launch = (email: string, kind: AccountKind) => Promise<App>

function onSubstitute(): Launch {
  // The folder is made once per server, outside the returned function. With a folder per launch,
  // the editor's app would not see what the author's app sends.
  const server = { MRVA_ACCOUNT_FAKE: '1', MRVA_EXCHANGE_DIR: tempFolder() }
  return (email, kind) =>
    launchApp({ env: { ...server, MRVA_ACCOUNT_FAKE_EMAIL: email, MRVA_ACCOUNT_FAKE_KIND: kind } })
}

function onStub(): Launch {
  const backend = new StubBackend()
  addExchange(backend)
  return async (email, kind) => {
    // The profile gets its kind before the app starts and signs in with that address.
    backend.profileOf(email).kind = kind
    const app = await onlineApp(backend)
    await app.signIn(email)
    return app
  }
}

const EBB = 'Chapters/Ebb.md'

test.each([
  ['the substitute', onSubstitute],
  ['the real client and the stub', onStub],
])('a book goes to its editor, comes back and goes again, on %s', { timeout: 240_000 }, async (_, server) => {
  const launch = server()
  const book = await tempBook({ [EBB]: 'The water is low.\n' }, { meta: { title: 'Tides', author: 'Ada Marsh' } })
  const signedIn = async (email: string, kind: AccountKind) => person(await launch(email, kind), email)
  // The editor's window comes first and is seen empty, which proves that the book found there
  // later came from this exchange.
  const ed = await signedIn('ed@desk.example', 'editor')
  const ada = await signedIn('ada@books.example', 'author')
  await ed.goTo(/^Editing/)
  await ed.sees('No book has been sent to you yet.')

  await ada.press('Open Book…')
  await ada.app.answerFileDialog(book.root)
  await ada.sees('The water is low.')
  await inviteAndSend(ada, ed)
  expect(await axeFaults(ed.app.page)).toEqual([])
  await editAndReturn(ed, 'The water is low.', ' Gulls wait.')
  await ed.sees('Your review of version 1 is with Ada Marsh')

  await ada.goTo(/^Editing/)
  await ada.sees('Review ready for you')
  expect(await axeFaults(ada.app.page)).toEqual([])
  await ada.press('Open Review')
  await ada.press('Accept All on Page')
  // Accepting changes the file on disk a little later, hence the poll. The editor's addition lands
  // before the line's end: “low.” becomes “low. Gulls wait.” and the newline stays last.
  await expect.poll(() => book.read(EBB)).toBe('The water is low. Gulls wait.\n')
  await ada.app.chooseMenu('Editing', 'Send to Editor…')
  await ada.press('Send Version 2')
  await ada.sees('Version 2 is on its way')

  await ed.goTo(/^Dashboard/)
  await ed.goTo(/^Notices/)
  await ed.press('Open the Version')
  await ed.sees('This is your copy of “Tides”, version 2.')
  await ed.sees('Gulls wait.')
})
