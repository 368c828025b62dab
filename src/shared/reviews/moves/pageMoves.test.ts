import { expect, test } from 'vitest'
import type { SuggestedEdit } from '../review'
import { withMoves } from './bookMoves'
import { broughtNow, endTaken, partPageMoves } from './pageMoves'

const KETTLE = 'Nell carried the copper kettle down to the quay, and said nothing.'
const CHAPEL = 'Nobody carried the copper kettle to the chapel since the flood, but Tobias did.'

const BOOK = new Map<string, string>()

const edit = (page: string, find: string, replace: string): SuggestedEdit => ({
  id: '',
  page,
  find,
  replace,
  reason: '',
})

const SANG = 'She sang to the gulls all day.'
const STOOD = 'Tom jumped to his feet.'

test('what comes from another page, what goes there and the rest are changes of their own', () => {
  const parted = partPageMoves(
    [
      edit('A', `x\n\n${KETTLE}`, `x\n\n${CHAPEL}`),
      edit('A', 'x', 'y'),
      edit('B', `${CHAPEL}\n\nz`, `${KETTLE}\n\nNew.\n\nz`),
    ],
    BOOK,
  )
  expect(parted.map(({ find, replace }) => [find, replace].map((text) => text.split('\n\n')))).toEqual([
    [
      ['x', KETTLE],
      ['x', CHAPEL, KETTLE],
    ],
    [[KETTLE], ['']],
    [['x'], ['y']],
    [
      [CHAPEL, 'z'],
      [KETTLE, 'New.', CHAPEL, 'z'],
    ],
    [[CHAPEL], ['']],
  ])
})

test('each paragraph that goes to another page is found without what is new beside it', () => {
  const [gone, come] = [`x\n\n${KETTLE}\n\n${CHAPEL}`, `y\n\n${KETTLE}\n\n${CHAPEL}`]
  const parted = partPageMoves([edit('A', gone, 'x\n\nNew.'), edit('B', 'y', come)], BOOK)
  expect(parted.slice(1, 3)).toMatchObject([KETTLE, CHAPEL].map((find) => ({ page: 'A', find, replace: '' })))
})

test('paragraphs between which the editor has cut one go to another page each by itself', () => {
  const [gone, come] = [`${KETTLE}\n\n${SANG}\n\n${CHAPEL}`, `y\n\n${KETTLE}\n\n${CHAPEL}`]
  const parted = partPageMoves([edit('A', gone, 'New.'), edit('B', 'y', come)], BOOK)
  expect(parted.filter(({ replace }) => !replace).map(({ find }) => find)).toEqual([KETTLE, CHAPEL])
})

test('a new line in the place of a paragraph that goes to another page is a change of its own, though many words are the same', () => {
  const [was, line] = [
    'He went down to the harbour and looked at the boats.',
    'She went down to the kitchen and sat there.',
  ]
  const parted = partPageMoves([edit('A', was, line), edit('B', 'x', `x\n\n${was}`)], BOOK)
  expect(parted.slice(0, 2)).toMatchObject([{ replace: `${line}\n\n${was}` }, { find: was, replace: '' }])
})

test('a paragraph that moves on its page comes by a change of its own, beside a correction of the one before, though other pages have it too', () => {
  const [was, now] = ['Tom ran home in the rain.', 'Tom ran home in the snow.']
  const cut = edit('A', `${KETTLE}\n\nx`, 'x')
  const book = new Map([
    ['A', `${KETTLE.replace('.', ', at last.')}\n\nx\n\n${was}`],
    ['B', KETTLE],
  ])
  const parted = partPageMoves([edit('A', was, `${now}\n\n${KETTLE}`), cut], book)
  expect(parted.map(({ find, replace }) => [find, replace])).toEqual([
    [was, `${was}\n\n${KETTLE}`],
    [was, now],
    [cut.find, cut.replace],
  ])
})

