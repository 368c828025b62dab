// Reads page sizes, fonts and picture placements from a PDF. It looks only for the few operators that matter, which is
// some twenty times as fast as having pdf.js list every glyph, and enough for files that we made ourselves.

import { inflateSync } from 'node:zlib'
import {
  decodePDFRawStream,
  ParseSpeeds,
  PDFArray,
  PDFDict,
  PDFDocument,
  PDFName,
  PDFNumber,
  type PDFPage,
  PDFRawStream,
} from '@cantoo/pdf-lib'
import { POINTS_PER_INCH } from '../../shared/book/paper/pageSizes'
import type { PageFacts, PdfFacts, PlacedImage } from '../../shared/orders/findings'

type Matrix = [a: number, b: number, c: number, d: number, e: number, f: number]

const IDENTITY: Matrix = [1, 0, 0, 1, 0, 0]
/** A string is matched only to be skipped: its words could look like operators. So is an inline picture's data. */
const OPERATORS = /\((?:\\.|[^\\()])*\)|(?<![^\s\])>])(?:(q|Q|cm|Do|Tf)|BI(\s.*?)\sID\s.*?\sEI)(?![^\s/[(<])/gs
/** Room for the six numbers of a matrix. */
const LONGEST_OPERANDS = 160

function entry(dict: unknown, key: string) {
  return dict instanceof PDFDict ? dict.lookup(PDFName.of(key)) : undefined
}

function items(list: unknown) {
  return list instanceof PDFArray ? list.asArray().map((_, index) => list.lookup(index)) : []
}

const numberOf = (value: unknown) => (value instanceof PDFNumber ? value.asNumber() : 0)
const nameOf = (value: unknown) => (value instanceof PDFName ? value.decodeText() : undefined)

function textOf(stream: unknown): string {
  if (!(stream instanceof PDFRawStream)) return ''
  const deflated = nameOf(entry(stream.dict, 'Filter')) === 'FlateDecode'
  return (deflated ? inflateSync(stream.contents) : Buffer.from(decodePDFRawStream(stream).decode())).toString('latin1')
}

/** As the operator `cm`: `inner` applies first. */
function concat(inner: number[], [A, B, C, D, E, F]: Matrix): Matrix {
  const [a = 1, b = 0, c = 0, d = 1, e = 0, f = 0] = inner
  return [a * A + b * C, a * B + b * D, c * A + d * C, c * B + d * D, e * A + f * C + E, e * B + f * D + F]
}

/** The glyphs of a Type 3 font are drawings in the file itself. Chromium writes CFF and variable fonts so. */
function isEmbedded(font: unknown): boolean {
  if (!font || nameOf(entry(font, 'Subtype')) === 'Type3') return true
  const descriptor = entry(items(entry(font, 'DescendantFonts'))[0] ?? font, 'FontDescriptor')
  return ['FontFile', 'FontFile2', 'FontFile3'].some((key) => entry(descriptor, key))
}

function readPage(page: PDFPage): PageFacts {
  const view = page.getCropBox()
  const fonts = new Map<unknown, PageFacts['fonts'][number]>()
  const images: PlacedImage[] = []

  function place(pixelsWide: number, pixelsHigh: number, [a, b, c, d, e, f]: Matrix): void {
    images.push({
      pixelsWide,
      pixelsHigh,
      inchesWide: Math.hypot(a, b) / POINTS_PER_INCH,
      inchesHigh: Math.hypot(c, d) / POINTS_PER_INCH,
      left: (e + Math.min(0, a) + Math.min(0, c) - view.x) / POINTS_PER_INCH,
      top: (view.y + view.height - f - Math.max(0, b) - Math.max(0, d)) / POINTS_PER_INCH,
    })
  }

  /** `within` holds the forms that are being drawn, so that one which draws itself comes to an end. */
  function walk(content: string, resources: unknown, start: Matrix, within: unknown[]): void {
    const saved: Matrix[] = []
    let matrix = start
    for (const { 1: operator, 2: inlineImage, index } of content.matchAll(OPERATORS)) {
      const before = () => content.slice(Math.max(0, index - LONGEST_OPERANDS), index).trimEnd()
      const resourceId = () => /\/([^\s/]+)[^/]*$/.exec(before())?.[1] ?? ''
      if (operator === 'q') saved.push(matrix)
      else if (operator === 'Q') matrix = saved.pop() ?? matrix
      else if (operator === 'cm') matrix = concat(before().split(/\s+/).slice(-6).map(Number), matrix)
      else if (operator === 'Tf') {
        const font = entry(entry(resources, 'Font'), resourceId())
        if (!fonts.has(font))
          fonts.set(font, { name: nameOf(entry(font, 'BaseFont')) ?? resourceId(), embedded: isEmbedded(font) })
      } else if (operator === 'Do') {
        const object = entry(entry(resources, 'XObject'), resourceId())
        if (!(object instanceof PDFRawStream) || within.includes(object)) continue
        const field = (key: string) => entry(object.dict, key)
        if (nameOf(field('Subtype')) === 'Image') place(numberOf(field('Width')), numberOf(field('Height')), matrix)
        else {
          const inForm = concat(items(field('Matrix')).map(numberOf), matrix)
          walk(textOf(object), field('Resources') ?? resources, inForm, [...within, object])
        }
      } else if (inlineImage) {
        const pixels = (key: RegExp) => Number(key.exec(inlineImage)?.[1] ?? 0)
        place(pixels(/\/W(?:idth)?\s+(\d+)/), pixels(/\/H(?:eight)?\s+(\d+)/), matrix)
      }
    }
  }

  const contents = page.node.Contents()
  const streams = contents instanceof PDFArray ? items(contents) : [contents]
  walk(streams.map(textOf).join('\n'), page.node.Resources(), IDENTITY, [])
  return {
    width: view.width / POINTS_PER_INCH,
    height: view.height / POINTS_PER_INCH,
    fonts: [...fonts.values()],
    images,
  }
}

export async function readPdfFacts(data: Uint8Array): Promise<PdfFacts> {
  const document = await PDFDocument.load(data, { updateMetadata: false, parseSpeed: ParseSpeeds.Fastest })
  return { pages: document.getPages().map(readPage) }
}
