/*
 * Checks that choosing a profile photo crops, scales and stores it, and that an unreadable file is
 * refused. The test host supplies the api and its data folder, while the picture work is borrowed
 * from a real shell. A page of that shell also paints the sample portrait and later measures the
 * result.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { realShell } from '../support/realShell'
import { tempFolder, writeFiles } from '../support/tempFolder'
import { testHost } from '../support/testHost'

test('a profile photo is the middle square of the chosen picture, 256 pixels a side', async () => {
  const real = await realShell()
  const { page } = (await real.open()).user
  const { api, shell, dataFolder } = await testHost()
  shell.pictures = real.shell.pictures

  // A portrait that is red outside its middle square, and within it green above and blue below.
  const portrait = await page.evaluate(() => {
    const canvas = Object.assign(document.createElement('canvas'), { width: 300, height: 500 })
    const pen = canvas.getContext('2d')!
    for (const [colour, top] of [
      ['red', 0],
      ['lime', 100],
      ['blue', 250],
      ['red', 400],
    ] as const) {
      // Each band is painted down past the bottom edge and the next one covers it. That leaves red
      // at 0–100, green at 100–250, blue at 250–400 and red at 400–500, so the middle square is
      // rows 100 to 400.
      pen.fillStyle = colour
      pen.fillRect(0, top, 300, 500)
    }
    // A data URL has its base64 after the comma.
    return canvas.toDataURL().split(',')[1]!
  })
  const folder = tempFolder()
  writeFiles(folder, { 'me.png': Buffer.from(portrait, 'base64'), 'me.heic': '\0\0\0\x18ftypheic\0\0\0\0mif1heic' })
  // One answer for each call of `profilePhotoChoose`, in order: the portrait first, then a .heic
  // of a few bytes with no picture in it.
  shell.openAnswers.push([join(folder, 'me.png')], [join(folder, 'me.heic')])

  const { id, url } = (await api.profilePhotoChoose())!
  const jpeg = readFileSync(join(dataFolder, 'profile', `${id}.jpg`))
  // A JPEG begins with these two bytes, so a PNG merely renamed to .jpg would fail.
  expect([...jpeg.subarray(0, 2)]).toEqual([0xff, 0xd8])
  expect(url).toBe(`data:image/jpeg;base64,${jpeg.toString('base64')}`)

  const seen = await page.evaluate(async (src) => {
    const photo = Object.assign(new Image(), { src })
    await photo.decode()
    const pen = new OffscreenCanvas(256, 256).getContext('2d')!
    pen.drawImage(photo, 0, 0)
    // Taking the strongest channel forgives the small colour shifts of JPEG. Rows 2 and 253 come
    // from about 102 and 397 in the portrait, so a crop a few pixels off would show red there.
    const strongest = (y: number) => {
      const channels = [...pen.getImageData(128, y, 1, 1).data.slice(0, 3)]
      return 'rgb'[channels.indexOf(Math.max(...channels))]
    }
    return { size: [photo.width, photo.height], colours: [2, 122, 134, 253].map(strongest).join('') }
  }, url)
  expect(seen).toEqual({ size: [256, 256], colours: 'ggbb' })

  await expect(api.profilePhotoChoose()).rejects.toThrow(
    'That file could not be read as a picture. Choose a JPEG or PNG photo.',
  )
})
