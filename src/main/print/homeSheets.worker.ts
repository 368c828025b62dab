// Makes the PDF that goes to a printer at home from the laid-out one. A long book takes a second or two, during which
// the main process must go on saving.

import { Duplex, grayscale, PDFDocument } from '@cantoo/pdf-lib'
import { serveCalls } from '../../core/workers'
import { POINTS_PER_INCH } from '../../shared/book/paper/pageSizes'
import { twoUpSheet } from '../../shared/print/homePrint'
import type { SheetOrder } from './homePrint'

const OUTLINE = { borderColor: grayscale(0.75), borderWidth: 0.5 }

async function twoToASheet(book: PDFDocument, { pages, page, local, rightToLeft }: SheetOrder): Promise<PDFDocument> {
  const sheets = await PDFDocument.create({ updateMetadata: false })
  const sheet = twoUpSheet(page, local.paper)
  const [across, down] = [sheet.width * POINTS_PER_INCH, sheet.height * POINTS_PER_INCH]
  const width = page.width * sheet.scale * POINTS_PER_INCH
  const height = page.height * sheet.scale * POINTS_PER_INCH
  const gap = (across - 2 * width) / 3
  // In one call, or each page would bring its own copy of the fonts.
  const embedded = await sheets.embedPages(pages.map((number) => book.getPage(number - 1)))
  for (let first = 0; first < embedded.length; first += 2) {
    const side = sheets.addPage([across, down])
    for (const [place, leaf] of embedded.slice(first, first + 2).entries()) {
      const column = rightToLeft ? 1 - place : place
      const box = { x: gap + column * (width + gap), y: (down - height) / 2, width, height }
      side.drawPage(leaf, box)
      side.drawRectangle({ ...box, ...OUTLINE })
    }
  }
  return sheets
}

async function makeSheets(order: SheetOrder): Promise<Uint8Array> {
  const { layout, twoSided } = order.local
  const book = await PDFDocument.load(order.pdf, { updateMetadata: false })
  const sheets = layout === 'two-up' ? await twoToASheet(book, order) : book
  sheets.setTitle(order.title)
  // Also `Simplex`, or the print dialog would go by the last job.
  const flip = layout === 'two-up' ? Duplex.DuplexFlipShortEdge : Duplex.DuplexFlipLongEdge
  sheets.catalog.getOrCreateViewerPreferences().setDuplex(twoSided ? flip : Duplex.Simplex)
  return sheets.save({ useObjectStreams: false })
}

serveCalls({ makeSheets })
