// The built-in starting designs.

import { DEFAULT_PRINT_TARGET } from '../print/targets'
import { clearOfBarcode } from './barcode'
import {
  type CoverDesign,
  type CoverLayer,
  type ImageLayer,
  type Panel,
  SANS,
  SERIF,
  type TextLayer,
  type TextSource,
} from './design'
import { trimOf } from './geometry'
import { borderLayer, fadeLayer, imageLayer, lineLayer, textLayer } from './layers'
import type { CoverPicture } from './photos'
import { DEFAULT_SCHEME, type Palette, schemeFor } from './schemes'
import { spineTextSize, spineWordsFit } from './textSizes'
import { TEMPLATE_HINTS } from './words'

/**
 * `as const` keeps the ids as literal types. `CoverTheme` is drawn from them, and `LAYERS` must
 * then have a function for each, so a new theme fails to compile until it has its table.
 */
export const COVER_THEMES = [
  {
    id: 'top',
    label: 'Title at the top',
    note: 'The title large at the top over a rule and the subtitle, room for a picture in the middle, the author low. Quiet and classic.',
  },
  {
    id: 'low',
    label: 'Title low, over the photo',
    note: 'Your photo fills the front and fades into color; the title, subtitle and author sit low on it. The house look.',
  },
  {
    id: 'framed',
    label: 'Framed, title at the top',
    note: 'A fine border round front and back; the author over a bold title, room for an emblem, a big accent word and the edition lines low.',
  },
] as const

export type CoverTheme = (typeof COVER_THEMES)[number]['id']

/**
 * Takes any value, so an id of unknown origin can be checked before it is used to look up a theme.
 */
export function isCoverTheme(id: unknown): id is CoverTheme {
  return COVER_THEMES.some((theme) => theme.id === id)
}

/**
 * The ornament is added here and not among the hints, because words that match a hint are not
 * printed and the ornament is.
 */
const THEME_WORDS = { ...TEMPLATE_HINTS, ornament: '— ◆ —' }

export interface CoverFonts {
  display: string
  body: string
}

/** A cover starts in the fonts of the book's inside. */
export function coverFontsOf(style: { headingFont?: string }, pageSetup: { fontFamily?: string }): CoverFonts {
  // Blank names count as missing. With only a body font set, both faces use it; with neither, both
  // are `SERIF`.
  const body = pageSetup.fontFamily?.trim() || SERIF
  return { display: style.headingFont?.trim() || body, body }
}

/**
 * Goes by the name alone, in any case and anywhere in it: `Open Sans` matches. A sans face not
 * listed here counts as a serif, and the small lines then use `SANS`.
 */
function isSans(font: string): boolean {
  return /sans|poppins|montserrat|oswald|archivo|inter|mulish|josefin|helvetica|arial/i.test(font)
}

/** The face of a theme's small lines. */
function smallFontOf({ display }: CoverFonts): string {
  return isSans(display) ? display : SANS
}

/**
 * `size` names the trim. Without a picture the theme is built with no photo layer, and without a
 * scheme it takes the default.
 */
export interface ThemeStart {
  theme: CoverTheme
  scheme?: string
  fonts: CoverFonts
  pages: number
  size: string
  picture?: CoverPicture | null
}

/** The tables give type sizes for a trim of this width, in inches. */
const TABLE_WIDTH = 5
/** In points, the least that KDP prints. Only a low, wide trim would have smaller. */
const SMALLEST_TYPE = 7

/** No words of Book Details are copied: the boxes follow them. */
export function themeDesign(start: ThemeStart): CoverDesign {
  const { theme, scheme = DEFAULT_SCHEME, pages, size } = start
  const palette = schemeFor(scheme)
  // `flat` is needed because `picture` gives a list of one layer or none, nested among the single
  // ones.
  const layers = LAYERS[theme](kitFor(start, palette)).flat()
  const design: CoverDesign = {
    version: 1,
    background: palette.background,
    paper: 'cream',
    pages,
    target: DEFAULT_PRINT_TARGET,
    template: theme,
    scheme,
    layers,
  }
  // Comes last because it works on the finished design, its target and layers included, and on the
  // trim.
  return { ...design, layers: clearOfBarcode(design, size) }
}

/**
 * Shares of the panel, not inches: 0.5 is half its width or height. The same table therefore
 * serves every trim.
 */
type Place = [x: number, y: number, w: number]
type Words = TextSource | keyof typeof THEME_WORDS
type Kit = ReturnType<typeof kitFor>

/**
 * Tested before the sources of Book Details, so a theme word must not share its name with a
 * `TextSource`, or that source could no longer be placed.
 */
function isThemeWord(words: Words): words is keyof typeof THEME_WORDS {
  return words in THEME_WORDS
}

