// On screen the body is as wide as the page area, so every line breaks as it will on paper.

import { CLASS, frontClass } from '../../shared/book/markup'
import { PIXELS_PER_INCH } from '../../shared/book/paper/pageSizes'
import { KDP_DPI } from '../../shared/print/sharpness'
import { PAPER } from '../../shared/print/sheets'
import type { FilledPageMark, PageGeometry } from '../../shared/print/survey'
import { placeOfWords, wordsFault } from '../spread/wordsFault'
import { all, block, outerHeight } from './dom'

/** How many pixels a box may reach past the text before it counts as running into the margin. */
const OVERFLOW_TOLERANCE = 3

const BLOCKS = `p, li, h1, h2, h3, h4, h5, h6, td, th, dt, dd, table, img, blockquote, pre, figcaption, .${CLASS.writeLine}`

export interface Misfits {
  tooWide: HTMLElement[]
  /** By filled page. */
  faults: Map<HTMLElement, FilledPageMark['fault']>
  /** The dots per inch of each picture that has too few. */
  soft: Map<HTMLImageElement, number>
}

type Edges = Pick<DOMRect, 'left' | 'right'>

function pastTextEdge(text: Edges, box: DOMRect): boolean {
  return box.width > 0 && (box.right > text.right + OVERFLOW_TOLERANCE || box.left < text.left - OVERFLOW_TOLERANCE)
}

function reachesPast(text: Edges, element: HTMLElement): boolean {
  if (pastTextEdge(text, element.getBoundingClientRect())) return true
  if (element.scrollWidth <= element.clientWidth + 1) return false
  const content = new Range()
  content.selectNodeContents(element)
  return pastTextEdge(text, content.getBoundingClientRect())
}

function tooWideIn(section: HTMLElement): HTMLElement[] {
  const { left, right } = section.getBoundingClientRect()
  const padding = Number.parseFloat(getComputedStyle(section).paddingLeft)
  const text = { left: left + padding, right: right - padding }
  const wide = all(section, BLOCKS).filter(
    (element) => reachesPast(text, element) && !element.closest(`.${PAPER.filledPage}`),
  )
  // The innermost tell the pages: a table begins on one, its wide cells stand on many.
  return wide.filter((element, place) => !element.contains(wide[place + 1] ?? null))
}

function runningOverIn(section: HTMLElement): HTMLElement[] {
  if (section.scrollWidth <= section.clientWidth) return []
  const page = section.getBoundingClientRect()
  return all(section, `:scope > :not(.${PAPER.filledPage})`).filter((child) => {
    const { left, right } = child.getBoundingClientRect()
    return child.scrollWidth > child.clientWidth || (right > left && (left < page.left || right > page.right))
  })
}

/**
 * One block that is wider than the page would make the browser shrink the whole book. Clipping its section would
 * also cut the pictures there that fill their page.
 */
function clipToPage(element: HTMLElement): void {
  const clip = block(PAPER.clipped)
  element.replaceWith(clip)
  clip.append(element)
}

/** With the headings and labels that must stay with it. */
function keptHeight(element: Element): number {
  const before = element.previousElementSibling
  return outerHeight(element) + (before && getComputedStyle(before).breakAfter === 'avoid' ? keptHeight(before) : 0)
}

/** At the foot of a title page that is full, or runs onto a second, these would stand on its last lines. */
function crowdedColophons(pageHeight: number): HTMLElement[] {
  return all(document, `.${frontClass('title')} .${CLASS.bookColophon}`).filter((colophon) => {
    const { top, bottom } = colophon.getBoundingClientRect()
    const isUnder = (line: Element) => {
      const box = line.getBoundingClientRect()
      return line !== colophon && !line.matches(`.${CLASS.blank}`) && box.bottom > top && box.top < bottom
    }
    const section = colophon.closest('section')
    return !!section && (section.offsetHeight > pageHeight || [...section.children].some(isUnder))
  })
}

