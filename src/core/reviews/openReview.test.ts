import { cpSync, readdirSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { chapterFiles, historyOf, pageNames, tempBook } from '../../../test/support/tempBook'
import type { FileTree } from '../../../test/support/tempFolder'
import { isAiGuide } from '../../shared/book/names'
import type { ProjectRecord } from '../../shared/book/project'
import { pageEditsFromCopy } from '../../shared/reviews/fromCopy/pageEdits'
import { cleanReview, type EditOutcome, isUndecided, type SuggestedEdit } from '../../shared/reviews/review'
import { loadProject } from '../book/loadProject'
import { renamePageFile, renamePageFiles } from '../book/pages/renamePages'
import { gatherPack, packBook } from '../exchange/packBook'
import { recordSending } from '../exchange/sendings'
import { changesSince } from '../exchange/sentPages'
import { disclosureOf } from './aiDisclosure'
import { recordEditOutcomes, recordFiles, recordNotesMade, recordRebased } from './conversations'
import { made, paragraphsOf } from './copyPages'
import { applyStructure, openEditorReview, type ReviewArrival } from './openReview'
import { addReviewPage } from './reviewPages'
import { currentEditorReview, endChanges, remarksDue, undecidedChanges } from './undecided'

const RETURNED = new Date(2026, 2, 7, 9, 5, 1).getTime()
const LETTER = 'Production Notes/2026-03-07 Review from Ada - v1.md'

const change = (page: string, find = 'text', replace = 'fine text') => ({ page, find, replace })
const remark = (page: string, find = 'text') => ({ ...change(page, find), comment: true, reason: 'Why?' })
const rename = (from: string, to: string) => ({ file: `Chapters/${from}.md`, from, to })
const newPage = (name: string, after: string | null, text = `words of ${name}`) => ({ name, after, text })

async function sentBook(files: FileTree = chapterFiles('A', 'B', 'C'), keys?: object) {
  const book = await tempBook(files, keys)
  async function send() {
    const pack = await packBook(book.project)
    await recordSending(book.root, pack)
    return pack.handoff.id
  }
  const sent = { format: 2, handoffId: await send(), editor: 'Ada', returnedAt: RETURNED, edits: [] }
  return {
    ...book,
    send,
    open: (review: object, arrival?: ReviewArrival) =>
      openEditorReview(book.project, cleanReview({ ...sent, ...review }), arrival),
    changed: async () => (await changesSince(await loadProject(book.root)))?.changed.map(({ name }) => name),
  }
}

test('an edit follows its paragraph to another page, but goes to no other paragraph with its words', async () => {
  const { open, write } = await sentBook({
    'Chapters/A.md': 'It went slowly.\n\nShe said "run" and ran.\n\nHe nodded.\n',
    'Chapters/B.md': 'He nodded.\n',
  })
  write({ 'Chapters/A.md': 'It went.\n', 'Chapters/Split.md': 'She said “run” and ran.\n\nRain fell slowly.\n' })
  const { edits } = await open({ edits: [change('A', 'and ran'), change('A', 'slowly'), change('A', 'nodded')] })
  expect(edits.map(({ file }) => file)).toEqual(['Chapters/Split.md', 'Chapters/A.md', 'Chapters/A.md'])
})

test('a correction follows its paragraph to another chapter, in which the author has corrected it, too', async () => {
  const [sent, hers] = [
    'She closed the old door and ran down to the quay.',
    'She closed the old gate and ran down to the quay.',
  ]
  const { open, write } = await sentBook({
    'Chapters/A.md': `It rained.\n\n${sent}\n`,
    'Chapters/B.md': 'He nodded.\n',
  })
  write({ 'Chapters/A.md': 'It rained.\n', 'Chapters/B.md': `He nodded.\n\n${hers}\n` })
  const { edits } = await open({ edits: [change('A', sent, sent.replace('ran', 'went'))] })
  expect(made(['He nodded.', hers], edits)).toEqual(['He nodded.', hers.replace('ran', 'went')])
  expect(edits[0]?.file).toBe('Chapters/B.md')
})

test('a new sentence stays with the one before it where the author has moved the rest of their paragraph to another page', async () => {
  const [gone, left] = ['The ferry sailed at dawn from the quay.', 'He laughed out loud.']
  const { open, write } = await sentBook({ 'Chapters/A.md': `${gone} ${left}\n`, 'Chapters/B.md': 'A dog barked.\n' })
  write({ 'Chapters/A.md': `${left}\n`, 'Chapters/B.md': `A dog barked. ${gone}\n` })
  const { edits } = await open({ edits: [change('A', `${gone} ${left}`, `${gone} ${left} A bell rang.`)] })
  expect([edits[0]?.file, made([left], edits)]).toEqual(['Chapters/A.md', [`${left} A bell rang.`]])
})

test.each(['', 'The ferry sailed from the quay. '])(
  'a cut in a sentence that the author has put on another page does not count as made: “%s”',
  async (left) => {
    const [ferry, dog] = ['The ferry sailed at dawn from the quay. ', 'A dog barked behind the old house all night.']
    const { open, write } = await sentBook({ 'Chapters/A.md': `${ferry}${dog}\n`, 'Chapters/B.md': 'He laughed.\n' })
    write({ 'Chapters/A.md': `${dog}\n`, 'Chapters/B.md': `He laughed. ${ferry}\n` })
    const { edits, lost } = await open({ edits: [change('A', ferry + dog, left + dog)] })
    expect([edits[0]?.outcome, lost]).toEqual(['gone', [edits[0]?.id]])
  },
)

test('an edit of several paragraphs follows them, and not to the page that its editor has made of them', async () => {
  const { open, write } = await sentBook({ 'Chapters/A.md': 'It rained.\n\n> Tom ran.\n\nHe nodded.\n' })
  write({ 'Chapters/A.md': 'It rained.\n', 'Chapters/Split.md': '> Tom ran.\n\nHe nodded.\n' })
  const cut = {
    edits: [change('A', 'Tom ran.\n\nHe nodded.', '')],
    pages: [newPage('X', 'A', 'Tom ran.\n\nHe nodded.')],
  }
  for (const returnedAt of [RETURNED, RETURNED + 60_000])
    expect((await open({ ...cut, returnedAt })).edits.map(({ file }) => file)).toEqual(['Chapters/Split.md'])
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
  const { edits } = await open({ edits: [change('A', 'nodded'), change('B', 'nodded')] })
  expect(edits.map(({ file }) => file)).toEqual(['Chapters/Split.md', 'Chapters/B.md'])
})

test.each([
  ['“I do not know,” said Tom.', 'gone'],
  ['“I did not know,” said Agnes.', undefined],
])('a correction of “said Agnes” in a page that is now %s', async (text, outcome) => {
  const [hers, his] = ['“I do not know,” said Agnes.', '“I do not know,” said Tom.']
  const { open, write } = await sentBook({ 'Chapters/A.md': `${hers}\n\n${his}\n` })
  write({ 'Chapters/A.md': `${text}\n` })
  const { edits } = await open({ edits: [change('A', hers, '“I do not know,” cried Agnes.')] })
  expect(edits.map((edit) => edit.outcome)).toEqual([outcome])
})

test('the author is told how the editor has corrected on a new page what she has changed since', async () => {
  const { open, write } = await sentBook({ 'Chapters/A.md': 'It rained.\n\nNell waited.\n\nGo down,\\\nmy dear.\n' })
  write({ 'Chapters/A.md': 'It rained.\n\nNobody came.\n\nGo down,\\\nmy dear.\n' })
  const edits = [change('A', 'Nell waited.', ''), change('A', 'Go down,\ufffcmy dear.', '')]
  const review = { edits, pages: [newPage('New', 'A', 'So Nell waited.\n\nGo down,\\\nmy dear.')] }
  expect((await open(review)).byHand).toEqual([expect.stringContaining('the paragraph was: “So Nell waited.”')])
  expect((await open(review)).byHand).toEqual([])
})

test.each([
  ['gone on in it', 'The ferry sailed at dawn from the quay. Nobody waved.', ' A bell rang.', 'gone'],
  ['cut a sentence of it before, and gone on', 'The ferry sailed at dawn from the quay.', ' A bell rang.', 'gone'],
  ['joined it to the next one', 'The ferry sailed at dawn from the quay. Nobody waved.', ' It snowed.', undefined],
])(
  'opened again, a review takes a paragraph that has gone to a new page from its old one unless the author has %s',
  async (_, before, added, outcome) => {
    const sent = 'The ferry sailed at dawn from the quay. Nobody waved.'
    const { open, write } = await sentBook({ 'Chapters/A.md': `It rained.\n\n${sent}\n\nIt snowed.\n` })
    write({ 'Chapters/A.md': `It rained.\n\n${before}\n\nIt snowed.\n` })
    const review = { edits: [change('A', sent, '')], pages: [newPage('New', 'A', sent)] }
    await open(review)
    write({ 'Chapters/A.md': `It rained.\n\n${before}${added}\n` })
    expect((await open(review)).edits.map((edit) => edit.outcome)).toEqual([outcome])
  },
)

test('opened again, a review leaves no more to do by hand than its letter lists', async () => {
  const heron = 'At dawn a heron came, thought better of it, and left.'
  const { open, root, write } = await sentBook({ 'Chapters/A.md': `It rained.\n\n${heron}\n`, 'Chapters/B.md': 'B' })
  const pages = [newPage('New', 'A', heron.replace('left', 'left at once'))]
  const review = { edits: [change('A', heron, '')], pages, renamed: [rename('B', 'C')] }
  const { conversationId, edits, byHand } = await open(review)
  write({ 'Chapters/A.md': 'It rained.\n' })
  await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'accepted' })
  await renamePageFile(await loadProject(root), 'Chapters/C.md', 'D')
  expect([byHand, (await open(review)).byHand]).toEqual([[], []])
})

test('paragraphs that the editor put on a new page stand there as both have corrected them, and go so from the old one', async () => {
  const [lamp, soup, man] = [
    'Agnes stood on *the* wall with a lantern.',
    'At four the rain had stopped at last.',
    'He laughed.',
  ]
  const [ownLamp, ownSoup] = [lamp.replace('a lantern', 'her lantern'), soup.replace('four', 'five')]
  const parted = ['A man came up the beach.', 'He carried his shoes in his hand.']
  const pageOf = (...lines: string[]) => lines.join('\n\n')
  const { open, read, write } = await sentBook({
    'Chapters/A.md': pageOf('It rained.', lamp, soup, parted.join(' '), man),
  })
  write({ 'Chapters/A.md': pageOf('It rained.', ownLamp, ownSoup, ...parted, man) })
  const edits = [lamp, soup, parted.join(' '), man].map((line) => change('A', line.replaceAll('*', ''), ''))
  const his = soup.replace('at last', 'for good')
  const review = { edits, pages: [newPage('New', 'A', pageOf('# New', lamp, his, parted.join(' '), man))] }
  for (const _ of ['first', 'again']) {
    const opened = await open(review)
    expect(read('Chapters/New.md')).toBe(
      pageOf('# New', ownLamp, ownSoup.replace('at last', 'for good'), ...parted, man),
    )
    expect(opened.edits.map(({ rebased }) => rebased?.find)).toEqual([
      ownLamp.replaceAll('*', ''),
      ownSoup,
      pageOf(...parted),
      undefined,
    ])
    expect(opened.byHand).toEqual([])
  }
  // His next return has only what he has changed since.
  const pages = [newPage('New', 'A', pageOf('# New', lamp, his, parted.join(' '), 'He wept.'))]
  const more = await open({ ...review, returnedAt: RETURNED + 60_000, pages })
  expect(more.edits.filter(({ page }) => page === 'New').map(({ find }) => find)).toEqual([man])
})

test.each([
  ['deleted', []],
  ['reworded', ['“No.”']],
])('of two lines that are alike, the author has %s the one that the editor put on a new page', async (_, own) => {
  const [asked, stays] = ['“Did you burn them?” asked Ruth.', ['It rained.', '“Yes.”', 'She slept.']]
  const { open, read, write } = await sentBook({ 'Chapters/A.md': [...stays, asked, '“Yes.”'].join('\n\n') })
  write({ 'Chapters/A.md': [...stays, asked, ...own].join('\n\n') })
  const page = newPage('New', 'A', `${asked}\n\n“Yes.”`)
  const { edits, byHand } = await open({ edits: [change('A', page.text, '')], pages: [page] })
  expect(edits[0]?.rebased).toEqual({ find: [asked, ...own].join('\n\n'), replace: '' })
  expect(read('Chapters/New.md').trim()).toBe([asked, ...own].join('\n\n'))
  expect(byHand).toEqual([])
})

const [NOON, ONE, WIND] = [
  'The first bell rang at noon, and nobody came down to the quay.',
  'The second bell rang at one, and nobody came down to the quay.',
  'Petra closed the shutters against the wind.',
] as const

test.each([
  ['stays', ONE, [ONE, WIND]],
  ['goes there too', NOON, [NOON, ONE, WIND]],
])(
  'where the author has deleted a paragraph that the editor put on a new page, another like it that %s is not taken for it',
  async (_, deleted, moved) => {
    const { open, read, write } = await sentBook({ 'Chapters/A.md': [NOON, ONE, WIND].join('\n\n') })
    write({ 'Chapters/A.md': [NOON, ONE, WIND].filter((line) => line !== deleted).join('\n\n') })
    const page = newPage('New', 'A', moved.join('\n\n'))
    const opened = await open({ edits: moved.map((line) => change('A', line, '')), pages: [page] })
    expect(read('Chapters/New.md').trim()).toBe(moved.filter((line) => line !== deleted).join('\n\n'))
    expect(opened.edits.map(({ rebased }) => rebased)).toEqual(moved.map(() => undefined))
    expect(opened.byHand).toEqual([])
  },
)

const [YES, SLEPT, ASKED, NEW] = [
  '“Yes.”',
  'She slept.',
  '“Did you burn them?” asked Ruth.',
  'A dog barked twice.',
] as const

test.each<[string, string[], string[], string[]]>([
  ['written between', [ASKED, YES], [NOON, YES, SLEPT, ASKED, NEW, YES, WIND], [NOON, YES, SLEPT, WIND]],
  ['written between', [YES], [NOON, YES, SLEPT, ASKED, NEW, YES, WIND], [NOON, YES, SLEPT, ASKED, NEW, WIND]],
  ['deleted the first of', [YES], [NOON, YES, SLEPT, YES, WIND], [NOON, YES, SLEPT, WIND]],
  ['moved the first of', [YES], [ASKED, NOON, YES, SLEPT, YES, WIND], [ASKED, NOON, YES, SLEPT, WIND]],
  ['repeated', [ASKED, YES], [ASKED, YES, NOON, YES, SLEPT, ASKED, YES, WIND], [ASKED, YES, NOON, YES, SLEPT, WIND]],
])(
  'where the author has %s the paragraphs that tell which line goes to a new page, %j leave the old one',
  async (_, moved, hers, left) => {
    const { open, write } = await sentBook({ 'Chapters/A.md': [NOON, YES, SLEPT, ASKED, YES, WIND].join('\n\n') })
    write({ 'Chapters/A.md': hers.join('\n\n') })
    const cut = change('A', [ASKED, YES].join('\n\n'), moved.includes(ASKED) ? '' : ASKED)
    const { edits } = await open({ edits: [cut], pages: [newPage('New', 'A', moved.join('\n\n'))] })
    expect(made(hers, edits)).toEqual(left)
  },
)

const SHUT = WIND.replace('closed', 'shut')

test.each([
  ['corrected', [SLEPT, NOON, SHUT], [SLEPT, NEW], [NOON, SHUT]],
  ['written in', [SLEPT, NOON, ASKED, WIND], [SLEPT, NEW], [NOON, ASKED, WIND]],
  ['written behind', [SLEPT, NOON, WIND, ASKED], [SLEPT, NEW], [NOON, WIND, ASKED]],
  ['written before', [SLEPT, ASKED, NOON, WIND], [SLEPT, ASKED, NEW], [NOON, WIND]],
  ['moved', [NOON, WIND, `${SLEPT} ${ASKED}`], [NEW, `${SLEPT} ${ASKED}`], [NOON, WIND]],
])(
  'the end of a chapter that the author has %s goes to the editor’s new page as she has it, and his line comes in its place',
  async (_, hers, stays, goes) => {
    const { open, read, write } = await sentBook({ 'Chapters/A.md': [SLEPT, NOON, WIND].join('\n\n') })
    write({ 'Chapters/A.md': hers.join('\n\n') })
    const cut = change('A', [NOON, WIND].join('\n\n'), NEW)
    const { edits, byHand } = await open({ edits: [cut], pages: [newPage('New', 'A', cut.find)] })
    expect([made(hers, edits), read('Chapters/New.md').trim().split('\n\n'), byHand]).toEqual([stays, goes, []])
  },
)

test.each([
  ['goes from there as she has it', [NOON, ASKED, SHUT], ['New', 'Split'], undefined],
  ['has no change left to decide, if it is the same', [NOON, WIND], ['New'], 'accepted'],
  ['has none either, if he has joined it there', [NOON, WIND], ['New'], 'accepted', ' '],
])('what the author has put on a page of her own and the editor on a new one %s', async (_, hers, names, ...more) => {
  const [outcome, between = '\n\n'] = more
  const { open, read, write } = await sentBook({ 'Chapters/A.md': [SLEPT, NOON, WIND].join('\n\n') })
  write({ 'Chapters/A.md': SLEPT, 'Chapters/Split.md': hers.join('\n\n') })
  const cuts = [NOON, WIND].map((line) => change('A', line, ''))
  const { edits, byHand, project } = await open({ edits: cuts, pages: [newPage('New', 'A', NOON + between + WIND)] })
  expect([pageNames(project), byHand]).toEqual([['A', ...names], []])
  expect(read('Chapters/New.md').trim()).toBe(hers.join('\n\n'))
  expect(edits.map((edit) => edit.outcome)).toEqual([outcome, outcome])
  if (!outcome) expect(made([...hers], edits)).toEqual([])
})

test('of two paragraphs that the author has joined, one goes to another chapter without that which the editor puts elsewhere', async () => {
  const hers = `${NOON} ${WIND}`
  const { open, write } = await sentBook({
    'Chapters/A.md': [SLEPT, NOON, WIND].join('\n\n'),
    'Chapters/B.md': 'It rained.',
    'Chapters/C.md': 'He wept.',
  })
  write({ 'Chapters/A.md': [SLEPT, hers].join('\n\n') })
  const moved = [
    change('A', NOON, ''),
    change('A', WIND, ''),
    change('B', 'It rained.', `It rained.\n\n${NOON}`),
    change('C', 'He wept.', `He wept.\n\n${WIND}`),
  ]
  const { edits } = await open({ edits: moved })
  expect(made([SLEPT, hers], edits.slice(1, 2))).toEqual([SLEPT, NOON])
})

