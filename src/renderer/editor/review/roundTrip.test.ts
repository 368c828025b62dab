// From an editor's changes on a real page to the author's page with all of them accepted.

import type { Node } from '@tiptap/pm/model'
import { canSplit, Transform } from '@tiptap/pm/transform'
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { editorWith } from '../../../../test/support/editorWith'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../../test/support/propertyRun'
import type { BookFormat } from '../../../shared/book/formats'
import { PAGE_BREAK } from '../../../shared/book/text/pageBreaks'
import { cleanReview } from '../../../shared/reviews/review'
import { parsePageText, replaceEditorText, serializePageText } from '../formats/pageText'
import { schemaFor } from '../model/schema'
import { reviewFromEditedCopy } from './fromCopy/editedCopy'
import { pageParagraphs, struckTexts } from './fromCopy/pageParagraphs'
import { suggestionItems } from './liveSuggestions'
import { acceptInDoc, insertNoteBlocks, placeOnOpenPage, placeRemarksOnOpenPage } from './placing'
import { acceptSuggestions, rejectSuggestions } from './suggestions'
import { textBlocksOf } from './textBlocks'

/**
 * The small vocabulary makes words and phrases recur on a page, so that quotations have to be
 * found among look-alikes. “it’s” has the curly apostrophe, which the word pattern in `edited`
 * takes as part of the word.
 */
const WORDS = 'the a she he sea boat rain door lamp ran saw took old cold slowly never it’s home night bread'.split(' ')
const word = fc.constantFrom(...WORDS)
/**
 * Three to twelve words with single spaces between them. Which words is left to the caller:
 * `plain` has bare ones, `line` also draws italics, bold and fields.
 */
const words = (of = word) => fc.array(of, { minLength: 3, maxLength: 12, size: 'max' }).map((all) => all.join(' '))
const shortLine = fc.constantFrom('No.', 'Yes.', '“Why?”', 'No. Never.', 'She waited.')
const plain = fc.oneof({ arbitrary: words().map((text) => `${text}.`), weight: 3 }, shortLine)
/**
 * With weights 8 and 1, about one word in nine comes with markup or as a field.
 */
const marked = fc.oneof({ arbitrary: word, weight: 8 }, fc.constantFrom('*so cold*', '**dark**', '{{title}}'))
const line = fc.oneof({ arbitrary: words(marked).map((text) => `${text}.`), weight: 3 }, shortLine)
const lines = (lead: string, between: string) =>
  fc.array(line, { minLength: 2, maxLength: 4 }).map((all) => all.map((text) => lead + text).join(between))

/**
 * Both formats get the same kinds of block, each in its own notation. Plain lines weigh 12 against
 * seven alternatives of weight 1, so about 12 of 19 blocks are prose.
 */
function pageIn(format: BookFormat) {
  const classic = format === 'classic'
  const block = fc.oneof(
    { arbitrary: line, weight: 12 },
    lines('- ', '\n'),
    lines('> ', classic ? '\n' : '\n>\n'),
    lines(classic ? ': ' : '', classic ? '\n' : '\\\n'),
    words().map((text) => `## ${text}`),
    fc.constant(classic ? ':c: * * *' : '<p style="text-align: center">* * *</p>'),
    fc.constant(classic ? PAGE_BREAK : '---'),
    fc.constantFrom(PAGE_BREAK, '<!-- NOTE (Ada): No. -->', classic ? '' : '| No. | rain |\n|---|---|\n| a | sea |'),
  )
  // A single line break would only continue a Markdown paragraph, hence the empty line between
  // blocks there. In classic each line is a block by itself.
  return fc
    .array(block, { minLength: 3, maxLength: 16, size: 'max' })
    .map((blocks) => `# The Tide\n${classic ? '' : '\n'}${blocks.join(classic ? '\n' : '\n\n')}\n`)
}

/**
 * “reword” stands here twice, so it is drawn for 2 of 12 changes and each other kind for 1 of 12.
 */
const KINDS = [
  'reword',
  'reword',
  'strike',
  'extend',
  'rewrite',
  'cut',
  'add',
  'move',
  'split',
  'merge',
  'note',
  'shift',
] as const
/**
 * `at` and `to` are no positions. `edited` takes their remainder by what the page has: 17 among 5
 * blocks is the one with index 2. So a change also fits a page that earlier changes have altered.
 */
