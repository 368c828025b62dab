/*
 * Measures how long a printed book takes to lay out, each time against a simpler job in the same
 * run. The first test sets `printTwice` against a single print, and then a long novel against a
 * short one to see how the time grows. There `onceLoaded` hands the work a page whose calls it
 * watches, so that the clock starts only when the book is loaded. The second test times the whole
 * of `layOut`, with pictures and without.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { test } from 'vitest'
import type { HiddenPage } from '../src/desktop/port'
import { layOut, printTwice } from '../src/main/print/layout'
import type { PrintJob } from '../src/shared/print/job'
import { chapter, contents, greyPng, picture, printJob, prose, randomNumbers } from '../test/support/printedBook'
import { realHiddenPages, rendererOn } from '../test/support/realShell'
import { tempFolder } from '../test/support/tempFolder'
import { compare } from './ratio'

/** In chapters of 4,000 words. */
function novel(words: number): PrintJob {
  const random = randomNumbers(1)
  // The number of words should be a multiple of 4,000, since a fraction of a chapter is dropped:
  // 100,000 words give 25 chapters and 400,000 give 100.
  const entries = Array.from({ length: words / 4000 }, (_, place) => ({ id: `ch${place}`, title: `Chapter ${place}` }))
  const chapters = entries.map(({ id, title }, place) =>
    chapter(id, title, prose(40, random), place ? '' : 'first-chapter'),
  )
  return printJob(contents(entries) + chapters.join('\n'))
}

test('laying a book out', async () => {
  const pages = realHiddenPages()
  const [short, long] = [novel(100_000), novel(400_000)]

  /** The time from the moment that the book stands loaded in a fresh page. */
  const onceLoaded = (work: (page: HiddenPage) => Promise<unknown>) => async () => {
    const page = await pages.open({ page: 'layout', schemes: {} })
    let loadedAt: number | undefined
    // The first call to be answered starts the clock, and `??=` keeps later calls from moving it.
    // So the work has to load the book with its first call. Work that makes no call at all would
    // get NaN as its time.
    const call: HiddenPage['call'] = async (name, ...args) => {
      const answer = await page.call<never>(name, ...args)
      loadedAt ??= performance.now()
      return answer
    }
    await work({ ...page, call })
    const time = performance.now() - loadedAt!
    await page.close()
    return time
  }
  const layout = (job: PrintJob) => onceLoaded((page) => printTwice(page, job))
  const singlePrint = onceLoaded((page) => page.call('loadBook', short).then(page.printToPdf))

  // A small book goes first, untimed, so that the first round doesn't bear the cost of starting
  // up.
  await layout(novel(4000))()
  await compare('laying out 100,000 words, against one print of them', {
    ours: layout(short),
    yardstick: singlePrint,
    limit: 3,
    rounds: 5,
  })
  // Four times the words would take 4 times as long if time grew in step with length, and 16 times
  // if it grew with the square. The limit of 6 tells the two apart.
  await compare('laying out 400,000 words, against 100,000', {
    ours: layout(long),
    yardstick: layout(short),
    limit: 6,
    rounds: 3,
  })
})

test('laying out a book of photos', async () => {
  const { open: openHiddenPage, pictures } = realHiddenPages()
  const random = randomNumbers(1)
  const painting = greyPng(3000, 2000, (count) => Buffer.from(Array.from({ length: count }, () => 100 + random(50))))
  const photo = await pictures.toJpeg(painting, { size: { width: 6000, height: 4000 }, quality: 92 })
  const folder = tempFolder()
  // Places 0, 3, 6 and 9 become PNG files and the other eight JPEG, so both kinds pass through the
  // layout.
  const files = Array.from({ length: 12 }, (_, place) => (place % 3 === 0 ? `${place}.png` : `${place}.jpg`))
  for (const file of files) writeFileSync(join(folder, file), file.endsWith('.png') ? painting : photo)
  const book = (show: (file: string) => string) => {
    const text = files.map((file) => prose(20, random) + show(file)).join('')
    return printJob(chapter('a', 'Photos', text, 'first-chapter'), { folder })
  }
  // Each time in a new data folder, which has no copies yet.
  const layout = (job: PrintJob) => () =>
    layOut(rendererOn({ openHiddenPage, pictures }), job, new AbortController().signal)
  await compare('the first layout of 12 photos and paintings, against one of their words alone', {
    ours: layout(book((file) => picture(file, 'full'))),
    yardstick: layout(book(() => '')),
    limit: 3.5,
    rounds: 5,
  })
})
