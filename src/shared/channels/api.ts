import type { AnswerOf, ArgsOf, BookChange, ChannelTable, PayloadOf } from './kinds'

/** How a page reaches the main process. The desktop shell brings it; only the bridge ever holds it. */
export interface Transport {
  request(channel: string, args: unknown[]): Promise<unknown>
  send(channel: string, args: unknown[]): void
  /** Returns the function that removes this listener again. */
  listen(channel: string, listener: (payload: unknown) => void): () => void
}

/** What a bridge is given, under the name `shell`, before its page's own scripts run. */
export interface BridgeShell {
  transport: Transport
  /** As the window was opened with. */
  arguments: string[]
}

const ODD_METHODS = {
  'sent-copy-open': 'openSentCopy',
  'translation-original-page': 'originalPage',
  'translation-original-going': 'originalGoing',
  'translation-original-details': 'originalDetails',
  'translation-check': 'checkTranslationPage',
  'menu-view': 'setMenuView',
  'details-suggested-dismiss': 'dismissDetailsSuggested',
} as const

type Camel<Name> = Name extends `${infer Head}-${infer Rest}` ? `${Head}${Capitalize<Camel<Rest>>}` : Name & string
type Method<Name> = Name extends keyof typeof ODD_METHODS ? (typeof ODD_METHODS)[Name] : Camel<Name>

/** What a page sees of a table: `save-chapter` is `saveChapter`, the event `book-changed` is `onBookChanged`. */
export type ApiOf<Table extends ChannelTable> = {
  [Name in keyof Table['requests'] as Method<Name>]: (
    ...args: ArgsOf<Table['requests'][Name]>
  ) => Promise<AnswerOf<Table['requests'][Name]>>
} & {
  [Name in keyof Table['messages'] as Method<Name>]: (...args: ArgsOf<Table['messages'][Name]>) => void
} & {
  [Name in keyof Table['events'] as Camel<`on-${Name & string}`>]: (
    listener: (payload: PayloadOf<Table['events'][Name]>) => void,
  ) => () => void
}

/** The names of the methods whose requests change the open book. */
export type BookChanges<Table extends ChannelTable> = keyof {
  [Name in keyof Table['requests'] as Table['requests'][Name] extends BookChange ? Method<Name> : never]: true
}

/** Wraps another request. Its arguments are the book's folder, that request's channel, and that request's arguments. */
export const FOR_BOOK = 'for-book'

function methodName(channel: string): string {
  const odd: Record<string, string> = ODD_METHODS
  return odd[channel] ?? channel.replace(/-(.)/g, (_, letter: string) => letter.toUpperCase())
}

export function makeApi<Table extends ChannelTable>(table: Table, transport: Transport): ApiOf<Table> {
  const api: Record<string, unknown> = {}
  for (const [channel, { coerce }] of Object.entries(table.requests))
    api[methodName(channel)] = (...args: unknown[]) => transport.request(channel, coerce ? coerce(...args) : args)
  for (const channel of Object.keys(table.messages))
    api[methodName(channel)] = (...args: unknown[]) => transport.send(channel, args)
  for (const channel of Object.keys(table.events))
    api[methodName(`on-${channel}`)] = (listener: (payload: unknown) => void) => transport.listen(channel, listener)
  return api as ApiOf<Table>
}

/** `makeApi` with `forBook`, which returns the same methods with every request naming that book. */
export function makeApiWithBooks<Table extends ChannelTable>(table: Table, transport: Transport) {
  const forBook = (folder: string) =>
    makeApi(table, { ...transport, request: (channel, args) => transport.request(FOR_BOOK, [folder, channel, args]) })
  return { ...makeApi(table, transport), forBook }
}
