/*
 * Measures how much the export of a cover adds to the browser's own printing of it. Both sides run
 * the whole export through a hidden page wrapped to note when its calls and its print end. They
 * differ only in the moment at which they stop counting, so loading the page and its large photo
 * is left out of both.
 */
import { test } from 'vitest'
import type { HiddenPage } from '../src/desktop/port'
import { sheetPdf } from '../src/main/cover/render'
import { designSheet } from '../src/shared/cover/sheet'
import { COVER_META, startingCover } from '../test/support/covers'
import { greyPng } from '../test/support/printedBook'
import { realHiddenPages, rendererOn } from '../test/support/realShell'
import { tempBook } from '../test/support/tempBook'
import { compare } from './ratio'

test('exporting a cover', async () => {
  const { open, pictures } = realHiddenPages()
  const photo = await pictures.toJpeg(greyPng(40, 60), { size: { width: 4000, height: 6000 }, quality: 92 })
  const { project } = await tempBook({ 'photo.jpg': photo })
  const design = startingCover('low', { picture: { file: 'photo.jpg', ratio: 1.5 } })
  const sheet = designSheet(design, COVER_META, 'trade6x9', 'wrap')

  /** The time from the loaded page to the finished PDF, or to the end of the bare print. */
  const exported = (until: 'finished' | 'printed') => async () => {
    const at = { loaded: 0, printed: 0, finished: 0 }
    // Passes the result or the error of the work through unchanged, and notes the moment in either
    // case.
    const noting = <T>(moment: keyof typeof at, work: Promise<T>) =>
      work.finally(() => (at[moment] = performance.now()))
    const timed = (page: HiddenPage): HiddenPage => ({
      ...page,
      // Each call overwrites the moment, so the end of the last one counts as loaded.
      call: (name, ...args) => noting('loaded', page.call(name, ...args)),
      printToPdf: () => noting('printed', page.printToPdf()),
    })
    await noting(
      'finished',
      sheetPdf(rendererOn({ pictures, openHiddenPage: (how) => open(how).then(timed) }), project, sheet),
    )
    // If the page is loaded at 300 ms, printed at 800 and finished at 1000, the two sides give 700
    // and 500, a ratio of 1.4.
    return at[until] - at.loaded
  }
  await compare('a cover with a 24-megapixel photo, from the loaded page to the finished PDF, against one bare print', {
    ours: exported('finished'),
    yardstick: exported('printed'),
    limit: 2,
    rounds: 5,
  })
})
