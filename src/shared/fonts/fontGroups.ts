/*
 * Builds the grouped options of a font box from the bundled catalogue and from lists of fonts that
 * may be installed, and looks font lists up among them. The fixed groups are made once, when the
 * module loads, and the flat options come from them, so neither holds an added font. Added fonts
 * join as a last group on each call, and the result can then be narrowed to what the toolbar
 * shows. Labels are the keys for showing and hiding, while a font list is recognised by its value
 * or its first family.
 */
import { asFlag } from '../values'
import { BUNDLED_FONTS, type BundledFont, type FontSubset } from './catalogue'
import { bundledFont, FONT_STACKS, firstFamily, fontValue } from './fontList'
import { type UserFont, userFontValue } from './userFonts'

export interface FontOption {
  label: string
  /** A font list. */
  value: string
}

export interface FontGroup {
  label: string
  options: FontOption[]
}

function bundled(label: string, belongs: (font: BundledFont) => boolean): FontGroup {
  const options = BUNDLED_FONTS.filter(belongs).map(({ family }) => ({ label: family, value: fontValue(family) }))
  return { label, options }
}

/**
 * The keys of the record become the labels, and the options keep the order in which they are
 * written.
 */
function onComputer(kind: string, fonts: Record<string, string>): FontGroup {
  const options = Object.entries(fonts).map(([label, value]) => ({ label, value }))
  return { label: `On this computer: ${kind}`, options }
}

/** Lacks the added fonts, so a font box takes `useFontGroups` of `renderer/root/fonts.ts` instead. */
const FONT_GROUPS: readonly FontGroup[] = [
  bundled('Serif: for the text of a book', (font) => font.kind === 'serif' && !font.script),
  bundled('Sans serif: text and headers', (font) => font.kind === 'sans' && !font.script),
  bundled('Titles and chapter numbers', (font) => font.kind === 'display'),
  bundled('Typewriter and code', (font) => font.kind === 'mono'),
  bundled('Hebrew, with vowel points (Latin letters too)', (font) => font.script === 'hebrew'),
  onComputer('sans serif', {
    Arial: FONT_STACKS.arial,
    Helvetica: FONT_STACKS.helvetica,
    Verdana: 'Verdana, Geneva, sans-serif',
    Tahoma: 'Tahoma, Verdana, sans-serif',
    'Trebuchet MS': "'Trebuchet MS', 'Lucida Grande', sans-serif",
    'Gill Sans': "'Gill Sans', 'Gill Sans MT', Calibri, sans-serif",
    'System (San Francisco / Segoe UI)': "system-ui, -apple-system, 'Segoe UI', sans-serif",
  }),
  onComputer('serif', {
    Georgia: FONT_STACKS.georgia,
    'Times New Roman': "'Times New Roman', Times, serif",
    Palatino: "Palatino, 'Palatino Linotype', 'Book Antiqua', serif",
    Baskerville: "Baskerville, 'Baskerville Old Face', serif",
    Garamond: "Garamond, 'EB Garamond', serif",
    Cambria: 'Cambria, Georgia, serif',
    Charter: "Charter, 'Bitstream Charter', serif",
  }),
  onComputer('monospace', { 'Courier New': "'Courier New', Courier, monospace" }),
]

export const FONT_OPTIONS: readonly FontOption[] = FONT_GROUPS.flatMap((group) => group.options)

/** What a font box offers. */
export function fontGroups(added: readonly UserFont[] = []): readonly FontGroup[] {
  const options = added.map((font) => ({ label: font.family, value: userFontValue(font) }))
  // Without added fonts the shared constant itself is returned, not a copy, so callers must leave
  // it unchanged.
  return options.length > 0 ? [...FONT_GROUPS, { label: 'Added from Google Fonts', options }] : FONT_GROUPS
}

/** Whether the toolbar lists the font with this label. Fonts for another script start hidden. */
export function fontShown(label: string, chosen: Record<string, boolean> = {}): boolean {
  // A stored false must win over the default, hence `??` and not `||`.
  return asFlag(chosen[label]) ?? !BUNDLED_FONTS.some(({ family, script }) => family === label && script)
}

/**
 * Copies each group with fewer options, which leaves the shared groups whole, and drops a group
 * that has none left so that no bare heading shows.
 */
export function shownFontGroups(groups: readonly FontGroup[], chosen?: Record<string, boolean>): FontGroup[] {
  return groups
    .map((group) => ({ ...group, options: group.options.filter(({ label }) => fontShown(label, chosen)) }))
    .filter(({ options }) => options.length > 0)
}

/**
 * The whole value must match an option. `system-ui, sans-serif` differs from the System option's
 * list, so its label is plain `system-ui`; an empty list is called Georgia.
 */
export function fontLabel(list: string): string {
  return FONT_OPTIONS.find(({ value }) => value === list)?.label ?? firstFamily(list)
}

/** The font itself, or a bundled one of its kind when it surely lacks these letters. An added font may have any. */
export function fontWithLetters(list: string, letters: readonly FontSubset[] = []): string {
  const font = bundledFont(list)
  const has = ({ subsets }: BundledFont) => letters.every((subset) => subsets.includes(subset))
  const isAdded = list !== '' && !FONT_OPTIONS.some(({ value }) => firstFamily(value) === firstFamily(list))
  if (letters.length === 0 || isAdded || (font && has(font))) return list
  // A list ending in `sans-serif` counts as sans even when its font is not bundled: Arial with
  // Greek letters leads to Source Sans 3. All else, the empty list included, takes a serif.
  const kind = font?.kind === 'sans' || /sans-serif$/.test(list) ? 'sans' : 'serif'
  const other = BUNDLED_FONTS.find((font) => font.kind === kind && has(font))
  return other ? fontValue(other.family) : list
}
