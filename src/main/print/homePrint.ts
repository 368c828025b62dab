// From a job for a printer at home to its sheets, and those as a file.

import { mkdir } from 'node:fs/promises'
import { join } from 'node:path'
import { MAX_NAME_BYTES } from '../../core/files/fitName'
import { realPathInside } from '../../core/files/insideFolder'
import { writeAtomic } from '../../core/files/writeAtomic'
import { withWorker, workerFile } from '../../core/workers'
import type { ShellWindow } from '../../desktop/port'
import { PUBLISH_FOLDER } from '../../shared/book/folders'
import { isRtl } from '../../shared/book/languages'
import { errorText } from '../../shared/errors'
import {
  draftName,
  type LocalPrint,
  readingStats,
  type SavePdfResult,
  twoUpSheet,
  twoUpStats,
} from '../../shared/print/homePrint'
import type { Layout, PrintJob } from '../../shared/print/job'
import { cutToBytes } from '../../shared/values'
import type { Host } from '../host'
import type { Renderer } from './hiddenPage'
import { layOut } from './layout'

const DRAFTS_FOLDER = `${PUBLISH_FOLDER}/Drafts`

export type HomeJob = PrintJob & { local: LocalPrint }

/** What `homeSheets.worker.ts` is given. */
export interface SheetOrder {
  pdf: Uint8Array
  title: string
  local: LocalPrint
  /** For two to a sheet: the numbers of the pages to take, and their size. */
  pages: number[]
  page: Layout['sheet']
  rightToLeft: boolean
}

type SheetWork = { makeSheets(order: SheetOrder): Promise<Uint8Array> }

export async function layOutAtHome(host: Renderer, job: HomeJob, signal: AbortSignal) {
  const { local } = job
  const { pdf, sectionOfPage, ...book } = await layOut(host, job, signal)
  const pages = sectionOfPage.flatMap((id, place) => (id && (local.keep?.includes(id) ?? true) ? place + 1 : []))
  const title = `${job.title} - ${local.what}`
  const order = { pdf, title, local, pages, page: book.sheet, rightToLeft: isRtl(job.language) }
  const worker = workerFile(host.env.outFolder, 'homeSheets')
  const sheets = await withWorker(worker, (work: SheetWork) => work.makeSheets(order), signal)
  // The warnings are about the printed book.
  const layout: Layout = { ...book, warnings: [] }
  if (local.layout === 'reading') return { pdf: sheets, layout, stats: readingStats(book.pages, local) }
  return {
    pdf: sheets,
    layout: { ...layout, pages: Math.ceil(pages.length / 2), sheet: twoUpSheet(book.sheet, local.paper), links: [] },
    stats: twoUpStats(pages.length, book.pages, local),
  }
}

/** Asks where, and replaces a file that is there. */
export async function saveDraft(host: Host, job: HomeJob, pdf: Uint8Array, over: ShellWindow): Promise<SavePdfResult> {
  // Only the folder to start in: a book that cannot be written to can still be saved elsewhere.
  await realPathInside(job.folder, DRAFTS_FOLDER)
    .then((drafts) => drafts && mkdir(drafts, { recursive: true }))
    .catch(() => {})
  const name = `${cutToBytes(draftName(job.title, job.local), MAX_NAME_BYTES - '.pdf'.length)}.pdf`
  const filters = [{ name: 'PDF', extensions: ['pdf'] }]
  try {
    const file = await host.shell.showSaveDialog(
      { title: 'Save PDF', path: join(job.folder, DRAFTS_FOLDER, name), filters },
      over,
    )
    if (!file) return { ok: true }
    await writeAtomic(file, pdf)
    return { ok: true, file }
  } catch (failure) {
    return { ok: false, error: errorText(failure) }
  }
}
