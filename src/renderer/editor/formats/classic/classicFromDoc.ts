import type { Mark, Node } from '@tiptap/pm/model'
import { fieldText } from '../../../../shared/book/details/fields'
import { formatNote } from '../../../../shared/book/text/notes'
import { ALIGNMENT_LETTERS, FONT_FAMILY, isAsteriskRow, LINE_HEIGHT } from '../../../../shared/pageHtml/classicGrammar'
import { noteOf } from '../../model/note'
import { marksInOrder, nestMarks } from '../nestMarks'

const MARKS = ['bold', 'italic', 'underline', 'strike', 'highlight', 'textStyle']
const MARKS_WITHOUT_ASTERISKS = MARKS.slice(2)
const WRITABLE_LINE_HEIGHT = new RegExp(`^${LINE_HEIGHT.source}$`)
const WRITABLE_FAMILY = new RegExp(`^${FONT_FAMILY.source}$`, 'u')

export function classicFromDoc(doc: Node): string {
  return `${linesOf(doc, false).join('\n')}\n`
}

function linesOf(block: Node, quoted: boolean): string[] {
  if (block.type.name === 'note') return [classicNoteLine(block)]
  if (block.isTextblock) return [textLine(block, quoted)]
  if (block.isAtom) return [block.attrs.raw]
  return block.children.flatMap((child) => linesOf(child, quoted || block.type.name === 'blockquote'))
}

/** Empty for a note without words. */
function classicNoteLine(note: Node): string {
  return /\S/.test(note.textContent) ? formatNote(noteOf(note)) : ''
}

function textLine(block: Node, quoted: boolean): string {
  const { role, textAlign, lineHeight, hanging, level, marker } = block.attrs
  const lead = level ? `${'#'.repeat(level)} ` : (marker ?? '')
  const text = markedText(block.children)
  if (!lead && !text) return ''
  const prefixes = [role, ALIGNMENT_LETTERS[textAlign], isWritableLineHeight(lineHeight) && lineHeight]
    .map((prefix) => (prefix ? `:${prefix}: ` : ''))
    .join('')
  if (quoted || hanging) return prefixes + (quoted ? '> ' : ': ') + lead + text
  // An italic space at the start would be read as a bullet.
  const looksLikeBullet = !lead && /^[ \t]*\* /.test(text)
  return prefixes + lead + (looksLikeBullet ? markedText(withUprightIndent(block.children)) : text)
}

function withUprightIndent([first, ...rest]: readonly Node[]): Node[] {
  const indent = /^[ \t]+/.exec(first?.text ?? '')?.[0]
  if (!first || !indent) return first ? [first, ...rest] : []
  const marks = first.marks.filter((mark) => mark.type.name !== 'italic')
  const upright = first.type.schema.text(indent, marks)
  return [upright, ...(indent === first.text ? withUprightIndent(rest) : [first.cut(indent.length), ...rest])]
}

function markedText(nodes: readonly Node[]): string {
  const text = writeMarkers(nodes, MARKS)
  // Among nothing but asterisks and spaces, markers would be read as more asterisks.
  if (isAsteriskRow(text)) return writeMarkers(nodes, MARKS_WITHOUT_ASTERISKS)
  // Where italics run on past the end of bold, four asterisks meet, and two of them would pair with the next bold.
  return /(?<!\*)\*{4}(?!\*).*\*\*/s.test(text) ? writeMarkers(nodes, MARKS, 'italic') : text
}

function writeMarkers(nodes: readonly Node[], types: readonly string[], outermost?: string): string {
  return nestMarks(nodes, {
    outermost,
    marksOf: (node) => marksInOrder(node, types).filter(isWritableMark),
    node: (node) => node.text?.replace(/[\u200b\u2060]/g, '') ?? fieldText(node.attrs.name),
    stretch: ({ mark }, inside) => inside && between(mark, inside),
  })
}

export function isWritableLineHeight(lineHeight: string | null): boolean {
  return WRITABLE_LINE_HEIGHT.test(lineHeight ?? '')
}

export function isWritableMark({ type, attrs }: Mark): boolean {
  return type.name !== 'textStyle' || WRITABLE_FAMILY.test(attrs.fontFamily ?? '')
}

function between({ type, attrs }: Mark, text: string): string {
  switch (type.name) {
    case 'bold':
      return `**${text}**`
    case 'italic':
      return `*${text}*`
    case 'underline':
      return `<u>${text}</u>`
    case 'strike':
      return `~~${text}~~`
    case 'highlight':
      return `<mark${attrs.color ? ` data-color="${attrs.color}"` : ''}>${text}</mark>`
    default:
      return `<span style="font-family: ${attrs.fontFamily}">${text}</span>`
  }
}
