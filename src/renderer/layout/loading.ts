// A hidden page renders no frames, so `decode()` and `requestAnimationFrame` never resolve here. Events and timers
// work.

import { cssString } from '../../shared/bookStyleCss/rules'
import { fontFamiliesIn } from '../../shared/fonts/missingFonts'
import { decoded } from '../../shared/values'
import { all } from './dom'

const FONT_WAIT = 8_000
const PICTURE_WAIT = 15_000
const FACES = ['normal 400', 'italic 400', 'normal 700', 'italic 700']

function atMost(milliseconds: number, waits: Promise<unknown>[]): Promise<unknown> {
  return Promise.race([Promise.allSettled(waits), new Promise((done) => setTimeout(done, milliseconds))])
}

/** Loads the faces of every family that a CSS or HTML text names. One that fails counts as loaded. */
export function loadFonts(source: string): Promise<unknown> {
  const fonts = fontFamiliesIn(source).flatMap((family) => FACES.map((face) => `${face} 12pt ${cssString(family)}`))
  return atMost(
    FONT_WAIT,
    fonts.map((font) => document.fonts.load(font)),
  )
}

/** Margin boxes are only laid out during printing, too late to load the font subset of another script. */
export function loadMarginFont(text: string): Promise<unknown> {
  const font = `12pt ${getComputedStyle(document.documentElement).fontFamily}`
  // The load fails at the first face that is missing, as Georgia's own may be, while the others are on their way.
  return atMost(FONT_WAIT, [document.fonts.load(font, text + text.toUpperCase()).catch(() => document.fonts.ready)])
}

/** Waits for the faces that the text turns out to need: other weights, other scripts. */
export function fontsSettled(): Promise<unknown> {
  // Forces a layout, which is what triggers font loading.
  document.body.getBoundingClientRect()
  return atMost(FONT_WAIT, [document.fonts.ready])
}

/** The timeout restarts with each picture that loads, since a book full of photographs takes minutes. */
async function whileTheyCome(pictures: HTMLImageElement[]): Promise<void> {
  const awaited = new Set(pictures.filter((picture) => !picture.complete))
  let onArrival = () => {}
  for (const picture of awaited) {
    picture.onload = picture.onerror = () => {
      awaited.delete(picture)
      onArrival()
    }
  }
  for (let before = Infinity; awaited.size > 0 && awaited.size < before; ) {
    before = awaited.size
    await atMost(PICTURE_WAIT, [new Promise<void>((arrived) => (onArrival = arrived))])
  }
}

/** Height over width by address, of the pictures that load. */
export async function pictureRatios(addresses: string[]): Promise<Map<string | undefined, number>> {
  const pictures = addresses.map((src) => Object.assign(new Image(), { src }))
  await whileTheyCome(pictures)
  return new Map(pictures.flatMap(({ naturalWidth: w, naturalHeight: h }, at) => (w ? [[addresses[at], h / w]] : [])))
}

/** Such as the author's own ornament. CSS images fire no load or error events. */
function picturesIn(css: string): HTMLImageElement[] {
  return [...css.matchAll(/url\("(.+?)"\)/g)].map(([, src]) => Object.assign(new Image(), { src }))
}

/** Returns the names of the pictures that did not come. One that is still on its way would be a hole as well. */
export async function loadPictures(root: ParentNode, css: string): Promise<string[]> {
  const pictures = [...all<HTMLImageElement>(root, 'img'), ...picturesIn(css)]
  await whileTheyCome(pictures)
  const names = new Set<string>()
  for (const picture of pictures.filter(({ complete, naturalWidth }) => !complete || !naturalWidth)) {
    names.add(decoded(picture.src.replace(/[?#].*/, '').replace(/.*\//, '')))
    // It must not arrive between the two passes and move the text.
    if (!picture.complete) picture.removeAttribute('src')
    picture.style.visibility = 'hidden'
  }
  return [...names]
}
