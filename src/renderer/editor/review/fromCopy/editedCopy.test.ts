/*
 * Gives `reviewFromEditedCopy` the pages as they were sent and as they came back, and checks the
 * draft that it makes of the two. A draft says what can be done as edits, what the author must be
 * told in a sentence, and which pages are new or have another name. Nearly all tests go through
 * `draftOf`, which makes the page entries from the paths of the returned texts. The tests first
 * change a single page in small ways, and then take several pages between which words, pictures or
 * whole files have moved. They share constant texts that none of them alters, so they can run in
 * any order.
 */
import { expect, test } from 'vitest'
import type { PageEntry } from '../../../../shared/book/pages/pages'
import { formatIllustration } from '../../../../shared/book/text/illustrations'
import { PAGE_BREAK } from '../../../../shared/book/text/pageBreaks'
import { cleanNumbering, cleanReview } from '../../../../shared/reviews/review'
import { EMPTY_SPREAD, spreadComment } from '../../../../shared/spread/design'
import { reviewFromEditedCopy } from './editedCopy'

/**
 * From a file's path to its whole text. The order of the keys counts, as `draftOf` takes the order
 * of the pages from it.
 */
type Pages = Record<string, string>

/**
 * The paragraphs carry just the first letter of the title: `page('Ash')` has “Paragraph 1 of A.”
 * to “Paragraph 3 of A.”. So Ash and Birch have no paragraph in common, while Ash and Alder differ
 * in nothing but their headings.
 */
const page = (title: string, ...more: string[]) =>
  [`# ${title}`, ...[1, 2, 3].map((n) => `Paragraph ${n} of ${title[0]}.`), ...more].join('\n\n')
const BASE = { 'C/Ash.md': page('Ash'), 'C/Birch.md': page('Birch'), 'C/Cedar.md': page('Cedar') }
const BOAT = formatIllustration({ file: 'a.png', caption: 'A boat', full: false })
const SPREAD = spreadComment(EMPTY_SPREAD)
/**
 * 701 words: 700 times “word”, and “end”. A test below counts them, so another length here needs
 * another number there.
 */
const LONG = `${'word '.repeat(700)}end`
/**
 * Two more than the 20 paragraphs that a sentence about formatting names (`MOST_NAMED`), so that
 * the sentence has to end in “and 2 other paragraphs”.
 */
const LINES = Array.from({ length: 22 }, (_, n) => `L${n + 1}`)
/**
 * It has no `structure`. As `toEqual` ignores properties that are undefined, a draft equals this
 * only if its order and numbering count as unchanged, too.
 */
const NOTHING = { edits: [], notPlaceable: [], pages: [], renamed: [] }

/**
 * `now` has the returned pages, `base` those that were sent. Files under `N/` go in as notes, all
 * others as chapters. `pages` tells what the copy itself knows of its files: each key is a path in
 * the copy, its value the path that the page had before. Without it, a renamed page must be found
 * by its words.
 */
function draftOf(
  now: Pages,
  { base = BASE as Pages, pages = undefined as Pages | undefined, unnumbered = '', unplaced = '', numbering = {} } = {},
) {
  // The name is the path without its first two characters and its last three: “C/Ash.md” becomes
  // “Ash”. So a folder here must have one letter, and the ending must be “.md”. A flag that does
  // not apply is left out of the entry, not set to false.
  const entries = Object.keys(now).map(
    (file): PageEntry => ({
      file,
      name: file.slice(2, -3),
      kind: 'chapter',
      ...(file === unnumbered && { unnumbered: true }),
      ...(file === unplaced && { unplaced: true }),
    }),
  )
  // Both numberings go through `cleanNumbering`, so that a partial one is compared with another of
  // the same shape, and what a test leaves out is no difference.
  return reviewFromEditedCopy({
    format: 'markdown',
    chapters: entries.filter(({ file }) => !file.startsWith('N/')),
    notes: entries.filter(({ file }) => file.startsWith('N/')),
    base,
    now,
    structure: {
      arrived: { order: Object.keys(base), unnumbered: [], numbering: cleanNumbering({}), pages },
      numbering: cleanNumbering(numbering),
    },
  })
}

test('a copy that reads as it arrived gives nothing', () => {
  // Blank lines at the end, or a space written as a character reference, are no change that an
  // author would see.
  for (const end of ['\n\n\n', '&#32;'])
    expect(
      draftOf({ ...BASE, 'C/Ash.md': page('Ash').trimEnd() + end }, { numbering: { chapterNumberWords: true } }),
    ).toEqual(NOTHING)
})

