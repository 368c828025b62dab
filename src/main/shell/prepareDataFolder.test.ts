import * as files from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { type FileTree, tempFolder, writeFiles } from '../../../test/support/tempFolder'
import { type TestLaunch, testEnvironment } from '../../../test/support/testHost'
import { prepareDataFolder } from './prepareDataFolder'

vi.mock('node:fs', { spy: true })

const PACKAGED = { build: { packaged: true } }

function machine(appData: FileTree, launch?: TestLaunch) {
  const env = testEnvironment(launch)
  writeFiles(env.paths.appData, appData)
  return {
    env,
    folders: () => files.readdirSync(env.paths.appData).sort(),
    entries: () => files.readdirSync(env.dataFolder, { recursive: true }).sort(),
    settings: () => files.readFileSync(join(env.dataFolder, 'settings.json'), 'utf8'),
  }
}

test('a development build starts, once, from a copy of the packaged one without its session, caches and locks', () => {
  const names = [
    'settings.json',
    'account.session',
    'account.others',
    'a.kvl-tmp',
    'b/GPUCache/0',
    'b/SingletonLock',
    'b/Prefs',
  ]
  const packaged = Object.fromEntries(names.map((name) => [`Folvane Penmark/${name}`, 'first']))
  const { env, entries, settings } = machine({
    ...packaged,
    'Folvane/settings.json': 'legacy',
    'Folvane Penmark (dev)/own': '',
  })
  prepareDataFolder(env)
  expect(entries()).toEqual(['account.others', 'b', 'b/Prefs', 'own', 'settings.json'])
  writeFiles(env.paths.appData, { 'Folvane Penmark/settings.json': 'second' })
  prepareDataFolder(env)
  expect(settings()).toBe('first')
})

test('the newer legacy folder is taken with its session, and a folder without settings is moved aside', () => {
  const legacy = {
    'Folvane/settings.json': 'newer',
    'Folvane/account.session': '',
    'PellowPressLettrow/settings.json': 'older',
  }
  const { env, entries, settings, folders } = machine({ ...legacy, 'Folvane Penmark/stray': '' }, PACKAGED)
  prepareDataFolder(env)
  expect([entries(), settings()]).toEqual([['account.session', 'settings.json'], 'newer'])
  expect(folders()).toEqual([
    'Folvane',
    'Folvane Penmark',
    expect.stringMatching(/^Folvane Penmark\.unused-\d+$/),
    'PellowPressLettrow',
  ])
})

test.each([
  ['a packaged staging build', () => ({ build: { packaged: true, env: { MRVA_SERVER: 'staging' } } })],
  ['a packaged build that was told a folder', () => ({ ...PACKAGED, variables: { MRVA_USER_DATA: '/unused' } })],
  ['a development build that was told a folder', () => ({ variables: { MRVA_USER_DATA: tempFolder() } })],
])('%s starts empty', (_, launch) => {
  const { env, entries } = machine({ 'Folvane/settings.json': '' }, launch())
  prepareDataFolder(env)
  expect(entries()).toEqual([])
})

test('a copy that breaks off does not count as done', () => {
  const { env, entries, folders } = machine({ 'Folvane/settings.json': '', 'Folvane/fonts/a.otf': '' }, PACKAGED)
  vi.mocked(files.cpSync).mockImplementationOnce((_, to) => {
    writeFiles(String(to), { 'settings.json': '' })
    throw new Error('No space left.')
  })
  expect(() => prepareDataFolder(env)).toThrow('could not be copied')
  expect(folders()).toEqual(['Folvane'])
  prepareDataFolder(env)
  expect(entries()).toEqual(['fonts', 'fonts/a.otf', 'settings.json'])
})

test('of two starts at once, the slower leaves the folder of the other alone', () => {
  const { env, settings, folders } = machine({ 'Folvane/settings.json': 'old' }, PACKAGED)
  vi.mocked(files.cpSync).mockImplementationOnce(() => writeFiles(env.dataFolder, { 'settings.json': 'in use' }))
  prepareDataFolder(env)
  expect(settings()).toBe('in use')
  expect(folders()).toEqual(['Folvane', 'Folvane Penmark'])
})

test('a data folder that cannot be made gets a sentence', () => {
  const { env } = machine({ 'Folvane Penmark': 'a file' }, PACKAGED)
  expect(() => prepareDataFolder(env)).toThrow(`Your settings cannot be kept in ${env.dataFolder}`)
})
