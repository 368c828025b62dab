import type { Shell, ShellWindow } from '../desktop/port'
import { ACCOUNTS_OFF, type AccountStatus } from '../shared/account/status'
import type { MainChannels } from '../shared/channels/mainWindow'
import { type CurrentBook, makeCurrentBook } from './book/currentBook'
import { type Channels, makeChannels } from './channels'
import { logFailure } from './logFailure'
import { makeSettingsStore, type SettingsStore } from './settings/settingsStore'
import { LOCAL_SLOT } from './settings/slots'
import type { Environment } from './shell/environment'
import { type Opened, openInBrowser } from './shell/links'
import { type MainWindow, makeMainWindow } from './shell/mainWindow'
import { makeOutputRule, type OutputRule } from './shell/outputRule'
import { makeQuitting, type Quitting } from './shell/quitting'

/** The running application, as every area gets it. */
export interface Host extends OutputRule {
  shell: Shell
  env: Environment
  settings: SettingsStore
  window: MainWindow
  book: CurrentBook
  /** Answers a request of the main window's page. */
  handle: Channels<MainChannels>['handle']
  /** Hears a message of the main window's page. */
  on: Channels<MainChannels>['on']
  /** Also makes that account's settings current. Only a fresh status is asked of the backend. */
  accountStatus(fresh?: boolean): Promise<AccountStatus>
  /** Never fails: when nothing opens, the author is offered the address to copy. */
  openInBrowser(address: string, over?: ShellWindow): Promise<Opened>
  /** Shows a window and gives it the focus, unless the application runs quietly. */
  showWindow(window: ShellWindow): void
  beforeQuit: Quitting['beforeQuit']
}

export function makeHost(shell: Shell, env: Environment): Host {
  const { handle, on, dispatch } = makeChannels<MainChannels>()
  const settings = makeSettingsStore(env.dataFolder)
  const book = makeCurrentBook()
  const quitting = makeQuitting(shell)

  async function accountStatus(): Promise<AccountStatus> {
    await settings.useSettingsOf(LOCAL_SLOT)
    return ACCOUNTS_OFF
  }

  function showWindow(window: ShellWindow): void {
    if (!window.closed) window.show(env.quiet ? 'unseen' : 'focused')
  }

  const window = makeMainWindow({ shell, env, settings, book, on, showWindow }, dispatch, quitting)
  quitting.beforeQuit(settings.written)
  shell.setLifecycle({
    mayQuit: quitting.mayQuit,
    onActivate: () => void window.ensure().catch(logFailure),
    onLastWindowClosed: () => shell.platform !== 'mac' && shell.quit(),
  })

  return {
    shell,
    env,
    settings,
    window,
    book,
    // Every area registers its requests through this one member: a guard over them wraps it here.
    handle,
    on,
    accountStatus,
    ...makeOutputRule(book, accountStatus),
    openInBrowser: (address, over) => openInBrowser(shell, address, over),
    showWindow,
    beforeQuit: quitting.beforeQuit,
  }
}
