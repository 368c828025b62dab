import { expect, test } from 'vitest'
import { layoutOf } from './layout'

const STORY =
  'The tide came in over the flats, and nobody on the quay was there to see it turn. Not again, she thought, and went to look for the boat herself, alone.'
const wrapped = (width: number, text = STORY) =>
  text.replace(new RegExp(`(?=.{${width + 1}})(.{1,${width}}) `, 'g'), '$1\n')
const VERSE =
  'The tide came in, the tide went out,\nAnd nobody was there to see.\nShe sang of what it was about\nAnd who had sent it out to sea.'

test.each([
  ['wrapped lines', `${wrapped(60)}\n\n${VERSE}\n\n${wrapped(60)}`, { gap: 1, indent: '' }, 60],
  ['wrapped lines with indents', `    ${wrapped(56)}\n`.repeat(4), { gap: 0, indent: '    ' }, 56],
  ['verse', `${VERSE}\n\n`.repeat(4), { gap: 1, indent: '' }, undefined],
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
  if (width) expect(Math.abs((found.width ?? 0) - width)).toBeLessThan(5)
  else expect(found.width).toBeUndefined()
})
