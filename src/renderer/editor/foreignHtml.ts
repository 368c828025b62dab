// Tidies the HTML that word processors and browsers put on the clipboard, before the schema reads it.

import { canBeShifted, SHIFTS, shiftedSigns } from '../../shared/book/text/shiftedSigns'
import { type CellAttributes, isSaneTable } from '../../shared/pageHtml/saneTable'
import { oneOf } from '../../shared/values'

const NOT_THE_TEXT = [
  '[hidden]',
  // Word's comments and tracked deletions. A bare <del> is how web pages strike words through.
  '.MsoCommentReference, .msocomanchor, .msocomtxt, .msoDel, del[cite], del[datetime]',
  'button',
  // The line that Word draws above its footnotes, and the widths of a table's columns, which may exceed the page.
  '[style*="note-list"] > :is(br, hr), colgroup, col',
].join()
// Tested on the attribute's text, because the browser drops the properties that it does not know.
const NOT_SHOWN = /(^|;)\s*(display:\s*none|visibility:\s*hidden|mso-hide:\s*all|mso-element:\s*comment)/i

/** Returns the number of pictures that it left out. */
export function tidyForeignHtml(root: DocumentFragment): number {
  inlineStylesheets(root)
  dropWhatIsNotTheText(root)
  rebuildWordLists(root)
  joinSplitLists(root)
  keepDrawnLines(root)
  keepAlignment(root)
  unlinkNotes(root)
  shiftSigns(root)
  dropInk(root)
  for (const table of root.querySelectorAll('table')) dropInsaneSpans(table)
  for (const cell of root.querySelectorAll('[colwidth]')) cell.removeAttribute('colwidth')
  // Their addresses lead to a temporary folder or to the web, and a book shows only the files in its own folder.
  const pictures = root.querySelectorAll('img')
  for (const picture of pictures) picture.remove()
  emptyTheEmptyLines(root)
  return pictures.length
}

/** ProseMirror would do it, too, but lets the stylesheet win over what is set on the element itself. */
function inlineStylesheets(root: DocumentFragment): void {
  const sheet = new CSSStyleSheet()
  const styles = [...root.querySelectorAll('style')]
  sheet.replaceSync(styles.map(({ textContent }) => textContent).join('\n'))
  for (const style of styles) style.remove()
  // Each is put before what is there, so the last rule goes first.
  for (const rule of [...sheet.cssRules].reverse()) {
    if (!(rule instanceof CSSStyleRule)) continue
    for (const element of root.querySelectorAll(rule.selectorText))
      element.setAttribute('style', `${rule.style.cssText} ${styleOf(element)}`)
  }
}

function dropInsaneSpans(table: HTMLTableElement): void {
  const rows = Array.from(table.rows, (row) => [...row.cells])
  const attributesOf = (cell: Element): CellAttributes => cell.getAttribute.bind(cell)
  if (isSaneTable(rows.map((row) => row.map(attributesOf)))) return
  for (const cell of rows.flat()) for (const name of ['colspan', 'rowspan']) cell.removeAttribute(name)
}

/**
 * Word puts a no-break space into an empty line, and online at the end of each. Google Docs has a bare break between the
 * paragraphs.
 */
function emptyTheEmptyLines(root: DocumentFragment): void {
  for (const end of root.querySelectorAll('p > .EOP')) end.remove()
  for (const line of root.querySelectorAll('p')) if (!line.textContent.trim()) line.replaceChildren()
  for (const end of root.querySelectorAll('br:not(.Apple-interchange-newline)')) {
    const before = end.previousSibling
    if (before instanceof Element && before.matches('p, h1, h2, h3, h4, h5, h6, ul, ol, table'))
      end.replaceWith(end.ownerDocument.createElement('p'))
  }
}

function styleOf(element: Element): string {
  return element.getAttribute('style') ?? ''
}

function dropWhatIsNotTheText(root: DocumentFragment): void {
  for (const element of root.querySelectorAll('*')) {
    if (!element.matches(NOT_THE_TEXT) && !NOT_SHOWN.test(styleOf(element))) continue
    const paragraph = element.parentElement?.closest('p')
    element.remove()
    if (paragraph && !paragraph.textContent.trim() && !paragraph.querySelector('img')) paragraph.remove()
  }
}

/** Word writes a list as paragraphs, each with its level in its style and its bullet or number as text. */
function rebuildWordLists(root: DocumentFragment): void {
  let open: { list: HTMLElement; level: number; id: string }[] = []
  for (const paragraph of root.querySelectorAll('p')) {
    const [, id = '', depth] = /mso-list:\s*(l\d+)\s+level(\d+)/i.exec(styleOf(paragraph)) ?? []
    const marker = [...paragraph.querySelectorAll('span')].find((span) => /mso-list:\s*ignore/i.test(styleOf(span)))
    if (!depth || !marker) continue
    const level = Number(depth)
    if (paragraph.previousElementSibling !== open[0]?.list) open = []
    open = open.filter((outer) => outer.level < level || (outer.level === level && outer.id === id))
    let list = open.at(-1)?.list
    if (!list || open.at(-1)?.level !== level) {
      const outerItem = list?.lastElementChild
      list = listFor(marker.textContent.trim(), paragraph.ownerDocument)
      if (outerItem) outerItem.append(list)
      else paragraph.before(list)
      open.push({ list, level, id })
    }
    marker.remove()
    paragraph.removeAttribute('style')
    list.appendChild(paragraph.ownerDocument.createElement('li')).append(paragraph)
  }
}

