/*
 * Plays the exchange between an author and her editor from both sides, mostly through rendered
 * windows on a substitute server. Steps that lead up to a test go straight through an account's
 * api, and the steps it is about are pressed in the window. The usual order is to invite, accept,
 * send and only then open a version. Where a test needs something to happen during an upload, it
 * holds the upload in the backend and lets it go later. Results are checked on the screen, in the
 * book's files and in what the other account receives.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { act, render, screen, waitFor, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { coverOf } from '../../../test/support/covers'
import { stubServer, substituteServer } from '../../../test/support/exchangeServer'
import { renderApp, windowOf } from '../../../test/support/renderApp'
import { settling } from '../../../test/support/renderWindow'
import { enabled, press, shows } from '../../../test/support/screenSteps'
import { tempBook } from '../../../test/support/tempBook'
import { tempFolder, writeFiles } from '../../../test/support/tempFolder'
import type { TestHost } from '../../../test/support/testHost'
import { UNREACHABLE } from '../../shared/account/accountError'
import type { AccountKind } from '../../shared/account/status'
import type { ProjectRecord } from '../../shared/book/project'
import { textLayer } from '../../shared/cover/layers'
import { asRecord } from '../../shared/values'
import ReplacePagesQuestion from './ReplacePagesQuestion'
import { openSentVersion, takeSentBook } from './receiving'

const [ADA, ED] = ['ada@books.example', 'ed@desk.example']
const [EBB, FLOW] = ['Chapters/Ebb.md', 'Chapters/Flow.md']
/**
 * The two pages share their opening words, so tests look for "low today" or "high tonight" to tell
 * which one is open.
 */
const FILES = { [EBB]: 'The water is low today.\n', [FLOW]: 'The water is high tonight.\n\nBoats rock.\n' }
/**
 * The id also names the book on the server, which is why invitations are answered with META.id.
 */
const META = { id: crypto.randomUUID(), title: 'Tides', author: 'Ada Marsh' }

const button = (name: string | RegExp) => screen.findByRole<HTMLButtonElement>('button', { name })
/**
 * Gives back a function, not the texts, so that expect.poll can read the page again until the
 * marks are as expected.
 */
const marked = (selector: string) => () => [...document.querySelectorAll(selector)].map((mark) => mark.textContent)

/** Much quicker than typing, which draws the dialog again for every key. */
async function fill(label: string | RegExp, text: string): Promise<void> {
  // Clearing also puts the focus in the field, and paste goes to whatever has the focus.
  await userEvent.clear(await screen.findByLabelText(label))
  await userEvent.paste(text)
}

/**
 * Looked up inside the dialog only, so a button of the same name on the page behind it cannot be
 * pressed by mistake.
 */
async function pressInDialog(name: string): Promise<void> {
  await userEvent.click(await enabled(() => within(screen.getByRole('dialog')).getByRole('button', { name })))
}

async function openBook({ shell, api }: TestHost, meta = META, style = {}) {
  const book = await tempBook(FILES, { meta, style })
  // The answer to the folder picker has to be queued before openFolder asks for it.
  shell.openAnswers.push([book.root])
  await api.openFolder()
  return book
}

/**
 * With "author" for edKind, Ed is a fellow author whom Ada has to confirm, rather than an editor
 * account.
 */
async function adaAndEd(edKind: AccountKind = 'editor') {
  const server = substituteServer()
  const [ada, ed] = [await server.signIn(ADA), await server.signIn(ED, edKind)]
  await ed.host.settings.update({ editingFolder: tempFolder() })
  // Asks the dashboard afresh at each call. It must follow a send: before the first one there is
  // no version, and reading its id would throw.
  return { ada, ed, newestVersion: async () => (await ada.api.exchangeDashboard()).books[0]!.versions[0]! }
}

