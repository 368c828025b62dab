// The house's channels. Every argument is checked before the server is asked.

import { isDeepStrictEqual } from 'node:util'
import { loadProject } from '../../core/book/loadProject'
import { makeFolders } from '../../core/files/folders'
import { namesIn } from '../../core/files/freeName'
import { isEmail, MAX_EMAIL, normalAddress } from '../../shared/account/profile'
import { BOOK_FILE } from '../../shared/book/folders'
import { allPages, type ProjectRecord } from '../../shared/book/project'
import { DAY_MS } from '../../shared/days'
import { refuse } from '../../shared/errors'
import { detailsNotDoneSaid, detailsReady } from '../../shared/house/detailsGaps'
import {
  aiAnswerOf,
  answerOf,
  cleanPlan,
  decisionOf,
  HOUSE_PARTS,
  isBookRole,
  isPartStatus,
  MESSAGE_MAX,
  STAFF_ROLES,
  toAuthorMode,
  toSendHow,
} from '../../shared/house/vocabulary'
import { asId } from '../../shared/ids'
import { asFlag, asText, cleanText, cutPlainText, isNumber, oneOf } from '../../shared/values'
import type { ConnectorState } from '../ai/connectorState'
import type { HouseAiAllowed } from '../ai/openInboxFile'
import { show } from '../book/showFiles'
import type { HandedBackTold } from '../book/windowTitle'
import { checkStage } from '../exchange/exchange'
import type { ReturnToHouse } from '../exchange/registerExchange'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { shelfBook } from '../shelf/shelfBook'
import type { HouseBackend } from './backend'
import { type House, houseFolder, type InHouse, makeInHouse, myHouse } from './house'
import { houseAccess, makeAiPermissions, myRecords, waitingBooks } from './myWork'

/**
 * houseEnded looks back this far when the caller names no numeric time.
 */
const WEEK_MS = 7 * DAY_MS

/**
 * These six modules are loaded by dynamic import, so nothing here pulls them in until a handler
 * first needs one. The module system keeps what it loaded, and later calls get the same module.
 */
const authorCopy = () => import('./authorCopy')
const copies = () => import('./copies')
const checkouts = () => import('./checkouts')
const handBack = () => import('./handBack')
const importing = () => import('./importing')
const sends = () => import('./sends')

/**
 * The label onItsWay gets for check-ins, saved versions, returns and imports. Only houseSend uses
 * another one.
 */
const YOUR_WORK = 'Your work'

/**
 * These checkers either return an accepted value or end the call, since refuse does not return.
 * Written as arguments of a backend method, they run before that method does, so a bad value stops
 * the request.
 */
const uuid = (id: unknown) => asId(id) ?? refuse('Unknown book.')
const part = (value: unknown) => oneOf(HOUSE_PARTS, value) ?? refuse('Unknown part.')
const staffRole = (value: unknown) => oneOf(STAFF_ROLES, value) ?? refuse('Unknown role.')
/**
 * Text that is too long is cut, not refused. Notes get the default 2000; authorAddress passes
 * MAX_EMAIL instead.
 */
const line = (value: unknown, most = 2000) => cutPlainText(asText(value), most)

/**
 * The text is cut and normalised before it is tested, so the form returned is the form that
 * passed. With orNone an empty result comes back as it is, which is how houseImport takes a book
 * without an author. Text that is neither empty nor an address is refused either way.
 */
function authorAddress(value: unknown, { orNone = false } = {}): string {
  const address = normalAddress(line(value, MAX_EMAIL))
  if (isEmail(address) || (orNone && !address)) return address
  return refuse('Give the author’s email address: the book waits for them there.')
}

/**
 * Functions that other areas of the main process call directly instead of through a channel. They
 * are made here because they need the same `run` as the channels.
 */
interface ForOtherAreas {
  /** The AI inbox asks this before it takes a file into a house copy. */
  houseAiAllowed: HouseAiAllowed
  /**
   * The same function answers houseReturn, which passes it the open book. Other callers choose the
   * project themselves.
   */
  returnToHouse: ReturnToHouse
}

