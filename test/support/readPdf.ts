// What a PDF holds. Import it only for that: in Node, PDF.js puts a `JSON.stringify` of its own in place, which takes a
// second for a long page.

import { getDocument } from 'pdfjs-dist/legacy/build/pdf.mjs'
import { DEFAULT_PAGE_SETUP } from '../../src/shared/book/paper/pageSetup'

/** A run of text. Points from the page's top left corner. */
export interface PrintedText {
  text: string
  left: number
  right: number
  baseline: number
  size: number
}

export interface PrintedPage {
  /** Points. */
  size: number[]
  /** What stands in the top margin, in the bottom margin, and between them. */
  head: string
  folio: string
  body: string
  runs: PrintedText[]
  liveLinks: number
}

export async function readPdf(pdf: Uint8Array, margin = DEFAULT_PAGE_SETUP.margins.top): Promise<PrintedPage[]> {
  const document = await getDocument({ data: new Uint8Array(pdf), verbosity: 0 }).promise
  const pages: PrintedPage[] = []
  for (let number = 1; number <= document.numPages; number++) {
    const page = await document.getPage(number)
    const [, , width, height] = page.view as [number, number, number, number]
    const parts = { head: '', folio: '', body: '' }
    const runs: PrintedText[] = []
    for (const item of (await page.getTextContent()).items) {
      if (!('str' in item)) continue
      const [size, , , , left, up] = item.transform
      const part = up < margin * 72 ? 'folio' : up > height - margin * 72 ? 'head' : 'body'
      parts[part] += item.str + (item.hasEOL ? '\n' : '')
      if (part === 'body' && item.str.trim())
        runs.push({ text: item.str, left, right: left + item.width, baseline: height - up, size })
    }
    // The heads are letter-spaced, which reads as spaces.
    const head = parts.head.replace(/\s/g, '')
    const liveLinks = (await page.getAnnotations()).length
    pages.push({ size: [width, height], head, folio: parts.folio.trim(), body: parts.body.trim(), runs, liveLinks })
  }
  await document.destroy()
  return pages
}

/** Draws a page at 300 dots per inch. Returns its size and a function for the colour of a dot, as "rrggbb". */
export async function drawnPage(pdf: Uint8Array, number: number) {
  const document = await getDocument({ data: new Uint8Array(pdf), verbosity: 0 }).promise
  const page = await document.getPage(number)
  const viewport = page.getViewport({ scale: 300 / 72 })
  const [width, height] = [Math.floor(viewport.width), Math.floor(viewport.height)]
  const factory = document.canvasFactory as { create(w: number, h: number): { canvas: HTMLCanvasElement } }
  const { canvas } = factory.create(width, height)
  await page.render({ canvas, viewport }).promise
  const dots = Buffer.from(canvas.getContext('2d')?.getImageData(0, 0, width, height).data ?? [])
  await document.destroy()
  const colorAt = (x: number, y: number) => dots.toString('hex', 4 * (y * width + x), 4 * (y * width + x) + 3)
  return { width, height, colorAt }
}
