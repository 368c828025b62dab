import { closeHistory } from '@tiptap/pm/history'
import { expect, test } from 'vitest'
import { editorWith } from '../../../test/support/editorWith'

test('all that is cut and pasted again can be undone and redone', () => {
  const editor = editorWith(
    '<div data-note="">Ebb?</div><p>Ebb</p><blockquote><div data-note="">Tide?</div></blockquote>',
    'classic',
  )
  editor.commands.setTextSelection({ from: 1, to: editor.state.doc.content.size - 1 })
  editor.view.dispatch(editor.state.tr.deleteSelection())
  editor.view.dispatch(closeHistory(editor.state.tr))
  editor.commands.setTextSelection(editor.state.doc.content.size - 2)
  editor.commands.insertContent('Ebb')
  const shown = editor.getHTML()

  for (const step of ['undo', 'undo', 'redo', 'redo'] as const) editor.commands[step]()
  expect(editor.getHTML()).toBe(shown)
})
