import { type Editor, Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, PluginKey, TextSelection } from '@tiptap/pm/state'
import { Decoration } from '@tiptap/pm/view'
import { type Direction, isMostlyRtl } from '../../../shared/book/languages'
import { CLASS, dropCapLinesClass } from '../../../shared/book/markup'
import { startOf } from '../model/nodeQueries'
import { bookDirection, foreignBlockDirection } from './foreignBlocks'
import { settingPlugin, storeSetting } from './settingPlugin'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    dropCap: { setDropCap(lines: number | null): ReturnType }
  }
}

const PASSED_OVER = new Set([
  'heading',
  'note',
  'rawBlock',
  'pageBreak',
  'horizontalRule',
  'blockquote',
  'illustration',
])

// What a browser takes for a paragraph's first letter.
const LEAD = /^([ \t]*)([\p{Ps}\p{Pi}\p{Pf}"'¿¡]{0,3}[\p{L}\p{N}]\p{M}*[\p{Ps}\p{Pe}\p{Pi}\p{Pf}\p{Po}]*)/u

/** The first letter of a text with the punctuation around it, and the space before them. */
export function dropCapLead(text: string): { space: string; lead: string } | undefined {
  const [, space = '', lead] = LEAD.exec(text) ?? []
  return lead ? { space, lead } : undefined
}

/** The text that begins with a paragraph's first letter. A classic page's tab may stand before it, with other marks. */
export function openingText(paragraph: Node): Node | undefined {
  return paragraph.children.find(({ text }) => text?.trim() !== '')
}

/**
 * The paragraph that opens a chapter's running text, when it begins with a letter. A left-to-right one of a
 * right-to-left book has none: its large letter would stand at the page's right side, and its word go on at the left. So
 * would a Latin word or a year with which a Hebrew paragraph begins.
 */
export function dropCapParagraph(doc: Node, book: Direction = 'ltr'): Node | undefined {
  for (const block of doc.children) {
    if (PASSED_OVER.has(block.type.name)) continue
    const { hanging, marker, role, indent, textAlign } = block.attrs
    if (block.type.name !== 'paragraph' || hanging || marker) return undefined
    if (role || indent || textAlign === 'center' || textAlign === 'right' || !block.textContent.trim()) continue
    const letter = dropCapLead(openingText(block)?.text ?? '')?.lead
    const direction = foreignBlockDirection(block, book) ?? book
    const runsOn = letter && isMostlyRtl(letter) === (direction === 'rtl')
    return runsOn && (direction === 'rtl' || book === 'ltr') ? block : undefined
  }
  return undefined
}

export function dropCapClass(lines: number): string {
  return `${CLASS.dropCap} ${dropCapLinesClass(lines)}`
}

function dropCapDecorations(doc: Node, lines: number, state: EditorState): Decoration[] {
  const paragraph = dropCapParagraph(doc, bookDirection(state))
  if (!paragraph) return []
  const start = startOf(paragraph, doc)
  const marks = [Decoration.node(start, start + paragraph.nodeSize, { class: dropCapClass(lines) })]
  const space = dropCapLead(paragraph.textContent)?.space
  if (space) marks.push(Decoration.inline(start + 1, start + 1 + space.length, { class: CLASS.dropCapSpace }))
  return marks
}

const key = new PluginKey<number | null>('dropCap')

/** As the browser does it, but for the first line, which it begins after the large letter. */
function goToLineStart({ state, view }: Editor, extend: boolean): boolean {
  const { $anchor, $head } = state.selection
  if (!key.getState(state) || dropCapParagraph(state.doc, bookDirection(state)) !== $head.parent) return false
  const selected = view.dom.ownerDocument.getSelection()
  if (!selected?.focusNode) return false
  selected.modify(extend ? 'extend' : 'move', 'backward', 'lineboundary')
  const lineStart = view.posAtDOM(selected.focusNode, selected.focusOffset)
  const { space = '', lead = '' } = dropCapLead($head.parent.textContent) ?? {}
  const letter = $head.start() + space.length
  const head = lineStart > letter + lead.length ? lineStart : letter
  view.dispatch(state.tr.setSelection(TextSelection.create(state.doc, extend ? $anchor.pos : head, head)))
  return true
}

/** From the line above, the browser would go down past the whole paragraph. */
function goIntoParagraph({ state, view }: Editor, extend: boolean): boolean {
  const { doc, selection, tr } = state
  const { $anchor, $head, empty } = selection
  const paragraph = key.getState(state) && dropCapParagraph(doc, bookDirection(state))
  const isAbove = !!paragraph && $head.depth > 0 && doc.resolve($head.after(1)).nodeAfter === paragraph
  if (!isAbove || !(empty || extend) || !view.endOfTextblock('down')) return false
  const start = startOf(paragraph, doc) + 1
  const { space = '', lead = '' } = dropCapLead(paragraph.textContent) ?? {}
  const afterLetter = start + space.length + lead.length
  const { top, bottom } = view.coordsAtPos(afterLetter)
  const { left } = view.coordsAtPos($head.pos)
  const found = view.posAtCoords({ left, top: (top + bottom) / 2 })?.pos ?? start
  const head = Math.min(Math.max(found, start), start + paragraph.content.size)
  view.dispatch(tr.setSelection(TextSelection.create(doc, extend ? $anchor.pos : head, head)).scrollIntoView())
  return true
}

export const dropCap = Extension.create({
  name: 'dropCap',
  addCommands: () => ({ setDropCap: storeSetting(key) }),
  addKeyboardShortcuts() {
    const toStart = () => goToLineStart(this.editor, false)
    const selectToStart = () => goToLineStart(this.editor, true)
    return {
      Home: toStart,
      'Shift-Home': selectToStart,
      'Meta-ArrowLeft': toStart,
      'Meta-Shift-ArrowLeft': selectToStart,
      ArrowDown: () => goIntoParagraph(this.editor, false),
      'Shift-ArrowDown': () => goIntoParagraph(this.editor, true),
    }
  },
  addProseMirrorPlugins: () => [settingPlugin(key, dropCapDecorations)],
})
