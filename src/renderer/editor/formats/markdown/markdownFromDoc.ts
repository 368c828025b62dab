import type { Node } from '@tiptap/pm/model'
import { escapeClosing, fenceFor } from '../../../../shared/book/text/markdownEscapes'
import { isFrontMatter } from '../../../../shared/book/text/markdownFrontMatter'
import { formatNote } from '../../../../shared/book/text/notes'
import { isFootnote, isWriteLine } from '../../../../shared/pageHtml/blockRules'
import { type Definitions, definitionsIn } from '../../../../shared/pageHtml/markdownToHtml'
import { noteOf } from '../../model/note'
import { htmlLine, needsHtml } from './htmlLine'
import { inlineMarkdown } from './inlineMarkdown'
import { isHardBreak } from './inlineNodes'
import { tableMarkdown } from './tableMarkdown'

const EMPTY_PARAGRAPH = '<p></p>'
const HIGHEST_NUMBER = 999_999_999

/** A block that has been written. */
interface Written {
  node: Node
  text: string
}

interface Place {
  definitions: Definitions
  /** The block stands in the page itself, not in a quotation or a list. */
  top: boolean
  previous?: Written
}

export function markdownFromDoc(doc: Node): string {
  const all = withFrontMatterFirst(doc.children)
  const blocks = all.slice(0, all.findLastIndex((block) => !isEmptyParagraph(block)) + 1)
  const written = writeBlocks(blocks, { definitions: definitionsOf(doc), top: true })
  const text = join(written, (previous, next) => isProse(previous) && next.node.attrs.adjoins && next.text[0] === '\t')
  return text && `${text}\n`
}

function holdsFrontMatter({ type, attrs }: Node): boolean {
  return type.name === 'rawBlock' && isFrontMatter(attrs.raw)
}

/** The author can write above it, but anywhere except at the top it would be read as a rule and a heading. */
function withFrontMatterFirst(blocks: readonly Node[]): readonly Node[] {
  const at = blocks.findIndex(holdsFrontMatter)
  return at > 0 ? [...blocks.slice(at, at + 1), ...blocks.toSpliced(at, 1)] : blocks
}

function definitionsOf(doc: Node): Definitions {
  const sources: string[] = []
  doc.descendants((node) => {
    if (node.type.name === 'rawBlock' && node.attrs.raw.startsWith('[')) sources.push(node.attrs.raw)
    return !node.isTextblock
  })
  return definitionsIn(sources.join('\n\n'))
}

function writeBlocks(blocks: readonly Node[], place: Place): Written[] {
  const written: Written[] = []
  for (const node of blocks) written.push({ node, text: blockMarkdown(node, { ...place, previous: written.at(-1) }) })
  return written
}

/** A blank line stands between two blocks, unless they `adjoin`. */
function join(blocks: readonly Written[], adjoin?: (previous: Written, next: Written) => boolean): string {
  return blocks
    .map((block, index) => {
      const previous = blocks[index - 1]
      return previous ? (adjoin?.(previous, block) ? '\n' : '\n\n') + block.text : block.text
    })
    .join('')
}

function blockMarkdown(node: Node, place: Place): string {
  switch (node.type.name) {
    case 'paragraph':
      return paragraphMarkdown(node, place)
    case 'heading':
      return headingMarkdown(node, place)
    case 'blockquote':
      return prefixLines(join(writeBlocks(node.children, { ...place, top: false })), '> ', '> ')
    case 'bulletList':
    case 'orderedList':
      return listMarkdown(node, place)
    case 'codeBlock':
      return codeMarkdown(node)
    case 'horizontalRule':
      return '---'
    case 'table':
      return tableMarkdown(node, place.definitions)
    case 'note':
      return formatNote(noteOf(node))
    default:
      return holdsFrontMatter(node) && (!place.top || place.previous) ? htmlLine(node) : node.attrs.raw
  }
}

function prefixLines(text: string, first: string, later: string): string {
  const prefixed = (line: string, index: number) => (index === 0 ? first + line : line ? later + line : later.trimEnd())
  return text.split('\n').map(prefixed).join('\n')
}

/** Breaks at a paragraph's end are not written, so one that holds nothing else is empty. */
function isEmptyParagraph(node: Node): boolean {
  return node.type.name === 'paragraph' && !needsHtml(node) && node.children.every(isHardBreak)
}

