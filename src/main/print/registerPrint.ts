import { Refusal, refuse } from '../../shared/errors'
import { exportName } from '../../shared/exportName'
import { cleanLocal } from '../../shared/print/homePrint'
import { cleanPrintJob, type PrintJob, type PublishPrintResult, pdfLabel } from '../../shared/print/job'
import { proofStats } from '../../shared/print/proof'
import { asRecord } from '../../shared/values'
import type { Host } from '../host'
import { registerCopyAhead } from './copyAhead'
import { type HomeJob, layOutAtHome } from './homePrint'
import { assertJobBook, publishOpenBook } from './jobBook'
import { keepingLastLayout } from './lastLayout'
import { countPages } from './layout'
import { keepPageCount } from './pageCount'
import { makeProofWindow } from './proofWindow'
import { writePublishFile } from './publishFile'

const BOOK_CLOSED = 'The book was closed while its pages were being laid out.'

/** Returns the function by which a print window takes the menu's Print… command for itself. */
export function registerPrint(host: Host): (from: object) => boolean {
  /** Page counts and PDFs survive opening another book, but are aborted when the book is closed. */
  let untilClosed = new AbortController()

  const { layOut, forget } = keepingLastLayout(host)
  registerCopyAhead(host)

  const proof = makeProofWindow(host, async (job, signal) => {
    const isJournal = host.book.get()?.journalOnly
    const { pdf, sectionOfPage: _, ...layout } = await layOut(job, signal)
    if (!isJournal) await keepPageCount(job.folder, layout.pages)
    return { pdf, layout, stats: proofStats(layout.pages, job.pageSetup) }
  })
  const home = makeProofWindow<HomeJob>(host, (job, signal) => layOutAtHome(host, job, signal))

  function closeWindows(): void {
    proof.close()
    home.close()
    forget()
  }

  function closePrintProof(): void {
    closeWindows()
    untilClosed.abort(new Refusal(BOOK_CLOSED))
    untilClosed = new AbortController()
  }

  host.window.onClosed(closePrintProof)
  host.book.onChange((book, before) => {
    if (!book) closePrintProof()
    // The proof's Publish would now publish another book than the one it shows.
    else if (book.folder !== before?.folder) closeWindows()
  })

  async function toProof(given: unknown, show: (job: PrintJob) => Promise<void>): Promise<void> {
    const job = cleanPrintJob(given)
    const isOfOpenBook = () => job.folder === host.book.get()?.folder
    if (isOfOpenBook() && !(await host.outputOff()) && isOfOpenBook()) await show(job)
  }

  async function publish(job: PrintJob, signal: AbortSignal): Promise<PublishPrintResult> {
    const { pdf, pages, problems, warnings, ofWords } = await layOut(job, signal)
    await keepPageCount(job.folder, pages)
    if (problems[0]) refuse(problems[0])
    const name = exportName(job.title, pdfLabel(job), new Date(), job.fileAuthor)
    const file = await writePublishFile(job.folder, name, '.pdf', pdf)
    return { ok: true, pages, file, ...(warnings.length > 0 && { warnings, ofWords }) }
  }

  host.on('openPrintProof', (job) => toProof(job, proof.open))
  host.on('refreshPrintProof', (job) => toProof(job, proof.refresh))
  host.on('openLocalPrint', async (given) => {
    const local = cleanLocal(asRecord(given).local)
    if (local) await toProof(given, (job) => home.open({ ...job, local }))
  })
  host.handle('printProofOpen', proof.isOpen)

  host.handle('countPages', async (given) => {
    const job = cleanPrintJob(given)
    assertJobBook(host.book.get(), job.folder)
    const { pages, problems } = await countPages(host, job, untilClosed.signal)
    await keepPageCount(job.folder, pages)
    return problems[0] ? refuse(problems[0]) : pages
  })

  host.handle('publishPrint', (given) => {
    const job = cleanPrintJob(given)
    const { signal } = untilClosed
    return publishOpenBook(host, job.folder, () => publish(job, signal))
  })

  return (from) => home.printFrom(from) || proof.printFrom(from)
}
