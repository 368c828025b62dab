// New layers of each kind.

import { isNumber } from '../values'
import {
  BORDER_INSET,
  type BorderLayer,
  type CoverLayer,
  FADE_REACH,
  type FadeDirection,
  type FadeEdge,
  type FadeLayer,
  type ImageLayer,
  type LineLayer,
  type Panel,
  SERIF,
  type TextLayer,
  type TextSource,
} from './design'

const FADE_FROM: Record<FadeDirection, FadeEdge> = { right: 'left', left: 'right', down: 'top', up: 'bottom' }
const FADE_AWAY: Record<FadeEdge, FadeDirection> = { left: 'right', right: 'left', top: 'down', bottom: 'up' }

/** Random, since the window, the main process and the AI connector each make some for the same design. */
export function newId(): string {
  return `l${Math.random().toString(36).slice(2)}`
}

/** The edge at which a fade in this direction starts. */
export function fadeFrom(direction: FadeDirection): FadeEdge {
  return FADE_FROM[direction]
}

/** The direction from this edge into the panel. */
export function fadeAway(edge: FadeEdge): FadeDirection {
  return FADE_AWAY[edge]
}

/** In a new box, for the author to type over. Never printed. */
export const NEW_BOX_WORDS = 'Your words'

export function textLayer(source: TextSource, panel: Panel, overrides?: Partial<TextLayer>): TextLayer {
  return {
    id: newId(),
    panel,
    x: 0.1,
    y: 0.4,
    w: 0.8,
    kind: 'text',
    source,
    text: source === 'custom' ? NEW_BOX_WORDS : null,
    font: SERIF,
    size: 14,
    color: 'auto',
    align: 'center',
    bold: false,
    italic: false,
    caps: false,
    spacing: 1.2,
    ...overrides,
  }
}

export function imageLayer(
  file: string,
  ratio: number,
  panel: ImageLayer['panel'],
  overrides?: Partial<ImageLayer>,
): ImageLayer {
  return {
    id: newId(),
    panel,
    x: 0.3,
    y: 0.5,
    w: 0.4,
    kind: 'image',
    file,
    fill: false,
    opacity: 1,
    ratio: isNumber(ratio) && ratio > 0 ? ratio : 1,
    ...overrides,
  }
}

export function borderLayer(panel: BorderLayer['panel'], color: string, overrides?: Partial<BorderLayer>): BorderLayer {
  return { id: newId(), panel, x: 0, y: 0, w: 1, kind: 'border', weight: 1.5, color, inset: BORDER_INSET, ...overrides }
}

export function lineLayer(panel: LineLayer['panel'], color: string, overrides?: Partial<LineLayer>): LineLayer {
  return { id: newId(), panel, x: 0.35, y: 0.3, w: 0.3, kind: 'line', weight: 1, color, ...overrides }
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

/** A picture that covers all of its panel, or nearly: a photo rather than an emblem. */
export function coversPanel(layer: CoverLayer): boolean {
  return layer.kind === 'image' && (layer.fill || (layer.x <= 0.1 && layer.y <= 0.1 && layer.w >= 0.9))
}

/** With this as the front's only fade: just above its photo, or at the bottom when it has none. */
export function withFade(layers: CoverLayer[], fade = fadeLayer()): CoverLayer[] {
  const others = layers.filter((layer) => layer.kind !== 'fade' || layer.panel !== 'front')
  return others.toSpliced(others.findIndex((layer) => layer.panel === 'front' && coversPanel(layer)) + 1, 0, fade)
}

/** Text boxes, lines and pictures that don't fill their panel: the layers that `x`, `y` and `w` place. */
export function isMovable(layer: CoverLayer): boolean {
  return layer.kind === 'text' || layer.kind === 'line' || (layer.kind === 'image' && !layer.fill)
}
