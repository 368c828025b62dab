// From where things fell in the first pass to the finished book: its blank pages, folios and running heads.

import type { PageSetup } from '../book/paper/pageSetup'
import { PIXELS_PER_INCH } from '../book/paper/pageSizes'
import { refuse } from '../errors'
import { oversizePage, textHeightOf, textWidthOf } from './figures'
import { headText } from './sheets'
import type { Places, SectionMark, Settlement, Side, Survey } from './survey'

const LEAST_TEXT_INCHES = 0.5
const LAYOUT_UNSTEADY =
  'The pages did not come out as they were laid out, so no PDF was made of them. Please try again.'

export interface Plan {
  pages: number
  /** The page of each mark in the finished book. */
  pageOf(id: string): number
  /** For each page the id of its section; null for a blank page that was put in. */
  sectionOfPage: (string | null)[]
  settlement: Settlement
}

interface Heads {
  /** Stands over the versos, unless the book is printed on one side. */
  title: string
  oneSided: boolean
  /** Every page is headed by its chapter's title. */
  readingCopy?: boolean
}

export function sideOf(page: number): Side {
  return page % 2 === 1 ? 'recto' : 'verso'
}

/**
 * Chromium treats `break-before: left` or `right` as a plain break. Returns the first-pass pages that need a blank page
 * before them, each with its mark.
 */
function wrongSides(starts: Survey['starts'], firstPageOf: (id: string) => number): Map<number, string> {
  const asked = new Map<number, { id: string; side: Side }>()
  for (const { id, side } of starts) {
    const page = firstPageOf(id)
    // Of two nested elements that start one page, the blank goes before the outer, and the inner decides the side.
    asked.set(page, { id: asked.get(page)?.id ?? id, side })
  }
  const wrong = new Map<number, string>()
  for (const [page, { id, side }] of asked) {
    // A book never opens on a blank page.
    if (page > 1 && sideOf(page + wrong.size) !== side) wrong.set(page, id)
  }
  return wrong
}

/** Odd folios belong on rectos, and printers check it: a first chapter that opens on a verso is page 2. */
function pageOne(firstChapter: number, { oneSided, readingCopy }: Heads): number {
  return sideOf(firstChapter) === 'verso' && !oneSided && !readingCopy ? firstChapter - 1 : firstChapter
}

export function planPages(
  survey: Pick<Survey, 'sections' | 'starts' | 'filledPages'>,
  first: Places,
  heads: Heads,
): Plan {
  const firstPageOf = (id: string) => first.marks.get(id)?.page ?? refuse(LAYOUT_UNSTEADY)
  const wrong = wrongSides(survey.starts, firstPageOf)
  const pushed = [...wrong.keys()]
  const pageOf = (id: string) => {
    const page = firstPageOf(id)
    return page + pushed.findLastIndex((start) => start <= page) + 1
  }

  const pages = first.pages + wrong.size
  const blanks = new Set([...wrong.values()].map((id) => pageOf(id) - 1))
  const bare = new Set([...blanks, ...survey.filledPages.map(({ id }) => pageOf(id))])
  const openings = new Map(survey.sections.map((section) => [pageOf(section.id), section]))
  const firstChapter = survey.sections.find((section) => section.first)
  const pagesBefore = firstChapter ? pageOne(pageOf(firstChapter.id), heads) - 1 : pages
  const folioOf = (page: number) => Math.max(0, page - pagesBefore)

  const settlement: Settlement = {
    blanksBefore: [...wrong.values()],
    heads: [],
    folios: [],
    sectionFolios: Object.fromEntries(survey.sections.map(({ id }) => [id, folioOf(pageOf(id))])),
    filledVersos: survey.filledPages.map(({ id }) => id).filter((id) => sideOf(pageOf(id)) === 'verso'),
  }
  const bookHead = headText(heads.title)
  const sectionOfPage: Plan['sectionOfPage'] = []
  let section: SectionMark | undefined
  let chapterHead = ''
  for (let page = 1; page <= pages; page++) {
    section = openings.get(page) ?? section
    chapterHead = section?.head ?? chapterHead
    const kind = bare.has(page) ? undefined : section?.kind
    const hasHead = (kind === 'chapter' || kind === 'part') && !openings.has(page)
    const head = heads.oneSided || sideOf(page) === 'recto' ? chapterHead : bookHead
    sectionOfPage.push(blanks.has(page) ? null : (section?.id ?? null))
    if (heads.readingCopy) settlement.heads.push(section?.head ?? '')
    else settlement.heads.push(hasHead ? head : '')
    settlement.folios.push(kind === 'chapter' && folioOf(page) ? String(folioOf(page)) : '')
  }
  return { pages, pageOf, sectionOfPage, settlement }
}

/** Refuses unless the second pass came out as planned: the heads and the contents are right only then. */
export function verifyPlan(plan: Plan, first: Places, second: Places): void {
  const strayed = (id: string) => second.marks.get(id)?.page !== plan.pageOf(id)
  if (second.pages !== plan.pages || [...first.marks.keys()].some(strayed)) refuse(LAYOUT_UNSTEADY)
}

/** Chromium silently shrinks the whole book to fit content that is too wide for the page. */
export function verifyTrueSize({ gauge, sheet, area, inkRoom, filledPages }: Survey, { marks }: Places): void {
  const middle = marks.get(gauge)?.top ?? refuse(LAYOUT_UNSTEADY)
  const { height } = filledPages.some(({ id }) => marks.get(id)?.page === 1) ? oversizePage(sheet) : area
  // The page's height is rounded to whole pixels, and so is the mark's place.
  if (Math.abs(middle - inkRoom - height / 2) > 2 / PIXELS_PER_INCH)
    refuse('Something in the book is so much wider than the page that the text could not be set at its true size.')
}

/** The browser would put such margins aside, or make a page of every word. */
export function verifyRoomForText(setup: PageSetup): void {
  if (Math.min(textWidthOf(setup), textHeightOf(setup)) < LEAST_TEXT_INCHES)
    refuse('The margins leave no room for text on a page of this size (Settings → Page → Margins).')
}
