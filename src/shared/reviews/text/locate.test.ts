/*
 * Runs quoted passages and whole lists of edits against small pages, and compares where each lands
 * or why it does not. The first tests look up a single quotation with `locateFind` and
 * `locateParagraph`. The later ones pass edits together to `placeEdits`, because the outcome of
 * one may depend on the others: twins share out equal places, and a move is a cut in one edit and
 * an addition in another. Expected positions count from 1 and follow from the lengths of the
 * paragraphs, so a changed word in a page shifts the numbers of whatever comes behind it.
 */
import { expect, test } from 'vitest'
import { placeEdits } from '../placing/placeEdits'
import { blocksOf, locateFind, locateParagraph } from './locate'

/**
 * A bar parts the paragraphs, so no page text may contain one. The first paragraph starts at 1,
 * and each further one two places behind the end of the one before: in 'tag|# 1 fan' the second
 * starts at 1 + 3 + 2 = 6.
 */
const page = (text: string) => blocksOf(text.split('|'))

// Each row is a page, the words looked for, and either a status or the start and the text found.
// An exact match goes before a loose one: "it's" is found at 7, in the second paragraph, though
// the curly form at 1 would do by itself. Words must match to their ends, so 'The Sea' is not in
// 'The Seaside', nor 'cafe' in a word whose last letter carries a combining accent. '海' is found
// within '海辺の町' all the same. Case counts, and an empty quotation is found nowhere.
test.each<[string, string, string | [number, string]]>([
  ['The Storm|It rained.', '## The Storm', [1, 'The Storm']],
  ['tag|# 1 fan', '# 1 fan', [6, '# 1 fan']],
  ['tag', '#tag', 'not_found'],
  ['So “it’s  late” now', '"it\'s *late*"', [4, '“it’s  late”']],
  ["it’s|it's", "it's", [7, "it's"]],
  ['Rain', 'rain', 'not_found'],
  ['Rain', '', 'not_found'],
  ['No.|at No. 7', 'No.', 'ambiguous'],
  ['a\ufffcb c', 'b c', [3, 'b c']],
  ['x it’s |mid| on’t y', "it's\n\nmid\non't", [3, 'it’s \n\nmid\n\n on’t']],
  ['bread|salted', 'bread\n\nsalt', 'not_found'],
  ['a|b|a|b', 'a\n\nb', 'ambiguous'],
  ['a|mid|b', 'a\n\nmad\n\nb', 'not_found'],
  ['a|* * *|b|a|b', 'a\n\n* * *\n\nb', [1, 'a\n\n* * *\n\nb']],
  ['a|* * *|b', '* * *\n\nb', [4, '* * *\n\nb']],
  ['a|b', 'a\n\n* * *', 'not_found'],
  ['The Seaside|Overseas', 'The Sea', 'not_found'],
  ['海辺の町', '海', [1, '海']],
  ['du cafe\u0301 l’e\u0301te\u0301', 'café l’', [4, 'cafe\u0301 l’']],
  ['un e\u0301te\u0301|e\u0301tait', 'été\n\nét', 'not_found'],
  ['un e\u0301te\u0301|e\u0301tait la\u0300', 'été\n\nétait', [4, 'e\u0301te\u0301\n\ne\u0301tait']],
  ['un café', 'cafe\u0301', [4, 'café']],
  ['un cafe\u0301', 'cafe', 'not_found'],
])('on %j, looks for %j', (text, find, expected) => {
  // The text found is the page's own, not the quotation: `"it's *late*"` comes back with curly
  // quotes, two spaces and no asterisks. Whoever replaces the range needs the text as it stands
  // there.
  const result = locateFind(page(text), find)
  // For a failure only the status is compared, and the return keeps the string from being taken
  // apart as a pair below.
  if (typeof expected === 'string') return expect(result.status).toBe(expected)
  const [from, original] = expected
  // The end is reckoned from the text found, as a combining accent or the two line feeds between
  // paragraphs take up places of their own. A quotation with a single line feed between its lines
  // may thus be shorter than its range.
  expect(result).toEqual({ status: 'placed', at: { from, to: from + original.length, original } })
})

