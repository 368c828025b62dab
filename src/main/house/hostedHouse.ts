// The house on the hosted backend, which enforces the rules itself. Older servers lack some procedures, and still serve.

import { refuse } from '../../shared/errors'
import { HOUSE_NAME } from '../../shared/house/houseName'
import { houseServerSaid, PLANS_NOT_YET } from '../../shared/house/refusals'
import { asNumber, asText, isRecord } from '../../shared/values'
import type { Account } from '../account/account'
import { type Answer, downloadFrom, type Refusals, refuseFailed } from '../account/backendAnswers'
import { ALREADY_STORED, HOUSE_BUCKET, type HouseBackend, MAX_LOG_ENTRIES, notAllowed } from './backend'
import {
  cleanBooks,
  cleanEnded,
  cleanHandBacks,
  cleanHouseAi,
  cleanInvitations,
  cleanLog,
  cleanMemberships,
  cleanPartStates,
  cleanPeople,
  cleanRecords,
  cleanSends,
  cleanSuggestion,
  cleanSuggestions,
  cleanTeam,
  cleanTeamRoles,
  cleanVersions,
  cleanWaiting,
} from './hostedRecords'

/**
 * Leaves out `review`, which `sendReview` reads for a single row, so that listing the sends does
 * not fetch the changes of every one.
 */
const SEND_COLUMNS = 'id,book_id,how,parts,path,note,sent_at,opened_at'
/**
 * `review` is left out here too; `suggestion` reads the whole row.
 */
const SUGGESTION_COLUMNS =
  'id,book_id,from_name,from_role,based_on,send_id,changes,remarks,letter,details,sent_at,decision'

/**
 * The word boundaries matter: an underscore counts as part of a word, so `my_house_records_2` does
 * not match `house_records`.
 */
const PLAN_FUNCTIONS =
  /\bhouse_(records|book_record|assign_part|unassign_part|lock_part|plan_part|part_status|archive|manage_log_of)\b/

const messageOf = ({ error }: Answer) => asText(error?.message)
/**
 * Goes by the words, whatever the code. It serves reads that then fall back to an empty list or to
 * the roles.
 */
const saysMissing = (answer: Answer) => /does not exist|could not find the function/i.test(messageOf(answer))
/**
 * PGRST202 is PostgREST's code for a function it cannot find, 42883 is PostgreSQL's for an
 * undefined function.
 */
const hasMissingCode = ({ error }: Answer) => error?.code === 'PGRST202' || error?.code === '42883'
/** Never by the words alone: a refusal may quote a name that somebody chose. */
const lacksPlans = (answer: Answer) => hasMissingCode(answer) && PLAN_FUNCTIONS.test(messageOf(answer))

const REFUSALS: Refusals = {
  notAllowed: (doing) => refuse(notAllowed(doing)),
  tooLarge: 'A file of this book is larger than the 50 MB the server takes for one file.',
  said: houseServerSaid,
}

/**
 * `doing` completes the sentence shown to the user, as in "Could not finish reading the versions",
 * so it is worded to follow "finish".
 */
function dataOf(answer: Answer, doing: string): unknown {
  return answer.error ? refuseFailed(answer, doing, REFUSALS) : answer.data
}

/** A server from before there were several houses must not be sent one. */
const inHouse = (house?: string) => (house ? { house } : {})

/**
 * Builds the backend as a set of thin calls to database procedures, two tables and a storage
 * bucket. How a failure ends depends on the helper: `askQuietly` hides it, `ask` and `tell` refuse
 * with a sentence, `askIfThere` reports a missing procedure apart from other errors, and `plan`
 * turns that into a refusal. The client is fetched anew with `server()` for each request, so a
 * call goes out as whoever is signed in at that moment. The argument names are the procedures'
 * parameter names and must match the server.
 */
