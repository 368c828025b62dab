/*
 * Checks what the process derives at its start from its build, variables, application id and
 * command line: data folder, edition, accounts, switches and first theme. Most tests pass one
 * changed input to `testEnvironment` and compare the fields that follow from it.
 */
import { join, relative } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../test/support/tempFolder'
import { testEnvironment } from '../../test/support/testHost'
import { otherDataFolders } from '../core/files/dataFolder'
import { developmentOptions, firstTheme } from './environment'

test.each([
  [true, undefined, 'Folvane Penmark'],
  [true, 'staging', 'Folvane Penmark (beta)'],
  [false, 'staging', 'Folvane Penmark (staging)'],
  [false, 'other', 'Folvane Penmark (dev)'],
])('packaged %s on the server %s keeps its data in %s', (packaged, MRVA_SERVER, name) => {
  const { paths, dataFolder } = testEnvironment({ build: { packaged, env: { MRVA_SERVER } } })
  expect(relative(paths.appData, dataFolder)).toBe(name)
  // The folder in use and the other three have to be four different ones, whichever build is
  // running.
  expect(new Set([dataFolder, ...otherDataFolders(paths.appData, 'Folvane Penmark', dataFolder)]).size).toBe(4)
})

test('only a development build takes the switches', () => {
  const variables = { MRVA_USER_DATA: '/data', MRVA_JOURNALS_DIR: '/journals', PATH: '/bin' }
  expect(testEnvironment({ variables })).toMatchObject({ dataFolder: '/data', journalsRoot: '/journals' })
  const packaged = testEnvironment({ variables, build: { packaged: true }, home: '/ada' })
  // The variables were given, but a packaged build drops them, so both folders below fall back to
  // the system's paths.
  expect(packaged.switches).toEqual({})
  expect([packaged.dataFolder, packaged.journalsRoot]).toEqual([
    '/ada/AppData/Folvane Penmark',
    '/ada/Documents/Folvane/Journals',
  ])
})

test.each([
  [undefined, 'penmark', 'Folvane Penmark', false],
  ['typhane', 'typhane', 'Folvane Typhane', true],
])('a packaged build of the edition %s', (MRVA_EDITION, edition, title, managesHouses) => {
  const build = { packaged: true, env: { MRVA_EDITION } }
  // The switch is set in both cases. Only the typhane edition manages houses here, since a
  // packaged build ignores it.
  const env = testEnvironment({ build, variables: { MRVA_MANAGES_HOUSES: '1' } })
  expect(env).toMatchObject({ edition, title, managesHouses, dataFolder: join(env.paths.appData, title) })
})

// Only the application id differs from an ordinary packaged build.
test('the bundle that tests updates has data of its own', () => {
  const { paths, dataFolder } = testEnvironment({ build: { packaged: true }, appId: 'app.folvane.penmark.updatetest' })
  expect(dataFolder).toBe(join(paths.appData, 'Folvane Penmark Update Test'))
})

// One flaw is enough to turn accounts off: a key of the secret kind, or an address with a closing
// slash, a port or capitals.
test.each([
  ['https://abc-1.supabase.co', 'sb_publishable_x', true],
  ['https://abc.supabase.co', 'sb_secret_x', false],
  ['https://abc.supabase.co/', 'sb_publishable_x', false],
  ['https://abc.supabase.co:8', 'sb_publishable_x', false],
  ['https://ABC.supabase.co', 'sb_publishable_x', false],
  [undefined, undefined, false],
])('accounts with the backend %s and the key %s', (MRVA_PRODUCTION_URL, MRVA_PRODUCTION_KEY, on) => {
  expect(testEnvironment({ build: { env: { MRVA_PRODUCTION_URL, MRVA_PRODUCTION_KEY } } }).accountsOn).toBe(on)
})

test('the command line', () => {
  // Both ways of giving a value are covered, after a space and after an equals sign, and an
  // unknown switch is passed over.
  expect(developmentOptions(['--other', '--screenshot', '/a.png', '--debug-port=9222'])).toEqual({
    screenshot: '/a.png',
    debugPort: 9222,
  })
  // Without a value the parser yields `true` instead of a text, which is refused.
  expect(() => developmentOptions(['--screenshot'])).toThrow('Name the file')
  // `Number('many')` is NaN, so it is not a whole number from 1 to 65535.
  expect(() => developmentOptions(['--debug-port', 'many'])).toThrow('Name a port')
})

// An unknown theme, a text that breaks off and a missing file all end at `system`, so the first
// window can open regardless.
test.each([
  ['{ "theme": "dark" }', 'dark'],
  ['{ "theme": "pink" }', 'system'],
  ['{ "theme": "da', 'system'],
  [undefined, 'system'],
])('the first window with the settings %s', (text, theme) => {
  const dataFolder = tempFolder(text === undefined ? {} : { 'settings.json': text })
  expect(firstTheme({ ...testEnvironment(), dataFolder })).toBe(theme)
})
