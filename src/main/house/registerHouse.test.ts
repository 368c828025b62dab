/*
 * Sends house requests from the computers of several accounts to a test backend, which logs its
 * calls and can be told to fail. The tests cover refused arguments, importing and assigning, the
 * notices that each person sees, and the AI permission as it reaches the connector and the inbox.
 * Within a test the steps build on one another: a checkout, a denial or a failed call sets up what
 * the next lines expect, so their order matters.
 */
import { readdirSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import {
  AUTHOR,
  computerOf,
  EDITOR,
  HOUSE_ID,
  importedBook,
  LOW_WATER,
  MANAGER,
  PUBLISHER,
  seedHouse,
} from '../../../test/support/house'
import { tempBook } from '../../../test/support/tempBook'
import { writeFiles } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { UNREACHABLE } from '../../shared/account/accountError'
import { INBOX } from '../../shared/ai/inbox'
import { NO_HOUSE_ACCESS } from '../../shared/house/access'
import { openProject } from '../book/openBook'

test('bad arguments are refused before the server is asked', async () => {
  const { backend, maya, id } = await importedBook()
  // Each sentence may be just a part of the error's message, since `toThrow` looks for the text
  // within it. Most ids are wrong in one respect only, such as one character short or in capitals,
  // so that the case fails for the reason it names.
  const cases: [channel: string, args: unknown[], sentence: string][] = [
    ['house-open', [id.slice(1)], 'Unknown book.'],
    ['house-book', [HOUSE_ID.toUpperCase()], 'Unknown book.'],
    ['house-open-send', ['../..', id], 'Unknown book.'],
    ['house-check-out', [id, 'spine'], 'Unknown part.'],
    ['house-assign', [id, id, 'author'], 'Unknown role.'],
    ['house-assign', [id, EDITOR, 'proofreader'], 'Unknown person.'],
    ['house-lock-part', [id, 'text', 'true'], 'Say whether to lock it or unlock it.'],
    ['house-archive', [id], 'Say whether to archive it or restore it.'],
    ['house-set-stage', [id, 'accepted'], 'That is not a stage a book can be at.'],
    ['house-set-author', [id, ''], 'Give the author’s email address'],
    ['house-import', ['ada', 'notes', HOUSE_ID], 'Give the author’s email address'],
    ['house-import', ['', 'notes', HOUSE_ID], 'Only a book of your own'],
    ['house-part-status', [id, 'text', 'great'], 'Unknown status.'],
    ['house-answer-request', [id, 'message', ' \n'], 'Write the message first.'],
    ['house-ai-answer', [id, 'maybe', id], 'Unknown answer.'],
    ['house-answer-invite', ['', true], 'There is no invitation to answer.'],
  ]
  // The import has already filled the log, so it is emptied here for the last check to speak of
  // these cases alone.
  backend.log.length = 0
  for (const [channel, args, sentence] of cases)
    await expect(maya.window.transport.request(channel, args), channel).rejects.toThrow(sentence)
  expect(backend.log).toEqual([])
})

test('on the development server, a shelved book is imported and people are assigned by their address', async () => {
  const [house, own] = [seedHouse(), await tempBook(LOW_WATER)]
  const { api, host } = await testHost({ variables: house.variablesFor(MANAGER) })
  await api.accountStatus()
  await openProject(host, own.root)
  await api.closeBook()
  // A random id has the right form, so this refusal comes from looking the house up and not from
  // the check of its spelling.
  await expect(api.houseImport('', 'suggest', crypto.randomUUID(), own.root)).rejects.toThrow('not on that publishing')
  // The address has a space in front and capitals in it, yet the book is expected to carry
  // `AUTHOR`, so this also covers the tidying of what was typed.
  const id = (await api.houseImport(' ADA@books.example', 'notes', HOUSE_ID, own.root)).house!.bookId
  await api.houseAssignPart(id, EDITOR, 'developmental_editor', 'details', false)
  expect((await api.houseBooks()).books).toMatchObject([{ authorEmail: AUTHOR, authorMode: 'notes' }])
  await expect(api.housePartStatus(id, 'details', 'done')).rejects.toThrow('No author; No description; No category.')
})

test('what waits for me, who holds a part, and what became of a request', async () => {
  const { house, maya, id } = await importedBook()
  const [eli, petra, ada] = await Promise.all([
    computerOf(house, EDITOR),
    computerOf(house, PUBLISHER),
    computerOf(house, AUTHOR),
  ])
  // Both helpers look through Eli's computer unless they are given another.
  const notices = async ({ api } = eli) => (await api.houseWaitingForMe()).map(({ said }) => said)
  const myWork = async ({ api } = eli) => (await api.houseRecords(HOUSE_ID))![0]!.mine

  // A date long past keeps `late` true whenever the test runs.
  await maya.api.housePlanPart(id, 'details', { due: '2020-01-02' })
  expect(await eli.api.houseWaitingForMe()).toMatchObject([
    { houseName: 'Gull Books', work: 'Developmental editor: Text, Details', due: '2020-01-02', late: true },
  ])
  await eli.api.houseCheckOut(id, 'text')
  expect(await notices()).toEqual([])
  // The same account on a second computer: the holder must read “elsewhere” there, which shows
  // that the account alone does not decide it.
  const elsewhere = await computerOf(house, EDITOR)
  const holders = await Promise.all([eli, elsewhere, maya].map(async (who) => (await myWork(who)).access[0]?.holder))
  expect(holders).toEqual(['here', 'elsewhere', 'other'])

  for (const { api } of [maya, petra]) await api.houseRequestAccess(id, 'text')
  // Two people asked for the same part, and one notice must name both.
  expect(await notices()).toEqual([expect.stringMatching(/. and .+ ask you to check in the Text of “Low Water”\.$/)])
  for (const request of (await myWork()).access[0]!.requests)
    await eli.api.houseAnswerRequest(request.id, 'denied', 'No')
  expect([await notices(), await notices(maya)]).toEqual([
    [],
    [`${EDITOR} denied your request: “No” (the Text of “Low Water”)`],
  ])
  await eli.open().houseCheckIn('text', '')
  expect(await notices(maya)).toEqual(['The Text of “Low Water” is free to check out.'])
  // Nothing but the time of the newest version changes, so it is this time that makes the notice
  // go away.
  house.state.versions.at(-1)!.at += 6000
  expect(await notices(maya)).toEqual([])

  // The author belongs to no house, and hears of this one only through the book written for it.
  expect(await ada.api.houseAccess()).toMatchObject({ houses: [], authorOf: [{ name: 'Gull Books', books: 1 }] })
  await ada.api.accountSignOut()
  expect(await ada.api.houseAccess()).toEqual(NO_HOUSE_ACCESS)
})

test('the connector reaches a copy while the house allows it, whatever the network does', async () => {
  const { backend, maya, id } = await importedBook()
  // Reads the file anew at each call, so every check sees what the connector would find at that
  // moment.
  const reachable = () => JSON.parse(readFileSync(join(maya.dataFolder, 'connector.json'), 'utf8')).houseAi
  await maya.api.houseAiAuthorOk(id, true)
  expect(reachable()).toEqual([maya.folder()])
  // The call fails before it reaches the backend, which counts as unreachable: the copy must stay
  // open to the connector. The refusal further down is a real answer and must close it.
  backend.failCall(1, 'before')
  await expect(maya.api.houseAiOf(id)).rejects.toThrow(UNREACHABLE)
  expect(reachable()).toEqual([maya.folder()])
  backend.failNext('house_ai_of', 400, 'You are not on this book.')
  await expect(maya.api.houseAiOf(id)).rejects.toThrow('You are not on this book.')
  // With no copy left, the entry is absent from the file and not an empty list.
  expect(reachable()).toBeUndefined()
})

test('offline, an AI app’s work waits in the inbox; then it changes only the details that it names', async () => {
  const { backend, house, maya, id } = await importedBook()
  // The permission is given past Maya's computer, which therefore has no note of it and must ask
  // the backend when the first file arrives.
  await house.as(MANAGER).aiAuthorOk(id, true)
  await maya.api.houseCheckOut(id, 'details')
  const inbox = join(maya.folder(), INBOX)
  const suggest = (name: string, fields: object) =>
    writeFiles(inbox, { [name]: JSON.stringify({ format: 'folvane.details/1', from: 'Claude', fields }) })

  const broken = backend.failCall(1, 'before', ({ path }) => path.endsWith('house_ai_of'))
  suggest('1.kvdetails', { tagline: 'Mud' })
  // The second file must not be written until the failure has struck; otherwise the first would
  // not be known to have waited offline.
  await expect.poll(() => broken.call).toBeDefined()
  suggest('2.kvdetails', { audience: 'All' })
  await expect.poll(() => readdirSync(inbox)).toEqual(['opened'])
  // Neither file names the author, who must therefore be unchanged, and the second file must not
  // undo the tagline of the first.
  expect(maya.host.book.current().meta).toMatchObject({ author: 'Ada Marsh', tagline: 'Mud', audience: 'All' })
  // The failed call is one of the two. A single answer after it does for both files, as the cache
  // of one minute allows.
  expect(backend.calls('house_ai_of')).toHaveLength(2)
})
