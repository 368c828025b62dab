import { isUtf8 } from 'node:buffer'

// The bytes 0x80 to 0x9f, where Windows-1252 differs from Latin-1. Some versions of Node's TextDecoder confuse the two.
const WINDOWS_1252 = '€\x81‚ƒ„…†‡ˆ‰Š‹Œ\x8dŽ\x8f\x90‘’“”•–—˜™š›œ\x9džŸ'
const NOT_ASCII = /[\x80-\xff]+/g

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

function fromWindows1252(latin1: string): string {
  return latin1.replace(/[\x80-\x9f]/g, (char) => WINDOWS_1252.charAt(char.charCodeAt(0) - 0x80))
}

/**
 * Hebrew in Windows-1255 would read as words of "à" to "ú" alone, with capitals for its vowel points. Greek and Russian
 * also have the letters after "ú". Only `runs` outside ASCII are given, since a book has very many letters.
 */
function isHebrew(runs: readonly string[]): boolean {
  const words = runs.filter((run) => /[à-ÿ]/.test(run))
  const hebrew = words.filter((run) => /[à-ú][À-Óà-ú]{2}/.test(run))
  return 2 * hebrew.length > words.length && !words.some((run) => /[ûüÿ]/.test(run))
}

/**
 * Bytes that are not valid UTF-8 are Windows-1252, unless most of their runs outside ASCII are UTF-8: a file that was
 * cut off or added to must not have all its quotes and accents garbled for one stray byte.
 */
function fromMixed(latin1: string): string {
  const bytesOf = (run: string) => Buffer.from(run, 'latin1')
  const runs = latin1.match(NOT_ASCII) ?? []
  if (2 * runs.filter((run) => isUtf8(bytesOf(run))).length <= runs.length)
    return isHebrew(runs) ? new TextDecoder('windows-1255').decode(bytesOf(latin1)) : fromWindows1252(latin1)
  return latin1.replace(NOT_ASCII, (run) => (isUtf8(bytesOf(run)) ? bytesOf(run).toString() : fromWindows1252(run)))
}

/** UTF-16 if the bytes look like it, else UTF-8, Windows-1252 or Hebrew's Windows-1255. The BOM is stripped. */
export function decodeText(content: Uint8Array): string {
  const bytes = Buffer.from(content.buffer, content.byteOffset, content.length)
  const utf16 = utf16Of(bytes)
  if (utf16) return new TextDecoder(utf16).decode(bytes)
  return (isUtf8(bytes) ? bytes.toString() : fromMixed(bytes.toString('latin1'))).replace(/^\ufeff/, '')
}