test.each([
  ['joined', [NOON, WIND], [`${NOON} ${WIND}`], [SLEPT, `${NOON} ${SHUT}`], [`${NOON} ${SHUT}`]],
  [
    'joined, but he has not,',
    [WIND, NOON],
    [WIND, NOON],
    [SLEPT, `${WIND} ${NOON.replace('down ', '')}`],
    [`${WIND} ${NOON.replace('down ', '')}`],
  ],
  ['parted', [`${NOON} ${WIND}`], [NOON, WIND], [SLEPT, NOON, SHUT], [NOON, SHUT]],
  [
    'written in, and he has joined,',
    [NOON, WIND],
    [`${NOON} ${WIND}`],
    [SLEPT, `${NOON} ${NEW}`, SHUT],
    [`${NOON} ${NEW} ${SHUT}`],
  ],
  [
    'joined to one that stays',
    [NOON, WIND],
    [NOON, WIND],
    [`${SLEPT} ${NOON.replace('noon', 'one')}`, WIND],
    [NOON.replace('noon', 'one'), WIND],
  ],
  [
    'joined, and he has left out half of the second,',
    [NOON, `${ONE} ${WIND}`],
    [NOON, WIND],
    [SLEPT, `${NOON} ${ONE} ${SHUT}`],
    [`${NOON} ${SHUT}`],
  ],
  [
    'joined to a short one, behind one that she has moved,',
    [ONE, ASKED, `${NOON} ${WIND}`],
    [ONE, ASKED, `${NOON} ${WIND}`],
    [ONE, SLEPT, `${ASKED} ${NOON} ${SHUT}`],
    [ONE, `${ASKED} ${NOON} ${SHUT}`],
  ],
  ['moved', [NOON, WIND], [NOON, WIND], [SHUT, SLEPT, NOON], [SHUT, NOON]],
  [
    'put in the place of one that she has deleted',
    [ASKED, NOON, WIND],
    [ASKED, NOON, WIND],
    [SLEPT, SHUT, NOON],
    [SHUT, NOON],
  ],
  [
    'halved, of which he has put the half that is left behind another,',
    [`${NOON} ${WIND}`, ONE, ASKED],
    [WIND, ONE, `${ASKED} ${NOON}`],
    [SLEPT, NOON, ONE, ASKED],
    [ONE, `${ASKED} ${NOON}`],
  ],
  [
    'halved, of which he has joined the half that is left to the next,',
    [`${NOON} ${WIND}`, `${NEW} ${ASKED}`],
    [NOON, `${WIND} ${NEW} ${ASKED}`],
    [SLEPT, WIND, `${NEW} ${ASKED}`],
    [`${WIND} ${NEW} ${ASKED}`],
  ],
  [
    'parted, and partly joined to one that stays,',
    [`${NOON} ${WIND}`],
    [`${NOON} ${WIND}`],
    [`${SLEPT} ${NOON}`, SHUT],
    [NOON, SHUT],
  ],
])(
  'paragraphs that the author has corrected and %s stand once, on the editor’s new page',
  async (_, sent, his, hers, comes) => {
    const { open, read, write } = await sentBook({ 'Chapters/A.md': [SLEPT, ...sent].join('\n\n') })
    write({ 'Chapters/A.md': hers.join('\n\n') })
    const cuts = sent.map((line) => change('A', line, ''))
    const { edits, byHand } = await open({ edits: cuts, pages: [newPage('New', 'A', his.join('\n\n'))] })
    expect([made(hers, edits.filter(isUndecided)), read('Chapters/New.md').trim(), byHand]).toEqual([
      [SLEPT],
      comes.join('\n\n'),
      [],
    ])
  },
)

const LAMP = 'Somebody had carried the lamp up the stairs and left it there, still burning.'

test.each([
  ['a sentence of it before the next paragraph', [`${NOON} ${WIND}`, ONE], [NOON, ONE], [NOON, `${WIND} ${ONE}`]],
  [
    'a short sentence of it before the next paragraph',
    ['Nobody came to her. He shook his head.', ONE],
    [ONE],
    ['Nobody came to her.', `He shook his head. ${ONE}`],
  ],
  ['a few words of it behind another', [WIND, LAMP], [], [`${WIND} Somebody had carried the lamp.`]],
])(
  'nothing that the author has cut comes back where the editor has put %s on his new page',
  async (_, sent, left, his) => {
    const hers = [SLEPT, ...left]
    const { open, read, write } = await sentBook({ 'Chapters/A.md': [SLEPT, ...sent].join('\n\n') })
    write({ 'Chapters/A.md': hers.join('\n\n') })
    const page = newPage('New', 'A', his.join('\n\n'))
    const { edits } = await open({ edits: sent.map((line) => change('A', line, '')), pages: [page] })
    expect([...made(hers, edits), ...(read('Chapters/New.md').match(/.+/g) ?? [])]).toEqual(hers)
  },
)

test('no word that the author has written in two paragraphs is lost where the editor has joined them on a new page', async () => {
  const { open, read, write } = await sentBook({ 'Chapters/A.md': [SLEPT, NOON, WIND].join('\n\n') })
  const hers = [SLEPT, `Petra prayed aloud. ${NOON}`, SHUT]
  write({ 'Chapters/A.md': hers.join('\n\n') })
  const cut = change('A', [NOON, WIND].join('\n\n'), NEW)
  const { edits, byHand } = await open({ edits: [cut], pages: [newPage('New', 'A', `${NOON} ${WIND}`)] })
  expect([made(hers, edits), byHand]).toEqual([[SLEPT, NEW], []])
  expect(read('Chapters/New.md').trim()).toBe(`${hers[1]} ${hers[2]}`)
})

test('a short paragraph that both have corrected leaves its old page, and the letter says so', async () => {
  const [sent, hers, his] = [
    'Nobody saw Tom leave the house.',
    'Nobody saw Tom leave the barn.',
    'Nobody saw him leave this house.',
  ]
  const { open, read, write } = await sentBook({ 'Chapters/A.md': [SLEPT, sent, WIND].join('\n\n') })
  write({ 'Chapters/A.md': [SLEPT, hers, WIND].join('\n\n') })
  const { edits } = await open({ edits: [change('A', sent, '')], pages: [newPage('New', 'A', his)] })
  expect(made([SLEPT, hers, WIND], edits)).toEqual([SLEPT, WIND])
  expect(read('Chapters/New.md').trim()).toBe('Nobody saw him leave this barn.')
  expect(read(LETTER)).not.toContain('could not be placed')
})

test('a paragraph that the author has deleted comes to no new page where she has joined those around it', async () => {
  const { open, read, write } = await sentBook({ 'Chapters/A.md': [SLEPT, NOON, WIND].join('\n\n') })
  write({ 'Chapters/A.md': `${SLEPT} ${SHUT}` })
  const { byHand } = await open({ edits: [change('A', NOON, '')], pages: [newPage('New', 'A', `${ONE}\n\n${NOON}`)] })
  expect([read('Chapters/New.md').trim(), byHand]).toEqual([ONE, []])
})

test('what the author has written in the place of a paragraph goes to the new page with those beside it', async () => {
  const { open, read, write } = await sentBook({ 'Chapters/A.md': [SLEPT, NOON, ONE, WIND].join('\n\n') })
  const hers = [SLEPT, NOON, ASKED, WIND]
  write({ 'Chapters/A.md': hers.join('\n\n') })
  const cut = change('A', [NOON, ONE, WIND].join('\n\n'), NEW)
  // No other new page takes it along.
  const { edits } = await open({ edits: [cut], pages: [newPage('New', 'A', cut.find), newPage('Other', 'A')] })
  expect([made(hers, edits), read('Chapters/New.md').trim()]).toEqual([[SLEPT, NEW], hers.slice(1).join('\n\n')])
})

test('what the author has put in the place of a paragraph from another page comes to that one’s new page alone', async () => {
  const { open, read, write } = await sentBook({ 'Chapters/A.md': `${NOON}\n\n${WIND}`, 'Chapters/B.md': ASKED })
  write({ 'Chapters/A.md': NOON, 'Chapters/B.md': WIND })
  const cuts = [change('A', NOON, ''), change('A', WIND, ''), change('B', ASKED, '')]
  await open({ edits: cuts, pages: [newPage('New A', 'A', `${NOON}\n\n${WIND}`), newPage('New B', 'B', ASKED)] })
  expect(['A', 'B'].map((name) => read(`Chapters/New ${name}.md`).trim())).toEqual([`${NOON}\n\n${WIND}`, ''])
})

test.each([
  ['deleted', [NOON, SLEPT]],
  ['moved', [NOON.replace('noon', 'one'), `${SLEPT} ${WIND}`]],
])(
  'a sentence that the author has %s does not come to another page when the rest goes to a new one',
  async (_, hers) => {
    const { open, read, write } = await sentBook({
      'Chapters/A.md': `${WIND} ${NOON}\n\n${SLEPT}`,
      'Chapters/B.md': ONE,
    })
    write({ 'Chapters/A.md': hers.join('\n\n') })
    const cut = change('A', `${WIND} ${NOON}`, '')
    const { edits } = await open({
      edits: [cut, change('B', ONE, `${ONE}\n\n${WIND}`)],
      pages: [newPage('New', 'A', NOON)],
    })
    const left = edits.filter(isUndecided)
    expect(left.map(({ find }) => find)).toEqual([cut.find])
    expect([...made(hers, left), read('Chapters/New.md').trim()]).toEqual([hers[1], hers[0]])
  },
)

test('paragraphs of two chapters that the author has joined go each to the new page on which the editor has put it', async () => {
  const { open, read, write } = await sentBook({ 'Chapters/A.md': NOON, 'Chapters/B.md': WIND })
  const hers = `${NOON} ${WIND}`
  write({ 'Chapters/A.md': '', 'Chapters/B.md': '', 'Chapters/Own.md': hers })
  const { edits, byHand } = await open({
    edits: [change('A', NOON, ''), change('B', WIND, '')],
    pages: [newPage('New A', 'A', NOON), newPage('New B', 'B', WIND)],
  })
  expect([...['A', 'B'].map((name) => read(`Chapters/New ${name}.md`).trim()), made([hers], edits), byHand]).toEqual([
    NOON,
    WIND,
    [],
    [],
  ])
})

test('of a paragraph that stays, what the author has left behind one that goes to a new page stays too', async () => {
  const { open, read, write } = await sentBook({ 'Chapters/A.md': `${NOON} ${WIND}\n\n${ONE}` })
  write({ 'Chapters/A.md': `${ONE}\n\n${SHUT}` })
  await open({ edits: [change('A', ONE, '')], pages: [newPage('New', 'A', ONE)] })
  expect(read('Chapters/New.md').trim()).toBe(ONE)
})

test('a paragraph of which the editor has left one sentence on a new page stands there whole if the author has corrected it', async () => {
  const { open, read, write } = await sentBook({ 'Chapters/A.md': [SLEPT, `${NOON} ${WIND} ${ONE}`].join('\n\n') })
  const hers = `${NOON} ${SHUT} ${ONE}`
  write({ 'Chapters/A.md': [SLEPT, hers].join('\n\n') })
  const page = newPage('New', 'A', `${NOON} Nobody in the village had a word to say to that.`)
  const { edits, byHand } = await open({ edits: [change('A', `${NOON} ${WIND} ${ONE}`, '')], pages: [page] })
  expect([made([SLEPT, hers], edits), read('Chapters/New.md').trim()]).toEqual([[SLEPT], hers])
  expect(byHand).toEqual([expect.stringContaining(`“${page.text}”`)])
})

const withWord = (word: string) => `${NOON} ${WIND.replace('closed', word)}`
const [BOTH, HERS, HIS] = [withWord('closed'), withWord('shut'), withWord('locked')]

test.each<[string, string[], string[], string[], string?]>([
  ['cut most of', [WIND], [BOTH, ONE], [WIND, ONE]],
  ['deleted', [], [BOTH, ONE], [ONE]],
  ['deleted, though he has corrected it,', [], [HIS, ONE], [ONE], `“${HIS}”`],
  ['deleted, though he has joined it to another,', [], [`${ONE} ${BOTH}`], [ONE], `“${ONE} ${BOTH}”`],
  ['corrected where he has, too,', [HERS], [HIS, ONE], [HERS, ONE], `“${HIS}”`],
  ['corrected, and he has cut most of,', [HERS], [WIND, ONE], [SHUT, ONE]],
  ['corrected, and he has joined to another,', [HERS], [`${HIS} ${ONE}`], [HERS, ONE], `“${HIS} ${ONE}”`],
])(
  'a paragraph that the author has %s stands as she has it where the editor has put it on a new page',
  async (...row) => {
    const [, hers, his, wanted, told] = row
    const { open, read, write } = await sentBook({ 'Chapters/A.md': [SLEPT, BOTH, ONE].join('\n\n') })
    write({ 'Chapters/A.md': [SLEPT, ...hers, ONE].join('\n\n') })
    const cuts = [BOTH, ONE].map((line) => change('A', line, ''))
    const { edits, byHand } = await open({ edits: cuts, pages: [newPage('New', 'A', his.join('\n\n'))] })
    const comes = read('Chapters/New.md').trim().split('\n\n')
    expect([...made([SLEPT, ...hers, ONE], edits), ...comes]).toEqual([SLEPT, ...wanted])
    expect(byHand).toEqual(told ? [expect.stringContaining(told)] : [])
    // Nothing is left to place of what she has deleted.
    expect(edits.map(({ outcome }) => outcome)).toEqual([hers.length > 0 ? undefined : 'accepted', undefined])
  },
)

test.each([
  ['corrected', [`${NOON} She hid.`, WIND], [], [NOON, `She hid. ${WIND}`]],
  ['put below', [NOON, WIND, 'She ran.'], ['She ran.'], [NOON, WIND]],
  ['deleted with the rest', [WIND], [], [WIND]],
])(
  'two words that the author has %s stand once where the editor has parted them from their paragraph on a new page',
  async (_, hers, left, comes) => {
    const sent = [`${NOON} She ran.`, WIND]
    const { open, read, write } = await sentBook({ 'Chapters/A.md': sent.join('\n\n') })
    write({ 'Chapters/A.md': hers.join('\n\n') })
    const page = newPage('New', 'A', `${NOON}\n\nShe ran. ${WIND}`)
    const { edits } = await open({ edits: sent.map((line) => change('A', line, '')), pages: [page] })
    const came = read('Chapters/New.md').trim().split('\n\n')
    expect([made(hers, edits.filter(isUndecided)), came]).toEqual([left, comes])
  },
)

const READ = 'She had read Emma twice, and liked it; then she slept.'
const MARKED = READ.replace('Emma', '*Emma*')
const quoted = (...lines: string[]) => lines.map((line) => `> ${line}`).join('\n>\n')

test.each<[string, string, string, string, string]>([
  ['she sets italics', READ, READ, MARKED, MARKED],
  ['he sets italics', READ, MARKED, READ, MARKED],
  ['he sets italics, and she corrects', READ, MARKED, READ.replace('slept', 'left'), MARKED.replace('slept', 'left')],
  ['she takes italics off, and he corrects', MARKED, MARKED.replace('it;', 'it,'), READ, READ.replace('it;', 'it,')],
  ['she makes a heading, and he corrects', 'The Night', 'The First Night', '## The Night', '## The First Night'],
  ['she makes a list', 'a lamp\n\na rope', 'a lamp\n\na rope', '- a lamp\n- a rope', '- a lamp\n\n- a rope'],
  [
    'she takes the first item',
    'Look:\n\n- a lamp\n- a rope',
    'Look:\n\n- a lamp\n- a rope',
    'Look:\n\n- a rope',
    'Look:\n\n- a rope',
  ],
  [
    'she adds to an item',
    '- a lamp\n- a rope',
    '- a lamp\n- a rope',
    '- a lamp\n- a thick\n- a rope',
    '- a lamp\n- a thick\n- a rope',
  ],
  [
    'she corrects a quotation and adds to it, and he corrects',
    quoted(READ, WIND),
    quoted(READ.replace('it;', 'it,'), WIND),
    quoted(READ, SHUT, ASKED),
    quoted(READ.replace('it;', 'it,'), SHUT, ASKED),
  ],
  ['she corrects an item', '- a lamp\n- a rope', '- a lamp\n- a rope', '- a lamp\n- a cord', '- a lamp\n- a cord'],
  [
    'he parts',
    MARKED,
    MARKED.replace(' then', '\n\nthen'),
    `Now ${MARKED}`,
    `Now ${MARKED.replace(' then', '\n\nthen')}`,
  ],
  [
    'both correct a verse',
    '*It rained*,  \nand blew',
    '*It rained*,  \nand snowed',
    '*It hailed*,  \nand blew',
    '*It hailed*,  \nand snowed',
  ],
])('what goes to a new page is written there as both have it: %s', async (_, sent, his, hers, comes) => {
  const { open, read, write } = await sentBook({ 'Chapters/A.md': `${NOON}\n\n${sent}` })
  write({ 'Chapters/A.md': `${NOON}\n\n${hers}` })
  const cuts = sent
    .split(/\n+(?:>\n)?(?!and)/)
    .map((line) => change('A', line.replace(/^[->] |\*/g, '').replace('  \n', '\ufffc'), ''))
  const { byHand } = await open({ edits: cuts, pages: [newPage('New', 'A', his)] })
  expect([read('Chapters/New.md').trim(), byHand]).toEqual([comes, []])
})

const [FIRE, BORN] = ['Fire of 1840.', 'Born in 1820.']
/** Its footnotes stand below the paragraphs. */
const pageWith = (lines: string[], ...footnotes: string[]) =>
  [...lines, ...footnotes.map((words, k) => `[^${k + 1}]: ${words}`)].join('\n\n')

