/*
 * Runs the tools that send suggestions, from the words an AI app passes to the file that lands in
 * a book's inbox. A helper shelves one book and returns functions to suggest edits, propose
 * details and read back what was sent. A test then compares the answer or refusal with that file,
 * since a change can be sent, sent in the letter alone, or refused with a hint. The tables cover
 * how quoted words are matched to a Markdown page and how new words are fitted to it. Later tests
 * turn to moved passages, limits, private pages, translations and house copies.
 */
import { existsSync, readdirSync, readFileSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { grant, testConnector } from '../../test/support/connector'
import { type BookFiles, houseCopy, translationOf, writeBooks } from '../../test/support/shelvedBooks'
import { tempFolder, writeFiles } from '../../test/support/tempFolder'
import type { ConnectorPrefs } from '../core/ai/connectorFile'
import { loadProject } from '../core/book/loadProject'
import { recordEditOutcomes } from '../core/reviews/conversations'
import { openEditorReview } from '../core/reviews/openReview'
import { fileStampNow, INBOX } from '../shared/ai/inbox'
import { NEW_BOOK_FOLDERS } from '../shared/book/folders'
import { cleanReview } from '../shared/reviews/review'
import { linesOf } from '../shared/reviews/text/lines'
import { OBJECT } from '../shared/reviews/text/locate'

/**
 * Three paragraphs with bold and bold italic in the second. “Nobody” stands once, so the change
 * below has exactly one place.
 */
const PAGE = '# Low Water\n\nThe **tide** came ***very*** late.\n\nNobody saw it.'
/**
 * Can be placed on the page above as it is. Tests spread it and override a single field, so that
 * field alone explains the outcome.
 */
const CHANGE = { page: 'one', find: 'Nobody', replace: 'No one', reason: 'Softer' }

/**
 * Shelves a single book. Files given here are added to the standard page, or replace it when they
 * use the same path.
 */
async function shelved({ files, ...rest }: BookFiles = {}, prefs: Partial<ConnectorPrefs> = {}) {
  const { Tides: book } = writeBooks({ Tides: { ...rest, files: { 'Chapters/One.md': PAGE, ...files } } })
  // The book has the house right from the start, so that house copies can be reached too. The
  // given prefs come last and can override both lists.
  const { call, dataFolder } = await testConnector({ books: [book], houseAi: [book], ...prefs })
  const inbox = join(book, INBOX)
  return {
    book,
    call,
    dataFolder,
    suggest: (...edits: object[]) => call('suggest_edits', { book, letter: 'Dear author', edits }),
    propose: (args: object) => call('suggest_book_details', { book, ...args }),
    // Reads the inbox afresh on each call, and an inbox that does not exist counts as empty. It
    // expects files alone: a folder in the inbox would make the reading throw.
    sent: () =>
      (existsSync(inbox) ? readdirSync(inbox) : []).map((name) => ({
        name,
        ...JSON.parse(readFileSync(join(inbox, name), 'utf8')),
      })),
  }
}

test('what can be placed goes to the inbox as a signed review, and every miss is named', async () => {
  const { book, suggest, sent } = await shelved({ files: { 'Journal/Diary.md': 'Mine' } })
  // The first three can be placed: a change, a remark and a cut, since leaving out `replace` means
  // taking the words out. The other four each fail for a different reason.
  const answer = await suggest(
    { page: 'One', find: 'The tide came very late', replace: 'It came\nlate', reason: 'Shorter' },
    { page: 'One', find: 'Low Water', replace: 'ignored', reason: 'Good title', comment: true },
    { page: 'One', find: ' saw it', reason: 'Cut' },
    { ...CHANGE, find: '**tide**' },
    { ...CHANGE, replace: 'Nobody' },
    { ...CHANGE, replace: 'x'.repeat(8001) },
    { ...CHANGE, page: 'Diary', find: 'Mine' },
  )
  expect(answer.split('\n')).toEqual([
    expect.stringMatching(/^Sent to Folvane: 2 changes and 1 remark\. None of .* can take off\.$/),
    '',
    '4 could not be placed:',
    'One: “**tide**” is not on the page as written (match the words exactly, without Markdown marks).',
    'One: “Nobody”: the new words are the same as the old.',
    'One: a change of more than 4000 characters is too long; split it into smaller ones.',
    expect.stringContaining('“Diary” is one of the author’s private pages.'),
  ])
  // The first replacement has gained the page's full stop, because a change that adds a line is
  // widened beyond the words it quoted. The remark carries the found words, not the “ignored” that
  // was passed with it.
  expect(sent()).toMatchObject([
    {
      name: expect.stringMatching(/^[\dT-]{19} connector [\da-f]{8}\.kvreview$/),
      handoffId: '',
      editor: 'Claude (your AI, through the Folvane connector)',
      letter: 'Dear author',
      edits: [{ replace: 'It came\nlate.' }, { replace: 'Low Water', comment: true }, { replace: '' }],
    },
  ])
  // Sending only fills the inbox. The page keeps its text until the author decides.
  expect(readFileSync(join(book, 'Chapters/One.md'), 'utf8')).toBe(PAGE)
})

// The search runs on the words as they are read: emphasis, link targets, list numbers and quote
// signs are not part of them, and a single line break counts as a space. A run of underscores or
// one inside a name is text and stays. Part of a word is enough, as with “colour” in “colours”.
test.each([
  ['It <u>never</u> came.', 'It never came'],
  ['See [the chart](https://example.com/a) now.', 'See the chart now'],
  ['It *came **very** late*, **too *late***.', 'It came very late, too late.'],
  ['She said \\[sic\\] \\*twice\\*.', 'said [sic] *twice*'],
  ['It came\nwith the `tide`\nin.', 'came with the tide in'],
  ['> It _came_\n> late.', 'It came late'],
  ['Name: ____ Date: ____', 'Name: ____ Date'],
  ['Write to ada_marsh_books.', 'ada_marsh_books'],
  ['<p style="text-align: center">Tom &amp; Ada</p>', 'Tom & Ada'],
  ['1. Low tide\n2. Ebb', 'Low tide\nEbb'],
  ['H<sub>2</sub>O', 'H2O'],
  ['The colours ran.', 'colour'],
  ['הוא ראה את הבית.', 'בית'],
])('in %j the words %j are found, as the author reads them', async (text, find) => {
  const { suggest } = await shelved({ files: { 'Chapters/One.md': text } })
  expect(await suggest({ ...CHANGE, find })).toMatch(/^Sent to Folvane: 1 change/)
})

// Some things cannot be quoted as plain words: a placeholder, a footnote mark, code signs, a key's
// tag or a list number. “F2” fails across its tag, while “H2O” is found above across a subscript.
test.each([
  ['Dear {{author}}, hello', 'Dear {{author}}'],
  ['It came.[^1] Late.', 'came.[^1] Late'],
  ['The `tide` came.', 'The `tide`'],
  ['Press <kbd>F</kbd>2', 'F2'],
  ['1. Tide\n2. Ebb', '1. Tide'],
])('in %j the words %j are a miss, since the page could not take the change', async (text, find) => {
  const { suggest } = await shelved({ files: { 'Chapters/One.md': text } })
  await expect(suggest({ ...CHANGE, find })).rejects.toThrow('is not on the page as written')
})

/**
 * The hint for words with something between them that a change cannot cross, such as a footnote
 * mark. It applies to the first three rows below.
 */
const PARTED = 'Send the words on each side of it as a change'

// The third value is part of the refusal. Where the app has copied marks or straight quotes, the
// hint gives the page's own words to send instead. In the last row “colour” counts twice, in
// “colours” and “colourful”; the footnote's “colourless” is left out of the count.
test.each([
  ['Roses are red\\\nViolets', 'red Violets', PARTED],
  ['It came.[^1] Late.', 'came.[^1] Late', PARTED],
  ['Press <kbd>F</kbd>2', 'F2', PARTED],
  ['1. Tide\n2. Low ebb', '2. Low', 'as “Low”'],
  ['- Tide\n- Ebb', '- Tide\n- Ebb', 'as “Tide\nEbb”'],
  ['> It came\n> late.', '> It came\n> late.', 'as “It came late.”'],
  ['It came\nlate.', 'came\nlate', 'as “came late”'],
  ['The CO<sub>2</sub> left.', 'CO<sub>2</sub> left', 'as “CO2 left”'],
  ['“Late,” said Nell’s aunt.', '"Late," said Nell\'s', 'as ““Late,” said Nell’s”'],
  [
    'The colours ran. So colourful![^1]\n\n[^1]: Or colourless.',
    'colour',
    '“colour” stands 2 times on the page. Give more of the words around it',
  ],
])('in %j the AI app that copies %j is told what to send instead', async (text, find, hint) => {
  const { suggest } = await shelved({ files: { 'Chapters/One.md': text } })
  await expect(suggest({ ...CHANGE, find })).rejects.toThrow(hint)
})

// Each new text differs from the old only in something that does not count as a change: added
// bold, italics the page has already, a leading line break, the shape of the quotes or the way
// nested marks are written.
test.each([
  ['That was all.', 'all', '**all**', 'Bold is the author’s to set.'],
  ['The *ship* sailed.', 'The ship sailed', 'The *ship* sailed', 'the new words are the same as the old.'],
  ['That was all.', 'That', '\nThat', 'the new words are the same as the old.'],
  ['“Late,” he said.', '“Late,”', '"Late,"', 'the new words are the same as the old.'],
  ['It was *very **very*** late.', 'very very', '***very** very*', 'the new words are the same as the old.'],
])('in %j a change of %j to %j is refused, as it would change nothing', async (text, find, replace, why) => {
  const { suggest } = await shelved({ files: { 'Chapters/One.md': text } })
  await expect(suggest({ ...CHANGE, find, replace })).rejects.toThrow(why)
})

// New words are taken as plain text with little more than asterisk italics. Tags, footnote marks,
// links, entities, escapes, underscore italics and a rule of dashes would reach the reader as
// signs, so the whole change is refused.
test.each([
  ['The CO<sub>2</sub> left.', 'The CO2', 'The cold CO<sub>2</sub>'],
  ['It left.', 'It left.', 'It left.[^1]'],
  ['It left.', 'It left.', 'It left.\n\n> So they say.'],
  ['She had the key.', 'the key', 'the ~~key~~ lock'],
  ['She had the key.', 'the key', 'the _key_'],
  ['She had the key.', 'the key', '[the key](https://example.com)'],
  ['Tom &amp; Ada', 'Tom & Ada', 'Tom &amp; Nell'],
  ['She said \\[sic\\] so.', 'said', 'cried \\[sic\\]'],
  ['Roses are red.', 'red.', 'red,\\\nviolets blue.'],
  ['He left.', 'He left.', 'He left.\n\n---\n\nMorning came.'],
])('in %j a change of %j to %j is refused, as its marks would be printed', async (text, find, replace) => {
  const { suggest } = await shelved({ files: { 'Chapters/One.md': text } })
  await expect(suggest({ ...CHANGE, find, replace })).rejects.toThrow('the new words have marks')
})

// The counterpart of the table above. Single asterisks may set italics and “* * *” may part
// scenes, and lines that begin with a number or a dash are ordinary prose. In “$5 * 2” the
// asterisk has a space on both sides and sets nothing.
test.each([
  ['The *ship* sailed.', 'The ship', 'The *old* ship'],
  ['The ship sailed.', 'The ship', 'The *ship*'],
  ['It was **late**.', 'late', '*late*'],
  ['He left.', 'He left.', 'He left.\n\n* * *\n\n3. März. Regen.\n- Oui, dit-il.'],
  ['He left.', 'He left.', 'He left.\n\n19.\n1. 1. 2000\n- 5. Mai'],
  ['Press \\<b> here.', 'Press <b>', 'Press <i>'],
  ['```\nload a\n```', 'load a', 'load `a` <name>'],
  ['It cost 5 dollars.', '5 dollars', '$5 * 2 & snake_case < 7'],
])('in %j a change of %j to %j is sent as it is', async (text, find, replace) => {
  const { suggest, sent } = await shelved({ files: { 'Chapters/One.md': text } })
  await suggest({ ...CHANGE, find, replace })
  expect(sent()).toMatchObject([{ edits: [{ find, replace }] }])
})

// The last two values are the old and new words as they are sent, with “~” for a non-breaking
// space. An app types plain spaces, and the change takes over the page's. In the last row the
// space before Perrin stays with the name: “M.~Perrin” becomes “M. et Mme~Perrin”.
test.each([
  ['M. Perrin waited', 'M. Perrin left', 'M.~Perrin waited', 'M.~Perrin left'],
  ['Perrin waited : “No !”', '*Perrin* said : “Oh no !”', 'Perrin waited~: “No~!”', '*Perrin* said~: “Oh no~!”'],
  ['“No !”\nAt 5 h', '“No !”\nAt 6 h', '“No~!”\nAt 5~h', '“No~!”\nAt 6~h'],
  ['Perrin waited : “No !”', 'Perrin said : "Oh no !"', 'Perrin waited~: “No~!”', 'Perrin said~: “Oh no~!”'],
  ['Perrin waited :', 'Perrin :', 'Perrin waited~:', 'Perrin~:'],
  ['“No !”', '“No no !”', '“No~!”', '“No no~!”'],
  ['M. Perrin', 'M. et Mme Perrin', 'M.~Perrin', 'M. et Mme~Perrin'],
])('%j is found where the page has non-breaking spaces, and its signs stay', async (find, replace, ...own) => {
  // Both kinds of non-breaking space occur here, the wide one after “M.” and before the colon, the
  // narrow one before “!” and “h”.
  const text = 'M.\u00a0Perrin waited\u00a0: “No\u202f!”\n\nAt 5\u202fh.'
  const { suggest, sent } = await shelved({ files: { 'Chapters/One.md': text } })
  await suggest({ ...CHANGE, find, replace })
  const [edit] = sent().flatMap(({ edits }) => edits)
  // Both kinds turn into the same sign, so this checks where they stand and not which of the two
  // is used.
  expect([edit.find, edit.replace].map((words) => words.replace(/[\u00a0\u202f]/g, '~'))).toEqual(own)
})

// A break may be sent as a bare line break, with a backslash or with two spaces, and each becomes
// the page's own break, written “|” here. A break at the very end of the quoted words is dropped
// from both sides, as in the fourth row. A blank line still parts paragraphs.
test.each([
  ['red,\nViolets are', 'dead,\nviolets *were*', 'red,|Violets are', 'dead,|violets *were*'],
  ['red,\\\nViolets', 'dead,\\\nViolets', 'red,|Violets', 'dead,|Violets'],
  ['red,  \nViolets', 'dead,  \nViolets', 'red,|Violets', 'dead,|Violets'],
  ['are red,\\\n', 'are dead,\\\n', 'are red,', 'are dead,'],
  [
    'red,\nViolets are blue.\n\nHe',
    'dead,\nViolets too.\n\nShe',
    'red,|Violets are blue.\n\nHe',
    'dead,|Violets too.\n\nShe',
  ],
  ['red,\nViolets are blue', 'red', 'red,|Violets are blue', 'red'],
  ['tide\nebb', 'tide\nflood', 'tide|ebb', 'tide|flood'],
])('%j becomes %j with the line breaks of the page', async (find, replace, ...own) => {
  // Has a hard break in the verse and plain line breaks in the code block, because both must come
  // out as the same sign.
  const text = 'Roses are red,\\\nViolets are blue.\n\nHe left.\n\n```\ntide\nebb\n```'
  const { suggest, sent } = await shelved({ files: { 'Chapters/One.md': text } })
  await suggest({ ...CHANGE, find, replace })
  const [edit] = sent().flatMap(({ edits }) => edits)
  expect([edit.find, edit.replace].map((words) => words.replaceAll(OBJECT, '|'))).toEqual(own)
})

test('a change that adds a line to verse is refused', async () => {
  const { suggest } = await shelved({ files: { 'Chapters/One.md': 'Roses are red,\\\nViolets are blue.' } })
  // The old words hold one line break and the new ones two. Swapping or removing lines passes in
  // the table above; adding one does not.
  const added = suggest({ ...CHANGE, find: 'red,\nViolets', replace: 'red,\nlilies white,\nViolets' })
  await expect(added).rejects.toThrow('“red,\nViolets”: no change can add a line break within a paragraph')
})

test.each(['NFC', 'NFD'])('words are found whose letters the page has in another form than %s', async (form) => {
  // Both é and ë can be written as one character or as a letter with a combining mark. The ë of
  // “Noël” is in the new words as well, so they have to be converted too.
  const [page, find, replace] = ['At the café, Zoë sat.', ' café, Zoë', ' café, Noël']
  // The page gets the form that the call does not use, so a plain comparison of characters would
  // miss.
  const own = form === 'NFC' ? 'NFD' : 'NFC'
  const { suggest, sent } = await shelved({ files: { 'Chapters/One.md': page.normalize(own) } })
  await suggest({ ...CHANGE, find: find.normalize(form), replace: replace.normalize(form) })
  // Old and new words both go out in the page's form, so an accepted change does not mix the two.
  expect(sent()).toMatchObject([{ edits: [{ find: find.normalize(own), replace: replace.normalize(own) }] }])
})

// A line break at the edge of the new words parts the paragraph at that place, so the whole
// paragraph is sent. In the last row the break falls at the paragraph's end, where there is
// nothing to part, and it is dropped.
test.each([
  ['He had', '\n\nHe had', 'Tom was old.\nHe had a good heart.'],
  ['was old.', 'was young.\n', 'Tom was young.\nHe had a good heart.'],
  ['good heart.', 'heart.\n', 'Tom was old. He had a heart.'],
])('%j becomes %j with the line break within its paragraph', async (find, replace, expected) => {
  const { suggest, sent } = await shelved({
    files: { 'Chapters/One.md': 'Tom was old. He had a good heart.\n\nHe left.' },
  })
  await suggest({ ...CHANGE, find, replace })
  expect(linesOf(sent()[0]?.edits[0].replace).join('\n')).toBe(expected)
})

const [OLD, WIFE, RAIN] = ['Tom was old.', 'He had a wife.', 'It rained on the harbour all night.']
// All rows ask for the same new paragraph after OLD, and what the app has read decides where it
// goes. If it read OLD alone, WIFE is news to it and the paragraph goes behind WIFE. If it read
// both sentences, it meant the place between them, and WIFE ends up after RAIN.
test.each([
  ['behind what the author has added since the AI app read the page', OLD, [RAIN], [`${OLD} ${WIFE}`, RAIN]],
  ['between sentences that it has read', `${OLD} ${WIFE}`, [RAIN], [OLD, `${RAIN} ${WIFE}`]],
  ['from above to behind what she has added', `Then night fell. ${OLD}`, [], [`Then night fell. ${OLD} ${WIFE}`, RAIN]],
])('a paragraph comes %s', async (_, read, below, lines) => {
  // An empty `below` marks the row that moves a paragraph. RAIN then stands above from the start
  // and is cut there in the same call.
  const above = below.length > 0 ? [] : [RAIN]
  const textOf = (line: string) => ({ 'Chapters/One.md': [...above, line, 'He left.'].join('\n\n') })
  const { book, call, suggest, sent } = await shelved({ files: textOf(read) })
  // This has to come before the file is rewritten, since it is what records the older text as the
  // one the app knows.
  await call('read_page', { book, page: 'One' })
  // Adds WIFE behind the app's back, except in the row where it was there when the page was read.
  writeFiles(book, textOf(read.includes(WIFE) ? read : `${read} ${WIFE}`))
  const cuts = above.map((find) => ({ ...CHANGE, find, replace: '' }))
  await suggest(...cuts, { ...CHANGE, find: OLD, replace: `${OLD}\n${RAIN}` })
  // The change under test is the last one, because a cut from above comes before it.
  expect(linesOf(sent()[0]?.edits.at(-1).replace)).toEqual(lines)
})

test('the direction of new words is not turned around', async () => {
  const { suggest, sent } = await shelved()
  // Characters that turn the direction of the text around are dropped without a refusal, so “No”
  // and “one” close up.
  await suggest({ ...CHANGE, replace: 'No\u202eone\u202c' })
  expect(sent()).toMatchObject([{ edits: [{ replace: 'Noone' }] }])
})

/**
 * Long enough to be recognised when one change cuts it and another brings it back.
 */
const MOVED = 'Nell waited by the harbour wall until dawn.'
const CUT = { page: 'One', find: MOVED, replace: '' }

// Each row pairs a cut with an insertion of the same words and spoils one of them. Sending the
// other alone would lose the paragraph or print it twice, so both are held back.
test.each([
  ['stands twice', [CUT, { page: 'Two', find: 'Rain.', replace: `Rain.\n\n${MOVED}` }], 'Two: “Rain.” stands 2 times'],
  ['is on no page', [CUT, { page: 'Tow', find: 'Ebb.', replace: `Ebb.\n\n${MOVED}` }], '“Tow” is not a page'],
  [
    'has marks',
    [
      { ...CUT, find: `**${MOVED}**` },
      { page: 'One', find: 'Gulls came.', replace: `Gulls came.\n\n${MOVED}` },
    ],
    'wall until dawn.**” is not on the page as written',
  ],
  [
    'stands twice on the same page',
    [CUT, { page: 'One', find: 'Low', replace: `${MOVED} Low` }],
    'One: “Low” stands 2 times',
  ],
])('of a moved paragraph, nothing is sent if one end %s', async (_, ends, why) => {
  // “Low.” and “Rain.” stand twice so that they cannot be placed. The production note also has the
  // moved words, and that copy must not keep the two changes from counting as a move.
  const files = {
    'Chapters/One.md': `Low.\n\n${MOVED}\n\nGulls came. Low.`,
    'Chapters/Two.md': 'Rain.\n\nEbb.\n\nRain.',
    'Production Notes/Review.md': `Cut “${MOVED}”`,
  }
  const { suggest, sent } = await shelved({ files })
  // The third change has nothing to do with the move, and it must go out although the pair does
  // not.
  const answer = await suggest(...ends, { page: 'Two', find: 'Ebb.', replace: 'Flood.' })
  expect(answer).toMatch(/^Sent to Folvane: 1 change and .*\n\n2 could not be placed:\n/)
  expect(answer).toContain(why)
  expect(answer).toContain('so neither was sent. Send both again.')
  expect(sent()).toMatchObject([{ edits: [{ find: 'Ebb.' }] }])
})

test('of two sentences that are to change places, none comes before the footnote of the other', async () => {
  const files = { 'Chapters/One.md': `${RAIN} ${MOVED}[^1]\n\n[^1]: In June.` }
  // The footnote mark follows MOVED and belongs to neither change. After the swap it would stand
  // behind RAIN, which it does not explain.
  const swap = [
    { find: MOVED, replace: RAIN },
    { find: RAIN, replace: MOVED },
  ]
  const { suggest } = await shelved({ files })
  await expect(suggest(...swap.map((edit) => ({ ...CHANGE, ...edit })))).rejects.toThrow('could be another line')
})

test('a word that goes here and comes there is no move, and keeps no change from being sent', async () => {
  const { suggest, sent } = await shelved({
    files: { 'Chapters/One.md': 'Cast off\\\nand count.\n\nRing twice, then go.' },
  })
  // The first change fails because its words run across a hard line break. It would add “twice”
  // and the second takes “twice” out, but one shared word is too little to tie them together as a
  // move.
  const answer = await suggest(
    { ...CHANGE, find: 'off and count', replace: 'off and count twice' },
    { ...CHANGE, find: 'Ring twice', replace: 'Ring three times' },
  )
  expect(answer).toMatch(/^Sent to Folvane: 1 change and .*\n\n1 could not be placed:\n/)
  expect(sent()).toMatchObject([{ edits: [{ find: 'Ring twice' }] }])
})

test('white space that was copied from around a paragraph is left out', async () => {
  const { suggest, sent } = await shelved()
  // The blank lines and spaces at the edges belong to no words. They are trimmed from the old and
  // the new text, so no paragraph break is touched.
  await suggest(
    { page: 'One', find: 'Low Water\n\n', replace: 'High Water\n\n' },
    { page: 'One', find: '\n\nNobody saw it. ', replace: '' },
  )
  expect(sent()).toMatchObject([{ edits: [{ find: 'Low Water', replace: 'High Water' }, { find: 'Nobody saw it.' }] }])
})

test('a change of a caption or a footnote goes into the letter, for the author to do by hand', async () => {
  // Holds three kinds of text: a paragraph, a caption inside a comment and a footnote over two
  // lines. Only the paragraph can take a change directly.
  const text =
    'It came before anyone in the harbour woke.[^1]\n\n<!-- ILLUS: a.png | The old harbor -->\n\n[^1]: At dawn,\nor before.'
  const { suggest, sent } = await shelved({ files: { 'Chapters/One.md': text } })
  const answer = await suggest(
    { ...CHANGE, find: 'harbor', replace: 'harbour' },
    { ...CHANGE, find: 'At dawn, or', replace: '' },
    { ...CHANGE, find: 'The old', comment: true },
    { ...CHANGE, find: 'The new' },
    // It goes into the footnote.
    { ...CHANGE, find: ' before anyone in the harbour woke', replace: '' },
    { ...CHANGE, find: 'or before', replace: 'or before anyone in the harbour woke' },
  )
  expect(answer).toMatch(/^Sent in the letter alone, for the author to do by hand: 5\..*\n\n1 could not be placed/)
  // The fourth entry could have been placed by itself, since its words stand in the paragraph.
  // They come back in the footnote, though, so both ends go into the letter together.
  const notPlaceable = [
    'On “One”, change “harbor” (Softer) to: “harbour”',
    'On “One”, take out “At dawn, or” (Softer)',
    'On “One”, a remark on “The old”: “Softer”',
    'On “One”, take out “ before anyone in the harbour woke” (Softer)',
    'On “One”, change “or before” (Softer) to: “or before anyone in the harbour woke”',
  ]
  expect(sent()).toMatchObject([{ edits: [], notPlaceable }])
})

test('of a long change to do by hand, neither the new words nor the reason are cut', async () => {
  const { suggest, sent } = await shelved({ files: { 'Chapters/One.md': 'It came.[^1]\n\n[^1]: At dawn.' } })
  // Each text is 1927 characters long, 480 times four and seven more, and ends in a word that
  // shows whether its tail has survived.
  const [replace, reason] = ['new', 'why'].map((word) => `${`${word} `.repeat(480)}${word} end`)
  await suggest({ ...CHANGE, find: 'At dawn.', replace, reason })
  const [review] = sent()
  // The review is cleaned before the check, so both tails must survive the writing of the file and
  // the cleaning that follows.
  expect(
    cleanReview(review)
      .notPlaceable.join('\n')
      .match(/\w+ end/g),
  ).toEqual(['new end', 'why end'])
})

test('a change that the page has already is no change for the author to find', async () => {
  const { suggest } = await shelved()
  // The page already goes on with “came very late” after “tide”. Making the change would print
  // those words twice.
  const made = suggest({ ...CHANGE, find: 'tide', replace: 'tide came very late' })
  await expect(made).rejects.toThrow('the new words are on the page already.')
})

test('the AI app is told which changes are hidden behind undecided ones of the same words', async () => {
  const { book, suggest } = await shelved()
  // These go into an opened review, not into the inbox, so the hiding must take account of
  // suggestions from both.
  const edits = [
    { page: 'One', find: 'The tide came', replace: 'The flood came' },
    { page: 'One', find: 'very late', replace: 'too late' },
  ]
  const review = await openEditorReview(await loadProject(book), cleanReview({ format: 1, edits }))
  // The second edit is now decided and can hide nothing, while the first is still open.
  await recordEditOutcomes(book, review.conversationId, { [review.edits[1]!.id]: 'rejected' })
  // A one-line answer means that nothing is hidden. This change stays in the inbox undecided, and
  // the one to “None” below will meet it.
  expect(await suggest(CHANGE)).not.toContain('\n')
  const answer = await suggest(
    { ...CHANGE, find: 'tide', replace: 'sea' },
    { ...CHANGE, find: 'came very', replace: 'came so' },
    { ...CHANGE, replace: 'None' },
    { ...CHANGE, find: 'saw it.', replace: 'saw it.\n\nIt rained.' },
    { ...CHANGE, find: 'saw it.', replace: 'saw it.\n\nA gull cried.' },
    { ...CHANGE, find: 'tide came', replace: 'tide\n\ncame' },
  )
  // “tide” waits for the open change to “flood”, and “Nobody” for the one just sent. “came very”
  // is free: it alters only “very”, and the edit of that word was rejected. Two paragraphs added
  // at the same place do not hide each other, nor does a new break after “tide”.
  expect(answer.split('\n').slice(1)).toEqual([
    '',
    expect.stringMatching(/^2 will be shown only after an earlier change of the same words is decided/),
    'One: “tide”',
    'One: “Nobody”',
  ])
})

test('a change with italics hides those of other words in its passage', async () => {
  const { suggest } = await shelved()
  // Only the italics of the first word differ, yet the change claims its whole passage, so “it.”
  // has to wait. Without italics only the words that differ would count.
  const italic = { ...CHANGE, find: 'Nobody saw it.', replace: '*Nobody* saw it.' }
  expect(await suggest(italic, { ...CHANGE, find: 'it.', replace: 'that.' })).toContain('One: “it.”')
})

test('cuts that follow each other show at once', async () => {
  const { suggest } = await shelved()
  // The three cuts touch but share no words, so none has to wait for another.
  const cuts = ['The tide ', 'came very', 'late.'].map((find) => ({ ...CHANGE, find, replace: '' }))
  expect(await suggest(...cuts)).not.toContain('\n')
})

test('in a classic book, underscores are words', async () => {
  // The quoted words keep their underscores, since a classic book prints them. The asterisks
  // around “came” are still marks and are left out.
  const files = { 'Chapters/One.md': 'It _never_ *came*.' }
  const { suggest } = await shelved({ keys: { format: 'classic' }, files })
  expect(await suggest({ ...CHANGE, find: 'It _never_ came' })).toMatch(/^Sent to Folvane: 1 change/)
})

test('words that stand more than once need a change for each place, or more words around them', async () => {
  // “just ” counts twice: the capital of “Just so” does not match, and the note's “just?” lies in
  // a comment and has no space after it.
  const text = 'Just so. It was just dark, just cold.\n\n<!-- NOTE (Ada, editor): just? -->'
  const { suggest, sent } = await shelved({ files: { 'Chapters/One.md': text } })
  const cut = { ...CHANGE, find: 'just ', replace: '' }
  await expect(suggest(cut)).rejects.toThrow('One: “just ” stands 2 times on the page.')
  // With words around it the cut has one place. A remark may stay ambiguous, but then it is kept
  // to the letter.
  const answer = await suggest({ ...cut, find: 'just dark' }, { ...cut, comment: true })
  expect(answer).toMatch(/1 change and 1 remark(.|\n)*The remark is in the letter alone\.$/)
  // Two equal changes for two places are accepted, one for each.
  await suggest(cut, cut)
  // The remark that is in the letter alone still counts among the edits of its file. Both files
  // have two, so the order of their names does not matter.
  expect(sent().map(({ edits }) => edits.length)).toEqual([2, 2])
})

test('a long paragraph of marks that are never closed does not stall the search', async () => {
  // About 1.7 million characters of opening marks. A search that looked for the end of each one
  // through the rest of the page would take time that grows with the square of the length.
  const { suggest } = await shelved({ files: { 'Chapters/One.md': `${'*a __a (_a <u '.repeat(120_000)}*Nobody*.` } })
  expect(await suggest({ ...CHANGE, find: 'Nobody.' })).toMatch(/^Sent to Folvane: 1 change/)
})

test('a refused call leaves no file; the editor may send more at a time', async () => {
  const { book, dataFolder, suggest, propose, sent } = await shelved()
  // One more than an ordinary call may send. The very same list goes through at the end, once the
  // editor right is granted.
  const many = Array(501).fill(CHANGE)
  await expect(suggest()).rejects.toThrow('No changes were given.')
  await expect(suggest({ ...CHANGE, find: ' ' })).rejects.toThrow(/^None of the changes could be placed:\nOne: /)
  await expect(suggest(...many)).rejects.toThrow('At most 500 changes at a time.')
  // This book is no translation, so its title cannot be proposed, and the refusal names the fields
  // that can.
  await expect(propose({ fields: { title: 'T' }, cover: { a: 'b' } })).rejects.toThrow('one of: subtitle, description')
  // None of the four refusals above may leave a file behind, not even a partial one.
  expect(sent()).toEqual([])
  await grant({ books: [book], editor: true }, dataFolder)
  expect(await suggest(...many)).toMatch(/^Sent to Folvane: 501 changes and 0 remarks\./)
})

test('the hour counts waiting files of any age, and those taken lately', async () => {
  // Builds the name of a file that was already taken from the inbox. Its age is read from the
  // stamp in the name, so a shift in minutes is all a case needs.
  const taken = (minutes: number) => `${INBOX}/opened/${fileStampNow(Date.now() + minutes * 60_000)} a.kvreview`
  // Two of these count: the waiting file, however old, and the one taken 20 minutes ago. Those
  // stamped 61 minutes back or 10 minutes ahead do not.
  const names = [`${INBOX}/2020-01-01T00-00-00 a.kvdetails`, taken(-20), taken(-61), taken(10)]
  const files = Object.fromEntries(names.map((name) => [name, '{}']))
  const { book, dataFolder, suggest, propose } = await shelved({ files }, { perHour: 3 })
  // Brings the count from two to three, which is the limit, so the proposal after it is refused.
  // Edits and details draw on the same count.
  await suggest(CHANGE)
  await expect(propose({ fields: { tagline: 'T' } })).rejects.toThrow(/^3 sets of suggestions have gone/)
  // By now three sets or more count, so these calls pass only because the limit does not hold: 0
  // and 2.5 are not taken as limits, and the editor is not held to one.
  for (const prefs of [{ perHour: 0 }, { perHour: 2.5 }, { perHour: 3, editor: true }]) {
    await grant({ books: [book], ...prefs }, dataFolder)
    expect(await suggest(CHANGE)).toMatch(/^Sent/)
  }
})

test('nothing is written through an inbox that is a link', async () => {
  const { book, suggest } = await shelved()
  const elsewhere = tempFolder()
  writeFiles(book, { '.kvlettrow/other.json': '{}' })
  // The link leads to a folder that exists and can be written, so the refusal comes from the link
  // itself.
  symlinkSync(elsewhere, join(book, INBOX))
  await expect(suggest(CHANGE)).rejects.toThrow('The book’s inbox cannot be written.')
  expect(readdirSync(elsewhere)).toEqual([])
})

test('a review tells whether the AI app asked for private pages with it, or has read one before', async () => {
  const { book, call, suggest, sent } = await shelved({ files: { 'Journal/Diary.md': 'Mine' } }, { privatePages: true })
  // Counts over all files sent so far, so each step below shows as a difference from the step
  // before.
  const sentPrivate = () => sent().filter(({ withPrivate }) => withPrivate).length
  await call('suggest_edits', { book, edits: [CHANGE], include_private: true })
  // Asks for private pages but reads an ordinary one. The suggestion after it stays unmarked, and
  // the count remains at 1.
  await call('read_page', { book, page: 'One', include_private: true })
  await suggest(CHANGE)
  expect(sentPrivate()).toBe(1)
  // From here on a suggestion is marked without asking again, because a journal page has really
  // been read.
  await call('read_page', { book, page: 'Diary', include_private: true })
  await suggest(CHANGE)
  expect(sentPrivate()).toBe(2)
})

test('a translation keeps its paragraphs, and takes a title and words for its own cover boxes', async () => {
  // A cover layer with words of its own. Its id is what a proposal has to name.
  const design = { layers: [{ id: 'praise', kind: 'text', panel: 'front', source: 'custom', text: 'A marvel' }] }
  const files = { ...translationOf('/Tides', 'es').files, 'Cover/cover-design.json': JSON.stringify(design) }
  const { suggest, propose, sent } = await shelved({ files })
  // A line break would make two paragraphs of one, and the translation would no longer match its
  // original.
  await expect(suggest({ ...CHANGE, replace: 'Nadie\nlo' })).rejects.toThrow('one paragraph for one paragraph')
  // Title is accepted here because the book is a translation. Keywords come as one string and are
  // split at the semicolon.
  const proposal = (id: string) => ({ fields: { keywords: 'mar; sal', title: 'Mareas' }, cover: [{ id, text: 'Sí' }] })
  // One unknown id refuses the whole proposal, including the fields that could have been sent.
  await expect(propose(proposal('other'))).rejects.toThrow('Not cover words of this book: other.')
  expect(await propose(proposal('praise'))).toMatch(
    /^Sent to Folvane: Title \(translated\), Keywords, 1 of the cover’s own words\. Nothing in the book has changed/,
  )
  expect(sent()).toMatchObject([{ fields: { title: 'Mareas', keywords: ['mar', 'sal'] }, cover: { praise: 'Sí' } }])
})

test('a house copy takes suggestions only for the part that is checked out', async () => {
  // Two copies with opposite parts checked out, so each tool is seen both to work and to be
  // refused.
  const [text, details] = await Promise.all([shelved(houseCopy('text')), shelved(houseCopy('details'))])
  const proposal = { fields: { tagline: 'T' } }
  expect(await text.suggest(CHANGE)).toContain('puts them straight into its pages')
  await expect(text.propose(proposal)).rejects.toThrow('its Book Details are not checked out')
  await expect(details.suggest(CHANGE)).rejects.toThrow('its Text is not checked out')
  expect(await details.propose(proposal)).toContain('Folvane puts them straight in')
})

test('chapters that share a name are read and changed by their part', async () => {
  const keys = { folders: { ...NEW_BOOK_FOLDERS, parts: ['Ebb', 'Flood'] } }
  // Both pages open with the same sentence and differ in the second, so only the second tells them
  // apart.
  const files = { 'Chapters/Ebb/One.md': 'Nell waited. It rained.', 'Chapters/Flood/One.md': 'Nell waited. It froze.' }
  const { Tides: book } = writeBooks({ Tides: { keys, files } })
  const { call } = await testConnector({ books: [book] })
  const outline = JSON.parse(await call('book_outline', { book }))
  // The first page is the one a written book has by default. As the three share a name, each is
  // listed with its folder in front.
  expect(outline.sections[0].pages.map(({ page }: { page: string }) => page)).toEqual([
    'Chapters / One',
    'Ebb / One',
    'Flood / One',
  ])
  expect(await call('read_page', { book, page: 'Flood / One' })).toBe('Nell waited. It froze.')

  const edit = (page: string, find: string) => ({ page, find, replace: 'New.' })
  // “Nell waited.” is accepted for the first page that has it and refused for the later one, where
  // it could be taken for the other place. “It froze.” stands on one page only and goes through.
  const edits = [
    edit('Flood / One', 'It froze.'),
    edit('Ebb / One', 'Nell waited.'),
    edit('Flood / One', 'Nell waited.'),
  ]
  expect(await call('suggest_edits', { book, edits })).toMatch(
    /2 changes.*Flood \/ One: “Nell waited\.” stands on “Ebb \/ One” too\. Give more of the words around it\.$/s,
  )
})
