/*
 * Checks how edits that move text within a page are tied, and what becomes of them once the
 * author's own text differs from what they quote. Some tests ask `movesOf` for the ties alone: a
 * map from the index of an edit to the first index of its group, without an entry for an edit that
 * stands by itself. The others run `placeEdits` on the page as the author has it now and read the
 * status and the text of each edit. There a tie shows in that its edits are placed together or not
 * at all.
 */
import { expect, test } from 'vitest'
import { placeEdits } from '../placing/placeEdits'
import { blocksOf } from '../text/locate'
import { movesOf } from './movesOnPage'

test('a line moves also to before a paragraph that the author has joined to another', () => {
  // “No.” is no longer a paragraph of its own but the end of one, so the second edit has to find
  // its place in the middle of a block.
  const blocks = ['“Yes.”', '“Yes.”', 'She slept. “No.”'].map((text, pos) => ({ text, pos }))
  const edits = [
    { find: '“Yes.”\n\n“Yes.”', replace: '“Yes.”' },
    { find: '“No.”', replace: '“Yes.”\n\n“No.”' },
  ]
  expect(movesOf(blocks, edits).get(1)).toBe(0)
})

/**
 * Often the paragraph that stays, on which a test hangs what comes; it has no telling word in
 * common with the texts that move.
 */
const GULL = 'A gull sang.'

// In each case the two texts do share something: “umbrella”, “train”, or “went to the”. None of it
// is enough to tell a move, so the map has to stay empty.
test.each([
  [
    'a rare word',
    'Greta leaned her umbrella against the railing, where it dripped.',
    '',
    `${GULL}\n\nThe captain had lost his umbrella again.`,
  ],
  [
    'a word of a shorter one',
    'The train stopped between two stations, and the lights went out. A man began to sing.',
    '',
    `${GULL}\n\nThe train was late.`,
  ],
  [
    'the beginning of a clause',
    'He went to the door and listened.',
    'He listened.',
    'A gull sang and went to the window.',
  ],
])('what goes is not tied to what comes by %s', (_, find, replace, now) => {
  const edits = [
    { find, replace },
    { find: GULL, replace: now },
  ]
  const blocks = edits.map(({ find }, pos) => ({ text: find, pos }))
  expect([...movesOf(blocks, edits)]).toEqual([])
})

// “Ida closed the window.” shares “Ida”, “the” and “window” with the second cut, but only “Ida”
// and “the” with the first. So edits 1 and 2 form a group under index 1, and edit 0 has no entry,
// though it comes first.
test('a short paragraph that moves and is corrected is told by its other words, though all of them stand elsewhere', () => {
  const page = [
    'Ida shut the window.',
    'Ida shut the door.',
    'By the window, Ida lay.',
    'The window was as Ida left it.',
  ]
  const edits = [
    { find: 'Ida shut the door.', replace: '' },
    { find: 'Ida shut the window.', replace: '' },
    { find: 'By the window, Ida lay.', replace: 'By the window, Ida lay.\n\nIda closed the window.' },
  ]
  const blocks = page.map((text, pos) => ({ text, pos }))
  expect([...movesOf(blocks, edits)]).toEqual([
    [1, 1],
    [2, 1],
  ])
})

test.each([
  [
    'a sentence with a correction from the new one beside it',
    'The children took what was left of the soup. It was not the lantern.',
    [GULL, `${GULL}\n\nHe said no more that evening. It was not quite the lantern.`],
  ],
  [
    'a short line that is rewritten by two rare words',
    'A lantern and a blanket',
    [GULL, `${GULL}\n\nOne warm blanket, one good lantern, both borrowed`],
  ],
  [
    'a rewritten line in the place of one that has its short words, too',
    'A lantern and a blanket',
    ['A jug and a bowl', 'A lantern, borrowed, and a warm blanket'],
  ],
])('what moves is told: %s', (_, line, [find = '', replace = '']) => {
  // What comes is edit 0 and the cut is edit 1, so a tie gives the cut the index 0.
  const edits = [
    { find, replace },
    { find: line, replace: '' },
  ]
  const blocks = edits.map(({ find }, pos) => ({ text: find, pos }))
  expect(movesOf(blocks, edits).get(1)).toBe(0)
})

