/*
 * Checks that choices for printing at home are reduced to known values, and that a draft's file
 * name cannot begin with dots or hold a path.
 */
import { expect, test } from 'vitest'
import { cleanLocal, draftName } from './homePrint'

test.each([
  [{ layout: 'booklet' }, null],
  [
    { layout: 'reading', paper: 'legal', twoSided: 1, keep: ['x'], what: '/:' },
    { layout: 'reading', paper: 'letter', twoSided: false, what: 'Pages' },
  ],
  [
    { layout: 'two-up', paper: 'a4', twoSided: true, keep: ['ch001', 'x', 'ch12345', 7], what: '../Why?' },
    { layout: 'two-up', paper: 'a4', twoSided: true, keep: ['ch001'], what: '..Why' },
  ],
])('the choices %j are cleaned', (given, cleaned) => {
  // Strict equality also fails on a key that is present but undefined, so a `keep` with no valid
  // id must be gone altogether.
  expect(cleanLocal(given)).toStrictEqual(cleaned)
})

test.each([
  [' ../Sea: a "Life" ', 'reading', 'Sea a Life - One - Reading Copy - 2026-11-10'],
  ['...', 'two-up', 'Untitled - One - Book Pages, 2 per US Letter sheet - 2026-11-10'],
])('a draft of “%s” gets a name that stays in its folder', (title, layout, name) => {
  // The month counts from 0, so 10 is November.
  expect(draftName(title, cleanLocal({ layout, what: 'One' })!, new Date(2026, 10, 10))).toBe(name)
})
