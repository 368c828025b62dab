// The house's channels. Every argument is checked before the server is asked.

import { mkdir } from 'node:fs/promises'
import { isDeepStrictEqual } from 'node:util'
import { loadProject } from '../../core/book/loadProject'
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
import { asFlag, asText, cutPlainText, isNumber, oneOf } from '../../shared/values'
import type { ConnectorState } from '../ai/connectorState'
import type { HouseAiAllowed } from '../ai/openInboxFile'
import { show } from '../book/showFiles'
import { checkStage } from '../exchange/exchange'
import type { ReturnToHouse } from '../exchange/registerExchange'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { shelfBook } from '../shelf/shelfBook'
import type { HouseBackend } from './backend'
import { type House, houseFolder, type InHouse, makeInHouse, myHouse } from './house'
import { houseAccess, makeAiPermissions, myRecords, waitingBooks } from './myWork'

const WEEK_MS = 7 * DAY_MS

const copies = () => import('./copies')
const checkouts = () => import('./checkouts')
const handBack = () => import('./handBack')
const importing = () => import('./importing')
const sends = () => import('./sends')

const uuid = (id: unknown) => asId(id) ?? refuse('Unknown book.')
const part = (value: unknown) => oneOf(HOUSE_PARTS, value) ?? refuse('Unknown part.')
const staffRole = (value: unknown) => oneOf(STAFF_ROLES, value) ?? refuse('Unknown role.')
const line = (value: unknown, most = 2000) => cutPlainText(asText(value), most)

function authorAddress(value: unknown, { orNone = false } = {}): string {
  const address = normalAddress(line(value, MAX_EMAIL))
  if (isEmail(address) || (orNone && !address)) return address
  return refuse('Give the author’s email address: the book waits for them there.')
}

interface ForOtherAreas {
  /** The AI inbox asks this before it takes a file into a house copy. */
  houseAiAllowed: HouseAiAllowed
  returnToHouse: ReturnToHouse
}

export function registerHouse(host: Host, { setConnectorHouseAi }: ConnectorState): ForOtherAreas {
  const run = makeInHouse(host)
  registerManaging(host, run)
  registerEditing(host, run)
  const returnToHouse = registerSends(host, run)
  return { houseAiAllowed: registerMyWork(host, run, setConnectorHouseAi), returnToHouse }
}

