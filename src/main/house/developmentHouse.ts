// The house's server in a folder, for the development account. Teams and invitations are written into it by hand.

import { mkdir, readFile } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { ifThere } from '../../core/files/errorCode'
import { withFileLock } from '../../core/files/fileLock'
import { writeAtomic } from '../../core/files/writeAtomic'
import { Refusal, refuse } from '../../shared/errors'
import { houseServerSaid, PLANS_NOT_YET } from '../../shared/house/refusals'
import { makeQueues } from '../../shared/queue'
import { asList, asRecord, asText, isRecord } from '../../shared/values'
import type { Environment } from '../environment'
import type { HouseBackend } from './backend'
import { mayFetch, storeFile } from './rules/files'
import { applyRule, makeCall, RULES } from './rules/rules'
import {
  type Call,
  emptyState,
  type House,
  type HouseState,
  managesHouse,
  type Operation,
  type Outcome,
  type Team,
} from './rules/state'

/**
 * Holds the whole state except the houses. Its path is also the one that `run` locks, for changes
 * to either file.
 */
const STATE_FILE = 'house-server.json'
const HOUSES_FILE = 'houses.json'
/** Written only once they have an entry. */
const OPTIONAL_LISTS = ['plans', 'log', 'requests', 'aiRequests']

/**
 * On a server without plans, these reads answer null, while the changes below are refused.
 */
const PLANNING_READS = ['records', 'manageLog']
const PLANNING_CHANGES = ['assignPart', 'unassignPart', 'lockPart', 'planPart', 'partStatus', 'archive']
/**
 * The wording matters: `attempt` passes it to `houseServerSaid`, and the importer is expected to
 * see `HOUSE_OWN_NOT_YET`.
 */
const NO_AUTHOR_YET = 'null value in column "author_email" of relation "house_books" violates not-null constraint'

/**
 * Shared by all backends in this process and keyed by folder, so that those on the same folder
 * take turns before they try for the file lock.
 */
const queue = makeQueues()

/** A file that is no JSON fails, so that a typo in it is noticed and nothing is written over it. */
async function readJson(path: string): Promise<unknown> {
  const text = await ifThere(readFile(path, 'utf8'))
  return text === undefined ? undefined : JSON.parse(text)
}

/**
 * A team and invitations may be missing from an entry written by hand; `load` fills them in.
 */
function isHouse(entry: unknown): entry is Partial<House> & Pick<House, 'id' | 'name'> {
  return isRecord(entry) && asText(entry.id) !== '' && typeof entry.name === 'string'
}

/** The state, and the texts that the files would have for a state. */
async function load(folder: string) {
  const names = [STATE_FILE, HOUSES_FILE, 'team.json']
  const [stored, entries, team] = await Promise.all(names.map((name) => readJson(join(folder, name))))
  const empty = emptyState(asRecord(team) as Team)
  const listed = asList(entries).filter(isHouse)
  const others = listed.map((entry) => ({ ...entry, team: entry.team ?? {}, invited: entry.invited ?? {} }))
  // The order counts. Stored lists replace the empty ones, and a list that the file does not have
  // yet stays empty. The houses come last: first the one made from `team.json`, then those from
  // `houses.json`.
  const state: HouseState = { ...empty, ...asRecord(stored), houses: [...empty.houses, ...others] }

  // Skips the first house, which comes from `team.json`, a file that is read and not written here.
  // The rest must keep their order, because they are matched by position. With the entries [no id,
  // Gull], `listed` is [Gull], so Gull has index 0 there and takes `others[0]`, while the entry
  // without an id is put back as it was.
  function textsOf({ houses: [, ...others], ...lists }: HouseState): Record<string, string> {
    const written = Object.entries(lists).filter(([name, list]) => list.length > 0 || !OPTIONAL_LISTS.includes(name))
    // What is not a house stays in the file.
    const houses = asList(entries).map((entry) => (isHouse(entry) ? others[listed.indexOf(entry)] : entry))
    return {
      [STATE_FILE]: JSON.stringify(Object.fromEntries(written), null, 2),
      [HOUSES_FILE]: JSON.stringify(houses, null, 2),
    }
  }
  return { state, textsOf }
}