test.each<[string, string, string[], string?]>([
  ['It was very cold.', 'It was ~~very~~ cold.', ['It was cold.']],
  ['It was cold indeed.', 'It was cold ~~indeed~~.', ['It was cold.']],
  ['It ~~was~~ is so cold.', 'It ~~was~~ is ~~so~~ cold.', ['It was is cold.']],
  ['A.\n\nIt was cold.', 'A.\n\n~~It was cold.~~', ['']],
  ['It was cold.', 'It was *cold*.', [], 'only the formatting was changed'],
  ['A.\n\nB.\n\nC.\n\nD.', 'A!\n\n*B.*\n\n~~C.~~\n\n## D.', ['A!', ''], 'formatting of “B.” and “D.” was'],
  [`A.\n\n${LINES.join('\n\n')}`, `A!\n\n*${LINES.join('*\n\n*')}*`, ['A!'], '“L20” and 2 other paragraphs was'],
  ['A.\n\nB.', 'A!\n\n- B.', ['A!'], 'formatting of “B.” was changed too'],
  ['He was **very** tired.', 'He was very sleepy.', ['He was very sleepy.'], 'formatting of “He was very sleepy.” was'],
  ['A.\n\n## The long pier', 'A.\n\nThe old pier', ['The old pier'], 'formatting of “The old pier” was'],
  ['It was *so* cold.', 'It was *so very* cold.', ['It was so very cold.'], 'formatting of “It was so very cold.” was'],
  ['A.', 'A.\n\n<p style="text-align: center">The End</p>', ['A.\n\nThe End'], 'formatting of “The End” was changed'],
  ['A.', 'A.\n\n> Dear Nell', ['A.\n\nDear Nell'], 'formatting of “Dear Nell” was changed'],
  ['> A.\n\n- B.', '> A.\n\nThen rain fell.\n\n- B.', ['A.\n\nThen rain fell.\n\nB.']],
  ['- A.\n\nThen rain fell.', '- A.\n- Tom ran.', ['A.\n\nTom ran.', '']],
  ['A.\n\n- B.', 'A.\n\n- B.\n\nThen rain fell.', ['B.\n\nThen rain fell.'], 'formatting of “Then rain fell.” was'],
  ['A.', 'A.\n\n*Never*, she thought.', ['A.\n\nNever, she thought.'], 'formatting of “Never, she thought.” was'],
  [
    '## The pier\n\nTom ran all night.\n\nRain fell.',
    'Rain fell.\n\nTom ran all night.\n\n## The pier',
    ['Rain fell.\n\nTom ran all night.', 'Tom ran all night.\n\nThe pier'],
    'formatting of “Rain fell.” and “The pier” was changed',
  ],
  [
    '- Ann sang.\n- Tom ran all night.\n\nRain fell.',
    '- Ann sang.\n\nRain fell.\n\n- Tom ran all night.',
    ['Ann sang.\n\nRain fell.\n\nTom ran all night.', 'Tom ran all night.'],
    'formatting of “Rain fell.” was changed',
  ],
  ['- A.\n- B.', 'Tom ran.\n\n- A.\n- B.', ['Tom ran.\n\nA.'], 'formatting of “Tom ran.” was changed'],
  ['*Now.*\n\nB.', '*Now.*\n\nB.\n\n*Now.*', ['B.\n\nNow.'], 'formatting of “Now.” was changed'],
  ['*Now.*\n\nB.', '*Now.*\n\nB.\n\nNow.', ['B.\n\nNow.']],
  ['The *Tern* sank.\n\nB.', 'The *Tern* sank.\n\nB *Tern*.', ['B Tern.'], 'formatting of “B Tern.” was changed'],
  ['A ![](x.png) b.\n\nC.', 'A ![](y.png) b.\n\nC!', ['C!'], 'changed a picture (“y.png”)'],
  ['A.\n\n<!-- NOTE (Ada): B? -->', 'A!\n\n<!-- NOTE (Saltmarsh, editor, #aa3355): B? -->', ['A!']],
  ['A.\n\n<!-- NOTE (Ada): B? -->\n\nC.', 'A.\n\nC.', []],
  ['A.\n\n- B\n- C', 'A.\n\n- X\n- B\n- C', ['X\n\nB']],
  ['|A|B|\n|-|-|\n||D|', '|A|B|\n|-|-|\n|X|D|', [], 'added a paragraph: “X”'],
  [
    '|A|B|\n|-|-|\n|Tar|nine francs|\n\nC.',
    '|A|B|\n|-|-|\n|Tar|ten pounds|\n|Oil|nine francs|\n\nC.',
    ['ten pounds'],
    'after “ten pounds”, your editor added a table row: “Oil | nine francs”',
  ],
  [
    '|A|B|\n|-|-|\n|C|D|',
    '|A|X|B|\n|-|-|-|\n|C| |E|',
    ['E'],
    'after “A”, your editor added a table column: “X | (empty)”',
  ],
  ['|A|X|B|\n|-|-|-|\n|C|Y|D|', '|A|B|\n|-|-|\n|C|E|', ['E'], 'your editor removed a table column: “X | Y”'],
  ['|A|B|\n|-|-|\n|C| |\n|D|E|', '|A|B|\n|-|-|\n|D|F|', ['F'], 'your editor removed a table row: “C | (empty)”'],
  ['A.\n\nB.', 'A.\n\n![](x.png)\n\nB.', [], 'a picture'],
  ['A.\n\nB.', `A!\n\n${PAGE_BREAK}\n\nB.`, ['A!'], 'after “A!”, your editor added a page break'],
  [`${BOAT}\n\nB.`, 'B!', ['B!'], 'at the start, your editor removed a picture (“a.png: A boat”)'],
  [`A.\n\n${BOAT}`, `A!\n\n${BOAT.replace('boat', 'ship // at sea')}`, ['A!'], 'picture (“a.png: A ship / at sea”)'],
  ['A.\n\n---\n\nB.\n\n---\n\nC.', 'A!\n\n---\n\nB!\n\nC.', ['A!', 'B!'], 'after “B!”, your editor removed a rule'],
  ['A cat sat.', 'A ![](../art/my%20x.png)cat sat.', [], 'after “A”, your editor added a picture (“my x.png”)'],
  ['A cat sat.', 'A cat sat.\n\n[^1]: In 1812.', [], 'after “A cat sat.”, your editor added a footnote (“In 1812.”)'],
  ['A.[^1]\n\n[^1]: In 1812.', 'A.[^1]\n\n[^1]: In 1812.\n\nB.', ['A.\ufffc\n\nB.']],
  ['No—never.', '![](x.png)No—never.', [], 'before “No—never.”, your editor added a picture (“x.png”)'],
  [
    'A.[^1]\n\nB.[^2]\n\n[^1]: In 1812.\n\n[^2]: Or 1813.',
    'B.[^1]\n\n[^1]: Or 1813.',
    [''],
    'removed a footnote (“In 1812.”)',
  ],
  ['A.[^1]\n\nB.[^2]\n\n[^1]: Ibid.\n\n[^2]: Ibid.', 'A.[^a]\n\nB.[^b]\n\n[^a]: Ibid.\n\n[^b]: Ibid.', []],
  ['No[^1]—not now.', 'No[^1]—not[^2] now.', [], 'after “No—not”, your editor added a line break, a field'],
  ['Ann ran. Tom slept.', 'Ann[^1] ran. Tom[^2] slept.', [], 'after “Ann” and after “Ann ran. Tom”, your editor'],
  ['```\na\nb\n```', '```\na\nx\nb\n```', ['a\ufffcx b'], 'after “a x”, your editor added a line break'],
  ['A.\n\nB c.', 'A.\n\nB[^1] c.', [], 'after “B”, your editor added a line break, a field, a footnote’s mark or'],
  ['“A cat.” B.', '“A cat.[^1]” B.', [], 'after ““A cat.”, your editor added a line break'],
  ['A buttonhole.', 'A button![](x.png)hole.', [], 'your editor added a picture (“x.png”)'],
  ['A torn buttonhole.', 'Any button![](x.png)hole.', ['Any buttonhole.'], 'your editor added a picture (“x.png”)'],
  [
    'She saw the sea.',
    '“[^1]We saw the [^2].',
    ['“We saw the.'],
    'your editor added a line break, a field, a footnote’s mark',
  ],
  ['Go in to bed, into it.', 'Go in![](x.png) to bed, into it.', [], 'after “Go in”, your editor added a picture'],
  ['The Major’s hat.', 'The Major[^1]’s hat.', [], 'your editor added a line break, a field, a footnote’s mark'],
  ['Let ’em go.', 'Let ![](x.png)’em go now.', ['Let ’em go now.'], 'your editor added a picture'],
  ['It was wet.[^1]\n\nNell ran.', 'It[^1] was wet. Nell ran.', ['It was wet.\ufffc Nell ran.'], 'is not where'],
  ['Wind,[^1]\\\nand rain.', 'Wind,\\\nand[^1] snow.', ['Wind,\ufffc\ufffcand snow.'], 'is not where'],
  ['Wind,\\\nand rain.', 'Wind,\\\nfog,\\\nand rain.', ['Wind,\ufffcfog, and rain.'], 'your editor added a line break'],
  [
    'The wind blew,\\\nrain fell,\\\nit was cold.\n\nA.',
    'A.\n\nThe wind blew,\\\nrain fell,\\\nfog came,\\\nit was cold.',
    ['', 'A.\n\nThe wind blew, rain fell, fog came, it was cold.'],
    'On “P”, after “The wind blew, rain fell, fog came,”, your editor added a line break',
  ],
  [
    'The night was cold,\\\nand nobody came,\\\nand it rained.',
    'And nobody came,\\\nthe night was cold,\\\nand it rained.',
    ['And nobody came,\ufffcthe night was cold,\ufffcand it rained.'],
  ],
  [
    'The wind blew,\\\nrain fell,\\\nall day.',
    'Rain fell,\\\nall day,\\\nand it got cold.',
    ['Rain fell,\ufffcall day,\ufffcand it got cold.'],
  ],
  ['Wind\\\nand rain.', 'Wind ![](x.png)\\\nand rain.', [], 'your editor added a picture (“x.png”)'],
  ['A cat ![](x.png)', 'A cat ![](x.png)\n\nA cat ![](x.png)', ['A cat \ufffc\n\nA cat'], 'added a picture (“x.png”)'],
  [
    `A.\n\n![](a/%20x.png)\n\n${LONG}`,
    `A.\n\nC.\n\n${LONG}\n\n![](a/%20x.png)`,
    ['\ufffc\n\nC.'],
    'stood elsewhere: “x.png”',
  ],
  ['A cat ![](x.png) sat.', 'A dog sat ![](x.png).', ['A dog \ufffc sat.'], 'is not where your editor has it'],
  ['A cat ![](x.png) sat.', 'A cat sat ![](x.png).', [], 'is not where your editor has it'],
  ['No.[^1][^2] So.', 'No.[^1] So.', [], 'is not where your editor has it'],
  ['No.[^1] So.[^2]', 'No. So.[^1]', [], 'is not where your editor has it'],
  ['A cat[^1] sat.\n\nB.', 'B[^1].', ['\ufffc'], 'is not where your editor has it'],
  ['A. ![](x.png)', 'A! ![](y.png)', ['A! \ufffc'], 'changed a picture (“y.png”)'],
  [`A.\n\n${BOAT}\n\nB.`, `A!\n\n${BOAT}\n\nB!`, ['A!', 'B!']],
  [
    `A.\n\nOf {{title}} she said no word.\n\n${LONG}\n\nIn {{title}} he slept.`,
    `A.\n\n${LONG}\n\nOf {{title}} she said no word.`,
    ['A.', `${LONG}\n\nOf \ufffc she said no word.`],
    'a footnote’s mark or a picture in “Of she said no word.” is not where your editor has it',
  ],
  ['{{title}}\n\n{{author}}\n\n{{isbn}}', '{{title}}\n\n{{isbn}}', [], 'your editor cut the line “{{author}}”'],
  ['{{title}}\n\n{{author}}\n\nA.', '{{title}}\n\nA.', ['A.']],
  ['![](x.png)\n\n{{title}}\n\nB.', `${SPREAD}\n\n{{title}}\n\nB!`, ['B!'], 'added the layout of a spread'],
])('%j edited to %j', (was, is, replacements, sentence) => {
  // With one page of the same path on both sides, no case here depends on how pages are matched.
  // Its name is P, hence the “On “P”” in the sentences.
  const { edits, notPlaceable } = draftOf({ 'C/P.md': is }, { base: { 'C/P.md': was } })
  // What an edit finds is not compared, so a case says nothing of how much text around a change
  // the edit takes in.
  expect(edits.map(({ replace }) => replace)).toEqual(replacements)
  // The list must have exactly this one sentence. A case that leads to two, as for a picture and
  // for formatting, needs a test of its own.
  expect(notPlaceable).toEqual(sentence ? [expect.stringContaining(sentence)] : [])
})