// Where a list begins or ends, more places lie between two paragraphs than the usual two. Here 'a'
// ends at 2 and 'b' starts at 6, so four line feeds fill the gap, and the six characters of the
// text reach from 1 to 7. With a fixed break of two, the length of the text and that of the range
// would disagree.
test('a place across a list’s edge is as long as its text', () => {
  const blocks = [
    { pos: 1, text: 'a' },
    { pos: 6, text: 'b' },
  ]
  expect(locateFind(blocks, 'a\n\nb')).toMatchObject({ at: { from: 1, to: 7, original: 'a\n\n\n\nb' } })
})

// `locateParagraph` needs the quotation only to tell which paragraph is meant, and then returns
// all of that paragraph, in the page's own spelling.
test('a change of style takes the whole paragraph', () => {
  expect(locateParagraph(page('a|it’s b b'), "it's")).toMatchObject({ at: { from: 4, original: 'it’s b b' } })
  // That the second paragraph is exactly the quotation does not decide it: 'b' is a word of the
  // first one too, so the two remain equal candidates.
  expect(locateParagraph(page('a b|b'), 'b').status).toBe('ambiguous')
})

/**
 * Begins the old paragraph in the case of a small parted part below. The page no longer has this
 * sentence, since the author's own about the smell of tar stands in its place.
 */
const CAME = 'I came to the harbour late in the autumn, when the boats were already laid up for the winter.'
/**
 * Its length matters, not its words. The parted paragraph on the page has 89 characters, well
 * under a third of the old one, which is the size below which align.ts asks a line for a phrase in
 * common before it counts as a part. Shortening this text would let that case pass without testing
 * the small part.
 */
const INN =
  'The inn was shut, so I slept at the baker’s, above the oven, on two sacks of flour. In the morning a girl brought bread and asked where I had left my horse. I told her that I had never owned one, which made her laugh until she had to sit down. Later I learned that she was the harbour master’s daughter, and that she laughed at everybody. Her father had a wooden leg and a very good opinion of himself. He asked for my papers, looked at them upside down and gave them back.'

