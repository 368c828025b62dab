// Font files that hold nothing but the tables which describe them, and zips of files.

import { join } from 'node:path'
import { createZip } from '../../src/core/archive/createZip'
import { tempFolder } from './tempFolder'

interface FontOptions {
  weight?: number
  /** Makes it a variable font from `weight` to this. */
  weightMax?: number
  subfamily?: string
  fsType?: number
  fsSelection?: number
  signature?: string
  /** Name records that come first. */
  names?: [platform: number, language: number, id: number, text: string][]
}

/**
 * Font tables store 16-bit numbers with the high byte first, so 400 becomes the bytes 1 and 144.
 * The swap counts on a machine that stores the low byte first.
 */
const words = (...values: number[]) => Buffer.from(new Uint16Array(values).buffer).swap16()

export function fontBytes(family: string, options: FontOptions = {}): Buffer {
  const { weight = 400, weightMax, subfamily = 'Regular', fsType = 0, fsSelection = 0 } = options
  const names: FontOptions['names'] = [...(options.names ?? []), [3, 1033, 1, family], [3, 1033, 2, subfamily]]
  let strings = Buffer.alloc(0)
  const records = names.map(([platform, language, id, text]) => {
    const bytes = platform === 1 ? Buffer.from(text, 'latin1') : Buffer.from(text, 'utf16le').swap16()
    strings = Buffer.concat([strings, bytes])
    // The bytes are already appended, so taking off their length gives their start: for the family
    // `Ebb`, the name has 6 bytes at 0 and `Regular` has 14 at 6.
    return words(platform, 0, language, id, bytes.length, strings.length - bytes.length)
  })
  // Each limit takes two words, a whole part and a fraction, and the default is the lowest value.
  // With the tag that makes 20 bytes, the size that the `fvar` header states.
  const axis = (tag: string, from: number, to: number) => [Buffer.from(tag), words(from, 0, from, 0, to, 0, 0, 0)]
  const tables = Object.entries({
    name: [words(0, names.length, 6 + 12 * names.length), ...records, strings],
    ...(weightMax && {
      fvar: [words(1, 0, 16, 2, 2, 20, 0, 0), ...axis('wght', weight, weightMax), ...axis('wdth', 75, 100)],
    }),
    'OS/2': [words(0, 0, weightMax ? 400 : weight, 0, fsType), Buffer.alloc(52), words(fsSelection)],
  })
  let body = Buffer.alloc(0)
  const directory = tables.flatMap(([tag, parts]) => {
    // The file header takes 12 bytes and each directory entry 16, so with two tables the first
    // begins at 44. The offset has a single word to itself, so no table may begin beyond 65535.
    const offset = 12 + 16 * tables.length + body.length
    body = Buffer.concat([body, ...parts])
    return [Buffer.from(tag), words(0, 0, 0, offset, 0, 0)]
  })
  // This must come to four bytes, or the offsets above no longer point at their tables.
  const signature = Buffer.from(options.signature ?? '\0\x01\0\0')
  return Buffer.concat([signature, words(tables.length, 0, 0, 0), ...directory, body])
}

/** Returns the path of "Font.zip". */
export async function zipOf(files: Record<string, Buffer | string>): Promise<string> {
  const zip = await createZip(Object.entries(files).map(([name, data]) => ({ name, data: Buffer.from(data) })))
  return join(tempFolder({ 'Font.zip': zip }), 'Font.zip')
}

export function fontZip(family: string, options?: FontOptions): Promise<string> {
  return zipOf({ 'OFL.txt': `Licence of ${family}`, 'a.ttf': fontBytes(family, options) })
}
