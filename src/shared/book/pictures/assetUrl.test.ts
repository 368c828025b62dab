/*
 * Checks how paths become picture addresses, and when an address has to change so that a cached
 * image is not shown again. The counters are module state shared by these tests, so they compare
 * addresses or cut the counter off.
 */
import { expect, test } from 'vitest'
import { assetUrl, bookAssetUrl, renewAssetUrl, renewAssetUrls } from './assetUrl'

test.each([
  ['images/a b#1?.png', 'images/a%20b%231%3F.png'],
  ['images/a%20b.png', 'images/a%20b.png'],
  ['images/100%.png', 'images/100%25.png'],
  ['images/\ud800.png', 'images/%EF%BF%BD.png'],
])('a page shows %s from %s', (path, encoded) => {
  expect(bookAssetUrl(path).replace(/\?[\d.]+$/, '')).toBe(`book-asset://book/${encoded}`)
})

test('a file’s own name is never decoded', () => {
  expect(assetUrl('a%20b.png')).toBe('book-asset://book/a%2520b.png')
})

test('the next book’s picture of the same name has another address, as has a picture that was changed', () => {
  const urls = () => ['images/a%201.png', 'images/2.png'].map(bookAssetUrl)
  const seen = [urls(), urls()]
  renewAssetUrl('images/a 1.png')
  seen.push(urls())
  renewAssetUrls()
  seen.push(urls())
  // Replaces each address by the first round in which it appeared, so [2, 0] means that only the
  // first picture got a new one.
  const places = seen.map((now) => now.map((url, at) => seen.findIndex((other) => other[at] === url)))
  expect(places).toEqual([
    [0, 0],
    [0, 0],
    [2, 0],
    [3, 3],
  ])
})
