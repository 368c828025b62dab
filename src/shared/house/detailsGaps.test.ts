/*
 * Checks the wording of the gaps and whether they stop the details from being marked done. Each
 * table row changes one field of a complete record and expects exactly one gap, so an extra
 * complaint fails it too.
 */
import { expect, test } from 'vitest'
import { detailsGaps, detailsNotDoneSaid, detailsReady } from './detailsGaps'

/**
 * The title has 9 characters, so a subtitle of 192 makes 201, one over the limit. “water” fails as
 * a keyword because the title already has it.
 */
const WHOLE = { title: 'Low Water', author: 'Ada', description: 'Mud.', categories: ['Sea'], keywords: ['tides'] }

test.each([
  [{ kindleDescription: 'x'.repeat(4001) }, 'The Kindle description is 4,001 characters; KDP takes 4,000.', false],
  [{ description: ' ' }, 'No description.', false],
  [{ categories: ['a', 'b', ' ', 'c', 'd'] }, '4 categories; KDP takes 3.', true],
  [{ keywords: [''] }, 'No keywords (KDP allows it, but the book is harder to find).', true],
  [{ keywords: ['water'] }, expect.stringMatching(/^Keyword “water”: These words are already/), true],
  [{ subtitle: 'x'.repeat(192) }, 'The title and subtitle together are 201 characters; KDP takes about 200.', true],
])('gap %#', (change, said, ready) => {
  const gaps = detailsGaps({ ...WHOLE, ...change })
  expect([gaps.map((gap) => gap.said), detailsReady(gaps)]).toEqual([[said], ready])
})

test('the refusal names only what is required', () => {
  expect(detailsNotDoneSaid(detailsGaps({ author: 'Ada', description: 'Mud.' }))).toContain(
    'filled in: No title; No category. A project manager',
  )
})
