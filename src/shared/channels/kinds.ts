// The three kinds of channel. A declaration is mostly a type: all it holds at run time is its coercion.

// biome-ignore lint/suspicious/noExplicitAny: the bound for "any function"
export type Signature = (...args: any[]) => unknown

/** The page asks; the main process answers or refuses. */
export interface RequestChannel<F extends Signature = Signature> {
  /** Settles loose arguments in the bridge, before they are sent. */
  coerce?: (...args: Parameters<F>) => Parameters<F>
  signature?: F
}

export interface BookChange {
  changesBook: true
}

/** The page tells; nothing comes back. */
export interface MessageChannel<F extends Signature = Signature> {
  signature?: F
}

/** The main process tells the page. */
export interface EventChannel<Payload = unknown> {
  payload?: Payload
}

/** All channels of one kind of window. */
export interface ChannelTable {
  requests: Record<string, RequestChannel>
  messages: Record<string, MessageChannel>
  events: Record<string, EventChannel>
}

export function request<F extends Signature>(coerce?: RequestChannel<F>['coerce']): RequestChannel<F> {
  return { coerce }
}

/** A request that changes the open book. The window's types offer it only through `api.forBook`. */
export function bookChange<F extends Signature>(coerce?: RequestChannel<F>['coerce']): RequestChannel<F> & BookChange {
  return { coerce, changesBook: true }
}

export function message<F extends Signature>(): MessageChannel<F> {
  return {}
}

export function event<Payload>(): EventChannel<Payload> {
  return {}
}

export type ArgsOf<Channel extends MessageChannel> = Parameters<NonNullable<Channel['signature']>>
export type AnswerOf<Channel extends RequestChannel> = ReturnType<NonNullable<Channel['signature']>>
export type PayloadOf<Channel> = Channel extends EventChannel<infer Payload> ? Payload : never
