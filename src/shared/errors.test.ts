/*
 * Checks the text shown for failures: a known file system code puts a plain sentence first, other
 * failures keep their own words.
 */
import { expect, test } from 'vitest'
import { errorText } from './errors'

const failure = (code: string, message: string) => Object.assign(new Error(message), { code })

test.each([
  [failure('ENOSPC', 'ENOSPC: no space left, write'), 'The disk is full. (ENOSPC: no space left, write)'],
  [failure('EXDEV', 'EXDEV: cross-device link'), 'EXDEV: cross-device link'],
  [new Error('No book is open.'), 'No book is open.'],
  ['thrown words', 'thrown words'],
])('%s is told as “%s”, also on the other side of the bridge', (raised, told) => {
  expect(errorText(raised)).toBe(told)
  // The new Error carries the message but no code, so the ENOSPC sentence is not put in front
  // twice.
  expect(errorText(new Error(errorText(raised)))).toBe(told)
})
