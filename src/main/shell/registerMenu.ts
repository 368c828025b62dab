import type { About } from '../../desktop/port'
import { changesPages, cleanMenuView, EVERYTHING, type MenuCommand } from '../../shared/shell/menu'
import { APP_NAME, COPYRIGHT, KDP_BOOKSHELF, MAKER_SITE, SUPPORT_EMAIL } from '../../shared/shell/site'
import { showPublished } from '../book/showFiles'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { setTextSize, setTheme } from '../settings/appearance'
import { buildMenu, type MenuActions } from './buildMenu'

/** Returns whether the window in front prints what it shows itself. */
type PrintFrom = (window: object) => boolean

/** Sets the application's menu, and keeps it in step with the page's view, the book, the account and the settings. */
export async function registerMenu(host: Host, printFrom: PrintFrom): Promise<void> {
  const { shell, env, settings } = host
  const actions = menuActions(host, printFrom)
  let told = EVERYTHING
  let shown = ''

  async function rebuildMenu(): Promise<void> {
    const { theme, textSize = 1 } = await settings.get()
    const view = { ...told, noOutput: host.outputOffNow() }
    const state = { view, theme, textSize, platform: shell.platform, packaged: env.packaged }
    // Most settings do not affect the menu, and setting a new menu would replace an open one.
    if (JSON.stringify(state) === shown) return
    shown = JSON.stringify(state)
    shell.setMenu(buildMenu(actions, state))
  }

  host.on('setMenuView', (view) => {
    told = cleanMenuView(view)
    return rebuildMenu()
  })
  // Two review copies look alike to the page, though only one of them may allow output.
  host.book.onChange(() => void rebuildMenu().catch(logFailure))
  host.account.onStatus(rebuildMenu)
  settings.onChange(rebuildMenu)
  await rebuildMenu()
}

function menuActions(host: Host, printFrom: PrintFrom): MenuActions {
  return {
    sendToPage(command, from) {
      if (command === 'print' && from && printFrom(from)) return
      sendToPage(host, command, from)
    },
    setTheme: (theme) => setTheme(host, theme),
    setTextSize: (factor) => setTextSize(host, factor).catch(logFailure),
    showAbout: () => host.shell.showAbout(about(host.env.version)),
    showPublished: () => showPublished(host).catch(logFailure),
    openKdp: () => host.openInBrowser(KDP_BOOKSHELF),
    reload: host.window.reload,
  }
}

/** A command that finds no window only brings one back. */
function sendToPage({ window, shell }: Host, command: MenuCommand, from?: object): void {
  // The page cannot tell that another window covers it: it also loses the focus to its own menu bar.
  if (window.get() && from && from !== window.get() && changesPages(command)) return
  // The shell gets ready for the layout while the page is still putting the book together.
  if (command === 'proof' || command === 'publish') shell.expectHiddenPage?.()
  if (window.get()) window.send('onMenu', command)
  else window.ensure().catch(logFailure)
}

function about(version: string): About {
  const credits = `Published by Pellow Press · ${SUPPORT_EMAIL} · ${new URL(MAKER_SITE).host}`
  return { name: APP_NAME, version, copyright: COPYRIGHT, credits }
}
