// What a drag or an arrow key does to a box, and where things stand on the stage.
import type { CoverLayer, ImageLayer } from '../../shared/cover/design'
import { type Box, type CoverGeometry, layerBox } from '../../shared/cover/geometry'
import { imageFrame, steadyFocus } from '../../shared/cover/imageFrame'
import { clamp } from '../../shared/values'
import { ARROWS } from '../design/arrows'
import type { DragMode, Movement } from '../design/Board'
import type { LayerChanges } from './edits'

/** These four are shares of the panel. */
const SNAP = 0.012
const LEAST_WIDTH = 0.05
const LEAST_HEIGHT = 0.03
const NUDGE = { small: 0.002, large: 0.01 }

interface Size {
  width: number
  height: number
}

/** `layer` is as it was when it was pressed. A picture that fills its panel pans. */
export function dragged(
  layer: CoverLayer,
  mode: DragMode,
  { dx, dy, free }: Movement,
  geometry: CoverGeometry,
): { changes: LayerChanges; snapped?: boolean } {
  const panel = geometry.panels[layer.panel]
  const box = layerBox(layer, geometry)
  if (!panel || !box) return { changes: {} }
  if (layer.kind === 'image' && layer.fill) return { changes: panned(layer, box, dx, dy) }
  if (mode === 'height') return { changes: { h: Math.max(LEAST_HEIGHT, (box.h + dy) / panel.h) } }
  if (mode === 'width')
    return { changes: { w: Math.max(LEAST_WIDTH, layer.w + (box.turned ? dy / panel.h : dx / panel.w)) } }

  const y = layer.y + dy / panel.h
  if (layer.panel === 'spine') return { changes: { y } }
  const x = layer.x + dx / panel.w
  const snapped = !free && Math.abs(x + layer.w / 2 - 0.5) < SNAP
  return { changes: { x: snapped ? 0.5 - layer.w / 2 : x, y }, snapped }
}

/** The picture slides until its edge meets the box's. One that is already beyond that can only come back. */
function panned(layer: ImageLayer, box: Box, dx: number, dy: number): LayerChanges {
  const frame = imageFrame(layer, box) ?? box
  const slid = (focus: number, by: number, size: number, span: number) => {
    const over = size - span
    if (over <= 0.001) return focus
    const rate = Math.max(over, span)
    const reach = over / (2 * rate)
    return clamp(focus - by / rate, Math.min(0.5 - reach, focus), Math.max(0.5 + reach, focus))
  }
  const { focusX, focusY } = steadyFocus(layer, box)
  return { focusX: slid(focusX, dx, frame.w, box.w), focusY: slid(focusY, dy, frame.h, box.h), steady: true }
}

/** Nothing for a key that is no arrow. */
export function nudged({ x, y }: { x: number; y: number }, key: string, large: boolean) {
  const arrow = ARROWS[key]
  const step = large ? NUDGE.large : NUDGE.small
  return arrow && { x: x + arrow[0] * step, y: y + arrow[1] * step }
}

/** Over the middle of the box, or under it when the stage has no room above. */
export function placeFloatBar(box: DOMRect, bar: Size, stage: DOMRect): { left: number; top: number } {
  const centred = box.left + (box.width - bar.width) / 2
  const above = box.top - bar.height - 10
  const top = above < stage.top ? Math.min(box.bottom + 10, stage.bottom - bar.height - 4) : above
  return { left: clamp(centred, stage.left + 4, stage.right - 4 - bar.width) - stage.left, top: top - stage.top }
}
