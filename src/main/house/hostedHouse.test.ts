/*
 * Runs the hosted house against a stubbed server and checks what the app makes of its answers.
 * Some tests change the stub first: they delete procedures to imitate an older server, queue a
 * single failing answer, or switch it offline. Others feed raw rows straight to the cleaning
 * functions. Together they pin down three outcomes that callers tell apart: a missing procedure, a
 * refusal in words, and a server that cannot be reached.
 */
import { expect, test } from 'vitest'
import { failure } from '../../../test/support/backend/call'
import { onlineHost } from '../../../test/support/backend/onlineHost'
import { AUTHOR, EDITOR, HOUSE_ID, listedBook, MANAGER, newBook, stubbedHouse } from '../../../test/support/house'
import { testHost } from '../../../test/support/testHost'
import { UNREACHABLE, Unreachable } from '../../shared/account/accountError'
import { HOUSE_OWN_NOT_YET, PLANS_NOT_YET } from '../../shared/house/refusals'
import { cleanPlan } from '../../shared/house/vocabulary'
import { sendPath } from './backend'
import {
  cleanHandBacks,
  cleanHouseAi,
  cleanLog,
  cleanMemberships,
  cleanPartStates,
  cleanRecords,
  cleanSends,
  cleanSuggestions,
  cleanVersions,
} from './hostedRecords'
import { houseBackend } from './house'

const BOOK = '0a1b2c3d-0000-4000-8000-000000000001'
const NOON = '2026-03-05T12:00:00Z'

// One backend object serves the whole test, while the account changes underneath it. The same book
// comes back with another role after the second sign-in, so nothing about the account may be kept
// between calls.
test('every call goes out as the account that is signed in then', async () => {
  const house = stubbedHouse()
  await listedBook(house)
  const { host, api, signIn } = await onlineHost({ backend: house.backend })
  const backend = houseBackend(host)
  expect(await backend.me()).toBeNull()
  await signIn(MANAGER)
  expect(await backend.books()).toMatchObject([{ myRoles: ['project_manager'] }])
  await api.accountSignOut()
  await signIn(AUTHOR)
  expect(await backend.books()).toMatchObject([{ myRoles: ['author'] }])
  // With the server offline `me` still answers, because id and email come from the account status
  // and not from a request.
  house.backend.offline = true
  expect(await backend.me()).toEqual({ id: house.idOf(AUTHOR), email: AUTHOR })
})

test('without accounts every operation says so', async () => {
  // The methods are taken off the object and called bare here, so none of them may rely on `this`.
  const backend = houseBackend((await testHost()).host)
  for (const asked of [backend.me, backend.waiting, backend.books])
    await expect(asked()).rejects.toThrow('Accounts are not switched on in this copy of the app.')
})

test('a server with one house has the default house, and is never sent another', async () => {
  const { backend, as } = stubbedHouse({}, { [MANAGER]: ['project_manager'] })
  delete backend.procedures.my_houses
  // Takes the optional `house` out of the arguments that the stub lists for these procedures, as
  // on a server that knows a single house.
  for (const name of ['house_import', 'house_team', 'house_records'])
    backend.procedures[name]!.args = backend.procedures[name]!.args!.filter((arg) => arg !== 'house?')
  const manager = as(MANAGER)
  // Without `my_houses` the list is built from the account's roles. The manager has one, so there
  // is one house with an empty id; the editor has none, so the list is empty.
  expect(await manager.myHouses()).toEqual([{ id: '', name: 'Pellow Press', roles: ['project_manager'], owner: true }])
  expect(await as(EDITOR).myHouses()).toEqual([])
  await manager.importBook(newBook(BOOK, { author: 'Ada', authorEmail: AUTHOR, house: '' }))
  expect(await manager.team('')).toMatchObject([{ email: MANAGER }])
  expect(await manager.records('')).toMatchObject([{ id: BOOK, house: '' }])
})

