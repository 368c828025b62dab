// A house book also travels as packs: to staff who suggest, and to its author. Their reviews come back as suggestions.

import { randomUUID } from 'node:crypto'
import { mkdtemp, rm } from 'node:fs/promises'
import { tmpdir } from 'node:os'
import { join } from 'node:path'
import { loadProject } from '../../core/book/loadProject'
import { readHandoff } from '../../core/book/readProject'
import { isUnreturned, makeReviewCopy, markReturned } from '../../core/exchange/arrival'
import { gatherPack, zipPack } from '../../core/exchange/packBook'
import { bookEntries, pageTextsIn } from '../../core/exchange/readPack'
import { decodeText } from '../../core/files/decodeText'
import { assembleBook, type WholeBook } from '../../core/house/partFiles'
import type { Texts } from '../../core/reviews/editorsCopy'
import { houseTexts } from '../../core/reviews/houseTexts'
import { pageNameOf } from '../../shared/book/names'
import type { ProjectRecord } from '../../shared/book/project'
import type { ReturnedToHouse, SendSources } from '../../shared/channels/house'
import { refuse } from '../../shared/errors'
import { isPageEntry } from '../../shared/exchange/pack'
import type { HandoffHouse } from '../../shared/house/houseHandoff'
import { houseSaid } from '../../shared/house/houseName'
import type { HouseSend, HouseSuggestion } from '../../shared/house/records'
import { type Signing, signNotesAsHouse, signNotesAsHouseIn } from '../../shared/house/signNotes'
import { type BookRole, maySendChanges, type SendHow, toAuthorMode } from '../../shared/house/vocabulary'
import { mapBooks } from '../../shared/queue'
import { isReviewLetterPage } from '../../shared/reviews/conversation'
import { cleanReview, type Review } from '../../shared/reviews/review'
import { compact } from '../../shared/values'
import { reviewDigest } from '../exchange/delivery'
import { logFailure } from '../logFailure'
import { offerStructure, takeReview } from '../reviews/registerReviews'
import { type HouseBackend, sendPath } from './backend'
import { bookOf, type House, houseFolder, houseOf } from './house'
import { fetchMaster, fetchPart, statesOf, versionsOf } from './versions'

async function newestVersions(backend: HouseBackend, bookId: string) {
  const states = await statesOf(backend, bookId)
  return { book: await fetchMaster(backend, bookId, states), versions: versionsOf(states) }
}

async function inTempFolder<T>(book: WholeBook, work: (project: ProjectRecord) => Promise<T>): Promise<T> {
  const folder = await mkdtemp(join(tmpdir(), 'mrva-house-pack-'))
  try {
    await assembleBook(folder, book)
    return await work(await loadProject(folder))
  } finally {
    await rm(folder, { recursive: true, force: true }).catch(logFailure)
  }
}

const isLetter = (name: string) => /\.(md|txt)$/i.test(name) && isReviewLetterPage(pageNameOf(name))

/** The letters of the reviews that the house has opened never go to the author, and quote what it may have rejected. */
const withoutLetters = (book: WholeBook): WholeBook => ({
  ...book,
  files: book.files.filter(({ name }) => !isLetter(name)),
})

/** The book as its author gets it: staff's Notes bear the house's name. */
function forAuthor(book: WholeBook, signing: Signing): WholeBook {
  const files = withoutLetters(book).files.map((file) => {
    if (!/\.(md|txt)$/i.test(file.name)) return file
    const text = decodeText(file.data)
    const after = signNotesAsHouse(text, signing)
    return after === text ? file : { ...file, data: Buffer.from(after) }
  })
  return { ...book, files }
}

/** The newest versions as a pack without a watermark. Give `signing` when it is for the author. */
async function packMaster(backend: HouseBackend, id: string, block: Omit<HandoffHouse, 'basedOn'>, signing?: Signing) {
  const { book, versions } = await newestVersions(backend, block.bookId)
  const { handoff, entries } = await inTempFolder(signing ? forAuthor(book, signing) : book, (project) =>
    gatherPack(project, { version: Math.max(1, versions.text), given: true }),
  )
  return { pack: { handoff: { ...handoff, id, house: { ...block, basedOn: versions.text } }, entries }, versions }
}

