import { expect, test } from 'vitest'
import { type BookStyle, DEFAULT_BOOK_STYLE } from './bookStyle'
import type { BookLook, SavedLook } from './savedLooks'
import { matchingSlot, migrateLooksToSlots, slotChanged, slotViews, withoutOwnMarks, withSlot } from './slots'
import { THEMES } from './themes'
import { fiction } from './themes/fiction'

const third = fiction.looks[2]!
const changed = (change: Partial<BookStyle>): BookLook => ({ ...third, style: { ...third.style, ...change } })

test.each<[string, Partial<BookStyle>, number | undefined, boolean]>([
  ['no mark and a ready-made look', {}, 3, false],
  ['other output settings', { chapterNumbers: 'roman', dropCap: 2, runningHeads: false, theme: 'x' }, 3, false],
  ['no mark and a change', { lineSpacing: 2 }, undefined, false],
  ['a mark and another look', { slot: { theme: 'fiction', n: 2, at: 0 } }, 2, true],
  ['a mark of an empty slot', { slot: { theme: 'fiction', n: 5, at: 9 } }, 3, false],
  ['a mark of another theme', { slot: { theme: 'memoir', n: 2, at: 0 } }, 3, false],
])('the slot of a book with %s', (_, change, n, departed) => {
  const slot = matchingSlot(slotViews(fiction), changed(change), 'fiction')
  expect([slot?.n, slotChanged(slot, changed(change))]).toEqual([n, departed])
})

test('emptying a theme’s last saved slot drops that theme and no other', () => {
  const entry = { ...third, name: '', at: 1 }
  const slots = withSlot(withSlot(undefined, 'memoir', 1, entry), 'fiction', 4, entry)
  expect(withSlot(slots, 'fiction', 4, null)).toEqual({ memoir: [entry, null, null, null, null] })
})

test('a slot takes an own mark’s text but not its picture', () => {
  const own = { ornament: 'own', ornamentImage: 'Cover/a.png', sceneBreak: 'own', sceneBreakText: '~' } as const
  expect(withoutOwnMarks({ ...DEFAULT_BOOK_STYLE, ...own })).toStrictEqual({
    ...DEFAULT_BOOK_STYLE,
    sceneBreak: 'own',
    sceneBreakText: '~',
  })
})

test('saved looks move into the free slot of their theme, or of the first, and the rest are left', () => {
  const saved = (id: string, theme: string): SavedLook => ({ ...changed({ theme }), id, name: id })
  const looks = [saved('a', 'technical'), saved('b', 'fiction'), saved('c', 'memoir')]
  const { slots, left } = migrateLooksToSlots(THEMES, {}, looks, 7)
  expect(slots.fiction?.[4]).toMatchObject({ name: 'a', at: 7, style: { theme: 'fiction' } })
  expect(slots.memoir?.[4]?.name).toBe('c')
  expect(left).toEqual([looks[1]])
})
