// The stylesheet that declares the bundled fonts. The build writes it; the cover renderer reads faces back out of it.

import { BUNDLED_FONTS, type BundledFont, type Face, type FontSubset, GEORGIA_STAND_IN, SIGNS } from './catalogue'

export const FONT_SHEET = 'fonts.css'

const UNICODE_RANGES: Record<FontSubset, string> = {
  latin:
    'U+0000-00FF,U+0131,U+0152-0153,U+02BB-02BC,U+02C6,U+02DA,U+02DC,U+0304,U+0308,U+0329,U+2000-206F,U+20AC,U+2122,U+2191,U+2193,U+2212,U+2215,U+FEFF,U+FFFD',
  'latin-ext':
    'U+0100-02BA,U+02BD-02C5,U+02C7-02CC,U+02CE-02D7,U+02DD-02FF,U+0304,U+0308,U+0329,U+1D00-1DBF,U+1E00-1E9F,U+1EF2-1EFF,U+2020,U+20A0-20AB,U+20AD-20C0,U+2113,U+2C60-2C7F,U+A720-A7FF',
  vietnamese:
    'U+0102-0103,U+0110-0111,U+0128-0129,U+0168-0169,U+01A0-01A1,U+01AF-01B0,U+0300-0301,U+0303-0304,U+0308-0309,U+0323,U+0329,U+1EA0-1EF9,U+20AB',
  greek: 'U+0370-0377,U+037A-037F,U+0384-038A,U+038C,U+038E-03A1,U+03A3-03FF',
  'greek-ext': 'U+1F00-1FFF',
  cyrillic: 'U+0301,U+0400-045F,U+0490-0491,U+04B0-04B1,U+2116',
  hebrew: 'U+0307-0308,U+0590-05FF,U+200C-2010,U+20AA,U+25CC,U+FB1D-FB4F',
}

export function fontFile(slug: string, subset: FontSubset, weight: number, style: Face['style']): string {
  return `${slug}-${subset}-${weight}-${style}.woff2`
}

/** Every font whose files come with the application. */
export const SHIPPED_FONTS = [...BUNDLED_FONTS, GEORGIA_STAND_IN, SIGNS]

export function fontFiles(font: BundledFont): (Face & { file: string; source: string })[] {
  return font.faces.flatMap((face) =>
    font.subsets.map((subset) => {
      const file = fontFile(font.slug, subset, face.weight, face.style)
      return { ...face, file, source: `url(./${file}) format('woff2');unicode-range:${UNICODE_RANGES[subset]}` }
    }),
  )
}

/** An installed Georgia comes first. Its rules without a range keep its Greek and Cyrillic, which ours would hide. */
function georgiaRules(): string[] {
  const rule = ({ style, weight }: Face, orElse = '') => {
    const name = `Georgia${weight === 700 ? ' Bold' : ''}${style === 'italic' ? ' Italic' : ''}`
    return faceRule('Georgia', style, weight, `local('${name}')${orElse}`)
  }
  return [
    ...GEORGIA_STAND_IN.faces.map((face) => rule(face)),
    ...fontFiles(GEORGIA_STAND_IN).map((face) => rule(face, `,${face.source}`)),
  ]
}

/** The file's letters stay unused, as every other font has better ones. One weight serves all. */
function signsRules(): string[] {
  return fontFiles(SIGNS).map(({ file, style }) =>
    faceRule(SIGNS.family, style, '400 700', `url(./${file}) format('woff2');unicode-range:U+2010-2BFF`),
  )
}

export function faceRule(family: string, style: Face['style'], weight: number | string, source: string): string {
  return `@font-face{font-family:'${family}';font-style:${style};font-weight:${weight};font-display:block;src:${source}}`
}

export function fontSheet(): string {
  const rules = BUNDLED_FONTS.flatMap((font) =>
    fontFiles(font).map(({ style, weight, source }) => faceRule(font.family, style, weight, source)),
  )
  return [
    '/* Made from the catalogue of fonts by the build. Do not edit. */',
    ...rules,
    ...georgiaRules(),
    ...signsRules(),
    '',
  ].join('\n')
}
