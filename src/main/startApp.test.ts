import { expect, test } from 'vitest'
import { testHost } from '../../test/support/testHost'
import { PROOF_CHANNELS } from '../shared/channels/proofWindow'
import { makeChannels } from './channels'

test('starts with one loaded window, its menu and no accounts', async () => {
  const { shell, window, api } = await testHost()
  expect(shell.windows).toHaveLength(1)
  expect(window).toMatchObject({
    title: 'Folvane Penmark',
    loads: 1,
    shown: 'focused',
    bounds: { width: 1360, height: 860 },
  })
  expect(shell.menuItem('New Book…')).toBeDefined()
  expect(await api.accountStatus()).toEqual({ on: false, signedIn: false, email: '', kind: 'author' })
})

test('refuses a request that nothing answers with one sentence', async () => {
  const { window } = await testHost()
  await expect(window.transport.request('constructor', [])).rejects.toThrow('There is no such request.')
})

test('a window does not open while one of its requests or messages has no handler', () => {
  const { on, assertAllHandled } = makeChannels(PROOF_CHANNELS)
  on('printReady', () => {})
  expect(assertAllHandled).toThrow(/^Nothing handles printSavePdf, (?!.*printReady).*printExit/)
})
