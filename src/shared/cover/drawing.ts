// A design as the blocks that show it: what Proof Cover draws with React, and the exports as markup.

import type { BookMeta } from '../book/details/details'
import { backdrop, layerColor } from './colors'
import type { CoverDesign, TextLayer } from './design'
import { type CoverGeometry, type LayerBox, layerBox } from './geometry'
import { imageFrame } from './imageFrame'
import { boxStyle, imageStyle, layerStyle, type Style } from './layerStyle'
import { imageFile, shownImage } from './photos'
import { layerText } from './words'

export interface Block {
  key: string
  style: Style
  text?: string
  /** For words that shrink to their box. */
  fit?: { layer: TextLayer; box: LayerBox }
  /** `width` is that of the whole picture as it is drawn, in inches. */
  picture?: { file: string; style: Style; width: number }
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
    const width = (imageFrame(shown, box) ?? box).w
    return file ? [{ ...block, picture: { file, style: imageStyle(shown, box), width } }] : []
  })
  const back = backdrop(design, geometry)
  return back ? [{ key: ':back', style: { ...boxStyle(back), background: back.color } }, ...blocks] : blocks
}