test.each<[string, string, string, string, string?]>([
  [
    'corrected goes along as she has it',
    pageWith([`${SLEPT}[^1]`, `${SHUT}[^2]`, ONE], BORN, FIRE),
    pageWith([`${WIND}[^1]`, ONE], FIRE),
    pageWith([`${SHUT}[^1]`, ONE], FIRE),
  ],
  ['cut does not come back', pageWith([`${SLEPT}[^1]`, ONE], BORN), pageWith([`${WIND}[^1]`, ONE], FIRE), ONE],
  [
    'given another footnote takes both along',
    pageWith([`${SLEPT}[^1]`, `${SHUT}[^2]`, `${ONE}[^3]`], BORN, FIRE, 'Ibid.'),
    pageWith([`${WIND}[^1]`, ONE], FIRE),
    pageWith([`${SHUT}[^1]`, `${ONE}[^2]`], FIRE, 'Ibid.'),
  ],
  [
    'left as it is, but not its footnote, has hers',
    pageWith([`${SLEPT}[^1]`, `${WIND}[^2]`, ONE], BORN, 'Fire of 1841.'),
    pageWith([`${WIND}[^1]`, ONE], FIRE),
    pageWith([`${WIND}[^1]`, ONE], 'Fire of 1841.'),
  ],
  [
    'corrected has her footnote where the editor has changed that, too, and she is told',
    pageWith([`${SLEPT}[^1]`, `${SHUT}[^2]`, ONE], BORN, 'Fire of 1841.'),
    pageWith([`${WIND}[^1]`, ONE], 'Fire of 1842.'),
    pageWith([`${SHUT}[^1]`, ONE], 'Fire of 1841.'),
    'Fire of 1842.',
  ],
])('a paragraph with a footnote that the author has %s', async (_, hers, his, comes, told) => {
  const { open, read, write } = await sentBook({
    'Chapters/A.md': pageWith([`${SLEPT}[^1]`, `${WIND}[^2]`, ONE], BORN, FIRE),
  })
  write({ 'Chapters/A.md': hers })
  const cuts = [`${WIND}\ufffc`, ONE].map((line) => change('A', line, ''))
  const { byHand, edits } = await open({ edits: cuts, pages: [newPage('New', 'A', his)] })
  expect(read('Chapters/New.md').trim()).toBe(comes)
  expect(byHand).toEqual(told ? [expect.stringContaining(told)] : [])
  const left = made(paragraphsOf(hers, { format: 'markdown' } as ProjectRecord), edits.filter(isUndecided))
  expect(left).toEqual([`${SLEPT}\ufffc`])
})

const NINE = NOON.replace('noon', 'nine')

test.each<[string, string[], string[]]>([
  ['in her order', [WIND, ONE, NOON], [ONE, WIND, NOON]],
  ['in her order, though the editor has corrected one', [WIND, ONE, NINE], [ONE, WIND, NINE]],
  ['in her order, and his own below', [WIND, ONE, NOON, NEW], [ONE, WIND, NOON, NEW]],
  ['in his where he has exchanged them, too', [NOON, ONE, WIND], [NOON, ONE, WIND]],
])('two paragraphs that the author has exchanged come to another page, old or new, %s', async (_, his, comes) => {
  const [sent, hers] = [
    [SLEPT, WIND, ONE, NOON],
    [SLEPT, ONE, WIND, NOON],
  ]
  const cuts = [WIND, ONE, NOON].map((line) => change('A', line, ''))
  const bringer = change('B', ASKED, [ASKED, ...his].join('\n\n'))
  const pages = [newPage('New', 'A', his.join('\n\n'))]
  for (const review of [{ edits: cuts, pages }, { edits: [...cuts, bringer] }]) {
    const { open, read, write } = await sentBook({ 'Chapters/A.md': sent.join('\n\n'), 'Chapters/B.md': ASKED })
    write({ 'Chapters/A.md': hers.join('\n\n') })
    const { edits } = await open(review)
    const [onA, onB] = ['A', 'B'].map((name) => edits.filter(({ page }) => page === name))
    const came = onB?.length ? made([ASKED], onB).slice(1) : read('Chapters/New.md').trim().split('\n\n')
    expect([made(hers, onA ?? []), came]).toEqual([[SLEPT], comes])
  }
})

const [SHIPS, HERON, TAR] = [
  '| Ship | Cargo |\n| --- | --- |',
  '| Heron | salted herring |',
  '| Gannet | barrels of tar |',
]
const [SMOKED, PITCH, TERN] = [
  HERON.replace('salted', 'smoked'),
  TAR.replace('tar', 'pitch'),
  '| Tern | crates of lemons |',
]

test.each([
  ['corrected', [HERON, TAR], [HERON, PITCH], [HERON, PITCH]],
  ['corrected as the editor has', [SMOKED, TAR], [HERON, PITCH], [SMOKED, PITCH]],
  ['given a row', [SMOKED, TAR], [HERON, TAR, TERN], [SMOKED, TAR, TERN]],
  ['taken a row from', [HERON, TAR], [HERON], [HERON]],
  ['taken one from, and the editor has added another to,', [SMOKED, TAR, TERN], [HERON], [SMOKED, TERN]],
  ['deleted', [SMOKED, TAR], [], []],
])('a table that the author has %s stands so on the editor’s new page, and only there', async (_, his, hers, both) => {
  const pageOf = (line: string, rows: string[]) => [line, ...(rows.length > 0 ? ['', SHIPS, ...rows] : [])].join('\n')
  const cellsOf = (...rows: string[]) =>
    [SHIPS.split('\n')[0] ?? '', ...rows].flatMap((row) => row.slice(2, -2).split(' | '))
  const { open, read, write } = await sentBook({ 'Chapters/A.md': pageOf(SLEPT, [HERON, TAR]) })
  write({ 'Chapters/A.md': pageOf(SLEPT, hers) })
  const { edits, byHand } = await open({
    edits: [change('A', cellsOf(HERON, TAR).join('\n\n'), '')],
    pages: [newPage('New', 'A', pageOf('It rained.', his))],
  })
  const left = made([SLEPT, ...(hers.length > 0 ? cellsOf(...hers) : [])], edits.filter(isUndecided))
  expect([left, read('Chapters/New.md').trim(), byHand]).toEqual([[SLEPT], pageOf('It rained.', both), []])
})

test('the indented paragraphs of a classic book leave their page as the author has corrected and parted them', async () => {
  const textOf = (lines: readonly string[]) => lines.map((line) => `\t${line}`).join('\n')
  const { open, read, write } = await sentBook(
    { 'Chapters/A.md': textOf([SLEPT, NOON, `${ONE} ${WIND}`]) },
    { format: 'classic' },
  )
  const hers = [NOON.replace('noon', 'ten'), ONE, SHUT]
  write({ 'Chapters/A.md': textOf([SLEPT, ...hers]) })
  const moved = [NOON, `${ONE} ${WIND}`]
  const { edits, byHand } = await open({
    edits: moved.map((line) => change('A', line, '')),
    pages: [newPage('New', 'A', textOf(moved))],
  })
  expect([made([SLEPT, ...hers], edits), read('Chapters/New.md'), byHand]).toEqual([[SLEPT], textOf(hers), []])
})

test.each([
  ['in the middle', [SLEPT, NOON, WIND, ONE], [SLEPT, ASKED, ONE], [ASKED, ONE]],
  ['at the end', [SLEPT, ONE, NOON, WIND], [SLEPT, ONE, ASKED], [ONE, ASKED]],
  ['with others', [SLEPT, ONE, NOON, WIND], [SLEPT, ONE, ASKED, NEW], [ONE, ASKED, NEW]],
  ['in joining them', [SLEPT, NOON, WIND, ONE], [SLEPT, `${NOON} ${SHUT}`, ONE], [`${NOON} ${SHUT}`, ONE]],
  ['by only joining them', [SLEPT, NOON, WIND, ONE], [SLEPT, `${NOON} ${WIND}`, ONE], [`${NOON} ${WIND}`, ONE]],
  ['before them, joined,', [SLEPT, NOON, WIND], [SLEPT, `${ASKED} ${NOON} ${SHUT}`], [`${ASKED} ${NOON} ${SHUT}`]],
  ['in joining the first of two chapters', [SLEPT, NOON, WIND], [SLEPT, `${NOON} ${SHUT}`], [`${NOON} ${SHUT}`], 1],
])(
  'what the author has written %s for two paragraphs stands for both on the new page',
  async (_, sent, hers, comes, inFirst = sent.length) => {
    const { open, read, write } = await sentBook({ 'Chapters/A.md': sent.join('\n\n') })
    write({ 'Chapters/A.md': hers.join('\n\n') })
    const [, ...moved] = sent
    const texts = [moved.slice(0, inFirst), moved.slice(inFirst)].filter((lines) => lines.length > 0)
    const pages = texts.map((lines, k) => newPage(`New ${k}`, 'A', lines.join('\n\n')))
    const { edits, byHand } = await open({ edits: moved.map((line) => change('A', line, '')), pages })
    const came = pages.map(({ name }) => read(`Chapters/${name}.md`)).join('\n\n')
    expect([made(hers, edits.filter(isUndecided)), came.trim(), byHand]).toEqual([[SLEPT], comes.join('\n\n'), []])
  },
)

test.each([
  [
    'goes to a new page as it is where the author has written another in its place',
    [SLEPT, ONE, NOON],
    ['Rain.', WIND],
  ],
  [
    'does not come to a new page where the author has joined it to one of another page',
    [SLEPT, ONE],
    [`Rain. ${WIND}`],
  ],
  ['goes to a new page where the author has joined it to one that stays', [`${SLEPT} ${WIND}`, ONE], ['Rain.']],
])('a paragraph %s', async (_, a, b) => {
  const { open, read, write } = await sentBook({
    'Chapters/A.md': [SLEPT, ONE, WIND].join('\n\n'),
    'Chapters/B.md': 'Rain.',
  })
  write({ 'Chapters/A.md': a.join('\n\n'), 'Chapters/B.md': b.join('\n\n') })
  const { edits } = await open({ edits: [change('A', WIND, '')], pages: [newPage('New', 'A', WIND)] })
  const comes = b[0] === 'Rain.'
  expect([read('Chapters/New.md').trim(), edits[0]?.outcome]).toEqual(comes ? [WIND, undefined] : ['', 'accepted'])
})

test.each([
  ['corrected', [`${NOON} ${SHUT}`], [NOON], SHUT],
  ['corrected, and written before,', [`${NOON} ${ASKED} ${SHUT}`], [`${NOON} ${ASKED}`], SHUT],
  ['parted', [`${NOON} Petra shut the shutters.`, 'Against the wind.'], undefined, WIND],
])(
  'the end of a paragraph with which a new page begins and that the author has %s stands there as she has it, or she is told',
  async (_, hers, stays, comes) => {
    const { open, read, write } = await sentBook({ 'Chapters/A.md': `${NOON} ${WIND}` })
    write({ 'Chapters/A.md': hers.join('\n\n') })
    const { edits, byHand } = await open({
      edits: [change('A', `${NOON} ${WIND}`, NOON)],
      pages: [newPage('New', 'A', WIND)],
    })
    expect([made(hers, edits), read('Chapters/New.md').trim()]).toEqual([stays ?? hers, comes])
    expect(byHand).toEqual(stays ? [] : [expect.stringContaining(`changed since: “${WIND}”.`)])
  },
)

const SPLIT = ['Petra closed the shutters.', 'Against the wind.'] as const

test.each([
  ['corrected', WIND, [NOON, SLEPT, WIND.replace('closed', 'shut')], [WIND.replace('closed', 'shut'), NOON, SLEPT]],
  ['split', WIND, [NOON, SLEPT, ...SPLIT], [...SPLIT, NOON, SLEPT]],
  ['parted by a new one', WIND, [NOON, SLEPT, SPLIT[0], ASKED, SPLIT[1]], [SPLIT[0], ASKED, SPLIT[1], NOON, SLEPT]],
  [
    'corrected, as he has,',
    WIND.replace('the wind', 'the rain'),
    [NOON, SLEPT, WIND.replace('closed', 'shut')],
    [WIND.replace('closed', 'shut').replace('the wind', 'the rain'), NOON, SLEPT],
  ],
  ['replaced', WIND, [NOON, SLEPT, ASKED], [NOON, SLEPT, ASKED]],
  ['deleted', WIND, [NOON, SLEPT], [NOON, SLEPT]],
])('a paragraph that the author has %s moves on its page only in her words', async (_, comes, hers, wanted) => {
  const { open, write } = await sentBook({ 'Chapters/A.md': ['It rained.', NOON, SLEPT, WIND].join('\n\n') })
  write({ 'Chapters/A.md': ['It rained.', ...hers].join('\n\n') })
  const cut = comes === WIND ? change('A', `${SLEPT}\n\n${WIND}`, SLEPT) : change('A', WIND, '')
  const { edits } = await open({ edits: [change('A', 'It rained.', `It rained.\n\n${comes}`), cut] })
  expect(made(['It rained.', ...hers], edits)).toEqual(['It rained.', ...wanted])
})

test.each([
  ['by one change', [change('A', `${SLEPT}\n\n${WIND}\n\n${ONE}`, SLEPT)]],
  ['each by its own', [change('A', WIND, ''), change('A', ONE, '')]],
])(
  'what the author has written between two paragraphs goes along where they move on their page, %s',
  async (_, cuts) => {
    const { open, write } = await sentBook({ 'Chapters/A.md': ['It rained.', NOON, SLEPT, WIND, ONE].join('\n\n') })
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
  const { edits, lost } = await open({
    edits: [change('A', 'It rained.', `It rained.\n\n${NEW}\n\n${WIND}`), change('A', `${SLEPT}\n\n${WIND}`, SLEPT)],
  })
  expect(lost).toEqual([])
  expect(made(hers, edits.filter(isUndecided))).toEqual(['It rained.', NEW, NOON, SLEPT])
})

test('what the author has written in the place of a paragraph does not go to its new page', async () => {
  const { open, write } = await sentBook({ 'Chapters/A.md': `${NOON}\n\n${WIND}`, 'Chapters/B.md': 'It rained.' })
  write({ 'Chapters/A.md': `${NOON}\n\n${ASKED}` })
  const { edits } = await open({ edits: [change('A', WIND, ''), change('B', 'It rained.', `It rained.\n\n${WIND}`)] })
  expect(edits.map(({ rebased }) => rebased)).toEqual([undefined, undefined])
})

test('a new page has the author’s correction of one chapter in no paragraph of another', async () => {
  const [first, second] = [NOON, ONE]
  const { open, read, write } = await sentBook({ 'Chapters/A.md': first, 'Chapters/B.md': second })
  write({ 'Chapters/A.md': first.replace('nobody', 'no one') })
  const edits = [change('A', first, ''), change('B', second, '')]
  await open({ edits, pages: [newPage('New', 'B', second)] })
  expect(read('Chapters/New.md')).toContain(second)
})

test('what stands on a new page waits for no other change that has words of it by chance', async () => {
  const edits = [
    change('A', 'Nell had a telescope of brass.', ''),
    change('B', 'It rained.', 'It rained. A telescope of brass stood there.'),
  ]
  async function movesOf(text: string) {
    const { open } = await sentBook({
      'Chapters/A.md': 'Nell had a telescope of brass.\n',
      'Chapters/B.md': 'It rained.\n',
    })
    return (await open({ edits, pages: [newPage('New', 'A', text)] })).edits[0]?.movesTo
  }
  expect(await movesOf('Nell had a')).toHaveLength(1)
  expect(await movesOf('So Nell had a telescope of brass.')).toBeUndefined()
})

test('a word that an AI app takes out on one page and writes on another makes no move of a paragraph', async () => {
  const { open } = await sentBook({
    'Chapters/A.md': 'Her scarf was red.\n',
    'Chapters/B.md': 'By dusk the sky was grey.\n',
  })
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
    write({ 'Chapters/A.md': 'Nell waited.\n' })
    const { added, edits } = await open({
      edits: [change('A', 'Nell waited.', replace)],
      pages: [newPage('New', 'A', 'Nell waited.')],
    })
    expect([added, edits[0]?.file, read('Chapters/New.md')]).toEqual([1, 'Chapters/A.md', 'Nell waited.'])
  },
)

test('the edits of a page go with it when the author joins it to another', async () => {
  const { root, open, write } = await sentBook({
    'Chapters/A.md': 'It rained.\n',
    'Chapters/B.md': 'Nell waited.\n\nShe slept.\n\nHe ran.\n',
  })
  write({ 'Chapters/A.md': 'It rained.\n\nNell waited.\n\nShe slept.\n\nHe ran home.\n' })
  rmSync(join(root, 'Chapters/B.md'))
  const edits = ['waited', 'Nell waited.\n\nShe slept.', 'He ran.', 'It rained.'].map((find) => change('B', find))
  const files = (await open({ edits })).edits.map(({ file }) => file)
  expect(files).toEqual(['Chapters/A.md', 'Chapters/A.md', 'Chapters/A.md', ''])
})

test('the edits of a page that the author has spread over others follow their paragraphs', async () => {
  const { root, open, write } = await sentBook({
    'Chapters/A.md': 'It rained.\n',
    'Chapters/B.md': 'Nell waited.\n\nShe slept.\n\nHe ran.\n',
    'Chapters/C.md': 'It snowed.\n',
  })
  write({ 'Chapters/A.md': 'It rained.\n\nNell waited.\n', 'Chapters/C.md': 'She slept.\n\nIt snowed.\n' })
  rmSync(join(root, 'Chapters/B.md'))
  const { edits } = await open({ edits: ['waited', 'She slept.', 'He ran.'].map((find) => change('B', find)) })
  expect(edits.map(({ file }) => file)).toEqual(['Chapters/A.md', 'Chapters/C.md', ''])
})

test('a paragraph is not cut on the page that both the author and the editor have made for it', async () => {
  const { open, write } = await sentBook({ 'Chapters/A.md': 'It rained.\n\nNell waited.\n' })
  write({ 'Chapters/A.md': 'It rained.\n', 'Chapters/Hers.md': 'Nell waited.\n' })
  const review = { edits: [change('A', 'Nell waited.', '')], pages: [newPage('His', 'A', 'Nell waited.')] }
  const openedOn = async () => (await open(review)).edits.map(({ file }) => file)
  expect(await openedOn()).toEqual(['Chapters/A.md'])
  write({ 'Chapters/His.md': 'She woke.\n\nNell waited.\n' })
  expect(await openedOn()).toEqual(['Chapters/A.md'])
})

test('a review brings its letter, renames and pages once, and none of it counts as the author’s change', async () => {
  const { open, read, changed } = await sentBook()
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
  expect(pageNames(opened.project)).toEqual(['First', 'B', 'X', 'Y', 'A', 'C'])
  expect([read('Chapters/B.md'), opened.project.chapters[0]?.unnumbered]).toEqual(['text of A', true])
  expect(opened).toMatchObject({ added: 3, letterFile: LETTER, summary: { changes: 3, remarks: 1, pages: 2 } })
  expect(opened.edits[0]).toMatchObject({ file: 'Chapters/B.md', by: 'Ada', color: '#aa0000' })
  for (const line of [
    ' · 3 changes, 1 remark, 3 new pages, 2 renamed*\n\nWell done.\n\n## Changes',
    '- **B**: “text” → “fine text” (Tone)\n- **C**: a paragraph break put in after “text of”\n',
    `- **C**: cut “text ¶ ${'x'.repeat(200)}”\n`,
    '- **C**, on “text”: Why?\n',
    '- **First**\n- **X**, after “B”\n',
  ])
    expect(read(LETTER)).toContain(line)
  expect(await changed()).toEqual([])

  const again = await open(review)
  expect([again.added, again.renamed, again.byHand, again.project]).toEqual([0, undefined, [], opened.project])
  expect((await open({ returnedAt: RETURNED + 1000 })).letterFile).toBe(LETTER.replace('.md', ' 2.md'))
})

