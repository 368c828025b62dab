// Which copies update themselves, and from where. A bundle is allowed one feed, chosen by its identifier.

import { FEED_HOST } from '../shell/site'
import { keyOf } from '../values'

/** A bundle of its own, with its own data, for trying updates. */
export const UPDATE_TEST_APP_ID = 'app.folvane.penmark.updatetest'

const FEEDS = {
  'app.folvane.penmark': '/penmark/stable',
  'app.folvane.penmark.beta': '/penmark/beta',
  'app.folvane.typhane': '/typhane/stable',
  'app.folvane.typhane.beta': '/typhane/beta',
  [UPDATE_TEST_APP_ID]: '/penmark/test',
}

const LOOPBACK_FEED = /^http:\/\/127\.0\.0\.1:\d{2,5}(\/[\w.-]+)*\/?$/

export interface Feed {
  provider: string
  url: string
}

export type OffReason = 'development' | 'windows' | 'no-feed' | 'setting'

export function feedFor(appId: string): string | undefined {
  const known = keyOf(FEEDS, appId)
  return known && `https://${FEED_HOST}${FEEDS[known]}`
}

export function feedAllowed(address: string, appId: string): boolean {
  const trimmed = address.trim()
  if (appId === UPDATE_TEST_APP_ID && LOOPBACK_FEED.test(trimmed)) return true
  return trimmed.replace(/\/+$/, '') === feedFor(appId)
}

/** The two lines of `app-update.yml` that decide whether this copy may update. */
export function readFeedFile(text: string): Feed | undefined {
  const provider = valueIn(text, 'provider')
  const url = valueIn(text, 'url')
  return provider && url ? { provider, url } : undefined
}

function valueIn(text: string, key: keyof Feed): string | undefined {
  const value = new RegExp(`^${key}:(.*)`, 'm').exec(text)?.[1]
  return value?.trim().replace(/^(['"])(.*)\1$/, '$2')
}

interface Copy {
  packaged: boolean
  mac: boolean
  auto: boolean
  feed: Feed | undefined
  appId: string
}

/** Why this copy does not update itself; nothing when it does. */
export function updatesOff({ packaged, mac, auto, feed, appId }: Copy): OffReason | undefined {
  if (!packaged) return 'development'
  if (!mac) return 'windows'
  if (feed?.provider !== 'generic' || !feedAllowed(feed.url, appId)) return 'no-feed'
  return auto ? undefined : 'setting'
}
