import { expect, test } from 'vitest'
import { fakeApi } from '../../../test/support/fakeApi'
import { pageSettings } from '../../../test/support/fakeBooks'
import { createRootStore } from './createRootStore'

test('what the author changes while the settings are being read stays changed', async () => {
  const main = fakeApi({ getSettings: () => pageSettings({ sidebarVisible: false }), setLayout: () => {} })
  const root = createRootStore(main.api).getState
  const letGo = main.hold('getSettings')
  const reading = root().loadSettings()
  await root().storeLayout({ clubHidden: true })
  letGo()
  await reading
  expect(root().settings).toMatchObject({ clubHidden: true, sidebarVisible: false })
})