/**
 * Makes one `run` and shares it with the four groups of channels below, so they all reach the
 * house the same way.
 */
export function registerHouse(
  host: Host,
  { setConnectorHouseAi }: ConnectorState,
  tellHandedBack: HandedBackTold,
): ForOtherAreas {
  const run = makeInHouse(host)
  host.handle('houseAccess', async () => {
    const access = await run(houseAccess)
    // Told after each successful answer and before the window gets it. When `run` fails, nothing
    // is told.
    tellHandedBack(access.closed)
    return access
  })
  registerManaging(host, run)
  registerEditing(host, run)
  const returnToHouse = registerSends(host, run)
  return { houseAiAllowed: registerMyWork(host, run, setConnectorHouseAi), returnToHouse }
}

/**
 * Channels for managing the house's books and people. Nothing here takes the copies lock, unlike
 * the channels in registerEditing.
 */
function registerManaging({ handle, account }: Host, run: InHouse): void {
  // For handlers that need only the server. Those that also need the house itself, such as
  // houseTeam, call `run`.
  const ask = <T>(work: (backend: HouseBackend) => Promise<T>) => run(({ backend }) => work(backend))
  // On the development server, people are their addresses.
  const person = (id: unknown) =>
    asId(id) ?? (account.fakeAccount() && isEmail(asText(id)) ? asText(id) : refuse('Unknown person.'))

  handle('houseBooks', () =>
    ask(async (backend) => {
      // Both lists are asked for at once, and if either fails the whole answer fails.
      const [books, waiting] = await Promise.all([backend.books(), backend.waiting()])
      return { books, waiting }
    }),
  )
  handle('houseBook', (book) =>
    ask(async (backend) => {
      // Checked once, before any of the four requests starts.
      const id = uuid(book)
      // Only the suggestions may fail quietly: they become an empty list and the book is still
      // shown. A failure of the state, the people or the sends rejects the whole answer.
      const [state, people, sends, suggestions] = await Promise.all([
        backend.state(id),
        backend.people(id),
        backend.sends(id),
        backend.suggestions(id).catch(() => []),
      ])
      return { state, people, sends, suggestions }
    }),
  )
  handle('houseVersions', (book, which) => ask((backend) => backend.versions(uuid(book), part(which))))
  handle('houseManageLog', (book) => ask((backend) => backend.manageLog(uuid(book))))
  // An empty house id becomes undefined, so the backend sees one form of "no particular house".
  handle('houseTeam', (id) => run(async (house) => house.backend.team((await myHouse(house, id))?.id || undefined)))
  handle('houseAnswerInvite', (id, yes) =>
    run(async ({ backend, myHouses }) => {
      // Anything but a literal true counts as declining, so a missing or odd value cannot accept
      // an invitation.
      const roles = await backend.answerInvitation(
        asId(id) ?? refuse('There is no invitation to answer.'),
        yes === true,
      )
      // The invitation has been answered by now, so a failure here is dropped: reporting it would
      // make the answer itself look failed.
      await myHouses(true).catch(() => {})
      return roles
    }),
  )

  handle('houseAssign', (book, who, as, direct) => {
    // Checked outside `ask`, so an unknown role is refused before `run` starts. `direct` has to be
    // literally true to count.
    const role = staffRole(as)
    return ask((backend) => backend.assign(uuid(book), person(who), role, direct === true))
  })
  handle('houseUnassign', (book, who, role) => ask((backend) => backend.unassign(uuid(book), person(who), role)))
  handle('houseAssignPart', (book, who, role, which, direct) =>
    ask((backend) => backend.assignPart(uuid(book), person(who), staffRole(role), part(which), direct === true)),
  )
  handle('houseUnassignPart', (book, who, role, which) =>
    ask((backend) => backend.unassignPart(uuid(book), person(who), staffRole(role), part(which))),
  )
  handle('houseTakeBack', (book, which) => ask((backend) => backend.takeBack(uuid(book), part(which))))

  handle('houseSetAuthor', (book, email, mode) => {
    // Called without orNone, so an empty address is refused here, although houseImport accepts
    // one.
    const address = authorAddress(email)
    return ask((backend) => backend.setAuthor(uuid(book), address, toAuthorMode(mode)))
  })
  handle('houseSetAuthorMode', (book, mode) => ask((backend) => backend.setAuthorMode(uuid(book), toAuthorMode(mode))))
  handle('houseSetStage', (book, wanted) => {
    const stage = checkStage(wanted)
    return ask((backend) => backend.setStage(uuid(book), stage))
  })
  handle('houseArchive', (book, wanted) => {
    // `??` matters here: false is a proper answer meaning restore, and `||` would refuse it.
    const putAway = asFlag(wanted) ?? refuse('Say whether to archive it or restore it.')
    return ask((backend) => backend.archive(uuid(book), putAway))
  })

  handle('houseLockPart', (book, which, wanted) => {
    // False means unlock and must get through, hence `??` again.
    const locked = asFlag(wanted) ?? refuse('Say whether to lock it or unlock it.')
    return ask((backend) => backend.lockPart(uuid(book), part(which), locked))
  })
  handle('housePlanPart', (book, which, plan) =>
    ask((backend) => backend.planPart(uuid(book), part(which), cleanPlan(plan))),
  )
  handle('houseDetailsGaps', (book) => run(async (house) => (await checkouts()).savedDetailsGaps(house, uuid(book))))
  // Marking the details as done is the one change that can be held back by their content. Any
  // other part or status goes to the server once the arguments pass.
  handle('housePartStatus', (book, which, status) =>
    run(async (house) => {
      if (!isPartStatus(status)) refuse('Unknown status.')
      const id = uuid(book)
      const of = part(which)
      // The saved details are looked at only for the pair 'details' and 'done'. For any other pair
      // the list stays empty and checkouts is not loaded.
      const gaps = of === 'details' && status === 'done' ? await (await checkouts()).savedDetailsGaps(house, id) : []
      if (!detailsReady(gaps)) refuse(detailsNotDoneSaid(gaps))
      await house.backend.partStatus(id, of, status)
    }),
  )
}

