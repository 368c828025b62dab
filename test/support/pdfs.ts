import { PDFDocument } from '@cantoo/pdf-lib'

/** Blank pages of this size in inches. */
export async function blankPdf(pages: number, width: number, height: number): Promise<Uint8Array> {
  const document = await PDFDocument.create()
  for (let page = 0; page < pages; page++) document.addPage([width * 72, height * 72])
  return document.save()
}
