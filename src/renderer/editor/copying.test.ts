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
