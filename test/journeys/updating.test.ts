/*
 * Starts the app in a real shell with a scripted updater and checks that restarting into a
 * downloaded update loses no typing. The settings are written before the start, so the app already
 * knows its last folder. The update is reported first, the words are typed next, and the book file
 * is read only after the process has ended.
 */
import { expect, test } from 'vitest'
import { prepareDataFolder } from '../../src/main/shell/prepareDataFolder'
import { startApp } from '../../src/main/startApp'
import { APP_ID, STABLE_FEED } from '../support/bundledHost'
import { realShell } from '../support/realShell'
import { ScriptedUpdater } from '../support/scriptedUpdater'
import { chapterFiles, tempBook } from '../support/tempBook'
import { writeFiles } from '../support/tempFolder'
import { testEnvironment } from '../support/testHost'

test('Restart Now keeps the words that were typed last', async () => {
  const book = await tempBook(chapterFiles('One'))
  const env = testEnvironment({ build: { packaged: true }, appId: APP_ID })
  prepareDataFolder(env)
  writeFiles(env.dataFolder, { 'settings.json': JSON.stringify({ accounts: { local: { lastFolder: book.root } } }) })
  const updater = new ScriptedUpdater('/Applications/Folvane Penmark.app', STABLE_FEED)
  const { shell, drive, exited } = await realShell()
  const host = await startApp({ ...shell, platform: 'mac', updater }, env)
  const { page, frame, closing } = await drive('main')
  // The scripted news is held back until the app has loaded the updater.
  await expect.poll(() => updater.loads).toHaveLength(1)
  updater.report({ kind: 'available', version: '2.0.0' }, { kind: 'downloaded' })

  await page.getByText('text of One').click()
  await frame.keyboard.press('End')
  await frame.keyboard.type(' and the last words')
  host.window.send('onMenu', 'profile')
  // Nothing waits for an autosave between the last key and this click, so the restart itself has
  // to write the words.
  await closing(() => page.getByRole('button', { name: 'Restart Now' }).click())
  await exited
  host.book.set(undefined)
  expect(book.read('Chapters/One.md')).toContain('text of One and the last words')
  expect(updater.afterQuit).toBe(updater.executable)
})