// `own` is the page after the author has changed it, and no longer fits the edits as they were
// written. `isMade` tells whether any of them may still be placed there.
test.each([
  ['she reworded it', 'Marta did not think so.', 'Marta had never thought so.', ['Marta did not say so.', GULL], false],
  ['she reworded it, and one of its words is left', 'Marta woke.', 'Marta rose.', ['Marta slept.', GULL], false],
  ['she wrote the line beside it twice', 'Marta woke.', 'Marta rose.', ['Marta woke.', GULL, GULL], false],
  [
    'it is another',
    'Marta lost her umbrella on the way.',
    'Near the umbrella lay a cat.',
    ['Marta lost the umbrella on the way.', GULL],
    true,
  ],
  [
    'it is a short one that has a word of it',
    'Two poor women read the card.',
    'Ah, poor James!',
    ['Two poor women saw the card.', GULL],
    true,
  ],
])(
  'a sentence that may be one that goes is decided by itself, but not made alone: %s',
  (_, line, come, own, isMade) => {
    const edits = [
      { find: line, replace: '' },
      { find: GULL, replace: `${GULL}\n\n${come}` },
    ]
    const placed = (lines: string[]) => placeEdits(blocksOf(lines), edits)
    // On the page that the edits quote, both are placed and neither has a `move`: they are not
    // tied outright.
    expect(placed([line, GULL]).map(({ status, move }) => [status, move])).toEqual([
      ['placed', undefined],
      ['placed', undefined],
    ])
    // With `false`, even the edit that brings the line is held back although its gull is still
    // there, since the line might then stand twice in two wordings. In the third case the gull is
    // there twice, and the cut, whose line is unchanged, is not made alone either.
    expect(placed(own).some(({ status }) => status === 'placed')).toBe(isMade)
  },
)

// How much is shared decides. Two words, “at last”, leave the first change free, while the four of
// “in the early morning” bind it to the other. A single word binds as well where it is a whole
// sentence or paragraph, as “No.” and “Marta” are.
test.each([
  ['a word', 'The big dog barked.', 'The large dog barked.', 'She saw the large boats.', 'She saw the boats.', true],
  ['a first word', 'Suddenly it rained.', 'It rained.', 'A dog barked at him.', 'Suddenly a dog barked at him.', true],
  ['two words', 'He left at last for Hull.', 'He left for Hull.', 'She slept there.', 'She slept there at last.', true],
  ['words that the first one writes', 'The sea', 'The grey sea', 'grey sea', 'slate sea', true],
  ['a short sentence', 'She nodded.', 'She nodded. No.', 'No. It was the wind again.', '', false],
  [
    'the one word that is left of a sentence',
    'It rained.',
    'It rained.\n\nMarta',
    'Marta went home with all of us.',
    '',
    false,
  ],
  [
    'a whole phrase',
    'He left in the early morning for Hull.',
    'He left for Hull.',
    'She slept there.',
    'She slept there in the early morning.',
    false,
  ],
])(
  'a change is made without another that has no place unless they move words: they share %s',
  (_, find, replace, otherFind, otherReplace, isMade) => {
    const edits = [
      { find, replace },
      { find: otherFind, replace: otherReplace },
    ]
    // The page has the `find` of the first edit, but in no case that of the second. So the second
    // is always `not_found`, and only the first differs between the cases.
    const [made, lost] = placeEdits(blocksOf([`${find} ${GULL}`, 'Nobody came.']), edits)
    expect([made?.status === 'placed', lost?.status]).toEqual([isMade, 'not_found'])
  },
)

test('a sentence goes only with the paragraph that takes it along, though two changes quote the same place', () => {
  const [window, lamp] = ['Ida shut the window in the hall.', 'Lamps out? Marta slept.']
  // The second edit ties all three: it brings the window sentence that the first takes out, and
  // the “Lamps out?” that the third takes out.
  const edits = [
    { find: `Night\n\n${window}`, replace: 'Night' },
    { find: lamp, replace: `${lamp}\n\n${window} Lamps out?` },
    { find: lamp, replace: 'Marta slept.' },
  ]
  const placed = (own: string) => placeEdits(blocksOf(['Night', own, lamp]), edits).map(({ status }) => status)
  expect(placed(window)).toEqual(['placed', 'placed', 'placed'])
  // Only the quote of the first edit is gone. The other two still find the lamp paragraph, but
  // would double one sentence or lose the other.
  expect(placed('Ida opened every door.')).toEqual(['not_found', 'not_found', 'not_found'])
})

