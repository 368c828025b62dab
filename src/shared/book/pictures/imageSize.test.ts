/*
 * Feeds `imageSize` hand-made headers, written in hex, and expects the same 300 × 200 from each
 * complete one.
 */
import { expect, test } from 'vitest'
import { imageSize } from './imageSize'

const WEBP = '52494646 00000000 57454250 565038'
const SIZE = { width: 300, height: 200 }

// The lossy WebP row stores its width as 2c41, which reads as 0x412c; without the top two bits
// that is 0x012c, or 300.
test.each([
  ['PNG', '89504e470d0a1a0a 0000000d49484452 0000012c 000000c8', SIZE],
  ['GIF', '474946383961 2c01 c800', SIZE],
  ['JPEG, behind a table and a fill byte', 'ffd8 ffc4 0004 0000 ff ffc2 0011 08 00c8 012c 03', SIZE],
  ['lossy WebP', `${WEBP}20 00000000 000000 9d012a 2c41 c800`, SIZE],
  ['lossless WebP', `${WEBP}4c 00000000 2f 2bc13100 0000000000`, SIZE],
  ['extended WebP', `${WEBP}58 00000000 00000000 2b0100 c70000`, SIZE],
  ['a PNG that is cut off', '89504e470d0a1a0a 0000', undefined],
  ['a JPEG without a frame', 'ffd8 ffda 0004 000000000000', undefined],
])('the size of %s', (_, hex, size) => {
  expect(imageSize(Buffer.from(hex.replaceAll(' ', ''), 'hex'))).toEqual(size)
})
