/*
 * Feeds made-up survey findings through `layoutChecks` and compares the sentences that come out,
 * with their order. The helper fills in whatever a case leaves out with empty lists and a plan of
 * 100 pages, so a case states just the fault it is about.
 */
import { expect, test } from 'vitest'
import { cleanPrintJob } from './job'
import { type LetterFaults, layoutChecks, type PageLetters } from './layoutChecks'
import { BUILT_IN_POD } from './podSpec'
import type { Survey } from './survey'

/** A mark's id is its page. */
function check(found: Partial<Survey>, job: object = {}, blanksBefore: string[] = [], letters?: LetterFaults) {
  const settlement = { blanksBefore, heads: [], folios: [], sectionFolios: {}, filledVersos: [] }
  const findings = {
    sections: [],
    filledPages: [],
    softPictures: [],
    tooWide: [],
    missingPictures: [],
    letters,
    ...found,
  }
  // `Number` serves as `pageOf`: the id '7' lies on page 7.
  return layoutChecks(findings, { pages: 100, pageOf: Number, settlement }, cleanPrintJob(job))
}

test('a sound book has nothing said of it', () => {
  expect(check({})).toEqual({ problems: [], warnings: [], ofWords: [] })
})

test('problems come in their order, and long lists are cut', () => {
  // Nine pages are one more than a sentence names, and six pictures are one more than the five
  // that are listed.
  const filledPages = [...'123456789'].map((id) => ({ id, fault: 'hidden' as const }))
  const job = { missingFonts: ['Ab', 'Cd'], missingPages: ['One', 'Two', 'Three'] }
  const { problems } = check({ filledPages, missingPictures: [...'abcdef'] }, job)
  expect(problems).toEqual([
    expect.stringMatching(/^PAGES MISSING: “One”, “Two” and “Three” are in the list of pages, but their files/),
    'LAYOUT PROBLEM: some text did not fit and is hidden on pages 1, 2, 3, 4, 5, 6, 7, 8 and 1 more. Do not publish this proof.',
    expect.stringMatching(/^PICTURES MISSING: 6 pictures could not be found \(a, b, c, d, e…\)\./),
    expect.stringMatching(/^MISSING FONT: Ab, Cd are not .* in their place\. Add them in/),
  ])
})

// Two blocks on one page count as one page, and pages are sorted as numbers: as text, 12 would
// come before 7.
test.each([
  [['7', '7'], /on page 7 is wider .* Go to that page in/],
  [['12', '7'], /on pages 7, 12 is wider .* Go to those pages in/],
])('too wide blocks on %j', (tooWide, said) => {
  expect(check({ tooWide }).warnings).toEqual([expect.stringMatching(said)])
})

test('letters from other fonts are named with their pages, up to a point', () => {
  // One letter to a page, with 東 on pages 1 and 3. That makes eight groups, of which five are
  // named.
  const borrowed = [...'東京東都港区芝公園'].map((letter, at) => ({ page: at + 1, letters: [letter] }))
  const many = [{ page: 10, letters: [...'東京都港区芝公園'] }]
  const said = (letters: PageLetters[]) => check({}, {}, [], { missing: [], borrowed: letters }).warnings.join()
  expect(said(many)).toContain(': 東 京 都 港 区 芝 … (page 10). ')
  expect(said(borrowed)).toContain(
    ': 東 (pages 1, 3), 京 (page 2), 都 (page 4), 港 (page 5), 区 (page 6), and others. ',
  )
})

// The next section starts on page 3. With a blank before it, the title page ends after page 1;
// without one, it fills pages 1 and 2.
test('the blank page after a title page does not make it too long', () => {
  const sections: Survey['sections'] = [
    { id: '1', kind: 'title' },
    { id: '3', kind: 'plain' },
  ]
  expect(check({ sections }, {}, ['3']).warnings).toEqual([])
  expect(check({ sections }).warnings).toEqual([expect.stringMatching(/^The title page is too long/)])
})

// At 300 dots per inch a 6 × 9 in page takes 1800 × 2700 pixels. Bleed makes it 6.125 × 9.25 in,
// and 1837.5 is rounded up to 1838.
test.each([
  [
    {},
    [/without bleed/, /^Pictures that fill their pages are .* on page 4 \(200\), 9 \(150\)\..*\(1800 × 2700 pixels/],
  ],
  [{ pageSetup: { bleed: true } }, [/^Pictures that fill .*\(1838 × 2775 pixels/]],
  [{ pod: BUILT_IN_POD }, [/^Pictures that fill/]],
])('pictures with too few pixels, and one that fills its page, in %j', (job, said) => {
  const soft = (id: string, dpi: number, fillsPage = true) => ({ id, dpi, fillsPage })
  const softPictures = [soft('4', 200), soft('7', 80, false), soft('9', 150)]
  const found = { filledPages: [{ id: '4', toEdge: 'picture' as const }], softPictures }
  const all = [...said, /^A picture will print soft, below 300 dots per inch, on page 7 \(80\): use/]
  expect(check(found, job).warnings).toEqual(all.map((pattern) => expect.stringMatching(pattern)))
  // The same pictures raise nothing in a spiral-bound book.
  expect(check(found, { pageSetup: { binding: 'spiral', size: 'a4' } }).warnings).toEqual([])
})

test('words of a spread that are cut, and those that are only low, are told apart', () => {
  // Even pages are versos and odd ones rectos, so the warning about wrong sides stays out of the
  // result.
  const half = (id: string, fault: 'cut' | 'low') =>
    ({ id, fault, spread: Number(id) % 2 ? 'recto' : 'verso' }) as const
  const filledPages = [half('4', 'cut'), half('5', 'cut'), half('6', 'low')]
  expect(check({ filledPages }).warnings).toEqual([
    expect.stringMatching(/below the bottom margin \(page 6\)/),
    expect.stringMatching(/into the fold or off the page \(page 4, 5\)/),
  ])
})