test('the author is told which footnote is gone and which has new words, though the editor’s program counts them anew', () => {
  // Once the first footnote has gone, the old second one is `[^1]` and the old third one `[^2]`.
  // Compared by label, “In 1812.” would seem to have become “Ibid.”, and nothing would seem to be
  // removed but the last.
  const was = 'A.[^1]\n\nB.[^2]\n\nC.[^3]\n\n[^1]: In 1812.\n\n[^2]: Ibid.\n\n[^3]: Ibid.'
  const is = 'A.\n\nB.[^1]\n\nC.[^2]\n\n[^1]: Ibid.\n\n[^2]: Ibid., p. 9.'
  const { edits, notPlaceable } = draftOf({ 'C/P.md': is }, { base: { 'C/P.md': was } })
  // `toMatchObject` also compares the length of a list. So the new labels at B and C must give no
  // edits of their own.
  expect(edits).toMatchObject([{ find: 'A.\ufffc', replace: 'A.' }])
  // Both sentences say “after “C.””, as the footnotes' texts stand below the last paragraph,
  // wherever their marks are.
  expect(notPlaceable).toEqual([
    'On “P”, after “C.”, your editor changed a footnote (“Ibid., p. 9.”).',
    'On “P”, after “C.”, your editor removed a footnote (“In 1812.”).',
  ])
})

