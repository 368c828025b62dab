// Small drawings of a front cover, 60 by 90 whatever the trim, for the cards of the templates.
import { type ReactNode, useId } from 'react'
import { layerColor } from '../../shared/cover/colors'
import { type CoverDesign, type CoverLayer, type FadeEdge, SERIES_PHOTO } from '../../shared/cover/design'
import type { Palette } from '../../shared/cover/schemes'
import { textSize } from '../../shared/cover/textSizes'
import type { CoverTheme } from '../../shared/cover/themes'
import { clamp } from '../../shared/values'
import { drawnColor } from './colorEdits'

const [WIDTH, HEIGHT] = [60, 90]
const OUTLINE = { fill: 'none', strokeWidth: 0.8 }
const DASHED = { ...OUTLINE, strokeDasharray: '2 1.5' }

type Rect = [x: number, y: number, width: number, height: number]
const at = (...[x, y, width, height]: Rect) => ({ x, y, width, height })

/** What lies behind a theme's words. */
const GROUNDS: Record<CoverTheme, (palette: Palette) => ReactNode> = {
  top: ({ ink }) => <rect {...at(14, 27, 32, 40)} {...DASHED} stroke={ink} opacity={0.45} />,
  low: ({ ink, background }) => (
    <>
      <rect {...at(0, 0, 60, 62)} fill={ink} opacity={0.14} />
      <Band rect={[0, 30, 60, 34]} edge="bottom" color={background} />
    </>
  ),
  framed: ({ accent }) => (
    <>
      <rect {...at(4, 4, 52, 82)} {...OUTLINE} stroke={accent} />
      <rect {...at(22, 37, 16, 22)} {...DASHED} stroke={accent} opacity={0.6} />
    </>
  ),
}

const BARS: Record<CoverTheme, [...Rect, keyof Palette][]> = {
  top: [
    [10, 10, 40, 5, 'ink'],
    [18, 18.5, 24, 0.8, 'ink'],
    [16, 21.5, 28, 2, 'accent'],
    [18, 78, 24, 2.5, 'ink'],
    [22, 82.5, 16, 0.6, 'ink'],
    [14, 85, 32, 1.5, 'accent'],
  ],
  low: [
    [6, 70, 48, 6, 'ink'],
    [27, 79, 6, 0.8, 'accent'],
    [12, 81.5, 36, 2, 'text'],
    [18, 85.5, 24, 2, 'ink'],
  ],
  framed: [
    [14, 10, 32, 2.5, 'ink'],
    [22, 14.5, 16, 0.6, 'accent'],
    [10, 18, 40, 5, 'ink'],
    [10, 24.5, 40, 5, 'ink'],
    [18, 65, 24, 7, 'accent'],
    [12, 74, 36, 2, 'ink'],
    [10, 77, 40, 2, 'ink'],
    [24, 80.2, 12, 0.6, 'accent'],
    [18, 82, 24, 1.8, 'accent'],
  ],
}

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

export function ThemeThumbnail({ theme, palette }: { theme: CoverTheme; palette: Palette }) {
  return (
    <Sketch ground={palette.background}>
      {GROUNDS[theme](palette)}
      {BARS[theme].map(([x, y, width, height, role]) => (
        <rect key={y} {...at(x, y, width, height)} rx={height / 2} fill={palette[role]} />
      ))}
    </Sketch>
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
