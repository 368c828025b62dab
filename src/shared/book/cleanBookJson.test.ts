/*
 * Pins down how stored book data, the page setup and the Book Details are repaired, mostly by
 * tables of a stored value and what is left of it. The expected side names just the differences
 * from the defaults, which are spread beneath it. A property test adds that cleaning is stable,
 * and the last two tests set writing the details, which cuts them, against loading them, which
 * does not.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { DEFAULT_BOOK_STYLE } from '../bookStyle/bookStyle'
import { cleanBookJson } from './cleanBookJson'
import { cleanMeta, metaWithDefaults } from './details/cleanMeta'
import { EMPTY_META } from './details/details'
import { NEW_BOOK_FOLDERS } from './folders'
import { cleanPageSetup, DEFAULT_PAGE_SETUP } from './paper/pageSetup'

const EMPTY = {
  version: 1,
  order: [],
  frontMatter: {},
  pageSetup: DEFAULT_PAGE_SETUP,
  style: DEFAULT_BOOK_STYLE,
  meta: {},
}

// Each row holds the stored record and the fields by which its result differs from EMPTY, so {}
// means that nothing of it was worth keeping.
test.each([
  [{ unknown: 1, version: 7, format: 'html', plain: [], status: { a: 'odd' }, partsDeclined: 1 }, {}],
  [{ folders: { chapters: '..' } }, {}],
  [{ folders: { chapters: '/etc' } }, {}],
  [{ folders: { journal: 'J' } }, {}],
  [
    { folders: { chapters: '', journal: 'C:\\Journal', parts: [] } },
    { folders: { ...NEW_BOOK_FOLDERS, chapters: '' } },
  ],
  [
    { folders: { chapters: 'Book\\Chapters/', parts: ['One', 'One', 'A/B', '.x', ''] } },
    { folders: { ...NEW_BOOK_FOLDERS, chapters: 'Book/Chapters', parts: ['One'] } },
  ],
  [
    { order: ['a.md', 3], parts: [], frontMatter: { a: 'title', b: 'part' } },
    { order: ['a.md'], parts: [], frontMatter: { a: 'title' } },
  ],
  [{ starts: { a: 1.234, b: 13, c: -1, d: '2', e: 0 }, sides: { a: 'top' } }, { starts: { a: 1.23, e: 0 } }],
  [{ sentVersion: 12000 }, { sentVersion: 9999 }],
  [{ sentVersion: 2.5, challenge: { start: '2026-2-1' }, named: { draft: 'x' } }, {}],
  [
    { challenge: { start: '2026-02-01', days: 1000, words: '5000' } },
    { challenge: { start: '2026-02-01', days: 730, words: 50_000, baseline: 0 } },
  ],
  [{ done: { at: 5 } }, { shelf: { is: 'completed', at: 5 } }],
  [
    { meta: { cover: 'Cover/./a.jpg', printCover: 'C:a.pdf', publisherMark: 'Cover/a..jpg', own: 1 } },
    { meta: { cover: '', printCover: '', publisherMark: 'Cover/a..jpg', own: 1 } },
  ],
])('%j is cleaned', (stored, kept) => {
  // The strict comparison tells a missing key from one set to undefined, so it also proves that
  // refused fields are gone from the result.
  expect(cleanBookJson(stored)).toStrictEqual({ ...EMPTY, ...kept })
})

test('whatever is stored, cleaning it twice changes nothing more', () => {
  // Random JSON is put under keys that the cleaner reads, since random keys would nearly always be
  // ignored and test nothing.
  const keys = [...Object.keys(EMPTY), 'folders', 'parts', 'plain', 'starts', 'status', 'leftOut', 'named', 'challenge']
  fc.assert(
    fc.property(fc.dictionary(fc.constantFrom(...keys), fc.jsonValue()), (stored) => {
      // The result goes through text, as JSON does when it is stored and read again. Comparing the
      // texts makes the order of the keys count as well.
      const text = JSON.stringify(cleanBookJson(stored))
      expect(JSON.stringify(cleanBookJson(JSON.parse(text)))).toBe(text)
    }),
  )
})

// Margins show the bounds: -1 becomes 0, 7 becomes 3, and an empty text takes the default 0.75.
// The size 'toString' is there because every plain object inherits that name, so a careless lookup
// would accept it.
test.each([
  [
    { margins: { top: '1.5', right: -1, bottom: 7, left: '' } },
    { margins: { top: 1.5, right: 0, bottom: 3, left: 0.75 } },
  ],
  [{ size: 'k825x6', binding: 'hardcover' }, { size: 'k825x6' }],
  [
    { size: 'k825x11', bleed: true },
    { size: 'k825x11', binding: 'hardcover', bleed: true },
  ],
  [{ size: 'toString', binding: 'hardcover', fontSize: '11 pt', fontFamily: 'a;}' }, {}],
  [
    { binding: 'spiral', sides: 'one', bleed: true, fontSize: '10.5pt' },
    { binding: 'spiral', sides: 'one', fontSize: '10.5pt' },
  ],
])('the page setup %j is cleaned', (stored, kept) => {
  expect(cleanPageSetup(stored)).toStrictEqual({ ...DEFAULT_PAGE_SETUP, ...kept })
})

test('Book Details are bounded when they are written', () => {
  const given = {
    id: 'x',
    year: 2026,
    author: ' Ann\n Lee\0',
    description: 'One\n\nTwo',
    keywords: [...'abcdefghi'],
    bookType: 'Fiction',
    language: 'english',
    originalLanguage: 'pt-BR',
    cover: '../a.jpg',
    printCoverFor: { pages: 100, paper: 'white' },
  }
  // The id is gone, the nine keywords are seven, and the line break survives in the description
  // but not in the author. The size of the print cover is dropped because no print cover goes with
  // it.
  const kept = {
    year: '2026',
    author: 'Ann Lee',
    description: 'One\n\nTwo',
    keywords: [...'abcdefg'],
    originalLanguage: 'pt-BR',
  }
  // cleanMeta returns unset optional fields as undefined, which toEqual overlooks and
  // toStrictEqual would not.
  expect(cleanMeta(given)).toEqual({ ...EMPTY_META, ...kept })
})

test('Book Details are given their types when they are loaded, but not cut', () => {
  // Longer than the 4000 characters that are kept on writing, so a cut on loading would show.
  const description = 'x'.repeat(5000)
  const stored = {
    id: 'x',
    year: 2026,
    author: null,
    isbn: {},
    keywords: [1],
    categories: 'no',
    translator: 7,
    description,
    own: [1],
  }
  // The number 7 becomes text, the null author and the object as ISBN fall back to empty, and the
  // unknown field stays as it was.
  const loaded = { title: 'Folder', year: '2026', keywords: ['1'], translator: '7', description, own: [1] }
  expect(metaWithDefaults(stored, 'Folder')).toStrictEqual({ ...EMPTY_META, ...loaded })
})
