// Sizing words to the width of their box: once on request, and by itself for the boxes that have `fit`.
import type { CoverDesign, TextLayer } from '../../shared/cover/design'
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

/** The sizes at which they fit their boxes, where they can be measured. None for those that fit at their own. */
function fittedSizes(state: DesignerState, design: CoverDesign, layers: TextLayer[]) {
  const geometry = geometryOf(sizeOf(state), design, 'wrap')
  return Promise.all(
    layers.map(async (layer) => {
      const box = layerBox(layer, geometry)
      const size = box && (await fittedSize(layer, layerText(layer, state.meta), box, state.meta.language))
      return size && { fitted: size < layer.size ? size : undefined }
    }),
  )
}

/** A design that the designer has not opened, as it will be there. */
export async function withFittedWords(state: DesignerState, design: CoverDesign): Promise<CoverDesign> {
  const layers = textLayers(design).filter(({ fit }) => fit)
  const sizes = await fittedSizes(state, design, layers)
  return layers.reduce((fitted, { id }, index) => changeLayer(fitted, id, sizes[index] || {}), design)
}

export async function fitTextBoxes(designer: Designer): Promise<void> {
  const { state } = designer
  const layers = fittingLayers(state)
  const sizes = state.design ? await fittedSizes(state, state.design, layers) : []
  if (fitKey(designer.state) !== fitKey(state)) return
  for (const [index, layer] of layers.entries()) {
    const size = sizes[index]
    if (size && Math.abs((size.fitted ?? 0) - (layer.fitted ?? 0)) > SAME_SIZE)
      designer.show(changeLayer(designer.design, layer.id, size))
  }
}
