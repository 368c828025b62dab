// Tells an outage from a refusal in what the backend's client returns.

import { Unreachable } from '../../shared/account/accountError'
import type { BackendClient } from './backendClient'

/** The storage client puts the status on the error, and the database client beside it. */
export interface Answer {
  data: unknown
  error: { message?: string; code?: string; status?: number } | null
  status?: number
}

/** Throws `Unreachable` when no response came, or only a gateway's. */
export function assertAnswered({ error, status = error?.status }: Answer): void {
  if (error && (!status || (status >= 502 && status <= 504))) throw new Unreachable()
}

/** The client throws when the connection breaks in the middle of the file. */
export function downloadFrom(client: BackendClient, bucket: string, path: string) {
  const downloading = client.storage.from(bucket).download(path)
  return downloading.catch(() => Promise.reject(new Unreachable()))
}
