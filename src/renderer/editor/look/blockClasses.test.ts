import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { replaceEditorText } from '../formats/pageText'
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

test('a callout’s first line is no label besides, which would set it smaller twice', () => {
  const editor = editorWith('<blockquote><p><b>TIP</b></p><p><b>YOUR TURN</b></p></blockquote>')
  const lines = [...editor.view.dom.querySelectorAll('p')].map(({ className }) => className)
  expect(lines).toEqual(['', 'label-caps'])
})

test('a list item becomes a check as its box is typed', () => {
  const editor = editorWith('<ul><li><p>Pack</p></li></ul>')
  expect(editor.view.dom.querySelector('li')).not.toHaveClass('check')
  editor.view.dispatch(editor.state.tr.insertText('☐ ', 3))
  expect(editor.view.dom.querySelector('li')).toHaveClass('check')
})

test('the lines of a title page have their parts by their order, also after an edit', () => {
  const editor = editorWith('<p>Tides</p><p>by <span data-field="author"></span></p>')
  editor.commands.setBookPage({ kind: 'title' })
  const { dom } = editor.view
  expect(dom).toHaveClass('chapter', 'front-matter', 'front-title')
  const lines = () => [...dom.children].map(({ className }) => className)
  expect(lines()).toEqual(['book-title', 'book-author'])
  editor.commands.insertContentAt(0, '<p>High</p>')
  expect(lines()).toEqual(['book-title', '', 'book-author'])
})

test('empty lines at the edges of a front page take no room, until there are words in them', () => {
  const editor = editorWith('<p></p><p></p><p>Tides</p><p></p><p>Ebb</p><p></p>')
  editor.commands.setBookPage({ kind: 'copyright' })
  const margins = () => Array.from(editor.view.dom.children as Iterable<HTMLElement>, ({ style }) => style.marginBlock)
  expect(margins()).toEqual(['-2lh 0lh', '0lh 0lh', '', '', '', '0lh -1lh'])
  editor.commands.insertContentAt(1, 'High')
  expect(margins()).toEqual(['', '', '', '', '', '0lh -1lh'])
  editor.commands.setContent('<p></p>')
  expect(margins()).toEqual([''])
})

test('a paragraph under a heading stays flush when a note comes between them', () => {
  const editor = editorWith('<h2>Ebb</h2><div data-note>x</div><p>a</p><p>b</p>')
  const flush = () => [...editor.view.dom.querySelectorAll('.no-indent')].map(({ textContent }) => textContent)
  expect(flush()).toEqual(['a'])
  editor.chain().setTextSelection(2).setParagraph().run()
  expect(flush()).toEqual([])
})

test('each tab that a classic paragraph begins with is an indent, and no other', () => {
  const editor = editorWith('', 'classic')
  replaceEditorText(editor, '\t\tLow\twater\nHigh', 'classic')
  const tabs = () => editor.view.dom.querySelectorAll('.typed-tab').length
  expect(tabs()).toBe(2)
  editor.commands.deleteRange({ from: 1, to: 2 })
  expect(tabs()).toBe(1)
})
