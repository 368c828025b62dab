/*
 * Decides whether this build can update itself, holds the one state the page is shown, and answers
 * the page's requests. `apply` weighs build, platform, feed and setting, loads the client when
 * updates are first on, and starts or stops its schedule. The client then reports back through
 * `tell`, which replaces the state and sends it to the window. The start and each later choice go
 * through one queue, so two runs of `apply` never overlap.
 */
import { makeQueue } from '../../shared/queue'
import { type Feed, type OffReason, updatesOff } from '../../shared/updates/feed'
import { UPDATES_AT_START, type UpdatesState } from '../../shared/updates/state'
import { compact, onlyTrue } from '../../shared/values'
import type { Host } from '../host'
import { builtInFeed } from './bundle'
import { makeMover, restart } from './move'
import { type RunningClient, runClient } from './runningClient'
import { updateLog } from './updateLog'

/** Registers the channels synchronously. The rest runs while the window opens, and never rejects. */
export async function registerUpdates(host: Host): Promise<void> {
  const { packaged, appId, version, dataFolder } = host.env
  const mac = host.shell.platform === 'mac'
  // Without an updater there is no mover and no client, and `install` does nothing.
  const updater = packaged && mac ? host.shell.updater : undefined
  const log = updateLog(dataFolder)
  const mover = updater && makeMover(host, updater, log)
  // A choice made while the client is still loading must have the last word.
  const inTurn = makeQueue()
  let state = UPDATES_AT_START
  let client: RunningClient | undefined

  function tell(changes: Partial<UpdatesState>): void {
    // An undefined value in `changes` still overrides the old one, which is how going idle clears
    // the version and the percentage.
    state = compact({ ...state, ...changes })
    host.window.send('onUpdatesState', state)
  }

  function logStanding(off: OffReason | undefined, feed: Feed | undefined): void {
    if (!off) log.info(`updating on: ${feed?.url} (app ${appId}, version ${version})`)
    else if (off !== 'setting') log.info(`updating off: ${off}${feed ? ` (feed ${feed.url}, app ${appId})` : ''}`)
    if (mover && mover.from !== 'applications')
      log.warn(
        `running from ${mover.from} (${mover.bundle}): an update cannot go in from here; the line offers Move to Applications`,
      )
  }

  async function apply(auto: boolean): Promise<void> {
    const feed = updater && builtInFeed(updater)
    const off = updatesOff({ packaged, mac, auto, feed, appId })
    if (packaged) logStanding(off, feed)
    // Off by the setting alone still counts as able, since the page can turn it on again.
    state = compact({ ...state, can: !off || off === 'setting', auto, from: mover?.from })
    if (updater && feed && !off) {
      // The state is handed over as a function because `tell` replaces the object, and a copy
      // would go stale.
      client ??= await runClient(feed.url, { updater, dataFolder, log, state: () => state, tell })
      // Only off becomes idle: turning updates on twice must not wipe out a download that is
      // running or ready.
      if (state.phase === 'off') tell({ phase: 'idle' })
      client.schedule.start()
    } else {
      client?.schedule.stop()
      // A finished download stays on offer after updates are turned off.
      tell({ phase: state.phase === 'ready' ? 'ready' : 'off' })
    }
  }

  async function setAuto(auto: boolean): Promise<UpdatesState> {
    await host.settings.update({ updatesOff: onlyTrue(!auto) })
    await apply(auto)
    return state
  }

  function install(): void {
    if (!updater || state.phase !== 'ready') return
    log.info('restart now')
    restart(host, updater)
  }

  host.handle('updatesState', () => state)
  host.handle('updatesCheck', () => client?.check('Check for updates'))
  host.handle('updatesSetAuto', (auto) => inTurn(() => setAuto(auto !== false)))
  host.handle('updatesLater', () => tell({ later: true }))
  host.handle('updatesInstall', install)
  host.handle('updatesMove', () => mover?.moveToApplications() ?? null)

  await inTurn(async () => apply(!(await host.settings.get()).updatesOff)).catch(log.error)
  // Comes last because the question waits for the window and an answer, and updating should not
  // wait with it.
  await mover?.askToMove().catch(log.error)
}