// Each row has a name, a page, its changes as 'old>new' and one outcome per change. A number means
// the change can still be made and starts there; 'accepted' means the page already reads as the
// change would have it. Equal quotations are shared out in order only when there are places
// enough: two edits of 'No.' on two such lines get 1 and 6, but with a third all are ambiguous.
// Nothing after the '>' is a cut, and a cut together with an addition of the same line is a move,
// of which both halves or neither must hold.
test.each<[string, string, string[], (string | number)[]]>([
  ['twins in order', 'No.|No.', ['No.>A', 'No.>B'], [1, 6]],
  ['more edits than places', 'No.|No.', ['No.>A', 'No.>B', 'No.>C'], ['ambiguous', 'ambiguous', 'ambiguous']],
  ['a change that is made', 'a dog', ['cat>dog', 'cow>pig'], ['accepted', 'not_found']],
  ['an addition that is made', 'Go.|Now.', ['Go.>Go.\n\nNow.'], ['accepted']],
  ['a cut that leaves words standing', 'Go now.', ['Go now.>Go'], [1]],
  ['a change of quotes or italics', "it's|so", ["it's>it’s", 'so>*so*'], [1, 7]],
  [
    'a change that is made, above a line that has half of its old words',
    'She never saw the old lamp.|He ran.|No.',
    ['No. Never.>She never saw the old lamp.'],
    ['accepted'],
  ],
  ['a change of quotes that is made', 'it’s', ["it's>it’s"], ['accepted']],
  ['a move that is made', 'B|A', ['A>', 'B>B\n\nA'], ['accepted', 'accepted']],
  [
    'a move that is made beside a cut of which a word was kept',
    'Ann ran.|No.|The boats came in at night.|Not now. Never.',
    [
      'Ann ran.\n\nThe boats came in at night.>Ann ran.',
      'No.>No.\n\nThe boats came in at night.\n\nNot now. Never.',
      'So. Never.>',
    ],
    ['accepted', 'accepted', 'accepted'],
  ],
  [
    'short lines that have changed places',
    'Ann ran home.|The old lamp went out.|Yes.|It rained.|Yes.|No. Never.',
    [
      'Ann ran home.\n\nNo. Never.>Ann ran home.\n\nThe old lamp went out.',
      'Yes.\n\nThe old lamp went out.>Yes.\n\nNo. Never.',
    ],
    ['accepted', 'accepted'],
  ],
  [
    'a new line between two, of which one is corrected',
    'The End|Rain fell.|So we left at last.',
    ['The Ende>The End', 'The Ende\n\nSo we left at last.>The Ende\n\nRain fell.\n\nSo we left at last.'],
    ['accepted', 'accepted'],
  ],
  [
    'both ends of a split, whose second half stands before the next paragraph already',
    'It sank slowly. She ran far away.|Gone.',
    ['It sank slowly. She ran far away.>It sank slowly.', 'Gone.>She ran far away.\n\nGone.'],
    [1, 36],
  ],
  [
    'no half of a move',
    'It sank.|So he ran.',
    ['It sank.>It sank. Then.', 'Then he ran.>He ran.'],
    ['not_found', 'not_found'],
  ],
  [
    'no move of a corrected sentence that is quoted without the rest of its paragraph',
    'All liked Maria.|Nell sat. Joe was a good fellow, when sober. Tom ran home. It rained all night.',
    ['Joe was a good fellow.>', 'All liked Maria.>All liked Maria. Joe was a good fellow.'],
    ['not_found', 'not_found'],
  ],
  [
    'a new paragraph, though the cut of a long one that has no place would take out one of its words',
    'She ran.|It rained.|Tom had seen such a tide before, and stood there.',
    [
      'Tom had never seen the tide so low. Nell sat on the step.>',
      'She ran.>She ran.\n\nNobody was ever so loud, never.',
    ],
    ['not_found', 1],
  ],
  [
    'a change that brings a word of the page which one without a place takes out',
    'They knew that. Was that all?|She ran.',
    ['He said that it rained.>He said it rained.', 'She ran.>She ran, and that was wise.'],
    ['not_found', 32],
  ],
  [
    'no move of a short line that may be another like it',
    'It sank.|She ran.|Gone.|Not now.',
    ['It sank.\n\nNot now.>It sank.', 'She ran.>She ran.\n\nNot now.'],
    ['not_found', 'not_found'],
  ],
  [
    'a cut of words that no longer begin their sentence',
    'She ran home. That was how it ended.',
    ['She ran home. Ended.>She ran home.'],
    ['not_found'],
  ],
  [
    'a change into words that stand elsewhere',
    'It sank very slowly, all at once.|She ran.',
    ['It sank slowly, all at once.>She ran.'],
    ['not_found'],
  ],
  [
    'no change that cuts words which the author has put elsewhere',
    'He took it home.|A lantern and all!',
    ['He took it home, lantern and all.>He took it slowly home.'],
    ['not_found'],
  ],
  [
    'a change of a sentence from which both have cut a word that another has too',
    'The man turned to the old tower.|And then it rained.',
    ['The man then turned to the old tower.>The man turned to the ruined tower.'],
    [1],
  ],
  [
    'a line that the author has joined to another',
    'It sank slowly.|Not now. She ran far away.',
    ['It sank slowly.\n\nShe ran far away.>It sank slowly. She ran far away.'],
    [1],
  ],
  [
    'what comes behind a speech in which the author has another verb, or has renamed the speaker',
    '“Is that so?” asked Mr. Dunn.|“Is that so?” said Mr. Webb.|“I do hope so, my dear!” said Mrs. Pell.|Mr. Orme sat down.|“It is late,” said Mr. Lisle.',
    [
      '“Is that so?” said Mr. Dunn.>“Is that so?” said Mr. Dunn. He laughed.',
      '“It is late,” said Mr. Kent.>“It is late,” said Mr. Kent. He left.',
    ],
    [1, 124],
  ],
  [
    'a correction of a sentence that stands, unless it is so short that another may have the same words',
    'No boat was to be seen. It was tied with red string.|The lamps went out one by one. He nodded. She came late.',
    [
      'They left the box where it was. It was tied with red string.>They left the box where it was. It was tied with string.',
      'She came late. Nobody had lit the fire.>She came too late. Nobody had lit the fire.',
      'Nobody else had seen her come. He nodded.>Nobody else had seen her come. He smiled.',
    ],
    [1, 55, 'not_found'],
  ],
  [
    'changes of a paragraph that she has parted by others',
    'It sank slowly in the bay.|Nobody had told them of it, not even those who had been there that night.|He wept.|She ran far away.|“Come!”|Gone at last, he thought.|Not now.',
    [
      'It sank slowly in the bay. She ran far away.>It sank quickly in the bay. She ran away.',
      'Gone at last, he thought. Not now.>Gone at last, he thought. Not now.\n\nThen it rained.',
    ],
    [1, 142],
  ],
  [
    'a change of a short sentence that begins as others do, and from which she has parted the rest',
    'She was not alone.|She was not afraid.|She was not late.|All the lamps had been lit, and two young men stood at the corner. A bell rang in the dark.',
    [
      'She was not alone. All the lamps had been lit, and two young men stood at the corner. A bell rang in the dark.>She was never alone. All the lamps had been lit, and two young men stood at the corner. A bell rang in the dark.',
    ],
    [1],
  ],
  [
    'what a change does on both sides of a paragraph that she has written between, be it to cut one',
    'All the lamps had been lit.|Nobody knew.|Two young men stood at the corner.|A bell rang in the dark.|“Come!”|She ran far away from there, and he wept.',
    [
      'All the lamps had been lit. Two young men stood at the corner.>All the lamps had been lit! Two men stood at the corner.',
      'A bell rang in the dark. She ran far away from there, and he wept.>She ran far away from there, and he wept.',
    ],
    [1, 80],
  ],
  [
    'what a change does on both sides of a short scene that she has written between',
    'All the lamps had been lit.|Nobody knew.|He wept.|“Come!”|She went.|Two young men stood at the corner.',
    [
      'All the lamps had been lit. Two young men stood at the corner.>All the lamps had been lit! Two men stood at the corner.',
    ],
    [1],
  ],
  [
    'what a change does to a very short sentence that she has parted from the rest, unless it may be another',
    'He wept.|Nobody knew that it was late.|The lamp burned low in the hall.|“No,” said Ann.|Yes.|“Why?”|They sang all night.',
    [
      'He wept. The lamp burned low in the hall.>He wept again. The lamp burned low in the long hall.',
      'Yes. They sang all night.>Yes, sir. They sang all day.',
    ],
    [42, 107],
  ],
  [
    'the same for a scene of eight paragraphs',
    'All the lamps had been lit.|Nobody knew.|He wept.|“Come!”|She went.|“Why?”|“Why not?”|It rained.|Then they slept.|Two young men stood at the corner.',
    [
      'All the lamps had been lit. Two young men stood at the corner.>All the lamps had been lit! Two men stood at the corner.',
    ],
    [1],
  ],
  [
    'a change of words with a line break or a footnote among them, unless that would go too',
    'It was made of salt.\ufffc Nobody had told.|slow goes the tide,\ufffcnobody waiting|the weir\ufffc broke',
    [
      'made of salt. Nobody had told.>made of bone. Nobody had told.',
      'goes the tide,\nnobody>went the tide,\nnobody',
      'the weir broke>the dam collapsed',
    ],
    [1, 41, 'not_found'],
  ],
  [
    'what a change does to other sentences than the one with her own word, unless she has made that herself',
    'It was early. He saw a boat.|Nobody spoke early. Ann saw a ship.',
    [
      'It was late. He saw a boat.>It was dark. He saw a ship.',
      'Nobody spoke late. Ann saw a boat.>Nobody spoke again. Ann saw a ship.',
    ],
    [1, 'not_found'],
  ],
  [
    'what is left of two sentences made into one, between which she has written another or begun a paragraph',
    'She opened it with care. Her hands shook. It held a single sheet, in blue ink.|The ferry was late.|Nobody on the pier complained, for it was warm.',
    [
      'She opened it with care. It held a single sheet, in blue ink.>Inside lay one page of paper, in blue ink.',
      'The ferry was late. Nobody on the pier complained, for it was warm.>As usual they had to wait, but not one of them complained, for it was warm.',
    ],
    ['not_found', 81],
  ],
  [
    'no word that joins a sentence to the one before, behind which she has written another',
    'She seized his hands. A clock struck. They were ice-cold.|It rained. A dog barked. Nobody spoke, for he had left.',
    [
      'She seized his hands. They were ice-cold.>She seized his hands, which were ice-cold.',
      'It rained. Nobody spoke, for he had left.>It rained, and nobody spoke, for he had left.',
    ],
    ['not_found', 'not_found'],
  ],
  [
    'nothing of a change that takes words from her sentence to the one beside it',
    'It was an early, rainy night. He saw a boat.',
    ['It was a late, rainy night. He saw a boat.>It was dark. He saw a boat that rainy night.'],
    ['not_found'],
  ],
  [
    'nothing of one that opens a speech with her sentence',
    'He left. It was early. He saw a boat.',
    ['He left. It was late. He saw a boat.>He left. “It was dark. He saw a ship.”'],
    ['not_found'],
  ],
  [
    'the rest of one that cuts her sentence, or replaces it by another',
    'It was early. He saw a boat.|They ran early. Ann saw a boat.',
    ['It was late. He saw a boat.>He saw a ship.', 'They ran late. Ann saw a boat.>Rain fell. Ann saw a ship.'],
    [1, 31],
  ],
  [
    'nothing of one that takes words from her sentence to another paragraph',
    'It was early when the rainy night began. He saw a boat.|They slept.',
    [
      'It was late when the rainy night began. He saw a boat.>It was dark. He saw a ship.',
      'They slept.>They slept when the rainy night began.',
    ],
    ['not_found', 'not_found'],
  ],
  [
    'a cut in a sentence that the author has put to the paragraph before',
    'It had just begun to rain when they came home that night. Ann had just left the house.|Bob saw the old boat. It sank slowly, all at once.',
    [
      'Ann had just left the house. Bob saw the old boat. It sank slowly, all at once.>Ann had left the house. Bob saw the old boat. It sank slowly, all at once.',
    ],
    [1],
  ],
  [
    'a correction in the small part of a paragraph that the author has parted, with another sentence of hers',
    `I remember only the smell of tar. Nobody met me, and the rain had not stopped since noon.|${INN}`,
    [
      `${CAME} Nobody met me, and the rain had not stopped since noon. ${INN}>${CAME} Nobody met me and the rain had not stopped since noon. ${INN}`,
    ],
    [1],
  ],
  [
    'a change of a line that is quoted with one that she has cut',
    'They waited.|He nodded slowly to the old captain in the hall.|Agnes laughed.',
    ['He nodded slowly to the old captain in the hall.\n\nThe sea was calm.>He nodded.\n\nThe sea was calm.'],
    [15],
  ],
  [
    'a change whose old words the author has put elsewhere',
    'Blue harbour.|She took the lantern.',
    ['Blue lantern.>Blue harbour.'],
    ['accepted'],
  ],
  [
    'what an AI app changes from within one speech to within the next',
    '“Is it late?” he asked. “I must go.”|“Yes,” she said. “Go, then!”',
    ['I must go.”\n\n“Yes,” she said. “Go, then>I must go.”\n\n“Yes,” she said. “Go,'],
    [26],
  ],
  [
    'no cut of a short word whose sentence the author has put below',
    'Come to the harbour now. Rain fell.|So sad.',
    ['So sad. Come to the harbour now.>So. Come to the harbour now.'],
    ['not_found'],
  ],
  [
    'a cut of the rest of a paragraph of which she has parted and corrected the short end',
    'The porter knew every guest.|Tom still waited.|Rain fell.',
    ['The porter knew every guest. Tom waited.>'],
    [1],
  ],
  [
    'a sentence that moves within its paragraph',
    'Tom slept. Nell sat by the wall. It rained. He left.',
    ['Nell sat by the wall.>', 'It rained.>It rained. Nell sat by the wall.'],
    [12, 34],
  ],
])('places %s', (_, text, changes, expected) => {
  // Only the first two pieces of each string are used, so neither the old nor the new text may
  // contain a '>'. A string that ends with one gives an empty replacement, which is how the table
  // writes a cut.
  const edits = changes.map((change) => change.split('>')).map(([find = '', replace = '']) => ({ find, replace }))
  // All the edits of a row go in at once. Placed one by one, the two halves of a move would not
  // know of each other, and twins could not be told apart.
  const results = placeEdits(page(text), edits)
  // Results must come in the order of the edits. For a placed one only the start is compared,
  // which is enough to show what was left out: where 'He wept.' has been parted from its rest, 42
  // is 1 + 8 + 2 + 29 + 2, the start of 'The lamp burned low in the hall.', so the short sentence
  // is no part of the place.
  expect(results.map((result) => (result.status === 'placed' ? result.at.from : result.status))).toEqual(expected)
})

