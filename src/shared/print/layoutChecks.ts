// What is wrong with a laid-out book, as sentences. Pages are counted as the proof counts them.

import { isOneSidedSpiral, isSpiral } from '../book/paper/bindings'
import { hasBleed } from '../book/paper/pageSetup'
import { missingPagesMessage } from '../publish/pageChecks'
import { decimal, firstFew, plainCountText } from '../values'
import type { Layout, PrintJob } from './job'
import { type Plan, sideOf } from './plan'
import { leastMargin, printChecks, sentences } from './printerChecks'
import { filledPageSize, KDP_DPI } from './sharpness'
import { MARGIN_LINE_ROOM, PAPER, printsInMargin } from './sheets'
import type { FilledPageMark, SoftPictureMark, Survey } from './survey'

/**
 * Letters are kept in the order given, since messages show the first six and group pages by them.
 */
export interface PageLetters {
  page: number
  letters: string[]
}

/** Only the finished PDF tells them. */
export interface LetterFaults {
  /** The pages on which a letter is printed as an empty box, or as a gap, because no font has it. */
  missing: number[]
  /** What came from another font of this computer, because the book's fonts do not have it. */
  borrowed: PageLetters[]
}

/**
 * `letters` may be absent, because a layout can be checked before there is a PDF to read. The
 * checks then treat it as no faults.
 */
type Findings = Pick<Survey, 'sections' | 'filledPages' | 'softPictures' | 'tooWide' | 'missingPictures'> & {
  letters?: LetterFaults
}
type Pages = Pick<Plan, 'pages' | 'pageOf' | 'settlement'>
type Job = Pick<PrintJob, 'pageSetup' | 'pod' | 'missingFonts' | 'missingPages' | 'bookWarnings' | 'css'>

/**
 * Expects at least one page and keeps the order given. Nine pages become "pages 1, 2, 3, 4, 5, 6,
 * 7, 8 and 1 more". The callers deal with an empty list first.
 */
function pagesSaid(pages: number[]): string {
  const more = pages.length > 8 ? ` and ${pages.length - 8} more` : ''
  return `${pages.length > 1 ? 'pages' : 'page'} ${pages.slice(0, 8).join(', ')}${more}`
}

/**
 * Like the other message functions here, gives undefined when there is nothing to report, and
 * `sentences` leaves that out of the list.
 */
function hiddenTextMessage(pages: number[]): string | undefined {
  if (pages.length === 0) return undefined
  return `LAYOUT PROBLEM: some text did not fit and is hidden on ${pagesSaid(pages)}. Do not publish this proof.`
}

function missingPicturesMessage(names: string[]): string | undefined {
  if (names.length === 0) return undefined
  return `PICTURES MISSING: ${plainCountText(names.length, 'picture')} could not be found (${firstFew(names, 5)}). The pages show empty space where they belong. Do not publish this proof: put the pictures in the book’s Illustrations folder, or open the folder that holds them as the book.`
}

/**
 * The verb and pronouns follow the number of fonts. Unlike pictures, the names are not cut short,
 * since every one of them has to be added or replaced.
 */
function missingFontsMessage(names: string[]): string | undefined {
  if (names.length === 0) return undefined
  const [is, its, it] = names.length > 1 ? ['are', 'their', 'them'] : ['is', 'its', 'it']
  return `MISSING FONT: ${names.join(', ')} ${is} not on this computer, so a similar font is shown in ${its} place. Add ${it} in Settings > Text > Fonts from Google Fonts, or set those words in another font, before publishing.`
}

function pastMarginMessage(pages: number[]): string | undefined {
  if (pages.length === 0) return undefined
  return `PAST THE MARGIN: something on ${pagesSaid(pages)} is wider than the text area and runs into the margin (a word with no place to break, a table or a picture). A printer may refuse the file or cut it off. Go to ${pages.length > 1 ? 'those pages' : 'that page'} in Proof Book and shorten or break what is too wide.`
}

function missingLettersMessage(pages: number[]): string | undefined {
  if (pages.length === 0) return undefined
  return `MISSING LETTERS: no font on this computer has some of the letters or signs on ${pagesSaid(pages)}, so they print as empty boxes or gaps. Go to ${pages.length > 1 ? 'those pages' : 'that page'} in Proof Book, and set them in a font that has them or take them out.`
}

