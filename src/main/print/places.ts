// Reads the page of each mark from the PDF's source: Chromium writes its page tree and destinations uncompressed. Do
// not load pdfjs in this process. On Node 20 it replaces `JSON.stringify` and other built-ins with polyfills that are
// ten times slower.

import { refuse } from '../../shared/errors'
import type { Place, Places } from '../../shared/print/survey'
import { decoded } from '../../shared/values'

const POINTS_PER_INCH = 72
const DESTINATION = /\/([^\s/]+) \[(\d+) 0 R \/XYZ (\S+) (\S+) /g

export function unknownForm(): never {
  refuse('The browser wrote a kind of PDF that this version of Folvane Penmark cannot finish.')
}

function found(pattern: RegExp, text: string): string {
  return pattern.exec(text)?.[1] ?? unknownForm()
}

/** Searches from the end, where these objects are written: an image stream before them may contain any bytes. */
function lastText(pdf: Buffer, opening: string, closing: string): string {
  const start = pdf.lastIndexOf(opening)
  return start < 0 ? unknownForm() : pdf.toString('latin1', start, pdf.indexOf(closing, start))
}

/** An id is escaped twice: as a URL fragment, and then as a PDF name. */
function idOf(name: string): string {
  return decoded(decoded(name.replaceAll('#', '%')))
}

export function readPlaces(bytes: Uint8Array): Places {
  const pdf = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const object = (number = '') => lastText(pdf, `\n${number} 0 obj`, 'endobj')
  const pagesUnder = (node: string): string[] => {
    const kids = /\/Kids \[(.*?)\]/s.exec(object(node))?.[1]
    return kids?.match(/\d+(?= 0 R)/g)?.flatMap(pagesUnder) ?? [node]
  }

  const catalog = object(found(/\/Root (\d+)/, lastText(pdf, '\ntrailer', '>>')))
  const pages = pagesUnder(found(/\/Pages (\d+)/, catalog))
  const height = Number(found(/\/MediaBox \[0 0 \S+ ([\d.]+)/, object(pages[0])))
  const marks = new Map<string, Place>()
  for (const [, name = '', page = '', x, y] of object(found(/\/Dests (\d+)/, catalog)).matchAll(DESTINATION)) {
    marks.set(idOf(name), {
      page: pages.indexOf(page) + 1 || unknownForm(),
      left: Number(x) / POINTS_PER_INCH,
      top: (height - Number(y)) / POINTS_PER_INCH,
    })
  }
  return { pages: pages.length, marks }
}
