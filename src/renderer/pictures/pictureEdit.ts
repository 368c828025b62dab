// The settings of an edited picture, and how they are drawn. They are the same for a page's picture and a cover's.
import type { Pixels } from '../../shared/print/survey'
import { asRecord, clamp, oneOf } from '../../shared/values'

/** A decoded picture. An `img` must not be in the document, where its width would be that on screen. */
export type Picture = HTMLImageElement | ImageBitmap | HTMLCanvasElement

/** The percentage cut off each side, after turning and mirroring. */
export type Trim = Record<'top' | 'right' | 'bottom' | 'left', number>

/** Percentages; 100 leaves the picture as it is. */
export type Tone = Record<'brightness' | 'contrast' | 'saturation', number>

export interface PictureEdit {
  /** Degrees, clockwise. */
  turn: number
  /** Mirrored before it is turned. */
  flip: boolean
  gray: boolean
  trim: Trim
  tone: Tone
}

export const NO_TRIM: Trim = { top: 0, right: 0, bottom: 0, left: 0 }
export const NO_TONE: Tone = { brightness: 100, contrast: 100, saturation: 100 }
export const NO_PICTURE_EDIT: PictureEdit = { turn: 0, flip: false, gray: false, trim: NO_TRIM, tone: NO_TONE }

function cleanPercentages<Key extends string>(value: unknown, untouched: Record<Key, number>, most: number) {
  const stored = asRecord(value)
  const clean = { ...untouched }
  for (const key in clean) if (Number.isFinite(stored[key])) clean[key] = clamp(Number(stored[key]), 0, most)
  return clean
}

export function cleanPictureEdit(value: unknown): PictureEdit {
  const { turn, flip, gray, trim, tone } = asRecord(value)
  return {
    turn: oneOf([90, 180, 270], turn) ?? 0,
    flip: flip === true,
    gray: gray === true,
    trim: cleanPercentages(trim, NO_TRIM, 95),
    tone: cleanPercentages(tone, NO_TONE, 300),
  }
}

export function hasTone({ tone }: PictureEdit): boolean {
  return Object.values(tone).some((percent) => percent !== 100)
}

export function pictureEditChanges(edit: PictureEdit): boolean {
  return edit.turn !== 0 || edit.flip || edit.gray || Object.values(edit.trim).some(Boolean) || hasTone(edit)
}

export function adjustmentFilter({ gray, tone: { brightness, contrast, saturation } }: PictureEdit): string {
  const filters = [
    brightness !== 100 && `brightness(${brightness}%)`,
    contrast !== 100 && `contrast(${contrast}%)`,
    gray ? 'grayscale(1)' : saturation !== 100 && `saturate(${saturation}%)`,
  ]
  return filters.filter(Boolean).join(' ') || 'none'
}

/** The crop turns with the picture. */
export function turnAdjustments(edit: PictureEdit, change: 90 | -90): PictureEdit {
  const { top, right, bottom, left } = edit.trim
  const trim =
    change === 90
      ? { top: left, right: top, bottom: right, left: bottom }
      : { top: right, right: bottom, bottom: left, left: top }
  return { ...edit, turn: (edit.turn + change + 360) % 360, trim }
}

export function turnedSize({ width, height }: Pixels, { turn }: PictureEdit): Pixels {
  return turn % 180 === 0 ? { width, height } : { width: height, height: width }
}

export function adjustedSize(picture: Pixels, edit: PictureEdit): Pixels {
  const { width, height } = turnedSize(picture, edit)
  const { top, right, bottom, left } = edit.trim
  const rest = (side: number, cut: number) => Math.max(1, Math.round(side * (1 - cut / 100)))
  return { width: rest(width, left + right), height: rest(height, top + bottom) }
}

export function drawEditedPicture(picture: Picture, edit: PictureEdit, largestSide = Infinity): HTMLCanvasElement {
  const scale = Math.min(1, largestSide / Math.max(picture.width, picture.height))
  const scaled = (side: number) => Math.max(1, Math.round(side * scale))
  const size = { width: scaled(picture.width), height: scaled(picture.height) }
  const turned = turnedSize(size, edit)
  // What is trimmed falls outside the canvas, so a large photo is never held twice.
  const canvas = Object.assign(document.createElement('canvas'), adjustedSize(size, edit))
  const context = canvas.getContext('2d')
  if (!context) return canvas
  const offset = (side: number, cut: number) => side / 2 - Math.round((side * cut) / 100)
  context.save()
  context.translate(offset(turned.width, edit.trim.left), offset(turned.height, edit.trim.top))
  context.rotate((edit.turn * Math.PI) / 180)
  if (edit.flip) context.scale(-1, 1)
  context.filter = adjustmentFilter(edit)
  context.imageSmoothingQuality = 'high'
  context.drawImage(picture, -size.width / 2, -size.height / 2, size.width, size.height)
  context.restore()
  return canvas
}
