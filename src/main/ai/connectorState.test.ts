/*
 * Each test starts a test host, changes its settings or account, and reads `connector.json` back
 * with `connectorPrefs`, so writer and reader are checked together. Rights come from an account
 * status, so `accountStatus()` runs before the rights are checked. The rights are sealed with the
 * key in `connector-key`, and they count only while file and key match.
 */
import { mkdirSync, readFileSync, rmSync, statSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { writeFiles } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { connectorPrefs } from '../../core/ai/connectorFile'

const PRESS = 'press@saltmarsh.example'
const ANN = 'ann@thorne.example'
const TRANSLATING = { translate: true, translateAi: true, translateMake: true }
const NOTHING = { books: [], editor: false, translate: false, translateAi: false, privatePages: false }

const variables = {
  MRVA_ACCOUNT_FAKE: '1',
  MRVA_ACCOUNT_FAKE_EMAIL: PRESS,
  MRVA_ACCOUNT_FAKE_OTHERS: ANN,
  MRVA_ACCOUNT_FAKE_KINDS: JSON.stringify({ [PRESS]: 'publisher' }),
}

const read = (folder: string, name: string) => readFileSync(join(folder, name), 'utf8')

test('the file follows the settings, without journals, and is not rewritten for other changes', async () => {
  const { host, api, dataFolder } = await testHost()
  await api.accountStatus()
  // The second folder lies under the journals root, so `isJournalFolder` drops it and only Tides
  // reaches `books`.
  const shelf = ['/Books/Tides', join(host.env.journalsRoot, 'Dreams')]
  await host.settings.update({ shelf, aiPrivate: true, aiPerHour: 20 })
  const choices = { books: ['/Books/Tides'], privatePages: true, perHour: 20 }
  expect(await connectorPrefs(dataFolder)).toEqual({ ...choices, ...TRANSLATING, editor: false, houseAi: [] })
  expect(statSync(join(dataFolder, 'connector-key')).mode & 0o777).toBe(0o600)

  const { ino } = statSync(join(dataFolder, 'connector.json'))
  // The theme is not part of the file's text, so the text equals the last one written and the
  // write is skipped. A replaced file would have another inode number.
  await host.settings.update({ theme: 'dark' })
  expect(statSync(join(dataFolder, 'connector.json')).ino).toBe(ino)

  // The view alone lifts the limit, from 20 to 0; the `editor` right also needs an editor's or
  // publisher's account.
  await host.settings.update({ edition: 'editor' })
  expect(await connectorPrefs(dataFolder)).toMatchObject({ perHour: 0, editor: false })
})

test('rights go with the view and the account, and a saved copy of the file does not bring them back', async () => {
  const settings = { accounts: { [PRESS]: { shelf: ['/List'], aiPrivate: true }, [ANN]: { shelf: ['/Tides'] } } }
  const { host, api, dataFolder } = await testHost({ variables, settings })
  const prefs = () => connectorPrefs(dataFolder)
  await api.accountStatus()
  expect(await prefs()).toMatchObject({ books: ['/List'], editor: true, ...TRANSLATING })
  const saved = read(dataFolder, 'connector.json')

  await host.settings.update({ edition: 'author' })
  expect(await prefs()).toMatchObject({ editor: false, ...TRANSLATING })
  // This copy was sealed before the view changed, and that change made a new key. Its rights all
  // lapse, even translating, which the account still has.
  writeFiles(dataFolder, { 'connector.json': saved })
  expect(await prefs()).toMatchObject({ editor: false, translate: false })

  await host.account.switchTo(ANN)
  expect(await prefs()).toMatchObject({ books: ['/Tides'], editor: false, privatePages: false, ...TRANSLATING })
  await host.account.signOut()
  expect(await prefs()).toMatchObject(NOTHING)
})

test('each start replaces the key', async () => {
  const first = await testHost()
  await first.api.accountStatus()
  const key = read(first.dataFolder, 'connector-key')
  // `sealedFor` lives in memory, so a second host on the same home starts without it and makes a
  // new key instead of reading the old one.
  const second = await testHost({ home: first.home })
  await second.api.accountStatus()
  expect(read(second.dataFolder, 'connector-key')).not.toBe(key)
  expect(await connectorPrefs(second.dataFolder)).toMatchObject(TRANSLATING)
})

test('while no key can be made the shelf is still written, and the next change seals again', async () => {
  const { host, api, dataFolder } = await testHost()
  const key = join(dataFolder, 'connector-key')
  rmSync(key, { force: true })
  // A folder in the key's place keeps the key from being read or written.
  mkdirSync(key)
  await api.accountStatus()
  await host.settings.update({ shelf: ['/Tides'] })
  expect(await connectorPrefs(dataFolder)).toMatchObject({ ...NOTHING, books: ['/Tides'] })
  rmSync(key, { recursive: true })
  // The theme changes nothing in the file, but `sealedFor` was never set without a key, so any
  // settings change tries for one again.
  await host.settings.update({ theme: 'dark' })
  expect(await connectorPrefs(dataFolder)).toMatchObject(TRANSLATING)
})
