// A page as the paragraphs of a Word manuscript. One walk gives both what is written and what it stands for on the
// page, so that an editor's changes to the file are found again.

import type { Node } from '@tiptap/pm/model'
import { classicListLabel } from '../../shared/book/text/classicLines'
import { CAPTION_LINE_BREAK, parseIllustration } from '../../shared/book/text/illustrations'
import { ALIGNMENTS } from '../../shared/bookStyle/alignments'
import { OBJECT } from '../../shared/reviews/text/locate'
import { compact, oneOf } from '../../shared/values'
import { BLOCK_END, type Piece } from '../../shared/word/asRead'
import { type DocxBlock, type DocxRun, type DocxStyle, LONGEST_RUN } from '../../shared/word/docxBook'
import { classicTableHtml } from '../editor/formats/classic/classicTableHtml'
import { is, isField, isPrivate } from '../editor/model/nodeQueries'

/** Returns the text that a field stands for: for the contents, a line for each title. */
export type FieldReader = (field: Node) => string

interface Paragraph {
  block: DocxBlock
  pieces: Piece[]
}

interface Surroundings {
  quoted?: boolean
  /** In a list: what stands before the words. Only an item's first block has it. */
  marker?: string
}

const CELL_GAP = '    '
const WRITE_LINE = '_'.repeat(32)
const HEADINGS: DocxStyle[] = ['h1', 'h2', 'h3']
/** What is longer would be cut off. An emoji is one sign here, and two characters. */
const RUN_TEXT = new RegExp(`[^]{1,${LONGEST_RUN / 2}}`, 'gu')
const RUN_FLAGS: Record<string, Partial<DocxRun>> = {
  bold: { b: true },
  italic: { i: true },
  underline: { u: true },
  strike: { s: true },
  sup: { sup: true },
  sub: { sub: true },
}

function wordText(inline: Node, readField: FieldReader): string {
  if (is(inline, 'hardBreak')) return '\n'
  if (isField(inline, 'contents')) return ''
  return is(inline, 'field') ? readField(inline) : (inline.text ?? '')
}

function wordRunsFromNode(block: Node, readField: FieldReader): DocxRun[] {
  const runs: DocxRun[] = []
  for (const inline of block.children) {
    const flags: Partial<DocxRun> = {}
    for (const { type } of inline.marks) Object.assign(flags, RUN_FLAGS[type.name])
    // Word shows a line feed in a text, such as a code block has, as a space.
    for (const [index, text] of wordText(inline, readField).split('\n').entries()) {
      if (index > 0) runs.push({ text: '', br: true })
      for (const part of text.match(RUN_TEXT) ?? []) runs.push({ text: part, ...flags })
    }
  }
  return runs
}

function piecesOf(block: Node, readField: FieldReader): Piece[] {
  return block.children.flatMap((inline): Piece[] => {
    if (!inline.text)
      return [{ page: OBJECT, word: wordText(inline, readField), isFootnote: inline.attrs.raw?.startsWith('[^') }]
    // As in `textWithObjects`, a code block's line feed is an object.
    return inline.text.split(/(\n)/).map((text) => (text === '\n' ? { page: OBJECT, word: text } : text))
  })
}

/** A line that stands for no words of the page. */
function madeUp(style: DocxStyle, run: DocxRun): Paragraph {
  return { block: { style, runs: [run] }, pieces: [{ page: '', word: run.text }] }
}

function picture(node: Node): Paragraph {
  const caption: string = is(node, 'image') ? (node.attrs.alt ?? '') : parseIllustration(node.attrs.raw).caption
  const words = caption.replaceAll(CAPTION_LINE_BREAK, ' ').trim()
  return madeUp('center', { text: words ? `[Picture: ${words}]` : '[Picture]', i: true })
}

function textBlocksIn(node: Node): Node[] {
  if (isPrivate(node)) return []
  return node.isTextblock ? [node] : node.children.flatMap(textBlocksIn)
}

function tableRow(row: Node, readField: FieldReader): Paragraph {
  const cells = row.children.map(textBlocksIn)
  const textOf = (block: Node) => block.children.map((inline) => wordText(inline, readField)).join('')
  const text = cells.map((blocks) => blocks.map(textOf).join(' ').replaceAll('\n', ' ').trim()).join(CELL_GAP)
  const pieces = cells.flat().flatMap((block) => [...piecesOf(block, readField), { page: BLOCK_END, word: ' ' }])
  return { block: { style: 'normal', runs: [{ text }] }, pieces }
}

