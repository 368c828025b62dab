import { fireEvent } from '@testing-library/dom'
import { Selection } from '@tiptap/pm/state'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { replaceEditorText, serializePageText } from '../formats/pageText'
import { typeInto } from './typeInto'

const FOOTNOTE = '<div data-md-raw="[^1]: Long"></div>'

test.each([
  ['Delete', `<p>A</p>${FOOTNOTE}<p>B</p>`, 2],
  ['Backspace', `<p>A</p>${FOOTNOTE}<p>B</p>`, 5],
  ['Delete', `<p>A</p><p></p>${FOOTNOTE}<p>B</p>`, 4],
  ['Backspace', `<p>A</p>${FOOTNOTE}<p></p><p>B</p>`, 5],
])('%s in %s selects the raw block, and only a second one removes it', (key, html, caret) => {
  const editor = editorWith(html)
  editor.commands.setTextSelection(caret)
  const press = () => {
    fireEvent.keyDown(editor.view.dom, { key })
    return serializePageText(editor.state.doc, 'markdown')
  }
  expect(press()).toBe('A\n\n[^1]: Long\n\nB\n')
  expect(editor.view.dom.querySelector('.ProseMirror-selectednode')).toHaveClass('md-raw')
  expect(press()).toBe('A\n\nB\n')
})

test.each([
  ['A![](b.png)C', 2, 'X', 'A![](b.png)XC'],
  ['A![](b.png)C', 2, 'Enter', 'A![](b.png)\n\nXC'],
  ['![](b.png)\n\nC', 1, 'X', '![](b.png)\n\nX\n\nC'],
  ['A{{title}}C', 2, 'X', 'AXC'],
  ['<!-- ILLUS: b.png -->\n\nC', 0, 'X', '<!-- ILLUS: b.png -->\n\nX\n\nC'],
  ['<!-- ILLUS: b.png -->\n\n<p></p>\n\nC', 0, 'Enter', '<!-- ILLUS: b.png -->\n\nX\n\nC'],
  ['<!-- NOTE: b -->\n\nC', 0, 'X', '<!-- NOTE: b -->\n\nX\n\nC'],
  ['| b |\n| --- |\n\nC', 0, 'X', '| b |\n| --- |\n\nX\n\nC'],
])('in %j what is typed while the object at %i is selected replaces only a field', (text, object, key, saved) => {
  const editor = editorWith('')
  replaceEditorText(editor, text, 'markdown')
  editor.commands.setNodeSelection(object)
  fireEvent.keyDown(editor.view.dom, { key })
  typeInto(editor, 'X')
  expect(serializePageText(editor.state.doc, 'markdown')).toBe(`${saved}\n`)
})

test.each([
  ['a note', '<!-- NOTE: B -->'],
  ['a quoted note', '> <!-- NOTE: B -->'],
  ['a table', '| B |\n| --- |'],
  ['a picture', '![](b.png)'],
])('Backspace below %s selects it, and only a second one removes it', (_, block) => {
  const editor = editorWith('')
  replaceEditorText(editor, `A\n\n${block}\n\nC`, 'markdown')
  editor.commands.setTextSelection(editor.state.doc.content.size - 2)
  const press = () => fireEvent.keyDown(editor.view.dom, { key: 'Backspace' })
  press()
  expect(serializePageText(editor.state.doc, 'markdown')).toBe(`A\n\n${block}\n\nC\n`)
  press()
  expect(editor.state.doc.textContent).toBe('AC')
})

test('Delete above a picture selects it, where its line would have become one with the words', () => {
  const editor = editorWith('<p>A</p><p><img src="b.png"></p>')
  editor.commands.setTextSelection(2)
  fireEvent.keyDown(editor.view.dom, { key: 'Delete' })
  expect(editor.state.selection.toJSON()).toEqual({ type: 'node', anchor: 4 })
})

test.each(['- A\n-', '> A'])('Delete at the end of %j selects the note below', (above) => {
  const editor = editorWith('')
  replaceEditorText(editor, `${above}\n\n<!-- NOTE: B -->\n\nC`, 'markdown')
  const { doc } = editor.state
  const note = doc.child(0).nodeSize
  editor.commands.setTextSelection(Selection.near(doc.resolve(note), -1).head)
  fireEvent.keyDown(editor.view.dom, { key: 'Delete' })
  expect(editor.state.doc.eq(doc)).toBe(true)
  expect(editor.state.selection.toJSON()).toEqual({ type: 'node', anchor: note })
})

test.each([
  ['![](b.png)\n\nC', 'node', 1, '![](b.png)\n\nX\n\nC'],
  ['| b |\n| --- |\n\nC', 'gapcursor', 0, 'X\n\n| b |\n| --- |\n\nC'],
])(
  'in %j what is dictated, without a key, while the selection is a %s goes beside the object',
  (text, type, at, saved) => {
    const editor = editorWith('')
    replaceEditorText(editor, text, 'markdown')
    const { view, state } = editor
    view.dispatch(state.tr.setSelection(Selection.fromJSON(state.doc, { type, anchor: at, pos: at })))
    fireEvent(view.dom, new InputEvent('beforeinput', { inputType: 'insertText', data: 'X', cancelable: true }))
    expect(serializePageText(view.state.doc, 'markdown')).toBe(`${saved}\n`)
  },
)

test('what is pasted while a picture is selected goes after it', () => {
  const editor = editorWith('<p>A<img src="b.png">C</p>')
  editor.commands.setNodeSelection(2)
  editor.view.pasteText('X', new Event('paste') as ClipboardEvent)
  expect(serializePageText(editor.state.doc, 'markdown')).toBe('A![](b.png)XC\n')
})

test('opening a menu by Alt and its letter leaves a selected picture as it is', () => {
  const editor = editorWith('')
  replaceEditorText(editor, '<!-- ILLUS: b.png -->\n\nC', 'markdown')
  editor.commands.setNodeSelection(0)
  fireEvent.keyDown(editor.view.dom, { key: 'f', altKey: true })
  expect(editor.state.selection.from).toBe(0)
})

test('a selected picture stays so when the browser selects it anew, as where the focus comes back', () => {
  const editor = editorWith('<p>A<img src="b.png">C</p>')
  editor.commands.setNodeSelection(2)
  const { dom } = editor.view
  document.body.append(dom)
  dom.focus()
  const [before, after] = [dom.querySelector('p')!.firstChild!, dom.querySelector('p')!.lastChild!]
  getSelection()?.setBaseAndExtent(before, 1, after, 0)
  document.dispatchEvent(new Event('selectionchange'))
  expect(editor.state.selection.toJSON()).toEqual({ type: 'node', anchor: 2 })
})
