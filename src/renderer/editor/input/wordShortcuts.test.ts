import { fireEvent } from '@testing-library/dom'
import type { Editor } from '@tiptap/core'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { replaceEditorText, serializePageText } from '../formats/pageText'

const MIDDLE = '\n\n<!-- NOTE: Is it? -->\n<!-- ILLUS: a.png -->\n'
const selectUpTo = (to: number) => (editor: Editor) => editor.commands.setTextSelection({ from: 2, to })

test.each<[string, (editor: Editor) => unknown, string]>([
  ['goes in at the caret', selectUpTo(2), `E\tbb${MIDDLE}Tide\n`],
  ['indents a line that is selected up to the next', selectUpTo(17), `\tEbb${MIDDLE}Tide\n`],
  ['indents several selected lines', selectUpTo(18), `\tEbb${MIDDLE}\tTide\n`],
  ['indents the whole page', (editor) => editor.commands.selectAll(), `\tEbb${MIDDLE}\tTide\n`],
  ['leaves a selected picture', (editor) => editor.commands.setNodeSelection(15), `Ebb${MIDDLE}Tide\n`],
])('Tab on a classic page %s', (_, select, text) => {
  const editor = editorWith('', 'classic')
  replaceEditorText(editor, `Ebb${MIDDLE}Tide\n`, 'classic')
  select(editor)
  fireEvent.keyDown(editor.view.dom, { key: 'Tab' })
  expect(serializePageText(editor.state.doc, 'classic')).toBe(text)
})

test('Shift+Tab goes back through a table’s cells, and never out of the page', () => {
  const editor = editorWith('<table><tr><td>Ebb</td><td>Tide</td></tr></table>')
  editor.commands.setTextSelection(12)
  for (const word of ['Ebb', 'Ebb']) {
    const leftToBrowser = fireEvent.keyDown(editor.view.dom, { key: 'Tab', shiftKey: true })
    expect([editor.state.selection.$from.parent.textContent, leftToBrowser]).toEqual([word, false])
  }
})
