import { Extension } from '@tiptap/core'
import { NodeSelection, Plugin, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { ON_MAC } from '../../design/platform'

/** One of these can hold a whole footnote, the front matter or a table, and shows little of it. */
const GUARDED = ['rawBlock', 'classicTable', 'illustration']

/**
 * Backspace or Delete beside such a block selects it, and only the next press removes it. What is typed or pasted while
 * a block or picture is selected goes after it.
 */
export const guardedBlocks = Extension.create({
  name: 'guardedBlocks',
  // Before Tiptap's keys, but after a classic list line has lost its marker.
  priority: 150,
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown: (view, event) => selectBeforeDeleting(view, event) || typeAfterSelected(view, event),
        handlePaste: (view) => void goOnAfterSelected(view),
      },
    }),
  ],
})

function selectBeforeDeleting(view: EditorView, { key }: KeyboardEvent): boolean {
  const { selection, tr } = view.state
  if ((key !== 'Backspace' && key !== 'Delete') || !selection.empty) return false
  const backward = key === 'Backspace'
  const { $head } = selection
  const { parent, parentOffset } = $head
  if (parent.isTextblock && parentOffset !== (backward ? 0 : parent.content.size)) return false
  const $edge = parent.isTextblock ? tr.doc.resolve(backward ? $head.before() : $head.after()) : $head
  const block = backward ? $edge.nodeBefore : $edge.nodeAfter
  if (!block || !GUARDED.includes(block.type.name)) return false

  const start = backward ? $edge.pos - block.nodeSize : $edge.pos
  const index = $head.index(-1)
  // An empty line goes, as it does beside any other block.
  if (parent.isTextblock && parent.childCount === 0 && $head.node(-1).canReplace(index, index + 1))
    tr.delete($head.before(), $head.after())
  view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, tr.mapping.map(start))).scrollIntoView())
  return true
}

function typeAfterSelected(view: EditorView, event: KeyboardEvent): boolean {
  if (!isTyping(event)) return false
  const hasNewLine = goOnAfterSelected(view)
  return hasNewLine && event.key === 'Enter'
}

function isTyping(event: KeyboardEvent): boolean {
  const { key, keyCode, ctrlKey, altKey, metaKey } = event
  // An input method reports each of its keys as 229.
  if (key.length !== 1 && key !== 'Enter' && keyCode !== 229) return false
  // AltGr reports Control and Alt on Windows, and on macOS Option makes letters. Elsewhere Alt opens a menu.
  return !(metaKey || ctrlKey || (altKey && !ON_MAC)) || event.getModifierState('AltGraph')
}

/**
 * A picture is selected as soon as it is inserted, so the author's next words would replace it. Returns whether the
 * caret has gone into an empty line.
 */
function goOnAfterSelected(view: EditorView): boolean {
  const { selection, tr, schema } = view.state
  if (!view.editable || !(selection instanceof NodeSelection) || !selection.node.isAtom) return false
  const { node, to } = selection
  // A field reads like words, such as "[Subtitle]", which an author means to overwrite.
  if (node.type.name === 'field') return false
  const next = tr.doc.nodeAt(to)
  const hasEmptyLine = next?.type.name === 'paragraph' && next.childCount === 0
  if (node.isBlock && !hasEmptyLine) tr.insert(to, schema.node('paragraph'))
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, node.isBlock ? to + 1 : to)).scrollIntoView())
  return node.isBlock
}
