// The hidden page in which a cover is drawn, for the main process to print or capture.

import type { Block } from '../../shared/cover/drawing'
import { withSyllables } from '../../shared/cover/longWords'
import type { CoverPage, PhotoLimit } from '../../shared/cover/sheet'
import { bundledFont } from '../../shared/fonts/fontList'
import { fittedSize } from '../cover/fittedSize'
import { all } from '../layout/dom'
import { fontsSettled, loadPictures } from '../layout/loading'

const PHOTO_QUALITY = 0.94
/** A photo that is only this much larger than needed is not worth a second compression. */
const TOLERANCE = 1.15

function isOpaque({ data }: ImageData): boolean {
  for (let alpha = 3; alpha < data.length; alpha += 4) if (data[alpha] !== 255) return false
  return true
}

/** A PDF holds every pixel of a picture, however small it is drawn. One with transparency stays as it is. */
function replaceByCopy(photo: HTMLImageElement, { pixels, repack }: PhotoLimit): void {
  const { naturalWidth, naturalHeight } = photo
  const tooLarge = naturalWidth > pixels * TOLERANCE
  if (!tooLarge && !repack) return
  const width = tooLarge ? pixels : naturalWidth
  const height = Math.max(1, Math.round((naturalHeight * width) / naturalWidth))
  const canvas = Object.assign(document.createElement('canvas'), { width, height })
  const pen = canvas.getContext('2d', { willReadFrequently: true })
  if (!pen) return
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(photo, 0, 0, width, height)
  if (isOpaque(pen.getImageData(0, 0, width, height))) photo.src = canvas.toDataURL('image/jpeg', PHOTO_QUALITY)
}

/** The design's `fitted` sizes are from when the designer was last open. The title may have changed since. */
async function fitWords(blocks: Block[]): Promise<void> {
  const { lang = '' } = document.querySelector<HTMLElement>('.cover-box') ?? {}
  const boxes = all(document.body, '.cover-box > div')
  for (const [place, { fit, text = '' }] of blocks.entries()) {
    const box = boxes[place]
    if (!fit || !box) continue
    const size = await fittedSize(fit.layer, text, fit.box, lang)
    if (size) box.style.fontSize = `${size}pt`
    box.textContent = await withSyllables(text, lang)
  }
}

function fontsMissing(): boolean {
  const faces = [...document.fonts]
  return !faces.length || faces.some(({ status, family }) => status === 'error' && bundledFont(family))
}

const page: CoverPage = {
  async loadCover(title, html, fontCss, limits, blocks) {
    document.title = title
    document.head.append(Object.assign(document.createElement('style'), { textContent: fontCss }))
    // The shell rewrites the fonts' URLs in a microtask (`detourFonts`).
    await Promise.resolve()
    document.body.innerHTML = html
    let missingPictures = await loadPictures(document.body, '')
    if (!missingPictures.length) {
      all<HTMLImageElement>(document.body, 'img').forEach((photo, place) => {
        if (limits[place]) replaceByCopy(photo, limits[place])
      })
      missingPictures = await loadPictures(document.body, '')
    }
    await fitWords(blocks)
    await fontsSettled()
    return { missingPictures, fontsMissing: fontsMissing() }
  },
}
Object.assign(globalThis, page)
