// One set of cases for both servers. The hosted one is the real client and cleaners, on the stub.

import { describe, expect, test } from 'vitest'
import {
  AUTHOR,
  checkInText,
  DESIGNER,
  EDITOR,
  HOUSE_ID,
  listedBook,
  MANAGER,
  newBook,
  PROOFREADER,
  PUBLISHER,
  seedHouse,
  stubbedHouse,
  type TestHouse,
} from '../../../test/support/house'
import { COVER_WAITS_SAID } from '../../shared/house/refusals'
import { type BookRole, cleanPlan, type HousePart } from '../../shared/house/vocabulary'
import { cleanReview, type Review } from '../../shared/reviews/review'
import { type HouseBackend, type NewSend, type NewSuggestion, partPath, picturePath, sendPath } from './backend'

/**
 * Someone with an account but no place on the staffed books, for the cases where a caller has no
 * role at all.
 */
const STRANGER = 'sam@elsewhere.example'
/**
 * A well-formed id that names no book and no recorded send, so a call with it fails on the lookup
 * and not on the form of the id.
 */
const UNKNOWN = '00000000-0000-4000-8000-000000000000'
/**
 * Has the form that picture names take: 64 hexadecimal digits and an extension. A short name such
 * as `a.png` is refused in the upload cases.
 */
const PICTURE = `${'a'.repeat(64)}.png`
/**
 * The version of each part right after import. A send has to name versions that exist: with `look`
 * at 2 instead of 1 it is refused.
 */
const FIRST_VERSIONS = { text: 1, look: 1, cover: 1, details: 1 }
/**
 * Matches a time in milliseconds within a minute of now, read when the comparison runs. Null
 * counts as 0 in the subtraction and so fails, which means that `TIME` also proves that a time was
 * set.
 */
const TIME = expect.toSatisfy((time: number) => Math.abs(Date.now() - time) < 60_000)

/**
 * `find` and `replace` are equal, so this edit leaves the text as it was and carries just its
 * reason. That makes it a Note, which people who may not change the text can still send.
 */
const REMARK = { page: 'One', find: 'tide', replace: 'tide', reason: 'Which?', comment: true }
const REMARKS = cleanReview({ format: 1, edits: [REMARK] })
/**
 * One Note and one real replacement, counted later as `remarks: 1` and `changes: 1`. Both reviews
 * go through `cleanReview` here so that they can be compared whole with what comes back.
 */
const CHANGES = cleanReview({ format: 1, edits: [REMARK, { page: 'One', find: 'ebb', replace: 'flood' }] })

/**
 * A valid send unless `details` overrides something, since it is spread last. The pack has to be
 * uploaded under `sendPath(bookId, id)` before this is passed to `sendToAuthor`.
 */
function newSend(id: string, bookId: string, details: Partial<NewSend> = {}): NewSend {
  return { id, bookId, how: 'built_in', parts: FIRST_VERSIONS, note: '', review: null, ...details }
}

/**
 * A suggestion based on version 1 and tied to no send. `fromRole` is the role that the sender
 * claims, which has to be one they hold on the book.
 */
function returned(
  bookId: string,
  fromRole: BookRole,
  review: Review,
  details: Partial<NewSuggestion> = {},
): NewSuggestion {
  return { bookId, fromRole, basedOn: 1, sendId: null, letter: '', details: null, review, ...details }
}

/**
 * The content is the path itself, so a later download can be checked against its own path. With
 * `fine` left false, a second upload to the same path is refused.
 */
const put = (backend: HouseBackend, path: string, fine = false) =>
  backend.upload(path, Buffer.from(path), 'application/zip', fine)

/** A book with the editor, the proofreader (who suggests) and the designer on it. */
async function staffedBook(house: TestHouse, options?: Parameters<typeof listedBook>[1]) {
  // The manager's assignments run one after another because `people` is expected to list the staff
  // in this order.
  const [book, manager] = [await listedBook(house, options), house.as(MANAGER)]
  // The last argument is `direct`. With true the editor may check the text out; the proofreader,
  // with false, may not and has to suggest. For the designer false takes nothing away: look and
  // cover can still be checked out.
  await manager.assign(book, house.idOf(EDITOR), 'developmental_editor', true)
  await manager.assign(book, house.idOf(PROOFREADER), 'proofreader', false)
  await manager.assign(book, house.idOf(DESIGNER), 'graphic_designer', false)
  return {
    book,
    manager,
    editor: house.as(EDITOR),
    proofreader: house.as(PROOFREADER),
    designer: house.as(DESIGNER),
    author: house.as(AUTHOR),
    stranger: house.as(STRANGER),
    // Reads the record as the given person, because addresses, requests and `myRequest` differ
    // with who asks. It works for people on the staff of the book: the author gets an empty list,
    // and the lookup would then throw.
    async recordOf(email: string, part: HousePart) {
      const records = await house.as(email).records(HOUSE_ID)
      return records!.find(({ id }) => id === book)!.parts.find((record) => record.part === part)!
    },
  }
}

