// How sharp the cover's pictures will be, from the pixel widths that the canvas has seen.
import { fileNameOf } from '../../shared/book/folders'
import { type CoverDesign, FRONT_PHOTO, type ImageLayer } from '../../shared/cover/design'
import { type CoverGeometry, layerBox, type WrapGeometry } from '../../shared/cover/geometry'
import { imageFrame } from '../../shared/cover/imageFrame'
import { imageFile, isSoftened, shownImage } from '../../shared/cover/photos'
import { KDP_DPI } from '../../shared/print/sharpness'
import type { Pixels } from '../../shared/print/survey'
import type { PhotoSide } from './edits'

const EBOOK_HEIGHT_PX = 2560

type PixelWidths = Record<string, number>

export const isDrawing = (file: string) => /\.svg$/i.test(file)

/** Nothing for a drawing, a picture that has not loaded, or one that the geometry does not show. */
export function coverPictureDpi(design: CoverDesign, layer: ImageLayer, geometry: CoverGeometry, widths: PixelWidths) {
  const pixels = widths[imageFile(design, layer) ?? '']
  const box = layerBox(layer, geometry)
  return pixels && box ? Math.round(pixels / (imageFrame(shownImage(design, layer), box) ?? box).w) : undefined
}

function picturesBelow(least: number, design: CoverDesign, geometry: CoverGeometry, widths: PixelWidths) {
  return design.layers.flatMap((layer) => {
    if (layer.kind !== 'image' || layer.hidden || isSoftened(layer)) return []
    const dpi = coverPictureDpi(design, layer, geometry, widths)
    const name = layer.file === FRONT_PHOTO ? undefined : fileNameOf(layer.file)
    return dpi !== undefined && dpi < least ? [{ dpi, name, panel: layer.panel }] : []
  })
}

export function printSharpnessWarnings(design: CoverDesign, wrap: CoverGeometry, widths: PixelWidths): string[] {
  return picturesBelow(KDP_DPI, design, wrap, widths).map(
    ({ dpi, name, panel }) =>
      `${name ? `The picture ${name}` : 'The echo of the front photo'} on the ${panel} prints at about ${dpi} dots per inch; Amazon asks for 300. Make it smaller on the cover, or use a larger file.`,
  )
}

export function ebookSharpnessWarnings(design: CoverDesign, front: CoverGeometry, widths: PixelWidths): string[] {
  const needed = EBOOK_HEIGHT_PX / front.height
  return picturesBelow(0.9 * needed, design, front, widths).map(
    ({ dpi, name = 'on the front' }) =>
      `The picture ${name} has fewer pixels than KDP’s ideal eBook cover (2,560 pixels tall): it is enlarged about ${(needed / Math.max(1, dpi)).toFixed(1)} times there, so it may look soft on large screens. A larger file of it will be sharper.`,
  )
}

/** About a photo that has just been put across a side, or across the whole cover. */
export function softPhotoWarning(
  { file, width, height }: Pixels & { file: string },
  side: PhotoSide,
  wrap: WrapGeometry,
): string | null {
  // One that is too wide for its side is cropped there, and drawn the larger for it.
  const inches = Math.max(
    side === 'whole' ? wrap.width : wrap.panels[side].w + wrap.bleed,
    (wrap.height * width) / height,
  )
  const dpi = Math.round(width / inches)
  if (dpi >= KDP_DPI || isDrawing(file)) return null
  return `This photo is ${width} × ${height} pixels: across the ${side === 'whole' ? 'whole cover' : side} it prints at about ${dpi} dots per inch, and Amazon asks for 300. It is on the cover, but it will print soft; a larger file, at least ${Math.ceil(inches * KDP_DPI)} pixels wide, prints sharp.`
}

export function sharpnessHint(layer: ImageLayer, dpi: number | undefined): { text: string; warns?: true } | undefined {
  if (isDrawing(layer.file)) return { text: 'A drawing: sharp at any size.' }
  if (dpi === undefined) return undefined
  if (isSoftened(layer)) {
    const unsoftened = dpi < KDP_DPI ? ` (unsoftened it would be about ${dpi} dots per inch)` : ''
    return { text: `Softened, so it prints smooth at any size: sharpness does not come into it${unsoftened}.` }
  }
  if (dpi >= KDP_DPI) return { text: `Prints at about ${dpi} dots per inch. Sharp enough.` }
  const advice =
    layer.file === FRONT_PHOTO
      ? 'The echo is the front photo: make it smaller here, or give the front a larger file.'
      : 'Make it smaller on the cover, or use a larger photo.'
  return {
    text: `At this size the photo prints at about ${dpi} dots per inch; Amazon asks for 300. ${advice}`,
    warns: true,
  }
}