function classicTableRows({ attrs }: Node): Paragraph[] {
  const table = new DOMParser().parseFromString(classicTableHtml(attrs.raw), 'text/html')
  return Array.from(table.querySelectorAll('tr'), ({ cells }) =>
    madeUp('normal', { text: Array.from(cells, (cell) => cell.textContent.trim()).join(CELL_GAP) }),
  )
}

function layoutOf(block: Node, { quoted, marker }: Surroundings): DocxBlock {
  const align = oneOf(ALIGNMENTS, block.attrs.textAlign)
  if (is(block, 'heading')) return { style: HEADINGS[(block.attrs.level ?? 1) - 1] ?? 'h3', align, runs: [] }
  if (block.attrs.marker) return { style: 'list', runs: [{ text: `${classicListLabel(block.attrs.marker)} ` }] }
  if (marker !== undefined) return { style: 'list', runs: marker ? [{ text: marker }] : [] }
  if (align === 'center') return { style: quoted ? 'quote' : 'center', runs: [] }
  return { style: quoted ? 'quote' : 'normal', align, runs: [] }
}

function ownParagraphs(inline: Node, readField: FieldReader): Paragraph[] {
  if (is(inline, 'image')) return [picture(inline)]
  const titles = isField(inline, 'contents') ? readField(inline).split('\n').filter(Boolean) : []
  return titles.map((text) => madeUp('list', { text }))
}

/** Pictures and the contents are inline on a page. Here they have lines of their own, after the words around them. */
function textParagraphs(node: Node, around: Surroundings, readField: FieldReader): Paragraph[] {
  const own = node.children.flatMap((inline) => ownParagraphs(inline, readField))
  const runs = wordRunsFromNode(node, readField)
  const [first, ...others] = own
  // It is a paragraph of the page all the same, which a change may need as its neighbour.
  if (first && !runs.some(({ text }) => text.trim()))
    return [{ ...first, pieces: [...piecesOf(node, readField), ...first.pieces] }, ...others]
  const layout = compact(layoutOf(node, around))
  return [{ block: { ...layout, runs: [...layout.runs, ...runs] }, pieces: piecesOf(node, readField) }, ...own]
}

function* paragraphsOf(node: Node, around: Surroundings, readField: FieldReader): Generator<Paragraph | 'page break'> {
  if (isPrivate(node)) return
  if (is(node, 'pageBreak')) yield 'page break'
  else if (is(node, 'illustration')) yield picture(node)
  else if (is(node, 'writeLine')) yield madeUp('normal', { text: WRITE_LINE })
  // Without it, two scenes would run into one another.
  else if (is(node, 'horizontalRule')) yield madeUp('center', { text: '* * *' })
  else if (is(node, 'classicTable')) yield* classicTableRows(node)
  else if (is(node, 'tableRow')) yield tableRow(node, readField)
  else if (node.isTextblock) yield* textParagraphs(node, around, readField)
  else {
    let number: number = node.attrs.start ?? 1
    const inner = { ...around, quoted: around.quoted || is(node, 'blockquote') }
    for (const child of node.children) {
      if (is(node, 'bulletList')) inner.marker = '• '
      if (is(node, 'orderedList')) inner.marker = `${number++}. `
      yield* paragraphsOf(child, inner, readField)
      if (is(node, 'listItem')) inner.marker = ''
    }
  }
}

export function wordBlocksFromPage(doc: Node, readField: FieldReader): DocxBlock[] {
  return [...paragraphsOf(doc, {}, readField)].flatMap((paragraph, index, all) => {
    if (paragraph === 'page break') return []
    return all[index - 1] === 'page break' ? { ...paragraph.block, pageBreakBefore: true as const } : paragraph.block
  })
}

/** The paragraphs of an `ExportedPage`. */
export function wordPiecesFromPage(doc: Node, readField: FieldReader): Piece[][] {
  return [...paragraphsOf(doc, {}, readField)].flatMap((one) => (one === 'page break' ? [] : [one.pieces]))
}
