/*
 * Runs the page setup checks at the edges of the printers' limits. Each case lays a few changed
 * settings over the default setup and lists a fragment of each sentence it expects. The comparison
 * covers the whole array, so an extra, missing or reordered sentence fails too, and an empty list
 * means that the setup passes.
 */
import { expect, test } from 'vitest'
import { DEFAULT_PAGE_SETUP, type PageSetup } from '../book/paper/pageSetup'
import { BUILT_IN_POD } from './podSpec'
import { printChecks } from './printerChecks'

/**
 * The left margin stands for the inside one, as it does in the checks.
 */
const margins = (inside: number, others: number) => ({ left: inside, top: others, right: others, bottom: others })

// Pairs of neighbouring page counts pin the steps: an inside margin of 0.375 in passes at 150
// pages, but 151 pages need 0.5 in.
test.each<[number, Partial<PageSetup>, string[]]>([
  [150, { margins: margins(0.375, 0.3) }, []],
  [
    151,
    { margins: margins(0.375, 0.3), bleed: true },
    [
      'Inside margin is 0.375 in; KDP needs at least 0.5 in for 151 pages',
      'at least 0.375 in for a KDP book with bleed (Settings → Page).',
    ],
  ],
  [701, { margins: margins(0.75, 0.2) }, ['at least 0.875 in for 701 pages', 'must be at least 0.25 in for KDP.']],
  [23, { size: 'k825x11' }, ['KDP makes 8.25 × 11 in only as a hardcover', 'at least 24 pages; this is 23.']],
  [591, { size: 'letter' }, ['A KDP paperback of 8.5 × 11 in can have at most 590 pages']],
  [
    74,
    { binding: 'hardcover', size: 'novel5x8' },
    ['does not make hardcovers at 5 × 8 in', 'at least 75 pages; this is 74.'],
  ],
  [551, { binding: 'hardcover' }, ['at most 550 pages; this is 551.']],
  [2, { binding: 'spiral', size: 'a4' }, []],
  [
    2,
    { binding: 'spiral', margins: margins(0.5, 0.25) },
    ['The binding-edge margin is 0.5 in', 'closer than about 0.3 in', 'The page is 6 × 9 in.'],
  ],
])('%i pages of %j', (pages, setup, said) => {
  expect(printChecks(pages, { ...DEFAULT_PAGE_SETUP, ...setup })).toEqual(
    said.map((part) => expect.stringContaining(part)),
  )
})

// Zero pages stand for a book not yet laid out, so the minimum of 32 is not applied.
test.each<[number, Partial<PageSetup>, string[]]>([
  [0, { margins: margins(0.7, 0.5) }, []],
  [
    31,
    { size: 'k8x10', binding: 'spiral' },
    ['come in 6 × 9 in or 5 × 8 in for now; this book is 8 × 10 in', 'A spiral-bound book', 'at least 32 pages'],
  ],
  [
    801,
    { margins: margins(2 / 3, 0.4) },
    [
      'at most 800 pages',
      'at least 0.5 in for printed copies',
      'at least 0.7 in for printed copies (0.5 in of safety plus 0.2 in of gutter); it is 0.667 in',
    ],
  ],
])('printed copies of %i pages of %j', (pages, setup, said) => {
  expect(printChecks(pages, { ...DEFAULT_PAGE_SETUP, ...setup }, BUILT_IN_POD)).toEqual(
    said.map((part) => expect.stringContaining(part)),
  )
})

// The code is well formed but no size is known here, so the request to update replaces the list of
// sizes.
test('a printer of only unknown sizes asks for an update', () => {
  const pod = { ...BUILT_IN_POD, packages: { folio: 'A' } }
  expect(printChecks(100, DEFAULT_PAGE_SETUP, pod)).toEqual([expect.stringContaining('Update Folvane (')])
})
