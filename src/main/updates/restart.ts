import type { Updater } from '../../desktop/updater'
import type { Host } from '../host'

/** An ordinary quit, so the page saves first. If the author keeps the window open, a later quit is only a quit. */
export function restart(host: Host, updater: Updater, executable = updater.executable): void {
  updater.runAfterQuit(executable)
  host.quit(() => updater.runAfterQuit(undefined))
}
