/*
 * Runs the development backend against real temporary folders and checks what it answers and what
 * it leaves on the disk. Most tests get a folder from `seedHouse` and act on it through one
 * backend for each account, so what one account writes is what the next one reads. Where the
 * seeded files would not do, a backend is built directly with `fakeHouse` on a folder of its own
 * or with switches.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { EDITOR, HOUSE_ID, listedBook, MANAGER, newBook, seedHouse } from '../../../test/support/house'
import { tempFolder } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { SIGN_IN_FIRST } from '../../shared/account/accountError'
import { HOUSE_OWN_NOT_YET, PLANS_NOT_YET } from '../../shared/house/refusals'
import { fakeHouse } from './developmentHouse'
import { houseBackend } from './house'

const BOOK = '0a1b2c3d-0000-4000-8000-000000000001'

test('the development account gets it, and it follows who is signed in', async () => {
  // The account gets two roles, but `myHouses` is expected to list just `publisher`. The array
  // must match in full, so a `support` role in the answer would fail the test.
  const { variablesFor } = seedHouse({}, { [MANAGER]: ['publisher', 'support'] })
  const { host, api } = await testHost({ variables: variablesFor(MANAGER) })
  const backend = houseBackend(host)
  expect(await backend.myHouses()).toMatchObject([
    { id: '', name: 'Pellow Press', roles: ['publisher'], owner: true },
    { id: HOUSE_ID },
  ])
  await api.accountSignOut()
  // Signed out, these three answer with nothing instead of failing, whereas `books` refuses.
  expect([await backend.me(), await backend.myHouses(), await backend.claimMyBooks()]).toEqual([null, [], 0])
  await expect(backend.books()).rejects.toThrow(SIGN_IN_FIRST)
})

test('reading makes no folder', async () => {
  // The folder is named but not made. A read changes no text, so `run` returns before its `mkdir`.
  const folder = join(tempFolder(), 'server')
  expect(await fakeHouse(folder, () => MANAGER).books()).toEqual([])
  expect(existsSync(folder)).toBe(false)
})

test('no change is lost when many are made at once', async () => {
  const house = seedHouse()
  const ids = Array.from({ length: 12 }, () => crypto.randomUUID())
  // All twelve first attempts may read the same state. Each import must therefore run again on the
  // state read under the lock, or the last writer would drop the other books.
  await Promise.all(ids.map((id) => house.as(MANAGER).importBook(newBook(id))))
  expect((await house.as(MANAGER).books()).map(({ id }) => id).sort()).toEqual(ids.sort())
})

test('an assignment counts for nothing once its role is gone from the team', async () => {
  const house = seedHouse()
  const book = await listedBook(house)
  await house.as(MANAGER).assign(book, EDITOR, 'developmental_editor', false)
  const file = join(house.folder, 'houses.json')
  // The role is edited in `houses.json` alone. The assignment stays stored in the other file, so
  // it has to be left out when it is read.
  writeFileSync(file, readFileSync(file, 'utf8').replace('developmental_editor', 'proofreader'))
  expect(await house.as(EDITOR).books()).toEqual([])
  expect((await house.as(MANAGER).records(HOUSE_ID))![0]!.parts[0]!.assignees).toEqual([])
})

test('what was written by hand is never written over, even when it is wrong', async () => {
  // Without an id this entry is no house to the backend, yet it must still be first in the list
  // after the invitation is answered.
  const half = { name: 'No id yet' }
  const houses = [half, { id: HOUSE_ID, name: 'Gull Books', invited: { [EDITOR]: ['proofreader'] } }]
  const folder = tempFolder({ 'houses.json': JSON.stringify(houses) })
  const editor = fakeHouse(folder, () => EDITOR)
  await editor.answerInvitation(HOUSE_ID, true)
  const stored = JSON.parse(readFileSync(join(folder, 'houses.json'), 'utf8'))
  expect(stored).toMatchObject([half, { team: { [EDITOR]: ['proofreader'] } }])

  writeFileSync(join(folder, 'house-server.json'), '{ "books": [')
  await expect(editor.books()).rejects.toThrow(SyntaxError)
})

test('no path leads out of its folder', async () => {
  const house = seedHouse()
  const [book, manager] = [await listedBook(house), house.as(MANAGER)]
  // Joined to `house-files`, the three steps up would end at `out` in the server's own folder. The
  // listing below would show it there.
  await expect(manager.upload(`${book}/to-author/../../../out`, Buffer.from('x'), '')).rejects.toThrow('did not allow')
  await expect(manager.download(`${book}/files/../../../team.json`)).rejects.toThrow('did not allow')
  expect(readdirSync(house.folder).sort()).toEqual(['house-files', 'house-server.json', 'houses.json', 'team.json'])
})

test('it can act as an older server', async () => {
  const { folder } = seedHouse()
  const switches = { MRVA_HOUSE_FAKE_BEFORE_PLANS: '1', MRVA_HOUSE_FAKE_BEFORE_OWN: '1' }
  const [manager, editor] = [fakeHouse(folder, () => MANAGER, switches), fakeHouse(folder, () => EDITOR, switches)]
  expect([await manager.records(HOUSE_ID), await manager.manageLog(BOOK)]).toEqual([null, null])
  await expect(editor.lockPart(BOOK, 'text', true)).rejects.toThrow(PLANS_NOT_YET)
  await expect(manager.importBook(newBook(BOOK, { authorEmail: ' ' }))).rejects.toThrow(HOUSE_OWN_NOT_YET)
  // The editor meets the ordinary rule about roles, not the answer of an older server.
  await expect(editor.importBook(newBook(BOOK))).rejects.toThrow('Only a project manager')
})
