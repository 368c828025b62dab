/*
 * Checks that opening a book gets the photos on its pages copied for print, at the expected widths
 * and without overlap. openBook swaps the picture converter for a recorder, sets the book and
 * moves the faked clock past the first wait. The tests then poll the returned list, which grows
 * while copying runs.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { jpegHeader } from '../../../test/support/printedBook'
import { tempFolder } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { loadProject } from '../../core/book/loadProject'

const photo = jpegHeader(6000, 4000)

/** Opens a book of these files. Returns the copies that are made, one after the other. */
async function openBook(files: Record<string, string | Buffer>) {
  const folder = tempFolder(files)
  const { host, shell } = await testHost()
  const copied: string[] = []
  let atOnce = 0
  shell.pictures.toJpeg = async (file, { size }) => {
    // The count drops again only after a setImmediate, so a second call begun meanwhile would see
    // 2 and fail.
    expect(++atOnce).toBe(1)
    copied.push(`${String(file).slice(folder.length + 1)}, ${size.width} wide`)
    await new Promise(setImmediate)
    atOnce--
    return photo
  }
  // Must precede setting the book, which starts the first wait. setImmediate and file access stay
  // real, so the copying itself can proceed.
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  host.book.set(await loadProject(folder))
  vi.advanceTimersByTime(20_000)
  return { folder, copied }
}

test('an open book’s photos are copied for print one by one, also those that come in later', async () => {
  const { folder, copied } = await openBook({
    'book.json': '{"folders": {"chapters": "Chapters", "illustrations": "Pictures"}}',
    'Chapters/One.md':
      '![](images/a%201.jpg)\n\n<img src="images/b.jpg" alt="" data-size="page">\n\n<!-- ILLUS: c.jpg | C -->',
    'Chapters/images/a 1.jpg': photo,
    'Chapters/images/b.jpg': jpegHeader(9000, 9000),
    'Pictures/c.jpg': photo,
  })
  const first = ['Pictures/c.jpg, 1800 wide', 'Chapters/images/a 1.jpg, 1800 wide', 'Chapters/images/b.jpg, 3600 wide']
  await expect.poll(() => copied).toEqual(first)

  writeFileSync(join(folder, 'Chapters/images/late.jpg'), photo)
  writeFileSync(join(folder, 'Chapters/One.md'), '![](images/late.jpg) <img src="images/b.jpg" data-size="page">')
  // The next timer is set only once the first round has ended; advancing the clock sooner would
  // fire nothing. The second round leaves out b.jpg, which is already copied.
  await expect.poll(vi.getTimerCount).toBe(1)
  vi.advanceTimersByTime(300_000)
  await expect.poll(() => copied.slice(first.length)).toEqual(['Chapters/images/late.jpg, 1800 wide'])
})

test('the pictures of a picture book’s spreads are copied in their full size', async () => {
  const inks = jpegHeader(6000, 4000, 4)
  // A layer gives its file from the book's folder, the Markdown image from the chapters folder.
  const layer = { id: 'a', kind: 'image', file: 'Chapters/images/b 1.jpg', x: 0, y: 0, w: 1, h: 1, panel: 'left' }
  const { copied } = await openBook({
    'book.json': '{"folders": {"chapters": "Chapters"}, "meta": {"bookType": "children"}}',
    'Chapters/One.md': 'The sea.\n\n![](images/a.jpg)',
    'Chapters/Two.md': `<!-- SPREAD: ${JSON.stringify({ version: 1, layers: [layer] })} -->\n\nThe sand.`,
    'Chapters/images/a.jpg': inks,
    'Chapters/images/b 1.jpg': inks,
  })
  await expect.poll(() => copied).toEqual(['Chapters/images/a.jpg, 6000 wide', 'Chapters/images/b 1.jpg, 6000 wide'])
})
