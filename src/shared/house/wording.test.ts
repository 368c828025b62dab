/*
 * Checks the sentences that people read about parts, assignments, due days and access requests,
 * mostly by comparing whole strings. The records are partial objects cast to their full types, so
 * they hold just the fields that a case needs. Times are built in the local zone and passed in as
 * the current moment, which keeps the results independent of the clock and the time zone.
 */
import { expect, test } from 'vitest'
import {
  answerSaid,
  type HouseWork,
  houseBookNotice,
  myDue,
  myRequestOpen,
  type PartAccess,
  partHoldersText,
  workSaid,
} from './myWork'
import type { HouseBookRecord, HousePartRecord, MyAccessRequest } from './records'
import { HOUSE_PARTS } from './vocabulary'
import { clockOrDay, dueDateSaid, partSummary, partsSaid, roleListText, teamForPart } from './wording'

/**
 * The layout is left out on purpose for the due-day test. The text has two roles, so the notice
 * names it once under each.
 */
const PARTS: HouseWork['parts'] = [
  { part: 'text', roles: ['developmental_editor', 'proofreader'] },
  { part: 'details', roles: ['developmental_editor'] },
]

test('lists read as sentences', () => {
  expect([[], ['look'] as const, HOUSE_PARTS].map(partsSaid)).toEqual(['', 'Layout', 'Text, Layout, Cover and Details'])
  expect(roleListText(['project_manager', 'proofreader'])).toBe('project manager and proofreader')
})

test('days and times', () => {
  expect(['2026-03-05', '2026-02-30', null].map(dueDateSaid)).toEqual(['Mar 5, 2026', '', ''])
  // Months count from 0 in this constructor, so 2 is March.
  const at = (day: number, hour: number) => new Date(2026, 2, day, hour, 14).getTime()
  // The pattern takes any white space before AM, since some versions of the locale data put a
  // no-break space there.
  expect(clockOrDay(at(5, 9), at(5, 23))).toMatch(/^9:14\sAM$/)
  // Only an hour lies between the two moments, but midnight does too, so the day is given.
  expect(clockOrDay(at(5, 23), at(6, 0))).toMatch(/^Mar 5, 11:14\sPM$/)
})

test('a part in one line', () => {
  const bare = { part: 'cover', version: 0, status: 'ready', assignees: [] } as unknown as HousePartRecord
  expect(partSummary(bare)).toBe('Cover: version none yet, ready for review, nobody assigned')
  const assignees = [{ id: '', name: 'Pia', role: 'proofreader' as const, direct: false }]
  const plan = { locked: true, due: '2026-03-05', late: true, needs: 'A map' }
  expect(partSummary({ ...bare, ...plan, part: 'text', version: 2, assignees, editingBy: 'Eli' })).toBe(
    'Text: version 2, ready for review, assigned to Pia, proofreader (suggests), Eli is editing it now, locked, due Mar 5, 2026 (late), needs: A map',
  )
})

// The second member has no account and the third has no role for the text. The first keeps two of
// three roles, in the order of STAFF_ROLES and not as listed, and the email stands in for the
// empty name.
test('a part goes only to members with an account and a role for it', () => {
  const member = { userId: 'a', name: '', email: 'a@b.c', waiting: false }
  const team = teamForPart(
    [
      { ...member, roles: ['proofreader', 'support', 'developmental_editor'] },
      { ...member, roles: ['proofreader'], userId: null },
      { ...member, roles: ['graphic_designer'] },
    ],
    'text',
  )
  expect(team).toEqual([{ userId: 'a', name: 'a@b.c', roles: ['developmental_editor', 'proofreader'] }])
})

// The layout has the earliest day, January 1, but is not among the assigned parts. With the text
// done, April 1 is left; with the text only ready, March 5 wins and is late.
test('my work is due on the earliest day of my unfinished parts', () => {
  const record = (textStatus: string) =>
    ({
      parts: [
        { part: 'text', status: textStatus, due: '2026-03-05', late: true },
        { part: 'look', status: 'ready', due: '2026-01-01', late: true },
        { part: 'details', status: 'ready', due: '2026-04-01', late: false },
      ],
    }) as HouseBookRecord
  expect(myDue(record('done'), { parts: PARTS })).toEqual({ due: '2026-04-01', late: false })
  const item = { bookId: '', house: '', houseName: 'Gull', title: 'Ebb', work: workSaid({ parts: PARTS }) }
  expect(houseBookNotice({ ...item, ...myDue(record('ready'), { parts: PARTS })! })).toBe(
    'Gull put you on “Ebb”: Developmental editor, Text, Details; Proofreader, Text. Due Mar 5, 2026 (late).',
  )
})

// The checkout began at 10. A request made at 9 belongs to an earlier one, one made at exactly 10
// counts, and one made at 11 is over because its checkout closed at 12.
test('a request is open only for the checkout that it asked about', () => {
  const open = (at: number, closedAt: number | null) =>
    myRequestOpen({ since: 10, myRequest: { at, closedAt } as MyAccessRequest })
  expect([open(9, null), open(10, null), open(11, 12)]).toEqual([false, true, false])
  expect(answerSaid('Eli', { answer: 'denied', note: 'No' })).toBe('Eli denied your request: “No”')
  // The note is quoted after a denial but not here, so "Soon" does not appear.
  expect(answerSaid('Eli', { answer: 'not_yet', note: 'Soon' })).toBe('Eli answered Not Yet.')
})

// A single assigned part goes without its label. With nothing assigned, the parts that someone
// holds are listed and the free text is left out, whereas an assigned free part shows a dash.
test.each([
  [['text'], '–'],
  [['look', 'cover'], 'Layout: You, since 9:14 AM; Cover: Dan, since 9:14 AM'],
  [['text', 'details'], 'Text: –; Details: You, on another computer'],
  [[], 'Layout: You, since 9:14 AM; Cover: Dan, since 9:14 AM; Details: You, on another computer'],
] as const)('who holds the parts of someone assigned to %j', (assigned, said) => {
  const since = new Date(2026, 2, 5, 9, 14).getTime()
  const holders = { text: 'free', look: 'here', cover: 'other', details: 'elsewhere' }
  const access = HOUSE_PARTS.map((part) => ({ part, holder: holders[part], by: 'Dan', since }) as PartAccess)
  const parts = assigned.map((part) => ({ part, roles: [] }))
  expect(partHoldersText({ parts, access }, since).replace(/\s/g, ' ')).toBe(said)
})
