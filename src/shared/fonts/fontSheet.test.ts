/*
 * Checks the generated font-face rules, for bundled fonts by reading them back out of the whole
 * sheet and for an added font directly.
 */
import { expect, test } from 'vitest'
import { fontFile, fontSheet } from './fontSheet'
import { userFontFaces } from './userFonts'

/**
 * Georgia's rules have a `local()` source first, so this pattern passes them by and the count
 * below leaves them out.
 */
const rules = fontSheet().matchAll(/@font-face\{[^}]*src:url\(\.\/([^)]+)\)[^}]*\}/g)
const faces = new Map(Array.from(rules, ([rule, file = '']) => [file, rule]))

test('every face is in the sheet, in the order of the catalogue', () => {
  expect(faces.size).toBe(369)
  // The subsets change faster than the weights, since fontFiles goes through all subsets of one
  // face before the next face.
  expect([...faces.keys()].filter((file) => file.startsWith('heebo')).slice(0, 4)).toEqual([
    'heebo-hebrew-400-normal.woff2',
    'heebo-latin-400-normal.woff2',
    'heebo-latin-ext-400-normal.woff2',
    'heebo-hebrew-700-normal.woff2',
  ])
  expect(faces.has(fontFile('heebo', 'hebrew', 400, 'italic'))).toBe(false)
})

test('a face names its file and its letters', () => {
  const file = fontFile('heebo', 'hebrew', 700, 'normal')
  expect(faces.get(file)).toBe(
    "@font-face{font-family:'Heebo';font-style:normal;font-weight:700;font-display:block;" +
      "src:url(./heebo-hebrew-700-normal.woff2) format('woff2');" +
      'unicode-range:U+0307-0308,U+0590-05FF,U+200C-2010,U+20AA,U+25CC,U+FB1D-FB4F}',
  )
})

// With a weightMax of 900 the weight is written as the pair `100 900`. cssName drops the
// apostrophe, so Bob's becomes Bobs and the quoted name stays closed.
test('an added variable font declares its range of weights under a name that cannot end its string', () => {
  const face = {
    file: 'bob-100-900-normal.ttf',
    style: 'normal',
    weight: 100,
    weightMax: 900,
    format: 'truetype',
  } as const
  expect(userFontFaces([{ family: "Bob's", slug: 'bob', kind: 'serif', faces: [face], licence: '', added: '' }])).toBe(
    "@font-face{font-family:'Bobs';font-style:normal;font-weight:100 900;font-display:block;" +
      "src:url(book-font://font/bob/bob-100-900-normal.ttf) format('truetype')}",
  )
})
