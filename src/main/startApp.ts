import { setJournalsRoot } from '../core/book/journals'
import type { Shell } from '../desktop/port'
import { registerBook } from './book/registerBook'
import { type Host, makeHost } from './host'
import { logFailure } from './logFailure'
import { registerPrint } from './print/registerPrint'
import { registerSettings } from './settings/registerSettings'
import type { Environment } from './shell/environment'
import { registerLinks } from './shell/links'
import { registerMenu } from './shell/registerMenu'

/** Ends when the main window's page has loaded. Every channel is there before the page can call it. */
export async function startApp(shell: Shell, env: Environment): Promise<Host> {
  setJournalsRoot(env.journalsRoot)
  const host = makeHost(shell, env)
  registerBook(host)
  registerSettings(host)
  registerLinks(host)
  host.handle('account-status', (fresh) => host.accountStatus(fresh !== false))
  // Without accounts the slot is known already, and nothing can land in that of nobody.
  if (!env.accountsOn) await host.accountStatus().catch(logFailure)
  registerPrint(host)
  await registerMenu(host)
  await host.window.ensure()
  return host
}
