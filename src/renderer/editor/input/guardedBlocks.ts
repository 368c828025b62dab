import { Extension } from '@tiptap/core'
import type { ResolvedPos } from '@tiptap/pm/model'
import { NodeSelection, Plugin, type Selection, TextSelection } from '@tiptap/pm/state'
import type { EditorView } from '@tiptap/pm/view'
import { isCommandKey, isLetter } from '../../design/pressAgain'
import { isPictureLine } from '../model/nodeQueries'

/** Blocks with words of their own, such as a footnote or the front matter, of which some show little. */
const GUARDED = ['rawBlock', 'classicTable', 'illustration', 'note', 'table']

/**
 * Backspace or Delete beside such a block, or beside a picture in a line of its own, selects it, and only the next press
 * removes it. What is typed or pasted while a block or picture is selected goes after it.
 */
export const guardedBlocks = Extension.create({
  name: 'guardedBlocks',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        handleKeyDown: (view, event) => selectBeforeDeleting(view, event) || typeAfterSelected(view, event),
        handlePaste: (view) => void goOnAfterSelected(view),
        // To the browser, a selected picture is a range of text, which ProseMirror may read when the focus comes back.
        createSelectionBetween: ({ state: { selection } }, $anchor, $head) =>
          selection instanceof NodeSelection && selection.from === $anchor.pos && selection.to === $head.pos
            ? selection
            : null,
      },
    }),
  ],
})

/** The browser would join what the keys before this have refused to, such as a table's cell and the line above. */
export const noBrowserJoins = Extension.create({
  name: 'noBrowserJoins',
  addProseMirrorPlugins: () => [
    new Plugin({ props: { handleKeyDown: (view, { key }) => deletesOverEdge(view.state.selection, key) } }),
  ],
})

/** Whether this is Backspace at the start of a block, or Delete at its end. */
function deletesOverEdge({ empty, $head: { parent, parentOffset } }: Selection, key: string): boolean {
  if (!empty || (key !== 'Backspace' && key !== 'Delete')) return false
  return !parent.isTextblock || parentOffset === (key === 'Backspace' ? 0 : parent.content.size)
}

function selectBeforeDeleting(view: EditorView, { key }: KeyboardEvent): boolean {
  const { selection, tr } = view.state
  if (!deletesOverEdge(selection, key)) return false
  const { $head } = selection
  const { parent } = $head
  // Some of the keys for lists would move a note's words into the list.
  if (parent.type.spec.isolating && parent.childCount > 0) return true
  const backward = key === 'Backspace'
  const $edge = parent.isTextblock ? tr.doc.resolve(backward ? $head.before() : $head.after()) : $head
  const start = guardedBeside($edge, backward)
  if (start === undefined) return false

  const index = $head.index(-1)
  // An empty line goes, as it does beside any other block.
  if (parent.isTextblock && parent.childCount === 0 && $head.node(-1).canReplace(index, index + 1))
    tr.delete($head.before(), $head.after())
  view.dispatch(tr.setSelection(NodeSelection.create(tr.doc, tr.mapping.map(start))).scrollIntoView())
  return true
}

/** Where the guarded block or picture begins that ends or begins here, be it in a quotation or a list, or below one. */
function guardedBeside($edge: ResolvedPos, backward: boolean): number | undefined {
  const block = backward ? $edge.nodeBefore : $edge.nodeAfter
  if (!block) {
    const isLast = !backward && $edge.depth > 0 && !$edge.parent.type.spec.isolating
    return isLast ? guardedBeside($edge.doc.resolve($edge.after()), backward) : undefined
  }
  const start = backward ? $edge.pos - block.nodeSize : $edge.pos
  if (GUARDED.includes(block.type.name)) return start
  if (isPictureLine(block)) return start + 1
  if (block.isTextblock || block.isLeaf) return undefined
  return guardedBeside($edge.doc.resolve($edge.pos + (backward ? -1 : 1)), backward)
}

function typeAfterSelected(view: EditorView, event: KeyboardEvent): boolean {
  if (!isTyping(event)) return false
  const hasNewLine = goOnAfterSelected(view)
  return hasNewLine && event.key === 'Enter'
}

function isTyping(event: KeyboardEvent): boolean {
  // An input method reports each of its keys as 229.
  return isLetter(event) || ((event.key === 'Enter' || event.keyCode === 229) && !isCommandKey(event))
}

/**
 * A picture is selected as soon as it is inserted, so the author's next words would replace it. Returns whether the
 * caret has gone into an empty line.
 */
export function goOnAfterSelected(view: EditorView): boolean {
  const { selection, tr, schema } = view.state
  if (!view.editable || !(selection instanceof NodeSelection)) return false
  const { node, to, $to } = selection
  // A field reads like words, such as "[Subtitle]", which an author means to overwrite.
  if (node.type.name === 'field') return false
  // Words beside a picture that has a line to itself would take it off the middle, and be stretched over the line.
  const end = isPictureLine($to.parent) ? $to.after() : to
  const onNewLine = node.isBlock || end > to
  const next = tr.doc.nodeAt(end)
  const hasEmptyLine = next?.type.name === 'paragraph' && next.childCount === 0
  if (onNewLine && !hasEmptyLine) tr.insert(end, schema.node('paragraph'))
  view.dispatch(tr.setSelection(TextSelection.create(tr.doc, onNewLine ? end + 1 : end)).scrollIntoView())
  return onNewLine
}
