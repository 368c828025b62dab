import { booksAtRest } from '../core/book/bookTurn'
import type { Shell, ShellWindow } from '../desktop/port'
import { MAIN_CHANNELS, type MainChannels } from '../shared/channels/mainWindow'
import type { Queue } from '../shared/queue'
import { type Account, makeAccount } from './account/account'
import { answerWithin } from './answerWithin'
import { type CurrentBook, makeCurrentBook } from './book/currentBook'
import { type Channels, makeChannels } from './channels'
import type { Environment } from './environment'
import { makeGuard } from './house/guard'
import { logFailure } from './logFailure'
import { makeSettingsStore, type SettingsStore } from './settings/settingsStore'
import { type Opened, openInBrowser } from './shell/links'
import { type MainWindow, makeMainWindow } from './shell/mainWindow'
import { makeOnItsWay, type OnItsWay } from './shell/onItsWay'
import { makeOutputRule, type OutputRule } from './shell/outputRule'
import { makeQuitting, type Quitting } from './shell/quitting'

/** For a book that is still being changed though its window has gone. The next opening ends what is cut off. */
const LAST_WORK_WAIT_MS = 60_000

/** The running application, as every area gets it. */
export interface Host extends OutputRule {
  shell: Shell
  env: Environment
  /** The one way to the network. */
  fetch: typeof fetch
  settings: SettingsStore
  account: Account
  window: MainWindow
  book: CurrentBook
  /** Registers the handler of a request from the main window. */
  handle: Channels<MainChannels>['handle']
  /** Registers the listener of a one-way message from the main window. */
  on: Channels<MainChannels>['on']
  assertAllHandled: Channels<MainChannels>['assertAllHandled']
  /** Runs work while no request changes a house copy: those under way end first, new ones wait. Not reentrant. */
  lockCopies: Queue
  accountStatus: Account['accountStatus']
  /** Never throws: when nothing opens, the author is offered the address to copy. */
  openInBrowser(address: string, over?: ShellWindow): Promise<Opened>
  /** Shows a window and gives it the focus, unless the application runs quietly. */
  showWindow(window: ShellWindow): void
  /** For what the user sends to somebody: closing the window says that it has not arrived yet, and waits. */
  onItsWay: OnItsWay['add']
  beforeQuit: Quitting['beforeQuit']
  quit: Quitting['quit']
}

export function makeHost(shell: Shell, env: Environment, fetch: Host['fetch']): Host {
  const settings = makeSettingsStore(env.dataFolder)
  const book = makeCurrentBook()
  const { guard, lockCopies } = makeGuard(book)
  const { handle, on, assertAllHandled, dispatch } = makeChannels(MAIN_CHANNELS, guard)
  const quitting = makeQuitting(shell)
  const account = makeAccount({ env, fetch }, shell.secrets, settings)

  function showWindow(window: ShellWindow): void {
    if (!window.closed) window.show(env.quiet ? 'unseen' : 'focused')
  }

  const onItsWay = makeOnItsWay()
  const window = makeMainWindow({ shell, env, settings, book, on, showWindow, onItsWay }, dispatch, quitting)
  quitting.beforeQuit(settings.written)
  shell.setLifecycle({
    mayQuit: quitting.mayQuit,
    onActivate: () => void window.ensure().catch(logFailure),
    onLastWindowClosed: () => shell.platform !== 'mac' && shell.quit(),
    beforeEnd: () => answerWithin(LAST_WORK_WAIT_MS, booksAtRest() ?? Promise.resolve()),
  })

  return {
    shell,
    env,
    fetch,
    settings,
    account,
    window,
    book,
    handle,
    on,
    assertAllHandled,
    lockCopies,
    accountStatus: account.accountStatus,
    ...makeOutputRule(book, account),
    openInBrowser: (address, over) => openInBrowser(shell, address, over),
    showWindow,
    onItsWay: onItsWay.add,
    beforeQuit: quitting.beforeQuit,
    quit: quitting.quit,
  }
}