// The second edit quotes words that the first leaves standing, so their places overlap: 'dark
// night' lies within 'very dark night'. Each must keep to its own quotation. If the second also
// took 'very', it would claim a word that only the first one removes.
test('a change that quotes what another one leaves of a sentence takes no more than that', () => {
  const edits = [
    { by: 'Ada', find: 'very dark night', replace: 'dark night' },
    { by: 'Ada', find: 'dark night', replace: 'black night' },
  ]
  // The originals alone are compared, along with the status; the positions and the replacements
  // are left open.
  expect(placeEdits(page('Nobody spoke. It was a very dark night.'), edits)).toMatchObject(
    edits.map(({ find }) => ({ status: 'placed', at: { original: find } })),
  )
})

// The editor adds two sentences behind 'It ebbed.', and the author has meanwhile written one of
// them too, with another of their own. The shared sentence must appear once, and what each side
// added must keep its place beside it. In the first row 'Gulls cried.' goes behind the author's
// 'Tom slept.', and in the second it goes between 'It ebbed.' and the shared sentence.
test.each([
  [
    'behind it',
    'It ebbed. I sat. Gulls cried.',
    'It ebbed. I sat. Tom slept.',
    'It ebbed. I sat. Tom slept. Gulls cried.',
  ],
  [
    'before it',
    'It ebbed. Gulls cried. I sat on the cold step.',
    'It ebbed. I sat on the cold step. Tom slept.',
    'It ebbed. Gulls cried. I sat on the cold step. Tom slept.',
  ],
])('a sentence that the author has too stays one, with what the editor adds %s', (_, replace, own, both) => {
  // The quotation has nine characters, but the place found is the whole paragraph, as the
  // replacement has to take in the author's sentences as well. Were the place left at 'It ebbed.',
  // putting the merged text there would double them.
  expect(placeEdits(page(own), [{ find: 'It ebbed.', replace }])).toMatchObject([
    { at: { original: own }, replace: both },
  ])
})

