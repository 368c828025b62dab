// An editor's copies of the versions that authors sent: making them, comparing them, and moving them to the Trash.

import { lstat, readdir } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { loadProject } from '../../core/book/loadProject'
import { readAllChapters } from '../../core/book/pages/pageStore'
import { updateBookJson } from '../../core/book/settings/bookJsonFile'
import { isUnreturned, makeReviewCopy, markSeen, pagesNow, readSeen } from '../../core/exchange/arrival'
import { bookEntries, bookIdIn, type Pack } from '../../core/exchange/readPack'
import { isCopiesHome } from '../../core/exchange/unpackBook'
import { isFolder } from '../../core/files/folders'
import { copyOf } from '../../core/shelf/summary'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import type { AuthorChanges, CopiesSize, CopiesSummary, VersionCopy } from '../../shared/exchange/copies'
import type { ExchangeBook, ExchangeDashboard, ExchangeVersion } from '../../shared/exchange/dashboard'
import { isConfirmedEditor } from '../../shared/exchange/people'
import { isUuid } from '../../shared/ids'
import { asList, sum } from '../../shared/values'
import { askToTrash, chooseFolder } from '../book/dialogs'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import type { Exchange } from './exchange'
import type { KnownFolders } from './knownFolders'
import { trashFolders } from './trashFolders'

/** After a return, only copies beyond this many are offered for the Trash. */
const COPIES_KEPT = 2

/**
 * Leaves out `backend`: functions that take just this work from the disk and the remembered
 * folders, without asking the server.
 */
type Here = Pick<Exchange, 'host' | 'known'>

interface CopyHere extends VersionCopy {
  /**
   * Read from the copy itself, not from the remembered entry that led to its folder.
   */
  bookId: string
  /** The editor gave it to its author, so it counts as a book of the editor's own. */
  handedOver: boolean
}

/** Highest version first. */
async function copiesHere({ known }: Here): Promise<CopyHere[]> {
  // `versions` leads from a version's id to the folder of its copy.
  const { versions, books } = await known.read()
  // Two ids may lead to the same folder, and the set keeps that copy from being listed and
  // measured twice.
  const copies = await Promise.all(
    [...new Set(Object.values(versions))].map(async (folder) => {
      const copy = await copyOf(folder)
      // A folder that no longer holds a readable copy, or whose book id is no UUID, gives an empty
      // list, which `flat` then drops.
      if (!copy || !isUuid(copy.book)) return []
      return { folder, version: copy.version, bookId: copy.book, handedOver: Object.values(books).includes(folder) }
    }),
  )
  // `copyBefore` and `tidyOlderCopies` depend on this order.
  return copies.flat().sort((a, b) => b.version - a.version)
}

async function removableCopies(here: Here, bookId: string | undefined): Promise<CopyHere[]> {
  // An undefined `bookId` matches nothing, because each copy listed has a UUID.
  return (await copiesHere(here)).filter((copy) => copy.bookId === bookId && !copy.handedOver)
}

async function copyBefore(here: Here, bookId: string | undefined, version: number): Promise<CopyHere | undefined> {
  // The nearest earlier copy, thanks to the order: with copies 5, 3 and 2, version 5 gives 3.
  // Unlike `removableCopies`, this also considers copies that were handed over.
  return (await copiesHere(here)).find((copy) => copy.bookId === bookId && copy.version < version)
}

async function unreturnedOf(copies: CopyHere[]): Promise<CopyHere[]> {
  // The answers are awaited first and then matched by place. An async test inside `filter` would
  // keep every copy, since a promise counts as true.
  const unreturned = await Promise.all(copies.map(({ folder }) => isUnreturned(folder)))
  return copies.filter((_, place) => unreturned[place])
}

export async function editingFolder({ settings }: Host): Promise<string | null> {
  const folder = (await settings.get()).editingFolder
  // A chosen folder that has since gone counts as none, so `openVersion` asks for a new one. The
  // setting itself is left as it is.
  return folder && (await isFolder(folder)) ? folder : null
}

