/*
 * Runs one picture file at a time through `printPictures` and checks whether a copy is made, at
 * what size and quality, and which file is then served as the real picture. A stub stands in for
 * the JPEG encoder, so its arguments show the decision. Each case is prepared twice with the same
 * host, to show that the second round finds the copy of the first.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test, vi } from 'vitest'
import { jpegHeader, picture, printJob } from '../../../test/support/printedBook'
import { rendererOn } from '../../../test/support/realShell'
import { tempFolder } from '../../../test/support/tempFolder'
import { printPictures } from './printPictures'

/**
 * At 4.5 inches wide and 400 pixels an inch it needs 1800 of its 6000 pixels, a scale of 0.3, so
 * it is copied smaller. A width of 2400 gives 0.75, above the limit of 2/3, and stays.
 */
const photo = jpegHeader(6000, 4000)
const inText = picture('a.jpg', 'small')
const filling = picture('a.jpg', 'page', 'fills-page')
/**
 * Tint is judged for each section, so `inText` put before this one is on white by itself. One
 * tinted use is enough to ask for `ifOpaque`.
 */
const inCallout = `<section id="b"><blockquote class="callout">${inText}</blockquote></section>`
/**
 * This address is outside any `img` tag, which gives it unlimited room: the picture is never
 * scaled down.
 */
const onSpread = '<div data-spread="[&quot;book-asset://book/a.jpg&quot;]"></div>'

/** A PNG of 3000 by 2000 pixels, cut off after so many bytes. */
function png(length: number, chunk = 'IDAT'): Buffer {
  // The length decides whether it counts as painted: the limit is 0.4 × 3000 × 2000 = 2.4 million
  // bytes, between the 2e6 and 4e6 of the cases.
  const head = Buffer.from('89504e470d0a1a0a0000000d4948445200000bb8000007d0080200000000000000', 'hex')
  return Buffer.concat([head, Buffer.from(chunk)], length)
}

/** A WebP of 3000 by 2000 pixels, packed as a photo or as a drawing. */
function webp(chunk: 'VP8 ' | 'VP8L'): Buffer {
  const size = chunk === 'VP8 ' ? '9d012ab80bd007' : '2fb7cbf30100'
  const head = Buffer.from(`RIFF0000WEBP${chunk}0000${chunk === 'VP8 ' ? '000' : ''}`)
  // 6e5 bytes are below that limit, so only the `VP8 ` chunk can get a WebP copied.
  return Buffer.concat([head, Buffer.from(size, 'hex')], 6e5)
}

const copy = jpegHeader(9, 9)
const asPhoto = { quality: 92 }
const asPainting = { quality: 95 }
const ifOpaque = { quality: 95, ifOpaque: true }
type Copied = [width: number, height: number, how: object, made?: Buffer]

// The page is 6 by 9 inches, with 4.5 for the text.
test.each<[string, Buffer, string, Copied | undefined]>([
  ['a photo in the text', photo, inText, [1800, 1200, asPhoto]],
  ['a tall photo that fills a page', jpegHeader(6000, 9000), filling, [2400, 3600, asPhoto]],
  ['one that paper can show', jpegHeader(2400, 1600), inText, undefined],
  ['one that fills a page too', photo, inText + filling, undefined],
  ['one that a spread may enlarge', photo, inText + onSpread, undefined],
  ['a grey one, which would be in colour', jpegHeader(6000, 4000, 1), inText, undefined],
  ['one in CMYK', jpegHeader(600, 400, 4), inText, [600, 400, asPhoto]],
  ['a painting in a PNG', png(4e6), inText, [1800, 1200, asPainting]],
  ['one on a spread', png(4e6), onSpread, [3000, 2000, ifOpaque]],
  ['one on a tint too', png(4e6), inText + inCallout, [1800, 1200, ifOpaque]],
  ['one through which the tint shows', png(4e6), inCallout, [1800, 1200, ifOpaque, Buffer.alloc(0)]],
  ['one that the browser turns', png(4e6, 'eXIf'), inText, undefined],
  ['a drawing in a PNG', png(2e6), inText, undefined],
  ['a photo in a WebP', webp('VP8 '), inText, [1800, 1200, asPainting]],
  ['a drawing in a WebP', webp('VP8L'), inText, undefined],
])('%s', async (_, bytes, html, copied) => {
  const file = join(tempFolder({ 'a.jpg': bytes }), 'a.jpg')
  const [width, height, how, made = copy] = copied ?? []
  const toJpeg = vi.fn(async () => made)
  const host = rendererOn({ pictures: { size: vi.fn(), toJpeg }, openHiddenPage: vi.fn() })
  // It is made once, also for a later run of the application.
  for (let round = 0; round < 2; round++) {
    const { real } = await printPictures(async () => ({ file }), host, printJob(html), new AbortController().signal)
    const served = await real('book-asset://book/a.jpg?1')
    const isCopy = 'file' in served && readFileSync(served.file).equals(copy)
    expect(isCopy || ('file' in served && served.file)).toBe(copied && made === copy ? true : file)
  }
  // One call for two rounds. An empty copy is kept on disk too, so a see-through picture is not
  // encoded again.
  expect(toJpeg.mock.calls).toEqual(copied ? [[file, { size: { width, height }, ...how }]] : [])
})
