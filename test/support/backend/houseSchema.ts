// The house's side of the hosted backend, on the application's own rules. Those know people by address and return
// records; here they get user ids, and the rows that the real server sends.

import { HOUSE_BUCKET } from '../../../src/main/house/backend'
import { mayFetch, storeFile } from '../../../src/main/house/rules/files'
import { applyRule, makeCall, nameInAddress } from '../../../src/main/house/rules/rules'
import { visibleSends, visibleSuggestions } from '../../../src/main/house/rules/sends'
import type { Call, HouseState, Operation } from '../../../src/main/house/rules/state'
import { asText, isRecord } from '../../../src/shared/values'
import { rowSecurityError } from './call'
import type { Caller, Procedure, Row, Schema, Table } from './schema'
import type { StubBackend } from './stubBackend'

/**
 * Procedures, tables and the bucket all work on the one `state` that is passed in, each request
 * through a call made for its user. A procedure's named arguments are put in order, translated by
 * `toArgument` and handed to `applyRule`; the new state is then copied into the shared object and
 * the result goes through `toRow` and `toField`, which rename the keys and replace addresses. The
 * tables send what the visibility rules return through the same conversion. An upload changes the
 * state as well, before its bytes are stored.
 */
const HOUSE_COLUMNS = { id: 'book_id', author: 'author_name' }

/** The operation, the procedure's arguments in its order, and the columns that are not just in snake case. */
const PROCEDURES: Record<string, [Operation, string?, Record<string, string>?]> = {
  my_house_roles: ['myRoles'],
  my_houses: ['myHouses', '', { id: 'house' }],
  my_house_invitations: ['invitations'],
  answer_house_invitation: ['answerInvitation', 'house yes'],
  my_hand_backs: ['handBacks', '', HOUSE_COLUMNS],
  house_hand_back_received: ['handBackReceived', 'book'],
  house_team: ['team', 'house?'],
  house_claim_my_books: ['claimMyBooks'],
  my_house_books: ['books', '', HOUSE_COLUMNS],
  house_book_state: ['state', 'book'],
  house_book_people: ['people', 'book'],
  house_import: ['importBook', 'book book_title book_author author_addr mode house?'],
  house_assign: ['assign', 'book person staff_role direct'],
  house_unassign: ['unassign', 'book person staff_role'],
  house_set_author_mode: ['setAuthorMode', 'book mode'],
  house_set_author: ['setAuthor', 'book author_addr mode'],
  set_book_stage: ['setStage', 'book new_stage'],
  house_check_out: ['checkOut', 'book which'],
  house_check_in: ['checkIn', 'checkout note pictures new_title new_author'],
  house_let_go: ['letGo', 'checkout'],
  house_take_back: ['takeBack', 'book which'],
  house_request_access: ['requestAccess', 'book which'],
  house_answer_request: ['answerRequest', 'request said message'],
  house_ai_of: ['aiOf', 'book'],
  house_ai_request: ['aiRequest', 'book'],
  house_ai_answer: ['aiAnswer', 'request said'],
  house_ai_author_ok: ['aiAuthorOk', 'book ok'],
  house_version_with_ai: ['versionWithAi', 'book which ver'],
  house_records: ['records', 'house?'],
  house_assign_part: ['assignPart', 'book person staff_role which direct'],
  house_unassign_part: ['unassignPart', 'book person staff_role which'],
  house_lock_part: ['lockPart', 'book which lock_it'],
  house_plan_part: ['planPart', 'book which new_status new_due clear_due new_needs'],
  house_part_status: ['partStatus', 'book which new_status'],
  house_manage_log_of: ['manageLog', 'book at_most', { by: 'by_name', person: 'person_name', now: 'now_is' }],
  house_archive: ['archive', 'book put_away'],
  house_part_versions: ['versions', 'book which', { by: 'by_name' }],
  house_send_to_author: ['sendToAuthor', 'send book mode made_of changes note'],
  house_mark_send_opened: ['markSendOpened', 'send'],
  house_suggest: ['suggest', 'book as_role based_on review details letter send'],
  house_decide_suggestion: ['decide', 'suggestion what'],
  house_waiting: ['waiting'],
  my_house_checkouts_ended: ['endedSince', 'since', { how: 'ended_how', byName: 'ended_by_name', at: 'ended_at' }],
}

/** For an operation that takes its last arguments as one record: their names in it. */
const RECORD_FIELDS: Partial<Record<Operation, string[]>> = {
  importBook: ['id', 'title', 'author', 'authorEmail', 'mode', 'house'],
  planPart: ['status', 'due', 'clearDue', 'needs'],
  sendToAuthor: ['id', 'bookId', 'how', 'parts', 'review', 'note'],
  suggest: ['bookId', 'fromRole', 'basedOn', 'review', 'details', 'letter', 'sendId'],
}

/**
 * Fields whose value goes out untouched. `toRow` would otherwise put the keys inside them in snake
 * case too.
 */
const STORED_AS_JSON = ['was', 'now', 'review', 'details']
/**
 * An address in one of these fields is replaced by the user's id. `id` is also the key of books
 * and sends, but a value without an "@" is left alone.
 */
const USER_IDS = ['id', 'userId', 'heldBy', 'editingById']
/**
 * An address in one of these fields is replaced by the person's name.
 */