export async function chooseEditingFolder({ host, assertSameAccount }: Exchange): Promise<string | null> {
  const folder = await chooseFolder(host, 'Where should the books you edit be kept?', 'Keep Them Here')
  // The dialog can stay open for long, so the account is checked again before the choice is
  // stored.
  assertSameAccount()
  if (folder) await host.settings.update({ editingFolder: folder })
  // Null when the dialog was cancelled; an earlier choice then stays in the settings.
  return folder ?? null
}

/** The folder of the copy that was made of this version, unless it is gone. */
export async function copyOfVersion(known: KnownFolders, handoffId: string): Promise<string | undefined> {
  const folder = (await known.read()).versions[handoffId]
  // The folder is looked at again, because a remembered copy may have been moved or deleted since.
  return folder && (await copyOf(folder)) ? folder : undefined
}

/**
 * The server notes only that somebody has opened a version. It stays new to an editor who never had a copy of it, unless
 * nobody else could have been that one.
 */
export async function ownDashboard({ backend, known }: Exchange): Promise<ExchangeDashboard> {
  const [dashboard, { versions: here }] = await Promise.all([backend.dashboard(), known.read()])
  // Opened according to the server, yet with no review in this dashboard and no copy remembered
  // here. An entry in `versions` is enough, even when its folder is gone.
  const isOthers = ({ id, openedAt, reviews }: ExchangeVersion) => openedAt && reviews.length === 0 && !here[id]
  async function asOwn(book: ExchangeBook): Promise<ExchangeBook> {
    // Spares the server a question about people for the author's own books and for books without
    // such a version.
    if (book.mine || !book.versions.some(isOthers)) return book
    // When the people cannot be read, the list is empty, and the book stays as the server
    // described it.
    const editors = (await backend.people(book.id).catch(() => [])).filter(isConfirmedEditor)
    if (editors.length < 2) return book
    // Clears the time in the returned dashboard alone; the server's row keeps it.
    const versions = book.versions.map((version) => (isOthers(version) ? { ...version, openedAt: null } : version))
    return { ...book, versions }
  }
  return { ...dashboard, books: await Promise.all(dashboard.books.map(asOwn)) }
}

/** The pack for this editor, who may have a copy of an earlier version. */
export async function forThisEditor(here: Here, pack: Pack): Promise<Pack> {
  const before = await copyBefore(here, bookIdIn(pack), pack.handoff.version)
  if (!before) return pack
  // The refused changes are an addition. When they cannot be worked out, the editor still gets the
  // pack as it was sent.
  try {
    // It reads Markdown, and the application starts sooner without the parser.
    const { withRefusedChanges } = await import('../../core/exchange/refusedChanges')
    // The `await` matters: without it a rejected promise would leave the function past the `catch`
    // below.
    return await withRefusedChanges(pack, await loadProject(before.folder))
  } catch (failure) {
    logFailure(failure)
    return pack
  }
}

/**
 * Returns what `exchange.open` gives, or `unreturned` when an earlier copy holds work that was not
 * sent back, or null when no folder was chosen. After `unreturned`, a second call with `anyway`
 * goes ahead.
 */
