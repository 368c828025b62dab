import { expect, test } from 'vitest'
import { editorWith } from '../../../test/support/editorWith'
import { parsePageText, serializePageText } from './formats/pageText'

const paste = new Event('paste') as ClipboardEvent

test.each([
  ['classic', '<table><caption>A</caption><tr><th>B</th><td>C<p>D</p></td></tr></table>', 'A\nB\nC\nD\n'],
  [
    'classic',
    '<p>A</p><p style="text-align: center"><i>B<br>\nC</i></p><p>D<br><br>E<br></p>',
    'A\n:c: *B*\n:c: *C*\nD\n\nE\n',
  ],
  ['classic', 'A<br>B', 'A\nB\n'],
  ['classic', '<pre>A\nB</pre>', 'A\nB\n'],
  ['classic', `<p style="line-height: 200%; margin-left: 1in"><span style='font-family: "A B"'>C</span></p>`, 'C\n'],
  ['markdown', '<span style="color: #000">A</span> <span style="color: white; font-weight: 700">B</span>', 'A **B**\n'],
  ['markdown', '<span style="color: red">A</span>', '<span style="color: red">A</span>\n'],
  [
    'markdown',
    '<p data-pm-slice="1 1 []"><span style="color: black">A</span></p>',
    '<span style="color: black">A</span>\n',
  ],
] as const)('pasted into a %s page, %j is saved as %j and shows as it will when opened again', (format, html, text) => {
  const editor = editorWith('', format)
  editor.view.pasteHTML(html, paste)
  expect(serializePageText(editor.state.doc, format)).toBe(text)
  expect(parsePageText(text, format, editor.schema).toJSON()).toEqual(editor.getJSON())
})

test('the line ends of a word processor end paragraphs, and no null reaches the file', () => {
  const editor = editorWith('')
  editor.view.pasteText('A\vB\fC\0D', paste)
  expect(editor.getHTML()).toBe('<p>A</p><p>B</p><p>CD</p>')
})
