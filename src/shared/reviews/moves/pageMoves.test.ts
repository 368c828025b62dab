/*
 * Checks which words an edit on page A brings when paragraphs cut from page B stay there or have
 * been changed by the author. Each case passes the cuts that stay, the edit that brings, and all
 * the cuts. A cut's `find` has the old words and its `rebased` the author's. The result is the
 * edit's whole new text, its anchor “x” included, or undefined where no part can be brought by
 * itself.
 */
import { expect, test } from 'vitest'
import type { SuggestedEdit } from '../review'
import { broughtNow } from './pageMoves'

/**
 * Both have “carried the copper kettle” and “to the” in that order, so a few common words must not
 * pass for the same paragraph.
 */
const KETTLE = 'Nell carried the copper kettle down to the quay, and said nothing.'
const CHAPEL = 'Nobody carried the copper kettle to the chapel since the flood, but Tobias did.'

const SANG = 'She sang to the gulls all day.'
const STOOD = 'Tom jumped to his feet.'

const edit = (page: string, find: string, replace: string): SuggestedEdit => ({
  id: '',
  page,
  find,
  replace,
  reason: '',
})

// After the title come the paragraphs that the edit brings, the lines cut from page B, and what is
// left to bring. Only the first cut stays.
test.each([
  ['the others', [KETTLE, CHAPEL], [KETTLE], [CHAPEL]],
  ['nothing, if only a scene break is left', [KETTLE, '***'], [KETTLE], undefined],
  ['all or nothing, if it has other words there', [`${KETTLE} Ha.`, CHAPEL], [KETTLE], undefined],
  ['all or nothing, if it comes twice', [KETTLE, CHAPEL, KETTLE], [KETTLE], undefined],
  ['all or nothing, if another page has it too', [KETTLE, CHAPEL], [KETTLE, KETTLE], undefined],
])('without a paragraph that stays on its page, an edit brings %s', (_, lines, taken, left) => {
  const cuts = taken.map((line) => edit('B', line, ''))
  const brings = broughtNow(cuts.slice(0, 1), edit('A', 'x', ['x', ...lines].join('\n\n')), cuts)
  expect(brings).toBe(left && ['x', ...left].join('\n\n'))
})

test('of two paragraphs, an edit brings the one that leaves its page, in the words that the author has given it', () => {
  const [staying, cut] = [KETTLE, CHAPEL].map((line) => edit('B', line, '')) as [SuggestedEdit, SuggestedEdit]
  const own = CHAPEL.replace('copper', 'tin')
  // “z” stands on both sides of `rebased`, so it has not moved and must not come along.
  const cuts = [staying, { ...cut, rebased: { find: `z\n\n${own}`, replace: 'z' } }]
  expect(broughtNow([staying], edit('A', 'x', `x\n\n${KETTLE}\n\n${CHAPEL}`), cuts)).toBe(`x\n\n${own}`)
})

test('an edit brings a paragraph with the comma that the editor has put in and the word that the author has', () => {
  const [his, own, both] = [
    CHAPEL.replace('kettle', 'kettle,'),
    CHAPEL.replace('copper', 'tin'),
    CHAPEL.replace('copper kettle', 'tin kettle,'),
  ]
  // Three wordings meet here: the cut has the old one, the edit the comma, and `rebased` “tin”.
  const cut = { ...edit('B', CHAPEL, ''), rebased: { find: own, replace: '' } }
  expect(broughtNow([], edit('A', 'x', `x\n\n${his}`), [cut])).toBe(`x\n\n${both}`)
})

test('a paragraph that the editor has put between two sentences comes there with what the author has written behind it', () => {
  const own = `${KETTLE} It rained.`
  // The cut now takes “It rained.” too, so it would be lost if it did not come along.
  const cut = { ...edit('B', KETTLE, ''), rebased: { find: own, replace: '' } }
  const brings = broughtNow([], edit('A', `${SANG} ${STOOD}`, `${SANG} ${KETTLE} ${STOOD}`), [cut])
  expect(brings).toBe(`${SANG} ${own} ${STOOD}`)
})

test('two paragraphs that the editor has joined come with what the author has corrected in each', () => {
  const own = [KETTLE, CHAPEL].map((line) => line.replace('copper', 'tin'))
  const cuts = [KETTLE, CHAPEL].map((line, k) => ({
    ...edit('B', line, ''),
    rebased: { find: own[k] ?? '', replace: '' },
  }))
  expect(broughtNow([], edit('A', 'x', `x\n\n${KETTLE} ${CHAPEL}`), cuts)).toBe(`x\n\n${own.join(' ')}`)
})

// What the author cut must not come back, and `STOOD`, which no cut has, comes as it is.
test.each([
  ['without what the author has cut of it', KETTLE, [KETTLE]],
  [
    'with what she has corrected',
    `${SANG.replace('gulls', 'seals')} ${KETTLE}`,
    [SANG.replace('gulls', 'seals'), KETTLE],
  ],
])('a paragraph of which the editor has made two comes %s', (_, own, brought) => {
  const cut = { ...edit('B', `${SANG} ${KETTLE}`, ''), rebased: { find: own, replace: '' } }
  const brings = broughtNow([], edit('A', 'x', ['x', SANG, KETTLE, STOOD].join('\n\n')), [cut])
  expect(brings?.split('\n\n')).toEqual(['x', ...brought, STOOD])
})

test('of several lines that are alike, an edit brings each as the author has it in its place', () => {
  const [yes, lines] = ['“Yes.”', [KETTLE, '“Yes.”', CHAPEL, '“Yes.”']]
  const cuts = [KETTLE, CHAPEL].map((line) => edit('B', `${line}\n\n${yes}`, '')) as [SuggestedEdit, SuggestedEdit]
  // `find` is what the first cut takes from the author's text. Only the first “Yes.” may change
  // with it, even where `KETTLE` too is rewritten.
  const brings = (find: string, other = cuts[1]) =>
    broughtNow([], edit('A', 'x', ['x', ...lines].join('\n\n')), [
      { ...cuts[0], rebased: { find, replace: '' } },
      other,
    ])
  expect(brings(KETTLE)?.split('\n\n')).toEqual(['x', KETTLE, CHAPEL, yes])
  expect(brings(`${KETTLE}\n\n“No.”`)?.split('\n\n')).toEqual(['x', KETTLE, '“No.”', CHAPEL, yes])
  expect(brings('Rain fell.\n\n“No.”')?.split('\n\n')).toEqual(['x', 'Rain fell.', '“No.”', CHAPEL, yes])
  // With the cuts on two pages, nothing tells which “Yes.” is whose.
  expect(brings(KETTLE, { ...cuts[1], page: 'C' })).toBeUndefined()
})
