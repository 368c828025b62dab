// An editor gives a whole book to its author. These steps are the same through the server and by file.

import { rm } from 'node:fs/promises'
import { loadProject } from '../../core/book/loadProject'
import { readHandoff, readHouseCopy } from '../../core/book/readProject'
import { bookId, knownBookId } from '../../core/book/settings/bookSettings'
import { settlePrivateFolder } from '../../core/book/settings/receivedBookJson'
import { markReturned } from '../../core/exchange/arrival'
import { gatherPack } from '../../core/exchange/packBook'
import { bookIdIn, type Pack } from '../../core/exchange/readPack'
import { replaceBook } from '../../core/exchange/replaceBook'
import { changesSince } from '../../core/exchange/sentPages'
import { replacesSettings, unpackPack } from '../../core/exchange/unpackBook'
import { isEditorKind } from '../../shared/account/status'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import type { TakingAnswer } from '../../shared/exchange/copies'
import { JOURNAL_PRIVATE } from '../../shared/shelf/journals'
import { newBooksFolder } from '../book/dialogs'
import { openProject } from '../book/openBook'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { knownFolders } from './knownFolders'

interface GivenPack {
  /** Still in memory, so that a copy can get its own id before `zipPack`. */
  pack: Pack
  bookId: string
  /** Call it once the book has gone. A review copy has then been returned as it was when it was packed. */
  noteGiven(): Promise<void>
}

export async function packForAuthor(host: Host, project: ProjectRecord): Promise<GivenPack> {
  const { kind } = await host.accountStatus()
  if (!isEditorKind(kind)) refuse('Giving a book to an author is for editor accounts, arranged with Pellow Press.')
  if (project.journalOnly) refuse(JOURNAL_PRIVATE)
  const { folder, handoff } = project
  const id = await bookId(folder)
  const takenAt = Date.now()
  return {
    pack: await gatherPack(project, { given: true }),
    bookId: id,
    noteGiven: async () => handoff && markReturned(folder, handoff.version, takenAt).catch(logFailure),
  }
}

/** Neither a review copy nor a house's copy. False when that cannot be told. */
async function isOwnCopyOf(folder: string, id: string): Promise<boolean> {
  try {
    return (await knownBookId(folder)) === id && !(await readHandoff(folder)) && !(await readHouseCopy(folder))
  } catch {
    return false
  }
}

/** The folder of the user's own copy of a book. */
export async function folderOfBook(host: Host, id: string): Promise<string | undefined> {
  const [{ books }, { shelf }] = await Promise.all([knownFolders(host).read(), host.settings.get()])
  for (const folder of [books[id] ?? [], shelf].flat()) if (await isOwnCopyOf(folder, id)) return folder
  return undefined
}

/** For each of these books that the shelf has an own copy of, the first such folder. */
export async function ownCopiesOnShelf({ settings }: Host, ids: string[]): Promise<Record<string, string>> {
  const folders: Record<string, string> = {}
  for (const folder of ids.length ? (await settings.get()).shelf : []) {
    const id = await knownBookId(folder).catch(() => undefined)
    if (id && ids.includes(id) && !folders[id] && (await isOwnCopyOf(folder, id))) folders[id] = folder
  }
  return folders
}

interface Receiving {
  /** The author has agreed that the pack is laid over a copy of their own. */
  replace?: boolean
  /** Given for a book that came through the server. Runs once the book is on the disk, before it is opened. */
  accept?: (asNewBook: boolean) => Promise<void>
}

export async function receiveBook(host: Host, pack: Pack, { replace, accept }: Receiving): Promise<TakingAnswer> {
  const known = knownFolders(host)
  const { title, version, given } = pack.handoff
  if (!accept && !given)
    refuse(
      `This file is “${title}” sent to someone to review (Send to Editor), not a book an editor gave back, so it cannot be opened as yours or laid over your pages. To review it, use Editing > Open a Book from an Author. A reviewer’s changes come back as suggestions, with Return to Author.`,
    )
  const id = bookIdIn(pack)
  const own = id && (await folderOfBook(host, id))

  if (!own) {
    // The application may end at any time, also during `accept`: the next try must find this book, not make another.
    async function finish(staging: string, folder: string): Promise<void> {
      await settlePrivateFolder(staging).catch(logFailure)
      if (id) await known.remember('books', id, folder).catch(logFailure)
    }
    const folder = await unpackPack(pack, await newBooksFolder(host), { own: true, finish })
    try {
      await accept?.(true)
    } catch (failure) {
      // Or the next try would ask before it replaces pages that the author has never seen.
      await rm(folder, { recursive: true, force: true }).catch(logFailure)
      throw failure
    }
    return { project: await openProject(host, folder), how: 'new', pages: 0 }
  }

  if (!replace) {
    const mine = await loadProject(own).catch(() => undefined)
    const changes = mine && (await changesSince(mine).catch(() => undefined))
    const names = changes?.changed.map(({ name }) => name) ?? null
    // An empty list tells her that nothing of hers is written over.
    const changed = names?.length === 0 && (await replacesSettings(pack, own)) ? null : names
    return { have: true, title, folder: own, copyVersion: version, changed, sentVersion: mine?.sentVersion ?? 0 }
  }
  const { moved, pages } = await replaceBook(pack, own)
  await accept?.(false)
  return { project: await openProject(host, own), how: 'replaced', pages, moved }
}
