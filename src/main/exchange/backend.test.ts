/*
 * Holds the exchange backend to one contract on every server in `EXCHANGE_SERVERS`, then tests the
 * substitute and the hosted backend on their own. `sharedBook` is the usual start: three accounts
 * sign in, the author registers a book and the editor accepts an invitation. The tests then act as
 * one person and look at the result as another, which shows both what is stored and who may see
 * it. The later tests make the stub server fail, stall or send odd answers, and check the sentence
 * that the user gets.
 */
import { randomUUID } from 'node:crypto'
import { describe, expect, test, vi } from 'vitest'
import { fastForwardTimers } from '../../../test/support/backend/onlineHost'
import {
  EXCHANGE_SERVERS,
  type ExchangeServer,
  stubServer,
  substituteServer,
} from '../../../test/support/exchangeServer'
import { SIGN_IN_FIRST, UNREACHABLE } from '../../shared/account/accountError'
import type { AccountKind } from '../../shared/account/status'
import type { ExchangeBackend } from './backend'
import { inExchange } from './exchange'

const [ADA, ED, BEA] = ['ada@books.example', 'ed@desk.example', 'bea@books.example']
/**
 * One id serves the whole file, which works because each test starts a server of its own.
 */
const BOOK = randomUUID()
const BYTES = Buffer.from('pack')
const HTML = { 'Content-Type': 'text/html; charset=utf-8' }

async function signIn(server: ExchangeServer, email: string, kind?: AccountKind): Promise<ExchangeBackend> {
  // The callback hands out the backend itself, so a test can go on calling it after `inExchange`
  // has returned.
  return inExchange((await server.signIn(email, kind)).host, ({ backend }) => backend)
}

/** Ada's book, with Ed as its editor. Bea has nothing to do with it. */
async function sharedBook(server: ExchangeServer, edKind: AccountKind = 'editor') {
  // Ed needs his account before he is invited, since an address without one only gets an open
  // invitation. The sign-ins run one after another.
  const [ada, ed, bea] = [await signIn(server, ADA), await signIn(server, ED, edKind), await signIn(server, BEA)]
  await ada.ensureBook(BOOK, 'Tides', 'Ada Marsh')
  await ada.invite(BOOK, ED)
  // For an editor's or publisher's account this yes is enough. An author's account would still
  // wait for the owner's confirmation.
  await ed.answerInvite(BOOK, true)
  return { ada, ed, bea }
}

/**
 * The path repeats the row's own id under the book's, and `sizeBytes` is the length of `BYTES`.
 */
function versionRow(version: number) {
  const id = randomUUID()
  return { id, bookId: BOOK, version, words: 900, sizeBytes: 4, path: `${BOOK}/${id}.kvbook`, note: 'Be kind' }
}

/**
 * The file name joins the ids of the version and of the review, so several reviews of one version
 * do not collide.
 */
function reviewRow(handoffId: string) {
  const id = randomUUID()
  return {
    id,
    handoffId,
    editorName: 'Ed',
    path: `${BOOK}/${handoffId}.${id}.kvreview`,
    changes: 9,
    remarks: 3,
    byHand: 2,
  }
}

/**
 * A given book has no version number, so that field is taken out. The path is built anew because
 * `versionRow` places it under `BOOK`, while the book given here may be another.
 */
function givenRow(bookId: string, toEmail: string) {
  const { version: _, ...row } = versionRow(0)
  return { ...row, bookId, path: `${bookId}/${row.id}.kvbook`, toEmail, fromName: 'Ed', title: 'Gift', author: 'Anon' }
}

const states = async (backend: ExchangeBackend, book: string = BOOK) =>
  (await backend.people(book)).map(({ email, role, state }) => `${email} ${role} ${state}`)

