// The proposed Book Details that wait in a book's records until the author uses or dismisses them.
import { rm } from 'node:fs/promises'
import { join } from 'node:path'
import { cleanDetailsSuggestion, type DetailsSuggestion, withoutProposals } from '../../shared/ai/detailsSuggestion'
import type { ProjectRecord } from '../../shared/book/project'
import { makeQueues } from '../../shared/queue'
import { asList, compact } from '../../shared/values'
import { ownDir, peekRecord, replaceRecord } from '../book/recordsFolder'
import { recordText } from '../files/recordStore'

const DETAILS_KEPT = 'details-suggested.json'

const inTurn = makeQueues()

export async function readDetails({ folder, translation }: ProjectRecord): Promise<DetailsSuggestion | null> {
  return cleanDetailsSuggestion(await peekRecord(folder, DETAILS_KEPT), !!translation)
}

/** A newer proposal for a field or a cover box replaces the older one. Returns all that now waits. */
export function keepDetails(project: ProjectRecord, proposal: DetailsSuggestion): Promise<DetailsSuggestion> {
  return inTurn(project.folder, async () => {
    const kept = await readDetails(project)
    const cover = (kept?.cover || proposal.cover) && { ...kept?.cover, ...proposal.cover }
    const merged = compact({ ...proposal, fields: { ...kept?.fields, ...proposal.fields }, cover })
    await replaceRecord(project.folder, DETAILS_KEPT, recordText(merged))
    return merged
  })
}

/** Returns what is left. */
export function dismissDetails(project: ProjectRecord, keys: unknown): Promise<DetailsSuggestion | null> {
  const { folder } = project
  return inTurn(folder, async () => {
    const kept = await readDetails(project)
    if (!kept) return null
    const rest = keys === 'all' ? null : withoutProposals(kept, asList(keys))
    if (rest) await replaceRecord(folder, DETAILS_KEPT, recordText(rest))
    else await rm(join(await ownDir(folder), DETAILS_KEPT), { force: true })
    return rest
  })
}
