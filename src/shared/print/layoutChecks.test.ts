import { expect, test } from 'vitest'
import { cleanPrintJob } from './job'
import { layoutChecks } from './layoutChecks'
import { BUILT_IN_POD } from './podSpec'
import type { Survey } from './survey'

/** A mark's id is its page. */
function check(found: Partial<Survey>, job: object = {}, blanksBefore: string[] = []) {
  const settlement = { blanksBefore, heads: [], folios: [], sectionFolios: {}, filledVersos: [] }
  const findings = { sections: [], filledPages: [], tooWide: [], missingPictures: [], ...found }
  return layoutChecks(findings, { pages: 100, pageOf: Number, settlement }, cleanPrintJob(job))
}

test('a sound book has nothing said of it', () => {
  expect(check({})).toEqual({ problems: [], warnings: [] })
})

test('problems come in their order, and long lists are cut', () => {
  const filledPages = [...'123456789'].map((id) => ({ id, wordsHidden: true }))
  const job = { missingFonts: ['Ab', 'Cd'], missingPages: ['One', 'Two', 'Three'] }
  const { problems } = check({ filledPages, missingPictures: [...'abcdef'] }, job)
  expect(problems).toEqual([
    expect.stringMatching(/^PAGES MISSING: “One”, “Two” and “Three” are in the list of pages, but their files/),
    'LAYOUT PROBLEM: some text did not fit and is hidden on pages 1, 2, 3, 4, 5, 6, 7, 8 and 1 more. Do not publish this proof.',
    expect.stringMatching(/^PICTURES MISSING: 6 pictures could not be found \(a, b, c, d, e…\)\./),
    expect.stringMatching(/^MISSING FONT: Ab, Cd are not .* in their place\. Add them in/),
  ])
})

test.each([
  [['7', '7'], /on page 7 is wider .* Go to that page in/],
  [['12', '7'], /on pages 7, 12 is wider .* Go to those pages in/],
])('too wide blocks on %j', (tooWide, said) => {
  expect(check({ tooWide }).warnings).toEqual([expect.stringMatching(said)])
})

test('the blank page after a title page does not make it too long', () => {
  const sections: Survey['sections'] = [
    { id: '1', kind: 'title' },
    { id: '3', kind: 'plain' },
  ]
  expect(check({ sections }, {}, ['3']).warnings).toEqual([])
  expect(check({ sections }).warnings).toEqual([expect.stringMatching(/^The title page is too long/)])
})

test.each([
  [
    {},
    [/without bleed/, /^Pictures that fill their pages are .* on page 4 \(200\), 9 \(150\)\..*\(1800 × 2700 pixels/],
  ],
  [{ pageSetup: { bleed: true } }, [/on page 4 \(195\), 9 \(146\), 12 \(292\)\..*\(1838 × 2775 pixels/]],
  [{ pod: BUILT_IN_POD }, [/on page 4 \(200\), 9 \(150\)/]],
  [{ pageSetup: { binding: 'spiral', size: 'a4' } }, []],
])('pictures that fill their pages in %j', (job, said) => {
  const widths = { 4: 1200, 9: 900, 12: 1800 }
  const filledPages = Object.entries(widths).map(([id, width]) => ({
    id,
    picture: { width, height: width * 1.5 },
    wordsHidden: false,
  }))
  expect(check({ filledPages }, job).warnings).toEqual(said.map((pattern) => expect.stringMatching(pattern)))
})
