/*
 * Holds the search against a global regular expression, on random texts whose runs of "a" give
 * many overlapping places.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { textSearch } from './textSearch'

test('however often a text is searched, the answers are those of a plain search', () => {
  const text = fc.array(fc.constantFrom('aaaaaaaaaaaaaaaaaaaaaaa', 'ab', 'a', 'ש'), { minLength: 20, maxLength: 60 })
  // Enough of each length that all of the indexes are made.
  const length = fc.oneof(...[4, 10, 38].map((min) => fc.integer({ min, max: 3 * min })))
  const cuts = fc.array(fc.tuple(fc.nat(), length), { minLength: 60, maxLength: 60 })
  fc.assert(
    fc.property(text, cuts, (parts, cuts) => {
      const text = parts.join('')
      const search = textSearch(text)
      for (const [from, length] of cuts) {
        // One more than the drawn length, so the least are 5, 11 and 39, just what each index
        // needs: 3 + 3 - 1, 8 + 4 - 1 and 32 + 8 - 1.
        const words = text.slice(from % text.length).slice(0, length + 1)
        expect(search(words)).toEqual([...text.matchAll(new RegExp(words, 'g'))].map(({ index }) => index))
      }
    }),
  )
})
