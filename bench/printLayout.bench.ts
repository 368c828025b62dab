import { test } from 'vitest'
import type { HiddenPage } from '../src/desktop/port'
import { printTwice } from '../src/main/print/layout'
import type { PrintJob } from '../src/shared/print/job'
import { chapter, contents, printJob, prose, randomNumbers } from '../test/support/printedBook'
import { realHiddenPages } from '../test/support/realShell'
import { compare } from './ratio'

/** In chapters of 4,000 words. */
function novel(words: number): PrintJob {
  const random = randomNumbers(1)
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

  await layout(novel(4000))()
  await compare('laying out 100,000 words, against one print of them', {
    ours: layout(short),
    yardstick: singlePrint,
    limit: 3,
    rounds: 5,
  })
  await compare('laying out 400,000 words, against 100,000', {
    ours: layout(long),
    yardstick: layout(short),
    limit: 6,
    rounds: 3,
  })
})
