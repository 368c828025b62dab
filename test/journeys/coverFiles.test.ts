/*
 * Prints covers in a real hidden page and reads the results back, so the checks are made on
 * finished PDFs and JPEGs, not on markup. Each test lays out a design, `bookWith` puts it into a
 * temporary book, and that book goes with a renderer to an output function such as `coverPdf`. The
 * PDF is then judged by its text runs in points (72 to the inch), its drawn pixels (300 to the
 * inch) or its raw source. Most expected numbers follow from a 6 × 9 in book with 0.125 in of
 * bleed on each outer edge.
 */
import { expect, test } from 'vitest'
import type { Size } from '../../src/desktop/port'
import { coverPdf, coverWrapJpeg, frontJpeg } from '../../src/main/cover/outputs'
import { sheetPdf } from '../../src/main/cover/render'
import type { BookMeta } from '../../src/shared/book/details/details'
import type { CoverDesign } from '../../src/shared/cover/design'
import { borderLayer, imageLayer, textLayer } from '../../src/shared/cover/layers'
import { templateSheet } from '../../src/shared/cover/template'
import { COVER_THEMES } from '../../src/shared/cover/themes'
import { COVER_META, coverOf, startingCover } from '../support/covers'
import { greyPng } from '../support/printedBook'
import { drawnPage, readPdf } from '../support/readPdf'
import { realHiddenPages, rendererOn } from '../support/realShell'
import { tempBook } from '../support/tempBook'
import type { FileTree } from '../support/tempFolder'

/** 200 × 1 pixels, half transparent. */
const CLEAR_PNG = Buffer.from(
  'iVBORw0KGgoAAAANSUhEUgAAAMgAAAABCAYAAACbv+HiAAAAE0lEQVR42mMQUDBoGMWjeBRjxwBRIK8B7DcQPQAAAABJRU5ErkJggg==',
  'base64',
)

/**
 * The page opener and the picture tools come from one `realHiddenPages` call, so a renderer does
 * both kinds of work through the same set of pages.
 */
function realRenderer() {
  const { open, pictures } = realHiddenPages()
  return rendererOn({ openHiddenPage: open, pictures })
}

/**
 * The design goes to disk as JSON, and with `undefined` no design file is written at all. Size and
 * meta are only laid over the returned project object, so the book's files on disk do not have
 * them.
 */
async function bookWith(design: CoverDesign | undefined, files: FileTree, meta?: Partial<BookMeta>) {
  const { project } = await tempBook({ ...files, ...(design && { 'Cover/cover-design.json': JSON.stringify(design) }) })
  return {
    ...project,
    pageSetup: { ...project.pageSetup, size: 'trade6x9' as const },
    meta: { ...COVER_META, ...meta },
  }
}

/**
 * Latin-1 turns each byte into exactly one character, so binary streams cannot upset the text
 * searches made on the PDF.
 */
const source = (pdf: Uint8Array) => Buffer.from(pdf).toString('latin1')

/**
 * Counts on Width and Height following Subtype directly, each on its own line. The lazy match then
 * takes the rest of the dictionary up to the word "stream", where the DCTDecode filter marks JPEG
 * data.
 */
function picturesIn(pdf: Uint8Array): (Size & { jpeg: boolean })[] {
  return [...source(pdf).matchAll(/\/Subtype \/Image\n\/Width (\d+)\n\/Height (\d+)(.*?)stream/gs)].map(
    ([, width, height, rest]) => ({ width: Number(width), height: Number(height), jpeg: rest!.includes('DCTDecode') }),
  )
}

test('each theme prints as one page of the exact size, in its fonts and without its sample words', async () => {
  const host = realRenderer()
  // Target, language and sheet size in points for each theme id. For the first, 936 points are 13
  // in: two covers of 6 in, 0.25 in of bleed and 0.75 in of spine for 300 pages. Its height is
  // 9.25 × 72 = 666.
  const prints = {
    top: ['kdp-paperback', 'en', [936, 666]],
    low: ['kdp-hardcover', 'en', [1012.32, 738]],
    framed: ['lulu-paperback', 'he', [934.97, 666]],
  } as const
  for (const { id } of COVER_THEMES) {
    const [target, language, size] = prints[id]
    // The space and the # in the file name have to be escaped in an address, or the part after #
    // would be read as a fragment and the picture not found.
    const design = startingCover(id, { picture: { file: 'Cover/a #1.png', ratio: 1.5 } })
    const project = await bookWith(design, { 'Cover/a #1.png': greyPng(20, 30) }, { language })
    const { pdf } = await coverPdf(host, project, { target, pages: 300 })
    const [page, ...more] = await readPdf(pdf, 0)
    expect(more).toEqual([])
    expect(page!.size).toEqual(size.map((points) => expect.closeTo(points, 1)))
    // Spaces and capitals are dropped so that line breaks, spaced letters or a theme in capitals
    // cannot hide a word from the two checks.
    const words = page!.body.replace(/\s/g, '').toLowerCase()
    expect(words).toContain('martaellison')
    expect(words).not.toMatch(/genre|hooks|closing|edition|lorem/)
    // The description belongs to the back cover, which lies left of the sheet's middle in English
    // but right of it in Hebrew, where the book is bound on the other side.
    const description = page!.runs.find(({ text }) => text.includes('keeper'))!
    expect(description.left > size[0] / 2).toBe(language === 'he')
    // An embedded font subset carries a tag and a plus sign before its name, so this shows that
    // the font travels inside the PDF.
    expect(source(pdf)).toMatch(/\/FontName \/\w+\+EBGaramond/)
    expect(source(pdf)).not.toContain('/ShadingType')
  }
})

