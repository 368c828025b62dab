// exchange.json: where this computer has the books that take part in the exchange, and what it was sending when it last
// got no answer. A folder is only a hint, so check it before using it.

import { asNumber, asRecord, asText, asTexts } from '../../shared/values'
import type { Host } from '../host'
import { type AccountMaps, accountMaps, cleanEach } from './accountMaps'

type Known = {
  /** From a book id to the folder of the user's own copy. */
  books: Record<string, string>
  /** From a hand-off id to the folder of the editor's copy, which may be in the Trash by now. */
  versions: Record<string, string>
  /** From a book id to the user id of the editor who gave it. */
  givers: Record<string, string>
  /** By subject, each `deliver` that is not known to have arrived. */
  attempts: Record<string, { id: string; path: string; digest: string }>
  /** What is being sent, and by which process. One that ended meanwhile has left its own here. */
  sending: Record<string, { what: string; pid: number }>
}

export type KnownFolders = AccountMaps<Known>

function cleanAttempt(stored: unknown): Known['attempts'][string] {
  const { id, path, digest } = asRecord(stored)
  return { id: asText(id), path: asText(path), digest: asText(digest) }
}

function cleanSending(stored: unknown): Known['sending'][string] {
  const { what, pid } = asRecord(stored)
  return { what: asText(what), pid: asNumber(pid) }
}

export function knownFolders(host: Pick<Host, 'env' | 'account'>): KnownFolders {
  return accountMaps(host, 'exchange.json', (stored) => {
    const { books, versions, givers, attempts, sending } = asRecord(stored)
    return {
      books: asTexts(books),
      versions: asTexts(versions),
      givers: asTexts(givers),
      attempts: cleanEach(attempts, cleanAttempt),
      sending: cleanEach(sending, cleanSending),
    }
  })
}
