/*
 * Orders an illustrated book through the app's own windows, with a stub for the backend, and
 * reports three ratios from that one run. The order form sets the sequence: layout is timed until
 * the first step is done, saves are timed while the next step's text shows, and only then is the
 * preview opened. Judging is timed afterwards by itself, on the interior that the stub received,
 * and then serves as the yardstick for the saves.
 */
import { randomBytes } from 'node:crypto'
import { test } from 'vitest'
import { withWorker, workerFile } from '../src/core/workers'
import type { PdfReader } from '../src/main/orders/orderFiles'
import type { Api } from '../src/shared/channels/mainWindow'
import { judgePrintFile } from '../src/shared/orders/findings'
import { onlineApp } from '../test/support/backend/onlineApp'
import { addPrintShop } from '../test/support/backend/printSchema'
import { StubBackend } from '../test/support/backend/stubBackend'
import { OUT_FOLDER } from '../test/support/builtApp'
import { bookToOrder, fillOrderForm, openBook, press } from '../test/support/orderedBook'
import { greyPng } from '../test/support/printedBook'
import { report } from './ratio'

const CHAPTERS = 36
const SAVED_PAGE = `Chapters/Chapter ${CHAPTERS}.md`

test('ordering a book of some 450 pages with a photo in each chapter', async () => {
  // Random pixels hardly compress, so the photos keep the PDF heavy. With flat pictures the share
  // that the preview reads would say little.
  const photos = Array.from({ length: CHAPTERS }, (_, index) => [
    `Illustrations/${index + 1}.png`,
    greyPng(700, 500, randomBytes),
  ])
  const opening = (chapter: number) => `<!-- ILLUS: ${chapter}.png | w=50 -->`
  const book = await bookToOrder(CHAPTERS, opening, Object.fromEntries(photos))
  const backend = new StubBackend()
  addPrintShop(backend)
  const app = await onlineApp(backend)
  await app.signIn('ada@books.example')
  await openBook(app, book.root)
  await fillOrderForm(app)

  /** Saves a page again and again while this text shows. Returns the slowest save. */
  const slowestSaveWhile = (words: string) =>
    app.page.evaluate(
      async ([folder = '', file = '', words = '']) => {
        const api = (globalThis as unknown as { api: Api }).api.forBook(folder)
        // Read once. Each save then adds its own number to this same text, so no two saves in a
        // row are alike and the page doesn't grow from save to save.
        const text = await api.readChapter(file)
        let slowest = 0
        // The words have to show already when this is called: otherwise the loop ends before its
        // first save and the result is 0.
        for (let count = 1; document.body.textContent.includes(words); count++) {
          const start = performance.now()
          await api.saveChapter(file, `${text}${count}\n`)
          slowest = Math.max(slowest, performance.now() - start)
          // Gives the window time to go on with the order between two saves, and to take the words
          // away at the end.
          await new Promise((resolve) => setTimeout(resolve, 20))
        }
        return slowest
      },
      [book.root, SAVED_PAGE, words],
    )

  await press(app.page, 'Preview the Book')
  const start = performance.now()
  await app.page.locator('.steps > .is-done').waitFor({ timeout: 300_000 })
  const layingOut = performance.now() - start
  const slowestSave = await slowestSaveWhile('Making the files for the preview')

  const preview = await app.window('orderPreview')
  await preview.page.getByText(/^Ready to print/).waitFor()
  await press(preview.page, 'Next (→)')
  await preview.page.locator('canvas').waitFor()
  // The preview fetches the PDF in pieces whose addresses end in their range of bytes. One that
  // ends in `/pdf/3/0-65536` adds 65,536. Addresses of other resources don't match and drop out.
  const fetched = await preview.page.evaluate(() => performance.getEntriesByType('resource').map(({ name }) => name))
  const pieces = fetched.flatMap((address) => [...address.matchAll(/\/pdf\/\d+\/(\d+)-(\d+)$/g)])
  const bytesRead = pieces.reduce((sum, [, begin, end]) => sum + Number(end) - Number(begin), 0)

  const interior = [...backend.objects].find(([path]) => path.endsWith('interior.pdf'))![1].bytes
  const judgingStart = performance.now()
  // The time includes starting the worker and handing it the file, besides reading the facts and
  // judging them.
  const facts = await withWorker(workerFile(OUT_FOLDER, 'pdfFacts'), (reader: PdfReader) =>
    reader.readPdfFacts(interior),
  )
  judgePrintFile(facts, { what: 'interior' })
  const judging = performance.now() - judgingStart

  // Judging may take a quarter of the time of the layout: after 20 seconds of laying out, 5
  // seconds still pass.
  report(`judging ${facts.pages.length} pages, against laying them out`, judging, layingOut, 0.25)
  report('the slowest save while the files are judged, against judging', slowestSave, judging, 0.25)
  report(
    'read for the first spread of the preview, against the file',
    bytesRead / 1024,
    interior.length / 1024,
    0.2,
    'KB',
  )
})
