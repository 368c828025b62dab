// The channels of the exchange through the server. Every argument is checked before the server is asked.

import { knownBookId } from '../../core/book/settings/bookSettings'
import { cleanEmail, MAX_EMAIL } from '../../shared/account/profile'
import { type ProjectRecord, titleOf } from '../../shared/book/project'
import type { ReturnedToHouse } from '../../shared/channels/house'
import { refuse } from '../../shared/errors'
import { asId, isUuid } from '../../shared/ids'
import { makeQueues } from '../../shared/queue'
import { asList, asRecord, asText } from '../../shared/values'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import {
  authorChanges,
  authorChangesSeen,
  chooseEditingFolder,
  copiesByBook,
  copiesOf,
  editingFolder,
  openVersion,
  ownDashboard,
  removeCopies,
} from './editorCopies'
import { checkAddress, checkId, checkStage, type Exchange, inExchange, NOT_KNOWN } from './exchange'
import { ownCopiesOnShelf } from './givenBooks'
import { canReturn, openReview, openReviewBook, returnReview, returnsTo } from './returnReview'
import { makeSender } from './sender'
import { openSentBook, sendCheck, sendToAuthor } from './sendToAuthor'
import { bookPublisher, registered, send, sharedBookId } from './sendVersion'

/**
 * Cap on the ids that one exchangeOnShelf call passes on. It is applied after the isUuid filter,
 * so malformed entries use up no places: of 600 valid ids the first 500 are looked up, and the
 * rest are dropped without an error.
 */
const MAX_ASKED_BOOKS = 500

/** The review of a house's book goes to the house, not to an author. */
export type ReturnToHouse = (project: ProjectRecord, draft: unknown) => Promise<ReturnedToHouse>

const quotedTitle = (project: ProjectRecord) => `“${titleOf(project)}”`

type Run = <T>(work: (exchange: Exchange) => T | Promise<T>) => Promise<T>

export function registerExchange(host: Host, returnToHouse: ReturnToHouse): void {
  const { book, handle } = host
  const run: Run = (work) => inExchange(host, work)
  const { send: runSending, tellBrokenOff } = makeSender(host)
  // Not awaited: it asks for the account, which waits for its followers.
  host.account.onStatus(async () => void tellBrokenOff().catch(logFailure))
  // A dialog can be closed while it waits, and the same thing asked again. Side by side, two sends would take one
  // version number, and two openings would make two folders.
  const inTurn = makeQueues()

  handle('exchangeDashboard', () => run(ownDashboard))
  registerPeople(host, run)
  // The stage is checked before the exchange is entered; the id is checked inside the callback,
  // still ahead of the setStage call.
  handle('exchangeSetStage', (id, wanted) => {
    const stage = checkStage(wanted)
    return run(({ backend }) => backend.setStage(checkId(id), stage))
  })

  // The project is read before the send is queued, so a send that waits its turn keeps the book it
  // was asked for, even if another is opened meanwhile. The queue's key is the book's folder.
  handle('exchangeSend', (note, publishers) => {
    const project = book.current()
    return runSending(quotedTitle(project), (exchange) =>
      inTurn(project.folder, () => send(exchange, project, note, publishers)),
    )
  })
  handle('exchangePublisher', () => run((exchange) => bookPublisher(exchange, book.current())))

  handle('editingFolder', () => editingFolder(host))
  handle('chooseEditingFolder', () => run(chooseEditingFolder))
  // The queue's key is the checked book id, the same as in exchangeOpenSentBook, so the two kinds
  // of opening also wait for each other when they name one book. Only a literal true counts as
  // anyway.
  handle('exchangeOpenVersion', (id, anyway) =>
    run((exchange) => inTurn(checkId(id), () => openVersion(exchange, id, anyway === true))),
  )
  handle('authorChanges', () => run((exchange) => authorChanges(exchange, book.current())))
  // Goes without run, because authorChangesSeen is given just the project and the files. Another
  // book can be opened during the await, hence adoptIfCurrent for the result.
  handle('authorChangesSeen', async (files) => book.adoptIfCurrent(await authorChangesSeen(book.current(), files)))
  handle('exchangeCopiesHere', () => run(copiesByBook))
  handle('exchangeCopiesOf', (id) => run((exchange) => copiesOf(exchange, checkId(id))))
  handle('exchangeCopiesRemove', (id, alsoUnreturned) =>
    run((exchange) => removeCopies(exchange, checkId(id), alsoUnreturned === true)),
  )

  handle('exchangeCanReturn', () => run(({ backend }) => canReturn(backend, book.current())))
  // A failure becomes null here, so the caller cannot tell it from having no answer.
  // exchangeCanReturn, just above, lets its failures through.
  handle('exchangeReturnTo', () => run(({ backend }) => returnsTo(backend, book.current())).catch(() => null))
  handle('exchangeReturn', async (review) => {
    const project = book.current()
    // The house's answer is handed to the caller, while a review that goes to an author resolves
    // to undefined. This branch does not pass through runSending.
    if (project.handoff?.house) return returnToHouse(project, review)
    await runSending(`Your review of ${quotedTitle(project)}`, (exchange) => returnReview(exchange, project, review))
    return undefined
  })
  handle('exchangeReviewBook', (id, title) => run((exchange) => openReviewBook(exchange, checkId(id), title)))
  handle('exchangeOpenReview', (id) => run((exchange) => openReview(exchange, checkId(id))))

  handle('exchangeLookup', (address) => run(({ backend }) => backend.lookup(checkAddress(address))))
  handle('exchangeSendCheck', (to) => run(({ backend }) => sendCheck(backend, book.current(), checkAddress(to))))
  handle('exchangeSendToAuthor', (to, note, mode) => {
    const project = book.current()
    // The address is checked inside the callback, so a bad one fails the sending before
    // sendToAuthor is called. A mode other than 'copy' means no copy.
    return runSending(quotedTitle(project), (exchange) =>
      sendToAuthor(exchange, project, { to: checkAddress(to), note, copy: mode === 'copy' }),
    )
  })
  handle('exchangeOpenSentBook', (id, replace) =>
    run((exchange) => inTurn(checkId(id), () => openSentBook(exchange, id, replace === true))),
  )
  handle('exchangeOnShelf', (ids) =>
    run(() => ownCopiesOnShelf(host, asList(ids).filter(isUuid).slice(0, MAX_ASKED_BOOKS))),
  )
}

