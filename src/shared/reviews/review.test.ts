/*
 * Checks how a stored review is turned into a clean one: what is refused outright, what is
 * repaired or dropped in silence, and what is told to the author in sentences. Most cases lay a
 * few fields over a minimal valid review and compare the whole result strictly, so a stray key,
 * even one set to undefined, fails them.
 */
import { expect, test } from 'vitest'
import { cleanReview } from './review'

const edit = { page: 'One', find: 'cat', replace: 'dog', reason: '' }
/**
 * The fixed time 7 is what `returnedAt`, and a checked page without a positive time, fall back to.
 * A case's own fields come last, so they can override `format` too.
 */
const cleaned = (fields: object) => cleanReview({ format: 2, edits: [], ...fields }, 7)

test.each([null, [], { format: 3, edits: [] }, { version: 2, edits: [] }, { format: 1 }])(
  '%j is no review',
  (value) => {
    expect(() => cleanReview(value)).toThrow('This file is not an editor’s review from Folvane.')
  },
)

test('reads 5,000 edits and no more', () => {
  // All 5,000 share the id "x", so a full set shows that each got a new one.
  expect(new Set(cleaned({ edits: Array(5000).fill({ ...edit, id: 'x' }) }).edits.map(({ id }) => id)).size).toBe(5000)
  expect(() => cleaned({ edits: Array(5001).fill(edit) })).toThrow('too many changes')
})

// Each row has the stored fields, then only what differs from `least`. In the last, "a.md" comes
// with the times 0 and 1: 0 is not positive and becomes 7, and the second entry is dropped as a
// duplicate.
test.each<[object, object]>([
  [{ format: undefined, version: 1, editorColor: 'red;', structure: { moved: ['x'] } }, {}],
  [{ returnedAt: 1e99 }, {}],
  [
    { bookVersion: 12_000, editorColor: '#AABBCC', returnedAt: '9', notPlaceable: ['', 'a\0', {}] },
    { bookVersion: 9999, editorColor: '#aabbcc', returnedAt: 9, notPlaceable: ['a'] },
  ],
  [
    {
      pages: [
        { name: 'A', text: ' ' },
        { name: ' B ', text: 'b', section: 'notes', kind: 'part' },
      ],
    },
    { format: 2, pages: [{ section: 'notes', name: 'B', kind: 'chapter', text: 'b', after: null }] },
  ],
  [
    {
      renamed: [
        { file: '../a.md', to: 'A' },
        { file: 'C/Old.MD', to: 'New' },
      ],
    },
    { format: 2, renamed: [{ file: 'C/Old.MD', from: 'Old', to: 'New' }] },
  ],
  [
    { structure: { numbering: {}, numbered: [{ name: 'A', numbered: 1 }] } },
    {
      format: 2,
      structure: { numbering: { chapterNumbers: 'none', chapterNumberWords: false, chapterNumberLabel: true } },
    },
  ],
  [
    { checked: ['a.md', 'a.md', '../b.md', 'c\\d.md', 'e.txt'].map((page, at) => ({ page, at })) },
    { checked: [{ page: 'a.md', at: 7 }] },
  ],
])('cleans %j', (stored, expected) => {
  // The format is 1 although 2 was stored, since it is worked out anew from whether pages, renames
  // or a structure remain.
  const least = { format: 1, handoffId: '', bookVersion: 1, title: 'Untitled', editor: '', letter: '', returnedAt: 7 }
  expect(cleaned(stored)).toStrictEqual({ ...least, edits: [], notPlaceable: [], ...expected })
})

test('drops broken edits silently, and tells of bold', () => {
  const changes = [
    ...[{ find: ' ' }, { page: '' }, { replace: 1 }, { replace: 'cat' }, { replace: '\ncat \n\n' }],
    ...[{ find: 'cat\n', replace: ' dog\n\nhen\n' }],
    { replace: '**cat**' },
    ...[
      { replace: '***cat***', by: 'Eve', outcome: 'accepted' },
      { replace: '**cat**', comment: true },
      { replace: undefined, comment: true },
      { replace: '**cat**', mark: true },
      { replace: 'dog', reason: 'Why?', mark: true },
    ],
  ]
  const review = cleaned({ edits: changes.map((change) => ({ ...edit, ...change })) })
  expect(review.edits).toStrictEqual([
    { ...edit, replace: ' dog\n\nhen', id: expect.any(String) },
    { ...edit, replace: '*cat*', id: expect.any(String) },
    { ...edit, replace: 'cat', comment: true, id: expect.any(String) },
    { ...edit, replace: 'cat', comment: true, id: expect.any(String) },
    { ...edit, replace: 'cat', mark: true, id: expect.any(String) },
    { ...edit, reason: 'Why?', id: expect.any(String) },
  ])
  // Bold comes first although its edit stands later in the list, because the two kinds are
  // gathered apart.
  expect(review.notPlaceable).toEqual([
    expect.stringContaining('Bold was asked for on “cat” (on “One”)'),
    expect.stringContaining('Only a new line was asked for beside “cat” (on “One”)'),
  ])
})
