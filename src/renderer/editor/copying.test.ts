import { Selection } from '@tiptap/pm/state'
import { expect, onTestFinished, test } from 'vitest'
import { editorWith } from '../../../test/support/editorWith'
import { bookFieldValues } from './bookFieldValues'

test('a copied page reads in another program as it does on screen, and is pasted back with its fields', () => {
  const before = bookFieldValues.get()
  onTestFinished(() => bookFieldValues.set(before))
  bookFieldValues.set({ values: { author: 'Marian Thorne' }, contents: [] })
  const page =
    '<p>By <span data-field="author"></span><br><span data-field="subtitle"></span></p><ul><li><p>A</p></li><li><p>B</p></li></ul>'
  const { view, state } = editorWith(page)
  const { dom, text } = view.serializeForClipboard(state.doc.slice(0, state.doc.content.size))
  expect(text).toBe('By Marian Thorne\n[Subtitle]\n\nA\n\nB')
  expect(dom.textContent).toContain('By Marian Thorne')

  const other = editorWith('')
  other.view.pasteHTML(dom.innerHTML, new Event('paste') as ClipboardEvent)
  expect(other.getHTML()).toContain('data-field="author"')
})

test.each([
  '<p style="text-align: center">Next</p>',
  '<ul><li><p>Next</p></li></ul>',
  '<blockquote><p>Next</p></blockquote>',
])(
  'a line that is copied up to the start of %s gives nothing of that to the words before which it is pasted',
  (next) => {
    const editor = editorWith(`<p>Line</p>${next}<p>Target</p>`)
    const { view } = editor
    const start = Selection.near(view.state.doc.resolve(6)).head
    const { dom } = view.serializeForClipboard(view.state.doc.slice(1, start, true))
    editor.commands.setTextSelection(view.state.doc.content.size - 4)
    view.pasteHTML(dom.innerHTML, new Event('paste') as ClipboardEvent)
    expect(editor.state.doc.children.slice(-2).join()).toBe('paragraph("TarLine"),paragraph("get")')
    expect(editor.state.doc.lastChild?.attrs.textAlign).toBeNull()
  },
)

test.each([
  ['<p>Next</p>', '<p>B</p>', 'paragraph("BLine")'],
  ['<div data-note="">Next</div>', '<p>B</p>', 'paragraph("BLine")'],
  ['<p>Next</p>', '<div data-note="">B</div>', 'note("B"),bulletList(listItem(paragraph("Line")))'],
])('an item of an inner list that is copied up to the start of %s can be pasted into %s', (next, target, pasted) => {
  const editor = editorWith(`<ul><li><p>A</p><ul><li><p>Line</p></li></ul></li></ul>${next}`)
  editor.commands.setTextSelection({ from: 8, to: Selection.near(editor.state.doc.resolve(17)).head })
  const { dom } = editor.view.serializeForClipboard(editor.state.selection.content())
  const other = editorWith(target)
  other.commands.setTextSelection(2)
  other.view.pasteHTML(dom.innerHTML, new Event('paste') as ClipboardEvent)
  expect(other.state.doc.children.join()).toContain(pasted)
  other.state.doc.check()
})