export function supabaseHouse({ server, accountStatus }: Pick<Account, 'server' | 'accountStatus'>): HouseBackend {
  const rpc = async (name: string, args?: object): Promise<Answer> => (await server()).rpc(name, args)
  const bucket = async () => (await server()).storage.from(HOUSE_BUCKET)
  /** Null on any error. */
  const askQuietly = async (name: string, args?: object) => (await rpc(name, args)).data
  // Data may be null without an error, so callers pass the result through a cleaning function or a
  // converter.
  const ask = async (doing: string, name: string, args?: object) => dataOf(await rpc(name, args), doing)
  const tell = async (doing: string, name: string, args: object) => void (await ask(doing, name, args))

  /** Undefined when `lacks` finds that the server has no such procedure. */
  async function askIfThere(lacks: (answer: Answer) => boolean, doing: string, name: string, args?: object) {
    // A procedure that exists may well answer null, so null and undefined stay apart: undefined
    // means only that it is missing. Any other error is thrown by `dataOf`.
    const answer = await rpc(name, args)
    return lacks(answer) ? undefined : (dataOf(answer, doing) ?? null)
  }

  // Compares with undefined and not with null, because a procedure that returns nothing has still
  // done its work.
  async function plan(doing: string, name: string, args: object): Promise<void> {
    if ((await askIfThere(lacksPlans, doing, name, args)) === undefined) refuse(PLANS_NOT_YET)
  }

  // Gives the rows newest first by `sent_at`, uncleaned. `retry(false)` leaves it at one try, so a
  // failed read is reported at once.
  async function rowsOfBook(doing: string, table: string, columns: string, book: string): Promise<unknown> {
    const rows = (await server()).from(table).select(columns).eq('book_id', book)
    return dataOf(await rows.order('sent_at', { ascending: false }).retry(false), doing)
  }

  // `maybeSingle` answers null without an error when no row has this id, and that becomes
  // undefined here. A row that the account may not see can look the same.
  async function rowOf(doing: string, table: string, columns: string, id: string) {
    const rows = (await server()).from(table).select(columns).eq('id', id)
    const row = dataOf(await rows.retry(false).maybeSingle(), doing)
    return isRecord(row) ? row : undefined
  }

  // A failed request gives null, which cleans to no roles. It stands outside the object because
  // `myHouses` needs it too, and the methods have to work without `this`.
  const myRoles = async () => cleanTeamRoles(await askQuietly('my_house_roles'))

  return {
    async me() {
      // Fails without accounts, like every other operation. The status, unlike the client's session, is there offline.
      await server()
      const { id, email } = await accountStatus()
      return id && email ? { id, email } : null
    },
    myRoles,
    // Only a missing procedure leads to the fallback; other errors are thrown. The default house
    // gets the empty id, and `inHouse('')` then sends no `house` at all, so its id can be handed
    // to `team` or `records` as it is.
    async myHouses() {
      const rows = await askIfThere(saysMissing, 'reading your publishing houses', 'my_houses')
      if (rows !== undefined) return cleanMemberships(rows)
      const roles = await myRoles()
      return roles.length > 0 ? [{ id: '', name: HOUSE_NAME, roles, owner: true }] : []
    },
    // An error reads as having no invitations, whereas answering one, below, reports its failure.
    invitations: async () => cleanInvitations(await askQuietly('my_house_invitations')),
    answerInvitation: async (house, yes) =>
      cleanTeamRoles(await ask('answering the invitation', 'answer_house_invitation', { house, yes })),
    team: async (house) => cleanTeam(await ask('reading the team', 'house_team', inHouse(house))),

    // On a server without the procedure the undefined answer cleans to an empty list.
    handBacks: async () =>
      cleanHandBacks(await askIfThere(saysMissing, 'reading the books handed back to you', 'my_hand_backs')),
    handBackReceived: (book) => tell('noting that the book arrived', 'house_hand_back_received', { book }),
    claimMyBooks: async () => asNumber(await askQuietly('house_claim_my_books')),
    books: async () => cleanBooks(await askIfThere(saysMissing, 'reading the House Library', 'my_house_books')),
    people: async (book) => cleanPeople(await ask('reading who is on this book', 'house_book_people', { book })),
    // The server gets null for a missing author's address, never an empty text. `house` is spread
    // in last, and is absent when empty.
    importBook: ({ id, title, author, authorEmail, mode, house }) =>
      tell('putting this book in the House Library', 'house_import', {
        book: id,
        book_title: title,
        book_author: author,
        author_addr: authorEmail || null,
        mode,
        ...inHouse(house),
      }),
    setAuthorMode: (book, mode) => tell('changing what the author may do', 'house_set_author_mode', { book, mode }),
    setAuthor: (book, email, mode) =>
      tell('giving this book an author', 'house_set_author', { book, author_addr: email, mode }),
    setStage: (book, stage) => tell('saying where this book stands', 'set_book_stage', { book, new_stage: stage }),
    assign: (book, person, role, direct) =>
      tell('putting them on this book', 'house_assign', { book, person, staff_role: role, direct }),
    unassign: (book, person, role) =>
      tell('taking them off this book', 'house_unassign', { book, person, staff_role: role }),

    state: async (book) => cleanPartStates(await ask('reading this book’s parts', 'house_book_state', { book })),
    // The text returned is the checkout's id, which `checkIn` and `letGo` take in place of book
    // and part.
    checkOut: async (book, which) =>
      asText(await ask('starting to edit that part', 'house_check_out', { book, which })),
    // Gives the number of the new version. Title and author go as null when they are left out,
    // since JSON drops undefined fields and the procedure would be called without these arguments.
    async checkIn(checkout, note, pictures, title, author) {
      const args = { checkout, note, pictures, new_title: title ?? null, new_author: author ?? null }
      return asNumber(await ask('saving that part as a new version', 'house_check_in', args))
    },
    letGo: (checkout) => tell('stopping your editing of that part', 'house_let_go', { checkout }),
    takeBack: (book, which) => tell('taking that part back', 'house_take_back', { book, which }),
    versions: async (book, which) =>
      cleanVersions(await ask('reading the versions', 'house_part_versions', { book, which })),
    versionWithAi: (book, which, ver) =>
      tell('saying the version has AI’s work in it', 'house_version_with_ai', { book, which, ver }),
    // `time` is in milliseconds and is sent as ISO text in UTC: 0 becomes
    // 1970-01-01T00:00:00.000Z. Asked quietly, so a failure looks like nothing having ended.
    endedSince: async (time) =>
      cleanEnded(await askQuietly('my_house_checkouts_ended', { since: new Date(time).toJSON() })),
    requestAccess: (book, which) => tell('asking for that part', 'house_request_access', { book, which }),
    // A message of spaces alone counts as none and is sent as null.
    answerRequest: (request, said, message) =>
      tell('answering that request', 'house_answer_request', { request, said, message: message?.trim() || null }),

    // Goes by the code alone, without looking at the function's name. A server without the
    // procedure gives null, which is not the same as an answer that AI is not allowed.
    aiOf: async (book) =>
      cleanHouseAi(
        await askIfThere(hasMissingCode, 'reading whether AI may work on this book', 'house_ai_of', { book }),
      ),
    aiRequest: (book) => tell('asking to use your AI on this book', 'house_ai_request', { book }),
    aiAnswer: (request, said) => tell('answering that request', 'house_ai_answer', { request, said }),
    aiAuthorOk: (book, ok) => tell('saying whether the author agreed to AI help', 'house_ai_author_ok', { book, ok }),

    // Null tells the caller that the server has no such records, while an empty list means that
    // there are no books to show.
    async records(house) {
      const rows = await askIfThere(lacksPlans, 'reading the house’s books', 'house_records', inHouse(house))
      return rows === undefined ? null : cleanRecords(rows)
    },
    // The number of entries is limited in the request itself; null again stands for a server
    // without the log.
    async manageLog(book) {
      const args = { book, at_most: MAX_LOG_ENTRIES }
      const rows = await askIfThere(lacksPlans, 'reading what was done to this book', 'house_manage_log_of', args)
      return rows === undefined ? null : cleanLog(rows)
    },
    assignPart: (book, person, role, which, direct) =>
      plan('assigning that part', 'house_assign_part', { book, person, staff_role: role, which, direct }),
    unassignPart: (book, person, role, which) =>
      plan('taking them off that part', 'house_unassign_part', { book, person, staff_role: role, which }),
    lockPart: (book, which, locked) =>
      plan(locked ? 'locking that part' : 'unlocking that part', 'house_lock_part', { book, which, lock_it: locked }),
    // Like the other planning calls around it, this one refuses with `PLANS_NOT_YET` on a server
    // without the procedure, so a change is never dropped silently.
    planPart: (book, which, { status, due, clearDue, needs }) =>
      plan('planning that part', 'house_plan_part', {
        book,
        which,
        new_status: status,
        new_due: due,
        clear_due: clearDue,
        new_needs: needs,
      }),
    partStatus: (book, which, status) =>
      plan('saying where that part stands', 'house_part_status', { book, which, new_status: status }),
    archive: (book, putAway) =>
      plan(putAway ? 'archiving this book' : 'restoring this book', 'house_archive', { book, put_away: putAway }),

    // With `upsert: false` a stored file is never replaced. When the path is taken,
    // `existingIsFine` lets the call succeed with the old content left in place, as for a repeated
    // attempt; otherwise it refuses with `ALREADY_STORED`. All other errors go through `dataOf`,
    // which also lets a success pass.
    async upload(path, data, contentType, existingIsFine = false) {
      const answer = await (await bucket()).upload(path, data, { contentType, upsert: false })
      if (!/already exists|duplicate/i.test(messageOf(answer))) dataOf(answer, 'sending the file')
      else if (!existingIsFine) refuse(ALREADY_STORED)
    },
    async download(path) {
      const answer = await downloadFrom(await server(), HOUSE_BUCKET, path)
      return answer.data
        ? Buffer.from(await answer.data.arrayBuffer())
        : refuseFailed(answer, 'fetching the file', REFUSALS)
    },

    sends: async (book) =>
      cleanSends(await rowsOfBook('reading what was sent to the author', 'house_sends', SEND_COLUMNS, book)),
    sendToAuthor: ({ id, bookId, how, parts, review, note }) =>
      tell('sending this version to the author', 'house_send_to_author', {
        send: id,
        book: bookId,
        mode: how,
        made_of: parts,
        changes: review,
        note,
      }),
    // Null both when there is no such row and when it has no changes. The value comes back as
    // stored, so the caller has to check it.
    sendReview: async (send) =>
      (await rowOf('reading the changes sent', 'house_sends', 'review', send))?.review ?? null,
    markSendOpened: (send) => tell('noting it opened', 'house_mark_send_opened', { send }),
    // Whatever is not renamed here travels in `rest` under its own name, so a field added to the
    // suggestion becomes an argument of the procedure too. The id of the new suggestion comes
    // back.
    async suggest({ bookId, fromRole, basedOn, sendId, ...rest }) {
      const args = { ...rest, book: bookId, as_role: fromRole, based_on: basedOn, send: sendId }
      return asText(await ask('sending your suggestions', 'house_suggest', args))
    },
    suggestions: async (book) =>
      cleanSuggestions(await rowsOfBook('reading the suggestions', 'house_suggestions', SUGGESTION_COLUMNS, book)),
    // Reads the row once for both results: `s` is cleaned, `review` is handed on as the server
    // stored it.
    async suggestion(id) {
      const row = await rowOf('reading the suggestion', 'house_suggestions', '*', id)
      return row ? { s: cleanSuggestion(row), review: row.review } : null
    },
    decide: (suggestion, what) => tell('marking the suggestion', 'house_decide_suggestion', { suggestion, what }),
    // Asked quietly, so a failed request does not reach the caller as an error.
    waiting: async () => cleanWaiting(await askQuietly('house_waiting')),
  }
}