const change = fc.record({ kind: fc.constantFrom(...KINDS), at: fc.nat(999), to: fc.nat(999), word, text: plain })
type Change = typeof change extends fc.Arbitrary<infer T> ? T : never

/** The positions of the rules and page breaks. */
function breaksOf(doc: Node): number[] {
  // `forEach` visits just the direct children of the page, so the positions can be used with
  // `nodeAt` and `cut` on the whole document.
  const breaks: number[] = []
  doc.forEach((node, pos) => void (node.isAtom && breaks.push(pos)))
  return breaks
}

/** As the editor would do it at the keyboard. */
function edited(doc: Node, { kind, at, to, word, text }: Change): Node {
  const { schema } = doc.type
  const blocks = textBlocksOf(doc).filter((block) => !block.note && block.text.trim())
  // Without any block the remainder is NaN and both are undefined, which the next line turns into
  // an unchanged page.
  const [block, other] = [blocks[at % blocks.length], blocks[to % blocks.length]]
  if (!block || !other) return doc
  const tr = new Transform(doc)
  const $start = doc.resolve(block.pos)
  const end = $start.end()
  // Start and end of each word as offsets in the block: “It rained” gives [0, 2] and [3, 9].
  const spans = [...block.text.matchAll(/[\p{L}’]+/gu)].map(({ 0: { length }, index }) => [index, index + length])
  // A block without letters has no span. Then both ends fall on the end of the block, and a reword
  // simply adds the word there.
  const [from = end, upTo = end] = spans[to % spans.length]?.map((offset) => block.pos + offset) ?? []
  const inCell = (position: number) => !!doc.resolve(position).node(-1).type.spec.isolating
  const next = blocks[blocks.indexOf(block) + 1]
  if (kind === 'reword') tr.replaceWith(from, upTo, schema.text(word))
  else if (kind === 'strike') tr.addMark(from, upTo, schema.mark('strike'))
  else if (kind === 'extend') tr.insert(end, schema.text(` ${text}`))
  else if (kind === 'rewrite') tr.replaceWith(block.pos, end, schema.text(text))
  else if (kind === 'shift') {
    const pos = breaksOf(doc)[at % breaksOf(doc).length] ?? 0
    const rule = doc.nodeAt(pos)
    // The rule is deleted first, so the place behind the other block has to be mapped through that
    // deletion before the rule goes in again.
    if (rule?.isAtom) tr.delete(pos, pos + 1).insert(tr.mapping.map(doc.resolve(other.pos).after(1)), rule)
  } else if (inCell(block.pos) || inCell(other.pos)) return doc
  else if (kind === 'cut') tr.deleteRange($start.before(), $start.after())
  else if (kind === 'note') tr.insert($start.after(), schema.node('note', { role: 'editor' }, schema.text(`${to}?`)))
  else if (kind === 'add')
    tr.insert($start[to % 2 ? 'after' : 'before'](1), schema.node('paragraph', null, schema.text(text)))
  else if (kind === 'split' && canSplit(doc, from)) tr.split(from)
  else if (kind === 'merge' && next?.pos === end + 2) tr.delete(end, next.pos).insert(end, schema.text(' '))
  else if (kind === 'move') {
    // The copy goes in before the original is deleted. The start is mapped forwards and the end
    // backwards, so that a copy that lands right before or right behind the original stays outside
    // the deleted range.
    tr.insert(doc.resolve(other.pos).after(1), block.node)
    tr.deleteRange(tr.mapping.map($start.before()), tr.mapping.map($start.after(), -1))
  }
  return tr.doc
}

/**
 * Notes are left out, as they come from remarks and not from the words of the page. `struck` is
 * handed on for text that was struck through before the change.
 */
const proseOf = (doc: Node, struck?: Set<string>) =>
  pageParagraphs(doc, struck).flatMap(({ text, note }) => (note ? [] : text))

