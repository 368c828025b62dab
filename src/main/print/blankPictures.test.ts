/*
 * Builds small PDFs around blank pictures and checks that `makeRoom` swaps each for room of the
 * asked length while the cross-reference table still leads to every object. A second test covers a
 * picture that is not found.
 */
import { expect, test } from 'vitest'
import { jpegHeader } from '../../../test/support/printedBook'
import { blankJpeg, makeRoom } from './blankPictures'
import { openPdf } from './pdfObjects'

/** As the browser writes one, with a data stream for each object. */
function pdfOf(streams: Buffer[]): Buffer {
  const starts: string[] = []
  let pdf: Buffer = Buffer.from('%PDF-1.4\n')
  const add = (text: string, data: Buffer = Buffer.alloc(0)) => {
    // An entry of the table has a fixed width of 20 bytes, hence the ten padded digits.
    starts.push(`${String(pdf.length).padStart(10, '0')} 00000 n \n`)
    pdf = Buffer.concat([pdf, Buffer.from(`${starts.length} 0 obj\n${text}`), data, Buffer.from('\nendobj')])
  }
  for (const data of streams) add(`<</Width 70\n/Length ${data.length}>> stream\n`, data)
  add('<</Pages 1 0 R>>')
  const table = `\nxref\n0 ${starts.length + 1}\n0000000000 65535 f \n${starts.join('')}`
  // One more than the length, as the table begins with a line break before `xref`.
  const trailer = `trailer\n<</Root ${starts.length} 0 R>>\nstartxref\n${pdf.length + 1}\n%%EOF`
  return Buffer.concat([pdf, Buffer.from(table + trailer)])
}

const photo = jpegHeader(70, 50)
const blank = (number: number) => blankJpeg(photo, number, { width: 70, height: 50 })

test('each picture gets the place of its blank one, and every object is found again', async () => {
  const text = Buffer.from('words')
  // Picture 1 occurs twice and grows, picture 2 shrinks to 2 bytes, so offsets move both ways.
  const made = makeRoom(
    pdfOf([blank(1), text, blank(2), blank(1), text]),
    new Map([
      [1, 3000],
      [2, 2],
    ]),
  )
  for (const [number, rooms] of made?.rooms ?? []) for (const room of rooms) room.fill(String(number).charCodeAt(0))
  const { stream } = openPdf(made!.pdf)
  const first = '1'.repeat(3000)
  expect(await Promise.all(['1', '2', '3', '4', '5'].map(stream))).toEqual([first, 'words', '22', first, 'words'])
  const end = Buffer.from(made!.pdf).toString('latin1')
  expect(end.slice(Number(/startxref\n(\d+)/.exec(end)?.[1]))).toMatch(/^xref/)
})

// Number 2 is asked for but has no blank in the PDF, so fewer rooms than lengths are found.
test('a picture that the browser has packed anew is noticed', () => {
  expect(
    makeRoom(
      pdfOf([blank(1)]),
      new Map([
        [1, 9],
        [2, 9],
      ]),
    ),
  ).toBeUndefined()
})
