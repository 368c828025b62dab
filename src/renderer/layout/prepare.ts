// The book's markup is made for screens and e-books too. These steps make it fit for paper.

import { CLASS } from '../../shared/book/markup'
import { jointsIn } from '../../shared/book/text/lineBreaks'
import { PAPER } from '../../shared/print/sheets'
import { all, block, textsIn } from './dom'

const WORD_JOINER = '\u2060'
const NO_BREAK_SPACE = '\u00a0'

const FILLING_PICTURE = `.${CLASS.picture}.${CLASS.fillsPage}`
const FILLED_PAGE_STOPS = `.${CLASS.pageBreak}, ${FILLING_PICTURE}, .${CLASS.picture}.${CLASS.alone}, .${CLASS.illus}.${CLASS.full}`

/** No line begins where `jointsIn` finds that none should. */
export function joinMarks(root: ParentNode): void {
  for (const block of all(root, 'p, h1, h2, h3, h4, h5, h6')) {
    let before = ''
    for (const text of textsIn(block, 'code')) {
      const { data } = text
      for (const at of jointsIn(data, before).reverse()) {
        if (data[at - 1] === ' ') text.replaceData(at - 1, 1, NO_BREAK_SPACE)
        else text.insertData(at, WORD_JOINER)
      }
      before = data.slice(-1)
    }
  }
}

/**
 * Spaces stay as they were typed, also at a line's end. There they would be underlined, struck out or coloured with the
 * words, out into the margin.
 */
export function clearLineEnds(root: ParentNode): void {
  for (const marked of all(root, 'u, s, mark, a'))
    if (!/\s\s|[\t\n]/.test(marked.textContent)) marked.style.whiteSpace = 'normal'
}

/** The space after a list line's marker goes into the marker's box, or the text would hang by that much too far. */
export function boxMarkers(root: ParentNode): void {
  for (const marker of all(root, `.${CLASS.marker}`)) {
    const after = marker.nextSibling
    if (!(after instanceof Text) || !after.data.startsWith(' ')) continue
    after.deleteData(0, 1)
    marker.append(' ')
  }
}

/** A line break at a paragraph's end leaves a line empty. A browser takes it so only when another follows. */
export function keepLastLines(root: ParentNode): void {
  for (const paragraph of all(root, 'p')) {
    let end: Node = paragraph
    while (end.lastChild) end = end.lastChild
    if (end instanceof HTMLBRElement) end.after(document.createElement('br'))
  }
}

/**
 * Print keeps a question together with the lines to write on. As blocks of their own, they take their space and indent
 * from their neighbours as they do on screen.
 */
export function unwrapKept(root: ParentNode): void {
  for (const kept of all(root, `div.${CLASS.keep}`)) {
    for (const block of kept.children) if (block instanceof HTMLElement) block.style.breakInside = 'avoid'
    kept.replaceWith(...kept.childNodes)
  }
}

/** The browser repeats heading rows on a table's further pages, and keeps them with the next row, only in a `thead`. */
export function groupHeadingRows(root: ParentNode): void {
  for (const table of all<HTMLTableElement>(root, 'table')) {
    const rows = [...table.rows]
    const count = rows.findIndex((row) => row.querySelector(':scope > td'))
    const reachesBelow = rows
      .slice(0, count)
      .some((row, at) => [...row.cells].some((cell) => at + cell.rowSpan > count))
    if (count > 0 && !reachesBelow) table.createTHead().append(...rows.slice(0, count))
  }
}

/** No sheet fits inside a list, a quotation or a table, so such a picture comes after it. Returns those that moved. */
function liftFillingPictures(root: ParentNode): Element[] {
  const nested = all(root, `section > * ${FILLING_PICTURE}`)
  for (const picture of nested.toReversed()) {
    const holder = picture.parentElement
    picture.closest('section > *')?.after(picture)
    // A numbered item stays, or those after it would get other numbers than the author sees.
    if (holder?.matches('ul > li:empty, blockquote:empty')) holder.remove()
  }
  return nested
}

function blocksUnder(picture: Element): Element[] {
  const blocks: Element[] = []
  for (let next = picture.nextElementSibling; next && !next.matches(FILLED_PAGE_STOPS); next = next.nextElementSibling)
    blocks.push(next)
  return blocks
}

/** Gives each picture that fills its page that page, with the words that follow it at the foot. */
export function groupFilledPages(root: ParentNode): void {
  const lifted = liftFillingPictures(root)
  for (const picture of all(root, FILLING_PICTURE)) {
    const following = lifted.includes(picture) ? [] : blocksUnder(picture)
    const page = block(PAPER.filledPage)
    picture.replaceWith(page)
    page.append(picture)
    if (following.some((element) => element.textContent.trim()))
      page.appendChild(block(PAPER.filledWords)).append(...following)
  }
}

/** Printers refuse files with live links. */
export function unlinkForPaper(root: ParentNode): void {
  for (const link of all(root, 'a, area')) {
    const address = link.getAttribute('href') ?? link.getAttribute('xlink:href')
    if (address === null) continue
    link.setAttribute(PAPER.address, address)
    link.removeAttribute('href')
    link.removeAttribute('xlink:href')
  }
}

function elementAfter(element: Element | null): HTMLElement | undefined {
  if (!element || element === document.body) return undefined
  return (element.nextElementSibling as HTMLElement | null) ?? elementAfter(element.parentElement)
}

/**
 * Makes each page break the beginning of its page instead of the end of the one before. As an end, its empty box would
 * take a page wherever one has just ended, as after a picture that has a page to itself.
 */
export function movePageBreaks(root: ParentNode): void {
  for (const pageBreak of all(root, `.${CLASS.pageBreak}`)) {
    const asked = getComputedStyle(pageBreak).breakAfter
    const next = pageBreak.closest(`table, .${PAPER.filledPage}`) ? undefined : elementAfter(pageBreak)
    const ownBreak = next && getComputedStyle(next).breakBefore
    if (ownBreak === 'auto') {
      // Between two in a row lies the empty page that the author asked for, and a page must hold something.
      const height = next?.matches(`.${CLASS.pageBreak}`) ? '1px' : '0'
      pageBreak.style.cssText = `break-before: ${asked}; break-after: avoid; height: ${height}`
    } else {
      pageBreak.hidden = true
      if (next && ownBreak === 'page') next.style.breakBefore = asked
    }
  }
}
