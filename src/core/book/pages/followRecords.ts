// Updates the records of other areas that name pages, when a page moves. Idempotent.

import { join } from 'node:path'
import { rekeyMap } from '../../../shared/book/pages/pageRecords'
import type { PageMove } from '../../../shared/book/pages/pages'
import { ARRIVED_FILE, HANDOFF_DIR, SENT_FILE } from '../../../shared/exchange/handoff'
import { CONVERSATIONS_DIR, withPagesMoved } from '../../../shared/reviews/conversation'
import { cleanTranslationLink, TRANSLATION_FILE } from '../../../shared/translation/link'
import { asRecord, isRecord, isWhole } from '../../../shared/values'
import { namesIn } from '../../files/freeName'
import { amendRecord } from '../../files/recordStore'
import { ownDirIfThere } from '../recordsFolder'

/** An entry already stored under the new name is replaced. */
function withKeysMoved<T>(map: Record<string, T>, moves: PageMove[]): Record<string, T> {
  const made = moves.filter(({ from }) => from in map)
  const targets = new Map(made.map(({ from, to }) => [from, to]))
  const replaced = new Set(targets.values())
  return rekeyMap(map, (file) => (replaced.has(file) ? undefined : (targets.get(file) ?? file)))
}

export async function followTranslation(root: string, moves: PageMove[]): Promise<void> {
  const folder = await ownDirIfThere(root)
  if (!folder) return
  await amendRecord(join(folder, TRANSLATION_FILE), (stored) => {
    const link = cleanTranslationLink(stored)
    if (!link) return undefined
    const { pages, checked, apart } = link
    const named = { ...pages, ...checked, ...apart }
    if (!moves.some(({ from }) => from in named)) return undefined
    return {
      ...link,
      pages: withKeysMoved(pages, moves),
      checked: checked && withKeysMoved(checked, moves),
      apart: apart && withKeysMoved(apart, moves),
    }
  })
}

/** The record of the version last sent to an editor, whose review will name the pages as they were called then. */
export async function followRename(root: string, moves: PageMove[]): Promise<void> {
  const folder = await ownDirIfThere(root, HANDOFF_DIR)
  if (!folder) return
  await amendRecord(join(folder, SENT_FILE), (stored) => {
    const sent = asRecord(stored)
    const { pages, seen } = sent
    if (!isWhole(sent.version, 0) || !isRecord(pages)) return undefined
    const renamed = { ...asRecord(sent.renamed) }
    const named = { ...pages, ...asRecord(seen), ...renamed }
    const made = moves.filter(({ from }) => from in named)
    if (made.length === 0) return undefined
    for (const { from, to } of made) {
      renamed[to] = renamed[from] ?? from
      delete renamed[from]
      if (renamed[to] === to) delete renamed[to]
    }
    return {
      ...sent,
      pages: withKeysMoved(pages, made),
      seen: isRecord(seen) ? withKeysMoved(seen, made) : seen,
      renamed: Object.keys(renamed).length > 0 ? renamed : undefined,
    }
  })
}

/** Which page of a review copy is which. One that is deleted moves to ''. */
export async function followArrival(root: string, moves: PageMove[]): Promise<void> {
  const folder = await ownDirIfThere(root, HANDOFF_DIR)
  if (!folder) return
  await amendRecord(join(folder, ARRIVED_FILE), (stored) => {
    const { pages, ...arrived } = asRecord(stored)
    if (!isRecord(pages) || !moves.some(({ from }) => from in pages)) return undefined
    const { '': _, ...left } = withKeysMoved(pages, moves)
    return { ...arrived, pages: left }
  })
}

/** The edits of a review wait for their pages, however long the author takes. */
export async function followReviews(root: string, moves: PageMove[]): Promise<void> {
  const folder = await ownDirIfThere(root, CONVERSATIONS_DIR)
  if (!folder) return
  for (const name of (await namesIn(folder)).filter((name) => name.endsWith('.json'))) {
    // One old conversation that cannot be read must not block every rename.
    await amendRecord(join(folder, name), (stored) => withPagesMoved(stored, moves)).catch(() => {})
  }
}

/** A deleted page may have left a review's edits and a reviewer's mark under a name that is about to be taken. */
export async function forgetDeleted(root: string, files: string[]): Promise<void> {
  await followReviews(
    root,
    files.map((from) => ({ from, to: '' })),
  )
  const folder = await ownDirIfThere(root)
  if (!folder) return
  await amendRecord(join(folder, TRANSLATION_FILE), (stored) => {
    const link = cleanTranslationLink(stored)
    const { checked = {} } = link ?? {}
    if (!files.some((file) => file in checked)) return undefined
    return { ...link, checked: rekeyMap(checked, (file) => (files.includes(file) ? undefined : file)) }
  })
}
