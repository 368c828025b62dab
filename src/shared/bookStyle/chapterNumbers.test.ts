import { expect, test } from 'vitest'
import { type BookStyle, DEFAULT_BOOK_STYLE } from './bookStyle'
import { chapterHeadLabel, chapterNumberMap, shownNames } from './chapterNumbers'

const words = { chapterNumbers: 'number', chapterNumberWords: true, chapterNumberLabel: false } as const

test.each<[number, Partial<BookStyle>, string]>([
  [12, { chapterNumberPlace: 'inline' }, ''],
  [12, { chapterNumbers: 'number' }, 'Chapter 12'],
  [12, { chapterNumbers: 'number', chapterNumberPlace: 'inline' }, 'Chapter 12:'],
  [49, { ...words, chapterNumbers: 'roman', chapterNumberPlace: 'inline' }, 'XLIX.'],
  [400, { chapterNumbers: 'roman' }, 'Chapter CCCXCIX'],
  [20, words, 'Twenty'],
  [100, words, 'One Hundred'],
  [112, words, 'One Hundred and Twelve'],
  [342, words, 'Three Hundred and Forty-Two'],
  [1000, words, '1000'],
])('chapter %i under %j is headed “%s”', (n, style, label) => {
  expect(chapterHeadLabel(n, { ...DEFAULT_BOOK_STYLE, ...style })).toBe(label)
})

test('only chapters that are in the book and take a number are counted', () => {
  const numbers = chapterNumberMap([
    { file: 'prologue', kind: 'prologue' },
    { file: 'a', kind: 'chapter' },
    { file: 'cut', kind: 'chapter', leftOut: true },
    { file: 'interlude', kind: 'chapter', unnumbered: true },
    { file: 'b', kind: 'chapter' },
  ])
  expect(Object.fromEntries(numbers)).toEqual({ a: 1, b: 2 })
})

test('a number that is typed into a name gives way to the number that is printed', () => {
  const names = ['Chapter 2', 'The Storm', '07', 'Chapter Sixteen The Sea', '09 Ebb', '3 Wishes']
  const chapters = names.map((name) => ({ file: name, name, kind: 'chapter' as const }))
  const called = (chapterNumbers: BookStyle['chapterNumbers']) =>
    chapters.map(shownNames({ chapters, style: { ...DEFAULT_BOOK_STYLE, chapterNumbers } }))
  expect(called('number')).toEqual(['Chapter 1', 'The Storm', 'Chapter 3', 'Chapter 4: The Sea', '09 Ebb', '3 Wishes'])
  expect(called('none')).toEqual(names)
})
