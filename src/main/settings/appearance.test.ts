import { expect, test } from 'vitest'
import { testHost } from '../../../test/support/testHost'

test('theme and text size reach the window and the menu, and survive a reload and a restart', async () => {
  const { api, window, shell, home } = await testHost()
  await api.setTheme('dark')
  expect(await api.setTextSize(1.5)).toBe(1.5)
  expect([window.events('theme'), window.events('text-size')]).toEqual([['dark'], [1.5]])
  shell.chooseMenuItem('Reload')
  await expect.poll(() => [window.loads, window.zoom]).toEqual([2, 1.5])

  for (const run of [{ shell, window }, await testHost({ home })]) {
    expect(run.shell.themeSource).toBe('dark')
    expect(run.window).toMatchObject({ zoom: 1.5, leastSize: { width: 1140, height: 750 } })
    expect(['Dark', 'Light', 'Extra Large (150%)'].map((name) => run.shell.menuItem(name)?.checked)).toEqual([
      true,
      false,
      true,
    ])
  }
})

test('an unknown theme or size is the usual one', async () => {
  const { api, host, shell } = await testHost({ settings: { theme: 'dark', textSize: 1.3 } })
  await api.setTheme('sepia' as never)
  expect(await api.setTextSize(1.2)).toBe(1)
  expect(shell.themeSource).toBe('system')
  expect(await host.settings.get()).not.toHaveProperty('textSize')
})

test('a window grows on the side that is too small, but not beyond the screen', async () => {
  const { api, window } = await testHost()
  window.screen = { width: 1280.7, height: 800 }
  window.bounds = { width: 900, height: 820 }
  await api.setTextSize(1.75)
  expect(window).toMatchObject({ leastSize: { width: 1280, height: 800 }, bounds: { width: 1280, height: 820 } })
})

test('a window that cannot be measured still takes the size', async () => {
  const { api, window } = await testHost()
  window.workArea = () => Promise.reject(new Error('No display.'))
  expect([await api.setTextSize(1.15), window.zoom]).toEqual([1.15, 1.15])
})
