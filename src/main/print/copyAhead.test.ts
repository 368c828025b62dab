import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, onTestFinished, test, vi } from 'vitest'
import { jpegHeader } from '../../../test/support/printedBook'
import { tempFolder } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { loadProject } from '../../core/book/loadProject'

const photo = jpegHeader(6000, 4000)

test('an open book’s photos are copied for print one by one, also those that come in later', async () => {
  const folder = tempFolder({
    'book.json': '{"folders": {"chapters": "Chapters", "illustrations": "Pictures"}}',
    'Chapters/One.md':
      '![](images/a%201.jpg)\n\n<img src="images/b.jpg" alt="" data-size="page">\n\n<!-- ILLUS: c.jpg | C -->',
    'Chapters/images/a 1.jpg': photo,
    'Chapters/images/b.jpg': jpegHeader(9000, 9000),
    'Pictures/c.jpg': photo,
  })
  const { host, shell } = await testHost()
  const copied: string[] = []
  let atOnce = 0
  shell.pictures.toJpeg = async (file, { size }) => {
    expect(++atOnce).toBe(1)
    copied.push(`${String(file).slice(folder.length + 1)}, ${size.width} wide`)
    await new Promise(setImmediate)
    atOnce--
    return photo
  }
  vi.useFakeTimers({ toFake: ['setTimeout', 'clearTimeout'] })
  onTestFinished(() => void vi.useRealTimers())
  host.book.set(await loadProject(folder))
  vi.advanceTimersByTime(20_000)
  const first = ['Pictures/c.jpg, 1800 wide', 'Chapters/images/a 1.jpg, 1800 wide', 'Chapters/images/b.jpg, 3600 wide']
  await expect.poll(() => copied).toEqual(first)

  writeFileSync(join(folder, 'Chapters/images/late.jpg'), photo)
  writeFileSync(join(folder, 'Chapters/One.md'), '![](images/late.jpg) <img src="images/b.jpg" data-size="page">')
  await expect.poll(vi.getTimerCount).toBe(1)
  vi.advanceTimersByTime(300_000)
  await expect.poll(() => copied.slice(first.length)).toEqual(['Chapters/images/late.jpg, 1800 wide'])
})
