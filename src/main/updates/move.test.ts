import { join } from 'node:path'
import { expect, test } from 'vitest'
import { bundledHost } from '../../../test/support/bundledHost'
import { tempFolder } from '../../../test/support/tempFolder'

const bundle = '/Volumes/Folvane/Folvane Penmark.app'
const EXECUTABLE = 'Applications/Folvane Penmark.app/Contents/MacOS/Folvane Penmark'

test('asks at the start even without a feed, and Not Now moves nothing', async () => {
  const { api, shell, updater, logged } = await bundledHost({ bundle, feed: 'https://elsewhere.example' })
  await expect
    .poll(logged)
    .toEqual([
      'info updating off: no-feed (feed https://elsewhere.example, app app.folvane.penmark)',
      `warn running from disk-image (${bundle}): an update cannot go in from here; the line offers Move to Applications`,
      `info asked to move (${bundle}): Not Now`,
    ])
  expect(shell.boxes).toMatchObject([
    { message: 'Folvane is running from its disk image.', buttons: ['Move to Applications', 'Not Now'] },
  ])
  expect(await api.updatesState()).toEqual({ can: false, auto: true, phase: 'off', from: 'disk-image' })
  expect(updater.moves).toBe(0)
})

test('moves when the author says so, and opens again from there', async () => {
  const { shell, updater } = await bundledHost({
    bundle,
    script: (_, shell) => shell.boxAnswers.push('Move to Applications'),
  })
  await expect.poll(() => shell.ended).toBe(true)
  expect(updater).toMatchObject({ moves: 1, copies: [], afterQuit: `/${EXECUTABLE}` })
})

test('says why it was not moved, and tries again when asked', async () => {
  const { api, shell, updater } = await bundledHost({
    bundle,
    script(updater, shell) {
      updater.answerMove = async () => false
      shell.boxAnswers.push('Move to Applications')
    },
  })
  await expect
    .poll(() => shell.boxes[1])
    .toEqual({ kind: 'warning', message: 'Folvane was not moved (the password was not given).', buttons: ['OK'] })
  updater.answerMove = () => Promise.reject(new Error('no space'))
  expect(await api.updatesMove()).toBe(
    'Folvane could not be moved: no space. Drag it into Applications in the Finder instead.',
  )
  expect(updater.afterQuit).toBeUndefined()
})

test('without the right to /Applications it copies itself home, once, and still lets the page save', async () => {
  const home = tempFolder({ 'Applications/Folvane Penmark.app/older': '' })
  const destination = join(home, 'Applications/Folvane Penmark.app')
  const { api, shell, updater, window } = await bundledHost({ bundle, home })
  updater.applicationsWritable = false
  api.setDirty(true)
  expect(await Promise.all([api.updatesMove(), api.updatesMove()])).toEqual([null, null])
  await expect.poll(() => window.events('flush-and-close')).not.toEqual([])
  expect(shell).toMatchObject({ trashed: [destination], ended: false })
  api.closeReady(true)
  await expect.poll(() => shell.ended).toBe(true)
  expect(updater).toMatchObject({ moves: 0, copies: [{ bundle, destination }], afterQuit: join(home, EXECUTABLE) })
})
