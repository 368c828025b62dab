// The sheet of a spread and the boxes on it, for the designer and the printed book alike. Lengths are in inches.

import type { PageSetup } from '../book/paper/pageSetup'
import { inch } from '../bookStyleCss/rules'
import type { CoverLayer } from '../cover/design'
import { type Box, type CoverGeometry, layerBox, trimOf } from '../cover/geometry'
import { imageStyle, layerStyle, type Style } from '../cover/layerStyle'
import { bleedCuts } from '../print/figures'
import type { PodSpec } from '../print/podSpec'
import { leastMargin } from '../print/printerChecks'
import { decimal } from '../values'
import { COVER_PANEL, isShown, type SpreadDesign, type SpreadLayer, type SpreadSide, spreadParagraphs } from './design'

const BAND_PADDING = 0.12
const BAND_RADIUS = 0.06

/** A cover without a spine: the left page is its back, the right page its front. */
export interface SpreadGeometry extends CoverGeometry {
  /** From the sheet's left edge to the fold. */
  half: number
  panels: Record<'back' | 'front' | 'whole', Box>
}

export type SpreadPrintBox = { id: string; box: Style; extent: Box } & (
  | { kind: 'image'; file: string; inner: Style }
  | { kind: 'text'; paras: number[] }
  | { kind: 'line' }
)

/** What the book package hands to the layout page for one spread. */
export interface SpreadToLay {
  design: SpreadDesign
  /** By paragraph number. */
  words: Record<string, string>
  /** The address of each picture file. */
  src: Record<string, string>
}

/** The pages meet at the fold, so the inside cut is no part of the sheet. */
export function spreadGeometry(setup: PageSetup, pod?: PodSpec): SpreadGeometry {
  const trim = trimOf(setup.size)
  const { top, bottom, outside } = bleedCuts(setup, pod)
  const half = trim.width + outside
  const [width, height] = [2 * half, trim.height + top + bottom]
  const page = (x: number) => ({ x, y: top, w: trim.width, h: trim.height })
  const panels = { back: page(outside), front: page(half), whole: { x: 0, y: 0, w: width, h: height } }
  return { half, width, height, bleed: outside, bound: 'left', panels }
}

/** Where a page's words are neither cut off, nor lost in the fold, nor in the bottom margin. */
export function wordsArea(side: SpreadSide, { panels }: SpreadGeometry, setup: PageSetup, pod?: PodSpec): Box {
  const { x, y, w, h } = panels[COVER_PANEL[side]]
  const edge = leastMargin(setup, pod)
  return { x: x + edge, y: y + edge, w: w - 2 * edge, h: h - edge - setup.margins.bottom }
}

function printBox(layer: SpreadLayer, geometry: SpreadGeometry, paper: string): SpreadPrintBox | undefined {
  const onCover = { ...layer, panel: COVER_PANEL[layer.panel] } as CoverLayer
  const extent = layerBox(onCover, geometry)
  if (!extent) return undefined
  const drawn = { id: layer.id, extent, box: layerStyle(onCover, geometry, paper) }
  if (onCover.kind === 'image')
    return { ...drawn, kind: 'image', file: onCover.file, inner: imageStyle(onCover, extent) }
  if (layer.kind !== 'text') return { ...drawn, kind: 'line' }
  if (!layer.para) return undefined
  const band = layer.band && { background: layer.band, padding: inch(BAND_PADDING), borderRadius: inch(BAND_RADIUS) }
  return { ...drawn, kind: 'text', paras: spreadParagraphs(layer), box: { ...drawn.box, ...band } }
}

/** From the bottom of the stack. */
export function spreadPrintBoxes({ layers, background }: SpreadDesign, geometry: SpreadGeometry): SpreadPrintBox[] {
  return layers.filter(isShown).flatMap((layer) => printBox(layer, geometry, background) ?? [])
}

/** Whether a box is cut with the sheet. The fold is no edge. */
export function reachesEdge({ extent: { x, y, w, h } }: SpreadPrintBox, { width, height }: SpreadGeometry): boolean {
  return Math.min(decimal(x), decimal(y), decimal(width - x - w), decimal(height - y - h)) <= 0
}

/**
 * Whether some of a box shows on a page that reaches `pastFold` over the fold. This goes by where the box lies, not by
 * its panel: it may have been dragged across.
 */
export function isOnSide({ extent }: SpreadPrintBox, side: SpreadSide, { half }: SpreadGeometry, pastFold = 0) {
  return decimal(pastFold + (side === 'left' ? half - extent.x : extent.x + extent.w - half)) > 0
}
