/*
 * Pins how single lines of the classic format are read: list markers, table rows and the words of
 * a line.
 */
import { expect, test } from 'vitest'
import { classicListDepth, classicListLabel, classicTableRows, plainLineText } from './classicLines'

// A tab counts as two spaces, and the depth is half the indent rounded down: 3 spaces give 1, and
// 10 would give 5 but stop at 4.
test.each([
  ['\t\t* ', 2, '•'],
  ['   12) ', 1, '12)'],
  [`${' '.repeat(10)}- `, 4, '•'],
])('the marker %j is %i deep and shows %s', (marker, depth, label) => {
  expect([classicListDepth(marker), classicListLabel(marker)]).toEqual([depth, label])
})

test('a table is its cells, without the row of dashes', () => {
  expect(classicTableRows('| A | B |\n|:--| --: |\n| - ||\n|c')).toEqual([['A', 'B'], ['-', ''], ['c']])
})

// Spans are taken out together only if no `*` or `_` is left after it. In `_a_b_c_` some would be,
// so just the outer pair is peeled off.
test.each([
  [' :c: :1.5:  ** _Chapter   One_ ** ', 'Chapter One'],
  [':c:A *b*', ':c:A *b*'],
  ['**Chapter 1:** **The Storm**', 'Chapter 1: The Storm'],
  ['_Petrel_ and *Tern*', 'Petrel and Tern'],
  ['*The **Long** Night*', 'The **Long** Night'],
  ['_a_b_c_', 'a_b_c'],
])('the plain words of %j', (line, words) => {
  expect(plainLineText(line)).toBe(words)
})
