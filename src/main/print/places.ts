import type { Place, Places } from '../../shared/print/survey'

const POINTS_PER_INCH = 72

type Destination = [page: { num: number; gen: number }, fit: unknown, x: number, y: number]

/** The reader is large, and many a run prints nothing. */
export function loadPdfReader() {
  return import('pdfjs-dist/legacy/build/pdf.mjs')
}

/** Reads from a printed PDF where its marks fell. */
export async function readPlaces(pdf: Uint8Array): Promise<Places> {
  const { getDocument, VerbosityLevel } = await loadPdfReader()
  // The reader takes the bytes away from whoever gives them.
  const reading = getDocument({ data: new Uint8Array(pdf), verbosity: VerbosityLevel.ERRORS })
  try {
    const document = await reading.promise
    const [, , , height = 0] = (await document.getPage(1)).view
    const destinations = Object.entries(await document.getDestinations()) as [string, Destination][]
    const marks = new Map<string, Place>()
    for (const [name, [page, , x, y]] of destinations) {
      marks.set(decodeURIComponent(name), {
        page: (await document.getPageIndex(page)) + 1,
        left: x / POINTS_PER_INCH,
        top: (height - y) / POINTS_PER_INCH,
      })
    }
    return { pages: document.numPages, marks }
  } finally {
    await reading.destroy()
  }
}
