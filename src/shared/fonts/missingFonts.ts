import { FONT_OPTIONS } from './fontGroups'
import { firstFamily, firstName } from './fontList'
import { cssName, type UserFont } from './userFonts'

export const GOOGLE_FONTS_HOST = 'fonts.google.com'

const GENERIC_FAMILIES: ReadonlySet<string> = new Set(
  `serif sans-serif monospace cursive fantasy system-ui ui-serif ui-sans-serif ui-monospace -apple-system emoji math
  inherit initial unset revert`.split(/\s+/),
)

// In a style attribute a quote may be a character reference, whose semicolon does not end the declaration.
const QUOTE_REFERENCE = /&(?:#0?39|#x27|apos|quot);/g

/** A font-family declaration in CSS or HTML; the first group is its value. Use it with `matchAll`. */
const FONT_FAMILY_RE = new RegExp(
  `font-family\\s*:\\s*((?:${QUOTE_REFERENCE.source}|'[^'<>]*'|"[^"<>]*"|[^;}'"<>])+)`,
  'g',
)

const isGeneric = (family: string) => GENERIC_FAMILIES.has(family.toLowerCase())

/** The first family of every declaration in a CSS or HTML text, once each. */
export function fontFamiliesIn(text: string): string[] {
  const names = Array.from(text.matchAll(FONT_FAMILY_RE), ([, list]) =>
    // A double quote that is left closes the style attribute, and what follows is the tag's next attribute.
    firstName(list).replace(/".*/s, '').replace(QUOTE_REFERENCE, '').trim(),
  )
  return [...new Set(names)].filter((name) => name && !name.startsWith('var(') && !isGeneric(name))
}

function unknownFamilies(families: readonly string[], known: readonly string[]): string[] {
  const knownNames = new Set(known.map((name) => name.toLowerCase()))
  return [...new Set(families)].filter((family) => !isGeneric(family) && !knownNames.has(family.toLowerCase()))
}

function knownFamilies(added: readonly UserFont[] = []): string[] {
  return [...FONT_OPTIONS.map(({ value }) => firstFamily(value)), ...added.map(({ family }) => cssName(family))]
}

export function missingFonts(text: string, added: readonly UserFont[] = []): string[] {
  return unknownFamilies(fontFamiliesIn(text), knownFamilies(added))
}

/** What a font box calls a value that is none of its options. */
export function unlistedFontLabel(list: string, added?: readonly UserFont[]): string {
  const missing = missingFonts(`font-family: ${list}`, added).length > 0
  return firstFamily(list) + (missing ? ' (not on this computer)' : '')
}

export function missingFontsNote(families: readonly string[]): string {
  const names = families.join(', ')
  const [subject, them] = families.length === 1 ? [`The font ${names} is`, 'it'] : [`The fonts ${names} are`, 'them']
  return (
    `${subject} not on this computer, so a similar font stands in for ${them}. Add ${them} in Settings > Text > ` +
    `Fonts from Google Fonts (the font's zip from ${GOOGLE_FONTS_HOST}), or choose another font.`
  )
}