/** What the tables are written with: layers in this start's fonts, colours and sizes. */
function kitFor({ fonts, pages, size: trim, picture }: ThemeStart, palette: Palette) {
  const faces = { ...fonts, small: smallFontOf(fonts) }
  // White paper makes the thinner spine, so the words fit whichever is chosen later.
  const spineRoom = spineTextSize(pages, 'white')
  // The lines lie at shares of the height, so type that only went by a square trim's width would run into them.
  const { width, height } = trimOf(trim)
  // A 6 x 9 trim gives 6 by both rules. An 8 x 8 one gives 5.33, from its height.
  const typeWidth = Math.min(width, (height * 2) / 3)
  // Takes the panel first and returns the function that the tables call for each box on it.
  const textOn =
    (panel: Panel) =>
    (
      words: Words,
      [x, y, w]: Place,
      points: number,
      face: keyof typeof faces,
      role: keyof Palette,
      also?: Partial<TextLayer>,
    ) => {
      // Doubling before rounding and halving after gives steps of half a point. At a width of 6,
      // 7.5 points become 9; at 4, 7 points come to 5.5 and are raised to 7.
      const size = Math.max(SMALLEST_TYPE, Math.round((2 * points * typeWidth) / TABLE_WIDTH) / 2)
      // `also` is spread last, so a table entry can override anything before it.
      const box = { x, y, w, size, font: faces[face], color: palette[role], ...also }
      // A theme's own word is put into a custom box as typed text. Other boxes get no text here,
      // so they show Book Details.
      const layer = isThemeWord(words)
        ? textLayer('custom', panel, { ...box, text: THEME_WORDS[words] })
        : textLayer(words, panel, box)
      if (panel !== 'spine') return layer
      // Replaces the scaled size with one the spine can hold. When even the smallest words do not
      // fit, the box stays in the list but hidden, and `spineRoom` still gives it a valid size.
      return { ...layer, size: Math.min(size, spineRoom), ...(!spineWordsFit(pages, 'white') && { hidden }) }
    }
  return {
    front: textOn('front'),
    back: textOn('back'),
    spine: textOn('spine'),
    // The weight is used as the table gives it; unlike type, it does not grow with the trim.
    line: (panel: 'front' | 'back', [x, y, w]: Place, weight: number, role: keyof Palette) =>
      lineLayer(panel, palette[role], { x, y, w, weight }),
    border: (panel: 'front' | 'back') => borderLayer(panel, palette.accent, { inset: 0.3 }),
    // An empty list stands for no photo, so the tables can ask for one without checking.
    picture: (box: Partial<ImageLayer>) => (picture ? [imageLayer(picture.file, picture.ratio, 'front', box)] : []),
  }
}

type Layers = (CoverLayer | CoverLayer[])[]

/**
 * The functions below are hoisted, so they can be named here already. The constants after this
 * line are not, but they are read only when a theme is built, after the module has loaded.
 */
const LAYERS: Record<CoverTheme, (kit: Kit) => Layers> = { top: titleAtTop, low: titleLow, framed }

/**
 * These let the tables write `caps` or `fit` as shorthand. `fit` and `hidden` need `as const` to
 * keep the literal type `true`, which would otherwise widen to boolean.
 */
const caps = true
const bold = true
const italic = true
const fit = true as const
const hidden = true as const

/**
 * The front's layers run from top to bottom, which the test of the themes' spacing relies on.
 * Genre and publisher on the back end at mid-width, 0.11 + 0.39 = 0.5, leaving the other half
 * beside them free. On the spine the title ends at 0.07 + 0.6 = 0.67, before the author starts at
 * 0.7.
 */
function titleAtTop({ front, back, spine, line, picture }: Kit): Layers {
  return [
    front('title', [0.06, 0.05, 0.88], 38, 'display', 'ink', { h: 0.122, caps, spacing: 1.1, fit }),
    line('front', [0.3, 0.185, 0.4], 1.2, 'ink'),
    front('subtitle', [0.2, 0.2, 0.6], 10.5, 'display', 'accent', { h: 0.05, caps, spacing: 1.3, fit }),
    picture({ x: 0.14, y: 0.27, w: 0.72, h: 0.5 }),
    front('author', [0.1, 0.87, 0.8], 11.5, 'display', 'ink', { caps, spacing: 1.3, fit }),
    line('front', [0.35, 0.912, 0.3], 0.8, 'ink'),
    front('publisher', [0.08, 0.93, 0.84], 7.5, 'display', 'accent', { caps, spacing: 1.3 }),
    back('hook', [0.11, 0.07, 0.78], 10, 'display', 'ink', { italic, spacing: 1.32 }),
    line('back', [0.35, 0.16, 0.3], 0.8, 'ink'),
    back('description', [0.11, 0.18, 0.78], 9.5, 'body', 'text', { align: 'justify', spacing: 1.38 }),
    back('backLine', [0.11, 0.74, 0.78], 11.5, 'display', 'accent', { align: 'left', italic, spacing: 1.4 }),
    line('back', [0.11, 0.853, 0.3], 0.8, 'ink'),
    back('genre', [0.11, 0.87, 0.39], 7.5, 'display', 'accent', { align: 'left', caps, spacing: 1.3 }),
    back('publisher', [0.11, 0.9, 0.39], 8.5, 'display', 'ink', { align: 'left' }),
    spine('title', [0, 0.07, 0.6], 11, 'display', 'ink', { caps, spacing: 1.25, fit }),
    spine('author', [0, 0.7, 0.26], 9.5, 'display', 'accent', { caps, fit }),
  ]
}

