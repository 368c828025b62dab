// The only module that loads the backend's client, and not before it is needed: a start without accounts never does.

import type { SupabaseClient } from '@supabase/supabase-js'
import type { Environment } from '../environment'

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
  /** Once true, no request leaves with this session, not even a retried token refresh. */
  isClosed?(): boolean
}

/** Account changes are queued, so each needs a timeout. */
const AUTH_LIMIT_MS = 20_000
/** Node would wait five minutes for a connection that has gone dead. */
const ROWS_LIMIT_MS = 30_000

/** The backend is busy or down, or a proxy has answered instead. */
function isHindrance({ ok, status, headers }: Response): boolean {
  return !ok && (status === 429 || status >= 500 || !headers.get('content-type')?.includes('json'))
}

/** A late answer is a gateway's timeout rather than an error, which supabase-js would retry. */
async function fetchRows({ fetch }: Backend, address: string, request?: RequestInit): Promise<Response> {
  const signal = AbortSignal.timeout(ROWS_LIMIT_MS)
  try {
    return await fetch(address, { ...request, signal })
  } catch (failure) {
    if (!signal.aborted) throw failure
    return Response.json({ message: 'The network request took too long.' }, { status: 504 })
  }
}

/** The backend sends JSON and files: a web page is a proxy's, such as one that says that the server is down. */
function withoutWebPage(answer: Response): Response {
  const isWebPage = answer.headers.get('content-type')?.startsWith('text/html')
  return isWebPage ? Response.json({ message: 'A proxy has answered.' }, { status: 504 }) : answer
}

export async function makeClient(backend: Backend, options: ClientOptions = {}): Promise<BackendClient> {
  const { env, fetch } = backend
  const { storage, autoRefresh = false, withVersion = true, isClosed } = options
  const { url, publishableKey } = env.server
  const { createClient } = await import('@supabase/supabase-js')

  const guarded: typeof fetch = async (address, request) => {
    if (String(address).startsWith(`${url}/rest/`))
      return withoutWebPage(await fetchRows(backend, String(address), request))
    if (!String(address).startsWith(`${url}/auth/`)) return withoutWebPage(await fetch(address, request))
    // A response rather than an error, which supabase-js would retry.
    if (isClosed?.()) return Response.json({ message: 'This account is no longer in use.' }, { status: 410 })
    const answer = await fetch(address, { ...request, signal: AbortSignal.timeout(AUTH_LIMIT_MS) })
    // supabase-js would treat it as the end of the session and sign the author out.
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
