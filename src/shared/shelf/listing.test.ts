/*
 * Tests how the Bookshelf places, orders, filters and searches its books. Small made-up books go
 * through the functions of several modules, and the results are boiled down to titles and labels.
 * The books are plain values, so a test needs no files and no server, and what the server knows is
 * passed in as an object.
 */
import { describe, expect, test } from 'vitest'
import { authorFilter, bookMatches, ownerFilter, typeFilter } from './filters'
import { groupShelfBooks, groupTranslations, type ShelfGroup } from './orders'
import { partsOf, sameTitleBook, tellingFolder } from './placement'
import { nextSeriesNumber, sameSeriesName, seriesGroups } from './series'
import type { ShelfBook } from './shelf'

/**
 * Empty texts stand for an author or series that is not set.
 */
const TEXTS = { author: '', theme: '', series: '', seriesNumber: '' }
/**
 * Null marks what is not known, which the orders tell apart from 0 words.
 */
const UNKNOWN = { cover: null, background: null, words: null, shelf: null, changed: null, opened: null }

/**
 * The folder follows from the title, so `into` can point at an original by its title alone. `more`
 * is spread last and may replace any field, the folder included.
 */
function book(title: string, more: Partial<ShelfBook> = {}): ShelfBook {
  return { folder: `/books/${title}`, title, found: true, open: false, ...TEXTS, ...UNKNOWN, ...more }
}

/**
 * The original's title as it was when translated, “Old Tides”, differs from its present one,
 * “Tides”, so a test can see which was used. With `ofId` empty, the original is found by its
 * folder.
 */
const into = (language: string, of = 'Tides') => ({
  translation: { language, of: `Old ${of}`, ofLanguage: 'en', ofFolder: `/books/${of}`, ofId: '' },
})
const on = (is: 'proof' | 'archived') => ({ shelf: { is, at: 1 } })
/**
 * A group without a label adds nothing in front of its titles: the empty array is flattened away.
 */
const outline = (groups: ShelfGroup[]) =>
  groups.map(({ label, books }) => [label ?? [], books.map(({ title }) => title)].flat().join(', '))

// The archive goes before everything else, and being a received copy before being a translation. A
// house's copy also stands on the own shelf, but not as “TIDES!”, since the author's own “Tides”
// is there already.
test.each<[string, Partial<ShelfBook>, string[]]>([
  ['Salt', on('proof'), ['proof']],
  ['Mareas', { ...into('es'), ...on('proof') }, ['translations']],
  ['Mareas', { ...into('es'), ...on('archived') }, ['archived']],
  ['Mareas', { ...into('es'), version: 2 }, ['shared']],
  ['Salt', { version: 2, ...on('archived') }, ['archived']],
  ['Salt', { version: 1, house: true }, ['draft', 'shared']],
  ['TIDES!', { version: 1, house: true }, ['shared']],
])('%s with %j is listed under %j', (title, more, parts) => {
  // The listed book is on the shelf itself. A house's copy must not count as its own double, or
  // “Salt” would lose its place among the drafts.
  const listed = book(title, more)
  expect(partsOf(listed, [book('Tides'), listed], { dashboard: undefined, archived: {} })).toEqual(parts)
})

// An id decides alone: the translation is titled “Mine” but has another id, so it is not taken for
// the shared book. Putting away a send takes an own book out of the shared part only, while a
// received copy moves to the archive.
test.each<[string, Partial<ShelfBook>, Record<string, number>, string[]]>([
  ['Mine', {}, {}, ['draft', 'shared']],
  ['Renamed', { bookId: 'mine' }, {}, ['draft', 'shared']],
  ['Mine', { bookId: 'translated', ...into('es', 'Mine') }, {}, ['translations']],
  ['Mine', {}, { mine: 0 }, ['draft']],
  ['Mine', on('archived'), {}, ['archived']],
  ['Theirs', {}, {}, ['draft']],
  ['Theirs', { version: 1 }, { mine: 0 }, ['shared']],
  ['Theirs', { version: 1 }, { theirs: 0 }, ['archived']],
])('on the server, %s with %j and the archive %j is listed under %j', (title, more, archived, parts) => {
  const shared = { author: '', owner: '', stage: 'writing' as const, versions: [] }
  // `mine` has to agree with the copy on the shelf: an own book called “Theirs” does not match the
  // second of these, and stays a plain draft.
  const books = [
    { ...shared, id: 'mine', title: 'Mine', mine: true },
    { ...shared, id: 'theirs', title: 'Theirs', mine: false },
  ]
  const listed = book(title, more)
  expect(partsOf(listed, [listed], { dashboard: { books, at: 0 }, archived })).toEqual(parts)
})

test('a title is the same whatever its case, accents and punctuation, but only among own books that are there', () => {
  // “?” folds to an empty title, and so does the “!” asked for below. They must not match, or all
  // titles made of signs would be one.
  const shelf = [book('Café_Noir'), book('Gone', { found: false }), book('Lent', { version: 1 }), book('?')]
  const same = (title: string, except?: string) => sameTitleBook(title, shelf, except)?.title
  expect(same(' cafe — noir! ')).toBe('Café_Noir')
  // The first leaves out the very folder that has the title, as when a book is compared with the
  // others.
  expect([same('Cafe Noir', '/books/Café_Noir'), same('Gone'), same('Lent'), same('!')].filter(Boolean)).toEqual([])
})

