/*
 * Checks `compareVersions` against a sorted list, then with malformed text on either side.
 */
import { expect, test } from 'vitest'
import { compareVersions } from './versions'

test('versions stand in the order of their numbers, and a pre-release before its release', () => {
  const rising = [
    '0.9.12',
    '0.10.0',
    '1.0.0-7',
    '1.0.0-alpha',
    '1.0.0-alpha.1',
    '1.0.0-alpha.beta',
    '1.0.0-rc.9',
    '1.0.0-rc.10',
    '1.0.0',
    '1.0.1',
  ]
  // Pairs run both ways and against themselves: '0.9.12' before '0.10.0' gives sign(0 - 1) = -1.
  for (const [i, a] of rising.entries())
    for (const [j, b] of rising.entries()) expect(compareVersions(a, b), `${a} against ${b}`).toBe(Math.sign(i - j))
})

// '12345.0.0' fails because the first number may have four digits at most.
test.each(['1.0', 'v1.0.0', '1.0.0+5', '1.0.0-', '12345.0.0', ' 1.0.0'])('%j is no version', (text) => {
  expect(compareVersions(text, '1.0.0')).toBeNull()
  expect(compareVersions('1.0.0', text)).toBeNull()
})
