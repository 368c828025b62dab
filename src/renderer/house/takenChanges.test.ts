/*
 * Checks which of the author's returned changes count as taken by the house, and that the house's
 * own changes can then be carried into her pages. Each case holds pages as text by file, turns
 * every return into a review against the base, and compares the outcome. Generated books test the
 * whole round word by word, and fixed examples cover added, moved, cut and parted text.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { CHANGE_KINDS, changed, newWords, sentenceLength, wrongWords } from '../../../test/support/keyboardChanges'
import { PROPERTY_RUN, PROPERTY_TIMEOUT } from '../../../test/support/propertyRun'
import { letterPageText } from '../../shared/reviews/letter'
import { cleanReview } from '../../shared/reviews/review'
import { movedTogether } from '../../shared/reviews/text/movedWords'
import { parsePageText, serializePageText } from '../editor/formats/pageText'
import { schemaFor } from '../editor/model/schema'
import { reviewFromEditedCopy } from '../editor/review/fromCopy/editedCopy'
import { acceptInDoc } from '../editor/review/placing'
import { withTakenChanges } from './takenChanges'

const ONE = 'Chapters/One.md'
const parse = (text: string) => parsePageText(text, 'markdown', schemaFor('markdown'))
const save = (doc: ReturnType<typeof parse>) => serializePageText(doc, 'markdown')

type Pages = Record<string, string>

/** What has become of the first pages in the second. */
function reviewOf(base: Pages, now: Pages) {
  // Cuts “Chapters/”, nine characters, and “.md” off the path, so “Chapters/One.md” gives “One”. A
  // file in another folder would get a wrong name.
  const chapters = Object.keys(now).map((file) => ({ file, name: file.slice(9, -3), kind: 'chapter' as const }))
  return cleanReview({ format: 2, ...reviewFromEditedCopy({ format: 'markdown', chapters, notes: [], base, now }) })
}

/**
 * Returns go in newest first, and each is compared with the same base, not with the return before
 * it.
 */
const onTaken = (base: Pages, current: Pages, ...returned: Pages[]) =>
  withTakenChanges({
    format: 'markdown',
    pages: [],
    notes: [],
    base,
    current,
    returned: returned.map((pages) => reviewOf(base, pages)),
  })

const change = fc.record({
  kind: fc.constantFrom(...CHANGE_KINDS),
  at: fc.nat(999),
  to: fc.nat(999),
  length: sentenceLength,
})
const changes = fc.array(change, { minLength: 1, maxLength: 4 })
const paragraph = fc.array(sentenceLength, { minLength: 1, maxLength: 3 })
/**
 * `later` may be empty, so her copy can equal what she returned, while she and the house each make
 * at least one change. Eight flags serve any number of edits, since the index wraps round.
 */
const cases = fc.record({
  page: fc.array(paragraph, { minLength: 2, maxLength: 10 }),
  authors: changes,
  later: fc.array(change, { maxLength: 2 }),
  house: changes,
  refused: fc.array(fc.boolean(), { minLength: 8, maxLength: 8 }),
})

test(
  'no word is lost or doubled where a house has taken some of the author’s changes, and both have gone on',
  () => {
    for (const { page, authors, later, house, refused } of fc.sample(cases, { ...PROPERTY_RUN, unbiased: true })) {
      const [sent, own, more, theirs] = [newWords('b'), newWords('h'), newWords('g'), newWords('e')]
      const base = page.map((lengths) => lengths.map((length) => `${sent(length)}.`).join(' ')).join('\n\n')
      const returned = save(authors.reduce((doc, one) => changed(doc, one, own), parse(base)))
      const hers = save(later.reduce((doc, one) => changed(doc, one, more), parse(returned)))
      const { edits } = reviewOf({ [ONE]: base }, { [ONE]: returned })
      const moves = movedTogether(edits)
      // Both ends of a move follow the flag of the group's first edit, since taking one end alone
      // would lose the words or double them. With eight flags, the edit at index 9 uses flag 1.
      const taken = edits.filter((edit) => !refused[edits.indexOf(moves.get(edit)?.[0] ?? edit) % refused.length])
      const before = save(acceptInDoc(parse(base), taken).doc)
      const copy = save(house.reduce((doc, one) => changed(doc, one, theirs), parse(before)))

      // She has returned what she wrote later, too, but the house has not seen to that yet.
      const onto = onTaken({ [ONE]: base }, { [ONE]: copy }, { [ONE]: hers }, { [ONE]: returned })
      // Only what the house did on top of the taken changes should be left here. A taken change
      // missing from `onto` would show up in this review and reach her again, beside her own
      // words.
      const review = reviewOf(onto, { [ONE]: copy })
      const { doc, statuses } = acceptInDoc(parse(hers), review.edits)
      const made = review.edits.filter(({ id }) => statuses[id] === 'accepted')
      const result = save(doc)
      const wrong = wrongWords({ base: before, hers, copy, result, made, letter: letterPageText(review) })
      const about = JSON.stringify({ base, returned, before, hers, copy, onto, edits: review.edits, result }, null, 1)
      expect(wrong, about).toEqual({ lost: [], doubled: [], unread: [] })
    }
  },
  PROPERTY_TIMEOUT,
)

