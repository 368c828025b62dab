// The hosted backend in memory. It answers the real client's requests through `fetch`; tests read and set its state.

import { asRecord } from '../../../src/shared/values'
import { BASE_BUCKETS, baseProcedures, baseTables } from './baseSchema'
import { type Call, errorResponse, failure } from './call'
import {
  type Bucket,
  type Caller,
  type Row,
  type Schema,
  type ServerFunction,
  type StoredObject,
  storedBucket,
  type Table,
} from './schema'
import { StubAuth } from './stubAuth'
import { answerObjects } from './stubObjects'
import { answerProcedure, answerRows } from './stubRows'

export interface Held {
  arrived: Promise<void>
  letGo(): void
}

/** Answers one request in the service's place. */
interface Detour {
  takes(call: Call): boolean
  answer(usual: () => Promise<Response>, call: Call): Response | Promise<Response>
}

const endsIn = (ending: string) => (call: Call) => call.path.endsWith(ending)
const isNotAuth = (call: Call) => !call.path.startsWith('/auth/')

async function answerFunction(run: ServerFunction | undefined, call: Call, user: Caller): Promise<Response> {
  if (!run) return failure(404, 'Requested function was not found', { code: 'NOT_FOUND' })
  try {
    const result = await run(asRecord(call.body), user)
    return result instanceof Response ? result : Response.json(result ?? {})
  } catch (error) {
    return Response.json({ error: (error as Error).message }, { status: 400 })
  }
}

export class StubBackend {
  readonly url = 'https://stub.supabase.co'
  readonly key = 'sb_publishable_stub'
  readonly buildSettings = { MRVA_PRODUCTION_URL: this.url, MRVA_PRODUCTION_KEY: this.key }
  /** Every request that was sent, also while offline. */
  readonly log: Call[] = []
  offline = false

  readonly tables: ReturnType<typeof baseTables> & Record<string, Table> = baseTables()
  readonly procedures = baseProcedures()
  readonly functions: Record<string, ServerFunction> = {}
  /** The files of every `storedBucket`, by "bucket/path". */
  readonly objects = new Map<string, StoredObject>()
  readonly buckets: Record<string, Bucket> = Object.fromEntries(
    BASE_BUCKETS.map((name) => [name, storedBucket(this.objects, name)]),
  )
  readonly auth = new StubAuth(({ id }) => this.tables.profiles.rows.push({ id, name: '', kind: 'author' }))
  private readonly detours: Detour[] = []

  /** Adds an area's part of the backend, in the place of whatever has the same name. */
  add(schema: Schema): this {
    for (const kind of ['tables', 'procedures', 'functions', 'buckets'] as const)
      Object.assign(this[kind], schema[kind])
    return this
  }

  /** The account's row of `profiles`, to read or to change. */
  profileOf(email: string): Row {
    const { id } = this.auth.user(email)
    return this.tables.profiles.rows.find((row) => row.id === id)!
  }

  calls(ending: string): Call[] {
    return this.log.filter(endsIn(ending))
  }

  /** The next such request never reaches the service. */
  answerNext(ending: string, answer: () => Response): void {
    this.detours.push({ takes: endsIn(ending), answer: () => answer() })
  }

  failNext(ending: string, status: number, message: string): void {
    this.answerNext(ending, () => failure(status, message))
  }

  /**
   * The connection breaks on the nth request from now (1 is the next), before or after the request takes effect.
   * `call` is set once that has happened, so a loop over n ends when it stays unset.
   */
  failCall(n: number, when: 'before' | 'after', counts: (call: Call) => boolean = isNotAuth) {
    let seen = 0
    const failed = {
      call: undefined as Call | undefined,
      cancel() {
        seen = Infinity
      },
    }
    this.detours.push({
      takes: (call) => counts(call) && ++seen === n,
      async answer(usual, call) {
        failed.call = call
        if (when === 'after') await usual()
        throw new TypeError('fetch failed')
      },
    })
    return failed
  }

  /** The next such request has its effect at once, but its answer stays on the way until it is let go. */
  hold(ending: string): Held {
    let letGo = () => {}
    const released = new Promise<void>((resolve) => (letGo = resolve))
    const arrived = new Promise<void>((resolve) => {
      const answer: Detour['answer'] = async (usual) => {
        const response = await usual()
        resolve()
        return released.then(() => response)
      }
      this.detours.push({ takes: endsIn(ending), answer })
    })
    return { arrived, letGo }
  }

  readonly fetch: typeof fetch = async (address, options) => {
    const call = await this.read(new Request(address, options))
    this.log.push(call)
    if (this.offline) throw new TypeError('fetch failed')
    const place = this.detours.findIndex(({ takes }) => takes(call))
    const [detour] = place < 0 ? [] : this.detours.splice(place, 1)
    if (!detour) return this.answer(call)
    const signal = options?.signal
    const aborted = new Promise<never>((_, reject) => signal?.addEventListener('abort', () => reject(signal.reason)))
    return Promise.race([detour.answer(() => this.answer(call), call), aborted])
  }

  private async read(request: Request): Promise<Call> {
    const { method, headers } = request
    const { origin, pathname: path, searchParams: query } = new URL(request.url)
    if (origin !== this.url) throw new Error(`${origin} is not the backend.`)
    const bytes = Buffer.from(await request.arrayBuffer())
    const isUpload = path.startsWith('/storage/') && method !== 'DELETE'
    const isJson = bytes.length && !isUpload && headers.get('content-type')?.includes('json')
    const body = isJson ? JSON.parse(String(bytes)) : bytes
    const bearer = headers.get('authorization')?.replace('Bearer ', '')
    return { method, path, query, headers, body, bytes, token: bearer === this.key ? undefined : bearer }
  }

  private async answer(call: Call): Promise<Response> {
    const refusal = this.auth.refusalOf(call)
    if (refusal) return refusal
    const [, service, rest = ''] = /^\/(\w+)\/v1\/(.*)$/.exec(call.path) ?? []
    const user = this.auth.sessionOf(call)?.user
    const name = rest.replace(/^(rpc|object)\//, '')
    try {
      if (service === 'storage') return await answerObjects(this.buckets, call, name, user)
      if (call.headers.get('apikey') !== this.key) return failure(401, 'Invalid API key')
      if (service === 'functions') return await answerFunction(this.functions[name], call, user)
      if (rest.startsWith('rpc/')) return await answerProcedure(this.procedures[name], name, call, user)
      if (service === 'rest') return await answerRows(this.tables, name, call, user)
      return this.auth.answer(call, name) ?? failure(404, `The stub has no ${call.path}.`)
    } catch (error) {
      return errorResponse(error)
    }
  }
}
