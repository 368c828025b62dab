/*
 * Checks order cleaning and sorting, the price of a print run and the preview geometry as pure
 * functions, without a server. Rows go through `cleanOrders` before `splitOrders`, the path a
 * server reply takes. The dates are reckoned back from the present because the split reads the
 * clock.
 */
import { expect, test } from 'vitest'
import { spreadsOf, wrapGuides } from './preview'
import { cleanOrders, splitOrders } from './printOrders'
import { printPrice } from './printPrice'

// Each row pins one edge. 400 pages are covered: 1996 + 499 = 2495. Zero copies count as one, and
// page 401 adds 2. Three copies of 450 pages cost 5988 + 300 + 799 = 7087. 25 copies are held to
// ten: 19,960 + 1,849 = 21,809.
test.each([
  [400, 1, 2495],
  [401, 0, 2497],
  [450, 3, 7087],
  [100, 25, 21_809],
])('%i pages in %i copies cost %i cents', (pages, copies, total) => {
  expect(printPrice(pages, copies).totalCents).toBe(total)
})

test('takes only the rows and the tracking that make sense', () => {
  const row = (id: string, more: object) => ({ id, status: 'shipped', ...more })
  // The first four entries must vanish: no record, no id, and two statuses that are not own keys
  // of the label table.
  const orders = cleanOrders([
    null,
    row('', {}),
    row('misspelt', { status: 'cancelled' }),
    row('inherited', { status: 'constructor' }),
    row('a', { tracking: [], created_at: 'soon', quantity: '3', total_cents: 'much' }),
    row('b', { tracking: { urls: ['http://post.example'] } }),
    row('c', { tracking: [{ carrier: 'Post', urls: ['file:///x', 'https://post.example/1'] }, { id: 'second' }] }),
  ])
  expect(orders).toMatchObject([
    { id: 'a', tracking: null, createdAt: '', quantity: 3, totalCents: 0 },
    { id: 'b', tracking: null },
    { id: 'c', tracking: { carrier: 'Post', id: '', urls: ['https://post.example/1'] } },
  ])
})

test('a parcel is on its way for thirty days', () => {
  const ago = (days: number) => new Date(Date.now() - days * 86_400_000).toISOString()
  const { current, past } = splitOrders(
    cleanOrders([
      { id: 'lost', status: 'shipped', created_at: ago(40), shipped_at: ago(31) },
      { id: 'slow', status: 'shipped', created_at: ago(35), shipped_at: ago(29) },
      { id: 'undated', status: 'shipped', created_at: ago(2) },
      { id: 'here', status: 'delivered', created_at: ago(9) },
    ]),
  )
  // The 31-day parcel has moved to the past, while one without a shipping date stays current.
  expect([current, past].map((orders) => orders.map(({ id }) => id))).toEqual([
    ['undated', 'slow'],
    ['here', 'lost'],
  ])
})

test('the preview opens the book as a reader would, and finds the spine', () => {
  expect([0, 1, 4, 5].map(spreadsOf)).toEqual([[], [[1]], [[1], [2, 3], [4]], [[1], [2, 3], [4, 5]]])
  // Guides are percentages of the whole sheet: 0.125 of 12.5 is 1, and a spine of 2 starts at 49.
  expect(wrapGuides({ width: 12.5, height: 10, bleed: 0.125, spine: 0.25 })).toMatchObject({
    trim: { left: 1, top: 1.25, width: 98, height: 97.5 },
    spine: { left: 49, width: 2 },
  })
})
