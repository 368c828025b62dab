// Type sizes, in points.

import { POINTS_PER_INCH } from '../book/paper/pageSizes'
import { type CustomPrinter, type Paper, type PrintTarget, SPINE_INK, SPINE_SHIFT, spineWidth } from '../print/targets'
import { clamp } from '../values'
import type { TextLayer } from './design'

export const SMALLEST_SPINE_WORDS = 6
const FILL_SLACK = 0.005

export const SMALLEST_WORDS = 4
export const LARGEST_WORDS = 200

const held = (size: number) => clamp(size, SMALLEST_WORDS, LARGEST_WORDS)

/** The size at which a box is drawn. */
export function textSize({ size, fit, fitted }: TextLayer): number {
  return fit && fitted !== undefined ? Math.min(size, fitted) : size
}

type Spine = [pages: number, paper: Paper, target?: PrintTarget, custom?: CustomPrinter]

/** The largest size that stays on the spine when printing shifts it. */
export function spineWordsRaw(...spine: Spine): number {
  return Math.floor(((spineWidth(...spine) - 2 * SPINE_SHIFT) / SPINE_INK) * POINTS_PER_INCH + 1e-9)
}

export function spineTextSize(...spine: Spine): number {
  return clamp(spineWordsRaw(...spine), SMALLEST_SPINE_WORDS, 14)
}

export function spineWordsFit(...spine: Spine): boolean {
  return spineWordsRaw(...spine) >= SMALLEST_SPINE_WORDS
}

/** The size at which a line, `measured` wide at `size`, is as wide as `room`. */
export function sizeToFill(size: number, measured: number, room: number, slack = FILL_SLACK): number {
  if (!(measured > 0 && room > 0)) return size
  return held(Math.floor(((size * room * (1 - slack)) / measured) * 10 + 1e-9) / 10)
}

export function shrinkToFit(size: number, measured: number, room: number): number {
  return Math.min(size, sizeToFill(size, measured, room, 0))
}

/** The change to a box whose size the author sets herself: it no longer fits itself. */
export function sizeByHand(size: number): Pick<TextLayer, 'size' | 'fit' | 'fitted'> {
  return { size: held(size), fit: undefined, fitted: undefined }
}

/** One press of a size button: `step` is negative for smaller. */
export function nextSize(size: number, step: number): number {
  if (!Number.isInteger(size)) return held(step < 0 ? Math.floor(size) : Math.ceil(size))
  return held(step < 0 ? size - (size > 24 ? 2 : 1) : size + (size >= 24 ? 2 : 1))
}
