/*
 * Joins pairs of accent and letter, among them a space and a letter that has no accented form.
 */
import { expect, test } from 'vitest'
import { withAccent } from './partedAccents'

test('an accent and a letter make what the keyboard makes of them', () => {
  const keys = ['´e', '`a', '^o', '~n', '¨U', 'ˇs', '¸c', '´ ', '¨ ', '^ ', '´x']
  expect(keys.map(([accent, letter]) => withAccent(accent!, letter!)).join('')).toBe('éàôñÜšç\'"^´x')
})
