/*
 * Checks what becomes of manifests and names that come from outside. Sound values pass unchanged,
 * broken ones are dropped or replaced by a default, and a bad id makes the whole manifest throw.
 * Further tests cover who may publish from a copy, and hold the cleaners of several modules to one
 * result for the same name.
 */
import { expect, test } from 'vitest'
import { cleanProfile } from '../account/profile'
import { cleanDetailsSuggestion, DETAILS_FORMAT } from '../ai/detailsSuggestion'
import { cleanMeta } from '../book/details/cleanMeta'
import { displayName } from '../book/names'
import { cleanReview } from '../reviews/review'
import { cleanHandoff, cleanPublishBy } from './handoff'
import { mayPublishCopy } from './reviewCopy'

const id = '0a1b2c3d-0000-4000-8000-000000000001'

test('a sound manifest comes through as it is, key for key', () => {
  const manifest = {
    id,
    version: 3,
    title: 'Tides',
    author: 'Liv',
    sentAt: 5,
    since: 2,
    changed: [{ file: 'Chapters/One.md', name: 'One', kind: 'new' }],
    given: true,
    watermark: 'Liv',
    watermarkStyle: 'picture',
    watermarkPicture: 'review-watermark.jpg',
    house: { bookId: id, as: 'proofreader', basedOn: 4, sendId: id, authorMode: 'notes', houseName: 'Gull' },
    publishBy: [{ name: 'Ed', email: 'ed@example.com' }],
  }
  // Compared as text, so the order of the keys counts as well as their values.
  expect(JSON.stringify(cleanHandoff(manifest))).toBe(JSON.stringify(manifest))
})

// The last value shows that an id in capitals is refused, not converted.
test.each([null, [], {}, { id: id.toUpperCase() }])('%j is no manifest', (value) => {
  expect(() => cleanHandoff(value)).toThrow('This file is not a book sent from Folvane.')
})

// A version above the limit is cut to 9999, but the text '4' is not a whole number and falls back
// to 1. Changed pages need a since to be kept, and a path that climbs with two dots or starts at
// the root is left out. A blank watermark takes its style with it, while an unknown style leaves
// the words standing.
test.each<[object, object]>([
  [
    { version: 12_000, sentAt: '77', title: 'A\0\tB' },
    { version: 9999, sentAt: 77, title: 'A\tB' },
  ],
  [{ version: '4', sentAt: 1e99, title: { toString: 1 }, given: 'true' }, {}],
  [{ changed: [{ file: 'a.md' }] }, {}],
  [
    { since: 1, changed: [{ file: 'A/b.MD', kind: 'renamed' }, { file: '../x' }, { file: '/x' }, null] },
    { since: 1, changed: [{ file: 'A/b.MD', name: 'b', kind: 'changed' }] },
  ],
  [{ watermark: ' ', watermarkStyle: 'once' }, {}],
  [{ watermark: 'Liv', watermarkStyle: 'off', watermarkPicture: '../secret.png' }, { watermark: 'Liv' }],
  [{ house: { bookId: id, as: 'publisher' } }, {}],
])('cleans %j', (stored, cleaned) => {
  const least = { id, version: 1, title: 'Untitled', author: '', sentAt: 5 }
  // The 5 is the time used when sentAt cannot be read, as with 1e99. The strict comparison also
  // fails on a key that is present but undefined.
  expect(cleanHandoff({ id, ...stored }, 5)).toStrictEqual({ ...least, ...cleaned })
})

test('each well-formed address may publish once', () => {
  // The index serves as the name, so the '0' below shows that the first of two equal addresses is
  // kept and that a number becomes text.
  const people = [' Ed@X.org ', 'ed@x.org', 'a b@x.org', 'a@b@x.org'].map((email, name) => ({ email, name }))
  expect(cleanPublishBy(people)).toEqual([{ name: '0', email: 'ed@x.org' }])
  // The list is cut to 50 before it is cleaned, so the empty entries use up the places and the
  // good addresses are never reached.
  expect(cleanPublishBy([...Array(50).fill(null), ...people])).toBeUndefined()
})

test('only a listed account that is signed in may publish, and never from a house’s copy', () => {
  const copy = cleanHandoff({ id, publishBy: [{ email: 'ed@x.org' }] })
  const ed = { signedIn: true, email: 'ED@x.org' }
  expect(mayPublishCopy(copy, ed)).toBe(true)
  expect(mayPublishCopy(copy, { ...ed, signedIn: false })).toBe(false)
  expect(mayPublishCopy(copy, { ...ed, email: 'vi@x.org' })).toBe(false)
  // The address is still listed here; the house alone turns the answer to no.
  expect(mayPublishCopy({ ...copy, house: { bookId: id, as: 'author', basedOn: 0 } }, ed)).toBe(false)
})

test('a name or title from a stranger cannot turn the direction of the words behind it', () => {
  // These are Unicode's invisible direction controls: overrides, an embedding and an isolate, with
  // the characters that end them.
  const name = 'Tides\u202e\u202c by \u202d\u202a\u2067Ada\u2069'
  const { title, author, publishBy } = cleanHandoff({
    id,
    title: name,
    author: name,
    publishBy: [{ name, email: 'ada@books.example' }],
  })
  const { editor } = cleanReview({ format: 1, edits: [], editor: name })
  const proposal = { format: DETAILS_FORMAT, from: name, fields: { subtitle: name } }
  const { from, fields } = cleanDetailsSuggestion(proposal, false)!
  const names = [
    title,
    author,
    from,
    fields.subtitle,
    publishBy?.[0]?.name,
    editor,
    cleanMeta({ title: name }).title,
    displayName(`${name}.md`),
  ]
  // The set folds equal results into one, so a single cleaner that kept a control character would
  // add a second entry and fail the test.
  expect([...new Set([...names, cleanProfile({ name }).name])]).toEqual(['Tides by Ada'])
})
