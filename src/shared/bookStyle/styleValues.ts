// Cleaners of the single values in a style. What passes them is written into stylesheets and addresses.

import { asText, clamp, isNumber } from '../values'

export const MAX_ORNAMENT_TEXT = 24
const MAX_PICTURE_PATH = 240

const FONT_LIST = /^[\p{L}\p{N}\s,'"().+_-]{1,200}$/u

export function cleanFont(value: unknown): string {
  const font = asText(value)
  return FONT_LIST.test(font) ? font.trim() : ''
}

export function cleanFontSize(value: unknown): string {
  const size = asText(value)
  return /^\d{1,2}(\.\d)?pt$/.test(size) ? size : ''
}

/** The id of a theme or a look, or the empty text. */
export function cleanId(value: unknown): string {
  const id = asText(value)
  return /^[\w-]{1,40}$/.test(id) ? id : ''
}

export function twoDecimals(value: number): number {
  // 1.005 times 100 is a hair under 100.5, and must still round up.
  return Math.round(Number((value * 100).toPrecision(12))) / 100
}

export function between(value: unknown, least: number, most: number): number | undefined {
  return isNumber(value) ? twoDecimals(clamp(value, least, most)) : undefined
}

/** The text of an ornament or a scene break of the author's own. */
export function ownMarkText(value: unknown): string | undefined {
  const text = asText(value)
    .replace(/\p{Cc}/gu, '')
    .trim()
  return [...text].slice(0, MAX_ORNAMENT_TEXT).join('').trimEnd() || undefined
}

/** The picture of such a mark: a path that cannot leave the book or enter a hidden folder. */
export function ownMarkPicture(value: unknown): string | undefined {
  const path = asText(value)
  const isPicture = /^[^\\:*?"<>|]+\.(png|jpe?g|gif|webp|svg)$/i.test(path)
  const staysInside = path.split('/').every((part) => part !== '' && !part.startsWith('.'))
  return path.length <= MAX_PICTURE_PATH && isPicture && staysInside ? path : undefined
}
