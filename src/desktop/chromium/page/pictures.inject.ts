// Runs in a blank hidden page: the browser reads every kind of picture that a book's pages can show.

import { refuse } from '../../../shared/errors'
import type { PictureCalls } from '../calls'

function decode(bytes: Uint8Array): Promise<ImageBitmap | undefined> {
  return createImageBitmap(new Blob([bytes as Uint8Array<ArrayBuffer>])).catch(() => undefined)
}

const calls: PictureCalls = {
  async pictureSize(bytes) {
    const picture = await decode(bytes)
    return picture && { width: picture.width, height: picture.height }
  },

  async pictureToJpeg(bytes, { crop, size, quality }) {
    const picture = (await decode(bytes)) ?? refuse('This picture could not be read.')
    const { x, y, width, height } = crop ?? { x: 0, y: 0, width: picture.width, height: picture.height }
    const canvas = new OffscreenCanvas(size.width, size.height)
    const pen = canvas.getContext('2d') ?? refuse('This picture is too large.')
    // JPEG knows no transparency, and would show it black.
    pen.fillStyle = 'white'
    pen.fillRect(0, 0, size.width, size.height)
    pen.imageSmoothingQuality = 'high'
    pen.drawImage(picture, x, y, width, height, 0, 0, size.width, size.height)
    const jpeg = await canvas.convertToBlob({ type: 'image/jpeg', quality: quality / 100 })
    return new Uint8Array(await jpeg.arrayBuffer())
  },
}

Object.assign(globalThis, calls)
