// Reads the page of each mark from the source of the PDF.

import { POINTS_PER_INCH } from '../../shared/book/paper/pageSizes'
import type { Place, Places } from '../../shared/print/survey'
import { decoded } from '../../shared/values'
import { found, openPdf, unknownForm } from './pdfObjects'

const DESTINATION = /\/([^\s/]+) \[(\d+) 0 R \/XYZ (\S+) (\S+) /g

/** An id is escaped twice: as a URL fragment, and then as a PDF name. */
function idOf(name: string): string {
  return decoded(decoded(name.replaceAll('#', '%')))
}

export function readPlaces(bytes: Uint8Array): Places {
  const { object, catalog, pages } = openPdf(bytes)
  const marks = new Map<string, Place>()
  for (const [, name = '', page = '', x, y] of object(found(/\/Dests (\d+)/, catalog)).matchAll(DESTINATION)) {
    const height = Number(found(/\/MediaBox \[0 0 \S+ ([\d.]+)/, object(page)))
    marks.set(idOf(name), {
      page: pages.indexOf(page) + 1 || unknownForm(),
      left: Number(x) / POINTS_PER_INCH,
      top: (height - Number(y)) / POINTS_PER_INCH,
    })
  }
  return { pages: pages.length, marks }
}
