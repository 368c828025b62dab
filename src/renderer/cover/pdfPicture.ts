// The first page of a cover PDF as a picture, which is what the canvas and the exports can use.
import type { Api, BookApi } from '../../shared/channels/mainWindow'
import { errorText, refuse } from '../../shared/errors'
import { KDP_DPI } from '../../shared/print/sharpness'

const PDF_PICTURE_MAX_PX = 14000

async function pdfFirstPagePng(bytes: Uint8Array, width: number): Promise<Uint8Array> {
  const { openPdfBytes } = await import('../proof/openPdf')
  const pdf = openPdfBytes(bytes)
  try {
    const page = await (await pdf.document).getPage(1)
    const size = page.getViewport({ scale: 1 })
    const scale = Math.min(width / size.width, PDF_PICTURE_MAX_PX / Math.max(size.width, size.height))
    const viewport = page.getViewport({ scale })
    const canvas = document.createElement('canvas')
    canvas.width = Math.round(viewport.width)
    canvas.height = Math.round(viewport.height)
    if (!canvas.getContext('2d')) refuse('The PDF could not be drawn.')
    // For print, because a render for the screen waits for animation frames, which a hidden window never gets.
    await page.render({ canvas, viewport, background: 'white', intent: 'print' }).promise
    const png = await new Promise<Blob | null>((resolve) => canvas.toBlob(resolve))
    if (!png) refuse('The PDF could not be made into a picture.')
    return new Uint8Array(await png.arrayBuffer())
  } catch (failure) {
    const why = errorText(failure)
    if (/password/i.test(why)) refuse('This PDF is locked with a password: ask for one without.')
    refuse(`The PDF could not be read: ${why}`)
  } finally {
    pdf.close()
  }
}

/** Stores the picture beside the PDF and returns its path. `wrapWidth` is in inches. */
export async function pdfPageAsCoverPicture(api: Api, book: BookApi, file: string, wrapWidth: number): Promise<string> {
  const png = await pdfFirstPagePng(await api.coverPdfBytes(file), Math.round(wrapWidth * KDP_DPI))
  return book.coverPdfPicture(file, png)
}

/** Only the window can tell whether a file just imported is readable. One that is not leaves no copy in the book. */
export async function readOrDiscard<T>(book: BookApi, file: string, reading: Promise<T>): Promise<T> {
  try {
    return await reading
  } catch (failure) {
    await book.discardCoverImport(file).catch(() => {})
    throw failure
  }
}
