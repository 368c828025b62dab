import { isUtf8 } from 'node:buffer'

// The bytes 0x80 to 0x9f, where Windows-1252 differs from Latin-1. Some versions of Node's TextDecoder confuse the two.
const WINDOWS_1252 = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

/**
 * Without a BOM, UTF-16 shows by its zero bytes: every space, line end and Latin letter has one, always on the same
 * side. The zeros that a crash leaves in other text come in runs, and so fall on both.
 */
function utf16Of(bytes: Buffer): 'utf-16le' | 'utf-16be' | undefined {
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return 'utf-16le'
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return 'utf-16be'
  if (bytes.length % 2 !== 0 || !bytes.includes(0)) return undefined
  let [even, odd] = [0, 0]
  for (let at = 0; at < bytes.length; at += 2) {
    if (bytes[at] === 0) even++
    if (bytes[at + 1] === 0) odd++
  }
  const enough = Math.max(2, bytes.length / 40, 4 * Math.min(even, odd))
  return odd >= enough ? 'utf-16le' : even >= enough ? 'utf-16be' : undefined
}

/** UTF-16 if the bytes look like it, else UTF-8 if they are valid as such, else Windows-1252. The BOM is stripped. */
export function decodeText(content: Uint8Array): string {
  const bytes = Buffer.from(content.buffer, content.byteOffset, content.length)
  const utf16 = utf16Of(bytes)
  if (utf16) return new TextDecoder(utf16).decode(bytes)
  if (isUtf8(bytes)) return bytes.toString().replace(/^\ufeff/, '')
  return bytes.toString('latin1').replace(/[\x80-\x9f]/g, (char) => WINDOWS_1252.charAt(char.charCodeAt(0) - 0x80))
}
