import { mkdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'

test('without accounts, choices land in the slot "local"', async () => {
  const { api, dataFolder } = await testHost()
  await api.setLayout({ edition: 'editor', sidebarWidth: 300 })
  expect(JSON.parse(readFileSync(join(dataFolder, 'settings.json'), 'utf8'))).toEqual({
    sidebarWidth: 300,
    accounts: { local: { edition: 'editor' } },
  })
})

test('no answer tells the page who else uses the computer', async () => {
  const { api } = await testHost({
    settings: { profile: { name: 'Ada' }, profiles: { 'bo@b.c': { name: 'Bo' } }, legacyOwner: 'ada@b.c' },
  })
  const plain = { theme: 'system', customLooks: [], shelf: [] }
  expect(await api.getSettings()).toEqual({ ...plain, sidebarVisible: true })
  expect(await api.setSidebarVisible(false)).toEqual({ ...plain, sidebarVisible: false })
})

test('settings that could not be read are refused, not passed off as the defaults', async () => {
  const dataFolder = tempFolder()
  const path = join(dataFolder, 'settings.json')
  mkdirSync(path)
  const { api } = await testHost({ variables: { MRVA_USER_DATA: dataFolder } })
  await expect(api.getSettings()).rejects.toThrow('could not be read just now')

  rmSync(path, { recursive: true })
  const ownThemes = [{ id: 'own-1', label: 'Poetry' }]
  writeFileSync(path, JSON.stringify({ accounts: { local: { ownThemes } } }))
  expect(await api.getSettings()).toMatchObject({ ownThemes })
})

test.each([
  [{}, { tourSeen: true }, 2],
  [{}, {}, undefined],
  [{ MRVA_TOUR_REAL: '1' }, { tourSeen: true }, undefined],
  [{ MRVA_USER_DATA: '' }, { tourSeen: true }, undefined],
])('the tour in a throwaway folder, with %j and %j', async (variables, settings, tourVersion) => {
  const { api } = await testHost({ variables: { MRVA_USER_DATA: tempFolder(), ...variables }, settings })
  expect((await api.getSettings()).tourVersion).toBe(tourVersion)
})
