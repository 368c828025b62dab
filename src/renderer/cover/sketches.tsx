// Small drawings of a front cover, 60 by 90 whatever the trim, for the cards of the templates.
import { type ReactNode, useId } from 'react'
import { layerColor } from '../../shared/cover/colors'
import { type CoverDesign, type CoverLayer, type FadeEdge, SERIES_PHOTO } from '../../shared/cover/design'
import { textSize } from '../../shared/cover/textSizes'
import { clamp } from '../../shared/values'
import { drawnColor } from './colorEdits'

const [WIDTH, HEIGHT] = [60, 90]
const OUTLINE = { fill: 'none', strokeWidth: 0.8 }
const DASHED = { ...OUTLINE, strokeDasharray: '2 1.5' }

type Rect = [x: number, y: number, width: number, height: number]
const at = (...[x, y, width, height]: Rect) => ({ x, y, width, height })

export function Sketch({ ground = 'none', children }: { ground?: string; children?: ReactNode }) {
  return (
    <svg viewBox={`0 0 ${WIDTH} ${HEIGHT}`} aria-hidden="true">
      <rect {...at(0, 0, WIDTH, HEIGHT)} fill={ground} />
      {children}
    </svg>
  )
}

/** Opaque at its edge, and clear across from it. */
function Band({ rect, edge, color }: { rect: Rect; edge: FadeEdge; color: string }) {
  const id = useId()
  const ends = { x1: +(edge === 'right'), x2: +(edge === 'left'), y1: +(edge === 'bottom'), y2: +(edge === 'top') }
  return (
    <>
      <linearGradient id={id} {...ends}>
        <stop stopColor={color} />
        <stop offset={1} stopColor={color} stopOpacity={0} />
      </linearGradient>
      <rect {...at(...rect)} fill={`url(#${id})`} />
    </>
  )
}

export function DesignThumbnail({ design }: { design: CoverDesign }) {
  const shown = design.layers.filter((layer) => layer.panel === 'front' && !layer.hidden)
  return (
    <Sketch ground={design.background}>
      {shown.map((layer) => (
        <LayerSketch key={layer.id} design={design} layer={layer} />
      ))}
    </Sketch>
  )
}

function LayerSketch({ design, layer }: { design: CoverDesign; layer: CoverLayer }) {
  const [x, y, width] = [layer.x * WIDTH, layer.y * HEIGHT, layer.w * WIDTH]
  switch (layer.kind) {
    case 'image': {
      if (layer.fill)
        return <rect {...at(0, 0, WIDTH, HEIGHT)} fill="#787878" opacity={layer.file === SERIES_PHOTO ? 0.22 : 0.35} />
      const height = layer.h === undefined ? Math.min(HEIGHT, width * layer.ratio) : layer.h * HEIGHT
      return <rect {...at(x, y, width, height)} {...DASHED} stroke="#787878" opacity={0.8} />
    }
    case 'fade': {
      const height = layer.w * HEIGHT
      const bands: Record<FadeEdge, Rect> = {
        left: [0, 0, width, HEIGHT],
        right: [WIDTH - width, 0, width, HEIGHT],
        top: [0, 0, WIDTH, height],
        bottom: [0, HEIGHT - height, WIDTH, height],
      }
      return <Band rect={bands[layer.edge]} edge={layer.edge} color={layerColor(design, layer)} />
    }
    case 'border': {
      // As on a front of 6 by 9 inches.
      const inset = layer.inset * 10
      return <rect {...at(inset, inset, WIDTH - 2 * inset, HEIGHT - 2 * inset)} {...OUTLINE} stroke={layer.color} />
    }
    case 'line':
      return <rect {...at(x, y, width, 0.7)} fill={layer.color} />
    case 'text': {
      const height = clamp((textSize(layer) / 7.2) * 0.85, 1.6, 10)
      const indent = 0.22 * width * { left: 0, center: 0.5, justify: 0.5, right: 1 }[layer.align]
      const top = layer.h === undefined ? y : y + layer.h * HEIGHT - height
      return <rect {...at(x + indent, top, 0.78 * width, height)} rx={height / 2} fill={drawnColor(design, layer.id)} />
    }
  }
}
