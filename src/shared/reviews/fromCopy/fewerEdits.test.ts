/*
 * Checks how neighbouring corrections are joined when a page has more edits than are allowed, on a
 * short page where `* * *` stands twice and so has no single place.
 */
import { expect, test } from 'vitest'
import { fewerEdits } from './fewerEdits'

const paragraphs = ['Ebb.', 'Flow.', '* * *', 'Spring.', 'Neap.', '* * *', 'Slack.']
const edit = (find: string, replace: string, reason = '') => ({ page: 'Tides', find, replace, reason })
const EDITS = [
  edit('Ebb.', 'Ebb!'),
  edit('Flow.', 'Flow!'),
  edit('Spring.', '', 'Cut by your editor.'),
  edit('Neap.', 'Neap!'),
  edit('* * *', '***'),
  edit('Slack.', 'Slack!'),
]

// A limit of 1 still leaves five edits: once the first two are joined, no pair is left in which
// both have a place.
test.each([
  [6, ['Ebb!', 'Flow!', '', 'Neap!', '***', 'Slack!']],
  [5, ['Ebb!\n\nFlow!', '', 'Neap!', '***', 'Slack!']],
  [1, ['Ebb!\n\nFlow!', '', 'Neap!', '***', 'Slack!']],
])(
  'of at most %i edits, corrections beside each other go together: no cut, and no line that stands twice',
  (most, made) => {
    const edits = fewerEdits([{ paragraphs, edits: EDITS }], most)
    expect(edits.map(({ replace }) => replace)).toEqual(made)
    for (const { find } of edits) expect(paragraphs.join('\n\n')).toContain(find)
  },
)

test('the nearest go together first, with what stands unchanged between them', () => {
  const edits = ['Ebb', 'Spring', 'Neap'].map((word) => edit(`${word}.`, `${word}!`))
  const made = (most: number) => fewerEdits([{ paragraphs, edits }], most).map(({ replace }) => replace)
  expect(made(2)).toEqual(['Ebb!', 'Spring!\n\nNeap!'])
  // Spring and Neap, 2 characters apart, join in the first pass. Ebb, 16 before Spring, has to
  // wait for the second.
  expect(made(1)).toEqual(['Ebb!\n\nFlow.\n\n* * *\n\nSpring!\n\nNeap!'])
})
