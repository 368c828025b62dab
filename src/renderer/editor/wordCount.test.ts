import { expect, test } from 'vitest'
import { editorWith } from '../../../test/support/editorWith'
import { wordCount } from './wordCount'

test.each([
  ['<h1>Ebb</h1><p>“It’s <b>lo</b>w-water”<br>at 6</p>', 5],
  ['<p>Low — slack</p><p>* * *</p>', 2],
  ['<div data-note>Check this</div><blockquote><p>Low</p><div data-note>And this</div></blockquote>', 1],
])('%s has %i words', (html, words) => {
  expect(wordCount(editorWith(html).state.doc)).toBe(words)
})
