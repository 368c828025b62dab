/*
 * Runs several apps with their own accounts against one server and checks what each side sees
 * afterwards: dashboards, folders on the disk, dialogs, and what the book has stored. `sharedBook`
 * starts from a book with its editor, `bookToGive` from an editor's book that has still to be
 * given away. Tests of plain behaviour run on each of the `EXCHANGE_SERVERS`; those that hold,
 * break or look into single calls use `stubServer` for its backend. Answers to dialogs are queued
 * before the call that shows the dialog, and a request is held until it has arrived before
 * anything is done around it.
 */
import { randomBytes, randomUUID } from 'node:crypto'
import { existsSync, readdirSync, readFileSync, rmSync, utimesSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { onlineHost } from '../../../test/support/backend/onlineHost'
import {
  EXCHANGE_SERVERS,
  type ExchangeServer,
  stubServer,
  substituteServer,
} from '../../../test/support/exchangeServer'
import { tempBook } from '../../../test/support/tempBook'
import { type FileTree, tempFolder, writeFiles } from '../../../test/support/tempFolder'
import { type TestHost, testHost } from '../../../test/support/testHost'
import { readSendings } from '../../core/exchange/sendings'
import { NOT_AN_EMAIL, UNREACHABLE } from '../../shared/account/accountError'
import type { AccountKind } from '../../shared/account/status'
import type { ProjectRecord } from '../../shared/book/project'
import type { BookTaken } from '../../shared/exchange/copies'
import { reviewsBack, sentVersionState } from '../../shared/exchange/dashboard'
import { cleanReview } from '../../shared/reviews/review'
import { NOT_KNOWN } from './exchange'
import { copyIdFor } from './sendToAuthor'

const [ADA, ED, BEA] = ['ada@books.example', 'ed@desk.example', 'bea@books.example']
/**
 * Fixed, because `openBook` gives it to a book unless told otherwise. Two folders with this id are
 * the same book to the exchange, which the tests with an author's and an editor's folder depend
 * on.
 */
const BOOK = '7d1f0c52-3b1e-4c58-9a41-0f6e5d2c8b17'
const [EBB, FLOW] = ['Chapters/Ebb.md', 'Chapters/Flow.md']
const ACCOUNT_CHANGED = 'The account was changed before the server answered.'

type StubServer = ReturnType<typeof stubServer>
type When = 'before' | 'after'

/**
 * Holds two replacements, one comment and one remark that has no place in the text. The dashboard
 * must count it as 2 changes, 1 remark and 1 by hand.
 */
const REVIEW = cleanReview({
  format: 1,
  title: 'Tides',
  editor: 'Ed Quill',
  edits: [
    { page: 'Ebb', find: 'Low', replace: 'Slack' },
    { page: 'Flow', find: 'High', replace: 'Rising' },
    { page: 'Flow', find: 'water', replace: '', reason: 'Which?', comment: true },
  ],
  notPlaceable: ['Swap the maps.'],
})

/**
 * Makes a book in a temporary folder and opens it through the folder dialog, whose answer is
 * queued first. `keys` is spread after `meta`, so a test that passes its own `meta` replaces all
 * of it, title and author included.
 */
async function openBook(app: TestHost, keys: object = {}, files: FileTree = {}) {
  const meta = { id: BOOK, title: 'Tides', author: 'Ada Marsh' }
  const book = await tempBook({ [EBB]: 'Low water\n', [FLOW]: 'High water\n', ...files }, { meta, ...keys })
  app.shell.openAnswers.push([book.root])
  await app.api.openFolder()
  return book
}

/**
 * Versions of the first book on this account's dashboard, newest first, so `[0]` is the one sent
 * last.
 */
const versionsOf = async ({ api }: TestHost) => (await api.exchangeDashboard()).books[0]!.versions
const read = (folder: string, file: string) => readFileSync(join(folder, file), 'utf8')

/** Ada has her book open, and Ed is its editor. */
async function sharedBook(server: ExchangeServer, { keys = {}, files = {}, edKind = 'editor' as AccountKind } = {}) {
  // Signing in comes first, since inviting and answering need both accounts.
  const [ada, ed] = [await server.signIn(ADA), await server.signIn(ED, edKind)]
  const book = await openBook(ada, keys, files)
  await ada.api.exchangeInvite(ED)
  await ed.api.exchangeAnswerInvite(BOOK, true)
  // With this folder set, opening a version does not ask where the copies should go.
  await ed.host.settings.update({ editingFolder: tempFolder() })

  // Returns the id of the version it has just sent. `nextCopy` opens that one with `true`, so
  // changes in an older copy that were never returned do not hold it up.
  async function send(): Promise<string> {
    await ada.api.exchangeSend('')
    return (await versionsOf(ada))[0]!.id
  }
  /** Ada sends the next version, and Ed opens it. Returns his copy's folder. */
  const nextCopy = async () => ((await ed.api.exchangeOpenVersion(await send(), true)) as ProjectRecord).folder
  return { ada, ed, book, send, nextCopy }
}

/** Ed has a book of his own open, and Ada has none. */
async function bookToGive(server: ExchangeServer, edKind: AccountKind = 'editor') {
  const [ada, ed] = [await server.signIn(ADA), await server.signIn(ED, edKind)]
  const given = async () => (await ada.api.exchangeDashboard()).sentBooks!
  // The giver's book has a version count of 2, so that a test can see whether the count travels
  // with a copy.
  return { ada, ed, book: await openBook(ed, { sentVersion: 2 }), given }
}

/** Writes pages a while after whatever came before. */
function writeLater(folder: string, files: FileTree): void {
  writeFiles(folder, files)
  // A minute ahead, so that the page is later than a return noted just before, however fast the
  // test runs or coarse the disk's times are.
  const later = new Date(Date.now() + 60_000)
  for (const file of Object.keys(files)) utimesSync(join(folder, file), later, later)
}

// `start` is called inside each test, so no test finds books or accounts left by another.
describe.each(EXCHANGE_SERVERS)('%s', (_name, start) => {
  test('a book goes to its editor, comes back as a review, and goes again with its changes marked', async () => {
    const server = start()
    const [ada, ed] = [await server.signIn(ADA), await server.signIn(ED, 'editor')]
    const book = await openBook(ada)
    // A book without an editor has nobody to go to, and the refusal must come before a version is
    // counted: the next sending is still version 1.
    await expect(ada.api.exchangeSend('')).rejects.toThrow('Invite an editor first')
    expect(await ada.api.exchangeInvite(' Ed@Desk.example ')).toBe('asked')
    // The editor has been asked but has not answered, and counts as an editor all the same. The
    // note is too long and has a form feed in it, to show below how it is cleaned.
    expect(await ada.api.exchangeSend(` Be\f kind${'!'.repeat(2500)}`)).toEqual({ version: 1, editors: 1 })
    expect(ada.host.book.current().sentVersion).toBe(1)
    expect(await ed.api.exchangeAnswerInvite(BOOK, true)).toBe('confirmed')
    const [first] = await versionsOf(ed)
    // Four words are the two pages of two words each. The note has lost its leading space, its
    // form feed and space have become one space, and it is cut at 2000 characters.
    expect(first).toMatchObject({ words: 4, note: 'Be kind'.padEnd(2000, '!'), openedAt: null })

    // No folder for copies is set and no answer is waiting in the dialog, so it counts as
    // cancelled and nothing is opened.
    expect(await ed.api.exchangeOpenVersion(first!.id)).toBeNull()
    const home = tempFolder()
    ed.shell.openAnswers.push([home])
    const copy = (await ed.api.exchangeOpenVersion(first!.id)) as ProjectRecord
    // The chosen folder is remembered for later versions, and the copy goes one level down, into a
    // folder named after the book.
    expect([dirname(copy.folder), await ed.api.editingFolder()]).toEqual([join(home, 'Tides (editor’s copies)'), home])
    await expect(ed.api.exchangeSend('')).rejects.toThrow('“Tides” is Ada Marsh’s book, sent to you for review')
    expect(await ed.api.exchangeCanReturn()).toBe(true)
    expect(await ed.api.exchangeReturnTo()).toEqual({ name: 'Ada Marsh', email: ADA })
    await ed.api.exchangeReturn(REVIEW)

    const [review] = (await versionsOf(ada))[0]!.reviews
    expect(review).toMatchObject({ editor: 'Ed Quill', changes: 2, remarks: 1, byHand: 1, openedAt: null })
    // With another book open the review must not be laid over its pages. `exchangeReviewBook` then
    // opens the book that the review belongs to, and answers null when that one is open already.
    await openBook(ada, { meta: { id: randomUUID() } })
    await expect(ada.api.exchangeOpenReview(review!.id)).rejects.toThrow('This review is of another book.')
    expect(await ada.api.exchangeReviewBook(review!.id)).toMatchObject({ folder: book.root })
    expect(await ada.api.exchangeReviewBook(review!.id)).toBeNull()
    expect(await ada.api.exchangeOpenReview(review!.id)).toMatchObject({ editor: 'Ed Quill' })
    const opened = { openedAt: expect.any(Number) }
    // The editor learns of both openings: their own of the version, and the author's of the
    // review.
    expect(await versionsOf(ed)).toMatchObject([{ ...opened, reviews: [opened] }])

    book.write({ [EBB]: 'Slack water\n', 'Chapters/Neap.md': 'Little water\n' })
    await ada.api.exchangeSend('')
    await ed.api.exchangeOpenVersion((await versionsOf(ed))[0]!.id)
    // The mark for a changed page comes with the text it had in version 1, so that the editor can
    // compare the two.
    expect(await ed.api.authorChanges()).toMatchObject({ since: 1, pages: { [EBB]: 'Low water\n' }, seen: [] })
    const needingWork = ({ chapters }: ProjectRecord) =>
      chapters.filter((page) => page.status === 'work').map(({ name }) => name)
    // Both pages are reported as seen, but just Ebb had changed. The unchanged Flow is therefore
    // not kept in `seen`, and the new page Neap is still waiting until `*` covers the rest.
    expect(needingWork(await ed.api.authorChangesSeen([EBB, FLOW]))).toEqual(['Neap'])
    expect((await ed.api.authorChanges())?.seen).toEqual([EBB])
    expect(needingWork(await ed.api.authorChangesSeen('*'))).toEqual([])
  })

  test('the next version marks a page on which the author has refused what its editor had changed', async () => {
    const { book, ed, nextCopy } = await sharedBook(start())
    // One page is rewritten outright and the other has a mere suggestion. Leaving out the struck
    // word gives back the author's `High water`, so that page must not be marked as changed later.
    writeFiles(await nextCopy(), { [EBB]: 'Slack water\n', [FLOW]: 'High ~~still~~ water\n' })
    await ed.api.exchangeReturn(REVIEW)
    book.write({ 'Chapters/Neap.md': 'Little water\n' })
    await nextCopy()
    const { chapters, handoff } = ed.host.book.current()
    // Ebb says `Low water` in both of the author's versions, yet it is marked. The comparison is
    // with what the editor returned, `Slack water`, and not with what the author sent before. Flow
    // has no status, because apart from the suggestion its text is the same.
    expect(chapters.map(({ name, status }) => `${name} ${status}`)).toEqual(['Ebb work', 'Flow undefined', 'Neap work'])
    expect(handoff?.changed).toMatchObject([{ file: 'Chapters/Neap.md' }, { file: EBB, kind: 'changed' }])
    expect(await ed.api.authorChanges()).toMatchObject({ pages: { [EBB]: 'Slack water\n' } })
  })

  test('a page that changed in a version that its editor has skipped is marked in the next', async () => {
    const { book, ed, send, nextCopy } = await sharedBook(start())
    await nextCopy()
    book.write({ [EBB]: 'Slack water\n' })
    await send()
    // Versions 2 and 3 have the same text. The change to Ebb shows just because version 3 is
    // compared with version 1, the last one this editor opened.
    await nextCopy()
    const { chapters } = ed.host.book.current()
    expect(chapters.map(({ name, status }) => `${name} ${status}`)).toEqual(['Ebb work', 'Flow undefined'])
  })

  test('such a page is marked too where the author has taken the name that its editor had given it', async () => {
    const { ada, book, ed, nextCopy } = await sharedBook(start())
    const copy = await nextCopy()
    // `forBook` acts on a folder by name. The editor and the author each rename the page in their
    // own folder, so the two sides meet again under the name Neap.
    await ed.api.forBook(copy).renameChapter(EBB, 'Neap')
    writeFiles(copy, { 'Chapters/Neap.md': 'Slack water\n' })
    await ed.api.exchangeReturn(REVIEW)
    await ada.api.forBook(book.root).renameChapter(EBB, 'Neap')
    await ada.api.forBook(book.root).changedSeen('Chapters/Neap.md')
    await nextCopy()
    const { chapters } = ed.host.book.current()
    // The author took the new name but kept the text `Low water`. The page has to be matched with
    // the editor's Neap to be seen as different from `Slack water`.
    expect(chapters.map(({ name, status }) => `${name} ${status}`)).toEqual(['Neap work', 'Flow undefined'])
  })

  test('two editors of one version do not hide each other', async () => {
    const server = start()
    const { ada, ed, nextCopy } = await sharedBook(server)
    const bea = await server.signIn(BEA, 'editor')
    await ada.api.exchangeInvite(BEA)
    await bea.api.exchangeAnswerInvite(BOOK, true)
    await bea.host.settings.update({ editingFolder: tempFolder() })
    // One word for each version as each account sees it, in the order of the apps passed in.
    const statesFor = (apps: TestHost[]) =>
      Promise.all(apps.map(async (app) => (await versionsOf(app)).map(sentVersionState).join()))

    await nextCopy()
    // The first editor's opening shows to that editor and to the author, but the second editor
    // still has a new version.
    expect(await statesFor([ed, bea, ada])).toEqual(['opened', 'new', 'opened'])
    await ed.api.exchangeReturn(REVIEW)
    expect(await statesFor([ed, bea, ada])).toEqual(['returned', 'new', 'returned'])
    await bea.api.exchangeOpenVersion((await versionsOf(bea))[0]!.id)
    await bea.api.exchangeReturn({ ...REVIEW, editor: 'Bea' })
    const back = async () => (await ada.api.exchangeDashboard()).books.flatMap(reviewsBack)
    const reviews = await back()
    expect(reviews.map(({ editor }) => editor).sort()).toEqual(['Bea', 'Ed Quill'])
    await ada.api.exchangeOpenReview(reviews.find(({ editor }) => editor === 'Bea')!.id)
    // The author has read the second editor's review, so that editor sees `read`. For the author
    // the version stays `returned`, because the other review has not been opened.
    expect(await statesFor([ed, bea, ada])).toEqual(['returned', 'read', 'returned'])
    expect(await back()).toMatchObject([{ editor: 'Ed Quill', version: 1 }])

    const copy = await nextCopy()
    // `true` also takes copies with unreturned changes. Both folders go, but the states below stay
    // as they were, since they come from the server and not from the copies.
    expect(await ed.api.exchangeCopiesRemove(BOOK, true)).toMatchObject({ moved: 2 })
    expect(existsSync(copy)).toBe(false)
    expect(await statesFor([ed, bea])).toEqual(['opened,returned', 'new,read'])
  })

  test('the server keeps the files of two versions, and a copy that is here opens without its file', async () => {
    const server = start()
    const { ed, send, nextCopy } = await sharedBook(server)
    const folder = await nextCopy()
    const second = await send()
    await send()
    await send()
    const versions = await versionsOf(ed)
    // Newest first: versions 4 and 3 keep their files, 2 and 1 have lost theirs.
    expect(versions.map(({ fileKept }) => fileKept)).toEqual([true, true, false, false])
    expect(server.files(BOOK)).toHaveLength(2)
    // Neither of these versions has a file left. Version 2 was never opened here and is refused,
    // while version 1 opens from the folder that is still on this computer.
    await expect(ed.api.exchangeOpenVersion(second)).rejects.toThrow('Version 2’s file is no longer kept')
    expect(await ed.api.exchangeOpenVersion(versions[3]!.id)).toMatchObject({ folder })
  })

  test('an editor who was taken off the book cannot return through the server', async () => {
    const { ada, ed, nextCopy } = await sharedBook(start())
    await nextCopy()
    // The list begins with the author, so the editor is the second person in it.
    await ada.api.exchangeRemoveEditor((await ada.api.exchangePeople())[1]!)
    // The copy is still on the editor's disk. What has gone is the way back through the server,
    // and the three questions about it answer quietly where the return itself refuses.
    expect([await ed.api.exchangeCanReturn(), await ed.api.exchangeReturnTo()]).toEqual([false, null])
    expect(await ed.api.exchangePeopleOf(BOOK)).toEqual([])
    await expect(ed.api.exchangeReturn(REVIEW)).rejects.toThrow('This book did not reach you through the server')
  })

  test('only confirmed editors whom the author names may publish from their copy', async () => {
    const server = start()
    const { ada, ed } = await sharedBook(server)
    const bea = await server.signIn(BEA)
    await ada.api.exchangeInvite(BEA)
    await bea.api.exchangeAnswerInvite(BOOK, true)
    // Sends a version that names these addresses and reads back whom the editor's copy lists as
    // allowed to publish.
    async function publishers(asked: string[]) {
      await ada.api.exchangeSend('', asked)
      const copy = (await ed.api.exchangeOpenVersion((await versionsOf(ed))[0]!.id)) as ProjectRecord
      return copy.handoff?.publishBy?.map(({ email }) => email)
    }
    // Case and spaces in an address do not matter. The second person has accepted but is not
    // confirmed, and the third is not on the book, so both are left out without an error.
    expect(await publishers([' ED@desk.example', BEA, 'other@books.example'])).toEqual([ED])
    await ada.api.exchangeConfirmReviewer('current', (await ada.api.exchangeDashboard()).toConfirm![0]!.userId)
    // The list belongs to one sending. The first editor is not named this time and so may no
    // longer publish from the new copy.
    expect(await publishers([BEA])).toEqual([BEA])
  })

  test('a book that is handed over becomes its author’s, and can then go to nobody else', async () => {
    const { ada, ed, book, given } = await bookToGive(start(), 'publisher')
    // The author has an account, and nobody owns the book on the server yet, so a copy could be
    // sent as well.
    expect(await ed.api.exchangeSendCheck(ADA)).toEqual({ kind: 'author', ownedBy: null, canCopy: true })
    await expect(ed.api.exchangeSendToAuthor(ED, '')).rejects.toThrow('That is your own address.')
    expect(await ed.api.exchangeSendToAuthor(ADA, 'Yours')).toEqual({ title: 'Tides', to: ADA, copy: false })
    const [sent] = await given()
    await expect(ed.api.exchangeOpenSentBook(sent!.id)).rejects.toThrow('This book was not sent to you.')
    const { project, how } = (await ada.api.exchangeOpenSentBook(sent!.id)) as BookTaken
    // The book arrives as the author's own: no `handoff`, which would make it a copy for review.
    expect([how, project.handoff]).toEqual(['new', undefined])
    // Ids that the shelf does not have, or that are no ids at all, are left out of the answer and
    // do not refuse it.
    expect(await ada.api.exchangeOnShelf([BOOK, randomUUID(), 'x'])).toEqual({ [BOOK]: project.folder })
    expect(await ada.api.exchangePublisher()).toMatchObject({ email: ED, gave: true })

    // Taking the book is what makes the author its owner. Before that `ownedBy` was null; now the
    // giver can send it to this author again, but to nobody else and not as a copy.
    expect(await ed.api.exchangeSendCheck(BEA)).toEqual({ kind: 'none', ownedBy: ADA, canCopy: false })
    await expect(ed.api.exchangeSendToAuthor(BEA, '')).rejects.toThrow(`“Tides” is ${ADA}’s book now`)
    await expect(ed.api.exchangeSendToAuthor(ADA, '', 'copy')).rejects.toThrow('so a copy of it can’t be sent')

    book.write({ [EBB]: 'Slack water\n' })
    await ed.api.exchangeSendToAuthor(ADA, '')
    const [again] = await given()
    // Replacing pages needs exactly `true`. Any other value gets the question back, and the line
    // after shows that no page was touched.
    expect(await ada.api.exchangeOpenSentBook(again!.id, 'yes' as never)).toMatchObject({ have: true })
    expect(read(project.folder, EBB)).toBe('Low water\n')
    // One page, since Ebb is the only one in which the two books differ.
    expect(await ada.api.exchangeOpenSentBook(again!.id, true)).toMatchObject({ how: 'replaced', pages: 1 })
    expect(read(project.folder, EBB)).toBe('Slack water\n')
  })

  test('a copy is a book of its own, and the giver’s stays the giver’s', async () => {
    const { ada, ed, given } = await bookToGive(start())
    await ed.api.exchangeSendToAuthor(ADA, '', 'copy')
    const { project } = (await ada.api.exchangeOpenSentBook((await given())[0]!.id)) as BookTaken
    // The copy has an id made from the book and the address, and does not take over the giver's
    // count of 2 versions.
    expect([project.bookId, project.sentVersion]).toEqual([copyIdFor(BOOK, ADA), undefined])
    expect((await ada.api.exchangeDashboard()).books).toMatchObject([{ id: project.bookId, mine: true }])
    // Nothing has changed for the giver: the original has no other owner and may still go to
    // somebody else.
    expect(await ed.api.exchangeSendCheck(BEA)).toMatchObject({ ownedBy: null, canCopy: true })
    await expect(ada.api.exchangeSendToAuthor(BEA, '')).rejects.toThrow('is for editor accounts')
  })
})

test('the id of a copy does not depend on how the address is written', () => {
  // The address is tidied before the id is made. Capitals and a trailing space must lead to the
  // same id, or sending a copy twice to one author would make two books. Changing how ids are made
  // breaks the link with copies already given.
  expect(copyIdFor(BOOK, 'Ada@Books.example ')).toBe('095a45cf-c575-5075-85c6-888d87a473e5')
})

describe('sending', () => {
  test('versions count on from those sent as files and those on the server, also when two go at once', async () => {
    const { ada } = await sharedBook(substituteServer(), { keys: { sentVersion: 7 } })
    // The two calls start together. They have to take turns at finding the last number, or both
    // would become version 8.
    const both = await Promise.all([ada.api.exchangeSend(''), ada.api.exchangeSend('')])
    expect(both.map(({ version }) => version)).toEqual([8, 9])
    await openBook(ada, { sentVersion: 3 })
    // The higher of the two counts goes on: the folder says 3 and the server has 9, so the next is
    // 10. Above it was the folder's 7 that led to 8.
    expect((await ada.api.exchangeSend('')).version).toBe(10)
  })

  test('a withdrawn version is not one of the two that stay, keeps its file, and takes no review', async () => {
    const server = stubServer()
    const { ada, ed, send, nextCopy } = await sharedBook(server)
    await send()
    await nextCopy()
    // The second of three versions, the one whose copy the editor has open.
    server.record.handoffs[1]!.withdrawnAt = Date.now()
    await send()
    expect((await versionsOf(ada)).map(({ withdrawn }) => withdrawn)).toEqual([false, true, false])
    // Version 2 is not counted, so 3 and 1 are the two that stay, and the withdrawn one keeps its
    // own file besides. Had it been counted, version 1 would have lost its file.
    expect(server.files(BOOK)).toHaveLength(3)
    expect(await ed.api.exchangeCanReturn()).toBe(false)
  })

  test('a quit waits for a version that is on its way, and says so', async () => {
    const server = stubServer()
    const { ada, book } = await sharedBook(server)
    // Stops the upload of the pack halfway. Waiting for `arrived` makes sure that the sending has
    // really begun before the app is told to quit.
    const held = server.backend.hold('.kvbook')
    const sending = ada.api.exchangeSend('')
    await held.arrived
    // This box is never answered, so the app can end just because the sending has finished, and
    // not because a button was pressed.
    ada.shell.boxAnswers.push(new Promise(() => {}))
    ada.shell.quit()
    await expect.poll(() => ada.shell.boxes).toMatchObject([{ message: '“Tides” is still on its way.' }])
    expect(ada.window.closed).toBe(false)
    held.letGo()
    await sending
    await expect.poll(() => ada.shell.ended).toBe(true)
    // The version number must be in the book before the app ends, or the next start would not know
    // that version 1 has gone.
    expect(JSON.parse(read(book.root, 'book.json')).sentVersion).toBe(1)
  })

  test('the window stays when it fails, and closes with the box that is still up', async () => {
    const server = stubServer()
    const { ada } = await sharedBook(server)
    const held = server.backend.hold('.kvbook')
    const sending = ada.api.exchangeSend('')
    await held.arrived
    // Keeps the box's answer in hand, so that a button can be pressed after the sending has
    // failed.
    let press = (_button: string) => {}
    ada.shell.boxAnswers.push(new Promise((resolve) => (press = resolve)))
    ada.window.close()
    await expect.poll(() => ada.shell.boxes.length).toBe(1)
    server.backend.failCall(1, 'before')
    held.letGo()
    await expect(sending).rejects.toThrow(UNREACHABLE)
    // A failed sending is not a finished one: the window stays open so that the author can see it.
    // The box is still there, and its button must still work.
    expect(ada.window.closed).toBe(false)
    press('Close Anyway')
    await expect.poll(() => ada.window.closed).toBe(true)
  })

  test('what was closed over is told at the next start, once', async () => {
    const server = stubServer()
    const { ada } = await sharedBook(server)
    const held = server.backend.hold('.kvbook')
    // This sending hangs until the end of the test, and its failure is of no interest here.
    // Without the `catch` it would count as an unhandled rejection.
    void ada.api.exchangeSend('').catch(() => {})
    await held.arrived
    ada.shell.boxAnswers.push('Close Anyway')
    ada.window.close()
    await expect.poll(() => ada.window.closed).toBe(true)

    // A new host with the same home folder stands for the app being started again: what it knows
    // of the sending comes from the disk.
    async function startAgain() {
      const next = await onlineHost({ backend: server.backend, home: ada.home })
      await next.api.accountStatus()
      return next
    }
    const { shell } = await startAgain()
    const message = '“Tides” was still on its way when Folvane was closed or the account was changed.'
    await expect.poll(() => shell.boxes).toMatchObject([{ message }])
    const third = await startAgain()
    // A box that does not come cannot be polled for, so a whole request is allowed to pass before
    // the list is checked.
    await third.api.exchangeDashboard()
    expect(third.shell.boxes).toEqual([])
    held.letGo()
  })

  test('what was signed out over is told when the author signs in again', async () => {
    const server = stubServer()
    const { ada } = await sharedBook(server)
    const held = server.backend.hold('.kvbook')
    const sending = ada.api.exchangeSend('')
    await held.arrived
    await ada.api.accountSignOut()
    held.letGo()
    await expect(sending).rejects.toThrow()
    // Nothing is said while nobody is signed in. The note belongs to the account that was sending
    // and waits for it.
    expect(ada.shell.boxes).toEqual([])
    await ada.api.accountSendCode(ADA)
    await ada.api.accountVerify(ADA, server.backend.auth.codes.get(ADA)!)
    await expect.poll(() => ada.shell.boxes).toMatchObject([{ message: expect.stringMatching(/^“Tides” was still/) }])
  })

  test('a book over 50 MB is refused before anything is uploaded or recorded', async () => {
    const server = substituteServer()
    // Random bytes do not compress, so the pack is still too large once it is zipped.
    const { ada, book } = await sharedBook(server, { files: { 'Illustrations/map.png': randomBytes(50 * 1024 ** 2) } })
    await expect(ada.api.exchangeSend('')).rejects.toThrow(/^This book is 51 MB, .* Send it as a file instead\.$/)
    // Neither a file on the server nor a number in the book: the refused attempt uses up no
    // version.
    expect([server.files(BOOK), book.stored().sentVersion]).toEqual([[], undefined])
  })

  test('an old review copy is not handed back over what the author has sent since', async () => {
    const { ed, send, nextCopy } = await sharedBook(substituteServer())
    await nextCopy()
    await send()
    // The editor's copy is of version 1. Giving it back as a whole book would undo what the author
    // has changed for version 2, so the editor has to open that one first.
    await expect(ed.api.exchangeSendToAuthor(ADA, '')).rejects.toThrow(
      'version 1, and the author has sent version 2 since',
    )
    await nextCopy()
    await ed.api.exchangeSendToAuthor(ADA, '')
    // The copy of version 2 was given back as a book and is no longer listed. The older one stays.
    expect(await ed.api.exchangeCopiesOf(BOOK)).toMatchObject({ versions: [1] })
  })
})

describe('an editor’s copies', () => {
  const NEW_PAGE = { 'Chapters/Neap.md': 'Little water\n' }
  const EDIT = { [EBB]: 'Slack water\n' }
  // Each row gives what is written to the copy of version 1, what then becomes of that copy, what
  // is written to it afterwards, and whether it then counts as having unreturned work.
  test.each<[string, FileTree, 'returned' | 'given' | 'kept', FileTree, boolean]>([
    ['untouched', {}, 'kept', {}, false],
    ['edited', EDIT, 'kept', {}, true],
    ['with a new page', NEW_PAGE, 'kept', {}, true],
    ['edited and returned', { ...EDIT, ...NEW_PAGE }, 'returned', {}, false],
    ['saved unchanged after its return', EDIT, 'returned', { [FLOW]: 'High water\n' }, false],
    ['edited after its return', {}, 'returned', EDIT, true],
    ['given a page after its return', {}, 'returned', NEW_PAGE, true],
    ['edited and given back as a book', EDIT, 'given', {}, false],
    ['edited after it was given back', {}, 'given', EDIT, true],
  ])('whether a copy that is %s holds up the next version', async (_what, before, fate, after, unreturned) => {
    const { ed, send, nextCopy } = await sharedBook(substituteServer())
    const folder = await nextCopy()
    writeFiles(folder, before)
    if (fate === 'returned') await ed.api.exchangeReturn(REVIEW)
    if (fate === 'given') await ed.api.exchangeSendToAuthor(ADA, '')
    // These pages get a time after the return. In the row where the text is saved unchanged the
    // time alone would raise an alarm, so the contents have to decide.
    writeLater(folder, after)
    const answer = await ed.api.exchangeOpenVersion(await send())
    // No `true` is passed here. A copy with unreturned work is therefore answered with its version
    // and folder, and version 2 is not opened until the editor has decided.
    expect(answer).toMatchObject(unreturned ? { unreturned: { version: 1, folder } } : { handoff: { version: 2 } })
  })

  test('what is written while the review is on its way counts as unreturned', async () => {
    const server = stubServer()
    const { ed, nextCopy } = await sharedBook(server)
    const folder = await nextCopy()
    // Holds the request that adds the review's row. By then the review has been made up, so what
    // is written next cannot be part of it.
    const held = server.backend.hold('/reviews')
    const returning = ed.api.exchangeReturn(REVIEW)
    await held.arrived
    const arrivedAt = Date.now()
    writeFiles(folder, EDIT)
    // The disk's clock is coarser than ours, so the page's time is set by hand.
    const written = await vi.waitUntil(() => Date.now() > arrivedAt + 1 && new Date(), { interval: 1 })
    utimesSync(join(folder, EBB), written, written)
    held.letGo()
    await returning
    // The return counts from when the review was made, not from when the server answered.
    // Otherwise this edit would look as if the author had received it.
    expect(await ed.api.exchangeCopiesOf(BOOK)).toMatchObject({ unreturned: [1] })
  })

  test('tidying offers the older copies without unreturned work, and drops only those that went', async () => {
    const { ed, nextCopy } = await sharedBook(substituteServer())
    // Versions 1 to 3, opened in order. Two more follow below, and the review is returned from
    // version 5.
    const [first, second, third] = [await nextCopy(), await nextCopy(), await nextCopy()]
    writeFiles(second, NEW_PAGE)
    await nextCopy()
    await nextCopy()
    await ed.api.exchangeReturn(REVIEW)
    // Version 2 has a page that was never returned, and versions 5 and 4 are the newest, so 3 and
    // 1 are what is offered. The box got no answer here, and nothing is moved.
    expect(ed.shell.boxes.at(-1)?.detail).toContain('The older copies (version 3, version 1) were returned')
    expect(ed.shell.trashed).toEqual([])

    vi.spyOn(console, 'error').mockImplementation(() => {})
    // The first folder to be moved is version 3 and fails; version 1 comes after it and goes. One
    // failure must not stop the others, nor drop a copy from the list that is still on the disk.
    vi.spyOn(ed.shell, 'trash').mockRejectedValueOnce(new Error('The Trash is full.'))
    // Saving a review as a file shows two boxes: the warning that the file is not protected, then
    // the same offer to tidy up.
    ed.shell.boxAnswers.push('Save Anyway', 'Move to Trash')
    ed.shell.saveAnswers.push(join(tempFolder(), 'Tides.kvreview'))
    await ed.api.saveReview(REVIEW)
    expect([existsSync(first), existsSync(third)]).toEqual([false, true])
    expect(await ed.api.exchangeCopiesOf(BOOK)).toMatchObject({ versions: [5, 4, 3, 2], unreturned: [2] })
  })

  test.each([
    ['.DS_Store', false],
    ['My notes.txt', true],
  ])('removing them spares unreturned work until told, and their folder with %s in it: %s', async (other, spared) => {
    const { ed, nextCopy } = await sharedBook(substituteServer())
    const first = await nextCopy()
    const { bytes } = await ed.api.exchangeCopiesOf(BOOK)
    // The page had 10 bytes as `Low water` with its line end and has 20 now, so the total grows by
    // exactly 10.
    writeFiles(first, { [EBB]: 'Low water, 20 bytes\n' })
    expect(await ed.api.exchangeCopiesHere()).toEqual({ [BOOK]: { count: 1, bytes: bytes + 10 } })
    const home = dirname(await nextCopy())
    writeFiles(home, { [other]: '' })
    expect(await ed.api.exchangeCopiesOf(BOOK)).toMatchObject({ count: 2, where: home })
    // A truthy value is not enough to throw away unreturned changes; it has to be `true`.
    await expect(ed.api.exchangeCopiesRemove(BOOK, 1 as never)).rejects.toThrow(
      'Version 1 has changes you never returned',
    )
    expect(await ed.api.exchangeCopiesRemove(BOOK, true)).toEqual({ moved: 2, closed: true })
    // The folder around the copies goes with the last of them, unless something of the user's own
    // lies in it. A `.DS_Store`, which macOS leaves in folders, does not count as that.
    expect([existsSync(home), await ed.api.exchangeCopiesHere()]).toEqual([spared, {}])
  })

  test('a downloaded file that is no pack leaves no copy, and is not marked opened', async () => {
    const server = stubServer()
    const { ed, send } = await sharedBook(server)
    const id = await send()
    // Swaps the stored pack for something else under the same path, so the download itself
    // succeeds and the failure comes while unpacking.
    server.backend.objects.get(`exchange/${BOOK}/${id}.kvbook`)!.bytes = Buffer.from('not a pack')
    await expect(ed.api.exchangeOpenVersion(id)).rejects.toThrow()
    // The order matters here: the version is marked as opened after the copy exists. The other way
    // round the author would be told that it had been opened.
    expect([readdirSync((await ed.api.editingFolder())!), server.record.handoffs[0]!.openedAt]).toEqual([[], null])
  })
})

describe('files beside the server', () => {
  test('Replace All asks again when another pack is picked', async () => {
    const { ada, ed, book } = await bookToGive(substituteServer())
    const own = await openBook(ada)
    const packs = []
    // Two packs of the same book that differ in one page. The author has a book with this id
    // already, so taking either of them means replacing.
    for (const text of ['Asked about\n', 'Another\n']) {
      book.write({ [EBB]: text })
      ed.shell.boxAnswers.push('Save Anyway')
      ed.shell.saveAnswers.push(join(tempFolder(), 'Tides.kvbook'))
      packs.push((await ed.api.sendToAuthorFile())!.file)
    }
    ada.shell.openAnswers.push([packs[0]!], [packs[1]!], [packs[1]!])
    expect(await ada.api.openBookFromEditor()).toMatchObject({ have: true })
    // The agreement was given for the first pack, but the second is picked now. It is asked about
    // anew and the pages stay; when the same pack is picked once more, the answer holds.
    expect(await ada.api.openBookFromEditor(true)).toMatchObject({ have: true })
    expect(own.read(EBB)).toBe('Low water\n')
    await ada.api.openBookFromEditor(true)
    expect(own.read(EBB)).toBe('Another\n')
  })

  test('a review file may rename pages only once the server has a review of its version', async () => {
    const { ada, ed, book, nextCopy } = await sharedBook(substituteServer())
    await nextCopy()
    const file = join(tempFolder(), 'Tides.kvreview')
    ed.shell.boxAnswers.push('Save Anyway')
    ed.shell.saveAnswers.push(file)
    // The same review first travels as a file, with a page renamed in it.
    await ed.api.saveReview({ ...REVIEW, renamed: [{ file: EBB, from: 'Ebb', to: 'Slack' }] })
    ada.shell.openAnswers.push([file], [file])
    await ada.api.openReview()
    // The file opens, but the page keeps its name, because the server knows no review of this
    // version yet. After the return through the server the same file may rename it.
    expect(existsSync(join(book.root, EBB))).toBe(true)
    await ed.api.exchangeReturn(REVIEW)
    await ada.api.openReview()
    expect(existsSync(join(book.root, EBB))).toBe(false)
  })
})

describe.each(['before', 'after'] as const)('when one call fails %s it takes effect', (when) => {
  /** Breaks each call of `act` in turn, in a world of its own, and tries once more when `act` fails. */
  async function breakEachCall<World>(
    make: (server: ExchangeServer) => Promise<World>,
    act: (world: World) => Promise<unknown>,
    check: (world: World, server: StubServer) => Promise<void>,
  ): Promise<void> {
    // Broken calls are logged by the app, which is expected here and would fill the output.
    vi.spyOn(console, 'error').mockImplementation(() => {})
    // Round n breaks the nth call. Once `act` makes fewer than n calls there is nothing left to
    // break, and that round, which ran undisturbed, is the last.
    for (let n = 1; ; n++) {
      const server = stubServer()
      const world = await make(server)
      const failed = server.backend.failCall(n, when)
      // `act` may get over a broken call by itself. When it does fail, it must be with the
      // sentence for a server that cannot be reached, and a single second try has to put things
      // right.
      await act(world).catch((failure) => {
        expect(failure.message).toBe(UNREACHABLE)
        return act(world)
      })
      // A break that was not used would otherwise strike one of the calls that `check` makes.
      failed.cancel()
      await check(world, server)
      // Ending at round 3 means that calls 1 and 2 were broken. An earlier end would show that the
      // breaking does not work and the test has proved nothing.
      if (!failed.call) return expect(n).toBeGreaterThan(2)
    }
  }

  test('there is exactly one version', () =>
    breakEachCall(
      sharedBook,
      ({ ada }) => ada.api.exchangeSend(''),
      async ({ ed, book }, server) => {
        const versions = await versionsOf(ed)
        // One file as well as one version: a second upload without a row would go unseen on the
        // dashboard but stay on the server.
        expect([versions.length, server.files(BOOK).length, book.stored().sentVersion]).toEqual([1, 1, 1])
        expect(await ed.api.exchangeOpenVersion(versions[0]!.id)).toMatchObject({ handoff: { version: 1 } })
      },
    ))

  test('there is exactly one review', () =>
    breakEachCall(
      (server) => sharedBook(server).then(async (world) => ({ ...world, copy: await world.nextCopy() })),
      ({ ed }) => ed.api.exchangeReturn(REVIEW),
      async ({ ada }) => {
        const { reviews } = (await versionsOf(ada))[0]!
        expect(reviews).toHaveLength(1)
        expect(await ada.api.exchangeOpenReview(reviews[0]!.id)).toMatchObject({ editor: 'Ed Quill' })
      },
    ))

  test('there is exactly one given book', () =>
    breakEachCall(
      bookToGive,
      ({ ed }) => ed.api.exchangeSendToAuthor(ADA, ''),
      async ({ ada, given }) => {
        const sent = await given()
        expect(sent).toHaveLength(1)
        // `new` also shows that the file the row points to is there and can be unpacked.
        expect(await ada.api.exchangeOpenSentBook(sent[0]!.id)).toMatchObject({ how: 'new' })
      },
    ))

  test('a given book is taken once, without a question', () =>
    breakEachCall(
      async (server) => {
        const { ada, ed, given } = await bookToGive(server)
        await ed.api.exchangeSendToAuthor(ADA, '')
        return { ada, id: (await given())[0]!.id }
      },
      async ({ ada, id }) => expect(await ada.api.exchangeOpenSentBook(id)).toMatchObject({ how: 'new' }),
      async ({ ada }) => expect(readdirSync(ada.host.env.paths.documents)).toEqual(['Tides']),
    ))
})

describe('when a row’s answer is lost and the row cannot be read back', () => {
  async function goUnanswered({ backend }: StubServer, table: string, when: When, act: () => Promise<unknown>) {
    // Picks out the request that adds the row, by method and path, and breaks it before or after
    // it takes effect.
    const adding = backend.failCall(1, when, ({ method, path }) => method === 'POST' && path.endsWith(table))
    // Then breaks the next call after that one, with which the app would look whether the row is
    // there. `adding.call` is set once the first break has struck. The app is left without
    // knowing, and must say so.
    backend.failCall(1, 'before', () => !!adding.call)
    await expect(act()).rejects.toThrow(UNREACHABLE)
  }

  test.each(['before', 'after'] as const)('%s it was added, a second try leaves one version', async (when) => {
    const server = stubServer()
    const { ada, ed, book } = await sharedBook(server)
    await goUnanswered(server, '/handoffs', when, () => ada.api.exchangeSend(''))
    // The book does not claim a version it is unsure of, and the uploaded file is left alone,
    // because a row may already point to it.
    expect([book.stored().sentVersion, server.files(BOOK).length]).toEqual([undefined, 1])

    expect(await ada.api.exchangeSend('')).toMatchObject({ version: 1 })
    const ids = (await versionsOf(ed)).map(({ id }) => id)
    expect([ids.length, server.files(BOOK).length, book.stored().sentVersion]).toEqual([1, 1, 1])
    // The book's own notes on what it sent hold this one id and no second entry for the try that
    // got no answer.
    expect([...(await readSendings(book.root))!.keys()]).toEqual(ids)
    expect(await ed.api.exchangeOpenVersion(ids[0]!)).toMatchObject({ handoff: { version: 1 } })
    expect(await ada.api.exchangeSend('')).toMatchObject({ version: 2 })
  })

  test('what was written since goes as the next version', async () => {
    const server = stubServer()
    const { ada, ed, book } = await sharedBook(server)
    await goUnanswered(server, '/handoffs', 'after', () => ada.api.exchangeSend(''))
    book.write({ [EBB]: 'Slack water\n' })
    // The first version did reach the server. As the page has changed since, the sending is not
    // the same one tried again, and it must not pass for version 1 with other text.
    expect(await ada.api.exchangeSend('')).toMatchObject({ version: 2 })
    const { folder } = (await ed.api.exchangeOpenVersion((await versionsOf(ed))[0]!.id)) as ProjectRecord
    expect([read(folder, EBB), server.files(BOOK).length]).toEqual(['Slack water\n', 2])
  })

  test('a second try leaves one review, and the copy counts as returned', async () => {
    const server = stubServer()
    const { ed, nextCopy } = await sharedBook(server)
    writeFiles(await nextCopy(), { [EBB]: 'Slack water\n' })
    // The two tries differ in their time of return. That alone must not make a second review out
    // of the same one.
    await goUnanswered(server, '/reviews', 'after', () => ed.api.exchangeReturn({ ...REVIEW, returnedAt: 1 }))
    await ed.api.exchangeReturn({ ...REVIEW, returnedAt: 2 })
    expect([server.record.reviews.length, (await ed.api.exchangeCopiesOf(BOOK)).unreturned]).toEqual([1, []])
  })

  test('a second try leaves one given book', async () => {
    const server = stubServer()
    const { ed, given } = await bookToGive(server)
    await goUnanswered(server, '/sent_books', 'after', () => ed.api.exchangeSendToAuthor(ADA, ''))
    // Nothing has changed in the book, so this try must be recognised as the first one again.
    await ed.api.exchangeSendToAuthor(ADA, '')
    expect(await given()).toHaveLength(1)
  })
})

test('the giver’s shelf shows whose a book has become once it is taken', async () => {
  const { ada, ed, given } = await bookToGive(stubServer())
  await ed.api.exchangeSendToAuthor(ADA, '')
  // The giver cannot tell yet whose book it is, since the author has not taken it. Once it is
  // taken, the new owner's address comes with the answer.
  expect(await ed.api.shelfStanding([BOOK])).toMatchObject({ [BOOK]: { standing: 'unknown' } })
  await ada.api.exchangeOpenSentBook((await given())[0]!.id)
  expect(await ed.api.shelfStanding([BOOK])).toEqual({ [BOOK]: { standing: 'editor', ownerEmail: ADA } })
})

describe('a change of account', () => {
  test('drops a dashboard and a version that were on their way', async () => {
    const server = stubServer()
    const { ed, send } = await sharedBook(server)
    const id = await send()
    // One call is held from each request: the dashboard's last step, and the download of the pack.
    const held = [server.backend.hold('/my_review_invites'), server.backend.hold(`${id}.kvbook`)]
    const late = Promise.allSettled([ed.api.exchangeDashboard(), ed.api.exchangeOpenVersion(id)])
    // Both requests must be on their way before the sign-out. Started later they would be refused
    // for want of an account, which is another case.
    await Promise.all(held.map(({ arrived }) => arrived))
    await ed.api.accountSignOut()
    await ed.api.accountSendCode(BEA)
    await ed.api.accountVerify(BEA, server.backend.auth.codes.get(BEA)!)
    for (const { letGo } of held) letGo()
    // The answers do arrive, and under an account that is signed in, but it is not the one that
    // asked. Both are dropped, and the lines after check that nothing was opened or put on the new
    // shelf.
    expect(await late).toMatchObject(Array(2).fill({ reason: { message: ACCOUNT_CHANGED } }))
    expect([ed.host.book.get(), await ed.api.shelfList(), await ed.api.exchangeCopiesHere()]).toEqual([
      undefined,
      [],
      {},
    ])
  })

  test('hides an editor’s copies from the next account, and brings them back with the editor', async () => {
    const { ed, nextCopy } = await sharedBook(substituteServer())
    const folder = await nextCopy()
    const { id } = (await versionsOf(ed))[0]!
    // The second account signs in over the first on the same computer, without a sign-out between
    // them. The copy's folder is still on the disk.
    await ed.api.accountVerify(BEA, '123456')
    expect(await ed.api.exchangeCopiesHere()).toEqual({})
    await expect(ed.api.exchangeOpenVersion(id)).rejects.toThrow('The server did not allow that.')
    // The second account now uses the exchange with a book of its own. What is noted for it must
    // not take the place of what was noted for the editor, whose copy is looked up again below.
    await openBook(ed, { meta: { id: randomUUID() } })
    await ed.api.exchangeInvite(ADA)
    await ed.api.accountVerify(ED, '123456')
    expect(await ed.api.exchangeOpenVersion(id)).toMatchObject({ folder })
  })
})

describe('bad input', () => {
  test('is refused before the server is asked', async () => {
    const server = stubServer()
    const ada = await server.signIn(ADA)
    const { api } = ada
    await openBook(ada, { meta: {} })
    // The log up to here comes from signing in and opening the book. What is added after this mark
    // would be a call made for bad input.
    const asked = server.backend.log.length
    // An id in capitals is refused, although it has the shape of one: ids are compared and used in
    // paths exactly as written.
    const loud = BOOK.toUpperCase()
    const refused: [string, () => Promise<unknown>][] = [
      [NOT_KNOWN, () => api.exchangeOpenVersion(loud)],
      [NOT_KNOWN, () => api.exchangeOpenReview('../x')],
      [NOT_KNOWN, () => api.exchangeOpenSentBook(loud)],
      [NOT_KNOWN, () => api.exchangeConfirmReviewer(BOOK, 'x'.repeat(255))],
      [NOT_KNOWN, () => api.exchangeRemoveEditor({ email: ED })],
      [NOT_AN_EMAIL, () => api.exchangeInvite('ed@desk')],
      [NOT_AN_EMAIL, () => api.exchangeSendToAuthor('', '')],
      ['This book is not on the server yet.', () => api.exchangeConfirmReviewer('current', 'someone')],
      ['That is not a stage a book can be at.', () => api.exchangeSetStage(BOOK, 'accepted' as never)],
      ['so there is nothing to return.', () => api.exchangeReturn(REVIEW)],
      ['This is not an editing copy.', () => api.authorChangesSeen('*')],
      [NOT_KNOWN, () => openBook(ada, { meta: { id: '../elsewhere' } }).then(() => api.exchangeInvite(ED))],
    ]
    for (const [sentence, call] of refused) await expect(call()).rejects.toThrow(sentence)
    // Questions that fill a list answer with an empty one and do not refuse, also without asking
    // the server.
    expect([await api.exchangePeopleOf(loud), await api.exchangePeople()]).toEqual([[], []])
    expect(server.backend.log.slice(asked)).toEqual([])
  })

  test('only true accepts an invitation', async () => {
    const server = substituteServer()
    const { ada } = await sharedBook(server)
    await ada.api.exchangeInvite(BEA)
    // A wrong value counts as a no, so that nobody joins a book by mistake.
    expect(await (await server.signIn(BEA)).api.exchangeAnswerInvite(BOOK, 'yes' as never)).toBe('declined')
  })

  test('a title with the words of a network error stays in its sentence', async () => {
    const { ada, ed, book, nextCopy } = await sharedBook(substituteServer())
    await nextCopy()
    await ed.api.exchangeReturn(REVIEW)
    await ada.api.closeBook()
    // With the folder gone the book cannot be found, and the refusal has to name it by its title.
    rmSync(book.root, { recursive: true })
    const { id } = (await versionsOf(ada))[0]!.reviews[0]!
    // The title contains the word by which `say` would recognise a lost connection. `inExchange`
    // lets a `Refusal` through as it is, or the user would read that the server cannot be reached.
    await expect(ada.api.exchangeReviewBook(id, ' The Network ')).rejects.toThrow(
      '“The Network” is not on this computer',
    )
  })

  test('without accounts the server is refused, and what is on this computer still answers', async () => {
    // This host has no server behind it. Calls that need one refuse with a sentence of their own,
    // while the two below answer from the disk.
    const app = await testHost()
    await openBook(app)
    for (const call of [app.api.exchangeDashboard, () => app.api.exchangeSendToAuthor(ADA, '')])
      await expect(call()).rejects.toThrow('Accounts are not switched on in this copy of the app.')
    expect([await app.api.exchangeCopiesHere(), await app.api.exchangeCanReturn()]).toEqual([{}, false])
  })
})