/**
 * Questions and changes fail differently here: the two that list people fall back to an empty
 * list, while inviting, answering, confirming and removing let the failure reach the caller.
 */
function registerPeople({ book, handle }: Host, run: Run): void {
  const openBookId = () => knownBookId(book.folder())

  handle('exchangePeopleOf', (id) => (asId(id) ? run(({ backend }) => backend.people(id)).catch(() => []) : []))
  handle('exchangePeople', () => {
    const project = book.current()
    return run(async ({ backend }) => {
      const id = await sharedBookId(project)
      return id ? backend.people(id) : []
    }).catch(() => [])
  })

  handle('exchangeInvite', (address) => {
    const email = checkAddress(address)
    return run(async (exchange) => exchange.backend.invite(await registered(exchange, book.current()), email))
  })
  handle('exchangeAnswerInvite', (id, yes) => run(({ backend }) => backend.answerInvite(checkId(id), yes === true)))

  handle('exchangeConfirmReviewer', (given, userId) =>
    run(async ({ backend }) => {
      // Text that asText would alter is refused, not passed on altered, since a changed id could
      // name another account.
      if (!userId || asText(userId, MAX_EMAIL) !== userId) refuse(NOT_KNOWN)
      // The word 'current' stands for the open book, which may have no id yet; refuse throws, so
      // checkId is not reached in that case.
      const id = given === 'current' ? ((await openBookId()) ?? refuse('This book is not on the server yet.')) : given
      await backend.confirmReviewer(checkId(id), userId)
    }),
  )

  handle('exchangeRemoveEditor', (person, given) =>
    run(async ({ backend }) => {
      const { id, email } = asRecord(person)
      if (typeof email !== 'string') refuse(NOT_KNOWN)
      const userId = asText(id, MAX_EMAIL)
      const bookId = checkId(given ?? (await openBookId()))
      // Without a usable id the person counts as pending, and the email is then what identifies
      // them.
      await backend.removeEditor(bookId, { id: userId, email: cleanEmail(email), pending: !userId })
    }),
  )
}