test('the letter calls a page that is named only by a number as the sidebar does', async () => {
  const { open, read } = await sentBook(chapterFiles('Chapter 2', 'The Storm'), { style: { chapterNumbers: 'number' } })
  await open({
    edits: [change('Chapter 2'), remark('Chapter 2'), change('The Storm')],
  })
  for (const line of ['**Chapter 1**: “text”', '**Chapter 1**, on “text”', '**The Storm**:'])
    expect(read(LETTER)).toContain(line)
})

test('the letter says only of remarks that get a Note that they have one', async () => {
  const { open, write, read } = await sentBook({ 'Chapters/A.md': 'One.\n\nTwo.\n\nThree.\n\nNell waited.\n' })
  write({ 'Chapters/A.md': 'One.\n\nOne.\n\nTwo.\n', 'Chapters/B.md': 'Nell waited.\n' })
  const remarks = ['One', 'Two', 'Three', 'waited'].map((find) => remark('A', find))
  const { letterFile } = await open({
    edits: [...remarks, { ...remarks[0], page: 'New' }],
    pages: [newPage('New', 'A', 'One day.')],
  })
  const [, noted, byHand] = read(letterFile).split(/## (?:Remarks|To do by hand)/)
  expect(noted?.match(/on “.*”/g)).toEqual(['on “One”', 'on “Two”', 'on “waited”'])
  expect(byHand?.match(/a remark on .*/g)).toEqual(['a remark on “One”: “Why?”', 'a remark on “Three”: “Why?”'])
})

const [RAIN, DUG, DUSK] = [
  'It rained.',
  'He dug until noon, and found a spoon.',
  'He dug until dusk, and found a fork.',
]

test.each([
  ['corrected', DUG, [RAIN, 'He dug until noon, and found a silver spoon.', 'No.', DUSK, 'No.'], 1],
  ['corrected, and the other like it', DUG, [RAIN, DUG.replace('noon', 'one'), 'No.', `${DUSK} Alas.`, 'No.'], 1],
  ['split', DUG, [RAIN, 'He dug until noon.', 'He found a silver spoon.', 'No.', DUSK, 'No.'], 2],
  ['left below a corrected one', `${DUG}\n\nNo.`, [RAIN, DUG.replace('noon', 'one'), 'No.', DUSK, 'No.'], 2],
  ['made a question', `${DUG}\n\nNo.`, [RAIN, DUG, 'No?', DUSK, 'No.'], 2],
  ['deleted', DUG, [RAIN, 'No.', DUSK, 'No.'], undefined],
  ['deleted, and corrected one like it', DUG, [RAIN, 'No.', `${DUSK} Alas.`, 'No.'], undefined],
  ['deleted below another', `${DUG}\n\nNo.`, [RAIN, DUG, DUSK, 'No.'], undefined],
  ['replaced', DUG, [RAIN, 'Mary sang.', 'No.', DUSK, 'No.'], undefined],
])('a remark on a paragraph that the author has %s', async (_, find, now, expected) => {
  const { open, write } = await sentBook({ 'Chapters/A.md': [RAIN, DUG, 'No.', DUSK, 'No.'].join('\n\n') })
  write({ 'Chapters/A.md': now.join('\n\n') })
  const [edit] = (await open({ edits: [remark('A', find)] })).edits
  const own = edit?.rebased?.find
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
  write({ 'Chapters/A.md': 'It snowed.\n\n“I know.” said Tom.', 'Chapters/Split.md': 'Nell waited.\n\nTom ran.\n' })
  const edits = [change('A', 'rained', 'poured'), change('A', 'waited', 'slept'), change('A', '“I know.”', '')]
  await open({ edits })
  expect(read(LETTER)).toMatch(
    /3 changes.*## Changes\n[^#]*“waited”[^#]*## Changes that could not be placed[^#]*“rained”[^#]*“I know/s,
  )
})

test.each<[string, string[], string, number[]]>([
  ['corrected one', [DUG, DUSK.replace('a fork', 'two forks')], 'Elsewhere a lamp burned.', []],
  ['deleted one', [DUG], 'Elsewhere a lamp burned.', [1]],
  ['replaced both', ['Mary sang.'], 'Elsewhere a lamp burned.', [0, 1, 2]],
  ['replaced their new place', [DUG, DUSK], 'Nobody came.', [0, 1, 2]],
])('of paragraphs that go to another page, the author has %s', async (_, own, place, expected) => {
  const lamp = 'Elsewhere a lamp burned.'
  const { open, read, write } = await sentBook({
    'Chapters/A.md': [RAIN, DUG, DUSK].join('\n\n'),
    'Chapters/B.md': lamp,
  })
  write({ 'Chapters/A.md': [RAIN, ...own].join('\n\n'), 'Chapters/B.md': place })
  const cuts = [change('A', DUG, ''), change('A', DUSK, '')]
  const { edits, lost } = await open({ edits: [...cuts, change('B', lamp, [lamp, DUG, DUSK].join('\n\n'))] })
  expect(lost).toEqual(expected.map((index) => edits[index]?.id))
  const [, without = ''] = read(LETTER).split('## Changes that could not be placed')
  expect(without.includes('fork')).toBe(expected.length > 0)
})

const THINK = '“I think so.”'
const TABLE = '| Rope | Lamp |\n| --- | --- |\n| Knife | Bread |'

test.each([
  ['reworded', [RAIN, '“Perhaps.”', DUG], 0],
  ['deleted', [RAIN, DUG], 1],
  ['reworded with those beside it', ['It snowed.', '“Perhaps.”', 'Nobody dug.'], 1],
])(
  'a new paragraph has its place behind one that the author has %s, if the neighbours tell it',
  async (_, own, count) => {
    const { open, write } = await sentBook({ 'Chapters/A.md': [RAIN, '“I think so.”', DUG].join('\n\n') })
    write({ 'Chapters/A.md': own.join('\n\n') })
    const { lost } = await open({ edits: [change('A', '“I think so.”', '“I think so.”\n\nHe did not look at her.')] })
    expect(lost).toHaveLength(count)
  },
)

test('the letter says of nothing that the editor took from a page in the Trash that it is on its page', async () => {
  const { open, read, root } = await sentBook({ 'Chapters/A.md': [RAIN, DUG].join('\n\n'), 'Chapters/B.md': DUSK })
  rmSync(join(root, 'Chapters/A.md'))
  await open({ edits: [change('A', DUG, '')], pages: [newPage('New', 'B', DUG)] })
  expect(read(LETTER)).toMatch(/## Changes that could not be placed[^#]*spoon/)
  expect(read(LETTER)).not.toContain('## Changes\n')
})

test.each([
  ['below a table', `${TABLE}\n\n~`, [change('A', THINK, `He looked up.\n\n${THINK}`)], 'He looked up.\n\n~'],
  [
    'above a table, though he has corrected that paragraph, too',
    `${RAIN}\n\n~\n\n${TABLE}`,
    [change('A', THINK, `${THINK}\n\nHe looked up.`), change('A', THINK, '“I know so.”')],
    '~\n\nHe looked up.',
  ],
])(
  'a new paragraph stands beside the one that the author has reworded, and not in a cell: %s',
  async (_, page, edits, replace) => {
    const hers = '“Perhaps.”'
    const { open, write } = await sentBook({ 'Chapters/A.md': page.replace('~', THINK) })
    write({ 'Chapters/A.md': page.replace('~', hers) })
    const opened = await open({ edits })
    expect(opened.edits[0]?.rebased).toEqual({ find: hers, replace: replace.replace('~', hers) })
  },
)

test.each([
  ['put another page’s above it', [RAIN]],
  ['deleted the one above it', []],
])('a paragraph that moves above a table does not go into its first cell where the author has %s', async (_, above) => {
  const { open, write } = await sentBook({ 'Chapters/A.md': `${THINK}\n\n${TABLE}\n\n${DUG}`, 'Chapters/B.md': RAIN })
  write({ 'Chapters/A.md': [...above, TABLE, DUG].join('\n\n'), 'Chapters/B.md': '' })
  const { edits } = await open({
    edits: [change('A', THINK, `${THINK}\n\n${DUG}`), change('A', `Bread\n\n${DUG}`, 'Bread')],
  })
  expect(edits[0]?.rebased?.find).not.toBe('Rope')
})

const SCENES = [NOON, RAIN, '* * *', DUG, WIND, '* * *', DUSK]
const EXCHANGED = [NOON, RAIN, '* * *', DUSK, '* * *', DUG, WIND]
const SUNG = 'Carl sang a song about the rain.'

test.each([
  ['scenes that he exchanges keep the breaks between them', SCENES, SCENES, EXCHANGED, EXCHANGED],
  [
    'they do without the paragraph above that she has cut',
    SCENES,
    SCENES.toSpliced(1, 1),
    EXCHANGED,
    EXCHANGED.toSpliced(1, 1),
  ],
  [
    'paragraphs that she has joined go up, though he has corrected one',
    ['Storm', WIND, 'Bea sat by the stove.', SUNG],
    ['Storm', WIND, `Bea sat by the stove. ${SUNG}`],
    ['Storm', 'Bea sat by the stove.', RAIN, SUNG.replace('Carl', 'Paul'), WIND],
    ['Storm', 'Bea sat by the stove.', RAIN, SUNG.replace('Carl', 'Paul'), WIND],
  ],
])('a page stands in the editor’s order: %s', async (_, sent, hers, his, both) => {
  const [before, after] = [sent, his].map((lines) => lines.map((text) => ({ text })))
  const { open, write } = await sentBook({ 'Chapters/A.md': sent.join('\n') }, { format: 'classic' })
  write({ 'Chapters/A.md': hers.join('\n') })
  const { edits } = await open({ edits: pageEditsFromCopy('A', before ?? [], after ?? []).edits })
  expect(made(hers, edits)).toEqual(both)
})

test.each([
  RAIN,
  'Ann told all of them the whole story of the storm, the pier and the lost boat once more from its beginning.',
])(
  'the end of a chapter goes to a new page with what the author has written behind it, though a part of it stays: %s',
  async (staying) => {
    const end = `${NOON} ${staying} ${DUSK}`
    const { open, write } = await sentBook({ 'Chapters/A.md': [DUG, end].join('\n\n') })
    write({ 'Chapters/A.md': [DUG, end, WIND].join('\n\n') })
    const { lost } = await open({
      edits: [change('A', DUG, `${staying} ${DUG}`), change('A', end, '')],
      pages: [newPage('New', 'A', `${NOON} ${DUSK}`)],
    })
    expect(lost).toEqual([])
  },
)

test('neither the letter nor the window is told that a change is on its page that only another line has a place for', async () => {
  const { open, read, write } = await sentBook({ 'Chapters/A.md': [RAIN, DUG, DUSK].join('\n\n') })
  write({ 'Chapters/A.md': [RAIN, DUSK].join('\n\n') })
  const { edits, lost } = await open({
    edits: [change('A', DUG, DUG.replace('a spoon', 'one')), change('A', RAIN, '')],
  })
  expect(lost).toEqual([edits[0]?.id])
  expect(read(LETTER)).toMatch(/## Changes\n[^#]*rained[^#]*## Changes that could not be placed[^#]*spoon/)
})

test('of a copy that comes again, what had a place among the author’s new words has it still', async () => {
  const { open, root, write } = await sentBook({ 'Chapters/A.md': [RAIN, DUG].join('\n\n') })
  const edits = [change('A', RAIN, 'It poured.'), change('A', DUG, DUG.replace('a spoon', 'one'))]
  const first = await open({ edits })
  const own = change('A', 'All day there was thunder.', 'All day there was lightning.')
  await recordRebased(root, first.conversationId, { [first.edits[0]?.id ?? '']: own })
  write({ 'Chapters/A.md': own.find })
  const again = await open({ edits: [...edits, change('A', 'more')], returnedAt: RETURNED + 60_000 })
  expect(again.lost).toEqual(again.edits.slice(1).map(({ id }) => id))
})

test('the letter says only of what can be made of a change that it is on its page', async () => {
  const rest = 'Nobody in the inn spoke to him that night, or asked him: «\u00a0Why did you come?\u00a0»'
  // Spaces are no change.
  const paragraph = (man: string, looked: string) => `The ${man} came.  Ida thought he ${looked} tired.  ${rest}`
  const { open, read, write } = await sentBook({ 'Chapters/A.md': paragraph('tall man', 'looked') })
  write({ 'Chapters/A.md': paragraph('tall man', 'was') })
  await open({ edits: [change('A', paragraph('tall man', 'looked'), paragraph('man', 'seemed'))] })
  const [, onPage = '', byHand = ''] = read(LETTER).split(/^## .*/m)
  const toldIn = (part: string) => ['tall', 'seemed', 'spaces'].filter((word) => part.includes(word))
  expect([onPage, byHand].map(toldIn)).toEqual([['tall'], ['seemed']])
})

test('the letter says of no half of a move on a page that it is there once the author has cut what moves', async () => {
  const [rain, nell, tom] = ['It rained.', 'Nell waited at the gate for the last boat.', 'Tom ran.']
  const { open, read, write } = await sentBook({ 'Chapters/A.md': `${rain}\n\n${nell}\n\n${tom}\n` })
  write({ 'Chapters/A.md': `${rain}\n\n${tom}\n` })
  await open({ edits: [change('A', `${nell}\n\n${tom}`, tom), change('A', tom, `${tom}\n\n${nell}`)] })
  expect(read(LETTER)).toMatch(/## Changes that could not be placed[^#]*Nell[^#]*\n- [^#]*Nell/)
  expect(read(LETTER)).not.toContain('## Changes\n')
})

test.each([
  ['has corrected the words that he has', WIND, WIND.replace('closed', 'shut'), WIND.replace('closed', 'barred')],
  [
    'has cut a sentence that he has corrected',
    `${WIND} ${NOON}`,
    WIND,
    `${WIND} ${NOON.replace('nobody', 'hardly anybody')}`,
  ],
  ['has cut the sentence that he has left of it', `${WIND} ${NOON}`, NOON, WIND],
])(
  'the letter does not say of a paragraph that it moves to another page if the author %s',
  async (_, line, own, comes) => {
    const { open, read, write } = await sentBook({
      'Chapters/A.md': `It rained.\n\n${line}`,
      'Chapters/B.md': 'It snowed.',
    })
    write({ 'Chapters/A.md': `It rained.\n\n${own}` })
    const { edits, lost } = await open({
      edits: [change('A', line, ''), change('B', 'It snowed.', `It snowed.\n\n${comes}`)],
    })
    expect(lost).toEqual(edits.map(({ id }) => id))
    const [, told = ''] = read(LETTER).split('## Changes that could not be placed')
    expect(told).toContain(comes)
    expect(read(LETTER)).not.toContain('## Changes\n')
  },
)

test('opened again, a review leaves by hand only what its letter does and still has no place', async () => {
  const { open, write } = await sentBook({ 'Chapters/A.md': 'One.\n\nTwo.\n\nThree.\n' })
  const text = 'One.\n\nThree.\n\nFour.\n'
  write({ 'Chapters/A.md': text })
  const remarks = ['One', 'Two', 'Three'].map((find) => remark('A', find))
  const review = { handoffId: '', edits: [...remarks, change('A', 'Four', 'Five'), change('A', 'Six', 'Seven')] }
  const byHand = async () =>
    (await open(review, { fromAiApp: true })).edits.flatMap(({ byHand, find }) => (byHand ? find : []))
  expect(await byHand()).toEqual(['Two', 'Six'])
  write({ 'Chapters/A.md': 'Three.\n' })
  expect(await byHand()).toEqual(['Two', 'Six'])
  write({ 'Chapters/A.md': 'Two.\n' })
  expect(await byHand()).toEqual(['Six'])
})

test('a remark that comes again is no second Note, whatever the author has done with the first', async () => {
  const { open, root, project } = await sentBook()
  const due = async () => (await remarksDue(root)).map(({ edits }) => edits.map(({ page, find }) => `${page}: ${find}`))
  const edits = [remark('A'), remark('A'), remark('B')]
  const first = await open({ edits })
  expect(await due()).toEqual([['A: text', 'A: text', 'B: text']])
  await recordNotesMade(
    root,
    first.conversationId,
    first.edits.slice(0, 2).map(({ id }) => id),
  )
  await renamePageFile(project, 'Chapters/A.md', 'First')

  await open({ edits })
  expect(await due()).toEqual([['B: text']])
  const more = [...edits, remark('A'), remark('A', 'text of'), remark('C'), { ...remark('B'), reason: 'Who?' }]
  const later = { edits: more, returnedAt: RETURNED + 60_000 }
  const isNew = ['A: text', 'A: text of', 'C: text', 'B: text']
  await open(later)
  expect(await due()).toEqual([['B: text'], isNew])
  await open({ ...later, returnedAt: RETURNED + 120_000 })
  expect(await due()).toEqual([['B: text'], isNew])
  await open({ edits, editor: 'Bea', returnedAt: RETURNED + 180_000 })
  expect((await due()).at(-1)).toHaveLength(edits.length)
})

test('a Word file’s remark is no second Note where its words have changed since, or stand on another page', async () => {
  const { open, root } = await sentBook()
  const due = async () => (await remarksDue(root)).map(({ edits }) => edits.map(({ page, find }) => `${page}: ${find}`))
  const fromWord = (edits: object[], later: number) =>
    open({ handoffId: '', editor: 'Eve (Word)', returnedAt: RETURNED + later, edits }, { fromWord: true })
  await fromWord([remark('A'), remark('B', 'text of B')], 0)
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
  for (const [index, review] of reviews.entries()) expect((await open(review)).letterFile).toBe(letters[index])
})

test('a highlight outlasts a later review until it is taken off', async () => {
  const { open, project, root } = await sentBook()
  const review = { edits: [{ page: 'A', find: 'text', reason: 'Why?', mark: true }] }
  const { conversationId, edits } = await open(review)
  await open({ returnedAt: RETURNED + 5000, edits: [change('B')] })
  expect((await currentEditorReview(project))?.earlier).toMatchObject([{ conversationId, edits }])
  await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'gone' })
  expect((await currentEditorReview(project))?.earlier).toEqual([])
  expect((await open(review)).edits).toMatchObject([{ outcome: 'gone' }])
})

test('an editor’s undecided changes outlast another’s review of a later version, until he returns one too', async () => {
  const { open, project, send } = await sentBook()
  const { conversationId } = await open({ bookVersion: 1, edits: [change('A')] })
  const later = { handoffId: await send(), bookVersion: 2 }
  const earlier = async () => (await currentEditorReview(project))?.earlier?.map((review) => review.conversationId)
  const { conversationId: second } = await open({ ...later, editor: 'Bea', edits: [change('B')] })
  expect(await earlier()).toEqual([conversationId])
  await open({ ...later, edits: [change('C')] })
  expect(await earlier()).toEqual([second])
  const before = { editor: 'Bea', bookVersion: 1, returnedAt: RETURNED - 5000 }
  const { conversationId: openedLast } = await open({ ...before, edits: [change('A', 'text', 'words')] })
  expect(await earlier()).toEqual([second, openedLast])
})

test('what is left to decide of a Word file outlasts the next one, which may hold another chapter', async () => {
  const { open, project } = await sentBook()
  const fromWord = (more: object) => open({ handoffId: '', editor: 'Eve (Word)', ...more }, { fromWord: true })
  const { conversationId } = await fromWord({ edits: [change('A')] })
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
    const { conversationId, edits } = await open({ ...review, edits: [...review.edits, change('B', 'ran', 'fled')] })
    const later = { handoffId: await send(), bookVersion: 2, edits: [change('B', 'ran', 'went')] }
    const left = async () => {
      const { earlier = [] } = (await currentEditorReview(project)) ?? {}
      return earlier.flatMap((old) => old.edits.flatMap(({ find, outcome }) => (outcome ? [] : find)))
    }
    const ends = async (more: object) => {
      const { overtaken = [] } = await open({ ...later, ...more })
      return edits.flatMap(({ id, find }) => (overtaken.includes(id) ? find : []))
    }
    const brought = edits[0]?.movesTo ?? []
    if (brought.length > 0) {
      expect(await ends({})).toEqual(edits.map(({ find }) => find))
      expect(await left()).toEqual([])
      await recordEditOutcomes(root, conversationId, { [brought[0]!]: 'accepted' })
    }
    expect(await ends({})).toEqual(['ran'])
    expect(await left()).toEqual([WAITED])
    // Now he cuts it himself.
    expect(await ends({ returnedAt: RETURNED + 5000, edits: [...later.edits, cutsWaited] })).toEqual([WAITED, 'ran'])
    expect(await left()).toEqual([])
  },
)

test.each([
  ['has taken it off the other since', 'It rained.', 'gone'],
  ['has corrected it on the other', 'Nell waited on the old quay.', undefined],
])('of a paragraph that two pages had, one is cut unless the author %s', async (_, text, outcome) => {
  const { open, write } = await sentBook({
    'Chapters/A.md': `It rained.\n\n${WAITED}\n`,
    'Chapters/B.md': `It snowed.\n\n${WAITED}\n`,
  })
  write({ 'Chapters/A.md': `${text}\n` })
  const cut = change('B', WAITED, '')
  expect((await open({ edits: [cut] })).edits[0]?.outcome).toBe(outcome)
  // He wants it on neither, on a third page, or corrected.
  for (const more of [
    { edits: [cut, change('A', WAITED, '')] },
    { edits: [cut], pages: [newPage('New', 'B', WAITED)] },
    { edits: [change('B', WAITED, 'Nell waited on the pier.')] },
  ])
    expect((await open({ ...more, returnedAt: RETURNED + 5000 })).edits[0]?.outcome).toBeUndefined()
})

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
  const own =
    'Mine\n\nTom buried the letters. His uncle Mark knew, who left a mark.\n\n2 May: He hit me. I read. I was never on the ice.'
  const files = { 'Chapters/A.md': 'text of A\n\nMark my words!', 'Journal/Diary.md': own }
  const { open, project } = await sentBook(files)
  const { letterFile, edits } = await open(review)
  expect(letterFile).toBe(LETTER.replace('Production Notes', 'Journal'))
  // It would become a note on a page that goes to the editor.
  expect(edits.filter(({ comment }) => comment)).toEqual([])
  expect((await open(review)).letterFile).toBe(letterFile)
  const { entries } = await gatherPack(await loadProject(project.folder))
  expect(entries.filter(({ data }) => /Mine|letters|Mark’s|never/.test(Buffer.from(data).toString()))).toEqual([])
})

test('the letter of an AI app that asked for private pages is private, whatever its words', async () => {
  const { open } = await sentBook({ 'Chapters/A.md': 'text of A', 'Journal/Diary.md': 'Tom drowns in May.' })
  const review = aiReview({ comment: true }, 'You will kill him off, so I was gentle.')
  expect((await open(review)).letterFile).toContain('Production Notes/')
  const remarks = [...review.edits, { ...change('Diary', 'Tom'), comment: true }]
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
  const own = `I told Claude that Chapter Two is bad. Opening it hurts. ${words}`
  const { open, write } = await sentBook({ ...chapterFiles('A'), 'Journal/Diary.md': own })
  const harmless = '## The Opening\n\nThen it is good, but for Chapter One.\n\nClaude'
  expect((await open({ ...aiReview({}, harmless), editor: 'Claude' })).letterFile).toContain('Production Notes/')
  const review = aiReview({}, 'I read how Tom buried the letters.')
  const { letterFile } = await open(review)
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
  await recordEditOutcomes(root, first.conversationId, { [accepted!]: 'accepted', [rejected!]: 'rejected' })
  const more = { edits: [change('A', 'of A', 'by A'), ...edits], returnedAt: RETURNED + 60_000 }
  const outcomesOf = async (review: object) => (await open({ ...more, ...review })).edits.map(({ outcome }) => outcome)
  expect(await outcomesOf({})).toEqual([undefined, 'accepted', 'rejected', undefined])
  expect(await outcomesOf({ editor: 'Bea', returnedAt: RETURNED })).toEqual([
    undefined,
    undefined,
    undefined,
    undefined,
  ])
})

describe('of a copy that the editor has worked on again, only what is new is offered', () => {
  const [BADLY, WELL] = ['He ran the last ferry badly.', 'He ran the last ferry well.']
  const [SNOW, LAY] = ['Snow fell on the road.', 'The boats lay on the sand.']
  const SHORE = `${LAY} Nobody came.`
  const KIND = 'He was kind so long as he met a certain meekness in his wife.'
  const FILES = {
    'Chapters/A.md': `${BADLY}\n\nIt rained all night.\n\nNell waited.\n`,
    'Chapters/B.md': 'The dawn came late.\n\nShe slept on.\n',
    'Chapters/C.md': `${SNOW}\n\n${SHORE}\n\n${KIND}\n`,
  }
  const below = (page: string, find: string, added: string) => change(page, find, `${find}\n\n${added}`)
  const cut = (page: string, find: string) => change(page, find, '')
  const again = (minutes: number) => ({ returnedAt: RETURNED + minutes * 60_000 })
  const toDecide = ({ edits }: { edits: SuggestedEdit[] }) =>
    edits.flatMap(({ file, find, replace, outcome }) => (outcome ? [] : [[file?.slice(9, -3), find, replace]]))

  type Change = ReturnType<typeof change>
  test.each<[string, Change[], EditOutcome, object, string[][]]>([
    [
      'a correction of what was added',
      [below('A', 'Nell waited.', 'Tom slept.')],
      'accepted',
      { edits: [below('A', 'Nell waited.', 'Tom slept on.')] },
      [['A', 'Tom slept.', 'Tom slept on.']],
    ],
    [
      'a cut of the line above which he has added one',
      [below('A', 'It rained all night.', 'Tom slept.')],
      'accepted',
      { edits: [change('A', 'Nell waited.', 'Tom slept.')] },
      [['A', 'Nell waited.', '']],
    ],
    [
      'that a line which he added is joined to the next',
      [below('A', 'It rained all night.', 'Tom slept.')],
      'accepted',
      { edits: [change('A', 'Nell waited.', 'Tom slept. Nell waited.')] },
      [['A', 'Tom slept.\n\nNell waited.', 'Tom slept. Nell waited.']],
    ],
    [
      'a correction of a line that he repeated',
      [below('A', 'It rained all night.', 'It rained all night.')],
      'accepted',
      { edits: [below('A', BADLY, 'It rained all night long.')] },
      [['A', `${BADLY}\n\nIt rained all night.`, `${BADLY}\n\nIt rained all night long.`]],
    ],
    [
      'the other word of a rejected change',
      [change('A', BADLY, WELL)],
      'rejected',
      { edits: [change('A', BADLY, 'He ran the only ferry well.')] },
      [['A', BADLY, 'He ran the only ferry badly.']],
    ],
    [
      'what he has written over a rejected change, but not another that he has left',
      [change('A', BADLY, WELL), change('A', 'Nell waited.', 'Nell slept.')],
      'rejected',
      { edits: [change('A', BADLY, BADLY.replace('badly', 'alone')), change('A', 'Nell waited.', 'Nell slept.')] },
      [['A', BADLY, BADLY.replace('badly', 'alone')]],
    ],
    [
      'other words for a paragraph that she has rejected',
      [below('A', 'It rained all night.', 'Tom slept on the stairs.')],
      'rejected',
      { edits: [below('A', 'It rained all night.', 'Tom slept on the pier.')] },
      [['A', 'It rained all night.', 'It rained all night.\n\nTom slept on the pier.']],
    ],
    [
      'no part of a rejected paragraph from which he has only cut',
      [below('A', 'It rained all night.', 'Tom slept on the stairs. Nobody came.')],
      'rejected',
      { edits: [below('A', 'It rained all night.', 'Tom slept on the stairs.')] },
      [],
    ],
    [
      'a word before one that she has not let him cut, and that he has put back',
      [change('A', BADLY, BADLY.replace('last ', '')), change('A', 'Nell waited.', 'Nell slept.')],
      'rejected',
      { edits: [change('A', BADLY, BADLY.replace('He', 'Tom')), change('A', 'Nell waited.', 'Nell slept.')] },
      [['A', BADLY, BADLY.replace('He', 'Tom')]],
    ],
    [
      'a word of a paragraph that he has put back because she has not let him cut it',
      [cut('A', BADLY), change('A', 'Nell waited.', 'Nell slept.')],
      'rejected',
      { edits: [change('A', BADLY, WELL), change('A', 'Nell waited.', 'Nell slept.')] },
      [['A', BADLY, WELL]],
    ],
    [
      'a word of a paragraph that she has not let him split',
      [change('C', SHORE, 'The boats lay on the sand.\n\nNobody came.')],
      'rejected',
      { edits: [change('C', SHORE, 'The boats lay on the beach.\n\nNobody came.')] },
      [['C', SHORE, SHORE.replace('sand', 'beach')]],
    ],
    [
      'a word of a paragraph that she has not let him join to the next',
      [change('A', 'It rained all night.\n\nNell waited.', 'It rained all night. Nell waited.')],
      'rejected',
      { edits: [change('A', 'It rained all night.\n\nNell waited.', 'It rained all night. Nell slept.')] },
      [['A', 'Nell waited.', 'Nell slept.']],
    ],
    [
      'a word beside a sentence that she has not let him put into the paragraph before',
      [change('C', `${SNOW}\n\n${SHORE}`, `${SNOW} The boats lay on the sand.\n\nNobody came.`)],
      'rejected',
      {
        edits: [
          change('C', `${SNOW}\n\n${SHORE}`, 'Rain fell on the road. The boats lay on the sand.\n\nNobody came.'),
        ],
      },
      [['C', SNOW, 'Rain fell on the road.']],
    ],
    [
      'a word above a sentence that she has not let him put there, and one that he has written in its place',
      [change('C', `${SNOW}\n\n${SHORE}`, `${SNOW} ${LAY}`), below('C', `${SNOW}\n\n${SHORE}`, 'Everybody slept.')],
      'rejected',
      {
        edits: [
          change('C', `${SNOW}\n\n${SHORE}`, `Rain fell on the road. ${LAY}`),
          below('C', `${SNOW}\n\n${SHORE}`, 'Everybody slept.'),
        ],
      },
      [['C', SNOW, 'Rain fell on the road.']],
    ],
    [
      'the whole of a phrase that he has reworded twice',
      [change('C', KIND, 'He was kind so long as his wife was meek.')],
      'rejected',
      { edits: [change('C', KIND, 'He was kind as long as his wife obeyed.')] },
      [['C', KIND, 'He was kind as long as his wife obeyed.']],
    ],
    [
      'what was taken back',
      [change('A', BADLY, WELL), change('B', 'She slept on.', 'She woke.')],
      'accepted',
      { edits: [change('B', 'She slept on.', 'She woke.')] },
      [['A', WELL, BADLY]],
    ],
    [
      'nothing against what was accepted, where he has begun anew in another copy',
      [change('A', BADLY, WELL)],
      'accepted',
      { edits: [change('B', 'She slept on.', 'She woke.')] },
      [['B', 'She slept on.', 'She woke.']],
    ],
    ['nothing of a rejected change that was taken back', [change('A', BADLY, WELL)], 'rejected', { edits: [] }, []],
    [
      'nothing of a new paragraph that she has refused, on another page',
      [below('A', 'Nell waited.', KIND)],
      'rejected',
      { edits: [below('B', 'She slept on.', KIND)] },
      [],
    ],
    [
      'a word of a paragraph that she has not let him reword on another page, where she has it',
      [cut('A', BADLY), below('B', 'She slept on.', WELL)],
      'rejected',
      {
        edits: [
          cut('A', BADLY),
          below('A', 'Nell waited.', 'Tom slept.'),
          below('B', 'She slept on.', WELL.replace('ferry', 'boat')),
        ],
      },
      [
        ['A', BADLY, BADLY.replace('ferry', 'boat')],
        ['A', 'Nell waited.', 'Nell waited.\n\nTom slept.'],
      ],
    ],
    [
      'that a paragraph goes to another page, without the sentence that she has not let him put into it from the one above',
      [change('C', `${SHORE}\n\n${KIND}`, `${LAY}\n\nIt grew dark. Nobody came. ${KIND}`)],
      'rejected',
      {
        edits: [
          change('C', `${SHORE}\n\n${KIND}`, LAY),
          below('B', 'She slept on.', `It grew dark. Nobody came. ${KIND}`),
        ],
      },
      [
        ['B', 'She slept on.', `She slept on.\n\n${KIND}`],
        ['C', KIND, ''],
      ],
    ],
    [
      'that a paragraph goes to another page, in her words but for what he has changed since',
      [change('A', BADLY, WELL)],
      'rejected',
      { edits: [cut('A', BADLY), below('B', 'She slept on.', WELL.replace('ferry', 'boat'))] },
      [
        ['A', BADLY, ''],
        ['B', 'She slept on.', `She slept on.\n\n${BADLY.replace('ferry', 'boat')}`],
      ],
    ],
    [
      'that a paragraph goes to another page with a sentence that she has not let him cut from it',
      [change('C', SHORE, LAY)],
      'rejected',
      { edits: [cut('C', SHORE), below('B', 'She slept on.', LAY)] },
      [
        ['B', 'She slept on.', `She slept on.\n\n${SHORE}`],
        ['C', SHORE, ''],
      ],
    ],
    [
      'a correction of what was moved on its page',
      [cut('A', 'It rained all night.'), below('A', 'Nell waited.', 'It rained all night.')],
      'accepted',
      { edits: [cut('A', 'It rained all night.'), below('A', 'Nell waited.', 'It snowed all night.')] },
      [['A', 'It rained all night.', 'It snowed all night.']],
    ],
    [
      'a cut of what was rewritten above a paragraph that went to another page',
      [
        change('A', `${BADLY}\n\nIt rained all night.`, 'Tom slept.\n\nIt rained all night.'),
        cut('A', 'It rained all night.'),
        below('B', 'She slept on.', 'It rained all night.'),
      ],
      'accepted',
      { edits: [cut('A', `${BADLY}\n\nIt rained all night.`), below('B', 'She slept on.', 'It rained all night.')] },
      [['A', 'Tom slept.', '']],
    ],
    [
      'a paragraph that was cut and is back with another word',
      [cut('A', 'It rained all night.')],
      'accepted',
      { edits: [change('A', 'It rained all night.', 'It snowed all night.')] },
      [['A', BADLY, `${BADLY}\n\nIt snowed all night.`]],
    ],
    [
      'what stands beside a cut that was rejected',
      [cut('A', 'It rained all night.')],
      'rejected',
      { edits: [change('A', 'It rained all night.', 'Tom slept.')] },
      [['A', BADLY, `${BADLY}\n\nTom slept.`]],
    ],
    [
      'also a cut whose words tell where something is to do by hand',
      [change('A', BADLY, WELL)],
      'accepted',
      {
        edits: [change('A', BADLY, 'He ran the last ferry slowly.'), cut('A', 'It rained all night.')],
        notPlaceable: ['On “A”, after “It rained all night.”, your editor added a line break.'],
      },
      [
        ['A', WELL, 'He ran the last ferry slowly.'],
        ['A', 'It rained all night.', ''],
      ],
    ],
    [
      'nothing back at its old place that is to be put elsewhere by hand',
      [cut('A', 'It rained all night.'), change('A', BADLY, WELL)],
      'accepted',
      {
        edits: [change('A', BADLY, WELL)],
        notPlaceable: ['On “A”, after “x”, your editor put a paragraph that stood elsewhere: “It rained all night.”'],
      },
      [],
    ],
    [
      'a correction on a page that was renamed meanwhile',
      [below('B', 'She slept on.', 'Tom slept.')],
      'accepted',
      { edits: [below('Dawn', 'She slept on.', 'Tom woke.')], renamed: [rename('B', 'Dawn')] },
      [['Dawn', 'Tom slept.', 'Tom woke.']],
    ],
  ])('%s', async (_, edits, outcome, second, offered) => {
    const { open, root } = await sentBook(FILES)
    const first = await open({ edits })
    const outcomes = Object.fromEntries(first.edits.map(({ id }) => [id, outcome]))
    await recordEditOutcomes(root, first.conversationId, outcomes)
    const { letterFile, ...opened } = await open({ ...again(1), ...second })
    expect(toDecide(opened)).toEqual(offered)
    const reopened = await open({ ...again(1), ...second })
    expect([toDecide(reopened), reopened.letterFile]).toEqual([offered, letterFile])
    expect(toDecide(await open({ edits }))).toEqual([])
  })

  test('a paragraph that he has put back elsewhere moves there, and a word that he has cut from it stays away when he goes on', async () => {
    const sent = ['Nell waited.', 'Tom ran the last old ferry to the island.', 'It rained all night.']
    const { open, root, write } = await sentBook({ 'Chapters/A.md': sent.join('\n\n') })
    const gone = cut('A', sent[1]!)
    const first = await open({ edits: [gone] })
    await recordEditOutcomes(root, first.conversationId, { [first.edits[0]!.id]: 'rejected' })
    const put = (line: string) => ({ edits: [gone, below('A', sent[2]!, line)] })
    const [shorter, last] = ['Tom ran the ferry to the island.', 'Tom took the ferry to the island.']
    const second = await open({ ...again(1), ...put(shorter) })
    expect(toDecide(second)).toEqual([
      ['A', sent[1], ''],
      ['A', sent[2], `${sent[2]}\n\n${shorter}`],
    ])
    const outcomes = second.edits.map(({ id }) => [id, 'accepted'])
    await recordEditOutcomes(root, second.conversationId, Object.fromEntries(outcomes))
    write({ 'Chapters/A.md': [sent[0], sent[2], shorter].join('\n\n') })
    expect(toDecide(await open({ ...again(2), ...put(last) }))).toEqual([['A', shorter, last]])
  })

  test('a sentence that he moves goes in her words where she has rejected his, and takes no change beside it along', async () => {
    const [lamp, his] = ['The lamp in the hall was lit.', 'Not a single soul had lit the lamp.']
    const { open, root } = await sentBook({ 'Chapters/A.md': `Tom slept. ${lamp}\n\nIt rained.\n\nNell waited.\n` })
    const first = [change('A', `Tom slept. ${lamp}`, `Tom slept. ${his}`), change('A', 'Nell waited.', 'Nell sat up.')]
    const { edits, conversationId } = await open({ edits: first })
    await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'rejected' })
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

  test('a sentence that has come to another page with an earlier return is known to stand there', async () => {
    const [tide, nell, dog] = ['The tide went out slowly.', 'Nell waited for the last boat.', 'A dog barked.']
    const { open, root, write } = await sentBook({ 'Chapters/A.md': `${tide} ${nell}\n`, 'Chapters/B.md': `${dog}\n` })
    const cut = change('A', `${tide} ${nell}`, tide)
    const { edits, conversationId } = await open({ edits: [cut, change('B', dog, `${dog} ${nell}`)] })
    await recordEditOutcomes(root, conversationId, { [edits[1]!.id]: 'accepted' })
    write({ 'Chapters/B.md': `${dog} ${nell}\n` })
    const opened = await open({ ...again(1), edits: [cut, change('B', dog, `${dog} ${nell} It was Sunday.`)] })
    expect(opened.edits.find(({ page, outcome }) => page === 'A' && !outcome)?.standsOn).toBe('B')
  })

  test('the letter has all of it, also where a rejected change leaves a place only for a part', async () => {
    const sent = 'Snow fell on the road. Tom slept.'
    const { open, root, read } = await sentBook({ 'Chapters/A.md': sent })
    const first = await open({ edits: [change('A', sent, 'Snow lay on the road. Tom slept.')] })
    await recordEditOutcomes(root, first.conversationId, { [first.edits[0]!.id]: 'rejected' })
    const { letterFile } = await open({
      ...again(1),
      edits: [change('A', sent, 'Snow melted on the road. Tom woke.')],
    })
    expect(read(letterFile)).toContain('melted')
  })

  const LATE = 'It was late. Nobody came. The *lamp* burned low.'
  const ROSE = 'The wind rose.'
  test.each<[string, string[], string[]?, string[]?, string[]?]>([
    ['a rewritten paragraph', ['Everyone had gone to bed.']],
    ['a cut of a sentence', [LATE.replace('Nobody came. ', '')]],
    ['a cut of a paragraph', []],
    ['a new sentence', [`${LATE} ${ROSE}`]],
    ['a new paragraph', [LATE, ROSE]],
    ['a split', LATE.split(/ (?=The)/)],
    [
      'a cut that he has taken back, and made behind it,',
      [`${LATE} ${ROSE}`.replace('Nobody came. ', '')],
      [LATE],
      [LATE],
      [`${LATE} ${ROSE}`],
    ],
    [
      'a word beside one that he has corrected since',
      [LATE.replace('came', 'stirred')],
      [LATE.replace('came', 'stirred').replace('was', 'grew')],
      [LATE.replace('was', 'grew')],
    ],
    [
      'a new place for one, and a word of the next',
      [LATE.replace('came', 'stirred'), ROSE],
      [LATE.replace('came', 'stirred'), ROSE],
      [ROSE, LATE],
      [ROSE, LATE],
    ],
  ])(
    'not, in the chapter that he makes of it, %s that she has refused',
    async (_, first, his = first, comes = [LATE], was = [LATE]) => {
      const plain = (text: string) => text.replaceAll('*', '')
      const goes = (lines: string[]) => ['Nell waited.', ...lines, 'It rained all night.'].join('\n\n')
      const sent = goes(was)
      const { open, root, read } = await sentBook({ 'Chapters/A.md': `${BADLY}\n\n${sent}` })
      const { edits, conversationId } = await open({ edits: [change('A', plain(sent), plain(goes(first)))] })
      await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'rejected' })
      const chapter = (text: string) => ({ edits: [cut('A', plain(sent))], pages: [newPage('New', 'A', text)] })
      const opened = await open({ ...again(1), ...chapter(goes(his)) })
      expect(read('Chapters/New.md').trim()).toBe(goes(comes))
      expect(made([BADLY, ...plain(sent).split('\n\n')], opened.edits.filter(isUndecided))).toEqual([BADLY])
      // Nor is it a change of that chapter when he goes on.
      const more = await open({ ...again(2), ...chapter(goes(his).replace('rained', 'snowed')) })
      expect(toDecide(more).filter(([page]) => page === 'New')).toEqual([
        ['New', 'It rained all night.', 'It snowed all night.'],
      ])
    },
  )

  test('not, in a chapter that begins with it, the only paragraph that he had added, and she refused', async () => {
    const { open, root, read } = await sentBook(FILES)
    const { edits, conversationId } = await open({ edits: [below('A', BADLY, 'Tom slept on the stairs.')] })
    await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'rejected' })
    const goes = 'It rained all night.\n\nNell waited.'
    const pages = [newPage('New', 'A', `Tom slept on the stairs.\n\n${goes}`)]
    await open({ ...again(1), edits: [cut('A', goes)], pages })
    expect(read('Chapters/New.md').trim()).toBe(goes)
  })

  test('a paragraph that moves on leaves the page to which it went first, once it stands on the next', async () => {
    const { open, root } = await sentBook(FILES)
    const gone = cut('A', 'It rained all night.')
    const first = await open({ edits: [gone, below('B', 'She slept on.', gone.find)] })
    const outcomes = Object.fromEntries(first.edits.map(({ id }) => [id, 'accepted']))
    await recordEditOutcomes(root, first.conversationId, outcomes)
    const opened = await open({ ...again(1), edits: [gone, below('C', 'Snow fell on the road.', gone.find)] })
    const [brought, taken] = opened.edits.filter(({ outcome }) => !outcome)
    expect([brought?.page, taken?.page, taken?.find, taken?.replace]).toEqual(['C', 'B', gone.find, ''])
    expect(taken?.movesTo).toEqual([brought?.id])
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
    await recordEditOutcomes(root, first.conversationId, outcomes)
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
      const own = outcome === 'accepted' ? WELL : BADLY
      write({ 'Chapters/A.md': FILES['Chapters/A.md'].replace(BADLY, own) })
      if (outcome) await recordEditOutcomes(root, first.conversationId, { [first.edits[0]!.id]: outcome })
      const others = ['It rained all night.', 'Nell waited.']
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

  test('the words of a new page leave it where that was all that he had returned, and he has joined it to another since', async () => {
    const { open } = await sentBook(FILES)
    await open({ pages: [newPage('New', 'A', 'The fountain dripped all night.')] })
    const opened = await open({ ...again(1), edits: [below('B', 'She slept on.', 'The fountain dripped all night.')] })
    expect(toDecide(opened)).toContainEqual(['New', 'The fountain dripped all night.', ''])
  })

  test('a paragraph that the author has accepted on a page leaves it where that is joined to another, though it was still to leave its first', async () => {
    const [rain, dust] = ['It rained all night.', 'Dust covered the old ladder.']
    const pages = { 'Chapters/A.md': `${rain}\n`, 'Chapters/B.md': 'She slept on.\n', 'Chapters/C.md': `${dust}\n` }
    const { open, write, root } = await sentBook(pages)
    const first = await open({ edits: [below('A', rain, dust), cut('C', dust)] })
    await recordEditOutcomes(root, first.conversationId, { [first.edits[0]!.id]: 'accepted' })
    write({ 'Chapters/A.md': `${rain}\n\n${dust}\n` })
    const opened = await open({
      ...again(1),
      edits: [below('B', 'She slept on.', `${rain}\n\n${dust}`), cut('A', rain), cut('C', dust)],
      notPlaceable: ['Your editor put words of the page “A” on other pages and removed it.'],
    })
    const onPage = opened.edits.filter(({ file, outcome }) => file === 'Chapters/A.md' && !outcome)
    expect(made([rain, dust], onPage)).toEqual([])
  })

  test.each([
    ['leaves it', false],
    ['stays on it where she has deleted it from the old page', true],
  ])('a paragraph of a new page that its editor has joined to the old one again %s', async (_, isDeleted) => {
    const [rain, nell] = ['It rained all night.', 'Nell waited for the last boat.']
    const { open, write } = await sentBook({ 'Chapters/A.md': `${rain}\n\n${nell}\n`, 'Chapters/B.md': 'She slept.\n' })
    await open({ edits: [cut('A', nell), change('B', 'slept', 'sat')], pages: [newPage('New', 'A', nell)] })
    if (isDeleted) write({ 'Chapters/A.md': `${rain}\n` })
    const opened = await open({ ...again(1), edits: [change('B', 'slept', 'sat')] })
    const onNew = opened.edits.filter(({ file, outcome }) => file === 'Chapters/New.md' && !outcome)
    expect(made([nell], onNew)).toEqual(isDeleted ? [nell] : [])
  })

  test('a page that its editor has removed keeps the refrain that he has also given to a song of his own', async () => {
    const refrain = 'And home the weary sailors go.'
    const { open } = await sentBook({ 'Chapters/A.md': `${refrain}\n\nThe boats lie on the sand.\n` })
    const notPlaceable = ['Your editor removed or renamed the page “A”.']
    const song = (line: string) => ({ notPlaceable, pages: [newPage('Song', 'A', `${refrain}\n\n${line}`)] })
    await open(song('The sun is on the hill.'))
    const opened = await open({ ...again(1), ...song('The sun is on the mill.') })
    expect(toDecide(opened)).toEqual([['Song', 'The sun is on the hill.', 'The sun is on the mill.']])
  })

  test('a sentence goes to a new page, though one like it has come with an earlier return', async () => {
    const { open } = await sentBook(FILES)
    const song = newPage('Song', 'A', 'Nobody waited. So it rained on all of the night boats.')
    await open({ pages: [song] })
    const pages = [song, newPage('New', 'A', 'It rained all night.')]
    const { edits } = await open({ ...again(1), edits: [cut('A', 'It rained all night.')], pages })
    expect(edits.map(({ outcome, standsOn }) => [outcome, standsOn])).toEqual([[undefined, 'New']])
  })

  test('a chapter of his that he has removed since keeps an answer that another has, too', async () => {
    const { open } = await sentBook({ 'Chapters/A.md': 'Tom slept.\n\n“Yes.”\n' })
    const slept = (then: string) => ({ edits: [change('A', 'Tom slept.', then)] })
    await open({ ...slept('Tom woke.'), pages: [newPage('X', 'A', 'Nobody came to the door.\n\n“Yes.”')] })
    const opened = await open({ ...again(1), ...slept('Tom woke up.') })
    expect(toDecide(opened)).toEqual([['A', 'Tom slept.', 'Tom woke up.']])
  })

  test('a line break on a page that came with an earlier return is left to put in by hand only if it is new', async () => {
    const verse = 'Go down,\\\nmy dear.'
    const { open } = await sentBook({ 'Chapters/A.md': `Tom slept.\n\n${verse}\n` })
    const saidOf = async (minutes: number, text: string) => {
      const edits = text.includes(verse) ? [cut('A', 'Go down,\ufffcmy dear.')] : []
      return (await open({ ...again(minutes), edits, pages: [newPage('New', 'A', text)] })).byHand
    }
    expect(await saidOf(0, 'It rained all night.')).toEqual([])
    expect(await saidOf(1, `It rained all night.\n\n${verse}`)).toEqual([])
    expect(await saidOf(2, 'It rained\\\nall night.')).toEqual([expect.stringContaining('added a line break')])
  })

  test.each(['X', 'New'])(
    'a paragraph of a page that came with an earlier return, named %s now, leaves it only for its next one',
    async (name) => {
      const { open } = await sentBook(FILES)
      const text = '# X\n\nTom slept until the boats came home.\n\nNell sat up.'
      await open({ pages: [newPage('X', 'B', text)] })
      const pages = [newPage(name, 'B', `# ${name}\n\nTom slept until the boats came home.`)]
      const { edits } = await open({ ...again(1), edits: [below('A', BADLY, 'Nell sat up.')], pages })
      const [brought, taken] = [BADLY, 'Nell sat up.'].map((find) => edits.find((edit) => edit.find === find))
      expect([taken?.page, taken?.movesTo, taken?.standsOn]).toEqual([name, [brought?.id], undefined])
    },
  )

  test('what went to a page of the editor’s own is not cut there when the author has removed its old page', async () => {
    const { open, root } = await sentBook(FILES)
    const edits = [cut('B', 'The dawn came late.'), cut('B', 'She slept on.')]
    const pages = [newPage('X', 'A', '# X\n\nThe dawn came late.\n\nShe slept on.')]
    await open({ edits, pages })
    rmSync(join(root, 'Chapters/B.md'))
    const more = { edits: [...edits, change('C', 'Snow', 'Sleet')], pages }
    expect(toDecide(await open({ ...again(1), ...more })).map(([page]) => page)).toEqual(['', '', 'C'])
  })

  test('a paragraph that he has moved on from a page is cut there once, though its first page is gone', async () => {
    const { open, root, write } = await sentBook(FILES)
    const cuts = [cut('B', 'The dawn came late.'), cut('B', 'She slept on.')]
    const both = cuts.map(({ find }) => find).join('\n\n')
    const first = await open({ edits: [...cuts, below('A', 'Nell waited.', both)] })
    await recordEditOutcomes(root, first.conversationId, { [first.edits.at(-1)!.id]: 'accepted' })
    write({ 'Chapters/A.md': `${FILES['Chapters/A.md']}\n${both}\n` })
    rmSync(join(root, 'Chapters/B.md'))
    const opened = await open({ ...again(1), edits: [...cuts, below('C', 'Snow fell on the road.', both)] })
    const onA = opened.edits.filter(({ file, outcome }) => file === 'Chapters/A.md' && !outcome)
    expect(onA.map(({ find, movesTo }) => [find, movesTo?.length])).toEqual(cuts.map(({ find }) => [find, 1]))
  })

  test('a correction of what was accepted follows its paragraph to the page where the author has put it', async () => {
    const { open, root, write } = await sentBook(FILES)
    const { edits, conversationId } = await open({ edits: [change('A', BADLY, WELL)] })
    await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'accepted' })
    write({ 'Chapters/A.md': 'Nell waited.\n', 'Chapters/Split.md': `${WELL}\n\nIt rained all night.\n` })
    const slowly = WELL.replace('well', 'slowly')
    const opened = await open({ ...again(1), edits: [change('A', BADLY, slowly)] })
    expect(toDecide(opened)).toEqual([['Split', WELL, slowly]])
  })

  test('what he has moved and corrected since keeps what the author had written beside it', async () => {
    const { open, root, write } = await sentBook(FILES)
    const rained = 'It rained all night.'
    const moved = [change('A', BADLY, `${rained}\n\n${BADLY}`), change('A', `${BADLY}\n\n${rained}`, BADLY)]
    write({ 'Chapters/A.md': FILES['Chapters/A.md'].replace('rained', 'snowed') })
    const { edits, conversationId } = await open({ edits: moved })
    await recordEditOutcomes(root, conversationId, Object.fromEntries(edits.map(({ id }) => [id, 'accepted'])))
    write({ 'Chapters/A.md': `It snowed all night.\n\n${BADLY}\n\nNell waited.\n` })
    const more = [cut('A', BADLY), change('A', rained, `${rained}\n\n${WELL}`)]
    expect(toDecide(await open({ ...again(1), edits: more }))).toEqual([['A', BADLY, WELL]])
  })

  test('what has come to its new page is cut where the author has put it since, and not on the new one', async () => {
    const { open, root, write } = await sentBook(FILES)
    const moved = [cut('A', 'It rained all night.'), below('B', 'She slept on.', 'It rained all night.')]
    const { edits, conversationId } = await open({ edits: moved })
    await recordEditOutcomes(root, conversationId, { [edits[1]!.id]: 'accepted' })
    write({
      'Chapters/A.md': `${BADLY}\n`,
      'Chapters/B.md': `${FILES['Chapters/B.md']}\nIt rained all night.\n`,
      'Chapters/Split.md': 'It rained all night.\n\nNell waited.\n',
    })
    const more = [...moved, change('C', 'Snow', 'Sleet')]
    expect(toDecide(await open({ ...again(1), edits: more })).map(([page]) => page)).toEqual(['Split', 'C'])
  })

  test('what was accepted on its new page leaves the old one only while it stands there', async () => {
    const { open, root } = await sentBook(FILES)
    const moved = [cut('A', 'It rained all night.'), below('B', 'She slept on.', 'It rained all night.')]
    const { edits, conversationId } = await open({ edits: moved })
    await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'gone', [edits[1]!.id]: 'accepted' })
    const more = below('B', 'She slept on.', 'It rained all night.\n\nTom ran.')
    const opened = await open({ ...again(1), edits: [moved[0], more] })
    expect(opened.edits.map(({ page, standsOn }) => [page, standsOn])).toEqual([
      ['A', 'B'],
      ['B', undefined],
    ])
  })

  test('what has come from a page that the author then removed is not cut at its new place', async () => {
    const { open, root, write } = await sentBook(FILES)
    const cuts = ['The dawn came late.', 'She slept on.'].map((line) => cut('B', line))
    const joined = below('A', 'Nell waited.', 'The dawn came late.\n\nShe slept on.')
    const { edits, conversationId } = await open({ edits: [...cuts, joined] })
    await recordEditOutcomes(root, conversationId, { [edits[2]!.id]: 'accepted' })
    write({ 'Chapters/A.md': `${FILES['Chapters/A.md']}\nThe dawn came late.\n\nShe slept on.\n` })
    rmSync(join(root, 'Chapters/B.md'))
    const more = { ...joined, replace: `${joined.replace}\n\nTom ran.` }
    for (const _ of ['first', 'opened again'])
      expect(toDecide(await open({ ...again(1), edits: [...cuts, more] }))).toEqual([
        ...cuts.map(({ find }) => ['', find, '']),
        ['A', 'She slept on.', 'She slept on.\n\nTom ran.'],
      ])
  })

  test('a paragraph that the author has refused at its new place is not cut at its old one', async () => {
    const { open, root } = await sentBook(FILES)
    const [gone, slept] = [cut('A', 'It rained all night.'), change('A', 'Nell waited.', 'Nell slept.')]
    const came = below('B', 'She slept on.', gone.find)
    const { edits, conversationId } = await open({ edits: [gone, came, slept] })
    const outcomes = ['gone', 'rejected', 'accepted'] as const
    const decisions = Object.fromEntries(edits.map(({ id }, index) => [id, outcomes[index]!]))
    await recordEditOutcomes(root, conversationId, decisions)
    const woke = { ...slept, replace: 'Nell woke.' }
    expect(toDecide(await open({ ...again(1), edits: [gone, came, woke] }))).toEqual([
      ['A', 'Nell slept.', 'Nell woke.'],
    ])
  })

  test.each([
    ['corrected', 'It snowed all night.'],
    ['followed by another', 'It rained all night.\n\nTom ran.'],
  ])('a paragraph whose move she refused is %s where she has it, and not cut there', async (_, words) => {
    const { open, root, write } = await sentBook(FILES)
    const gone = cut('A', 'It rained all night.')
    const { edits, conversationId } = await open({ edits: [gone, below('B', 'She slept on.', gone.find)] })
    await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'gone', [edits[1]!.id]: 'rejected' })
    const more = { edits: [gone, below('B', 'She slept on.', words)] }
    const opened = await open({ ...again(1), ...more })
    expect(toDecide(opened)).toEqual([['A', gone.find, words]])
    await recordEditOutcomes(root, opened.conversationId, { [opened.edits.at(-1)!.id]: 'accepted' })
    write({ 'Chapters/A.md': FILES['Chapters/A.md'].replace(gone.find, words) })
    expect(toDecide(await open({ ...again(2), ...more }))).toEqual([])
  })

  const RAIN = 'It rained all night.'
  test.each<[string, Change[], string[][]]>([
    ['is put back', [], []],
    [
      'is put back with another word',
      [change('A', RAIN, 'It snowed all night.')],
      [['A', RAIN, 'It snowed all night.']],
    ],
    [
      'is put back into the next',
      [change('A', `${RAIN}\n\nNell waited.`, `${RAIN} Nell waited.`)],
      [['A', `${RAIN}\n\nNell waited.`, `${RAIN} Nell waited.`]],
    ],
    ['is cut', [cut('A', RAIN)], [['A', RAIN, '']]],
    [
      'goes to a third page',
      [cut('A', RAIN), below('C', KIND, RAIN)],
      [
        ['C', KIND, `${KIND}\n\n${RAIN}`],
        ['A', RAIN, ''],
      ],
    ],
  ])('a paragraph whose move she refused %s', async (_, changes, offered) => {
    const { open, root } = await sentBook(FILES)
    const better = change('A', BADLY, WELL)
    const { edits, conversationId } = await open({ edits: [better, cut('A', RAIN), below('B', 'She slept on.', RAIN)] })
    const outcomes = ['accepted', 'gone', 'rejected'] as const
    const decisions = Object.fromEntries(edits.map(({ id }, index) => [id, outcomes[index]!]))
    await recordEditOutcomes(root, conversationId, decisions)
    expect(toDecide(await open({ ...again(1), edits: [better, ...changes] }))).toEqual(offered)
  })

  test('the cut of a paragraph that has gone to another page', async () => {
    const { open, root, write } = await sentBook(FILES)
    const gone = cut('A', RAIN)
    const { edits, conversationId } = await open({ edits: [gone, below('B', 'She slept on.', RAIN)] })
    await recordEditOutcomes(root, conversationId, Object.fromEntries(edits.map(({ id }) => [id, 'accepted'])))
    write({
      'Chapters/A.md': FILES['Chapters/A.md'].replace(`${RAIN}\n\n`, ''),
      'Chapters/B.md': `${FILES['Chapters/B.md']}\n${RAIN}\n`,
    })
    expect(toDecide(await open({ ...again(1), edits: [gone] }))).toEqual([['B', RAIN, '']])
  })

  test('a correction on a new page that she has joined to another since', async () => {
    const { open, root, write } = await sentBook(FILES)
    const added = (text: string) => ({ edits: [], pages: [newPage('New', 'C', `Tom ran home.\n\n${text}`)] })
    await open(added('It was late.'))
    rmSync(join(root, 'Chapters/New.md'))
    write({ 'Chapters/C.md': `${FILES['Chapters/C.md']}\nTom ran home.\n\nIt was late.\n` })
    const opened = await open({ ...again(1), ...added('It was very late.') })
    expect([opened.added, toDecide(opened)]).toEqual([0, [['C', 'It was late.', 'It was very late.']]])
  })

  test('an earlier return that is opened after a later one has nothing to decide, and brings no page back', async () => {
    const { open, root } = await sentBook(FILES)
    const same = change('B', 'She slept on.', 'She woke.')
    const pages = [newPage('X', 'B'), newPage('Y', 'B')]
    const later = await open({ ...again(1), pages, edits: [below('A', 'Nell waited.', 'Tom slept on.'), same] })
    rmSync(join(root, 'Chapters/X.md'))
    await renamePageFile(later.project, 'Chapters/Y.md', 'Hers')
    const first = { pages, edits: [below('A', 'Nell waited.', 'Tom slept.'), same] }
    for (const { edits, project } of [await open(first), await open(first)]) {
      expect(edits.map(({ outcome }) => outcome)).toEqual(['gone', 'gone'])
      expect(pageNames(project)).toEqual(['A', 'B', 'Hers', 'C'])
    }
    expect(toDecide(later)).toHaveLength(2)
  })

  test('each return builds on the decisions on all before it', async () => {
    const { open, root } = await sentBook(FILES)
    const words = ['badly', 'well', 'slowly', 'gladly', 'alone']
    const outcomes = ['accepted', 'accepted', 'rejected', 'rejected'] as const
    for (const [index, outcome] of outcomes.entries()) {
      const replace = BADLY.replace('badly', words[index + 1]!)
      const opened = await open({ ...again(index), edits: [change('A', BADLY, replace)] })
      const hers = BADLY.replace('badly', words[Math.min(index, 2)]!)
      expect(toDecide(opened)).toEqual([['A', hers, replace]])
      await recordEditOutcomes(root, opened.conversationId, { [opened.edits.at(-1)!.id]: outcome })
    }
    // Of his last return he has left the word, and changed another.
    const edits = [change('A', BADLY, 'He ran the only ferry alone.')]
    const [last, only] = ['He ran the last ferry slowly.', 'He ran the only ferry slowly.']
    expect(toDecide(await open({ ...again(4), edits }))).toEqual([['A', last, only]])
  })

  const [RAINED, WAITED] = ['It rained all night.', 'Nell waited for the boat.']
  test.each<[string, [string[], EditOutcome][]]>([
    [
      'a move that she has let him make at last',
      [
        [[WAITED, RAINED, KIND, SHORE], 'rejected'],
        [[WAITED, KIND, SHORE, RAINED], 'accepted'],
      ],
    ],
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
    const copy = (lines: string[]) => ({ edits: pageEditsFromCopy('A', asPage(sent), asPage(lines)).edits })
    let hers = sent
    for (const [index, [lines, outcome]] of returns.entries()) {
      const opened = await open({ ...again(index), ...copy(lines) })
      const offered = opened.edits.filter(isUndecided)
      expect(offered).not.toEqual([])
      await recordEditOutcomes(root, opened.conversationId, Object.fromEntries(offered.map(({ id }) => [id, outcome])))
      if (outcome === 'accepted') hers = made(hers, offered)
      write({ 'Chapters/A.md': hers.join('\n\n') })
    }
    expect(toDecide(await open({ ...again(returns.length), ...copy(returns.at(-1)![0]) }))).toEqual([])
  })

  test('a paragraph beside one that went to a new chapter, and below what she had not let him cut', async () => {
    const { open, root, read, write } = await sentBook({ 'Chapters/A.md': [WAITED, KIND, SHORE].join('\n\n') })
    async function decide(outcome: EditOutcome, index: number, review: object) {
      const { edits, conversationId } = await open({ ...again(index), ...review })
      await recordEditOutcomes(root, conversationId, Object.fromEntries(edits.map(({ id }) => [id, outcome])))
    }
    await decide('rejected', 0, { edits: [cut('A', KIND)] })
    const gone = { edits: [cut('A', `${WAITED}\n\n${KIND}`)], pages: [newPage('New', 'A', WAITED)] }
    await decide('accepted', 1, gone)
    expect(read('Chapters/New.md').trim()).toBe(WAITED)
    write({ 'Chapters/A.md': `${KIND}\n\n${SHORE}` })
    const more = { ...gone, edits: [...gone.edits, change('A', SHORE, 'They all slept.')] }
    expect(toDecide(await open({ ...again(2), ...more }))).toEqual([['A', SHORE, 'They all slept.']])
  })

  test('titles that he exchanged between two pages, and has exchanged back', async () => {
    const { open, root, read, write } = await sentBook({
      'Chapters/A.md': '# A\n\nIt rained.\n',
      'Chapters/B.md': '# B\n',
    })
    const other = change('A', 'It rained.', 'It snowed.')
    const exchanged = { renamed: [rename('A', 'B'), rename('B', 'A')] }
    const edits = [change('B', 'A', 'B'), change('A', 'B', 'A'), { ...other, page: 'B' }]
    const { conversationId, edits: titles } = await open({ ...exchanged, edits })
    const accepted = titles.slice(0, 2).map(({ id }) => [id, 'accepted'])
    await recordEditOutcomes(root, conversationId, Object.fromEntries(accepted))
    write({ 'Chapters/A.md': '# A\n', 'Chapters/B.md': '# B\n\nIt rained.\n' })
    const offered = toDecide(await open({ ...again(1), edits: [other] }))
    expect(offered).toEqual([
      ['A', 'B', 'A'],
      ['A', 'It rained.', 'It snowed.'],
      ['B', 'A', 'B'],
    ])
    expect(read('Chapters/A.md')).toContain('It rained.')
  })

  test('a page that came with an earlier return gets changes, also under a new name, and comes no second time', async () => {
    const { open, root, read } = await sentBook(FILES)
    await open({ pages: ['X', 'Y', 'Z'].map((name) => newPage(name, 'B', `# ${name}\n\nNell waited for ${name}.`)) })
    rmSync(join(root, 'Chapters/Z.md'))
    const more = {
      ...again(1),
      edits: [cut('B', 'She slept on.')],
      pages: [
        newPage('New', 'B', '# X\n\nNell waited for X.\n\nShe slept on.'),
        newPage('Z', 'B', '# Z\n\nNell waited for Z.'),
      ],
    }
    const opened = await open(more)
    expect(pageNames(opened.project)).toEqual(['A', 'B', 'Y', 'New', 'C'])
    const offered = [
      ['B', 'She slept on.', ''],
      ['New', 'Nell waited for X.', 'Nell waited for X.\n\nShe slept on.'],
    ]
    expect(toDecide(opened)).toEqual(offered)
    expect(opened.edits[0]?.movesTo).toEqual([opened.edits[1]?.id])
    expect(opened.byHand).toEqual([expect.stringContaining('removed the page “Y”')])
    expect(read(opened.letterFile)).not.toContain('one of that name')
    await renamePageFile(opened.project, 'Chapters/New.md', 'Hers')
    expect(toDecide(await open(more))).toEqual([offered[0], ['Hers', ...offered[1]!.slice(1)]])
  })
})

