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

/** What a page sees of a table. It keeps the table's keys, so that an editor leads from a call to its channel. */
export type ApiOf<Table extends ChannelTable> = {
  [Name in keyof Table['requests']]: (
    ...args: ArgsOf<Table['requests'][Name]>
  ) => Promise<AnswerOf<Table['requests'][Name]>>
} & {
  [Name in keyof Table['messages']]: (...args: ArgsOf<Table['messages'][Name]>) => void
} & {
  [Name in keyof Table['events']]: (listener: (payload: PayloadOf<Table['events'][Name]>) => void) => () => void
}

/** The names of the requests that change the open book. */
export type BookChanges<Table extends ChannelTable> = keyof {
  [Name in keyof Table['requests'] as Table['requests'][Name] extends BookChange ? Name : never]: true
}

/** Wraps another request. Its arguments are the book's folder, that request's channel, and that request's arguments. */
export const FOR_BOOK = 'for-book'

const ODD_CHANNELS: Record<string, string> = {
  openSentCopy: 'sent-copy-open',
  originalPage: 'translation-original-page',
  originalGoing: 'translation-original-going',
  originalDetails: 'translation-original-details',
  checkTranslationPage: 'translation-check',
  setMenuView: 'menu-view',
  dismissDetailsSuggested: 'details-suggested-dismiss',
}

/** What a request, message or event is called between the processes: `saveChapter` goes as `save-chapter`. */
export function channelOf(method: string): string {
  return (
    ODD_CHANNELS[method] ??
    method.replace(/^on(?=[A-Z])/, '').replace(/[A-Z]/g, (letter, at) => `${at > 0 ? '-' : ''}${letter.toLowerCase()}`)
  )
}

/** Each channel's name is worked out when it is used: there are hundreds, and every book gets an api of its own. */
export function makeApi<Table extends ChannelTable>(table: Table, transport: Transport): ApiOf<Table> {
  const api: Record<string, unknown> = {}
  for (const [method, { coerce }] of Object.entries(table.requests))
    api[method] = (...args: unknown[]) => transport.request(channelOf(method), coerce ? coerce(...args) : args)
  for (const method of Object.keys(table.messages))
    api[method] = (...args: unknown[]) => transport.send(channelOf(method), args)
  for (const method of Object.keys(table.events))
    api[method] = (listener: (payload: unknown) => void) => transport.listen(channelOf(method), listener)
  return api as ApiOf<Table>
}

/** `makeApi` with `forBook`, which returns the same methods with every request naming that book. */
export function makeApiWithBooks<Table extends ChannelTable>(table: Table, transport: Transport) {
  const forBook = (folder: string) =>
    makeApi(table, { ...transport, request: (channel, args) => transport.request(FOR_BOOK, [folder, channel, args]) })
  return { ...makeApi(table, transport), forBook }
}
