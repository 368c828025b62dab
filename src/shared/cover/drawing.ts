// A design as the blocks that show it: what Proof Cover draws with React, and the exports as markup.

import type { BookMeta } from '../book/details/details'
import { backdrop, layerColor } from './colors'
import type { CoverDesign, TextLayer } from './design'
import { type Box, type CoverGeometry, type LayerBox, layerBox } from './geometry'
import { imageFrame } from './imageFrame'
import { boxStyle, imageStyle, layerStyle, type Style } from './layerStyle'
import { imageFile, isSoftened, shownImage } from './photos'
import { layerText } from './words'

export interface BlockPicture {
  file: string
  style: Style
  /** Where the whole picture lies on the sheet, with what its block crops. */
  place: Box
  softened?: boolean
}

export interface Block {
  key: string
  style: Style
  text?: string
  /** For words that shrink to their box. */
  fit?: { layer: TextLayer; box: LayerBox }
  picture?: BlockPicture
}

/** From the bottom of the stack, without what is hidden, empty or only a template's sample. */
export function coverBlocks(design: CoverDesign, meta: BookMeta, geometry: CoverGeometry): Block[] {
  const blocks = design.layers.flatMap((layer): Block[] => {
    const box = layerBox(layer, geometry)
    if (!box || layer.hidden) return []
    const block = { key: layer.id, style: layerStyle(layer, geometry, layerColor(design, layer)) }
    if (layer.kind === 'text') {
      const text = layerText(layer, meta)
      return text ? [{ ...block, text, ...(layer.fit && { fit: { layer, box } }) }] : []
    }
    if (layer.kind !== 'image') return [block]
    const file = imageFile(design, layer)
    const shown = shownImage(design, layer)
    if (!file) return []
    const { left, top, w, h } = imageFrame(shown, box) ?? { ...box, left: 0, top: 0 }
    const place = { x: box.x + left, y: box.y + top, w, h }
    return [{ ...block, picture: { file, style: imageStyle(shown, box), place, softened: isSoftened(layer) } }]
  })
  const back = backdrop(design, geometry)
  return back ? [{ key: ':back', style: { ...boxStyle(back), background: back.color } }, ...blocks] : blocks
}
