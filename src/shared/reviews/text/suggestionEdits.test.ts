/*
 * Applies the edits to the old passage and expects the new one, then checks that a paragraph added
 * between two sentences replaces only the gap there.
 */
import { expect, test } from 'vitest'
import { OBJECT } from './locate'
import { suggestionEdits } from './suggestionEdits'

test.each([
  ['spaces', ' '.repeat(500_000)],
  ['line breaks', OBJECT.repeat(20_000)],
])('a passage with a huge run of %s is rewritten whole', (_, run) => {
  const [original, replace] = [`a${run}b`, `x${run}y`]
  // Last edit first, since the offsets count in the original and an earlier change would shift
  // those behind it.
  const rewritten = suggestionEdits(original, replace).reduceRight(
    (text, { from, to, insert }) => text.slice(0, from) + insert + text.slice(to),
    original,
  )
  expect(rewritten === replace).toBe(true)
})

test.each([
  ['Tom went to bed.', ' ', 'Late in the night it rained.'],
  ['彼女は待った。', '', '誰も来なかった。火は赤く低かった。'],
])('a paragraph that comes between two sentences takes out neither: “%s%s%s”', (before, gone, behind) => {
  // In the first row 4 + 16 = 20, counted with the single line break of the original, not the two
  // of the replacement.
  const from = `So.\n${before}`.length
  expect(suggestionEdits(`So.\n${before}${gone}${behind}`, `So.\n\n${before}\n\nNobody slept.\n\n${behind}`)).toEqual([
    { from, to: from + gone.length, gone, insert: '\n\nNobody slept.\n\n' },
  ])
})
