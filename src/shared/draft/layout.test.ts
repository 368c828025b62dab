/*
 * Checks what layoutOf finds in the lines of a text: how many empty lines usually part its
 * paragraphs, what indent they have, and how wide its lines were wrapped, if at all. Many samples
 * repeat their prose or verse, since the gap is a median and the indent the most common one. An
 * undefined width is a result as well, expected where lines end by choice, as in verse.
 */
import { expect, test } from 'vitest'
import { layoutOf } from './layout'

const STORY =
  'The tide came in over the flats, and nobody on the quay was there to see it turn. Not again, she thought, and went to look for the boat herself, alone.'
const wrapped = (width: number, text = STORY) =>
  text.replace(new RegExp(`(?=.{${width + 1}})(.{1,${width}}) `, 'g'), '$1\n')
const VERSE =
  'The tide came in, the tide went out,\nAnd nobody was there to see.\nShe sang of what it was about\nAnd who had sent it out to sea.'

/** Its lines are as long as those of prose, and go on in small letters. But none ends in "the" or "of". */
const FREE_VERSE = `the tide goes out and leaves its long rope of weeds
on the stones of the harbour where the dogs have slept
and the boats lean over the mud like old men dreaming
of the war and the bread and the girls on the bridge
i walked to the end of the wall with a lamp for you
and the wind took the light and the sound of my name
to the far side of the bay where the bells are drowned
in the sand and the salt and the grass of the winter
nobody comes to the house at the end of the summer
but the rain and the post and a man with a clipboard
who counts all the rooms and the cracks in the ceiling
and writes in a book that the roof is still standing`

// In the dialogue, each of the four scenes has three gaps of 0 and only three gaps of 1 stand
// between them, so the median stays 0.
test.each([
  ['wrapped lines', `${wrapped(60)}\n\n${VERSE}\n\n${wrapped(60)}`, { gap: 1, indent: '' }, 60],
  ['wrapped lines with indents', `    ${wrapped(56)}\n`.repeat(4), { gap: 0, indent: '    ' }, 56],
  ['wrapped lines with nothing between paragraphs', `${wrapped(60)}\n`.repeat(4), { gap: 0, indent: '' }, 60],
  ['verse', `${VERSE}\n\n`.repeat(4), { gap: 1, indent: '' }, undefined],
  ['free verse in even lines', `${FREE_VERSE}\n\n`.repeat(2), { gap: 1, indent: '' }, undefined],
  ['wrapped lines with free verse', `${wrapped(70, STORY.repeat(4))}\n\n${FREE_VERSE}\n\n`.repeat(3), { gap: 1 }, 70],
  [
    'wrapped recipes, with their lists',
    `2 onions\n3 leeks\n\n${wrapped(60, `${STORY} ${STORY}`)}\n\n`.repeat(9),
    { gap: 1, indent: '' },
    60,
  ],
  ['a paragraph a line', `${STORY}\n`.repeat(4), { gap: 0, indent: '' }, undefined],
  [
    'dialogue with no empty lines but its scene breaks',
    `${STORY}\n“Where?”\n“Here.”\n“No.”\n\n`.repeat(4),
    { gap: 0, indent: '' },
    undefined,
  ],
])('the layout of %s', (_, text, layout, width) => {
  const found = layoutOf(text.split('\n'))
  expect(found).toMatchObject(layout)
  // The width may be off by less than 5, so 56 to 64 pass for 60. A width that was not found
  // counts as 0 and fails.
  if (width) expect(Math.abs((found.width ?? 0) - width)).toBeLessThan(5)
  else expect(found.width).toBeUndefined()
})
