// The hosted backend in memory. It returns the real client's requests through `fetch`; tests read and set its state.

import { type Call, failure } from './call'
import { StubAuth, type User } from './stubAuth'
import { answerObjects, type Objects } from './stubObjects'
import { answerRows, type Row, type Table } from './stubRows'

/** To throw is to refuse. */
export type Procedure = (args: unknown, user: User | undefined) => unknown

export interface Held {
  arrived: Promise<void>
  letGo(): void
}

/** Takes the next request whose path has this ending. */
type Detour = { ending: string; answer(usual: () => Response): Response | Promise<Response> }

export class StubBackend {
  readonly url = 'https://stub.supabase.co'
  readonly key = 'sb_publishable_stub'
  readonly buildSettings = { MRVA_PRODUCTION_URL: this.url, MRVA_PRODUCTION_KEY: this.key }
  /** Every request that was sent, also while offline. */
  readonly log: Call[] = []
  offline = false

  readonly profiles: Table = { rows: [], allows: (row, user) => row.id === user?.id }
  readonly auth = new StubAuth(({ id }) => this.profiles.rows.push({ id, name: '', kind: 'author' }))
  readonly tables: Record<string, Table> = {
    profiles: this.profiles,
    product_news: { rows: [] },
    print_specs: { rows: [] },
    app_switches: { rows: [] },
  }
  readonly procedures: Record<string, Procedure> = { is_house: () => false, accept_invitations: () => null }
  readonly objects: Objects = new Map()
  private readonly detours: Detour[] = []

  /** The account's row of `profiles`, to read or to change. */
  profileOf(email: string): Row {
    const { id } = this.auth.user(email)
    return this.profiles.rows.find((row) => row.id === id)!
  }

  calls(ending: string): Call[] {
    return this.log.filter(({ path }) => path.endsWith(ending))
  }

  /** The next such request never reaches the service. */
  answerNext(ending: string, answer: () => Response): void {
    this.detours.push({ ending, answer })
  }

  failNext(ending: string, status: number, message: string): void {
    this.answerNext(ending, () => failure(status, message))
  }

  /** The next such request has its effect at once, but its answer stays on the way until it is let go. */
  hold(ending: string): Held {
    let letGo = () => {}
    const released = new Promise<void>((resolve) => (letGo = resolve))
    const arrived = new Promise<void>((resolve) => {
      const answer: Detour['answer'] = (usual) => {
        const response = usual()
        resolve()
        return released.then(() => response)
      }
      this.detours.push({ ending, answer })
    })
    return { arrived, letGo }
  }

  readonly fetch: typeof fetch = async (address, options) => {
    const call = await this.read(new Request(address, options))
    this.log.push(call)
    if (this.offline) throw new TypeError('fetch failed')
    const place = this.detours.findIndex(({ ending }) => call.path.endsWith(ending))
    const [detour] = place < 0 ? [] : this.detours.splice(place, 1)
    if (!detour) return this.answer(call)
    const signal = options?.signal
    const aborted = new Promise<never>((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
    return Promise.race([detour.answer(() => this.answer(call)), aborted])
  }

  private async read(request: Request): Promise<Call> {
    const { method, headers } = request
    const { origin, pathname: path, searchParams: query } = new URL(request.url)
    if (origin !== this.url) throw new Error(`${origin} is not the backend.`)
    const bytes = Buffer.from(await request.arrayBuffer())
    const body = bytes.length && headers.get('content-type')?.includes('json') ? JSON.parse(String(bytes)) : bytes
    const bearer = headers.get('authorization')?.replace('Bearer ', '')
    return { method, path, query, headers, body, token: bearer === this.key ? undefined : bearer }
  }

  private answer(call: Call): Response {
    const [, service, rest = ''] = /^\/(\w+)\/v1\/(.*)$/.exec(call.path) ?? []
    const user = this.auth.sessionOf(call)?.user
    const unknown = failure(404, `The stub has no ${call.path}.`)

    if (service === 'storage') return answerObjects(this.objects, call, rest.replace(/^object\//, ''), !!user)
    if (call.headers.get('apikey') !== this.key) return failure(401, 'Invalid API key')
    if (service === 'auth') return this.auth.answer(call, rest) ?? unknown
    const table = this.tables[rest]
    if (table) return answerRows(table, call, user)
    const procedure = this.procedures[rest.replace(/^rpc\//, '')]
    if (!procedure) return unknown
    try {
      return Response.json(procedure(call.body, user) ?? null)
    } catch (refusal) {
      return failure(400, (refusal as Error).message)
    }
  }
}
