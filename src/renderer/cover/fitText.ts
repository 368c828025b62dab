// Sizing words to the width of their box: once on request, and by itself for the boxes that have `fit`.
import type { TextLayer } from '../../shared/cover/design'
import { geometryOf, layerBox } from '../../shared/cover/geometry'
import { shrinkToFit, sizeByHand, sizeToFill, textSize } from '../../shared/cover/textSizes'
import { layerText } from '../../shared/cover/words'
import { type Designer, type DesignerState, designOf, sizeOf } from './designer'
import { changeLayer, textLayers } from './edits'
import { measureText } from './measureText'

/** In points: a smaller difference is no change. */
const SAME_SIZE = 0.05

function boxWidth(state: DesignerState, layer: TextLayer): number {
  return layerBox(layer, geometryOf(sizeOf(state), designOf(state), 'wrap'))?.w ?? 0
}

export async function fitToBox(designer: Designer, layer: TextLayer): Promise<void> {
  const measured = await measureText(layer, layerText(layer, designer.state.meta))
  const size = measured ? sizeToFill(layer.size, measured, boxWidth(designer.state, layer)) : textSize(layer)
  if (layer.fit || Math.abs(size - layer.size) > SAME_SIZE) designer.updateLayer(layer.id, sizeByHand(size))
}

function fittingLayers({ design }: DesignerState): TextLayer[] {
  return design ? textLayers(design).filter((layer) => layer.fit) : []
}

/** Changes whenever `fitTextBoxes` may have something to do. */
export function fitKey(state: DesignerState): string {
  const boxes = fittingLayers(state).map((layer) => ({ ...layer, x: 0, y: 0, text: layerText(layer, state.meta) }))
  return JSON.stringify([boxes, sizeOf(state)])
}

export async function fitTextBoxes(designer: Designer): Promise<void> {
  const { state } = designer
  const layers = fittingLayers(state)
  const widths = await Promise.all(layers.map((layer) => measureText(layer, layerText(layer, state.meta))))
  if (fitKey(designer.state) !== fitKey(state)) return
  for (const [index, layer] of layers.entries()) {
    const measured = widths[index]
    if (!measured) continue
    const size = shrinkToFit(layer.size, measured, boxWidth(state, layer))
    const fitted = size < layer.size ? size : undefined
    if (Math.abs((fitted ?? 0) - (layer.fitted ?? 0)) > SAME_SIZE)
      designer.show(changeLayer(designer.design, layer.id, { fitted }))
  }
}
