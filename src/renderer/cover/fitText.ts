// Sizing words to the width of their box: once on request, and by itself for the boxes that have `fit`.
import type { TextLayer } from '../../shared/cover/design'
import { geometryOf, type LayerBox, layerBox } from '../../shared/cover/geometry'
import { sizeByHand, textSize } from '../../shared/cover/textSizes'
import { layerText } from '../../shared/cover/words'
import { type Designer, type DesignerState, designOf, sizeOf } from './designer'
import { changeLayer, textLayers } from './edits'
import { fittedSize, sizeFilling } from './fittedSize'

/** In points: a smaller difference is no change. */
const SAME_SIZE = 0.05

function boxOf(state: DesignerState, layer: TextLayer): LayerBox | undefined {
  return layerBox(layer, geometryOf(sizeOf(state), designOf(state), 'wrap'))
}

export async function fitToBox(designer: Designer, layer: TextLayer): Promise<void> {
  const { state } = designer
  const box = boxOf(state, layer)
  const size =
    (box && (await sizeFilling(layer, layerText(layer, state.meta), box, state.meta.language))) ?? textSize(layer)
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
  const sizes = await Promise.all(
    layers.map((layer) => {
      const box = boxOf(state, layer)
      return box && fittedSize(layer, layerText(layer, state.meta), box, state.meta.language)
    }),
  )
  if (fitKey(designer.state) !== fitKey(state)) return
  for (const [index, layer] of layers.entries()) {
    const size = sizes[index]
    if (!size) continue
    const fitted = size < layer.size ? size : undefined
    if (Math.abs((fitted ?? 0) - (layer.fitted ?? 0)) > SAME_SIZE)
      designer.show(changeLayer(designer.design, layer.id, { fitted }))
  }
}
