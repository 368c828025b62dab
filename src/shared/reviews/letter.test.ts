/*
 * Builds small reviews with cleanReview, turns them into the author's letter with letterPageText,
 * and checks the wording that comes out. The first tests look at the letter's source text, for how
 * changes, breaks and reasons are told and how much of them is quoted. The later ones mostly pass
 * the letter on through pageBlocks and look at the text a page would show, since escaping can be
 * judged only after the markup is read.
 */
import { expect, test } from 'vitest'
import { pageBlocks } from '../pageHtml/pageBlocks'
import { letterPageText } from './letter'
import { cleanReview } from './review'

/**
 * Numbered words are all different, so a test can tell exactly where a quote was cut or which word
 * is missing.
 */
const words = (count: number, letter = 'w') => Array.from({ length: count }, (_, k) => `${letter}${k + 1}`).join(' ')
/**
 * 391 characters, well above the 120 up to which a passage is quoted whole, so it takes the path
 * that shows only the words near each difference.
 */
const LONG = words(100)

// A row has a name, the old words, the new ones, and then as many pieces as the letter must
// contain. A closing line break in a piece proves that nothing more is said after it.
test.each([
  ['a late word', LONG, `${LONG.replace('w90', 'new')}`, '“…w81 w82 w83', 'w89 new w91'],
  [
    'an early and a late word',
    LONG,
    LONG.replace('w1 ', 'first ').replace('w100', 'last'),
    '“w1 w2',
    '“first w2',
    ' last”',
  ],
  ['many words that go', LONG, 'w1 w100', '“w1 w2', 'w99 w100” → “w1 w100”'],
  ['a short change', 'A cat.', 'A dog.', '**P**: “A cat.” → “A dog.”'],
  ['spaces', 'He  ran. He fell.', 'He ran. He fell.', '**P**: the spaces changed after “He”\n'],
  ['late spaces', LONG.replace('w90', ' w90'), LONG, '**P**: the spaces changed after “…w80 w81', ' w89”\n'],
  ['a joined line', 'Wind,\ufffcrain.', 'Wind, rain.', '**P**: a line break, a field, ', ' taken out after “Wind,”\n'],
  ['a field cut with a word', 'By \ufffc and us.', 'By us.', '“By and us.” → “By us.”; a line break, a field'],
  ['a field that became words', '\ufffc', 'Tides', '**P**: a line break, a field, ', 'picture → “Tides”\n'],
  ['a joined paragraph', 'He sat.\n\nHe ate.', 'He sat. He ate.', 'a paragraph break taken out after “He sat.”\n'],
  [
    'three joined paragraphs',
    'He sat.\n\nHe ate.\n\nHe slept.',
    'He sat. He ate. He slept.',
    'paragraph breaks taken out after “He sat.” and after “He ate.”\n',
  ],
  [
    'a paragraph in three parts',
    `He sat. ${LONG} He slept.`,
    `He sat.\n\n${LONG}\n\nHe slept.`,
    'paragraph breaks put in after “He sat.” and after “…w',
    ' w99 w100”\n',
  ],
  ['a cut field', '\ufffc', '', '**P**: cut a line break, a field'],
])('tells of %s', (_, find, replace, ...expected) => {
  const letter = letterPageText(cleanReview({ format: 1, edits: [{ page: 'P', find, replace }] }))
  for (const part of expected) expect(letter).toContain(part)
})

