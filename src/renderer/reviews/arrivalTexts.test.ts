/*
 * Checks the wording that `arrivalSays` builds for a review that has just come in. The first table
 * turns lists of outcomes into edits and follows how settled, pageless and lost changes alter the
 * text; the second looks at the reason given for things left to do by hand. Both compare a part of
 * the message, so sentences outside that part are not pinned down.
 */
import { expect, test } from 'vitest'
import type { OpenedReview } from '../../shared/reviews/conversation'
import { AI_EDIT_OUTCOMES, type EditOutcome } from '../../shared/reviews/review'
import { oneOf } from '../../shared/values'
import { arrivalSays } from './arrivalTexts'

// Rows that break off at “The remark is” show that no sentence about changes on their pages comes
// before the one on Notes.
test.each<[string, (EditOutcome | 'without a page' | 'lost' | undefined)[], string]>([
  ['new', [undefined, undefined], '. Each change is on its page'],
  [
    'decided in part',
    ['accepted', undefined],
    '. 1 of its changes is settled already. Each other change is on its page',
  ],
  [
    'in part of a page that is gone',
    ['accepted', 'without a page', undefined],
    '. 1 of its changes is settled already. 1 of its changes is for a page that is not in your book: the letter has the words. Each other change is on its page',
  ],
  [
    'of a page that is gone',
    ['without a page'],
    '. 1 of its changes is for a page that is not in your book: the letter has the words. The remark is',
  ],
  [
    'lost in part',
    ['lost', 'lost', undefined],
    '. 2 of its changes could not be placed (the words have changed since, or stand there more than once): the letter has them. Each other change is on its page',
  ],
  [
    'lost',
    ['lost'],
    '. 1 of its changes could not be placed (the words have changed since, or stand there more than once): the letter has them. The remark is',
  ],
  [
    'decided',
    ['accepted', 'rejected'],
    '. All of its changes are settled already: you decided them before, or a later review has them.',
  ],
  ['without changes', [], '. The remark is on the page as Notes.'],
])('a review that is %s says which changes are on their pages', (_, outcomes, says) => {
  // The summary is the same in each row and need not agree with the edits: the opening sentence
  // reads the summary, while the sentences on changes count the edits. Each id repeats its
  // outcome, so the id 'lost' matches the `lost` list.
  const review = {
    editor: 'Hugh',
    version: 1,
    summary: { changes: 2, remarks: 0, highlights: 3, pages: 1, newPages: 0 },
    byHand: [],
    lost: ['lost'],
    edits: outcomes.map((outcome) => ({
      ...{ id: outcome, page: 'P', find: 'a', replace: 'b', file: outcome === 'without a page' ? '' : 'P.md' },
      outcome: oneOf(AI_EDIT_OUTCOMES, outcome),
    })),
  } as unknown as OpenedReview
  expect(arrivalSays(review, { bold: false, notes: 1, byHandPages: 0, replaces: false })).toContain(
    `: 2 changes and 3 highlights on 1 page${says}`,
  )
})

// The bracketed reason is dropped when `tellsOfBook` is true.
test.each([
  [false, 'as a change (formatting alone, or a page Hugh removed): the letter lists it'],
  [true, 'as a change: the letter lists it'],
])('the author is told why something is left to her only if the review has told it: %s', (tellsOfBook, says) => {
  const summary = { changes: 0, remarks: 0, highlights: 0, pages: 0, newPages: 1 }
  const review = { editor: 'Hugh', version: 1, summary, byHand: ['x'], tellsOfBook, lost: [], edits: [] }
  const arrival = { bold: false, notes: 0, byHandPages: 0, replaces: false }
  expect(arrivalSays(review as unknown as OpenedReview, arrival)).toContain(says)
})