/**
 * Channels that work on the copies on this computer. Most go through `locked`; those that send
 * work to the server go through `checkingIn`, which adds the notice that something is on its way.
 * Both end in the same lock.
 */
function registerEditing(host: Host, run: InHouse): void {
  const { book, handle, onItsWay } = host

  /** A failure carries no record, but may have come after a part was checked in or the copy was set aside. */
  async function catchUp(before: ProjectRecord | undefined): Promise<void> {
    // Empty when no book is open or the open one is not a house copy, and then there is nothing to
    // catch up with.
    const folder = book.get()?.house && book.folder()
    if (!folder) return
    // Read from the folder again, because work that failed part-way returned no record to adopt.
    const project = book.adoptIfCurrent(await loadProject(folder))
    // Compared by content, since a freshly loaded record is a new object even when nothing in it
    // changed. Only a difference in the house part is announced, and then the book file and the
    // file of each page are named as changed.
    if (!isDeepStrictEqual(project.house, before?.house))
      host.window.send('onBookChanged', { files: [BOOK_FILE, ...allPages(project).map(({ file }) => file)] })
  }

  // Runs the work inside `run` and then inside lockCopies. The functions passed in are async, so
  // even a refused id arrives as a rejection and reaches the catch below; a plain function that
  // threw would skip it.
  const locked = <T>(work: (house: House) => Promise<T>) =>
    run((house) =>
      host.lockCopies(() => {
        // Taken inside the lock, so it is the record as it stood when this work's turn came, not
        // when the request arrived.
        const before = book.get()
        return work(house).catch(async (failure) => {
          // A failure while catching up is only logged, so that the caller gets the first failure,
          // which is the one that explains what happened.
          await catchUp(before).catch(logFailure)
          throw failure
        })
      }),
    )

  // onItsWay is given the promise of work that has already been started, including any wait for
  // the lock.
  const checkingIn = <T>(work: (house: House) => Promise<T>) => onItsWay(YOUR_WORK, locked(work))

  handle('houseOpen', (id) => locked(async (house) => (await copies()).reopen(house, uuid(id))))
  handle('houseCheckOut', (id, which) =>
    locked(async (house) => (await checkouts()).checkOut(house, uuid(id), part(which))),
  )
  // A caller that passes no list asks for all the parts of the house.
  handle('houseOpenBook', (id, wanted) =>
    locked(async (house) =>
      (await checkouts()).openBook(house, uuid(id), Array.isArray(wanted) ? wanted : HOUSE_PARTS),
    ),
  )
  handle('houseCheckIn', (which, note) => {
    // Pinned as soon as the request arrives, while the book it is about is the open one.
    // `current()` is read only once the lock is held, after waits in which the open book may have
    // changed.
    const current = book.pin()
    return checkingIn(async (house) => (await checkouts()).checkIn(house, current(), part(which), line(note)))
  })
  handle('houseLetGo', (which) => {
    // Pinned before the wait, as in houseCheckIn. letGo takes a list of parts, and this channel
    // gives it one.
    const current = book.pin()
    return locked(async (house) => (await checkouts()).letGo(house, current(), [part(which)]))
  })
  handle('houseSaveVersion', (id, note) =>
    checkingIn(async (house) => (await checkouts()).saveVersion(house, uuid(id), line(note))),
  )
  handle('houseReturnBook', (id, withChanges, note, ready) => {
    // Settled before any waiting. Both flags have to be literally true, so a missing value means
    // no changes and not ready.
    const how = { withChanges: withChanges === true, note: line(note), ready: ready === true }
    return checkingIn(async (house) => (await checkouts()).returnBook(house, uuid(id), how))
  })

  handle('houseImport', (email, mode, houseId, folder) => {
    // An empty address is allowed: it stands for a book without an outside author.
    const authorEmail = authorAddress(email, { orNone: true })
    return checkingIn(async (house) => {
      // The house is settled before the book is read, so someone who is not on the team is refused
      // without loading anything.
      const into = (await myHouse(house, houseId)) ?? refuse('You are not on that publishing house’s team.')
      // A folder that is not the open book's is read from the shelf. With no folder, or the open
      // book's own, the open record is used. For example, with A open, passing B reads B, while
      // passing A or nothing takes the record in hand.
      const project = folder && folder !== book.get()?.folder ? await shelfBook(host.settings, folder) : book.current()
      return (await importing()).importIntoHouse(house, project, { into, authorEmail, mode: toAuthorMode(mode) })
    })
  })
  handle('houseTakeHandBack', (id) => locked(async (house) => (await handBack()).takeHandBack(house, uuid(id))))

  handle('houseSetAside', (id) =>
    run(async ({ places }) => {
      const note = (await places.read()).setAside[uuid(id)]
      if (note) await places.forget('setAside', [id])
      return note ?? null
    }),
  )
  handle('houseShowCopies', (id) =>
    run(async (house) => {
      const folder = houseFolder(house, await myHouse(house, id))
      // Made first, so that a house with no copies yet still has a folder to show.
      await makeFolders(folder)
      await show(host, 'openPath', folder)
      // Names beginning with a dot do not count, so a folder holding only `.DS_Store` is reported
      // as empty, as is one with no names at all.
      return { empty: (await namesIn(folder)).every((name) => name.startsWith('.')) }
    }),
  )
}