test('what was accepted or rejected stays so when the review is opened again, and counts once', async () => {
  const { open, root, project } = await sentBook()
  const review = { handoffId: '', edits: [change('A'), change('B'), change('B'), change('C')] }
  const { edits, conversationId } = await open(review)
  const [accepted, rejected, , gone] = edits.map(({ id }) => id) as [string, string, string, string]
  await recordEditOutcomes(root, conversationId, { [accepted]: 'accepted', [rejected]: 'rejected', [gone]: 'gone' })
  const again = await open(review)
  expect(again.edits.map(({ outcome }) => outcome)).toEqual(['accepted', 'rejected', undefined, undefined])
  await recordEditOutcomes(root, again.conversationId, { [again.edits[2]!.id]: 'rejected' })
  expect((await disclosureOf(project)).generated).toBe(1)
  const outcomes = (await open(review)).edits.map(({ outcome }) => outcome)
  expect(outcomes).toEqual(['accepted', 'rejected', 'rejected', undefined])
})

test('opened again, a review knows to which place a cut belongs that has its words already', async () => {
  const rain = 'It rained on all of the night boats in the harbour.'
  const { open, root, write } = await sentBook({
    'Chapters/A.md': `Tom slept. ${rain}\n`,
    'Chapters/B.md': 'She woke.\n',
  })
  const review = {
    edits: [change('A', `Tom slept. ${rain}`, 'Tom slept.'), change('B', 'She woke.', `She woke. ${rain}`)],
  }
  const { conversationId, edits } = await open(review)
  await recordEditOutcomes(root, conversationId, { [edits[1]!.id]: 'accepted' })
  write({ 'Chapters/B.md': `She woke. ${rain}\n` })
  expect((await open(review)).edits.map(({ movesTo }) => movesTo)).toEqual([[edits[1]!.id], undefined])
})