const isList = (element: Element | null | undefined) => element?.matches('ul, ol') === true

/** LibreOffice may end a list where its level changes. The next part then stands in an empty list for each outer level. */
function joinSplitLists(root: DocumentFragment): void {
  for (const part of root.querySelectorAll('ul, ol')) {
    const list = part.previousElementSibling
    if (list && isList(list)) continueList(list, part)
  }
}

function continueList(list: Element, part: Element): void {
  const item = list.lastElementChild
  const innerList = item?.lastElementChild
  const first = part.firstElementChild
  if (item && first && isList(first)) {
    item.append(first)
    if (innerList && isList(innerList)) continueList(innerList, first)
  } else if (isList(innerList) && list.tagName === part.tagName) {
    list.append(...part.children)
  }
  if (part.childElementCount === 0) part.remove()
}

/** Of a typed "***" Word makes a border under the paragraph before. */
function keepDrawnLines(root: DocumentFragment): void {
  for (const box of root.querySelectorAll('div'))
    if (/mso-element:\s*para-border-div;\s*border:\s*none;\s*border-bottom:/i.test(styleOf(box)))
      box.after(box.ownerDocument.createElement('hr'))
}

function listFor(marker: string, owner: Document): HTMLElement {
  // A bare "o" is the bullet of the second level.
  const list = owner.createElement(/\d|[a-z][.)]/i.test(marker) ? 'ol' : 'ul')
  const start = /(\d+)\D*$/.exec(marker)?.[1]
  if (start) list.setAttribute('start', start)
  return list
}

/** LibreOffice aligns by an old attribute, and older pages and e-mails the box round their lines. */
function keepAlignment(root: DocumentFragment): void {
  for (const block of root.querySelectorAll<HTMLElement>('p, h1, h2, h3, h4, h5, h6')) {
    const aligned = block.closest<HTMLElement>('[align], [style*="text-align"], center, table')
    // For a table the attribute says where it stands, and not how its words do.
    if (!aligned || aligned.matches('table')) continue
    block.style.textAlign ||= aligned.style.textAlign || aligned.getAttribute('align') || 'center'
  }
}

/** Links within the document that the text comes from lead nowhere here. Most join a footnote's mark and its words. */
function unlinkNotes(root: DocumentFragment): void {
  for (const link of root.querySelectorAll('a[href^="#"]')) {
    // LibreOffice sets no space between a footnote's number and its words.
    if (link.matches('.sdfootnotesym, .sdendnotesym')) link.innerHTML = `<sup>${link.innerHTML}</sup> `
    link.replaceWith(...link.childNodes)
  }
}

/** A page has no command for raised or lowered text. */
function shiftSigns(root: DocumentFragment): void {
  for (const element of root.querySelectorAll<HTMLElement>('sup, sub, span[style]')) {
    const shift = oneOf(SHIFTS, { SUP: 'super', SUB: 'sub' }[element.tagName] ?? element.style.verticalAlign)
    if (!shift || !canBeShifted(element.textContent)) continue
    const texts = element.ownerDocument.createTreeWalker(element, NodeFilter.SHOW_TEXT)
    while (texts.nextNode()) {
      const text = texts.currentNode as Text
      text.data = shiftedSigns(text.data, shift)
    }
  }
  for (const element of root.querySelectorAll('sup, sub')) element.replaceWith(...element.childNodes)
}

/**
 * Pasted text carries its source's text colour. Black would vanish on a dark page, and white in print. A link has the
 * look that the book gives it.
 */
function dropInk(root: DocumentFragment): void {
  for (const { style } of root.querySelectorAll<HTMLElement>('span[style]')) {
    const channels = /^rgba?\((\d+), (\d+), (\d+)/.exec(style.color)?.slice(1).map(Number)
    const isNearlyGrey = channels && Math.max(...channels) - Math.min(...channels) < 40
    const isNearlyBlackOrWhite = channels?.every((value) => value < 80) || channels?.every((value) => value > 200)
    if (isNearlyGrey || isNearlyBlackOrWhite || /^(black|white|gr[ae]y|windowtext)$/.test(style.color))
      style.removeProperty('color')
  }
  for (const part of root.querySelectorAll<HTMLElement>('a[href], a[href] *')) {
    for (const property of ['color', 'text-decoration']) part.style.removeProperty(property)
    if (part.matches('u')) part.replaceWith(...part.childNodes)
  }
}
