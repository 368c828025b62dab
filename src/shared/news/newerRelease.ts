import { APP_SITE, MAKER_SITE, onHosts } from '../shell/site'
import { compareVersions } from '../versions'
import type { NewsItem } from './news'

/** An announcement that leads anywhere else is not offered as an update. */
const RELEASE_HOSTS = [MAKER_SITE, APP_SITE].map((site) => new URL(site).hostname)

/** The announcement of the newest version after `own`. */
export function newerRelease(items: NewsItem[], own: string): NewsItem | null {
  let newest: NewsItem | null = null
  for (const item of items)
    if (onHosts(item.url, RELEASE_HOSTS) && compareVersions(item.version, newest?.version ?? own) === 1) newest = item
  return newest
}
