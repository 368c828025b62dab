import { refuse } from '../errors'
import { asId } from '../ids'
import { asList, asRecord, asText, compact, isWhole } from '../values'
import { cleanHouseName } from './houseName'
import { notHeld } from './refusals'
import { eachPart, HOUSE_PARTS, type HousePart, type PartVersions } from './vocabulary'

/** In the records folder. A book is a house copy exactly when this file reads as a record. */
export const HOUSE_FILE = 'house.json'

export interface HouseCopy {
  bookId: string
  title: string
  /** The parts that this copy has checked out, each with the id of its check-out. */
  held: Partial<Record<HousePart, string>>
  /** The version that each part was built from or last saved as. */
  versions: PartVersions
  house?: string
  houseName?: string
  /** The held parts that an AI app has worked on. */
  ai?: HousePart[]
}

export function cleanPartVersion(value: unknown): number {
  return isWhole(value, 0) ? value : 0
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

/** Only a house copy has parts that are. */
export function isReadOnly(project: { house?: HouseCopy } | null, part: HousePart): boolean {
  return !!project?.house && !project.house.held[part]
}

/** By the name that a copy gets when it is set aside. */
export function isSetAsideFolder(folder: string): boolean {
  return / \(set aside [\d -]+\)( \d+)?$/.test(folder)
}

export function heldParts(copy: HouseCopy | undefined): HousePart[] {
  return HOUSE_PARTS.filter((part) => copy?.held[part])
}

/** Refuses a change to a part that a house copy does not hold. Any other book passes. */
export function houseGuard({ house }: { house?: HouseCopy }, part: HousePart): void {
  if (house && !house.held[part]) refuse(notHeld(part))
}
