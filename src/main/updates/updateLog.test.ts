/*
 * Checks the limits on an entry and on the whole file, and that a failing write stays silent.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { tempFolder } from '../../../test/support/tempFolder'
import { LOG_MAX, updateLog } from './updateLog'

test('keeps an entry to one short line, and a full log to its newer half', () => {
  // Exactly `LOG_MAX` bytes, so the next entry tips it over.
  const folder = tempFolder({ 'updates.log': `${'o'.repeat(LOG_MAX - 1)}\n` })
  updateLog(folder).error(new Error(`two\nlines${'!'.repeat(3000)}`))
  const text = readFileSync(join(folder, 'updates.log'), 'utf8')
  expect(text).toHaveLength(LOG_MAX / 2)
  // `two lines` takes 9 of the 2000 characters, which leaves 1991.
  expect(text.split('\n').at(-2)).toMatch(/^[\d-]+T[\d:.]+Z error two lines!{1991}$/)
})

test('never fails its caller', () => {
  expect(() => updateLog(join(tempFolder(), 'gone')).info('lost')).not.toThrow()
})
