// Whose each book is, according to the backend.

import { normalAddress } from '../account/profile'
import { cleanUuid } from '../ids'
import { asList, asRecord, asText, oneOf } from '../values'

const STANDINGS = ['own', 'unknown', 'house', 'editor', 'other'] as const
export const MAX_STANDINGS = 500

export interface Standing {
  standing: (typeof STANDINGS)[number]
  /** Only for a book that this account edits. */
  ownerEmail: string
}

/** By book id. */
export type ShelfStanding = Record<string, Standing>

/** A book counts as the account's own until the backend says that it is someone else's. */
export function isOwnStanding(known: Standing | undefined): boolean {
  return !known || known.standing === 'own' || known.standing === 'unknown'
}

export function cleanShelfStanding(rows: unknown): ShelfStanding {
  const standings: ShelfStanding = {}
  for (const row of asList(rows).slice(0, MAX_STANDINGS).map(asRecord)) {
    const id = cleanUuid(row.book_id)
    const standing = oneOf(STANDINGS, row.standing)
    const email = normalAddress(asText(row.owner_email)).slice(0, 254)
    const hasOwner = standing === 'editor' && /^[^\s@]{1,64}@[^\s@]+\.[^\s@]+$/.test(email)
    if (id && standing) standings[id] = { standing, ownerEmail: hasOwner ? email : '' }
  }
  return standings
}