export async function openVersion(exchange: Exchange, id: string, anyway: boolean) {
  const { host, backend, known } = exchange
  const here = await copyOfVersion(known, id)
  // A version that already has a copy is opened from the disk, so its file is not fetched again
  // and no second copy is made.
  if (here) return exchange.open(here)

  const { bookId, version, path, fileKept } =
    (await backend.handoff(id)) ?? refuse('This version is no longer on the server (the author may have withdrawn it).')
  // The row outlives its file, so finding the version does not mean that it can be downloaded.
  if (!fileKept)
    refuse(
      `Version ${version}’s file is no longer kept on the server: the two newest versions’ are. Its record, and any review of it, remain. Ask the author to send the book again if you need this one.`,
    )
  // Looks at the nearest earlier copy alone. With copies 4 and 2, opening version 5 asks about 4.
  const before = anyway ? undefined : await copyBefore(exchange, bookId, version)
  if (before && (await isUnreturned(before.folder)))
    return { unreturned: { version: before.version, folder: before.folder } }

  exchange.assertSameAccount()
  // Asked this late so that nobody has to choose a folder for a version that turns out not to be
  // available.
  const parent = (await editingFolder(host)) ?? (await chooseEditingFolder(exchange))
  if (!parent) return null
  const pack = await forThisEditor(exchange, await bookEntries(await backend.download(path)))
  const folder = await makeReviewCopy(pack, parent, {
    // Files the new folder under the version's id, where `copyOfVersion` finds it next time.
    remember: (folder) => known.remember('versions', id, folder),
  })
  // Follows the making of the copy, so a failed download does not mark the version as opened. A
  // failure of the mark itself does not keep the editor from the finished copy.
  await backend.markHandoffOpened(id).catch(() => {})
  return exchange.open(folder)
}

/** Of the regular files below a folder, hidden ones too. Links are not followed. */
async function sizeOf(path: string): Promise<number> {
  // `lstat` describes a link itself, which is neither a folder nor a regular file and so counts 0.
  // So does anything that vanishes during the walk.
  const stats = await lstat(path).catch(() => undefined)
  if (!stats?.isDirectory()) return stats?.isFile() ? stats.size : 0
  const names = await readdir(path).catch(() => [])
  return sum(await Promise.all(names.map((name) => sizeOf(join(path, name)))))
}

async function measure(copies: CopyHere[]): Promise<CopiesSize> {
  return { count: copies.length, bytes: sum(await Promise.all(copies.map(({ folder }) => sizeOf(folder)))) }
}

export async function copiesByBook(here: Here): Promise<Record<string, CopiesSize>> {
  const copies = (await copiesHere(here)).filter(({ handedOver }) => !handedOver)
  const sizes: Record<string, CopiesSize> = {}
  // `??=` evaluates its right side just once per book: with three copies of one book, the first
  // measures all three and the other two find the result there.
  for (const { bookId } of copies) sizes[bookId] ??= await measure(copies.filter((copy) => copy.bookId === bookId))
  return sizes
}

const versionsIn = (copies: CopyHere[]) => copies.map(({ version }) => version)
/**
 * Copies that lie side by side share a parent folder, which is listed once.
 */
const homesOf = (copies: CopyHere[]) => [...new Set(copies.map(({ folder }) => dirname(folder)))]

export async function copiesOf(here: Here, bookId: string): Promise<CopiesSummary> {
  const copies = await removableCopies(here, bookId)
  // Without copies `home` is null. With copies in more than one parent folder, `where` is null
  // too, since no single place would be right.
  const [home = null, ...otherHomes] = homesOf(copies)
  return {
    ...(await measure(copies)),
    versions: versionsIn(copies),
    unreturned: versionsIn(await unreturnedOf(copies)),
    where: otherHomes.length ? null : home,
  }
}

/** They stay in `versions`, which also tells what this editor has opened. */
async function trashCopies({ host }: Here, copies: CopyHere[]) {
  const { moved, closed } = await trashFolders(
    host,
    copies.map(({ folder }) => folder),
  )
  return { moved: moved.length, closed }
}

async function isEmptiedHome(folder: string): Promise<boolean> {
  // An empty folder that `isCopiesHome` does not recognise stays where it is.
  if (!isCopiesHome(folder)) return false
  return readdir(folder).then(
    (names) => names.every((name) => name === '.DS_Store'),
    () => false,
  )
}

