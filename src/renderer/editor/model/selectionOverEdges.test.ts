/*
 * Tries selections that begin in one block and end in or beyond a note or table. They must survive
 * the arrow keys, spare the block in which nothing is selected, and copy only what is really
 * covered.
 */
import { fireEvent } from '@testing-library/dom'
import { Selection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { typeInto } from '../input/typeInto'

// Position 1 is before "A", 7 before "B", 12 before "C" and 18 before "D".
test.each([
  ['down into a table', 1, 7],
  ['up into a table', 18, 12],
])('Shift and an arrow take a selection %s and on', (_, anchor, head) => {
  const editor = editorWith('<p>A</p><table><tr><td>B</td><td>C</td></tr></table><p>D</p>')
  editor.commands.setTextSelection({ from: anchor, to: head })
  expect(editor.state.selection.toJSON()).toMatchObject({ anchor, head })
  const isLeftToBrowser = fireEvent.keyDown(editor.view.dom, { key: 'ArrowDown', shiftKey: true })
  // `fireEvent` returns false once a handler prevents the default, so true means that no table key
  // took the event.
  expect(isLeftToBrowser).toBe(true)
  expect(editor.state.selection.toJSON()).toMatchObject({ anchor, head })
})

test.each(['<div data-note>secret</div>', '<table><tr><td>B</td></tr></table>'])(
  'what is typed over the line under %s stays there',
  (above) => {
    const editor = editorWith(`${above}<p>Line</p>`)
    const { doc } = editor.state
    // The search goes backwards from the boundary between the blocks, so it ends behind the last
    // word above.
    const endAbove = Selection.near(doc.resolve(doc.child(0).nodeSize), -1).head
    editor.commands.setTextSelection({ from: endAbove, to: doc.content.size - 1 })
    typeInto(editor, 'X')
    expect(editor.state.doc.child(0).eq(doc.child(0))).toBe(true)
    expect(editor.state.doc.lastChild?.textContent).toBe('X')
  },
)

test('a line that is copied from between two notes brings neither of them', () => {
  const editor = editorWith('<div data-note>A</div><p>Line</p><div data-note>B</div>')
  // Position 2 is behind "A" and 10 before "B", so both ends lie in notes of which no letter is
  // selected.
  editor.commands.setTextSelection({ from: 2, to: 10 })
  expect(editor.state.selection.content().content.toString()).toBe('<paragraph("Line")>')
})
