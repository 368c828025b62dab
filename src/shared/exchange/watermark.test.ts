/*
 * Feeds stored values to the two cleaners of watermark settings: one fills gaps from the defaults,
 * the other gives undefined when there is no valid style.
 */
import { expect, test } from 'vitest'
import { cleanBookWatermark, cleanWatermarkChoice, DEFAULT_WATERMARK } from './watermark'

const picture = '0a1b2c3d-0000-4000-8000-000000000001.png'

test.each<[unknown, object]>([
  [null, {}],
  [
    { style: 'picture', picture },
    { style: 'picture', picture },
  ],
  [{ style: 'picture', picture: `../${picture}` }, {}],
  [
    { style: 'off', words: ' a\0\u2028 b ' },
    { style: 'off', words: 'a b' },
  ],
  [{ style: 'loud', words: 'x'.repeat(200) }, { words: 'x'.repeat(120) }],
])('the choice %j', (stored, cleaned) => {
  // Each row lists only what differs from the default. With "../" the picture's name is no UUID,
  // so the style falls back to "repeat".
  expect(cleanWatermarkChoice(stored)).toEqual({ ...DEFAULT_WATERMARK, ...cleaned })
})

test('a book’s own mark needs a style, and keeps the space that is being typed', () => {
  expect(cleanBookWatermark({ style: 'picture', words: 'For\n ', picture })).toEqual({
    style: 'picture',
    words: 'For ',
  })
  expect(cleanBookWatermark({ words: 'For' })).toBeUndefined()
})