test('Invite and Send stops at an address without an account, and sends to an editor’s', async () => {
  const { ada } = await adaAndEd()
  const book = await openBook(ada)
  await windowOf(ada)
  await press('Add an Editor and Send…')
  await fill('Editor’s email address', 'typo@desk.example')
  await pressInDialog('Invite and Send Version 1')
  await shows('No account signs in as typo@desk.example.')
  // The invitation was made, but no version may have left the book.
  expect(book.stored().sentVersion).toBeUndefined()
  // This is the title that editingNav gives its tab. An author is offered the tab only once her
  // dashboard has some editing in it, so finding it shows that the invitation has reached the
  // dashboard.
  await screen.findByTitle(/^Books between authors and editors/)
  await pressInDialog('Take typo@desk.example off this book')
  await shows('Nobody yet.')
  expect(document.body.textContent).not.toContain('No account signs in')
  expect(screen.getByLabelText('Editor’s email address')).toHaveFocus()
  // The leading space and the capitals are deliberate: the address must still lead to Ed's
  // account.
  await fill('Editor’s email address', ' Ed@Desk.example')
  await pressInDialog('Invite and Send Version 1')
  await shows('Version 1 is on its way')
  await shows('Version 1 is with your editor. Nothing changed since it went.')
})

test('an editor’s changes and letter come back to the author’s card', async () => {
  const { ada, ed, newestVersion } = await adaAndEd()
  const book = await openBook(ada)
  await ada.api.exchangeInvite(ED)
  await ed.api.exchangeAnswerInvite(META.id, true)
  await ada.api.exchangeSend('')
  const editor = await windowOf(ed)
  const { id } = await newestVersion()
  await settling(() => openSentVersion(editor.root(), id))
  await shows('Your editing copy of version 1, for Ada Marsh')
  await shows('The water is low today.')
  await press('Return to Author…')
  await shows('Return to Author sends it to')
  // Nothing in the copy has been changed yet at this point.
  expect((await button('Save as a File Instead…')).disabled).toBe(true)
  await fill(/A letter to the author/, 'Nearly there.')
  await pressInDialog('Cancel')
  editor.type('Look: ')
  // The flush has to finish before the page is closed, since the next window must find the typed
  // words in the saved copy.
  await act(() =>
    editor
      .root()
      .pageSession.flush()
      .then(() => editor.root().pageSession.show(null)),
  )
  await windowOf(ed)
  await press('Return to Author…')
  // Only "Look: " was typed, on the first page, hence one change on one page.
  await shows('version 1: 1 change on 1 page.')
  await fill('Your name', 'Ed Quill')
  await pressInDialog('Return to Author')
  await shows('Your review of version 1 is with Ada Marsh')
  // The name filled in while returning becomes the name in Ed's profile.
  expect((await ed.api.getProfile()).name).toBe('Ed Quill')

  const author = await windowOf(ada)
  await shows('Ed Quill has returned version 1 with their changes.')
  // A double click must not take the review in twice; the single note counted below would
  // otherwise be two.
  await userEvent.dblClick(screen.getByRole('button', { name: 'Review New Changes' }))
  await press('Accept All on Page')
  await shows('Version 1 has come back from your editor.')
  expect(author.root().project?.notes).toHaveLength(1)
  await press('Editor’s Feedback')
  await shows('Nearly there.')
  // Leaving is awaited so that the accepted change is on disk before the file is read.
  await act(() => author.root().beforeLeave())
  expect(book.read(EBB)).toBe('Look: The water is low today.\n')
})

test('Send to Editor tells of an outage, and can be closed while the version is on its way', async () => {
  const { backend, signIn } = stubServer()
  const ada = await signIn(ADA)
  // Numbered chapters are what let the test look for "Chapter 2" near its end.
  await openBook(ada, META, { chapterNumbers: 'number' })
  await ada.api.exchangeInvite(ED)
  const { menu, type } = await windowOf(ada)
  backend.offline = true
  await menu('send-to-editor')
  await within(await screen.findByRole('dialog')).findByText(UNREACHABLE)
  await pressInDialog('Cancel')

  backend.offline = false
  // Set before the send is pressed, so the upload stops in the backend and "on its way" lasts as
  // long as the test needs.
  const upload = backend.hold('.kvbook')
  await menu('send-to-editor')
  await pressInDialog('Send Version 1')
  // Without this wait the dialog could be closed before the upload had begun, and the test would
  // show nothing about closing it midway.
  await act(() => upload.arrived)
  await pressInDialog('Cancel')
  // Typed after the version was packed, so it is no part of version 1 and counts as the one page
  // changed since.
  type('Meanwhile. ')
  upload.letGo()
  await shows('Version 1 is on its way')
  await shows('Since it went: 1 page changed')

  await menu('new-chapter')
  await shows('Chapter 2')
  await menu('send-to-editor')
  await shows('Chapter 2 (new). Your editor sees')
})

