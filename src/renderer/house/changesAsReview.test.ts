/*
 * Checks how a house's text is compared with what its author has returned, when the house has
 * taken some of her changes and both have gone on writing. Pages are plain records from file to
 * text. `reviewOf` turns two of them into a review, and `textsOf` hands such reviews to
 * `houseTexts` to get the pair that the house compares. The first test builds random histories and
 * merges that pair into the author's later copy, looking for lost or doubled words. The second
 * takes fixed ways of moving a paragraph and states the pair exactly.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { projectRecord } from '../../../test/support/fakeBooks'
import {
  CHANGE_KINDS,
  changed,
  newWords,
  sentenceLength,
  wordsIn,
  wrongWords,
} from '../../../test/support/keyboardChanges'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../test/support/propertyRun'
import { houseTexts } from '../../core/reviews/houseTexts'
import { mergedBook } from '../../shared/reviews/merge/mergedBook'
import { movedTogether } from '../../shared/reviews/merge/movedTogether'
import { cleanReview } from '../../shared/reviews/review'
import { parsePageText, serializePageText } from '../editor/formats/pageText'
import { schemaFor } from '../editor/model/schema'
import { reviewFromEditedCopy } from '../editor/review/fromCopy/editedCopy'
import { acceptInDoc } from '../editor/review/placing'
import { textBlocksOf } from '../editor/review/textBlocks'

const ONE = 'Chapters/One.md'
/**
 * Texts are compared after a trip through `parse` and `save`, so both sides have the same spelling
 * of the format and differ in words alone.
 */
const parse = (text: string) => parsePageText(text, 'markdown', schemaFor('markdown'))
const save = (doc: ReturnType<typeof parse>) => serializePageText(doc, 'markdown')

type Pages = Record<string, string>

/** What has become of the first pages in the second. */
function reviewOf(base: Pages, now: Pages) {
  // Cuts the 9 characters of 'Chapters/' and the 3 of '.md', so 'Chapters/One.md' is named 'One'.
  // The list follows `now`, so a page that exists in `base` alone is not in it.
  const chapters = Object.keys(now).map((file) => ({ file, name: file.slice(9, -3), kind: 'chapter' as const }))
  return cleanReview({ format: 2, ...reviewFromEditedCopy({ format: 'markdown', chapters, notes: [], base, now }) })
}

/** As the house compares them. */
function textsOf(base: Pages, current: Pages, ...returned: Pages[]) {
  const texts = [base, current].map((pages) => new Map(Object.entries(pages))) as [
    Map<string, string>,
    Map<string, string>,
  ]
  // Each returned copy is compared with the same `base`, so every review describes changes to the
  // pages as first sent.
  const { was, now } = houseTexts(
    projectRecord([]),
    ...texts,
    returned.map((pages) => reviewOf(base, pages)),
  )
  return [was, now].map((pages) => Object.fromEntries(pages)) as [Pages, Pages]
}

const change = fc.record({
  // Of a few words that two sentences exchange, the house may take one half: which are hers then is anybody's guess.
  kind: fc.constantFrom(...CHANGE_KINDS.filter((kind) => kind !== 'swap')),
  at: fc.nat(999),
  to: fc.nat(999),
  length: sentenceLength,
})
/**
 * The author's returned changes and the house's own have at least one each. Her later ones are
 * drawn apart from this, as they may be none.
 */
const changes = fc.array(change, { minLength: 1, maxLength: 4 })
/**
 * A paragraph is drawn as the lengths of its sentences, so [3, 5] stands for two sentences. The
 * words are put in when the test runs.
 */
const paragraph = fc.array(sentenceLength, { minLength: 1, maxLength: 3 })
const cases = fc.record({
  page: fc.array(paragraph, { minLength: 2, maxLength: 10 }),
  authors: changes,
  later: fc.array(change, { maxLength: 2 }),
  house: changes,
  refused: fc.array(fc.boolean(), { minLength: 8, maxLength: 8 }),
})

/**
 * One list per page, holding the trimmed text of each block. A blank block gives an empty array,
 * which `flatMap` drops, so empty paragraphs do not count as a difference.
 */
const linesOf = (pages: Pages) =>
  Object.values(pages).map((text) => textBlocksOf(parse(text)).flatMap(({ text }) => text.trim() || []))