test('a fitted title is fitted to the words it has now, not to those the designer last saw', async () => {
  const host = realRenderer()
  // The stored `fitted` size of 30 is stale on purpose. "Ebb" has room at the full 40, so a result
  // of 30 would mean the stored size had been printed.
  const design = coverOf([textLayer('title', 'front', { size: 40, fit: true, fitted: 30 })])
  async function printed(title: string) {
    const { pdf } = await coverPdf(host, await bookWith(design, {}, { title }), {
      target: 'copies-paperback',
      pages: 100,
    })
    return (await readPdf(pdf, 0))[0]!.runs
  }
  expect((await printed('Ebb'))[0]!.size).toBeCloseTo(40, 0)
  const long = await printed('The Long Way Home Across the Salt Marsh at Low Tide')
  // From the left of the first run to the right of the last, the long title must fill 0.8 of the 6
  // in cover, which is 4.8 in, to within 0.05 in.
  expect((long.at(-1)!.right - long[0]!.left) / 72).toBeCloseTo(0.8 * 6, 1)
})

test.each(COVER_THEMES)('in "$id", a long title runs to several lines, the largest of the front', async ({ id }) => {
  const title = 'The Long Way Home Across the Salt Marsh at Low Tide'
  const book = await bookWith(startingCover(id), {}, { title, year: '1987' })
  const { pdf } = await coverPdf(realRenderer(), book, { target: 'kdp-paperback', pages: 200 })
  const [page] = await readPdf(pdf, 0)
  const [width = 0] = page!.size
  // The trimmed front cover, in points: it ends 0.125 in before the sheet's right edge and begins
  // 6 in further left.
  const [left, right] = [width - 6.125 * 72, width - 0.125 * 72]
  const front = page!.runs.filter((run) => run.left > left)
  const largest = Math.max(...front.map(({ size }) => size))
  // Runs within 0.1 point of the largest size count as the title. The next check then fails if
  // other words are as large, or if the title is broken inside a word.
  const lines = front.filter(({ size }) => size > largest - 0.1)
  const printed = lines.map(({ text }) => text).join(' ')
  expect(printed.toLowerCase()).toBe(title.toLowerCase())
  // One line may come as several runs, so lines are counted by their distinct rounded baselines.
  expect(new Set(lines.map(({ baseline }) => Math.round(baseline))).size).toBeGreaterThan(1)
  // Inside the frame of the theme that has one.
  expect(Math.min(...lines.map((line) => Math.min(line.left - left, right - line.right)))).toBeGreaterThan(0.3 * 72)
})

test('a long subtitle ends above the picture, which would cover its last lines', async () => {
  const subtitle =
    'How to Keep a Lamp Burning, Read the Tides and Find Time for the People You Love on the Busiest of Days'
  const design = startingCover('top', { picture: { file: 'Cover/a.png', ratio: 1.5 } })
  const book = await bookWith(design, { 'Cover/a.png': greyPng(20, 30) }, { subtitle })
  const { pdf } = await coverPdf(realRenderer(), book, { target: 'kdp-paperback', pages: 200 })
  const picture = design.layers.find(({ kind }) => kind === 'image')!
  const runs = (await readPdf(pdf, 0))[0]!.runs
  // The picture's `y` is a share of the 9 in height, below 0.125 in of bleed. With a `y` of 0.5,
  // its top would be at 4.625 in, or 333 points, and only runs with a baseline above that are
  // kept.
  const above = runs.filter(({ baseline }) => baseline < (0.125 + 9 * picture.y) * 72)
  expect(
    above
      .map(({ text }) => text)
      .join(' ')
      .toLowerCase(),
  ).toContain(subtitle.toLowerCase())
})

test('one enormous word breaks at its syllables, and leaves the title large', async () => {
  const meta = { title: 'Die Straßenbahnfahrkartenkontrolleurin', language: 'de' }
  const book = await bookWith(startingCover('top'), {}, meta)
  const { pdf } = await coverPdf(realRenderer(), book, { target: 'kdp-paperback', pages: 200 })
  const runs = (await readPdf(pdf, 0))[0]!.runs
  const size = Math.max(...runs.map((run) => run.size))
  // The pieces are joined without spaces, so the hyphen at the end of a line shows up inside the
  // word, as in "fahr-karten".
  const title = runs.filter((run) => run.size === size).map(({ text }) => text)
  expect(title.join('').toLowerCase()).toContain('fahr-karten')
  expect(size).toBeGreaterThan(25)
})