// The sentences start from the page as the edits leave it. In the first case the rule then follows
// A, though the editor has it behind B: it has to go from the one place and come at the other. In
// the second case the paragraphs keep their order, and the rule alone has moved from B to A.
test.each([
  ['a line that passed it', 'A.\n\nC.\n\nB.\n\n---\n\nD.', 'removed', 'added'],
  ['its own move', 'A.\n\n---\n\nB.\n\nC.\n\nD.', 'added', 'removed'],
])('where a rule stands otherwise once all is accepted, by %s, the author is told', (_, is, afterA, afterB) => {
  const { notPlaceable } = draftOf({ 'C/P.md': is }, { base: { 'C/P.md': 'A.\n\nB.\n\n---\n\nC.\n\nD.' } })
  expect(notPlaceable).toEqual([
    `On “P”, after “A.”, your editor ${afterA} a rule.`,
    `On “P”, after “B.”, your editor ${afterB} a rule.`,
  ])
})

test.each(['', 'at sea'])('two table rows that have changed places stay whole, one of them lost “%s”', (place) => {
  // With an empty `place`, the first row has a cell without words. That must not keep it from
  // being recognized as the same row at the other end of the table.
  const [gannet, heron, swift] = [`|1841|Gannet|${place} |`, '|1843|Heron|in ice|', '|1851|Swift|off Skagen|']
  const table = (...rows: string[]) => ['|Year|Ship|Lost|', '|-|-|-|', ...rows].join('\n')
  const draft = draftOf({ 'C/P.md': table(swift, heron, gannet) }, { base: { 'C/P.md': table(gannet, heron, swift) } })
  // Matched by position, the rows would give corrections such as 1841 to 1851, and accepting some
  // of them would mix two ships in one row.
  expect(draft.edits).toEqual([])
  // Both rows must be named, that of 1841 first. The `s` flag lets the dot run across line breaks,
  // too.
  expect(draft.notPlaceable.join()).toMatch(/took a table row elsewhere: “1841 .*: “1851/s)
})

test('a table row that was moved where it cannot be put stays with its correction, and the author is told of both places', () => {
  const table = (...rows: string[]) => `|A|B|\n|-|-|\n|${rows.join('|\n|')}|`
  const base = { 'C/P.md': table('Tar|5', 'Oil|6', 'Rope|5') }
  // The Tar row has gone from first to last, and its 5 has become 7. A row that is new, Hemp,
  // stands where it was.
  const draft = draftOf({ 'C/P.md': table('Hemp| ', 'Oil|6', 'Rope|5', 'Tar|7') }, { base })
  // The correction is made in the row's old place, where a cell counts as a paragraph: hence the
  // blank line between “Tar” and “5”. The sentences name the last cell before each new row: “B”
  // ends the header, and “5” the Rope row.
  expect([draft.edits.map(({ find, replace }) => [find, replace]), draft.notPlaceable]).toEqual([
    [['Tar\n\n5', 'Tar\n\n7']],
    [
      'On “P”, after “B”, your editor added a table row: “Hemp | (empty)”',
      'On “P”, after “5”, your editor added a table row: “Tar | 7”',
      'On “P”, your editor took a table row elsewhere: “Tar | 5”',
    ],
  ])
})

test('a table row is cut where another has come that begins like it', () => {
  const [coffin, wine, bread, grave] = ['The coffin|3', 'The wine|5', 'Soda bread|9', 'The grave|1']
  const table = (...rows: string[]) => `|For|Cost|\n|-|-|\n|${rows.join('|\n|')}|`
  const base = { 'C/P.md': table(coffin, bread, grave) }
  // “The wine” comes before the bread, and “The grave” stood after it. Their common first word
  // must not turn the one into a correction of the other: the grave row goes with both its cells,
  // and the wine row is told of.
  const { edits, notPlaceable } = draftOf({ 'C/P.md': table(coffin, wine, bread) }, { base })
  expect(edits).toMatchObject([{ find: 'The grave\n\n1', replace: '' }])
  expect(notPlaceable).toEqual(['On “P”, after “3”, your editor added a table row: “The wine | 5”'])
})

test('the layout of a new line is told of also where the lines around it are indented with tabs', () => {
  const [base, now] = [{ P: '\tA.' }, { P: '\tA.\n:c: The End' }]
  // Not through `draftOf`, which always passes markdown and a structure. Here the texts go by the
  // page's bare name, and without a structure no order or numbering is compared.
  const { notPlaceable } = reviewFromEditedCopy({ format: 'classic', chapters: [], notes: [], base, now })
  expect(notPlaceable).toEqual([expect.stringContaining('the formatting of “The End” was changed too')])
})