function registerManaging({ handle, account }: Host, run: InHouse): void {
  const ask = <T>(work: (backend: HouseBackend) => Promise<T>) => run(({ backend }) => work(backend))
  // On the development server, people are their addresses.
  const person = (id: unknown) =>
    asId(id) ?? (account.fakeAccount() && isEmail(asText(id)) ? asText(id) : refuse('Unknown person.'))

  handle('house-books', () =>
    ask(async (backend) => {
      const [books, waiting] = await Promise.all([backend.books(), backend.waiting()])
      return { books, waiting }
    }),
  )
  handle('house-book', (book) =>
    ask(async (backend) => {
      const id = uuid(book)
      const [state, people, sends, suggestions] = await Promise.all([
        backend.state(id),
        backend.people(id),
        backend.sends(id),
        backend.suggestions(id).catch(() => []),
      ])
      return { state, people, sends, suggestions }
    }),
  )
  handle('house-versions', (book, which) => ask((backend) => backend.versions(uuid(book), part(which))))
  handle('house-manage-log', (book) => ask((backend) => backend.manageLog(uuid(book))))
  handle('house-team', (id) => run(async (house) => house.backend.team((await myHouse(house, id))?.id || undefined)))
  handle('house-answer-invite', (id, yes) =>
    run(async ({ backend, myHouses }) => {
      const roles = await backend.answerInvitation(
        asId(id) ?? refuse('There is no invitation to answer.'),
        yes === true,
      )
      await myHouses(true).catch(() => {})
      return roles
    }),
  )

  handle('house-assign', (book, who, as, direct) => {
    const role = staffRole(as)
    return ask((backend) => backend.assign(uuid(book), person(who), role, direct === true))
  })
  handle('house-unassign', (book, who, role) => ask((backend) => backend.unassign(uuid(book), person(who), role)))
  handle('house-assign-part', (book, who, role, which, direct) =>
    ask((backend) => backend.assignPart(uuid(book), person(who), staffRole(role), part(which), direct === true)),
  )
  handle('house-unassign-part', (book, who, role, which) =>
    ask((backend) => backend.unassignPart(uuid(book), person(who), staffRole(role), part(which))),
  )
  handle('house-take-back', (book, which) => ask((backend) => backend.takeBack(uuid(book), part(which))))

  handle('house-set-author', (book, email, mode) => {
    const address = authorAddress(email)
    return ask((backend) => backend.setAuthor(uuid(book), address, toAuthorMode(mode)))
  })
  handle('house-set-author-mode', (book, mode) =>
    ask((backend) => backend.setAuthorMode(uuid(book), toAuthorMode(mode))),
  )
  handle('house-set-stage', (book, wanted) => {
    const stage = checkStage(wanted)
    return ask((backend) => backend.setStage(uuid(book), stage))
  })
  handle('house-archive', (book, wanted) => {
    const putAway = asFlag(wanted) ?? refuse('Say whether to archive it or restore it.')
    return ask((backend) => backend.archive(uuid(book), putAway))
  })

  handle('house-lock-part', (book, which, wanted) => {
    const locked = asFlag(wanted) ?? refuse('Say whether to lock it or unlock it.')
    return ask((backend) => backend.lockPart(uuid(book), part(which), locked))
  })
  handle('house-plan-part', (book, which, plan) =>
    ask((backend) => backend.planPart(uuid(book), part(which), cleanPlan(plan))),
  )
  handle('house-details-gaps', (book) => run(async (house) => (await checkouts()).savedDetailsGaps(house, uuid(book))))
  handle('house-part-status', (book, which, status) =>
    run(async (house) => {
      if (!isPartStatus(status)) refuse('Unknown status.')
      const id = uuid(book)
      const of = part(which)
      const gaps = of === 'details' && status === 'done' ? await (await checkouts()).savedDetailsGaps(house, id) : []
      if (!detailsReady(gaps)) refuse(detailsNotDoneSaid(gaps))
      await house.backend.partStatus(id, of, status)
    }),
  )
}

function registerEditing(host: Host, run: InHouse): void {
  const { book, handle } = host

  /** A failure carries no record, but may have come after a part was checked in or the copy was set aside. */
  async function catchUp(before: ProjectRecord | undefined): Promise<void> {
    const folder = book.get()?.house && book.folder()
    if (!folder) return
    const project = book.adoptIfCurrent(await loadProject(folder))
    if (!isDeepStrictEqual(project.house, before?.house))
      host.window.send('book-changed', { files: [BOOK_FILE, ...allPages(project).map(({ file }) => file)] })
  }

  const locked = <T>(work: (house: House) => Promise<T>) =>
    run((house) =>
      host.lockCopies(() => {
        const before = book.get()
        return work(house).catch(async (failure) => {
          await catchUp(before).catch(logFailure)
          throw failure
        })
      }),
    )

  handle('house-open', (id) => locked(async (house) => (await copies()).reopen(house, uuid(id))))
  handle('house-check-out', (id, which) =>
    locked(async (house) => (await checkouts()).checkOut(house, uuid(id), part(which))),
  )
  handle('house-open-book', (id, wanted) =>
    locked(async (house) =>
      (await checkouts()).openBook(house, uuid(id), Array.isArray(wanted) ? wanted : HOUSE_PARTS),
    ),
  )
  handle('house-check-in', (which, note) => {
    const current = book.pin()
    return locked(async (house) => (await checkouts()).checkIn(house, current(), part(which), line(note)))
  })
  handle('house-let-go', (which) => {
    const current = book.pin()
    return locked(async (house) => (await checkouts()).letGo(house, current(), [part(which)]))
  })
  handle('house-save-version', (id, note) =>
    locked(async (house) => (await checkouts()).saveVersion(house, uuid(id), line(note))),
  )
  handle('house-return-book', (id, withChanges, note, ready) => {
    const how = { withChanges: withChanges === true, note: line(note), ready: ready === true }
    return locked(async (house) => (await checkouts()).returnBook(house, uuid(id), how))
  })

  handle('house-import', (email, mode, houseId, folder) => {
    const authorEmail = authorAddress(email, { orNone: true })
    return locked(async (house) => {
      const into = (await myHouse(house, houseId)) ?? refuse('You are not on that publishing house’s team.')
      const project = folder && folder !== book.get()?.folder ? await shelfBook(host.settings, folder) : book.current()
      return (await importing()).importIntoHouse(house, project, { into, authorEmail, mode: toAuthorMode(mode) })
    })
  })
  handle('house-take-hand-back', (id) => locked(async (house) => (await handBack()).takeHandBack(house, uuid(id))))

  handle('house-set-aside', (id) =>
    run(async ({ places }) => {
      const note = (await places.read()).setAside[uuid(id)]
      if (note) await places.forget('setAside', [id])
      return note ?? null
    }),
  )
  handle('house-show-copies', (id) =>
    run(async (house) => {
      const folder = houseFolder(house, await myHouse(house, id))
      await mkdir(folder, { recursive: true })
      await show(host, 'openPath', folder)
      return { empty: (await namesIn(folder)).every((name) => name.startsWith('.')) }
    }),
  )
}