/** After how many paragraphs the page has them. */
const placesOfBreaks = (doc: Node, struck?: Set<string>) =>
  breaksOf(doc).map((pos) => `${doc.nodeAt(pos)?.type.name} ${proseOf(doc.cut(0, pos), struck).length}`)

/** Whatever is no prose: accepting must neither lose nor move past each other any of these. */
function furnitureOf(doc: Node): string[] {
  // The names are collected in document order, so comparing two lists shows a loss as well as two
  // kinds that have passed each other.
  const found: string[] = []
  doc.descendants((node) => {
    if (['pageBreak', 'horizontalRule', 'note', 'tableCell', 'tableHeader'].includes(node.type.name))
      found.push(node.type.name)
  })
  return found
}

// Each row has a page before and after correction. The suggestions are computed from the two and
// then accepted on the first, which must give the second, with its markup.
test.each([
  ['a title and its subtitle', '# Strom\n\n## Prat\n\nIt rained.', '# Storm\n\n## Part\n\nIt rained.'],
  ['a title whose first paragraph goes', '# The Storm\n\nIt rained.\n\nSo.', '# Landfall\n\nSo.'],
  ['a title that gets a first paragraph', '# Strom\n\nSo.', '# Storm\n\nIt rained.\n\nSo.'],
  ['a title and the line below', '# The Storm\n\nRain.\n\nSo.', '# Landfall\n\nThe boats came.\n\nSo.'],
  [
    'a new title, and a first paragraph before a corrected one',
    '# The Harbour\n\nThe boats lay still in the fog.\n\nSo.',
    '# Fog Again\n\nIt was the first day of autumn.\n\nThe boats lay quite still in the fog.\n\nSo.',
  ],
  ['a heading below a new line', 'So.\n\n## Storm\n\nB.', 'So.\n\nThe boats came.\n\n## Landfall\n\nB.'],
  ['a heading below a line that goes', 'So.\n\nIt rained.\n\n## Storm\n\nB.', 'So.\n\n## Landfall\n\nB.'],
  ['two lines of a quotation', 'So.\n\n> *Hullo.*\n>\n> Goodby.', 'So.\n\n> *Hello.*\n>\n> Goodbye.'],
  ['cells side by side', '| colour | flavour |\n|-|-|\n| grey | salt |', '| color | flavor |\n|-|-|\n| gray | salt |'],
  ['figures that go to the next cells', '|in|out|\n|-|-|\n|10|20|\n|30|40|', '|in|out|\n|-|-|\n|20|30|\n|40|50|'],
  [
    'a table of which a row goes',
    '|a|b|\n|-|-|\n|Tar|5|\n|Oil|5|\n|Rope|5|\n\nB.',
    '|a|b|\n|-|-|\n|Tar|6|\n|Rope|5|\n\nB.',
  ],
  ['a table whose header goes', '|a|b|\n|-|-|\n|Tar|5|\n|Oil|6|', '|Tar|5|\n|-|-|\n|Oil|6|'],
  ['a row that is emptied', '|a|b|\n|-|-|\n|Tar|5|\n|Oil|6|', '|a|b|\n|-|-|\n| | |\n|Oil|6|'],
  ['one of two equal cells', '|a|b|\n|-|-|\n|5|5|\n|Oil|6|', '|a|b|\n|-|-|\n| |5|\n|Oil|6|'],
  [
    'lines beside a table that goes',
    'So.\n\n|a|b|\n|-|-|\n| |5|\n\nB.\n\n|c|d|\n|-|-|\n|1|2|',
    'So.\n\nRain fell.\n\nB.\n\n|c|d|\n|-|-|\n|3|2|',
  ],
  ['an item that joins the one before', '1. A\n2. B\n   - C\n   - D\n3. E', '1. A B\n   - C\n   - D\n2. E'],
  ['an item that goes from above its list', '- A\n  - B\n- C\n  - D\n- E', '- A\n  - B\n  - D\n- E'],
  ['a first item that goes from above its list', '- A\n  - B\n    - C\n  - D', '- A\n  - C\n  - D'],
  ['lines on both sides of a page break', `So.\n\nA\n\n${PAGE_BREAK}\n\nB`, `So.\n\nX\n\nY\n\n${PAGE_BREAK}`],
  ['a verse', 'So.\n\n\\*\n\nWind\\\nRane\n\n\\*\n\nB', 'So.\n\nOh.\n\n\\*\n\nWind\\\nRain\n\nB'],
  [
    'a paragraph that moves',
    'The *cold* sea[^1] rose ![](a.png) again.\n\nB.\n\nC.\n\n[^1]: Why?',
    'B.\n\nC.\n\nThe *cold* sea[^1] fell ![](a.png) again.\n\n[^1]: Why?',
  ],
  [
    'a sentence that moves from among others with its footnote',
    'Tom came home late. The cold sea rose again.[^1] It rained all night.\n\nB.\n\n[^1]: Why?',
    'Tom came home late. It rained all night.\n\nB. The cold sea rose again.[^1]\n\n[^1]: Why?',
  ],
  [
    'bold words that are split',
    'The **buttonhole** is torn.\n\nNo **rainbow**',
    'The **button**\n\n**hole** is torn.\n\nNo **rain**\n\n**bow**',
  ],
  [
    'words beside a bold one that is split or joined',
    'All **unforgettable** days end. Rain fell.\n\nThe **light**\n\n**house** stood.',
    'All **unfor**\n\n**gettable** days end. Rain came.\n\nThe **lighthouse** fell.',
  ],
  [
    'a joined paragraph whose words come again',
    'She sat.\n\nHere is the {{title}} night lamp of old.\n\nNo.',
    'She sat. Here is the {{title}} night lamp of old.\n\nA sea took the night old of old.\n\nNo.',
  ],
  [
    'a line that moves with its fields',
    'So.\n\n“{{title}} is old,” the sea has never seen {{author}}.\n\nB.\n\nC.',
    'So.\n\nB.\n\nC.\n\n“{{title}} is old,” the sea has never met {{author}}.',
  ],
  [
    'a line that moves without the word behind its field',
    'So.\n\nIn {{title}} still the old sea rose.\n\nB.\n\nC.',
    'So.\n\nB.\n\nC.\n\nIn {{title}} the old sea rose.',
  ],
  [
    'a line that moves without the words before its field',
    'So.\n\nTake a lamp to a {{title}} door when the old sea rose.\n\nB.\n\nC.',
    'So.\n\nB.\n\nC.\n\na {{title}} door when the old sea rose.',
  ],
  [
    'quotation marks beside italics',
    `"*I'm* up," he said. "*I*'ll go to the *Hope*'s crew, and it's *Tom's* day, *don't*"`,
    '“*I’m* up,” he said. “*I*’ll go to the *Hope*’s crew, and it’s *Tom’s* day, *don’t*”',
  ],
  [
    'words beside italics whose apostrophe is curled',
    `The *Hope*'s crew said *don't* and left. "I *don't* know."`,
    'The *Hope*’s old crew said, *don’t* and left. “I *don’t* even know.”',
  ],
  [
    'two words, one in italics',
    `He loved *Pilgrim's Progress*, and read *Emma* then.`,
    'He adored *Pilgrim’s Progress*, and reread *Evelina* then.',
  ],
  [
    'words beside and in italics, bold and a link that move',
    `The *Swan*'s mate saw "*Emma*" **now**, by [the quay](a.md) of old.\n\nB.\n\nC.`,
    'B.\n\nThe *Swann*’s mate saw “*Emma*” **now**; by [the key](a.md) of old.\n\nC.',
  ],
  [
    'a letter in italics that moves',
    '*My dear Nell, the old sea rose again today.*\n\nB.\n\nC.',
    'B.\n\n*My dear Nell, the old grey sea fell again today.*\n\nC.',
  ],
  [
    'a moved paragraph whose sentences change places',
    'So.\n\nThe *grey* boat sank at dawn. The *red* lamp went out at last.\n\nB.\n\nC.',
    'So.\n\nB.\n\nThe *red* lamp went out at last. The *grey* boat sank at dawn.\n\nC.',
  ],
  [
    'a paragraph that is made of two others',
    'So.\n\n(*Sent to Hull, as no county was given.*)\n\nThe *old* boat is as cold as ever. Nell never came back to us. I go as soon as I can.\n\nB.',
    'So.\n\nThe *old* boat is as cold as ever. I go as soon as I can.\n\nB.\n\nNell never came back to us. (*Sent to Hull, as no county was given.*)',
  ],
  ['words that get asterisks', 'Damn this damn sea.', 'D\\*\\*n this d\\*\\*n sea.'],
])('corrections of %s give the editor’s page, formatting and all', (_, base, copy) => {
  const format = 'markdown'
  const parse = (text: string) => parsePageText(text, format, schemaFor(format))
  // The comparison of the two texts yields the suggestions, as if the second were a copy that came
  // back corrected.
  const draft = reviewFromEditedCopy({ format, chapters: [], notes: [], base: { P: base }, now: { P: copy } })
  const { doc } = acceptInDoc(parse(base), cleanReview({ format: 1, ...draft }).edits)
  // The wanted page goes through the parser and the serializer too, so that two spellings of the
  // same Markdown do not count as a difference.
  expect(serializePageText(doc, format)).toBe(serializePageText(parse(copy), format))
  expect(draft.notPlaceable).toEqual([])
})

