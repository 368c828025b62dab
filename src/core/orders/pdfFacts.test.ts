/*
 * Builds small PDF files in memory, reads them back with readPdfFacts, and checks the findings
 * that judgePrintFile draws from those facts. The shared builder makes pages of exactly the wanted
 * size, and by default enough of them, so that a finding comes from what the test adds. The last
 * test looks at the facts themselves, for a content stream written by hand.
 */
import { PDFDocument, PDFName, StandardFonts } from '@cantoo/pdf-lib'
import { expect, test } from 'vitest'
import { greyPng } from '../../../test/support/printedBook'
import { judgePrintFile } from '../../shared/orders/findings'
import { readPdfFacts } from './pdfFacts'

const INTERIOR = { what: 'interior', width: 6.25, height: 9.25, minPages: 4, maxPages: 800 } as const

async function book(pages = 10) {
  const document = await PDFDocument.create()
  for (let page = 0; page < pages; page++) document.addPage([450, 666])
  const page = (number: number) => document.getPage(number - 1)
  return {
    document,
    page,
    /** Six inches wide, an inch below the page's top. */
    async picture(number: number, pixelsWide: number, pixelsHigh = pixelsWide / 2) {
      const image = await document.embedPng(new Uint8Array(greyPng(pixelsWide, pixelsHigh)))
      page(number).drawImage(image, { x: 9, y: 666 - 72 - 216, width: 432, height: 216 })
    },
    // Without the option, saving a document that has no pages would add one, and the case of 0
    // pages could not be tested.
    judge: async () => judgePrintFile(await readPdfFacts(await document.save({ addDefaultPage: false })), INTERIOR),
  }
}

test('finds blurred and soft pictures on their pages, by the worse of their two densities', async () => {
  const { picture, judge } = await book()
  // Over 6 by 3 inches the first three give 300, 150 and 100 pixels an inch. The last has 300
  // across but 420 / 3 = 140 down, and the lower one counts.
  await Promise.all([picture(2, 1800), picture(3, 900), picture(5, 600), picture(8, 1800, 420)])
  const box = { left: 0.125, top: 1, width: 6, height: 3 }
  expect(await judge()).toMatchObject([
    {
      kind: 'problem',
      text: 'The book: 2 pictures on pages 5 and 8 would print blurred (100 pixels an inch; 300 are wanted). Use a larger original, at least 1800 pixels wide at that size, or make the picture smaller on the page.',
      pages: [5, 8],
      marks: [
        {
          ...box,
          page: 5,
          note: 'Prints at 100 pixels an inch: blurred. Needs an original at least 1800 pixels wide.',
        },
        { ...box, page: 8, note: expect.stringContaining('140 pixels') },
      ],
    },
    {
      kind: 'warning',
      text: 'The book: a picture on page 3 may print a little soft (150 pixels an inch; 300 are wanted).',
    },
  ])
})

test('names a font that is not in the file once, with every page that uses it', async () => {
  const { document, page, judge } = await book()
  // A standard font is only named in the file, without its outlines. Page 8 comes twice to show
  // that it is listed once.
  for (const number of [3, 8, 8])
    page(number).drawText('Tide', { font: await document.embedFont(StandardFonts.TimesRoman) })
  expect(await judge()).toMatchObject([
    { text: expect.stringContaining('the font Times Roman is not inside the file (pages 3 and 8).'), pages: [3, 8] },
  ])
})

// An excess of 0.01 in is tolerated and 0.03 in is not. Six pages are too many to list, so the
// text counts them and names three.
test.each([
  [[4], 0.01, undefined],
  [[4], 0.03, 'page 4 is 6.28 in × 9.25 in; the printer needs 6.25 in × 9.25 in'],
  [[2, 5, 9], 0.5, 'pages 2, 5 and 9 are 6.75 in'],
  [[1, 2, 3, 4, 5, 6], -1, '6 pages (1, 2, 3…) are 5.25 in'],
])('pages %j that are %d in too wide', async (pages, excess, says) => {
  const { page, judge } = await book()
  for (const number of pages) page(number).setWidth(450 + 72 * excess)
  expect(await judge()).toMatchObject(says ? [{ text: expect.stringContaining(says), pages }] : [])
})

test.each([
  [0, 'The book file has no pages in it. Make the files again.'],
  [3, 'The book has 3 pages; printed copies need at least 4.'],
  [801, 'The book has 801 pages; printed copies can have at most 800.'],
])('a book of %i pages', async (pages, text) => {
  expect(await (await book(pages)).judge()).toMatchObject([{ kind: 'problem', text }])
})

test('follows forms with their matrices, and is not misled by strings, inline data or a stray restore', async () => {
  const { document, page } = await book(1)
  const { context } = document
  const image = context.register(context.stream('', { Subtype: 'Image', Width: 300, Height: 100 }))
  // The reference is taken before the form exists so that the form can draw itself; a reader that
  // followed this without a stop would never end.
  const form = context.nextRef()
  const Resources = { XObject: { Picture: image, Itself: form } }
  context.assign(
    form,
    context.flateStream('72 0 0 36 0 0 cm /Picture Do /Itself Do', {
      Subtype: 'Form',
      Matrix: [2, 0, 0, 2, 0, 0],
      Resources,
    }),
  )
  // The q and cm inside the string are text, even after its escaped bracket. The eight bytes after
  // ID are pixels, 2 × 4 at 8 bits, and not restores.
  const content = `Q 1 0 0 1 72 0 cm BT /Drawn 9 Tf (a \\) q 9 0 0 9 0 0 cm b) Tj ET /Form Do
    q 0 72 -144 0 144 0 cm BI /W 2 /H 4 /BPC 8 /CS /G ID Q Q Q Q  EI Q`
  const { node } = page(1)
  node.set(PDFName.of('Contents'), context.register(context.stream(content)))
  node.set(PDFName.of('Resources'), context.obj({ XObject: { Form: form }, Font: { Drawn: { Subtype: 'Type3' } } }))

  // The form's matrix doubles 72 × 36 points to 144 × 72, which is 2 by 1 inches. The inline
  // picture lies on its side: its width runs 72 points up and its height 144 points to the left.
  // Both reach 72 points above the page's foot, so top is (666 − 72) / 72 = 8.25.
  expect((await readPdfFacts(await document.save())).pages[0]).toMatchObject({
    fonts: [{ embedded: true }],
    images: [
      { pixelsWide: 300, pixelsHigh: 100, inchesWide: 2, inchesHigh: 1, left: 1, top: 8.25 },
      { pixelsWide: 2, pixelsHigh: 4, inchesWide: 1, inchesHigh: 2, left: 1, top: 8.25 },
    ],
  })
})
