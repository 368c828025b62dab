// Runs in a blank hidden page: the browser reads every kind of picture that a book's pages can show.

import { refuse } from '../../../shared/errors'
import type { PictureCalls } from '../calls'

/** As an element, whose JPEG is unpacked no larger than it is drawn. */
function load(): Promise<HTMLImageElement | undefined> {
  const [file] = document.querySelector('input')?.files ?? []
  const picture = new Image()
  return new Promise((resolve) => {
    picture.onload = () => resolve(picture)
    picture.onerror = () => resolve(undefined)
    picture.src = URL.createObjectURL(file ?? new Blob())
  })
}

/** In pixels, of the drawing that shows whether one can see through a picture at any point: there it is not quite opaque. */
const SHRUNK = 8

function isOpaque(picture: HTMLCanvasElement): boolean {
  const width = Math.ceil(picture.width / SHRUNK)
  const height = Math.ceil(picture.height / SHRUNK)
  const pen = Object.assign(document.createElement('canvas'), { width, height }).getContext('2d')
  if (!pen) return false
  pen.imageSmoothingQuality = 'high'
  pen.drawImage(picture, 0, 0, width, height)
  return pen.getImageData(0, 0, width, height).data.every((value, at) => at % 4 !== 3 || value === 255)
}

const calls: PictureCalls = {
  async pictureSize() {
    const picture = await load()
    return picture && { width: picture.naturalWidth, height: picture.naturalHeight }
  },

  async pictureToJpeg({ crop, size, quality, ifOpaque }) {
    const picture = (await load()) ?? refuse('This picture could not be read.')
    const { x, y, width, height } = crop ?? { x: 0, y: 0, width: picture.naturalWidth, height: picture.naturalHeight }
    const canvas = Object.assign(document.createElement('canvas'), size)
    const pen = canvas.getContext('2d') ?? refuse('This picture is too large.')
    pen.imageSmoothingQuality = 'high'
    pen.drawImage(picture, x, y, width, height, 0, 0, size.width, size.height)
    if (ifOpaque && !isOpaque(canvas)) return ''
    // JPEG knows no transparency, and would show it black.
    pen.globalCompositeOperation = 'destination-over'
    pen.fillStyle = 'white'
    pen.fillRect(0, 0, size.width, size.height)
    // `toBlob` waits for idle time, of which a hidden page gets none for seconds.
    const [, jpeg] = canvas.toDataURL('image/jpeg', quality / 100).split(',')
    return jpeg || refuse('This picture is too large.')
  },
}

Object.assign(globalThis, calls)