/** However these are split, one line stands alone, and the browser would sooner leave a widow than move them whole. */
function threeLineParagraphs(): HTMLElement[] {
  return all(document, 'p').filter(
    (paragraph) => Math.round(paragraph.offsetHeight / Number.parseFloat(getComputedStyle(paragraph).lineHeight)) === 3,
  )
}

function faultOf(page: HTMLElement, { sheet, area }: PageGeometry): FilledPageMark['fault'] {
  const bandHeight = page.querySelector(`.${PAPER.filledWords}`)?.clientHeight ?? 0
  if (bandHeight > (sheet.height - area.top) * PIXELS_PER_INCH) return 'hidden'
  const wordsArea = page.querySelector(`.${PAPER.spreadWordsArea}`)
  const bothPages = wordsArea?.parentElement?.getBoundingClientRect()
  if (!wordsArea || !bothPages) return undefined
  const room = wordsArea.getBoundingClientRect()
  const isLeftOfFold = ({ left, right }: Edges) => left + right < bothPages.left + bothPages.right
  const faults = all(page, `.${PAPER.spreadText}`).map((box) => {
    const words = placeOfWords(box)
    // Those that reach over the fold are on the other page too.
    return isLeftOfFold(words) === isLeftOfFold(room) ? wordsFault(words, room) : undefined
  })
  return faults.includes('cut') ? 'cut' : faults.find(Boolean)
}

/** A picture keeps its shape, whether its box shows all of it or only a part. */
function dotsPerInch(picture: HTMLImageElement): number {
  const { width, height } = picture.getBoundingClientRect()
  const scales = [width / picture.naturalWidth, height / picture.naturalHeight]
  const isWhole = getComputedStyle(picture).objectFit === 'contain'
  return Math.round(PIXELS_PER_INCH / (isWhole ? Math.min(...scales) : Math.max(...scales)))
}

function softPictures(): Misfits['soft'] {
  const drawn = all<HTMLImageElement>(document, 'section img').filter(
    (picture) => picture.naturalWidth > 0 && picture.offsetWidth > 0 && !/\.svg($|[?#])/i.test(picture.src),
  )
  return new Map(drawn.map((picture) => [picture, dotsPerInch(picture)] as const).filter(([, dpi]) => dpi < KDP_DPI))
}

export function wideTables(): HTMLElement[] {
  return all(document, 'table').filter((table) => {
    const room = table.parentElement && Number.parseFloat(getComputedStyle(table.parentElement).width)
    return room && table.offsetWidth > room + 1
  })
}

/** By steps, since its borders keep their width. No further than print can well be read. */
export function shrinkWideTables(): void {
  for (let share = 95; share >= 65; share -= 5) for (const table of wideTables()) table.style.fontSize = `${share}%`
}

/** For a reading copy, which has to stay on its sheet but not to look like the book. */
export function squeezeWideTables(): void {
  for (const table of wideTables()) table.style.overflowWrap = 'anywhere'
}

/** Removes the constraints that Chromium could only obey by spoiling the book. Returns what still does not fit. */
export function fitToPage(geometry: PageGeometry): Misfits {
  const { area } = geometry
  const sections = all(document, 'section')
  const tooWide = sections.flatMap(tooWideIn)
  const faults = new Map(all(document, `.${PAPER.filledPage}`).map((page) => [page, faultOf(page, geometry)]))
  const soft = softPictures()
  const runningOver = sections.flatMap(runningOverIn)
  const tallTables = all(document, 'table').filter(
    (table) => getComputedStyle(table).breakInside === 'avoid' && keptHeight(table) > area.height * PIXELS_PER_INCH + 1,
  )
  for (const colophon of crowdedColophons(area.height * PIXELS_PER_INCH)) colophon.style.position = 'static'
  for (const paragraph of threeLineParagraphs()) paragraph.style.breakInside = 'avoid'
  for (const element of runningOver) clipToPage(element)
  for (const table of tallTables) table.style.breakInside = 'auto'
  return { tooWide, faults, soft }
}