/**
 * Pages are grouped by the shortened text, not by the full list of letters. Two pages with more
 * than six letters therefore share an entry when their first six agree, even if the rest differ.
 * The map keeps the order in which groups first appear, and five groups are named.
 */
function borrowedLettersMessage(borrowed: PageLetters[]): string | undefined {
  const pagesOf = new Map<string, number[]>()
  for (const { page, letters } of borrowed) {
    const few = letters.slice(0, 6).join(' ') + (letters.length > 6 ? ' …' : '')
    pagesOf.set(few, [...(pagesOf.get(few) ?? []), page])
  }
  if (pagesOf.size === 0) return undefined
  const named = Array.from(pagesOf, ([letters, pages]) => `${letters} (${pagesSaid(pages)})`)
  const more = named.length > 5 ? ', and others' : ''
  return `NOT IN THE BOOK’S FONTS: ${named.slice(0, 5).join(', ')}${more}. These print in whatever font this computer has for them. Set them in a font that has them, or take them out.`
}

/**
 * Warns about an edge when three things hold together: its margin is smaller than the printer's
 * least plus the room for a line, the CSS prints that line in the margin, and at least one page
 * has text for it. Dropping the last test would warn of running heads in a book whose pages have
 * none.
 */
function crampedMargins({ settlement }: Pages, { css, pageSetup, pod }: Job): string[] {
  const least = leastMargin(pageSetup, pod)
  // The comparison and the advice share this rounded figure, so a margin set to the number in the
  // sentence passes.
  const needed = decimal(least + MARGIN_LINE_ROOM)
  const cramped = (edge: 'top' | 'bottom', line: 'heads' | 'folios', name: string) =>
    pageSetup.margins[edge] < needed &&
    printsInMargin(css, PAPER[line]) &&
    settlement[line].some(Boolean) &&
    `The ${edge} margin has no room for the ${name}: the printer needs them ${least} in from the page’s edge. Make it at least ${needed} in (Settings → Page → Margins), or turn them off.`
  return sentences(cramped('top', 'heads', 'running heads'), cramped('bottom', 'folios', 'page numbers'))
}

/**
 * A section ends where the next one starts, or after the last page of the book, so the sections
 * must be in book order.
 */
function titlePageTooLong({ sections }: Findings, { pages, pageOf, settlement }: Pages): string | undefined {
  const runsOn = sections.some(({ id, kind }, place) => {
    const next = sections[place + 1]?.id
    // A blank page put in before the next section is not part of this one. If a title is on page 1
    // and the next section on page 3 after a blank, the end is 3 - 1 = 2, and the title has one
    // page.
    const end = next ? pageOf(next) - Number(settlement.blanksBefore.includes(next)) : pages + 1
    return kind === 'title' && end - pageOf(id) > 1
  })
  if (!runsOn) return undefined
  return 'The title page is too long for one page and runs onto a second. Take out blank lines on it, or make its words smaller, until it fits.'
}

/**
 * `halves` must hold just the filled pages that belong to a spread, since `spread` is compared
 * with the side on which the plan puts the page. A one-sided spiral book is spared that first
 * warning but still gets the ones about words that are low or cut.
 */
function spreadChecks(halves: FilledPageMark[], { pageOf }: Pages, { pageSetup }: Job): string[] {
  const wrong = halves.filter(({ id, spread }) => sideOf(pageOf(id)) !== spread).map(({ id }) => pageOf(id))
  const having = (fault: FilledPageMark['fault']) =>
    halves.filter((half) => half.fault === fault).map(({ id }) => pageOf(id))
  const [low, cut] = [having('low'), having('cut')]
  return sentences(
    wrong.length > 0 &&
      !isOneSidedSpiral(pageSetup) &&
      `A spread’s pages are on the wrong sides of the book (page ${wrong.join(', ')}): its left page must be a left-hand page.`,
    low.length > 0 &&
      `A spread’s words run below the bottom margin (page ${low.join(', ')}), where they may be cut off: move the words’ box up in Layout’s Spread view, or make the words smaller.`,
    cut.length > 0 &&
      `A spread’s words run into the fold or off the page (page ${cut.join(', ')}), where some are lost: move the words’ box in Layout’s Spread view, or make it narrower.`,
  )
}

