import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { jpegHeader, picture, printJob } from '../../../test/support/printedBook'
import { rendererOn } from '../../../test/support/realShell'
import { tempFolder } from '../../../test/support/tempFolder'
import { printPictures } from './printPictures'

const photo = jpegHeader(6000, 4000)
const inText = picture('a.jpg', 'small')
const filling = picture('a.jpg', 'page', 'fills-page')
const onSpread = '<div data-spread="[&quot;book-asset://book/a.jpg&quot;]"></div>'

// The page is 6 by 9 inches, with 4.5 for the text.
test.each<[string, Buffer, string, [width: number, height: number] | undefined]>([
  ['a photo in the text', photo, inText, [1800, 1200]],
  ['a tall photo that fills a page', jpegHeader(6000, 9000), filling, [2400, 3600]],
  ['one that paper can show', jpegHeader(2400, 1600), inText, undefined],
  ['one that fills a page too', photo, inText + filling, undefined],
  ['one that a spread may enlarge', photo, inText + onSpread, undefined],
  ['a grey one, which would be in colour', jpegHeader(6000, 4000, 1), inText, undefined],
  ['one in CMYK', jpegHeader(600, 400, 4), inText, [600, 400]],
  ['a PNG by another name', Buffer.from('89504e470d0a1a0a', 'hex'), inText, undefined],
])('%s', async (_, bytes, html, size) => {
  const file = join(tempFolder({ 'a.jpg': bytes }), 'a.jpg')
  const copy = jpegHeader(9, 9)
  const toJpeg = vi.fn(async () => copy)
  const host = rendererOn({ pictures: { size: vi.fn(), toJpeg }, openHiddenPage: vi.fn() })
  const [width, height] = size ?? []
  // It is made once, also for a later run of the application.
  for (let round = 0; round < 2; round++) {
    const { real } = await printPictures(async () => ({ file }), host, printJob(html), new AbortController().signal)
    const served = await real('book-asset://book/a.jpg?1')
    expect('file' in served && readFileSync(served.file)).toEqual(size ? copy : bytes)
  }
  expect(toJpeg.mock.calls).toEqual(size ? [[file, { size: { width, height }, quality: 92 }]] : [])
})
