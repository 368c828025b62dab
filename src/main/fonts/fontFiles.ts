// What a TrueType or OpenType file says about itself, and which of a zip's files a book needs.

import type { UserFontFace } from '../../shared/fonts/userFonts'

export interface FontInfo extends Omit<UserFontFace, 'file'> {
  family: string
  /** Its licence forbids embedding. */
  restricted: boolean
}

export interface FontFile extends FontInfo {
  /** Its path in the zip. */
  name: string
}

const FORMATS = new Map<string, FontInfo['format']>([
  ['\0\x01\0\0', 'truetype'],
  ['true', 'truetype'],
  ['OTTO', 'opentype'],
])
const NAME = { family: 1, subfamily: 2, typographicFamily: 16, typographicSubfamily: 17 }
const NAME_IDS = Object.values(NAME)
const PLATFORM = { unicode: 0, macintosh: 1, windows: 3 }
const US_ENGLISH = 1033
const RESTRICTED_EMBEDDING = 2
const USED_WEIGHTS = [400, 700]

const tagAt = (bytes: Buffer, at: number) => bytes.toString('latin1', at, at + 4)

/** By tag, the file's bytes from the start of each table. */
function tablesOf(bytes: Buffer): Map<string, Buffer> {
  const tables = new Map<string, Buffer>()
  for (let index = 0; index < bytes.readUInt16BE(4); index++) {
    const at = 12 + index * 16
    tables.set(tagAt(bytes, at), bytes.subarray(bytes.readUInt32BE(at + 8)))
  }
  return tables
}

/** By name id: the Windows name in US English, else the first. */
function namesOf(table: Buffer): Map<number, string> {
  const names = new Map<number, string>()
  const strings = table.subarray(table.readUInt16BE(4))
  for (let index = 0; index < table.readUInt16BE(2); index++) {
    const field = (offset: number) => table.readUInt16BE(6 + index * 12 + offset)
    const [platform, language, id, length, start] = [field(0), field(4), field(6), field(8), field(10)]
    if (!NAME_IDS.includes(id)) continue
    if (names.has(id) && !(platform === PLATFORM.windows && language === US_ENGLISH)) continue
    const text = strings.subarray(start, start + length)
    if (platform === PLATFORM.macintosh) names.set(id, text.toString('latin1'))
    // `swap16` works in place, hence the copy.
    else if (platform === PLATFORM.unicode || platform === PLATFORM.windows)
      names.set(id, Buffer.from(text).swap16().toString('utf16le'))
  }
  return names
}

function weightRange(fvar: Buffer): Pick<FontInfo, 'weight' | 'weightMax'> | undefined {
  const axes = Array.from({ length: fvar.readUInt16BE(8) }, (_, n) => fvar.readUInt16BE(4) + n * fvar.readUInt16BE(10))
  const axis = axes.findLast((at) => tagAt(fvar, at) === 'wght')
  if (axis === undefined) return undefined
  const fixed = (offset: number) => Math.round(fvar.readInt32BE(axis + offset) / 0x10000)
  return fixed(12) ? { weight: fixed(4), weightMax: fixed(12) } : undefined
}

/** Throws a RangeError where the file is cut short. */
function parseFont(bytes: Buffer): FontInfo | undefined {
  const format = FORMATS.get(tagAt(bytes, 0))
  if (!format) return undefined
  const tables = tablesOf(bytes)
  const [nameTable, os2, fvar] = ['name', 'OS/2', 'fvar'].map((tag) => tables.get(tag))
  if (!nameTable) return undefined
  const names = namesOf(nameTable)
  const family = (names.get(NAME.typographicFamily) || names.get(NAME.family))?.replace(/\p{Cc}/gu, '').trim()
  if (!family) return undefined

  const subfamily = names.get(NAME.typographicSubfamily) ?? names.get(NAME.subfamily) ?? ''
  const [weight, fsType, fsSelection] = [os2?.readUInt16BE(4), os2?.readUInt16BE(8), os2?.readUInt16BE(62)]
  return {
    family,
    style: (fsSelection ?? 0) & 1 || /italic|oblique/i.test(subfamily) ? 'italic' : 'normal',
    weight: weight ?? 400,
    ...(fvar && weightRange(fvar)),
    format,
    restricted: ((fsType ?? 0) & 0xf) === RESTRICTED_EMBEDDING,
  }
}

/** Undefined when the bytes are not a font that can be read. */
export function readFont(bytes: Buffer): FontInfo | undefined {
  try {
    return parseFont(bytes)
  } catch {
    return undefined
  }
}

/** Google's zips have the family itself at the top, and its condensed or optical variants only in `static/`. */
function mainFamily(files: readonly FontFile[]): string | undefined {
  const atTop = files.find(({ name }) => !name.includes('/'))
  if (atTop) return atTop.family
  const counts = new Map<string, number>()
  for (const { family } of files) counts.set(family, (counts.get(family) ?? 0) + 1)
  return [...counts].sort(([one, ones], [other, others]) => others - ones || one.length - other.length)[0]?.[0]
}

/** Unique within a family. */
export function faceKey({ weight, weightMax, style }: FontInfo): string {
  return weightMax ? `${weight}-${weightMax}-${style}` : `${weight}-${style}`
}

/** The faces of one family: its static regular and bold, else its variable faces, else all that it has. */
export function chooseFaces<File extends FontFile>(files: readonly File[]): File[] {
  const family = mainFamily(files)
  const byKey = new Map<string, File>()
  for (const file of files) if (file.family === family && !byKey.has(faceKey(file))) byKey.set(faceKey(file), file)
  const faces = [...byKey.values()]
  const usual = faces.filter(({ weight, weightMax }) => !weightMax && USED_WEIGHTS.includes(weight))
  const variable = faces.filter(({ weightMax }) => weightMax)
  return [usual, variable].find((choice) => choice.length > 0) ?? faces
}
