import { expect, test } from 'vitest'
import { MemoryShell } from '../../../test/support/memoryShell'
import { testHost } from '../../../test/support/testHost'
import { APP_SITE, MAKER_SITE } from '../../shared/shell/site'
import { openInBrowser, openLink } from './links'

test.each([
  ['https://kdp.amazon.com/help', 'opens'],
  ['https://notamazon.com/', 'asks'],
  ['https://amazon.com.evil.example/', 'asks'],
  ['https://amazon.com@evil.example/', 'does nothing'],
  ['http://amazon.com/', 'does nothing'],
  ['mailto:ada@b.example', 'does nothing'],
  ['not an address', 'does nothing'],
])('the link %s %s', async (address, outcome) => {
  const shell = new MemoryShell()
  await openLink(shell, address)
  expect([shell.openedAddresses.length, shell.boxes.length]).toEqual([+(outcome === 'opens'), +(outcome === 'asks')])
})

test("a page's link to a foreign site opens when the author says so", async () => {
  const { shell, window } = await testHost()
  const address = 'https://far.example/'.padEnd(200, 'x')
  shell.boxAnswers.push('Open')
  await window.options.onLink?.(address)
  expect(shell.boxes).toMatchObject([
    { message: 'Open far.example in your browser?', detail: `${address.slice(0, 117)}…` },
  ])
  expect(shell.openedAddresses).toEqual([address])
})

test('a page opens only our own sites without a question', async () => {
  const { api, shell } = await testHost()
  const own = [MAKER_SITE, `${APP_SITE}/help`]
  for (const address of [...own, `${MAKER_SITE}.evil.example`, 'https://amazon.com', [MAKER_SITE]])
    api.openSite(address as string)
  expect([shell.openedAddresses, shell.boxes]).toEqual([own, []])
})

test('other schemes never reach the system', async () => {
  const shell = new MemoryShell()
  expect(await openInBrowser(shell, 'file:///etc/passwd')).toBe('not-opened')
  expect(await openInBrowser(shell, 'HTTPS://far.example')).toBe('opened')
  expect([shell.openedAddresses, shell.boxes]).toEqual([['HTTPS://far.example'], []])
})

test('an address too long for Windows is offered to be copied', async () => {
  const shell = new MemoryShell('windows')
  const address = 'https://far.example/'.padEnd(2082, 'x')
  shell.boxAnswers.push('Copy Link')
  expect(await openInBrowser(shell, address)).toBe('copied')
  expect([shell.boxes[0]?.message, shell.clipboard]).toEqual(['Your web browser did not open.', address])
  expect(await openInBrowser(shell, address.slice(0, -1))).toBe('opened')
})

test('without a mail program, the bare address is offered; the opener never fails', async () => {
  const shell = new MemoryShell()
  shell.openAddress = () => Promise.reject(new Error('No program.'))
  shell.boxAnswers.push('Copy Address', 'OK')
  expect(await openInBrowser(shell, 'mailto:ada%40b.example%0A?subject=Hello')).toBe('copied')
  expect(shell.clipboard).toBe('ada@b.example')
  expect(await openInBrowser(shell, 'mailto:100%')).toBe('not-opened')
  expect(shell.boxes[1]?.detail).toBe('Write to 100% from your email instead. Copy Address puts it on the clipboard.')
  shell.showBox = () => Promise.reject(new Error('No window.'))
  expect(await openInBrowser(shell, 'https://far.example')).toBe('not-opened')
})
