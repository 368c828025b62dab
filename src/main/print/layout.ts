// Chromium's own paged layout, printed twice. The first pass finds the page of every mark. The blank pages, running
// heads, folios and contents are planned from that, and the second pass prints the book with them.

import type { HiddenPage, SchemeHandler } from '../../desktop/port'
import { isOneSidedSpiral } from '../../shared/book/paper/bindings'
import { errorText, Refusal, refuse } from '../../shared/errors'
import { fontFamiliesIn } from '../../shared/fonts/missingFonts'
import { oversizePage } from '../../shared/print/figures'
import type { Layout, PageLink, PrintJob } from '../../shared/print/job'
import { layoutChecks } from '../../shared/print/layoutChecks'
import { type Plan, planPages, sideOf, verifyPlan, verifyRoomForText, verifyTrueSize } from '../../shared/print/plan'
import type { LayoutPage, Places, Survey } from '../../shared/print/survey'
import { logFailure } from '../logFailure'
import { assetHandler } from '../shell/assetScheme'
import { finishPdf } from './finish'
import { openHiddenPage, type Renderer } from './hiddenPage'
import { readLetters } from './letters'
import { readPlaces } from './places'
import { blankPictures, type PrintPictures, printPictures } from './printPictures'

/**
 * In milliseconds, so five minutes for each hidden page. A layOut that has to start over with the
 * real pictures gets the full time again.
 */
export const LAYOUT_LIMIT = 300_000

export interface LaidOutBook extends Layout, Pick<Plan, 'sectionOfPage'> {
  pdf: Uint8Array
}

const isReadingCopy = (job: PrintJob) => job.local?.layout === 'reading'

/**
 * Ties the name, arguments and result of a call into the hidden page to one method of LayoutPage,
 * so a change there shows up here as a type error.
 */
function call<Name extends keyof LayoutPage>(page: HiddenPage, name: Name, ...args: Parameters<LayoutPage[Name]>) {
  return page.call<Awaited<ReturnType<LayoutPage[Name]>>>(name, ...args)
}

/**
 * Loads, measures and prints the book without its running heads and folios, then plans from where
 * the marks fell. The page is left loaded, because printTwice settles and prints the same one
 * again.
 */
async function firstPass(page: HiddenPage, job: PrintJob) {
  const { title, html, css, fontCss, language, pageSetup, pod } = job
  const readingCopy = isReadingCopy(job)
  const book = { title, html, css, fontCss, language, pageSetup, pod, readingCopy }
  const loaded = await call(page, 'loadBook', book)
  const survey = { ...loaded, ...(await call(page, 'measureBook', loaded)) }
  const places = readPlaces(await page.printToPdf())
  // A plan made from places at a wrong scale would be wrong throughout, so the size is checked
  // first.
  verifyTrueSize(survey, places)
  const plan = planPages(survey, places, {
    title: job.bookHead,
    oneSided: isOneSidedSpiral(job.pageSetup),
    readingCopy,
  })
  return { survey, places, plan }
}

/**
 * Turns places within the printed area into boxes on the sheet. A link is dropped when either its
 * own mark or its target's was not found.
 */
function pageLinks({ links, sheet, area, inkRoom, filledPages }: Survey, { marks }: Places): PageLink[] {
  const withoutMargins = new Set(filledPages.map(({ id }) => marks.get(id)?.page))
  const cutOff = oversizePage(sheet).height - sheet.height
  return links.flatMap(({ id, to, text, width, height }) => {
    const [from, target] = [marks.get(id), marks.get(to)]
    if (!from || !target) return []
    // On a filled page the left margin is 0 and the extra height of the oversize page is taken off
    // the top. If that page were 10 high and the sheet 9, a mark at 3 would land at 2, less
    // inkRoom. Other pages add the margins of their side.
    const [left, top] = withoutMargins.has(from.page) ? [0, -cutOff] : [area.left[sideOf(from.page)], area.top]
    return {
      page: from.page,
      box: { left: left + from.left, top: top + from.top - inkRoom, width, height },
      text,
      to: target.page,
    }
  })
}

