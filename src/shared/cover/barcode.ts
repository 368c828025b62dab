// The corner of the back that printers keep for their barcode, and the rules that keep words out of it.

import type { BookMeta } from '../book/details/details'
import { POINTS_PER_INCH } from '../book/paper/pageSizes'
import { BARCODE } from '../print/targets'
import { decimal } from '../values'
import { boundOf, mirrored } from './boundSide'
import type { CoverDesign, CoverLayer, TextLayer } from './design'
import { targetOf, trimOf } from './geometry'
import { isMovable } from './layers'
import { layerText, templateHint } from './words'

/** How wide a letter is taken to be, in ems: on the safe side for one line, and on average for many. */
const INK_EM = { capitals: 0.8, mixed: 0.6 }
const AVERAGE_EM = { capitals: 0.68, mixed: 0.43 }
/** These two are shares of the back's width. */
const CLEARANCE = 0.02
const MARGIN = 0.05

const lettersOf = ({ caps }: TextLayer, words: string) => (caps || words === words.toUpperCase() ? 'capitals' : 'mixed')

/** An estimate of where a layer's ink starts and ends, as shares of its panel's width. */
function inkOf(layer: CoverLayer, meta: BookMeta, panelWidth: number): { left: number; right: number } {
  if (layer.kind !== 'text') return { left: layer.x, right: layer.x + layer.w }
  const words = layerText(layer, meta).trim()
  if (!words) return { left: Infinity, right: -1 }
  const longest = Math.max(...words.split('\n').map((line) => line.trim().length))
  const width = Math.min(
    layer.w,
    (longest * INK_EM[lettersOf(layer, words)] * layer.size) / POINTS_PER_INCH / panelWidth,
  )
  const left = layer.x + (layer.w - width) * { left: 0, justify: 0, center: 0.5, right: 1 }[layer.align]
  return { left, right: left + width }
}

/** The corner in shares of the back: it starts at `top`, and reaches from the spine to `edge`. */
function zoneOf(design: CoverDesign, size: string) {
  const trim = trimOf(size)
  const { width, height, inset } = targetOf(design).barcode ?? BARCODE
  const wide = (inset + width) / trim.width
  const onRight = boundOf(design) === 'left'
  return {
    top: 1 - (inset + height) / trim.height,
    edge: onRight ? 1 - wide : wide,
    onRight,
    panelWidth: trim.width,
    panelHeight: trim.height,
  }
}

type Zone = ReturnType<typeof zoneOf>

/** As a share of the panel's height. Words without a box of their own height count by their first line alone. */
function footOf(layer: CoverLayer, { panelWidth, panelHeight }: Zone): number {
  if (layer.kind === 'image') return layer.y + (layer.h ?? (layer.w * panelWidth * layer.ratio) / panelHeight)
  return layer.y + (layer.kind === 'text' ? (layer.h ?? 0) : 0)
}

function reaches(layer: CoverLayer, zone: Zone, { left, right }: { left: number; right: number }): boolean {
  if (layer.panel !== 'back' || !isMovable(layer) || footOf(layer, zone) <= zone.top) return false
  return zone.onRight ? right > zone.edge : left < zone.edge
}

function boxReaches(layer: CoverLayer, zone: Zone): boolean {
  return reaches(layer, zone, { left: layer.x, right: layer.x + layer.w })
}

function inkReaches(layer: CoverLayer, zone: Zone, meta: BookMeta): boolean {
  return !layer.hidden && reaches(layer, zone, inkOf(layer, meta, zone.panelWidth))
}

/** Whether words that start above the corner run down into it, by an estimate of their lines. */
function hangsInto(layer: CoverLayer, zone: Zone, meta: BookMeta): boolean {
  if (layer.kind !== 'text' || layer.h || layer.fit) return false
  const words = layerText(layer, meta).trim()
  const em = layer.size / POINTS_PER_INCH
  const lettersToLine = (layer.w * zone.panelWidth) / (em * AVERAGE_EM[lettersOf(layer, words)])
  const lines = words.split('\n').reduce((sum, line) => sum + Math.max(1, Math.ceil(line.length / lettersToLine)), 0)
  const foot = layer.y + (lines * em * layer.spacing) / zone.panelHeight
  return inkReaches({ ...layer, y: foot }, zone, meta)
}

/** Cut short of the corner, or moved beside it when less than half of the box would be left. */
function cleared(layer: CoverLayer, { edge, onRight }: Zone): CoverLayer {
  const [start, end] = onRight ? [MARGIN, edge - CLEARANCE] : [edge + CLEARANCE, 1 - MARGIN]
  const left = onRight ? end - layer.x : layer.x + layer.w - start
  const isCut = layer.kind !== 'image' && left >= layer.w / 2
  const w = isCut ? left : Math.min(layer.w, end - start)
  return { ...layer, x: decimal(onRight ? end - w : start, 3), w: decimal(w, 3) }
}

/** Whether something that is printed lies where this design's printer puts its barcode. */
export function coversBarcode(design: CoverDesign, size: string, meta: BookMeta): boolean {
  const zone = zoneOf(design, size)
  const covers = (layer: CoverLayer) => inkReaches(layer, zone, meta) || hangsInto(layer, zone, meta)
  return targetOf(design).barcode !== null && design.layers.some(covers)
}

/** The layers with no box of the back in the corner. The same list when none reaches it. */
export function clearOfBarcode(design: CoverDesign, size: string): CoverLayer[] {
  const zone = zoneOf(design, size)
  const inside = (layer: CoverLayer) => boxReaches(layer, zone)
  if (!design.layers.some(inside)) return design.layers
  return design.layers.map((layer) => (inside(layer) ? cleared(layer, zone) : layer))
}

/** For a design whose bound side has changed: what now lies in the corner moves across, or else is cleared out of it. */
export function turnedFromBarcode(design: CoverDesign, size: string, meta: BookMeta): CoverDesign {
  const zone = zoneOf(design, size)
  // A template's hint prints nothing, but under the barcode's label nobody would find it to type over.
  const inCorner = (layer: CoverLayer) =>
    layer.kind === 'text' && templateHint(layer) ? boxReaches(layer, zone) : inkReaches(layer, zone, meta)
  if (!targetOf(design).barcode || !design.layers.some(inCorner)) return design
  const layers = design.layers.map((layer) => {
    if (!inCorner(layer)) return layer
    const across = mirrored(layer, (x) => decimal(x, 4))
    return inCorner(across) ? cleared(layer, zone) : across
  })
  return { ...design, layers }
}
