/*
 * Rebuilds one stored layer field by field, so that unknown keys are left behind. `cleanLayer`
 * settles the panel and the shared place, then hands both to the function for the layer's kind,
 * which adds its own fields. Numbers are pulled into their range, and other bad values take a
 * default or are left out. A layer is refused only for an unusable panel, an unknown kind or a
 * picture without a proper path.
 */
import { cleanFont } from '../bookStyle/styleValues'
import { asText, clamp, compact, hexColor, isNumber, isRecord, oneOf, onlyTrue } from '../values'
import {
  BORDER_INSET,
  type BorderLayer,
  type CoverLayer,
  FADE_DIRECTIONS,
  FADE_EDGES,
  FADE_REACH,
  type FadeEdge,
  type FadeLayer,
  type ImageLayer,
  type LayerPlace,
  type LineLayer,
  PANELS,
  type Panel,
  SERIF,
  TEXT_SOURCES,
  type TextLayer,
} from './design'
import { fadeFrom } from './layers'

type Stored = Record<string, unknown>

const GOLD = '#c9a227'

export function between<Otherwise>(
  value: unknown,
  low: number,
  high: number,
  otherwise: Otherwise,
): number | Otherwise {
  // A number out of range moves to the nearest limit, while a value that is no number gives
  // `otherwise`. Passing undefined there makes a field optional.
  return isNumber(value) ? clamp(value, low, high) : otherwise
}

