// The CSS of a layer, for the canvas and the exported file alike. Styles are as React takes them.

import { POINTS_PER_INCH } from '../book/paper/pageSizes'
import { inch } from '../bookStyleCss/rules'
import { completeFontList } from '../fonts/fontList'
import { fadeStops, readableOn } from './colors'
import type { BorderLayer, CoverLayer, ImageLayer, TextLayer } from './design'
import { type Box, type CoverGeometry, insetBox, type LayerBox, layerBox } from './geometry'
import { type ImageFrame, imageFrame, isFramed } from './imageFrame'
import { textSize } from './textSizes'

export type Style = Record<string, string | number>

export const CAPS_SPACING_EM = 0.08

const GRADIENT_TO = { right: 'right', left: 'left', down: 'bottom', up: 'top' }
const ALONG_SPINE = { center: 'center', left: 'left', right: 'right', justify: 'flex-start' }

export function cssText(style: Style): string {
  return Object.entries(style)
    .map(([name, value]) => `${name.replace(/[A-Z]/g, '-$&').toLowerCase()}:${value}`)
    .join(';')
}

/**
 * The block that holds the layers. Chromium snaps borders and lines to whole CSS pixels, so that 0.5 pt and 1.25 pt
 * would both print as 0.75 pt: the block is laid out at eight times its size and scaled back. Its parent needs a
 * size and `contain: strict`.
 */
export function sheetStyle({ width, height }: { width: number; height: number }): Style {
  return {
    ...boxStyle({ x: 0, y: 0, w: width, h: height }),
    overflow: 'hidden',
    zoom: 8,
    scale: '0.125',
    transformOrigin: '0 0',
  }
}

export function boxStyle({ x, y, w, h, hAuto, turned }: LayerBox): Style {
  return {
    position: 'absolute',
    left: inch(x),
    top: inch(y),
    width: inch(w),
    ...(!hAuto && { height: inch(h) }),
    boxSizing: 'border-box',
    ...(turned && { transform: 'rotate(90deg)', transformOrigin: '0 0' }),
  }
}

/**
 * In a PDF a bare gradient becomes a shading, which Ghostscript may drop, as a printer's software may. Under a filter
 * it becomes a picture.
 */
export function gradientStyle(gradient: string): Style {
  return { background: gradient, filter: 'brightness(100.1%)' }
}

/** In inches. As a picture of whole pixels a fade would leave a hairline of the photo under it along the spine. */
const FADE_OVERLAP = 0.005

/** `color` is the layer's `layerColor`. */
export function layerStyle(layer: CoverLayer, geometry: CoverGeometry, color: string): Style {
  const box = layerBox(layer, geometry)
  if (!box) return { display: 'none' }
  const drawn = layer.kind === 'fade' ? { ...box, x: box.x - FADE_OVERLAP, w: box.w + 2 * FADE_OVERLAP } : box
  const { barcode, panels } = geometry
  return {
    ...boxStyle(drawn),
    ...paint(layer, box, color),
    ...(layer.kind === 'border' &&
      layer.panel === 'back' &&
      barcode && { clipPath: allBut(barcode, panels.whole, box) }),
  }
}

function paint(layer: CoverLayer, box: LayerBox, color: string): Style {
  switch (layer.kind) {
    case 'fade': {
      const stops = fadeStops(layer, color).join(', ')
      return {
        ...gradientStyle(`linear-gradient(to ${GRADIENT_TO[layer.direction]}, ${stops})`),
        pointerEvents: 'none',
      }
    }
    case 'image':
      return { opacity: layer.opacity, ...(isFramed(layer) && { overflow: 'hidden' }) }
    case 'border':
      return borderStyle(layer)
    case 'line':
      return { background: layer.color }
    case 'text':
      return textStyle(layer, box, color)
  }
}

/** How far, in inches, a frame stops short of the barcode's label. */
const BARCODE_GAP = 0.1

/** Clips a box to the sheet without the hole and a gap round it. */
function allBut(hole: Box, sheet: Box, box: Box): string {
  const outline = ({ x, y, w, h }: Box) => [
    [x, y],
    [x + w, y],
    [x + w, y + h],
    [x, y + h],
    [x, y],
  ]
  const path = [...outline(sheet), ...outline(insetBox(hole, -BARCODE_GAP))]
  return `polygon(evenodd, ${path.map(([x = 0, y = 0]) => `${inch(x - box.x)} ${inch(y - box.y)}`).join(', ')})`
}

function borderStyle({ weight, color, double }: BorderLayer): Style {
  return {
    border: `${weight}pt solid ${color}`,
    ...(double && {
      outline: `${double.weight}pt solid ${double.color ?? color}`,
      outlineOffset: inch(-((weight + double.weight) / POINTS_PER_INCH + double.gap)),
    }),
    pointerEvents: 'none',
  }
}

export function textStyle(
  layer: TextLayer,
  { turned, hAuto }: Pick<LayerBox, 'turned' | 'hAuto'>,
  ground: string,
): Style {
  const oneLine = layer.fit && hAuto
  return {
    fontFamily: completeFontList(layer.font),
    fontSize: `${textSize(layer)}pt`,
    lineHeight: layer.spacing,
    color: layer.color === 'auto' ? readableOn(ground) : layer.color,
    textAlign: layer.align,
    fontWeight: layer.bold ? 700 : 400,
    fontStyle: layer.italic ? 'italic' : 'normal',
    textTransform: layer.caps ? 'uppercase' : 'none',
    letterSpacing: layer.caps ? `${CAPS_SPACING_EM}em` : 'normal',
    unicodeBidi: 'plaintext',
    whiteSpace: turned ? 'nowrap' : oneLine ? 'pre' : 'pre-wrap',
    overflowWrap: layer.fit ? 'normal' : 'break-word',
    ...(!turned && !hAuto && { textWrap: 'balance', alignContent: 'end' }),
    ...(turned && {
      display: 'flex',
      alignItems: 'center',
      alignContent: 'center',
      justifyContent: ALONG_SPINE[layer.align],
      overflow: 'hidden',
    }),
  }
}

/** A blur turns a picture's own edges pale. This much larger, they lie outside a box that the picture covers. */
function scaleForBlur({ left, top, w, h }: ImageFrame, box: Pick<Box, 'w' | 'h'>, blur = 0): number {
  const beyond = Math.min(-left, -top, left + w - box.w, top + h - box.h)
  return beyond < -0.001 ? 1 : 1 + Math.max(0, 2 * (2 * blur - beyond)) / Math.min(w, h)
}

/** The picture inside its layer's block. */
export function imageStyle(layer: ImageLayer, box: Pick<Box, 'w' | 'h'>): Style {
  const frame = imageFrame(layer, box)
  const { rotate, brightness = 100, contrast = 100, blur } = layer
  const scale = frame ? scaleForBlur(frame, box, blur) : 1
  const filters = [
    brightness !== 100 && `brightness(${brightness}%)`,
    contrast !== 100 && `contrast(${contrast}%)`,
    blur && `blur(${inch(blur)})`,
  ]
  return {
    display: 'block',
    maxWidth: 'none',
    ...(frame
      ? boxStyle({ x: frame.left, y: frame.top, w: frame.w, h: frame.h })
      : { width: '100%', height: '100%', objectFit: 'contain' }),
    ...(scale > 1 && { scale: scale.toFixed(4) }),
    ...(rotate ? { transform: `rotate(${rotate}deg)` } : {}),
    ...(filters.some(Boolean) && { filter: filters.filter(Boolean).join(' ') }),
  }
}