// With no procedure left, each read has a fallback: lists come back empty, and the three that can
// say "not known here" give null. Changes have no fallback and must refuse in words, or the user
// would believe that they were saved.
test('an older server lacks procedures, and still serves', async () => {
  const { backend, as } = stubbedHouse()
  for (const name of Object.keys(backend.procedures)) delete backend.procedures[name]
  const old = as(MANAGER)
  const lists = [old.handBacks(), old.books(), old.myHouses(), old.invitations(), old.waiting(), old.endedSince(0)]
  expect(await Promise.all(lists)).toEqual([[], [], [], [], [], []])
  expect(await Promise.all([old.aiOf(BOOK), old.records(HOUSE_ID), old.manageLog(BOOK)])).toEqual([null, null, null])
  for (const planning of [
    () => old.assignPart(BOOK, BOOK, 'proofreader', 'text', false),
    () => old.unassignPart(BOOK, BOOK, 'proofreader', 'text'),
    () => old.lockPart(BOOK, 'text', true),
    () => old.planPart(BOOK, 'text', cleanPlan({})),
    () => old.partStatus(BOOK, 'text', 'done'),
    () => old.archive(BOOK, true),
  ])
    await expect(planning()).rejects.toThrow(PLANS_NOT_YET)
  await expect(old.setAuthor(BOOK, AUTHOR, 'notes')).rejects.toThrow(HOUSE_OWN_NOT_YET)

  // Here the procedure answers, but rejects a book without an author's address. That database
  // message too must become the sentence about older servers.
  backend.failNext('house_import', 400, 'null value in column "author_email" of relation "house_books"')
  await expect(old.importBook(newBook(BOOK, { house: undefined }))).rejects.toThrow(HOUSE_OWN_NOT_YET)
  expect(backend.calls('house_import')[0]!.body).toMatchObject({ author_addr: null })
})

// The first two rows guard the detection of old servers. Words that sound like a missing function
// do not count without the right code, so the sentence passes through unchanged. The right code
// does not count either when the function named is not one of the planning ones:
// `my_house_records_2` contains `house_records`, but not as a whole word. Both must end as errors,
// not as the null that `records` gives for an old server.
test.each([
  ['P0001', 'Could not find the function house_records', 'Could not find the function house_records'],
  ['42883', 'function my_house_records_2 does not exist', 'Could not finish reading the house’s books.'],
  [
    '42501',
    'permission denied for table',
    'The server did not allow reading the house’s books. Your role on this book may not include it.',
  ],
  ['', 'Payload Too Large', 'A file of this book is larger than the 50 MB the server takes for one file.'],
  ['P0001', ' someone has that part checked out', 'Someone is editing that part now.'],
  ['', 'Too many requests', 'Too many tries in a short time. Wait a minute, then ask for a new code.'],
  ['', '', 'Could not finish reading the house’s books.'],
])('the error %s "%s" becomes a sentence', async (code, message, sentence) => {
  const { backend, as } = stubbedHouse()
  backend.answerNext('house_records', () => failure(400, message, { code }))
  const failed = await as(MANAGER)
    .records()
    .catch((failure) => failure)
  expect(failed.message).toBe(sentence)
  // A server that answered with an error was reached, so callers must not treat it as being
  // offline.
  expect(failed).not.toBeInstanceOf(Unreachable)
})

// Callers treat the `Unreachable` class differently from a refusal, so both the sentence and the
// class are checked.
test('a server that cannot be asked is told apart from one that says no', async () => {
  const house = stubbedHouse()
  const { backend } = house
  const [book, manager] = [await listedBook(house), house.as(MANAGER)]
  const path = sendPath(book, BOOK)
  const expectUnreachable = async (asking: Promise<unknown>) => {
    await expect(asking).rejects.toThrow(UNREACHABLE)
    await expect(asking).rejects.toBeInstanceOf(Unreachable)
  }

  backend.answerNext('house_ai_of', () => new Response('<h1>Bad Gateway</h1>', { status: 502 }))
  await expectUnreachable(manager.aiOf(book))
  // This answer starts well and breaks while its body is read, so a download can fail after a good
  // status.
  const brokenOff = new ReadableStream({ pull: (stream) => stream.error(new TypeError('terminated')) })
  backend.answerNext('.kvbook', () => new Response(brokenOff))
  await expectUnreachable(manager.download(path))

  backend.offline = true
  // All of these get the book as argument, though `myHouses` and `books` take none and ignore it.
  for (const ask of [manager.aiOf, manager.state, manager.sends, manager.suggestion, manager.myHouses, manager.books])
    await expectUnreachable(ask(book))
  await expectUnreachable(manager.upload(path, Buffer.from('x'), 'application/zip', true))
  await expectUnreachable(manager.download(path))
  // These two ask quietly: offline they give an empty list and zero instead of failing.
  expect([await manager.endedSince(0), await manager.claimMyBooks()]).toEqual([[], 0])
})