/** The copies on my Bookshelf that this book's house made for me in this role. */
export async function copiesOnShelf({ host }: House, bookId: string, role: BookRole): Promise<string[]> {
  const { shelf } = await host.settings.get()
  const manifests = await mapBooks(shelf, (folder) => readHandoff(folder).catch(() => undefined))
  return shelf.filter((_, place) => {
    const from = manifests[place]?.house
    return from?.bookId === bookId && from.as === role
  })
}

/** Opens the copy with suggestions that the house has not had yet, or else makes one of the newest versions. */
export async function suggestCopy(house: House, bookId: string, role: BookRole): Promise<ProjectRecord> {
  const book = await bookOf(house.backend, bookId)
  if (role === 'author' || !book?.myRoles.includes(role)) refuse('You are not on this book as that.')
  for (const begun of await copiesOnShelf(house, bookId, role)) if (await isUnreturned(begun)) return house.open(begun)
  const houseName = houseSaid(book.houseName)
  const { pack } = await packMaster(house.backend, randomUUID(), { bookId, as: role, houseName })
  const parent = join(houseFolder(house, await houseOf(house, book)), 'Suggestions')
  return house.open(await makeReviewCopy(pack, parent, { house: true }))
}

function onlyNotes(review: Review): Review {
  const edits = review.edits.filter(({ comment, mark }) => comment || mark)
  return compact({ ...review, edits, pages: undefined, renamed: undefined, structure: undefined, notPlaceable: [] })
}

const sizeOf = ({ edits, notPlaceable, pages = [], renamed = [] }: Review) =>
  edits.length + notPlaceable.length + pages.length + renamed.length

/** Whether the house has this very review undecided: an earlier try did arrive, and only its answer was lost. */
async function waitsAlready(backend: HouseBackend, bookId: string, role: BookRole, review: Review): Promise<boolean> {
  const last = (await backend.suggestions(bookId)).find(({ fromRole, decision }) => fromRole === role && !decision)
  const sent = last && (await backend.suggestion(last.id))
  return !!sent && reviewDigest(cleanReview(sent.review)) === reviewDigest(cleanReview(review))
}

/** What the house allows now, not what it allowed when it sent the copy. */
export async function takesOnlyNotes(backend: HouseBackend, { bookId, as, authorMode }: HandoffHouse) {
  const book = as === 'author' ? await bookOf(backend, bookId) : undefined
  return !maySendChanges(as, toAuthorMode(book?.authorMode ?? authorMode))
}

export async function returnToHouse(
  backend: HouseBackend,
  project: ProjectRecord,
  draft: unknown,
): Promise<ReturnedToHouse> {
  const { folder, handoff } = project
  if (!handoff?.house) refuse('This is not a copy of a house book.')
  const { bookId, as: role, basedOn, sendId = null, houseName } = handoff.house
  // What is written while the review is on its way is not in it.
  const takenAt = Date.now()
  const whole = { ...cleanReview(draft), handoffId: handoff.id, bookVersion: handoff.version }
  const notesOnly = await takesOnlyNotes(backend, handoff.house)
  const review = notesOnly ? onlyNotes(whole) : whole
  const dropped = sizeOf(whole) - sizeOf(review)
  if (dropped > 0 && sizeOf(review) === 0 && !review.letter)
    refuse(`On this book ${houseSaid(houseName)} takes only Notes. Your changes to the words stay on your computer.`)
  const arrived = await waitsAlready(backend, bookId, role, review).catch(() => false)
  const { letter } = review
  if (!arrived) await backend.suggest({ bookId, fromRole: role, basedOn, sendId, review, letter, details: null })
  // The author's next version would replace what stayed behind, so her copy must still count as having work.
  if (role !== 'author' || dropped === 0) await markReturned(folder, handoff.version, takenAt).catch(logFailure)
  return { notesOnly, dropped }
}

