// The browser's debugging protocol over its pipe.

import type { Readable, Writable } from 'node:stream'
import type { ProtocolMapping } from 'devtools-protocol/types/protocol-mapping'
import { beginsMessage, decode, encode, HEAD_LENGTH, messageLength } from './cbor'

type Commands = ProtocolMapping.Commands
type Events = ProtocolMapping.Events

/** A longer message makes the browser end the pipe for good, and with it the only way to save. */
const LONGEST_MESSAGE = 99_000_000

export const PAGE_GONE = 'The page stopped before it had finished.'

/** A DevTools session with the browser or one of its pages. */
export interface Session {
  /** Aborted when the target crashes or closes. Pending and later commands then reject. */
  readonly ended: AbortSignal
  ask<M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']): Promise<Commands[M]['returnType']>
  /** For commands that only fail when their page has just gone, and then no longer matter. */
  tell<M extends keyof Commands>(method: M, ...params: Commands[M]['paramsType']): void
  /** Returns the function that removes the listener. */
  on<E extends keyof Events>(event: E, listener: (...params: Events[E]) => void): () => void
  /** The session of a target that this one has attached. */
  child(id: string): Session
}

interface Incoming {
  id?: number
  sessionId?: string
  method?: string
  params?: unknown
  result?: unknown
  error?: { message: string }
}

export function whenEnded(session: Session, listener: () => void): void {
  if (session.ended.aborted) listener()
  else session.ended.addEventListener('abort', listener)
}

/** The first such event that passes the test. Fails when the session ends first. */
export function nextEvent<E extends keyof Events>(
  session: Session,
  event: E,
  test: (...params: Events[E]) => boolean = () => true,
): Promise<Events[E][0]> {
  return new Promise((resolve, reject) => {
    const fail = () => reject(new Error(PAGE_GONE))
    whenEnded(session, fail)
    const stop = session.on(event, (...params) => {
      if (!test(...params)) return
      stop()
      session.ended.removeEventListener('abort', fail)
      resolve(params[0])
    })
  })
}

export function openPipe(toBrowser: Writable, fromBrowser: Readable): Session {
  const receivers = new Map<string | undefined, (message: Incoming) => void>()
  let lastId = 0

  function openSession(sessionId?: string): { session: Session; end(): void } {
    const ending = new AbortController()
    const waiting = new Map<number | undefined, (answer: Incoming) => void>()
    const listeners = new Map<string | undefined, Set<(params: never) => void>>()
    const children = new Map<string, () => void>()

    function end() {
      receivers.delete(sessionId)
      for (const settle of waiting.values()) settle({ error: { message: PAGE_GONE } })
      for (const endChild of children.values()) endChild()
      ending.abort()
    }

    const session: Session = {
      ended: ending.signal,
      ask: (method, ...[params]) =>
        new Promise((resolve, reject) => {
          if (ending.signal.aborted) throw new Error(PAGE_GONE)
          const id = ++lastId
          const bytes = encode({ id, sessionId, method, params })
          if (bytes.length > LONGEST_MESSAGE) throw new Error('This is too large to be shown.')
          waiting.set(id, ({ result, error }) => {
            waiting.delete(id)
            if (error) reject(new Error(error.message))
            else resolve(result as never)
          })
          toBrowser.write(bytes)
        }),
      tell: (method, ...params) => void session.ask(method, ...params).catch(() => {}),
      on(event, listener) {
        const others = listeners.get(event) ?? new Set()
        const added = listener as (params: unknown) => void
        listeners.set(event, others.add(added))
        return () => others.delete(added)
      },
      child(id) {
        const child = openSession(id)
        children.set(id, child.end)
        return child.session
      },
    }

    receivers.set(sessionId, (message) => {
      if (message.id) waiting.get(message.id)?.(message)
      else for (const listener of [...(listeners.get(message.method) ?? [])]) listener(message.params as never)
    })
    session.on('Inspector.targetCrashed', end)
    session.on('Target.detachedFromTarget', ({ sessionId }) => {
      children.get(sessionId)?.()
      children.delete(sessionId)
    })
    return { session, end }
  }

  const browser = openSession()
  readMessages(fromBrowser, (message) => receivers.get(message.sessionId)?.(message))
  fromBrowser.on('close', browser.end).on('error', browser.end)
  toBrowser.on('error', browser.end)
  return browser.session
}

function readMessages(stream: Readable, receive: (message: Incoming) => void): void {
  let begun: Buffer[] = []
  let size = 0
  let wanted = HEAD_LENGTH
  stream.on('data', (chunk: Buffer) => {
    begun.push(chunk)
    size += chunk.length
    if (size < wanted) return
    let rest = Buffer.concat(begun)
    for (;;) {
      // Some other program, or a browser too old for this form. The rest would be waited for in vain.
      if (!beginsMessage(rest)) return void stream.destroy()
      wanted = rest.length < HEAD_LENGTH ? HEAD_LENGTH : messageLength(rest)
      if (rest.length < wanted) break
      // One task per message, so that code awaiting a response can add its listeners before the next event.
      setImmediate((message) => receive(decode(message) as Incoming), rest.subarray(0, wanted))
      rest = rest.subarray(wanted)
    }
    begun = [rest]
    size = rest.length
  })
}