test.each([
  ['joined to one that moves on its page', `${CHAPEL}\n\nx`, `x\n\n${KETTLE} ${CHAPEL}`],
  ['put between the two halves of one', `${CHAPEL} She ran home.`, `${CHAPEL}\n\n${KETTLE}\n\nShe ran home.`],
])('a paragraph from another page that is %s is one change with it', (_, find, replace) => {
  const edits = [edit('A', find, replace), edit('B', KETTLE, '')]
  expect(partPageMoves(edits, BOOK)).toEqual(edits)
})

const SUNG = SANG.replace('sang', 'had sung')

test.each([
  ['at the end', [SANG, KETTLE], [SANG, CHAPEL], [SANG, CHAPEL, KETTLE]],
  ['at the beginning', [KETTLE, SANG], [CHAPEL, SANG], [KETTLE, CHAPEL, SANG]],
  ['beside a correction', [SANG, KETTLE], [SUNG, CHAPEL], [SUNG, CHAPEL, KETTLE]],
])('a sentence that another page has exchanged for one %s comes before that goes', (_, was, now, both) => {
  const other = edit('B', `Tom ran. ${CHAPEL}`, `Tom ran. ${KETTLE}`)
  const [comes, goes] = partPageMoves([edit('A', was.join(' '), now.join(' ')), other], BOOK)
  expect([comes, goes]).toMatchObject([both, [SANG]].map((all) => ({ page: 'A', replace: all.join(' ') })))
})

test('paragraphs of several sentences that pages exchange come and go whole', () => {
  const [ours, theirs] = [`${SANG} ${KETTLE}`, `${STOOD} ${CHAPEL}`]
  const parted = partPageMoves([edit('A', ours, theirs), edit('B', theirs, ours)], BOOK)
  expect(parted.map(({ replace }) => replace)).toEqual([`${theirs}\n\n${ours}`, '', `${ours}\n\n${theirs}`, ''])
})

test('a sentence that gives way to one from another page, and itself goes on to a third, is one change with it', () => {
  const edits = [
    edit('A', `${KETTLE} ${SANG}`, `${KETTLE} ${STOOD}`),
    edit('B', `${CHAPEL} ${STOOD}`, `${CHAPEL} Then he slept.`),
    edit('C', 'Nobody came. It rained.', `Nobody came. It rained. ${SANG}`),
  ]
  expect(partPageMoves(edits, BOOK)).toEqual(edits)
})

test('a short paragraph that goes to another page can do so once the line beside it is cut', () => {
  const parted = partPageMoves([edit('A', '“No.”\n\nTom ran.', ''), edit('B', 'x', 'x\n\nTom ran.')], BOOK)
  expect(parted.map(({ find, replace }) => [find, replace])).toEqual([
    ['“No.”\n\nTom ran.', 'Tom ran.'],
    ['Tom ran.', ''],
    ['x', 'x\n\nTom ran.'],
  ])
})

test('what comes from another page may repeat a line that stands there', () => {
  const edits = [edit('A', 'x', `x\n\nx\n\n${KETTLE}`), edit('B', KETTLE, '')]
  expect(partPageMoves(edits, BOOK)).toEqual(edits)
})

test('a paragraph that moves on its page, beside one that comes from another, goes and comes by one change', () => {
  const edits = [edit('A', `${KETTLE}\n\nx`, `x\n\n${CHAPEL}\n\n${KETTLE}`), edit('B', CHAPEL, '')]
  expect(partPageMoves(edits, BOOK)).toEqual(edits)
})

test('a line that other pages have too comes and goes by itself', () => {
  const edits = [edit('A', '“Yes.”', 'She sang. “Yes.”'), edit('B', 'x', 'x\n\n“Yes.”')]
  const texts = ['“Yes.”', 'x', '“Yes,” he said.'].map((text, index) => [`${index}`, text] as const)
  expect(partPageMoves(edits, new Map(texts))).toEqual(edits)
})

test('a paragraph that is longer now has not gone to the page on which another like it comes', () => {
  const edits = [edit('A', KETTLE, `${KETTLE} She sang.`), edit('B', 'x', `x\n\n${KETTLE}`)]
  expect(partPageMoves(edits, BOOK)).toEqual(edits)
})

