import type { ShellWindow, WindowOptions } from '../desktop/port'
import { channelOf, FOR_BOOK } from '../shared/channels/api'
import type { AnswerOf, ArgsOf, ChannelTable, PayloadOf } from '../shared/channels/kinds'
import { refuse } from '../shared/errors'
import { asText } from '../shared/values'
import { logFailure } from './logFailure'

type Handler = (...args: unknown[]) => unknown

/**
 * The main process's side of a table of channels. The argument types only describe what our own pages send: anything
 * that selects a file or grants a right must still be validated.
 */
export interface Channels<Table extends ChannelTable> {
  handle<Name extends keyof Table['requests'] & string>(
    method: Name,
    handler: (
      ...args: ArgsOf<Table['requests'][Name]>
    ) => AnswerOf<Table['requests'][Name]> | Promise<AnswerOf<Table['requests'][Name]>>,
  ): void
  on<Name extends keyof Table['messages'] & string>(
    method: Name,
    listener: (...args: ArgsOf<Table['messages'][Name]>) => unknown,
  ): void
  /** Call before the window opens, so that a forgotten handler fails every test, and not an author's command. */
  assertAllHandled(): void
  /** For the options of the window whose page speaks on these channels. */
  dispatch: Pick<WindowOptions, 'onRequest' | 'onMessage'>
}

/** Tells the page of a window, which speaks on this table of channels. */
export function sendEvent<Table extends ChannelTable, Name extends keyof Table['events'] & string>(
  window: ShellWindow | undefined,
  _table: Table,
  event: Name,
  payload: PayloadOf<Table['events'][Name]>,
): void {
  window?.send(channelOf(event), payload)
}

/** Calls a request's handler, now or later, or throws to refuse it. `folder` is the book that it names, if any. */
export type Guard = (request: { channel: string; args: unknown[]; folder?: string }, handler: () => unknown) => unknown

export function makeChannels<Table extends ChannelTable>(
  table: Table,
  guard: Guard = (_, handler) => handler(),
): Channels<Table> {
  const handlers = new Map<string, Handler>()
  const listeners = new Map<string, Handler>()

  function register(into: Map<string, Handler>, method: string, handler: Handler): void {
    const channel = channelOf(method)
    if (into.has(channel)) throw new Error(`The channel ${channel} is registered twice.`)
    into.set(channel, handler)
  }

  function answer(channel: string, args: unknown[], folder?: string): unknown {
    return guard({ channel, args, folder }, () =>
      (handlers.get(channel) ?? refuse('There is no such request.'))(...args),
    )
  }

  function answerForBook([folder, channel, args]: unknown[]): unknown {
    return answer(asText(channel), Array.isArray(args) ? args : [], asText(folder))
  }

  async function deliver(channel: string, args: unknown[]): Promise<void> {
    await listeners.get(channel)?.(...args)
  }

  return {
    handle: (method, handler) => register(handlers, method, handler as Handler),
    on: (method, listener) => register(listeners, method, listener as Handler),
    assertAllHandled() {
      const unhandled = [
        ...Object.keys(table.requests).filter((method) => !handlers.has(channelOf(method))),
        ...Object.keys(table.messages).filter((method) => !listeners.has(channelOf(method))),
      ]
      if (unhandled.length > 0) throw new Error(`Nothing handles ${unhandled.join(', ')}.`)
    },
    dispatch: {
      onRequest: async (channel, args) => (channel === FOR_BOOK ? answerForBook(args) : answer(channel, args)),
      onMessage: (channel, args) => void deliver(channel, args).catch(logFailure),
    },
  }
}