test('opened again, a review has a change where the author has taken its words, and knows by then that she decided it', async () => {
  const { open, root, project, write } = await sentBook({
    'Chapters/A.md': 'It rained.\n\nTom ran.\n',
    'Chapters/B.md': 'He nodded.\n',
  })
  const review = { edits: [change('A', 'Tom ran.', 'Tom fled.')] }
  await open(review)
  const { conversationId, edits } = await open(review)
  write({ 'Chapters/A.md': 'It rained.\n', 'Chapters/B.md': 'He nodded.\n\nTom often ran.\n' })
  await recordFiles(root, conversationId, { [edits[0]!.id]: 'Chapters/B.md' })
  const again = await open(review)
  await recordEditOutcomes(root, again.conversationId, { [again.edits[0]!.id]: 'rejected' })
  expect([again.edits[0]?.file, (await currentEditorReview(project))?.earlier]).toEqual(['Chapters/B.md', []])
})

test('what a later return has instead is over, though its words have gone to another page since', async () => {
  const { open, root, project } = await sentBook()
  const review = { edits: [change('A')] }
  await open(review)
  const { conversationId, edits } = await open({ ...review, returnedAt: RETURNED + 5000 })
  await recordFiles(root, conversationId, { [edits[0]!.id]: 'Chapters/B.md' })
  expect((await currentEditorReview(project))?.earlier).toEqual([])
})

