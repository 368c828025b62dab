// The objects of a PDF as Chromium writes it: its page tree, fonts and destinations are uncompressed. Do not load pdfjs
// in this process. On Node 20 it replaces `JSON.stringify` and other built-ins with polyfills that are ten times slower.

import { promisify } from 'node:util'
import { inflate } from 'node:zlib'
import { refuse } from '../../shared/errors'
import { APP_NAME } from '../../shared/shell/site'

export function unknownForm(): never {
  refuse(`The browser wrote a kind of PDF that this version of ${APP_NAME} cannot finish.`)
}

export function found(pattern: RegExp, text: string): string {
  return pattern.exec(text)?.[1] ?? unknownForm()
}

/** The end of a PDF, as it must be once its objects have moved. */
export function movedTable(end: Uint8Array, moved: (offset: number) => number): Buffer {
  const text = Buffer.from(end).toString('latin1')
  const offsets = /\d{10}(?= \d{5} n)|(?<=startxref\n)\d+/g
  return Buffer.from(text.replace(offsets, (offset) => String(moved(Number(offset))).padStart(offset.length, '0')))
}

/** The file ends with a table of where each object begins, and its trailer. */
export function openPdf(bytes: Uint8Array) {
  const pdf = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  const table = pdf.lastIndexOf('\nxref\n')
  const end = table < 0 ? unknownForm() : pdf.toString('latin1', table)
  const starts = end.match(/\d{10}(?= \d{5} [fn])/g)?.map(Number) ?? []
  const startOf = (number: string) => starts[Number(number)] ?? unknownForm()
  const object = (number: string) => {
    const start = startOf(number)
    return pdf.toString('latin1', start, pdf.indexOf('endobj', start))
  }
  const stream = async (number: string) => {
    const at = startOf(number)
    const from = pdf.indexOf('stream\n', at) + 'stream\n'.length
    const head = pdf.toString('latin1', at, from)
    const data = pdf.subarray(from, from + Number(found(/\/Length (\d+)/, head)))
    return (head.includes('/FlateDecode') ? await promisify(inflate)(data) : data).toString('latin1')
  }
  const pagesUnder = (node: string): string[] => {
    const kids = /\/Kids \[(.*?)\]/s.exec(object(node))?.[1]
    return kids?.match(/\d+(?= 0 R)/g)?.flatMap(pagesUnder) ?? [node]
  }

  const catalog = object(found(/\ntrailer.*\/Root (\d+)/s, end))
  return { object, stream, catalog, pages: pagesUnder(found(/\/Pages (\d+)/, catalog)) }
}
