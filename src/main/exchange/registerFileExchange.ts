// The exchange by file: the user carries versions, reviews and given books to the other side.

import { stat } from 'node:fs/promises'
import { dirname } from 'node:path'
import { assertBookFile } from '../../core/book/bookPaths'
import { bookId } from '../../core/book/settings/bookSettings'
import { handoffBase, makeReviewCopy, markReturned, readArrived } from '../../core/exchange/arrival'
import { packBook, zipPack } from '../../core/exchange/packBook'
import { originalGoing } from '../../core/exchange/packedOriginal'
import { bookEntries, type Pack } from '../../core/exchange/readPack'
import { listSentCopies, openSentCopy, recordSending } from '../../core/exchange/sendings'
import { changesSince, markChangedSeen } from '../../core/exchange/sentPages'
import { isFolder } from '../../core/files/folders'
import { readPlainFile } from '../../core/files/readPlainFile'
import { parseRecord } from '../../core/files/recordStore'
import { writeAtomic } from '../../core/files/writeAtomic'
import type { ProjectRecord } from '../../shared/book/project'
import { errorText, refuse } from '../../shared/errors'
import { HANDOFF_EXT, handoffFileName, reviewFileName, sentBookFileName } from '../../shared/exchange/pack'
import { notYoursToSend } from '../../shared/exchange/reviewCopy'
import { cleanReview, REVIEW_EXT, type Review } from '../../shared/reviews/review'
import { JOURNAL_PRIVATE } from '../../shared/shelf/journals'
import { ORIGINAL_STAYS, originalGoingLine } from '../../shared/translation/original'
import { asText } from '../../shared/values'
import { chooseFolder, confirmed, pickFile } from '../book/dialogs'
import { openProject } from '../book/openBook'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { loadOpening, offerStructure, takeReview } from '../reviews/registerReviews'
import { copyOfVersion, forThisEditor, tidyOlderCopies } from './editorCopies'
import { packForAuthor, receiveBook } from './givenBooks'
import { knownFolders } from './knownFolders'
import { askForFile, askWhereToSave, plainFileOk } from './plainFiles'
import { outgoingReview, serverVouches } from './returnReview'

/**
 * Exactly this size is still accepted, as the check asks for more than it. The same number caps
 * the read itself.
 */
const MAX_REVIEW_BYTES = 50 * 1024 ** 2
const VERSION_FILE = { kind: 'Book for editing', extension: HANDOFF_EXT }
const REVIEW_FILE = { kind: 'Editor’s review', extension: REVIEW_EXT }

/**
 * A project with a hand-off came from someone else, and its book is not this user's to send.
 * Callers can use the result directly, since refuse throws.
 */
function ownBook(project: ProjectRecord): ProjectRecord {
  return project.handoff ? refuse(notYoursToSend(project.handoff)) : project
}

/**
 * Asks only when the book is a translation whose original will not be packed; in other cases the
 * answer is true at once. The default button is number 1, counted from 0, which is Cancel, so
 * leaving the original out has to be chosen.
 */
async function withoutOriginalOk(host: Host, project: ProjectRecord): Promise<boolean> {
  const going = await originalGoing(project)
  if (!going.translation || going.goes) return true
  return confirmed(host, {
    kind: 'warning',
    message: ORIGINAL_STAYS,
    detail: originalGoingLine(going) ?? '',
    buttons: ['Save Without It', 'Cancel'],
    defaultButton: 1,
  })
}

/**
 * Refusals come first, then the questions, then the packing, which has to precede the save dialog
 * because its title and file name need the version number. Giving up at any of the questions
 * returns null.
 */
