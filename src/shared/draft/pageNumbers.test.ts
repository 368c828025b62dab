/*
 * Feeds small made-up manuscripts to the page number finder and checks which lines it picks out.
 * Each row holds a name, a text and the lines expected, in the order of the text. An empty list
 * means that the numbers there count chapters, days, scenes or poems and must stay. The one test
 * body splits the text, leaves the layout to be worked out from it, and compares words rather than
 * positions.
 */
import { expect, test } from 'vitest'
import { pageNumbersIn } from './pageNumbers'

/**
 * It ends with a full stop, so a number right after it does not stand in mid-sentence. Rows that
 * need an open end add "and she" or "It ran".
 */
const STORY =
  'The tide came in over the flats, and nobody on the quay was there to see it turn. Not again, she thought, and went to look for the boat herself, alone.'
const VERSE =
  'The tide came in, the tide went out,\nAnd nobody was there to see.\nShe sang of what it was about\nAnd who had sent it out to sea.'

/** A poem in small letters, without stops. */
const poem = (at: number) =>
  VERSE.toLowerCase().replace(/came|\bsea\./g, (word) => `${word.slice(0, 3)} ${'on '.repeat(at)}`)
/**
 * 9 times 152 characters makes 1368, within the 1000 to 3500 that areAlike accepts as a page.
 */
const LONG = `${STORY} `.repeat(9)

// In the first row 41 splits "It ran on." and 42 follows a full stop, yet one in two is share
// enough for both. 3 and 237 drop out, since no neighbour counts on to them.
test.each([
  ['numbers in mid-sentence', `It ran\n\n41\n\non.\n\n42\n\nNew.\n\nThe Tide 43\n\nMAY 3\n\nROOM 237`, ['41', '42']],
  [
    'numbers a page apart, one of them in mid-sentence',
    [5, 6, 7, 8, 9].map((number) => `${LONG}${number === 7 ? 'It ran\n7\non.' : `\n${number}`}`).join('\n'),
    ['5', '6', '7', '8', '9'],
  ],
  ['the sections of a story, of which the first has no number', [2, 3, 4].map((n) => `${LONG}\n${n}`).join('\n'), []],
  ['chapters below a title page, in letters without capitals', 'הנמל\n\n1\n\nאיש לא ענה.\n\n2\n\nהיא ירדה.', []],
  ['chapters', [1, 2, 3].map((number) => `${number}\n${LONG.repeat(3 * number)}`).join('\n'), []],
  [
    'chapters as short as pages',
    [1, 2, 3, 4, 5].map((number) => `${number}\n${LONG}${STORY.repeat(number % 2 ? 3 : 0)}`).join('\n'),
    [],
  ],
  ['days, and a countdown', 'DAY 1\nIt rained.\nDAY 2\nIt did not.\nDAY 3\nThree.\n3\n2\n1\nShe ran.', []],
  [
    'poems in small letters that count',
    [1, 2, 3, 4, 5]
      .map(
        (n) => `Low Light\n\nlow light ${n}\nover the sill, and the cat\nasleep\n\nwe count the ${n} stairs\nthe keys`,
      )
      .join('\n\n'),
    [],
  ],
  [
    'chapters of which two end in mid-sentence',
    [1, 2, 3, 4, 5, 6]
      .map((n) => `${n}\n\n${n === 3 || n === 5 ? 'went home. ' : ''}${LONG}${n % 2 ? STORY.repeat(2) : 'and she'}`)
      .join('\n\n'),
    [],
  ],
  ['two days', 'DAY 3\n\nno wind\n\nDAY 4\n\nno wind either', []],
  ['a short log', [1, 2, 3, 4, 5].map((n) => `Day ${n}\n\nwind from the west, ${n + 3} miles made`).join('\n\n'), []],
  [
    'chapters of a novel without capitals and stops',
    [1, 2, 3, 4, 5].map((n) => `${n}\n\n${`${STORY.slice(0, -1).toLowerCase()}\n\n`.repeat(12 + n)}`).join(''),
    [],
  ],
  [
    'numbers beside a line that also comes elsewhere',
    [1, 2, 3]
      .map(
        (n) => `O the water is wide\n\n${LONG}\n\n${LONG}and she\n\nO the water is wide\n\n${n}\n\nwent home.\n\nOn.`,
      )
      .join('\n\n'),
    ['1', '2', '3'],
  ],
  ['short numbered poems', Array.from({ length: 9 }, (_, at) => `${at + 1}\n${poem(at)}`).join('\n'), []],
  [
    'scenes of one length',
    ['ACT I', 'ACT II', 'ACT III'].flatMap((act) => [act, 'SCENE 1', LONG, 'SCENE 2', LONG]).join('\n'),
    [],
  ],
  [
    'days of one length below an introduction',
    [LONG, ...Array.from({ length: 12 }, (_, at) => `${at + 1}\n${LONG}`)].join('\n'),
    [],
  ],
  [
    'numbers below a running head',
    [1, 2, 3].map((number) => `${LONG}and she\n\nLee / The Tides\n\nPage ${number} of 3\n\nwent home.`).join('\n\n'),
    [1, 2, 3].flatMap((number) => ['Lee / The Tides', `Page ${number} of 3`]),
  ],
])('page numbers among %s', (_, text, numbers) => {
  // The set lists running heads after the numbers, so positions are sorted back into text order,
  // and by value, since a plain sort puts 10 before 9.
  const lines = text.split('\n')
  expect([...pageNumbersIn(lines)].sort((a, b) => a - b).map((at) => lines[at])).toEqual(numbers)
})
