/*
 * Checks that a page rewritten from plain lines keeps its markup wherever the words allow it. Each
 * case gives the written page, the lines it should now have, and the Markdown expected.
 */
import { expect, test } from 'vitest'
import { projectRecord } from '../../../../test/support/fakeBooks'
import { OBJECT } from '../../../shared/reviews/text/locate'
import { newPageWriter } from './newPageText'

/**
 * `OBJECT` stands in the plain words where the stanza has a line break, and a table gives one line
 * per cell, without its italics.
 */
const VERSE = 'Roses are *red*,\\\nlilies are white,\\\nviolets are blue.'
const [ROSES, LILIES, VIOLETS] = ['Roses are red,', 'lilies are white,', 'violets are blue.']
const TABLE = '| Cup | Flour |\n| --- | --- |\n| *one* | 125 g |'
const CELLS = ['Cup', 'Flour', 'one', '125 g']
const STEPS = '1. Rub the butter.\n2. Add the water.'

test.each([
  ['a stanza that is parted', VERSE, [ROSES + OBJECT + LILIES, VIOLETS], VERSE.replace('\\\nvio', '\n\nvio')],
  [
    'a stanza whose italics begin among other words',
    VERSE,
    [[VIOLETS, ROSES, LILIES].join(OBJECT)],
    [VIOLETS, ROSES, LILIES].join('\\\n'),
  ],
  ['a cell with other words', TABLE, CELLS.with(3, '130 g'), TABLE.replace('125', '130')],
  [
    'a table without one of its rows',
    `${TABLE}\n| two | 250 g |`,
    [...CELLS.slice(0, 2), 'two', '260 g'],
    `${TABLE.split('\n| *')[0]}\n| two | 260 g |`,
  ],
  ['a paragraph behind a table', TABLE, [...CELLS, 'Stir well.'], `${TABLE}\n\nStir well.`],
  [
    'a paragraph between two steps',
    STEPS,
    ['Rub the butter.', 'Rest.', 'Add the water.'],
    STEPS.replace('\n', '\n\nRest.\n\n'),
  ],
])('%s has all its words, and each where it belongs', (_, page, lines, written) => {
  // The same page serves as the sent and the author's text, so `lines` alone brings a difference.
  expect(newPageWriter(projectRecord([]), [page], [page])(page, lines)).toBe(written)
})