test('what the author decides in a copy of her book is left to decide in the book itself', async () => {
  const { open, root } = await sentBook()
  const { conversationId, edits } = await open({ edits: [change('A')] })
  const copy = `${root} - Copy`
  cpSync(root, copy, { recursive: true })
  await recordEditOutcomes(copy, conversationId, { [edits[0]!.id]: 'accepted' })
  const left = await Promise.all([root, copy].map(undecidedChanges))
  expect(left.map(({ length }) => length)).toEqual([1, 0])
})

test('a change that a second editor has too is decided for both of them', async () => {
  const { open, root } = await sentBook()
  const hughs = { edits: [change('A')] }
  await open(hughs)
  const { edits, conversationId } = await open({ ...hughs, editor: 'Eve', returnedAt: RETURNED + 1 })
  await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'rejected' })
  expect((await open(hughs)).edits[0]?.outcome).toBe('rejected')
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
  const next = { returnedAt: RETURNED + 60_000, pages: [...review.pages, newPage('W', 'X')] }
  expect(pageNames((await open(next)).project)).toEqual(['A', 'B', 'Own', 'Hers', 'W', 'C'])
})

test('opened again, a review cuts nothing that it has brought from a page that the author had removed', async () => {
  const { open, root, write } = await sentBook({
    'Chapters/A.md': 'Nell waited.\n',
    'Chapters/B.md': 'She slept on.\n',
  })
  rmSync(join(root, 'Chapters/B.md'))
  const both = 'Nell waited.\n\nShe slept on.'
  const review = { edits: [change('B', 'She slept on.', ''), change('A', 'Nell waited.', both)] }
  const { edits, conversationId } = await open(review)
  await recordEditOutcomes(root, conversationId, { [edits[1]!.id]: 'accepted' })
  write({ 'Chapters/A.md': both })
  expect((await open(review)).edits.map(({ file }) => file)).toEqual(['', 'Chapters/A.md'])
})

test('opened again, a change beside a line that the author has deleted does not come beside one that another change has brought', async () => {
  const { open, root, write } = await sentBook({ 'Chapters/A.md': ['Yes.', NOON, WIND].join('\n\n') })
  const review = { edits: [change('A', 'Yes.', `Yes.\n\n${ONE}`), change('A', WIND, `${WIND}\n\nYes.`)] }
  write({ 'Chapters/A.md': [NOON, WIND].join('\n\n') })
  const { edits, conversationId } = await open(review)
  await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'gone', [edits[1]!.id]: 'accepted' })
  const outcomes = async () => (await open(review)).edits.map(({ outcome }) => outcome)
  write({ 'Chapters/A.md': [NOON, WIND, 'Yes.'].join('\n\n') })
  expect(await outcomes()).toEqual(['gone', 'accepted'])
})

test('opened again, a cut is no move to a page that had the paragraph before, and where it was only joined to another', async () => {
  const [apart, joined] = [`${SLEPT}\n\n${NOON}`, `${SLEPT} ${NOON}`]
  const { open, root, write } = await sentBook({ 'Chapters/A.md': NOON, 'Chapters/B.md': apart })
  const review = { edits: [change('A', NOON, ''), change('B', apart, joined)] }
  const { edits, conversationId } = await open(review)
  await recordEditOutcomes(root, conversationId, { [edits[1]!.id]: 'accepted' })
  write({ 'Chapters/B.md': joined })
  const [cut] = (await open(review)).edits
  expect([cut?.outcome, cut?.standsOn]).toEqual([undefined, undefined])
})

