// The author's copy of a house book: made at the first version that the house sends, and brought to each later one.

import { join } from 'node:path'
import { changePages, loadProject } from '../../core/book/loadProject'
import { readPageText } from '../../core/book/pages/pageStore'
import { moveIntoHistory } from '../../core/book/pages/snapshots'
import { readHandoff } from '../../core/book/readProject'
import { handoffBase, isUnreturned, resetBase, wasReturned } from '../../core/exchange/arrival'
import { bookEntries, type Pack, pageTextsIn } from '../../core/exchange/readPack'
import { addNewPictures, layBookOver, unpackPack } from '../../core/exchange/unpackBook'
import type { Texts } from '../../core/reviews/editorsCopy'
import { houseTexts } from '../../core/reviews/houseTexts'
import { offeredTexts } from '../../core/reviews/offeredTexts'
import { endChanges, undecidedChanges } from '../../core/reviews/undecided'
import { nameKey, pageNameOf } from '../../shared/book/names'
import type { OpenedSend } from '../../shared/channels/house'
import { refuse } from '../../shared/errors'
import { safeFileName } from '../../shared/exchange/pack'
import { houseSaid } from '../../shared/house/houseName'
import type { HouseSend } from '../../shared/house/records'
import { cleanReview, isChange, type Review } from '../../shared/reviews/review'
import { hasMostOf } from '../../shared/reviews/text/phrases'
import { compact } from '../../shared/values'
import { newBooksFolder } from '../book/dialogs'
import type { Host } from '../host'
import { offerStructure, takeReview } from '../reviews/registerReviews'
import type { HouseBackend } from './backend'
import { bookOf, type House, placeOf } from './house'
import { authorReturns, copiesOnShelf } from './sends'

const GONE = 'This version is no longer on the server.'

/** A send with all that is needed to apply it. */
interface Fetched extends HouseSend {
  pack: Pack
  review?: Review
}

async function fetchSend(backend: HouseBackend, sent: HouseSend, houseName: string): Promise<Fetched> {
  const { handoff, entries } = await bookEntries(await backend.download(sent.path))
  const block = handoff.house
  if (block?.bookId !== sent.bookId || block.as !== 'author')
    refuse(`This file is not a version ${houseName} sent you.`)
  const pack = { handoff: { ...handoff, house: { ...block, sendId: sent.id, houseName } }, entries }
  const changes = sent.how === 'suggestions' && (await backend.sendReview(sent.id))
  return { ...sent, pack, review: changes ? cleanReview(changes) : undefined }
}

/** The recorded folder may be deleted by now, and its name another book's. */
async function authorCopyOf(house: House, bookId: string): Promise<string | undefined> {
  const recorded = await placeOf(house, 'author', bookId)
  if (recorded && (await readHandoff(recorded))?.house?.bookId === bookId) return recorded
  const [folder] = await copiesOnShelf(house, bookId, 'author')
  if (folder) await house.places.remember('author', bookId, folder)
  return folder
}

async function makeAuthorCopy(house: House, { bookId, pack }: Fetched, houseName: string): Promise<string> {
  async function finish(staging: string, folder: string): Promise<void> {
    await resetBase(staging, pack)
    await house.places.remember('author', bookId, folder)
  }
  const suffix = ` (${safeFileName(houseName)})`
  return unpackPack(pack, await newBooksFolder(house.host), { own: true, suffix, finish })
}

async function buildIn(folder: string, pack: Pack): Promise<void> {
  await layBookOver(pack, folder)
  await endChanges(folder)
  // A page that the house has renamed or removed would stay as a double. One that the author has worked on does stay.
  await changePages(folder, async () => {
    for (const [file, text] of Object.entries(await handoffBase(folder))) {
      if (pack.entries.some(({ name }) => nameKey(name) === nameKey(file))) continue
      const now = await readPageText(folder, file).catch(() => undefined)
      if (now === text) await moveIntoHistory(folder, file, join(folder, file))
    }
  })
  await resetBase(folder, pack)
}

/** As one review, since a book shows only its newest. What has become of the words is told by the pages themselves. */
function joinReviews(earlier: Review | undefined, later: Review | undefined): Review | undefined {
  if (!earlier || !later) return earlier ?? later
  return compact({
    ...later,
    letter: [earlier.letter, later.letter].filter(Boolean).join('\n\n'),
    edits: [...earlier.edits, ...later.edits],
    notPlaceable: [...earlier.notPlaceable, ...later.notPlaceable],
    pages: [...(earlier.pages ?? []), ...(later.pages ?? [])],
    renamed: [...(earlier.renamed ?? []), ...(later.renamed ?? [])],
    structure: later.structure ?? earlier.structure,
  })
}

/** New pages come as this version has them: the book has no page yet on which later changes of theirs could be placed. */
function withNewPagesOf(pack: Pack, review: Review): Review {
  const { edits, pages = [], renamed = [] } = review
  const texts = Object.entries(pageTextsIn(pack))
  const settled = new Set<string>()
  const newest = pages.map((page) => {
    const name = renamed.find(({ from }) => from === page.name)?.to ?? page.name
    const [, text] = texts.find(([file, text]) => pageNameOf(file) === name && hasMostOf(text)(page.text)) ?? []
    if (text === undefined) return page
    settled.add(page.name).add(name)
    return { ...page, name, text }
  })
  return {
    ...review,
    edits: edits.filter((edit) => !isChange(edit)),
    pages: newest,
    renamed: renamed.filter(({ to }) => !settled.has(to)),
  }
}

