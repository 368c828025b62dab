/*
 * Runs `englishDictionary` on real word lists: common slips are marked wrong and mended first,
 * accents are tolerated, and the locale decides the spelling.
 */
import { expect, test } from 'vitest'
import { englishDictionary } from './dictionary'

const dictionary = englishDictionary('en-US')

test.each([
  ['teh', 'the'],
  ['Hte', 'The'],
  ['adn', 'and'],
  ['waht', 'what'],
  ['dont', "don't"],
  ['harbr', 'harbor'],
])('the first suggestion for %s is %s', (typed, meant) => {
  expect([dictionary.isRight(typed), dictionary.suggest(typed)[0]]).toEqual([false, meant])
})

test('accents do not make a word wrong, nor a wrong one right', () => {
  // The third word has a combining accent and a curly possessive; without both it is the listed
  // "cafe".
  expect(['café', 'naïve', 'cafe\u0301’s', 'caffé'].map(dictionary.isRight)).toEqual([true, true, true, false])
})

test.each([
  ['en-US', 'color'],
  ['de-DE', 'color'],
  ['en-GB', 'colour'],
])('on a computer set to %s, %s is right', (locale, right) => {
  expect(['color', 'colour'].filter(englishDictionary(locale).isRight)).toEqual([right])
})
