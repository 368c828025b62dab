/*
 * Checks how raw news rows become items: which fields are tidied or emptied, which rows are
 * dropped, and how the list is ordered and cut. The last table passes cleaned items on to
 * `newerRelease`, so it covers both steps together. `NOW` is fixed, so no result depends on the
 * clock.
 */
import { expect, test } from 'vitest'
import { APP_SITE, MAKER_SITE } from '../shell/site'
import { cleanNews, MAX_NEWS } from './cleanNews'
import { newerRelease } from './news'

/**
 * Months count from 0 in `Date.UTC`, so 9 is October. The row with `starts_at` below relies on the
 * same moment.
 */
const NOW = Date.UTC(2026, 9, 1)
const HOUR = 3_600_000

const row = (fields: object) => ({ id: 'x', kind: 'news', title: 'Title', ...fields })

test.each([
  [{ title: ` A\n\tlong ${'t'.repeat(200)}` }, { title: `A long ${'t'.repeat(112)}` }],
  [{ body: ' One\r\n\r\n\r\nTwo\0\rThree\tend ' }, { body: 'One\n\nTwo\nThree\tend' }],
  [{ url: ' https://Books.example/a b ' }, { url: 'https://books.example/a%20b' }],
  [{ url: 'http://books.example' }, { url: '' }],
  [{ url: 'https://user@books.example' }, { url: '' }],
  [{ url: 'https://localhost/' }, { url: '' }],
  [
    { starts_at: '2026-10-01T00:00:00Z', published_at: 'some day' },
    { startsAt: NOW, publishedAt: 0 },
  ],
  [
    { version: '2.0', image: '../x.png' },
    { version: '', image: '' },
  ],
])('cleans %j', (given, cleaned) => {
  expect(cleanNews([row(given)], NOW)).toMatchObject([cleaned])
})

test('drops what has no kind, title or id', () => {
  expect(cleanNews([null, row({ kind: 'event' }), row({ title: ' \n' }), row({ id: 7 })], NOW)).toEqual([])
})

test('puts what is coming up first, then the latest, and keeps no more than its limit', () => {
  // `over` began three hours ago, outside the two-hour window, so it sorts by `publishedAt`: 5
  // puts it ahead of the fillers, which have 0.
  const rows = [
    row({ id: 'over', startsAt: NOW - 3 * HOUR, publishedAt: 5 }),
    row({ id: 'today', publishedAt: NOW }),
    row({ id: 'soon', startsAt: NOW + HOUR }),
    row({ id: 'running', startsAt: NOW - HOUR }),
    ...Array(100).fill(row({})),
  ]
  const items = cleanNews(rows, NOW)
  expect(items.slice(0, 5).map(({ id }) => id)).toEqual(['running', 'soon', 'today', 'over', 'x'])
  expect(items).toHaveLength(MAX_NEWS)
})

test.each([
  ['1.0.0', '2.0.0-beta.1'],
  ['1.9.9', '2.0.0-beta.1'],
  ['2.0.0', undefined],
  ['no version', undefined],
])('the newest release on the maker’s sites after %s is %s', (own, version) => {
  // Putting `not` before the host makes another domain, so 3.0.0 is never offered, while the
  // subdomain `get.` is accepted.
  const rows = [
    row({ version: '3.0.0', url: MAKER_SITE.replace('//', '//not') }),
    row({ version: '2.0.0-beta.1', url: APP_SITE.replace('//', '//get.') }),
    row({ version: '1.5.0', url: MAKER_SITE }),
  ]
  expect(newerRelease(cleanNews(rows, NOW), own)?.version).toBe(version)
})
