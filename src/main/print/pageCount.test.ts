/*
 * Checks which stored page counts are accepted, and that a new count reaches the disk as one JSON
 * line or, failing that, stays in memory.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { keepPageCount, lastPageCount } from './pageCount'

test.each([
  ['{"pages":214}', 214],
  ['{"pages":2', undefined],
  ['{"pages":0}', undefined],
  ['{"pages":"12"}', undefined],
  ['null', undefined],
])('the record %s tells %s', async (record, pages) => {
  expect(await lastPageCount(tempFolder({ '.kvlettrow/pages.json': record }))).toBe(pages)
})

test('a count is kept as one line, and remembered where it cannot be written', async () => {
  // In `locked` a file sits where the records folder belongs, so the write fails and its 30 can
  // come only from memory.
  const [book, locked] = [tempFolder(), tempFolder({ '.kvlettrow': 'a file' })]
  await Promise.all([keepPageCount(book, 12), keepPageCount(locked, 30)])
  expect(readFileSync(join(book, '.kvlettrow/pages.json'), 'utf8')).toMatch(/^{"pages":12,"at":"[\dT:.-]+Z"}\n$/)
  expect(await lastPageCount(locked)).toBe(30)
})
