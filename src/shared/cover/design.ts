// A book's one cover design, from which both the eBook cover and the printed wrap are made.

import { fontValue } from '../fonts/fontList'
import type { CustomPrinter, Paper, PrintTarget } from '../print/targets'

export const PANELS = ['back', 'spine', 'front'] as const
export const TEXT_SOURCES = [
  'title',
  'subtitle',
  'author',
  'tagline',
  'description',
  'bio',
  'backLine',
  'publisher',
  'isbn',
  'year',
  'bioHeading',
  'custom',
] as const
export const FADE_EDGES = ['bottom', 'right', 'top', 'left'] as const
export const FADE_DIRECTIONS = ['right', 'left', 'down', 'up'] as const
export const BOUND_SIDES = ['left', 'right'] as const

/** In the book's cover folder. */
export const COVER_FILE = 'cover-design.json'
/** In place of a file: whichever photo the front carries. */
export const FRONT_PHOTO = 'Cover/front-photo'
/** In place of a file: the box of a series look that takes each book's own photo. */
export const SERIES_PHOTO = 'Cover/series-photo'

export const SERIF = fontValue('EB Garamond')
export const SANS = fontValue('Source Sans 3')
export const BORDER_INSET = 0.4
export const FADE_REACH = 0.35

export type Panel = (typeof PANELS)[number]
export type TextSource = (typeof TEXT_SOURCES)[number]
export type FadeEdge = (typeof FADE_EDGES)[number]
export type FadeDirection = (typeof FADE_DIRECTIONS)[number]
export type BoundSide = (typeof BOUND_SIDES)[number]

export const PANEL_LABELS: Record<Panel | 'whole', string> = {
  front: 'Front cover',
  back: 'Back cover',
  spine: 'Spine',
  whole: 'Whole cover',
}

export const BOUND_LABELS: Record<BoundSide, string> = {
  left: 'On the left (read left to right)',
  right: 'On the right (read right to left)',
}

/** Places and widths are shares of the layer's panel, from its top left. */
export interface LayerPlace {
  id: string
  x: number
  y: number
  w: number
  /** Stays in the design, but is neither drawn nor checked. */
  hidden?: true
}

/** On the spine it runs along the spine: `y` is where it starts and `w` its length. */
export interface TextLayer extends LayerPlace {
  kind: 'text'
  panel: Panel
  source: TextSource
  /** Null shows the source's words from Book Details. */
  text: string | null
  font: string
  /** In points. */
  size: number
  /** "auto" is dark or light by the panel's colour. */
  color: string
  align: 'left' | 'center' | 'right' | 'justify'
  bold: boolean
  italic: boolean
  caps: boolean
  /** The line height, as a multiple of the size. */
  spacing: number
  /** The words stand on the foot of a box of this height. Without one, the height follows them. */
  h?: number
  /** The words shrink to their box. Without `h`, lines break only where the author broke them. */
  fit?: true
  /** The size at which they fit. */
  fitted?: number
}

export interface ImageLayer extends LayerPlace {
  kind: 'image'
  /** "whole" is the whole sheet. */
  panel: Panel | 'whole'
  file: string
  /** Covers its panel to the sheet's outer edges. */
  fill: boolean
  opacity: number
  /** The picture's height over its width. */
  ratio: number
  /** The picture is cropped to a box of this height. */
  h?: number
  zoom?: number
  focusX?: number
  focusY?: number
  steady?: true
  /** In degrees. */
  rotate?: number
  /** In inches. */
  blur?: number
  /** These two in per cent. */
  brightness?: number
  contrast?: number
}

/** Weights are in points, `inset` and `gap` in inches. */
export interface BorderLayer extends LayerPlace {
  kind: 'border'
  panel: 'back' | 'front'
  weight: number
  color: string
  inset: number
  /** A second frame inside the first, in its colour unless it has its own. */
  double?: { gap: number; weight: number; color?: string }
}

export interface LineLayer extends LayerPlace {
  kind: 'line'
  panel: 'back' | 'front'
  weight: number
  color: string
}

/** A colour that fades out over what lies beneath. `w` is its reach from the edge. */
export interface FadeLayer extends LayerPlace {
  kind: 'fade'
  panel: 'back' | 'front'
  edge: FadeEdge
  direction: FadeDirection
  /** A share of the reach. */
  inset?: number
  /** Without one, the back's colour. */
  color?: string
}

export type CoverLayer = TextLayer | ImageLayer | BorderLayer | LineLayer | FadeLayer

export interface CoverDesign {
  version: 1
  /** The front's colour, and the ground of the whole sheet. */
  background: string
  /** Of the back and the spine. */
  backColor?: string
  /** The photos that were hidden when the back got its own colour, so that they can be shown again. */
  backHidden?: string[]
  paper: Paper
  pages: number
  /** Until it is chosen, the side follows the book's language. */
  bound?: BoundSide
  target?: PrintTarget
  custom?: CustomPrinter
  /** A built-in template's id, or "look:" and a series look's key. */
  template?: string
  scheme?: string
  /** The bottom of the stack first. */
  layers: CoverLayer[]
}
