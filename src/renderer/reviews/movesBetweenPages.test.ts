/*
 * Plays out reviews of a small book whose editor moves paragraphs from page to page, and checks
 * that the words end on one page and not on two or none. A test builds the book with
 * `reviewedBook`, hands in the editor's work as single edits (`review`) or as whole pages
 * (`returned`), and then opens, rewrites, decides, undoes or redoes as the author would. What it
 * compares is the text of the pages, often with marks, statuses and notices. The order of the
 * calls matters: what she writes before a review or after it, and which page is open when she
 * decides, are what many cases differ in.
 */
import { rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { type Edit, edit, type Pages, reviewedBook } from '../../../test/support/reviewedBook'
import { reviewsOf } from './state'

/**
 * The paragraph that moves in most tests. Its words “waited” and “last” occur once each, so a
 * `replace` of either gives a correction in a known place.
 */
const [LAST, BELOW] = ['Nell waited for the last boat.', 'Her brother slept below in his hammock.']
const [LOW, NETS] = [
  'The tide had left the boats on the sand.',
  'Children were fast asleep under the old harbour nets.',
]
const [SOUP, MAN] = ['“Is there any soup?” he asked.', 'Nobody moved. Then the man laughed.']
const YES = '“Yes.”'
/**
 * `replace` with a string changes the first match only, which is enough here: “Then the man
 * laughed.” becomes “Then the stranger laughed.”, and “the old harbour” becomes “the new harbour”.
 */
const [STRANGER, NEW_NETS] = [MAN.replace('man', 'stranger'), NETS.replace('old', 'new')]
const [FLOOD, SLACK] = [['The water came back.', 'She ran.'], ['Nothing moved.']]
/**
 * `LAST` ends Ebb, so once it has gone that page is just `['Low.']`. Slack has no part in `MOVE`;
 * tests open it to decide while both ends of the move are closed.
 */
const SENT = { Ebb: ['Low.', LAST], Flood: FLOOD, Slack: SLACK }

/**
 * An edit with an empty replacement takes the paragraph away. It works on Ebb only, so cuts from
 * other pages are written out with `edit`.
 */
const cut = (...lines: string[]) => lines.map((line) => edit('Ebb', line, ''))
/**
 * There is no edit that only inserts: the line is replaced by itself and the new paragraphs, with
 * blank lines between. `behind('Flood', 'She ran.', LAST)` turns “She ran.” into “She ran.”, a
 * blank line and “Nell waited for the last boat.”
 */
const behind = (page: string, line: string, ...moved: string[]) => edit(page, line, [line, ...moved].join('\n\n'))
/**
 * Two separate edits, one on each page. Nothing in them says that they belong together, so the
 * application has to find that out from their equal words.
 */
const MOVE = [...cut(LAST), behind('Flood', 'She ran.', LAST)]
const MOVED = [['Low.'], [...FLOOD, LAST]]
/**
 * A new page stands behind Ebb, and its heading is its name. Tests that read pages back compare
 * the paragraphs without that heading.
 */
const pageOf = (name: string, ...lines: string[]) => ({
  name,
  after: 'Ebb',
  text: [`# ${name}`, ...lines].join('\n\n'),
})

test.each(['Ebb', 'Flood'])('a paragraph goes to another page by one decision, be it made on %s', async (page) => {
  const book = await reviewedBook(SENT)
  await book.review(MOVE)
  await book.open(page)
  // A function, not a value, as it has to be read again after each step: the text of both pages,
  // the number of marks on the open page, and the status of each change.
  const stand = () => [book.pages('Ebb', 'Flood'), book.marks().length, book.statuses()]
  const made = [MOVED, 0, ['accepted', 'accepted']]
  await book.accept()
  expect(stand()).toEqual(made)
  await book.undo()
  // The statuses are left out of this comparison. One mark is back, not two, because the other end
  // of the move is on the page that is not open.
  expect(stand().slice(0, 2)).toEqual([[SENT.Ebb, FLOOD], 1])
  await book.redo()
  expect(stand()).toEqual(made)
  await book.undo()
  await book.reject()
  // The restart shows that the refusal was kept for both changes, though she made it on one page.
  await book.restart()
  expect(stand()).toEqual([[SENT.Ebb, FLOOD], 0, ['rejected', 'rejected']])
})

test('an undo takes a move back from both pages, though the author has written in it before she accepted it', async () => {
  const book = await reviewedBook(SENT)
  await book.review(MOVE)
  await book.open('Ebb')
  // “Low.” has no “waited” and stays as it is, so only the paragraph that moves is changed. She
  // writes this after the review has come, so the move has to take her words and not those the
  // editor was sent.
  const hers = SENT.Ebb.map((line) => line.replace('waited', 'still waited'))
  await book.rewrite('Ebb', hers)
  await book.accept('waited')
  expect(book.pages('Ebb', 'Flood').flat()).toContain(LAST.replace('waited', 'still waited'))
  await book.undo()
  // The undo ends the move but not her own writing: “still waited” is on Ebb again, and Flood is
  // as it was sent.
  expect(book.pages('Ebb', 'Flood')).toEqual([hers, FLOOD])
})

test('what the author has cut of a scene stays cut, whatever she decides of the rest', async () => {
  const book = await reviewedBook({ Ebb: ['Low.', SOUP, NETS, MAN], Flood: FLOOD })
  await book.returned({ Ebb: ['Low.'], Flood: [...FLOOD, SOUP, NETS, MAN] })
  await book.open('Ebb')
  // She cuts `NETS` from the middle of the three paragraphs, while the editor's copy still has it
  // on Flood. Accepting his move must not bring it back there, and undoing must not bring it back
  // to Ebb.
  const hers = ['Low.', SOUP, MAN]
  await book.rewrite('Ebb', hers)
  await book.open('Flood')
  await book.accept()
  await book.undo()
  expect(book.pages('Ebb', 'Flood')).toEqual([hers, FLOOD])
  await book.redo()
  expect(book.pages('Ebb', 'Flood')).toEqual([['Low.'], [...FLOOD, SOUP, MAN]])
  await book.undo()
  await book.reject()
  // The empty list matters as much as the pages: nothing was lost in these steps, so she is told
  // nothing.
  expect([book.pages('Ebb', 'Flood'), book.notices()]).toEqual([[hers, FLOOD], []])
})

test('a move that was taken back and refused is made again by redo, on both pages', async () => {
  const book = await reviewedBook(SENT)
  await book.review(MOVE)
  await book.open('Ebb')
  await book.accept('waited')
  await book.undo()
  await book.reject('waited')
  // The refusal comes between the undo and the redo. `followDecisions` therefore makes changes on
  // the other page that are “rejected” as well as undecided ones, when the open page has them
  // accepted again; otherwise the paragraph would leave Ebb and never reach Flood.
  await book.redo()
  expect(book.pages('Ebb', 'Flood')).toEqual(MOVED)
})

test.each<[string, string[], string]>([
  ['a new title, though it has words of that paragraph', ['Low.', NETS], 'The Man'],
  ['a short line beside it', ['High.', NETS], 'Ebb'],
  ['a paragraph in its place', [`${BELOW} He snored.`, 'Low.', NETS], 'Ebb'],
])('once a paragraph has gone to another page, the author can still accept %s', async (_, lines, title) => {
  const book = await reviewedBook({ Ebb: [MAN, 'Low.', NETS], Flood: FLOOD })
  // Her correction comes before the copy is returned, and that copy still says “man”. The
  // paragraph that arrives on Flood has to say “stranger”.
  await book.rewrite('Ebb', [STRANGER, 'Low.', NETS])
  await book.returned({ Ebb: lines, Flood: [...FLOOD, MAN] }, { Ebb: title })
  await book.open('Flood')
  await book.accept()
  // The first decision makes the move alone. Ebb still has “Low.”, without the new title or line
  // that the same copy brought.
  expect(book.pages('Ebb', 'Flood')).toEqual([
    ['Low.', NETS],
    [...FLOOD, STRANGER],
  ])
  await book.open('Ebb')
  await book.accept()
  // Reads the file itself, because the heading is under test too. With a new title the file is
  // still `Ebb.md`.
  expect(book.read('Chapters/Ebb.md')).toBe(`${[`# ${title}`, ...lines].join('\n\n')}\n`)
})

test('an undo puts back what went from another page, though a line like it stands there', async () => {
  // Both paragraphs have “went into the next room” in them. Were the place found by likeness
  // alone, `looked` could be taken for `rose` and not be put back.
  const [looked, rose] = [
    `${BELOW} Then she went into the next room to look.`,
    'Ann rose, and went into the next room.',
  ]
  const pages = { Ebb: ['Low.'], Flood: [looked, rose] }
  const book = await reviewedBook(pages)
  await book.returned({ Ebb: ['Low.', looked], Flood: [rose] })
  await book.open('Ebb')
  await book.accept(BELOW)
  // Flood is not touched between this and the undo. `putBack` then finds it equal to the page as
  // it was written and restores the whole page from before, so `looked` stands in front of `rose`
  // again.
  expect(book.pages('Ebb', 'Flood')).toEqual([['Low.', looked], [rose]])
  await book.undo()
  expect(book.pages('Ebb', 'Flood')).toEqual([pages.Ebb, pages.Flood])
})

test('what waits for her is offered still when its editor returns his copy again, in the words that she has by now', async () => {
  const [hers, his] = [NETS.replace('old', 'new'), MAN.replace('man', 'stranger')]
  const book = await reviewedBook({ Ebb: [LOW, NETS, MAN], Flood: FLOOD })
  await book.returned({ Ebb: [`${LOW} ${NETS}`, MAN], Flood: FLOOD })
  await book.open('Ebb')
  await book.rewrite('Ebb', [LOW, hers, MAN])
  // The same joining of two paragraphs comes a second time, now with one more correction. The
  // editor's copy has “old”, but she has written “new” since, so the joined paragraph must have
  // “new” and the offer must not turn into a second one.
  await book.returned({ Ebb: [`${LOW} ${NETS}`, his], Flood: FLOOD })
  await book.decideAll('accepted')
  expect(book.pages('Ebb')).toEqual([[`${LOW} ${hers}`, his]])
})

test('a new page that comes again with another title and another word is the one that she has', async () => {
  const book = await reviewedBook({ Ebb: [LOW, NETS, LAST, MAN], Flood: FLOOD })
  await book.returned({ Ebb: [LOW], Slack: [NETS, LAST, MAN], Flood: FLOOD })
  await book.decideAll('accepted')
  await book.returned({ Ebb: [LOW], Night: [NEW_NETS, LAST, MAN], Flood: FLOOD })
  await book.decideAll('accepted')
  expect(book.pages('Ebb', 'Night')).toEqual([[LOW], [NEW_NETS, LAST, MAN]])
  // Night has taken the place of Slack, so no page of that name is left. The call is wrapped in a
  // function so that `toThrow` can catch what it throws.
  expect(() => book.pages('Slack')).toThrow()
})

test.each(['“Victor? Where?”', '“Never.”'])(
  'a short line goes with the scene in which it stands, though it is %s there',
  async (line) => {
    const [asked, went] = ['“Where is Victor going with the old ferry?”', 'Nell went back to her nets.']
    const sent = { Ebb: ['Low.', asked, '“Victor? Where?”', went], Flood: FLOOD }
    const moved = { Ebb: ['Low.'], Flood: [...FLOOD, asked, line, went] }
    // The rest is decided the other way round on purpose. If the short line were a decision of its
    // own, accepting the scene and refusing the rest would leave it behind on Ebb, and refusing
    // the scene and accepting the rest would move it alone.
    for (const [decide, pages] of [['accept', moved] as const, ['reject', sent] as const]) {
      const book = await reviewedBook(sent)
      await book.returned(moved)
      await book.open('Ebb')
      await book[decide]('going')
      await book.decideAll(decide === 'accept' ? 'rejected' : 'accepted')
      expect(book.pages('Ebb', 'Flood')).toEqual([pages.Ebb, pages.Flood])
    }
  },
)

test('what one decision moves over two pages is accepted from either', async () => {
  const [proper, wind, parrot] = [
    'This seemed quite proper.',
    'They chatted about the wind and the trees until it was dark.',
    'A green parrot hung outside the door.',
  ]
  const [talked, each] = ['Robert talked a good deal about himself.', 'Each was interested.']
  const book = await reviewedBook({ One: [proper, wind, `${talked} ${each}`], Two: [parrot, 'So.'] })
  await book.returned({ One: [`It rained. ${wind}`, proper, parrot, each], Two: ['So.'] })
  await book.open('Two')
  await book.accept('parrot')
  await book.open('One')
  await book.reject()
  // After one decision from each page only this is asked: the sentence about the wind is still on
  // One. Where it stands there is left open, hence the join of all paragraphs.
  expect(book.pages('One')[0]?.join(' ')).toContain(wind)
})

test.each<[string, Pages, [string, string][]]>([
  [
    'to another page',
    { Ebb: ['Low.'], Flood: [...FLOOD, LAST] },
    [
      ['Ebb', 'It goes to “Flood”.'],
      ['Flood', 'It comes from “Ebb”.'],
    ],
  ],
  [
    'within its page',
    { Ebb: SENT.Ebb, Flood: FLOOD.toReversed() },
    [
      ['Flood', 'It goes to another place on “Flood”.'],
      ['Flood', 'It comes from another place on “Flood”.'],
    ],
  ],
])('both ends of a move %s say where its words go, on their pages and in the letter', async (_, pages, said) => {
  // The second case uses `toReversed`, which returns a new array. `reverse` would turn `FLOOD`
  // round for all the tests that share it.
  const book = await reviewedBook(SENT)
  await book.returned(pages)
  const letter = book.read(reviewsOf(book.window()).review!.letterFile)
  for (const [page, says] of said) {
    await book.open(page)
    // One matcher is used for both texts, the open page with its marks and the letter, so they
    // have to say it in the same words.
    expect([book.window().editor.view.dom.textContent, letter]).toEqual(Array(2).fill(expect.stringContaining(says)))
  }
})

test('on their marks and in the letter, pages are called what the sidebar calls them once the new ones are there', async () => {
  // Pages without a name of their own are shown by number. The new one stands behind Ebb, so it is
  // Chapter 2 and moves the others on: “Untitled” is Chapter 3 and “Untitled 2” is Chapter 4.
  const sent = { Ebb: ['Low.'], Untitled: [LOW, LAST], 'Untitled 2': [NETS] }
  const book = await reviewedBook(sent, { style: { chapterNumbers: 'number' } })
  const edits = [edit('Untitled', LAST, ''), edit('Untitled 2', NETS, NEW_NETS)]
  // This sentence comes with a page name already in it, and the letter has to say “Chapter 4”
  // there too.
  const notPlaceable = ['On “Untitled 2”, at the start, your editor added a picture (“Untitled”).']
  await book.review(edits, { pages: [pageOf('Untitled 3', LAST)], notPlaceable })
  await book.open('Untitled')
  const said = 'It stands on “Chapter 2” now.'
  expect(book.marks().map(({ where }) => where)).toEqual([said])
  const letter = book.read(reviewsOf(book.window()).review!.letterFile)
  // Picks from the letter the places that name a page: bold names at the start of list items, “It
  // stands … now.”, what follows “after”, and what follows “On”. Their order is that of the
  // letter.
  expect(letter.match(/(?<=^- )\*\*.*?\*\*|It stands.*now\.|after “.*”|On “.*?”/gm)).toEqual([
    '**Chapter 3**',
    said,
    '**Chapter 4**',
    '**Chapter 2**',
    'after “Ebb”',
    'On “Chapter 4”',
  ])
})

/**
 * `KEPT` matches when she is told that something was left as she has it or found no place. `ENDS`
 * matches the empty string only, so it means that there was no notice at all.
 */
const [KEPT, ENDS] = [/was left as you have it|could not be placed/, /^$/]

// Each case lays `sent` over `SENT`, so pages it does not name stay as there. `edits` is `MOVE`
// unless given, `hers` is what she writes after the review, and `others` is a second editor's
// review. Then come Ebb, Flood and Slack as they must be in the end, and what the notices say, by
// default nothing. In the last case each page gives one sentence and gets another: Ebb gives
// `LAST` to Slack, Slack gives `MAN` to Flood, and Flood gives `BELOW` to Ebb.
test.each<[string, { sent?: Pages; hers?: Pages; edits?: Edit[]; others?: Edit[] }, string[][], RegExp?]>([
  [
    'with what the author corrects there',
    {
      sent: { Ebb: ['Low.', SOUP, MAN] },
      hers: { Ebb: ['Low.', SOUP, STRANGER] },
      edits: [...cut(SOUP, MAN), behind('Flood', 'She ran.', SOUP, MAN)],
    },
    [['Low.'], [...FLOOD, SOUP, STRANGER], SLACK],
  ],
  [
    'without what she writes between',
    {
      sent: { Ebb: ['Low.', SOUP, MAN] },
      hers: { Ebb: ['Low.', SOUP, LOW, MAN] },
      edits: [...cut(SOUP, MAN), behind('Flood', 'She ran.', SOUP, MAN)],
    },
    [['Low.', LOW], [...FLOOD, SOUP, MAN], SLACK],
  ],
  [
    'without the line of its scene that she cuts',
    {
      sent: { Ebb: ['Low.', SOUP, YES, '“Yes,” he said.', MAN] },
      hers: { Ebb: ['Low.', SOUP, '“Yes,” he said.', MAN] },
      edits: [
        ...cut(SOUP, YES, '“Yes,” he said.', MAN),
        behind('Flood', 'She ran.', SOUP, YES, '“Yes,” he said.', MAN),
      ],
    },
    [['Low.'], [...FLOOD, SOUP, '“Yes,” he said.', MAN], SLACK],
  ],
  [
    'from the one to which she has joined it',
    { sent: { Ebb: [LOW, LAST, MAN] }, hers: { Ebb: [`${LOW} ${LAST}`, MAN] } },
    [[LOW, MAN], [...FLOOD, LAST], SLACK],
  ],
  [
    'from the one to which she has joined it, and which the editor corrects',
    {
      sent: { Ebb: [LOW, LAST, MAN] },
      hers: { Ebb: [`${LOW} ${LAST}`, MAN] },
      edits: [edit('Ebb', LOW, LOW.replace('sand', 'mud')), ...MOVE],
    },
    [[LOW.replace('sand', 'mud'), MAN], [...FLOOD, LAST], SLACK],
  ],
  [
    'but for a sentence that stays, and that she corrects',
    {
      sent: { Ebb: ['Low.', `${BELOW} ${LAST}`] },
      hers: { Ebb: ['Low.', `${BELOW.replace('slept', 'snored')} ${LAST}`] },
      edits: [edit('Ebb', `${BELOW} ${LAST}`, BELOW), behind('Flood', 'She ran.', LAST)],
    },
    [['Low.', BELOW.replace('slept', 'snored')], [...FLOOD, LAST], SLACK],
  ],
  [
    'from the page on which she has put it',
    { hers: { Ebb: ['Low.'], Slack: [...SLACK, LAST] } },
    [['Low.'], [...FLOOD, LAST], SLACK],
  ],
  [
    'with the sentence that she puts in the place of one',
    {
      sent: { Ebb: ['Low.', `${LAST} ${BELOW}`] },
      hers: { Ebb: ['Low.', `${LAST} It rained.`] },
      edits: [...cut(`${LAST} ${BELOW}`), behind('Flood', 'She ran.', `${LAST} ${BELOW}`)],
    },
    [['Low.'], [...FLOOD, `${LAST} It rained.`], SLACK],
  ],
  [
    'or stays, if she rewrites it',
    { hers: { Ebb: ['Low.', 'It rained.'] } },
    [['Low.', 'It rained.'], FLOOD, SLACK],
    ENDS,
  ],
  [
    'or stays, if she cuts what he corrects in it',
    {
      sent: { Ebb: ['Low.', `${LAST} ${BELOW}`] },
      hers: { Ebb: SENT.Ebb },
      edits: [...cut(`${LAST} ${BELOW}`), behind('Flood', 'She ran.', `${LAST} ${BELOW.replace('slept', 'snored')}`)],
    },
    [SENT.Ebb, FLOOD, SLACK],
    KEPT,
  ],
  [
    'with the correction of another editor',
    { others: [edit('Ebb', LAST, LAST.replace('last', 'first'))] },
    [['Low.'], [...FLOOD, LAST.replace('last', 'first')], SLACK],
  ],
  [
    'and not to the one where another editor wants it, too',
    { others: [...cut(LAST), behind('Slack', 'Nothing moved.', LAST)] },
    [['Low.'], [...FLOOD, LAST], SLACK],
    KEPT,
  ],
  [
    'behind a short one to which the editor adds a sentence',
    { edits: [edit('Flood', 'She ran.', `She ran. ${BELOW}`), ...MOVE] },
    [['Low.'], [FLOOD[0] ?? '', `She ran. ${BELOW}`, LAST], SLACK],
  ],
  [
    'in two parts',
    {
      sent: { Ebb: ['Low.', `${LAST} ${BELOW}`] },
      edits: [...cut(`${LAST} ${BELOW}`), behind('Flood', 'She ran.', LAST), behind('Slack', 'Nothing moved.', BELOW)],
    },
    [['Low.'], [...FLOOD, LAST], [...SLACK, BELOW]],
  ],
  [
    'in exchange for another, and round three of them',
    {
      sent: { Ebb: [`${LOW} ${LAST}`], Flood: [`${NETS} ${BELOW}`], Slack: [`${SOUP} ${MAN}`] },
      edits: [
        edit('Ebb', `${LOW} ${LAST}`, `${LOW} ${BELOW}`),
        edit('Flood', `${NETS} ${BELOW}`, `${NETS} ${MAN}`),
        edit('Slack', `${SOUP} ${MAN}`, `${SOUP} ${LAST}`),
      ],
    },
    [[`${LOW} ${BELOW}`], [`${NETS} ${MAN}`], [`${SOUP} ${LAST}`]],
  ],
])(
  'a paragraph goes to another page %s',
  async (_, { sent = {}, hers = {}, edits = MOVE, others }, pages, told = ENDS) => {
    const book = await reviewedBook({ ...SENT, ...sent })
    await book.review(edits)
    if (others) await book.review(others, { editor: 'Eve' })
    // Each page is opened with the review on it before she rewrites any, so her changes meet moves
    // that were already proposed.
    for (const page of ['Flood', 'Ebb', 'Slack']) await book.open(page)
    for (const [page, lines] of Object.entries(hers)) await book.rewrite(page, lines)
    // In most cases Slack has no end of the move, so both ends are made in files that are not in
    // the editor.
    await book.open('Slack')
    await book.decideAll('accepted')
    expect(book.pages('Ebb', 'Flood', 'Slack')).toEqual(pages)
    // Without notices the join gives an empty string, which is what `ENDS` asks for.
    expect(book.notices().join(' ')).toMatch(told)
  },
)

test.each<[string, (book: Awaited<ReturnType<typeof reviewedBook>>) => Promise<void>]>([
  ['turns to the page from which it comes', (book) => book.open('Ebb').then(() => book.accept())],
  ['accepts all', (book) => book.decideAll('accepted')],
])('a paragraph comes behind the one that the author has just written anew when she %s', async (_, decide) => {
  const book = await reviewedBook(SENT)
  await book.review(MOVE)
  await book.open('Flood')
  const { view } = book.window().editor
  // The last position inside the last paragraph, one before the end of the document. “She ran.”
  // has eight characters, so the text from `end - 8` to `end` is replaced. The line behind which
  // `LAST` was to come is gone then, and its place has to be found by the paragraph now standing
  // there.
  const end = view.state.doc.content.size - 1
  view.dispatch(view.state.tr.insertText('He hid.', end - 'She ran.'.length, end))
  await decide(book)
  expect(book.pages('Ebb', 'Flood')).toEqual([['Low.'], [FLOOD[0], 'He hid.', LAST]])
})

test('what moves keeps its looks, and the paragraphs of three pages are home again after an undo', async () => {
  const [ebb, flood] = [['Nell *waited* for **the last** boat.'], ['She *ran* on.', '“Yes.”']]
  const book = await reviewedBook({ Ebb: ebb, Flood: flood, Slack: SLACK })
  const comes = ['She ran on.', '“Yes.”', ...SLACK]
  // The edits have plain words only, while the pages have emphasis and bold. The moved paragraphs
  // must come from the pages themselves, or their looks would be lost.
  await book.review([
    behind('Ebb', LAST, ...comes),
    edit('Flood', 'She ran on.\n\n“Yes.”', ''),
    edit('Slack', 'Nothing moved.', ''),
  ])
  const stand = () => book.pages('Ebb', 'Flood', 'Slack')
  await book.open('Ebb')
  await book.accept()
  expect(stand()).toEqual([[...ebb, ...flood, ...SLACK], [], []])
  // What she writes there meanwhile stays.
  await book.rewrite('Slack', ['Hers.'])
  await book.open('Ebb')
  await book.undo()
  expect(stand().slice(0, 2)).toEqual([ebb, flood])
  // Sorted, since only the presence of both paragraphs is asked, not which comes first. “Hers.”
  // was written on an empty page, so `putBack` cannot simply restore the page from before.
  expect(stand()[2]?.sort()).toEqual(['Hers.', ...SLACK])
  await book.redo()
  expect(stand()).toEqual([[...ebb, ...flood, ...SLACK], [], ['Hers.']])
})

test.each(['Ebb', 'Flood'])(
  'a footnote goes along to a page where its mark stands for another one, and back by undo, from %s',
  async (page) => {
    const [year, lie] = ['[^1]: In 1812.', '[^1]: She lied.']
    const sent = { Ebb: ['Low.', `${LAST}[^1]`, year], Flood: [`${YES}[^1]`, lie] }
    const book = await reviewedBook(sent)
    // On Flood `[^1]` is already the note “She lied.”, so the arriving paragraph gets `[^2]`, and
    // its note is copied under that number.
    const flood = [`${YES}[^1]`, `${LAST}[^2]`, lie, '[^2]: In 1812.']
    await book.returned({ Ebb: ['Low.'], Flood: flood })
    await book.open(page)
    await book.accept()
    // Ebb keeps the text of its note though the mark has left with the paragraph. The undo then
    // needs to bring back only the paragraph, with `[^1]` again.
    expect(book.pages('Ebb', 'Flood')).toEqual([['Low.', year], flood])
    await book.undo()
    expect(book.pages('Ebb', 'Flood')).toEqual([sent.Ebb, sent.Flood])
  },
)

test('where a page cannot have its paragraph back, the author is told that it is on none', async () => {
  const book = await reviewedBook(SENT)
  await book.review(MOVE)
  await book.open('Flood')
  await book.accept()
  // The file goes after the move was made, and the refresh lets the application see it. `putBack`
  // then cannot read the page and gives the change back as one that stays, while the undo has
  // already taken the words from Flood.
  rmSync(join(book.root, 'Chapters/Ebb.md'))
  await book.window().bookSession.refresh()
  await book.undo()
  expect(book.notices().join()).toContain(`So it is on neither page: “${LAST}”. History has “Ebb” as it was.`)
})

test.each(['Ebb', 'Flood'])(
  'a move is made on no page if one was changed by another program, here from %s',
  async (page) => {
    const book = await reviewedBook(SENT)
    await book.review(MOVE)
    const [other, own] = page === 'Ebb' ? ['Flood', FLOOD] : ['Ebb', SENT.Ebb]
    // Both pages are opened before the file is written, so the application has known the other one
    // as it was. `makeInFiles` looks for such a change before it writes anything, and on its
    // refusal `followDecisions` undoes the decision on the open page.
    await book.open(other)
    await book.open(page)
    book.write({ [`Chapters/${other}.md`]: [`# ${other}`, ...own, 'It rained.'].join('\n\n') })
    await book.accept()
    expect(book.pages(page, other)).toEqual([page === 'Ebb' ? SENT.Ebb : FLOOD, [...own, 'It rained.']])
    expect(book.notices().join()).toContain(`“${other}”: the page was changed outside the app since`)
    // No change may count as decided: whatever is neither “placed” nor “waiting” is kept by the
    // filter, and nothing must be left.
    expect(book.statuses().filter((status) => status !== 'placed' && status !== 'waiting')).toEqual([])
  },
)

test('a move is made in a page that the application itself has brought anew', async () => {
  const book = await reviewedBook(SENT)
  await book.review(MOVE)
  await book.open('Flood')
  await book.open('Ebb')
  book.write({ 'Chapters/Flood.md': ['# Flood', ...FLOOD, 'It rained.'].join('\n\n') })
  // This call is the difference from the test above: the new text no longer counts as a change
  // from outside. `LAST` comes behind “She ran.” and so in front of “It rained.”
  book.window().pageSession.forget('Chapters/Flood.md')
  await book.accept()
  expect(book.pages('Ebb', 'Flood')).toEqual([['Low.'], [...FLOOD, LAST, 'It rained.']])
})

test.each<[string, Pages, string[][], RegExp]>([
  ['goes from the old one', {}, [['Low.'], [LOW, NETS, YES]], ENDS],
  [
    'stays where she corrects it there alone',
    { Ebb: ['Low.', LOW, NEW_NETS, YES] },
    [
      ['Low.', NEW_NETS],
      [LOW, NETS, YES],
    ],
    /stand twice/,
  ],
  [
    'stays where she deletes it on the new one',
    { Neap: [LOW, YES] },
    [
      ['Low.', NETS],
      [LOW, YES],
    ],
    KEPT,
  ],
  ['stays where she writes the new one anew', { Neap: ['He hid.'] }, [['Low.', LOW, NETS, YES], ['He hid.']], KEPT],
])('what the editor has put on a new page %s', async (_, hers, pages, told) => {
  // “Yes.” stands on Slack as well, so a page that merely has the same line must not be named as
  // the one to which it went.
  const book = await reviewedBook({ ...SENT, Ebb: ['Low.', LOW, NETS, YES], Slack: [YES] })
  // The new page brings the words itself, so the review has only cuts on Ebb. Accepting one must
  // depend on whether Neap still has the words: where she deletes `NETS` there, Ebb keeps it, and
  // where she corrects it on Ebb alone, both stay and she is told.
  await book.review(cut(LOW, NETS, YES), { pages: [pageOf('Neap', LOW, NETS, YES)] })
  await book.open('Ebb')
  expect(book.marks().map(({ where }) => where)).toEqual(Array(3).fill('It stands on “Neap” now.'))
  for (const [page, lines] of Object.entries(hers)) await book.rewrite(page, lines)
  await book.open('Slack')
  await book.decideAll('accepted')
  expect(book.pages('Ebb', 'Neap')).toEqual(pages)
  expect(book.notices().join(' ')).toMatch(told)
})

test('the author is told of what she leaves on its old page, though it stands on a new one', async () => {
  const book = await reviewedBook(SENT)
  await book.review(cut(LAST), { pages: [pageOf('Neap', LAST)] })
  await book.open('Ebb')
  await book.reject()
  // Polled, as the notice may come only after `reject` has resolved.
  await expect.poll(() => book.notices().join()).toContain(`some words stand twice, as “${LAST}” does.`)
})

test('a move that an earlier version has half made is a cut from the old page, if the words stand on the new one', async () => {
  for (const stands of [true, false]) {
    const book = await reviewedBook(SENT)
    await book.review(MOVE)
    const [cut, brings] = book.changes()
    if (stands) book.write({ 'Chapters/Flood.md': ['# Flood', ...FLOOD, LAST].join('\n\n') })
    const { conversationId } = brings!.record
    // Sets one half of the move to accepted past the usual way, which would decide both. The cut
    // on Ebb is still open then, and the restart makes the application read this state.
    await book.window().bookSession.api.reviewOutcomes(conversationId, { [brings!.record.id]: 'accepted' })
    await book.restart()
    await book.open('Ebb')
    expect(book.marks().map(({ id, where }) => [id, where])).toEqual(
      stands ? [[cut!.edit.id, 'It stands on “Flood” now.']] : [],
    )
    await book.decideAll('accepted')
    // If Flood has the words, the cut can be accepted. If not, Ebb has the only copy, so no mark
    // is shown and accepting all leaves it there.
    expect(book.pages('Ebb')).toEqual([stands ? ['Low.'] : SENT.Ebb])
  }
})

test('a move waits for a page that is in the Trash', async () => {
  const book = await reviewedBook(SENT)
  await book.review(MOVE)
  const text = book.read('Chapters/Flood.md')
  rmSync(join(book.root, 'Chapters/Flood.md'))
  await book.window().bookSession.refresh()
  await book.open('Ebb')
  // Ebb still has its paragraph, but its cut is “not_found” too: with no page to take the words,
  // making it would lose them.
  expect([book.marks(), book.statuses()]).toEqual([[], ['not_found', 'not_found']])
  book.write({ 'Chapters/Flood.md': text })
  await book.window().bookSession.refresh()
  await book.open('Slack')
  await book.decideAll('accepted')
  expect(book.pages('Ebb', 'Flood')).toEqual(MOVED)
})

/**
 * Two sentences in one paragraph, for cases where the editors or the author treat them
 * differently.
 */
const whole = `${LAST} ${BELOW}`

/** What all pages have once all is accepted, in the order in which the book has them. The author has written `hers` before. */
test.each<[string, { sent: Pages; hers?: Pages; reviews: [Edit[], Pages?][] }, string[][]]>([
  [
    'a line that stands twice goes with those beside it',
    {
      sent: { Ebb: [LOW, YES, NETS, SOUP, YES, MAN], Slack: SLACK },
      hers: { Ebb: [LOW, YES, NETS, SOUP.replace('asked', 'said'), YES, MAN] },
      reviews: [
        [[edit('Ebb', `${SOUP}\n\n${YES}`, ''), ...cut(MAN), behind('Slack', 'Nothing moved.', SOUP, YES, MAN)]],
      ],
    },
    [
      [LOW, YES, NETS],
      [...SLACK, SOUP.replace('asked', 'said'), YES, MAN],
    ],
  ],
  [
    'she has joined a line to one that goes along',
    {
      sent: { Ebb: [LOW, SOUP, YES, MAN], Slack: SLACK },
      hers: { Ebb: [LOW, `${SOUP} ${YES}`, MAN] },
      reviews: [[[...cut(`${SOUP}\n\n${YES}`, MAN), behind('Slack', 'Nothing moved.', SOUP, YES, MAN)]]],
    },
    [[LOW], [...SLACK, `${SOUP} ${YES}`, MAN]],
  ],
  [
    'she has deleted a part of what goes to a new page',
    {
      sent: { Ebb: ['Low.', whole] },
      hers: { Ebb: ['Low.', BELOW] },
      reviews: [[cut(whole), { Neap: [LAST, BELOW.replace('slept', 'snored')] }]],
    },
    [['Low.'], [BELOW.replace('slept', 'snored')]],
  ],
  [
    'a short paragraph is corrected on its new page',
    {
      sent: { Ebb: [LOW, '“Hush, now.” Tom sat down.'] },
      reviews: [[cut('“Hush, now.” Tom sat down.'), { Neap: ['“Well, now.” Tom sat slowly down.'] }]],
    },
    [[LOW], ['“Well, now.” Tom sat slowly down.']],
  ],
  [
    'another editor corrects the sentence that goes to a new page',
    {
      sent: { Ebb: ['Low.', whole] },
      reviews: [
        [[edit('Ebb', whole, BELOW)], { Neap: [LAST] }],
        [[edit('Ebb', whole, whole.replace('last', 'first'))]],
      ],
    },
    [['Low.', BELOW], [LAST.replace('last', 'first')]],
  ],
  [
    'two editors put it on new pages',
    {
      sent: { Ebb: ['Low.', LAST, BELOW] },
      reviews: [
        [cut(LAST, BELOW), { Neap: [LAST, BELOW] }],
        [cut(BELOW), { Spring: [BELOW] }],
      ],
    },
    [['Low.'], [LAST, BELOW]],
  ],
  [
    'one editor cuts what another puts on a new page',
    { sent: { Ebb: ['Low.', LAST, BELOW] }, reviews: [[cut(LAST)], [cut(LAST, BELOW), { Neap: [LAST, BELOW] }]] },
    [['Low.'], [BELOW]],
  ],
  [
    'it changes places with a paragraph that she has put on its page',
    {
      sent: { Ebb: [LOW, NETS], Flood: [SOUP, LAST] },
      hers: { Ebb: [LOW], Flood: [NETS, SOUP, LAST] },
      reviews: [[[edit('Ebb', NETS, `${NETS}\n\n${LAST}`), edit('Flood', LAST, '')]]],
    },
    [[LOW], [NETS, LAST, SOUP]],
  ],
])('no word is lost or doubled where %s', async (_, { sent, hers = {}, reviews }, pages) => {
  const book = await reviewedBook(sent)
  // Here she writes before the reviews come, unlike in the long table above, so the edits quote
  // text that she may have changed already.
  for (const [page, lines] of Object.entries(hers)) await book.rewrite(page, lines)
  for (const [index, [edits, added = {}]] of reviews.entries())
    await book.review(edits, {
      editor: ['Hugh', 'Eve'][index],
      pages: Object.entries(added).map(([name, lines]) => pageOf(name, ...lines)),
    })
  await book.decideAll('accepted')
  // Asked after the decisions, so that new pages are among them, in the order of the book. A page
  // too many fails the comparison: with two editors, `BELOW` goes to Neap and no page Spring may
  // appear.
  const names = book.window().project?.chapters.map(({ name }) => name) ?? []
  expect(book.pages(...names)).toEqual(pages)
})

test.each(['accepted', 'rejected'] as const)(
  'a chapter that is too long for one change goes whole, or stays: %s',
  async (decision) => {
    const boat = (n: number) => `Boat ${n} left the harbour at dawn, and nobody saw lamp ${n} go out.`
    // 34 paragraphs of 40 sentences, numbered from 0 to 1359, so no two are the same. The second
    // one starts with Boat 40.
    const lines = Array.from({ length: 34 }, (_, k) => Array.from({ length: 40 }, (_, n) => boat(40 * k + n)).join(' '))
    // The first 12 stay paragraphs of their own and the other 22 become a single one of 880
    // sentences, so there is a long run of paragraphs as well as one very long paragraph.
    const moved = [...lines.slice(0, 12), lines.slice(12).join(' ')]
    const book = await reviewedBook({ Ebb: ['Low.', ...moved], Flood: ['High.'] })
    await book.returned({ Ebb: ['Low.'], Flood: ['High.', ...moved] })
    await book.decideAll(decision)
    const [was, now] = [
      [['Low.', ...moved], ['High.']],
      [['Low.'], ['High.', ...moved]],
    ]
    // With either decision the pages must be wholly the one state or the other; a part that moved
    // alone would match neither.
    expect(book.pages('Ebb', 'Flood')).toEqual(decision === 'accepted' ? now : was)
  },
)
