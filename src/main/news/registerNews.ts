/*
 * Connects the news, its pictures, the update notice and the switches to the host's handlers. The
 * news is fetched anew at each call, and the update notice is drawn from that same list; the
 * switches are loaded once at registration and shared until a refresh.
 */
import type { Release } from '../../shared/news/news'
import { newerRelease } from '../../shared/news/news'
import { type AppSwitches, cleanSwitches, SWITCHES_OFF, switchesNamed } from '../../shared/news/switches'
import { type BackendClient, makeClient } from '../account/backendClient'
import { answerWithin } from '../answerWithin'
import type { Host } from '../host'
import { FEED_LIMIT_MS, sharedLoad } from './feed'
import { newsThumbnail } from './newsThumbnail'
import { productNews } from './productNews'

export function registerNews(host: Host): void {
  host.handle('newsThumbnail', (name) => newsThumbnail(host, name))
  host.handle('productNews', () => productNews(host))
  host.handle('appUpdate', () => appUpdate(host))
}

async function appUpdate(host: Host): Promise<Release | null> {
  const { edition, switches, version } = host.env
  // The news announces the authors' edition.
  if (edition === 'typhane') return null
  // The variable stands in for the build's version, so a release can be tried out: 1.0.0 is news
  // to 0.9.0.
  const item = newerRelease((await productNews(host)).items, switches.MRVA_APP_VERSION || version)
  return item && { version: item.version, title: item.title, url: item.url }
}

export function registerSwitches(host: Host): void {
  const { switches, accountsOn } = host.env
  /** Anonymous, so that the switches are the same for everyone and never wait for a session. */
  let reader: Promise<BackendClient> | undefined

  async function readRows(): Promise<unknown> {
    // Keeps the promise, so that later refreshes use the same client; none is made until the first
    // read.
    reader ??= makeClient(host)
    return (await (await reader).from('app_switches').select('key,on').retry(false)).data
  }

  async function loadSwitches(): Promise<AppSwitches> {
    // A set variable replaces the backend's answer entirely, even when it is empty.
    if (switches.MRVA_SWITCHES !== undefined) return switchesNamed(switches.MRVA_SWITCHES)
    return accountsOn ? cleanSwitches(await answerWithin(FEED_LIMIT_MS, readRows())) : SWITCHES_OFF
  }

  host.handle('appSwitches', sharedLoad(loadSwitches))
}