// Rows are cleaned one field at a time: a bad value falls back to a default, and a row goes only
// when something it cannot do without is missing or unknown.
test('odd rows become defaults, or are dropped', () => {
  const assignees = [
    { id: 'a', role: 'proofreader', name: ' \n' },
    { id: 'b', role: 'graphic_designer' },
  ]
  // Each field is wrong in its own way: 2.7 is cut to version 2, 30 February is no date and
  // becomes null, and the unknown status becomes `not_started`. The blank name gets a placeholder,
  // while the designer is dropped from the text part, and so is the request that has only an id.
  const text = { part: 'text', version: 2.7, due: '2026-02-30', status: 'lost', assignees, requests: [{ id: 'x' }] }
  const rows = [
    null,
    { book: { id: 'x' } },
    { book: { id: BOOK.toUpperCase() }, parts: [text, { ...text, version: 9 }] },
  ]
  // All four parts come back although only the text was sent; the others start at version 0.
  expect(cleanRecords(rows).map(({ parts }) => parts)).toMatchObject([
    [
      { version: 2, due: null, status: 'not_started', requests: [], assignees: [{ id: 'a', name: 'No name yet' }] },
      ...['look', 'cover', 'details'].map((part) => ({ part, version: 0, myRequest: null })),
    ],
  ])
  const log = [
    { at: NOON, action: 'burn' },
    { action: 'lock' },
    { at: NOON, action: 'plan', was: { person: 'p', a: 1 } },
  ]
  // The unknown action and the entry without a time are gone. Of the one that is left, `person` is
  // taken out of `was`, and the absent `now` becomes an empty record.
  expect(cleanLog(log).map(({ was, now }) => [was, now])).toEqual([[{ a: 1 }, {}]])
  // A part at version 0 has nothing saved yet, so it is left out of a handed-back book.
  const parts = [{ part: 'text', version: 0, path: 'p' }]
  expect(cleanHandBacks([{ book_id: BOOK }, { book_id: BOOK, handed_back_at: NOON, parts }])).toMatchObject([
    { title: 'Untitled', houseName: 'Pellow Press', handedBackAt: Date.parse(NOON), parts: [] },
  ])
  expect(cleanMemberships([{ house: BOOK, roles: ['king'] }, { roles: ['publisher'] }])).toEqual([])
  expect(cleanSends([{ how: '', parts: { text: 2 } }])).toMatchObject([
    { how: 'built_in', parts: { text: 2, look: 0 } },
  ])
  // Only a real `true` allows AI; the text "true" does not.
  expect([cleanHouseAi([]), cleanHouseAi({ allowed: 'true' })?.allowed]).toEqual([null, false])
})

// U+202E makes the text after it run from right to left, so a name that ends in it would reverse
// the words the app puts behind it.
test('no name, title or note of a colleague turns the direction of the words behind it', () => {
  const part = 'text'
  const turned = (...keys: string[]) => Object.fromEntries(keys.map((key) => [key, 'Ada\u202e']))
  const request = { id: BOOK, at: NOON, ...turned('by', 'by_email', 'note') }
  const assignees = [{ id: 'a', role: 'proofreader', ...turned('name') }]
  const record = { part, ...turned('saved_by', 'editing_by', 'needs'), requests: [request], assignees }
  const said = [
    cleanRecords([{ book: { id: BOOK, ...turned('title', 'author') }, parts: [record] }]),
    cleanPartStates([{ part, ...turned('version_by', 'held_by_name') }]),
    cleanHandBacks([{ book_id: BOOK, handed_back_at: NOON, ...turned('title', 'author_name', 'house_name') }]),
    cleanVersions([turned('by_name', 'note')]),
    cleanSends([turned('note')]),
    cleanSuggestions([turned('from_name', 'letter')]),
    cleanHouseAi({ requests: [request], ...turned('author_ok_by') }),
  ].map((answer) => JSON.stringify(answer))
  // `JSON.stringify` leaves this character as it is, so the search would find it. Looking for
  // "Ada" as well shows that the texts were cleaned and not simply dropped.
  expect(said.map((text) => [text.includes('Ada'), text.includes('\u202e')])).toEqual(said.map(() => [true, false]))
})
