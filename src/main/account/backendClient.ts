// The only module that loads the backend's client, and not before it is needed: a start without accounts never does.

import type { SupabaseClient } from '@supabase/supabase-js'
import type { Environment } from '../environment'
import { fetchUnlessStalled } from './fetchUnlessStalled'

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
const ROWS_STALL_MS = 30_000
/** The system has taken the last of an upload some time before it has sent it. */
const FILE_STALL_MS = 60_000

/** The backend is busy or down, or a proxy has answered instead. */
function isHindrance({ ok, status, headers }: Response): boolean {
  return !ok && (status === 429 || status >= 500 || !headers.get('content-type')?.includes('json'))
}

/** The backend sends JSON and files: a web page is a proxy's, such as one that says that the server is down. */
function withoutWebPage(answer: Response): Response {
  const isWebPage = answer.headers.get('content-type')?.startsWith('text/html')
  return isWebPage ? Response.json({ message: 'A proxy has answered.' }, { status: 504 }) : answer
}

/** Each service says it with a status of its own. */
async function refusesToken(answer: Response): Promise<boolean> {
  return answer.status === 401 || (!answer.ok && /\bjwt\b|exp\W+claim/i.test(await answer.clone().text()))
}

export async function makeClient(backend: Backend, options: ClientOptions = {}): Promise<BackendClient> {
  const { env, fetch } = backend
  const { storage, autoRefresh = false, withVersion = true, isClosed } = options
  const { url, publishableKey } = env.server
  const { createClient } = await import('@supabase/supabase-js')

  async function ask(address: string, request?: RequestInit): Promise<Response> {
    if (address.startsWith(`${url}/rest/`)) return fetchUnlessStalled(fetch, address, request, ROWS_STALL_MS)
    if (address.startsWith(`${url}/storage/`)) return fetchUnlessStalled(fetch, address, request, FILE_STALL_MS)
    if (!address.startsWith(`${url}/auth/`)) return fetch(address, request)
    // A response rather than an error, which supabase-js would retry.
    if (isClosed?.()) return Response.json({ message: 'This account is no longer in use.' }, { status: 410 })
    const answer = await fetch(address, { ...request, signal: AbortSignal.timeout(AUTH_LIMIT_MS) })
    // supabase-js would treat it as the end of the session and sign the author out.
    if (address.startsWith(`${url}/auth/v1/token`) && isHindrance(answer))
      throw new TypeError(`The session could not be refreshed just now (${answer.status}).`)
    return answer
  }

  async function newToken(): Promise<string | undefined> {
    const { data, error } = await client.auth.refreshSession()
    // supabase-js keeps a session that has ended for as long as this computer's clock calls its token good.
    if (error?.name === 'AuthApiError') await client.auth.signOut({ scope: 'local' })
    return data.session?.access_token
  }

  /** supabase-js renews a token by this computer's clock, which may be slow, or have been put back since. */
  const guarded: typeof fetch = async (input, request) => {
    const address = String(input)
    const answer = await ask(address, request)
    if (address.startsWith(`${url}/auth/`) && !address.endsWith('/user')) return answer
    const headers = new Headers(request?.headers)
    const isSigned = headers.get('Authorization') !== `Bearer ${publishableKey}`
    if (!isSigned || !(await refusesToken(answer))) return withoutWebPage(answer)
    const token = await newToken()
    if (!token) return Response.json({ message: 'The session could not be renewed.' }, { status: 504 })
    headers.set('Authorization', `Bearer ${token}`)
    return withoutWebPage(await ask(address, { ...request, headers }))
  }

  const client = createClient(url, publishableKey, {
    auth: { storage, persistSession: !!storage, autoRefreshToken: autoRefresh, detectSessionInUrl: false },
    global: { fetch: guarded, headers: withVersion ? { 'X-Folvane-Version': `${env.edition}/${env.version}` } : {} },
    // Nothing here listens to the backend, but the client asks for a WebSocket class, and Node 20 has none.
    realtime: { transport: class {} as never },
  })
  return client
}
