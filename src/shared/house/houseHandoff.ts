import { asId } from '../ids'
import { asRecord, compact, oneOf } from '../values'
import { cleanPartVersion } from './houseCopy'
import { cleanHouseName } from './houseName'
import { AUTHOR_MODES, type AuthorMode, BOOK_ROLES, type BookRole } from './vocabulary'

/** What a pack's manifest says when the copy in it comes from a publishing house. */
export interface HandoffHouse {
  bookId: string
  /** The role in which the receiver works on the copy. */
  as: BookRole
  /** The version of the text that the copy was made from. */
  basedOn: number
  sendId?: string
  authorMode?: AuthorMode
  houseName?: string
}

/** The copy in which a house's author gets its versions. Unlike an editor's, it also gets suggestions. */
export function isAuthorsHouseCopy(project: { handoff?: { house?: HandoffHouse } } | null): boolean {
  return project?.handoff?.house?.as === 'author'
}

export function cleanHouseHandoff(value: unknown): HandoffHouse | undefined {
  const stored = asRecord(value)
  const bookId = asId(stored.bookId)
  const role = oneOf(BOOK_ROLES, stored.as)
  if (!bookId || !role) return undefined
  return compact({
    bookId,
    as: role,
    basedOn: cleanPartVersion(stored.basedOn),
    sendId: asId(stored.sendId),
    authorMode: oneOf(AUTHOR_MODES, stored.authorMode),
    houseName: cleanHouseName(stored.houseName) || undefined,
  })
}
