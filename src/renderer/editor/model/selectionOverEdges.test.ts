import { fireEvent } from '@testing-library/dom'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'

test.each([
  ['down into a table', 1, 7],
  ['up into a table', 18, 12],
])('Shift and an arrow take a selection %s and on', (_, anchor, head) => {
  const editor = editorWith('<p>A</p><table><tr><td>B</td><td>C</td></tr></table><p>D</p>')
  editor.commands.setTextSelection({ from: anchor, to: head })
  expect(editor.state.selection.toJSON()).toMatchObject({ anchor, head })
  const isLeftToBrowser = fireEvent.keyDown(editor.view.dom, { key: 'ArrowDown', shiftKey: true })
  expect(isLeftToBrowser).toBe(true)
  expect(editor.state.selection.toJSON()).toMatchObject({ anchor, head })
})
