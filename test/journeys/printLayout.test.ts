/*
 * Sets made-up books in a real browser through countPages and layOut, reads the PDF back, and
 * checks where words, heads, folios, pictures and fonts came out. The usual path is the same:
 * press() gives a print function, the test builds HTML from small chapter and picture helpers, and
 * the expectations look at the list of printed pages. Positions read from the PDF are in points,
 * 72 to the inch, while margins in the options are in inches. Each press() has a folder of its
 * own, and pictures that a test adds must be written there before it prints.
 */
import { writeFileSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import type { HiddenPage, PageOptions } from '../../src/desktop/port'
import { countPages, layOut } from '../../src/main/print/layout'
import { PAGE_SIZES, type PageSizeId } from '../../src/shared/book/paper/pageSizes'
import { escapeAttribute } from '../../src/shared/escapeHtml'
import { fontValue } from '../../src/shared/fonts/fontList'
import type { PrintJob } from '../../src/shared/print/job'
import { BUILT_IN_POD } from '../../src/shared/print/podSpec'
import { numberedBook } from '../support/numberedBook'
import {
  chapter,
  contents,
  frontPage,
  greyPng,
  type JobOptions,
  pageBreak,
  picture,
  printJob,
  prose,
  randomNumbers,
} from '../support/printedBook'
import { drawnPage, readPdf } from '../support/readPdf'
import { realHiddenPages, rendererOn } from '../support/realShell'
import { tempFolder } from '../support/tempFolder'

/**
 * Nobody keeps the controller of this signal, so it can't be aborted.
 */
const never = new AbortController().signal

/** Lays books out in a real browser. Their folder holds the picture "p.png". */
function press(adapt = (page: HiddenPage) => page) {
  const pages = realHiddenPages()
  // The spy still does the real conversion; it is there so that a test can count the calls.
  const pictures = { ...pages.pictures, toJpeg: vi.fn(pages.pictures.toJpeg) }
  // Each page that the host opens goes through adapt first, where a test can replace one of its
  // methods to cause a failure.
  const host = rendererOn({ pictures, openHiddenPage: (options: PageOptions) => pages.open(options).then(adapt) })
  const folder = tempFolder({ 'p.png': greyPng(300, 200) })
  const jobOf = (html: string, options?: JobOptions): PrintJob => printJob(html, { folder, ...options })
  return {
    browser: pages,
    pictures,
    folder,
    // Count and print build their job in the same way, so the same arguments give results that can
    // be compared.
    count: (html: string, options?: JobOptions) => countPages(host, jobOf(html, options), never),
    async print(html: string, options?: JobOptions) {
      const layout = await layOut(host, jobOf(html, options), never)
      // What the printer says of so short a book is beside the point here.
      const warnings = layout.warnings.filter(
        (warning) => !/need at least \d+ pages|^A picture fills|dots per inch|^Printed copies come in/.test(warning),
      )
      return { ...layout, warnings, printed: await readPdf(layout.pdf, options?.setup?.margins?.top) }
    },
  }
}

const filling = picture('p.png', 'page', 'fills-page')

describe('random books of numbered words', () => {
  // Each seed comes with other options, so that trims, bleed, chapter starts, a pod and a
  // right-to-left language are covered between them without trying each combination.
  const cases: [seed: number, JobOptions][] = [
    [1, {}],
    [2, { setup: { bleed: true }, style: { chapterStart: 'next', dropCap: 3, paragraphs: 'spaced' } }],
    [3, { setup: { size: 'k506x781', fontSize: '12.5pt' }, style: { workbook: true, lineSpacing: 1.6 } }],
    [4, { setup: { size: 'k825x6' }, pod: BUILT_IN_POD, style: { justify: false } }],
    [5, { language: 'he', setup: { bleed: true, margins: { top: 0.75, bottom: 0.75, left: 1, right: 0.5 } } }],
  ]

  test.each(cases)('book %i keeps every word, every side and every number of its contents', async (seed, options) => {
    const { print, count } = press()
    const book = numberedBook(seed)
    const { printed, pages, problems, warnings, links } = await print(book.html, options)
    // Compared as one object, so that a failure shows the problems and warnings next to the page
    // count.
    expect({ problems, warnings, pages }).toEqual({ problems: [], warnings: [], pages: printed.length })
    expect((await count(book.html, options)).pages).toBe(pages)

    // Words have the form w12x. The x at the end keeps w1 from being found inside w12. Each match
    // is paired with its page, counted from 1.
    const pagesOfWords = printed.flatMap(({ body }, place) =>
      (body.match(/w\d+x/g) ?? []).map((word) => [word, place + 1] as const),
    )
    // Both lists are sorted because the order of reading doesn't matter here. A word that is lost,
    // doubled or cut in two still makes them differ.
    expect(pagesOfWords.map(([word]) => word).sort()).toEqual(book.words.toSorted())
    const pageOf = new Map<string, number>(pagesOfWords)

    // A parity of 1 asks for an odd page and 0 for an even one. A start that names none must be
    // odd, unless the style lets chapters begin on the next page; then its side is not checked.
    const usual = options.style?.chapterStart === 'next' ? undefined : 1
    for (const { word, parity = usual } of book.starts)
      if (parity !== undefined && parity !== 'any') expect(pageOf.get(word)! % 2, `the side of ${word}`).toBe(parity)

    const openings = book.chapters.map(({ word }) => pageOf.get(word)!)
    // The first chapter's folio keeps the parity of its page: 1 if it opens on page 9, 2 if on
    // page 8. The others follow by distance, so openings on pages 9 and 15 give the folios 1 and
    // 7.
    const firstFolio = openings[0]! % 2 ? 1 : 2
    const folios = openings.map((page) => page - openings[0]! + firstFolio)
    // Before the first chapter, a run of digits alone is a number in the contents. The book's
    // words don't match, as they contain letters.
    const numbers = printed
      .slice(0, openings[0]! - 1)
      .flatMap(({ runs }) => runs.filter(({ text }) => /^\d+$/.test(text)))
    expect(numbers.map(({ text }) => Number(text))).toEqual(folios)
    // Links lead to pages counted from the front of the file, while the contents show folios, so
    // the two are compared with different lists.
    expect(links.map(({ to }) => to)).toEqual(openings)
    expect(openings.map((page) => printed[page - 1]!.folio)).toEqual(folios.map(String))
  })
})

test('heads and folios stand where a book has them, and no link is live', async () => {
  const html = [
    frontPage('title', '<p class="book-title">Tides</p>'),
    contents([
      { id: 'part', title: 'Ebb' },
      { id: 'one', title: 'One' },
    ]),
    '<section id="part" class="chapter body-page part-page first-chapter"><h1>Ebb</h1></section>',
    chapter(
      'one',
      'The “Sea” \\ "x"',
      `<p><a href="https://example.org">a</a></p>${pageBreak()}<p>b</p>${pageBreak()}<p>c</p>`,
    ),
    chapter(
      'two',
      'Two',
      `<p>d</p>${filling}${pageBreak()}${picture('p.png', 'full', 'alone')}${pageBreak('verso')}<p>e</p>`,
    ),
    '<section class="chapter body-page part-page"><h1>Flood</h1></section>',
  ].join('')
  const { printed, pdf } = await press().print(html, { title: 'High "Tides"' })
  // One string for each page, with its head and its folio. The part page counts as 1 but shows
  // nothing, so chapter One opens with folio 3 and no head. After that, even pages have the book's
  // title and odd ones the chapter's. Empty pages, part pages and the picture that fills its page
  // have neither.
  expect(printed.map(({ head, folio }) => `${head}|${folio}`)).toEqual([
    ...['|', '|', '|', '|', '|', '|'],
    ...['|3', 'HIGHTIDES|4', 'THE“SEA”\\"X"|5', '|'],
    ...['|7', '|', 'TWO|9', 'HIGHTIDES|10', '|'],
  ])
  expect(printed.some(({ liveLinks }) => liveLinks > 0)).toBe(false)
  // Named destinations would be left in the file by the links of the contents, so their absence is
  // checked apart from the live links.
  expect(Buffer.from(pdf).includes('/Dests')).toBe(false)
})

test('page breaks in a row leave a page empty, and one at a chapter’s end chooses the next one’s side', async () => {
  const table = `<table><tr><td><p>c</p>${pageBreak('recto')}</td></tr></table>`
  const html =
    chapter('one', 'One', `<p>a</p>${pageBreak()}${pageBreak()}<p>b</p>${table}${pageBreak('recto')}`) +
    chapter('two', 'Two', `<p>d</p>${pageBreak()}`, 'opens-next')
  const { printed } = await press().print(html)
  // The two breaks in a row leave page 2 empty. The break inside the table cell adds no page, so b
  // and c share page 3. The recto break at the end of One overrules opens-next and moves Two from
  // page 4 to page 5. The break at the very end adds nothing.
  expect(printed.map(({ body }) => body.replace(/\s/g, ''))).toEqual(['Onea', '', 'bc', '', 'Twod'])
})

test.each([
  ['en', [72, 36], [36, 72]],
  ['he', [36, 72], [72, 36]],
])('in “%s” the text keeps its margins, and the wider one lies at the binding', async (language, odd, even) => {
  // The margins of 1 and 0.5 in are the 72 and 36 points of the cases above. An English book is
  // bound at the left of its odd pages and a Hebrew one at the right, so the pairs change places.
  const margins = { top: 0.75, bottom: 0.75, left: 1, right: 0.5 }
  const html = chapter('one', 'One', prose(6) + filling + prose(1) + filling + prose(1))
  const { printed } = await press().print(html, { language, setup: { margins } })
  expect(printed).toHaveLength(4)
  for (const [place, { runs }] of printed.entries()) {
    // The place counts from 0, so place 0 is page 1 and takes the odd pair.
    const [left, right] = place % 2 ? even : odd
    expect(Math.abs(Math.min(...runs.map((run) => run.left)) - left!)).toBeLessThan(1)
    // 432 points are the 6 in width of the page. What remains beyond the rightmost run is the
    // right margin, which may be off by less than a point.
    expect(Math.abs(432 - Math.max(...runs.map((run) => run.right)) - right!)).toBeLessThan(1)
  }
})

test.each(['en', 'he'])('in “%s” a long word and a wide table leave the type its size', async (language) => {
  const long = 'W'.repeat(90)
  const table = `<table><tr><td>${long}</td><td>${long}</td></tr></table>`
  const html = chapter('one', 'One', `<p>${long}</p><p>plain</p>${pageBreak('recto')}${table}${filling}`)
  const { printed, warnings } = await press().print(html, { language })
  // If the browser had shrunk the page to fit the long word or the table, this size would have
  // dropped below 11.
  expect(printed[0]!.runs.find(({ text }) => text === 'plain')!.size).toBeCloseTo(11, 1)
  expect(printed[0]!.body.match(/W/g)).toHaveLength(90)
  // The long word in the paragraph breaks inside its line and needs no warning. The table can't be
  // fitted, and the recto break has put it on page 3.
  expect(warnings).toEqual([expect.stringMatching(/^PAST THE MARGIN: something on page 3 is/)])
})

test('a table’s heading row stands on each of its pages, and on none alone', async () => {
  const rows = (cell: string, count: number) => `<tr><td>${cell}</td></tr>`.repeat(count)
  const table = (cells: string) => `<table><tr><th>Heading</th></tr>${cells}</table>`
  const html = `<p>a</p>${table(rows('b', 60))}${table(rows(picture('p.png', 'full'), 4))}`
  const { printed } = await press().print(chapter('one', 'One', html))
  // A page without the heading would give undefined. A heading left alone at the foot, where the
  // first table ends and the second begins, would give 2.
  expect(printed.map(({ body }) => body.match(/Heading/g)?.length)).toEqual([1, 1, 1, 1, 1])
})

test('a book that the browser shrinks all the same is refused', async () => {
  // The block is 7 in wide on a page of 6 in. A browser may answer that by scaling the whole print
  // down, type included, so the job has to fail and not return a PDF with the wrong sizes.
  const html = `${chapter('one', 'One', prose(1))}<div style="width: 7in; height: 1in"></div>`
  await expect(press().print(html)).rejects.toThrow('could not be set at its true size')
})

test.each([false, true])('every trim comes out at its exact size (bleed: %s)', { timeout: 180_000 }, async (bleed) => {
  const { print } = press()
  for (const [size, { width, height }] of Object.entries(PAGE_SIZES)) {
    const setup = { size: size as PageSizeId, bleed: bleed || undefined }
    const { printed } = await print(`<section class="chapter plain-page">${filling}${pageBreak()}<p>a</p></section>`, {
      setup,
    })
    // Bleed adds 0.125 in to the width, for the outer edge alone, and 0.25 in to the height, for
    // top and bottom. A trim of 6 by 9 in becomes 6.125 by 9.25 in, or 441 by 666 points.
    const exact = (bleed ? [width + 0.125, height + 0.25] : [width, height]).map((inches) =>
      expect.closeTo(inches * 72, 3),
    )
    expect(
      printed.map((page) => page.size),
      size,
    ).toEqual([exact, exact])
  }
})

test('the fonts are in the file, also one that only a running head needs', async () => {
  const html = chapter('one', 'One', `<p><em>slanted</em> <strong>bold</strong></p>${prose(6)}`)
  // The title is in Hebrew letters and the chapter is not, so the running head needs glyphs that
  // nothing else on the pages asks for.
  const { pdf } = await press().print(html, { title: 'גאות', setup: { fontFamily: fontValue('Frank Ruhl Libre') } })
  // In latin1 each byte becomes one character, so a pattern can search the binary file without
  // damaging it.
  const descriptors = Buffer.from(pdf)
    .toString('latin1')
    .match(/\/Type \/FontDescriptor[^>]*/g)!
  expect(descriptors.length).toBeGreaterThan(2)
  // Six capitals and a plus sign before the name mark an embedded subset, and FontFile2 points to
  // its TrueType data. A font without these would depend on the printer's machine.
  for (const descriptor of descriptors)
    expect(descriptor).toMatch(/\/FontName \/[A-Z]{6}\+FrankRuhlLibre.*\/FontFile2/s)
})

test('words are hyphenated only where the style asks for it', async () => {
  const { print } = press()
  const html = chapter('one', 'One', prose(8))
  // Only a hyphen right before a line's end counts, either the plain one or U+2010.
  const hyphens = async (hyphenate: boolean) =>
    (await print(html, { style: { hyphenate } })).printed.flatMap(({ body }) => body.match(/[-‐]\n/g) ?? []).length
  expect(await hyphens(true)).toBeGreaterThan(3)
  expect(await hyphens(false)).toBe(0)
})

test('a word that is wider than its line breaks at a syllable, and a title without one gets smaller', async () => {
  const word = 'Straßenbahnfahrkartenkontrolleurin'
  const table = `<table><tr>${`<td>${word}</td>`.repeat(4)}</tr></table>`
  const html = chapter('a', word.toUpperCase(), `${table}<h2>${'X'.repeat(60)}</h2>`)
  const { printed, warnings } = await press().print(html, { language: 'de', style: { headingSize: 'large' } })
  const { body } = printed[0]!
  // In capitals, ß becomes SS. The first line has to break after STRASSENBAHN or a later syllable,
  // each break needs its hyphen, and KONTROLLEURIN must stay whole on the last line.
  expect(body).toMatch(/^STRASSENBAHN[A-Z]*[-‐]\n([A-Z]+[-‐]\n)*[A-Z]*KONTROLLEURIN\n/)
  // Sixty letters X have no syllable to break at. Finding them without a line end between them
  // shows that the heading was made smaller and not cut into pieces.
  expect(body).toContain('X'.repeat(60))
  expect(warnings).toEqual([])
})

test('a table with many columns is set smaller, and the text around it is not', async () => {
  const table = `<table><tr>${'<td>1053</td>'.repeat(14)}</tr></table>`
  const { printed, warnings } = await press().print(chapter('a', '', `<p>plain</p>${table}<p>plain</p>`))
  // Sixteen runs: a paragraph at 11 points, fourteen cells at 8, and a paragraph at 11 again. The
  // empty chapter title adds no run.
  expect(printed[0]!.runs.map(({ size }) => Math.round(size))).toEqual([11, ...Array(14).fill(8), 11])
  expect(warnings).toEqual([])
})

test('headings and code are not stretched to the width of the text', async () => {
  const long = 'Incomprehensibilities '.repeat(9)
  const { printed } = await press().print(chapter('a', '', `<h2>${long}</h2><pre>${long}</pre>`))
  // Long words leave wide gaps at the ends of lines. Justified lines would be stretched out to the
  // right margin, while these must end less than 5 in from the left edge of the page.
  expect(Math.max(...printed[0]!.runs.map(({ right }) => right))).toBeLessThan(5 * 72)
})

test.each(['', fontValue('Lora')])(
  'letters that the book’s fonts do not have are found, with their pages (font “%s”)',
  async (fontFamily) => {
    // Each text gets a page of its own. The first mixes scripts, signs and invisible characters
    // that must not be reported. The second has an unassigned code point and the fourth a private
    // one, which no font can be expected to have. The third has letters that only another font on
    // the machine supplies, and so gets a warning of another kind.
    const pages = [
      'café ❦ a\u200b\u2060\ufe0f\u00adb ⅔ → ★ Nguyễn <b>שלום</b> Привет κόσμε\u202f!',
      'a\u0378',
      'Ա <code>if</code> ქ', // in DejaVu, which the setup installs
      '<em>\u{10fffd}</em>',
    ].map((text) => `<p>${text}</p>`)
    const { warnings } = await press().print(chapter('a', 'A', pages.join(pageBreak())), { setup: { fontFamily } })
    expect(warnings).toEqual([
      expect.stringMatching(/^MISSING LETTERS: .* on pages 2, 4,/),
      expect.stringContaining(': Ա ქ (page 3). '),
    ])
  },
)

test('heads and folios keep the printer’s distance from the edge, and a long head is cut to one line', async () => {
  const { print } = press()
  const html = chapter('a', 'A long title '.repeat(12), prose(12), 'first-chapter')
  const margins = { top: 0.5, bottom: 0.5, left: 0.75, right: 0.75 }
  const { printed, warnings, pdf } = await print(html, { setup: { margins } })
  // The title repeats its words twelve times, but the head may hold only as many as fit on one
  // line, with an ellipsis at the end.
  expect([printed[2]!.head, warnings]).toEqual([expect.stringMatching(/^(ALONGTITLE){3,5}(A|ALONG)?…$/), []])
  const { runs } = (await readPdf(pdf, 0))[2]!
  // Baselines are measured downwards from the top of the page. Letters are taken to reach three
  // quarters of their size above the baseline and a fifth below it, and both must stay a quarter
  // inch inside a page 9 in high.
  expect(Math.min(...runs.map(({ baseline, size }) => baseline - size * 0.75))).toBeGreaterThan(0.25 * 72)
  expect(Math.max(...runs.map(({ baseline, size }) => baseline + size * 0.2))).toBeLessThan(8.75 * 72)

  // The same top margin of 0.5 in that was enough before is too small once the page has bleed. The
  // page numbers are off, and the one warning is about the top.
  const cramped = await print(html, { setup: { margins, bleed: true }, style: { pageNumbers: false } })
  expect(cramped.warnings).toEqual([expect.stringMatching(/^The top margin has no room .* at least 0.525 in/)])
})

test('a title keeps its ornament above a tall picture', async () => {
  const { print, folder } = press()
  writeFileSync(join(folder, 'tall.png'), greyPng(300, 900))
  const style = { headingOrnament: true, ornament: 'asterisks', chapterDrop: 2.2 } as const
  // At the full width of the text, a picture three times as high as it is wide would leave no room
  // on the page. It has to give way, so that the title and the three asterisks stay on page 1.
  const { printed } = await print(chapter('a', 'Tall', picture('tall.png', 'full')), { style })
  expect(printed[0]!.body.replace(/\s/g, '')).toBe('Tall***')
})

test('a photo with an EXIF turn goes in upright and packed, and is converted once', async () => {
  const { print, folder, pictures, browser } = press()
  const jpeg = await browser.pictures.toJpeg(greyPng(30, 20), { size: { width: 300, height: 200 }, quality: 80 })
  const turn = Buffer.from('ffe100224578696600004d4d002a00000008000101120003000000010006000000000000', 'hex')
  // The EXIF block goes in right after the first two bytes, the marker with which a JPEG starts.
  writeFileSync(join(folder, 'photo.jpg'), Buffer.concat([jpeg.subarray(0, 2), turn, jpeg.subarray(2)]))
  const html = chapter('a', 'A', picture('photo.jpg'))
  // The stored photo is 300 wide and 200 high, so a width of 200 and a height of 300 show that it
  // was turned before it went in. DCTDecode means that it is still packed as a JPEG.
  for (const { pdf } of [await print(html), await print(html)])
    expect(Buffer.from(pdf).toString('latin1')).toMatch(/\/Width 200\s+\/Height 300[^>]*\/DCTDecode/)
  // The book is printed twice, but the second print must reuse the turned photo of the first.
  expect(pictures.toJpeg).toHaveBeenCalledOnce()
})

test('photos and paintings are printed packed, in the text and over a page', async () => {
  const { print, folder, browser } = press()
  const size = { width: 900, height: 600 }
  writeFileSync(join(folder, 'photo.jpg'), await browser.pictures.toJpeg(greyPng(30, 20), { size, quality: 80 }))
  const random = randomNumbers(1)
  // Random greys compress badly without loss, much as a real painting would, and so give the PNG a
  // reason to be packed as a JPEG.
  const painting = (count: number) => Buffer.from(Array.from({ length: count }, () => 0x89 + random(32)))
  writeFileSync(join(folder, 'painting.png'), greyPng(900, 600, painting))
  const [inText, filling] = [picture('photo.jpg', 'full', 'alone'), picture('photo.jpg', 'page', 'fills-page')]
  const { pdf } = await print(chapter('a', 'A', inText + filling + picture('painting.png', 'page', 'fills-page')))
  // Three pictures are placed but only two images are stored: the photo goes in once and serves
  // both its places.
  expect(
    Buffer.from(pdf)
      .toString('latin1')
      .match(/\/Subtype \/Image[^>]*/g),
  ).toEqual([expect.stringMatching('DCTDecode'), expect.stringMatching('DCTDecode')])
  const pages = await Promise.all([2, 3, 4].map((number) => drawnPage(pdf, number)))
  // The shifts halve the width and quarter the height, which gives a dot in the upper middle of
  // the page, inside each of the three pictures. The painting is noise, so only the range of its
  // colour can be checked.
  const colors = pages.map(({ width, height, colorAt }) => colorAt(width >> 1, height >> 2))
  expect(colors).toEqual(['999999', '999999', expect.stringMatching(/^([89a].){3}$/)])
})

test('the default book is set in Georgia, or in the font that has its metrics', async () => {
  const html = chapter('a', 'A', `<p><em>slanted</em></p>${prose(6)}`)
  const { pdf } = await press().print(html, { title: 'Żółć', setup: { fontFamily: '' } })
  // The \w+ at the end catches the name of any other family. The regular type, the italics and the
  // title's Polish letters must therefore all come from one family, or the joined names won't
  // match below.
  const names = Buffer.from(pdf)
    .toString('latin1')
    .match(/(?<=\/FontName \/[A-Z]{6}\+)(Georgia|Gelasio|\w+)/g)
  expect([...new Set(names)].join()).toMatch(/^(Georgia|Gelasio)$/)
})

test('a second pass that strays from the plan is refused', async () => {
  const { print } = press((page) => ({
    ...page,
    // Chapter b needs an empty page before it to open on an odd one. With the list of blanks
    // emptied, the browser sets it elsewhere than planned, and layOut has to notice. The other
    // calls pass through unchanged.
    call: (name, given) => page.call(name, name === 'settleBook' ? { ...(given as object), blanksBefore: [] } : given),
  }))
  await expect(print(chapter('a', 'A', '') + chapter('b', 'B', ''))).rejects.toThrow('did not come out as they were')
})

test('no page begins with the last line of a paragraph', async () => {
  const threeLines = '<p>first<br/>second<br/>third</p>'.repeat(25)
  // The chapters begin with no, one or two extra lines, which moves the ends of the pages to each
  // of the three places in a paragraph.
  const chapters = ['', '<p>One</p>', '<p>One<br/>Two</p>'].map((lead, at) => chapter(`c${at}`, 'A', lead + threeLines))
  const { printed } = await press().print(chapters.join(''))
  // A paragraph of three lines can't be split at all: a page that begins with "second" leaves
  // "first" alone at the foot before it, and one that begins with "third" has a last line on its
  // own.
  expect(printed.filter(({ body }) => /^(second|third)/.test(body))).toEqual([])
})

test('no page ends with a heading, not even where a picture binds it to the page’s first line', async () => {
  // Fourteen heights from 370 to 474 pixels, in steps of 8, so that for some of them the heading
  // fits under the picture but the list no longer does.
  const heights = Array.from({ length: 14 }, (_, at) => 370 + 8 * at)
  const chapters = heights.map((height) => {
    // The quote inside the class name ends the class attribute and starts a style, which sets the
    // picture's height.
    const shown = picture('p.png', `full" style="height: ${height}px`)
    return chapter(`c${height}`, 'A', `${shown}<h2>Below</h2><ul><li>Text</li></ul>`)
  })
  const { printed } = await press().print(chapters.join(''))
  // This makes sure that each list was printed, so that the next check can't pass because text
  // went missing.
  expect(printed.filter(({ body }) => body.includes('Text'))).toHaveLength(14)
  expect(printed.filter(({ body }) => body.endsWith('Below'))).toEqual([])
})

test('no page ends with a scene break, and the pages are as full as they were', async () => {
  const sceneBreak = '<p class="keep-next">* * *</p>'
  const chapters = Array.from({ length: 12 }, (_, at) => {
    // Scenes of 20 to 31 lines put the breaks at other heights in each chapter, so that some fall
    // on the last line of a page.
    const scene = '<p>Line</p>'.repeat(at + 20) + sceneBreak
    return chapter(`c${at}`, 'Title', `${scene.repeat(4)}<p>End</p>`)
  })
  const { printed } = await press().print(chapters.join(''))
  expect(printed.filter(({ body }) => body.endsWith('*'))).toEqual([])
  // Pages with a title, the closing paragraph or nothing at all are short for other reasons and
  // are left out of the comparison.
  const within = printed.filter(({ body }) => !/Title|End|^$/.test(body)).map(({ body }) => body.split('\n').length)
  expect(within.length).toBeGreaterThan(12)
  // A page may be one line short where its break had to move, but no more. A difference of 0 would
  // mean that no page ever came to that case.
  expect(Math.max(...within) - Math.min(...within)).toBe(1)
})

test('a title that needs two lines is parted evenly', async () => {
  const { printed } = await press().print(chapter('c', 'The Summer of the Red Grass Beside the Sea', ''))
  // The two lines have 21 and 20 characters. Filling the first line as far as it goes would leave
  // a short second one.
  expect(printed[0]!.body).toBe('The Summer of the Red\nGrass Beside the Sea')
})

test.each([
  ['paragraph', '<br/>'],
  ['few short paragraphs', '</p><p>'],
])('no page’s end cuts a drop cap beside a %s', async (_, lineEnd) => {
  // Twenty blocks of five lines, each opening with one Q, the letter that is dropped over three
  // lines. In five chapters that makes the 100 counted below.
  const fiveLines = `<p class="drop-cap drop-cap-3">${['Quay', 'a', 'b', 'c', 'd'].join(lineEnd)}</p>`.repeat(20)
  // Chapter openings of 0 to 4 extra lines move the ends of the pages through each line of a block
  // of five.
  const chapters = [0, 1, 2, 3, 4].map((lines) => chapter(`c${lines}`, 'A', '<p>a</p>'.repeat(lines) + fiveLines))
  const { printed } = await press().print(chapters.join(''), { style: { dropCap: 3 } })
  // What is cut off stands over the next page's text.
  expect(printed.flatMap(({ head, body }) => (head + body).match(/Q/g) ?? [])).toHaveLength(100)
})

test('no page’s end has the accents of the next page’s first line', async () => {
  const html = chapter('a', 'A', `<p>${'Étienne Ödön Åse '.repeat(900)}</p>`)
  const setup = { fontFamily: fontValue('Lora') }
  const { printed } = await press().print(html, { setup, style: { lineSpacing: 1 } })
  // No page number is expected in this book, so anything found in a folio's place would be an
  // accent that had slipped over from the next page. A line spacing of 1 leaves the accents little
  // room above their line.
  expect(printed.map(({ folio }) => folio)).toEqual(Array(6).fill(''))
})

test.each(['en', 'he'])(
  'in “%s” a picture that fills its page comes after the list that holds it',
  async (language) => {
    const list = `<ul><li><p>one</p></li><li>${filling}</li><li><p>three</p></li></ul><p>after</p>`
    const { printed, warnings } = await press().print(chapter('a', 'A', list), { language, setup: { bleed: true } })
    // The first and third items stay together on page 1, the picture takes page 2, which has no
    // text, and the text after the list goes on from page 3.
    expect(printed.map(({ body }) => body.split(/\s+/).join(' '))).toEqual(['A one three', '', 'after'])
    expect(warnings).toEqual([])
  },
)

test('a byline in the contents runs on after a long title, and the number stands by the last line', async () => {
  const title = `${'A long title '.repeat(8)}<span class="toc-byline">by one who has a name</span>`
  const book = contents([{ id: 'a', title }]) + chapter('a', 'A', '', 'first-chapter')
  // If there is no first page, the default leaves the runs empty, and the comparison below fails
  // with a readable difference.
  const [{ runs } = { runs: [] }] = (await press().print(book)).printed
  const [byline, number] = runs.slice(-2)
  expect([byline?.text, number?.text]).toEqual(['by one who has a name', '1'])
  // The title takes several lines, so sharing the byline's baseline proves that the number stands
  // by the last of them.
  expect(number?.baseline).toBe(byline?.baseline)
  expect(number?.right).toBeCloseTo(5.25 * 72, 0)
})

test('a part in the contents stands above its chapters, and not alone at a page’s foot', async () => {
  const entry = (title: string) => ({ id: 'a', title, part: title === 'Ebb' })
  const parts = Array(30).fill(['Ebb', 'Salt', 'Kelp']).flat().map(entry)
  // No, one or two entries in front move each part title by as many lines, so that in one list or
  // another a part would fall on the last line of a page.
  const lists = [0, 1, 2].map((more) => contents([...Array(more).fill(entry('Sand')), ...parts]))
  const { printed } = await press().print(lists.join('') + chapter('a', 'A', '', 'first-chapter'))
  // Each entry points to the same chapter on page 1, so dropping the text "1" leaves only the
  // titles.
  const titles = printed.map(({ runs }) => runs.map(({ text }) => text).filter((text) => text !== '1'))
  // Thirty parts in each of three lists make 90. The count shows that none was lost, which the
  // next check alone would not notice.
  expect(titles.flat().filter((title) => title === 'Ebb')).toHaveLength(90)
  expect(titles.filter((page) => page.at(-1) === 'Ebb')).toEqual([])
})

test.each([
  ['p.png', []],
  ['gone.png', [expect.stringMatching(/^PICTURES MISSING: 1 picture .*\(gone\.png\)/)]],
])('the author’s own ornament “%s” counts among the pictures', async (ornamentImage, expected) => {
  const style = { headingOrnament: true, ornament: 'own', ornamentImage } as const
  // The ornament is named in the style and not in the chapter's HTML, so a search through the
  // pages' pictures alone would miss it. Counting must already report it, without a full print.
  expect((await press().count(chapter('a', 'A', prose(1)), { style })).problems).toEqual(expected)
})

test.each([25, 40])('the publisher at the foot of a title page of %i lines stands under them', async (count) => {
  const lines = `${'<p>a</p>'.repeat(count)}<div class="book-colophon"><p>Harbour Press</p></div>`
  const { printed } = await press().print(frontPage('title', lines), { style: { publisherPlace: 'foot' } })
  // The height of the pages before is added to each baseline, which puts all pages on one scale. A
  // publisher that has gone over to the second page still counts as lower than the last line of
  // the first.
  const baselines = printed.flatMap(({ runs, size }, page) => runs.map(({ baseline }) => page * size[1]! + baseline))
  const [last, publisher] = baselines.slice(-2)
  expect(publisher! - last!).toBeGreaterThan(10)
})

test.each([
  ['a short title on a low page', 'Ebb', 'k825x6'],
  ['a long title', 'He Is Left on Shore and Seized by a Native '.repeat(4).trim(), 'novel5x8'],
] as const)('%s that has no room under its gap opens the chapter all the same', async (_, title, size) => {
  const { printed } = await press().print(chapter('a', title, prose(9)), { setup: { size }, style: { chapterDrop: 4 } })
  // The title must be followed on its own page by the chapter's first words and at least 60
  // characters more, so the gap above it has to shrink and not push the text away.
  expect(printed[0]!.body.replace(/\s+/g, ' ')).toMatch(new RegExp(`^${title} Then .{60}`))
})

test('what is missing or hidden is found, with its page', async () => {
  const caption = '<p style="text-align: center; font-size: 200pt">So very large</p>'
  const html =
    frontPage('title', '<p class="blank"></p>'.repeat(60)) +
    chapter('one', 'One', picture('gone%20away.png') + picture('gone%20away.png') + filling + caption)
  const { problems, warnings } = await press().print(html)
  // The missing picture is used twice but counted once, and the %20 in its address appears as a
  // space in the message. The caption at 200 points is the text that doesn't fit on its page.
  expect(problems).toEqual([
    expect.stringMatching(/^LAYOUT PROBLEM: some text did not fit and is hidden on page 4\./),
    expect.stringMatching(/^PICTURES MISSING: 1 picture could not be found \(gone away\.png\)/),
  ])
  expect(warnings[0]).toMatch(/^The title page is too long/)
})

test('a picture shares its page only with its caption, and the text goes on after it', async () => {
  const [caption, text] = ['<p>The quay at dawn.</p>', prose(3)]
  const alone = picture('p.png', 'small', 'alone keep-next')
  const tall = `<div class="illus full"><img src="book-asset://book/tall.png" alt=""/><p class="caption">${'Kelp '.repeat(60)}</p></div>`
  const { print, folder } = press()
  writeFileSync(join(folder, 'tall.png'), greyPng(200, 400))
  const pages = [filling + caption + text, alone + caption + text, alone + text, `${alone}<p>“No.”</p>`, tall]
  const html = pages.map((body, place) => chapter(`c${place}`, `C${place}`, body)).join('')
  const { pdf, printed, warnings } = await print(html, { setup: { bleed: true }, style: { chapterStart: 'next' } })
  // The first word of each page. A caption goes with its picture, but ordinary text starts a page
  // of its own. The speech of C3 is short and comes right after the picture, yet it must not be
  // taken for a caption.
  expect(printed.map(({ body }) => body.split(/\s+/)[0])).toEqual([
    ...['C0', 'The', 'Then'],
    ...['C1', 'The', 'Then'],
    ...['C2', '', 'Then'],
    ...['C3', '', '“No.”'],
    ...['C4', 'Kelp'],
  ])
  expect(warnings).toEqual([])
  // Page 5 belongs to C1 and holds its small picture with the caption.
  const page = await drawnPage(pdf, 5)
  expect(
    page.colorAt(Math.round(page.width / 5), Math.round(page.height / 5)),
    'the small picture is as wide as the text',
  ).toBe('999999')
})

test('a tall picture opens its chapter under the title, close in its frame, and casts no shadow on the page before', async () => {
  const { print, folder } = press()
  writeFileSync(join(folder, 'tall.png'), greyPng(300, 400))
  const tall = (name: string) =>
    `<div class="illus"><img class="${name}" src="book-asset://book/tall.png" alt="" style="width: 100%"/><p class="caption">Kelp</p></div>`
  const bound = picture('tall.png', 'full', 'keep-next')
  const beforeSpeech = `<p data-role="chapter_subtitle">Sea</p>${bound}<p>“No.”</p>`
  const afterText = `${'<p>a</p>'.repeat(9)}${tall('shadow')}`
  // Four cases: a framed picture that opens its chapter, one with a shadow that no longer fits
  // after nine lines, one bound to the caption that follows, and one bound to a line of speech.
  const pages = [tall('frame-hairline'), afterText, `${bound}<p>Kelp</p>`, beforeSpeech]
  const html = pages.map((body, at) => chapter(`c${at}`, `C${at}`, body)).join('')
  const { pdf, printed, warnings } = await print(html, { setup: { size: 'novel5x8' }, style: { chapterStart: 'next' } })
  expect(warnings).toEqual([])
  // The picture of C1 moves to page 3 with its caption. In C2 the caption stays by the picture on
  // page 4, while the speech of C3 goes on to page 6 and leaves its picture under the title.
  expect(printed.map(({ body }) => body.replace(/\s/g, ''))).toEqual([
    ...['C0Kelp', `C1${'a'.repeat(9)}`, 'Kelp', 'C2Kelp'],
    ...['C3Sea', '“No.”'],
  ])

  const opening = await drawnPage(pdf, 1)
  // One row of dots across the page, at 60 percent of its height. From the left, the first black
  // dot is the frame and the first grey one the picture, so their distance is the frame and any
  // gap inside it.
  const row = Array.from({ length: opening.width }, (_, x) => opening.colorAt(x, Math.round(opening.height * 0.6)))
  const frame = row.indexOf('000000')
  expect(frame).toBeGreaterThan(0)
  expect(row.indexOf('999999') - frame, 'the frame’s width in dots').toBeLessThan(9)
  const before = await drawnPage(pdf, 2)
  // The page is drawn at 300 dots to the inch, so this row lies 3 dots above the bottom margin of
  // 0.75 in. A trace of the shadow from the picture on page 3 would tint it.
  const foot = Math.round(before.height - 0.75 * 300) - 3
  expect(new Set(Array.from({ length: before.width }, (_, x) => before.colorAt(x, foot)))).toEqual(new Set(['ffffff']))
})

test('a hidden page that dies gives a sentence at once, and the next job is laid out', async () => {
  let death: Promise<void> | undefined
  const { print, browser } = press((page) => ({
    ...page,
    printToPdf() {
      const printing = page.printToPdf()
      // The browser is closed while it is printing. The ??= lets this happen only for the first
      // print, so that the second job can succeed.
      death ??= browser.close()
      return printing
    },
  }))
  const html = chapter('one', 'One', prose(500))
  await expect(print(html)).rejects.toThrow('The pages could not be laid out')
  // The closing must be over before the next job starts, or that job could still be given the
  // dying browser.
  await death
  expect((await print(chapter('one', 'One', prose(1)))).pages).toBe(1)
})

describe('spreads', () => {
  const [RED, BLUE] = ['ff0000', '0000ff']
  // Four times as wide as high. Stretched to a square, its green ends would show.
  const HALVES = `<svg xmlns="http://www.w3.org/2000/svg" width="400" height="100"><path d="M0 0h400v100H0" fill="#0f0"/>
    <path d="M40 0h200v100H40" fill="#${RED}"/><path d="M200 0h160v100H200" fill="#${BLUE}"/></svg>`

  function spread(place: object = { y: 0.4 }): string {
    // One picture lies across both pages, and each page has one paragraph of words. A place that
    // is given replaces the default as a whole, so { x: 0.6 } leaves y unset.
    const layers = [
      { panel: 'spread', kind: 'image', file: 'halves.svg' },
      { panel: 'left', kind: 'text', para: 1, ...place },
      { panel: 'right', kind: 'text', para: 2 },
    ]
    const src = { 'halves.svg': 'book-asset://book/halves.svg' }
    // The design travels as JSON inside an attribute, so its quotes have to be escaped.
    const data = escapeAttribute(JSON.stringify({ design: { layers }, words: { 1: 'Left', 2: 'Right' }, src }))
    return `<section class="chapter body-page opens-left"><div class="spread-design" data-spread="${data}"></div></section>`
  }

  function spreadPress() {
    const { print, folder } = press()
    writeFileSync(join(folder, 'halves.svg'), HALVES)
    return print
  }

  test.each<JobOptions>([
    { setup: { bleed: true } },
    { setup: { bleed: true, size: 'k85x85' }, language: 'he' },
    { setup: { size: 'k825x6' }, pod: BUILT_IN_POD },
    { setup: { bleed: true, size: 'k506x781' } },
    { setup: { bleed: true, size: 'a4' }, language: 'he' },
  ])('lie on facing pages, and a picture across meets itself at the fold: %j', async (options) => {
    const html = frontPage('title', '<p>Title</p>') + spread() + chapter('a', 'One', '') + spread()
    const { pdf, printed, problems, warnings } = await spreadPress()(html, {
      style: { chapterStart: 'next' },
      ...options,
    })
    const rtl = options.language === 'he'
    // In a right-to-left book the right-hand page comes first, so the words are read in the
    // opposite order.
    const words = rtl ? ['Right', 'Left'] : ['Left', 'Right']
    expect([...problems, ...warnings]).toEqual([])
    // A spread has to begin on an even page to lie on facing pages. The first one does so right
    // after the title, while the second needs an empty page 5 before it.
    expect(printed.map(({ body }) => body)).toEqual(['Title', ...words, 'One', '', ...words])

    const [left, right] = [await drawnPage(pdf, rtl ? 3 : 2), await drawnPage(pdf, rtl ? 2 : 3)]
    const [last, foot] = [left.width - 1, left.height - 1]
    // With a pod, a strip of 38 dots along the fold of each page goes on with the picture from the
    // other side. The left page is then red up to the strip and blue at its very edge.
    const cut = options.pod ? 38 : 0
    // Boxes are placed to an eighth of a pixel, so a dot at the fold may have a trace of its neighbour's colour.
    const ink = (color: string) => color.replace(/../g, (part) => (part < '20' ? '00' : part > 'df' ? 'ff' : part))
    // The top and bottom rows are checked too, so the picture has to reach the edges of the page
    // there. Green would mean that it had been stretched and not cropped.
    for (const y of [0, 300, foot]) {
      expect([0, last - cut - 1, last].map((x) => ink(left.colorAt(x, y)))).toEqual([RED, RED, cut ? BLUE : RED])
      expect([0, cut + 1, last].map((x) => ink(right.colorAt(x, y)))).toEqual([cut ? RED : BLUE, BLUE, BLUE])
    }
  })

  test.each([
    [{ y: 0.93 }, 'run below the bottom margin (page 1)'],
    [{ x: 0.6 }, 'run into the fold or off the page (page 1)'],
    [{ x: -0.6 }, 'run into the fold or off the page (page 1)'],
    [{ y: 0 }, 'run into the fold or off the page (page 1)'],
  ])('one that opens the book, and words at %j, are warned of', async (place, fault) => {
    // With nothing before it, the spread starts on page 1, an odd page, so the warning about the
    // wrong sides comes in each case, ahead of the one about the words.
    expect((await spreadPress()(spread(place))).warnings).toEqual([
      expect.stringContaining('on the wrong sides of the book (page 1, 2)'),
      expect.stringContaining(fault),
    ])
  })
})
