// Stores a file with the row that names it, once. A call can fail after it has taken effect, and the application can
// end between two calls.

import { contentDigest } from '../../core/exchange/readPack'
import { makeQueues } from '../../shared/queue'
import type { Review } from '../../shared/reviews/review'
import { logFailure } from '../logFailure'
import type { ExchangeBackend, StoredFile } from './backend'
import type { Exchange } from './exchange'

interface Delivery<Row extends StoredFile> {
  /** What goes where, such as "review of" and a version's id. The last attempt at each subject is remembered. */
  subject: string
  /** Equal for two attempts that bring the same. */
  digest: string
  /** The row's id. */
  id: string
  file: { path: string; data: Uint8Array; type: string }
  addRow(): Promise<void>
  readRow(id: string): Promise<Row | null>
}

/** Without what is new each time that a review is made of the same work. */
export function reviewDigest({ returnedAt: _time, edits, ...review }: Review): string {
  return contentDigest([review, edits.map(({ id: _id, ...edit }) => edit)])
}

/** Side by side, one attempt would take the other's file for one that was left behind. */
const inTurn = makeQueues()

/** The row is read back before anything is undone. When it cannot be read, the file stays. */
async function storeWithRow(backend: ExchangeBackend, { id, file, addRow, readRow }: Delivery<StoredFile>) {
  let uploaded = false
  try {
    await backend.upload(file.path, file.data, file.type)
    uploaded = true
    await addRow()
  } catch (failure) {
    const stored = uploaded ? await readRow(id).catch(() => Promise.reject(failure)) : null
    if (stored?.path === file.path) return
    // On a line that has gone dead this takes as long again, and the next attempt would do it too.
    backend.remove(file.path).catch(() => {})
    throw failure
  }
}

/** When the last attempt brought the same and did arrive, stores nothing and returns that attempt's row. */
export function deliver<Row extends StoredFile>(
  { backend, known }: Exchange,
  delivery: Delivery<Row>,
): Promise<(Row & { id: string }) | undefined> {
  const { subject, digest, id, file, readRow } = delivery

  async function arrivedBefore() {
    const last = (await known.read()).attempts[subject]
    if (!last) return undefined
    const row = await readRow(last.id)
    if (!row) await backend.remove(last.path).catch(() => {})
    return row && last.digest === digest ? { ...row, id: last.id } : undefined
  }

  return inTurn(subject, async () => {
    const earlier = await arrivedBefore()
    if (!earlier) {
      // A full disk must not keep the work from the server.
      await known.remember('attempts', subject, { id, path: file.path, digest }).catch(logFailure)
      await storeWithRow(backend, delivery)
    }
    await known.forget('attempts', [subject]).catch(logFailure)
    return earlier
  })
}
