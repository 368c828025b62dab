import { expect, test } from 'vitest'
import { cleanTranslationLink } from './link'

const of = { id: '', title: 'Tides', language: 'en', folder: '/books/Tides' }
const link = { version: 1, of, language: 'pt-BR', madeAt: 5, pages: { 'A/1.md': 'A/1.md' } }

test.each(['/books/Tides', 'C:\\Books\\Tides', '\\\\server\\Tides'])(
  'a sound link to %s comes through whole',
  (folder) => {
    const whole = {
      ...link,
      of: { ...of, folder },
      checked: { 'A/1.md': { by: 'Vi', at: 6 } },
      apart: { 'A/1.md': [0, 7] },
      seal: 'ab'.repeat(32),
    }
    expect(JSON.stringify(cleanTranslationLink(whole))).toBe(JSON.stringify(whole))
  },
)

test.each([
  { version: 2 },
  { of: null },
  { of: { ...of, folder: 'Tides' } },
  { of: { ...of, language: '' } },
  { language: 'español' },
])('with %j there is no link', (change) => expect(cleanTranslationLink({ ...link, ...change })).toBeUndefined())

test('unsound entries go and the others stay', () => {
  const stored = {
    ...link,
    pages: { ...link.pages, 'a.md': '../x.md', '/b.md': 'b.md', 'c\\d.md': 'c.md', 'e//f.md': 'e.md' },
    checked: { 'A/1.md': { by: ' ', at: 6 } },
    apart: { 'A/1.md': [-1, 1.5, 100_000] },
    seal: 'AB'.repeat(32),
  }
  expect(cleanTranslationLink(stored)).toStrictEqual(link)
})
