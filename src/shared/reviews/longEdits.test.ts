/*
 * Checks that a change to a paragraph of about 112,000 characters survives being cut into parts of
 * at most 40,000. The edits that cleanReview returns are joined again by withoutParts, placed
 * among three blocks, and applied to the paragraph.
 */
import { expect, test } from 'vitest'
import { withoutParts } from './longEdits'
import { placeEdits } from './placing/placeEdits'
import { cleanReview } from './review'
import { blocksOf } from './text/locate'

const boats = (name: string, count: number) =>
  Array.from({ length: count }, (_, n) => `${name} ${n} left at dawn, and nobody saw lamp ${n} go out.`).join(' ')
const LONG = boats('Boat', 2000)

// The number is how many edits are left after joining. Changes at boats 9 and 1900 stay two, since
// the words between them are the old ones again.
test.each([
  ['a word', LONG.replace('Boat 900 left', 'Boat 900 sailed'), 1],
  ['words far from each other', LONG.replace('Boat 9 left', 'Boat 9 sailed').replace('Boat 1900', 'The last boat'), 2],
  ['a word that each sentence has', LONG.replaceAll('dawn', 'daybreak'), 1],
  ['all of it', '', 1],
  ['all but its end', 'Boat 1999 left at dawn, and nobody saw lamp 1999 go out.', 1],
  ['every word', boats('Ship', 1500).replaceAll('left', 'sailed'), 1],
  ['its length, with a new paragraph behind it,', `${LONG}\n\n${boats('Ship', 1500)}`, 1],
  ['one of its spaces to a paragraph break', LONG.replace(' Boat 900', '\n\nBoat 900'), 1],
])('of a paragraph of more than 40,000 characters, an editor can change %s', (_, replace, count) => {
  const { edits } = cleanReview({ format: 1, edits: [{ page: 'One', find: LONG, replace }] })
  expect(Math.max(...edits.flatMap((edit) => [edit.find.length, edit.replace.length]))).toBeLessThanOrEqual(40_000)
  const whole = withoutParts(edits)
  const placed = placeEdits(blocksOf(['It rained.', LONG, 'So.']), whole)
  expect(placed.map(({ status }) => status)).toEqual(Array(count).fill('placed'))
  // Each edit searches what the one before has made, so the order matters.
  const made = (changes: typeof edits) => changes.reduce((text, edit) => text.replace(edit.find, edit.replace), LONG)
  expect([made(whole), made(edits)]).toEqual([replace, replace])
})
