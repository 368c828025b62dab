/*
 * Checks the choice of a drop cap in steps: which characters of a text are enlarged, which
 * paragraph gets them, and how the decorations follow the edits. The first steps call the
 * functions directly, the last goes through the editor's command and DOM.
 */
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { dropCapLead, dropCapParagraph } from './dropCap'

// A dash is not among the marks that may come before the letter, so “— Well” has no lead. Of
// “1984” just the first digit is taken.
test.each([
  ['\t “I’m here', { space: '\t ', lead: '“I’' }],
  ['¿Qué?', { space: '', lead: '¿Q' }],
  ['בְּרֵאשִׁית', { space: '', lead: 'בְּ' }],
  ['𝒜 day', { space: '', lead: '𝒜' }],
  ['1984', { space: '', lead: '1' }],
  ['— Well', undefined],
])('the first letter of “%s”', (text, lead) => {
  expect(dropCapLead(text)).toEqual(lead)
})

// Headings, quotes, empty and centred paragraphs are passed over, but a list ends the search. So
// does “… and so”, which begins with no letter: the next paragraph gets no chance.
test.each([
  ['<h1>Ebb</h1><blockquote><p>Quote</p></blockquote><p></p><p>This</p><p>Not this</p>', 'This'],
  ['<p style="text-align: center">Motto</p><p data-role="chapter_subtitle">By</p><p>This</p>', 'This'],
  ['<ul><li><p>List</p></li></ul><p>Too late</p>', undefined],
  ['<p data-entry="">Entry</p><p>Too late</p>', undefined],
  ['<p>… and so</p><p>Too late</p>', undefined],
])('in %s the drop cap goes to: %s', (html, text) => {
  expect(dropCapParagraph(editorWith(html).state.doc)?.textContent).toBe(text)
})

test('of a Hebrew book’s openings, only one that begins with a Hebrew letter has a drop cap', () => {
  const opening = (text: string) => dropCapParagraph(editorWith(`<p>${text}</p>`).state.doc, 'rtl')?.textContent
  // The first three begin with a Latin letter or a digit and give undefined.
  expect(['Low water', 'UFO היה שם', '1948 הייתה', 'מים'].map(opening)).toEqual([...Array(3), 'מים'])
})

test('the drop cap follows the edits, and hides the space before its letter', () => {
  const editor = editorWith('<h1>Ebb</h1><p>Low water</p>')
  const marked = (selector: string) => editor.view.dom.querySelector(selector)?.textContent
  expect(marked('.drop-cap')).toBeUndefined()
  editor.commands.setDropCap(3)
  expect(marked('p.drop-cap.drop-cap-3')).toBe('Low water')
  // Position 5 is between the heading and the old paragraph, so the new one becomes the opening
  // and takes the drop cap over.
  editor.commands.insertContentAt(5, { type: 'paragraph', content: [{ type: 'text', text: '\tFirst' }] })
  expect([marked('.drop-cap'), marked('.drop-cap-space')]).toEqual(['\tFirst', '\t'])
  editor.commands.setDropCap(null)
  expect(marked('.drop-cap')).toBeUndefined()
})
