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

  /** Times only the step that `prepare` answers. */
  const inFreshPage = (prepare: (page: HiddenPage) => Promise<() => Promise<unknown>>) => async () => {
    const page = await pages.open({ page: 'layout', schemes: {} })
    const step = await prepare(page)
    const start = performance.now()
    await step()
    const time = performance.now() - start
    await page.close()
    return time
  }
  const layout = (job: PrintJob) => inFreshPage(async (page) => () => printTwice(page, job))
  const singlePrint = inFreshPage(async (page) => {
    await page.call('loadBook', short)
    await page.call('settleBook', { blanksBefore: [], heads: [''], folios: [''], sectionFolios: {}, filledVersos: [] })
    return page.printToPdf
  })

  await layout(novel(4000))()
  await compare('laying out 100,000 words, against one print of the loaded text', {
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
