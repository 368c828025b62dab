import { expect, test } from 'vitest'
import { paragraphMismatchAt } from './paragraphMismatch'

const ORIGINAL = [120, 400, 60, 250, 700, 90, 330, 45, 520, 180].map((length) => ({ kind: 'paragraph', length }))
const WORDIER = ORIGINAL.map(({ kind, length }) => ({ kind, length: Math.round(length * 1.2) }))
const EXTRA = { kind: 'paragraph', length: 30 }

test.each([
  ['one for one', WORDIER, undefined],
  ['a heading for a paragraph', WORDIER.with(4, { kind: 'heading2', length: 840 }), 4],
  ['one added', WORDIER.toSpliced(4, 0, EXTRA), 4],
  ['one added at the end', [...WORDIER, EXTRA], 10],
  ['two left out', WORDIER.toSpliced(6, 2), 6],
  ['nothing yet', [], 0],
])('%s', (_, translation, at) => {
  expect(paragraphMismatchAt(ORIGINAL, translation)).toBe(at)
})
