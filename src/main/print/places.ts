// Reads the page of each mark, and the letters that no font had, from the source of the PDF: Chromium writes its page
// tree and destinations uncompressed. Do not load pdfjs in this process. On Node 20 it replaces `JSON.stringify` and
// other built-ins with polyfills that are ten times slower.

import { promisify } from 'node:util'
import { inflate } from 'node:zlib'
import { refuse } from '../../shared/errors'
import type { Place, Places } from '../../shared/print/survey'
import { APP_NAME } from '../../shared/shell/site'
import { decoded } from '../../shared/values'

const POINTS_PER_INCH = 72
/** Glyph 0 of any font, in a text that is written with two bytes a glyph or, for a variable font, with one. */
const MISSING_GLYPH = /<(?:00|(?:\w{4})*?0000\w*)> Tj/
const DESTINATION = /\/([^\s/]+) \[(\d+) 0 R \/XYZ (\S+) (\S+) /g

export function unknownForm(): never {
  refuse(`The browser wrote a kind of PDF that this version of ${APP_NAME} cannot finish.`)
}

function found(pattern: RegExp, text: string): string {
  return pattern.exec(text)?.[1] ?? unknownForm()
}

/** An id is escaped twice: as a URL fragment, and then as a PDF name. */
function idOf(name: string): string {
  return decoded(decoded(name.replaceAll('#', '%')))
}

/** The file ends with a table of where each object begins, and its trailer. */
function openPdf(bytes: Uint8Array) {
  const pdf = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const table = pdf.lastIndexOf('\nxref\n')
  const end = table < 0 ? unknownForm() : pdf.toString('latin1', table)
  const starts = end.match(/\d{10}(?= \d{5} [fn])/g)?.map(Number) ?? []
  const startOf = (number: string) => starts[Number(number)] ?? unknownForm()
  const object = (number: string) => {
    const start = startOf(number)
    return pdf.toString('latin1', start, pdf.indexOf('endobj', start))
  }
  const pagesUnder = (node: string): string[] => {
    const kids = /\/Kids \[(.*?)\]/s.exec(object(node))?.[1]
    return kids?.match(/\d+(?= 0 R)/g)?.flatMap(pagesUnder) ?? [node]
  }

  const catalog = object(found(/\ntrailer.*\/Root (\d+)/s, end))
  return { pdf, startOf, object, catalog, pages: pagesUnder(found(/\/Pages (\d+)/, catalog)) }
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

/** The pages on which a letter is printed as an empty box, or as a gap, because no font has it. */
export async function pagesMissingLetters(bytes: Uint8Array): Promise<number[]> {
  const { pdf, startOf, object, pages } = openPdf(bytes)
  const missing: number[] = []
  for (const [place, page] of pages.entries()) {
    const contents = /\/Contents (\d+)/.exec(object(page))?.[1]
    if (!contents) continue
    const at = startOf(contents)
    const from = pdf.indexOf('stream\n', at) + 'stream\n'.length
    const head = pdf.toString('latin1', at, from)
    const stream = pdf.subarray(from, from + Number(found(/\/Length (\d+)/, head)))
    const drawing = head.includes('/FlateDecode') ? await promisify(inflate)(stream) : stream
    if (MISSING_GLYPH.test(drawing.toString('latin1'))) missing.push(place + 1)
  }
  return missing
}
