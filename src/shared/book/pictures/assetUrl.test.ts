import { expect, test } from 'vitest'
import { assetUrl, bookAssetUrl, renewAssetUrls } from './assetUrl'

test.each([
  ['images/a b#1?.png', 'images/a%20b%231%3F.png'],
  ['images/a%20b.png', 'images/a%20b.png'],
  ['images/100%.png', 'images/100%25.png'],
  ['images/\ud800.png', 'images/%EF%BF%BD.png'],
])('a page shows %s from %s', (path, encoded) => {
  expect(bookAssetUrl(path).replace(/\?\d+$/, '')).toBe(`book-asset://book/${encoded}`)
})

test('a file’s own name is never decoded', () => {
  expect(assetUrl('a%20b.png')).toBe('book-asset://book/a%2520b.png')
})

test('the next book’s picture of the same name has another address', () => {
  const before = bookAssetUrl('images/1.png')
  expect(bookAssetUrl('images/1.png')).toBe(before)
  renewAssetUrls()
  expect(bookAssetUrl('images/1.png')).not.toBe(before)
})
