import { expect, test } from 'vitest'
import { OBJECT } from './locate'
import { suggestionEdits } from './suggestionEdits'

test.each([
  ['spaces', ' '.repeat(500_000)],
  ['line breaks', OBJECT.repeat(20_000)],
])('a passage with a huge run of %s is rewritten whole', (_, run) => {
  const [original, replace] = [`a${run}b`, `x${run}y`]
  const rewritten = suggestionEdits(original, replace).reduceRight(
    (text, { from, to, insert }) => text.slice(0, from) + insert + text.slice(to),
    original,
  )
  expect(rewritten === replace).toBe(true)
})
