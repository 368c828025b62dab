import { fireEvent } from '@testing-library/dom'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'

test.each([
  ['ArrowRight', 39],
  ['ArrowDown', 40],
])('Shift+%s past the last cell keeps the selected cells', (key, keyCode) => {
  const editor = editorWith('<table><tr><td>A</td><td>B</td></tr></table><p>C</p>')
  editor.commands.setCellSelection({ anchorCell: 2, headCell: 7 })
  const cells = editor.state.selection.toJSON()
  const isLeftToBrowser = fireEvent.keyDown(editor.view.dom, { key, keyCode, shiftKey: true })
  expect(isLeftToBrowser).toBe(false)
  expect(editor.state.selection.toJSON()).toEqual(cells)
})
