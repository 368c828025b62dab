// What is exported, as blocks on a sheet, and the markup that the hidden page `cover` draws of them.

import type { BookMeta } from '../book/details/details'
import { pageLanguage, textDirection } from '../book/languages'
import { PIXELS_PER_INCH } from '../book/paper/pageSizes'
import { ASSET_SCHEME, encodePath } from '../book/pictures/assetUrl'
import { inch } from '../bookStyleCss/rules'
import { escapeAttribute, escapeHtml } from '../escapeHtml'
import { oversizePage } from '../print/figures'
import type { CoverDesign } from './design'
import { type Block, coverBlocks } from './drawing'
import { type CoverSpec, type CoverView, geometryOf } from './geometry'
import { boxStyle, cssText, type Style, sheetStyle } from './layerStyle'
import { uploadPictureOf } from './printedCover'

export interface Sheet {
  /** In inches. */
  width: number
  height: number
  background: string
  blocks: Block[]
  language?: string
}

/** When the page is to put a JPEG copy in a photo's place. */
export interface PhotoLimit {
  /** The most pixels across that are of use. */
  pixels: number
  /** Also when it is no wider. */
  repack: boolean
}

/** What the hidden page puts on its global scope. */
export interface CoverPage {
  /** Resolves when pictures and fonts have come. `limits` go by the order of the pictures; `html` shows `blocks`. */
  loadCover(
    title: string,
    html: string,
    fontCss: string,
    limits: (PhotoLimit | null)[],
    blocks: Block[],
  ): Promise<{ missingPictures: string[]; fontsMissing: boolean }>
}

export function designSheet(design: CoverDesign, meta: BookMeta, size: string, view: CoverView): Sheet {
  const geometry = geometryOf(size, design, view)
  const { width, height } = geometry
  const blocks = coverBlocks(design, meta, geometry)
  return { width, height, background: design.background, blocks, language: meta.language }
}

/** A finished cover made elsewhere, stretched over the wrap. */
export function uploadedSheet(spec: CoverSpec, upload: string, size: string): Sheet {
  const { width, height, panels } = geometryOf(size, spec, 'wrap')
  const style = boxStyle(panels.whole)
  const picture = { file: uploadPictureOf(upload), style, place: panels.whole }
  return { width, height, background: '#ffffff', blocks: [{ key: 'upload', style, picture }] }
}

const styled = (style: Style) => `style="${escapeAttribute(cssText(style))}"`

function blockHtml({ style, text = '', picture }: Block): string {
  if (!picture) return `<div ${styled(style)}>${escapeHtml(text)}</div>`
  // Under the page's own origin, a picture does not taint the canvas that scales it.
  const source = escapeAttribute(`/${ASSET_SCHEME}/book/${encodePath(picture.file)}`)
  return `<div ${styled(style)}><img alt="" decoding="sync" src="${source}" ${styled(picture.style)}></div>`
}

/** The content of the page's body. `zoom` is for a capture; a PDF is printed at 1. */
export function coverHtml(sheet: Sheet, zoom = 1): string {
  const { background, blocks, language } = sheet
  const page = oversizePage(sheet)
  const [width, height] = [page.width, page.height].map((side) => Math.round(side * PIXELS_PER_INCH))
  const css = [
    `@page{size:${width}px ${height}px;margin:0}`,
    `@media print{body>div{translate:0 ${inch(page.height - sheet.height)}}}`,
    `html{zoom:${zoom};overflow:hidden;background:${background};print-color-adjust:exact;-webkit-print-color-adjust:exact}`,
    `body{margin:0;width:${width}px;height:${height}px;contain:strict}`,
  ]
  const reading = `lang="${escapeAttribute(pageLanguage(language))}" dir="${textDirection(language)}"`
  const content = blocks.map(blockHtml).join('')
  return `<style>${css.join('')}</style><div><div class="cover-box" ${reading} ${styled(sheetStyle(sheet))}>${content}</div></div>`
}