test('a picture in a line is told of once, also beside a footnote that has no name, and so is the formatting there', () => {
  // The picture stands within “cat”, whose letters must still be read as one word. `[^1]` has no
  // text below, so the author can be told only where it is, not what it says.
  const { notPlaceable } = draftOf(
    { 'C/P.md': 'A c![](x.png)at *sat*.\n\nB ![](y.png)big[^1] c.' },
    { base: { 'C/P.md': 'A cat sat.\n\nB big c.' } },
  )
  // The order is fixed: first the object without a name, then the pictures, and the formatting
  // last. That sentence quotes the words without their asterisks.
  expect(notPlaceable).toEqual([
    expect.stringContaining('after “B big”, your editor added a line break, a field, a footnote’s mark or'),
    expect.stringContaining('added a picture (“x.png”)'),
    expect.stringContaining('added a picture (“y.png”)'),
    expect.stringContaining('the formatting of “A cat sat.” was changed too'),
  ])
})

// Three places whose words are no paragraph of the page, so that a change in them is told in a
// sentence and not made as an edit.
test.each([
  ['a caption', (words: string) => formatIllustration({ file: 'a.png', caption: words, full: false })],
  ['a footnote', (words: string) => `A.[^1]\n\n[^1]: ${words}`],
  ['a picture’s description', (words: string) => `A ![${words}](x.png) b.`],
])('of %s that is changed at both ends, no new word is cut', (_, pageWith) => {
  const draft = draftOf({ 'C/P.md': pageWith(`first ${LONG} last`) }, { base: { 'C/P.md': pageWith(LONG) } })
  // The draft goes through `cleanReview` first, so that the count is of what is left after
  // cleaning.
  const { notPlaceable } = cleanReview({ format: 1, ...draft })
  // 701 words of `LONG`, with “first” and “last”, make 703. The pattern also finds these letters
  // within the sentence's own words, so a new wording with “end” or “words” in it would change the
  // count.
  expect(notPlaceable.join('\n').match(/first|last|end|word/g)).toHaveLength(703)
})

test('a renamed page has its edits under the new name, also when another page took its file', () => {
  // Ash's paragraphs are now in Alder.md, and Birch's in Ash.md. Going by the path, Ash would seem
  // to be rewritten altogether.
  const now = { 'C/Alder.md': page('Alder'), 'C/Ash.md': page('Birch'), 'C/Cedar.md': page('Cedar') }
  // `renamed` has the old path with both names. The one edit is for Alder's heading. The page that
  // is now called Ash gets none, as its heading still reads “Birch”.
  expect(draftOf(now)).toEqual({
    ...NOTHING,
    edits: [{ page: 'Alder', find: 'Ash', replace: 'Alder', reason: '' }],
    renamed: [
      { file: 'C/Ash.md', from: 'Ash', to: 'Alder' },
      { file: 'C/Birch.md', from: 'Birch', to: 'Ash' },
    ],
  })
})

test('a page to which a longer one was joined is still itself, and the other page gives its words up', () => {
  const [short, long] = ['Nell waited on the quay.', 'The tide came in.\n\nThe boat did not.\n\nShe went home alone.']
  const base = { 'C/Ash.md': `# Ash\n\n${short}`, 'C/Elm.md': `# Elm\n\n${long}` }
  // Three of the four paragraphs in Ash.md now come from Elm. By the share of common words alone,
  // it would be Elm under a new name.
  const draft = draftOf({ 'C/Ash.md': `# Ash\n\n${short}\n\n${long}` }, { base })
  expect(draft.renamed).toEqual([])
  expect(draft.edits[0]).toMatchObject({ page: 'Ash', find: short, replace: `${short}\n\n${long}` })
  // Elm's paragraphs are cut one by one, so that the author can decide on each.
  expect(draft.edits.slice(1).map(({ page, find, replace }) => [page, find, replace])).toEqual(
    long.split('\n\n').map((line) => ['Elm', line, '']),
  )
  expect(draft.notPlaceable).toEqual([expect.stringContaining('put words of the page “Elm” on other pages')])
})

test('a page that has given nearly all of its words to a new one is still itself', () => {
  const [title, ...rest] = page('Ash').split('\n\n')
  // Just the heading is left in Ash.md, while all three paragraphs are in New.md. The path that
  // stayed must count for more than the words that went.
  const draft = draftOf({ ...BASE, 'C/Ash.md': `${title}`, 'C/New.md': ['# New', ...rest].join('\n\n') })
  expect([draft.renamed, draft.pages.map(({ name }) => name)]).toEqual([[], ['New']])
})

// In all three cases the copy has the same texts, and only what it knows of its files differs. In
// the first, nothing leads back to Elm, so New is a new page. In the second, New is said to have
// been Elm. In the third, Elm is known under a path that the copy no longer has, so its words
// decide, and they are in New.
test.each([
  ['joined to a new one', { 'C/Ash.md': 'C/Ash.md' }, []],
  ['renamed', { 'C/Ash.md': 'C/Ash.md', 'C/New.md': 'C/Elm.md' }, ['Elm']],
  ['renamed by another program', { 'C/Ash.md': 'C/Ash.md', 'C/Elm.md': 'C/Elm.md' }, ['Elm']],
])('a page counts as %s when the copy knows that', (_, pages, renamed) => {
  const base = { 'C/Ash.md': page('Ash'), 'C/Elm.md': page('Elm') }
  const draft = draftOf({ 'C/Ash.md': 'It rained.', 'C/New.md': page('Elm', 'He slept.') }, { base, pages })
  expect(draft.renamed.map(({ from }) => from)).toEqual(renamed)
  expect(draft.pages.map(({ name }) => name)).toEqual(renamed.length > 0 ? [] : ['New'])
  // Edits of a renamed page go by its new name, so none may be found under Elm then. Otherwise its
  // three paragraphs are cut there, as the new page has them.
  const cut = draft.edits.flatMap(({ page, find, replace }) => (page === 'Elm' && !replace ? find : []))
  expect(cut).toEqual(renamed.length > 0 ? [] : [1, 2, 3].map((n) => `Paragraph ${n} of E.`))
})

