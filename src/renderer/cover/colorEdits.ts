// Whatever a picker or a swatch can colour has a key: the front, the back, a layer's id, or a border's second line.
import { layerColor, panelColor, readableOn } from '../../shared/cover/colors'
import type { CoverDesign } from '../../shared/cover/design'
import { hidePhotos, showAgain } from '../../shared/cover/photos'
import { compact } from '../../shared/values'
import { changeLayer, layerOf } from './edits'

// A layer's id has no colon.
export const FRONT_COLOR = ':front'
export const BACK_COLOR = ':back'
const INNER = ':inner'

export const innerLineKey = (borderId: string) => borderId + INNER

/** Empty for the front and the back. */
export const layerIdOf = (key: string) => key.slice(0, `${key}:`.indexOf(':'))

/** As it is stored: undefined or "auto" where it follows another colour. */
function ownColor(design: CoverDesign, key: string): string | undefined {
  if (key === FRONT_COLOR) return design.background
  if (key === BACK_COLOR) return design.backColor
  const layer = layerOf(design, layerIdOf(key))
  if (layer?.kind === 'border' && key.endsWith(INNER)) return layer.double?.color
  return layer?.kind === 'image' ? undefined : layer?.color
}

export function drawnColor(design: CoverDesign, key: string): string {
  const own = ownColor(design, key)
  const layer = layerOf(design, layerIdOf(key))
  const followed = layer ? layerColor(design, layer) : panelColor(design, 'front')
  return own === 'auto' ? readableOn(followed) : (own ?? followed)
}

/** Without a colour, the back, a fade and a second line follow another again. */
export function withColor(design: CoverDesign, key: string, color: string | undefined): CoverDesign {
  if (key === FRONT_COLOR) return { ...design, background: color ?? design.background }
  if (key === BACK_COLOR) return color ? withBackColor(design, color) : withBackAs(design, {})
  const layer = layerOf(design, layerIdOf(key))
  if (!layer) return design
  if (layer.kind !== 'border' || !key.endsWith(INNER)) return changeLayer(design, layer.id, { color })
  return changeLayer(design, layer.id, { double: layer.double && { ...layer.double, color } })
}

/** Takes back this one colour and leaves every other change since `earlier`. */
export function withColorAsIn(design: CoverDesign, key: string, earlier: CoverDesign): CoverDesign {
  if (ownColor(design, key) === ownColor(earlier, key)) return design
  return key === BACK_COLOR ? withBackAs(design, earlier) : withColor(design, key, ownColor(earlier, key))
}

/** Hides the pictures that would cover the colour. */
function withBackColor(design: CoverDesign, backColor: string): CoverDesign {
  const { layers, ids } = hidePhotos(design.layers, ['back', 'spine'])
  const backHidden = ids.length ? [...new Set([...(design.backHidden ?? []), ...ids])] : design.backHidden
  return compact({ ...design, layers, backColor, backHidden })
}

function withBackAs(design: CoverDesign, { backColor, backHidden }: Partial<CoverDesign>): CoverDesign {
  const hiddenSince = (design.backHidden ?? []).filter((id) => !backHidden?.includes(id))
  return compact({ ...design, layers: showAgain(design.layers, hiddenSince), backColor, backHidden })
}
