// The looks that an account keeps in its settings, apart from any book.

import { asList, asRecord, asText, isNumber, squeeze } from '../values'
import { type BookStyle, STYLE_SLOTS } from './bookStyle'
import { cleanStyle } from './cleanStyle'
import { cleanFont, cleanFontSize, cleanId } from './styleValues'

const MAX_SAVED_LOOKS = 40
export const MAX_OWN_THEMES = 20
const MAX_SLOT_THEMES = 40
export const MAX_NAME = 60
export const MAX_THEME_LABEL = 40

/** All that choosing a look sets in a book. */
export interface BookLook {
  fontFamily: string
  fontSize: string
  style: BookStyle
}

/** A look saved before there were style slots. */
export interface SavedLook extends BookLook {
  id: string
  name: string
}

export interface StyleSlot extends BookLook {
  name: string
  /** When it was saved, in milliseconds since 1970; 0 when unknown. */
  at: number
}

/** By theme id. An empty slot is null. */
export type StyleSlots = Record<string, (StyleSlot | null)[]>

export interface OwnTheme {
  id: string
  label: string
}

export function cleanLooks(value: unknown): SavedLook[] {
  const looks: SavedLook[] = []
  for (const given of asList(value).slice(0, MAX_SAVED_LOOKS).map(asRecord)) {
    const id = cleanId(given.id)
    const name = cleanName(given.name, MAX_NAME)
    if (id && name && !looks.some((look) => look.id === id)) looks.push({ id, name, ...cleanBookLook(given) })
  }
  return looks
}

export function cleanSlots(value: unknown): StyleSlots | undefined {
  const themes = Object.entries(asRecord(value))
    .slice(0, MAX_SLOT_THEMES)
    .map(([theme, slots]) => [theme, asList(slots).slice(0, STYLE_SLOTS).map(cleanSlot)] as const)
    .filter(([theme, slots]) => cleanId(theme) && slots.some(Boolean))
  return themes.length > 0 ? Object.fromEntries(themes) : undefined
}

export function cleanOwnThemes(value: unknown): OwnTheme[] | undefined {
  const themes: OwnTheme[] = []
  for (const given of asList(value).map(asRecord)) {
    const id = cleanId(given.id)
    const label = cleanName(given.label, MAX_THEME_LABEL)
    if (/^own-./.test(id) && label && !themes.some((theme) => theme.id === id)) themes.push({ id, label })
    if (themes.length === MAX_OWN_THEMES) break
  }
  return themes.length > 0 ? themes : undefined
}

function cleanSlot(value: unknown): StyleSlot | null {
  const given = asRecord(value)
  if (!given.style) return null
  return { name: cleanName(given.name, MAX_NAME), ...cleanBookLook(given), at: isNumber(given.at) ? given.at : 0 }
}

function cleanBookLook({ fontFamily, fontSize, style }: Record<string, unknown>): BookLook {
  return { fontFamily: cleanFont(fontFamily), fontSize: cleanFontSize(fontSize), style: cleanStyle(style) }
}

function cleanName(value: unknown, most: number): string {
  return squeeze(asText(value)).slice(0, most)
}