async function sendToEditor(host: Host): Promise<{ file: string; version: number } | null> {
  const current = host.book.pin()
  if (ownBook(current()).journalOnly) refuse(JOURNAL_PRIVATE)
  if (!(await plainFileOk(host, 'book')) || !(await withoutOriginalOk(host, current()))) return null
  // By this id the editor's copies know each other, and a book that is given back finds this one.
  await bookId(current().folder)
  const choice = (await host.settings.get()).watermark
  const pack = await packBook(current(), { watermark: { choice, dataFolder: host.env.dataFolder } })
  const { title, version, sentAt } = pack.handoff
  const name = handoffFileName(title, version, sentAt)
  const file = await askWhereToSave(host, { ...VERSION_FILE, title: `Send to Editor (version ${version})`, name })
  if (!file) return null
  const { folder } = current()
  // The file is written before the sending is recorded. If the write fails, recordSending is not
  // reached and the number is not used up: a failed version 1 is followed by version 1 again.
  await writeAtomic(file, pack.data)
  host.book.adoptIfCurrent(await recordSending(folder, pack))
  return { file, version }
}

/**
 * The caller puts its own words in front of a failure from here, which is why the refusal below
 * starts with "It is".
 */
async function readPackForReview(file: string): Promise<Pack> {
  const pack = await bookEntries(await readPlainFile(file))
  // Its author would go on writing in a copy that can be neither published nor sent.
  if (pack.handoff.given)
    refuse(
      `It is “${pack.handoff.title}”, given to its author by an editor. If that is you, use Editing > Open a Book from an Editor.`,
    )
  return pack
}

async function openBookFromAuthor(host: Host): Promise<ProjectRecord | null> {
  const known = knownFolders(host)
  const file = await askForFile(host, 'Open a Book from an Author', VERSION_FILE)
  if (!file) return null
  // Asked before the file is read, so that a folder gets this plain sentence and not the longer
  // message below with a read error at its end.
  if (await isFolder(file)) refuse('That is a folder. Choose the .kvbook file your author sent.')
  const pack = await readPackForReview(file).catch((failure) =>
    refuse(`This is not a book an author sent from Folvane (a .kvbook file): ${errorText(failure)}`),
  )
  // An editor may open the file again to go on with her work.
  const here = await copyOfVersion(known, pack.handoff.id)
  // A copy that is found is opened as it stands: no folder is asked for and no pages are laid over
  // her work.
  if (here) return openProject(host, here)
  const parent = await chooseFolder(host, 'Where should this author’s book be kept?', 'Keep It Here')
  if (!parent) return null
  // Called with the new copy's folder, to note it under the hand-off id that copyOfVersion looks
  // up above. A failure is logged and does not stop the book from opening.
  const remember = (folder: string) => known.remember('versions', pack.handoff.id, folder).catch(logFailure)
  return openProject(host, await makeReviewCopy(await forThisEditor({ host, known }, pack), parent, { remember }))
}

async function saveReview(host: Host, draft: unknown): Promise<string | null> {
  const current = host.book.pin()
  // What is written while the dialogs are up is not in the review.
  const takenAt = Date.now()
  if (!(await plainFileOk(host, 'review'))) return null
  const project = current()
  const { folder, handoff } = project
  // The review is built before the user is asked where to save it, since the file name needs its
  // title and version.
  const review = await outgoingReview(project, draft)
  const name = reviewFileName(review.title, review.bookVersion, Date.now())
  const file = await askWhereToSave(host, { ...REVIEW_FILE, title: 'Return to Author', name })
  if (!file) return null
  await writeAtomic(file, JSON.stringify(review, null, 2))
  // Marks the copy with the time noted at the start, not the present one. If the review was taken
  // at 1000, a page written at 1500 and the file saved at 2000, that page still counts as
  // unreturned. The review is already on disk by now, so failures of this step and the next are
  // only logged.
  if (handoff) await markReturned(folder, handoff.version, takenAt).catch(logFailure)
  await tidyOlderCopies({ host, known: knownFolders(host) }, project).catch(logFailure)
  return file
}

