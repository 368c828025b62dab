/*
 * Defines a block of plain text that stands among the book's blocks without becoming part of its
 * words. Its attributes travel through HTML as data attributes, and role and colour are checked
 * again when read. While the author edits, the two delete keys remove a note only once it is
 * empty. After each batch of transactions a plugin looks for steps that turned a note into another
 * text block, and appends a transaction that puts the old node back.
 */
import { type Editor, Node } from '@tiptap/core'
import type { Node as PageNode } from '@tiptap/pm/model'
import { type EditorState, Plugin, TextSelection, type Transaction } from '@tiptap/pm/state'
import { Mapping, ReplaceAroundStep } from '@tiptap/pm/transform'
import { ATTRIBUTE, CLASS } from '../../../shared/book/markup'
import { type Note, noteColor, noteRole } from '../../../shared/book/text/notes'
import { removeBlockAt } from '../commands/blocks'
import { noteView } from '../look/blockViews'

export const note = Node.create({
  name: 'note',
  group: 'block',
  content: 'text*',
  marks: '',
  code: true,
  defining: true,
  // Joined with a neighbour, a note would be printed, or would take the neighbour's words out of the book.
  isolating: true,

  addAttributes: () => ({
    by: {
      default: '',
      parseHTML: (element) => element.getAttribute('data-by'),
      renderHTML: ({ by }) => (by ? { 'data-by': by } : null),
    },
    role: {
      default: 'author',
      parseHTML: (element) => noteRole(element.getAttribute(ATTRIBUTE.role)),
      // Written even when it is the default, while an empty name or colour leaves no attribute.
      renderHTML: ({ role }) => ({ [ATTRIBUTE.role]: noteRole(role) }),
    },
    color: {
      default: '',
      parseHTML: (element) => noteColor(element.getAttribute('data-color')),
      renderHTML: ({ color }) => (color ? { 'data-color': color } : null),
    },
  }),

  // Without `full` the parser would collapse the line breaks, and "b\nc" would come back as one
  // line.
  parseHTML: () => [{ tag: 'div[data-note]', preserveWhitespace: 'full' }],
  renderHTML: ({ HTMLAttributes }) => ['div', { 'data-note': '', class: CLASS.bookNote, ...HTMLAttributes }, 0],
  addNodeView: () => noteView,

  addKeyboardShortcuts: () => ({ Backspace: removeEmptyNote, Delete: removeEmptyNote }),
  addProseMirrorPlugins: () => [new Plugin({ appendTransaction: keepNotes })],
})

function removeEmptyNote({ editor }: { editor: Editor }): boolean {
  const { empty, $from } = editor.state.selection
  // False passes the key on, so in a note with text it still deletes a character.
  if (!empty || $from.parent.type.name !== 'note' || $from.parent.childCount > 0) return false
  return removeBlockAt(editor, $from.before())
}

/** Tiptap's block commands convert every selected text block, notes included. This restores the notes. */
function keepNotes(changes: readonly Transaction[], _: EditorState, state: EditorState): Transaction | null {
  const steps = changes.flatMap((change) => change.steps)
  const docs = changes.flatMap((change) => change.docs)
  const { tr } = state
  for (const [index, step] of steps.entries()) {
    // A change of block type swaps the opening and closing tokens round an untouched gap, so the
    // gap starts one behind the step. Wrapping starts both at the same position and is passed
    // over.
    if (!(step instanceof ReplaceAroundStep) || step.gapFrom !== step.from + 1) continue
    const note = docs[index]?.nodeAt(step.from)
    if (note?.type.name !== 'note' || step.to !== step.from + note.nodeSize) continue
    // The step's positions are older than the steps that followed, including the repairs already
    // made in `tr`, so they are carried through both.
    const since = new Mapping([...steps.slice(index + 1), ...tr.steps].map((later) => later.getMap()))
    const { pos, deleted } = since.mapResult(step.gapFrom, -1)
    const $block = tr.doc.resolve(pos)
    // A later change of the block's attributes also counts as `deleted`.
    const isGone = deleted && $block.parent.textContent !== note.textContent
    if (isGone || !$block.parent.isTextblock || $block.parent.type === note.type) continue
    const { $head, empty } = tr.selection
    // Read before the replacement, which moves the selection. The text is the same afterwards, so
    // the old offset in the block still fits.
    const hadCaret = empty && $head.sameParent($block)
    tr.replaceWith($block.before(), $block.after(), note)
    // In a list the note has gone behind an empty paragraph, so it is looked for.
    if (hadCaret)
      tr.doc.descendants((node, at) => {
        if (node === note) tr.setSelection(TextSelection.create(tr.doc, at + 1 + $head.parentOffset))
      })
  }
  return tr.docChanged ? tr : null
}

export function noteOf({ attrs, textContent }: PageNode): Note {
  return { by: attrs.by, role: attrs.role, color: attrs.color, text: textContent }
}
