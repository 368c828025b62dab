import { expect, test } from 'vitest'
import { editorWith } from '../../../test/support/editorWith'

test.each([
  ['beforebegin', 'Xlow water'],
  ['afterend', 'low waterX'],
] as const)('a caret that the browser moves out of the page, to its %s, comes back there', (where, typed) => {
  const editor = editorWith('<hr><p>low water</p>')
  const { view } = editor
  document.body.append(view.dom)
  editor.commands.setTextSelection(4)
  view.focus()
  const outside = document.createElement('div')
  view.dom.insertAdjacentElement(where, outside)
  getSelection()?.collapse(outside, 0)
  document.dispatchEvent(new Event('selectionchange'))
  expect(view.dom.contains(getSelection()!.anchorNode)).toBe(true)
  editor.commands.insertContent('X')
  expect(view.state.doc.textContent).toBe(typed)
})
