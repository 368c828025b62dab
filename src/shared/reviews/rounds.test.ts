/*
 * Checks how joinRounds folds a later round of changes into an earlier one. Each row gives both
 * rounds and the joined list in a shorthand that is parsed on the way in and rebuilt for
 * comparison.
 */
import { expect, test } from 'vitest'
import { cleanReview } from './review'
import { joinRounds } from './rounds'

const round = (...changes: string[]) => {
  const edits = changes.map((change) => {
    // "B > " splits into "B" and an empty replacement, so it is a cut. After "A > A|B" that leaves
    // "A > A", which is dropped as no change.
    const [find, replace] = change.replaceAll('|', '\n\n').split(' > ')
    return { page: 'P', find, replace, reason: '' }
  })
  return cleanReview({ format: 1, edits }).edits
}

test.each([
  ['the same paragraph again', ['A > B'], ['B > C'], ['A > C']],
  ['another paragraph', ['A > B'], ['X > Y'], ['A > B', 'X > Y']],
  ['one that was added', ['A > A|B'], ['B > C'], ['A > A|C']],
  ['one that was added, cut again', ['A > A|B'], ['B > '], []],
  ['two of them', ['A > B|C'], ['B > X', 'C > Y'], ['A > X|Y']],
  ['it and its neighbour', ['A > B'], ['B|N > C|N'], ['A|N > C|N']],
  ['words that only occur in another', ['A > B'], ['B and more > C'], ['A > B', 'B and more > C']],
])('a later round that changes %s', (_, earlier, later, joined) => {
  const shown = joinRounds(round(...earlier), round(...later)).map(({ find, replace }) => `${find} > ${replace}`)
  expect(shown).toEqual(joined.map((change) => change.replaceAll('|', '\n\n')))
})