// She has “early” where the edit quotes “late”, so only “Ida left.” can still be placed. A change
// that shares words with another page is not made in part, and `takenFrom` is enough to tell of
// that even when `movesTo` is empty.
test.each([
  ['is placed in other sentences than hers', {}, 'placed'],
  ['is not, if words go to another page', { movesTo: ['other'] }, 'not_found'],
  ['is not, if words come from another page', { movesTo: [], takenFrom: [GULL] }, 'not_found'],
])('a change of a word for which she has another %s', (_, moves, status) => {
  const edit = { find: 'Marta woke late. Ida slept.', replace: 'Marta woke again. Ida left.', ...moves }
  expect(placeEdits(blocksOf(['Marta woke early. Ida slept.']), [edit])).toMatchObject([{ status }])
})

test.each([
  [
    'has put elsewhere',
    ['Hush! Marta?', 'Ida slept.', 'Rain.'],
    { find: 'Rain.\n\nMarta?', replace: '', rebased: { find: 'Rain.', replace: '' } },
  ],
  ['has cut', ['Ida slept.', GULL], { find: `${GULL} Marta?`, replace: GULL, movesTo: ['0'] }],
])('a sentence that the author %s does not come with the change that brings it', (_, own, taker) => {
  // The `id` is what `movesTo` of the second case names.
  const edits = [{ id: '0', find: 'Ida slept.', replace: 'Ida slept. Marta?' }, taker]
  expect(placeEdits(blocksOf(own), edits).filter(({ status }) => status === 'placed')).toEqual([])
})

test('what moves in the author’s words does so in those of an earlier text that she has brought back', () => {
  const [was, own] = ['Marta woke late, and went out.', 'Late, Marta woke, and went out.']
  const edits = [
    { find: GULL, replace: `${GULL}\n\n${was}`, rebased: { find: GULL, replace: `${GULL}\n\n${own}` } },
    { find: was, replace: '', rebased: { find: own, replace: '' } },
  ]
  // The edits know both wordings, the second by `rebased`. Whichever the page has is what is cut
  // and also what comes, so that the move does not change her words.
  for (const line of [own, was])
    expect(placeEdits(blocksOf([GULL, 'Rain.', line]), edits)).toMatchObject([
      { status: 'placed', replace: `${GULL}\n\n${line}` },
      { status: 'placed', at: { original: line } },
    ])
})

test('where several like lines move, and the author has changed one, the others still do', () => {
  const [from, to] = [
    ['It rained.', 'Tom ran.', 'Ida slept.'],
    ['Nobody sang.', 'Harry fell.', 'Marta woke.'],
  ]
  // The edits pair up in order: 0 with 3, 1 with 4, 2 with 5.
  const edits = [
    ...from.map((line) => ({ find: `${line}\n\n“Yes.”`, replace: line })),
    ...to.map((line) => ({ find: line, replace: `${line}\n\n“Yes.”` })),
  ]
  const own = ['It rained.', '“Yes.”', 'Tom ran.', '“Never!”', 'Ida slept.', '“Yes.”', ...to]
  const isMade = placeEdits(blocksOf(own), edits).map(({ status }) => status === 'placed')
  // “Never!” stands where edit 1 expects “Yes.”, so it fails and takes edit 4 with it. The other
  // two pairs are made.
  expect(isMade).toEqual([true, false, true, true, false, true])
})

test('a scene break that goes is tied to the nearest that comes, and one for which none comes is left to itself', () => {
  const goes = (find: string) => ({ find: `${find}\n\n* * *`, replace: find })
  const comes = (find: string) => ({ find, replace: `${find}\n\n* * *` })
  const edits = [goes('One.'), comes('Two.'), goes('Three.'), comes('Four.'), goes('Five.')]
  // The break after “One.” goes to “Two.” and that after “Three.” to “Four.”. None is left for
  // “Five.”, so index 4 has no entry.
  expect([...movesOf([], edits)]).toEqual([
    [0, 0],
    [1, 0],
    [2, 2],
    [3, 2],
  ])
})

