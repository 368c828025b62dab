// The fonts that the author has added to this computer: their record, and the CSS that declares and names them.

import { asList, asRecord, asText } from '../values'
import type { Face } from './catalogue'
import { firstFamily } from './fontList'
import { faceRule } from './fontSheet'

export const USER_FONT_SCHEME = 'book-font'

/** The kind decides what stands in for the font on a computer that lacks it. */
export const USER_FONT_KINDS = [
  { id: 'serif', label: 'Serif', fallback: 'Georgia, serif' },
  { id: 'sans', label: 'Sans serif', fallback: 'Helvetica, Arial, sans-serif' },
  { id: 'display', label: 'Display (titles)', fallback: 'Helvetica, Arial, sans-serif' },
  { id: 'handwriting', label: 'Handwriting', fallback: 'cursive' },
  { id: 'mono', label: 'Typewriter or code', fallback: "'Courier New', Courier, monospace" },
] as const

export type UserFontKind = (typeof USER_FONT_KINDS)[number]['id']

export interface UserFontFace extends Face {
  file: string
  /** Only of a variable face, whose `weight` is its lowest. */
  weightMax?: number
  format: 'truetype' | 'opentype'
}

export interface UserFont {
  family: string
  /** Names the family's folder. */
  slug: string
  kind: UserFontKind
  faces: UserFontFace[]
  licence: string
  added: string
}

export type AddFontResult = { ok: true; font: UserFont } | { ok: false; error: string }

export const MAX_SLUG = 60
export const FONT_SLUG = new RegExp(`^[a-z0-9-]{1,${MAX_SLUG}}$`)
export const FONT_FILE_NAME = /^[a-z0-9-]{1,120}\.(ttf|otf|txt)$/

/** Keys that it does not know are left in place. */
export function cleanUserFonts(stored: unknown): UserFont[] {
  return asList(stored).flatMap((entry) => {
    const font = asRecord(entry)
    if (typeof font.family !== 'string' || !FONT_SLUG.test(asText(font.slug)) || !Array.isArray(font.faces)) return []
    const faces = font.faces.filter((face) => FONT_FILE_NAME.test(asText(asRecord(face).file)))
    return { ...font, faces } as UserFont
  })
}

export function userFontKind(id: unknown) {
  return USER_FONT_KINDS.find((kind) => kind.id === id)
}

/** A family's name without what would end its quotes, split its font list or fail `cleanFont`. */
export function cssName(family: string): string {
  return family.replace(/[^\p{L}\p{N} ().+_-]/gu, '').trim()
}

/** The font list that a book stores. */
export function userFontValue({ family, kind }: UserFont): string {
  return `'${cssName(family)}', ${userFontKind(kind)?.fallback ?? 'serif'}`
}

function fontFace(family: string, face: UserFontFace, url: string): string {
  const weight = face.weightMax ? `${face.weight} ${face.weightMax}` : face.weight
  return faceRule(cssName(family), face.style, weight, `url(${url}) format('${face.format}')`)
}

export function userFontFaces(fonts: readonly UserFont[] = []): string {
  return fonts
    .flatMap(({ family, slug, faces }) =>
      faces.map((face) => fontFace(family, face, `${USER_FONT_SCHEME}://font/${slug}/${face.file}`)),
    )
    .join('\n')
}

const WEIGHTS = [100, 200, 300, 400, 500, 600, 700, 800, 900]

/** The upright weights of a font list's first family. Only an added font has others than regular and bold. */
export function fontWeightsOf(list: string, added: readonly UserFont[] = []): number[] {
  const font = added.find(({ family }) => cssName(family) === firstFamily(list))
  if (!font) return [400, 700]
  const rounded = (weight: number) => Math.round(weight / 100) * 100
  const offered = WEIGHTS.filter((step) =>
    font.faces.some(
      ({ style, weight, weightMax = weight }) =>
        style === 'normal' && rounded(weight) <= step && step <= rounded(weightMax),
    ),
  )
  return offered.length > 0 ? offered : [400]
}
