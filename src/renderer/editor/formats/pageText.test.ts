/*
 * Checks that putting a text into the editor replaces its whole state, and that an edit at a line
 * end of the file survives writing.
 */
import { undoDepth } from '@tiptap/pm/history'
import { expect, test, vi } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { replaceEditorText, serializePageText } from './pageText'

test('a text put into the editor is no change, cannot be undone and starts with the caret', () => {
  const editor = editorWith('<p>Old</p>')
  // Gives the editor an undo step and a caret away from the start, which the replacement must
  // clear.
  editor.chain().setTextSelection(4).insertContent('er').run()
  const changed = vi.fn()
  editor.on('update', changed)

  replaceEditorText(editor, '# New\n\nwords\n', 'markdown')

  expect(changed).not.toHaveBeenCalled()
  expect(undoDepth(editor.state)).toBe(0)
  expect(editor.state.selection.from).toBe(1)
  expect(editor.getHTML()).toBe('<h1>New</h1><p>words</p>')
})

test('a paragraph that is split at the end of a line of its file stays two paragraphs', () => {
  const editor = editorWith('')
  replaceEditorText(editor, 'One\ntwo\nthree\n', 'markdown')
  // Position 5 is after `One` and the space that stands for the line end. That space now ends a
  // paragraph, hence the `&#32;`.
  editor.chain().setTextSelection(5).splitBlock().insertContent('and ').run()
  expect(serializePageText(editor.state.doc, 'markdown')).toBe('One&#32;\n\nand two\nthree\n')
})