test('a page that was moved to the notes is no new one of nearly the same words', () => {
  const base = { 'C/Ash.md': page('Ash'), 'C/Elm.md': page('Elm') }
  // The map says that Elm is now in the notes. Without that, New.md would be a likely heir, as it
  // has all of Elm's paragraphs and one more.
  const pages = { 'C/Ash.md': 'C/Ash.md', 'N/Elm.md': 'C/Elm.md' }
  const now = { 'C/Ash.md': page('Ash'), 'C/New.md': page('Elm', 'He slept.'), 'N/Elm.md': page('Elm') }
  const draft = draftOf(now, { base, pages })
  expect([draft.renamed, draft.pages.map(({ name }) => name)]).toEqual([[], ['New', 'Elm']])
})

/**
 * “Nobody answered him.” is also a line of the removed page in the first case, so finding it here
 * does not yet prove that it was moved.
 */
const ASH = '# Ash\n\nNobody answered him.\n\nHe ran.'
// The number says how many of the removed page's lines are cut, from the first on. First case:
// both are in Ash now, one of them twice, so 2. Second: two of three have moved, and the last goes
// with them, so 3. Third: one of three is in a new page, too, which is not enough, so 0.
test.each<[string, string[], Pages, number]>([
  [
    'also the lines that the other page had already',
    ['It rained all night.', 'Nobody answered him.'],
    { 'C/Ash.md': `${ASH}\n\nIt rained all night.\n\nNobody answered him.` },
    2,
  ],
  [
    'also a line that went nowhere, where most have gone elsewhere',
    ['It rained.', 'Tom was late.', 'The end.'],
    { 'C/Ash.md': `${ASH}\n\nIt rained.\n\nTom was late.` },
    3,
  ],
  [
    'no line that a new page has, too, where most went nowhere',
    ['Tom was late.', 'Ann wept for him.', 'The end.'],
    { 'C/Ash.md': ASH, 'C/Oak.md': '# Oak\n\nTom was late.\n\nHe slept.' },
    0,
  ],
])('a removed page gives up %s', (_, lines, now, count) => {
  // The map names no file that was Elm, so the page counts as removed, and Oak cannot pass for its
  // new name.
  const base = { 'C/Ash.md': ASH, 'C/Elm.md': ['# Elm', ...lines].join('\n\n') }
  const { edits } = draftOf(now, { base, pages: { 'C/Ash.md': 'C/Ash.md' } })
  expect(edits.flatMap(({ page, find }) => (page === 'Elm' ? find : []))).toEqual(lines.slice(0, count))
})

test('a removed page gives up a sentence that another has now, and not one of which that has only a part', () => {
  // `saved` arrives on the other page word for word. Of `like`, only “She looked at him and” does,
  // so cutting it would lose that she wept.
  const [kept, saved, like] = [
    'Nell baked seven loaves of bread.',
    'The baker gave her a bun.',
    'She looked at him and wept.',
  ]
  const base = {
    'C/Ash.md': ASH,
    'C/Elm.md': `# Elm\n\n${kept} ${saved} He had no more to give to anyone that day. ${like}`,
  }
  const now = { 'C/Ash.md': `${ASH} ${saved} She looked at him and ran.` }
  const { edits } = draftOf(now, { base, pages: { 'C/Ash.md': 'C/Ash.md' } })
  const made = edits.flatMap(({ page, replace }) => (page === 'Elm' ? replace : []))
  // A single edit for the whole paragraph, which closes up around the sentence that has gone.
  expect(made).toEqual([`${kept} He had no more to give to anyone that day. ${like}`])
})

test('a removed letter keeps the lines that a new one has, too, when others begin and end with them', () => {
  // The heading, the greeting and the signature are the same in all the letters. They tell nothing
  // of where a letter went, so they must not count as moved lines.
  const letter = (...lines: string[]) => ['# Letter', 'Dear Tobias,', ...lines, 'Your A.'].join('\n\n')
  const base = { 'C/One.md': letter('The hat is lost.'), 'C/Two.md': letter('The hat is found.', 'It is wet.') }
  const pages = { 'C/One.md': 'C/One.md', 'C/Two.md': 'C/Two.md' }
  const now = { 'C/One.md': base['C/One.md'], 'C/Four.md': letter('I am married.', 'The hat is his.') }
  const { edits, notPlaceable } = draftOf(now, { base, pages })
  // No line is cut from the removed letter. The author just learns that the page is gone, and can
  // decide on it as a whole.
  expect([edits, notPlaceable]).toEqual([[], [expect.stringContaining('removed or renamed the page “Two”')]])
})

test('verse and a picture that go to another page take their lines along, and nobody is asked to put them in', () => {
  const [song, picture] = ['Go down,\\\nmy dear.', 'A boat ![](x.png) came.']
  const base = { 'C/Ash.md': page('Ash'), 'C/Elm.md': page('Elm', song, picture) }
  const now = { 'C/Ash.md': page('Ash', song, picture), 'C/Elm.md': page('Elm') }
  // The objects go along within their lines: the verse has a line break, the other line a picture
  // between words. The edits of both pages carry them.
  expect(draftOf(now, { base }).notPlaceable).toEqual([])
  // If Elm keeps its lines, there is nothing to take them from. They are new on Ash, and the
  // author must put in the break and the picture herself: two sentences.
  expect(draftOf({ ...now, 'C/Elm.md': base['C/Elm.md'] }, { base }).notPlaceable).toHaveLength(2)
})

// The label is the editor's program's own affair: whether it counts on or starts anew on the other
// page, the result must be the same.
test.each(['[^1]', '[^2]'])('a footnote that goes to another page as %s leaves only its words behind', (mark) => {
  const line = 'Nell waited on the quay.'
  const base = { 'C/Ash.md': page('Ash', `${line}[^1]`, '[^1]: In 1812.'), 'C/Elm.md': page('Elm') }
  const now = { 'C/Ash.md': page('Ash'), 'C/Elm.md': page('Elm', `${line}${mark}`, `${mark}: In 1812.`) }
  expect(draftOf(now, { base }).notPlaceable).toEqual([
    'On “Ash”, after “Paragraph 3 of A.”, your editor removed a footnote (“In 1812.”).',
  ])
})

