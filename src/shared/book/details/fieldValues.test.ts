import { expect, test } from 'vitest'
import { ALL_RIGHTS_NOTICE, PUBLIC_DOMAIN_NOTICE } from './copyright'
import { type BookMeta, EMPTY_META } from './details'
import { fieldValues } from './fieldValues'

const valuesOf = (meta: Partial<BookMeta>) => fieldValues({ ...EMPTY_META, ...meta })

// The rows cover blank and padded details, and for the public domain the choice between publisher,
// author and neither.
test.each([
  [{}, /^Copyright ©$/],
  [{ year: ' 2025 ', author: ' A. Name ', publisher: 'Press' }, /^Copyright © 2025 A\. Name$/],
  [{ publicDomain: true }, /new material, is the publisher’s\.$/],
  [{ publicDomain: true, year: '2025' }, /new material, © 2025\.$/],
  [{ publicDomain: true, author: 'A. Name', publisher: ' ' }, /, © A\. Name\.$/],
  [{ publicDomain: true, year: '2025', author: 'A. Name', publisher: 'Press' }, /, © 2025 Press\.$/],
])('the copyright of %j', (meta, line) => {
  const { copyright, rights } = valuesOf(meta)
  expect(copyright).toMatch(line)
  // Looking for the key is enough, since each row that has publicDomain sets it to true.
  expect(rights).toBe('publicDomain' in meta ? PUBLIC_DOMAIN_NOTICE : ALL_RIGHTS_NOTICE)
})

// The book's language decides the wording: es-MX gets Spanish, and sv gets the English lines. Tags
// match in any case, as 'JA' shows. With 'ru' or no original language, the line names no language.
test.each([
  ['es-MX', 'en', 'Traducción del inglés de T. Name', 'Título original: Tides'],
  ['es', undefined, 'Traducción de T. Name', 'Título original: Tides'],
  ['de', 'JA', 'Aus dem Japanischen von T. Name', 'Originaltitel: Tides'],
  ['ja', 'fr', 'フランス語からの翻訳：T. Name', '原題：Tides'],
  ['en', 'ru', 'Translated by T. Name', 'Original title: Tides'],
  ['sv', 'fr', 'Translated from the French by T. Name', 'Original title: Tides'],
])('a translation into %s from %s', (language, originalLanguage, translation, original) => {
  const meta = { language, originalLanguage, translator: ' T. Name ', originalTitle: 'Tides ' }
  expect(valuesOf(meta)).toMatchObject({ translation, original })
})

// A blank translator counts as none, even when an original language is set.
test('a book that is no translation has neither line', () => {
  expect(valuesOf({ translator: ' ', originalLanguage: 'fr' })).toMatchObject({ translation: '', original: '' })
})

test('in a book that reads right to left, the English notice keeps its full stop at its end', () => {
  // The invisible left-to-right mark must follow the full stop to hold it in place.
  expect(valuesOf({ language: 'he' }).rights).toBe(`${ALL_RIGHTS_NOTICE}\u200e`)
})
