// The sheet, its panels and the box of each layer. Everything is in inches from the sheet's top left.

import { isPageSizeId, PAGE_SIZES, type PageSizeId, POINTS_PER_INCH } from '../book/paper/pageSizes'
import { type BARCODE, cleanTarget, type PrintTargetSpec, specFor } from '../print/targets'
import { boundOf, outerSide } from './boundSide'
import type { BoundSide, CoverDesign, CoverLayer, FadeLayer } from './design'

export interface Box {
  x: number
  y: number
  w: number
  h: number
}

/** The front alone, as the eBook has it, or back, spine and front with bleed. */
export type CoverView = 'front' | 'wrap'

/** What sizes a printed cover, beside the trim. Every design is one. */
export type CoverSpec = Pick<CoverDesign, 'pages' | 'paper' | 'target' | 'custom' | 'bound'>

export interface CoverGeometry {
  width: number
  height: number
  bleed: number
  bound: BoundSide
  /** In the front view: how far a filling picture runs past the page, so that it shows as on the trimmed book. */
  cut?: number
  panels: { front: Box; whole: Box; back?: Box; spine?: Box }
  /** Where the printer puts its barcode: on the back, beside the spine. */
  barcode?: Box
}

export interface WrapGeometry extends CoverGeometry {
  panels: Required<CoverGeometry['panels']>
}

export interface LayerBox extends Box {
  /** Drawn a quarter turn clockwise about its top left corner. */
  turned?: true
  /** The height follows the words, and `h` is 0. */
  hAuto?: true
}

export function trimSizeId(size: string | undefined): PageSizeId {
  return isPageSizeId(size) ? size : 'trade6x9'
}

export function trimOf(size: string | undefined): { width: number; height: number } {
  const { width, height } = PAGE_SIZES[trimSizeId(size)]
  return { width, height }
}

export function targetOf({ target, custom }: Partial<CoverSpec>): PrintTargetSpec {
  return specFor(cleanTarget(target), custom)
}

export function geometryOf(size: string, spec: CoverSpec, view: 'wrap'): WrapGeometry
export function geometryOf(size: string, spec: CoverSpec, view: CoverView): CoverGeometry
export function geometryOf(size: string, spec: CoverSpec, view: CoverView): CoverGeometry {
  const trim = trimOf(size)
  const { bleed, spine: spineFor, barcode } = targetOf(spec)
  const spine = spineFor(spec.pages, spec.paper)
  const bound = boundOf(spec)
  const whole = { x: 0, y: 0, w: 2 * (bleed + trim.width) + spine, h: trim.height + 2 * bleed }
  const panel = (x: number, w = trim.width) => ({ x, y: bleed, w, h: trim.height })
  const left = panel(bleed)
  const right = panel(bleed + trim.width + spine)
  const [back, front] = bound === 'left' ? [left, right] : [right, left]
  if (view === 'front') {
    const panels = { front: { ...front, x: 0, y: 0 }, whole: { ...whole, x: -front.x, y: -bleed } }
    return { ...trim, bleed: 0, cut: bleed, bound, panels }
  }
  const panels = { back, spine: panel(bleed + trim.width, spine), front, whole }
  return {
    width: whole.w,
    height: whole.h,
    bleed,
    bound,
    panels,
    ...(barcode && { barcode: barcodeBox(barcode, back, bound) }),
  }
}

function barcodeBox({ width, height, inset }: typeof BARCODE, back: Box, bound: BoundSide): Box {
  const x = bound === 'left' ? back.x + back.w - inset - width : back.x + inset
  return { x, y: back.y + back.h - inset - height, w: width, h: height }
}

/** Nothing when the geometry lacks the layer's panel. */
export function layerBox(layer: CoverLayer, geometry: CoverGeometry): LayerBox | undefined {
  const panel = geometry.panels[layer.panel]
  if (!panel || layer.panel === 'whole') return panel
  const placed = { x: panel.x + layer.x * panel.w, y: panel.y + layer.y * panel.h, w: layer.w * panel.w }
  switch (layer.kind) {
    case 'fade':
      return fadeBox(layer, panel, withBleed(layer, panel, geometry, 0))
    case 'border':
      return insetBox(panel, Math.min(layer.inset, panel.w / 3, panel.h / 3))
    case 'line':
      return { ...placed, h: layer.weight / POINTS_PER_INCH }
    case 'image':
      if (layer.fill) return withBleed(layer, panel, geometry, geometry.cut ?? 0)
      return { ...placed, h: layer.h === undefined ? placed.w * layer.ratio : layer.h * panel.h }
    case 'text':
      if (layer.panel !== 'spine')
        return layer.h === undefined ? { ...placed, h: 0, hAuto: true } : { ...placed, h: layer.h * panel.h }
      return { x: panel.x + panel.w, y: placed.y, w: layer.w * panel.h, h: panel.w, turned: true }
  }
}

export function insetBox({ x, y, w, h }: Box, inset: number): Box {
  return { x: x + inset, y: y + inset, w: w - 2 * inset, h: h - 2 * inset }
}

/** Where a box lies on the sheet once it is turned. */
export function drawnBox({ x, y, w, h, turned }: LayerBox): Box {
  return turned ? { x: x - h, y, w: h, h: w } : { x, y, w, h }
}

/** The panel out to the sheet's top, foot and outer edge, and `beyond` them. */
function withBleed(layer: CoverLayer, panel: Box, { bleed, bound, height }: CoverGeometry, beyond: number): Box {
  const outer = outerSide(layer.panel, bound)
  const extra = outer ? bleed + beyond : 0
  return { x: outer === 'left' ? panel.x - extra : panel.x, y: 0 - beyond, w: panel.w + extra, h: height + 2 * beyond }
}

function fadeBox({ edge, w, inset = 0 }: FadeLayer, panel: Box, bled: Box): Box {
  const reach = (w + inset) * (edge === 'left' || edge === 'right' ? panel.w : panel.h)
  if (edge === 'left') return { ...bled, w: panel.x + reach - bled.x }
  if (edge === 'right') return { ...bled, x: bled.x + bled.w - reach, w: reach }
  return { ...bled, y: edge === 'top' ? 0 : bled.h - reach, h: reach }
}
