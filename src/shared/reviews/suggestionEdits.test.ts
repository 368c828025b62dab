/*
 * Checks that the edits from suggestionEdits rebuild the new text even around huge runs, and that
 * a paragraph put between two sentences touches neither.
 */
import { expect, test } from 'vitest'
import { OBJECT } from './locate'
import { suggestionEdits } from './suggestionEdits'

test.each([
  ['spaces', ' '.repeat(500_000)],
  ['line breaks', OBJECT.repeat(20_000)],
])('a passage with a huge run of %s is rewritten whole', (_, run) => {
  const [original, replace] = [`a${run}b`, `x${run}y`]
  // Offsets count in the original, so the last edit goes in first and the earlier ones stay valid.
  const rewritten = suggestionEdits(original, replace).reduceRight(
    (text, { from, to, insert }) => text.slice(0, from) + insert + text.slice(to),
    original,
  )
  expect(rewritten === replace).toBe(true)
})

test('a paragraph that comes between two sentences of another takes out neither', () => {
  const [before, behind] = ['Tom went to bed.', 'Late in the night it rained.']
  // "So." with its break takes 4 characters and the first sentence 16, so the space between the
  // sentences is at 20.
  expect(suggestionEdits(`So.\n${before} ${behind}`, `So.\n\n${before}\n\nNobody slept.\n\n${behind}`)).toEqual([
    { from: 20, to: 21, gone: ' ', insert: '\n\nNobody slept.\n\n' },
  ])
})
