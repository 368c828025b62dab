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
import type { Environment } from '../shell/environment'
import type { HouseBackend } from './backend'
import { mayFetch, storeFile } from './rules/files'
import { applyRule, makeCall, RULES } from './rules/rules'
import { emptyState, type House, type HouseState, managesHouse, type Operation, type Team } from './rules/state'

const STATE_FILE = 'house-server.json'
const HOUSES_FILE = 'houses.json'
/** Written only once they have an entry. */
const LATER_LISTS = ['plans', 'log', 'requests', 'aiRequests']

const PLANNING_READS = ['records', 'manageLog']
const PLANNING_CHANGES = ['assignPart', 'unassignPart', 'lockPart', 'planPart', 'partStatus', 'archive']
const NO_AUTHOR_YET = 'null value in column "author_email" of relation "house_books" violates not-null constraint'

const queue = makeQueues()

/** A file that is no JSON fails, so that a typo in it is noticed and nothing is written over it. */
async function readJson(path: string): Promise<unknown> {
  const text = await ifThere(readFile(path, 'utf8'))
  return text === undefined ? undefined : JSON.parse(text)
}

function isHouse(entry: unknown): entry is Partial<House> & Pick<House, 'id' | 'name'> {
  return isRecord(entry) && asText(entry.id) !== '' && typeof entry.name === 'string'
}

/** The state, and the texts that its files would have now. */
async function load(folder: string) {
  const names = [STATE_FILE, HOUSES_FILE, 'team.json']
  const [stored, entries, team] = await Promise.all(names.map((name) => readJson(join(folder, name))))
  const empty = emptyState(asRecord(team) as Team)
  const state: HouseState = { ...empty, ...asRecord(stored), houses: empty.houses }
  // The entries themselves, so that what is not a house stays in the file when it is written back.
  for (const entry of asList(entries).filter(isHouse))
    state.houses.push(Object.assign(entry, { team: entry.team ?? {}, invited: entry.invited ?? {} }))

  function texts(): Record<string, string> {
    const { houses, ...lists } = state
    const written = Object.entries(lists).filter(([name, list]) => list.length > 0 || !LATER_LISTS.includes(name))
    return {
      [STATE_FILE]: JSON.stringify(Object.fromEntries(written), null, 2),
      [HOUSES_FILE]: JSON.stringify(asList(entries), null, 2),
    }
  }
  return { state, texts }
}

/** `email` is asked for every operation, and returns the empty text while nobody is signed in. */
export function fakeHouse(folder: string, email: () => string, switches: Environment['switches'] = {}): HouseBackend {
  const fileAt = (path: string) => join(folder, 'house-files', path)

  async function attempt<T>(work: (state: HouseState) => T) {
    const { state, texts } = await load(folder)
    const before = texts()
    try {
      const result = work(state)
      return { result, changed: Object.entries(texts()).filter(([name, text]) => text !== before[name]) }
    } catch (failure) {
      throw failure instanceof Refusal ? new Refusal(houseServerSaid(failure.message)) : failure
    }
  }

  /** Work that turns out to change something runs again under a lock: several applications may share the folder. */
  async function run<T>(work: (state: HouseState) => T, beforeWriting?: () => Promise<void>): Promise<T> {
    const first = await attempt(work)
    if (first.changed.length === 0) return first.result
    await mkdir(folder, { recursive: true })
    return queue(folder, () =>
      withFileLock(join(folder, STATE_FILE), async () => {
        const { result, changed } = await attempt(work)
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
    const me = email()
    return run((state) => applyRule(state, me, name, args))
  }

  const operations = Object.fromEntries(
    Object.keys(RULES).map((name) => [name, (...args: unknown[]) => operate(name as Operation, args)]),
  ) as Pick<HouseBackend, Operation>

  return {
    ...operations,

    importBook(book, title, author, address, mode, house) {
      const me = email()
      return run((state) => {
        const call = makeCall(state, me)
        const needsAuthor = switches.MRVA_HOUSE_FAKE_BEFORE_OWN === '1'
        if (needsAuthor && !address.trim() && managesHouse(call, house)) refuse(NO_AUTHOR_YET)
        RULES.importBook(call, book, title, author, address, mode, house)
      })
    },

    upload(path, data, _contentType, existingIsFine) {
      const me = email()
      return run(
        (state) => storeFile(makeCall(state, me), path, existingIsFine),
        async () => {
          await mkdir(dirname(fileAt(path)), { recursive: true })
          await writeAtomic(fileAt(path), data)
        },
      )
    },

    async download(path) {
      const me = email()
      const { state } = await load(folder)
      if (!mayFetch(makeCall(state, me), path)) refuse('The server did not allow fetching the file.')
      return readFile(fileAt(path))
    },
  }
}
