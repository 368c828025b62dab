/*
 * Checks the wording of `editingPriceText` against a table of rates, minimums and word counts.
 */
import { expect, test } from 'vitest'
import { editingPriceText } from './editingRequestTexts'

// At 1.005¢, 100 words make 100.5 cents, told as $1.01. A price equal to the minimum is told by
// its words.
test.each([
  [2.4, 27_500, 41_250, '$990 (41,250 words × 2.4¢ a word)'],
  [2, 40_000, 1000, '$400 (the minimum; 1,000 words)'],
  [2, 40_000, 20_000, '$400 (20,000 words × 2¢ a word)'],
  [1.005, null, 100, '$1.01 (100 words × 1.005¢ a word)'],
  [null, 40_000, 1000, ''],
])('%s¢ a word, at least %s cents, for %s words', (ratePerWordCents, minimumCents, words, text) => {
  expect(editingPriceText({ ratePerWordCents, minimumCents }, words)).toBe(text)
})
