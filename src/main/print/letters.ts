// Tells from a PDF which letters no font had, and which came from a font that is not the book's.

import { BUNDLED_FONTS, GEORGIA_STAND_IN, SIGNS } from '../../shared/fonts/catalogue'
import type { LetterFaults, PageLetters } from '../../shared/print/layoutChecks'
import { openPdf } from './pdfObjects'

/** Glyph 0 of any font, in a text that is written with two bytes a glyph or, for a variable font, with one. */
const MISSING_GLYPH = /<(?:00|(?:\w{4})*?0000\w*)> Tj/
const TEXT = /\/(F\d+) \S+ Tf(.*?)\nET/gs
/** Every font has the plain letters. Where another has set them, as for code, it was asked for and lends none. */
const NEVER_LENT = /^[\p{Z}\p{C}\s!-~]*$/u
const SHIPPED = [...BUNDLED_FONTS, GEORGIA_STAND_IN].map(({ family }) => family)
/** What `SIGNS` is there for. A computer that has the same font may take other letters from it. */
const SIGN = /^[\u2010-\u2bff]$/

type Pdf = ReturnType<typeof openPdf>

/** By the code that a text has for each, in hexadecimal. */
type Letters = ReadonlyMap<string, string>

/** "AAAAAA+EBGaramond-Regular" gives "ebgaramondregular". */
function plainName(name: string): string {
  return name.replace(/^[A-Z]{6}\+|[^\p{L}\p{N}]/gu, '').toLowerCase()
}

function lettersOf(toUnicode: string): Letters {
  const letters = new Map<string, string>()
  const table = toUnicode.slice(toUnicode.indexOf('beginbf'))
  for (const [, first = '', last = first, hex = ''] of table.matchAll(/^<(\w+)> (?:<(\w+)> )?<(\w+)>$/gm)) {
    const text = Buffer.from(hex, 'hex').swap16().toString('utf16le')
    const [start, end] = [Number.parseInt(first, 16), Number.parseInt(last, 16)]
    for (let code = start; code <= end; code++) {
      const letter = code === start ? text : String.fromCodePoint((text.codePointAt(0) ?? 0) + code - start)
      letters.set(code.toString(16).toUpperCase().padStart(first.length, '0'), letter)
    }
  }
  return letters
}

/** Such a font was chosen, or stands in for a chosen one that is not on this computer. */
function hasAlphabet(letters: Letters): boolean {
  return new Set([...letters.values()].filter((letter) => /^[a-z]$/i.test(letter))).size > 9
}

function lettersIn(text: string, letters: Letters = new Map()): string[] {
  const [{ length } = ''] = letters.keys()
  if (!length) return []
  const found: string[] = []
  for (const [, codes = ''] of text.matchAll(/<(\w+)> Tj/g))
    for (let at = 0; at < codes.length; at += length) found.push(letters.get(codes.slice(at, at + length)) ?? '')
  return found.filter(Boolean)
}

/** What a font lends; undefined for the book's own. */
async function lentBy(number: string, { object, stream }: Pdf, own: string[]): Promise<Letters | undefined> {
  const font = object(number)
  const descriptor = /\/FontDescriptor (\d+)/.exec(font)?.[1]
  const name = plainName(/\/(?:BaseFont|FontName) \/(\S+)/.exec(descriptor ? object(descriptor) : font)?.[1] ?? '')
  const toUnicode = /\/ToUnicode (\d+)/.exec(font)?.[1]
  if (!toUnicode || own.some((family) => name.startsWith(family))) return undefined
  const letters = lettersOf(await stream(toUnicode))
  if (hasAlphabet(letters)) return undefined
  const isSigns = name.startsWith(plainName(SIGNS.family))
  return new Map([...letters].filter(([, letter]) => !NEVER_LENT.test(letter) && !(isSigns && SIGN.test(letter))))
}

/** `families` are those that the book names. */
export async function readLetters(bytes: Uint8Array, families: readonly string[]): Promise<LetterFaults> {
  const pdf = openPdf(bytes)
  const own = [...SHIPPED, ...families].map(plainName).filter(Boolean)
  const fonts = new Map<string, Letters | undefined>()
  const missing: number[] = []
  const borrowed: PageLetters[] = []
  for (const [place, node] of pdf.pages.entries()) {
    const page = pdf.object(node)
    const contents = /\/Contents (\d+)/.exec(page)?.[1]
    if (!contents) continue
    const drawing = await pdf.stream(contents)
    if (MISSING_GLYPH.test(drawing)) missing.push(place + 1)

    const lent = new Map<string, Letters>()
    for (const [, name = '', number = ''] of page.matchAll(/\/(F\d+) (\d+) 0 R/g)) {
      if (!fonts.has(number)) fonts.set(number, await lentBy(number, pdf, own))
      const letters = fonts.get(number)
      if (letters?.size) lent.set(name, letters)
    }
    if (lent.size === 0) continue
    const found = [...drawing.matchAll(TEXT)].flatMap(([, name = '', text = '']) => lettersIn(text, lent.get(name)))
    if (found.length > 0) borrowed.push({ page: place + 1, letters: [...new Set(found)] })
  }
  return { missing, borrowed }
}