test('only a confirmed editor can be let print and publish, and the watermark tick is the book’s own', async () => {
  const { ada, ed, newestVersion } = await adaAndEd('author')
  const book = await openBook(ada)
  await ada.api.exchangeInvite(ED)
  await ed.api.exchangeAnswerInvite(META.id, true)
  await (await windowOf(ada)).menu('send-to-editor')
  const tick = await screen.findByRole<HTMLInputElement>('checkbox', { name: 'May print and publish' })
  // Ed has accepted but is not confirmed yet, so the tick stays locked until Confirm is pressed.
  expect(tick.disabled).toBe(true)
  await pressInDialog('Confirm')
  await waitFor(() => expect(tick.disabled).toBe(false))
  await userEvent.click(tick)
  await userEvent.click(screen.getByRole('checkbox', { name: 'Watermark the copies for review.' }))
  // The book gives no watermark words of its own, so the author's name from META is what the tick
  // would print.
  await shows('Their copies carry no watermark. Ticked, it would read “Ada Marsh”. Never on the copy')
  await pressInDialog('Send Version 1')
  await shows('Version 1 is on its way')

  const { handoff } = (await ed.api.exchangeOpenVersion((await newestVersion()).id)) as ProjectRecord
  // Read from Ed's side: the opened version lets his address alone publish, and carries no
  // watermark.
  expect([handoff?.publishBy?.map(({ email }) => email), handoff?.watermark]).toEqual([[ED], undefined])
  // Unticking is stored in the book itself, as a style of its own that is "off".
  expect(book.stored().meta).toMatchObject({ watermarkOwn: { style: 'off' } })
})

// The columns are the style and words in App Settings, the words promised beside the tick, and
// what the book stores once ticked. If the app already repeats "Draft", the book drops its own
// setting. If the app's is off, the book must store "repeat" itself, and its empty words come out
// as the author's name.
test.each([
  ['repeat', 'Draft', 'Draft', undefined],
  ['off', '', 'Ada Marsh', { style: 'repeat', words: '' }],
] as const)(
  'with “%s” in App Settings, the tick gives the words that it promised',
  async (style, words, shown, own) => {
    // The book starts with its watermark off, so that the click turns it on.
    const meta = { ...META, watermarkOwn: { style: 'off', words: '' } } as const
    const { ada } = await adaAndEd()
    await ada.host.settings.update({ watermark: { style, words, picture: '' } })
    const book = await openBook(ada, meta)
    await (await windowOf(ada)).menu('send-to-editor')
    await shows(`Ticked, it would read “${shown}”.`)
    await userEvent.click(screen.getByRole('checkbox', { name: 'Watermark the copies for review.' }))
    await shows(`“${shown}” on every page`)
    await expect.poll(() => asRecord(book.stored().meta).watermarkOwn).toEqual(own)
  },
)

test('the cover goes to the editor with a line that says so, or the book as a Word file instead', async () => {
  const { ada } = await adaAndEd()
  const book = await openBook(ada)
  // Written before the window opens, so the cover area finds a design with a title on the front.
  book.write({ 'Cover/cover-design.json': JSON.stringify(coverOf([textLayer('title', 'front')])) })
  await ada.api.exchangeInvite(ED)
  const { root } = await windowOf(ada)
  await settling(() => root().goToArea('cover'))
  await userEvent.click(await screen.findByRole('tab', { name: 'Export' }))
  await press('Send for Review')
  await screen.findByDisplayValue(/^The cover is ready for your review/)
  await pressInDialog('Word (.docx)…')
  await expect.poll(() => root().dialog).toBe('word-export')
})

