/*
 * Checks that the font list stored for an added font leads back to that font, both for its weights
 * and for the search for missing fonts.
 */
import { expect, test } from 'vitest'
import { cleanFont } from '../bookStyle/styleValues'
import { missingFonts } from './missingFonts'
import { fontWeightsOf, type UserFont, type UserFontFace, userFontValue } from './userFonts'

const font = (family: string, ...faces: Partial<UserFontFace>[]) =>
  ({ family, kind: 'mono', faces: faces.map((face) => ({ style: 'normal', ...face })) }) as UserFont

// Ends of a range are rounded to hundreds: 250 becomes 300, and 1 becomes 0, which lets 100 in.
// Italic faces do not count, and a font without upright ones offers 400 alone.
test.each<[Partial<UserFontFace>[], number[]]>([
  [[{ weight: 250, weightMax: 800 }], [300, 400, 500, 600, 700, 800]],
  [[{ weight: 1, weightMax: 1000 }], [100, 200, 300, 400, 500, 600, 700, 800, 900]],
  [
    [{ weight: 900 }, { weight: 300 }, { weight: 500, style: 'italic' }],
    [300, 900],
  ],
  [[{ weight: 700, style: 'italic' }], [400]],
])('the faces %j offer the weights %j', (faces, weights) => {
  const added = font('Bob’s', ...faces)
  expect(fontWeightsOf(userFontValue(added), [added])).toEqual(weights)
  expect(fontWeightsOf('Georgia, serif', [added])).toEqual([400, 700])
})

test.each(['Salt & Pepper!', 'One, "Two"', "a';}</style>", '明朝 (Old)'])('a book can be set in %s', (family) => {
  const added = font(family)
  const value = userFontValue(added)
  // The list must pass the cleaner unchanged, or the stored name would no longer match the added
  // font.
  expect(cleanFont(value)).toBe(value)
  expect(missingFonts(`font-family: ${value}`)).toHaveLength(1)
  expect(missingFonts(`font-family: ${value}`, [added])).toEqual([])
})
