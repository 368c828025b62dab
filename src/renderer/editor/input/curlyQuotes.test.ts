import { expect, test, vi } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { typeInto } from './typeInto'

test.each([
  ['<p></p>', `"It's 'so'-" ("no")—"yes"`, '“It’s ‘so’-” (“no”)—“yes”'],
  ['<p><span data-field="author"></span></p>', `'s`, '’s'],
  ['<p>one<br></p>', `"two`, 'one“two'],
  ['<div data-note>a</div>', ` "b"`, 'a "b"'],
  ['<p><code>a</code></p>', `'b`, `a'b`],
  ['<p>„Ja</p>', `" und "Nein"`, '„Ja“ und “Nein”'],
  ['<p></p>', `"צה"ל"`, '“צה"ל”'],
  ['<p></p>', `"I don't—" he said—"no, 'I can't—'"`, '“I don’t—” he said—“no, ‘I can’t—’”'],
])('typing at the end of %s: %s', (html, typed, expected) => {
  const editor = editorWith(html)
  editor.commands.setTextSelection(editor.state.doc.firstChild!.nodeSize - 1)
  typeInto(editor, typed)
  expect(editor.state.doc.textContent).toBe(expected)
})

test.each([
  [`<p>'Tis late in the '90s</p>`, '’Tis late in the ’90s'],
  [`<p>the '<b>best</b>' one</p>`, 'the ‘best’ one'],
  [`<p>"'Go,' he said."</p>`, '“‘Go,’ he said.”'],
  [`<p>"Wait—" he said.</p>`, '“Wait—” he said.'],
  [`<p>"'Wait--'" he said--"Stop!"</p>`, '“‘Wait--’” he said--“Stop!”'],
  [`<p>„Ja", "Nein" und „Doch"</p>`, '„Ja“, “Nein” und „Doch“'],
  [`<p>"<b>צה</b>"ל"</p>`, '“צה"ל”'],
  [`<ul><li>"a" <code>"b"</code></li></ul><pre>'c'</pre>`, `“a” "b"'c'`],
])('pasting %s', (html, expected) => {
  const editor = editorWith('')
  editor.view.pasteHTML(html, new Event('paste') as ClipboardEvent)
  expect(editor.state.doc.textContent).toBe(expected)
})

test.each(['markdown', 'classic'] as const)(
  'in a %s book Backspace straightens only the quote just typed',
  (format) => {
    const editor = editorWith('', format)
    const backspace = () => editor.view.dom.dispatchEvent(new KeyboardEvent('keydown', { key: 'Backspace' }))
    typeInto(editor, "6'")
    backspace()
    typeInto(editor, '2"')
    backspace()
    typeInto(editor, ` o'c`)
    // Deleting a letter is left to the browser, so here it does nothing.
    backspace()
    expect(editor.state.doc.textContent).toBe(`6'2" o’c`)
  },
)

test.each([
  ['don', "'t", 'don’t'],
  ['', '"', '“'],
])('after %j the dead key that gives %j is curled', async (before, composed, text) => {
  const editor = editorWith(before)
  editor.commands.setTextSelection(before.length + 1)
  // The browser has put the composed text into the page by itself.
  editor.view.dispatch(editor.state.tr.insertText(composed))
  editor.view.dom.dispatchEvent(new CompositionEvent('compositionend', { data: composed }))
  await vi.waitFor(() => expect(editor.state.doc.textContent).toBe(text))
})
