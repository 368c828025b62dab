/*
 * Opens an editor's returned work in a book on disk and checks what comes of it: the changes
 * offered, the pages made or renamed, the letter, and what is left to do by hand. A test makes a
 * temporary book, mostly one whose sending is recorded, then writes files as the author would and
 * opens a return made of plain objects. The book's folder is the state that goes from one opening
 * to the next, so what is written between two of them decides the second result. Accepted changes
 * reach the pages only through `decide` or a `write` in the test. Returns differ mainly in their
 * time, editor and sending id, which decide what counts as the same one, a later one or one from
 * elsewhere.
 */
import { cpSync, readdirSync, readFileSync, rmSync, writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { chapterFiles, historyOf, pageNames, tempBook } from '../../../test/support/tempBook'
import type { FileTree } from '../../../test/support/tempFolder'
import { isAiGuide } from '../../shared/book/names'
import { editsOf } from '../../shared/reviews/conversation'
import { pageEditsFromCopy } from '../../shared/reviews/fromCopy/pageEdits'
import { cleanReview, type EditOutcome, isUndecided, type SuggestedEdit } from '../../shared/reviews/review'
import { groupBy } from '../../shared/values'
import { loadProject } from '../book/loadProject'
import { renamePageFile, renamePageFiles } from '../book/pages/renamePages'
import { gatherPack, packBook } from '../exchange/packBook'
import { recordSending } from '../exchange/sendings'
import { changesSince } from '../exchange/sentPages'
import { disclosureOf } from './aiDisclosure'
import { loadConversation, recordEditOutcomes, recordFiles, recordNotesMade, recordRebased } from './conversations'
import { applyStructure, openEditorReview, type ReviewArrival } from './openReview'
import { made, paragraphsOf } from './pageParagraphs'
import { addReviewPage } from './reviewPages'
import { currentEditorReview, endChanges, remarksDue, undecidedChanges } from './undecided'

/**
 * The month counts from zero and the time is local, so this is the day in the name of `LETTER` in
 * whatever time zone the tests run.
 */
const RETURNED = new Date(2026, 2, 7, 9, 5, 1).getTime()
/**
 * Has the day of the return, the editor's name and the version that was sent. Where the letter has
 * to be private, only the folder is another, and a second letter of the day gets a number before
 * the ending.
 */
const LETTER = 'Production Notes/2026-03-07 Review from Ada - v1.md'

/**
 * For tests in which it matters only that a return came from a Word file, not which of its pages
 * were changed.
 */
const NO_CHANGES = { pages: [], returned: [] }
/**
 * The defaults fit the pages of `chapterFiles`, which read “text of A” and so on. `change('A')`
 * therefore has a place on its page without more, and accepting it adds the one word “fine”, which
 * the tests that count words rely on.
 */
const change = (page: string, find = 'text', replace = 'fine text') => ({ page, find, replace })
/**
 * It keeps the `replace` of a change, so `comment: true` is what makes it a remark. The reason is
 * the text of the Note, and two remarks with the same words but other reasons are two remarks.
 */
const remark = (page: string, find = 'text') => ({ ...change(page, find), comment: true, reason: 'Why?' })
/**
 * The file is the one under the old name, as the page was called when it was sent.
 */
const rename = (from: string, to: string) => ({ file: `Chapters/${from}.md`, from, to })
/**
 * `after` is the page that it follows, by the editor's name for it, and null puts it before all
 * others. Pages that name the same neighbour each come directly behind it, so the last in the list
 * stands first.
 */
const newPage = (name: string, after: string | null, text = `words of ${name}`) => ({ name, after, text })

/**
 * The sending is recorded before a test gets hold of the book. Whatever it writes afterwards is
 * thereby the author's work since then, and the edits of a return refer to the text as it was at
 * this moment.
 */
async function sentBook(files: FileTree = chapterFiles('A', 'B', 'C'), keys?: object) {
  const book = await tempBook(files, keys)
  // Called again, it makes a further version with an id of its own. A return that answers that one
  // has to name both the new id and `bookVersion: 2`, or it still answers the first.
  async function send() {
    const pack = await packBook(book.project)
    await recordSending(book.root, pack)
    return pack.handoff.id
  }
  // What a test passes to `open` lies over these fields. An empty `handoffId` makes a return that
  // answers no sending, another `returnedAt` makes a later one, and another `editor` makes it
  // someone else's.
  const sent = { format: 2, handoffId: await send(), editor: 'Ada', returnedAt: RETURNED, edits: [] }
  return {
    ...book,
    send,
    // Goes through `cleanReview`, as a file from outside would, so tests may leave fields out or
    // write a colour in capitals. The second argument says how the return arrived, for instance
    // from an AI app or a Word file.
    open: (review: object, arrival?: ReviewArrival) =>
      openEditorReview(book.project, cleanReview({ ...sent, ...review }), arrival),
    // Loads the project afresh, because opening a return may have renamed or added pages on disk
    // since `book.project` was read.
    changed: async () => (await changesSince(await loadProject(book.root)))?.changed.map(({ name }) => name),
  }
}

/** As the window does: what she accepts is on its page. */
async function decide(root: string, conversationId: string, outcomes: Record<string, unknown>) {
  const conversation = await loadConversation(root, conversationId)
  // Only accepted changes touch a page. If the conversation is not found, there are none, and the
  // outcomes are still handed on below.
  const accepted = conversation ? editsOf(conversation).filter(({ id }) => outcomes[id] === 'accepted') : []
  for (const [file = '', edits] of groupBy(accepted, ({ file }) => file)) {
    // A change without a place has no file. It is made on an empty list then, so nothing is read
    // for it.
    const lines = file ? paragraphsOf(readFileSync(join(root, file), 'utf8'), { format: 'markdown' }) : []
    const now = made(lines, edits)
    // A page on which nothing came out differently is not written. This lets a test write the
    // accepted text itself before it calls `decide`, and keeps the page as it wrote it.
    if (now.join() !== lines.join()) writeFileSync(join(root, file), now.join('\n\n'))
  }
  // Gets all outcomes, also “rejected” and “gone”, which leave the pages alone but decide what a
  // later opening offers.
  await recordEditOutcomes(root, conversationId, outcomes)
}

test('a correction follows its paragraph to another chapter, in which the author has corrected it, too', async () => {
  const [sent, hers] = [
    'She closed the old door and ran down to the quay.',
    'She closed the old gate and ran down to the quay.',
  ]
  const { open, write } = await sentBook({
    'Chapters/A.md': `It rained.\n\n${sent}\n`,
    'Chapters/B.md': 'He nodded.\n',
  })
  // She has changed “door” to “gate” and he changes “ran” to “went”, so the sent line stands
  // nowhere any more. The edit has to fit her line on B and bring only his word: “the old gate and
  // went down”.
  write({ 'Chapters/A.md': 'It rained.\n', 'Chapters/B.md': `He nodded.\n\n${hers}\n` })
  const { edits } = await open({ edits: [change('A', sent, sent.replace('ran', 'went'))] })
  expect(made(['He nodded.', hers], edits)).toEqual(['He nodded.', hers.replace('ran', 'went')])
  expect(edits[0]?.file).toBe('Chapters/B.md')
})

test('a new sentence stays with the one before it where the author has moved the rest of their paragraph to another page', async () => {
  const [gone, left] = ['The ferry sailed at dawn from the quay.', 'He laughed out loud.']
  const { open, write } = await sentBook({ 'Chapters/A.md': `${gone} ${left}\n`, 'Chapters/B.md': 'A dog barked.\n' })
  write({ 'Chapters/A.md': `${left}\n`, 'Chapters/B.md': `A dog barked. ${gone}\n` })
  // The bell stands behind “He laughed out loud.”, which is still on A. The longer half of the
  // sent paragraph is on B, and a choice by the number of shared words would take the new sentence
  // there.
  const { edits } = await open({ edits: [change('A', `${gone} ${left}`, `${gone} ${left} A bell rang.`)] })
  expect([edits[0]?.file, made([left], edits)]).toEqual(['Chapters/A.md', [`${left} A bell rang.`]])
})

test('a line that several pages have is followed by those beside it', async () => {
  const { open, write } = await sentBook({
    'Chapters/A.md': 'It rained.\n\nTom ran.\n\nHe nodded.\n',
    'Chapters/B.md': 'He nodded.\n\nShe slept.\n',
  })
  write({
    'Chapters/A.md': 'It rained.\n',
    'Chapters/B.md': 'She slept.\n',
    'Chapters/Split.md': 'Tom ran.\n\nHe nodded.\n',
  })
  // “He nodded.” was on both pages and is now only on Split. The edit from A goes there because
  // “Tom ran.” went along with it, while the one from B stays with “She slept.” on B, though the
  // words themselves are no longer on that page.
  const { edits } = await open({ edits: [change('A', 'nodded'), change('B', 'nodded')] })
  expect(edits.map(({ file }) => file)).toEqual(['Chapters/Split.md', 'Chapters/B.md'])
})

test.each([
  ['“I do not know,” said Tom.', 'gone'],
  ['“I did not know,” said Agnes.', undefined],
])('a correction of “said Agnes” in a page that is now %s', async (text, outcome) => {
  // Both lines were sent, and they differ in one name. In the first case only Tom's is left: it is
  // a line of its own, and no rewording of hers, so the change is “gone”. In the second, Agnes's
  // own line has one other word, and the change stays open.
  const [hers, his] = ['“I do not know,” said Agnes.', '“I do not know,” said Tom.']
  const { open, write } = await sentBook({ 'Chapters/A.md': `${hers}\n\n${his}\n` })
  write({ 'Chapters/A.md': `${text}\n` })
  const { edits } = await open({ edits: [change('A', hers, '“I do not know,” cried Agnes.')] })
  expect(edits.map((edit) => edit.outcome)).toEqual([outcome])
})

test('opened again, a review leaves no more to do by hand than its letter lists', async () => {
  const heron = 'At dawn a heron came, thought better of it, and left.'
  const { open, root, write } = await sentBook({ 'Chapters/A.md': `It rained.\n\n${heron}\n`, 'Chapters/B.md': 'B' })
  // The cut on A and the new page are one move, in which he has also added “at once”. Neither half
  // may turn up as something that she has to do herself.
  const pages = [newPage('New', 'A', heron.replace('left', 'left at once'))]
  const review = { edits: [change('A', heron, '')], pages, renamed: [rename('B', 'C')] }
  const { conversationId, edits, byHand } = await open(review)
  write({ 'Chapters/A.md': 'It rained.\n' })
  await decide(root, conversationId, { [edits[0]!.id]: 'accepted' })
  // She renames the page that the return has just renamed from B to C. The project is loaded from
  // disk for this, as the one made at the start does not have C. On the second opening the rename
  // counts as done, although no page is called C now.
  await renamePageFile(await loadProject(root), 'Chapters/C.md', 'D')
  expect([byHand, (await open(review)).byHand]).toEqual([[], []])
})

/**
 * The two bells differ only in “first”, “noon” and their counterparts “second” and “one”. Where a
 * paragraph is looked for by likeness, either can be taken for the other, and that is what the
 * tests with both of them watch for.
 */
const [NOON, ONE, WIND] = [
  'The first bell rang at noon, and nobody came down to the quay.',
  'The second bell rang at one, and nobody came down to the quay.',
  'Petra closed the shutters against the wind.',
] as const

/**
 * These share no word with one another, so no likeness can join them. One that stands where
 * another stood is a replacement and not a correction.
 */
const [SLEPT, ASKED, NEW] = ['She slept.', '“Did you burn them?” asked Ruth.', 'A dog barked twice.'] as const

/**
 * The author's usual correction of `WIND`, one word away from it, which has to be known as the
 * same paragraph.
 */
const SHUT = WIND.replace('closed', 'shut')

test('no word that the author has written in two paragraphs is lost where the editor has joined them on a new page', async () => {
  const { open, read, write } = await sentBook({ 'Chapters/A.md': [SLEPT, NOON, WIND].join('\n\n') })
  const hers = [SLEPT, `Petra prayed aloud. ${NOON}`, SHUT]
  write({ 'Chapters/A.md': hers.join('\n\n') })
  // One change takes both paragraphs off A and puts `NEW` there, while the new page has them as a
  // single paragraph. “Petra prayed aloud.” and “shut” stand only in her version, so both must
  // reach the new page before the cut removes them from A.
  const cut = change('A', [NOON, WIND].join('\n\n'), NEW)
  const { edits, byHand } = await open({ edits: [cut], pages: [newPage('New', 'A', `${NOON} ${WIND}`)] })
  expect([made(hers, edits), byHand]).toEqual([[SLEPT, NEW], []])
  expect(read('Chapters/New.md').trim()).toBe(`${hers[1]} ${hers[2]}`)
})

test('of a paragraph that stays, what the author has left behind one that goes to a new page stays too', async () => {
  const { open, read, write } = await sentBook({ 'Chapters/A.md': `${NOON} ${WIND}\n\n${ONE}` })
  // She has cut the first sentence of the paragraph above and put the rest, corrected, behind
  // `ONE`. It now follows the paragraph that leaves, yet it belongs to one that he keeps, so the
  // new page gets `ONE` alone.
  write({ 'Chapters/A.md': `${ONE}\n\n${SHUT}` })
  await open({ edits: [change('A', ONE, '')], pages: [newPage('New', 'A', ONE)] })
  expect(read('Chapters/New.md').trim()).toBe(ONE)
})

test('the indented paragraphs of a classic book leave their page as the author has corrected and parted them', async () => {
  // In a classic book a paragraph is one line with a tab before it, and a single line break parts
  // it from the next.
  const textOf = (lines: readonly string[]) => lines.map((line) => `\t${line}`).join('\n')
  const { open, read, write } = await sentBook(
    { 'Chapters/A.md': textOf([SLEPT, NOON, `${ONE} ${WIND}`]) },
    { format: 'classic' },
  )
  // The second sent paragraph has become two, and its last sentence has “shut”. The new page has
  // to have three indented lines, although his copy of it has two, and all three have to be cut
  // from A.
  const hers = [NOON.replace('noon', 'ten'), ONE, SHUT]
  write({ 'Chapters/A.md': textOf([SLEPT, ...hers]) })
  const moved = [NOON, `${ONE} ${WIND}`]
  const { edits, byHand } = await open({
    edits: moved.map((line) => change('A', line, '')),
    pages: [newPage('New', 'A', textOf(moved))],
  })
  expect([made([SLEPT, ...hers], edits), read('Chapters/New.md'), byHand]).toEqual([[SLEPT], textOf(hers), []])
})

test.each(['1. ', '> '])('below a classic line with “%s”, a new paragraph belongs to the next one', async (mark) => {
  // The marked line has no indent and stands directly above `WIND`. The author rewords only the
  // first line, so the new paragraph could be hung on the quotation or list item, where it would
  // become a part of it. It has to stay with `WIND` below.
  const textOf = (first: string) => `\t${first}\n${mark}${NOON}\n\t${WIND}`
  const { open, write } = await sentBook({ 'Chapters/A.md': textOf(SLEPT) }, { format: 'classic' })
  write({ 'Chapters/A.md': textOf(ASKED) })
  const { edits } = await open({ edits: [change('A', WIND, `${NEW}\n\n${WIND}`)] })
  expect(edits).toMatchObject([{ find: WIND, replace: `${NEW}\n\n${WIND}` }])
})

test.each([
  ['by one change', [change('A', `${SLEPT}\n\n${WIND}\n\n${ONE}`, SLEPT)]],
  ['each by its own', [change('A', WIND, ''), change('A', ONE, '')]],
])(
  'what the author has written between two paragraphs goes along where they move on their page, %s',
  async (_, cuts) => {
    const { open, write } = await sentBook({ 'Chapters/A.md': ['It rained.', NOON, SLEPT, WIND, ONE].join('\n\n') })
    // `ASKED` and `NEW` are hers, between the two paragraphs that he moves up to the rain. Both
    // ways of writing the cut must give one result: the four go up together in their order, and
    // `NOON` and `SLEPT` follow them.
    const hers = ['It rained.', NOON, SLEPT, WIND, ASKED, NEW, ONE]
    write({ 'Chapters/A.md': hers.join('\n\n') })
    const { edits } = await open({ edits: [change('A', 'It rained.', `It rained.\n\n${WIND}\n\n${ONE}`), ...cuts] })
    expect(made(hers, edits)).toEqual(['It rained.', WIND, ASKED, NEW, ONE, NOON, SLEPT])
  },
)

test('a new paragraph comes, whenever it is placed, without the one beside it that the author has cut where it stood', async () => {
  const { open, write } = await sentBook({ 'Chapters/A.md': ['It rained.', NOON, SLEPT, WIND].join('\n\n') })
  const hers = ['It rained.', NOON, SLEPT]
  write({ 'Chapters/A.md': hers.join('\n\n') })
  // `WIND` is in his text twice over, once as new below the rain and once as cut at the end, which
  // makes it a move. She has deleted it since, so only `NEW` may arrive. Nothing is reported as
  // lost, for her deletion has settled the rest.
  const { edits, lost } = await open({
    edits: [change('A', 'It rained.', `It rained.\n\n${NEW}\n\n${WIND}`), change('A', `${SLEPT}\n\n${WIND}`, SLEPT)],
  })
  expect(lost).toEqual([])
  expect(made(hers, edits.filter(isUndecided))).toEqual(['It rained.', NEW, NOON, SLEPT])
})

test('what the author has written in the place of a paragraph does not go to its new page', async () => {
  const { open, write } = await sentBook({ 'Chapters/A.md': `${NOON}\n\n${WIND}`, 'Chapters/B.md': 'It rained.' })
  write({ 'Chapters/A.md': `${NOON}\n\n${ASKED}` })
  // A cut on one page and the same paragraph on another are a move. She has put `ASKED` in the
  // place of `WIND`, so there is nothing left to move. Both halves fall away, and her line stays
  // where it is.
  const { edits } = await open({ edits: [change('A', WIND, ''), change('B', 'It rained.', `It rained.\n\n${WIND}`)] })
  expect(edits).toEqual([])
})

test('a new page has the author’s correction of one chapter in no paragraph of another', async () => {
  const [first, second] = [NOON, ONE]
  const { open, read, write } = await sentBook({ 'Chapters/A.md': first, 'Chapters/B.md': second })
  // Her “no one” stands in a line that is almost the one that goes to the new page. If the two
  // were mixed up, “nobody” would be lost from the paragraph of B, which she never touched.
  write({ 'Chapters/A.md': first.replace('nobody', 'no one') })
  const edits = [change('A', first, ''), change('B', second, '')]
  await open({ edits, pages: [newPage('New', 'B', second)] })
  expect(read('Chapters/New.md')).toContain(second)
})

test('a word that an AI app takes out on one page and writes on another makes no move of a paragraph', async () => {
  const { open } = await sentBook({
    'Chapters/A.md': 'Her scarf was red.\n',
    'Chapters/B.md': 'By dusk the sky was grey.\n',
  })
  // “red” leaves A and arrives on B, which has the form of a move. A single word is too little for
  // that, so both changes stay as they were written and neither points to the other.
  const edits = [change('A', 'red', 'blue'), change('B', 'grey', 'red')]
  const opened = (await open({ handoffId: '', edits })).edits
  expect(opened.map(({ find, replace, movesTo }) => [find, replace, movesTo])).toEqual([
    ['red', 'blue', undefined],
    ['grey', 'red', undefined],
  ])
})

test.each(['', 'Tom slept.'])(
  'a page is not taken for the new one that has its words, or they would become %j there',
  async (replace) => {
    const { open, write, read } = await sentBook({ 'Chapters/A.md': 'It rained.\n\nNell waited.\n' })
    // With the rain deleted, A reads just like the page that he adds. Elsewhere such a page of
    // hers is renamed to the new one. Here an edit still has work to do on A, and after a renaming
    // it would cut or replace the only words of the new page.
    write({ 'Chapters/A.md': 'Nell waited.\n' })
    const { added, edits } = await open({
      edits: [change('A', 'Nell waited.', replace)],
      pages: [newPage('New', 'A', 'Nell waited.')],
    })
    expect([added, edits[0]?.file, read('Chapters/New.md')]).toEqual([1, 'Chapters/A.md', 'Nell waited.'])
  },
)

test('the edits of a page that the author has spread over others follow their paragraphs', async () => {
  const { root, open, write } = await sentBook({
    'Chapters/A.md': 'It rained.\n',
    'Chapters/B.md': 'Nell waited.\n\nShe slept.\n\nHe ran.\n',
    'Chapters/C.md': 'It snowed.\n',
  })
  write({ 'Chapters/A.md': 'It rained.\n\nNell waited.\n', 'Chapters/C.md': 'She slept.\n\nIt snowed.\n' })
  rmSync(join(root, 'Chapters/B.md'))
  // Each edit is looked up by itself and not with its page. “He ran.” went away with the file of B
  // and stands nowhere, which the empty file says.
  const { edits } = await open({ edits: ['waited', 'She slept.', 'He ran.'].map((find) => change('B', find)) })
  expect(edits.map(({ file }) => file)).toEqual(['Chapters/A.md', 'Chapters/C.md', ''])
})

test('a review brings its letter, renames and pages once, and none of it counts as the author’s change', async () => {
  const { open, read, changed } = await sentBook()
  // A and B swap their names, so “B” in his edits means the page that was sent as A. The long cut
  // has words that are on no page, and the letter has to list it nevertheless.
  const review = {
    letter: 'Well done. ',
    editorColor: '#AA0000',
    edits: [
      { ...change('B'), reason: 'Tone' },
      change('C', 'text of C', 'text of\n\nC'),
      change('C', `text\n\n${'x'.repeat(200)}`, ''),
      { ...change('C'), comment: true, reason: 'Why?' },
    ],
    renamed: [rename('A', 'B'), rename('B', 'A')],
    pages: [{ ...newPage('First', null), unnumbered: true }, newPage('X', 'B'), newPage('Y', 'X')],
  }
  const opened = await open(review)
  // “First” comes before all. The old A is now B and has X behind it, because `after` uses his
  // names, and Y follows X. The old B is A, still before C.
  expect(pageNames(opened.project)).toEqual(['First', 'B', 'X', 'Y', 'A', 'C'])
  expect([read('Chapters/B.md'), opened.project.chapters[0]?.unnumbered]).toEqual(['text of A', true])
  // `pages` counts the pages that edits belong to, here B and C, and not the three that were
  // added.
  expect(opened).toMatchObject({ added: 3, letterFile: LETTER, summary: { changes: 3, remarks: 1, pages: 2 } })
  expect(opened.edits[0]).toMatchObject({ file: 'Chapters/B.md', by: 'Ada', color: '#aa0000' })
  // Each piece is a stretch of the letter with its line breaks, so that the order and the headings
  // are checked along with the words. A paragraph break shows as “¶” inside a quotation and is
  // told in words where it is the whole change.
  for (const line of [
    ' · 3 changes, 1 remark, 3 new pages, 2 renamed*\n\nWell done.\n\n## Changes',
    '- **B**: “text” → “fine text” (Tone)\n- **C**: a paragraph break put in after “text of”\n',
    `- **C**: cut “text ¶ ${'x'.repeat(200)}”\n`,
    '- **C**, on “text”: Why?\n',
    '- **First**\n- **X**, after “B”\n',
  ])
    expect(read(LETTER)).toContain(line)
  // The renames and new pages are on disk by now. If they counted as her changes, the next sending
  // would call pages changed that she has not touched.
  expect(await changed()).toEqual([])

  // The very same return finds its pages by what was recorded of them, and so adds and renames
  // nothing.
  const again = await open(review)
  expect([again.added, again.renamed, again.byHand, again.project]).toEqual([0, undefined, [], opened.project])
  // One second later it is another return, which needs a letter of its own. The name has only the
  // day, so it is taken already and gets a number.
  expect((await open({ returnedAt: RETURNED + 1000 })).letterFile).toBe(LETTER.replace('.md', ' 2.md'))
})

test('the letter calls a page that is named only by a number as the sidebar does', async () => {
  // The page is called “Chapter 2” in its file and stands first, so the sidebar counts it as
  // Chapter 1. A page with a title of its own keeps that title in the letter.
  const { open, read } = await sentBook(chapterFiles('Chapter 2', 'The Storm'), { style: { chapterNumbers: 'number' } })
  await open({
    edits: [change('Chapter 2'), remark('Chapter 2'), change('The Storm')],
  })
  for (const line of ['**Chapter 1**: “text”', '**Chapter 1**, on “text”', '**The Storm**:'])
    expect(read(LETTER)).toContain(line)
})

test('the letter calls pages what the author calls them now, and lists only what was renamed with it', async () => {
  const { open, project, read } = await sentBook()
  // Renamed after the sending, so his return still says “A”. The letter is for her and must say
  // “Hers”, in the list of new pages as well as in the sentences that came ready-made in
  // `notPlaceable`.
  await renamePageFile(project, 'Chapters/A.md', 'Hers')
  const review = { renamed: [rename('B', 'His')], notPlaceable: ['On “A”, only the formatting was changed.'] }
  await open({ ...review, pages: [newPage('X', 'A')] })
  for (const line of ['- **X**, after “Hers”\n', '- On “Hers”, only', '- **B** → **His**\n'])
    expect(read(LETTER)).toContain(line)
  // The next return repeats the rename of B, which has been made, and adds that of C. Only the
  // second may be told as news.
  const { letterFile } = await open({
    renamed: [...review.renamed, rename('C', 'Last')],
    edits: [change('His')],
    returnedAt: RETURNED + 60_000,
  })
  expect(read(letterFile).split('## Renamed')[1]?.match(/- .*/g)).toEqual(['- **C** → **Last**'])
})

test('a comment in a Word file that has had its Note is none to do by hand once the author has changed its words', async () => {
  const { open } = await sentBook()
  const word = { fromWord: NO_CHANGES }
  await open({ edits: [remark('A')] }, word)
  const said = (words: string) => `A comment on “${words}”: Why?`
  // The later return has no edits, but two sentences on comments that found no place. The first
  // names words on which an earlier return had a remark with the same reason, so only the other is
  // left.
  const again = { returnedAt: RETURNED + 60_000, notPlaceable: ['text', 'words'].map(said) }
  expect((await open(again, word)).byHand).toEqual([said('words')])
})

test('the letter says only of remarks that get a Note that they have one', async () => {
  const { open, write, read } = await sentBook({ 'Chapters/A.md': 'One.\n\nTwo.\n\nThree.\n\nNell waited.\n' })
  // “One.” stands twice now, “Three.” nowhere, and “Nell waited.” has gone to B. A remark gets a
  // Note if its place is certain, also on another page, as “waited” shows. The others must be told
  // as work by hand and not as Notes.
  write({ 'Chapters/A.md': 'One.\n\nOne.\n\nTwo.\n', 'Chapters/B.md': 'Nell waited.\n' })
  const remarks = ['One', 'Two', 'Three', 'waited'].map((find) => remark('A', find))
  const { letterFile } = await open({
    edits: [...remarks, { ...remarks[0], page: 'New' }],
    pages: [newPage('New', 'A', 'One day.')],
  })
  // Cuts the letter at the two headings, so the middle part holds the remarks with a Note and the
  // last one those without.
  const [, noted, byHand] = read(letterFile).split(/## (?:Remarks|To do by hand)/)
  expect(noted?.match(/on “.*”/g)).toEqual(['on “One”', 'on “Two”', 'on “waited”'])
  expect(byHand?.match(/a remark on .*/g)).toEqual(['a remark on “One”: “Why?”', 'a remark on “Three”: “Why?”'])
})

/**
 * The last two have the same frame and differ in their nouns and the hour. A remark on the one can
 * slip to the other when its own paragraph is changed or gone.
 */
const [RAIN, DUG, DUSK] = [
  'It rained.',
  'He dug until noon, and found a spoon.',
  'He dug until dusk, and found a fork.',
]

// The last value is the index of the paragraph at whose end the remark has to stand, or undefined
// if she must place it herself. In “split”, the sent paragraph has become those at 1 and 2, so the
// remark belongs behind 2. “No.” stands twice on the page and is no place by itself.
test.each([
  ['corrected', DUG, [RAIN, 'He dug until noon, and found a silver spoon.', 'No.', DUSK, 'No.'], 1],
  ['corrected, and the other like it', DUG, [RAIN, DUG.replace('noon', 'one'), 'No.', `${DUSK} Alas.`, 'No.'], 1],
  ['split', DUG, [RAIN, 'He dug until noon.', 'He found a silver spoon.', 'No.', DUSK, 'No.'], 2],
  ['left below a corrected one', `${DUG}\n\nNo.`, [RAIN, DUG.replace('noon', 'one'), 'No.', DUSK, 'No.'], 1],
  ['made a question', `${DUG}\n\nNo.`, [RAIN, DUG, 'No?', DUSK, 'No.'], 1],
  ['deleted', DUG, [RAIN, 'No.', DUSK, 'No.'], undefined],
  ['deleted, and corrected one like it', DUG, [RAIN, 'No.', `${DUSK} Alas.`, 'No.'], undefined],
  ['deleted below another', `${DUG}\n\nNo.`, [RAIN, DUG, DUSK, 'No.'], 1],
  ['replaced', DUG, [RAIN, 'Mary sang.', 'No.', DUSK, 'No.'], undefined],
])('a remark on a paragraph that the author has %s', async (_, find, now, expected) => {
  const { open, write } = await sentBook({ 'Chapters/A.md': [RAIN, DUG, 'No.', DUSK, 'No.'].join('\n\n') })
  write({ 'Chapters/A.md': now.join('\n\n') })
  const [edit] = (await open({ edits: [remark('A', find)] })).edits
  const own = edit?.rebased?.find
  // Lists every paragraph at which the text so far ends with the words of the remark. A find of
  // “No.” alone would give two indexes, so the comparison with a single one also shows that the
  // place cannot be mistaken.
  const ends = now.flatMap((_, index) =>
    own &&
    now
      .slice(0, index + 1)
      .join('\n\n')
      .endsWith(own)
      ? index
      : [],
  )
  expect([ends, edit?.byHand]).toEqual(expected === undefined ? [[], true] : [[expected], undefined])
})

test('the letter says only of changes that have a place that they are on their pages', async () => {
  const { open, read, write } = await sentBook({
    'Chapters/A.md': 'It rained.\n\nNell waited.\n\nTom ran.\n\n“I know.”\n',
  })
  // The rain has become snow, and the last line has gone on to “said Tom”, so neither of those
  // changes can be made as written. “waited” has a place on Split. All three are counted at the
  // top of the letter.
  write({ 'Chapters/A.md': 'It snowed.\n\n“I know.” said Tom.', 'Chapters/Split.md': 'Nell waited.\n\nTom ran.\n' })
  const edits = [change('A', 'rained', 'poured'), change('A', 'waited', 'slept'), change('A', '“I know.”', '')]
  await open({ edits })
  // `[^#]*` cannot cross a heading, so each word has to stand below the very heading before it.
  expect(read(LETTER)).toMatch(
    /3 changes.*## Changes\n[^#]*waited[^#]*## Changes that could not be placed[^#]*poured[^#]*“I know/s,
  )
})

const THINK = '“I think so.”'
/**
 * In its file the table is one paragraph. In the words of an edit each cell is a paragraph by
 * itself, so the last row reads “Knife”, a blank line, “Bread”.
 */
const TABLE = '| Rope | Lamp |\n| --- | --- |\n| Knife | Bread |'

test('the letter says of nothing that the editor took from a page in the Trash that it is on its page', async () => {
  const { open, read, root } = await sentBook({ 'Chapters/A.md': [RAIN, DUG].join('\n\n'), 'Chapters/B.md': DUSK })
  // Her deletion of A has done the cut already, but it was no act of the editor's. The letter may
  // not claim it as his change, and it tells her why the new page is left to her.
  rmSync(join(root, 'Chapters/A.md'))
  await open({ edits: [change('A', DUG, '')], pages: [newPage('New', 'B', DUG)] })
  expect(read(LETTER)).toMatch(/## To do by hand[^#]*“New”[^#]*you have deleted all/)
  expect(read(LETTER)).not.toContain('## Changes\n')
})

test.each([
  ['below a table', `${TABLE}\n\n~`, [change('A', THINK, `He looked up.\n\n${THINK}`)], 'He looked up.\n\n~'],
  [
    'above a table',
    `${RAIN}\n\n~\n\n${TABLE}`,
    [change('A', THINK, `${THINK}\n\nHe looked up.`)],
    '~\n\nHe looked up.',
  ],
])(
  'a new paragraph stands beside the one that the author has reworded, and not in a cell: %s',
  async (_, page, edits, replace) => {
    const hers = '“Perhaps.”'
    // “~” is the place of the line that she rewords. The line that his change hangs on is gone,
    // and the nearest that was left alone is a cell of the table. Her “Perhaps.” has to be taken
    // as the same line, so that the new paragraph comes beside it.
    const { open, write } = await sentBook({ 'Chapters/A.md': page.replace('~', THINK) })
    write({ 'Chapters/A.md': page.replace('~', hers) })
    const opened = await open({ edits })
    expect(opened.edits[0]).toMatchObject({ find: hers, replace: replace.replace('~', hers) })
  },
)

test.each([
  ['table’s row', 'Knife\n\nBread'],
  ['table', 'Rope\n\nLamp\n\nKnife\n\nBread'],
])('a %s that the editor cuts goes as one, also where the author has written below it', async (_, cells) => {
  const { open, write } = await sentBook({ 'Chapters/A.md': `${TABLE}\n\n${DUG}` })
  write({ 'Chapters/A.md': `${TABLE}\n\n${RAIN}` })
  // She has put another paragraph below the table. The cells must nevertheless stay together in
  // one edit, for a cut cell by cell could leave a row half empty.
  const { edits } = await open({ edits: [change('A', cells, '')] })
  expect(edits).toMatchObject([{ find: cells, replace: '' }])
})

test.each([
  ['put another page’s above it', [RAIN]],
  ['deleted the one above it', []],
])('a paragraph that moves above a table does not go into its first cell where the author has %s', async (_, above) => {
  const { open, write } = await sentBook({ 'Chapters/A.md': `${THINK}\n\n${TABLE}\n\n${DUG}`, 'Chapters/B.md': RAIN })
  write({ 'Chapters/A.md': [...above, TABLE, DUG].join('\n\n'), 'Chapters/B.md': '' })
  // `DUG` is to move up between `THINK` and the table, but `THINK` is gone. The next words below
  // are those of the first cell, and a paragraph hung on “Rope” would be written into the table.
  const { edits } = await open({
    edits: [change('A', THINK, `${THINK}\n\n${DUG}`), change('A', `Bread\n\n${DUG}`, 'Bread')],
  })
  expect(edits[0]?.rebased?.find).not.toBe('Rope')
})

test.each([
  RAIN,
  'Ann told all of them the whole story of the storm, the pier and the lost boat once more from its beginning.',
])(
  'the end of a chapter goes to a new page with what the author has written behind it, though a part of it stays: %s',
  async (staying) => {
    // Its first and last sentence go to the new page, and the middle one goes to the front of the
    // paragraph above. The long middle has 22 words against the 21 that leave, so it would not do
    // to follow the greater part of the paragraph.
    const end = `${NOON} ${staying} ${DUSK}`
    const { open, write } = await sentBook({ 'Chapters/A.md': [DUG, end].join('\n\n') })
    write({ 'Chapters/A.md': [DUG, end, WIND].join('\n\n') })
    const { lost } = await open({
      edits: [change('A', DUG, `${staying} ${DUG}`), change('A', end, '')],
      pages: [newPage('New', 'A', `${NOON} ${DUSK}`)],
    })
    // `lost` has the ids of changes that found no place. Her `WIND` behind the paragraph may not
    // cost the cut its place.
    expect(lost).toEqual([])
  },
)

test('neither the letter nor the window is told that a change is on its page that only another line has a place for', async () => {
  const { open, read, write } = await sentBook({ 'Chapters/A.md': [RAIN, DUG, DUSK].join('\n\n') })
  // She has deleted `DUG`, and the line that closed the gap is much like it. The correction may
  // not be made on that one, so it is reported as lost and stands in the letter's second list.
  write({ 'Chapters/A.md': [RAIN, DUSK].join('\n\n') })
  const { edits, lost } = await open({
    edits: [change('A', DUG, DUG.replace('a spoon', 'one')), change('A', RAIN, '')],
  })
  expect(edits.flatMap(({ id, replace }) => (lost.includes(id) ? replace : []))).toEqual([
    DUG.replace('a spoon', 'one'),
  ])
  expect(read(LETTER)).toMatch(/## Changes\n[^#]*rained[^#]*## Changes that could not be placed[^#]*spoon/)
})

test('of a copy that comes again, what had a place among the author’s new words has it still', async () => {
  const { open, root, write } = await sentBook({ 'Chapters/A.md': [RAIN, DUG].join('\n\n') })
  const edits = [change('A', RAIN, 'It poured.'), change('A', DUG, DUG.replace('a spoon', 'one'))]
  const first = await open({ edits })
  const own = change('A', 'All day there was thunder.', 'All day there was lightning.')
  // As if she had set the first change against a sentence of her own. Its sent words are then on
  // no page, and only this record ties it to her text.
  await recordRebased(root, first.conversationId, { [first.edits[0]?.id ?? '']: own })
  write({ 'Chapters/A.md': own.find })
  const again = await open({ edits: [...edits, change('A', 'more')], returnedAt: RETURNED + 60_000 })
  // All but the first are lost. The new return is another one, yet it has to take over the place
  // that was chosen for the same change in the earlier one.
  expect(again.lost).toEqual(again.edits.slice(1).map(({ id }) => id))
})

test('the letter says only of what can be made of a change that it is on its page', async () => {
  // The double spaces and the non-breaking ones are there on purpose. They may not make a match
  // fail, nor be told as changes.
  const rest = 'Nobody in the inn spoke to him that night, or asked him: «\u00a0Why did you come?\u00a0»'
  // Spaces are no change.
  const paragraph = (man: string, looked: string) => `The ${man} came.  Ida thought he ${looked} tired.  ${rest}`
  const { open, read, write } = await sentBook({ 'Chapters/A.md': paragraph('tall man', 'looked') })
  // She has made “looked” into “was”, and he wants “seemed” there, so that part cannot be made.
  // His cut of “tall” has nothing against it and can be.
  write({ 'Chapters/A.md': paragraph('tall man', 'was') })
  await open({ edits: [change('A', paragraph('tall man', 'looked'), paragraph('man', 'seemed'))] })
  // Split at the headings: what stands above the first is dropped, then come the changes that are
  // on the page and those that are not. “spaces” must be in neither.
  const [, onPage = '', byHand = ''] = read(LETTER).split(/^## .*/m)
  const toldIn = (part: string) => ['tall', 'seemed', 'spaces'].filter((word) => part.includes(word))
  expect([onPage, byHand].map(toldIn)).toEqual([['tall'], ['seemed']])
})

test('opened again, a review leaves by hand only what its letter does and still has no place', async () => {
  const { open, write } = await sentBook({ 'Chapters/A.md': 'One.\n\nTwo.\n\nThree.\n' })
  const text = 'One.\n\nThree.\n\nFour.\n'
  write({ 'Chapters/A.md': text })
  const remarks = ['One', 'Two', 'Three'].map((find) => remark('A', find))
  const review = { handoffId: '', edits: [...remarks, change('A', 'Four', 'Five'), change('A', 'Six', 'Seven')] }
  const byHand = async () =>
    (await open(review, { fromAiApp: true })).edits.flatMap(({ byHand, find }) => (byHand ? find : [])).sort()
  // “Two” and “Six” have no place at the first opening, and that is what the letter lists. With
  // only “Three.” left on the page, “One” and “Four” lose theirs as well, but the list does not
  // grow. When “Two.” comes back, it leaves the list.
  expect(await byHand()).toEqual(['Six', 'Two'])
  write({ 'Chapters/A.md': 'Three.\n' })
  expect(await byHand()).toEqual(['Six', 'Two'])
  write({ 'Chapters/A.md': 'Two.\n' })
  expect(await byHand()).toEqual(['Six'])
})

test('what an AI app corrects and moves to another page by the same call goes there, and its correction is left', async () => {
  const doctor = 'Later the doctor came, with a helmet and cold hands.'
  const { open } = await sentBook({
    'Chapters/A.md': `The old man lay on his back.\n\n${doctor}\n`,
    'Chapters/B.md': 'The kettle boiled.\n',
  })
  // One call has three edits on the same paragraph: a correction on A, the paragraph as sent on B,
  // and its cut on A. The cut has to be paired with its arrival on B, in spite of the correction
  // that stands before both.
  const { edits } = await open(
    {
      handoffId: '',
      edits: [
        change('A', doctor, 'Later the doctor came, with cold hands and a helmet.'),
        change('B', 'The kettle boiled.', `The kettle boiled.\n\n${doctor}`),
        change('A', doctor, ''),
      ],
    },
    { fromAiApp: true },
  )
  // “hands and” is only in the corrected order of words. The search thus passes over the
  // correction on A, and finds nothing on B if the correction was carried there.
  const [cut, brings] = ['A', 'B'].map((name) =>
    edits.find(({ page, replace }) => page === name && !/hands and/.test(replace)),
  )
  expect(cut?.movesTo).toEqual([brings?.id])
})

test('a remark that comes again is no second Note, whatever the author has done with the first', async () => {
  const { open, root, project } = await sentBook()
  // One list for each conversation that still has remarks without a Note.
  const due = async () => (await remarksDue(root)).map(({ edits }) => edits.map(({ page, find }) => `${page}: ${find}`))
  const edits = [remark('A'), remark('A'), remark('B')]
  const first = await open({ edits })
  expect(await due()).toEqual([['A: text', 'A: text', 'B: text']])
  // Two remarks that are alike have a Note now, and the one on B has none. The renaming after it
  // takes away the page name by which they could be recognised.
  await recordNotesMade(
    root,
    first.conversationId,
    first.edits.slice(0, 2).map(({ id }) => id),
  )
  await renamePageFile(project, 'Chapters/A.md', 'First')

  await open({ edits })
  expect(await due()).toEqual([['B: text']])
  // Adds a third remark like the first two, one on other words, one on another page, and one on B
  // with another reason.
  const more = [...edits, remark('A'), remark('A', 'text of'), remark('C'), { ...remark('B'), reason: 'Who?' }]
  const later = { edits: more, returnedAt: RETURNED + 60_000 }
  // Alike remarks are counted: two were known and the return has three, so one is new. “Who?” is a
  // question of its own, though it stands on the same words as “Why?”.
  const isNew = ['A: text', 'A: text of', 'C: text', 'B: text']
  await open(later)
  expect(await due()).toEqual([['B: text'], isNew])
  await open({ ...later, returnedAt: RETURNED + 120_000 })
  expect(await due()).toEqual([['B: text'], isNew])
  // Another editor's remarks are hers, even where each word is the same, so all three are due.
  await open({ edits, editor: 'Bea', returnedAt: RETURNED + 180_000 })
  expect((await due()).at(-1)).toHaveLength(edits.length)
})

test('a Word file’s remark is no second Note where its words have changed since, or stand on another page', async () => {
  const { open, root } = await sentBook()
  const due = async () => (await remarksDue(root)).map(({ edits }) => edits.map(({ page, find }) => `${page}: ${find}`))
  const fromWord = (edits: object[], later: number) =>
    open({ handoffId: '', editor: 'Eve (Word)', returnedAt: RETURNED + later, edits }, { fromWord: NO_CHANGES })
  await fromWord([remark('A'), remark('B', 'text of B')], 0)
  // The first return had one remark on A, so of these two one is new. “text of B” was known on
  // page B and counts as known on C as well, as only “text” is new there.
  await fromWord([remark('A', 'text of A'), remark('A'), remark('C', 'text of B'), remark('C')], 5000)
  expect(await due()).toEqual([
    ['A: text', 'B: text of B'],
    ['A: text of A', 'C: text'],
  ])
})

test('the letter lists the changes in the order of the book', async () => {
  const { open, read } = await sentBook()
  const { letterFile } = await open({ edits: [change('C'), change('A'), change('B')] })
  expect(read(letterFile).match(/\*\*[ABC]\*\*/g)).toEqual(['**A**', '**B**', '**C**'])
})

test('reviews of one moment have a letter each, which is found when one is opened again', async () => {
  const { open, read } = await sentBook()
  const reviews = [
    { edits: [change('A')] },
    { edits: [change('B')] },
    { returnedAt: RETURNED + 900, edits: [change('B')] },
    { letter: 'On the whole book.' },
    { letter: 'On its end.' },
  ]
  const letters: string[] = []
  for (const review of reviews) letters.push((await open(review)).letterFile)
  expect(new Set(letters).size).toBe(reviews.length)
  expect(read(letters[4]!)).toContain('On its end.')
  // They are opened again in the same order. Each has to find its own letter by what it holds,
  // since day, editor and version are the same for all five.
  for (const [index, review] of reviews.entries()) expect((await open(review)).letterFile).toBe(letters[index])
})

test('a highlight outlasts a later review until it is taken off', async () => {
  const { open, project, root } = await sentBook()
  // A highlight has no `replace`, so there is nothing to accept or reject. It can only be taken
  // off, which is recorded as “gone”.
  const review = { edits: [{ page: 'A', find: 'text', reason: 'Why?', mark: true }] }
  const { conversationId, edits } = await open(review)
  await open({ returnedAt: RETURNED + 5000, edits: [change('B')] })
  // The later return does not have the highlight. That is no reason to end it, as it would be for
  // a change that he no longer proposes.
  expect((await currentEditorReview(project))?.earlier).toMatchObject([{ conversationId, edits }])
  await decide(root, conversationId, { [edits[0]!.id]: 'gone' })
  expect((await currentEditorReview(project))?.earlier).toEqual([])
  expect((await open(review)).edits).toMatchObject([{ outcome: 'gone' }])
})

test('an editor’s undecided changes outlast another’s review of a later version, until he returns one too', async () => {
  const { open, project, send } = await sentBook()
  const { conversationId } = await open({ bookVersion: 1, edits: [change('A')] })
  const later = { handoffId: await send(), bookVersion: 2 }
  const earlier = async () => (await currentEditorReview(project))?.earlier?.map((review) => review.conversationId)
  const { conversationId: second } = await open({ ...later, editor: 'Bea', edits: [change('B')] })
  // Bea's return of version 2 is the current one and says nothing about Ada's changes, which stay
  // beside it.
  expect(await earlier()).toEqual([conversationId])
  // Now Ada has returned version 2 herself. This ends her own first changes, while Bea's are left
  // over.
  await open({ ...later, edits: [change('C')] })
  expect(await earlier()).toEqual([second])
  // Opened last but returned before the others, and for version 1. It joins the earlier ones and
  // does not take the place of Ada's as the current review.
  const before = { editor: 'Bea', bookVersion: 1, returnedAt: RETURNED - 5000 }
  const { conversationId: openedLast } = await open({ ...before, edits: [change('A', 'text', 'words')] })
  expect(await earlier()).toEqual([second, openedLast])
})

test('what is left to decide of a Word file outlasts the next one, which may hold another chapter', async () => {
  const { open, project } = await sentBook()
  // An empty id and the same editor for both returns. Only the version and the time tell them
  // apart.
  const fromWord = (more: object) => open({ handoffId: '', editor: 'Eve (Word)', ...more }, { fromWord: NO_CHANGES })
  const { conversationId } = await fromWord({ edits: [change('A')] })
  // `overtaken` has the ids of changes that the new return has ended. A Word file may be a part of
  // the book, so what it lacks is not withdrawn by it.
  expect((await fromWord({ bookVersion: 2, returnedAt: RETURNED + 5000, edits: [change('B')] })).overtaken).toEqual([])
  expect((await currentEditorReview(project))?.earlier).toMatchObject([{ conversationId }])
})

const WAITED = 'Nell waited on the quay.'
const cutsWaited = change('A', WAITED, '')

test.each([
  ['another page', { edits: [cutsWaited, change('B', 'It snowed.', `It snowed.\n\n${WAITED}`)] }],
  ['a new page', { edits: [cutsWaited], pages: [newPage('New', 'B', WAITED)] }],
])(
  'what has come to %s is still to be cut from its old one when the editor returns a later version',
  async (_, review) => {
    const { open, project, root, send } = await sentBook({
      'Chapters/A.md': `It rained.\n\n${WAITED}\n`,
      'Chapters/B.md': 'It snowed.\n\nHe ran.\n',
    })
    // The change from “ran” to “fled” is there for contrast: the later return words it otherwise,
    // so it is over in both cases.
    const { conversationId, edits } = await open({ ...review, edits: [...review.edits, change('B', 'ran', 'fled')] })
    const later = { handoffId: await send(), bookVersion: 2, edits: [change('B', 'ran', 'went')] }
    const left = async () => {
      const { earlier = [] } = (await currentEditorReview(project)) ?? {}
      return earlier.flatMap((old) => old.edits.flatMap(({ find, outcome }) => (outcome ? [] : find)))
    }
    // Gives the words of those first changes that the later return has ended. The ids are those of
    // the first opening.
    const ends = async (more: object) => {
      const { overtaken = [] } = await open({ ...later, ...more })
      return edits.flatMap(({ id, find }) => (overtaken.includes(id) ? find : []))
    }
    const brought = edits[0]?.movesTo ?? []
    // Only a move to an existing page is a pair of changes. The new page is made on opening, so
    // there the words have arrived without a decision. As long as she has not accepted the
    // arrival, both halves of the pair end with the later return.
    if (brought.length > 0) {
      expect(await ends({})).toEqual(edits.map(({ find }) => find))
      expect(await left()).toEqual([])
      // From here on the paragraph stands on both pages, as in the case of the new page.
      await decide(root, conversationId, { [brought[0]!]: 'accepted' })
    }
    // The cut may not end with the others. If it did, nothing would be left that takes the second
    // copy of the paragraph away.
    expect(await ends({})).toEqual(['ran'])
    expect(await left()).toEqual([WAITED])
    // Now he cuts it himself. It is offered once.
    const cut = await open({ ...later, returnedAt: RETURNED + 5000, edits: [...later.edits, cutsWaited] })
    const offered = cut.edits.flatMap(({ find, outcome }) => (outcome ? [] : find))
    // The same cut is in the old return and in the new one. It may stand in either of them, but in
    // one only.
    expect([...offered, ...(await left())].filter((find) => find === WAITED)).toHaveLength(1)
  },
)

/**
 * Comes with an id that no sending has. The edit lies over a plain change to A, so a case need
 * only name what tells of the private page.
 */
const aiReview = (edit: object, letter = 'Dear author', pages?: object[]) => ({
  handoffId: 'made up',
  pages,
  letter,
  edits: [{ ...change('A'), ...edit }],
})

test.each([
  ['a change to it', { edits: [change('Diary', 'Mine', 'Yours')] }],
  ['a change to it that was left out', { edits: [change('Diary', 'Mine', '**Mine**')] }],
  ['a change under a name that no page has', aiReview({ page: 'My diary', find: 'Mine' })],
  ['words that are quoted wrongly', aiReview({ page: 'Ideas', find: 'Tom had buried the old letters' })],
  ['its words in the letter', aiReview({}, 'As you wrote, Tom buried the letters himself.')],
  ['a short sentence of a day', aiReview({}, 'I see: he hit me.')],
  ['its words in a reason', aiReview({ reason: 'In June “Tom buried the letters.”' })],
  ['its words in new words', aiReview({ replace: 'text, and Tom buried the letters' })],
  ['a name that only it has', aiReview({ reason: 'Mark’s idea? I mark it.', mark: true })],
  ['its words in a remark', aiReview({ reason: 'Tom buried the letters', comment: true })],
  ['its words in another person', aiReview({ reason: 'You say you were never on the ice.', comment: true })],
  ['its short words in another person', aiReview({ reason: 'Is this where he hit you?', comment: true })],
  ['its name in a remark', aiReview({ reason: 'Your private page has another end.', comment: true })],
  ['its words after which a new page comes', aiReview({}, '', [newPage('B', 'How Tom buried the letters')])],
])('a letter that tells of a private page by %s is private, so it never goes to an editor', async (_, review) => {
  // Made so that each case has something to hit: a whole sentence, a very short one, a name, and
  // words in the first person that come back as “you”. On A, “Mark” is a verb at the start of a
  // sentence, so the name of the uncle is known from the diary alone.
  const own =
    'Mine\n\nTom buried the letters. His uncle Mark knew, who left a mark.\n\n2 May: He hit me. I read. I was never on the ice.'
  const files = { 'Chapters/A.md': 'text of A\n\nMark my words!', 'Journal/Diary.md': own }
  const { open, project } = await sentBook(files)
  const { letterFile, edits } = await open(review)
  // The letter goes to the folder of the diary. The Production Notes are packed for editors, and a
  // letter there would carry the private words along.
  expect(letterFile).toBe(LETTER.replace('Production Notes', 'Journal'))
  // It would become a note on a page that goes to the editor.
  expect(edits.filter(({ comment }) => comment)).toEqual([])
  expect((await open(review)).letterFile).toBe(letterFile)
  const { entries } = await gatherPack(await loadProject(project.folder))
  // Looks through the bytes of all that would be sent, and not just at the names of files, because
  // the words could also have got into another page.
  expect(entries.filter(({ data }) => /Mine|letters|Mark’s|never/.test(Buffer.from(data).toString()))).toEqual([])
})

test('the letter of an AI app that asked for private pages is private, whatever its words', async () => {
  const { open } = await sentBook({ 'Chapters/A.md': 'text of A', 'Journal/Diary.md': 'Tom drowns in May.' })
  // The letter tells what the diary says, but in other words. Comparing words cannot find that
  // out, as the first opening shows.
  const review = aiReview({ comment: true }, 'You will kill him off, so I was gentle.')
  expect((await open(review)).letterFile).toContain('Production Notes/')
  const remarks = [...review.edits, { ...change('Diary', 'Tom'), comment: true }]
  // `withPrivate` says that private pages were asked for, and that alone settles where the letter
  // goes. The remark on A is offered as something other than a remark, so that no Note with its
  // text is put into a page that others get.
  const { letterFile, edits } = await open({
    ...review,
    returnedAt: RETURNED + 60_000,
    withPrivate: true,
    edits: remarks,
  })
  expect(letterFile).toContain('Journal/')
  // Only the private page may have the remark in its file.
  expect(edits.map(({ comment }) => comment)).toEqual([undefined, true])
})

test('an AI app’s letter is a production note if all that it has of private pages is in the book', async () => {
  const words = 'Then Tom buried the letters in June.'
  // Has words with capitals that mean nothing by themselves, such as “Chapter” and “Opening”, and
  // the editor's own name. The letter below uses them too, and may not be held to be private for
  // it.
  const own = `I told Claude that Chapter Two is bad. Opening it hurts. ${words}`
  const { open, write } = await sentBook({ ...chapterFiles('A'), 'Journal/Diary.md': own })
  const harmless = '## The Opening\n\nThen it is good, but for Chapter One.\n\nClaude'
  expect((await open({ ...aiReview({}, harmless), editor: 'Claude' })).letterFile).toContain('Production Notes/')
  const review = aiReview({}, 'I read how Tom buried the letters.')
  const { letterFile } = await open(review)
  // The sentence of the diary now stands in a chapter as well, so it gives nothing away any more.
  // The letter that was written before stays in its place, and the next one with the same words is
  // a production note.
  write({ 'Chapters/A.md': `text. ${words}` })
  expect((await open(review)).letterFile).toBe(letterFile)
  expect((await open({ ...review, returnedAt: RETURNED + 60_000 })).letterFile).toContain('Production Notes/')
})

test.each(['Chapters/A_1.md', 'A_1.md', 'Chapters/A_1'])(
  'a page that is named by its file %j is found',
  async (page) => {
    const { open } = await sentBook(chapterFiles('A_1', 'B'))
    expect((await open({ handoffId: '', edits: [change(page)] })).edits).toMatchObject([{ file: 'Chapters/A_1.md' }])
  },
)

test('what was decided stays so when the editor returns the same copy again, with more changes', async () => {
  const { open, root } = await sentBook()
  const edits = [change('A'), change('B'), change('C')]
  const first = await open({ edits })
  const [accepted, rejected] = first.edits.map(({ id }) => id)
  await decide(root, first.conversationId, { [accepted!]: 'accepted', [rejected!]: 'rejected' })
  // A later return with one change more. The accepted and the rejected one are left out, and what
  // is offered is the new change on A and the undecided one on C.
  const more = { edits: [change('A', 'of A', 'by A'), ...edits], returnedAt: RETURNED + 60_000 }
  const offered = async (review: object) => (await open({ ...more, ...review })).edits.map(({ page }) => page)
  expect(await offered({})).toEqual(['A', 'C'])
  // The same changes from another editor, to whom Ada's rejection does not apply: B is offered
  // again.
  expect(await offered({ editor: 'Bea', returnedAt: RETURNED })).toEqual(['A', 'B', 'C'])
})

describe('of a copy that the editor has worked on again, only what is new is offered', () => {
  const [BADLY, WELL] = ['He ran the last ferry badly.', 'He ran the last ferry well.']
  // `SHORE` below begins with `LAY`, so a copy can cut the first sentence of that paragraph and
  // keep the second.
  const [SNOW, LAY] = ['Snow fell on the road.', 'The boats lay on the sand.']
  const SHORE = `${LAY} Nobody came.`
  const KIND = 'He was kind so long as he met a certain meekness in his wife.'
  const FILES = {
    'Chapters/A.md': `${BADLY}\n\nIt rained all night.\n\nNell waited.\n`,
    'Chapters/B.md': 'The dawn came late.\n\nShe slept on.\n',
    'Chapters/C.md': `${SNOW}\n\n${SHORE}\n\n${KIND}\n`,
  }
  // A new paragraph is written as a change of the one above it, whose words stand again at the
  // start of the replacement.
  const below = (page: string, find: string, added: string) => change(page, find, `${find}\n\n${added}`)
  const cut = (page: string, find: string) => change(page, find, '')
  // Minutes after the first return, which makes it a later one of the same editor and sending.
  const again = (minutes: number) => ({ returnedAt: RETURNED + minutes * 60_000 })
  // Only what has no outcome, as page, find and replace. The slice takes off “Chapters/”, nine
  // characters, and “.md”, three.
  const toDecide = ({ edits }: { edits: SuggestedEdit[] }) =>
    edits.flatMap(({ file, find, replace, outcome }) => (outcome ? [] : [[file?.slice(9, -3), find, replace]]))

  test('a paragraph that he has put back elsewhere moves there, and a word that he has cut from it stays away when he goes on', async () => {
    const sent = ['Nell waited.', 'Tom ran the last old ferry to the island.', 'It rained all night.']
    const { open, root, write } = await sentBook({ 'Chapters/A.md': sent.join('\n\n') })
    const gone = cut('A', sent[1]!)
    const first = await open({ edits: [gone] })
    await decide(root, first.conversationId, { [first.edits[0]!.id]: 'rejected' })
    // His copy is always compared with what was sent. The cut of the old line therefore comes with
    // each return, and the line that he has put back looks new.
    const put = (line: string) => ({ edits: [gone, below('A', sent[2]!, line)] })
    const [shorter, last] = ['Tom ran the ferry to the island.', 'Tom took the ferry to the island.']
    const second = await open({ ...again(1), ...put(shorter) })
    // She had refused the cut. It is offered again because it is now half of a move, together with
    // the paragraph in its new place.
    expect(toDecide(second)).toEqual([
      ['A', sent[1], ''],
      ['A', sent[2], `${sent[2]}\n\n${shorter}`],
    ])
    const outcomes = second.edits.map(({ id }) => [id, 'accepted'])
    await decide(root, second.conversationId, Object.fromEntries(outcomes))
    write({ 'Chapters/A.md': [sent[0], sent[2], shorter].join('\n\n') })
    // She has “Tom ran the ferry” on her page, without “last old”. Against the sent text the
    // return again has a cut and a new line, but for her only “ran” becomes “took”.
    expect(toDecide(await open({ ...again(2), ...put(last) }))).toEqual([['A', shorter, last]])
  })

  test('a sentence that he moves goes in her words where she has rejected his, and takes no change beside it along', async () => {
    const [lamp, his] = ['The lamp in the hall was lit.', 'Not a single soul had lit the lamp.']
    const { open, root } = await sentBook({ 'Chapters/A.md': `Tom slept. ${lamp}\n\nIt rained.\n\nNell waited.\n` })
    const first = [change('A', `Tom slept. ${lamp}`, `Tom slept. ${his}`), change('A', 'Nell waited.', 'Nell sat up.')]
    const { edits, conversationId } = await open({ edits: first })
    await decide(root, conversationId, { [edits[0]!.id]: 'rejected' })
    // He moves his own version of the sentence, the one she refused, behind a sentence that he had
    // changed as well. What arrives has to be her `lamp`, and “Nell sat up.” is the change that
    // she has not yet decided.
    const moved = [change('A', `Tom slept. ${lamp}`, 'Tom slept.'), change('A', 'Nell waited.', `Nell sat up. ${his}`)]
    const opened = await open({ ...again(1), edits: moved })
    expect([toDecide(opened), opened.lost]).toEqual([
      [
        ['A', `Tom slept. ${lamp}`, 'Tom slept.'],
        ['A', 'Nell waited.', `Nell sat up. ${lamp}`],
      ],
      [],
    ])
  })

  test('the letter has all of it, also where a rejected change leaves a place only for a part', async () => {
    const sent = 'Snow fell on the road. Tom slept.'
    const { open, root, read } = await sentBook({ 'Chapters/A.md': sent })
    const first = await open({ edits: [change('A', sent, 'Snow lay on the road. Tom slept.')] })
    await decide(root, first.conversationId, { [first.edits[0]!.id]: 'rejected' })
    // She has refused another word in the place of “fell”, and now he wants “melted” there. The
    // letter tells all that he returned, whether or not there is a place for it.
    const { letterFile } = await open({
      ...again(1),
      edits: [change('A', sent, 'Snow melted on the road. Tom woke.')],
    })
    expect(read(letterFile)).toContain('melted')
  })

  test('verse leaves a page that its editor has joined to another since, and removed', async () => {
    const { open, root } = await sentBook({
      'Chapters/A.md': 'Go down,\\\nmy dear.\n\nIt rained.\n',
      'Chapters/B.md': 'She slept on.\n',
    })
    const first = await open({
      edits: [change('A', 'It rained.', 'It snowed.'), change('B', 'She slept on.', 'She woke.')],
    })
    const outcomes = Object.fromEntries(first.edits.map(({ id }) => [id, 'accepted']))
    await decide(root, first.conversationId, outcomes)
    // In the words of an edit the line break of a verse is a single character, while on B he has
    // the two lines with a space between them. The cut has to be offered although the two are not
    // the same string.
    const song = 'Go down,\ufffcmy dear.'
    const joined = change('B', 'She slept on.', 'She woke.\n\nGo down, my dear.')
    const notPlaceable = ['Your editor put words of the page “A” on other pages and removed it.']
    const opened = await open({ ...again(1), edits: [cut('A', song), joined], notPlaceable })
    expect(toDecide(opened)).toContainEqual(['A', song, ''])
  })

  test.each<[string, EditOutcome?]>([['left to decide'], ['accepted', 'accepted'], ['rejected', 'rejected']])(
    'a paragraph whose correction was %s leaves a page that its editor has joined to another since, and corrected more there',
    async (_, outcome) => {
      const { open, write, root } = await sentBook(FILES)
      const correction = change('A', BADLY, WELL)
      const first = await open({ edits: [correction] })
      // His cut names the sent sentence in each case. If she has accepted the correction, her page
      // has another one, and the cut must find that.
      const own = outcome === 'accepted' ? WELL : BADLY
      write({ 'Chapters/A.md': FILES['Chapters/A.md'].replace(BADLY, own) })
      if (outcome) await decide(root, first.conversationId, { [first.edits[0]!.id]: outcome })
      const others = ['It rained all night.', 'Nell waited.']
      // A third wording, with “only” for “last”. It is neither the sent one nor the one that was
      // offered before, and still the same paragraph.
      const joined = [WELL.replace('last', 'only'), ...others].join('\n\n')
      const opened = await open({
        ...again(1),
        edits: [...[BADLY, ...others].map((line) => cut('A', line)), below('B', 'She slept on.', joined)],
        notPlaceable: ['Your editor put words of the page “A” on other pages and removed it.'],
      })
      const onPage = opened.edits.filter(({ file, outcome }) => file === 'Chapters/A.md' && !outcome)
      expect(made([own, ...others], onPage)).toEqual([])
    },
  )

  test('a paragraph that the author has accepted on a page leaves it where that is joined to another, though it was still to leave its first', async () => {
    const [rain, dust] = ['It rained all night.', 'Dust covered the old ladder.']
    const pages = { 'Chapters/A.md': `${rain}\n`, 'Chapters/B.md': 'She slept on.\n', 'Chapters/C.md': `${dust}\n` }
    const { open, write, root } = await sentBook(pages)
    const first = await open({ edits: [below('A', rain, dust), cut('C', dust)] })
    // She takes the paragraph on A but does not decide its cut on C, so it stands on two pages
    // now.
    await decide(root, first.conversationId, { [first.edits[0]!.id]: 'accepted' })
    write({ 'Chapters/A.md': `${rain}\n\n${dust}\n` })
    const opened = await open({
      ...again(1),
      edits: [below('B', 'She slept on.', `${rain}\n\n${dust}`), cut('A', rain), cut('C', dust)],
      notPlaceable: ['Your editor put words of the page “A” on other pages and removed it.'],
    })
    const onPage = opened.edits.filter(({ file, outcome }) => file === 'Chapters/A.md' && !outcome)
    // He cuts the rain on A and the dust on C, and no edit of his takes the dust off A. It has to
    // be cut there nevertheless, since A is joined to B and the paragraph has gone along.
    expect(made([rain, dust], onPage)).toEqual([])
  })

  test('a page that its editor has removed keeps the refrain that he has also given to a song of his own', async () => {
    const refrain = 'And home the weary sailors go.'
    const { open } = await sentBook({ 'Chapters/A.md': `${refrain}\n\nThe boats lie on the sand.\n` })
    const notPlaceable = ['Your editor removed or renamed the page “A”.']
    // The refrain stands on the sent page and in his new song. In both returns the page is
    // reported as removed, which could be read as a move of the refrain to the song. No cut of it
    // may come of that, and only the line he has changed is offered.
    const song = (line: string) => ({ notPlaceable, pages: [newPage('Song', 'A', `${refrain}\n\n${line}`)] })
    await open(song('The sun is on the hill.'))
    const opened = await open({ ...again(1), ...song('The sun is on the mill.') })
    expect(toDecide(opened)).toEqual([['Song', 'The sun is on the hill.', 'The sun is on the mill.']])
  })

  test('a sentence goes to a new page, though one like it has come with an earlier return', async () => {
    const { open } = await sentBook(FILES)
    // Has “it rained”, “all” and “night” in a longer sentence. That is enough to look alike, and
    // the cut still has to name the page on which the sentence really stands.
    const song = newPage('Song', 'A', 'Nobody waited. So it rained on all of the night boats.')
    await open({ pages: [song] })
    const pages = [song, newPage('New', 'A', 'It rained all night.')]
    const { edits } = await open({ ...again(1), edits: [cut('A', 'It rained all night.')], pages })
    expect(edits.map(({ outcome, standsOn }) => [outcome, standsOn])).toEqual([[undefined, 'New']])
  })

  test('a paragraph that he has moved on from a page is cut there once, though its first page is gone', async () => {
    const { open, root, write } = await sentBook(FILES)
    const cuts = [cut('B', 'The dawn came late.'), cut('B', 'She slept on.')]
    const both = cuts.map(({ find }) => find).join('\n\n')
    const first = await open({ edits: [...cuts, below('A', 'Nell waited.', both)] })
    // She accepts only the arrival on A, and then removes B altogether. The cuts on B have nothing
    // to do after that.
    await decide(root, first.conversationId, { [first.edits.at(-1)!.id]: 'accepted' })
    write({ 'Chapters/A.md': `${FILES['Chapters/A.md']}\n${both}\n` })
    rmSync(join(root, 'Chapters/B.md'))
    const opened = await open({ ...again(1), edits: [...cuts, below('C', 'Snow fell on the road.', both)] })
    // His return knows the two paragraphs on B and on C, and not on A, where she has them. Each
    // needs one cut there, paired with one arrival on C.
    const onA = opened.edits.filter(({ file, outcome }) => file === 'Chapters/A.md' && !outcome)
    expect(onA.map(({ find, movesTo }) => [find, movesTo?.length])).toEqual(cuts.map(({ find }) => [find, 1]))
  })

  test('a correction of what was accepted follows its paragraph to the page where the author has put it', async () => {
    const { open, root, write } = await sentBook(FILES)
    const { edits, conversationId } = await open({ edits: [change('A', BADLY, WELL)] })
    await decide(root, conversationId, { [edits[0]!.id]: 'accepted' })
    write({ 'Chapters/A.md': 'Nell waited.\n', 'Chapters/Split.md': `${WELL}\n\nIt rained all night.\n` })
    const slowly = WELL.replace('well', 'slowly')
    // His change still starts from “badly”, which she has not had since she accepted “well”. It
    // must start from “well”, on the page to which she has moved the sentence.
    const opened = await open({ ...again(1), edits: [change('A', BADLY, slowly)] })
    expect(toDecide(opened)).toEqual([['Split', WELL, slowly]])
  })

  test('what he has moved and corrected since keeps what the author had written beside it', async () => {
    const { open, root, write } = await sentBook(FILES)
    const rained = 'It rained all night.'
    const moved = [change('A', BADLY, `${rained}\n\n${BADLY}`), change('A', `${BADLY}\n\n${rained}`, BADLY)]
    write({ 'Chapters/A.md': FILES['Chapters/A.md'].replace('rained', 'snowed') })
    const { edits, conversationId } = await open({ edits: moved })
    await decide(root, conversationId, Object.fromEntries(edits.map(({ id }) => [id, 'accepted'])))
    write({ 'Chapters/A.md': `It snowed all night.\n\n${BADLY}\n\nNell waited.\n` })
    // Against the sent page this is a cut of the first paragraph and a new one below the rain. On
    // her page that order is there already, so only “badly” to “well” is left, and her “snowed”
    // may not be offered back.
    const more = [cut('A', BADLY), change('A', rained, `${rained}\n\n${WELL}`)]
    expect(toDecide(await open({ ...again(1), edits: more }))).toEqual([['A', BADLY, WELL]])
  })

  test.each([
    ['corrected', 'It snowed all night.'],
    ['followed by another', 'It rained all night.\n\nTom ran.'],
  ])('a paragraph whose move she refused is %s where she has it, and not cut there', async (_, words) => {
    const { open, root, write } = await sentBook(FILES)
    const gone = cut('A', 'It rained all night.')
    const { edits, conversationId } = await open({ edits: [gone, below('B', 'She slept on.', gone.find)] })
    await decide(root, conversationId, { [edits[0]!.id]: 'gone', [edits[1]!.id]: 'rejected' })
    // He still has the paragraph on B, in new words, and still cuts it from A. As she has kept it
    // on A, the two become one change there.
    const more = { edits: [gone, below('B', 'She slept on.', words)] }
    const opened = await open({ ...again(1), ...more })
    expect(toDecide(opened)).toEqual([['A', gone.find, words]])
    await decide(root, opened.conversationId, { [opened.edits.at(-1)!.id]: 'accepted' })
    write({ 'Chapters/A.md': FILES['Chapters/A.md'].replace(gone.find, words) })
    // The same copy with its time moved on. Its cut and its new paragraph now agree with what she
    // has accepted, so nothing may be left of them.
    expect(toDecide(await open({ ...again(2), ...more }))).toEqual([])
  })

  // Hides the shorter `RAIN` of the outer scope. This one is a whole paragraph of A in `FILES`.
  const RAIN = 'It rained all night.'
  test('the cut of a paragraph that has gone to another page', async () => {
    const { open, root, write } = await sentBook(FILES)
    const gone = cut('A', RAIN)
    const { edits, conversationId } = await open({ edits: [gone, below('B', 'She slept on.', RAIN)] })
    await decide(root, conversationId, Object.fromEntries(edits.map(({ id }) => [id, 'accepted'])))
    write({
      'Chapters/A.md': FILES['Chapters/A.md'].replace(`${RAIN}\n\n`, ''),
      'Chapters/B.md': `${FILES['Chapters/B.md']}\n${RAIN}\n`,
    })
    // The copy now has the cut without the arrival on B. He wants the paragraph gone from the
    // book, so it is cut where it stands since the move.
    expect(toDecide(await open({ ...again(1), edits: [gone] }))).toEqual([['B', RAIN, '']])
  })

  test('a correction on a new page that she has joined to another since', async () => {
    const { open, root, write } = await sentBook(FILES)
    const added = (text: string) => ({ edits: [], pages: [newPage('New', 'C', `Tom ran home.\n\n${text}`)] })
    await open(added('It was late.'))
    // She keeps the paragraphs of the new page at the end of C and deletes its file. The page in
    // the later return may not bring it back, and its one changed word is offered on C.
    rmSync(join(root, 'Chapters/New.md'))
    write({ 'Chapters/C.md': `${FILES['Chapters/C.md']}\nTom ran home.\n\nIt was late.\n` })
    const opened = await open({ ...again(1), ...added('It was very late.') })
    expect([opened.added, toDecide(opened)]).toEqual([0, [['C', 'It was late.', 'It was very late.']]])
  })

  test('an earlier return that is opened after a later one has nothing to decide, and brings no page back', async () => {
    const { open, root } = await sentBook(FILES)
    const same = change('B', 'She slept on.', 'She woke.')
    const pages = [newPage('X', 'B'), newPage('Y', 'B')]
    // The later of the two returns is opened first. Then she removes one of its pages and renames
    // the other, so neither X nor Y is there by name.
    const later = await open({ ...again(1), pages, edits: [below('A', 'Nell waited.', 'Tom slept on.'), same] })
    rmSync(join(root, 'Chapters/X.md'))
    await renamePageFile(later.project, 'Chapters/Y.md', 'Hers')
    const first = { pages, edits: [below('A', 'Nell waited.', 'Tom slept.'), same] }
    // Opened twice, because the second opening finds what the first has stored and must come to
    // the same end.
    for (const { edits, project } of [await open(first), await open(first)]) {
      expect(edits.map(({ outcome }) => outcome)).toEqual(['gone', 'gone'])
      expect(pageNames(project)).toEqual(['A', 'B', 'Hers', 'C'])
    }
    expect(toDecide(later)).toHaveLength(2)
  })

  test('what he has worded otherwise in a later return is settled where the earlier one is opened after it', async () => {
    const { open, read } = await sentBook(FILES)
    // He had “slowly” at last, so the “well” of his earlier return is out of date before it is
    // opened. Its letter has that one heading and no list of changes on pages.
    await open({ ...again(1), edits: [change('A', 'badly', 'slowly'), change('B', 'dawn', 'night')] })
    const { letterFile } = await open({ edits: [change('A', 'badly', 'well')] })
    expect(read(letterFile).match(/## .*/g)).toEqual(['## Changes that are settled already'])
  })

  const [RAINED, WAITED] = ['It rained all night.', 'Nell waited for the boat.']
  // Each step is a copy of the page as he returns it, with what she decides about it. He cuts
  // first the boats, then the rest of that paragraph, then Nell, and the edits grow out of the
  // same sent page each time.
  test.each<[string, [string[], EditOutcome][]]>([
    [
      'cuts that she has refused one after the other',
      [
        [[RAINED, WAITED, KIND, 'Nobody came.'], 'rejected'],
        [[RAINED, WAITED, KIND], 'rejected'],
        [[RAINED, KIND], 'rejected'],
      ],
    ],
  ])('nothing of %s, when he returns the same copy again', async (_, returns) => {
    const sent = [RAINED, WAITED, KIND, SHORE]
    const { open, root, write } = await sentBook({ 'Chapters/A.md': sent.join('\n\n') })
    const asPage = (lines: string[]) => lines.map((text) => ({ text }))
    // The edits are made by comparing the copies, as for a returned book, so their form is not
    // chosen by the test. A cut of two neighbours, for instance, need not be two edits.
    const copy = (lines: string[]) => ({ edits: pageEditsFromCopy('A', asPage(sent), asPage(lines)).edits })
    let hers = sent
    for (const [index, [lines, outcome]] of returns.entries()) {
      const opened = await open({ ...again(index), ...copy(lines) })
      const offered = opened.edits.filter(isUndecided)
      // Without this, a return that offers nothing would leave nothing to refuse, and the last
      // check would hold for the wrong reason.
      expect(offered).not.toEqual([])
      await decide(root, opened.conversationId, Object.fromEntries(offered.map(({ id }) => [id, outcome])))
      if (outcome === 'accepted') hers = made(hers, offered)
      write({ 'Chapters/A.md': hers.join('\n\n') })
    }
    expect(toDecide(await open({ ...again(returns.length), ...copy(returns.at(-1)![0]) }))).toEqual([])
  })

  test('a page that came with an earlier return gets changes, also under a new name, and comes no second time', async () => {
    const { open, root, read } = await sentBook(FILES)
    await open({ pages: ['X', 'Y', 'Z'].map((name) => newPage(name, 'B', `# ${name}\n\nNell waited for ${name}.`)) })
    rmSync(join(root, 'Chapters/Z.md'))
    // In his copy, X is called New and has a paragraph from B, Y is missing, and Z is as before.
    // She has deleted Z, so it may not come again.
    const more = {
      ...again(1),
      edits: [cut('B', 'She slept on.')],
      pages: [
        newPage('New', 'B', '# X\n\nNell waited for X.\n\nShe slept on.'),
        newPage('Z', 'B', '# Z\n\nNell waited for Z.'),
      ],
    }
    const opened = await open(more)
    // X has become New and kept its place behind Y. Y is still there, for the removal of a page is
    // left to her and told in `byHand`.
    expect(pageNames(opened.project)).toEqual(['A', 'B', 'Y', 'New', 'C'])
    const offered = [
      ['B', 'She slept on.', ''],
      ['New', 'Nell waited for X.', 'Nell waited for X.\n\nShe slept on.'],
    ]
    expect(toDecide(opened)).toEqual(offered)
    expect(opened.edits[0]?.movesTo).toEqual([opened.edits[1]?.id])
    expect(opened.byHand).toEqual([expect.stringContaining('removed the page “Y”')])
    expect(read(opened.letterFile)).not.toContain('one of that name')
    // With her own name for the page, only the page name of the second change may differ.
    await renamePageFile(opened.project, 'Chapters/New.md', 'Hers')
    expect(toDecide(await open(more))).toEqual([offered[0], ['Hers', ...offered[1]!.slice(1)]])
  })
})

test('what was accepted or rejected stays so when the review is opened again, and counts once', async () => {
  const { open, root, project } = await sentBook()
  const review = { handoffId: '', edits: [change('A'), change('B'), change('B'), change('C')] }
  const { edits, conversationId } = await open(review)
  // The two changes to B are the same in every word. Only their ids and their order tell them
  // apart, and just the first is rejected.
  const [accepted, rejected, , gone] = edits.map(({ id }) => id) as [string, string, string, string]
  await decide(root, conversationId, { [accepted]: 'accepted', [rejected]: 'rejected', [gone]: 'gone' })
  const again = await open(review)
  // The outcome “gone” does not last where the words are on the page after all: C still has its
  // text, so its change is open again.
  expect(again.edits.map(({ outcome }) => outcome)).toEqual(['accepted', 'rejected', undefined, undefined])
  await decide(root, again.conversationId, { [again.edits[2]!.id]: 'rejected' })
  // The accepted change brings one word, “fine”. It is recorded in one opening and found again in
  // the next, and may be counted once.
  expect((await disclosureOf(project)).generated).toBe(1)
  const outcomes = (await open(review)).edits.map(({ outcome }) => outcome)
  expect(outcomes).toEqual(['accepted', 'rejected', 'rejected', undefined])
})

test('opened again, a review has a change where the author has taken its words, and knows by then that she decided it', async () => {
  const { open, root, project, write } = await sentBook({
    'Chapters/A.md': 'It rained.\n\nTom ran to the mill.\n',
    'Chapters/B.md': 'He nodded.\n',
  })
  const review = { edits: [change('A', 'Tom ran to the mill.', 'Tom fled to the mill.')] }
  // Opened twice before she moves the sentence, so that the change is stored with its old page in
  // more than one place.
  await open(review)
  const { conversationId, edits } = await open(review)
  write({ 'Chapters/A.md': 'It rained.\n', 'Chapters/B.md': 'He nodded.\n\nTom often ran to the mill.\n' })
  await recordFiles(root, conversationId, { [edits[0]!.id]: 'Chapters/B.md' })
  const again = await open(review)
  await decide(root, again.conversationId, { [again.edits[0]!.id]: 'rejected' })
  // She decides it in the last opening, on B. None of the openings before it may come up as a
  // review with something left to decide, though they knew the change on another page.
  expect([again.edits[0]?.file, (await currentEditorReview(project))?.earlier]).toEqual(['Chapters/B.md', []])
})

test('what a later return has instead is over, though its words have gone to another page since', async () => {
  const { open, root, project } = await sentBook()
  const review = { edits: [change('A')] }
  await open(review)
  const { conversationId, edits } = await open({ ...review, returnedAt: RETURNED + 5000 })
  // The two returns have the same change, but the one of the later return is now on B. It is still
  // the successor of the first, which is therefore over.
  await recordFiles(root, conversationId, { [edits[0]!.id]: 'Chapters/B.md' })
  expect((await currentEditorReview(project))?.earlier).toEqual([])
})

test('what the author decides in a copy of her book is left to decide in the book itself', async () => {
  const { open, root } = await sentBook()
  const { conversationId, edits } = await open({ edits: [change('A')] })
  const copy = `${root} - Copy`
  // Both folders have the conversation with the same id, so only the folder tells whose decision
  // it was. One change is left in the book, none in the copy.
  cpSync(root, copy, { recursive: true })
  await decide(copy, conversationId, { [edits[0]!.id]: 'accepted' })
  const left = await Promise.all([root, copy].map(undecidedChanges))
  expect(left.map(({ length }) => length)).toEqual([1, 0])
})

test('a change that a second editor has too is decided for both of them', async () => {
  const { open, root } = await sentBook()
  const hughs = { edits: [change('A')] }
  await open(hughs)
  // Both editors have the same words for the same place. She decides Eve's, and the other return,
  // opened again, has nothing to offer.
  const { edits, conversationId } = await open({ ...hughs, editor: 'Eve', returnedAt: RETURNED + 1 })
  await decide(root, conversationId, { [edits[0]!.id]: 'rejected' })
  expect((await open(hughs)).edits).toEqual([])
})

test('opened again, a review brings back no new page that the author has renamed, rewritten or removed', async () => {
  const { open, project, root, write } = await sentBook()
  const review = { pages: ['X', 'Y', 'Z'].map((name) => newPage(name, 'B')) }
  await open(review)
  await renamePageFile(project, 'Chapters/X.md', 'Hers')
  rmSync(join(root, 'Chapters/Z.md'))
  // Another has its name for a while.
  await renamePageFile(project, 'Chapters/Y.md', 'Z')
  await renamePageFile(project, 'Chapters/Z.md', 'Own')
  write({ 'Chapters/Own.md': 'She slept.' })
  for (const _ of ['again', 'once more'])
    expect(pageNames((await open(review)).project)).toEqual(['A', 'B', 'Own', 'Hers', 'C'])
  // A later return has a page behind X, which she calls Hers. The new one has to come behind Hers.
  const next = { returnedAt: RETURNED + 60_000, pages: [...review.pages, newPage('W', 'X')] }
  expect(pageNames((await open(next)).project)).toEqual(['A', 'B', 'Own', 'Hers', 'W', 'C'])
})

test('opened again, a cut is no move to a page that had the paragraph before, and where it was only joined to another', async () => {
  // The second form is one paragraph. The sentence of A thus stood on B from the start, and
  // joining it there makes B look as if it had just come.
  const [apart, joined] = [`${SLEPT}\n\n${NOON}`, `${SLEPT} ${NOON}`]
  const { open, root, write } = await sentBook({ 'Chapters/A.md': NOON, 'Chapters/B.md': apart })
  const review = { edits: [change('A', NOON, ''), change('B', apart, joined)] }
  const { edits, conversationId } = await open(review)
  await decide(root, conversationId, { [edits[1]!.id]: 'accepted' })
  write({ 'Chapters/B.md': joined })
  const [cut] = (await open(review)).edits
  // With neither an outcome nor a page on which its words stand, it is a plain cut that she still
  // has to decide.
  expect([cut?.outcome, cut?.standsOn]).toEqual([undefined, undefined])
})

test('a newer text ends the changes of an AI app, and none of their words counts as accepted', async () => {
  const { open, root, project } = await sentBook()
  await open({ handoffId: '', edits: [change('A')] })
  await endChanges(root)
  expect([await undecidedChanges(root), (await disclosureOf(project)).generated]).toEqual([[], 0])
})

test('a review that an earlier version of the application has stored is known when it is opened again', async () => {
  const { open, root, read, write } = await sentBook()
  const review = { letter: 'Well done.', edits: [change('A'), change('B')] }
  const { conversationId, edits, letterFile } = await open(review)
  await decide(root, conversationId, { [edits[0]!.id]: 'accepted' })
  const file = `.kvlettrow/assistant/${conversationId}.json`
  const stored = JSON.parse(read(file))
  // The stored conversation has to be recognised without its key, by the rest of what it holds. If
  // it were not, there would be a second letter, and the accepted change to A would be offered
  // once more.
  delete stored.fromEditor.key
  write({ [file]: JSON.stringify(stored) })
  const again = await open(review)
  expect([again.letterFile, again.edits.map(({ page }) => page)]).toEqual([letterFile, ['B']])
})

describe('trust', () => {
  const denied = async () => false
  // The last two values say whether the return may rename and add pages, and how many accepted
  // words count as made by an AI. A server that gives null or fails does not stop an answer to a
  // known sending, while a plain false does.
  test.each<[string, object, ReviewArrival, boolean, number]>([
    ['an answer to a sending', {}, { vouch: async () => null }, true, 0],
    ['one while the server fails', {}, { vouch: () => Promise.reject(new Error('offline')) }, true, 0],
    ['one that the server denies', {}, { vouch: denied }, false, 1],
    ['the same, picked by hand', {}, { vouch: denied, pickedByHand: true }, false, 0],
    ['an unknown id, picked by hand', { handoffId: crypto.randomUUID() }, { pickedByHand: true }, false, 1],
    ['a version never sent', { bookVersion: 2 }, {}, false, 1],
  ])('%s', async (_, review, arrival, changesPages, aiWords) => {
    const { open, read, root } = await sentBook()
    const parts = { edits: [change('Z')], renamed: [rename('A', 'Z')], pages: [newPage('X', 'C', 'one\n\ntwo')] }
    const { project, edits, conversationId, letterFile } = await open({ ...parts, ...review }, arrival)
    expect(pageNames(project)).toEqual(changesPages ? ['Z', 'B', 'C', 'X'] : ['A', 'B', 'C'])
    // His edit calls the page Z. Where the rename is not made, it has to be found under A, so the
    // check takes the first chapter's file in either case.
    expect(edits[0]?.file).toBe(project.chapters[0]?.file)
    // If the new page is not made, its text goes into the letter as a quotation, in which the
    // blank line between two paragraphs needs a mark as well.
    expect(read(letterFile).endsWith('### X, after “C”\n\n> one\n>\n> two\n')).toBe(!changesPages)
    await decide(root, conversationId, { [edits[0]!.id]: 'accepted' })
    expect((await disclosureOf(project)).generated).toBe(aiWords)
  })
})

describe('pages that the author renamed meanwhile', () => {
  test('keep their edits, their place and their names, also through later renames', async () => {
    const { open, project, root } = await sentBook()
    rmSync(join(root, 'Chapters/C.md'))
    // Both at once, because B has to be free before A can take its name.
    await renamePageFiles(project, [
      { file: 'Chapters/A.md', to: 'B' },
      { file: 'Chapters/B.md', to: 'C' },
    ])
    const opened = await open({
      edits: [change('A'), change('Bee'), change('C')],
      renamed: [rename('B', 'Bee')],
      pages: [newPage('X', 'A')],
      structure: { order: ['Bee', 'A', 'X', 'C'] },
    })
    // His A is her B, and his Bee is the page that he had as B and she calls C. His C is the
    // deleted one: it has no file, though a page of that name exists again.
    expect(opened.edits.map(({ file }) => file)).toEqual(['Chapters/B.md', 'Chapters/C.md', ''])
    expect(pageNames(opened.project)).toEqual(['B', 'X', 'C'])
    // She has given that page another name herself, so his rename is told and not made.
    expect(opened.byHand).toEqual([expect.stringContaining('renamed “B” to “Bee”')])
    expect(opened.structure?.order).toEqual(['Chapters/C.md', 'Chapters/B.md', 'Chapters/X.md'])

    // The review is read from the book again after these renames, and the files of its edits and
    // of its letter have to follow.
    await renamePageFile(project, 'Chapters/B.md', 'Last')
    await renamePageFile(project, LETTER, 'Letter')
    const current = await currentEditorReview(project)
    expect([current?.edits[0]?.file, current?.letterFile]).toEqual(['Chapters/Last.md', 'Production Notes/Letter.md'])
  })

  test('go by their words for a review of an earlier version, and by name for one of none', async () => {
    const { open, project, send } = await sentBook()
    await send()
    await renamePageFile(project, 'Chapters/A.md', 'Z')
    const edits = [change('z'), change('A', 'lost'), change('A')]
    const filesOf = async (review: object) => (await open({ ...review, edits })).edits.map(({ file }) => file)
    // For an earlier version, two of the three edits have “text”, which stands on Z, and “lost” is
    // on no page. Without a sending only the name counts: “z” finds Z in spite of its small
    // letter, and A is not there.
    expect(await filesOf({})).toEqual(['Chapters/Z.md', 'Chapters/Z.md', ''])
    expect(await filesOf({ handoffId: '', returnedAt: RETURNED + 5000 })).toEqual(['Chapters/Z.md', '', ''])
  })

  test('have their paragraphs moved by a review of an earlier version, too', async () => {
    const { open, project, send } = await sentBook({ 'Chapters/A.md': [SLEPT, NOON, WIND].join('\n\n') })
    await send()
    await renamePageFile(project, 'Chapters/A.md', 'Z')
    // The paragraph moves up within its page. Both halves have to find the page by their words, as
    // the copy that he worked on is not the last one sent and calls it A.
    const moved = [change('A', SLEPT, `${SLEPT}\n\n${WIND}`), change('A', `${NOON}\n\n${WIND}`, NOON)]
    expect((await open({ edits: moved })).edits).toMatchObject(
      moved.map((edit) => ({ ...edit, file: 'Chapters/Z.md' })),
    )
  })
})

test('of two pages with one name, an edit goes where its words stand, and that page is kept in History', async () => {
  const { open, root } = await sentBook({ 'Chapters/Map.md': 'North.', 'Production Notes/Map.md': 'It’s *south*.' })
  // His words have a straight apostrophe and no italics, and the page has both a curly one and
  // marks. It still has to be found there, and not on the chapter of the same name.
  const { edits } = await open({ edits: [change('Map', "It's south.")] }, { bold: true })
  expect(edits[0]?.file).toBe('Production Notes/Map.md')
  expect(await historyOf(root, 'Production Notes/Map.md')).toEqual(['It’s *south*.'])
})

test('only a confirmed review marks a translation’s pages as checked, under their names now', async () => {
  const of = { language: 'de', folder: '/books/Original' }
  const link = JSON.stringify({ version: 1, language: 'en', of, pages: { 'Chapters/A.md': 'Chapters/A.md' } })
  const { open, project } = await sentBook({ ...chapterFiles('A'), '.kvlettrow/translation.json': link })
  const checked = [{ page: 'Chapters/A.md' }]
  // Answers no sending, so what it says about checked pages is passed over.
  expect((await open({ checked, handoffId: '' })).project.translation?.checked).toBeUndefined()
  await renamePageFile(project, 'Chapters/A.md', 'Z')
  expect((await open({ checked })).project.translation?.checked).toEqual(['Chapters/Z.md'])
})

test('a rename by the editor does not hide that the author changed the page', async () => {
  const { open, write, changed } = await sentBook()
  // A has her own new text, and B is only renamed by him. Just the first may be listed, with the
  // old name before the new one.
  write({ 'Chapters/A.md': 'rewritten' })
  await open({ renamed: [rename('A', 'Y'), rename('B', 'Z')] })
  expect(await changed()).toEqual(['A → Y'])
})

describe('a new page', () => {
  test('whose name another page of the copy has comes under a free one, unless a rename frees the name', async () => {
    const { open, read } = await sentBook()
    // “a” and “A” would be one file where the file system ignores case, so the new page is
    // numbered. C can be used, because the old C becomes D in the same return. Both come behind B,
    // the last of the list first.
    const opened = await open({ renamed: [rename('C', 'D')], pages: [newPage('a', 'B'), newPage('C', 'B')] })
    expect(pageNames(opened.project)).toEqual(['A', 'B', 'C', 'a 2', 'D'])
    expect([read('Chapters/A.md'), read('Chapters/a 2.md')]).toEqual(['text of A', 'words of a'])
  })

  test('whose name the author has given to a page of her own is offered there, also once the review is confirmed', async () => {
    const { open, write } = await sentBook()
    const review = { pages: [newPage('X', 'A'), newPage('Y', 'A')] }
    // The server does not vouch for it, so no page is made. She then writes a page with the name
    // that one of them would have had.
    expect((await open(review, { vouch: async () => false })).edits).toEqual([])
    write({ 'Chapters/Y.md': 'She slept.' })
    const { project, edits } = await open(review)
    expect(pageNames(project)).toEqual(['A', 'X', 'B', 'C', 'Y'])
    // Sorted, since it is left open on which side of her sentence the new words come.
    expect(made(['She slept.'], edits).toSorted()).toEqual(['She slept.', 'words of Y'])
  })

  test('with the words of one that the author has made renames that, and she is told', async () => {
    const { open, read, write } = await sentBook()
    write({ 'Chapters/Own.md': 'words of Twin' })
    const opened = await open({
      edits: [change('Own', 'words', 'fine words')],
      pages: [newPage('Twin', 'A', '# Twin\n\nwords  of Twin')],
    })
    // His edit to “Own” has to follow the page to its new name.
    expect(opened).toMatchObject({ added: 0, edits: [{ file: 'Chapters/Twin.md' }] })
    expect(opened.renamed).toEqual([{ from: 'Chapters/Own.md', to: 'Chapters/Twin.md' }])
    expect(opened.summary.newPages).toBe(0)
    expect(read(LETTER)).toContain('- **Own** → **Twin**\n')
  })

  test('whose paragraphs the author has on one of her own does not come, and is corrected there', async () => {
    const { open, root, write } = await sentBook({ 'Chapters/A.md': `${NOON}\n\n${WIND}\n\n${ASKED}` })
    // She has moved two of the three paragraphs to a page of her own. He has done the same with a
    // page called New, so the book would have them twice if that came too.
    const own = (wind: string) => ({ 'Chapters/A.md': NOON, 'Chapters/Own.md': `# Own\n\n${wind}\n\n${ASKED}` })
    write(own(WIND))
    const returned = (wind: string, minutes = 0) =>
      open({
        edits: [change('A', `${WIND}\n\n${ASKED}`, '')],
        pages: [newPage('New', 'A', `# New\n\n${wind}\n\n${ASKED}`), newPage('Next', 'New', '# Next\n\nHe ran.')],
        returnedAt: RETURNED + minutes * 60_000,
      })
    const toDecide = ({ edits, project }: Awaited<ReturnType<typeof returned>>) => {
      // Checked for each opening: New is never made, and Next, which was to come behind it, takes
      // its place behind A.
      expect(pageNames(project)).toEqual(['A', 'Next', 'Own'])
      return edits.filter(isUndecided).map(({ file, find, replace }) => [file, find, replace])
    }
    const first = await returned(SHUT)
    expect(first.byHand).toEqual([expect.stringContaining('The page “New”, which your editor added, was not')])
    expect(toDecide(first)).toEqual([['Chapters/Own.md', WIND, SHUT]])
    await recordEditOutcomes(root, first.conversationId, { [first.edits[0]!.id]: 'accepted' })
    write(own(SHUT))
    expect(toDecide(await returned(SHUT))).toEqual([])
    // A minute later he has the sent word again. She has accepted “shut” by then, so going back is
    // a change as well, and it is offered.
    expect(toDecide(await returned(WIND, 1))).toEqual([['Chapters/Own.md', SHUT, WIND]])
  })

  test.each([
    ['text of B', 'text of B'],
    ['# B\n\ntext of B', '# Twin\n\ntext of B'],
  ])('with the words of one that the editor has moved to another folder renames that: %j', async (was, now) => {
    const { open } = await sentBook({ ...chapterFiles('A', 'C'), 'Chapters/B.md': was })
    // This sentence is what tells that B is gone from his copy. With it, a new page with the same
    // words is the old one under another name.
    const notPlaceable = ['Hugh removed or renamed the page “B”.']
    const { renamed } = await open({ pages: [newPage('Twin', 'A', now)], notPlaceable })
    expect(renamed).toEqual([{ from: 'Chapters/B.md', to: 'Chapters/Twin.md' }])
  })

  test('that is a copy of a chapter comes beside it', async () => {
    const { open } = await sentBook()
    // The same new page without word of a removal. B is still in his copy, so renaming it would
    // take a chapter away.
    const { project, renamed } = await open({ pages: [newPage('Twin', 'A', 'text of B')] })
    expect([pageNames(project), renamed]).toEqual([['A', 'Twin', 'B', 'C'], undefined])
  })

  test('names the pictures that did not come', async () => {
    const { open } = await sentBook({ ...chapterFiles('A'), 'images/old map.png': 'x' })
    // One picture that the book has, with an encoded space in its address, and two that it lacks,
    // one of them in a comment that places an illustration. Only the two may be named.
    const text = '![](../images/old%20map.png) ![](../images/new.png)\n\n<!-- ILLUS: ship.jpg | A ship -->'
    const { byHand } = await open({ pages: [newPage('X', 'A', text)] })
    expect(byHand).toEqual([expect.stringMatching(/^On “X”, .*: ship.jpg, new.png\. /)])
  })

  test('or a rename never takes the name of a guide for AI apps', async () => {
    const { open, root } = await sentBook()
    // The names differ in case and in having a dot, and they come by rename as well as by a new
    // page. Afterwards there are still four pages, so none was dropped to avoid its name.
    await open({ renamed: [rename('A', 'agents'), rename('B', 'GEMINI')], pages: [newPage('claude.local', 'C')] })
    expect(readdirSync(join(root, 'Chapters')).filter(isAiGuide)).toEqual([])
    expect(pageNames(await loadProject(root))).toHaveLength(4)
  })

  test('that cannot be made stops nothing, and can be added later', async () => {
    const { open, root, write } = await sentBook()
    // A file stands where the folder should be, so neither the letter nor the note can be written.
    // The edits have to come through all the same.
    write({ 'Production Notes': 'a file in the folder’s place' })
    const opened = await open({ edits: [change('A')], pages: [{ ...newPage('Plan', null), section: 'notes' }] })
    expect(opened).toMatchObject({ letterFile: '', added: 0, edits: [{ file: 'Chapters/A.md' }] })
    rmSync(join(root, 'Production Notes'))
    const add = (index: number) => addReviewPage(opened.project, opened.conversationId, index)
    expect((await add(0)).file).toBe('Production Notes/Plan.md')
    // The page is there by now, and a second call may not write over it. An index beyond the list
    // is refused too.
    await expect(add(0)).rejects.toThrow('“Plan” is in your book already (as Plan).')
    await expect(add(1)).rejects.toThrow('That page is not in this review.')
  })
})

test('the arrangement proposes only what differs, and keeps a page unknown to the editor by its neighbour', async () => {
  const { open } = await sentBook(chapterFiles('A', 'B', 'C', 'D'), { style: { chapterNumbers: 'none' } })
  const numbered = [
    { name: 'a', numbered: false },
    { name: 'B', numbered: true },
  ]
  // “Gone” is on no page of hers, and he does not know her C. C stays behind B, its neighbour,
  // which gives D, A, B, C.
  const structure = { order: ['D', 'Gone', 'A', 'B'], numbered, numbering: { chapterNumbers: 'roman' } }
  const opened = await open({ structure })
  expect(opened.structure?.said).toEqual([
    'The chapters are in another order',
    '“A” takes no number',
    expect.stringContaining('Chapter numbers: the app’s own'),
  ])
  expect(pageNames(await applyStructure(opened.project, opened.structure!))).toEqual(['D', 'A', 'B', 'C'])
  // After it has been applied, the same arrangement differs in nothing, so there is no proposal.
  expect((await open({ structure })).structure).toBeUndefined()
})

test('what a house cuts is cut by the house, also where the author has written since', async () => {
  const { project, write } = await tempBook(chapterFiles('A', 'B'))
  const textsOf = (a: string, b: string) => new Map(Object.entries({ 'Chapters/A.md': a, 'Chapters/B.md': b }))
  // The house's edits are not in the return but come from comparing its two states of the pages.
  // Each cuts its last paragraph. She has written above on A and left B alone, and both cuts have
  // to name the house.
  const fromHouse = { was: textsOf(`${NOON}\n\n${WIND}`, `${SLEPT}\n\n${ASKED}`), now: textsOf(NOON, SLEPT) }
  write({ 'Chapters/A.md': `${NEW}\n\n${NOON}\n\n${WIND}`, 'Chapters/B.md': `${SLEPT}\n\n${ASKED}` })
  const review = cleanReview({ format: 2, editor: 'Gull Books', edits: [] })
  const { edits } = await openEditorReview(project, review, { fromHouse })
  expect(edits.map(({ find, reason }) => [find, reason])).toEqual([
    [WIND, 'Cut by Gull Books.'],
    [ASKED, 'Cut by Gull Books.'],
  ])
})

test('the author is not asked to put in what comes along with a paragraph from another page', async () => {
  const [ann, dee] = ['Ann ran home that night.', 'Dee ate.']
  const was = { 'Chapters/One.md': `Bea sat.\n\n${ann}{{author}}`, 'Chapters/Two.md': dee }
  const now = { 'Chapters/One.md': 'Bea sat.', 'Chapters/Two.md': `${dee}\n\n${ann}{{author}}` }
  const { project } = await tempBook(was)
  // In the first edit the placeholder stands as a single character behind the sentence, and in the
  // second it is missing. It comes along when the paragraph moves from One to Two, so she need not
  // be told to put it in.
  const edits = [
    { page: 'One', find: `${ann}\ufffc`, replace: '' },
    { page: 'Two', find: dee, replace: `${dee}\n\n${ann}` },
  ]
  const fromHouse = { was: new Map(Object.entries(was)), now: new Map(Object.entries(now)) }
  const { byHand } = await openEditorReview(project, cleanReview({ format: 2, edits }), { fromHouse })
  expect(byHand).toEqual([])
})

test.each([
  ['has put another', []],
  [
    'puts another again, before the author has decided',
    [{ ...change('One', 'Dusk', 'Night'), id: '1', reason: '', file: 'Chapters/One.md' }],
  ],
])('a heading in whose place a house %s stays one, apart from the new paragraph above it', async (_, open) => {
  const textsOf = (...lines: string[]) => new Map([['Chapters/One.md', lines.join('\n\n')]])
  const fromHouse = {
    was: textsOf('Ann ran home.', '## Night', 'Dee ate.'),
    now: textsOf('Ann ran home.', 'Bea sat.', '## Morning', 'Dee ate.'),
    open,
  }
  // In the second case the house had already offered “Night” for “Dusk”, and she has not decided.
  // Her page still has “Dusk”, so the new offer has to start from that word and not from the
  // house's own earlier one.
  const heading = open[0]?.find ?? 'Night'
  const { project } = await tempBook({ 'Chapters/One.md': `Ann ran home.\n\n## ${heading}\n\nDee ate.` })
  const { edits } = await openEditorReview(project, cleanReview({ format: 2, edits: [] }), { fromHouse })
  // Two separate changes. If they were one, “Bea sat.” and “Morning” would both come in the place
  // of the heading, and one of them would get its mark wrongly.
  expect(edits.map(({ find, replace }) => [find, replace])).toEqual([
    ['Ann ran home.', 'Ann ran home.\n\nBea sat.'],
    [heading, 'Morning'],
  ])
})
