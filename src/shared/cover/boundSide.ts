// The side on which a book is bound, and the turning of a design for a book that reads the other way.

import { isRtl } from '../book/languages'
import { capitalized } from '../values'
import type { BoundSide, CoverDesign, CoverLayer, FadeEdge } from './design'

type AnyPanel = CoverLayer['panel']

function opposite<Side extends string>(side: Side): Side | BoundSide {
  return side === 'left' ? 'right' : side === 'right' ? 'left' : side
}

export function boundOf({ bound }: { bound?: BoundSide }): BoundSide {
  return bound ?? 'left'
}

export function boundFor(language?: string | null): BoundSide {
  return isRtl(language) ? 'right' : 'left'
}

/** The side of a panel that touches the spine. */
export function spineSide(panel: 'back' | 'front', bound: BoundSide = 'left'): BoundSide {
  return panel === 'front' ? bound : opposite(bound)
}

/** The side of a panel that faces away from the spine. */
export function outerSide(panel: AnyPanel, bound: BoundSide): BoundSide | undefined {
  return panel === 'back' || panel === 'front' ? opposite(spineSide(panel, bound)) : undefined
}

export function fadeEdgeLabel(edge: FadeEdge, panel: 'back' | 'front', bound: BoundSide): string {
  return capitalized(edge) + (edge === spineSide(panel, bound) ? ' (spine)' : '')
}

/** Only the fades move: the other layers are placed within their panels, and those trade places. */
export function withBound(design: CoverDesign, bound: BoundSide): CoverDesign {
  if (boundOf(design) === bound) return { ...design, bound }
  const layers = design.layers.map((layer) =>
    layer.kind === 'fade' ? { ...layer, edge: opposite(layer.edge), direction: opposite(layer.direction) } : layer,
  )
  return { ...design, bound, layers }
}

/** A side that the author chose stays. */
export function boundByLanguage(design: CoverDesign, language?: string | null): CoverDesign {
  return design.bound || !isRtl(language) ? design : withBound(design, 'right')
}

/** The layer as a mirror shows it in its panel. `settle` rounds or limits its new `x`. */
export function mirrored(layer: CoverLayer, settle: (x: number) => number): CoverLayer {
  const x = settle(1 - layer.x - layer.w)
  return layer.kind === 'text' ? { ...layer, x, align: opposite(layer.align) } : { ...layer, x }
}
