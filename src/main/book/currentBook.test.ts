/*
 * Checks that a reloaded record replaces the open one only while the same folder is open. The code
 * under test looks at `folder` alone, so `read` makes records with nothing else in them.
 */
import { expect, test, vi } from 'vitest'
import type { ProjectRecord } from '../../shared/book/project'
import { makeCurrentBook } from './currentBook'

const read = (folder: string) => ({ folder }) as ProjectRecord

test('a record that arrives late neither replaces another book nor reopens a closed one', () => {
  const book = makeCurrentBook()
  const follower = vi.fn()
  const [first, again, other] = [read('/a'), read('/a'), read('/b')]
  book.onChange(follower)

  book.set(first)
  book.adoptIfCurrent(again)
  expect(book.adoptIfCurrent(other)).toBe(other)
  expect(book.current()).toBe(again)

  book.set(undefined)
  book.adoptIfCurrent(again)
  expect(book.folder).toThrow('No book folder is open.')
  // Adopting calls no follower, so just the two `set` calls show up; the second has `again` as the
  // book before.
  expect(follower.mock.calls).toEqual([
    [first, undefined],
    [undefined, again],
  ])
})
