// The two files of an order: takes the interior that was just published, makes the cover for it, and judges both.

import { join } from 'node:path'
import { isWithin, realOf } from '../../core/files/insideFolder'
import { readPlainFile } from '../../core/files/readPlainFile'
import { withWorker, workerFile } from '../../core/workers'
import { withoutIsbn } from '../../shared/book/details/isbn'
import { PUBLISH_FOLDER } from '../../shared/book/folders'
import { isRtl } from '../../shared/book/languages'
import { type ProjectRecord, titleOf } from '../../shared/book/project'
import { boundOf } from '../../shared/cover/boundSide'
import { languageCheck, spineCheck, thinSpineCheck } from '../../shared/cover/checks'
import { trimOf } from '../../shared/cover/geometry'
import { refuse } from '../../shared/errors'
import { MAX_EXCHANGE_BYTES } from '../../shared/exchange/pack'
import { judgePrintFile, type PdfFacts, type PrintFinding } from '../../shared/orders/findings'
import { interiorPageSize, type OrderPreviewJob } from '../../shared/orders/preview'
import type { PodSpec } from '../../shared/print/podSpec'
import { sentences } from '../../shared/print/printerChecks'
import { copiesPrinter } from '../../shared/print/targets'
import { SUPPORT_EMAIL } from '../../shared/shell/site'
import { asText, asTextList } from '../../shared/values'
import { makeCover } from '../cover/exports'
import { coverWrapJpeg, designForPrint, NO_COVER, wrapPictures } from '../cover/outputs'
import type { Host } from '../host'
import { pictureUrl } from '../pictureUrl'

export const NO_INTERIOR = 'Make the interior first (Publish → Printed copies).'
const TOO_LARGE =
  'A file is larger than the 50 MB the server takes (pictures are usually why). Make the pictures smaller and try again.'

/**
 * The worker as the main process sees it. It has to match what `pdfFacts.worker.ts` hands to
 * `serveCalls`.
 */
export type PdfReader = { readPdfFacts(data: Uint8Array): Promise<PdfFacts> }

/**
 * `interior` and `cover` are the bytes to upload; `shown` is for the preview. The fields left out
 * of it are added later: the order session knows the price and the copies, and the preview window
 * serves the interior.
 */
export interface OrderFiles {
  interior: Uint8Array
  cover: Uint8Array
  shown: Omit<OrderPreviewJob, 'interior' | 'totalCents' | 'copies'>
}

/** The file goes to the server, so the window must not be able to name just any. */
async function readInterior(bookFolder: string, file: unknown): Promise<Buffer> {
  const paths = [join(bookFolder, PUBLISH_FOLDER), asText(file)]
  // Folder and file are both resolved first, and the file is then tested and read by its resolved
  // path, not by the one that was passed in. Either failing to resolve counts as no interior.
  const [publish, real] = await Promise.all(paths.map(realOf))
  if (!publish || !real || !isWithin(publish, real) || !/\.pdf$/i.test(real)) refuse(NO_INTERIOR)
  const bytes = await readPlainFile(real)
  // The ending alone proves little, so the first five bytes must be a PDF's signature too.
  return bytes.toString('latin1', 0, 5) === '%PDF-' ? bytes : refuse(NO_INTERIOR)
}

/**
 * For findings that belong to no single page or spot, hence the empty lists.
 */
function wholeFile(kind: PrintFinding['kind'], what: PrintFinding['what'], text: string): PrintFinding {
  return { kind, what, text, pages: [], marks: [] }
}