// Unlike a picture that moves with the words of its line, these leave their words behind. No edit
// can carry them, so there is one sentence for the page that loses the picture and one for the
// page that gets it.
test.each([
  ['alone', ['Rain fell.', '![](x.png)', 'Tom ran.'], ['Rain fell.', 'Tom ran.'], ['![](x.png)']],
  ['from beside another', ['![](x.png)', '![](y.png)', 'Tom ran.'], ['![](y.png)', 'Tom ran.'], ['![](x.png)']],
  ['from a line', ['Rain ![](x.png) fell.'], ['Rain fell.'], ['![](x.png)']],
])('a picture that goes to another page %s stays until the author puts it there', (_, was, left, moved) => {
  const base = { 'C/Ash.md': page('Ash', ...was), 'C/Elm.md': page('Elm') }
  const draft = draftOf({ 'C/Ash.md': page('Ash', ...left), 'C/Elm.md': page('Elm', ...moved) }, { base })
  expect([draft.edits, draft.notPlaceable]).toEqual([
    [],
    [expect.stringContaining('removed a picture (“x.png”)'), expect.stringContaining('added a picture (“x.png”)')],
  ])
})

test('a renamed page with a correction in every paragraph is still that page, not a second one', () => {
  // Nine paragraphs of five words each, which differ in the last character. No paragraph is the
  // same in both texts, so the page can be known again only by the words within them.
  const text = (end: string) => Array.from({ length: 9 }, (_, n) => `a${n} b${n} c${n} d${n} e${n}${end}`).join('\n\n')
  const draft = draftOf({ 'C/New.md': text('!'), 'C/Elm.md': page('Elm') }, { base: { 'C/Old.md': text('.') } })
  expect(draft.renamed).toEqual([{ file: 'C/Old.md', from: 'Old', to: 'New' }])
  expect([draft.edits.length, draft.pages.map(({ name }) => name)]).toEqual([9, ['Elm']])
})

const letterOf = (line: string) => `Dear Tobias,\n\n${line}\n\nYour A.`
/**
 * A page that stands unchanged on both sides and opens and closes like the letters below. Lines
 * that it shares with them are thus no sign that one letter has become another.
 */
const LETTER = { 'C/Fir.md': letterOf('The cat is ill.') }
const wordsOf = (word: string, count: number) => Array.from({ length: count }, (_, n) => `${word}${n}`).join(' ')
// Each text changes in its own way, but keeps enough that is its own. The first has 40 words and
// then 101, all 40 among them. The second keeps the lines on Tom and Ann and “The end.”, and the
// letter differs in one word.
test.each([
  ['that has grown to more than twice its length', wordsOf('a', 40), `So ${wordsOf('a', 40)}\n\n${wordsOf('b', 60)}`],
  [
    'that has kept three short lines of five',
    'Tom was late.\n\nNobody spoke.\n\nAnn ran.\n\nIt rained.\n\nThe end.',
    'Tom was late.\n\nNobody laughed.\n\nAnn ran.\n\nIt snowed.\n\nThe end.',
  ],
  [
    'that has kept its title and one line of two',
    '# Elm\n\nThe captain had never told anyone what he had seen.\n\nHe left.',
    '# Elm\n\nThe captain had never told anyone what he had seen.\n\nHe left at noon.',
  ],
  ['that has kept only its title', '# Elm\n\nTom was late for supper.', '# Elm\n\nTom was late for dinner.'],
  [
    'that is a letter like another',
    letterOf('The roof leaks in three places.'),
    letterOf('The roof leaks in four places.'),
  ],
])('a renamed page %s is still that page', (_, old, text) => {
  const draft = draftOf({ 'C/New.md': text, ...LETTER }, { base: { 'C/Old.md': old, ...LETTER } })
  expect([draft.renamed, draft.pages]).toEqual([[{ file: 'C/Old.md', from: 'Old', to: 'New' }], []])
})

// The counterpart of the cases above: what these pairs share is short, a greeting, a refrain or a
// single line, while the rest has nothing in common.
test.each([
  ['# Elm\n\nNo.\n\nShe waited.', '# Oak\n\nNo.\n\nHe ran.'],
  ['For Ann.\n\nWith love.', 'Time flies.\n\nWith love.'],
  [
    'The bell rang, and all came down to eat.\n\nTom was late.',
    'The bell rang, and all came down to eat.\n\nIt rained.',
  ],
  [
    'O wind and rain,\n\nThe ships are gone,\n\nO wind and rain.',
    'O wind and rain,\n\nMy love has come,\n\nO wind and rain.',
  ],
  [letterOf('The roof leaks.'), letterOf('I am married.')],
])('two short pages that share some of their lines are two pages', (old, another) => {
  const draft = draftOf({ 'C/Oak.md': another, ...LETTER }, { base: { 'C/Elm.md': old, ...LETTER } })
  // The old page loses none of the shared lines either, though the new page has them too. Its text
  // arrives whole.
  expect([draft.renamed, draft.edits, draft.pages.map(({ text }) => text)]).toEqual([[], [], [another]])
})

test('a page that moved to another folder is gone and new; a blank page is not sent', () => {
  const { 'C/Birch.md': birch, ...others } = BASE
  const now = { ...others, 'C/Blank.md': '\n', 'C/Elm.md': page('Elm'), 'N/Birch.md': birch }
  // Elm comes after Blank, which is in the copy though it is not sent. Birch is the first of the
  // notes, so `after` is null. That Elm has no number is said with the page itself, and there is
  // no `structure` for it.
  expect(draftOf(now, { unnumbered: 'C/Elm.md' })).toEqual({
    ...NOTHING,
    notPlaceable: [expect.stringContaining('removed or renamed the page “Birch”')],
    pages: [
      { section: 'book', name: 'Elm', kind: 'chapter', text: page('Elm'), after: 'Blank', unnumbered: true },
      { section: 'notes', name: 'Birch', kind: 'chapter', text: birch, after: null },
    ],
  })
})

