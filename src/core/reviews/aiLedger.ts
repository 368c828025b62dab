// The ledger of the words that an AI wrote into a book. It only grows, and the connector's process writes it too.

import { join } from 'node:path'
import { makeQueues } from '../../shared/queue'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { asList, asRecord, isNumber } from '../../shared/values'
import { ownDir, peekRecord } from '../book/recordsFolder'
import { withFileLock } from '../files/fileLock'
import { recordStore } from '../files/recordStore'

const LEDGER_FILE = 'assistant-ledger.json'

interface LedgerEntry {
  at: number
  /** "edit" for an accepted change, "draft" for a translation's draft. Earlier versions wrote other kinds. */
  kind: string
  /** The page's name. */
  page: string
  words: number
  /** An edit counts once, however often it is accepted. */
  editId?: string
}

const inTurn = makeQueues()

function isEntry(value: unknown): value is LedgerEntry {
  const { words, page } = asRecord(value)
  return isNumber(words) && words > 0 && typeof page === 'string'
}

const cleanLedger = (stored: unknown) => ({ entries: asList(asRecord(stored).entries).filter(isEntry) })

/** For display: a ledger that cannot be read is empty. */
export async function readLedger(root: string): Promise<LedgerEntry[]> {
  return cleanLedger(await peekRecord(root, LEDGER_FILE)).entries
}

/** Fails rather than replace a ledger that cannot be read just now. */
function append(root: string, newTo: (ledger: LedgerEntry[]) => LedgerEntry[]): Promise<void> {
  return inTurn(root, async () => {
    if (newTo(await readLedger(root)).length === 0) return
    const path = join(await ownDir(root), LEDGER_FILE)
    await withFileLock(path, () =>
      recordStore(path, { clean: cleanLedger }).update(({ entries }) => ({ entries: [...entries, ...newTo(entries)] })),
    )
  })
}

export function recordWritten(root: string, kind: string, page: string, words: number): Promise<void> {
  const entry = { at: Date.now(), kind, page, words }
  return append(root, () => [entry].filter(isEntry))
}

/** Counts those of these accepted edits that are not in the ledger yet. */
export function recordAccepted(root: string, edits: SuggestedEdit[]): Promise<void> {
  const at = Date.now()
  return append(root, (ledger) => {
    const counted = new Set(ledger.map(({ editId }) => editId))
    return edits
      .filter(({ id }) => !counted.has(id))
      .map(({ id, page, find, replace }) => ({
        at,
        kind: 'edit',
        page,
        words: wordsWritten(find, replace),
        editId: id,
      }))
      .filter(isEntry)
  })
}

/** Without the signs around them. */
function bareWords(text: string): string[] {
  return text.toLowerCase().match(/[\p{L}\p{N}](?:\S*[\p{L}\p{N}])?/gu) ?? []
}

/** How many words of `after` are not in `before`. Order, case and punctuation do not count. */
export function wordsWritten(before: string, after: string): number {
  const unmatched = new Map<string, number>()
  for (const word of bareWords(before)) unmatched.set(word, (unmatched.get(word) ?? 0) + 1)
  let written = 0
  for (const word of bareWords(after)) {
    const left = unmatched.get(word)
    if (left) unmatched.set(word, left - 1)
    else written++
  }
  return written
}
