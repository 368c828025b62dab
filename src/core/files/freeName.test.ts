/*
 * Checks that a new file name avoids names that differ only in case or Unicode form, and stays
 * under the byte limit.
 */
import { expect, test } from 'vitest'
import { freeName, MAX_NEW_NAME_BYTES } from './freeName'

test.each([
  [['chapter 1.MD'], 'Chapter 1', 'Chapter 1 2.md'],
  [['Cafe\u0301.md', 'CAFÉ 2.md'], 'Café', 'Café 3.md'],
  [['STRASSE.md'], 'Straße', 'Straße 2.md'],
  [['Other.md'], 'Sea', 'Sea.md'],
])('beside %j, %s becomes %s', (taken, stem, name) => {
  expect(freeName(taken, stem, '.md')).toBe(name)
})

test('a long name is cut between characters, and still gets its number', () => {
  const first = freeName([], '海'.repeat(120), '.md')
  // At three bytes a character the first stem had 159 - 3 = 156 bytes, so 52 characters; the
  // longer tail leaves 154, so 51.
  const second = freeName([first], '海'.repeat(120), '.md')
  expect(second).toMatch(/^海+ 2\.md$/)
  expect(Buffer.byteLength(first)).toBeLessThan(MAX_NEW_NAME_BYTES)
  expect(Buffer.byteLength(second)).toBeLessThan(MAX_NEW_NAME_BYTES)
})
