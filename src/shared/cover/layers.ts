import { type CoverLayer, FADE_REACH, type FadeDirection, type FadeEdge, type FadeLayer } from './design'

const FADE_FROM: Record<FadeDirection, FadeEdge> = { right: 'left', left: 'right', down: 'top', up: 'bottom' }

let idsMade = 0

export function newId(): string {
  return `l${Date.now().toString(36)}${(idsMade++).toString(36)}`
}

/** The edge at which a fade in this direction starts. */
export function fadeFrom(direction: FadeDirection): FadeEdge {
  return FADE_FROM[direction]
}

export function fadeLayer(overrides?: Partial<FadeLayer>): FadeLayer {
  return {
    id: newId(),
    panel: 'front',
    x: 0,
    y: 0,
    w: FADE_REACH,
    kind: 'fade',
    edge: 'left',
    direction: 'right',
    ...overrides,
  }
}

function isFrontPhoto(layer: CoverLayer): boolean {
  if (layer.kind !== 'image' || layer.panel !== 'front') return false
  return layer.fill || (layer.x <= 0.1 && layer.y <= 0.1 && layer.w >= 0.9)
}

/** With this as the front's only fade: just above its photo, or at the bottom when it has none. */
export function withFade(layers: CoverLayer[], fade = fadeLayer()): CoverLayer[] {
  const others = layers.filter((layer) => layer.kind !== 'fade' || layer.panel !== 'front')
  return others.toSpliced(others.findIndex(isFrontPhoto) + 1, 0, fade)
}
