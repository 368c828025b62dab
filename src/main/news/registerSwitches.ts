/*
 * Answers `app-switches` with the app's switches. An `MRVA_SWITCHES` setting decides alone and
 * spares the server; otherwise the `app_switches` rows are read within a time limit, or
 * `SWITCHES_OFF` holds when accounts are off.
 */
import { type AppSwitches, cleanSwitches, SWITCHES_OFF, switchesNamed } from '../../shared/news/switches'
import { type BackendClient, makeClient } from '../account/backendClient'
import { answerWithin } from '../answerWithin'
import type { Host } from '../host'
import { FEED_LIMIT_MS, sharedLoad } from './feed'

export function registerSwitches(host: Host): void {
  const { switches, accountsOn } = host.env
  /** Anonymous, so that the switches are the same for everyone and never wait for a session. */
  let reader: Promise<BackendClient> | undefined

  async function readRows(): Promise<unknown> {
    // The promise is kept rather than the client, so overlapping reads share one client.
    reader ??= makeClient(host)
    return (await (await reader).from('app_switches').select('key,on').retry(false)).data
  }

  async function loadSwitches(): Promise<AppSwitches> {
    if (switches.MRVA_SWITCHES !== undefined) return switchesNamed(switches.MRVA_SWITCHES)
    return accountsOn ? cleanSwitches(await answerWithin(FEED_LIMIT_MS, readRows())) : SWITCHES_OFF
  }

  host.handle('app-switches', sharedLoad(loadSwitches))
}
