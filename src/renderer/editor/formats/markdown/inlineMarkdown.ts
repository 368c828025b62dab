// Serialises the inline content of a paragraph, heading or cell. Whether delimiters pair up depends on the whole block.
// Rather than predict every case, anything but plain prose is parsed back, and written with more escapes until it
// round-trips.

import type { Attrs, Mark, Node } from '@tiptap/pm/model'
import { fieldText } from '../../../../shared/book/details/fields'
import {
  escapeText,
  fenceFor,
  linkTarget,
  pictureMarkdown,
  readsDelimiters,
} from '../../../../shared/book/text/markdownEscapes'
import { mayOpenLongBlock } from '../../../../shared/pageHtml/blockRules'
import { rawInlineHtml } from '../../../../shared/pageHtml/htmlBlock'
import { AUTOLINK, withoutReferences } from '../../../../shared/pageHtml/inlineRules'
import { type Definitions, inlineMarkdownToHtml, markdownToHtml } from '../../../../shared/pageHtml/markdownToHtml'
import { isWrapMark } from '../../model/foreignMarkdown'
import { marksInOrder, nestMarks, type Stretch } from '../nestMarks'
import { domSpecHtml } from '../nodeHtml'
import { DELIMITERS, inlineNodes, isHardBreak, isWrap } from './inlineNodes'

const MARKS = ['link', 'textStyle', 'bold', 'italic', 'strike', 'underline', 'highlight', 'sup', 'sub', 'code']
const TAGS: Readonly<Record<string, string>> = { bold: 'strong', italic: 'em', strike: 's', underline: 'u' }
const STYLE_PROPERTIES: Readonly<Record<string, string>> = {
  color: 'color',
  fontFamily: 'font-family',
  fontSize: 'font-size',
}

interface Manner {
  /** Keep reference links as references. The definition may be gone, or point elsewhere by now. */
  references?: boolean
  /** Every escape that might be needed. */
  cautious?: boolean
  /** HTML for every mark. */
  tags?: boolean
  /** Raw pieces as the elements that they are read into. */
  atoms?: boolean
}

const AS_A_PERSON_WOULD: Manner = { references: true }
const FURTHER_TRIES: Manner[] = [
  { references: true, cautious: true },
  {},
  { cautious: true },
  { cautious: true, tags: true },
]
/** Never saved. It cannot be misparsed, so it is the reference that each attempt is compared with. */
const UNMISTAKABLE: Manner = { cautious: true, tags: true, atoms: true }

export interface InlinePlace {
  kind: 'paragraph' | 'heading' | 'cell'
  definitions?: Definitions
  /** A tab at the start would be read as a part of the paragraph here. */
  takesTab?: boolean
}

/** Undefined when the block would be misread, however it is escaped. */
export function inlineMarkdown(block: Node, place: InlinePlace): string | undefined {
  // A comment or a tag at the start of a wrapped line can end the paragraph, so the last resort is one long line.
  return (
    writeReadably(inlineNodes(block, place.kind !== 'paragraph'), place) ??
    writeReadably(inlineNodes(block, true), place)
  )
}

function writeReadably(nodes: readonly Node[], place: InlinePlace): string | undefined {
  const { kind, definitions } = place
  const text = write(nodes, place, AS_A_PERSON_WOULD)
  if (isPlainProse(nodes)) return text

  const meant = comparable(inlineMarkdownToHtml(write(nodes, place, UNMISTAKABLE), definitions))
  const readsBack = (text: string) => {
    if (kind === 'paragraph' && text.split('\n').some(mayOpenLongBlock)) return false
    const html = kind === 'paragraph' ? markdownToHtml(text, definitions) : inlineMarkdownToHtml(text, definitions)
    return comparable(html) === (kind === 'paragraph' ? `<p>${meant}</p>` : meant)
  }
  return readsBack(text) ? text : FURTHER_TRIES.map((manner) => write(nodes, place, manner)).find(readsBack)
}

/** Normalises what makes no difference: reference or inline links, and whether bold or italic is outermost. */
function comparable(html: string): string {
  const sorted = (tags: string) => tags.split(/(?=<)/).sort().join('')
  return withoutReferences(html).replace(/(<(em|strong)>){2}|(<\/(em|strong)>){2}/g, sorted)
}

/** Text without brackets and stray delimiters, in which marked words have one mark and stand apart. */
function isPlainProse(nodes: readonly Node[]): boolean {
  return nodes.every((node, index) => {
    // A line may end amid marked words, but not at their edge.
    const goesAcross = (mark: Mark) =>
      isWrapMark(mark) || (mark.isInSet(nodes[index - 1]?.marks ?? []) && mark.isInSet(nodes[index + 1]?.marks ?? []))
    if (isWrap(node)) return node.marks.every(goesAcross)
    if (!node.text || /[*_[\]~]/.test(node.text)) return false
    const [mark, second] = node.marks
    const next = nodes[index + 1]
    if (!mark) return true
    if (second || (next?.marks.length && !isWrap(next))) return false
    if (mark.type.name !== 'link') return mark.type.name in DELIMITERS
    // These would make a picture of the link, or a footnote's mark.
    return !mark.attrs.reference && !nodes[index - 1]?.text?.endsWith('!') && !node.text.startsWith('^')
  })
}