/**
 * Gives each picture as its page and dots per inch, such as "4 (200), 9 (150)". After twenty, the
 * rest are just counted: 25 pictures end in "and 5 more".
 */
function softPages(pictures: SoftPictureMark[], { pageOf }: Pages): string {
  const all = pictures.map(({ id, dpi }) => `${pageOf(id)} (${dpi})`)
  return all.length > 20 ? `${all.slice(0, 20).join(', ')} and ${all.length - 20} more` : all.join(', ')
}

/**
 * Splits soft pictures by whether they fill the page, because the remedies differ: a full page
 * needs a certain number of pixels, while another picture can also be made smaller.
 */
function pictureChecks({ filledPages, softPictures }: Findings, plan: Pages, { pageSetup, pod }: Job): string[] {
  if (isSpiral(pageSetup)) return []
  const filling = softPictures.filter(({ fillsPage }) => fillsPage)
  const others = softPictures.filter(({ fillsPage }) => !fillsPage)
  // The order of the list matters: when both a picture and a paper color reach the edge, the
  // sentence speaks of the picture.
  const toEdge = ['picture', 'color'].find((what) => filledPages.some((page) => page.toEdge === what))
  const { width, height } = filledPageSize(pageSetup)
  // Rounded before `Math.ceil`, so that a tiny floating-point excess does not ask for one more
  // pixel.
  const pixels = (inches: number) => Math.ceil(decimal(inches * KDP_DPI))
  return sentences(
    !pod &&
      !hasBleed(pageSetup) &&
      toEdge &&
      `${toEdge === 'picture' ? 'A picture' : 'A spread’s paper color'} fills its page, but the book is set to print without bleed: Amazon would leave a white edge or refuse the file. Turn on Settings → Page → “Pictures run to the page’s edge”.`,
    filling.length > 0 &&
      `${filling.length > 1 ? 'Pictures that fill their pages are' : 'A picture that fills its page is'} below ${KDP_DPI} dots per inch at that size, on page ${softPages(filling, plan)}. It will print soft: use a larger picture (${pixels(width)} × ${pixels(height)} pixels covers the page).`,
    others.length > 0 &&
      `${others.length > 1 ? 'Pictures' : 'A picture'} will print soft, below ${KDP_DPI} dots per inch, on page ${softPages(others, plan)}: use a larger original, or make the picture smaller on the page.`,
  )
}

/**
 * Turns the survey's marks into page numbers through the plan, then sorts the resulting sentences
 * into problems, which stop publishing, and warnings, which do not. The order of the calls is the
 * order in which the reader sees them.
 */
export function layoutChecks(
  found: Findings,
  plan: Pages,
  job: Job,
): Pick<Layout, 'problems' | 'warnings' | 'ofWords'> {
  // Several marks can lie on one page, so repeats are dropped after the ids have become pages. The
  // comparison is needed because a plain sort would order numbers as text. `pageOf` is passed on
  // its own and must work without its object.
  const pagesOf = (ids: string[]) => [...new Set(ids.map(plan.pageOf))].sort((a, b) => a - b)
  const halves = found.filledPages.filter(({ spread }) => spread)
  const hiding = found.filledPages.filter(({ fault }) => fault === 'hidden').map(({ id }) => id)
  // Built once and used twice: these sentences are also spread into `warnings`, so a check added
  // here shows up in both lists.
  const ofWords = sentences(
    pastMarginMessage(pagesOf(found.tooWide)),
    missingLettersMessage(found.letters?.missing ?? []),
    borrowedLettersMessage(found.letters?.borrowed ?? []),
    titlePageTooLong(found, plan),
    ...spreadChecks(halves, plan, job),
  )
  return {
    problems: sentences(
      missingPagesMessage(job.missingPages),
      hiddenTextMessage(pagesOf(hiding)),
      missingPicturesMessage(found.missingPictures),
      missingFontsMessage(job.missingFonts),
    ),
    warnings: sentences(
      ...job.bookWarnings,
      ...ofWords,
      ...pictureChecks(found, plan, job),
      ...printChecks(plan.pages, job.pageSetup, job.pod),
      ...crampedMargins(plan, job),
    ),
    ofWords,
  }
}
