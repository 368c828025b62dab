// The designer's edits. Each returns a new, cleaned design; one that does not apply to its layer changes nothing.

import { imageLayer, newId, textLayer } from '../cover/layers'
import {
  cleanSpread,
  isPicture,
  isWords,
  otherSide,
  type SpreadDesign,
  type SpreadLayer,
  type SpreadLook,
  type SpreadPicture,
  type SpreadPlace,
  type SpreadSide,
  type SpreadWords,
  WHITE,
} from './design'
import type { SpreadGeometry } from './sheet'

export const FREE_PICTURE_BOX = { x: 0.1, y: 0.08, w: 0.8, h: 0.6 }
/** In inches. */
const SNAP_DISTANCE = 1 / 16

export type LayerFields = Partial<Omit<SpreadPicture, 'kind'> & Omit<SpreadWords, 'kind' | 'panel'>>

interface Added {
  id: string
  design: SpreadDesign
}

export function withSpreadLayers(design: SpreadDesign, layers: SpreadLayer[]): SpreadDesign {
  return cleanSpread({ ...design, layers }) ?? design
}

export function layerOf({ layers }: SpreadDesign, id: string | null): SpreadLayer | undefined {
  return layers.find((layer) => layer.id === id)
}

/** Only these are moved and sized by hand. */
export function isFreeBox(layer: SpreadLayer): boolean {
  return !isPicture(layer) || !layer.fill
}

export function updateSpreadLayer(design: SpreadDesign, id: string, fields: LayerFields): SpreadDesign {
  const layers = design.layers.map((layer) => (layer.id === id ? ({ ...layer, ...fields } as SpreadLayer) : layer))
  return withSpreadLayers(design, layers)
}

export function removeSpreadLayer(design: SpreadDesign, id: string): SpreadDesign {
  const others = design.layers.filter((layer) => layer.id !== id)
  return withSpreadLayers(design, others)
}

export function setSpreadPaper(design: SpreadDesign, background: string): SpreadDesign {
  return withSpreadLayers({ ...design, background }, design.layers)
}

/** By inches. With `snap`, a box that is nearly centred on its page is centred exactly. */
export function moveSpreadBox(
  design: SpreadDesign,
  id: string,
  dx: number,
  dy: number,
  { panels: { front: page } }: SpreadGeometry,
  snap = false,
): SpreadDesign {
  const layer = layerOf(design, id)
  if (!layer || !isFreeBox(layer)) return design
  const x = layer.x + dx / page.w
  const centred = 0.5 - layer.w / 2
  const snaps = snap && Math.abs(x - centred) * page.w < SNAP_DISTANCE
  return updateSpreadLayer(design, id, { x: snaps ? centred : x, y: layer.y + dy / page.h })
}

/** By inches. Only a cropped picture has a height of its own. */
export function resizeSpreadBox(
  design: SpreadDesign,
  id: string,
  dw: number,
  dh: number,
  { panels: { front: page } }: SpreadGeometry,
): SpreadDesign {
  const layer = layerOf(design, id)
  if (!layer || !isFreeBox(layer)) return design
  const h = isPicture(layer) && layer.h ? layer.h + dh / page.h : undefined
  return updateSpreadLayer(design, id, { w: layer.w + dw / page.w, h })
}

function placed(picture: SpreadPicture, panel: SpreadPlace, fill: boolean): SpreadPicture {
  const fills = fill || panel === 'spread'
  return { ...picture, panel, fill: fills, ...(picture.fill && !fills && FREE_PICTURE_BOX) }
}

/** There is room for one picture across both pages: the one that was there takes the place that the new one leaves. */
export function placeSpreadPicture(design: SpreadDesign, id: string, panel: SpreadPlace, fill: boolean): SpreadDesign {
  const picture = layerOf(design, id)
  if (!picture || !isPicture(picture)) return design
  const layers = design.layers.map((layer) => {
    if (layer === picture) return placed(picture, panel, fill)
    return panel === 'spread' && layer.panel === 'spread' ? placed(layer, picture.panel, picture.fill) : layer
  })
  return withSpreadLayers(design, layers)
}

/** With `above`, the layer also comes to lie just over that one. */
export function moveSpreadLayer(design: SpreadDesign, id: string, panel: SpreadPlace, above?: string): SpreadDesign {
  const layer = layerOf(design, id)
  if (!layer || (panel === 'spread' && !isPicture(layer))) return design
  const moved = isPicture(layer)
    ? placeSpreadPicture(design, id, panel, layer.fill)
    : updateSpreadLayer(design, id, { panel })
  const others = moved.layers.filter((other) => other.id !== id)
  const under = others.findIndex((other) => other.id === above)
  return under < 0 ? moved : withSpreadLayers(moved, others.toSpliced(under + 1, 0, layerOf(moved, id) ?? layer))
}

/** Where words stand by themselves: on a ground over a picture that fills the page, under a boxed one, or alone. */
export function wordsPlace(picture: { fill: boolean } | undefined, band = WHITE): { y: number; band?: string } {
  return picture?.fill ? { y: 0.8, band } : { y: picture ? 0.74 : 0.4, band: undefined }
}

export function addSpreadText(
  design: SpreadDesign,
  panel: SpreadSide,
  para: number,
  to: number,
  { font, size }: Pick<SpreadLook, 'font' | 'size'>,
  fields?: LayerFields,
): Added {
  const plain = textLayer('custom', 'front', { y: 0.76, font, size, spacing: 1.3 })
  const layer = { ...plain, ...fields, panel, para, to }
  return { id: layer.id, design: withSpreadLayers(design, [...design.layers, layer]) }
}

export function addSpreadPicture(
  design: SpreadDesign,
  panel: SpreadPlace,
  file: string,
  ratio: number,
  fill = false,
  id = newId(),
): Added {
  const boxed = !fill && panel !== 'spread'
  const layer = { ...imageLayer(file, ratio, 'front', boxed ? FREE_PICTURE_BOX : { fill: true }), id }
  // By way of a page, so that a picture that already lies across both is not lost.
  const onPage = withSpreadLayers(design, [...design.layers, { ...layer, panel: panel === 'spread' ? 'left' : panel }])
  return { id, design: placeSpreadPicture(onPage, id, panel, fill) }
}

/** Unless told where, it goes to the second page when only the first has a picture. */
export function addPictureLayer(
  design: SpreadDesign,
  { file, ratio }: Pick<SpreadPicture, 'file' | 'ratio'>,
  { first }: SpreadLook,
  panel?: SpreadPlace,
): Added {
  const hasPicture = (side: SpreadSide) => design.layers.some((layer) => isPicture(layer) && layer.panel === side)
  const second = otherSide(first)
  return addSpreadPicture(design, panel ?? (hasPicture(first) && !hasPicture(second) ? second : first), file, ratio)
}

/** Where a new words box starts: the first of these that is free. It goes above the others, as words grow downwards. */
const NEW_WORDS_TOPS = [0.76, 0.65, 0.54, 0.43, 0.32, 0.21, 0.1]

export function addTextLayer(design: SpreadDesign, para: number, look: SpreadLook): Added {
  const wordsOn = (side: SpreadSide) => design.layers.filter((layer) => isWords(layer) && layer.panel === side)
  const side = wordsOn(look.first).length > 0 ? otherSide(look.first) : look.first
  const taken = wordsOn(side).map((layer) => layer.y)
  const y = NEW_WORDS_TOPS.find((top) => taken.every((other) => Math.abs(other - top) > 0.08))
  return addSpreadText(design, side, para, para, look, y === undefined ? {} : { y })
}
