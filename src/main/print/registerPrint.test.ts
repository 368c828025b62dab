import { existsSync, readFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { describe, expect, onTestFinished, test, vi } from 'vitest'
import { pdfOf } from '../../../test/support/pdfs'
import { printJob } from '../../../test/support/printedBook'
import { tempFolder, writeFiles } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { loadProject } from '../../core/book/loadProject'
import type { PageOptions } from '../../desktop/port'
import type { ProjectRecord } from '../../shared/book/project'
import { makeApi } from '../../shared/channels/api'
import { PROOF_CHANNELS } from '../../shared/channels/proofWindow'
import type { Handoff } from '../../shared/exchange/handoff'
import { REVIEW_COPY_NO_OUTPUT } from '../../shared/exchange/reviewCopy'
import { BUILT_IN_POD } from '../../shared/print/podSpec'
import type { Proof } from '../../shared/print/proof'
import type { Survey } from '../../shared/print/survey'
import { JOURNAL_PRIVATE } from '../../shared/shelf/journals'
import { LAYOUT_LIMIT } from './layout'
import { lastPageCount } from './pageCount'

const ONE_PAGE = pdfOf(
  `%PDF-1.4
1 0 obj <</Type /Catalog /Pages 2 0 R\n/Dests 4 0 R>> endobj
2 0 obj <</Type /Pages /Count 1 /Kids [3 0 R]>> endobj
3 0 obj <</Type /Page /Parent 2 0 R\n/MediaBox [0 0 432 648]>> endobj
4 0 obj <</gauge [3 0 R /XYZ 0 378 0] /wide [3 0 R /XYZ 0 0 0]>> endobj
`,
  'trailer <</Root 1 0 R>>',
)

const SURVEY: Survey = {
  sheet: { width: 6, height: 9 },
  area: { top: 0.75, left: { recto: 0, verso: 0 }, width: 6, height: 7.5 },
  inkRoom: 0,
  ...{ sections: [], starts: [], filledPages: [], softPictures: [], tooWide: [], links: [], missingPictures: [] },
  gauge: 'gauge',
}

const REVIEW_COPY = { handoff: {} as Handoff }

/** An open book, and hidden pages that wait until the test tells them what they have found. */
async function printShop(record: Partial<ProjectRecord> = {}) {
  const { host, shell, api, window } = await testHost()
  const pages: { options: PageOptions; closed: boolean; find(found?: Partial<Survey>): void }[] = []
  shell.openHiddenPage = async (options) => {
    const page = { options, closed: false, find: (_?: Partial<Survey>) => {} }
    const survey = new Promise((found) => (page.find = (more) => found({ ...SURVEY, ...more })))
    pages.push(page)
    return {
      call: () => survey as never,
      printToPdf: async () => new Uint8Array(ONE_PAGE),
      captureJpeg: async () => new Uint8Array(),
      close: async () => void Object.assign(page, { closed: true }),
    }
  }
  async function openBook(more: Partial<ProjectRecord> = {}) {
    const folder = tempFolder({ 'Chapters/One.md': 'One', 'p.png': '' })
    host.book.set({ ...(await loadProject(folder)), ...more })
    return printJob('', { folder })
  }
  const page = (place = 0) => vi.waitUntil(() => pages[place], { timeout: 10_000, interval: 5 })
  return { host, shell, api, window, pages, page, openBook, job: await openBook(record) }
}

describe('counting and publishing', () => {
  test('a job stays with its own book when another is opened meanwhile', async () => {
    const { api, job, page, openBook } = await printShop()
    const publishing = api.publishPrint({ ...job, fileAuthor: 'Ada' })
    const hidden = await page()
    const other = await openBook()
    expect(await hidden.options.schemes['book-asset']!('book-asset://book/p.png')).toEqual({
      file: join(job.folder, 'p.png'),
    })
    hidden.find({ tooWide: ['wide'] })

    const result = await publishing
    expect(result).toMatchObject({
      ok: true,
      pages: 1,
      warnings: [/^PAST THE MARGIN/, /^KDP paperbacks need at least 24/].map((said) => expect.stringMatching(said)),
    })
    const file = result.ok ? result.file : ''
    expect(dirname(file)).toBe(join(job.folder, 'Publish'))
    expect(basename(file)).toMatch(/^Tides_Ada_interior_pb_[\d-]{10}_\d{4}[ap]m\.pdf$/)
    expect(readFileSync(file, 'latin1')).toMatch(/^%PDF/)
    expect([await lastPageCount(job.folder), await lastPageCount(other.folder)]).toEqual([1, undefined])
    expect(hidden.closed).toBe(true)
  })

  test('a proof is published as it is, unless a picture has changed since', async () => {
    const { api, job, pages, page } = await printShop()
    const withPicture = { ...job, html: '<img src="book-asset://book/p.png?1"/>' }
    api.openPrintProof({ ...withPicture, noPublish: true })
    ;(await page(0)).find()
    await expect.poll(() => lastPageCount(job.folder)).toBe(1)
    expect(await api.publishPrint(withPicture)).toMatchObject({ ok: true, pages: 1 })
    expect(pages).toHaveLength(1)

    writeFiles(job.folder, { 'p.png': 'new' })
    const publishing = api.publishPrint(withPicture)
    ;(await page(1)).find()
    expect(await publishing).toMatchObject({ ok: true })
  })

  test('a book with a problem is neither counted nor published', async () => {
    const { api, job, page } = await printShop()
    const answers = Promise.allSettled([api.countPages({ ...job, missingFonts: ['Gone'] }), api.publishPrint(job)])
    ;(await page(0)).find()
    ;(await page(1)).find({ missingPictures: ['map.png'] })
    expect(await answers).toMatchObject([
      { reason: { message: expect.stringMatching(/^MISSING FONT: Gone is not/) } },
      { value: { ok: false, error: expect.stringMatching(/^PICTURES MISSING/) } },
    ])
    expect(existsSync(join(job.folder, 'Publish'))).toBe(false)
  })

  test('nothing is laid out for a book that is not the open one', async () => {
    const { api, host, job, pages, openBook } = await printShop()
    await openBook()
    api.openPrintProof(job)
    await expect(api.countPages(job)).rejects.toThrow('Another book was opened')
    expect(await api.publishPrint(job)).toEqual({
      ok: false,
      error: expect.stringContaining('Another book was opened'),
    })
    host.book.set(undefined)
    await expect(api.countPages(job)).rejects.toThrow('No book is open.')
    expect(await api.publishPrint(job)).toEqual({ ok: false, error: 'No book is open.' })
    expect(pages).toEqual([])
  })

  test('a journal is not published, and a review copy is neither proofed, printed nor published', async () => {
    const { api, job, pages, openBook } = await printShop({ journalOnly: true })
    expect(await api.publishPrint(job)).toEqual({ ok: false, error: JOURNAL_PRIVATE })
    const copy = await openBook(REVIEW_COPY)
    api.openPrintProof(copy)
    api.openLocalPrint({ ...copy, local: { layout: 'reading', paper: 'a4', twoSided: false, what: 'One' } })
    await expect(api.publishPrint(copy)).rejects.toThrow(REVIEW_COPY_NO_OUTPUT)
    expect([await api.printProofOpen(), pages]).toEqual([false, []])
  })

  test('margins that leave no room are named as the fault', async () => {
    const { api, job } = await printShop()
    const pageSetup = { ...job.pageSetup, margins: { top: 1, bottom: 1, left: 3, right: 3 } }
    await expect(api.countPages({ ...job, pageSetup })).rejects.toThrow('The margins leave no room for text')
  })

  test('closing the book answers at once', async () => {
    const { api, host, job, page } = await printShop()
    const publishing = api.publishPrint(job)
    const hidden = await page()
    host.book.set(undefined)
    expect(await publishing).toEqual({ ok: false, error: 'The book was closed while its pages were being laid out.' })
    await expect.poll(() => hidden.closed).toBe(true)
  })

  test('a layout that never ends is given up', async () => {
    const { api, job } = await printShop()
    vi.useFakeTimers({ toFake: ['setTimeout'] })
    onTestFinished(() => void vi.useRealTimers())
    const counting = api.countPages(job)
    vi.advanceTimersByTime(LAYOUT_LIMIT)
    await expect(counting).rejects.toThrow('Laying out the pages took too long.')
  })
})

describe('the proof', () => {
  async function openProof() {
    const shop = await printShop()
    shop.api.openPrintProof(shop.job)
    const proof = await vi.waitUntil(() => shop.shell.windows[1]?.shown && shop.shell.windows[1])
    const latest = () => proof.events('print-job').at(-1) as Proof | undefined
    return { ...shop, proof, latest, printApi: makeApi(PROOF_CHANNELS, proof.transport) }
  }

  test('a newer job ends the older one, and only its own file is served', async () => {
    const { api, job, page, proof, latest, printApi, shell } = await openProof()
    printApi.printReady()
    expect([proof.title, latest()?.stage]).toEqual(['Print Proof · Tides', 'laying-out'])
    api.refreshPrintProof({ ...job, pod: BUILT_IN_POD })
    ;(await page(1)).find()
    ;(await page(0)).find({ missingPictures: ['stale.png'] })
    await expect.poll(() => latest()?.stage).toBe('ready')
    expect(latest()).toMatchObject({
      refresh: true,
      cutVars: { '--cut-top': '0.125in' },
      layout: { pages: 1, problems: [] },
    })
    expect([(await page(0)).closed, shell.windows.length, await lastPageCount(job.folder)]).toEqual([true, 2, 1])

    const serve = proof.options.schemes['book-proof']!
    expect(await serve('book-proof://pdf/2/1-4')).toEqual({ status: 200, body: new TextEncoder().encode('PDF') })
    expect(await serve('book-proof://pdf/1/1-4')).toEqual({ status: 404 })
  })

  test('a failed proof is tried again where it failed', async () => {
    const { page, latest, printApi, window } = await openProof()
    ;(await page(0)).find({ sections: undefined })
    await expect.poll(() => latest()?.stage).toBe('failed')
    printApi.printAgain()
    ;(await page(1)).find()
    await expect.poll(() => latest()?.stage).toBe('ready')
    // The main window builds the job anew, for the cause may have been on a page.
    expect(window.events('menu')).toEqual(['proof'])
  })

  test('Publish hands over to the main window, and a closed proof is not opened again by a refresh', async () => {
    const { api, job, window, proof, printApi, pages } = await openProof()
    printApi.printPublish()
    api.refreshPrintProof(job)
    expect([await api.printProofOpen(), proof.closed, window.events('menu')]).toEqual([false, true, ['publish-print']])
    await expect.poll(() => pages.map(({ closed }) => closed)).toEqual([true])
  })

  test('Kindle eBook View opens in the main window, and the proof stays', async () => {
    const { window, proof, printApi } = await openProof()
    printApi.printKindleView()
    await expect.poll(() => window.events('menu')).toEqual(['kindle-proof'])
    expect(proof.closed).toBe(false)
  })

  test('Print… in the proof brings the main window forward for its dialog', async () => {
    const { window, proof, shell } = await openProof()
    const show = vi.spyOn(window, 'show')
    shell.chooseMenuItem('Print…', proof)
    expect([window.events('menu'), show.mock.calls.length, proof.printed]).toEqual([['print'], 1, []])
  })

  test('it closes when another book is opened, and with the main window', async () => {
    const [first, second] = [await openProof(), await openProof()]
    await first.openBook()
    second.window.close()
    expect([first.proof.closed, second.proof.closed]).toEqual([true, true])
  })
})

test('sheets are printed and saved only once they are laid out, and a save tells how it went', async () => {
  const { api, host, shell, job, page, window: main } = await printShop()
  writeFiles(host.env.outFolder, {
    'workers/homeSheets.js': `import('node:worker_threads').then(({ parentPort: port }) =>
      port.on('message', ({ id, args }) => port.postMessage({ id, value: args[0].pdf })))`,
  })
  api.openLocalPrint({ ...job, local: { layout: 'reading', paper: 'a4', twoSided: false, what: 'One' } })
  const window = await vi.waitUntil(() => shell.windows[1]?.shown && shell.windows[1])
  const printApi = makeApi(PROOF_CHANNELS, window.transport)
  printApi.printNow()
  expect(await printApi.printSavePdf()).toEqual({ ok: false, error: 'Nothing to save.' })
  ;(await page()).find()
  await expect.poll(() => window.events('print-job').at(-1)).toMatchObject({ stage: 'ready' })

  printApi.printNow()
  expect(await printApi.printSavePdf()).toEqual({ ok: true })
  expect(window.printed).toMatchObject([{ paper: 'a4' }])
  shell.chooseMenuItem('Print…', window)
  await expect.poll(() => window.printed).toHaveLength(2)
  shell.chooseMenuItem('Print…', main)
  expect(main.events('menu')).toEqual(['print'])
  shell.saveAnswers.push(join(job.folder, 'p.png', 'One.pdf'))
  expect(await printApi.printSavePdf()).toEqual({ ok: false, error: expect.any(String) })
  host.book.set(undefined)
  expect(window.closed).toBe(true)
})