/** A path inside the book that is also safe to write into the cover's markup. */
export function isBookPath(file: unknown): file is string {
  // The name may not start with a slash or a dot, nor may any folder or file in it start with a
  // dot, which rules out `../a.png` and `Cover/.hidden/a.png`. Backslashes, double quotes, angle
  // brackets and control characters are refused anywhere.
  return typeof file === 'string' && file !== '' && file.length < 400 && !/^[/.]|\/\.|[\\"<>\0-\x1f\x7f]/.test(file)
}

/** Only a picture may lie on the whole sheet. */
export function panelOf({ panel, kind }: Stored): Panel | 'whole' | undefined {
  return panel === 'whole' && kind === 'image' ? panel : oneOf(PANELS, panel)
}

/** Nothing for a layer that can't be repaired. */
export function cleanLayer(stored: Stored, id: string): CoverLayer | undefined {
  const panel = panelOf(stored)
  if (!panel) return undefined
  const box = {
    id,
    panel,
    x: between(stored.x, -0.5, 1.2, 0.1),
    y: between(stored.y, -0.5, 1.2, 0.1),
    w: between(stored.w, 0.03, 1.5, 0.8),
    hidden: onlyTrue(stored.hidden),
  }
  // Borders, lines and fades belong on the front or the back; one stored on the spine moves to the
  // front.
  const offSpine = { ...box, panel: panel === 'back' ? panel : ('front' as const) }

  switch (stored.kind) {
    case 'text':
      // The cast holds because `panelOf` lets 'whole' through for images only.
      return compact(cleanText(stored, { ...box, panel: panel as Panel }))
    case 'image':
      return isBookPath(stored.file) ? compact(cleanImage(stored, box, stored.file)) : undefined
    case 'border':
      return compact(cleanBorder(stored, offSpine))
    case 'line':
      return compact<LineLayer>({ ...offSpine, kind: 'line', ...cleanStroke(stored) })
    case 'fade':
      return compact(cleanFade(stored, offSpine))
    default:
      return undefined
  }
}

function cleanText(stored: Stored, box: LayerPlace & Pick<TextLayer, 'panel'>): TextLayer {
  // The fitted size means something only while fitting is on, so without `fit` it is dropped. The
  // text is null when none is stored, which differs from an empty string. A valid colour keeps its
  // spelling, so '#AABBCC' stays in capitals here, unlike in the other layers.
  const fit = onlyTrue(stored.fit)
  return {
    ...box,
    kind: 'text',
    source: oneOf(TEXT_SOURCES, stored.source) ?? 'custom',
    text: typeof stored.text === 'string' ? stored.text.slice(0, 6000) : null,
    font: cleanFont(stored.font) || SERIF,
    size: between(stored.size, 4, 200, 14),
    color: hexColor(stored.color) ? asText(stored.color) : 'auto',
    align: oneOf(['left', 'right', 'justify'] as const, stored.align) ?? 'center',
    bold: stored.bold === true,
    italic: stored.italic === true,
    caps: stored.caps === true,
    spacing: between(stored.spacing, 0.8, 3, 1.2),
    h: between(stored.h, 0.03, 1.5, undefined),
    fit,
    fitted: fit && between(stored.fitted, 4, 200, undefined),
  }
}

/** An adjustment is stored only when it does something. */
function adjustment(value: unknown, neutral: number, low: number, high: number): number | undefined {
  // The neutral value is left out, as is one that is no number. Brightness is rounded before it
  // comes here, so 100.4 counts as 100 and isn't stored.
  return value === neutral ? undefined : between(value, low, high, undefined)
}

function rounded(value: unknown): number | undefined {
  return isNumber(value) ? Math.round(value) : undefined
}

function aboveZero(value: unknown): number | undefined {
  // Zero and anything below it mean no effect, so they become undefined: a blur of -1 is limited
  // to 0 and then left out.
  return between(value, 0, 1, 0) || undefined
}

/**
 * A picture on the whole sheet fills it, whatever the stored `fill` says.
 */
function cleanImage(stored: Stored, box: LayerPlace & Pick<ImageLayer, 'panel'>, file: string): ImageLayer {
  return {
    ...box,
    kind: 'image',
    file,
    fill: stored.fill === true || box.panel === 'whole',
    opacity: between(stored.opacity, 0.1, 1, 1),
    ratio: between(stored.ratio, 0.05, 20, 1),
    h: between(stored.h, 0.03, 1.5, undefined),
    zoom: adjustment(stored.zoom, 1, 0.25, 4),
    focusX: adjustment(stored.focusX, 0.5, -1, 2),
    focusY: adjustment(stored.focusY, 0.5, -1, 2),
    steady: onlyTrue(stored.steady),
    rotate: rounded(adjustment(stored.rotate, 0, -180, 180)),
    blur: aboveZero(stored.blur),
    brightness: adjustment(rounded(stored.brightness), 100, 50, 150),
    contrast: adjustment(rounded(stored.contrast), 100, 50, 150),
  }
}

function cleanStroke(stored: Stored): { weight: number; color: string } {
  return { weight: between(stored.weight, 0.25, 24, 1), color: hexColor(stored.color) ?? GOLD }
}

function cleanBorder(stored: Stored, box: LayerPlace & Pick<BorderLayer, 'panel'>): BorderLayer {
  const { double } = stored
  // A border frames its whole panel, so a stored place is overruled and `inset` alone sets its
  // distance from the edge. The second line is kept if `double` is a record, even an empty one,
  // which gets a gap of 0.08 and a weight of 0.75.
  return {
    ...box,
    x: 0,
    y: 0,
    w: 1,
    kind: 'border',
    ...cleanStroke(stored),
    inset: between(stored.inset, 0, 2, BORDER_INSET),
    double: isRecord(double)
      ? compact({
          gap: between(double.gap, 0, 1, 0.08),
          weight: between(double.weight, 0.25, 24, 0.75),
          color: hexColor(double.color),
        })
      : undefined,
  }
}

function isSide(edge: FadeEdge): boolean {
  return edge === 'left' || edge === 'right'
}

function cleanFade(stored: Stored, box: LayerPlace & Pick<FadeLayer, 'panel'>): FadeLayer {
  const direction = oneOf(FADE_DIRECTIONS, stored.direction) ?? 'right'
  // The edge at which a fade in this direction starts, such as 'left' for 'right'. A stored edge
  // stands only if it lies on the same axis: 'top' goes with 'up', but with 'right' it gives way
  // to 'left'.
  const start = fadeFrom(direction)
  const edge = oneOf(FADE_EDGES, stored.edge)
  return {
    ...box,
    x: 0,
    y: 0,
    w: between(stored.w, 0.05, 1, FADE_REACH),
    kind: 'fade',
    edge: edge && isSide(edge) === isSide(start) ? edge : start,
    direction,
    inset: aboveZero(stored.inset),
    color: hexColor(stored.color),
  }
}