async function readReviewFile(file: string): Promise<Review> {
  // A file that cannot be measured counts as 0 bytes and passes the size check. The read below
  // then fails too and yields undefined, so it is left to cleanReview to judge, and the user is
  // spared a raw file error.
  const size = (await stat(file).catch(() => undefined))?.size ?? 0
  if (size > MAX_REVIEW_BYTES) refuse('This file is too large to be a review.')
  return cleanReview(parseRecord(await readPlainFile(file, MAX_REVIEW_BYTES).catch(() => undefined)))
}

export function registerFileExchange(host: Host): void {
  const { book, handle } = host

  handle('sendToEditor', () => sendToEditor(host))
  handle('sentCopies', () => listSentCopies(book.folder()))
  handle('openSentCopy', async (file) => {
    const { folder } = ownBook(book.current())
    // The kept version is unpacked beside the book, in the parent of its folder, and opened from
    // there. A copy received from someone else is refused before that.
    return openProject(host, await openSentCopy(folder, asText(file), dirname(folder)))
  })
  handle('changedSinceSent', async () => (await changesSince(book.current())) ?? null)
  handle('changedSeen', (file) => {
    // The file name comes from the caller, so it is checked against the open book before anything
    // is recorded under it.
    assertBookFile(book.current(), file)
    return markChangedSeen(book.folder(), file)
  })

  handle('openBookFromAuthor', () => openBookFromAuthor(host))
  handle('handoffBase', () => handoffBase(book.folder()))
  handle('handoffArrived', async () => (await readArrived(book.folder())) ?? null)
  handle('saveReview', (review) => saveReview(host, review))

  handle('openReview', async () => {
    const current = book.pin()
    const file = await askForFile(host, 'Open an Editor’s Review', REVIEW_FILE)
    if (!file) return null
    const review = await readReviewFile(file)
    const { reviewOfAnotherBook } = await loadOpening()
    // Gives the title of the other book when the review does not belong to this one. It has to be
    // settled before takeReview, so that a foreign review leaves no trace in the open book.
    const other = await reviewOfAnotherBook(current(), review)
    const { meta, title } = current()
    if (other)
      refuse(
        `This review is of “${other}”, not of “${meta.title || title}”. Open that book, then open the review again.`,
      )
    // Passed as a function, so the server is asked only if takeReview calls it, and about the id
    // it names.
    const vouch = (id: string) => serverVouches(host, id)
    return offerStructure(host, await takeReview(host, current(), review, { pickedByHand: true, vouch }))
  })

  handle('sendToAuthorFile', async () => {
    // The pack is made before any dialog opens, so an account that may not give books is refused
    // at once. noteGiven is held back until the file is written, and a cancelled save notes
    // nothing.
    const { pack, noteGiven } = await packForAuthor(host, book.current())
    const data = await zipPack(pack)
    if (!(await plainFileOk(host, 'book'))) return null
    const name = sentBookFileName(pack.handoff.title, pack.handoff.sentAt)
    const file = await askWhereToSave(host, {
      ...VERSION_FILE,
      kind: 'Book for an author',
      title: 'Send to Author',
      name,
    })
    if (!file) return null
    await writeAtomic(file, data)
    await noteGiven()
    return { file }
  })

  /** The hand-off id of the pack that the author was last asked about. Replace All picks a file anew, perhaps another. */
  let askedAbout: string | undefined

  handle('openBookFromEditor', async (replace) => {
    const file = await pickFile(host, 'Open a Book from an Editor', HANDOFF_EXT)
    if (!file) return null
    const pack = await bookEntries(await readPlainFile(file))
    const { id } = pack.handoff
    // Both conditions are needed. If the author was asked about one pack and then picks another,
    // replace is false, and she is asked about the new one first.
    const answer = await receiveBook(host, pack, { replace: replace === true && id === askedAbout })
    // Only an answer with have leaves a question open. Any other answer clears the id, so one
    // question allows one replacement.
    askedAbout = 'have' in answer ? id : undefined
    return answer
  })
}