/**
 * Channels for books and suggestions travelling between the house and its authors. It returns
 * returnToHouse so that registerHouse can pass it on.
 */
function registerSends({ book, handle, lockCopies, onItsWay }: Host, run: InHouse): ReturnToHouse {
  const returnToHouse = (project: ProjectRecord, review: unknown) =>
    onItsWay(
      YOUR_WORK,
      run(async ({ backend }) => (await sends()).returnToHouse(backend, project, review)),
    )

  // The role is checked against isBookRole, not the STAFF_ROLES that the assigning channels use.
  handle('houseSuggestCopy', (id, role) =>
    run(async (house) =>
      (await sends()).suggestCopy(house, uuid(id), isBookRole(role) ? role : refuse('Unknown role.')),
    ),
  )
  handle('houseTakesOnlyNotes', () => {
    // An open book with no handoff from a house gives a plain false, and the server is not asked.
    const from = book.current().handoff?.house
    return !!from && run(async ({ backend }) => (await sends()).takesOnlyNotes(backend, from))
  })
  // The open book is read at once, before `run` can wait, so switching books afterwards does not
  // change what is returned.
  handle('houseReturn', (review) => returnToHouse(book.current(), review))
  handle('houseSendSources', (id) => run(async (house) => (await sends()).sendSources(house, uuid(id))))
  handle('houseSend', (id, how, changes, note) =>
    onItsWay(
      'The book',
      run(async (house) => (await sends()).send(house, uuid(id), toSendHow(how), changes, line(note))),
    ),
  )
  // Side by side, two openings would make two copies.
  handle('houseOpenSend', (send, id) =>
    run((house) => lockCopies(async () => (await authorCopy()).openSend(house, uuid(send), uuid(id)))),
  )
  handle('houseSendReplacesWork', (send, id) =>
    run(async (house) => (await authorCopy()).sendReplacesWork(house, uuid(send), uuid(id))),
  )
  handle('houseOpenSuggestion', (id) => {
    // Read before `run`, so it belongs to the book open when the request came. It is undefined
    // when none is open.
    const folder = book.get()?.folder
    return run(async (house) => (await sends()).openSuggestion(house, folder, uuid(id)))
  })
  handle('houseDecide', (id, what) => run(({ backend }) => backend.decide(uuid(id), decisionOf(what))))
  return returnToHouse
}

