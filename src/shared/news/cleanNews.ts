/*
 * Turns a list of unknown shape into complete news items, in the order in which they are shown.
 * Rows without an id, a known kind or a title are dropped, while other unusable fields fall back
 * to an empty text, null or 0. Times are read under both spellings of their names, so a list that
 * was already cleaned can pass through again.
 */
import { isUuid } from '../ids'
import { safeUrl } from '../shell/site'
import { asList, asRecord, asText, cleanParagraphs, isNumber, oneOf, paragraphsAsLine } from '../values'
import { VERSION } from '../versions'
import { NEWS_KIND_IDS, type NewsItem } from './news'

export const MAX_NEWS = 60
/** A session still counts as coming up while it may be running. */
const UPCOMING_WINDOW_MS = 2 * 60 * 60 * 1000

export function isNewsPictureName(value: unknown): value is string {
  // Without a match the captured name is undefined, which `isUuid` refuses; "../x.png" fails
  // because "../x" is no UUID.
  return typeof value === 'string' && isUuid(/^(.*)\.(?:png|jpg)$/.exec(value)?.[1])
}

function time(value: unknown): number | null {
  const moment = typeof value === 'string' ? Date.parse(value) : value
  return isNumber(moment) ? moment : null
}

function cleanItem(value: unknown): NewsItem | undefined {
  const row = asRecord(value)
  const id = cleanParagraphs(row.id, 64)
  const kind = oneOf(NEWS_KIND_IDS, row.kind)
  const title = paragraphsAsLine(row.title, 120)
  if (!id || !kind || !title) return undefined
  const version = asText(row.version)
  return {
    id,
    kind,
    title,
    body: cleanParagraphs(row.body, 1200),
    url: safeUrl(row.url),
    label: paragraphsAsLine(row.label, 24),
    startsAt: time(row.startsAt ?? row.starts_at),
    publishedAt: time(row.publishedAt ?? row.published_at) ?? 0,
    version: VERSION.test(version) ? version : '',
    image: isNewsPictureName(row.image) ? row.image : '',
  }
}

/** Cleans the backend's rows or the cached list. Upcoming items come first, soonest first; then the latest. */
export function cleanNews(rows: unknown, now: number): NewsItem[] {
  // Cut before cleaning to bound the work, at twice the limit so that some rows may be dropped.
  const items = asList(rows)
    .slice(0, 2 * MAX_NEWS)
    .flatMap((row) => cleanItem(row) ?? [])
  // An item without a start can never count as upcoming, so the subtraction in the first sort
  // meets only real times.
  const start = (item: NewsItem) => item.startsAt ?? -Infinity
  const isUpcoming = (item: NewsItem) => start(item) > now - UPCOMING_WINDOW_MS
  return [
    ...items.filter(isUpcoming).sort((a, b) => start(a) - start(b)),
    ...items.filter((item) => !isUpcoming(item)).sort((a, b) => b.publishedAt - a.publishedAt),
  ].slice(0, MAX_NEWS)
}
