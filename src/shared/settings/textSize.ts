// The size of the whole application. The writing has a zoom of its own, which the page keeps.

import { clamp } from '../values'

export const APP_TEXT_SIZES = [
  { factor: 1, label: 'Standard' },
  { factor: 1.15, label: 'Large' },
  { factor: 1.3, label: 'Larger' },
  { factor: 1.5, label: 'Extra Large' },
  { factor: 1.75, label: 'Largest' },
] as const

export const APP_MIN_WINDOW = { width: 760, height: 500 }

function rowOf(factor: unknown): number {
  const row = APP_TEXT_SIZES.findIndex((size) => size.factor === factor)
  return Math.max(row, 0)
}

export function cleanAppTextSize(value: unknown): number {
  return stepAppTextSize(value, 0)
}

export function stepAppTextSize(factor: unknown, step: number): number {
  return APP_TEXT_SIZES[clamp(rowOf(factor) + step, 0, APP_TEXT_SIZES.length - 1)]?.factor ?? 1
}

/** The least window in which everything fits at this size, but never more than the screen has. */
export function minWindowFor(factor: number, area: typeof APP_MIN_WINDOW): typeof APP_MIN_WINDOW {
  const side = (name: 'width' | 'height') =>
    clamp(Math.floor(area[name]), 1, Math.round(APP_MIN_WINDOW[name] * cleanAppTextSize(factor)))
  return { width: side('width'), height: side('height') }
}