const NAMES = ['by', 'versionBy']

export function houseSchema(backend: StubBackend, state: HouseState): Schema {
  // Falls back to a name made from the address when the profile has none, so a row does not show
  // an empty name.
  const nameOf = (email: string) => asText(backend.profileOf(email).name) || nameInAddress(email)
  const callOf = (user: Caller) => makeCall(state, user?.email ?? '', nameOf)

  // Lists are converted item by item and records key by key; other values stay as they are.
  // `columns` applies to the outermost records only, because `toField` comes back here without it:
  // an `id` renamed to `book_id` at the top stays `id` in a nested record.
  function toRow(value: unknown, columns: Record<string, string> = {}): unknown {
    if (Array.isArray(value)) return value.map((item) => toRow(item, columns))
    if (!isRecord(value)) return value
    const column = (key: string) => columns[key] ?? key.replace(/[A-Z]/g, (letter) => `_${letter.toLowerCase()}`)
    // `toField` gets the rule's own key, not the column, so the three lists above must use names
    // such as `heldBy`, not `held_by`.
    return Object.fromEntries(Object.entries(value).map(([key, field]) => [column(key), toField(key, field)]))
  }

  // The order of the tests counts: times first, then everything that is not text with an "@", and
  // only then the addresses. An address under a key that is in neither list goes out as an
  // address.
  function toField(key: string, value: unknown): unknown {
    // Matches `at`, `sentAt` and names that end in `Since`. Only numbers are converted, so a time
    // that is null stays null.
    if (typeof value === 'number' && /^at$|At$|Since$/.test(key)) return new Date(value).toISOString()
    if (typeof value !== 'string' || !value.includes('@')) return STORED_AS_JSON.includes(key) ? value : toRow(value)
    // `user` creates the account at first mention, so merely showing an address here gives it a
    // user.
    if (USER_IDS.includes(key)) return backend.auth.user(value).id
    return NAMES.includes(key) ? nameOf(value) : value
  }

  // The way back from `toField`, for the arguments that need it: a person's id becomes the address
  // that the rules know, or an empty one if nobody has that id, and `since` becomes milliseconds.
  function toArgument(name: string, value: unknown): unknown {
    if (name === 'person') return [...backend.auth.users.values()].find(({ id }) => id === value)?.email ?? ''
    if (name === 'since') return Date.parse(asText(value))
    return name === 'author_addr' ? asText(value) : value
  }

  function procedure([operation, names, columns]: (typeof PROCEDURES)[string]): Procedure {
    // The "?" stays on these names, since the stub reads from it which arguments may be left out.
    // `run` strips it before it looks up the values.
    const args = names ? names.split(' ') : []
    const fields = RECORD_FIELDS[operation] ?? []
    function run(given: Row, user: Caller): unknown {
      const values = args.map((arg) => arg.replace('?', '')).map((name) => toArgument(name, given[name]))
      // Without the length check, `splice(-0)` would start at the front and take every value away
      // from an operation that has no record.
      const ofRecord = fields.length > 0 ? values.splice(-fields.length) : []
      // Pairs by position, so RECORD_FIELDS must keep the order of the procedure's last arguments.
      // `house_plan_part` has six: the last four become `{ status, due, clearDue, needs }`, and
      // the rule gets book, part and that record.
      if (ofRecord.length > 0) values.push(Object.fromEntries(fields.map((field, at) => [field, ofRecord[at]])))
      const outcome = applyRule(callOf(user), operation, values)
      // Copies into the same object instead of replacing it, because the other closures and the
      // caller hold on to it. If the rule throws, this line is not reached.
      Object.assign(state, outcome.state)
      const rows = toRow(outcome.result, columns)
      // Here each row is split in two, with the parts beside the book instead of inside it.
      return operation === 'records' ? (rows as Row[]).map(({ parts, ...book }) => ({ book, parts })) : rows
    }
    return { args, run }
  }

  const view = (columns: string, visible: (call: Call) => unknown[]): Table => ({
    columns: columns.split(' '),
    // Without a sign-in there are no rows, and the rules are not asked.
    read: (user) => (user ? (toRow(visible(callOf(user))) as Row[]) : []),
  })

  return {
    procedures: Object.fromEntries(Object.entries(PROCEDURES).map(([name, entry]) => [name, procedure(entry)])),
    tables: {
      house_sends: view('id book_id how parts path note sent_at opened_at review', visibleSends),
      house_suggestions: view(
        'id book_id from_name from_role based_on send_id changes remarks letter details sent_at decision review',
        visibleSuggestions,
      ),
    },
    buckets: {
      [HOUSE_BUCKET]: {
        read: (path, user) =>
          mayFetch(callOf(user), path) ? backend.objects.get(`${HOUSE_BUCKET}/${path}`) : undefined,
        write(path, object, user) {
          try {
            // The rule runs before the bytes are stored, so a refused upload leaves no file
            // behind.
            Object.assign(state, storeFile(callOf(user), path))
          } catch {
            throw rowSecurityError()
          }
          backend.objects.set(`${HOUSE_BUCKET}/${path}`, object)
        },
        // Answers that there was nothing to remove, whoever asks and for whatever path.
        remove: () => false,
      },
    },
  }
}
