import { expect, test } from 'vitest'
import type { SuggestedEdit } from '../review'
import { blocksOf } from '../text/locate'
import { awaitedEdits, movesOf, withMoves } from './bookMoves'

const KETTLE = 'Nell carried the copper kettle down to the quay, and said nothing.'
const CHAPEL = 'Nobody carried the copper kettle to the chapel since the flood, but Tobias did.'
const BOOK = {
  A: `${KETTLE}\n\nShe slept.`,
  B: `x\n\n${CHAPEL}\n\nShe slept.`,
  C: 'x\n\nHe never slept.',
  D: '“Not yet.”',
  G: 'The lamp went out at dawn. It was cold.\n\nThe lamp went out again. It was cold.',
}

const edit = (file: string, find: string, replace: string): SuggestedEdit => ({
  id: `${file}: ${find} → ${replace}`,
  page: file,
  file,
  find,
  replace,
  reason: '',
})

/** For each edit that waits, its place in the list and those of the edits for which it does. */
function waiting(edits: SuggestedEdit[], book: Record<string, string> = BOOK) {
  const ids = edits.map(({ id }) => id)
  const awaited = awaitedEdits(withMoves(edits, new Map(Object.entries(book))))
  return edits.flatMap(({ id }, index) => {
    const first = awaited.get(id)
    return first ? [[index, first.map((one) => ids.indexOf(one))]] : []
  })
}

test.each<[string, SuggestedEdit[], [number, number[]][]]>([
  ['paragraph', [edit('A', KETTLE, ''), edit('B', 'x', `x\n\n${KETTLE}`)], [[0, [1]]]],
  [
    'paragraph that was corrected',
    [edit('B', 'x', `Down to the quay Nell carried a kettle.\n\nx`), edit('A', KETTLE, '')],
    [[1, [0]]],
  ],
  [
    'short paragraph that was corrected',
    [edit('E', 'Tom waited there alone.', ''), edit('C', 'x', 'x\n\nTom waited, quite alone.')],
    [[0, [1]]],
  ],
  [
    'first words of a paragraph, where others come before them',
    [edit('E', 'Tom sat down. He wept.', 'down. He wept.'), edit('C', 'x', 'x\n\nPoor Tom sat')],
    [[0, [1]]],
  ],
  [
    'short paragraph that comes in the place of a sentence',
    [edit('E', 'Tom wept.', ''), edit('C', 'He never slept. She did.', 'Tom wept. She did.\n\nx')],
    [[0, [1]]],
  ],
  [
    'short paragraph that is joined to new words',
    [edit('E', 'Tom wept.', ''), edit('C', 'x', 'x\n\nIt had rained since noon, and the boat was gone. Tom wept.')],
    [[0, [1]]],
  ],
  [
    'short paragraph that gives way to one and comes in the place of another',
    [edit('E', 'Tom wept.', 'Ada lit the lamp.'), edit('F', 'Nobody spoke.', 'Poor Tom wept.')],
    [[0, [1]]],
  ],
  [
    'paragraph that has little in common with another',
    [edit('E', 'Tom waited there alone.', ''), edit('C', 'x', 'x\n\nThere was Ada, and the boat had come.')],
    [],
  ],
  ['single word', [edit('A', KETTLE, KETTLE.replace('quay', 'sea')), edit('C', 'x', 'quay x')], []],
  [
    'clause',
    [edit('A', KETTLE, KETTLE.replace(', and said nothing', '')), edit('C', 'x', 'And said nothing. x')],
    [[0, [1]]],
  ],
  [
    'word that the book has elsewhere too',
    [edit('A', KETTLE, KETTLE.replace('copper ', '')), edit('C', 'x', 'copper x')],
    [],
  ],
  // An AI app quotes no more than it changes.
  ['paragraph whose words come into a sentence', [edit('D', 'Not yet', 'Soon'), edit('C', 'never', 'not yet')], []],
  [
    'line that becomes the next one',
    [edit('E', '3 May 1871', '4 May 1871'), edit('F', '2 May 1871', '3 May 1871')],
    [],
  ],
  ['phrase in the place of another', [edit('E', 'Rain and fog', 'Mist'), edit('F', 'Mud', 'Rain and fog')], []],
  [
    'short sentence whose words are in longer ones, too',
    [
      edit('E', 'The lamp went out. He wept.', 'It was late by then. He wept.'),
      edit('C', 'x', 'The lamp went out.\n\nx'),
    ],
    [[0, [1]]],
  ],
  [
    'short sentence that gives way to one and comes in the place of another',
    [
      edit('E', 'He was quite tired. Ada slept.', 'It was late by then. Ada slept.'),
      edit('F', 'At night there was no wind. She sang.', 'He was quite tired. She sang.'),
    ],
    [[0, [1]]],
  ],
  ['short sentence that the book has twice', [edit('G', 'It was cold.', ''), edit('C', 'x', 'x It was cold.')], []],
  [
    'heading that becomes the next one',
    [edit('E', 'Monday, 3 May.', 'Tuesday, 4 May.'), edit('F', 'Sunday, 2 May.', 'Monday, 3 May.')],
    [],
  ],
  ['line that the book has twice', [edit('A', 'She slept.', ''), edit('C', 'x', 'x\n\nShe slept.')], []],
  [
    'line that the book has twice, beside a paragraph that goes too',
    [edit('A', KETTLE, ''), edit('A', 'She slept.', ''), edit('C', 'x', `x\n\n${KETTLE}\n\nShe slept.`)],
    [
      [0, [2]],
      [1, [2]],
    ],
  ],
  [
    'line that moves on another page',
    [edit('A', KETTLE, ''), edit('E', KETTLE, ''), edit('E', 'x', `x\n\n${KETTLE}`)],
    [],
  ],
  ['paragraph on its page', [edit('A', KETTLE, ''), edit('A', 'She slept.', `She slept.\n\n${KETTLE}`)], []],
  [
    'paragraph on its page, where another page moves the same',
    [
      edit('E', KETTLE, 'She said nothing.'),
      edit('E', 'x', `x\n\n${KETTLE}`),
      edit('A', 'She slept.', `She slept.\n\n${KETTLE}`),
      edit('A', KETTLE, ''),
    ],
    [],
  ],
  [
    'paragraph, and with it the words that went into it',
    [edit('A', KETTLE, ''), edit('A', 'She slept.', 'She.'), edit('C', 'x', `${KETTLE}\n\nx`)],
    [[0, [2]]],
  ],
])('for a %s, its page waits only for another one that gets it', (_, edits, expected) => {
  expect(waiting(edits)).toEqual(expected)
})

