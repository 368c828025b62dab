import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { workbookClass } from './blockClasses'

const quote = (html: string) => `<blockquote><p>${html}</p></blockquote>`

test.each([
  [quote('<b>DEFINITION:</b> a tide'), 'callout callout-definition'],
  [quote('<b>✏ ÜBUNG <i>2</i></b> write'), 'callout callout-note'],
  [quote('<b>TIP: do this</b> now'), 'callout callout-lead'],
  [quote('<b>Tip: do this</b>'), ''],
  [quote('A <b>TIP</b>'), ''],
  ['<p><b>Your turn</b></p>', 'label'],
  ['<p><b>YOUR TURN </b></p>', 'label-caps'],
  ['<p><b>Your</b> turn</p>', ''],
  [`<p><b>${'a'.repeat(91)}</b></p>`, ''],
  ['<p></p>', ''],
])('%s is “%s”', (html, classes) => {
  expect(workbookClass(editorWith(html).state.doc.child(0))).toBe(classes)
})

test('a list item becomes a check as its box is typed', () => {
  const editor = editorWith('<ul><li><p>Pack</p></li></ul>')
  expect(editor.view.dom.querySelector('li')).not.toHaveClass('check')
  editor.view.dispatch(editor.state.tr.insertText('☐ ', 3))
  expect(editor.view.dom.querySelector('li')).toHaveClass('check')
})