// In the rows `|` parts paragraphs. Each row has two that share most of their words but not their
// look, so a move that took the look from the wrong one would show.
test.each([
  [
    'a letter, and who reads it aloud',
    '> Come home before the winter, Nell.|“Come home before the winter,” Ruth read aloud.',
  ],
  [
    'who reads aloud, and the letter',
    '“Come home before the winter,” Ruth read aloud.|> Come home before the winter, Nell.',
  ],
  ['a heading whose words come again', '## The man with the lamp|The man with the lamp stood at the door.'],
  ['a heading whose words came before', 'The man with the lamp stood at the door.|## The man with the lamp'],
  [
    'two speeches, the first with italics',
    '“I do not know what you *want*,” said Ruth.|“I do not know what you want,” said Nell.',
  ],
  [
    'two speeches, the second with italics',
    '“I do not know what you want,” said Ruth.|“I do not know what you *want*,” said Nell.',
  ],
  ['the same words in a list and below it', '- Bring the *old* lamp.|Bring the old lamp.'],
  ['the same words above a quotation and in it', 'Bring the old lamp.|> Bring the *old* lamp.'],
])('moved on its page or to another, each line keeps its own look: %s', (_, lines) => {
  const format = 'markdown'
  const parse = (text: string) => parsePageText(text, format, schemaFor(format))
  const textOf = (text: string) => text.replaceAll('|', '\n\n')
  const [here, moved] = [textOf('It rained.|The boats came.|Tom sang.'), textOf(`${lines}|Nobody slept.`)]
  const copy = `So.\n\n${here}\n\n${moved}`
  // First the lines move down within page P, then they come to P from page Q. Both must end as the
  // same copy.
  for (const [was, other] of [
    [`So.\n\n${moved}\n\n${here}`, 'Ann ran.'],
    [`So.\n\n${here}`, `Ann ran.\n\n${moved}`],
  ] as const) {
    const [base, now] = [
      { P: was, Q: other },
      { P: copy, Q: 'Ann ran.' },
    ]
    const draft = reviewFromEditedCopy({ format, chapters: [], notes: [], base, now })
    const from = parse(other)
    // For the second case the whole of page Q is handed over as cut, which lets accepted
    // paragraphs take their formatting from there. Edits of Q itself are left out below.
    const takenFrom = [{ doc: from, cuts: [{ from: 0, to: from.content.size }] }]
    const edits = cleanReview({ format: 1, ...draft }).edits.filter(({ page }) => page === 'P')
    const { doc } = acceptInDoc(
      parse(was),
      edits.map((edit) => ({ ...edit, takenFrom })),
    )
    expect(serializePageText(doc, format)).toBe(serializePageText(parse(copy), format))
    expect(draft.notPlaceable).toEqual([])
  }
})

