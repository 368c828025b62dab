// The only module that loads the backend's client, and not before it is needed: a start without accounts never does.

import type { SupabaseClient } from '@supabase/supabase-js'
import type { Environment } from '../shell/environment'

export type BackendClient = SupabaseClient

/** Where the backend is, and the way there. */
export interface Backend {
  env: Environment
  fetch: typeof fetch
}

export interface SessionStorage {
  getItem(name: string): Promise<string | null> | string | null
  setItem(name: string, text: string): Promise<void> | void
  removeItem(name: string): Promise<void> | void
}

interface ClientOptions {
  /** Holds the session. Without it the client is anonymous. */
  storage?: SessionStorage
  autoRefresh?: boolean
  withVersion?: boolean
  /** From then on nothing of its session leaves this computer, not even in a refresh that is being retried. */
  isClosed?(): boolean
}

/** Account changes wait for one another, so none may wait for the network for ever. */
const AUTH_LIMIT_MS = 20_000

/** The backend is busy or down, or something on the way has answered in its place. */
function isHindrance({ ok, status, headers }: Response): boolean {
  return !ok && (status === 429 || status >= 500 || !headers.get('content-type')?.includes('json'))
}

export async function makeClient({ env, fetch }: Backend, options: ClientOptions = {}): Promise<BackendClient> {
  const { storage, autoRefresh = false, withVersion = true, isClosed } = options
  const { url, publishableKey } = env.server
  const { createClient } = await import('@supabase/supabase-js')

  const guarded: typeof fetch = async (address, request) => {
    if (!String(address).startsWith(`${url}/auth/`)) return fetch(address, request)
    // An answer and not a failure, which the client would try again.
    if (isClosed?.()) return Response.json({ message: 'This account is no longer in use.' }, { status: 410 })
    const answer = await fetch(address, { ...request, signal: AbortSignal.timeout(AUTH_LIMIT_MS) })
    // The client would take it for the end of the session, and sign the author out of their books.
    if (String(address).startsWith(`${url}/auth/v1/token`) && isHindrance(answer))
      throw new TypeError(`The session could not be refreshed just now (${answer.status}).`)
    return answer
  }

  return createClient(url, publishableKey, {
    auth: { storage, persistSession: !!storage, autoRefreshToken: autoRefresh, detectSessionInUrl: false },
    global: { fetch: guarded, headers: withVersion ? { 'X-Folvane-Version': `${env.edition}/${env.version}` } : {} },
    // Nothing here listens to the backend, but the client asks for a WebSocket class, and Node 20 has none.
    realtime: { transport: class {} as never },
  })
}
