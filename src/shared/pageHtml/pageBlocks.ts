// A page's words for those who have no editor.

import type { BookFormat } from '../book/formats'
import { FOOTNOTE_MARK } from '../book/text/footnoteMark'
import type { TableCell } from '../reviews/fromCopy/tableCells'
import { withItalics } from '../reviews/text/emphasis'
import { type FindPlace, OBJECT, type TextBlock } from '../reviews/text/locate'
import { classicToHtml } from './classicToHtml'
import { isInlineName, TAG } from './knownTags'
import { decodeReferences, markdownToHtml } from './markdownToHtml'

const PIECE = new RegExp(`${TAG.source}|[^<]+`, 'gi')
/** A picture with its caption, a footnote, a classic table and whatever else the editor keeps as it is written. */
const FIXED_BLOCK = /<div data-(?:illus|md-raw|table)="([^"]*)"/g
/** A classic page's list is only a run of paragraphs that have markers. */
const MARKER = / data-marker="\s*(\d?)/
const ATOM_SPAN = /^<span\b.* data-(field|md-inline)\b/is

export interface ReadBlock extends TextBlock {
  /** One of `LOOKS` for each character of the text. */
  readonly looks: string
  /** Of an item, or a paragraph in one. */
  readonly list?: 'ul' | 'ol'
  readonly quoted: boolean
  readonly cell?: TableCell
  readonly heading: boolean
}

export const LOOKS = { plain: ' ', italic: 'i', code: 'c', lineBreak: 'b', footnote: 'f' }

function htmlOf(text: string, format: BookFormat): string {
  const lines = text.replace(/\r\n?/g, '\n')
  return format === 'classic' ? classicToHtml(lines) : markdownToHtml(lines)
}

/** The texts of the page's blocks that no suggestion can change, as they are written. */
export function fixedTexts(text: string, format: BookFormat): string[] {
  return [...htmlOf(text, format).matchAll(FIXED_BLOCK)].map(([, written = '']) => decodeReferences(written))
}

/** The page's text blocks with the texts that its document has, but without the Notes. The positions only part them. */
export function pageBlocks(text: string, format: BookFormat): ReadBlock[] {
  const blocks: ReadBlock[] = []
  let words = ''
  let looks = ''
  let italics = 0
  let pos = 1
  let inCode = false
  let inHeading = false
  const lists: ReadBlock['list'][] = []
  let classicList: ReadBlock['list']
  let quotations = 0
  let [tables, columns] = [0, 0]
  /** Of the table that is being read. How many it has is known at its end. */
  let cells: TableCell[] = []
  let cell: TableCell | undefined
  /** The element whose content is no text of the page, and how many of its name are open. */
  let hidden = ''
  let depth = 0
  function endBlock(): void {
    const list = lists.at(-1) ?? classicList
    if (words) blocks.push({ pos, text: words, looks, list, quoted: quotations > 0, cell, heading: inHeading })
    pos += words.length + 2
    words = ''
    looks = ''
    italics = 0
  }
  function add(piece: string, look = italics > 0 ? LOOKS.italic : LOOKS.plain): void {
    words += piece
    looks += look.repeat(piece.length)
  }

  for (const [piece, slash, name] of htmlOf(text, format).matchAll(PIECE)) {
    const tag = name?.toLowerCase()
    if (depth > 0) {
      if (tag === hidden) depth += slash ? -1 : 1
    } else if (!tag) {
      const [first = '', ...lines] = inCode ? decodeReferences(piece).split('\n') : [decodeReferences(piece)]
      add(first, inCode ? LOOKS.code : undefined)
      for (const line of lines) {
        add(OBJECT, LOOKS.lineBreak)
        add(line, LOOKS.code)
      }
    } else if (!isInlineName(tag)) {
      endBlock()
      inCode = tag === 'pre' && !slash
      inHeading = /^h[1-6]$/.test(tag) && !slash
      const marker = format === 'classic' ? MARKER.exec(piece) : null
      classicList = marker ? (marker[1] ? 'ol' : 'ul') : undefined
      if (slash && (tag === 'ul' || tag === 'ol')) lists.pop()
      else if (tag === 'ul' || tag === 'ol') lists.push(tag)
      else if (tag === 'blockquote') quotations += slash ? -1 : 1
      else if (tag === 'th' || tag === 'td') {
        cell = slash ? undefined : { table: tables, index: cells.length, columns: 0, of: 0 }
        if (cell) cells.push(cell)
      } else if (tag === 'tr' && slash) columns ||= cells.length
      else if (tag === 'table' && slash) {
        for (const one of cells) Object.assign(one, { columns, of: cells.length })
        tables++
        columns = 0
        cells = []
      }
      hidden = tag
      depth = tag === 'div' ? 1 : 0
    } else if (tag === 'em' || tag === 'i') {
      italics += slash ? -1 : 1
    } else if (tag === 'br' || tag === 'img') {
      add(OBJECT, tag === 'br' ? LOOKS.lineBreak : LOOKS.plain)
    } else if (ATOM_SPAN.test(piece)) {
      add(OBJECT, piece.includes('data-md-inline="[^') ? LOOKS.footnote : LOOKS.plain)
      hidden = tag
      depth = 1
    }
  }
  endBlock()
  return blocks
}

const ITALICS = new RegExp(`${LOOKS.italic}+`, 'g')
const italicsIn = (looks: string) =>
  [...looks.matchAll(ITALICS)].map(({ 0: run, index }) => ({ start: index, end: index + run.length }))

const FOOTNOTE_MARKS = new RegExp(FOOTNOTE_MARK, 'g')

/** The words that a piece of a page's file has on the page, with stars around those in italics if `marked`. */
export function readWords(written: string, format: BookFormat, { marked = false } = {}): string {
  // Without its footnote, a mark would be read as words.
  const footnotes = format === 'classic' ? [] : [...new Set(written.match(FOOTNOTE_MARKS))]
  return pageBlocks([written, ...footnotes.map((mark) => `${mark}: -`)].join('\n\n'), format)
    .map(({ text, looks }) => (marked ? withItalics(text, italicsIn(looks)) : text))
    .join('\n')
}

/** Of a place in one paragraph. */
export function looksAt(blocks: readonly ReadBlock[], { from, to }: Pick<FindPlace, 'from' | 'to'>): string {
  const { pos = 0, looks = '' } = blocks.findLast(({ pos }) => pos <= from) ?? {}
  return looks.slice(from - pos, to - pos)
}