/**
 * The title's box ends at 0.185 + 0.2 = 0.385, just above the picture at 0.4, so making either
 * taller needs the other moved. Year, biography and its heading come from Book Details and print
 * nothing when those are empty.
 */
function framed({ front, back, spine, line, border, picture }: Kit): Layers {
  return [
    border('front'),
    border('back'),
    front('author', [0.1, 0.11, 0.8], 17, 'small', 'ink', { caps, fit }),
    line('front', [0.35, 0.165, 0.3], 1, 'accent'),
    front('title', [0.1, 0.185, 0.8], 51, 'display', 'ink', { h: 0.2, bold, caps, spacing: 0.94, fit }),
    picture({ x: 0.3, y: 0.4, w: 0.4, h: 0.3 }),
    front('year', [0.1, 0.772, 0.8], 28, 'display', 'accent', { bold, spacing: 1, fit }),
    front('tagline', [0.08, 0.83, 0.84], 12, 'small', 'ink', { caps }),
    front('edition', [0.06, 0.87, 0.88], 10.5, 'small', 'ink', { caps }),
    line('front', [0.38, 0.905, 0.24], 0.8, 'accent'),
    front('publisher', [0.1, 0.92, 0.8], 10.5, 'small', 'accent', { caps }),
    back('hook', [0.08, 0.08, 0.84], 14.5, 'display', 'accent', { italic, spacing: 1.25 }),
    back('ornament', [0.42, 0.12, 0.16], 9, 'small', 'accent', { spacing: 1.3 }),
    back('description', [0.1, 0.14, 0.8], 9, 'body', 'text', { align: 'left', spacing: 1.42 }),
    back('bioHeading', [0.1, 0.62, 0.8], 8, 'small', 'accent', { align: 'left', bold, caps }),
    back('bio', [0.1, 0.64, 0.8], 8.5, 'body', 'text', { align: 'left', spacing: 1.4 }),
    back('backLine', [0.1, 0.79, 0.8], 10.5, 'display', 'accent', { align: 'left', italic, spacing: 1.25 }),
    back('genre', [0.1, 0.88, 0.4], 7, 'small', 'ink', { align: 'left', caps }),
    back('publisher', [0.1, 0.92, 0.4], 8.5, 'small', 'accent', { align: 'left', caps }),
    spine('title', [0, 0.05, 0.62], 13, 'small', 'accent', { bold, caps, fit }),
    spine('author', [0, 0.7, 0.26], 9.5, 'small', 'ink', { caps, fit }),
  ]
}

/**
 * The order is the stacking: photo, then the fade over it, then the words over both. The title's
 * box ends at 0.87, above the rule at 0.885 and the subtitle at 0.89. On the spine, title and
 * author meet at 0.63 and are aligned to opposite ends.
 */
function titleLow({ front, back, spine, line, picture }: Kit): Layers {
  return [
    picture({ fill: true }),
    fadeLayer({ edge: 'bottom', direction: 'up', w: 0.36, inset: 0.1625 }),
    front('title', [0.06, 0.67, 0.88], 44, 'display', 'ink', { h: 0.2, italic, spacing: 1.1, fit }),
    line('front', [0.46, 0.885, 0.08], 1, 'accent'),
    front('subtitle', [0.06, 0.89, 0.88], 11.5, 'display', 'text', { italic, fit }),
    front('author', [0.1, 0.93, 0.8], 11, 'small', 'ink', { caps, fit }),
    back('hook', [0.1, 0.19, 0.8], 17, 'display', 'ink', { italic, spacing: 1.25 }),
    back('description', [0.12, 0.3, 0.76], 10, 'body', 'text', { align: 'justify', spacing: 1.42 }),
    back('close', [0.12, 0.8, 0.74], 14, 'display', 'accent', { align: 'left', italic }),
    back('genre', [0.13, 0.92, 0.37], 7.5, 'small', 'accent', { align: 'left', caps }),
    back('publisher', [0.13, 0.94, 0.37], 8.5, 'small', 'ink', { align: 'left', caps }),
    spine('title', [0, 0.07, 0.56], 22, 'display', 'ink', { align: 'left', italic, fit }),
    spine('author', [0, 0.63, 0.3], 9.5, 'small', 'ink', { align: 'right', caps, fit }),
  ]
}
