/*
 * Builds five library rows from short book and plan tables, then checks the assignment summaries,
 * filters, orders and name lists against them. The filter and sort tests share these rows, so a
 * changed date, name or time in the tables can move several expectations at once. Stored views are
 * checked separately, with no rows involved.
 */
import { expect, test } from 'vitest'
import { NO_AUTHOR } from '../shelf/authorNames'
import {
  assignmentSummary,
  authorNameList,
  type BoardSort,
  type BoardView,
  cleanBoardView,
  houseBookRows,
  houseRowShown,
  peopleNames,
  shownBoardView,
  sortBoardRows,
} from './library'
import type { MyBookRecord } from './myWork'
import type { HouseBook, HousePartRecord } from './records'
import { HOUSE_PARTS, type HousePart, rolesForPart } from './vocabulary'

type Plans = Partial<Record<HousePart, Partial<HousePartRecord>>>

/**
 * Parts without a plan get the blank one, and the cast covers the fields that these tests leave
 * out.
 */
function record(id: string, plans: Plans): MyBookRecord {
  const blank = { status: 'in_progress', due: null, late: false, savedAt: null, assignees: [] }
  return { id, parts: HOUSE_PARTS.map((part) => ({ part, ...blank, ...plans[part] })) } as MyBookRecord
}

/**
 * Fills each role of the part with one person, whose name doubles as the id, so a person with
 * several roles is still listed once.
 */
const staffed = (part: HousePart, name = 'Eli') => ({
  assignees: rolesForPart(part).map((role) => ({ id: name, name, role, direct: false })),
})
const EVERYONE = Object.fromEntries(HOUSE_PARTS.map((part) => [part, staffed(part)]))
const LATE = { due: '2026-03-01', late: true }

/**
 * A book’s position becomes its id. The zero-width name on Bells cleans to nothing and is shown as
 * “Someone”. The last book has no plan, so its row has no facts.
 */
const BOOKS: [Partial<HouseBook>, Plans?][] = [
  [{ title: 'War, The', author: 'José Paz', importedAt: 1 }, { text: { due: '2026-04-04', savedAt: 9 } }],
  [
    { title: 'Bells', author: 'josé  paz.', importedAt: 3 },
    { cover: { ...staffed('cover', ' \u200b'), due: '2026-04-05' } },
  ],
  [
    { title: 'Late', author: 'Ada', importedAt: 2, myRoles: ['proofreader'] },
    { ...EVERYONE, look: { ...staffed('look', 'Dan'), ...LATE, savedAt: 5 } },
  ],
  [{ title: 'Away', author: 'Ada', importedAt: 9, handedBackAt: 10 }, { text: LATE }],
  [{ title: '', author: '', importedAt: 0 }],
]

const ROWS = houseBookRows(
  BOOKS.map(([book], id) => ({ id: `${id}`, myRoles: ['project_manager'], handedBackAt: null, ...book }) as HouseBook),
  [],
  BOOKS.flatMap(([, plans], id) => (plans ? record(`${id}`, plans) : [])),
)

// The four parts have five roles between them, of which text and cover make three. A late part
// that is done no longer counts as late. Where two parts are due on the same day, the one earlier
// in `HOUSE_PARTS` is named.
test.each<[Plans, string]>([
  [{}, 'Nobody assigned yet'],
  [EVERYONE, 'Everyone assigned'],
  [
    { text: { ...staffed('text'), due: '2026-03-05' }, cover: { ...staffed('cover'), ...LATE } },
    '3 of 5 assigned · Cover late · Text due Mar 5, 2026',
  ],
  [{ text: LATE, look: LATE, cover: { ...LATE, status: 'done' } }, 'Nobody assigned yet · 2 parts late'],
  [
    { text: { due: '2026-05-02' }, look: { due: '2026-05-01' }, cover: { due: '2026-05-01' } },
    'Nobody assigned yet · Layout due May 1, 2026',
  ],
])('sums up the assignments: %#', (plans, said) => {
  expect(assignmentSummary(record('', plans))).toBe(said)
})

// The search ignores accents, case and word order, but the author filter keeps accents, so “Jose
// Paz” finds nothing.
test.each<[Partial<BoardView>, string[]]>([
  [{ find: ' the  war JOSE' }, ['War, The']],
  [{ author: 'José Paz' }, ['War, The', 'Bells']],
  [{ author: 'Jose Paz' }, []],
  [{ author: NO_AUTHOR }, ['Untitled']],
  [{ person: 'me' }, ['Late']],
  [{ person: 'Dan' }, ['Late']],
  [{ show: 'late' }, ['Late']],
  [{ show: 'needs' }, ['War, The', 'Bells']],
  [{ show: 'due' }, ['War, The']],
  [{ author: 'Ada', handedBack: false }, ['Late']],
])('the choice %j shows %j', (choice, titles) => {
  // The week ends on 2026-04-04, that day included: War, The is due then and shows, while Bells is
  // due a day later and does not.
  expect(ROWS.filter(houseRowShown(cleanBoardView(choice), '2026-03-28')).map(({ title }) => title)).toEqual(titles)
})

// Away is late and the newest, yet stays last because closed books are set apart before the order
// applies. An `importedAt` of 0 counts as missing.
test.each<[BoardSort, string[]]>([
  ['due', ['Late', 'War, The', 'Bells', 'Untitled', 'Away']],
  ['title', ['Bells', 'Late', 'Untitled', 'War, The', 'Away']],
  ['author', ['Late', 'Bells', 'War, The', 'Untitled', 'Away']],
  ['worked', ['War, The', 'Late', 'Bells', 'Untitled', 'Away']],
  ['added', ['Bells', 'Late', 'War, The', 'Untitled', 'Away']],
])('sorts by %s, with missing values and then closed books last', (sort, titles) => {
  expect(sortBoardRows(ROWS, sort).map(({ title }) => title)).toEqual(titles)
})

test('offers each person and each author once', () => {
  // “Someone” is left out, since it stands for no particular person.
  expect(peopleNames(ROWS)).toEqual(['Dan', 'Eli'])
  const authors = ['ann lee.', 'Ann  Lee', 'Ann Lee', 'Anne Lee', ' '].map((author) => ({ author }))
  expect(authorNameList(authors)).toEqual({ names: ['Ann Lee', 'Anne Lee'], none: true })
})

test('a stored view falls back field by field, and narrows nothing by status where no book has a plan', () => {
  // `toString` is no choice of its own in the table, so it falls back to “all”. Only an exact
  // false hides books that were handed back, so 0 leaves them shown.
  const view = cleanBoardView({ show: 'toString', sort: 7, person: ' Eli\n Roe ', handedBack: 0 })
  expect(view).toEqual({ find: '', show: 'all', author: '', person: 'Eli Roe', handedBack: true, sort: 'added' })
  expect(shownBoardView({ ...view, show: 'late', sort: 'due' }, false)).toMatchObject({ show: 'all', sort: 'title' })
})
