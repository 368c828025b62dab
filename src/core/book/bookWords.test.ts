/*
 * Checks which angle brackets count as markup and which as prose, and that counting stays fast.
 */
import { expect, test } from 'vitest'
import { tempBook } from '../../../test/support/tempBook'
import { bookWords, wordsInText } from './bookWords'

// "<3" counts for its digit, a lone "<" does not, and "<unknown sender>" is two words because it
// has no attribute.
test.each([
  ['<p style="text-align: center">Low water</p> <!-- not these -->', 2],
  ['If a < b, she left.\n\nHe stayed <3\n\n> For good.', 10],
  ['The <unknown sender> wrote \\<sigh> to <ann@sea.example>.<br />', 7],
])('%j has %i words', async (text, words) => {
  expect(await bookWords((await tempBook({ 'Chapters/One.md': text })).project)).toBe(words)
})

test('comments that are never closed do not stall the count', () => {
  // Searching to the end again for each opening would take quadratic time.
  expect(wordsInText(`<!-- a --> one ${'<!-- '.repeat(400_000)}`)).toBe(1)
})
