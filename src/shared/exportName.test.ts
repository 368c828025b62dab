/*
 * Pins how exported files are named and how madeCoverPart reads such a name back. Fixed dates are
 * built from local parts, because `stamp` reads the local clock.
 */
import { expect, test } from 'vitest'
import { exportName, fileAuthor, madeCoverPart, namePart, shortTitle } from './exportName'

test.each([
  [15, 5, '0305pm'],
  [0, 30, '1230am'],
  [12, 30, '1230pm'],
])('%i:%i on the author’s clock is %s', (hour, minute, time) => {
  const when = new Date(2026, 10, 3, hour, minute)
  // The empty part is dropped, so no double underscore appears. Month 10 is November.
  expect(exportName('My Book', ['interior', '', 'pb'], when)).toBe(`My Book_interior_pb_2026-11-03_${time}`)
})

test('the author stands in the name only when Book Details ask for it', () => {
  const named = (fileNamesWithAuthor: boolean) =>
    exportName('Tides', ['epub'], new Date(2026, 0, 1, 9), fileAuthor({ author: ' A/B Reed ', fileNamesWithAuthor }))
  expect(named(true)).toBe('Tides_AB Reed_epub_2026-01-01_0900am')
  expect(named(false)).toBe('Tides_epub_2026-01-01_0900am')
})

// Titles over 40 characters are cut there, then at the last space if it stands at 8 or later: 29
// qualifies, 4 does not. The wave takes two code units, so the cut would leave half of it, which
// is dropped.
test.each([
  ['../..\\What:  now?', 'What now'],
  [' ... ', 'Untitled'],
  [`${'a'.repeat(29)} ${'b'.repeat(20)}`, 'a'.repeat(29)],
  [`abcd ${'e'.repeat(45)}`, `abcd ${'e'.repeat(35)}`],
  [`${'a'.repeat(39)}🌊`, 'a'.repeat(39)],
])('the title %j is %j in a name', (title, short) => {
  expect(shortTitle(title)).toBe(short)
})

test('any text makes one word of a name', () => {
  expect(['6 × 9 in', '(Reed & Co.)', '×'].map(namePart)).toEqual(['6-9-in', 'reed-co', 'x'])
})

test('a cover image that was made from the design is known by its name', () => {
  // Stamped with the present time, so the pattern must match whatever exportName writes now.
  const parts = ['cover', 'ebook', 'pb'].map((part) => madeCoverPart(`Cover/${exportName('Tides', [part])}.jpg`))
  expect([...parts, madeCoverPart('Cover/my_cover.jpg')]).toEqual(['cover', 'ebook', undefined, undefined])
})
