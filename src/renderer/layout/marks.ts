// Chromium writes each link target into the PDF as a named destination with its page. So every element whose page must
// be known becomes the target of a hidden link.

import { CLASS, frontClass } from '../../shared/book/markup'
import { PIXELS_PER_INCH } from '../../shared/book/paper/pageSizes'
import { PAPER } from '../../shared/print/sheets'
import type { FilledPageMark, LinkMark, Marks, SectionMark, SoftPictureMark } from '../../shared/print/survey'
import { oneOf, squeeze } from '../../shared/values'
import { all } from './dom'
import type { Misfits } from './measure'

type Mark = (element: Element) => string

function kindOf(section: Element): SectionMark['kind'] {
  if (section.matches(`.${CLASS.titlePage}, .${frontClass('title')}`)) return 'title'
  if (section.matches(`.${CLASS.partPage}`)) return 'part'
  return section.matches(`.${CLASS.bodyPage}`) ? 'chapter' : 'plain'
}

function sections(mark: Mark): SectionMark[] {
  return all(document, 'section').map((section) => ({
    id: mark(section),
    kind: kindOf(section),
    first: section.matches(`.${CLASS.firstChapter}`),
    head: section.querySelector(`.${CLASS.runningTitle}`)?.textContent,
  }))
}

function starts(mark: Mark): Marks['starts'] {
  return all(document, 'section, [style*="break-before"]').flatMap((element) => {
    const side = oneOf(['recto', 'verso'] as const, getComputedStyle(element).breakBefore)
    return side ? [{ id: mark(element), side }] : []
  })
}

function filledPages(mark: Mark, faults: Misfits['faults']): FilledPageMark[] {
  return [...faults].map(([page, fault]) => {
    if (!page.matches(`.${PAPER.spreadPage}`)) return { id: mark(page), fault, toEdge: 'picture' }
    const spread = page.matches(`.${PAPER.spreadPage} + *`) ? 'recto' : 'verso'
    return { id: mark(page), fault, spread, toEdge: oneOf(['picture', 'color'], page.getAttribute(PAPER.toEdge)) }
  })
}

function softPictures(mark: Mark, soft: Misfits['soft']): SoftPictureMark[] {
  return [...soft].map(([picture, dpi]) => {
    const page = picture.closest(`.${PAPER.filledPage}`)
    const fillsPage = !!page && !page.matches(`.${PAPER.spreadPage}`)
    return { id: mark(page ?? pointBeside(picture)), dpi, fillsPage }
  })
}

/** What a link inside the book leads to. */
export function targetOf(link: Element): HTMLElement | null {
  const address = link.getAttribute(PAPER.address)
  return address?.startsWith('#') ? document.getElementById(address.slice(1)) : null
}

function links(mark: Mark): LinkMark[] {
  return all(document, `a[${PAPER.address}]`).flatMap((link) => {
    const target = targetOf(link)
    const { width, height } = link.getBoundingClientRect()
    if (!target || !width) return []
    const text = squeeze(link.firstChild?.textContent ?? '')
    return [
      { id: mark(link), to: mark(target), text, width: width / PIXELS_PER_INCH, height: height / PIXELS_PER_INCH },
    ]
  })
}

/** A point out of the flow, at the page's left edge. */
function point(top = 'auto'): HTMLElement {
  const span = document.createElement('span')
  span.style.cssText = `position: absolute; left: 0; top: ${top}`
  return span
}

/** Chromium writes no destination for an element that starts outside the page, as a cell of a wide table may. */
function pointBeside(element: HTMLElement): HTMLElement {
  const beside = point()
  // After an illustration, it would take from that what only a last element has.
  if (element.matches(`.${CLASS.illus} img`)) element.before(beside)
  else element.insertAdjacentElement(element.matches('img, table') ? 'afterend' : 'beforeend', beside)
  return beside
}

export function markBook({ tooWide, faults, soft }: Misfits): Marks {
  // Measure everything before changing anything, to avoid a reflow per element.
  const ids = new Map<Element, string>()
  const mark: Mark = (element) => {
    const id = ids.get(element) ?? (element.id || `mark-${ids.size}`)
    ids.set(element, id)
    return id
  }
  const gauge = point('50%')
  const marks = {
    sections: sections(mark),
    starts: starts(mark),
    filledPages: filledPages(mark, faults),
    links: links(mark),
    tooWide: tooWide.map(pointBeside).map(mark),
    softPictures: softPictures(mark, soft),
    gauge: mark(gauge),
  }

  const list = Object.assign(document.createElement('nav'), { hidden: true })
  for (const [element, id] of ids) {
    element.id = id
    list.appendChild(document.createElement('a')).href = `#${id}`
  }
  // At the end it would get a page of its own wherever the book ends with a break.
  document.body.prepend(gauge, list)
  return marks
}
