// Runs in a blank hidden page: the browser reads every kind of picture that a book's pages can show.

import { refuse } from '../../../shared/errors'
import type { PictureCalls } from '../calls'
import { fromBase64 } from '../wire'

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
    const canvas = Object.assign(document.createElement('canvas'), size)
    const pen = canvas.getContext('2d') ?? refuse('This picture is too large.')
    // JPEG knows no transparency, and would show it black.
    pen.fillStyle = 'white'
    pen.fillRect(0, 0, size.width, size.height)
    pen.imageSmoothingQuality = 'high'
    pen.drawImage(picture, x, y, width, height, 0, 0, size.width, size.height)
    // `toBlob` waits for idle time, of which a hidden page gets none for seconds.
    const [, jpeg] = canvas.toDataURL('image/jpeg', quality / 100).split(',')
    return jpeg ? fromBase64(jpeg) : refuse('This picture is too large.')
  },
}

Object.assign(globalThis, calls)
