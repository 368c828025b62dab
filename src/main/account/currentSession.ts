import { isDeepStrictEqual } from 'node:util'
import { answerWithin } from '../answerWithin'
import { logFailure } from '../logFailure'
import { type Backend, type BackendClient, makeClient, type SessionStorage } from './backendClient'
import type { SecretFile } from './secretFile'
import { isEmpty, isMap, type SessionItems, type SessionUser, userOfSession } from './sessionItems'

const REFRESH_WAIT_MS = 4000
const FIRST_LOOK_MS = 1000
const WRITES_WAIT_MS = 2000

/** The session of the account in use, and the one client that works with it. */
export interface CurrentSession {
  server(): Promise<BackendClient>
  epoch(): number
  /** A sign-in has put a new session into the client. */
  raiseEpoch(): void
  items(): Promise<SessionItems>
  /** Who is signed in, after the client has had a little time to find out whether the session has ended. */
  user(fresh: boolean): Promise<SessionUser | undefined>
  /** Closes the client, after any refresh in progress, and returns its session. */
  putAway(): Promise<SessionItems>
  /** Makes a session current at once. Resolves when it is on disk. */
  takeOn(session: SessionItems): Promise<void>
  /** Resolves when the session is on disk. A failed write is retried once. */
  written(): Promise<void>
  settleForQuit(): Promise<void>
}

export function makeCurrentSession(backend: Backend, file: SecretFile): CurrentSession {
  let session: SessionItems = {}
  /** What this copy of the application has last read from the file, or written to it. */
  let onDisk: SessionItems = {}
  let reading: Promise<void> | undefined
  let writing = Promise.resolve()
  let client: Promise<BackendClient> | undefined
  let firstLook: Promise<unknown> | undefined
  /** A client reaches the session only during the generation in which it was made. */
  let generation = 0
  let epoch = 0

  async function items(): Promise<SessionItems> {
    reading ??= file.read().then((stored) => {
      if (isMap(stored)) session = onDisk = stored
    })
    await reading
    return session
  }

  function store(next: SessionItems): Promise<void> {
    session = next
    // Also while the secret store is locked, or whoever signed out now would be signed in again later.
    writing = (isEmpty(next) ? file.remove() : file.write(next)).then(() => {
      onDisk = next
    })
    return writing
  }

  const written = () => writing.catch(() => store(session))

  /** Another running copy may have refreshed this session. Then our tokens are spent, and the file has the new ones. */
  async function takeRefreshed(): Promise<void> {
    const own = session
    const stored = await file.read()
    if (session !== own || !isMap(stored) || isDeepStrictEqual(stored, onDisk)) return
    if (userOfSession(stored)?.id === userOfSession(own)?.id) session = onDisk = stored
  }

  function storageOf(isClosed: () => boolean): SessionStorage {
    async function change(name: string, text: string | undefined): Promise<void> {
      await items()
      if (isClosed() || session[name] === text) return
      const { [name]: _, ...rest } = session
      // The backend has moved on to these tokens whatever the disk says, so they serve at least for this run.
      await store(text === undefined ? rest : { ...rest, [name]: text }).catch(logFailure)
    }
    return {
      async getItem(name) {
        await items()
        await takeRefreshed()
        return isClosed() ? null : (session[name] ?? null)
      },
      setItem: change,
      removeItem: (name) => change(name, undefined),
    }
  }

  function server(): Promise<BackendClient> {
    const own = generation
    const isClosed = () => generation !== own
    client ??= makeClient(backend, { storage: storageOf(isClosed), autoRefresh: true, isClosed })
    return client
  }

  /** The client starts its refresh only at the end of its own start, so it can't be stopped before. */
  async function stopRefreshing({ auth }: BackendClient): Promise<void> {
    await auth.initialize()
    await auth.stopAutoRefresh()
  }

  async function finishRefreshing(): Promise<void> {
    const finishing = client?.then(async (running) => {
      await stopRefreshing(running)
      await running.auth.getSession()
    })
    if (finishing) await answerWithin(REFRESH_WAIT_MS, finishing)
  }

  function dropClient(): void {
    client?.then(stopRefreshing).catch(logFailure)
    client = undefined
    generation++
    epoch++
  }

  function look(milliseconds: number): Promise<unknown> {
    return answerWithin(
      milliseconds,
      server().then(({ auth }) => auth.getSession()),
    )
  }

  return {
    server,
    epoch: () => epoch,
    raiseEpoch: () => void epoch++,
    items,
    written,

    // Offline, supabase-js retries a token refresh for half a minute and then reports "no session", though it still
    // stores one. So the storage tells who is signed in: a session that has really ended is removed from it.
    async user(fresh) {
      if (isEmpty(await items())) return undefined
      firstLook ??= look(FIRST_LOOK_MS)
      await (fresh ? look(REFRESH_WAIT_MS) : firstLook)
      return userOfSession(session)
    },

    async putAway() {
      await Promise.all([items(), finishRefreshing()])
      dropClient()
      return session
    },

    async takeOn(next) {
      await items()
      dropClient()
      await store(next)
    },

    async settleForQuit() {
      await finishRefreshing()
      await answerWithin(WRITES_WAIT_MS, written())
    },
  }
}
