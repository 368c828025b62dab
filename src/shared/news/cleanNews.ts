import { isUuid } from '../ids'
import { hostOf } from '../shell/site'
import { asList, asRecord, asText, isNumber, oneOf, squeeze } from '../values'
import { VERSION } from '../versions'
import { NEWS_KIND_IDS, type NewsItem } from './news'

export const MAX_NEWS = 60
const MAX_URL = 2000
/** A session still counts as coming up while it may be running. */
const UPCOMING_WINDOW_MS = 2 * 60 * 60 * 1000

/** An https address in its usual written form, else the empty text. */
export function safeUrl(value: unknown): string {
  const address = asText(value)
  return address.length <= MAX_URL && hostOf(address.trim())?.includes('.') ? new URL(address.trim()).href : ''
}

export function isNewsPictureName(value: unknown): value is string {
  return typeof value === 'string' && isUuid(/^(.*)\.(?:png|jpg)$/.exec(value)?.[1])
}

function text(value: unknown, most: number): string {
  return asText(value)
    .replace(/\r\n?/g, '\n')
    .replace(/[\0-\x08\v-\x1f\x7f]/g, '')
    .replace(/\n{3,}/g, '\n\n')
    .trim()
    .slice(0, most)
}

function time(value: unknown): number | null {
  const moment = typeof value === 'string' ? Date.parse(value) : value
  return isNumber(moment) ? moment : null
}

function cleanItem(value: unknown): NewsItem | undefined {
  const row = asRecord(value)
  const id = text(row.id, 64)
  const kind = oneOf(NEWS_KIND_IDS, row.kind)
  const title = squeeze(text(row.title, 120))
  if (!id || !kind || !title) return undefined
  const version = asText(row.version)
  return {
    id,
    kind,
    title,
    body: text(row.body, 1200),
    url: safeUrl(row.url),
    label: squeeze(text(row.label, 24)),
    startsAt: time(row.startsAt ?? row.starts_at),
    publishedAt: time(row.publishedAt ?? row.published_at) ?? 0,
    version: VERSION.test(version) ? version : '',
    image: isNewsPictureName(row.image) ? row.image : '',
  }
}

/** Cleans the backend's rows or the cached list. Upcoming items come first, soonest first; then the latest. */
export function cleanNews(rows: unknown, now: number): NewsItem[] {
  const items = asList(rows)
    .slice(0, 2 * MAX_NEWS)
    .flatMap((row) => cleanItem(row) ?? [])
  const start = (item: NewsItem) => item.startsAt ?? -Infinity
  const isUpcoming = (item: NewsItem) => start(item) > now - UPCOMING_WINDOW_MS
  return [
    ...items.filter(isUpcoming).sort((a, b) => start(a) - start(b)),
    ...items.filter((item) => !isUpcoming(item)).sort((a, b) => b.publishedAt - a.publishedAt),
  ].slice(0, MAX_NEWS)
}
