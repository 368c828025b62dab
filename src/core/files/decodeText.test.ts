/*
 * Encodes known texts in several ways and expects the same text back, for each guess that
 * `decodeText` makes from bytes alone.
 */
import { expect, test } from 'vitest'
import { decodeText } from './decodeText'

const TEXT = '“Café” – 5 €'

test.each([
  ['UTF-8', Buffer.from(TEXT)],
  ['UTF-8 with a mark', Buffer.from(`\ufeff${TEXT}`)],
  ['UTF-16', Buffer.from(`\ufeff${TEXT}`, 'utf16le')],
  ['big-endian UTF-16', Buffer.from(`\ufeff${TEXT}`, 'utf16le').swap16()],
  ['Windows-1252', Buffer.from('\x93Caf\xe9\x94 \x96 5 \x80', 'latin1')],
])('reads %s', (_, bytes) => {
  expect(decodeText(bytes)).toBe(TEXT)
})

// In the Hebrew line only the four spaces have a zero byte, which is still above the least count
// of two.
test.each([TEXT, 'Low water\r\n', 'בראשית ברא אלהים את השמים'])('reads “%s” from UTF-16 without a mark', (text) => {
  expect(decodeText(Buffer.from(text, 'utf16le'))).toBe(text)
  expect(decodeText(Buffer.from(text, 'utf16le').swap16())).toBe(text)
})

test.each([
  ['“שלום”, Tom', '\x93\xf9\xec\xe5\xed\x94, Tom'],
  ['שָׁלוֹם', '\xf9\xc8\xd1\xec\xe5\xc9\xed'],
  ['réélu', 'r\xe9\xe9lu'],
])('reads “%s” from the Windows code page of its language', (text, latin1) => {
  expect(decodeText(Buffer.from(latin1, 'latin1'))).toBe(text)
})

// The second has one zero on even places and two on odd, where four would be needed. The last has
// two in 204 bytes, and needs more than five.
test.each(['Ebbed\0', 'Ebb.\n\0\0\0', `Ebb.${'\0'.repeat(512)}`, `a\0b\0${'Low water '.repeat(20)}`])(
  'does not take damaged UTF-8 for UTF-16 (%#)',
  (text) => expect(decodeText(Buffer.from(text))).toBe(text),
)

test.each([
  ['UTF-8 that was cut off inside a character', [`${TEXT} `, '\xe2'], `${TEXT} â`],
  ['UTF-8 to which another program added Windows-1252', [`${TEXT} `, 'na\xefve'], `${TEXT} naïve`],
  ['Windows-1252 of which a piece passes for UTF-8', ['', '\x93CAF\xc9\x94 \x96'], '“CAFÉ” –'],
])('reads %s', (_, [utf8 = '', latin1 = ''], text) => {
  expect(decodeText(Buffer.concat([Buffer.from(utf8), Buffer.from(latin1, 'latin1')]))).toBe(text)
})
