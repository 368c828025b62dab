// The photos of a cover: which picture is the front's, the one across the whole sheet, and the back's echo.

import { clamp, compact } from '../values'
import { type CoverDesign, type CoverLayer, FRONT_PHOTO, type ImageLayer, type Panel } from './design'
import { geometryOf, layerBox } from './geometry'
import { focusOfFrame, imageFrame } from './imageFrame'
import { coversPanel, fadeLayer, imageLayer } from './layers'

/** A file of the book, and its height over its width. */
export interface CoverPicture {
  file: string
  ratio: number
}

/** In inches. */
const SOFTENED_FROM = 0.04

/** How the echo starts: blurred by so many inches, and with this fade over it. */
export const ECHO_BLUR = 0.05
export const ECHO_FADE = { edge: 'bottom', direction: 'up', inset: 0.68, w: 0.17 } as const

type Layers = Pick<CoverDesign, 'layers'>

function isOwnPicture(layer: CoverLayer): layer is ImageLayer {
  return layer.kind === 'image' && !layer.hidden && layer.file !== FRONT_PHOTO
}

/** The visible pictures of a panel, without the echo. */
function picturesOn({ layers }: Layers, panel: ImageLayer['panel']): ImageLayer[] {
  return layers.filter(isOwnPicture).filter((layer) => layer.panel === panel)
}

export function photoLayerOf(design: Layers): ImageLayer | undefined {
  return picturesOn(design, 'front').find(coversPanel)
}

/** The front's photo, or else its widest picture. */
export function frontPictureOf(design: Layers): ImageLayer | undefined {
  return photoLayerOf(design) ?? picturesOn(design, 'front').sort((a, b) => b.w - a.w)[0]
}

export function backPhotoOf(design: Layers): ImageLayer | undefined {
  return picturesOn(design, 'back').findLast((layer) => layer.fill)
}

export function wholePhotoOf({ layers }: Layers): ImageLayer | undefined {
  return layers.find((layer): layer is ImageLayer => layer.panel === 'whole')
}

export function echoPhotoOf({ layers }: Layers): ImageLayer | undefined {
  return layers.filter((layer) => layer.kind === 'image').find((layer) => layer.file === FRONT_PHOTO)
}

export function photoPanels(design: Layers): Panel[] {
  const hasPhoto = (panel: ImageLayer['panel']) => picturesOn(design, panel).some(coversPanel)
  return (['front', 'back', 'spine'] as const).filter((panel) => hasPhoto(panel) || hasPhoto('whole'))
}

/** The file that a layer shows. The echo has none while the front has no picture. */
export function imageFile(design: Layers, layer: ImageLayer): string | undefined {
  return layer.file === FRONT_PHOTO ? frontPictureOf(design)?.file : layer.file
}

/** Blurred so far that its sharpness does not matter. */
export function isSoftened({ blur = 0 }: ImageLayer): boolean {
  return blur >= SOFTENED_FROM
}

/** The layer with the proportions of the picture that it shows. */
export function shownImage(design: Layers, layer: ImageLayer): ImageLayer {
  const front = layer.file === FRONT_PHOTO && frontPictureOf(design)
  return front ? { ...layer, ratio: front.ratio } : layer
}

/** Older designs hold a photo across the sheet as three slices. They become one, and the front shows as it did. */
export function joinedWholePhoto(design: CoverDesign, size = 'trade6x9'): CoverDesign {
  const front = photoLayerOf(design)
  if (!front?.fill) return design
  const sliceOn = (panel: Panel) => picturesOn(design, panel).find(({ fill, file }) => fill && file === front.file)
  const slices: (CoverLayer | undefined)[] = [front, sliceOn('back'), sliceOn('spine')]
  const geometry = geometryOf(size, design, 'wrap')
  const box = layerBox(front, geometry)
  const frame = box && imageFrame(front, box)
  if (slices.includes(undefined) || !frame) return design

  const { whole } = geometry.panels
  const zoom = frame.w / Math.max(whole.w, whole.h / front.ratio)
  const { focusX, focusY } = focusOfFrame({ ...frame, left: box.x + frame.left, top: box.y + frame.top }, whole)
  const joined = compact<ImageLayer>({
    ...front,
    panel: 'whole',
    steady: true,
    zoom: Math.abs(zoom - 1) <= 0.002 ? undefined : clamp(zoom, 0.25, 4),
    focusX: clamp(focusX, -1, 2),
    focusY: clamp(focusY, -1, 2),
  })
  const others = design.layers.filter((layer) => layer.panel !== 'whole' && !slices.includes(layer))
  return { ...design, layers: [joined, ...others] }
}

const isEcho = (layer: CoverLayer) => layer.kind === 'image' && layer.file === FRONT_PHOTO
const isBackFade = (layer: CoverLayer) => layer.kind === 'fade' && layer.panel === 'back'

/** The front's photo, softened, along the top of the back. */
export function echoOnBack(layers: CoverLayer[]): CoverLayer[] {
  const others = layers.filter((layer) => !isEcho(layer) && !isBackFade(layer))
  return [
    imageLayer(FRONT_PHOTO, 1.5, 'back', { fill: true, blur: ECHO_BLUR }),
    fadeLayer({ panel: 'back', ...ECHO_FADE }),
    ...hidePhotos(others, ['back']).layers,
  ]
}

export function withoutEcho(layers: CoverLayer[]): CoverLayer[] {
  const echo = [layers.find(isEcho), layers.find(isBackFade)]
  return layers.filter((layer) => !echo.includes(layer))
}

/** Hides the pictures that fill these panels, and returns their `ids` for `showAgain`. */
export function hidePhotos(layers: CoverLayer[], panels: readonly Panel[]): { layers: CoverLayer[]; ids: string[] } {
  const hides = (layer: CoverLayer) => isOwnPicture(layer) && layer.fill && panels.some((on) => on === layer.panel)
  return {
    layers: layers.map((layer) => (hides(layer) ? { ...layer, hidden: true } : layer)),
    ids: layers.filter(hides).map((layer) => layer.id),
  }
}

export function showAgain(layers: CoverLayer[], ids: readonly string[]): CoverLayer[] {
  return layers.map((layer) => (ids.includes(layer.id) ? compact({ ...layer, hidden: undefined }) : layer))
}