test('has each reason and remark on one line', () => {
  const edit = { page: 'P', find: 'cat', replace: 'hen', reason: 'Two.\n\n# Three' }
  const review = cleanReview({ format: 1, edits: [edit, { ...edit, comment: true }], notPlaceable: [edit.reason] })
  // One match each for the change, the remark and the item to do by hand. The dot does not cross a
  // line break, so a reason that spilled onto a second line would not match.
  expect(letterPageText(review).match(/^.*Two\. ¶ # Three/gm)).toHaveLength(3)
})

test('says only of changes that are left to decide that they are on their pages', () => {
  const review = cleanReview({
    format: 1,
    edits: ['cat', 'dog'].map((find) => ({ page: 'P', find, replace: 'hen' })),
  })
  const [decided, ...others] = review.edits
  const letter = letterPageText({ ...review, edits: [{ ...decided!, outcome: 'accepted' }, ...others] })
  // No number sign may stand between a heading and its word, so each word must be in the section
  // named before it.
  expect(letter).toMatch(
    /## Changes\n\nEach is on its page[^#]*“dog”[^#]*## Changes that are settled already[^#]*“cat”/,
  )
})

test('has every new word, however long the change', () => {
  const [added, rewritten] = [words(900, 'a'), words(700, 'b')]
  // The first is added after a passage that stays, the second takes the place of all the old
  // words: two ways for new words to be long.
  const edits = [
    { page: 'P', find: LONG, replace: `${LONG}\n\n${added}` },
    { page: 'P', find: LONG, replace: rewritten },
  ]
  const letter = letterPageText(cleanReview({ format: 1, edits }))
  // The word boundaries keep a1 from being found inside a10.
  const missing = `${added} ${rewritten}`.split(' ').filter((word) => !new RegExp(`\\b${word}\\b`).test(letter))
  expect(missing).toEqual([])
})

test('tells to the last word what to cut by hand', () => {
  const review = cleanReview({ format: 1, edits: [{ page: 'P', find: LONG, replace: '' }] })
  expect(letterPageText(review, { lostChanges: review.edits })).toContain(`**P**: cut “${LONG}”`)
  // The default limit is 120 characters: w1 to w9 take 27 with their spaces, w10 to w32 take 92,
  // and the one left is the w of w33.
  expect(letterPageText(review)).toContain('w32 w…”')
})

test.each(['markdown', 'classic'] as const)('shows words that look like markup, on a %s page', (format) => {
  const comment = { page: 'P', find: 'He', replace: '', comment: true, reason: 'Who is <he>?' }
  const review = cleanReview({
    format: 1,
    letter: '**Good**, <grin>, &#x202E;\u202eolleh.',
    edits: [{ page: 'P', find: 'He', replace: 'He got <Message deleted>[^1]' }, comment],
    notPlaceable: ['Hidden text: “<!-- Who? -->”', 'Cut: “* * *”'],
  })
  // The rendered text is compared, not the source, so a missing escape shows up as a lost word.
  const shown = pageBlocks(letterPageText(review, {}, { format }), format).map(({ text }) => text)
  const words = [
    'Good, <grin>, &#x202E;olleh.',
    'He got <Message deleted>[^1]',
    'Who is <he>?',
    '!-- Who?',
    /“[*∗] [*∗] [*∗]”/,
  ]
  for (const each of words) expect(shown.join('\n')).toMatch(each)
})

test.each(['markdown', 'classic'] as const)('shows names as they are, on a %s page', (format) => {
  // Every name carries the same mix of markup, and its first word tells which field it came from.
  const named = (what: string) => `${what} <b>*a*</b> &#8238;[x](y) ~~z~~ <u>u</u> #`
  const [from, to, after] = ['from', 'to', 'after'].map(named)
  const page = (name: string) => ({ section: 'book', name: named(name), text: 'So.', after })
  const review = cleanReview({
    format: 2,
    editor: named('editor'),
    edits: [{ page: named('edited'), find: 'A', replace: 'B' }],
    pages: [page('new'), page('held')],
    renamed: [{ file: 'a.md', from, to }],
    structure: { numbered: [{ name: named('numbered'), numbered: true }] },
  })
  // The second page and the rename are passed as held, so that the sections for suggestions are
  // tested along with the ordinary ones.
  const notDone = { heldPages: review.pages?.slice(1), heldRenames: review.renamed }
  const blocks = pageBlocks(
    letterPageText({ ...review, pages: review.pages?.slice(0, 1) }, notDone, { format }),
    format,
  )
  // A classic page shows look-alike signs and a space after some less-than signs in place of
  // escapes. They are turned back before comparing.
  const shown = blocks
    .map(({ text }) => text.replaceAll('∗', '*').replaceAll('∼', '~').replaceAll('< ', '<'))
    .join('\n')
  const names = ['editor', 'edited', 'new', 'held', 'from', 'to', 'after', 'numbered'].map(named)
  expect(names.filter((name) => !shown.includes(name))).toEqual([])
})

test('shows the code in a letter as it was written', () => {
  const letter = 'Is `a < b` <so>? ``x ` <y>``\n\n```js\nif (a < b)\n\n  {{c}}\n```\n\nOne ` here.\n\nAnd <b> ` here.'
  const shown = pageBlocks(letterPageText(cleanReview({ format: 1, letter, edits: [] })), 'markdown').map(
    ({ text }) => text,
  )
  // The heading and the line on the sender are blocks 0 and 1, so the letter starts at 2. The lone
  // backticks of the last two paragraphs make no code together, because a blank line parts them.
  expect(shown.slice(2, 6)).toEqual([
    'Is a < b <so>? x ` <y>',
    'if (a < b)\ufffc\ufffc  {{c}}',
    'One ` here.',
    'And <b> ` here.',
  ])
})

test('has no empty paragraphs on a classic page', () => {
  const review = cleanReview({
    format: 1,
    letter: 'Dear Ada,\n\nA cat?',
    edits: [{ page: 'P', find: 'A', replace: 'B' }],
  })
  // With the s flag the lookahead reads on to the end of the letter, so no blank line may follow
  // anywhere after the heading.
  expect(letterPageText(review, {}, { format: 'classic' })).toMatch(/\nDear Ada,\nA cat\?\n## Changes\n(?!.*\n\n)/s)
})