test('a paragraph that was corrected has not gone to the page on which a copy of it comes', () => {
  const edits = [edit('A', KETTLE, KETTLE.replace('copper ', '')), edit('B', 'x', `x\n\n${KETTLE}`)]
  expect(partPageMoves(edits, BOOK)).toEqual(edits)
})

test.each([
  ['Rain', 'Salt'],
  ['How Nell Went Down to the Quay', 'What Tobias Found in the Chapel'],
])('titles that two pages exchange stay headings, each a change of its own: “%s”', (one, other) => {
  const edits = [edit(one, other, one), edit(other, one, other)]
  expect(partPageMoves(edits, BOOK)).toEqual(edits)
  expect(withMoves(edits, BOOK)).toEqual(edits)
})

test.each([
  [
    'corrects a line of which another page gets a copy',
    [edit('A', STOOD, 'Tom got to his feet.'), edit('B', 'x', `x\n\n${STOOD}`)],
  ],
  [
    'puts a line from another page for two like it',
    [edit('A', 'Tom ran.\n\nTom ran home.', 'Tom ran off.'), edit('B', 'Tom ran off.', '')],
  ],
  [
    'brings a paragraph where a sentence has left one',
    [edit('A', `${SANG} Tom ran.`, `Tom ran.\n\n${KETTLE}`), edit('A', 'x', `${SANG}\n\nx`), edit('B', KETTLE, '')],
  ],
])('an edit that %s is not parted', (_, edits) => {
  expect(partPageMoves(edits, BOOK)).toEqual(edits)
})

test('a paragraph that comes from another page in place of an earlier wording is one change with it', () => {
  const edits = [edit('A', KETTLE, `${KETTLE} Then she ran.`), edit('B', `${KETTLE} Then she ran.`, '')]
  expect(partPageMoves(edits, BOOK)).toEqual(edits)
})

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
  const cuts = [staying, { ...cut, rebased: { find: `z\n\n${own}`, replace: 'z' } }]
  expect(broughtNow([staying], edit('A', 'x', `x\n\n${KETTLE}\n\n${CHAPEL}`), cuts)).toBe(`x\n\n${own}`)
})

test('an edit brings a paragraph with the comma that the editor has put in and the word that the author has', () => {
  const [his, own, both] = [
    CHAPEL.replace('kettle', 'kettle,'),
    CHAPEL.replace('copper', 'tin'),
    CHAPEL.replace('copper kettle', 'tin kettle,'),
  ]
  const cut = { ...edit('B', CHAPEL, ''), rebased: { find: own, replace: '' } }
  expect(broughtNow([], edit('A', 'x', `x\n\n${his}`), [cut])).toBe(`x\n\n${both}`)
})

test('a paragraph that the editor has put between two sentences comes there with what the author has written behind it', () => {
  const own = `${KETTLE} It rained.`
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
  const brings = (find: string, other = cuts[1]) =>
    broughtNow([], edit('A', 'x', ['x', ...lines].join('\n\n')), [
      { ...cuts[0], rebased: { find, replace: '' } },
      other,
    ])
  expect(brings(KETTLE)?.split('\n\n')).toEqual(['x', KETTLE, CHAPEL, yes])
  expect(brings(`${KETTLE}\n\n“No.”`)?.split('\n\n')).toEqual(['x', KETTLE, '“No.”', CHAPEL, yes])
  expect(brings('Rain fell.\n\n“No.”')?.split('\n\n')).toEqual(['x', 'Rain fell.', '“No.”', CHAPEL, yes])
  expect(brings(KETTLE, { ...cuts[1], page: 'C' })).toBeUndefined()
})

test.each([
  ['corrected it', `${SANG.replace('all', 'half the')} ${KETTLE}`, SANG.replace('all', 'half the')],
  ['put it behind the next paragraph', `${KETTLE}\n\nIt rained. ${SANG}`, undefined],
])('of a sentence that leaves its paragraph, the rest is not taken for it once the author has %s', (_, now, own) => {
  expect(endTaken(edit('A', `${SANG} ${KETTLE}`, KETTLE), now)).toEqual({ end: SANG, own })
})