// The tests in this block run once for each kind of server, so the two cannot drift apart in rules
// or wording.
describe.each(EXCHANGE_SERVERS)('%s', (_name, start) => {
  test('an author account waits for the owner after its yes, and can take the yes back', async () => {
    const { ada, bea } = await sharedBook(start())
    await expect(ada.invite(BOOK, ADA)).rejects.toThrow('That is the author of this book.')
    await expect(bea.answerInvite(BOOK, true)).rejects.toThrow('There is no invitation to answer.')
    expect(await ada.invite(BOOK, BEA)).toBe('asked')
    // The owner comes first and Ed second, so the third person is Bea.
    const asked = (await ada.people(BOOK))[2]!
    expect(asked.since).toBeDefined()
    // A repeated invitation must leave the first as it was, with the same id and time, and add no
    // second entry.
    await ada.invite(BOOK, BEA)
    expect((await ada.people(BOOK)).slice(2)).toEqual([asked])
    await expect(ada.confirmReviewer(BOOK, asked.id)).rejects.toThrow('They have not accepted the invitation yet.')

    // Her yes alone does not open the book: it stays among her invitations, as accepted, and
    // appears in the owner's list of people to confirm.
    expect(await bea.answerInvite(BOOK, true)).toBe('accepted')
    expect(await bea.dashboard()).toMatchObject({
      books: [],
      invites: [{ bookId: BOOK, title: 'Tides', author: 'Ada Marsh', invitedBy: ADA, state: 'accepted' }],
    })
    expect((await ada.dashboard()).toConfirm).toEqual([
      { bookId: BOOK, title: 'Tides', userId: asked.id, name: '', email: BEA },
    ])
    expect(await bea.answerInvite(BOOK, false)).toBe('declined')
    // Declining takes her off the list entirely instead of leaving a declined entry.
    expect(await states(ada)).toEqual([`${ADA} author confirmed`, `${ED} editor confirmed`])
  })

  test('only the owner confirms and removes people, and a removed editor loses the book', async () => {
    const { ada, ed, bea } = await sharedBook(start())
    await ada.invite(BOOK, BEA)
    await bea.answerInvite(BOOK, true)
    const person = (await ada.people(BOOK))[2]!
    await expect(ed.confirmReviewer(BOOK, person.id)).rejects.toThrow('Only the author or the publisher can do this.')
    await ada.confirmReviewer(BOOK, person.id)
    // Ed is confirmed on the book, yet that gives him no right to remove others.
    await expect(ed.removeEditor(BOOK, person)).rejects.toThrow('The server did not allow that.')
    expect((await bea.dashboard()).books).toMatchObject([{ id: BOOK, mine: false }])
    await ada.removeEditor(BOOK, person)
    expect((await bea.dashboard()).books).toEqual([])
    // Once removed, she is refused the list of people too, not just spared the sight of the book.
    await expect(bea.people(BOOK)).rejects.toThrow('The server did not allow that.')
  })

  test('an address without an account is invited, and its invitation can be cancelled alone', async () => {
    const { ada } = await sharedBook(start())
    expect(await ada.invite(BOOK, 'new@books.example')).toBe('invited')
    await ada.invite(BOOK, 'other@books.example')
    // Open invitations have an empty id, so the address has to tell them apart. Matching by id
    // alone would cancel the other one as well.
    await ada.removeEditor(BOOK, { id: '', email: 'new@books.example', pending: true })
    expect((await ada.people(BOOK)).map(({ email }) => email)).toEqual([ADA, ED, 'other@books.example'])
    // An invitation does not make an account: the invited address is still looked up as `none`.
    expect([await ada.lookup(ED), await ada.lookup('new@books.example')]).toEqual(['editor', 'none'])
  })

  test('a book has one owner, who may rename it', async () => {
    const { ada, ed, bea } = await sharedBook(start())
    // Being the book's editor helps no more than being a stranger: an id that is registered cannot
    // be claimed by another.
    for (const other of [ed, bea])
      await expect(other.ensureBook(BOOK, 'Mine', 'Me')).rejects.toThrow(
        'The server did not allow registering this book.',
      )
    // For the owner the same call on a known id updates title and author, and the editor sees the
    // new ones.
    await ada.ensureBook(BOOK, 'Spring Tides', 'A. Marsh')
    expect((await ed.dashboard()).books).toMatchObject([
      { title: 'Spring Tides', author: 'A. Marsh', stage: 'writing' },
    ])
  })

  test.each([
    ['editor', 'with_editor'],
    ['publisher', 'published'],
  ] as const)('after an %s on the book has tried to publish it, it stands at %s', async (kind, stage) => {
    const { ada, ed } = await sharedBook(start(), kind)
    await ada.setStage(BOOK, 'with_editor')
    // A call that succeeds resolves to undefined, so one variable holds either the refusal's
    // sentence or nothing.
    const refusal = await ed.setStage(BOOK, 'published').catch((failure) => failure.message)
    expect(refusal).toBe(kind === 'editor' ? 'Only the book’s author can say where it stands.' : undefined)
    // The stage is read back as the owner, which shows that the refused attempt left `with_editor`
    // in place.
    expect((await ada.dashboard()).books[0]?.stage).toBe(stage)
  })

  test('versions and reviews are recorded, opened once, and outlast their files', async () => {
    const { ada, ed } = await sharedBook(start())
    expect([await ada.lastVersion(BOOK), await ada.versionsOf(BOOK)]).toEqual([0, []])
    // The numbers 9 and 10 tell an order by number from one by text, which would put 9 before 10
    // in a list with the newest first.
    const [nine, ten] = [versionRow(9), versionRow(10)]
    const review = reviewRow(nine.id)
    await ada.addHandoff(nine)
    await ada.addHandoff(ten)
    await ed.markHandoffOpened(nine.id)
    await ed.addReview(review)
    await ada.markReviewOpened(review.id)
    // Only the file is marked as gone. The version and its review stay in the list below, with
    // `fileKept` false.
    await ada.markFileRemoved(nine.id)

    const time = expect.any(Number)
    const common = { words: 900, note: 'Be kind', sentAt: time, withdrawn: false }
    const shown = { id: review.id, editor: 'Ed', changes: 9, remarks: 3, byHand: 2, returnedAt: time, openedAt: time }
    const { books } = await ada.dashboard()
    expect(books[0]?.versions).toEqual([
      { ...common, id: ten.id, version: 10, openedAt: null, fileKept: true, reviews: [] },
      { ...common, id: nine.id, version: 9, openedAt: time, fileKept: false, reviews: [shown] },
    ])
    // Opening the version again must not move `openedAt`: the dashboard has to equal the one read
    // before, times included.
    await ed.markHandoffOpened(nine.id)
    expect((await ada.dashboard()).books).toEqual(books)
    expect(await ed.lastVersion(BOOK)).toBe(10)
    expect(await ed.handoff(nine.id)).toEqual({ bookId: BOOK, version: 9, path: nine.path, fileKept: false })
    expect(await ada.review(review.id)).toEqual({ bookId: BOOK, path: review.path })
    // `BOOK` is a well-formed id that belongs to no version, review or given book, so each lookup
    // gives null instead of failing.
    expect([await ada.handoff(BOOK), await ada.review(BOOK), await ada.sentBook(BOOK)]).toEqual([null, null, null])
  })

  test('each side writes only its own rows and files, and a stranger reads none', async () => {
    const server = start()
    const { ada, ed, bea } = await sharedBook(server)
    const version = versionRow(1)
    const review = reviewRow(version.id)
    await ada.upload(version.path, BYTES, 'application/zip')
    await ada.addHandoff(version)
    // Each entry pairs the end of the expected sentence with a call. The author may not write a
    // review, nor the editor a version, and the last path tries to climb out of the book's folder.
    const refused: [string, () => Promise<unknown>][] = [
      ['sending the file', () => bea.upload(versionRow(2).path, BYTES, 'application/zip')],
      ['sending the file', () => bea.upload(review.path, BYTES, 'application/json')],
      ['sending the file', () => ada.upload(review.path, BYTES, 'application/json')],
      ['recording this version', () => ed.addHandoff(versionRow(2))],
      ['recording your review', () => ada.addReview(review)],
      ['recording your review', () => bea.addReview(review)],
      ['that', () => ed.markFileRemoved(version.id)],
      ['that', () => ada.download(`${BOOK}/../server.json`)],
    ]
    for (const [doing, call] of refused) await expect(call()).rejects.toThrow(`The server did not allow ${doing}.`)
    // Not even the author can replace a file that is already there.
    await expect(ada.upload(version.path, Buffer.from('other'), 'application/zip')).rejects.toThrow()
    await expect(bea.download(version.path)).rejects.toThrow()
    // A refusal and an empty answer both count, as long as the stranger gets no row.
    expect(await bea.handoff(version.id).catch(() => null)).toBeNull()

    // Whether this fails or quietly does nothing is left open. The download after it proves that
    // the file is still there.
    await ed.remove(version.path).catch(() => {})
    expect(await ed.download(version.path)).toEqual(BYTES)
    await ada.remove(version.path)
    // The empty list also shows that the refused uploads left nothing behind.
    expect(server.files(BOOK)).toEqual([])
  })

  test('an editor gives an author’s book to that author only', async () => {
    const { ada, ed } = await sharedBook(start())
    await expect(ed.addSentBook(givenRow(BOOK, ED))).rejects.toThrow('That is you.')
    // Ed is only the book's editor and Ada is its owner, but neither can pass it on to Bea this
    // way.
    for (const giver of [ed, ada])
      await expect(giver.addSentBook(givenRow(BOOK, BEA))).rejects.toThrow(
        'The server did not allow sending this book.',
      )
    const back = givenRow(BOOK, ADA)
    await ed.addSentBook(back)
    // Nothing changes hands when the book is already the addressee's, hence `mine`.
    expect(await ada.acceptSentBook(back.id)).toBe('mine')
  })

  test.each(['registered', 'unknown'])(
    'taking a hand-over of a book that is %s makes it the addressee’s',
    async (was) => {
      const { ada, ed, bea } = await sharedBook(start())
      const book = randomUUID()
      if (was === 'registered') await ed.ensureBook(book, 'Gift', 'Anon')
      // The same book is offered to two people, so that one can take it before the other tries.
      const [toBea, toAda] = [givenRow(book, BEA), givenRow(book, ADA)]
      await ed.upload(toBea.path, BYTES, 'application/zip')
      await ed.addSentBook(toBea)
      await ed.addSentBook(toAda)
      // Ada has an offer of this book herself, but the one to Bea stays hidden from her.
      expect(await ada.sentBook(toBea.id)).toBeNull()
      await expect(ada.download(toBea.path)).rejects.toThrow()
      await expect(ada.acceptSentBook(toBea.id)).rejects.toThrow('This book was not sent to you.')

      expect(await bea.sentBook(toBea.id)).toEqual({
        bookId: book,
        path: toBea.path,
        title: 'Gift',
        toEmail: BEA,
        from: (await ed.me())?.id,
      })
      expect(await bea.download(toBea.path)).toEqual(BYTES)
      // The first call makes the book hers, and the second finds it so. Accepting twice is
      // therefore harmless.
      expect([await bea.acceptSentBook(toBea.id), await bea.acceptSentBook(toBea.id)]).toEqual(['new', 'mine'])
      // The giver stays on as a confirmed editor, also where the server had not known the book
      // before.
      expect(await states(bea, book)).toEqual([`${BEA} author confirmed`, `${ED} editor confirmed`])
      expect((await bea.dashboard()).sentBooks).toMatchObject([
        {
          id: toBea.id,
          bookId: book,
          author: 'Anon',
          from: 'Ed',
          toEmail: BEA,
          openedAt: expect.any(Number),
          mine: false,
        },
      ])
      // The giver sees both offers, the accepted one and the one still open.
      expect((await ed.dashboard()).sentBooks).toMatchObject(Array(2).fill({ fromEmail: ED, mine: true }))
      // Bea owns the book by now, so the second offer can no longer be taken.
      await expect(ada.acceptSentBook(toAda.id)).rejects.toThrow('This book belongs to someone else on the server.')
    },
  )

  test('signed out, there are no books and nothing can be registered', async () => {
    const { api, host } = await start().signIn(ADA)
    await api.accountSignOut()
    // The backend is fetched after signing out, so it belongs to a host without an account.
    const nobody = await inExchange(host, ({ backend }) => backend)
    expect(await nobody.me()).toBeNull()
    expect(await nobody.dashboard()).toEqual({ books: [], at: expect.any(Number) })
    await expect(nobody.ensureBook(BOOK, 'Tides', '')).rejects.toThrow(SIGN_IN_FIRST)
  })
})