/** The whole layout, in a page that has not served another job. */
export async function printTwice(page: HiddenPage, job: PrintJob): Promise<LaidOutBook> {
  const { survey, places, plan } = await firstPass(page, job)
  await call(page, 'settleBook', plan.settlement)
  const pdf = await page.printToPdf()
  const finalPlaces = readPlaces(pdf)
  // The second print must bear out the plan that was made from the first, or its contents and
  // folios could name wrong pages.
  verifyPlan(plan, places, finalPlaces)
  verifyTrueSize(survey, finalPlaces)
  const letters = await readLetters(pdf, fontFamiliesIn(job.css + job.html + job.fontCss))
  const checks = layoutChecks({ ...survey, letters }, plan, job)
  const layout = { pages: plan.pages, sheet: survey.sheet, links: pageLinks(survey, finalPlaces), ...checks }
  // Comes last because it removes the marks from these same bytes, and readPlaces needs them. It
  // also refuses the file if the number of page boxes differs from the planned pages.
  finishPdf(pdf, layout)
  return { ...layout, sectionOfPage: plan.sectionOfPage, pdf }
}

/** Every job gets a fresh hidden page, so that no state leaks into the next. */
async function inHiddenPage<T>(
  host: Renderer,
  job: PrintJob,
  signal: AbortSignal,
  serving: (files: SchemeHandler) => SchemeHandler | Promise<SchemeHandler>,
  work: (page: HiddenPage) => Promise<T>,
): Promise<T> {
  // An abort listener does not fire for a signal that is already aborted, so this has to be asked
  // before anything is opened.
  signal.throwIfAborted()
  if (!isReadingCopy(job)) verifyRoomForText(job.pageSetup)
  const files = assetHandler(() => job.folder)
  const opening = Promise.resolve(serving(files)).then((serve) => openHiddenPage(host, 'layout', serve))
  let stop: (reason: unknown) => void = () => {}
  const stopped = new Promise<never>((_, reject) => (stop = reject))
  const onAbort = () => stop(signal.reason)
  const timer = setTimeout(() => stop(new Refusal('Laying out the pages took too long.')), LAYOUT_LIMIT)
  signal.addEventListener('abort', onAbort)
  try {
    // Losing the race does not stop the work by itself; closing the page below ends its use.
    return await Promise.race([opening.then(work), stopped])
  } catch (failure) {
    if (failure instanceof Refusal) throw failure
    // The final full stop is cut because the reason goes in brackets: "Disk full." becomes "(Disk
    // full). Please try again."
    return refuse(`The pages could not be laid out (${errorText(failure).replace(/\.$/, '')}). Please try again.`)
  } finally {
    clearTimeout(timer)
    signal.removeEventListener('abort', onAbort)
    // After a timeout or abort the page may still be opening, so it is closed whenever it arrives,
    // without keeping the caller waiting. A failed opening leaves nothing to close.
    opening.then(
      (page) => page.close().catch(logFailure),
      () => {},
    )
  }
}

/** For the proof, the print-ready PDF and whatever else puts a book on paper. */
export async function layOut(host: Renderer, job: PrintJob, signal: AbortSignal): Promise<LaidOutBook> {
  let pictures: PrintPictures | undefined
  // Sets pictures before the page opens, so the work that follows can rely on it for fill.
  const withPictures = (which: 'blank' | 'real') => async (files: SchemeHandler) => {
    pictures = await printPictures(files, host, job, signal)
    return pictures[which]
  }
  const filled = await inHiddenPage(host, job, signal, withPictures('blank'), async (page) => {
    const book = await printTwice(page, job)
    const pdf = await pictures?.fill(book.pdf)
    return pdf && { ...book, pdf }
  })
  // When fill gives nothing back, the whole book is laid out again in a new page, this time with
  // the real pictures.
  return filled ?? inHiddenPage(host, job, signal, withPictures('real'), (page) => printTwice(page, job))
}

/** The same layout, stopped as soon as the number of pages is known. */
export function countPages(
  host: Renderer,
  job: PrintJob,
  signal: AbortSignal,
): Promise<Pick<Layout, 'pages' | 'problems'>> {
  // Blank pictures are enough here, as nothing is kept of the print. The letters are not read, so
  // the problems come from the survey and the plan alone.
  return inHiddenPage(host, job, signal, blankPictures, async (page) => {
    const { survey, plan } = await firstPass(page, job)
    return { pages: plan.pages, problems: layoutChecks(survey, plan, job).problems }
  })
}