/** The spine is that of `pages`, whatever count the design was last opened with. */
async function makeWrap(host: Host, project: ProjectRecord, pages: number, pod: PodSpec) {
  // One `spec` serves the cover, its picture and the checks, so that all of them work with the
  // same page count and printer.
  const spec = { target: 'copies-paperback', pages, custom: copiesPrinter(pod) } as const
  const made = (await makeCover(host, project, spec.target, {}, spec)) ?? refuse('The cover could not be made.')
  const { jpeg, ...figures } = await coverWrapJpeg(host, project, spec)
  const design = (await designForPrint(project)) ?? refuse(NO_COVER)
  // A book bound on the right has its front cover to the left of the spine.
  const wrap = { ...figures, frontOnLeft: boundOf(design) === 'right' }
  // The designer has shown its other notes, but has seen neither this spine nor a language that was set since.
  const { meta } = project
  // `spec` is spread last, so its page count wins: a design last opened at 200 pages is judged at
  // 240 if that is what the order has.
  const printed = { ...design, ...spec }
  const notes = meta.printCover
    ? made.notes
    : sentences(
        thinSpineCheck(printed, meta, 'The copies come without its spine words.'),
        spineCheck(printed, meta),
        languageCheck(design, meta),
      )
  const coverPreview = pictureUrl('jpeg', jpeg)
  const pictures = await wrapPictures(host, project, spec)
  return { cover: await readPlainFile(made.path), pictures, notes, wrap, coverPreview }
}

/** The preview turns such a book's pages from the right, which the printer's binding need not do. */
function readingOrderNote({ printer, name }: PodSpec): string {
  const known =
    printer === 'lulu'
      ? `${name} asks for such a book’s inside pages in reverse order, and this file has the first page first`
      : `Folvane does not know how ${name} binds such a book`
  return `This book reads right to left. ${known}, so the copies may come bound on the left, not as they are shown here. Ask ${SUPPORT_EMAIL} before you pay.`
}

/**
 * Gathers everything an order needs before it starts. Faults in the files do not throw but become
 * findings, and one of kind `problem` later keeps the order session from sending. A missing
 * interior or cover design does throw.
 */
export async function makeOrderFiles(
  host: Host,
  project: ProjectRecord,
  { interiorFile, ofWords }: { interiorFile?: unknown; ofWords?: unknown },
  pages: number,
  pod: PodSpec,
): Promise<OrderFiles> {
  const { folder, meta, pageSetup } = project
  const { bleed, safety, minPages, maxPages } = pod
  const rightToLeft = isRtl(meta.language)
  const trim = trimOf(pageSetup.size)
  const sheet = interiorPageSize(trim, bleed)
  // Done before the worker starts and the cover is made, so that a missing interior is refused
  // without that work.
  const interior = await readInterior(folder, interiorFile)

  return withWorker(workerFile(host.env.outFolder, 'pdfFacts'), async ({ readPdfFacts }: PdfReader) => {
    // The interior is examined while the cover is being made. The cover's own facts must wait for
    // the finished file, but use the same worker, which is why all this happens inside the
    // callback.
    const [facts, { cover, pictures, notes, wrap, coverPreview }] = await Promise.all([
      readPdfFacts(interior),
      makeWrap(host, { ...project, meta: withoutIsbn(meta) }, pages, pod),
    ])
    const { pages: coverPages } = await readPdfFacts(cover)
    // The pictures come from `wrapPictures`, not from the PDF reader, and replace the `images` of
    // each cover page before it is judged.
    const coverFacts = { pages: coverPages.map((page) => ({ ...page, images: pictures })) }
    // Interior findings come before those on the cover. Size is judged per file, not as a sum: two
    // files of 30 MB pass a limit of 50 MB, while one of 60 MB adds a problem.
    const findings = [
      ...judgePrintFile(facts, { what: 'interior', ...sheet, minPages, maxPages }),
      ...asTextList(ofWords).map((text) => wholeFile('warning', 'interior', text)),
      ...(rightToLeft ? [wholeFile('warning', 'interior', readingOrderNote(pod))] : []),
      ...judgePrintFile(coverFacts, { what: 'cover' }),
      ...notes.map((note) => wholeFile('warning', 'cover', note)),
      ...(Math.max(interior.length, cover.length) > MAX_EXCHANGE_BYTES
        ? [wholeFile('problem', 'interior', TOO_LARGE)]
        : []),
    ]
    const title = titleOf(project)
    return { interior, cover, shown: { title, pages, rightToLeft, coverPreview, wrap, trim, bleed, safety, findings } }
  })
}
