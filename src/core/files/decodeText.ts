import { isUtf8 } from 'node:buffer'

// The bytes 0x80 to 0x9f, where Windows-1252 differs from Latin-1. Some versions of Node's TextDecoder confuse the two.
const WINDOWS_1252 = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'

/** UTF-8 if the bytes are valid as such, else UTF-16 by its BOM, else Windows-1252. The BOM is stripped. */
export function decodeText(content: Uint8Array): string {
  const bytes = Buffer.from(content.buffer, content.byteOffset, content.length)
  if (isUtf8(bytes)) return bytes.toString().replace(/^\ufeff/, '')
  if (bytes[0] === 0xff && bytes[1] === 0xfe) return new TextDecoder('utf-16le').decode(bytes)
  if (bytes[0] === 0xfe && bytes[1] === 0xff) return new TextDecoder('utf-16be').decode(bytes)
  return bytes.toString('latin1').replace(/[\x80-\x9f]/g, (char) => WINDOWS_1252.charAt(char.charCodeAt(0) - 0x80))
}
