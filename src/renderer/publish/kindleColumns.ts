// Sets a section of the e-book in columns, one to a page. A long section is set in pieces, since the browser lays a
// box out in one task: a second for 100,000 words.
import { pageLanguage, textDirection } from '../../shared/book/languages'
import { CLASS } from '../../shared/book/markup'
import type { BookPackage } from '../../shared/publish/bookPackage'

/** In pixels. */
export interface TextArea {
  width: number
  height: number
  gap: number
  fontSize: number
}

/**
 * A run of a section's blocks. Pieces overlap, so that no page ends early: the next one begins with a paragraph of this
 * one, just as far down its column, and that shared column is shown from this one.
 */
export interface Piece {
  /** The index of its first block. */
  from: number
  /** It ends with the block that passes this length. */
  letters: number
  /** Where it begins: the section's column, and the pixels from that column's top. */
  column: number
  top: number
}

export const FIRST_PIECE: Piece = { from: 0, letters: 24_000, column: 0, top: 0 }

function readerCss({ width, height, gap, fontSize }: TextArea): string {
  return `:host > div {
  width: ${width}px; height: ${height}px; column-width: ${width}px; column-gap: ${gap}px; column-fill: auto;
  font: ${fontSize}px/1.5 Bookerly, Georgia, "Times New Roman", serif; text-align: justify; hyphens: auto; overflow-wrap: break-word;
}
section { break-before: auto !important; }
div.${CLASS.pageBreak}:not(:last-child) { break-after: column !important; }
div.${CLASS.pageBreak} + * { break-before: column !important; }
img { max-height: ${height}px; object-fit: contain; break-inside: avoid; }
.${CLASS.illus}.${CLASS.full} img { max-height: calc(${height}px - 2em); }
a { color: inherit; pointer-events: none; }`
}

const parsed = new WeakMap<object, Element>()

function elementOf(section: { xhtml: string }): Element {
  if (!parsed.has(section)) {
    const { content } = Object.assign(document.createElement('template'), { innerHTML: section.xhtml })
    parsed.set(section, content.firstElementChild ?? document.createElement('section'))
  }
  return parsed.get(section) as Element
}

interface Columns {
  box: HTMLElement
  blocks: Node[]
  endsSection: boolean
}

/** The columns are in a shadow tree, which keeps the book's styles and the window's apart. */
export function setPiece(
  host: HTMLElement,
  { css, meta }: BookPackage,
  section: { xhtml: string },
  piece: Piece,
  area: TextArea,
): Columns {
  const whole = elementOf(section)
  const blocks: Node[] = []
  let next: Node | null = whole.childNodes.item(piece.from)
  for (let letters = 0; next && letters < piece.letters; next = next.nextSibling) {
    blocks.push(document.importNode(next, true))
    letters += next.textContent?.length ?? 0
  }
  const part = document.importNode(whole, false)
  // The paragraph before is there for the rules that look at it, such as "no indent under a centred line".
  if (piece.from > 0) part.append(document.importNode(whole.childNodes.item(piece.from - 1), true))
  part.append(...blocks)
  for (const link of part.querySelectorAll('a')) link.tabIndex = -1

  const goesOn = `section { margin-top: 0 !important; padding-top: ${piece.top}px !important; }
section > :first-child { display: none !important; }
section > :nth-child(2) { margin-top: 0 !important; }`
  const style = document.createElement('style')
  style.textContent = css + readerCss(area) + (piece.from > 0 ? goesOn : '')
  const box = document.createElement('div')
  box.lang = pageLanguage(meta.language)
  box.dir = textDirection(meta.language)
  box.append(part)
  const shadow = host.shadowRoot ?? host.attachShadow({ mode: 'open' })
  shadow.replaceChildren(style, box)
  // A table keeps its words whole, and would lie over the next page's text. The offset width of one that goes on overleaf
  // is that of both pages.
  for (const table of box.querySelectorAll('table'))
    if (Number.parseFloat(getComputedStyle(table).width) > area.width) table.style.overflowWrap = 'anywhere'
  return { box, blocks, endsSection: !next }
}

const isParagraph = (node: Node | undefined) => node instanceof HTMLParagraphElement

/** Returns the piece to set next, or after the last one the section's number of pages. The box must not be scaled. */
export async function measurePiece(
  { box, blocks, endsSection }: Columns,
  piece: Piece,
  { width, gap }: TextArea,
): Promise<Piece | number> {
  await Promise.allSettled([...box.querySelectorAll('img')].map((picture) => picture.decode()))
  // Fonts are only asked for by a layout.
  box.getBoundingClientRect()
  await document.fonts.ready
  const columns = Math.max(1, Math.round((box.scrollWidth + gap) / (width + gap)))
  if (endsSection) return piece.column + columns

  const edges = box.getBoundingClientRect()
  for (const [at, block] of [...blocks.entries()].reverse()) {
    const start = isParagraph(block) && isParagraph(blocks[at - 1]) && block.getClientRects()[0]
    if (!start) continue
    const along = box.dir === 'rtl' ? edges.right - start.right : start.left - edges.left
    const column = Math.floor((along + gap / 2) / (width + gap))
    // The last column is not full yet.
    if (column > 0 && column < columns - 1)
      return { ...FIRST_PIECE, from: piece.from + at, column: piece.column + column, top: start.top - edges.top }
  }
  // No paragraph to go on from, as in a long table.
  return { ...piece, letters: 2 * piece.letters }
}