test('a chapter that the house has taken from the author is one of the last send’s pages', () => {
  const base = { [ONE]: 'The tide went out.' }
  const two = 'Nell waited on the pier until the ferry came.'
  const taken = { ...base, 'Chapters/Two.md': two }
  const corrected = { ...base, 'Chapters/Two.md': two.replace('Nell', 'Nella') }
  expect(onTaken(base, corrected, taken)).toEqual(taken)
  expect(onTaken(base, { ...base, 'Chapters/Two.md': 'Gulls cried.' }, taken)).toEqual(base)
  // No changed page is called Two, so every changed page is searched. Her words are found on The
  // Ferry, but stay under her own chapter name.
  expect(onTaken(base, { ...base, 'Chapters/The Ferry.md': two.replace('Nell', 'Nella') }, taken)).toEqual(taken)
  expect(onTaken(base, { [ONE]: `${base[ONE]}\n\n${two}` }, taken)).toEqual(taken)
  const later = { ...base, 'Chapters/Two.md': `${two}\n\nGulls cried.` }
  // Both returns share equally many runs of words with the house's page, as “Gulls cried.” is not
  // on it. The tie goes to the last in the list, the older return.
  expect(onTaken(base, corrected, later, taken)).toEqual(taken)

  const sentSo = { ...base, 'Chapters/The Ferry.md': two }
  const since = { ...base, 'Chapters/The Ferry.md': two.replace('Nell', 'Nella') }
  // Her words already stood on The Ferry when it was sent, so finding them there does not show
  // that anything was taken.
  expect(onTaken(sentSo, since, { ...sentSo, 'Chapters/Two.md': two })).toEqual(sentSo)
})

const [TWO, THREE] = ['Chapters/Two.md', 'Chapters/Three.md']
const TIDE = 'The tide went out before dawn.'
const [BOATS, LAMPS, INN] = ['The boats lay in the mud.', 'Nell counted the lamps.', 'The inn smelled of peat.']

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
  ['cut', [[BOATS, LAMPS], [INN]]],
  ['parted', [['The tide went out', 'before dawn.', BOATS, LAMPS], [INN]]],
])(
  'a paragraph that the author has %s is so on the last send’s pages only once the house has taken that',
  (_how, hers) => {
    const pagesOf = (pages: string[][]) =>
      Object.fromEntries(pages.map((lines, index) => [[ONE, TWO, THREE][index], `${lines.join('\n\n')}\n`]))
    // The house rewords in both checks: “The tide” becomes “The old tide”, and “midnight” becomes
    // “noon”. Neither may reach the result or hide whether her change was taken.
    const corrected = (pages: Pages) =>
      Object.fromEntries(
        Object.entries(pages).map(([file, text]) => [
          file,
          text.replace(/tide|lamps/g, 'old $&').replace('midnight', 'noon'),
        ]),
      )
    const [base, returned] = [pagesOf([[TIDE, BOATS, LAMPS], [INN]]), pagesOf(hers)]
    expect(onTaken(base, corrected(returned), returned)).toEqual(returned)
    expect(onTaken(base, corrected(base), returned)).toEqual(base)
  },
)