function registerSends({ book, handle, lockCopies }: Host, run: InHouse): ReturnToHouse {
  const returnToHouse = (project: ProjectRecord, review: unknown) =>
    run(async ({ backend }) => (await sends()).returnToHouse(backend, project, review))

  handle('house-suggest-copy', (id, role) =>
    run(async (house) =>
      (await sends()).suggestCopy(house, uuid(id), isBookRole(role) ? role : refuse('Unknown role.')),
    ),
  )
  handle('house-return', (review) => returnToHouse(book.current(), review))
  handle('house-send-sources', (id) => run(async (house) => (await sends()).sendSources(house, uuid(id))))
  handle('house-send', (id, how, changes, note) =>
    run(async (house) => (await sends()).send(house, uuid(id), toSendHow(how), changes, line(note))),
  )
  // Side by side, two openings would make two copies.
  handle('house-open-send', (send, id) =>
    run((house) => lockCopies(async () => (await sends()).openSend(house, uuid(send), uuid(id)))),
  )
  handle('house-open-suggestion', (id) => {
    const folder = book.get()?.folder
    return run(async (house) => (await sends()).openSuggestion(house, folder, uuid(id)))
  })
  handle('house-decide', (id, what) => run(({ backend }) => backend.decide(uuid(id), decisionOf(what))))
  return returnToHouse
}

function registerMyWork({ handle }: Host, run: InHouse, tellConnector: ConnectorState['setConnectorHouseAi']) {
  handle('house-access', () => run(houseAccess))
  handle('house-records', (id) => run((house) => myRecords(house, asText(id) && uuid(id))))
  handle('house-waiting-for-me', () => run(waitingBooks))
  handle('house-ended', (since) =>
    run(({ backend }) => backend.endedSince(isNumber(since) ? since : Date.now() - WEEK_MS)),
  )
  handle('house-request-access', (id, which) => run(({ backend }) => backend.requestAccess(uuid(id), part(which))))
  handle('house-answer-request', (id, given, words) => {
    const answer = answerOf(given) ?? refuse('Unknown answer.')
    const message = asText(words).trim().slice(0, MESSAGE_MAX)
    if (answer === 'message' && !message) refuse('Write the message first.')
    return run(({ backend }) => backend.answerRequest(uuid(id), answer, message || undefined))
  })

  const { houseAiOf, houseAiAllowed } = makeAiPermissions(tellConnector)
  /** Returns the book's permission after the change. */
  const changeAi = (book: unknown, change: (backend: HouseBackend, bookId: string) => Promise<void>) =>
    run((house) => change(house.backend, uuid(book)).then(() => houseAiOf(house, uuid(book))))

  handle('house-ai-of', (id) => run((house) => houseAiOf(house, uuid(id))))
  handle('house-ai-request', (id) => changeAi(id, (backend, book) => backend.aiRequest(book)))
  handle('house-ai-author-ok', (id, ok) => changeAi(id, (backend, book) => backend.aiAuthorOk(book, ok === true)))
  handle('house-ai-answer', (request, given, id) => {
    const answer = aiAnswerOf(given) ?? refuse('Unknown answer.')
    return changeAi(id, (backend) => backend.aiAnswer(uuid(request), answer))
  })
  return (bookId: string) => run((house) => houseAiAllowed(house, bookId))
}
