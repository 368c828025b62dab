import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'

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

test.each(['ArrowRight', 'End', 'PageDown'])('after the whole page was selected, %s leaves it as it is', (key) => {
  const editor = editorWith('<hr><p>low water</p>')
  const { view } = editor
  editor.commands.selectAll()
  view.dom.dispatchEvent(new KeyboardEvent('keydown', { key }))
  editor.commands.insertContent('X')
  expect(view.state.doc.textContent).toBe('low waterX')
})

test('the page’s start is where its printed words begin, below a note', () => {
  const editor = editorWith('<div data-note="">Check the tide</div><p>low water</p>')
  const goToStart = (shiftKey: boolean) => {
    editor.commands.setTextSelection(editor.state.doc.content.size - 1)
    editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'Home', ctrlKey: true, shiftKey }))
  }
  goToStart(false)
  editor.commands.insertContent('X')
  expect(editor.getText()).toMatch(/tide\s+Xlow water$/)
  goToStart(true)
  editor.commands.insertContent('Y')
  expect(editor.getText()).toMatch(/tide\s+Y$/)
})
