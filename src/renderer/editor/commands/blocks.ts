// Puts our own blocks on the page, and takes them off again.

import { type Editor, Extension, InputRule } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { type EditorState, NodeSelection, TextSelection, type Transaction } from '@tiptap/pm/state'
import { formatIllustration } from '../../../shared/book/text/illustrations'
import { noteAuthor } from '../noteAuthor'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    blocks: {
      insertPageBreak: () => ReturnType
      insertNote: () => ReturnType
    }
  }
}

export const blockCommands = Extension.create({
  name: 'blockCommands',
  addCommands: () => {
    const inserting =
      (type: string, attrs: object, insert: (tr: Transaction, node: Node) => boolean) =>
      ({ tr, dispatch }: { tr: Transaction; dispatch?: unknown }) => {
        const node = tr.doc.type.schema.nodes[type]?.create(attrs)
        return node !== undefined && (!dispatch || insert(tr.scrollIntoView(), node))
      }
    return {
      insertPageBreak: () => inserting('pageBreak', {}, insertAndGoOn),
      insertNote() {
        const { by, role, color } = noteAuthor()
        return inserting('note', { by, role, color: role === 'editor' ? color : '' }, insertAndEnter)
      },
    }
  },
})

/** ProseMirror may move or wrap a node to make it fit, so it is looked for afterwards. */
function positionOf(node: Node, doc: Node): number | undefined {
  let found: number | undefined
  doc.descendants((each, position) => {
    if (each === node) found = position
    return found === undefined
  })
  return found
}

/** Replaces selected text, but goes after a selected picture, block or cell. Returns where the node starts. */
function insertAtSelection(tr: Transaction, node: Node): number | undefined {
  const { selection } = tr
  const { $from, $to } = selection
  // Split by the new node, the rest of a note would become book text.
  if ($to.parent.type.spec.code) tr.insert($to.after(), node)
  else if (selection instanceof TextSelection && !$from.parent.type.spec.code) tr.replaceSelectionWith(node, false)
  else tr.replaceRangeWith($to.pos, $to.pos, node)
  return positionOf(node, tr.doc)
}

/** Puts the caret into the text block that starts at `position`, and makes one if there is none. */
function goOnAt(tr: Transaction, position: number): void {
  if (!tr.doc.nodeAt(position)?.isTextblock) tr.insert(position, tr.doc.type.schema.node('paragraph'))
  tr.setSelection(TextSelection.create(tr.doc, position + 1))
}

function insertAndGoOn(tr: Transaction, block: Node): boolean {
  const start = insertAtSelection(tr, block)
  if (start !== undefined) goOnAt(tr, start + block.nodeSize)
  return start !== undefined
}

/** Leaves the new picture selected. `path` is as `importImage` answers it for a page of this format. */
export function pictureInserted({ tr, schema, selection }: EditorState, path: string): Transaction {
  const { image } = schema.nodes
  const raw = formatIllustration({ file: path, caption: '', full: false })
  const picture = image ? image.create({ src: path }) : schema.node('illustration', { raw })
  const { $to } = selection
  // Among words, it would stretch their line, and keep a picture book's page from being a spread.
  const onNewLine =
    image && selection instanceof TextSelection && $to.parent.childCount > 0 && !$to.parent.type.spec.code
  const isAbove = selection.empty && $to.parentOffset === 0
  if (onNewLine) tr.insert(isAbove ? $to.before() : $to.after(), schema.node('paragraph', null, picture))
  else insertAtSelection(tr, picture)
  const start = positionOf(picture, tr.doc)
  return (start === undefined ? tr : tr.setSelection(NodeSelection.create(tr.doc, start))).scrollIntoView()
}

function insertAndEnter(tr: Transaction, note: Node): boolean {
  const { $from } = tr.selection
  if (!$from.parent.isTextblock) tr.insert($from.pos, note)
  else tr.replaceWith($from.parent.childCount > 0 ? $from.after() : $from.before(), $from.after(), note)
  const start = positionOf(note, tr.doc)
  if (start !== undefined) goOnAt(tr, start)
  return start !== undefined
}

function isEmptyParagraph(node: Node | null): boolean {
  return node?.type.name === 'paragraph' && node.childCount === 0
}

/** Takes the book style's `sceneBreakMark`. A classic page, which has no pictures in its text, gets the text. */
export function insertSceneBreak(editor: Editor, { text, image }: { text: string; image?: string }): boolean {
  const { schema, selection } = editor.state
  const { $from } = selection
  const picture = image ? schema.nodes.image?.create({ src: image, alt: text, size: 'mark', loose: true }) : undefined
  const sceneBreak = schema.node('paragraph', { textAlign: 'center' }, picture ?? (text ? schema.text(text) : []))
  // A selected picture or page break stands in no other block.
  const after = $from.depth === 0 ? selection.to : $from.after(1)
  const start = $from.depth > 0 && isEmptyParagraph($from.node(1)) ? $from.before(1) : after
  const end = start + sceneBreak.nodeSize
  return editor
    .chain()
    .focus()
    .command(({ tr }) => {
      tr.replaceWith(start, after, sceneBreak)
      if (!isEmptyParagraph(tr.doc.nodeAt(end))) tr.insert(end, schema.node('paragraph'))
      goOnAt(tr.scrollIntoView(), end)
      return true
    })
    .run()
}

/** A page's only block leaves an empty paragraph behind. */
export function removeBlockAt({ view }: Editor, position: number): boolean {
  const block = view.state.doc.nodeAt(position)
  if (!block) return false
  view.focus()
  view.dispatch(view.state.tr.delete(position, position + block.nodeSize))
  return true
}

/** Five underscores in a paragraph of their own become a line to write on. */
export const typedWriteLine = Extension.create({
  name: 'typedWriteLine',
  addInputRules: () => [
    new InputRule({
      find: /^_{5}$/,
      handler({ state: { tr, schema } }) {
        const { $from } = tr.selection
        if ($from.parent.type.name !== 'paragraph' || $from.parent.content.size !== 5) return null
        const line = schema.node('writeLine')
        tr.replaceWith($from.before(), $from.after(), line)
        const start = positionOf(line, tr.doc)
        return start === undefined ? null : goOnAt(tr, start + line.nodeSize)
      },
    }),
  ],
})
