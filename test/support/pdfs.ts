import { PDFDocument } from '@cantoo/pdf-lib'

/** Blank pages of this size in inches. */
export async function blankPdf(pages: number, width: number, height: number): Promise<Uint8Array> {
  const document = await PDFDocument.create()
  for (let page = 0; page < pages; page++) document.addPage([width * 72, height * 72])
  return document.save()
}

/** Adds the table of where each of these objects begins, and the trailer. */
export function pdfOf(objects: string, trailer: string): Buffer {
  const count = Math.max(...[...objects.matchAll(/^(\d+) 0 obj/gm)].map(([, number]) => Number(number))) + 1
  const starts = Array.from({ length: count }, (_, number) => objects.lastIndexOf(`\n${number} 0 obj`) + 1)
  const lines = starts.map((start) => `${String(start).padStart(10, '0')} 00000 ${start ? 'n' : 'f'} \n`)
  return Buffer.from(`${objects}xref\n0 ${count}\n${lines.join('')}${trailer}`)
}
