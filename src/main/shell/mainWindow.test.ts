import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { MemoryWindow } from '../../../test/support/memoryShell'
import { testHost } from '../../../test/support/testHost'
import type { ContextMenuRequest } from '../../desktop/port'
import { MANAGES_FLAG } from '../../shared/channels/mainWindow'

test('closing it ends the application, but only after the last choice is stored', async () => {
  const { api, host, window, shell, dataFolder } = await testHost()
  const closed = vi.fn()
  host.window.onClosed(closed)
  await api.setTheme('dark')
  window.close()
  expect([shell.ended, host.window.get(), closed.mock.calls.length]).toEqual([false, undefined, 1])
  await expect.poll(() => shell.ended).toBe(true)
  expect(readFileSync(join(dataFolder, 'settings.json'), 'utf8')).toContain('dark')
})

test('on macOS the application stays, and everyone who wants a window gets the same new one', async () => {
  const { host, window, shell } = await testHost({ platform: 'mac' })
  window.close()
  shell.lifecycle?.onActivate()
  shell.chooseMenuItem('Save')
  await host.window.ensure()
  expect([shell.ended, shell.windows.length]).toEqual([false, 2])
  expect(shell.windows[1]).toMatchObject({ loads: 1, sent: [] })
})

test('a page that stops while it loads leaves the application its window, which offers to load it again', async () => {
  vi.spyOn(console, 'error').mockImplementationOnce(() => {})
  vi.spyOn(MemoryWindow.prototype, 'load').mockRejectedValueOnce(new Error('It stopped.'))
  const { window } = await testHost()
  expect(window).toMatchObject({ shown: 'focused', closed: false })
})

test.each([
  [false, 'unseen', [MANAGES_FLAG]],
  [true, 'focused', []],
])('the development switches when packaged is %s', async (packaged, shown, args) => {
  const { window } = await testHost({ build: { packaged }, variables: { MRVA_QUIET: '1', MRVA_MANAGES_HOUSES: '1' } })
  expect([window.shown, window.options.arguments]).toEqual([shown, args])
})

test('the title names the book and a staging build', async () => {
  const { host, window } = await testHost({ build: { env: { MRVA_SERVER: 'staging' } } })
  host.window.setTitle({ title: 'Salt', folder: '/Salt' })
  expect(window).toMatchObject({ title: 'Salt — Folvane Penmark (staging)', representedFile: '/Salt' })
  host.window.setTitle()
  expect(window).toMatchObject({ title: 'Folvane Penmark (staging)', representedFile: '' })
})

const PLAIN: ContextMenuRequest = { editable: false, selected: false, canCut: false, canCopy: true, canPaste: false }
const CLIPBOARD = ['(cut)', 'copy', '(paste)']
const LEARN = ['separator', 'Learn Spelling', 'separator']

test.each([
  [{}, undefined],
  [{ selected: true }, CLIPBOARD],
  [{ misspelled: { word: 'teh', suggestions: [] } }, ['(No suggestions)', ...LEARN]],
  [
    { editable: true, misspelled: { word: 'teh', suggestions: [...'abcdefghi'] } },
    [...'abcdef', ...LEARN, ...CLIPBOARD],
  ],
])('the context menu of %j', async (place, items) => {
  const { window } = await testHost()
  window.options.onContextMenu?.({ ...PLAIN, ...place })
  const names = window.popUps[0]?.map((item) => {
    if (item === 'separator') return item
    return item.disabled ? `(${item.label ?? item.role})` : (item.label ?? item.role)
  })
  expect(names).toEqual(items)
})

test('a misspelled word can be replaced or learned', async () => {
  const { window } = await testHost()
  for (const choice of ['R&&D', 'Learn Spelling']) {
    window.popUpChoices.push(choice)
    window.options.onContextMenu?.({ ...PLAIN, misspelled: { word: 'RnD', suggestions: ['R&D'] } })
  }
  expect([window.replaced, window.learned]).toEqual([['R&D'], ['RnD']])
})
