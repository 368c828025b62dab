/*
 * Feeds damaged records and names to the cleaning functions and compares what is left.
 */
import { expect, test } from 'vitest'
import { cleanHouseCopy } from './houseCopy'
import { managedBadge } from './houseName'

const id = '0a1b2c3d-0000-4000-8000-000000000001'

test('a copy holds only known parts, and AI has worked only on those it holds', () => {
  // “x” is no id and `spine` no part, so only the cover stays held. The versions -1 and 1.5 become
  // 0, as does the missing one for `details`.
  const stored = { bookId: id, held: { cover: id, text: 'x', spine: id }, versions: { text: 3, look: -1, cover: 1.5 } }
  const cleaned = { bookId: id, title: '', held: { cover: id }, versions: { text: 3, look: 0, cover: 0, details: 0 } }
  // `toStrictEqual` also fails on a key that is present but undefined, so a dropped `ai` or
  // `houseName` must be absent.
  expect(cleanHouseCopy({ ...stored, ai: ['text'], houseName: ' ' })).toStrictEqual(cleaned)
  expect(cleanHouseCopy({ ...stored, ai: ['text', 'cover'], house: id })).toStrictEqual({
    ...cleaned,
    ai: ['cover'],
    house: id,
  })
  expect(cleanHouseCopy({ ...stored, bookId: 'x' })).toBeUndefined()
})

test('a house’s name cannot turn the text around it, and without one the house is the maker', () => {
  expect(managedBadge(' Gull\u202e\nBooks ')).toBe('Managed by Gull Books')
  expect(managedBadge(7)).toBe('Managed by Pellow Press')
})
