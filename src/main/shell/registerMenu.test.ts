import { expect, test } from 'vitest'
import { testHost } from '../../../test/support/testHost'
import type { ProjectRecord } from '../../shared/book/project'

test('an item sends its command to the page, or acts here', async () => {
  const { shell, window } = await testHost()
  for (const name of ['Save', 'eBook ISBN', 'Bigger', 'Light', 'Open Amazon KDP', 'About Folvane Penmark'])
    shell.chooseMenuItem(name)
  expect(window.events('menu')).toEqual(['save', 'insert-field:ebookIsbn'])
  await expect.poll(() => [window.zoom, shell.menuItem('Light')?.checked]).toEqual([1.15, true])
  expect(shell.openedAddresses).toEqual(['https://kdp.amazon.com/bookshelf'])
  expect(shell.about).toMatchObject({
    version: '1.2.3',
    credits: expect.stringMatching(/^Published by Pellow Press · \S+@\S+ · [\w.]+$/),
  })
})

test('a review copy has no output, whatever the page says', async () => {
  const { api, host, shell } = await testHost()
  host.book.set({ folder: '/copy', handoff: {} } as ProjectRecord)
  api.setMenuView({ received: true, noOutput: false })
  await expect.poll(() => shell.menuItem('Print…')?.disabled).toBe(true)
  host.book.set(undefined)
  api.setMenuView({ noOutput: true })
  await expect.poll(() => shell.menuItem('Print…')?.disabled).toBe(false)
})

test('output follows the review copy and the account, though the page tells nothing new', async () => {
  const variables = { MRVA_ACCOUNT_FAKE: '1', MRVA_ACCOUNT_FAKE_EMAIL: 'ada@b.example' }
  const { api, host, shell } = await testHost({ variables })
  const open = (folder: string, email: string) =>
    host.book.set({ folder, handoff: { publishBy: [{ email }] } } as ProjectRecord)
  const printIsOff = () => expect.poll(() => shell.menuItem('Print…')?.disabled)
  await api.accountStatus()

  open('/one', 'bo@b.example')
  api.setMenuView({ received: true })
  await printIsOff().toBe(true)
  open('/two', 'ada@b.example')
  await printIsOff().toBe(false)
  await api.accountSignOut()
  await printIsOff().toBe(true)
})

test('a setting that the menu does not show leaves it alone', async () => {
  const { api, shell } = await testHost()
  const { menus } = shell
  await api.setLayout({ sidebarWidth: 300 })
  expect(shell.menus).toBe(menus)
})
