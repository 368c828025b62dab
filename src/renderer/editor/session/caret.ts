import type { Editor } from '@tiptap/core'
import { GapCursor } from '@tiptap/pm/gapcursor'
import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { type EditorState, Selection } from '@tiptap/pm/state'
import { textFieldFocused } from '../../design/textFieldFocused'
import { startOf } from '../model/nodeQueries'

/** Gives the page the keyboard, without scrolling, unless the author is typing in a field elsewhere. */
export function focusPage(editor: Editor): void {
  if (editor.isEditable && !textFieldFocused()) editor.view.focus()
}

/** Puts the caret at the nearest place to `position` that the page has. */
export function caretNear(editor: Editor, position: number): void {
  const { doc, tr } = editor.state
  const $near = doc.resolve(Math.min(position, doc.content.size))
  // Never on a picture or another block, which the first key would replace.
  const inText = Selection.findFrom($near, 1, true) ?? Selection.findFrom($near, -1, true)
  tr.setSelection(inText ?? new GapCursor(doc.resolve(doc.content.size)))
  editor.view.dispatch(tr.setMeta('addToHistory', false))
}

/** After the text was replaced by another version: puts the caret back among the words where it stood `before`. */
export function caretAsBefore(editor: Editor, before: EditorState): void {
  const { head } = before.selection
  // With this first step the page gets back its empty line below a last list or table, which `before` has too.
  caretNear(editor, head)
  const { doc } = editor.state
  const old = before.doc.content
  const first = old.findDiffStart(doc.content)
  const last = old.findDiffEnd(doc.content)
  if (first === null || !last || head <= first) return
  const shifted = Math.max(0, head + doc.content.size - old.size)
  caretNear(editor, head >= last.a ? shifted : (placeAmongChanges(before, doc) ?? head))
  const { $head } = editor.state.selection
  const rest = restOfWord($head)
  if (rest > 0 && !restOfWord(before.selection.$head)) caretNear(editor, $head.pos + rest)
}

/** How many letters of a word stand behind this place, if it is inside one. */
function restOfWord({ parent, parentOffset }: ResolvedPos): number {
  const text = parent.textBetween(0, parent.content.size, null, ' ')
  const rest = /^[\p{L}\p{M}\p{N}]+/u.exec(text.slice(parentOffset))
  return rest && /[\p{L}\p{M}\p{N}]$/u.test(text.slice(0, parentOffset)) ? rest[0].length : 0
}

/** Counted from the nearest block, the caret's own or one above, whose words the new version has once too. */
function placeAmongChanges({ doc: old, selection: { $head } }: EditorState, doc: Node): number | undefined {
  const places = new Map<string, number | undefined>()
  for (const [place, { textContent }] of doc.children.entries())
    places.set(textContent, places.has(textContent) ? undefined : place)
  const own = $head.index(0)
  for (let back = 0; back <= own; back++) {
    const found = places.get(old.maybeChild(own - back)?.textContent ?? '')
    const block = found === undefined ? null : doc.maybeChild(found + back)
    if (block) return startOf(block, doc) + Math.min($head.pos - $head.posAtIndex(own, 0), block.nodeSize - 1)
  }
  return undefined
}

/** The first words of the page itself: no heading, no note and no picture. */
function firstTextPosition(doc: Node): number | undefined {
  let found: number | undefined
  doc.descendants((node, position) => {
    if (found !== undefined || !node.isTextblock) return found === undefined
    const hasWords = node.children.some(({ type }) => type.name !== 'image')
    if (hasWords && !['heading', 'note'].includes(node.type.name)) found = position + 1
    return false
  })
  return found
}

/** On a new page whose title is written already, the author begins in the first empty line, or else at the end. */
export function caretBelowTitle(editor: Editor): void {
  const { doc } = editor.state
  if (doc.firstChild?.type.name !== 'heading') return
  const empty = doc.children.find((block) => block.isTextblock && block.childCount === 0)
  caretNear(editor, empty ? startOf(empty, doc) : doc.content.size)
}

/** For writing on below what is there. A page that ends in a quotation or another block gets a line for that. */
export function caretToLastLine(editor: Editor): void {
  const { doc, tr, schema } = editor.state
  if (doc.lastChild?.type.name !== 'paragraph')
    editor.view.dispatch(tr.insert(doc.content.size, schema.node('paragraph')).setMeta('addToHistory', false))
  caretNear(editor, editor.state.doc.content.size)
}

/** Writing begins in the page's own words. In its title, they would give the file another name. */
export function caretToFirstText(editor: Editor): void {
  const first = firstTextPosition(editor.state.doc)
  if (first === undefined) caretToLastLine(editor)
  else caretNear(editor, first)
}