test(
  'no word is lost or doubled where a house has taken some of the author’s changes, and both have gone on',
  () => {
    // The samples are looped over directly, so a failing case is not shrunk to a smaller one. The
    // message built at the end carries its texts instead.
    for (const { page, authors, later, house, refused } of fc.sample(cases, { ...PROPERTY_RUN, unbiased: true })) {
      // Four separate sources of words: the first text, the changes the author returned, her later
      // ones and the house's own. A word in a failure can so be traced to the hand that wrote it.
      const [sent, own, more, theirs] = [newWords('b'), newWords('h'), newWords('g'), newWords('e')]
      const base = page.map((lengths) => lengths.map((length) => `${sent(length)}.`).join(' ')).join('\n\n')
      const returned = save(authors.reduce((doc, one) => changed(doc, one, own), parse(base)))
      const hers = save(later.reduce((doc, one) => changed(doc, one, more), parse(returned)))
      const { edits } = reviewOf({ [ONE]: base }, { [ONE]: returned })
      const moves = movedTogether(edits)
      // Edits that make up one move share the flag of the first of them, so a move is taken or
      // refused whole. The flags repeat after 8: edits 2 and 10, if neither is part of a move,
      // both go by flag 2.
      const taken = edits.filter((edit) => !refused[edits.indexOf(moves.get(edit)?.[0] ?? edit) % refused.length])
      const before = save(acceptInDoc(parse(base), taken).doc)
      const copy = save(house.reduce((doc, one) => changed(doc, one, theirs), parse(before)))

      const [was, now] = textsOf({ [ONE]: base }, { [ONE]: copy }, { [ONE]: returned }).map(linesOf)
      const { pages, told } = mergedBook({ was: was ?? [], his: now ?? [], hers: linesOf({ [ONE]: hers }) })
      const result = pages.flat().join('\n')
      const letter = told.map(({ was, his }) => `${was} ${his}`).join('\n')
      const wrong = wrongWords({ base: before, hers, copy, result, made: [{ find: hers, replace: result }], letter })
      const timesIn = (text: string, word: string) => wordsIn(text).filter((one) => one === word).length
      // The house knows what she has returned, and may have written something else there, or have kept what she has cut.
      const isReplaced = (word: string) => wordsIn(returned).includes(word) && !wordsIn(copy).includes(word)
      // Counts matter, not mere presence. A word that stands twice in the result is excused if the
      // house's copy has it twice, but not if it is there once.
      const isKept = (word: string) => timesIn(result, word) <= timesIn(copy, word)
      // A word that the letter mentions has been brought to the author's notice, so it is not held
      // against the merge.
      const untold = (words: string[]) => words.filter((word) => !wordsIn(letter).includes(word))
      const lost = untold(wrong.lost).filter((word) => !isReplaced(word))
      const doubled = untold(wrong.doubled).filter((word) => !isKept(word))
      const about = JSON.stringify({ base, returned, before, hers, copy, was, now, told, result }, null, 1)
      expect({ lost, doubled, unread: wrong.unread }, about).toEqual({ lost: [], doubled: [], unread: [] })
    }
  },
  PROPERTY_TIMEOUT,
)

const [TWO, THREE] = ['Chapters/Two.md', 'Chapters/Three.md']
const TIDE = 'The tide went out before dawn.'
const GULLS = 'Gulls cried over the mended nets.'
const [BOATS, LAMPS, INN] = ['The boats lay in the mud.', 'Nell counted the lamps.', 'The inn smelled of peat.']

// Each row gives the author's pages in the order One, Two, Three. They start from tide, boats and
// lamps on the first page and the inn on the second.
test.each([
  ['moved on its page', [[BOATS, TIDE, LAMPS], [INN]]],
  [
    'moved to another page',
    [
      [BOATS, LAMPS],
      [TIDE, INN],
    ],
  ],
  ['moved to a new page', [[BOATS, LAMPS], [INN], [TIDE]]],
  ['moved to another page with others, and reworded', [[LAMPS], [INN, BOATS, TIDE.replace('dawn', 'midnight')]]],
  ['parted', [['The tide went out', 'before dawn.', BOATS, LAMPS], [INN]]],
  ['begun a new page with', [[TIDE, BOATS, LAMPS], [INN], [GULLS]]],
])('a paragraph that the author has %s stays so, whether the house has taken that or not', (_how, hers) => {
  const pagesOf = (pages: string[][]) =>
    Object.fromEntries(pages.map((lines, index) => [[ONE, TWO, THREE][index], `${lines.join('\n\n')}\n`]))
  // Stands for the house's own work: 'The tide went out' becomes 'The old tide went out'. The
  // tide, lamps and gulls sentences have one such word each, the others none.
  const corrected = (pages: Pages) =>
    Object.fromEntries(
      Object.entries(pages).map(([file, text]) => [file, text.replace(/tide|lamps|mended/g, 'old $&')]),
    )
  const [base, returned] = [pagesOf([[TIDE, BOATS, LAMPS], [INN]]), pagesOf(hers)]
  // The two extremes: a house that has taken everything she returned, and one that has taken
  // nothing.
  for (const house of [returned, base]) {
    const [was, now] = textsOf(base, corrected(house), returned).map(linesOf)
    // Either way `was` has to be her returned pages, and `now` the same pages with the house's
    // corrections. The exception is the page she began with the gulls: a house that took nothing
    // had no such page to correct, so it is expected in her words.
    expect([was, now]).toEqual([
      linesOf(returned),
      linesOf(
        house === base && hers[2]?.[0] === GULLS ? { ...corrected(returned), [THREE]: GULLS } : corrected(returned),
      ),
    ])
  }
})