test('the arrangement tells of the chapter that moved, not of those it passed, nor of one that another program renamed', () => {
  // A key keeps the place where it was first put in, also when its value is overwritten. So Cedar
  // comes first, with the text that `BASE` has for it.
  const now = Object.assign({ 'C/Cedar.md': '' }, BASE)
  // Ash and Birch still follow one another, so moving Cedar explains the whole new order.
  expect(draftOf(now, { unnumbered: 'C/Ash.md', numbering: { chapterNumbers: 'roman' } }).structure).toEqual({
    order: ['Cedar', 'Ash', 'Birch'],
    moved: ['“Cedar”, now first'],
    numbered: [{ name: 'Ash', numbered: false }],
    numbering: cleanNumbering({ chapterNumbers: 'roman' }),
  })
  const { 'C/Birch.md': birch, ...others } = BASE
  // Elm now comes last, behind Cedar, where Birch stood between Ash and Cedar. That is no move, as
  // the page is marked `unplaced`: its position says nothing.
  const renamed = { ...others, 'C/Elm.md': birch }
  expect(draftOf(renamed, { unplaced: 'C/Elm.md' }).structure).toBeUndefined()
})

test('a long page on which every paragraph changed still gives an edit a paragraph', () => {
  const lines = (end: string) => Array.from({ length: 600 }, (_, n) => `a${n} b${n} c${n}${end}`)
  const now = { 'C/P.md': ['New.', ...lines('!')].join('\n\n') }
  const { edits } = draftOf(now, { base: { 'C/P.md': lines('.').join('\n\n') } })
  // The first edit brings “New.” and is skipped. The other 600 must stay apart and in order, and
  // not be joined into one for the whole page.
  expect(edits.slice(1).map(({ replace }) => replace)).toEqual(lines('!'))
})

test('a very long Note arrives to its last word', () => {
  const words = Array.from({ length: 2000 }, (_, n) => `w${n}`)
  const draft = draftOf({ 'C/P.md': `A.\n\n<!-- NOTE (Ed): ${words.join(' ')} -->` }, { base: { 'C/P.md': 'A.' } })
  // The words are collected from the reasons of all edits, so the Note may be spread over several
  // of them. But each word must come once and in its order, after cleaning, too.
  expect(cleanReview({ format: 1, ...draft }).edits.flatMap(({ reason }) => reason.match(/w\d+/g))).toEqual(words)
})

test('a new paragraph goes into no table, below which only an item stands that has to be moved by hand', () => {
  const table = '| Rope | Lamp |\n| --- | --- |'
  // In the copy, the new paragraph follows Knife. As Knife stays above the table until the author
  // moves it, the nearest text before the new paragraph's place is “Lamp”, a cell, and an edit
  // there would write into the table.
  const { edits, notPlaceable } = draftOf(
    { 'C/A.md': `# A\n\n${table}\n\n- Knife\n\nThey had all they needed.` },
    { base: { 'C/A.md': `# A\n\n- Knife\n\n${table}` } },
  )
  expect(edits).toEqual([])
  expect(notPlaceable).toContain('On “A”, after “Lamp”, your editor added a paragraph: “They had all they needed.”')
})

test('a paragraph stays on its page where the author must put it into a table on another by hand', () => {
  // `table()` has an empty first cell below the header, and `table(line)` has the sentence in it.
  const [line, table] = ['Nell waited on the quay.', (cell = '') => `|A|B|\n|-|-|\n|${cell}|D|`]
  const base = { 'C/Ash.md': page('Ash', line), 'C/Birch.md': page('Birch', table()) }
  const { edits, notPlaceable } = draftOf(
    { 'C/Ash.md': page('Ash'), 'C/Birch.md': page('Birch', table(line)) },
    { base },
  )
  // Birch cannot take the line by itself. If Ash offered to cut it all the same, accepting that
  // would lose the sentence.
  expect(edits).toEqual([])
  expect(notPlaceable).toEqual([
    expect.stringMatching(/^On “Birch”, .* your editor added a paragraph: “Nell waited on the quay.”$/),
    'On “Ash”, your editor took words of “Nell waited on the quay.” to another page. Cut them here once you have put them there.',
  ])
  // The same within one page, and with a word more in the cell. The sentence then says “elsewhere”
  // instead of “to another page”.
  const onPage = draftOf(
    { 'C/P.md': table('Nell waited on the old quay.') },
    { base: { 'C/P.md': `${line}\n\n${table()}` } },
  )
  expect(onPage.notPlaceable).toContainEqual(
    'On “P”, your editor took words of “Nell waited on the quay.” elsewhere. Cut them here once you have put them there.',
  )
  const other = 'The tide came in over the road.'
  // A chain: `other` goes from Elm to Ash, where it takes the place of `line`, and `line` goes
  // into Birch's table. As `line` has to wait for the author, Elm must keep its words as well.
  const chain = draftOf(
    { 'C/Ash.md': page('Ash', other), 'C/Birch.md': page('Birch', table(line)), 'C/Elm.md': page('Elm') },
    { base: { ...base, 'C/Elm.md': page('Elm', other) } },
  )
  expect(chain.edits).toEqual([])
  expect(chain.notPlaceable).toContainEqual(expect.stringContaining(`On “Elm”, your editor took words of “${other}”`))
  const [rain, both] = ['It rained all night and all day.', page('Ash', other)]
  // In Birch's paragraph, `other` takes the place of `rain`, which now stands in the table. As
  // `rain` has to stay until it is put there by hand, that paragraph gets no edit, and so Ash may
  // not give up `other`.
  const split = draftOf(
    { 'C/Ash.md': page('Ash'), 'C/Birch.md': `${line} ${other}\n\n${table(rain)}` },
    { base: { 'C/Ash.md': both, 'C/Birch.md': `${line} ${rain}\n\n${table()}` } },
  )
  expect(split.edits).toEqual([])
})
