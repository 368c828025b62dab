import { expect, test } from 'vitest'
import { goesOn } from './goesOn'

const SENT = ['The tide was out, and she was late.', 'It was the end of the day, and she was out of the house.']
const LAST = SENT.slice(0, 1)

test.each([
  ['goes on, though the words that were cut stand elsewhere too', ['The tide was out, and she was very late.'], true],
  ['is begun anew', ['The tide was out, and she was very late.', SENT[1]!], false],
  ['has only been returned once more', LAST, true],
])('a copy %s', (_how, now, expected) => {
  expect(goesOn(SENT, LAST, now)).toBe(expected)
})