// Whatever compares each place, or each paragraph, of the old words with each of the new takes minutes on these.
test.each([
  ['a letter that stands everywhere', 'er e '.repeat(200_000), 'e', 'er', 'ambiguous'],
  ['very many short paragraphs', 'a', 'a\nb\n'.repeat(150_000), `${'b\na\na\n'.repeat(90_000)}b`, 'not_found'],
])('a stranger’s change of %s is judged', (_, text, find, replace, status) => {
  // The first page has a million characters and 200,000 places for 'e' as a word. In the second
  // row the page is a single letter, but the old text has 300,000 paragraphs and the new one
  // 270,001, or some 81 billion pairs. The status shows that the work comes to an end with a plain
  // answer, not with an error.
  expect(placeEdits(page(text), [{ find, replace }])).toMatchObject([{ status }])
})

// Here the number of edits is what costs: 5,000 of them with 100,000 places each would be 500
// million pairs if each edit were searched for anew. As there are more places than edits, sharing
// them out in order, as with twins, does not settle which is meant.
test('a stranger’s thousands of changes of the same words are judged', () => {
  const blocks = page('er e '.repeat(100_000))
  const statuses = placeEdits(blocks, Array(5000).fill({ find: 'e', replace: 'er' })).map(({ status }) => status)
  // One status in the set means that all the edits were judged alike; an empty list of results
  // would fail as well.
  expect(new Set(statuses)).toEqual(new Set(['ambiguous']))
})
