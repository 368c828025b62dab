// The corner of the back that printers keep for their barcode, and the rules that keep words out of it.

import type { BookMeta } from '../book/details/details'
import { decimal } from '../print/figures'
import { BARCODE } from '../print/targets'
import { boundOf, mirrored } from './boundSide'
import type { CoverDesign, CoverLayer } from './design'
import { targetOf, trimOf } from './geometry'
import { isMovable } from './layers'
import { layerText, templateHint } from './words'

/** How wide a letter is taken to be, in ems. */
const INK_EM = { capitals: 0.8, mixed: 0.6 }
const CLEARANCE = 0.02
const NARROWEST = 0.15

/** An estimate of where a layer's ink starts and ends, as shares of its panel's width. */
function inkOf(layer: CoverLayer, meta: BookMeta, panelWidth: number): { left: number; right: number } {
  if (layer.kind !== 'text') return { left: layer.x, right: layer.x + layer.w }
  const words = layerText(layer, meta).trim()
  if (!words) return { left: Infinity, right: -1 }
  const longest = Math.max(...words.split('\n').map((line) => line.trim().length))
  const em = layer.caps || words === words.toUpperCase() ? INK_EM.capitals : INK_EM.mixed
  const width = Math.min(layer.w, (longest * em * layer.size) / 72 / panelWidth)
  const left = layer.x + (layer.w - width) * { left: 0, justify: 0, center: 0.5, right: 1 }[layer.align]
  return { left, right: left + width }
}

/** The corner in shares of the back: it starts at `top`, and reaches from the spine to `edge`. */
function zoneOf(design: CoverDesign, size: string) {
  const trim = trimOf(size)
  const { width, height, inset } = targetOf(design).barcode ?? BARCODE
  const wide = (inset + width) / trim.width
  const onRight = boundOf(design) === 'left'
  return { top: 1 - (inset + height) / trim.height, edge: onRight ? 1 - wide : wide, onRight, panelWidth: trim.width }
}

type Zone = ReturnType<typeof zoneOf>

function reaches(layer: CoverLayer, zone: Zone, { left, right }: { left: number; right: number }): boolean {
  if (layer.panel !== 'back' || !isMovable(layer) || layer.y <= zone.top) return false
  return zone.onRight ? right > zone.edge : left < zone.edge
}

function boxReaches(layer: CoverLayer, zone: Zone): boolean {
  return reaches(layer, zone, { left: layer.x, right: layer.x + layer.w })
}

function inkReaches(layer: CoverLayer, zone: Zone, meta: BookMeta): boolean {
  return !layer.hidden && reaches(layer, zone, inkOf(layer, meta, zone.panelWidth))
}

function narrowed(layer: CoverLayer, { edge, onRight }: Zone): CoverLayer {
  const x = onRight ? layer.x : decimal(edge + CLEARANCE, 3)
  const end = onRight ? edge - CLEARANCE : layer.x + layer.w
  return { ...layer, x, w: Math.max(NARROWEST, decimal(end - x, 3)) }
}

/** Whether something that is printed lies where this design's printer puts its barcode. */
export function coversBarcode(design: CoverDesign, size: string, meta: BookMeta): boolean {
  const zone = zoneOf(design, size)
  return targetOf(design).barcode !== null && design.layers.some((layer) => inkReaches(layer, zone, meta))
}

/** The layers with every box of the back cut short of the corner. The same list when none reaches it. */
export function clearOfBarcode(design: CoverDesign, size: string): CoverLayer[] {
  const zone = zoneOf(design, size)
  const inside = (layer: CoverLayer) => boxReaches(layer, zone)
  if (!design.layers.some(inside)) return design.layers
  return design.layers.map((layer) => (inside(layer) ? narrowed(layer, zone) : layer))
}

/** For a design whose bound side has changed: what now lies in the corner moves across, or else is cut short. */
export function turnedFromBarcode(design: CoverDesign, size: string, meta: BookMeta): CoverDesign {
  const zone = zoneOf(design, size)
  // A template's hint prints nothing, but under the barcode's label nobody would find it to type over.
  const inCorner = (layer: CoverLayer) =>
    layer.kind === 'text' && templateHint(layer) ? boxReaches(layer, zone) : inkReaches(layer, zone, meta)
  if (!targetOf(design).barcode || !design.layers.some(inCorner)) return design
  const layers = design.layers.map((layer) => {
    if (!inCorner(layer)) return layer
    const across = mirrored(layer, (x) => decimal(x, 4))
    return inCorner(across) ? narrowed(layer, zone) : across
  })
  return { ...design, layers }
}