/** A paragraph that was written as Markdown. */
function isProse({ node, text }: Written): boolean {
  return node.type.name === 'paragraph' && !/^<p[ >]/.test(text)
}

function isList(node: Node | undefined): boolean {
  return node?.type.name === 'bulletList' || node?.type.name === 'orderedList'
}

/** An indented line after this block would be read as a part of it. */
function takesIndentedLines(block: Written | undefined): boolean {
  return block !== undefined && (isList(block.node) || (block.node.isAtom && isFootnote(block.text)))
}

function paragraphMarkdown(node: Node, { definitions, top, previous }: Place): string {
  if (needsHtml(node)) return htmlLine(node)
  if (isEmptyParagraph(node)) return EMPTY_PARAGRAPH
  // Underscores alone are a line to write on, whoever typed them.
  if (top && node.childCount === 1 && isWriteLine(node.textContent)) return node.textContent
  const takesTab = top && !takesIndentedLines(previous)
  return inlineMarkdown(node, { kind: 'paragraph', definitions, takesTab }) ?? htmlLine(node)
}

function headingMarkdown(node: Node, { definitions }: Place): string {
  const text = needsHtml(node) ? undefined : inlineMarkdown(node, { kind: 'heading', definitions })
  if (!text || text.includes('\n')) return htmlLine(node)
  return `${'#'.repeat(node.attrs.level)} ${escapeClosing(text)}`
}

function codeMarkdown({ attrs, textContent: code }: Node): string {
  const language: string = attrs.language ?? ''
  const fence = fenceFor(code, language.includes('`') ? '~' : '`', 3)
  return `${fence}${language.startsWith('~') ? ' ' : ''}${language}\n${code && `${code}\n`}${fence}`
}

function listMarkdown(list: Node, place: Place): string {
  const markers = listMarkers(list, place.previous)
  if (!markers) return htmlLine(list)
  const tight = list.children.every((item) => item.children.slice(1).every(isList))
  const items = markers.map((marker, index) => {
    const text = itemMarkdown(list.child(index), tight, { ...place, top: false })
    return prefixLines(text, marker, ' '.repeat(marker.length))
  })
  return items.join(tight ? '\n' : '\n\n')
}

/** Undefined for a list that Markdown cannot number. */
function listMarkers(list: Node, previous: Written | undefined): string[] | undefined {
  // Two lists in a row are told apart by their signs.
  const signBefore = previous?.node.type === list.type ? /^[ \d]*(.)/.exec(previous.text)?.[1] : undefined
  if (list.type.name === 'bulletList') return list.children.map(() => (signBefore === '-' ? '* ' : '- '))

  const start: number = Number.isInteger(list.attrs.start) ? list.attrs.start : 1
  const last = start + list.childCount - 1
  if ((list.attrs.type && list.attrs.type !== '1') || start < 0 || last > HIGHEST_NUMBER) return undefined
  // Numbers line up, unless the spaces before the first would make it code or a part of the list above.
  const padding = String(last).length - String(start).length
  const width = padding < 4 && !isList(previous?.node) ? String(last).length : 0
  return list.children.map((_, index) => `${String(start + index).padStart(width)}${signBefore === '.' ? ')' : '.'} `)
}

function itemMarkdown(item: Node, tight: boolean, place: Place): string {
  const blocks = writeBlocks(item.children, place)
  const [first, second] = blocks
  // The reader puts an empty paragraph at the head of an item that has none.
  if (first?.text === EMPTY_PARAGRAPH && (!second || canOpenItem(second))) blocks.shift()
  return join(blocks, (previous, next) => tight && canFollowClosely(previous, next))
}

/** Right after a marker, a row of dashes would be a rule, and spaces would move the edge of the item. */
function canOpenItem({ node, text }: Written): boolean {
  return node.type.name !== 'paragraph' && !/^( |[-* ]+(\n|$))/.test(text)
}

/** A list can begin in the line after a paragraph only with a first item that has words, and the number one. */
function canFollowClosely(previous: Written, list: Written): boolean {
  if (isList(previous.node)) return !previous.text.startsWith('<')
  return isProse(previous) && /^ *([-*]|1[.)]) \S/.test(list.text)
}