// Steps are compared from the end of the path. “D:” wins in the third row because the other path
// has “Old” in that place. In the last row the only step is shared, so the whole folder is given.
test.each([
  ['/Books/Tides', '/Backups/Tides', 'Books'],
  ['/Books/Tides', '/Books/Tides copy', 'Tides'],
  ['D:\\Tides', 'C:\\Old\\Tides', 'D:'],
  ['/Tides', '/Old/Tides', '/Tides'],
])('%s is told from %s by “%s”', (folder, other, says) => {
  // The third title differs in case and a trailing space and still counts as the same; the middle
  // book looks like no other and gets no answer.
  const books = [book('Tides', { folder }), book('Renamed since', { folder: '/x' }), book('tides ', { folder: other })]
  expect(books.map((book) => tellingFolder(book, books)).slice(0, 2)).toEqual([says, undefined])
  // With one id for all, books are told apart even where their titles differ.
  const [named, renamed] = books.map((book) => ({ ...book, bookId: 'one' }))
  expect(tellingFolder(renamed!, [named!, renamed!])).toBe('x')
})

describe('orders', () => {
  // Each book tries an edge: an article before the title, a title that is only an article, 0 words
  // against an unknown count, and names that differ in case.
  const shelf = [
    book('The Zebra', { author: 'ann', series: 'Sea', seriesNumber: '10', words: 0, changed: 3 }),
    book('The', { series: 'sea', changed: 1, opened: 9 }),
    book('An Oar', { author: 'Bo', series: 'sea', seriesNumber: '9', words: 50 }),
    book('Book 10', { author: 'Ann' }),
    book('book 9'),
  ]

  // “book 9” comes before “Book 10” because numbers compare by size. The author heading is “ann”,
  // as spelled by the first book of the group on the shelf, though “Book 10” sorts before it.
  test.each([
    ['title', ['book 9, Book 10, An Oar, The, The Zebra']],
    ['opened', ['The, The Zebra, book 9, Book 10, An Oar']],
    ['words', ['An Oar, The Zebra, book 9, Book 10, The']],
    ['author', ['ann, Book 10, The Zebra', 'Bo, An Oar', 'No author named, book 9, The']],
    ['series', ['Sea, An Oar, The Zebra, The', 'Not in a series, book 9, Book 10']],
  ] as const)('by %s', (order, groups) => expect(outline(groupShelfBooks(shelf, order))).toEqual(groups))

  test('translations stand under their original’s present title, or under their language', () => {
    // “Salt” is not on the shelf below, so its translation falls back on the title kept with it,
    // “Old Salt”.
    const books = [book('Mareas', into('es')), book('Sal', into('es', 'Salt')), book('Marées', into('fr'))]
    const shelf = [book('Tides'), ...books]
    expect(outline(groupTranslations(books, 'original', shelf))).toEqual([
      'Old Salt · English original, Sal',
      'Tides · English original, Marées, Mareas',
    ])
    // Within Spanish the originals' titles decide: “Old Salt” comes before “Tides”, so Sal stands
    // before Mareas.
    expect(outline(groupTranslations(books, 'language', shelf))).toEqual([
      'French (Français), Marées',
      'Spanish (Español), Sal, Mareas',
    ])
    // Each word may match in a different place: “span” in the language's name, “tides” in the
    // original's title. Sal lacks the second and Marées the first.
    expect(books.filter((book) => bookMatches(book, ' span  TIDES')).map(({ title }) => title)).toEqual(['Mareas'])
  })
})

describe('filters', () => {
  test('offer what the shelf has, and a stored choice that it lacks lets all through', () => {
    const shelf = [book('Own'), book('Edited', { bookId: 'e' }), book('Held', { house: true, houseName: 'Ash' })]
    const owners = ownerFilter(shelf, { e: { standing: 'editor', ownerEmail: '' } }, 'others')
    // No book is in the public domain, so that option is missing.
    expect(owners.options.map(({ label }) => label)).toEqual(['All books', 'My books', 'Ash', 'Others’ books'])
    expect(shelf.filter(owners.passes)).toEqual([shelf[1]])
    // All three books have no type, which leaves nothing to choose; the stored “poetry” is then
    // ignored.
    const types = typeFilter(shelf, 'poetry')
    expect([types.options, types.says, shelf.every(types.passes)]).toEqual([[], undefined, true])
  })

  test('names spelled alike are one author, and a stored author stays in force', () => {
    // “J Roe” is used twice and so names all three. The dash has no letter or digit, so it counts
    // as no author.
    const shelf = ['J. Roe', 'J Roe', 'J Roe', '—'].map((author) => book(author, { author }))
    const roe = authorFilter(shelf, 'j. roe')
    expect([roe.value, shelf.filter(roe.passes).length]).toEqual(['J Roe', 3])
    expect(shelf.filter(authorFilter(shelf, '∅').passes)).toEqual([shelf[3]])
    const gone = authorFilter(shelf, 'Zoë')
    // “Zoë” is offered though no book has it, so the filter in force can be seen and changed.
    expect(gone.options.map(({ label }) => label)).toEqual(['Every author', 'J Roe', 'Zoë', 'No author named'])
    expect(shelf.some(gone.passes)).toBe(false)
  })
})

test('a series has its most used spelling, and its next number follows the largest', () => {
  // “2a” is to count as 2 and “Prequel” as no number, so the next is 3. A series without numbers
  // starts at 1.
  const numbered = [
    ['moon', '1'],
    ['Moon', '2a'],
    ['Moon', 'Prequel'],
    ['The Moon', ''],
  ]
  const groups = seriesGroups(numbered.map(([series, seriesNumber]) => book('Book', { series, seriesNumber })))
  expect(groups.map(({ name, books }) => [name, nextSeriesNumber(books)])).toEqual([
    ['Moon', '3'],
    ['The Moon', '1'],
  ])
  // The article does not matter to this comparison, though the groups above keep “Moon” and “The
  // Moon” apart. Names without a letter or digit are never the same.
  expect([sameSeriesName('The Moon', 'moon.'), sameSeriesName('?', '!')]).toEqual([true, false])
})
