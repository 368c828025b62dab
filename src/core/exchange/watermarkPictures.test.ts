/*
 * Prunes one temporary folder of watermark pictures three times, passing a later time instead of
 * waiting: too early, while a settings file cannot be read, and once it can.
 */
import { mkdirSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { prunePictures } from './watermarkPictures'

const HOUR = 60 * 60_000

test('only old pictures that no settings file names are removed, and none while one cannot be read', async () => {
  const [used, usedElsewhere, unused, link] = Array.from({ length: 4 }, () => `${crypto.randomUUID()}.png`)
  const folder = tempFolder({
    'settings.json': JSON.stringify({ accounts: { other: { watermark: { picture: used } } } }),
    'settings.unreadable.json': `{ broken ${usedElsewhere}`,
    ...Object.fromEntries([used, usedElsewhere, unused, 'mine.png'].map((name) => [`watermarks/${name}`, 'x'])),
  })
  // Its name is a picture's and no settings hold it, yet it stays, since `lstat` sees a link and
  // not a regular file.
  symlinkSync(join(folder, 'settings.json'), join(folder, 'watermarks', link!))
  expect(await prunePictures(folder, Date.now() + 23 * HOUR)).toEqual([])

  // The name passes for a settings file, but a folder cannot be read as one, so pruning stops
  // before it removes anything.
  mkdirSync(join(folder, 'settings 2.json'))
  await expect(prunePictures(folder, Date.now() + 25 * HOUR)).rejects.toThrow()
  rmSync(join(folder, 'settings 2.json'), { recursive: true })
  expect(await prunePictures(folder, Date.now() + 25 * HOUR)).toEqual([unused])
})