export async function send({ backend }: House, bookId: string, how: SendHow, changes: unknown, note: string) {
  const book = await bookOf(backend, bookId)
  if (!book?.myRoles.includes('project_manager')) refuse('Only a project manager sends a house book to its author.')
  if (!book.authorEmail)
    refuse('This is the house’s own book: it has no author to send it to. Give it an author first.')
  const people = (await backend.people(bookId).catch(() => [])).filter(({ role }) => role === 'author')
  const authors = [...people.flatMap(({ name, email }) => [name, email]), book.authorEmail, book.author]
  const signing = { house: houseSaid(book.houseName), authors }
  // Signed first: the cleaner then drops the changes that only undo the signing of the last send.
  const review = how === 'suggestions' && changes ? cleanReview(signNotesAsHouseIn(changes, signing)) : null

  const sendId = randomUUID()
  const block = { bookId, as: 'author', sendId, authorMode: book.authorMode, houseName: signing.house } as const
  const { pack, versions } = await packMaster(backend, sendId, block, signing)
  await backend.upload(sendPath(bookId, sendId), await zipPack(pack), 'application/zip')
  await backend.sendToAuthor({ id: sendId, bookId, how, parts: versions, review, note }).catch(async (failure) => {
    // When only the answer was lost, a second try would send it twice.
    if (!(await backend.sends(bookId).catch(() => [])).some(({ id }) => id === sendId)) throw failure
  })
}

async function textsOfSend(backend: HouseBackend, { path }: HouseSend): Promise<Texts> {
  return new Map(Object.entries(pageTextsIn(await bookEntries(await backend.download(path)))))
}

/** What the author has returned of these sends, newest first. */
export async function authorReturns(backend: HouseBackend, bookId: string, sends: readonly HouseSend[]) {
  const returns = (await backend.suggestions(bookId)).filter(
    ({ fromRole, sendId, changes }) => fromRole === 'author' && changes > 0 && sends.some(({ id }) => id === sendId),
  )
  const reviews = await Promise.all(returns.map(({ id }) => backend.suggestion(id)))
  return reviews.flatMap((one) => (one ? cleanReview(one.review) : []))
}

export async function sendSources({ backend }: House, bookId: string): Promise<SendSources | null> {
  const sends = await backend.sends(bookId)
  const [last] = sends
  if (!last) return null
  const replacing = sends.findIndex(({ how }) => how === 'built_in')
  const returned = await authorReturns(backend, bookId, sends.slice(0, replacing + 1))
  const sent = await textsOfSend(backend, last)
  const { book } = await newestVersions(backend, bookId)
  return inTempFolder(withoutLetters(book), async (project) => {
    const current = new Map(Object.entries(pageTextsIn(await gatherPack(project, { given: true }))))
    const { was, now } = houseTexts(project, sent, current, returned)
    return {
      base: Object.fromEntries(was),
      current: Object.fromEntries(now),
      pages: [...project.chapters, ...project.notes],
      notes: project.notes.map(({ file }) => file),
      format: project.format,
    }
  })
}

/** The pages of the version from which a copy was made. */
async function textsBefore(backend: HouseBackend, { bookId, basedOn }: HouseSuggestion): Promise<Texts> {
  const version = (await backend.versions(bookId, 'text')).find((one) => one.version === basedOn)
  const { entries } = await fetchPart(
    backend,
    'text',
    version?.path ?? refuse('This version is no longer on the server.'),
  )
  const files = entries.map(({ name, data }) => [name.slice('text/'.length), data] as const)
  return new Map(files.flatMap(([name, data]) => (isPageEntry(name) ? [[name, decodeText(data)]] : [])))
}

/** `folder` is the book that was open when the request came. */
export async function openSuggestion({ backend, host }: House, folder: string | undefined, id: string) {
  const { s: suggestion, review } =
    (await backend.suggestion(id)) ?? refuse('This suggestion is no longer on the server.')
  const project = host.book.get()
  if (!project?.house || project.folder !== folder || project.house.bookId !== suggestion.bookId)
    refuse('Open this book from the House Library first (press Start Editing on its Text to work a suggestion in).')
  if (suggestion.changes > 0 && !project.house.held.text)
    refuse('Press Start Editing on the Text first: accepting a change changes the text.')
  const named = { ...cleanReview(review), editor: suggestion.fromName || houseSaid(project.house.houseName) }
  const fromHouse = { was: await textsBefore(backend, suggestion) }
  return offerStructure(host, await takeReview(host, project, named, { throughServer: true, bold: false, fromHouse }))
}
