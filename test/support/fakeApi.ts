import { channelOf, FOR_BOOK, makeApiWithBooks } from '../../src/shared/channels/api'
import type { AnswerOf, ArgsOf, PayloadOf } from '../../src/shared/channels/kinds'
import { type Api, MAIN_CHANNELS, type MainChannels } from '../../src/shared/channels/mainWindow'

type Requests = MainChannels['requests']
type Calls = Requests & MainChannels['messages']
type Events = MainChannels['events']

/** What the main process does with a request. To throw is to refuse. */
type Answerer<Name extends keyof Requests> = (
  ...args: ArgsOf<Requests[Name]>
) => AnswerOf<Requests[Name]> | Promise<AnswerOf<Requests[Name]>>

export type Script = { [Name in keyof Requests]?: Answerer<Name> }

export interface FakeApi {
  api: Api
  /** Adds to the script, or replaces answers in it. */
  answer(script: Script): void
  /** Holds back the answer to the next request by this name, which is worked out at once, until it is let go. */
  hold(method: keyof Requests): () => void
  /** The arguments of every request or message by this name, oldest first. */
  calls<Name extends keyof Calls>(method: Name): ArgsOf<Calls[Name]>[]
  emit<Name extends keyof Events>(event: Name, payload: PayloadOf<Events[Name]>): void
}

/** The main window's `api` over a scripted main process. A request that the script does not know is refused. */
export function fakeApi(firstScript: Script = {}): FakeApi {
  const script = new Map<string, (...args: unknown[]) => unknown>()
  const calls: { channel: string; args: unknown[] }[] = []
  const held = new Map<string, Promise<void>>()
  const listeners = new Set<{ channel: string; listener: (payload: unknown) => void }>()

  function answer(more: Script): void {
    for (const [method, answerer] of Object.entries(more)) script.set(channelOf(method), answerer as never)
  }
  answer(firstScript)

  // Everything is copied on its way, as it is over the real bridge.
  const api = makeApiWithBooks(MAIN_CHANNELS, {
    async request(sent, sentArgs) {
      const [, channel, args] = (sent === FOR_BOOK ? sentArgs : [null, sent, sentArgs]) as [unknown, string, unknown[]]
      calls.push({ channel, args })
      const answerer = script.get(channel)
      if (!answerer) throw new Error(`The script has no answer for ${channel}.`)
      const letGo = held.get(channel)
      held.delete(channel)
      try {
        return structuredClone(await answerer(...structuredClone(args)))
      } finally {
        await letGo
      }
    },
    send: (channel, args) => void calls.push({ channel, args }),
    listen(channel, listener) {
      const entry = { channel, listener }
      listeners.add(entry)
      return () => void listeners.delete(entry)
    },
  })

  return {
    api: { ...api, managesHouses: false },
    answer,
    hold(method) {
      let letGo = () => {}
      held.set(channelOf(method), new Promise((resolve) => (letGo = resolve)))
      return letGo
    },
    calls: (method) => calls.filter((call) => call.channel === channelOf(method)).map((call) => call.args as never),
    emit(event, payload) {
      for (const entry of [...listeners])
        if (entry.channel === channelOf(event)) entry.listener(structuredClone(payload))
    },
  }
}
