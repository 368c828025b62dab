import { expect, test } from 'vitest'
import { editorWith } from '../../../test/support/editorWith'
import { typeInto } from './typeInto'

const CASES = [
  ['* * *', '* * *'],
  ['2 * 3 * 4 ** 5 ** 6', '2 * 3 * 4 ** 5 ** 6'],
  ['a == b == c _ d _ ~~ e ~~ ` f `', 'a == b == c _ d _ ~~ e ~~ ` f `'],
  ['*a* **b c** _d_', '<em>a</em> <strong>b c</strong> <em>d</em>'],
  ['She left.So did he.', 'She left.So did he.'],
  ['~~a~~ ==b== (`c`)', '<s>a</s> <mark>b</mark> (<code>c</code>)'],
]

test.each(CASES)('typed or pasted as plain text, %j becomes %j', (text, html) => {
  const typed = editorWith('')
  typeInto(typed, text)
  const pasted = editorWith('')
  pasted.view.pasteText(text, new Event('paste') as ClipboardEvent)
  expect([typed.getHTML(), pasted.getHTML()]).toEqual([`<p>${html}</p>`, `<p>${html}</p>`])
})

test('a dash still starts a list', () => {
  const editor = editorWith('')
  typeInto(editor, '- a')
  expect(editor.getHTML()).toContain('<ul><li><p>a</p></li></ul>')
})

test.each([
  ['* * *', '<p style="text-align: center;">* * *</p><p>X</p>'],
  ['***', '<p style="text-align: center;">***</p><p>X</p>'],
  ['#', '<p style="text-align: center;">#</p><p>X</p>'],
  ['1.', '<p>1.</p><p>X</p>'],
  ['-', '<p>-</p><p>X</p>'],
  ['-----', '<hr><p>X</p>'],
  ['- ***', '<ul><li><p>***</p></li><li><p>X</p></li></ul><p></p>'],
])('Enter after a line of %j', (line, html) => {
  const editor = editorWith('')
  typeInto(editor, line)
  editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'Enter', keyCode: 13 }))
  typeInto(editor, 'X')
  expect(editor.getHTML()).toBe(html)
})
