/*
 * Checks how `planPages` turns a first layout, made without blank pages, into a settled one with
 * blanks, running heads and folios, and how `verifyPlan` compares a second layout with that plan.
 * Marks in a short tuple form stand in for both the survey and the measured places.
 */
import { expect, test } from 'vitest'
import { planPages, verifyPlan } from './plan'
import type { Places, SectionMark, Side } from './survey'

/**
 * The page is the one found in the first pass, before any blank is put in.
 */
type Mark = [id: string, page: number, more?: Partial<SectionMark> & { side?: Side; filled?: true }]

function placesOf(pages: number, marks: Mark[]): Places {
  return { pages, marks: new Map(marks.map(([id, page]) => [id, { page, left: 0, top: 0 }])) }
}

/**
 * One mark can feed several lists: `kind` makes it a section, `side` a start that must fall on
 * that side, and `filled` a filled page. Each entry of `margins` is one page's "head|folio".
 */
function plan(pages: number, marks: Mark[], { title = 'Book', oneSided = false } = {}) {
  const survey = {
    sections: marks.flatMap(([id, , more]) => (more?.kind ? { ...more, id, kind: more.kind } : [])),
    starts: marks.flatMap(([id, , more]) => (more?.side ? { id, side: more.side } : [])),
    filledPages: marks.flatMap(([id, , more]) => (more?.filled ? { id } : [])),
  }
  const planned = planPages(survey, placesOf(pages, marks), { title, oneSided })
  const { heads, folios } = planned.settlement
  return { ...planned, margins: heads.map((head, place) => `${head}|${folios[place]}`) }
}

/**
 * Every blank shifts what follows. Contents moves from 2 to 3, the part from 3 to 5, One from 4 to
 * 7, the picture from 7 to 10, and Two from 8 to 12; four blanks turn 9 pages into 13.
 */
const BOOK: Mark[] = [
  ['title', 1, { kind: 'title', side: 'recto' }],
  ['contents', 2, { kind: 'plain', side: 'recto' }],
  ['part', 3, { kind: 'part', side: 'recto', first: true }],
  ['one', 4, { kind: 'chapter', side: 'recto', head: 'One' }],
  ['picture', 7, { filled: true }],
  ['two', 8, { kind: 'chapter', side: 'verso', head: 'Two' }],
]

test('a blank page goes before each start on the wrong side, and folios count the blank pages too', () => {
  const { pages, settlement, margins, pageOf } = plan(9, BOOK)
  expect(settlement.blanksBefore).toEqual(['contents', 'part', 'one', 'two'])
  expect([pages, ...BOOK.map(([id]) => pageOf(id))]).toEqual([13, 1, 3, 5, 7, 10, 12])
  expect(margins).toEqual(['|', '|', '|', '|', '|', '|', '|3', 'Book|4', 'One|5', '|', '|', '|8', 'Two|9'])
  // Folios start at the part on page 5, so page 7 is 3 and page 12 is 8. Sections before it have
  // 0.
  expect(settlement.sectionFolios).toEqual({ title: 0, contents: 0, part: 1, one: 3, two: 8 })
  expect(settlement.filledVersos).toEqual(['picture'])
})

test.each([
  [false, ['|', '|2', '|3']],
  [true, ['|', '|1', '|2']],
])('when the first chapter opens on a verso, odd folios stay on rectos (one-sided: %s)', (oneSided, margins) => {
  const marks: Mark[] = [
    ['contents', 1, { kind: 'plain' }],
    ['one', 2, { kind: 'chapter', first: true }],
  ]
  expect(plan(3, marks, { oneSided }).margins).toEqual(margins)
})

// Both later marks want a recto at the same spot, and the blank is credited to the first of them.
test('a book never opens on a blank page, and a page that two marks begin gets only one', () => {
  const { settlement } = plan(2, [
    ['copyright', 1, { kind: 'plain', side: 'verso' }],
    ['chapter', 2, { kind: 'chapter', side: 'recto' }],
    ['break', 2, { side: 'recto' }],
  ])
  expect(settlement.blanksBefore).toEqual(['chapter'])
})

test.each([
  [{ oneSided: true }, 'One'],
  [{ title: 'A "Book"' }, 'A Book'],
  [{ title: '' }, 'Untitled'],
])('with %j a verso is headed “%s”; without a first chapter it has no folio', (options, head) => {
  expect(plan(2, [['one', 1, { kind: 'chapter', head: 'One' }]], options).margins).toEqual(['|', `${head}|`])
})

test('a second pass that differs from the plan is refused', () => {
  const planned = plan(9, BOOK)
  // The second pass is simulated by placing each mark where the plan expects it; the failing cases
  // then add a page, move the picture from 10 to 11, or lose a mark.
  const asPlanned = BOOK.map(([id]): Mark => [id, planned.pageOf(id)])
  const verify = (pages: number, marks: Mark[]) => () => verifyPlan(planned, placesOf(9, BOOK), placesOf(pages, marks))
  expect(verify(13, asPlanned)).not.toThrow()
  expect(verify(14, asPlanned)).toThrow('did not come out')
  expect(verify(13, asPlanned.with(4, ['picture', 11]))).toThrow('did not come out')
  expect(verify(13, asPlanned.slice(1))).toThrow('did not come out')
})
