import { APP_SITE, MAKER_SITE, onHosts } from '../shell/site'
import { compareVersions } from '../versions'

export const NEWS_KIND_IDS = ['news', 'webinar', 'info'] as const

export type NewsKind = (typeof NEWS_KIND_IDS)[number]

/** Times are in milliseconds since 1970. A text that is not given is empty. */
export interface NewsItem {
  id: string
  kind: NewsKind
  title: string
  /** Paragraphs, with a blank line between them. */
  body: string
  /** An https address. */
  url: string
  /** Of the link. */
  label: string
  /** When a live webinar starts. */
  startsAt: number | null
  /** 0 when it is not known. */
  publishedAt: number
  /** Of the release that the item announces. */
  version: string
  /** The name of its picture. */
  image: string
}

export interface NewsList {
  items: NewsItem[]
  /** When it was read from the backend; null for the built-in list. */
  at: number | null
  /** The backend did not answer, and this is the cached list or the built-in one. */
  offline: boolean
}

/** A newer version of the application, to be downloaded by hand. */
export type Release = Pick<NewsItem, 'version' | 'title' | 'url'>

export const BUILT_IN_NEWS: NewsItem = {
  id: 'builtin-about',
  kind: 'info',
  title: 'Folvane',
  body: [
    'A writing app for authors and editors, from Pellow Press. Your book is kept as ordinary files on your own computer: chapters, a private journal, and production notes for you and your editor.',
    'Write on a page that looks like the printed book, pass the book to your editor and back with every change tracked, and proof, print and publish it for paperback and Kindle.',
    'There is no AI inside the app. If you use an AI app of your own, the Folvane connector lets it read your books and suggest changes, which reach you as tracked changes to accept or reject.',
  ].join('\n\n'),
  url: '',
  label: '',
  startsAt: null,
  publishedAt: Date.UTC(2026, 8, 24),
  version: '',
  image: '',
}

export const BUILT_IN_LIST: NewsList = { items: [BUILT_IN_NEWS], at: null, offline: false }

/** An announcement that leads anywhere else is not offered as an update. */
const RELEASE_HOSTS = [MAKER_SITE, APP_SITE].map((site) => new URL(site).hostname)

/** The announcement of the newest version after `own`. */
export function newerRelease(items: NewsItem[], own: string): NewsItem | null {
  let newest: NewsItem | null = null
  for (const item of items)
    if (onHosts(item.url, RELEASE_HOSTS) && compareVersions(item.version, newest?.version ?? own) === 1) newest = item
  return newest
}