test('opened again, a move that had no place is left to decide only if all of its ends have one', async () => {
  const text = 'It rained all night.\n\nNell waited.\n'
  const { open, root, write } = await sentBook({
    'Chapters/A.md': text,
    'Chapters/B.md': 'She slept.\n',
    'Chapters/C.md': `${NOON}\n\nYes.\n`,
    'Chapters/D.md': 'Yes.\n',
  })
  const rained = 'It rained all night.'
  const came = change('B', 'She slept.', `She slept.\n\n${rained}\n\nYes.`)
  const review = { edits: [change('A', rained, ''), came, change('C', 'Yes.', '')] }
  const { edits, conversationId } = await open(review)
  await recordEditOutcomes(root, conversationId, Object.fromEntries(edits.map(({ id }) => [id, 'gone'])))
  const outcomes = async () => (await open(review)).edits.map(({ outcome }) => outcome)
  write({ 'Chapters/A.md': text.replace('rained', 'snowed') })
  expect(await outcomes()).toEqual(['gone', 'gone', 'gone'])
  write({ 'Chapters/A.md': text })
  expect(await outcomes()).toEqual([undefined, undefined, undefined])
})

test('opened again, a change whose words the author had replaced does not come where she has written like ones', async () => {
  const { open, root, write } = await sentBook({ 'Chapters/A.md': 'For Anna.\n' })
  write({ 'Chapters/A.md': 'For Tom and his dogs.\n' })
  const review = { edits: [change('A', 'For Anna.', 'For dear Anna.')] }
  const { edits, conversationId, lost } = await open(review)
  expect(lost).toEqual(edits.map(({ id }) => id))
  await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'gone' })
  write({ 'Chapters/A.md': 'For\n\nTom and his dogs.\n' })
  expect((await open(review)).edits[0]?.outcome).toBe('gone')
})

test('a short line is cut only if the other page gets it, though the book has it elsewhere, too', async () => {
  const [yes, left] = ['It rained.\n\nYes.\n\nNell waited.\n', 'She left.']
  const { open, read, root, write } = await sentBook({ 'Chapters/A.md': yes, 'Chapters/B.md': `${left}\n\nYes.\n` })
  const words = [change('A', 'rained', 'poured'), change('B', 'poured', 'rained')]
  const review = { edits: [change('A', 'Yes.', ''), change('B', left, `${left} Yes.`), ...words] }
  write({ 'Chapters/B.md': 'Yes.\n' })
  const { edits, lost, conversationId } = await open(review)
  expect(edits.map(({ id, outcome }) => [outcome, lost.includes(id)])).toEqual([
    ['gone', true],
    [undefined, true],
    [undefined, false],
    [undefined, true],
  ])
  expect(read(LETTER)).toMatch(/## Changes that could not be placed[^#]*cut “Yes/)
  await recordEditOutcomes(root, conversationId, Object.fromEntries(edits.map(({ id }) => [id, 'gone'])))
  expect((await open(review)).edits.map(({ outcome }) => outcome)).toEqual(['gone', 'gone', undefined, 'gone'])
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
  await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'accepted' })
  const file = `.kvlettrow/assistant/${conversationId}.json`
  const stored = JSON.parse(read(file))
  delete stored.fromEditor.key
  write({ [file]: JSON.stringify(stored) })
  const again = await open(review)
  expect([again.letterFile, again.edits.map(({ outcome }) => outcome)]).toEqual([letterFile, ['accepted', undefined]])
})

describe('trust', () => {
  const denied = async () => false
  test.each<[string, object, ReviewArrival, boolean, number]>([
    ['an answer to a sending', {}, { vouch: async () => null }, true, 0],
    ['one while the server fails', {}, { vouch: () => Promise.reject(new Error('offline')) }, true, 0],
    ['one that the server denies', {}, { vouch: denied }, false, 1],
    ['the same, picked by hand', {}, { vouch: denied, pickedByHand: true }, false, 0],
    ['an unknown id, picked by hand', { handoffId: crypto.randomUUID() }, { pickedByHand: true }, false, 1],
    ['a version never sent', { bookVersion: 2 }, {}, false, 1],
    ['a Word file', { handoffId: '' }, { fromWord: true }, true, 0],
  ])('%s', async (_, review, arrival, changesPages, aiWords) => {
    const { open, read, root } = await sentBook()
    const parts = { edits: [change('Z')], renamed: [rename('A', 'Z')], pages: [newPage('X', 'C', 'one\n\ntwo')] }
    const { project, edits, conversationId, letterFile } = await open({ ...parts, ...review }, arrival)
    expect(pageNames(project)).toEqual(changesPages ? ['Z', 'B', 'C', 'X'] : ['A', 'B', 'C'])
    expect(edits[0]?.file).toBe(project.chapters[0]?.file)
    expect(read(letterFile).endsWith('### X, after “C”\n\n> one\n>\n> two\n')).toBe(!changesPages)
    await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'accepted' })
    expect((await disclosureOf(project)).generated).toBe(aiWords)
  })
})

test('behind a later review, a change that brings paragraphs comes with those that have ended', async () => {
  const { open, project, root } = await sentBook()
  const [taken, line] = ['The tide went out.', 'So she waited.']
  const move = [change('A', taken, ''), change('B', line, `${line}\n\n${taken}`)]
  const { conversationId, edits } = await open({ edits: move })
  await recordEditOutcomes(root, conversationId, { [edits[0]!.id]: 'gone' })
  await open({ returnedAt: RETURNED + 5000, edits: [change('C')] })
  expect((await currentEditorReview(project))?.earlier?.[0]?.edits.map(({ outcome }) => outcome)).toEqual([
    'gone',
    undefined,
  ])
})

describe('pages that the author renamed meanwhile', () => {
  test('keep their edits, their place and their names, also through later renames', async () => {
    const { open, project, root } = await sentBook()
    rmSync(join(root, 'Chapters/C.md'))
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
    expect(opened.edits.map(({ file }) => file)).toEqual(['Chapters/B.md', 'Chapters/C.md', ''])
    expect(pageNames(opened.project)).toEqual(['B', 'X', 'C'])
    expect(opened.byHand).toEqual([expect.stringContaining('renamed “B” to “Bee”')])
    expect(opened.structure?.order).toEqual(['Chapters/C.md', 'Chapters/B.md', 'Chapters/X.md'])

    await renamePageFile(project, 'Chapters/B.md', 'Last')
    await renamePageFile(project, LETTER, 'Letter')
    const current = await currentEditorReview(project)
    expect([current?.edits[0]?.file, current?.letterFile]).toEqual(['Chapters/Last.md', 'Production Notes/Letter.md'])
  })

  test('go by name for a review of an earlier version, or of none', async () => {
    const { open, project, send } = await sentBook()
    await send()
    await renamePageFile(project, 'Chapters/A.md', 'Z')
    const edits = [change('z'), change('A', 'lost'), change('A')]
    const filesOf = async (review: object) => (await open({ ...review, edits })).edits.map(({ file }) => file)
    // The paragraph tells where the page went, if the version as sent is known.
    expect(await filesOf({})).toEqual(['Chapters/Z.md', '', 'Chapters/Z.md'])
    expect(await filesOf({ handoffId: '', returnedAt: RETURNED + 5000 })).toEqual(['Chapters/Z.md', '', ''])
  })
})

test('of two pages with one name, an edit goes where its words stand, and that page is kept in History', async () => {
  const { open, root } = await sentBook({ 'Chapters/Map.md': 'North.', 'Production Notes/Map.md': 'It’s *south*.' })
  const { edits } = await open({ edits: [change('Map', "It's south.")] }, { bold: true })
  expect(edits[0]?.file).toBe('Production Notes/Map.md')
  expect(await historyOf(root, 'Production Notes/Map.md')).toEqual(['It’s *south*.'])
})

test('only a confirmed review marks a translation’s pages as checked, under their names now', async () => {
  const of = { language: 'de', folder: '/books/Original' }
  const link = JSON.stringify({ version: 1, language: 'en', of, pages: { 'Chapters/A.md': 'Chapters/A.md' } })
  const { open, project } = await sentBook({ ...chapterFiles('A'), '.kvlettrow/translation.json': link })
  const checked = [{ page: 'Chapters/A.md' }]
  expect((await open({ checked, handoffId: '' })).project.translation?.checked).toBeUndefined()
  await renamePageFile(project, 'Chapters/A.md', 'Z')
  expect((await open({ checked })).project.translation?.checked).toEqual(['Chapters/Z.md'])
})

test('a rename by the editor does not hide that the author changed the page', async () => {
  const { open, write, changed } = await sentBook()
  write({ 'Chapters/A.md': 'rewritten' })
  await open({ renamed: [rename('A', 'Y'), rename('B', 'Z')] })
  expect(await changed()).toEqual(['A → Y'])
})

describe('a new page', () => {
  test('whose name is taken goes into the letter, unless a rename frees the name', async () => {
    const { open, read } = await sentBook()
    const opened = await open({ renamed: [rename('C', 'D')], pages: [newPage('a', 'B'), newPage('C', 'B')] })
    expect(pageNames(opened.project)).toEqual(['A', 'B', 'C', 'D'])
    expect([read('Chapters/A.md'), opened.summary.newPages]).toEqual(['text of A', 1])
    expect(opened.byHand).toEqual([expect.stringContaining('a page “a”')])
    expect(read(LETTER)).toContain('### a, after “B”\n\n> words of a')
  })

  test.each([
    ['its review is opened again', RETURNED],
    ['the editor returns it again', RETURNED + 60_000],
  ])('whose name was taken comes when that is free and %s', async (_, returnedAt) => {
    const { open, project } = await sentBook()
    const review = { edits: [change('B')], pages: [newPage('A', 'B')] }
    await open(review)
    await renamePageFile(project, 'Chapters/A.md', 'Hers')
    expect(pageNames((await open({ ...review, returnedAt })).project)).toEqual(['Hers', 'B', 'A', 'C'])
    const { byHand, edits } = await open({ ...review, returnedAt: RETURNED + 120_000 })
    expect([byHand, edits.length]).toEqual([[], 1])
  })

  test('that was not added at first comes when its review is opened again, be its name taken by now', async () => {
    const { open, write } = await sentBook()
    const review = { pages: [newPage('X', 'A'), newPage('Y', 'A')] }
    await open(review, { vouch: async () => false })
    write({ 'Chapters/Y.md': 'She slept.' })
    expect(pageNames((await open(review)).project)).toEqual(['A', 'Y 2', 'X', 'B', 'C', 'Y'])
  })

  test('whose name is taken leaves what the editor has put there where the author has it', async () => {
    const { open, write, read } = await sentBook({
      'Chapters/A.md': 'She nodded.\n\nIt rained.\n\nThe harbour bell rang twice.\n\nGulls walked along the pier.\n',
      'Chapters/B.md':
        'Nell had a telescope of brass. Tom slept on the stairs.\n\nHe ran.\n\nRain fell on the roof all night. The candles had burned down.\n',
      'Chapters/C.md': 'She nodded.\n',
    })
    // She has begun a chapter of that name with its last paragraph, and has the words of its first one there by chance.
    write({
      'Chapters/A.md': 'She nodded.\n\nIt rained.\n\nThe harbour bell rang twice.\n',
      'Chapters/New.md': 'Gulls walked along the pier.\n\nTom asked, and she nodded at once.\n',
    })
    const edits = [
      change('A', 'She nodded.', ''),
      change('A', 'The harbour bell rang twice.', ''),
      change('A', 'Gulls walked along the pier.', ''),
      change('B', 'Nell had a telescope of brass. Tom slept on the stairs.', 'Nell had a telescope of brass.'),
      change('B', 'He ran.', 'He walked.'),
      // He has put half of it there.
      change('B', 'Rain fell on the roof all night. The candles had burned down.', ''),
    ]
    const text =
      'She nodded.\n\nThe harbour bell struck twice.\n\nGulls walked along the long pier. Tom slept on the stairs.\n\nThe candles had burned down.'
    const opened = await open({ edits, pages: [newPage('New', 'A', text)] })
    expect(opened.edits.map(({ outcome }) => outcome)).toEqual(['gone', 'gone', 'gone', 'gone', undefined, 'gone'])
    // It asks her to cut nothing by hand that stands on his page.
    const [letter = '', notAdded] = read(LETTER).split('## Pages not added')
    expect(letter.match(/^- \*\*.*/gm)).toEqual([
      expect.stringContaining('He ran'),
      expect.stringContaining('Rain fell'),
    ])
    expect([opened.summary.changes, notAdded]).toEqual([2, expect.stringContaining('Tom slept')])
  })

  test('whose name is by now that of the chapter from which the editor took it leaves the paragraphs there', async () => {
    const both = `${SLEPT} ${NOON}`
    const { open, project } = await sentBook({ 'Chapters/A.md': [both, ASKED, WIND, YES].join('\n\n') })
    await renamePageFile(project, 'Chapters/A.md', 'B')
    // He has parted the first, and put a new line in the place of the second, which he has corrected.
    const edits = [
      change('A', both, SLEPT),
      change('A', ASKED, NEW),
      ...[WIND, YES].map((line) => change('A', line, '')),
    ]
    const lines = [NOON, `${ASKED} So?`, WIND]
    const opened = await open({ edits, pages: [newPage('B', 'A', lines.join('\n\n')), newPage('C', 'B', YES)] })
    expect(pageNames(opened.project)).toEqual(['B', 'C'])
    expect(opened.edits.map(({ outcome }) => outcome)).toEqual(['gone', undefined, 'gone', 'gone', undefined])
  })

  test('whose name the author has given to other paragraphs takes nothing else off her page', async () => {
    const { open, write } = await sentBook({ 'Chapters/A.md': [SLEPT, NOON, ASKED, WIND].join('\n\n') })
    write({ 'Chapters/A.md': [SLEPT, NOON].join('\n\n'), 'Chapters/B.md': [ASKED, WIND].join('\n\n') })
    const edits = [NOON, ASKED, WIND].map((line) => change('A', line, ''))
    const opened = await open({
      edits,
      pages: [newPage('B', 'A', [NOON, ASKED].join('\n\n')), newPage('C', 'B', WIND)],
    })
    expect(opened.edits.map(({ file, outcome }) => [file, outcome])).toEqual([
      ['Chapters/A.md', 'gone'],
      ['Chapters/A.md', 'accepted'],
      ['Chapters/B.md', undefined],
    ])
  })

  test('with the words of one that the author has made renames that, and the window is told', async () => {
    const { open, write } = await sentBook()
    write({ 'Chapters/Own.md': 'words of Twin' })
    const opened = await open({
      edits: [change('Own', 'words', 'fine words')],
      pages: [newPage('Twin', 'A', '# Twin\n\nwords  of Twin')],
    })
    expect(opened).toMatchObject({ added: 0, edits: [{ file: 'Chapters/Twin.md' }] })
    expect(opened.renamed).toEqual([{ from: 'Chapters/Own.md', to: 'Chapters/Twin.md' }])
  })

  test('with the words of one that the editor has moved to another folder renames that', async () => {
    const { open } = await sentBook()
    const notPlaceable = ['Hugh removed or renamed the page “B”.']
    const { renamed } = await open({ pages: [newPage('Twin', 'A', 'text of B')], notPlaceable })
    expect(renamed).toEqual([{ from: 'Chapters/B.md', to: 'Chapters/Twin.md' }])
  })

  test('that is a copy of a chapter comes beside it', async () => {
    const { open } = await sentBook()
    const { project, renamed } = await open({ pages: [newPage('Twin', 'A', 'text of B')] })
    expect([pageNames(project), renamed]).toEqual([['A', 'Twin', 'B', 'C'], undefined])
  })

  test('names the pictures that did not come', async () => {
    const { open } = await sentBook({ ...chapterFiles('A'), 'images/old map.png': 'x' })
    const text = '![](../images/old%20map.png) ![](../images/new.png)\n\n<!-- ILLUS: ship.jpg | A ship -->'
    const { byHand } = await open({ pages: [newPage('X', 'A', text)] })
    expect(byHand).toEqual([expect.stringMatching(/^On “X”, .*: ship.jpg, new.png\. /)])
  })

  test('or a rename never takes the name of a guide for AI apps', async () => {
    const { open, root } = await sentBook()
    await open({ renamed: [rename('A', 'agents'), rename('B', 'GEMINI')], pages: [newPage('claude.local', 'C')] })
    expect(readdirSync(join(root, 'Chapters')).filter(isAiGuide)).toEqual([])
    expect(pageNames(await loadProject(root))).toHaveLength(4)
  })

  test('that cannot be made stops nothing, and can be added later', async () => {
    const { open, root, write } = await sentBook()
    write({ 'Production Notes': 'a file in the folder’s place' })
    const opened = await open({ edits: [change('A')], pages: [{ ...newPage('Plan', null), section: 'notes' }] })
    expect(opened).toMatchObject({ letterFile: '', added: 0, edits: [{ file: 'Chapters/A.md' }] })
    rmSync(join(root, 'Production Notes'))
    const add = (index: number) => addReviewPage(opened.project, opened.conversationId, index)
    expect((await add(0)).file).toBe('Production Notes/Plan.md')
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
  const structure = { order: ['D', 'Gone', 'A', 'B'], numbered, numbering: { chapterNumbers: 'roman' } }
  const opened = await open({ structure })
  expect(opened.structure?.said).toEqual([
    'The chapters are in another order',
    '“A” takes no number',
    expect.stringContaining('Chapter numbers: the app’s own'),
  ])
  expect(pageNames(await applyStructure(opened.project, opened.structure!))).toEqual(['D', 'A', 'B', 'C'])
  expect((await open({ structure })).structure).toBeUndefined()
})

const [KETTLE, LAMPS, DOG] = [
  'Nell carried the copper kettle down to the quay.',
  'Nobody had lit the lamps since the flood.',
  'The dog barked.',
] as const

test.each([
  ['', [KETTLE, LAMPS], `${KETTLE}\n\n${LAMPS}`, LAMPS],
  [', though one has cut most of a paragraph there', [`${KETTLE} ${LAMPS} ${DOG}`], DOG, DOG],
])('the author is told what two editors have put on new pages, each on his own%s', async (_, lines, text, doubled) => {
  const { open } = await sentBook({
    'Chapters/A.md': ['It rained.', ...lines].join('\n\n'),
    'Chapters/B.md': 'x\n',
  })
  const edits = lines.map((line) => change('A', line, ''))
  const pages = [newPage('Ferry', 'A', text)]
  expect(await open({ edits, pages })).toMatchObject({ byHand: [], tellsOfBook: false })
  const { byHand, tellsOfBook } = await open({
    editor: 'Vera',
    returnedAt: RETURNED + 60_000,
    edits: edits.slice(-1),
    pages: [newPage('Coffee', 'A', lines.at(-1) ?? '')],
  })
  expect(byHand).toEqual([
    expect.stringMatching(`“Coffee”, may stand in your book twice, there and on “Ferry”: “${doubled}”`),
  ])
  expect(tellsOfBook).toBe(true)
})
