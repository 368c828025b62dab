/*
 * Checks printing on a home printer by making real PDFs and reading back their words, positions
 * and sizes. Most tests call the layout directly through one helper, which turns chapter HTML and
 * a print choice into pages of text runs; the last goes through the app's menu, dialog and proof
 * window. Positions are in points, 72 to the inch, while paper and margins are given in inches.
 */
import { readFileSync } from 'node:fs'
import { dirname, join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { layOutAtHome } from '../../src/main/print/homePrint'
import { lastPageCount } from '../../src/main/print/pageCount'
import { DEFAULT_PAGE_SETUP } from '../../src/shared/book/paper/pageSetup'
import { DEFAULT_BOOK_STYLE } from '../../src/shared/bookStyle/bookStyle'
import type { LocalPrint } from '../../src/shared/print/homePrint'
import { draftPrintCss } from '../../src/shared/print/sheets'
import { axeFaults } from '../support/axe'
import { launchApp } from '../support/launchApp'
import { numberedBook } from '../support/numberedBook'
import { chapter, greyPng, type JobOptions, pageBreak, printJob, prose } from '../support/printedBook'
import { readPdf } from '../support/readPdf'
import { realHiddenPages, rendererOn } from '../support/realShell'
import { tempFolder } from '../support/tempFolder'

/**
 * A test names just what differs from a one-sided two-up print on US Letter. The result joins what
 * the layout returned with the pages read back from its PDF.
 */
async function sheetsOf(html: string, choice: Partial<LocalPrint>, options: JobOptions = {}) {
  const { open: openHiddenPage, pictures } = realHiddenPages()
  const local: LocalPrint = { layout: 'two-up', paper: 'letter', twoSided: false, what: 'One', ...choice }
  // The options come after the default folder, so a test can replace it; the local choice comes
  // last and holds over both.
  const job = { ...printJob(html, { folder: tempFolder({ 'p.png': greyPng(300, 200) }), ...options }), local }
  const made = await layOutAtHome(rendererOn({ openHiddenPage, pictures }), job, new AbortController().signal)
  // Latin-1 gives one character for each byte, so a pattern can search the binary file. Without a
  // Duplex entry the result is undefined.
  const duplex = /\/Duplex \/(\w+)/.exec(Buffer.from(made.pdf).toString('latin1'))?.[1]
  return { ...made, duplex, printed: await readPdf(made.pdf, local.layout === 'reading' ? 0.85 : 0) }
}

/**
 * Numbered words such as “w12x” are found wherever they stand, and repeats are kept, so a word
 * printed twice shows up.
 */
const wordsOn = (pages: { body: string }[]) => pages.flatMap(({ body }) => body.match(/w\d+x/g) ?? [])
/**
 * The precision of 2 allows a difference under 0.005 points: 8.27 inches must come out as 595.44.
 */
const points = (...inches: number[]) => inches.map((length) => expect.closeTo(length * 72, 2))

describe('a reading copy', () => {
  const cssFor = (language: string, notesMargin: boolean) =>
    draftPrintCss('a4', { title: 'Tides', language }, DEFAULT_PAGE_SETUP, DEFAULT_BOOK_STYLE, '1 May', notesMargin)

  test('has every word once, and its title, chapter, date and number on every page', async () => {
    const book = numberedBook(2)
    const choice = { layout: 'reading', paper: 'a4', twoSided: true } as const
    const { printed, layout, duplex, stats } = await sheetsOf(book.html, choice, { css: cssFor('en', true) })
    // Both lists are sorted, so order does not matter, but a lost or doubled word makes them
    // differ.
    expect(wordsOn(printed).sort()).toEqual(book.words.toSorted())
    expect([layout.problems, layout.warnings, duplex]).toEqual([[], [], 'DuplexFlipLongEdge'])
    expect(stats).toBe(`${printed.length} A4 pages · reading copy, with room to write`)
    for (const [place, { size, head, folio }] of printed.entries()) {
      expect([size, head.slice(0, 11)]).toEqual([points(8.27, 11.69), 'TIDES·DRAFT'])
      // The date and the page number may stand on either side. “Page 2 of 7 Printed 1 May” splits
      // into the number and an empty string, and sorting puts the empty one first in both cases.
      expect(
        folio
          .split('Printed 1 May')
          .map((rest) => rest.trim())
          .sort(),
      ).toEqual(['', `Page ${place + 1} of ${printed.length}`])
    }
  })

  test('cuts long titles short in its head', async () => {
    // The title has 33 characters and is repeated nine times, 297 in all, far more than a head can
    // hold. It serves as the title of both the book and the chapter.
    const long = 'Many Winters on the Northern Sea '.repeat(9)
    const css = draftPrintCss('a4', { title: long, language: 'en' }, DEFAULT_PAGE_SETUP, DEFAULT_BOOK_STYLE, '1 May')
    const { printed } = await sheetsOf(chapter('a', long, prose(1)), { layout: 'reading', paper: 'a4' }, { css })
    const head = printed[0]?.head.replace(/\s/g, '')
    // The book's title is printed in capitals and the chapter's as written, so each pattern finds
    // its own. The spaces are gone by now, so the counts are of letters alone.
    expect(head).toMatch(/MANY[A-Z]{30,40}…·DRAFT/)
    expect(head).toMatch(/Many[a-zA-Z]{20,50}…/)
  })

  test('keeps the columns that the author set with spaces', async () => {
    const html = chapter('a', 'A', `<p>salt${' '.repeat(40)}pepper</p>`)
    const { printed } = await sheetsOf(html, { layout: 'reading', paper: 'a4' }, { css: cssFor('en', true) })
    const [, salt, pepper] = printed[0]!.runs
    // Forty kept spaces push the words more than 100 points apart; collapsed to one space they
    // would be a few points apart.
    expect(pepper!.left - salt!.right).toBeGreaterThan(100)
  })

  test('breaks the words of a table only where it would leave the sheet', async () => {
    const table = (...cells: string[]) => `<table><tr>${cells.map((cell) => `<td>${cell}</td>`).join('')}</tr></table>`
    // The first table has room for “Ingredient” if the long cell beside it wraps. The second has
    // twelve such columns, too many for the sheet, so its words must break. That leaves exactly
    // one unbroken “Ingredient”.
    const html = chapter('a', 'A', table('Ingredient', 'sifted '.repeat(40)) + table(...Array(12).fill('Ingredient')))
    const { printed } = await sheetsOf(html, { layout: 'reading', paper: 'a4' }, { css: cssFor('en', true) })
    const { runs } = printed[0]!
    expect(runs.filter(({ text }) => text === 'Ingredient')).toHaveLength(1)
    // The right edge for all text is (8.27 − 2.2) × 72, about 437 points, which leaves the wide
    // margin for notes free.
    expect(Math.max(...runs.map(({ right }) => right))).toBeLessThan((8.27 - 2.2) * 72)
  })

  test.each([
    ['en', true, 0.9],
    ['he', true, 0.9],
    ['en', false, 1.55],
  ])('in “%s” (room for notes: %s) begins its lines %f in from the edge', async (language, notesMargin, margin) => {
    // The break to a right-hand page and the one at the chapter's end would give blank pages in a
    // bound book. A reading copy has neither, so three pages come out: two of “One” and one of
    // “Two”.
    const html =
      chapter('a', 'One', `<p>a</p>${pageBreak('recto')}${prose(5)}${pageBreak()}`) + chapter('b', 'Two', prose(1))
    const css = cssFor(language, notesMargin)
    const { printed } = await sheetsOf(html, { layout: 'reading', paper: 'a4' }, { css, language })
    expect(printed.map(({ head }) => head.replace('TIDES·DRAFT', ''))).toEqual(['One', 'One', 'Two'])
    for (const { runs } of printed) {
      // Hebrew lines begin at the right, so their start is measured from the sheet's right edge.
      // The smallest start on a page is its margin: 0.9 inches is 64.8 points.
      const starts = runs.map(({ left, right }) => (language === 'he' ? 8.27 * 72 - right : left))
      expect(Math.abs(Math.min(...starts) - margin * 72)).toBeLessThan(1.5)
    }
  })
})

describe('two to a sheet', () => {
  // Each page holds one word with its own number in the book, so that word can be compared with
  // the number printed under the page.
  const pagesOf = (...numbers: number[]) => numbers.map((number) => `<p>w${number}x</p>`).join(pageBreak())
  // Pages 4 and 8 are blank.
  const html =
    chapter('ch001', 'A', pagesOf(1, 2, 3), 'first-chapter') +
    chapter('ch002', 'B', pagesOf(5, 6, 7)) +
    chapter('ch003', 'C', pagesOf(9))

  // The blanks 4 and 8 are counted in the book but take no place on a sheet: seven pages fill four
  // sides, “1 2|3 5|6 7|9”. In Hebrew the first page of a pair stands at the right, so pages 5, 6
  // and 7 read “6 5|7” from the left.
  test.each([
    ['en', {}, '1 2|3 5|6 7|9', 'Simplex', /^9 book pages, two to a sheet · 4 US Letter sheet sides/],
    ['he', { keep: ['ch002'], twoSided: true }, '6 5|7', 'DuplexFlipShortEdge', /^3 of the book’s 9 pages, .* 2 US/],
  ])('in “%s” with %j the sheets read %s from the left', async (language, choice, order, duplex, stats) => {
    const made = await sheetsOf(html, choice, { language })
    // The runs of a sheet are sorted by their left edge, those that match give their number, and a
    // bar separates the sheets.
    const fromLeft = (pattern: RegExp) =>
      made.printed
        .map(({ runs }) =>
          runs.toSorted((a, b) => a.left - b.left).flatMap(({ text }) => pattern.exec(text)?.[1] ?? []),
        )
        .map((numbers) => numbers.join(' '))
        .join('|')
    // The first pattern reads the words in the text, the second the printed page numbers. Equal
    // results mean that each page carries its right number.
    expect([fromLeft(/^w(\d)x$/), fromLeft(/^(\d)$/)]).toEqual([order, order])
    expect(made).toMatchObject({ duplex, stats: expect.stringMatching(stats), layout: { pages: made.printed.length } })
    for (const { size } of made.printed) expect(size).toEqual(points(11, 8.5))
  })
})

test('a journal’s page goes from the menu to a PDF in its Drafts, and is no page count', async () => {
  const home = tempFolder({ 'Journals/Mine/Journal/Monday.md': 'w2x' })
  const book = join(home, 'Journals', 'Mine')
  const app = await launchApp({ book, home })
  await app.page.locator('.ProseMirror', { hasText: 'w2x' }).waitFor()
  await app.chooseMenu('File', 'Print…')
  await app.page.getByRole('radio', { name: 'This page: Monday' }).waitFor()
  expect(await axeFaults(app.page)).toEqual([])
  // Enter takes the dialog as it opens, and the proof then shows a reading copy.
  await app.frame.keyboard.press('Enter')

  const { page, frame, closing } = await app.window('proof')
  await page.getByText('1 US Letter pages · reading copy').waitFor()
  expect(await frame.title()).toBe('Print · Monday')
  expect(await page.getByRole('toolbar').innerText()).toMatch(/\+\s+Save PDF…\s+Print…\s+Exit$/)
  await page.getByRole('button', { name: 'Save PDF…' }).click()
  await frame.getByRole('dialog').getByLabel('Name', { exact: true }).press('Enter')
  // The message holds the full path after its prefix, which is cut off here so that the file can
  // be checked and opened.
  const file = (await page.getByText(/^Saved: /).innerText()).slice('Saved: '.length)
  expect(dirname(file)).toBe(join(book, 'Publish', 'Drafts'))
  expect(file).toMatch(/ - Monday - Reading Copy - [\d-]{10}\.pdf$/)
  expect(wordsOn(await readPdf(readFileSync(file)))).toEqual(['w2x'])
  // A print at home must leave no page count behind for the book.
  expect(await lastPageCount(book)).toBeUndefined()

  // Without a display the browser has no print dialog, and ends the process that asks for one.
  await frame.addInitScript(() => {
    // The script runs in documents loaded after this point, so it has to be added before Print is
    // pressed. It marks the parent document, where the test can see the mark.
    window.print = () => parent.document.body.classList.add('asked-to-print')
  })
  await page.getByRole('button', { name: 'Print…' }).click()
  await frame.locator('.asked-to-print').waitFor()
  // The browser's PDF viewer must not be taken for the window's page, which would then be heard no more.
  await expect
    .poll(() => frame.frames().map((inner) => inner.url()))
    .toContainEqual(expect.stringMatching(/^chrome-extension:/))
  await closing(() => page.evaluate(() => printApi.printExit()))
})
