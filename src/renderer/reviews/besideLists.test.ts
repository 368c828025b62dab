/*
 * Tests where a paragraph lands that the editor adds or moves next to a list, quotation, table or
 * heading, when the author has changed the same page. Each array is a page and each entry one
 * block of it. A test sends the book out, brings the editor's version back, accepts everything and
 * compares the pages. Whether `rewrite` runs before or after `returned` matters: before, the
 * review meets a page that already differs; after, its marks have to follow her typing.
 */
import { expect, test } from 'vitest'
import { reviewedBook } from '../../../test/support/reviewedBook'
import { reviewsOf } from './state'

/**
 * A whole list is a single entry with line breaks inside, so a paragraph that goes into it changes
 * this entry instead of adding one.
 */
const LIST = '1. The landing stays.\n2. The bell stays.'
const SENT = ['Nell spoke.', 'Tom laughed. He looked down.', LIST, '“And the rope?” he asked.']
const LETTER = ['> Come home, Nell.', 'Tom laughed. He looked down.', '> The lamp is lit.', '## Night', 'Nell slept.']
const SCENES = ['Tom laughed.', '## Night', 'Nell slept.']

// Rows without a third element start from `SENT`.
test.each<[string, string[], string[]?]>([
  [
    'above a list',
    ['Nell spoke.', 'Tom laughed. He looked away.', 'The dog slept.', LIST, '“And the rope?” he asked.'],
  ],
  ['below a list', ['Nell spoke.', 'Tom laughed. He looked down.', LIST, 'The dog slept.', '“The rope?” he asked.']],
  [
    'into a list',
    [
      'Nell spoke.',
      'Tom laughed. He looked away.',
      '1. The dog stays.\n2. The landing stays.\n3. The bell stays.\n4. The rope stays.',
      '“And the rope?” he asked.',
    ],
  ],
  [
    'below a quotation',
    [
      '> Come home, Nell.',
      'The dog slept.',
      'Tom laughed.',
      '> The lamp is lit.',
      'It rained.',
      '## Night',
      'Nell slept.',
    ],
    LETTER,
  ],
  [
    'into a quotation',
    [
      '> Come home, Nell.\n>\n> It rains.',
      'Tom laughed.',
      '> The lamp is lit.\n>\n> Your Ann.',
      '## Night',
      'Nell slept.',
    ],
    LETTER,
  ],
  [
    'into a quotation in which she has written',
    ['Nell spoke.', '> It rains.\n>\n> Tom laughed.', 'Nell slept.'],
    ['Nell spoke.', '> Tom laughed.', 'Nell slept.'],
  ],
  [
    'above a heading that is another now',
    ['Tom laughed.', 'It rained for a week.', 'The dog slept.', '## Morning', 'Nell slept.'],
    SCENES,
  ],
])(
  'a paragraph comes %s as the editor has put it, whatever the author has written on the page',
  async (_, his, sent = SENT) => {
    const book = await reviewedBook({ Ebb: sent })
    // Applied to the page as sent and to the editor's version alike, so the expected page is his
    // text with her word in it. “Tom laughed. He looked away.” has to come out as “Tom laughed
    // loudly. He looked away.”
    const withHers = (lines: string[]) => lines.map((line) => line.replace('Tom laughed.', 'Tom laughed loudly.'))
    await book.rewrite('Ebb', withHers(sent))
    await book.returned({ Ebb: his })
    await book.decideAll('accepted')
    expect(book.pages('Ebb')).toEqual([withHers(his)])
  },
)

test.each([
  ['a list', LIST],
  ['a quotation', '> Come home, Nell.'],
  ['a table', '| Rope | Lamp |\n| --- | --- |\n| Tar | Oil |'],
])(
  'a paragraph comes below %s, though the editor takes the one that stood there to another page',
  async (_, holder) => {
    const [laughed, moved] = ['Tom laughed at the rain and went home.', 'Ruth closed every window before dark.']
    // The editor puts a new paragraph below the holder and takes the one that stood there to Flow.
    // Her wording must travel with it, hence “the windows” on Flow.
    const his = { Ebb: [laughed, holder, 'Nobody had seen the grey horse since.'], Flow: ['The dog slept.', moved] }
    const withHers = (lines: string[]) => lines.map((line) => line.replace('every window', 'the windows'))
    const book = await reviewedBook({ Ebb: [laughed, holder, moved], Flow: ['The dog slept.'] })
    await book.returned(his)
    // Its marks follow what she writes, and are found again on the page as it was saved.
    await book.rewrite('Ebb', withHers([laughed, holder, moved]))
    await book.restart()
    await book.decideAll('accepted')
    expect(book.pages('Ebb', 'Flow')).toEqual([his.Ebb, withHers(his.Flow)])
  },
)

test.each([
  ['list', LIST],
  ['quotation', '> Come home, Nell.'],
])('a paragraph that would come into a %s, since the author has cut all below it, is told', async (_, holder) => {
  const book = await reviewedBook({ Ebb: ['Nell spoke.', holder, 'Tom laughed.'] })
  // Once “Tom laughed.” is cut, the page ends with the holder, and nothing is left below it to
  // show where the new paragraph belongs. The page must stay as it is, and the letter names the
  // paragraph instead.
  await book.rewrite('Ebb', ['Nell spoke.', holder])
  await book.returned({ Ebb: ['Nell spoke.', holder, 'It rained for a week.', 'Tom laughed.'] })
  await book.decideAll('accepted')
  expect(book.pages('Ebb')).toEqual([['Nell spoke.', holder]])
  const letter = book.read(reviewsOf(book.window()).review?.letterFile ?? '')
  expect(letter).toContain('your editor added a paragraph: “It rained for a week.”')
})