function write(nodes: readonly Node[], { kind, takesTab }: InlinePlace, manner: Manner): string {
  const endsLine = (node: Node | undefined) => isWrap(node) || (isHardBreak(node) && kind === 'paragraph')
  const inBackticks = (node: Node) =>
    !manner.tags && node.marks.some(isCode) && node.text !== undefined && !node.text.includes('\n')

  function text(node: Node, index: number, opensMark: boolean): string {
    if (inBackticks(node)) return codeSpan(node.textContent)
    const startsLine = !opensMark && (index === 0 || endsLine(nodes[index - 1]))
    const next = nodes[index + 1]
    const goesOn = next !== undefined && !isHardBreak(next)
    return escapeText(node.textContent, {
      startsLine,
      endsLine: next ? isWrap(next) : node.marks.length === 0,
      paragraphLine: kind !== 'paragraph' ? undefined : index === 0 ? 'first' : 'later',
      keepsIndent:
        index === 0 && takesTab === true && node.textContent[0] === '\t' && (goesOn || /\S/.test(node.textContent)),
      cautious: manner.cautious === true,
    })
  }

  return nestMarks(nodes, {
    marksOf: (node) => marksInOrder(node, MARKS).filter((mark) => !(isCode(mark) && inBackticks(node))),
    node: (node, index, opensMark) => {
      if (isWrap(node)) return '\n'
      if (isHardBreak(node)) return kind === 'heading' ? '<br>' : '\\\n'
      return node.isText ? text(node, index, opensMark) : atomMarkdown(node, manner)
    },
    stretch: (stretch, inside) =>
      (!manner.tags && delimited(nodes, stretch, inside, manner)) || tagged(stretch.mark, inside),
  })
}

function isCode(mark: Mark): boolean {
  return mark.type.name === 'code'
}

function codeSpan(code: string): string {
  const backticks = fenceFor(code, '`', 1)
  // The reader takes one space off each end.
  const space = code.includes('`') || (/^ .* $/s.test(code) && /[^ ]/.test(code)) ? ' ' : ''
  return backticks + space + code + space + backticks
}

function atomMarkdown({ type, attrs }: Node, manner: Manner): string {
  if (type.name === 'field') return fieldText(attrs.name)
  if (type.name !== 'image') return manner.atoms ? rawInlineHtml(attrs.raw) : attrs.raw
  const { src, alt, title, width, height, size, loose, alone } = attrs
  if (!(width || height || size || loose || alone)) return pictureMarkdown(attrs, referenceOf(attrs, manner))
  const print = { 'data-size': size, 'data-keep': loose && 'no', 'data-alone': alone && '' }
  return domSpecHtml(['img', { src, alt, title, width, height, ...print }])
}

/** The stretch in Markdown's own signs, where its mark has some and they work there. */
function delimited(nodes: readonly Node[], stretch: Stretch, inside: string, manner: Manner): string | undefined {
  const { mark, from, to } = stretch
  if (mark.type.name === 'link') {
    const { href, title } = mark.attrs
    const only = to === from + 1 && nodes[from]?.marks.length === 1 ? nodes[from].text : undefined
    if (!title && !mark.attrs.reference && only && isAutolink(only, href)) return `<${only}>`
    return `[${inside}${referenceOf(mark.attrs, manner) ?? `]${linkTarget(href ?? '', title)}`}`
  }
  const delimiter = DELIMITERS[mark.type.name]
  const textAt = (index: number) => edgeText(nodes[index])
  const isRead = readsDelimiters(textAt(from - 1), textAt(from) + textAt(to - 1), textAt(to))
  return delimiter && isRead ? delimiter + inside + delimiter : undefined
}

function referenceOf(attrs: Attrs, manner: Manner): string | undefined {
  return (manner.references && attrs.reference) || undefined
}

function isAutolink(text: string, href: string): boolean {
  return text === href && AUTOLINK.exec(`<${href}>`)?.[1] === href
}

function edgeText(node: Node | undefined): string {
  if (!node || isHardBreak(node)) return ' '
  // Pictures and fields begin and end in punctuation.
  return node.text || '!'
}

function tagged({ type, attrs }: Mark, inside: string): string {
  switch (type.name) {
    case 'link':
      return domSpecHtml(['a', { href: attrs.href, title: attrs.title || null }, 0], inside)
    case 'textStyle':
      return domSpecHtml(['span', { style: styleOf(attrs) || null }, 0], inside)
    case 'highlight':
      return domSpecHtml(['mark', { 'data-color': attrs.color || null }, 0], inside)
    default:
      return domSpecHtml([TAGS[type.name] ?? type.name, 0], inside)
  }
}

function styleOf(attrs: Attrs): string {
  return Object.entries(attrs)
    .flatMap(([name, value]) => (value ? `${STYLE_PROPERTIES[name]}: ${value}` : []))
    .join('; ')
}
