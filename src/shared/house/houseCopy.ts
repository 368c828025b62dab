import { asId } from '../ids'
import { asList, asRecord, asText, compact, isWhole } from '../values'
import { cleanHouseName } from './houseName'

/** In the records folder. A book is a house copy exactly when this file reads as a record. */
export const HOUSE_FILE = 'house.json'

/** A house works on a book in these parts, each checked out by one person at a time. */
export const HOUSE_PARTS = ['text', 'look', 'cover', 'details'] as const
export type HousePart = (typeof HOUSE_PARTS)[number]

export interface HouseCopy {
  bookId: string
  title: string
  /** The parts that this copy has checked out, each with the id of its check-out. */
  held: Partial<Record<HousePart, string>>
  /** The version that each part was built from or last saved as. */
  versions: Record<HousePart, number>
  house?: string
  houseName?: string
  /** The held parts that an AI app has worked on. */
  ai?: HousePart[]
}

export function cleanPartVersion(value: unknown): number {
  return isWhole(value, 0) ? value : 0
}

function eachPart<T>(stored: unknown, clean: (value: unknown) => T): Record<HousePart, T> {
  const { text, look, cover, details } = asRecord(stored)
  return { text: clean(text), look: clean(look), cover: clean(cover), details: clean(details) }
}

export function cleanHouseCopy(value: unknown): HouseCopy | undefined {
  const stored = asRecord(value)
  const bookId = asId(stored.bookId)
  if (!bookId) return undefined
  const held = compact(eachPart(stored.held, asId))
  const ai = HOUSE_PARTS.filter((part) => held[part] && asList(stored.ai).includes(part))
  return compact({
    bookId,
    title: asText(stored.title, 300),
    held,
    versions: eachPart(stored.versions, cleanPartVersion),
    house: asId(stored.house),
    houseName: cleanHouseName(stored.houseName) || undefined,
    ai: ai.length > 0 ? ai : undefined,
  })
}
