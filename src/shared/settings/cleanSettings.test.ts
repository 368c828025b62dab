/*
 * Runs `cleanSettings` on whole stored objects and compares what is left. Two tables cover values
 * that vanish and values that are repaired, both measured against the shared baseline `EMPTY`. The
 * last two tests cover the limit on remembered orders and arbitrary JSON under known keys.
 */
import fc from 'fast-check'
import { expect, test } from 'vitest'
import { cleanSettings } from './cleanSettings'
import { ACCOUNT_KEYS } from './settings'

/**
 * These four keys are present even if nothing valid was stored; any other key must be absent.
 */
const EMPTY = { theme: 'system', sidebarVisible: true, customLooks: [], shelf: [] }
const order = { bookId: 'b', fingerprint: 'a'.repeat(64), at: 5 }
/**
 * The leading letters keep the ids from being integer keys, which an object would list in numeric
 * order instead of insertion order.
 */
const orderId = (n: number) => String(n).padStart(36, 'a')

// Some of these values are valid but equal the default, such as `curlyQuotes: true` and `textSize:
// 1`, and so leave no key either.
test.each([
  { unknown: 1, theme: 'sepia', sidebarVisible: 0 },
  { sidebarWidth: '300', textSize: 1.2, scheme: 'warm', clubSeen: '2025-3' },
  { curlyQuotes: true, lightSides: 1, updatesOff: 'true', aiPrivate: false, textSize: 1 },
  { tourVersion: 3, aiPerHour: 10_001 },
  { aiPerHour: 2.5, lastFolder: '', edition: 'reader', editMarks: 0, watermark: null },
  { profile: {}, profiles: { 'a@b.c': {} }, printAddress: { name: 'Ada' }, dashboardHidden: ['weather'] },
  { seriesLooks: { sea: { design: {} } }, orderBooks: { 7: order }, styleSlots: [], ownThemes: [] },
])('nothing is kept of %j', (stored) => {
  // The strict comparison also fails on a key that is present but undefined.
  expect(cleanSettings(stored)).toStrictEqual(EMPTY)
})

// In the first row 950.4 is rounded to 950 and then limited to 900, and the old `assistantWidth`
// loses to `rightPaneWidth`.
test.each([
  [
    { sidebarWidth: 100, rightPaneWidth: 950.4, assistantWidth: 300 },
    { sidebarWidth: 160, rightPaneWidth: 900 },
  ],
  [
    { rightPaneVisible: 'no', assistantVisible: false, assistantWidth: 300.4 },
    { rightPaneVisible: false, rightPaneWidth: 300 },
  ],
  [
    { tourSeen: true, tourVersion: 100, aiPerHour: 0, legacyOwner: '' },
    { tourSeen: true, aiPerHour: 0, legacyOwner: '' },
  ],
  [{ editMarks: { added: 'bold' } }, { editMarks: { cut: 'grey', added: 'underline' } }],
  [{ fontsShown: { Lora: false, Odd: 1, ['x'.repeat(81)]: true } }, { fontsShown: { Lora: false } }],
  [{ dashboardHidden: ['challenge', 'words-written'] }, { dashboardHidden: ['words-written', 'challenge'] }],
  [
    { shelf: ['/a', 'b', 'C:\\b', '/a', 3], shelfOpened: { '/a': 1, '/b': '2' } },
    { shelf: ['/a', 'C:\\b'], shelfOpened: { '/a': 1 } },
  ],
  [
    { profiles: { 'Ada@B.C': { name: 'Ada' } } },
    { profiles: { 'ada@b.c': { name: 'Ada', email: '', company: '', role: '' } } },
  ],
  [
    { seriesLooks: { sea: { design: { layers: [] }, name: ' ', at: '12', forSeries: ' Sea ' } } },
    {
      seriesLooks: {
        sea: { design: expect.objectContaining({ version: 1 }), name: 'sea', from: '', at: 12, forSeries: 'Sea' },
      },
    },
  ],
])('%j is repaired', (stored, kept) => {
  expect(cleanSettings(stored)).toEqual({ ...EMPTY, ...kept })
})

test('the books of the last two hundred orders are remembered', () => {
  // 201 orders are one too many, and the extra `more` must be gone from those that stay.
  const orderBooks = Object.fromEntries(Array.from({ length: 201 }, (_, n) => [orderId(n), { ...order, more: 1 }]))
  const kept = cleanSettings({ orderBooks }).orderBooks!
  expect(Object.keys(kept)).toHaveLength(200)
  // Every order has the same `at`, so here the position decides: the first one is dropped.
  expect([kept[orderId(0)], kept[orderId(200)]]).toEqual([undefined, order])
})

test('no content makes reading fail', () => {
  // Freely invented keys would hardly ever reach a check. `theme` is not among these, so it must
  // come out as its default.
  const keys = fc.constantFrom(...ACCOUNT_KEYS, 'profile', 'profiles', 'fontsShown', 'textSize')
  fc.assert(fc.property(fc.dictionary(keys, fc.jsonValue()), (stored) => cleanSettings(stored).theme === 'system'))
})
