/*
 * Reads marks from a small handmade PDF, and checks that one lacking a needed part is refused.
 */
import { expect, test } from 'vitest'
import { pdfOf } from '../../../test/support/pdfs'
import { readPlaces } from './places'

/**
 * Object 6 leads to 5 and then 3, so the pages run 2, 12, 3. The first mark lies (648 - 576) / 72
 * = 1 inch from the top.
 */
const PDF = `%PDF-1.4
1 0 obj <</Subtype /Image>> stream
8 0 obj <</gone [2 0 R /XYZ 0 0 0]>> endobj
endstream endobj
2 0 obj <</Type /Page /MediaBox [0 0 432 648]>> endobj
12 0 obj <</Type /Page /MediaBox [0 0 432 648]>> endobj
3 0 obj <</Type /Page /MediaBox [0 0 432 648]>> endobj
5 0 obj <</Type /Pages /Kids [2 0 R 12 0 R]>> endobj
6 0 obj <</Type /Pages /Kids [5 0 R 3 0 R]>> endobj
8 0 obj <</a#2520b#2F#25C3#25A9 [12 0 R /XYZ 36 576 0]\n/ch002 [3 0 R /XYZ -.75 648 0]>> endobj
9 0 obj <</Type /Catalog /Pages 6 0 R /Dests 8 0 R>> endobj
`
const TRAILER = 'trailer <</Root 9 0 R>>'

test('each mark gets its page by the order of the page tree, whatever a picture holds', () => {
  expect(readPlaces(pdfOf(PDF, TRAILER))).toEqual({
    pages: 3,
    marks: new Map([
      ['a b/é', { page: 2, left: 0.5, top: 1 }],
      ['ch002', { page: 3, left: -0.75 / 72, top: 0 }],
    ]),
  })
})

// Without ` 12 0 R]` the page tree loses object 12, so the mark that points to it has no page
// number.
test.each(['trailer', '/Dests', '6 0 obj', ' 12 0 R]'])('a file without “%s” is refused', (part) => {
  expect(() => readPlaces(pdfOf(PDF.replace(part, ']'), TRAILER.replace(part, ']')))).toThrow('cannot finish')
})
