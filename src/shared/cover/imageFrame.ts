// Where a cropped or filling picture lies inside its box.

import { clamp } from '../values'
import type { ImageLayer } from './design'

/** In inches, from the box's top left. */
export interface ImageFrame {
  w: number
  h: number
  left: number
  top: number
}

interface Size {
  w: number
  h: number
}

export function isFramed(layer: ImageLayer): boolean {
  return layer.fill || layer.h !== undefined
}

/** Nothing for a picture that shows whole. */
export function imageFrame(layer: ImageLayer, box: Size): ImageFrame | undefined {
  if (!isFramed(layer)) return undefined
  const { ratio, zoom = 1, focusX = 0.5, focusY = 0.5 } = layer
  const w = Math.max(box.w, box.h / ratio) * zoom
  const h = Math.max(box.h, box.w * ratio) * zoom
  const offset = layer.steady ? steadyOffset : edgeSlid
  return { w, h, left: offset(focusX, w - box.w, box.w) || 0, top: offset(focusY, h - box.h, box.h) || 0 }
}

/** From 0 to 1 the picture slides between the box's edges; beyond, it leaves them. `over` is what the box crops. */
function edgeSlid(focus: number, over: number, span: number): number {
  const held = clamp(focus, 0, 1)
  return -held * over - (focus - held) * span
}

/** About the box's centre, at a rate that doesn't drop to nothing when the picture is as large as its box. */
function steadyOffset(focus: number, over: number, span: number): number {
  return -over / 2 - (focus - 0.5) * Math.max(over, span)
}

/** The focus at which a steady picture has this frame. */
export function focusOfFrame(frame: ImageFrame, box: Size): { focusX: number; focusY: number } {
  const focus = (offset: number, over: number, span: number) => {
    const rate = Math.max(over, span)
    return rate <= 0.0001 ? 0.5 : 0.5 - (offset + over / 2) / rate
  }
  return { focusX: focus(frame.left, frame.w - box.w, box.w), focusY: focus(frame.top, frame.h - box.h, box.h) }
}

/** The focus that leaves a picture where it shows when it becomes steady. */
export function steadyFocus(layer: ImageLayer, box: Size): { focusX: number; focusY: number } {
  const frame = !layer.steady && imageFrame(layer, box)
  return frame ? focusOfFrame(frame, box) : { focusX: layer.focusX ?? 0.5, focusY: layer.focusY ?? 0.5 }
}
