// One end of an RPC connection over any ordered text channel. The main process and the pages share this code.

import { errorText } from '../../shared/errors'
import { fromWire, toWire } from './wire'

export interface Handlers {
  onRequest(channel: string, args: unknown[]): unknown
  onMessage(channel: string, args: unknown[]): void
}

export interface Peer {
  request(channel: string, args: unknown[]): Promise<unknown>
  send(channel: string, args: unknown[]): void
  /** Takes what the other end has posted. */
  receive(piece: string): void
  /** Rejects all pending requests. */
  end(reason: string): void
}

type Envelope =
  | { kind: 'message'; channel: string; args: unknown[] }
  | { kind: 'request'; id: number; channel: string; args: unknown[] }
  | { kind: 'answer'; id: number; value: unknown }
  | { kind: 'failure'; id: number; message: string }

/** In characters. With larger pieces, the page needs up to three times as long for a whole message. */
const PIECE = 250_000
const MORE = '+'
const LAST = '.'

export function makePeer(post: (piece: string) => void, handlers: Handlers): Peer {
  const waiting = new Map<number, { resolve(value: unknown): void; reject(failure: Error): void }>()
  let lastId = 0
  let begun = ''

  function deliver(envelope: Envelope) {
    let rest = toWire(envelope)
    while (rest.length > PIECE) {
      // Never split a surrogate pair: each piece must be valid UTF-16.
      const cut = (rest.codePointAt(PIECE - 1) ?? 0) > 0xffff ? PIECE - 1 : PIECE
      post(MORE + rest.slice(0, cut))
      rest = rest.slice(cut)
    }
    post(LAST + rest)
  }

  async function answer(id: number, channel: string, args: unknown[]) {
    try {
      deliver({ kind: 'answer', id, value: await handlers.onRequest(channel, args) })
    } catch (failure) {
      deliver({ kind: 'failure', id, message: errorText(failure) })
    }
  }

  function open(envelope: Envelope) {
    if (envelope.kind === 'message') return handlers.onMessage(envelope.channel, envelope.args)
    if (envelope.kind === 'request') return void answer(envelope.id, envelope.channel, envelope.args)
    const caller = waiting.get(envelope.id)
    waiting.delete(envelope.id)
    if (envelope.kind === 'answer') caller?.resolve(envelope.value)
    else caller?.reject(new Error(envelope.message))
  }

  return {
    request: (channel, args) =>
      new Promise((resolve, reject) => {
        const id = ++lastId
        waiting.set(id, { resolve, reject })
        deliver({ kind: 'request', id, channel, args })
      }),
    send: (channel, args) => deliver({ kind: 'message', channel, args }),
    receive(piece) {
      const text = begun + piece.slice(1)
      begun = piece[0] === MORE ? text : ''
      if (piece[0] === LAST) open(fromWire(text) as Envelope)
    },
    end(reason) {
      for (const caller of waiting.values()) caller.reject(new Error(reason))
      waiting.clear()
    },
  }
}

type Args<F> = F extends (...args: infer A) => unknown ? A : never
type Answer<F> = F extends (...args: never[]) => infer R ? Awaited<R> : never

/** The functions that the other end serves. `tell` is fire-and-forget. */
export interface Remote<Calls> {
  ask<Name extends keyof Calls & string>(name: Name, ...args: Args<Calls[Name]>): Promise<Answer<Calls[Name]>>
  tell<Name extends keyof Calls & string>(name: Name, ...args: Args<Calls[Name]>): void
}

export function remote<Calls>(peer: Pick<Peer, 'request' | 'send'>): Remote<Calls> {
  return {
    ask: (name, ...args) => peer.request(name, args) as never,
    tell: (name, ...args) => peer.send(name, args),
  }
}

/** Serves an object's own functions by their names. */
export function serving<Calls extends object>(calls: Calls): Handlers {
  function call(name: string, args: unknown[]) {
    const served: unknown = Object.hasOwn(calls, name) && calls[name as keyof Calls]
    if (typeof served !== 'function') throw new Error(`There is no function “${name}” to call.`)
    return served(...args)
  }
  return { onRequest: call, onMessage: call }
}