test('an editor is warned of unreturned work, and sees their own and the author’s changes in the next version', async () => {
  const { ada, ed, newestVersion } = await adaAndEd()
  const book = await openBook(ada)
  await ada.api.exchangeInvite(ED)
  await ed.api.exchangeAnswerInvite(META.id, true)
  await ada.api.exchangeSend('')
  const first = (await ed.api.exchangeOpenVersion((await newestVersion()).id)) as ProjectRecord
  // Ed edits one page in his copy of version 1 and never returns it, while Ada changes the other
  // page and sends again. Version 2 thus differs from version 1 on the second page only, and the
  // first page has work that opening version 2 would leave behind.
  writeFiles(first.folder, { [EBB]: 'The water is very low today.\n' })
  book.write({ [FLOW]: 'The water is high again tonight.\n\nBoats rock.\n' })
  await ada.api.exchangeSend('')

  const { root, type, menu } = await windowOf(ed)
  await expect.poll(marked('.chg-ins')).toEqual([expect.stringContaining('very')])
  await press('Put Back as It Arrived')
  await expect.poll(marked('.chg-ins')).toEqual([])
  await menu('undo')
  // Putting the page back is an ordinary step for undo, so Ed's own mark returns.
  await expect.poll(marked('.chg-ins')).toHaveLength(1)

  await press('Open Version 2')
  await shows('Version 1 has edits you never returned')
  await pressInDialog('Open the New Version Anyway')
  await shows('Since version 1: 1 page changed, marked yellow (Needs work).')
  await press('Next Changed Page')
  // The author's changes carry a class of their own, which keeps them apart from what Ed types
  // next.
  await expect.poll(marked('.chg-ins.chg-author')).toEqual([expect.stringContaining('again')])
  await press('Mark Page as Seen')
  // The page that came marked yellow has lost its status, and the other never had one.
  await expect.poll(() => root().project?.chapters.map(({ status }) => status)).toEqual([undefined, undefined])
  type('So. ')
  await expect.poll(marked('.chg-ins:not(.chg-author)')).toEqual([expect.stringContaining('So.')])
  await press('Hide Author’s Changes')
  // Hiding takes away only the author's marks; Ed's "So." stays marked.
  await expect.poll(marked('.chg-ins')).toEqual([expect.stringContaining('So.')])

  const { folder } = root().project!
  const saved = () => readFileSync(join(folder, FLOW), 'utf8')
  await expect.poll(saved).toContain('So. ')
  await press('Put Back as It Arrived')
  await expect.poll(saved).not.toContain('So. ')
  // Text that is put back must survive as a snapshot. The folder name is made from the page's
  // path, so Chapters/Flow.md is looked up under "Chapters - Flow".
  const copies = async () =>
    (await ed.api.listSnapshots(FLOW)).map(({ id }) =>
      readFileSync(join(folder, '.kvlettrow/snapshots', FLOW.replace('/', ' - ').replace('.md', ''), id), 'utf8'),
    )
  await expect.poll(copies).toContainEqual(expect.stringContaining('So. '))
  await menu('undo')

  // After a rename the page no longer has the name it arrived under, yet putting it back must
  // still find its arrived text.
  await act(() => root().bookSession.renameChapter(FLOW, 'Flood'))
  await press('Put Back as It Arrived')
  await expect.poll(() => root().editor.getText()).toBe('The water is high again tonight.\n\nBoats rock.')
  await menu('new-chapter')
  await waitFor(() => expect(root().pageSession.openFile).toMatch(/Chapter/))
  await expect.poll(marked('.chg-block')).not.toEqual([])
  await press('Put Back as It Arrived')
  // A page Ed added himself has no arrived text to go back to, so he is told so.
  await shows('This page was not in the book as it arrived')
})

test('a book that is given a second time is laid over the open one only after the question', async () => {
  const { ada, ed } = await adaAndEd()
  const book = await openBook(ed)
  await (await windowOf(ed)).menu('send-to-author')
  await userEvent.type(await screen.findByLabelText('Author’s email address'), `${ADA}{Enter}`)
  await shows(`${ADA} has an author account.`)
  await pressInDialog('Send a Copy')
  await shows(`A copy of “Tides” is on its way to ${ADA}`)

  const { root, menu } = await windowOf(ada)
  // Reads the first sent book at each call, so the same helper takes the second copy once it has
  // been sent.
  const takeNewest = async () => {
    const { id } = (await ada.api.exchangeDashboard()).sentBooks![0]!
    await settling(() => takeSentBook(root(), id))
  }
  await takeNewest()
  await shows('“Tides” is yours')
  await act(() => root().selectPage(FLOW))
  await shows('high tonight')
  book.write({ [EBB]: 'Revised ebb.\n', [FLOW]: 'The water is high tonight.\n' })
  // Together with the rewritten first page, this rename makes up the two changed pages reported
  // below.
  await ed.api.forBook(book.root).renameChapter(FLOW, 'Flood')
  await ed.api.exchangeSendToAuthor(ADA, '', 'copy')
  await takeNewest()
  await shows('Replace your pages?')
  // While the question is open, the file on disk must still have the old text.
  expect(readFileSync(join(root().project!.folder, EBB), 'utf8')).toBe(FILES[EBB])
  await pressInDialog('Replace All')
  await shows('now reads as your editor left it: 2 pages changed')
  // The page that was open when the copy was laid over it is followed to its new name and shows
  // the new text.
  expect([root().current, root().editor.getText()]).toEqual(['Chapters/Flood.md', 'The water is high tonight.'])
  // The other page was not open, so its editor text must come from the replaced file and not from
  // an earlier reading.
  await act(() => root().selectPage(EBB))
  expect(root().editor.getText()).not.toContain('low today')

  await menu('send-to-author')
  expect(root().notice).toMatch(/^Send to Author is for editor accounts/)
})