/** `email` is asked for every operation, and returns the empty text while nobody is signed in. */
export function fakeHouse(folder: string, email: () => string, switches: Environment['switches'] = {}): HouseBackend {
  // `join` resolves steps upwards, so a path must have passed `storeFile` or `mayFetch` before the
  // disk is touched.
  const fileAt = (path: string) => join(folder, 'house-files', path)

  async function attempt(me: string, work: (call: Call) => Outcome) {
    const { state, textsOf } = await load(folder)
    // Made from the loaded state and not from the files' own text, so that spacing put in by hand
    // does not count as a change. It is text, so it also holds if the work alters the state in
    // place.
    const before = textsOf(state)
    try {
      const { state: next, result } = work(makeCall(state, me))
      return { result, changed: Object.entries(textsOf(next)).filter(([name, text]) => text !== before[name]) }
    } catch (failure) {
      // Only refusals are reworded as the server's. Other failures go on as they are.
      throw failure instanceof Refusal ? new Refusal(houseServerSaid(failure.message)) : failure
    }
  }

  /** Work that turns out to change something runs again under a lock: several applications may share the folder. */
  async function run(work: (call: Call) => Outcome, beforeWriting?: () => Promise<void>): Promise<unknown> {
    // Asked once, so that both attempts act for the same account even if somebody signs out in
    // between.
    const me = email()
    const first = await attempt(me, work)
    if (first.changed.length === 0) return first.result
    await mkdir(folder, { recursive: true })
    return queue(folder, () =>
      withFileLock(join(folder, STATE_FILE), async () => {
        // The first result is dropped, because others may have written since. Work can thus run
        // twice and must do nothing outside the state; writing to the disk belongs in
        // `beforeWriting`.
        const { result, changed } = await attempt(me, work)
        // Goes before the state, so that a failure here leaves no record of a file that was not
        // stored.
        if (changed.length > 0) await beforeWriting?.()
        for (const [name, text] of changed) await writeAtomic(join(folder, name), text)
        return result
      }),
    )
  }

  async function operate(name: Operation, args: unknown[]): Promise<unknown> {
    if (switches.MRVA_HOUSE_FAKE_BEFORE_PLANS === '1') {
      if (PLANNING_READS.includes(name)) return null
      if (PLANNING_CHANGES.includes(name)) refuse(PLANS_NOT_YET)
    }
    return run((call) => applyRule(call, name, args))
  }

  // Gives each rule a method of the same name. `importBook` below comes after the spread and
  // replaces the general one.
  const operations = Object.fromEntries(
    Object.keys(RULES).map((name) => [name, (...args: unknown[]) => operate(name as Operation, args)]),
  ) as Pick<HouseBackend, Operation>

  return {
    ...operations,

    async importBook(book) {
      await run((call) => {
        const needsAuthor = switches.MRVA_HOUSE_FAKE_BEFORE_OWN === '1'
        // Refused inside `run`, so that the text is reworded. Someone who does not manage the
        // house goes on to the rule and gets its own refusal.
        if (needsAuthor && !book.authorEmail.trim() && managesHouse(call, book.house)) refuse(NO_AUTHOR_YET)
        return applyRule(call, 'importBook', [book])
      })
    },

    async upload(path, data, _contentType, existingIsFine) {
      // The rule decides first. If it leaves the state as it was, the data is not written.
      await run(
        (call) => ({ state: storeFile(call, path, existingIsFine) }),
        async () => {
          await mkdir(dirname(fileAt(path)), { recursive: true })
          await writeAtomic(fileAt(path), data)
        },
      )
    },

    async download(path) {
      // Changes nothing, so it needs neither the lock nor a second attempt.
      const me = email()
      const { state } = await load(folder)
      if (!mayFetch(makeCall(state, me), path)) refuse('The server did not allow fetching the file.')
      return readFile(fileAt(path))
    },
  }
}
