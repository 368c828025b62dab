// The application's page inside a window's frame: served, hardened, and given its bridge before it runs.

import type { ThemeSource, WindowOptions } from '../port'
import { PAGE_ORIGIN, pageAddress } from './addresses'
import type { GuardCalls, GuardRequests } from './calls'
import { openLine } from './line'
import { type Remote, remote, serving } from './peer'
import type { Session } from './pipe'
import { bridgeScript, injectedScript } from './scripts'
import { serveRequests } from './serve'

/**
 * Scripts in a world of their own share the page's DOM but not its JavaScript variables.
 */
const GUARD_WORLD = 'guard'

export interface GuardedPage {
  readonly session: Session
  readonly guard: Remote<GuardCalls>
  send(channel: string, payload: unknown): void
  setTheme(theme: ThemeSource): void
}

interface Setting {
  outFolder: string
  theme: ThemeSource
  requests: GuardRequests
  /** A new document has loaded, and its guard needs its state again. */
  onGuard(): void
}

/**
 * Expects a session whose target is still paused. Lines, request handling, scripts and theme are
 * all set up first, and the page is resumed at the very end.
 */
export function guardPage(session: Session, frameId: string, options: WindowOptions, setting: Setting): GuardedPage {
  const { outFolder, requests } = setting
  const guarded = { frameId, world: GUARD_WORLD }
  const guard = openLine(session, { ...guarded, name: 'toShell', onOpen: setting.onGuard }, serving(requests))
  // Both lines end in the guard's world. This one is served by the window's options, the other by
  // `requests`, and only the other reports a new document through `onGuard`.
  const application = openLine(session, { ...guarded, name: 'toApplication' }, options)

  function setTheme(theme: ThemeSource) {
    const value = theme === 'system' ? '' : theme
    session.tell('Emulation.setEmulatedMedia', { features: [{ name: 'prefers-color-scheme', value }] })
  }

  serveRequests(session, {
    outFolder,
    origin: PAGE_ORIGIN,
    // Only the exact address of this window's page may be shown, not others of the same origin.
    mayShow: (address) => address === pageAddress(options.page),
    schemes: options.schemes,
  })
  // This event fires even though the frame's sandbox blocks the window.
  session.on('Page.windowOpen', ({ url }) => requests.link(url))
  session.tell('Page.enable')
  session.tell('Page.addScriptToEvaluateOnNewDocument', {
    source: injectedScript(outFolder, 'guard'),
    worldName: GUARD_WORLD,
  })
  // Without a world name the bridge runs among the page's own scripts, which can therefore use it.
  session.tell('Page.addScriptToEvaluateOnNewDocument', {
    source: bridgeScript(outFolder, options.page, options.arguments),
  })
  setTheme(setting.theme)
  // Resuming any earlier could let the page run before its guard and bridge are registered.
  session.tell('Runtime.runIfWaitingForDebugger')

  // The payload is wrapped because a line sends a list of arguments.
  return { session, guard: remote(guard), send: (channel, payload) => application.send(channel, [payload]), setTheme }
}
