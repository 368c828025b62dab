// Draws the watermark of a review copy. Each picture is returned as a CSS image.

import { escapeAttribute, escapeHtml } from '../escapeHtml'
import { HOUSE_NAME, houseSaid } from '../house/houseName'
import { clamp } from '../values'
import type { Handoff } from './handoff'
import type { CopyPicture } from './watermark'

const LETTERING = 'font-family="system-ui, sans-serif" text-anchor="middle"'
/** The words are black and most pictures dark, so both would vanish on a dark page. */
const IN_THE_DARK =
  '@media (prefers-color-scheme: dark) { text { fill: white } image { filter: invert(1) hue-rotate(180deg) } }'
const PICTURE_BOX = 520
const TILE = { width: 560, height: 280 }

function cssImage(attributes: string, body: string): string {
  const svg = `<svg xmlns="http://www.w3.org/2000/svg" ${attributes}><style>${IN_THE_DARK}</style>${body}</svg>`
  // XML has no place for these, and a cut at 120 characters may leave half a pair.
  return `url("data:image/svg+xml,${encodeURIComponent(svg.replace(/[\0-\x1f\p{Cs}\ufffe\uffff]/gu, ' '))}")`
}

const pageHeight = (ratio: number) => Math.round(1000 * clamp(ratio, 1, 2))
const pageImage = (height: number, body: string) =>
  cssImage(`viewBox="0 0 1000 ${height}" preserveAspectRatio="xMidYMid meet"`, body)

function text(words: string, x: number, y: number, size: number, opacity: number): string {
  return words && `<text x="${x}" y="${y}" font-size="${size}" fill-opacity="${opacity}">${escapeHtml(words)}</text>`
}

const viewerLine = (viewer: string) => viewer && `Review copy for ${viewer} · not for sharing`

/** `ratio` is the page's height over its width. */
function watermarkWordsSvg(words: string, viewer: string, ratio: number): string {
  const height = pageHeight(ratio)
  const middle = height / 2
  const size = clamp(Math.round(1500 / Math.max(8, words.length)), 34, 96)
  const lines = text(words, 500, middle, size, 0.12) + text(viewerLine(viewer), 500, middle + 0.9 * size, 22, 0.18)
  return pageImage(height, `<g transform="rotate(-30 500 ${middle})" ${LETTERING}>${lines}</g>`)
}

function watermarkPictureSvg(source: string, viewer: string, ratio: number): string {
  const height = pageHeight(ratio)
  const box = `x="240" y="${(height - PICTURE_BOX) / 2}" width="${PICTURE_BOX}" height="${PICTURE_BOX}"`
  // No second copy as xlink:href: the browser drops a custom property of more than 2 MB.
  const picture = `<image href="${escapeAttribute(source)}" ${box} opacity="0.1"/>`
  const line = text(viewerLine(viewer), 500, (height + PICTURE_BOX) / 2 + 40, 22, 0.2)
  return pageImage(height, `${picture}<g ${LETTERING}>${line}</g>`)
}

/** A tile, nearly as wide as a page of 6 inches. */
function watermarkRepeatSvg(words: string, viewer: string): string {
  const { width, height } = TILE
  const [x, y] = [width / 2, height / 2]
  const line = viewerLine(viewer)
  const fitting = (words: string, most: number) => clamp(Math.round(900 / words.length), 7, most)
  const lines = text(words, x, y, fitting(words, 30), 0.1) + text(line, x, y + 20, fitting(line, 13), 0.16)
  return cssImage(
    `width="${width}" height="${height}" viewBox="0 0 ${width} ${height}"`,
    `<g transform="rotate(-22 ${x} ${y})" ${LETTERING}>${lines}</g>`,
  )
}

export interface PageMark {
  /** Repeated, they also stand in for a picture that cannot be had. */
  words: string
  viewer: string
  once?: boolean
  picture?: 'seal' | CopyPicture
}

/** Undefined for a book of one's own, and for a copy without a mark. */
export function reviewPageMark(
  handoff: Handoff | undefined,
  viewer: string,
  mayPublish: boolean,
): PageMark | undefined {
  if (!handoff || mayPublish) return undefined
  const { house, watermark: words, watermarkStyle, watermarkPicture } = handoff
  if (house) {
    const words = houseSaid(house.houseName)
    return words === HOUSE_NAME ? { words, viewer, picture: 'seal' } : { words, viewer, once: true }
  }
  if (!words) return undefined
  if (watermarkStyle === 'picture') return { words, viewer, picture: watermarkPicture }
  return { words, viewer, once: watermarkStyle === 'once' }
}

/** `picture` is a data URL. A mark whose `tiling` is "page" is drawn once on each page. */
export function pageMarkImage(
  { words, viewer, once }: PageMark,
  picture: string | null | undefined,
  ratio: number,
): { image: string; tiling: 'page' | 'tile' } {
  if (picture) return { image: watermarkPictureSvg(picture, viewer, ratio), tiling: 'page' }
  if (once) return { image: watermarkWordsSvg(words, viewer, ratio), tiling: 'page' }
  return { image: watermarkRepeatSvg(words, viewer), tiling: 'tile' }
}
