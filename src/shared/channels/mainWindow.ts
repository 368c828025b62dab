import * as account from './account'
import * as ai from './ai'
import type { ApiOf, BookChanges } from './api'
import * as book from './book'
import * as club from './club'
import * as cover from './cover'
import * as draft from './draft'
import * as exchange from './exchange'
import * as guided from './guided'
import * as house from './house'
import * as journals from './journals'
import * as news from './news'
import * as orders from './orders'
import * as print from './print'
import * as settings from './settings'
import * as shelf from './shelf'
import * as shell from './shell'
import * as style from './style'
import * as updates from './updates'

/** Every channel between the main window's page and the main process. */
export const MAIN_CHANNELS = {
  requests: {
    ...settings.requests,
    ...book.requests,
    ...draft.requests,
    ...style.requests,
    ...print.requests,
    ...cover.requests,
    ...shelf.requests,
    ...journals.requests,
    ...club.requests,
    ...guided.requests,
    ...exchange.requests,
    ...ai.requests,
    ...house.requests,
    ...orders.requests,
    ...account.requests,
    ...news.requests,
    ...updates.requests,
  },
  messages: {
    ...shell.messages,
    ...book.messages,
    ...print.messages,
    ...club.messages,
  },
  events: {
    ...shell.events,
    ...settings.events,
    ...book.events,
    ...shelf.events,
    ...exchange.events,
    ...ai.events,
    ...house.events,
    ...orders.events,
    ...updates.events,
  },
}

/** The page's argument in a copy of the application that manages publishing houses. */
export const MANAGES_FLAG = '--folvane-manages-houses'

export type MainChannels = typeof MAIN_CHANNELS

/** Its requests are refused while another book is open. Take it when you load a book's data, not when you save. */
export type BookApi = ApiOf<MainChannels>

export type Api = Omit<BookApi, BookChanges<MainChannels>> & {
  forBook(folder: string): BookApi
  managesHouses: boolean
}
