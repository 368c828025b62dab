/*
 * Checks which list fontWithLetters gives for wanted letters: the same one back, or a bundled font
 * of its kind that has them.
 */
import { expect, test } from 'vitest'
import type { FontSubset } from './catalogue'
import { fontWithLetters } from './fontGroups'
import { fontValue } from './fontList'

const LORA = fontValue('Lora')

// My Own Hebrew keeps its place because a first family that matches no option counts as added.
test.each<[list: string, letters: FontSubset[], takes: string]>([
  [LORA, [], LORA],
  [LORA, ['vietnamese'], LORA],
  [LORA, ['hebrew'], fontValue('Frank Ruhl Libre')],
  [fontValue('Inter'), ['hebrew'], fontValue('Noto Sans Hebrew')],
  [fontValue('Heebo'), ['hebrew'], fontValue('Heebo')],
  ['', ['cyrillic'], fontValue('EB Garamond')],
  ['Arial, Helvetica, sans-serif', ['greek'], fontValue('Source Sans 3')],
  ["'My Own Hebrew', Georgia, serif", ['hebrew'], "'My Own Hebrew', Georgia, serif"],
])('%j with %j is %j', (list, letters, takes) => {
  expect(fontWithLetters(list, letters)).toBe(takes)
})