export async function removeCopies(here: Here, bookId: string, alsoUnreturned: boolean) {
  const copies = await removableCopies(here, bookId)
  // One unreturned copy stops the whole removal before anything has moved, unless the editor
  // agreed to include such copies.
  const unreturned = alsoUnreturned ? [] : versionsIn(await unreturnedOf(copies))
  if (unreturned.length)
    refuse(
      `Version ${unreturned.join(', ')} has changes you never returned to the author. Tick the box to move it to the Trash as well, or return it first.`,
    )
  const result = await trashCopies(here, copies)
  // Checked after the copies have moved. A parent folder that still holds another copy or a file
  // of the editor's own stays.
  for (const home of homesOf(copies)) if (await isEmptiedHome(home)) await trashFolders(here.host, [home])
  return result
}

/** After this copy was returned, offers to move the book's older copies to the Trash. */
export async function tidyOlderCopies(here: Here, { folder, handoff }: ProjectRecord): Promise<void> {
  if (!handoff) return
  // The order is highest first, so with copies 5, 4, 3 and 2 this leaves 3 and 2 to be offered.
  const older = (await removableCopies(here, (await copyOf(folder))?.book)).slice(COPIES_KEPT)
  // The editor may have opened another copy while this one was on its way.
  const inUse = [folder, here.host.book.get()?.folder]
  const unreturned = await unreturnedOf(older)
  // `includes` compares objects by identity, which works because `unreturnedOf` returns the very
  // objects it was given.
  const done = older.filter((copy) => !inUse.includes(copy.folder) && !unreturned.includes(copy))
  if (done.length === 0) return
  const versions = done.map(({ version }) => `version ${version}`).join(', ')
  const agreed = await askToTrash(
    here.host,
    `Move your older copies of “${handoff.title}” to the Trash?`,
    `You keep the two newest versions here. The older copies (${versions}) were returned or never changed. The author keeps their own book and every version they sent; nothing of theirs is touched.`,
  )
  if (agreed) await trashCopies(here, done)
}

export async function authorChanges(here: Here, { folder, handoff }: ProjectRecord): Promise<AuthorChanges | null> {
  // Without an earlier version to compare with, there are no author's changes to show.
  if (!handoff?.since) return null
  const before = await copyBefore(here, (await copyOf(folder))?.book, handoff.version)
  // A copy that cannot be loaded is treated like a missing one: `pages` becomes null, though
  // `since` still names that copy's version.
  const earlier = before && (await loadProject(before.folder).catch(() => undefined))
  const chapters = earlier ? await readAllChapters(earlier) : []
  // `since` prefers the version of the copy found here. If the handoff says 4 but the nearest copy
  // is 3, the answer is 3, matching the pages that are compared. Where a chapter and a page from
  // `pagesNow` share a name, the latter wins.
  return {
    since: before?.version ?? handoff.since,
    pages: earlier
      ? {
          ...Object.fromEntries(chapters.map(({ file, text }) => [file, text])),
          ...(await pagesNow(earlier.folder, [earlier.folders.notes])),
        }
      : null,
    seen: await readSeen(folder),
  }
}

/** Also takes off the status "Needs work" that these pages got on arrival. */
export async function authorChangesSeen({ folder, handoff }: ProjectRecord, wanted: unknown): Promise<ProjectRecord> {
  if (!handoff) refuse('This is not an editing copy.')
  // `wanted` is either "*" for all or a list of files. It merely selects from the handoff's own
  // changes, so a name that is not among them has no effect. Removed pages are left out.
  const files = (handoff.changed ?? [])
    .filter(({ file, kind }) => kind !== 'removed' && (wanted === '*' || asList(wanted).includes(file)))
    .map(({ file }) => file)
  await markSeen(folder, files)
  await updateBookJson(folder, (book) => {
    // Drops an entry when both hold: its status is "work" and its page was just seen. Another
    // status on a seen page stays, as does "work" on a page that was not chosen.
    const kept = Object.entries(book.status ?? {}).filter(
      ([file, status]) => status !== 'work' || !files.includes(file),
    )
    return { ...book, status: Object.fromEntries(kept) }
  })
  // Loaded again, so the caller gets the project with the statuses just written.
  return loadProject(folder)
}
