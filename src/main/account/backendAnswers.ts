// What a failure means that the backend's client returns.

import { accountError, Unreachable } from '../../shared/account/accountError'
import { refuse } from '../../shared/errors'
import type { BackendClient } from './backendClient'

/** The storage client puts the status on the error, and the database client beside it. */
export interface Answer {
  data: unknown
  error: { message?: string; code?: string; status?: number } | null
  status?: number
}

/** How an area words the refusals that any table or bucket may give. */
export interface Refusals {
  /** By row security. */
  notAllowed(doing: string): never
  tooLarge: string
  /** Rewords what the server says by itself. */
  said?(message: string): string
}

const NOT_ALLOWED = /row-level security|permission denied|not authorized|unauthorized/i
const TOO_LARGE = /maximum allowed size|too large/i
/** A procedure refuses in words that are meant for people. */
const RAISED = 'P0001'

/** Throws `Unreachable` when no response came, or only a gateway's. Else throws a sentence for the author. */
export function refuseFailed(answer: Answer, doing: string, { notAllowed, tooLarge, said }: Refusals): never {
  const { error, status = error?.status } = answer
  const message = error?.message ?? ''
  if (error && (!status || (status >= 502 && status <= 504))) throw new Unreachable()
  if (NOT_ALLOWED.test(message)) return notAllowed(doing)
  if (TOO_LARGE.test(message)) return refuse(tooLarge)
  const words = said?.(message) ?? message
  return refuse(accountError(words, false, error?.code === RAISED ? words : `Could not finish ${doing}.`))
}

/** The client throws when the connection breaks in the middle of the file. */
export function downloadFrom(client: BackendClient, bucket: string, path: string) {
  const downloading = client.storage.from(bucket).download(path)
  return downloading.catch(() => Promise.reject(new Unreachable()))
}