/**
 * Channels for one person's own tasks, requests and AI permission. The function it returns becomes
 * houseAiAllowed for the other areas.
 */
function registerMyWork({ handle }: Host, run: InHouse, tellConnector: ConnectorState['setConnectorHouseAi']) {
  // An empty id is passed on as it is, meaning no particular book. Any other text has to be a
  // proper id.
  handle('houseRecords', (id) => run((house) => myRecords(house, asText(id) && uuid(id))))
  handle('houseWaitingForMe', () => run(waitingBooks))
  handle('houseEnded', (since) =>
    run(({ backend }) => backend.endedSince(isNumber(since) ? since : Date.now() - WEEK_MS)),
  )
  handle('houseRequestAccess', (id, which) => run(({ backend }) => backend.requestAccess(uuid(id), part(which))))
  handle('houseAnswerRequest', (id, given, words) => {
    const answer = answerOf(given) ?? refuse('Unknown answer.')
    // Cleaned before the test below, so words that come to nothing when cleaned count as no
    // message.
    const message = cleanText(words, MESSAGE_MAX)
    if (answer === 'message' && !message) refuse('Write the message first.')
    // For answers other than 'message' the words are optional, and empty ones are sent as
    // undefined.
    return run(({ backend }) => backend.answerRequest(uuid(id), answer, message || undefined))
  })

  const { houseAiOf, houseAiAllowed } = makeAiPermissions(tellConnector)
  /** Returns the book's permission after the change. */
  const changeAi = (book: unknown, change: (backend: HouseBackend, bookId: string) => Promise<void>) =>
    run((house) => change(house.backend, uuid(book)).then(() => houseAiOf(house, uuid(book))))

  handle('houseAiOf', (id) => run((house) => houseAiOf(house, uuid(id))))
  handle('houseAiRequest', (id) => changeAi(id, (backend, book) => backend.aiRequest(book)))
  handle('houseAiAuthorOk', (id, ok) => changeAi(id, (backend, book) => backend.aiAuthorOk(book, ok === true)))
  // Two ids come in: `request` names what is being answered, and `id` names the book whose
  // permission is read back afterwards.
  handle('houseAiAnswer', (request, given, id) => {
    const answer = aiAnswerOf(given) ?? refuse('Unknown answer.')
    return changeAi(id, (backend) => backend.aiAnswer(uuid(request), answer))
  })
  // Worked out through `run` at each call, so nothing here holds on to an earlier permission.
  return (bookId: string) => run((house) => houseAiAllowed(house, bookId))
}
