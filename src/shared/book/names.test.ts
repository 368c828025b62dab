/*
 * Checks how names are made fit for the disk, shown, sorted and recognised as parts, front matter
 * or sync copies.
 */
import { expect, test } from 'vitest'
import { isFrontFolder, looksLikePart, partTitle } from './folderNames'
import { displayName, inNameOrder, isConflictedCopy, nameForDisk } from './names'

// The wave takes two code units, so the cut at 120 halves it and the lone half is dropped. In the
// last row the cut leaves a space at the end, which is trimmed.
test.each([
  [' ./..Chapter: One?', 'Chapter One'],
  ['...', ''],
  ['. . .', ''],
  ['a\ud800b🌊', 'ab🌊'],
  ['Con', 'Con_'],
  ['Consul', 'Consul'],
  ['x'.repeat(200), 'x'.repeat(120)],
  [`${'x'.repeat(119)}🌊`, 'x'.repeat(119)],
  [`${'x'.repeat(119)} y`, 'x'.repeat(119)],
])('%s is made fit for the disk', (name, fit) => {
  expect(nameForDisk(name)).toBe(fit)
})

test('a page is shown without its extension and underscores', () => {
  expect(['03_The_Sea.MD', 'Notes.md.md'].map(displayName)).toEqual(['03 The Sea', 'Notes.md'])
})

test('digits sort as numbers, the rest as written', () => {
  // “02 b” and “2 b” are equal once their digits are padded, so the names as written decide, and
  // “0” comes before “2”.
  const sorted = ['02 b.md', '2 b.md', '10 a.md', 'Chapter 2.md', 'Chapter 10.md', 'Z.md', 'a.md']
  expect(inNameOrder(sorted.toReversed())).toEqual(sorted)
})

// A leading number has at most three digits, so “1984” is no part. “02” keeps its digits as a
// title because nothing else would be left.
test.each([
  ['01_The_Summer', true, 'The Summer', false],
  ['02', true, '02', false],
  ['00_Front_Matter', true, 'Front Matter', true],
  ['Part-IV Home', true, 'Part-IV Home', false],
  ['1984', false, '1984', false],
  ['Particles', false, 'Particles', false],
])('the folder name %s', (name, isPart, title, isFront) => {
  expect([looksLikePart(name), partTitle(name), isFrontFolder(name)]).toEqual([isPart, title, isFront])
})

// What follows the other page's name must open with “ (” or a dot, underscore or hyphen, so “ and
// Conflict” fails. “Flood” fails because no page of that name is in the list.
test.each([
  ['Ebb (Ann’s conflicted copy 2025-03-04).md', true],
  ['Ebb.sync-conflict-20250304-101112-ABCDEFG.md', true],
  ['Ebb (In Konflikt stehende Kopie von Ann).md', true],
  ['Ebb and Conflict.md', false],
  ['Flood (conflicted copy).md', false],
])('%s is a sync service’s copy of Ebb: %s', (name, isCopy) => {
  // The list includes the name itself, which must not count as its own original: only “.md”
  // remains after its stem.
  expect(isConflictedCopy(name, ['Ebb.md', name])).toBe(isCopy)
})