test.each([
  ['a name that is also in a paragraph that goes', 'She sat.', 'Irena sat.', 'Irena had not slept since Monday.', ''],
  ['a word that another loses', 'The house stood.', 'The vast house stood.', 'It was a vast plain.', 'It was a plain.'],
])('a sentence that gets %s is decided by itself', (_, find, replace, other, otherNow) => {
  const edits = [edit('A', find, replace), edit('A', other, otherNow)]
  expect([...movesOf(blocksOf([find, other]), edits)]).toEqual([])
})

test.each([
  ['becomes a sentence', 'He left quietly!', 'He left.', 'x\n\nQuietly.', true],
  ['is left of one', 'Gulls screamed.', '', 'x\n\nGulls!', true],
  ['goes into another sentence', 'He left quietly!', 'He left.', 'She quietly slept.', false],
])('a word that %s is decided with that change, or by itself', (_, find, replace, now, isTied) => {
  const edits = [edit('A', find, replace), edit('A', 'x', now)]
  const [cut] = withMoves(edits, new Map([['A', `${find}\n\nx`]]))
  expect(!!cut?.movesTo).toBe(isTied)
})

test('a line that goes now is not the one that came with an earlier return and stays', () => {
  const came = edit('A', 'The ferry sailed.', 'The ferry sailed.\n\nNobody spoke.')
  const goes = edit('A', 'Ada wept.\n\nNobody spoke.', 'Ada wept.')
  const page = `${came.replace}\n\n${goes.find} Then a bell rang.`
  const [, cut] = withMoves([{ ...came, outcome: 'accepted' }, goes], new Map([['A', page]]))
  expect(cut?.movesTo).toBeUndefined()
})
