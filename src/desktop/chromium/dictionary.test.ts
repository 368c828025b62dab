import { expect, test } from 'vitest'
import { englishDictionary } from './dictionary'

const dictionary = englishDictionary()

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
  expect(['café', 'naïve', 'cafe\u0301’s', 'caffé'].map(dictionary.isRight)).toEqual([true, true, true, false])
})
