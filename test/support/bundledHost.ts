/*
 * Starts a test host as a packaged Mac application on a shell in memory that carries a scripted
 * updater. The updater is attached and scripted before the host starts, because start-up may
 * already ask it something. The caller gets the host's own members, and with them the updater, its
 * log and a wait for updates to turn on.
 */
import { readFileSync } from 'node:fs'
import { join } from 'node:path'
import { vi } from 'vitest'
import { feedFor } from '../../src/shared/updates/feed'
import { MemoryShell } from './memoryShell'
import { ScriptedUpdater } from './scriptedUpdater'
import { type TestHostOptions, testHost } from './testHost'

export const APP_ID = 'app.folvane.penmark'
export const STABLE_FEED = feedFor(APP_ID)!

interface BundleOptions extends TestHostOptions {
  bundle?: string
  feed?: string
  /** For what start-up itself asks. */
  script?(updater: ScriptedUpdater, shell: MemoryShell): unknown
}

/** The application as a packaged macOS bundle with a scripted update client. */
export async function bundledHost({
  bundle = '/Applications/Folvane Penmark.app',
  feed = STABLE_FEED,
  script,
  ...options
}: BundleOptions = {}) {
  const shell = new MemoryShell(options.platform ?? 'mac')
  const updater = new ScriptedUpdater(bundle, feed)
  shell.updater = updater
  script?.(updater, shell)
  // `options` comes last, so a given platform replaces "mac" here just as it did for the shell
  // above.
  const app = await testHost({ shell, platform: 'mac', build: { packaged: true }, appId: APP_ID, ...options })
  return {
    ...app,
    updater,
    /** The entries of `updates.log`, without their times. */
    logged: () => readFileSync(join(app.dataFolder, 'updates.log'), 'utf8').match(/(?<=^\S+ ).*/gm),
    // Fails if updates are still off after ten seconds.
    turnedOn: () => vi.waitUntil(async () => (await app.api.updatesState()).phase !== 'off', 10_000),
  }
}
