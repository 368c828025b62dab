// A PDF addresses its objects by byte offset, so every replacement here keeps its length.

import { POINTS_PER_INCH } from '../../shared/book/paper/pageSizes'
import type { Layout } from '../../shared/print/job'
import { decimal } from '../../shared/values'
import { unknownForm } from './pdfObjects'

// Chromium starts a line with each key. Inside a string, such as the title, a line break is escaped.
const MEDIA_BOX = /^\n\/MediaBox \[0 0 [\d.]+ [\d.]+\](?:(\n\/Contents \d+ 0 R)\n\/Tabs \/S)?/
const DESTINATIONS = /^\n\/Dests \d+ 0 R/
const LONGEST_ENTRY = 96

/** Replaces each entry that begins with `key` and matches, padded to its old length. Returns how many there were. */
function replaceEntries(
  pdf: Buffer,
  key: string,
  pattern: RegExp,
  replacement: (entry: RegExpExecArray) => string,
): number {
  let count = 0
  for (let at = pdf.indexOf(key); at >= 0; at = pdf.indexOf(key, at + 1)) {
    const entry = pattern.exec(pdf.toString('latin1', at, at + LONGEST_ENTRY))
    if (!entry) continue
    const room = entry[0].length
    pdf.write(replacement(entry).padEnd(room), at, room, 'latin1')
    count++
  }
  return count
}

/**
 * As precise as the space allows. Room for more digits comes from optional white space, and from the tab order, which
 * means nothing in an untagged PDF.
 */
function mediaBox({ width, height }: Layout['sheet'], [entry, contents = '']: RegExpExecArray): string {
  const boxes = [3, 2, 1, 0].map(
    (places) =>
      `/MediaBox[0 0 ${decimal(width * POINTS_PER_INCH, places)} ${decimal(height * POINTS_PER_INCH, places)}]${contents}`,
  )
  return boxes.find((box) => box.length <= entry.length) ?? unknownForm()
}

/** Sets every page's exact size, which Chromium rounds to 1/300 in, and removes the marks. Works in place. */
export function finishPdf(bytes: Uint8Array, { pages, sheet }: Pick<Layout, 'pages' | 'sheet'>): void {
  const pdf = Buffer.from(bytes.buffer, bytes.byteOffset, bytes.byteLength)
  if (replaceEntries(pdf, '\n/MediaBox', MEDIA_BOX, (entry) => mediaBox(sheet, entry)) !== pages) unknownForm()
  replaceEntries(pdf, '\n/Dests', DESTINATIONS, () => '')
}
