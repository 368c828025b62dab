// Brings one inbox file into the open book. Any program may have written it.

import { lstat, readFile } from 'node:fs/promises'
import { keepDetails } from '../../core/ai/keptDetails'
import { loadProject } from '../../core/book/loadProject'
import { setBookMeta } from '../../core/book/settings/bookSettings'
import { parseRecord } from '../../core/files/recordStore'
import { markAiWork } from '../../core/house/copyRecord'
import { signerName } from '../../shared/ai/aiApps'
import { cleanDetailsSuggestion } from '../../shared/ai/detailsSuggestion'
import { inboxKindOf } from '../../shared/ai/inbox'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { houseGuard } from '../../shared/house/houseCopy'
import { cleanReview, returnTime } from '../../shared/reviews/review'
import { asRecord } from '../../shared/values'
import { serverVouches } from '../exchange/returnReview'
import type { Host } from '../host'
import { takeReview } from '../reviews/registerReviews'

const MAX_BYTES = 50 * 1024 * 1024

/** Whether a house lets this account's AI app work on its book. Fails with `Unreachable` when it cannot be asked. */
export type HouseAiAllowed = (bookId: string) => Promise<boolean>

async function readInboxFile(path: string): Promise<{ stored: unknown; arrivedAt: number }> {
  const entry = await lstat(path)
  if (!entry.isFile()) refuse('not an ordinary file')
  if (entry.size > MAX_BYTES) refuse('too large')
  return { stored: parseRecord(await readFile(path)) ?? refuse('not JSON'), arrivedAt: Math.floor(entry.ctimeMs) }
}

const isOpen = ({ book }: Host, { folder }: ProjectRecord) => book.get()?.folder === folder

async function openDetails(host: Host, project: ProjectRecord, stored: unknown): Promise<void> {
  const { folder, house, translation } = project
  const proposal = cleanDetailsSuggestion(stored, !!translation && !house) ?? refuse('not a details proposal')
  if (!house) {
    const kept = await keepDetails(project, proposal)
    if (isOpen(host, project)) host.window.send('onDetailsArrived', kept)
    return
  }
  // Marked first, so that no failure leaves an AI's change unmarked.
  await markAiWork(folder, ['details'])
  const changed = host.book.adoptIfCurrent(await setBookMeta(folder, { ...project.meta, ...proposal.fields }))
  const said = `${signerName(proposal.from)} changed ${Object.keys(proposal.fields).length} of the Book Details.`
  if (isOpen(host, project)) host.window.send('onHouseAiArrived', { bookId: house.bookId, project: changed, said })
}

async function openReview(host: Host, project: ProjectRecord, stored: unknown, arrivedAt: number): Promise<void> {
  // Of one without a time, which is opened again if the application is killed before the file is moved away.
  const review = cleanReview(stored, arrivedAt)
  const untimed = !returnTime(asRecord(stored))
  const arrival = { vouch: (id: string) => serverVouches(host, id), fromAiApp: true, untimed }
  const direct = project.house && true
  if (direct) await markAiWork(project.folder, ['text'])
  const opened = await takeReview(host, project, review, direct ? { ...arrival, direct, bold: false } : arrival)
  // Else it waits in the book's records until the book is opened again.
  if (isOpen(host, project)) host.window.send('onReviewArrived', opened)
}

/** On a house copy nothing waits to be accepted: the changes go straight into the part that is checked out. */
export async function openInboxFile(host: Host, project: ProjectRecord, path: string, houseAiAllowed: HouseAiAllowed) {
  const { stored, arrivedAt } = await readInboxFile(path)
  const isDetails = inboxKindOf(path) === 'details'
  const open = isDetails ? openDetails : openReview
  if (!project.house) return open(host, project, stored, arrivedAt)
  if (!(await houseAiAllowed(project.house.bookId))) refuse('AI is not allowed on this house book for this account')
  await host.lockCopies(async () => {
    // The part may have been checked in while the house was being asked.
    const copy = await loadProject(project.folder)
    houseGuard(copy, isDetails ? 'details' : 'text')
    await open(host, copy, stored, arrivedAt)
  })
}
