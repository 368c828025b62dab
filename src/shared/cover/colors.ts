// The colours of panels and of words, and the gradient of a fade.

import { decimal, hexColor } from '../values'
import type { CoverDesign, CoverLayer, FadeLayer } from './design'
import type { Box, CoverGeometry } from './geometry'
import { fadeAway } from './layers'

const EASE_STEPS = 8

export function panelColor(design: CoverDesign, panel: CoverLayer['panel']): string {
  return panel === 'back' || panel === 'spine' ? (design.backColor ?? design.background) : design.background
}

/** The colour of a border, line or fade; for words and pictures, the colour behind them. */
export function layerColor(design: CoverDesign, layer: CoverLayer): string {
  if (layer.kind === 'border' || layer.kind === 'line') return layer.color
  return layer.kind === 'fade' ? (layer.color ?? panelColor(design, 'back')) : panelColor(design, layer.panel)
}

/** The block under the back and the spine, when they have a colour of their own. */
export function backdrop(design: CoverDesign, geometry: CoverGeometry): (Box & { color: string }) | undefined {
  const { front, spine } = geometry.panels
  const color = panelColor(design, 'back')
  if (!spine || color === design.background) return undefined
  const [x, end] = geometry.bound === 'left' ? [0, front.x] : [front.x + front.w, geometry.width]
  return { x, y: 0, w: end - x, h: geometry.height, color }
}

function channelsOf(color: string): number[] {
  return [1, 3, 5].map((at) => Number.parseInt(color.slice(at, at + 2), 16))
}

function hexByte(value: number): string {
  return Math.round(value).toString(16).padStart(2, '0')
}

function luminance([red = 0, green = 0, blue = 0]: number[]): number {
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue
}

/** Dark or light words for this ground. */
export function readableOn(color: string): string {
  const linear = (share: number) => (share <= 0.03928 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4)
  return luminance(channelsOf(color).map((channel) => linear(channel / 255))) > 0.4 ? '#111111' : '#ffffff'
}

/** A darker shade of a light colour, a lighter one of a dark colour. */
export function backShade(color: string): string {
  if (!hexColor(color)) return '#1f2a44'
  const channels = channelsOf(color)
  const [goal, share] = luminance(channels) / 255 > 0.22 ? [0, 0.28] : [255, 0.22]
  return `#${channels.map((channel) => hexByte(channel + (goal - channel) * share)).join('')}`
}

/** The stops of a fade's gradient, along its direction. A linear ramp would show a line where it ends. */
export function fadeStops({ w, inset = 0, edge, direction }: FadeLayer, color: string): string[] {
  const stop = (alpha: number, at: number) => `${color}${alpha >= 0.999 ? '' : hexByte(alpha * 255)} ${decimal(at, 2)}%`
  const eased = (t: number) => 1 - (3 * t ** 2 - 2 * t ** 3)
  const steps = Array.from({ length: EASE_STEPS + 1 }, (_, step) => step / EASE_STEPS)
  const band = (inset / (inset + w)) * 100
  if (direction === fadeAway(edge)) return [stop(1, 0), ...steps.map((t) => stop(eased(t), band + t * (100 - band)))]
  return [...steps.map((t) => stop(1 - eased(t), t * (100 - band))), stop(0, 100)]
}