/**
 * The attempts are functions, so that none of them starts before the state has been noted down.
 */
type Refused = [sentence: string, ...attempts: (() => Promise<unknown>)[]]

async function expectRefusals(house: TestHouse, cases: Refused[]): Promise<void> {
  // One snapshot serves all attempts, since none of them may change anything.
  const before = house.stateText()
  for (const [sentence, ...attempts] of cases)
    for (const attempt of attempts) {
      // A refusal becomes its message. An attempt that goes through gives its own result instead,
      // which is not the sentence, so it fails here too. The source text of the attempt is the
      // label, as many attempts share one sentence.
      expect(await attempt().catch((failure: Error) => failure.message), String(attempt)).toBe(sentence)
      // Compared after each attempt and not once at the end, so that a change is pinned to the
      // call that made it.
      expect(house.stateText(), String(attempt)).toBe(before)
    }
}

// The name fills the title and the function builds a fresh house for each test, so no state passes
// from one test to the next.
describe.each([
  ['development', seedHouse],
  ['hosted', stubbedHouse],
])('the %s server', (_, makeHouse) => {
  test('an invitation adds its roles once, and support alone lists no house', async () => {
    // The editor already holds `proofreader` and is invited as that again. The designer holds
    // nothing but `support`.
    const house = makeHouse({
      team: { [EDITOR]: ['support', 'proofreader'], [DESIGNER]: ['support'] },
      invited: { [EDITOR]: ['proofreader', 'developmental_editor'], [DESIGNER]: ['graphic_designer'] },
    })
    const [editor, designer] = [house.as(EDITOR), house.as(DESIGNER)]
    const roles = ['proofreader', 'developmental_editor']
    expect(await editor.me()).toEqual({ id: house.idOf(EDITOR), email: EDITOR })
    expect(await editor.invitations()).toEqual([{ house: HOUSE_ID, name: 'Gull Books', roles }])
    // The answer gives the roles of the invitation, including the one held before. The team list
    // further down shows `proofreader` once: support and proofreader, joined with proofreader and
    // developmental editor, make three roles.
    expect(await editor.answerInvitation(HOUSE_ID, true)).toEqual(roles)
    // `support` is left out of the roles here, though the team list does show it.
    expect(await editor.myHouses()).toEqual([{ id: HOUSE_ID, name: 'Gull Books', roles, owner: false }])
    // A no adds no role and also removes the invitation. With `support` as the only role left, the
    // designer has no house to list.
    expect(await designer.answerInvitation(HOUSE_ID, false)).toEqual([])
    expect([await designer.invitations(), await designer.myHouses()]).toEqual([[], []])
    expect(await editor.team(HOUSE_ID)).toEqual([
      { userId: house.idOf(EDITOR), name: 'eli', email: EDITOR, roles: ['support', ...roles], waiting: false },
      { userId: house.idOf(DESIGNER), name: 'dan', email: DESIGNER, roles: ['support'], waiting: false },
    ])
  })

  test('each person sees of a book what their role shows', async () => {
    const house = makeHouse()
    // The address comes in with spaces and capitals and is expected back as `AUTHOR`. It has to be
    // brought into one form before it is matched with an account, or the author would not find her
    // book.
    const { book, manager, editor, author, stranger } = await staffedBook(house, { authorEmail: ' Ada@Books.example ' })
    await manager.setAuthorMode(book, 'notes')
    // `proof_ready` is outside the `BookStage` type, hence the cast, but it is accepted and reads
    // back as `proof_submitted`. A name that is not known at all, such as `pulped`, is refused.
    await manager.setStage(book, 'proof_ready' as never)
    expect(await author.books()).toEqual([
      {
        id: book,
        title: 'Low Water',
        author: 'Ada Marsh',
        stage: 'proof_submitted',
        authorMode: 'notes',
        authorEmail: AUTHOR,
        importedAt: TIME,
        myRoles: ['author'],
        house: HOUSE_ID,
        houseName: 'Gull Books',
        handedBackAt: null,
        receivedAt: null,
      },
    ])
    // The publisher was not assigned to the book and still gets it as a project manager.
    expect(await house.as(PUBLISHER).books()).toMatchObject([{ myRoles: ['project_manager'] }])

    const emails = async (who: HouseBackend) => (await who.people(book)).map(({ email }) => email)
    // A manager sees all addresses. The editor sees the author's and their own, and gets an empty
    // string for colleagues. The author sees no staff at all.
    expect(await emails(manager)).toEqual([AUTHOR, EDITOR, PROOFREADER, DESIGNER])
    expect(await emails(editor)).toEqual([AUTHOR, EDITOR, '', ''])
    expect(await author.people(book)).toEqual([
      { userId: house.idOf(AUTHOR), name: 'Ada Marsh', email: AUTHOR, role: 'author', proofDirect: false },
    ])
    // The parts come in the order text, look, cover, details. A developmental editor may edit the
    // first and the last.
    expect((await editor.state(book)).map(({ mayEdit }) => mayEdit)).toEqual([true, false, false, true])
    // A read without the right to it gives an empty list and not a failure, and so does one for a
    // book that does not exist.
    const hidden = [author.state(book), author.versions(book, 'text'), author.records(HOUSE_ID), manager.state(UNKNOWN)]
    expect(await Promise.all([...hidden, stranger.books(), stranger.people(book)])).toEqual([[], [], [], [], [], []])
    // The path has to come from the editor, since the author's own `state` is empty. Knowing a
    // path is not enough to download it.
    await expect(author.download((await editor.state(book))[0]!.versionPath)).rejects.toThrow()
  })

  test('a check-in makes the next version, also of a part that was locked meanwhile', async () => {
    const house = makeHouse()
    const { book, manager, editor } = await staffedBook(house)
    // The id returned here is needed three times: it shows up as `myCheckout`, it names the
    // uploaded part file, and it is what `checkIn` takes.
    const checkout = await editor.checkOut(book, 'text')
    const held = { heldBy: house.idOf(EDITOR), heldByName: 'eli', heldSince: TIME }
    expect((await editor.state(book))[0]).toMatchObject({ ...held, myCheckout: checkout })
    expect((await manager.state(book))[0]).toMatchObject({ ...held, myCheckout: null })

    const [path, picture] = [partPath(book, 'text', checkout), picturePath(book, PICTURE)]
    // The lock comes after the checkout. It stops new checkouts but does not end the one under
    // way, so the check-in still makes version 2.
    await manager.lockPart(book, 'text', true)
    await Promise.all([put(editor, path), put(editor, picture)])
    // The file is already there, and with `true` that is no failure. The new bytes are dropped:
    // the download further down still gives the first ones.
    await editor.upload(picture, Buffer.from('other bytes'), 'application/octet-stream', true)
    // The title and author are passed with the text on purpose. They count on a check-in of the
    // details alone, so the book is still called `Low Water` afterwards.
    expect(await editor.checkIn(checkout, 'Tighter', [picture], 'Not a Title', 'Nobody')).toBe(2)
    // Works for a version that this person checked in. For version 1, which the manager saved, the
    // same call is refused.
    await editor.versionWithAi(book, 'text', 2)

    // `heldBy` is null again because the check-in also ended the checkout.
    const saved = { version: 2, versionPath: path, versionFiles: [picture], versionAt: TIME, heldBy: null }
    expect((await manager.state(book))[0]).toMatchObject({ ...saved, versionBy: expect.stringMatching(/^eli/) })
    expect(await manager.versions(book, 'text')).toMatchObject([
      { version: 2, path, files: [picture], by: expect.stringMatching(/^eli/), at: TIME, note: 'Tighter' },
      { version: 1 },
    ])
    expect(String(await manager.download(picture))).toBe(picture)
    expect(await manager.books()).toMatchObject([{ title: 'Low Water' }])

    const details = await editor.checkOut(book, 'details')
    await put(editor, partPath(book, 'details', details))
    // On the details the title renames the book. The author is left out of this call, and that
    // empties it: `Ada Marsh` becomes an empty string.
    await editor.checkIn(details, '', [], 'High Water')
    expect(await manager.books()).toMatchObject([{ title: 'High Water', author: '' }])
  })

  test('of several who check a part out at once, one gets it', async () => {
    const house = makeHouse()
    const { book } = await staffedBook(house)
    // `map` starts all three calls before any is awaited, so they compete for the part. Awaiting
    // them one by one would not test this.
    const tries = [MANAGER, PUBLISHER, EDITOR].map((email) => house.as(email).checkOut(book, 'text'))
    // `Promise.all` would stop at the first refusal, while here all three results are needed.
    const ends = await Promise.allSettled(tries)
    // Sorted because it does not matter who wins, just that one does.
    expect(ends.map(({ status }) => status).sort()).toEqual(['fulfilled', 'rejected', 'rejected'])
  })

  test('whoever loses the right to a part loses its checkout, and can find out', async () => {
    const house = makeHouse()
    const { book, manager, editor, proofreader, designer } = await staffedBook(house)
    // Assigning someone again in the same role changes `direct`. With true the proofreader may now
    // check the text out.
    await manager.assign(book, house.idOf(PROOFREADER), 'proofreader', true)
    const checkout = await proofreader.checkOut(book, 'text')
    // Turning `direct` off takes that right away and ends the open checkout with it. It is
    // reported as `taken_back` with an empty `byName`, unlike a direct `takeBack`, which gives the
    // manager's name.
    await manager.assign(book, house.idOf(PROOFREADER), 'proofreader', false)
    expect(await proofreader.endedSince(0)).toEqual([
      { checkout, bookId: book, title: 'Low Water', part: 'text', how: 'taken_back', byName: '', at: TIME },
    ])

    await designer.checkOut(book, 'look')
    await designer.checkOut(book, 'cover')
    // Ends the checkout of the look alone. The cover is still the designer's, and its checkout is
    // not among those that ended.
    await manager.unassignPart(book, house.idOf(DESIGNER), 'graphic_designer', 'look')
    expect(await designer.endedSince(0)).toMatchObject([{ part: 'look' }])
    // The cover was the last part left, so the designer is no longer on the book.
    await manager.unassignPart(book, house.idOf(DESIGNER), 'graphic_designer', 'cover')
    expect(await designer.books()).toEqual([])

    // Letting go oneself is not reported. Three checkouts of the editor end in these lines, and
    // `endedSince` tells of two: the one taken back by maya, then the one lost with the role.
    await editor.letGo(await editor.checkOut(book, 'details'))
    await editor.checkOut(book, 'text')
    await manager.takeBack(book, 'text')
    await editor.checkOut(book, 'text')
    await manager.unassign(book, house.idOf(EDITOR), 'developmental_editor')
    expect((await editor.endedSince(0)).map(({ byName }) => byName)).toEqual(['maya', ''])
    // The time is a lower limit, so one that lies ahead leaves nothing to report.
    expect(await editor.endedSince(Date.now() + 1000)).toEqual([])
  })

  test('a book is planned part by part, and the log tells of every change', async () => {
    const house = makeHouse()
    const [book, manager, designer] = [await listedBook(house), house.as(MANAGER), house.as(DESIGNER)]
    // Without an address it is the house's own book, which gives `own: true`. It was added last
    // and comes first in the records.
    const newer = await listedBook(house, { authorEmail: '' })
    // `direct` is passed as true but recorded as false in the log and the record: it has no effect
    // for a graphic designer.
    await manager.assignPart(book, house.idOf(DESIGNER), 'graphic_designer', 'cover', true)
    await manager.planPart(book, 'cover', cleanPlan({ due: '2020-03-05', needs: 'A spine' }))
    // The same past date as for the cover, but with the status `done`. A finished part is not
    // late, while the cover, at `ready`, is.
    await manager.planPart(book, 'text', cleanPlan({ due: '2020-03-05', status: 'done' }))
    await manager.lockPart(book, 'cover', true)
    // Locking a locked part changes nothing, so the log has one `lock` entry for the two calls.
    await manager.lockPart(book, 'cover', true)
    await manager.setStage(book, 'proof_submitted')
    // The stage and the plan are set before this. In the refusal cases the same call, on a book
    // without them, gives `COVER_WAITS_SAID`.
    await designer.partStatus(book, 'cover', 'ready')

    const records = await manager.records(HOUSE_ID)
    expect(records).toMatchObject([
      { id: newer, own: true },
      { id: book, title: 'Low Water', author: 'Ada Marsh', stage: 'proof_submitted', house: HOUSE_ID, own: false },
    ])
    expect(records![1]!.parts).toMatchObject([
      { part: 'text', version: 1, savedBy: 'maya', savedAt: TIME, status: 'done', late: false },
      { part: 'look', assignees: [], status: 'not_started', due: null },
      {
        assignees: [{ id: house.idOf(DESIGNER), name: 'dan', role: 'graphic_designer', direct: false }],
        ...{ locked: true, status: 'ready', due: '2020-03-05', late: true, needs: 'A spine' },
      },
      { part: 'details' },
    ])

    // An empty `due` clears the date to null. The status and the needs are not in this plan and
    // stay as they were.
    await manager.planPart(book, 'cover', cleanPlan({ due: '' }))
    const log = await manager.manageLog(book)
    // Newest first, so it reads backwards through the calls above: the cleared date, status,
    // stage, lock, the plans for text and cover, and the assignment.
    expect(log!.map(({ action }) => action).join(' ')).toBe('plan status stage lock plan plan assign_part')
    expect(log![0]).toEqual({
      ...{ at: TIME, part: 'cover', action: 'plan', by: 'maya', person: '' },
      was: { status: 'ready', due: '2020-03-05', needs: 'A spine' },
      now: { status: 'ready', due: null, needs: 'A spine' },
    })
    expect(log!.at(-1)).toMatchObject({ person: 'dan', now: { role: 'graphic_designer', direct: false } })

    await manager.assignPart(book, house.idOf(DESIGNER), 'graphic_designer', 'look', false)
    // The cover is still locked here and `mayEdit` is true for it. The flag tells what the role
    // allows, not whether a checkout would succeed now.
    expect((await designer.state(book)).map(({ mayEdit }) => mayEdit)).toEqual([false, true, true, false])
  })

  test('a request for a part goes to its holder, and the answer back to whoever asked', async () => {
    const house = makeHouse()
    const { book, manager, editor, recordOf } = await staffedBook(house)
    await editor.checkOut(book, 'text')
    await manager.requestAccess(book, 'text')
    // Asking again while a request is open adds no second one: the holder sees a single request.
    await manager.requestAccess(book, 'text')

    const { requests } = await recordOf(EDITOR, 'text')
    // The holder learns the name of whoever asks but gets an empty address.
    expect(requests).toMatchObject([{ by: 'maya', byEmail: '', at: TIME, answered: false }])
    const holder = { editingBy: 'eli', editingById: house.idOf(EDITOR), editingSince: TIME, requests: [] }
    expect(await recordOf(MANAGER, 'text')).toMatchObject({ ...holder, editingByEmail: EDITOR })
    // Someone who neither holds the part nor asked for it sees who is editing, without the address
    // and without word of the request.
    expect(await recordOf(DESIGNER, 'text')).toMatchObject({ ...holder, editingByEmail: '', myRequest: null })

    // The message is trimmed before it is kept. The request stays open after the answer, so
    // `closedAt` is still null.
    await editor.answerRequest(requests[0]!.id, 'message', ' By noon ')
    const answered = { at: TIME, answered: true, answer: 'message', note: 'By noon', answeredAt: TIME }
    expect((await recordOf(MANAGER, 'text')).myRequest).toEqual({ ...answered, closedAt: null })
    // The check-in closes the request because the part is free again. The answer and its note are
    // kept.
    await checkInText(editor, book, 'text')
    expect((await recordOf(MANAGER, 'text')).myRequest).toEqual({ ...answered, closedAt: TIME })
  })

  test('AI needs the author’s agreement and an open book; the author also needs a manager’s yes', async () => {
    const house = makeHouse()
    const { book, manager, editor, author } = await staffedBook(house)
    // Gives two flags in the order editor, author.
    const allowed = () => Promise.all([editor, author].map(async (who) => (await who.aiOf(book))!.allowed))
    await author.aiRequest(book)
    // Read as the manager, since the author's own view leaves `requests` empty and has no id to
    // answer.
    const { id } = (await manager.aiOf(book))!.requests[0]!
    expect(await allowed()).toEqual([false, false])
    // The author's agreement alone opens AI to the editor. The author also needs a yes to her
    // request, and it is declined in the next line, which gives true and false.
    await manager.aiAuthorOk(book, true)
    await manager.aiAnswer(id, 'declined')
    expect(await allowed()).toEqual([true, false])

    // Asking after a no reopens the same request with its answer cleared, so the `id` read before
    // still works and the list ends with one entry.
    await author.aiRequest(book)
    expect(await author.aiOf(book)).toMatchObject({ myRequest: { at: TIME, answer: null }, requests: [], pm: false })
    await manager.aiAnswer(id, 'allowed')
    // Asking again after a yes must not reset it: the answer is still `allowed`.
    await author.aiRequest(book)
    expect(await allowed()).toEqual([true, true])
    expect(await manager.aiOf(book)).toEqual({
      ...{ allowed: true, automatic: true, closed: false, outsideAuthor: true, pm: true, myRequest: null },
      ...{ authorOk: true, authorOkAt: TIME, authorOkBy: 'maya' },
      requests: [{ id, by: 'ada', byEmail: AUTHOR, at: TIME, answer: 'allowed', answeredAt: TIME }],
    })

    await manager.archive(book, true)
    expect(await allowed()).toEqual([false, false])
    // Restoring brings the permissions back without anyone answering again, so archiving suspends
    // them and does not delete them.
    await manager.archive(book, false)
    expect(await allowed()).toEqual([true, true])
    // Without the agreement the yes to the author is not enough either.
    await manager.aiAuthorOk(book, false)
    expect(await allowed()).toEqual([false, false])

    const own = await listedBook(house, { authorEmail: '' })
    expect(await manager.aiOf(own)).toMatchObject({ allowed: true, outsideAuthor: false })
    // The book was open to AI while it had no author. Once it has one, her agreement is needed,
    // and none has been given yet.
    await manager.setAuthor(own, AUTHOR, 'notes')
    expect(await manager.aiOf(own)).toMatchObject({ allowed: false, outsideAuthor: true })
  })

  test('a version goes to the author, and suggestions come back to the managers', async () => {
    const house = makeHouse()
    const { book, manager, proofreader, author, stranger } = await staffedBook(house)
    const [first, second] = [crypto.randomUUID(), crypto.randomUUID()]
    // The packs have to be on the server before `sendToAuthor`. Until that call the author cannot
    // download them, though they are there.
    await Promise.all([first, second].map((send) => put(manager, sendPath(book, send))))
    await expect(author.download(sendPath(book, first))).rejects.toThrow()
    // This send has a review too, but goes out as `built_in`. `sendReview` therefore gives null
    // for it, and the changes just for the one sent as suggestions.
    await manager.sendToAuthor(newSend(first, book, { review: CHANGES }))
    await manager.sendToAuthor(newSend(second, book, { how: 'suggestions', review: CHANGES, note: 'Have a look' }))
    // One of the two sends is opened, which leaves `unopenedSends: 1` for the managers.
    await author.markSendOpened(first)

    const sent = { bookId: book, parts: FIRST_VERSIONS, sentAt: TIME }
    expect(await author.sends(book)).toEqual([
      { ...sent, id: second, how: 'suggestions', path: sendPath(book, second), note: 'Have a look', openedAt: null },
      { ...sent, id: first, how: 'built_in', path: sendPath(book, first), note: '', openedAt: TIME },
    ])
    expect(String(await author.download(sendPath(book, first)))).toBe(sendPath(book, first))
    const reviews = [second, first, UNKNOWN].map((send) => author.sendReview(send))
    // An unknown send and a send to someone else give the same null, so the answer does not tell
    // whether a send exists.
    expect(await Promise.all([...reviews, stranger.sendReview(second)])).toEqual([CHANGES, null, null, null])

    // The author's mode was not set to `notes` here, so real changes and a new title are accepted.
    // In that mode both are refused.
    const hers = await author.suggest(
      returned(book, 'author', CHANGES, { details: { title: 'Ebb' }, letter: 'Dear all', sendId: second }),
    )
    const staffs = await proofreader.suggest(returned(book, 'proofreader', REMARKS))
    // What the author returns and what the staff suggest are counted apart, one of each.
    expect(await manager.waiting()).toEqual([{ bookId: book, suggestions: 1, authorReturns: 1, unopenedSends: 1 }])
    // Deciding takes the suggestion out of the waiting count but not out of the list.
    await manager.decide(hers, 'worked_through')
    expect(await manager.waiting()).toMatchObject([{ suggestions: 1, authorReturns: 0 }])
    expect(await manager.suggestion(hers)).toEqual({
      review: CHANGES,
      s: {
        ...{ id: hers, bookId: book, fromName: 'ada', fromRole: 'author', basedOn: 1, sendId: second, sentAt: TIME },
        ...{ changes: 1, remarks: 1, letter: 'Dear all', details: { title: 'Ebb' }, decision: 'worked_through' },
      },
    })
    expect(await manager.suggestions(book)).toMatchObject([{ id: staffs }, { id: hers }])
    // The proofreader sees just their own suggestion. The author's gives null, and there is
    // nothing waiting for someone who is not a manager.
    expect(await proofreader.suggestions(book)).toMatchObject([{ id: staffs }])
    expect([await proofreader.suggestion(hers), await proofreader.waiting()]).toEqual([null, []])
  })

  test('the author of a book handed back fetches its newest versions, once she has taken it in', async () => {
    const house = makeHouse()
    const { book, editor, author } = await staffedBook(house)
    await editor.checkOut(book, 'text')
    await checkInText(editor, book, 'text', 'The last word')
    const [newest, older] = await editor.versions(book, 'text')
    // `HouseBackend` has no call that hands a book back, so the state is set directly.
    house.changeBook(book, { handedBack: Date.now() })

    const [handed] = await author.handBacks()
    expect(handed).toMatchObject({ bookId: book, author: 'Ada Marsh', houseName: 'Gull Books', receivedAt: null })
    // The empty objects match any part; they are there because the lengths have to agree.
    expect(handed!.parts).toMatchObject([{ part: 'text', version: 2, path: newest!.path }, {}, {}, {}])
    // Seeing the path in the hand-back is not enough. The download opens when the author confirms
    // that she received the book, and then for the newest version alone.
    await expect(author.download(newest!.path)).rejects.toThrow()
    await author.handBackReceived(book)
    expect(String(await author.download(newest!.path))).toBe('The last word')
    await expect(author.download(older!.path)).rejects.toThrow()
    expect(await author.books()).toMatchObject([{ handedBackAt: TIME, receivedAt: TIME }])
    expect(await editor.handBacks()).toEqual([])
  })

  describe('a refusal gives its sentence and changes nothing', () => {
    test('for whoever lacks the role', async () => {
      const house = makeHouse()
      const { book, manager, editor, proofreader, designer, author, stranger } = await staffedBook(house)
      // `as const` keeps the role as its literal type. As a plain string it would not fit
      // `StaffRole`.
      const [eli, role] = [house.idOf(EDITOR), 'developmental_editor'] as const
      // Needed for the Notes cases at the end, where a changed text or title has to be refused.
      await manager.setAuthorMode(book, 'notes')
      await author.aiRequest(book)
      const request = (await manager.aiOf(book))!.requests[0]!.id
      // The request and the suggestion have to exist before the snapshot, so that answering them
      // fails for want of the role and not because there is nothing to answer.
      const suggestion = await author.suggest(returned(book, 'author', REMARKS))
      // Some attempts also have bad input, such as `no address` from the editor: the role is
      // checked first, and its sentence wins. An import without a house goes to the default one,
      // where this manager has no such role.
      await expectRefusals(house, [
        [
          'Only a project manager can import a manuscript into the house.',
          () => editor.importBook(newBook(UNKNOWN)),
          () => manager.importBook(newBook(UNKNOWN, { house: undefined })),
        ],
        [
          'Only a project manager can choose who works on a house book.',
          () => editor.assign(book, eli, role, false),
          () => editor.unassign(book, eli, role),
          () => editor.assignPart(book, eli, role, 'text', false),
          () => editor.unassignPart(book, eli, role, 'text'),
        ],
        ['Only a project manager can change this.', () => author.setAuthorMode(book, 'suggest')],
        ['Only a project manager gives a house book an author.', () => editor.setAuthor(book, 'no address', 'notes')],
        ['Only a project manager can say where a house book stands.', () => author.setStage(book, 'published')],
        ['Only a project manager locks or unlocks a part.', () => editor.lockPart(book, 'text', true)],
        ['Only a project manager plans a part.', () => editor.planPart(book, 'text', cleanPlan({}))],
        ['Only a project manager reads what was done to a house book.', () => editor.manageLog(book)],
        ['Only a project manager archives or restores a house book.', () => editor.archive(book, true)],
        ['Only a project manager can take a part back.', () => editor.takeBack(book, 'text')],
        ['Only a project manager of this book answers that.', () => author.aiAnswer(request, 'allowed')],
        ['Only a project manager of this book says that.', () => author.aiAuthorOk(book, true)],
        ['Only a project manager decides on a suggestion.', () => author.decide(suggestion, 'set_aside')],
        ['Only a project manager sends a house book to its author.', () => editor.sendToAuthor(newSend(UNKNOWN, book))],
        [
          'Only someone put on that part, or a project manager, says where it stands.',
          () => editor.partStatus(book, 'cover', 'done'),
        ],
        [COVER_WAITS_SAID, () => designer.partStatus(book, 'cover', 'ready')],
        [
          'Your role on this book does not change that part.',
          () => proofreader.checkOut(book, 'text'),
          () => author.checkOut(book, 'text'),
          () => designer.requestAccess(book, 'text'),
          () => manager.checkOut(UNKNOWN, 'text'),
        ],
        ['That is not a version you checked in.', () => editor.versionWithAi(book, 'text', 1)],
        ['You are not on this book.', () => stranger.aiOf(book), () => stranger.aiRequest(book)],
        ['Your role on this book already lets your AI work on it.', () => editor.aiRequest(book)],
        ['You are not on this book as that.', () => editor.suggest(returned(book, 'author', REMARKS))],
        [
          'On this book you leave Notes: changes to the text or the details are not sent.',
          () => author.suggest(returned(book, 'author', CHANGES)),
          () => author.suggest(returned(book, 'author', REMARKS, { details: { title: 'Ebb' } })),
        ],
        [
          'A designer leaves Notes on the text: the changes are not sent.',
          () => designer.suggest(returned(book, 'graphic_designer', CHANGES)),
        ],
        ['There is no invitation to answer.', () => stranger.answerInvitation(HOUSE_ID, true)],
        ['No such book was handed back to you.', () => author.handBackReceived(book)],
      ])
    })

    test('for what makes no sense', async () => {
      const house = makeHouse()
      const { book, manager, editor } = await staffedBook(house)
      const own = await listedBook(house, { authorEmail: '' })
      const [eli, send] = [house.idOf(EDITOR), crypto.randomUUID()]
      // Calling this only builds the attempt; the call it returns does the sending. The defaults
      // are good values, so each case spoils one thing.
      const sending =
        (id: string, ofBook = book, look = 1) =>
        () =>
          manager.sendToAuthor(newSend(id, ofBook, { parts: { ...FIRST_VERSIONS, look } }))
      // The pack under `UNKNOWN` is uploaded too. Otherwise the case with version 2 of the look
      // could be refused for the missing file instead.
      await Promise.all([send, UNKNOWN].map((id) => put(manager, sendPath(book, id))))
      // A send that really went out, so that the manager's `markSendOpened` fails because it was
      // sent to someone else.
      await sending(send)()
      await expectRefusals(house, [
        ['The server has this book already.', () => manager.importBook(newBook(book))],
        ["Give the author's email address.", () => manager.setAuthor(own, 'a b@c', 'notes')],
        ['This book has an author already.', () => manager.setAuthor(book, STRANGER, 'notes')],
        ['No such stage.', () => editor.setStage(book, 'pulped' as never)],
        ['They are not on the team as that.', () => manager.assign(book, eli, 'proofreader', false)],
        ['That role does not work on that part.', () => manager.assignPart(book, eli, 'proofreader', 'look', false)],
        ['They are not on that part.', () => manager.unassignPart(book, eli, 'developmental_editor', 'cover')],
        [
          'Unknown status.',
          () => manager.planPart(book, 'text', cleanPlan({ status: 'needs_details' })),
          () => editor.partStatus(book, 'text', 'needs_details'),
        ],
        ['This is the house’s own book: no author’s OK is needed.', () => manager.aiAuthorOk(own, true)],
        ["This is the house's own book: it has no author to send it to. Give it an author first.", sending(send, own)],
        ['The book file has not reached the server yet.', sending(crypto.randomUUID())],
        ['There is no such version of the look.', sending(UNKNOWN, book, 2)],
        ['This was not sent to you.', () => manager.markSendOpened(send)],
      ])
    })

    test('about checkouts and files', async () => {
      const house = makeHouse()
      const { book, manager, editor, designer, recordOf } = await staffedBook(house)
      // Three checkouts of the text by one person: taken back, let go, and still open. Each has to
      // end before the next can begin, and each gives a different sentence on a wrong call.
      const takenBack = await editor.checkOut(book, 'text')
      await manager.takeBack(book, 'text')
      const dropped = await editor.checkOut(book, 'text')
      await editor.letGo(dropped)
      const [text, look] = [await editor.checkOut(book, 'text'), await designer.checkOut(book, 'look')]
      // The text file is there and the look's is not. The designer's check-in therefore fails on
      // the part file, while the editor's gets past that and fails on the picture.
      await put(editor, partPath(book, 'text', text))
      await manager.lockPart(book, 'details', true)
      await manager.requestAccess(book, 'text')
      const request = (await recordOf(EDITOR, 'text')).requests[0]!.id
      // Not uploaded, so the check-in that names it is refused with this path in the sentence.
      const picture = picturePath(book, PICTURE)
      // A part file is accepted from the person whose open checkout it is named after. A checkout
      // that was taken back, someone else's, or an empty id gives no right to upload.
      await expectRefusals(house, [
        ['Someone is editing that part now.', () => manager.checkOut(book, 'text')],
        [
          'That part is locked: a project manager has stopped editing on it for now.',
          () => manager.checkOut(book, 'details'),
        ],
        ['You are not the one editing that part.', () => manager.checkIn(text, '', [])],
        [
          'A project manager took that part back: send your work as a suggestion.',
          () => editor.checkIn(takenBack, '', []),
        ],
        ['Your editing of that part has ended.', () => editor.checkIn(dropped, '', [])],
        ['The part has not reached the server yet.', () => designer.checkIn(look, '', [])],
        [`A picture this part uses has not reached the server: ${picture}`, () => editor.checkIn(text, '', [picture])],
        [
          'You are not editing that part, or your editing of it has ended.',
          () => manager.letGo(text),
          () => editor.letGo(takenBack),
        ],
        ['Nobody is editing that part now.', () => manager.takeBack(book, 'cover')],
        ['Nobody has that part checked out: check it out instead.', () => manager.requestAccess(book, 'cover')],
        ['You have that part checked out.', () => editor.requestAccess(book, 'text')],
        ['Write the message first.', () => editor.answerRequest(request, 'message', '  ')],
        ['A message is at most 500 characters.', () => editor.answerRequest(request, 'denied', 'x'.repeat(501))],
        [
          'That request is not yours to answer, or the part is no longer checked out.',
          () => manager.answerRequest(request, 'denied'),
        ],
        [
          'eli is editing the text: take it back first, so that work not saved is not let go of unseen.',
          () => manager.archive(book, true),
        ],
        ['The resource already exists', () => put(editor, partPath(book, 'text', text))],
        [
          'The server did not allow sending the file. Your role on this book may not include it.',
          () => put(manager, partPath(book, 'look', look)),
          () => put(editor, partPath(book, 'text', takenBack)),
          () => put(editor, partPath(book, 'cover', '')),
          () => put(designer, picture),
          () => put(editor, picturePath(book, 'a.png')),
          () => put(editor, sendPath(book, UNKNOWN)),
          () => put(manager, `${book}/notes/a.txt`),
        ],
      ])
    })

    test.each([
      ['archived', 'This book is archived: it is put away, and kept as it was. A project manager can restore it.'],
      ['handedBack', 'This book was handed back to its author: the house’s copy is closed, and kept as it was.'],
    ])('on a book that is %s', async (how, sentence) => {
      const house = makeHouse()
      const { book, manager, author } = await staffedBook(house)
      // Set after the staffing, because `assign` is itself refused on a closed book.
      house.changeBook(book, { [how]: Date.now() })
      // `archive` with false is left out for an archived book, since restoring it is the one
      // change that has to work there. Checking out gives the sentence about the role in both
      // cases, not the one about the closed book.
      await expectRefusals(house, [
        [
          sentence,
          () => manager.setStage(book, 'published'),
          () => manager.assign(book, house.idOf(PROOFREADER), 'proofreader', true),
          () => manager.assignPart(book, house.idOf(PROOFREADER), 'proofreader', 'text', true),
          () => manager.lockPart(book, 'text', true),
          () => manager.planPart(book, 'text', cleanPlan({})),
          () => manager.partStatus(book, 'text', 'done'),
          () => manager.sendToAuthor(newSend(UNKNOWN, book)),
          () => author.aiRequest(book),
          () => author.suggest(returned(book, 'author', REMARKS)),
          ...(how === 'handedBack' ? [() => manager.archive(book, false)] : []),
        ],
        ['Your role on this book does not change that part.', () => manager.checkOut(book, 'text')],
      ])
      // A closed book stays in the records. The field is named after the case: `archivedAt` or
      // `handedBackAt`.
      expect(await manager.records(HOUSE_ID)).toMatchObject([{ [`${how}At`]: TIME }])
    })
  })
})
