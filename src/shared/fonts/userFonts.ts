import type { Face } from './catalogue'
import { faceRule } from './fontSheet'

export const USER_FONT_SCHEME = 'book-font'

export interface UserFontFace extends Face {
  file: string
  /** Only of a variable face, whose `weight` is its lowest. */
  weightMax?: number
  format: 'truetype' | 'opentype'
}

/** A family that the author has added to this computer. */
export interface UserFont {
  family: string
  slug: string
  kind: 'serif' | 'sans' | 'display' | 'handwriting' | 'mono'
  faces: UserFontFace[]
  licence: string
  added: string
}

/** A family's name as it may stand between single quotes. */
export function cssName(family: string): string {
  return family.replace(/['\\]/g, '')
}

export function fontFace(family: string, face: UserFontFace, url: string): string {
  const weight = face.weightMax ? `${face.weight} ${face.weightMax}` : face.weight
  return faceRule(cssName(family), face.style, weight, `url(${url}) format('${face.format}')`)
}

export function userFontFaces(fonts: readonly UserFont[]): string {
  return fonts
    .flatMap(({ family, slug, faces }) =>
      faces.map((face) => fontFace(family, face, `${USER_FONT_SCHEME}://font/${slug}/${face.file}`)),
    )
    .join('\n')
}
