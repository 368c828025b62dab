// The toolbar's commands on whole blocks: paragraph style, indent, tables.
import { type Editor, Extension } from '@tiptap/core'
import { AllSelection, Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'
import { liftTarget } from '@tiptap/pm/transform'
import type { ParagraphRole } from '../../../shared/book/text/paragraphRoles'
import { is, isEmptyTextblock } from '../model/nodeQueries'

/**
 * A list or quotation made of the whole page has Tiptap's empty line below it. Were that selected too, the next press
 * of the button would not take the list off, but take in the line.
 */
export const wholePageFormat = Extension.create({
  name: 'wholePageFormat',
  addProseMirrorPlugins: () => [
    new Plugin({
      appendTransaction(transactions, _, { selection, doc, tr }) {
        if (!(selection instanceof AllSelection) || !transactions.some(({ docChanged }) => docChanged)) return null
        const [whole, ...below] = doc.children
        if (!whole || !is(whole, 'bulletList', 'orderedList', 'blockquote') || !below.every(isEmptyTextblock))
          return null
        return tr.setSelection(TextSelection.between(doc.resolve(0), doc.resolve(whole.nodeSize)))
      },
    }),
  ],
})

export type ParagraphStyle = 'paragraph' | 'quote' | 'entry' | `heading:${number}` | `role:${ParagraphRole}`

export function paragraphStyleOf(editor: Editor): ParagraphStyle {
  const { type, attrs } = editor.state.selection.$from.parent
  if (type.name === 'paragraph' && attrs.role) return `role:${attrs.role as ParagraphRole}`
  if (type.name === 'heading') return `heading:${attrs.level as number}`
  if (editor.isActive('blockquote')) return 'quote'
  return attrs.hanging ? 'entry' : 'paragraph'
}

export function setParagraphStyle(editor: Editor, style: ParagraphStyle): void {
  const [kind, detail = null] = style.split(':')
  const quoted = editor.isActive('blockquote')
  const chain = editor.chain()
  if (!quoted || kind !== 'quote') chain.command(liftFromQuotes)
  chain.setEntry(kind === 'entry')
  if (kind === 'heading') chain.setNode('heading', { level: Number(detail) })
  else chain.setParagraphRole(detail)
  if (!quoted && kind === 'quote') chain.setBlockquote()
  chain.run()
}

/** Also where only some of the selected paragraphs are quoted, which Tiptap's `lift` leaves alone. */
function liftFromQuotes({ tr }: { tr: Transaction }): boolean {
  const { from, to } = tr.selection
  const quotes: { start: number; end: number }[] = []
  tr.doc.nodesBetween(from, to, (node, at) => {
    const isQuote = node.type.name === 'blockquote'
    if (isQuote) quotes.push({ start: Math.max(from, at + 1), end: Math.min(to, at + node.nodeSize - 1) })
    return !isQuote
  })
  for (const { start, end } of quotes.toReversed()) {
    const range = tr.doc.resolve(start).blockRange(tr.doc.resolve(end), (node) => node.type.name === 'blockquote')
    const depth = range && liftTarget(range)
    if (range && depth !== null) tr.lift(range, depth)
  }
  return true
}

export function clearFormatting(editor: Editor): void {
  const plain = { textAlign: null, lineHeight: null, indent: 0 }
  editor.chain().unsetAllMarks().clearNodes().updateAttributes('paragraph', plain).run()
}

export function indentBlock(editor: Editor): void {
  if (editor.isActive('listItem')) editor.commands.sinkListItem('listItem')
  else editor.commands.indent()
}

export function outdentBlock(editor: Editor): void {
  if (editor.isActive('listItem')) editor.commands.liftListItem('listItem')
  else editor.commands.outdent()
}

/** Never in place of selected words, and not inside a note or code block, which Tiptap would cut in two. */
export function insertTable(editor: Editor): void {
  const { $to } = editor.state.selection
  const chain = editor.chain()
  if ($to.parent.type.spec.code) chain.insertContentAt($to.after(), { type: 'paragraph' })
  else chain.setTextSelection($to.pos)
  chain.insertTable({ rows: 3, cols: 3, withHeaderRow: true }).run()
}