test.each([
  ['as it was', 'The tide had left the old weathercock bare.', 'The tide had left the old vane bare.'],
  ['corrected', 'The tide had left our old weathercock bare.', 'The tide had left our old vane bare.'],
])('a paragraph that an editor moves %s comes with another editor’s word that was accepted first', (_, his, both) => {
  const [line, own] = ['The tide had left the old weathercock bare.', 'The tide had left the old vane bare.']
  const rowed = 'They rowed over the main street.'
  const edits = [
    { find: `${line}\n\n${rowed}`, replace: rowed },
    { find: GULL, replace: `${GULL}\n\n${his}` },
  ]
  const placed = (...page: string[]) => placeEdits(blocksOf(page), edits)
  // The cut takes the line as it stands, with “vane”. What comes joins both editors' words: “vane”
  // from the page and, in the second case, “our” from the one who moves it.
  expect(placed(own, rowed, GULL)).toMatchObject([
    { status: 'placed', at: { original: own }, replace: '' },
    { status: 'placed', replace: `${GULL}\n\n${both}` },
  ])
  // Nor is it moved twice.
  expect(placed(rowed, GULL, both)).toMatchObject([{ status: 'accepted' }, { status: 'accepted' }])
  // She has joined it to another, or written it anew.
  for (const page of [[`${own} ${rowed}`], ['The tide was out.', rowed]])
    expect(placed(...page, GULL).map(({ status }) => status)).not.toContain('placed')
})

const [LAMPS, NELL] = ['No one in the house had cared to light the lamps.', 'Nell had not slept for two whole nights.']
const BOAT = 'The boat lay on its side in the mud.'

// `corrected` stands for the author's changes and is applied to her page as well as to the
// expected text. A sentence without the word to replace stays as it is, so it works on one
// paragraph or on both together.
test.each<[string, string[], string[], (text: string) => string]>([
  ['whose beginning she has changed', [LAMPS], [LAMPS], (text) => text.replace('No one', 'That day no one')],
  ['parted', [`${LAMPS} ${NELL}`], [NELL, LAMPS], (text) => text.replace('house', 'inn').replace('whole', 'long')],
  [
    'joined to another',
    [LAMPS, NELL],
    [`${NELL} ${LAMPS}`],
    (text) => text.replace('house', 'inn').replace('whole', 'long'),
  ],
])('a paragraph that an editor moves %s comes in the author’s words', (_, was, now, corrected) => {
  const [lines, moved] = [was, now].map((all) => all.join('\n\n')) as [string, string]
  const edits = [
    { find: `${lines}\n\n${GULL}`, replace: GULL },
    { find: BOAT, replace: `${BOAT}\n\n${moved}` },
  ]
  expect(placeEdits(blocksOf([...was.map(corrected), GULL, BOAT]), edits)).toMatchObject([
    { status: 'placed', replace: '' },
    { status: 'placed', replace: `${BOAT}\n\n${corrected(moved)}` },
  ])
})

test.each([
  ['a name that is also in a paragraph that goes', 'She sat.', 'Irena sat.', 'Irena had not slept since Monday.', ''],
  ['a word that another loses', 'The house stood.', 'The vast house stood.', 'It was a vast plain.', 'It was a plain.'],
])('a sentence that gets %s is decided by itself', (_, find, replace, other, otherNow) => {
  const edits = [
    { find, replace },
    { find: other, replace: otherNow },
  ]
  expect([...movesOf(blocksOf([find, other]), edits)]).toEqual([])
})

test.each([
  ['becomes a sentence', 'He left quietly!', 'He left.', 'x\n\nQuietly.', true],
  ['is left of one', 'Gulls screamed.', '', 'x\n\nGulls!', true],
  ['goes into another sentence', 'He left quietly!', 'He left.', 'She quietly slept.', false],
])('a word that %s is decided with that change, or by itself', (_, find, replace, now, isTied) => {
  const edits = [
    { find, replace },
    { find: 'x', replace: now },
  ]
  // With only two edits, any entry means that they are tied.
  expect(movesOf(blocksOf([find, 'x']), edits).size > 0).toBe(isTied)
})
