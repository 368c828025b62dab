// HTML inside a Markdown page, made ready for the schema's parser.

import { FOOTNOTE_MARK } from '../book/text/footnoteMark'
import { elementHtml, isVoidTag } from '../elementHtml'
import { isInlineName, isKnownBlockTag, isKnownInlineTag, readableTags, readTag, TAG, type Tag } from './knownTags'
import { type CellAttributes, isSaneTable } from './saneTable'

/** On an element whose unknown attributes are to be kept. Pasted ones never have it. */
export const FOREIGN = 'data-md-foreign'

export const LINE_WRAP_HTML = '<span data-md-wrap> </span>'

const PIECE = new RegExp(`<[!?][^>]*>|${TAG.source}|${FOOTNOTE_MARK.source}|[^<[]+|.`, 'isy')
const COMMENT_OR_PIECE = new RegExp(`<!--.*?-->|${PIECE.source}`, 'isy')
const RAW_PIECE = /^(<.|\[\^)/s
const TEXT_BLOCK = /^(p|h[1-6])$/
const LITERAL_BLOCK = /^(pre|div)$/

function piecesOf(html: string): string[] {
  const pieces: string[] = []
  const lastCommentEnd = html.lastIndexOf('-->')
  let at = 0
  while (at < html.length) {
    // Behind the last comment, each of many "<!--" would search all the rest for its end.
    const pattern = at < lastCommentEnd ? COMMENT_OR_PIECE : PIECE
    pattern.lastIndex = at
    pieces.push(pattern.exec(html)?.[0] ?? '')
    at = pattern.lastIndex
  }
  return pieces
}

export function rawInlineHtml(raw: string): string {
  return elementHtml('span', { 'data-md-inline': raw })
}

/** A raw piece for a block that is written as HTML: as it was, unless it would be text there, or end the block. */
export function rawInsideHtml(raw: string): string {
  const tag = readTag(raw)
  const staysRaw = RAW_PIECE.test(raw) && piecesOf(raw).length === 1 && !(tag?.closes && TEXT_BLOCK.test(tag.name))
  // On one line a tag would have a reference in the place of its line feed, and be no tag.
  return staysRaw && !(tag && raw.includes('\n')) ? raw : rawInlineHtml(raw)
}

/** A text style with nothing set is written as a bare span, which the schema would pass over. */
export function readableTagHtml(html: string): string {
  return html === '<span>' ? '<span style="">' : html
}

/** The block, trimmed, as the schema can read it. Undefined when that would lose a part of it. */
export function readHtmlBlock(source: string): string | undefined {
  // What opens behind the last ">" never closes, and each of many "<!" there would search all the rest too.
  if (!source.endsWith('>')) return undefined
  const pieces = piecesOf(source)
  const tags = pieces.map(readTag)
  if (!tablesIn(tags).every(isSaneTable)) return undefined
  const open: { name: string; isLiteral: boolean }[] = []
  let html = ''
  for (let index = 0; index < pieces.length; index++) {
    const piece = pieces[index] ?? ''
    const tag = tags[index]
    const isLiteral = open.at(-1)?.isLiteral === true
    if (!tag) {
      if (RAW_PIECE.test(piece) || (open.length === 0 && piece.trim())) return undefined
      html += isLiteral ? piece : looseText(piece, tags[index - 1], tags[index + 1])
    } else if (tag.closes) {
      if (open.pop()?.name !== tag.name) return undefined
      html += piece
    } else if (TEXT_BLOCK.test(tag.name)) {
      const end = closingOf(tags, index)
      if (end < 0 || isHidden(tag)) return undefined
      html += isKnownBlockTag(tag) ? piece : piece.replace(/^<\w+/, `$& ${FOREIGN}`)
      html += textBlockHtml(pieces.slice(index + 1, end), tags.slice(index + 1, end)) + pieces[end]
      index = end
    } else {
      if (!isKnownBlockTag(tag) && !(open.length > 0 && isKnownInlineTag(tag))) return undefined
      if (!isVoidTag(tag.name)) open.push({ name: tag.name, isLiteral: isLiteral || LITERAL_BLOCK.test(tag.name) })
      html += piece
    }
  }
  return open.length === 0 ? html : undefined
}

/** The rows of each table, nested ones too. As in a browser, a cell outside a row begins one. */
function tablesIn(tags: (Tag | undefined)[]): CellAttributes[][][] {
  const tables: CellAttributes[][][] = []
  const open: { rows: CellAttributes[][]; inRow: boolean }[] = []
  for (const tag of tags) {
    const table = open.at(-1)
    if (tag?.name === 'table') {
      const rows: CellAttributes[][] = []
      if (tag.closes) open.pop()
      else {
        tables.push(rows)
        open.push({ rows, inRow: false })
      }
    } else if (table && tag && /^t(r|d|h|head|body)$/.test(tag.name)) {
      const isCell = tag.name === 'td' || tag.name === 'th'
      if (!tag.closes && (isCell ? !table.inRow : tag.name === 'tr')) table.rows.push([])
      if (!tag.closes && isCell) table.rows.at(-1)?.push((name) => tag.attributes.get(name))
      table.inRow = isCell || (tag.name === 'tr' && !tag.closes)
    }
  }
  return tables
}

/** Words that were never meant to be seen must not become part of the book. */
function isHidden({ attributes }: Tag): boolean {
  return attributes.has('hidden') || /display\s*:\s*none/i.test(attributes.get('style') ?? '')
}

function closingOf(tags: readonly (Tag | undefined)[], start: number): number {
  for (let index = start + 1; index < tags.length; index++) {
    if (tags[index]?.closes && tags[index]?.name === tags[start]?.name) return index
  }
  return -1
}

/** Text that stands in a cell or an item without a paragraph, or only lays out the file. */
function looseText(text: string, before: Tag | undefined, after: Tag | undefined): string {
  const isEdge = (tag: Tag | undefined) => tag && (tag.name === 'br' || !isInlineName(tag.name))
  const spaced = text.replace(/[ \t\n]+/g, ' ')
  const started = isEdge(before) ? spaced.replace(/^ /, '') : spaced
  return isEdge(after) ? started.replace(/ $/, '') : started
}

function textBlockHtml(pieces: readonly string[], tags: readonly (Tag | undefined)[]): string {
  const readable = readableTags(tags)
  const html = pieces.map((piece, index) => {
    if (readable.has(index)) return readableTagHtml(piece)
    if (RAW_PIECE.test(piece)) return rawInlineHtml(piece.replaceAll('&#10;', '\n'))
    // A line's end in HTML is a space, and nothing at the block's edges or after a break.
    return piece.replace('<', '&lt;').replace(/(?<![ \t])[ \t]*\n[ \t\n]*/g, (space, at: number) => {
      const opens = at === 0 && (index === 0 || tags[index - 1]?.name === 'br')
      const closes = at + space.length === piece.length && index === pieces.length - 1
      return opens || closes ? '' : LINE_WRAP_HTML
    })
  })
  return html.join('')
}
