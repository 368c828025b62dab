/*
 * Checks which capitalized words count as names that the private pages and the review share and
 * the sent pages lack, with one short sent text behind the cases.
 */
import { expect, test } from 'vitest'
import { privateNames } from './privateNames'

/**
 * "Rose" begins just one sentence and is also small here, so it does not count as sent. "Isobel"
 * begins two and is never small, so she does.
 */
const SENT =
  '# The Frost Fair\nRose petals lay on the ice. Isobel sold a plank, and a frost rose.\n# Eleven Shillings\nIsobel ran.'

// Private text, review text, expected names in lower case. "Swan" is not found because the review
// does not repeat it.
test.each([
  [
    'a person whom the book has as a plant',
    'Last night Rose rang. I rose at six.',
    'Rose would not talk so.',
    ['rose'],
  ],
  [
    'a person who only begins sentences',
    '# Annis\nAnnis is the gardener’s girl.',
    'Annis might stand here.',
    ['annis'],
  ],
  ['a person of the book', 'Isobel must die.', 'I like Isobel.', []],
  ['a chapter that the diary tells of', 'I rewrote The Frost Fair.', 'The Frost Fair drags.', []],
  ['a pub', 'Lunch at The Swan, where the fire smoked.', 'The pace is good.', []],
  ['a chapter by its number', 'I finished Chapter Two.', 'I enjoyed Chapter Two.', []],
  ['a heading', 'Opening it hurts.', '## The Opening\nA good one.', []],
])('%s', (_, own, said, names) => {
  expect(privateNames(own, said, SENT)).toEqual(names)
})

test('a person whom the private pages name once, at the start of a line, is known where the book has enough words', () => {
  const namesWith = (sent: string) => privateNames('## Tobias Wren\nA cook.', 'Tobias comes late.', sent)
  // Once, the text has 114 characters, and a name must stand twice on the private pages. Forty
  // times, it has 4560, more than the limit of 4000, and once is enough.
  expect([namesWith(SENT), namesWith(SENT.repeat(40))]).toEqual([[], ['tobias']])
})
