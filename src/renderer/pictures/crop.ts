// The geometry of the crop box. All lengths are percentages of the turned picture's sides.
import type { Pixels } from '../../shared/print/survey'
import { clamp } from '../../shared/values'
import type { Trim } from './pictureEdit'

export const CROP_HANDLES = ['nw', 'n', 'ne', 'e', 'se', 's', 'sw', 'w'] as const
export type CropHandle = (typeof CROP_HANDLES)[number]

/** A dragged edge stops this far from the opposite one. */
const CROP_MIN = 8

function inTenths({ top, right, bottom, left }: Trim): Trim {
  const tenth = (percent: number) => Math.round(Math.max(0, percent) * 10) / 10
  return { top: tenth(top), right: tenth(right), bottom: tenth(bottom), left: tenth(left) }
}

/** The largest crop of this shape (width over height), centred. */
export function cropForRatio(ratio: number, { width, height }: Pixels): Trim {
  const across = (100 - Math.min(100, ((height * ratio) / width) * 100)) / 2
  const down = (100 - Math.min(100, (width / ratio / height) * 100)) / 2
  return inTenths({ top: down, right: across, bottom: down, left: across })
}

export function moveCrop({ top, right, bottom, left }: Trim, dx: number, dy: number): Trim {
  const x = clamp(dx, -left, right)
  const y = clamp(dy, -top, bottom)
  return inTenths({ top: top + y, right: right - x, bottom: bottom - y, left: left + x })
}

/** `tallness` fixes the shape: it is the box's height over its width, both in per cent. */
export function sizeCrop(start: Trim, handle: CropHandle, dx: number, dy: number, tallness?: number): Trim {
  const edge = (to: number, opposite: number) => clamp(to, 0, Math.max(0, 100 - opposite - CROP_MIN))
  const trim = { ...start }
  if (handle.includes('n')) trim.top = edge(start.top + dy, start.bottom)
  if (handle.includes('s')) trim.bottom = edge(start.bottom - dy, start.top)
  if (handle.includes('w')) trim.left = edge(start.left + dx, start.right)
  if (handle.includes('e')) trim.right = edge(start.right - dx, start.left)
  return inTenths(tallness ? inShape(trim, handle, tallness) : trim)
}

function inShape({ top, right, bottom, left }: Trim, handle: CropHandle, tallness: number): Trim {
  const upward = handle.includes('n')
  const byHeight = handle === 'n' || handle === 's'
  const width = byHeight
    ? Math.min(100, (100 - top - bottom) / tallness)
    : Math.min(100 - left - right, (100 - (upward ? bottom : top)) / tallness)
  const height = width * tallness
  const centred = clamp((left + 100 - right - width) / 2, 0, 100 - width)
  const x = byHeight ? centred : handle.includes('w') ? 100 - right - width : left
  const y = upward ? 100 - bottom - height : top
  return { top: y, right: 100 - x - width, bottom: 100 - y - height, left: x }
}
