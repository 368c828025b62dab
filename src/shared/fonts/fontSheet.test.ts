import { expect, test } from 'vitest'
import { embeddedFace, fontFile, fontSheet, sheetFaces } from './fontSheet'
import { userFontFaces } from './userFonts'

const faces = sheetFaces(fontSheet())

test('every face is read back out of the sheet, in the order of the catalogue', () => {
  expect(faces.size).toBe(258)
  expect([...faces.keys()].filter((file) => file.startsWith('heebo')).slice(0, 4)).toEqual([
    'heebo-hebrew-400-normal.woff2',
    'heebo-latin-400-normal.woff2',
    'heebo-latin-ext-400-normal.woff2',
    'heebo-hebrew-700-normal.woff2',
  ])
  expect(faces.has(fontFile('heebo', 'hebrew', 400, 'italic'))).toBe(false)
})

test('an embedded face carries its file', () => {
  const file = fontFile('heebo', 'hebrew', 700, 'normal')
  expect(embeddedFace(faces.get(file)!, file, 'AAAA')).toBe(
    "@font-face{font-family:'Heebo';font-style:normal;font-weight:700;font-display:block;" +
      "src:url(data:font/woff2;base64,AAAA) format('woff2');" +
      'unicode-range:U+0307-0308,U+0590-05FF,U+200C-2010,U+20AA,U+25CC,U+FB1D-FB4F}',
  )
})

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