test.each<BookFormat>(['markdown', 'classic'])(
  'on a %s page, accepting all gives the editor’s words or tells the author, once and for all',
  (format) => {
    const parse = (text: string) => parsePageText(text, format, schemaFor(format))
    const save = (doc: Node) => serializePageText(doc, format)
    const editor = editorWith('', format)
    const cases = fc.tuple(pageIn(format), fc.array(change, { minLength: 1, maxLength: 6 }), fc.nat(999))
    let exact = 0

    for (const [written, changes, order] of fc.sample(cases, { ...PROPERTY_RUN, unbiased: true })) {
      // Generated source is saved once before use, so that later differences come from the changes
      // and not from how the page was first written.
      const base = save(parse(written))
      // Each change is applied to the result of the one before it.
      const copy = save(changes.reduce(edited, parse(base)))
      const draft = reviewFromEditedCopy({ format, chapters: [], notes: [], base: { P: base }, now: { P: copy } })
      const review = cleanReview({ format: 1, ...draft })
      const edits = review.edits.filter(({ comment }) => !comment)
      const remarks = review.edits.filter(({ comment }) => comment)
      // Messages about formatting, remarks, page breaks and rules do not explain why words differ,
      // so they do not count below.
      const told = review.notPlaceable.filter((sentence) => !/formatting|a remark|a page break|a rule/.test(sentence))
      const about = JSON.stringify({ base, copy, ...draft }, null, 1)

      const noted = insertNoteBlocks(parse(base), remarks, 'Ed')
      expect(noted.placed, about).toBe(remarks.length)
      // The page is saved and parsed again between the steps, so the edits must still find their
      // words in the file with the new Notes in it.
      const closed = acceptInDoc(parse(save(noted.doc)), edits)
      const accepted = parse(save(closed.doc))
      const [his, struck] = [parse(copy), struckTexts(parse(base))]
      const isExact = proseOf(accepted).join('\n') === proseOf(his, struck).join('\n')
      // Words may differ from the copy only if something says so: a sentence for the author or at
      // least one edit that was not applied.
      if (isExact) exact++
      else expect(told.length + edits.length - closed.applied.length, about + save(accepted)).toBeGreaterThan(0)
      const hasMovedBreak = `${placesOfBreaks(accepted)}` !== `${placesOfBreaks(his, struck)}`
      // A page break or rule that ends up behind another number of paragraphs than in the copy
      // must be reported, and one that stays must not.
      if (isExact) expect(/(a page break|a rule)\.$/m.test(review.notPlaceable.join('\n')), about).toBe(hasMovedBreak)
      expect(furnitureOf(accepted), about).toEqual(furnitureOf(noted.doc))
      // Accepting the same edits a second time must find nothing left to do, and the same remarks
      // must not become Notes twice.
      if (isExact) expect(acceptInDoc(accepted, edits).applied, about).toEqual([])
      expect(insertNoteBlocks(parse(save(noted.doc)), remarks, 'Ed').placed, about).toBe(0)

      // On the open page, placing all suggestions and rejecting them must leave the saved text
      // exactly as it was.
      replaceEditorText(editor, base, format)
      placeOnOpenPage(editor, edits)
      rejectSuggestions(editor)
      expect(save(editor.state.doc), about).toBe(base)

      placeOnOpenPage(editor, edits)
      placeRemarksOnOpenPage(editor, remarks, 'Ed')
      const live = suggestionItems(editor.state)
      // The steps below compare the live page with the closed one, which makes sense only if both
      // have the same number of changes, and at least one.
      if (live.length !== closed.applied.length || live.length === 0) continue
      acceptSuggestions(editor)
      // One undo must bring back all suggestions of one acceptance, with the same content and
      // positions.
      editor.commands.undo()
      expect(suggestionItems(editor.state), about).toEqual(live)
      // One at a time, from somewhere in the middle.
      for (const index of live.keys()) acceptSuggestions(editor, [live[(index + order) % live.length]?.id ?? ''])
      // Deciding them singly, in an order that starts at a random one, must give the same words as
      // accepting them all together.
      expect(proseOf(parse(save(editor.state.doc))), about).toEqual(proseOf(accepted))
    }
    if (process.env.PROPERTY_RUNS) console.log(`${format}: ${exact} of ${PROPERTY_RUN.numRuns} exact`)
    // With 100 runs, 97 pages would have to match word for word, as 96 are not more than 0.96.
    expect(exact / PROPERTY_RUN.numRuns).toBeGreaterThan(0.96)
  },
  PROPERTY_TIMEOUT,
)