test('the substitute loses none of the changes that are made at the same time', async () => {
  const { ada, ed } = await sharedBook(substituteServer())
  // The six calls start before any is awaited. A store that read and wrote its record without
  // queueing would lose some of them.
  await Promise.all([ada, ed, ada, ed, ada, ed].map((backend) => backend.ensureBook(randomUUID(), 'Another', '')))
  // Each registers three books and also sees the shared one: 3 + 1 = 4.
  expect([(await ada.dashboard()).books.length, (await ed.dashboard()).books.length]).toEqual([4, 4])
})

describe('the hosted backend', () => {
  // A known kind of failure gets a sentence of its own. An empty, vague or raw message is not
  // shown, but replaced by a general one that names the action.
  test.each([
    [
      'permission denied for table',
      'The server did not allow inviting this editor. If you were just invited, sign out and in again.',
    ],
    ['Payload too large', 'This book is larger than the 50 MB the server takes for one file'],
    ['getaddrinfo ENOTFOUND', UNREACHABLE],
    ['', 'Could not finish inviting this editor.'],
    ['Internal', 'Could not finish inviting this editor.'],
    ['{"statusCode":"500"}', 'Could not finish inviting this editor.'],
  ])('puts “%s” into a sentence', async (message, sentence) => {
    const server = stubServer()
    const ada = await signIn(server, ADA)
    server.backend.failNext('/invite_editor', 400, message)
    await expect(ada.invite(BOOK, ED)).rejects.toThrow(sentence)
  })

  test('is asked again with a new token where the old one has run out by its clock alone', async () => {
    const server = stubServer()
    const { ada, ed } = await sharedBook(server)
    const row = versionRow(1)
    // The requests cover an upload, a new row, three reads at once and a download. The order
    // matters, since the last needs the file of the first.
    for (const request of [
      () => ada.upload(row.path, BYTES, 'application/zip'),
      () => ada.addHandoff(row),
      () => Promise.all([ada.dashboard(), ada.people(BOOK), ada.lastVersion(BOOK)]),
      () => ed.download(row.path),
    ]) {
      // The tokens run out before each request, so each has to recover by itself.
      server.backend.auth.runTokensOut()
      await request()
    }
    expect(await ed.download(row.path)).toEqual(BYTES)
  })

  test('takes a gateway’s page, or a file that breaks off, for an outage', async () => {
    const server = stubServer()
    const { ada } = await sharedBook(server)
    // This page has no HTML content type, so the status has to give it away.
    server.backend.answerNext('/book_people', () => new Response('<h1>Bad Gateway</h1>', { status: 502 }))
    await expect(ada.people(BOOK)).rejects.toThrow(UNREACHABLE)
    // The response arrives with status 200 and fails only when its body is read, so a check of the
    // status would miss it.
    const brokenOff = new ReadableStream({ pull: (stream) => stream.error(new TypeError('terminated')) })
    server.backend.answerNext('.kvbook', () => new Response(brokenOff))
    await expect(ada.download(versionRow(1).path)).rejects.toThrow(UNREACHABLE)
  })

  // By status alone, 200 would pass for success and 403 for a refusal by the server. The HTML
  // content type has to outweigh both.
  test.each([200, 403, 522])('takes a web page that comes with status %i for an outage', async (status) => {
    const server = stubServer()
    const { ada } = await sharedBook(server)
    // A function, because the body of a response can be read only once and two requests need one.
    const page = () => new Response('<h1>Sign in to the network</h1>', { status, headers: HTML })
    for (const [path, ask] of [
      ['/invite_editor', () => ada.invite(BOOK, BEA)],
      ['.kvbook', () => ada.download(versionRow(1).path)],
    ] as const) {
      server.backend.answerNext(path, page)
      await expect(ask()).rejects.toThrow(UNREACHABLE)
    }
  })

  test('takes a connection that has gone dead for an outage, and does not wait for it again', async () => {
    const server = stubServer()
    const { api } = await server.signIn(ADA)
    // Set after the sign-in, so that only the waiting below runs on the controlled clock.
    fastForwardTimers()
    const [held, before] = [server.backend.hold('/books'), server.backend.calls('/books').length]
    const loading = api.exchangeDashboard()
    // The request has to be under way before the clock moves, or its time limit might not be
    // running yet.
    await held.arrived
    // The expectation is attached before the time runs out, so the rejection does not go
    // unhandled.
    await Promise.all([expect(loading).rejects.toThrow(UNREACHABLE), vi.advanceTimersByTimeAsync(30_000)])
    // Exactly one more call than before: a request that ran out of time is not repeated.
    expect(server.backend.calls('/books')).toHaveLength(before + 1)
  })

  test('reads old stages, lists the newest book first, and does without the lists that fail', async () => {
    const server = stubServer()
    const { ada } = await sharedBook(server)
    await ada.ensureBook(randomUUID(), 'Second', '')
    await ada.invite(BOOK, 'new@books.example')
    server.record.books[0]!.stage = 'proof_ready'
    // `constructor` is also a property that plain objects inherit, so a careless lookup in a table
    // of stages would find a function. It has to read as `writing`.
    server.record.books[1]!.stage = 'constructor'
    // Without this procedure the request for invitations fails, and the dashboard must still
    // arrive, with an empty list.
    delete server.backend.procedures.my_review_invites
    server.backend.failNext('/book_editors', 400, 'down')
    expect(await ada.dashboard()).toMatchObject({
      books: [{ stage: 'writing' }, { stage: 'proof_submitted' }],
      invites: [],
    })
    // The owner is cut off. An invitation without an account has an empty id, is pending and
    // carries no state, unlike the confirmed editor above it.
    expect((await ada.people(BOOK)).slice(1)).toEqual([
      { id: expect.any(String), name: '', email: ED, role: 'editor', pending: false, state: 'confirmed' },
      { id: '', name: '', email: 'new@books.example', role: 'editor', pending: true, since: expect.any(Number) },
    ])
  })
})
