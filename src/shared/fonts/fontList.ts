// A font list is a CSS font-family value: names parted by commas, the generic family last.

import { BUNDLED_FONTS, type BundledFont } from './catalogue'

/** Fonts that every computer has. */
export const FONT_STACKS = {
  georgia: 'Georgia, serif',
  helvetica: "Helvetica, 'Helvetica Neue', Arial, sans-serif",
  arial: 'Arial, Helvetica, sans-serif',
} as const

export function fontValue(family: string): string {
  const font = BUNDLED_FONTS.find((font) => font.family === family)
  if (!font) throw new Error(`Not a bundled font: ${family}`)
  return `'${family}', ${font.fallback}`
}

/** The list's first name without its quotes; empty when it has none. */
export function firstName(list?: string | null): string {
  const [first = ''] = (list ?? '').split(',')
  return first.trim().replace(/^['"]|['"]$/g, '')
}

export function firstFamily(list?: string | null): string {
  return firstName(list) || 'Georgia'
}

export function bundledFont(list?: string | null): BundledFont | undefined {
  const name = firstName(list).toLowerCase()
  return BUNDLED_FONTS.find((font) => font.family.toLowerCase() === name)
}

/**
 * A cleaned list as a stylesheet may hold it. The cleaner lets quotes and brackets pass, and one that is left open
 * would swallow the rules after it, so such a list loses them.
 */
export function closedFontList(list: string): string {
  const unquoted = list.replace(/'[^'\n\r\f]*'|"[^"\n\r\f]*"/g, '')
  return /['"()]/.test(unquoted) ? list.replace(/['"()]/g, '') : list
}

/** The bundled fonts that have the letters and signs which others lack. */
const STAND_INS = {
  serif: "'EB Garamond', 'Frank Ruhl Libre', 'DejaVu Sans'",
  other: "'Source Sans 3', 'Assistant', 'DejaVu Sans'",
}

/**
 * A list as the book's pages are set in it. What its font has no letters for comes from one of ours, which every
 * computer has, before any that happens to be installed.
 */
export function completeFontList(list: string): string {
  const closed = closedFontList(list)
  const generic = /,\s*(sans-serif|serif|monospace|cursive)\s*$/.exec(closed)
  if (!generic) return closed
  const standIns = generic[1] === 'serif' ? STAND_INS.serif : STAND_INS.other
  // What a list names after one of our fonts is installed on some computers only.
  const at = bundledFont(list) ? closed.indexOf(',') : generic.index
  return `${closed.slice(0, at)}, ${standIns}${closed.slice(at)}`
}