/** What a send's changes lead from, and to. */
interface Sent {
  before: Texts
  now: Texts
}

/**
 * Offers what the house has changed since the version before, with what the author has not decided of that yet. What she has
 * `returned` from this copy is in it already.
 */
async function offerChanges(host: Host, folder: string, review: Review, { before, now }: Sent, returned: Review[]) {
  const open = await undecidedChanges(folder)
  const project = await loadProject(folder)
  const texts = houseTexts(project, before, now, returned)
  const opened = await takeReview(host, project, review, { throughServer: true, fromHouse: { ...texts, open } })
  await endChanges(folder, open)
  return offerStructure(host, opened)
}

/** The pack with its pages as she can have them: a return is compared with these. */
async function offeredPack(folder: string, pack: Pack, now: Texts, review?: Review): Promise<Pack> {
  const was = new Map(Object.entries(await handoffBase(folder)))
  const texts = await offeredTexts(await loadProject(folder), { was, now, renamed: review?.renamed })
  return { ...pack, entries: [...texts].map(([name, text]) => ({ name, data: Buffer.from(text) })) }
}

/** What opening a send works with: the author's copy, and the sends that it still has to take in, oldest first. */
async function toOpen(house: House, sendId: string, bookId: string) {
  const { backend } = house
  const [sends, book] = await Promise.all([backend.sends(bookId), bookOf(backend, bookId)])
  const at = sends.findIndex(({ id }) => id === sendId)
  const sent = sends[at]
  if (!sent || !book?.myRoles.includes('author')) refuse(GONE)
  const folder = await authorCopyOf(house, bookId)
  const had = folder && (await readHandoff(folder))?.house?.sendId
  const hadAt = sends.findIndex(({ id }) => id === had)
  // `sends` is newest first, so this is empty for a copy that has had this send, or a newer one.
  const missing = hadAt < 0 ? [sent] : sends.slice(at, hadAt).reverse()
  return { sent, sends, missing, folder, houseName: houseSaid(book.houseName) }
}

/** Whether opening this send puts the house's pages in the place of work that the house has not had. */
export async function sendReplacesWork(house: House, sendId: string, bookId: string): Promise<boolean> {
  const { folder, missing } = await toOpen(house, sendId, bookId)
  return !!folder && missing.some(({ how }) => how === 'built_in') && isUnreturned(folder)
}

/** Brings the author's copy to this send, through those that it has not had: each send's changes build on the last. */
export async function openSend(house: House, sendId: string, bookId: string): Promise<OpenedSend> {
  const { backend } = house
  const { sent, sends, missing, folder: there, houseName } = await toOpen(house, sendId, bookId)
  const { how } = sent
  if (there && missing.length === 0) {
    await backend.markSendOpened(sendId).catch(() => {})
    return { project: await house.open(there), review: null, how, isNew: false, isFirst: false }
  }
  const download = (one: HouseSend) => fetchSend(backend, one, houseName)
  const fetched = await Promise.all(missing.map(download))
  const wanted = fetched.at(-1) ?? refuse(GONE)
  const had = sends[sends.indexOf(missing[0] ?? sent) + 1]
  const returned = there && had && (await wasReturned(there)) ? await authorReturns(backend, bookId, [had]) : []
  // The pack of a send has its changes built in already.
  const replacing = fetched.findLast(({ how }) => how === 'built_in')
  const last = replacing ?? (had ? await download(had) : wanted)
  const folder = there ?? (await makeAuthorCopy(house, last, houseName))

  let changes: Review | undefined
  for (const one of fetched) {
    if (one.how === 'built_in') await buildIn(folder, one.pack)
    else await addNewPictures(folder, one.pack)
    changes = one.how === 'built_in' ? undefined : joinReviews(changes, one.review)
  }
  const { id: handoffId, version: bookVersion } = wanted.pack.handoff
  const fromHouse = changes && { ...withNewPagesOf(wanted.pack, changes), handoffId, bookVersion, editor: houseName }
  // She still has the pages that the house had removed by then.
  const before = { ...(await handoffBase(folder)), ...pageTextsIn(last.pack) }
  const texts = { before: new Map(Object.entries(before)), now: new Map(Object.entries(pageTextsIn(wanted.pack))) }
  const review = fromHouse && (await offerChanges(house.host, folder, fromHouse, texts, replacing ? [] : returned))
  // Last, since the copy has had this send once its manifest names it.
  if (how === 'suggestions') await resetBase(folder, await offeredPack(folder, wanted.pack, texts.now, changes))
  for (const { id } of missing) await backend.markSendOpened(id).catch(() => {})
  const project = await house.open(folder)
  return { project, review: review ? { ...review, project } : null, how, isNew: true, isFirst: !there }
}