test('a frame on the back leaves the barcode’s box out', async () => {
  const design = coverOf([borderLayer('back', '#ff0000', { inset: 0.3, weight: 6 })], { background: '#0000ff' })
  const { pdf } = await coverPdf(realRenderer(), await bookWith(design, {}), { target: 'kdp-paperback', pages: 200 })
  const { colorAt } = await drawnPage(pdf, 1)
  // Takes inches from the sheet's top left corner and turns them into pixels.
  const at = (x: number, y: number) => colorAt(x * 300, y * 300)
  // The back's trim ends at 6.125 in across and 9.125 in down. Less the 0.3 in inset and half of
  // the 6 point line, the frame's middle runs at about 5.78 in and 8.78 in. Each side is probed
  // once outside the barcode's box, where it is red, and once inside, where the blue background
  // shows.
  const colors = [at(5.78, 7), at(5.78, 8), at(3, 8.78), at(5, 8.78)]
  expect(colors).toEqual(['ff0000', '0000ff', 'ff0000', '0000ff'])
})

test('a picture across the whole cover reaches every edge of the page, at any trim', async () => {
  const host = realRenderer()
  // The red background would show at any edge that the grey picture fails to reach.
  const design = coverOf([imageLayer('grey.png', 1, 'whole', { fill: true })], { background: '#ff0000' })
  const book = await bookWith(design, { 'grey.png': greyPng(20, 20) })
  for (const size of ['k506x781', 'a4'] as const) {
    const { pdf } = await coverPdf(
      host,
      { ...book, pageSetup: { ...book.pageSetup, size } },
      { target: 'kdp-paperback', pages: 123 },
    )
    const { width, height, colorAt } = await drawnPage(pdf, 1)
    const edges = [colorAt(99, 0), colorAt(99, height - 1), colorAt(0, 99), colorAt(width - 1, 99)]
    expect(edges, size).toEqual(edges.map(() => colorAt(99, 99)))
  }
})

test('a large photo goes into the PDF as a smaller JPEG, a clear picture as it is, and a damaged one not at all', async () => {
  const host = realRenderer()
  // A `w` of 0.25 makes the photo 1.5 in wide on a 6 in cover, so its 2000 pixels come down to
  // 600, or 400 to the inch. The clear picture is far denser than that and still keeps its 200
  // pixels, since JPEG has no transparency.
  const small = (file: string, w: number) => imageLayer(file, 1, 'front', { w })
  const design = coverOf([small('photo.png', 0.25), small('clear.png', 0.03)])
  const clear = await bookWith(design, { 'photo.png': greyPng(2000, 2000), 'clear.png': CLEAR_PNG })
  const pictures = picturesIn((await coverPdf(host, clear, { target: 'kdp-paperback' })).pdf)
  expect(pictures).toContainEqual({ width: 600, height: 600, jpeg: true })
  expect(pictures).toContainEqual({ width: 200, height: 1, jpeg: false })

  const damaged = await bookWith(design, { 'photo.png': 'no picture', 'clear.png': CLEAR_PNG })
  await expect(coverPdf(host, damaged, { target: 'kdp-paperback' })).rejects.toThrow('could not be read: photo.png')
})

test('the pictures have their exact sizes, from a design and from an uploaded cover', async () => {
  const host = realRenderer()
  const design = startingCover('top')
  const meta = { printCover: 'Cover/own.pdf', printCoverFor: { pages: 200, paper: 'cream' as const } }
  // At 100 pixels to the inch this picture is 12.75 × 9.25 in, which leaves 0.5 in of spine for
  // 200 pages.
  const uploaded = await bookWith(undefined, { 'Cover/own.pdf.png': greyPng(1275, 925) }, meta)
  for (const project of [await bookWith(design, {}), uploaded]) {
    expect(await host.shell.pictures.size(await frontJpeg(host, project, design))).toEqual({
      width: 2000,
      height: 3000,
    })
    const { jpeg, spine } = await coverWrapJpeg(host, project, { target: 'kdp-paperback', pages: 400 })
    // At 400 pages the spine is 1 in and the sheet 13.25 × 9.25 in, so a width of 1600 gives a
    // height of 1117. The uploaded cover was made for half that spine, hence the note below.
    expect([await host.shell.pictures.size(jpeg), spine]).toEqual([{ width: 1600, height: 1117 }, 1])
  }
  expect((await coverPdf(host, uploaded, { target: 'kdp-paperback', pages: 400 })).notes).toEqual([
    expect.stringMatching('too narrow'),
  ])
})

test('the template tells the figures of its own sheet', async () => {
  // Forty pages make a spine of 0.1 in, so the sheet is 12.35 in or 889.2 points wide. The title's
  // & and angle brackets must come out as text, not as markup.
  const sheet = templateSheet('Salt & <Sea>', 'trade6x9', { pages: 40, paper: 'cream', bound: 'right' })
  const [page] = await readPdf(await sheetPdf(realRenderer(), await bookWith(undefined, {}), sheet), 0)
  expect(page!.size).toEqual([889.2, 666])
  for (const words of ['Salt & <Sea>', '12.35 × 9.25 in', '0.063 in clear', 'Too thin for words', 'lower left'])
    expect(page!.body.replace(/\s+/g, ' ')).toContain(words)
})
