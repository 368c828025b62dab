import { expect, test } from 'vitest'
import { tempBook } from '../../../test/support/tempBook'
import { bookWords } from './bookWords'

test.each([
  ['<p style="text-align: center">Low water</p> <!-- not these -->', 2],
  ['If a < b, she left.\n\nHe stayed <3\n\n> For good.', 10],
])('%j has %i words', async (text, words) => {
  expect(await bookWords((await tempBook({ 'Chapters/One.md': text })).project)).toBe(words)
})
