// A chapter's first page: the gap above its title, as high as the book's style says, and the capital that opens the text.

import { CLASS, dropCapLinesClass } from '../../shared/book/markup'
import { PIXELS_PER_INCH } from '../../shared/book/paper/pageSizes'
import { PAPER } from '../../shared/print/sheets'
import type { PageGeometry } from '../../shared/print/survey'
import { all } from './dom'

/** As many lines as a paragraph may need to begin on a page: those of a dropped capital. */
const FIRST_LINES = 3
const PICTURE = `.${CLASS.picture}, .${CLASS.illus}, .${PAPER.filledPage}, .${PAPER.spreadPage}`

/** Where the title ends with all that must stay on its page. Undefined where the section opens with something else. */
function endOfOpening(section: Element): number | undefined {
  let end: number | undefined
  for (const block of section.children) {
    const { top, height } = block.getBoundingClientRect()
    const { breakBefore, breakAfter, lineHeight } = getComputedStyle(block)
    if (block.matches(PICTURE) || breakBefore !== 'auto') break
    if (height === 0) continue
    if (breakAfter !== 'avoid') return top + Math.min(height, FIRST_LINES * (Number.parseFloat(lineHeight) || 0))
    end = top + height
  }
  return end
}

/** Paragraphs that end beside the capital. A page's end after one of them would cut the letter in two. */
function besideDropCap(first: HTMLElement): HTMLElement[] {
  const depth = first.matches(`.${dropCapLinesClass(2)}`) ? 2 : 3
  const foot = first.getBoundingClientRect().top + depth * Number.parseFloat(getComputedStyle(first).lineHeight)
  const paragraphs: HTMLElement[] = []
  let next: Element | null = first
  while (next instanceof HTMLParagraphElement && next.getBoundingClientRect().bottom < foot - 1) {
    paragraphs.push(next)
    next = next.nextElementSibling
  }
  return paragraphs
}

/** Lowers the gap where a long title has no room under it: it would be parted, or leave its first page empty. */
function fitGaps({ area }: PageGeometry): void {
  const openings = all(document, 'section').map((section) => {
    const { top } = section.getBoundingClientRect()
    const overhang = Math.ceil((endOfOpening(section) ?? top) - top - area.height * PIXELS_PER_INCH)
    return { section, overhang, gap: Number.parseFloat(getComputedStyle(section).paddingTop) }
  })
  for (const { section, overhang, gap } of openings)
    if (overhang > 0) section.style.paddingTop = `${Math.max(0, gap - overhang)}px`
}

export function settleOpenings(geometry: PageGeometry): void {
  for (const paragraph of all(document, `p.${CLASS.dropCap}`).flatMap(besideDropCap))
    paragraph.style.breakAfter = 'avoid'
  fitGaps(geometry)
}
