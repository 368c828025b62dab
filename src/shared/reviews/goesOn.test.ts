/*
 * Runs goesOn over a table of returned texts, to check when a return counts as going on from the
 * last one and when as a fresh start from what was sent. Each row gives the last return, the new
 * one and the expected answer, while the text that was sent is SENT throughout. The variants are
 * cut and altered from SENT, so rewording a sentence there shifts the word counts that the answers
 * rest on.
 */
import { expect, test } from 'vitest'
import { goesOn } from './goesOn'

const SENT = [
  'The tide was out, and she was late.',
  'Nobody had asked the master of the house about the boat.',
  'It was the end of the day, and she was out of the house. Nobody was in the boat. He had asked about the end of the tide.',
  'He rose early, and went down to the quay without his coat.',
  'The bell rang twice, and the dog began to howl.',
]
const [TIDE, BOAT, SCENE, QUAY, BELL] = SENT as [string, string, string, string, string]
/**
 * Replaces the first match alone, so a line gains at most one word.
 */
const good = (line: string) => line.replace(' the ', ' the good ')
const CORRECTED = SENT.map(good)
const OWN = 'Far out, a lantern swung between two masts.'

test.each<[string, string[], string[], boolean]>([
  ['has only been returned once more', CORRECTED, CORRECTED, true],
  [
    'goes on, though the words that were cut stand elsewhere too',
    [TIDE, BOAT],
    [TIDE.replace('late', 'very late'), BOAT],
    true,
  ],
  ['goes on, with a scene put back', [TIDE, BOAT, QUAY, BELL].map(good), CORRECTED.with(2, SCENE), true],
  ['goes on, with one correction fewer', [SCENE, BOAT, TIDE, good(QUAY), BELL], [SCENE, BOAT, TIDE, QUAY, BELL], true],
  ['goes on, with nothing left but a sentence of his own', [...CORRECTED, OWN], [...SENT, OWN], true],
  ['goes on if in doubt, where only a scene was cut', [TIDE, BOAT, QUAY, BELL], [good(TIDE), ...SENT.slice(1)], true],
  ['is begun anew', CORRECTED, [...SENT, OWN], false],
  ['is begun anew, with one of the same corrections', CORRECTED, [good(TIDE), ...SENT.slice(1), OWN], false],
])('a copy %s', (_how, last, now, expected) => {
  expect(goesOn(SENT, last, now)).toBe(expected)
})