test.each([1, 2])(
  'a copy of version %i leaves all of hers only to an author who has sent none since',
  (copyVersion) => {
    const here = { have: true, title: 'Tides', folder: '/Tides', copyVersion, sentVersion: 2 } as const
    render(<ReplacePagesQuestion {...here} changed={[]} onAnswer={() => {}} />)
    const says = screen.getByRole('dialog').textContent
    // Exactly one of the two lines may show. With version 2 sent, a copy of version 1 lacks what
    // she sent since and gives [true, false]; a copy of version 2 gives [false, true].
    expect([/would be written over/, /nothing of yours is written over/].map((line) => line.test(says))).toEqual([
      copyVersion === 1,
      copyVersion === 2,
    ])
  },
)

test('a version that was sent as a file opens as a book of its own', async () => {
  const { menu, shell, root, type } = await renderApp({ files: FILES, settings: { plainFileWarningOff: true } })
  await menu('sent-copies')
  await shows('Nothing has been sent yet.')
  type('Sent. ')
  // The place to save is queued first, because sending without an account asks for a file.
  shell.saveAnswers.push(join(tempFolder(), 'Tides.kvbook'))
  await menu('send-to-editor')
  await shows('This is version 1 of your book for an editor, saved as “Tides.kvbook”.')
  // Typed after the file was saved, so the opened copy must show "Sent." without "Later."
  type('Later. ')
  await menu('sent-copies')
  await pressInDialog('Open a Copy')
  await shows('a book of its own: the manuscript as you sent it then.')
  await expect.poll(() => root().editor.getText()).toBe('Sent. The water is low today.')
  expect(screen.queryByRole('dialog')).toBeNull()
})

test('signing out while a review is on its way keeps the letter for the next try', async () => {
  const server = stubServer()
  const [ada, ed] = [await server.signIn(ADA), await server.signIn(ED, 'editor')]
  await ed.host.settings.update({ editingFolder: tempFolder() })
  await openBook(ada)
  await ada.api.exchangeInvite(ED)
  await ed.api.exchangeAnswerInvite(META.id, true)
  await ada.api.exchangeSend('')
  const newestVersion = async () => (await ada.api.exchangeDashboard()).books[0]!.versions[0]!
  await ed.api.exchangeOpenVersion((await newestVersion()).id)
  const { root } = await windowOf(ed)
  await press('Return to Author…')
  await shows('Return to Author sends it to')
  await fill('Your name', 'Ed Quill')
  await fill(/A letter to the author/, 'Nearly there.')
  // The review has to be held in the backend while Ed signs out, so the hold is set before it is
  // sent.
  const upload = server.backend.hold('.kvreview')
  await pressInDialog('Return to Author')
  await upload.arrived
  await pressInDialog('Cancel')
  await act(() => root().signOut())
  // Let go only after the sign-out, so the upload ends when the account that began it is gone.
  upload.letGo()

  await ed.api.accountSendCode(ED)
  await act(() => root().signIn(ED, server.backend.auth.codes.get(ED)!))
  // The interrupted return must not have reached the author as a review.
  expect((await newestVersion()).reviews).toEqual([])
  await press('Return to Author…')
  expect(await screen.findByLabelText(/A letter to the author/)).toHaveValue('Nearly there.')
})
