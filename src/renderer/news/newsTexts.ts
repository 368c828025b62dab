import type { NewsItem, NewsKind } from '../../shared/news/news'
import { paragraphsOf } from '../../shared/values'

export const NEWS_KINDS: readonly { kind: NewsKind; label: string; empty?: string }[] = [
  { kind: 'news', label: 'What’s New', empty: 'No news just now.' },
  {
    kind: 'webinar',
    label: 'Webinars',
    empty: 'No webinars are listed yet. Recordings and upcoming live sessions will appear here.',
  },
  { kind: 'info', label: 'About the App' },
]

export function isToCome(item: NewsItem, now: number): item is NewsItem & { startsAt: number } {
  return item.startsAt !== null && item.startsAt > now
}

export function newsLinkLabel(item: NewsItem, now: number): string {
  if (item.label) return item.label
  if (item.kind !== 'webinar') return 'Read More'
  return isToCome(item, now) ? 'Register' : 'Watch'
}

/** The point after an initial, as in “J. R. Hartley”, ends no sentence. */
const SENTENCE = /^.*?(?:[!?]|(?<!(?:^|[\s.])\p{Lu})\.)(?=\s|$)/su

export function firstSentence(body: string, most = 160): string {
  const [paragraph = ''] = paragraphsOf(body)
  const sentence = SENTENCE.exec(paragraph)?.[0] ?? paragraph
  return sentence.length > most ? `${sentence.slice(0, most - 1).trimEnd()}…` : sentence
}

export function newsDate(time: number): string {
  return new Date(time).toLocaleDateString(undefined, { day: 'numeric', month: 'long', year: 'numeric' })
}

export function liveTime(time: number): string {
  return new Date(time).toLocaleString(undefined, {
    weekday: 'long',
    day: 'numeric',
    month: 'long',
    hour: 'numeric',
    minute: '2-digit',
    timeZoneName: 'short',
  })
}

export function offlineSays(at: number | null): string {
  return at === null
    ? 'No internet just now: news and webinars will be here when there is.'
    : `No internet just now: this is the list as of ${newsDate(at)}.`
}
