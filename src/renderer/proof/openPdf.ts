// The legacy build, because the other asks for a newer browser than the application does.
import {
  GlobalWorkerOptions,
  getDocument,
  PDFDataRangeTransport,
  type PDFDocumentProxy,
  PDFWorker,
} from 'pdfjs-dist/legacy/build/pdf.mjs'
import workerAddress from 'pdfjs-dist/legacy/build/pdf.worker.min.mjs?url'
import type { ProofFile } from '../../shared/print/proof'

GlobalWorkerOptions.workerSrc = workerAddress
/** Starts while the first book is still being laid out, and serves every later one. */
const worker = new PDFWorker()

export interface OpenPdf {
  document: Promise<PDFDocumentProxy>
  close(): void
}

/** Reads only the pieces that the pages on show are made of, so a long book opens as fast as a short one. */
export function openPdf({ address, bytes }: ProofFile, onFailure: (failure: unknown) => void): OpenPdf {
  const range = new PDFDataRangeTransport(bytes, null)
  range.requestDataRange = async (begin, end) => {
    try {
      const answer = await fetch(`${address}/${begin}-${end}`)
      // Refused means that a newer proof is on its way, and this one will be closed.
      if (answer.ok) range.onDataRange(begin, new Uint8Array(await answer.arrayBuffer()))
    } catch (failure) {
      onFailure(failure)
    }
  }
  const task = getDocument({ worker, range, disableAutoFetch: true, disableStream: true, useWasm: false })
  return { document: task.promise, close: () => void task.destroy() }
}

export function openPdfBytes(data: Uint8Array): OpenPdf {
  const task = getDocument({ worker, data, useSystemFonts: true, useWasm: false })
  return { document: task.promise, close: () => void task.destroy() }
}

/** `scaleFor` is given the page's width in points, and returns the CSS pixels to a point. */
export async function paintPage(
  pdf: PDFDocumentProxy,
  number: number,
  scaleFor: (width: number) => number,
  signal: AbortSignal,
): Promise<HTMLCanvasElement> {
  const page = await pdf.getPage(number)
  signal.throwIfAborted()
  const viewport = page.getViewport({ scale: scaleFor(page.getViewport({ scale: 1 }).width) * devicePixelRatio })
  const canvas = document.createElement('canvas')
  canvas.width = Math.round(viewport.width)
  canvas.height = Math.round(viewport.height)
  const task = page.render({ canvas, viewport })
  signal.addEventListener('abort', () => task.cancel())
  await task.promise.finally(() => page.cleanup())
  return canvas
}
