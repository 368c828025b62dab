// The application's page in a window's frame, through all its loads, reloads and crashes.

import type { ThemeSource, WindowOptions } from '../port'
import type { GuardRequests } from './calls'
import type { FrameWindow } from './frameWindow'
import { type GuardedPage, guardPage } from './guardedPage'
import { PAGE_GONE, type Session, whenEnded } from './pipe'

interface Surroundings {
  frame(): FrameWindow
  /** The window has closed, or is about to. */
  isClosed(): boolean
  readonly desk: { readonly outFolder: string; readonly theme: ThemeSource }
  requests: GuardRequests
}

export function pageInFrame(options: WindowOptions, { frame, isClosed, desk, requests }: Surroundings) {
  let page: GuardedPage | undefined
  let loading: { resolve(): void; reject(failure: Error): void }[] = []
  /** Events queued for a page that is still loading. */
  let held: [channel: string, payload: unknown][] | undefined = []

  const sendShortcuts = () => page?.guard.tell('setShortcuts', frame().state.shortcuts)

  function endLoading(failure?: Error) {
    for (const { resolve, reject } of loading) failure ? reject(failure) : resolve()
    loading = []
  }

  function reload() {
    // A page that is stuck in a loop would keep its process for ever.
    page?.session.tell('Runtime.terminateExecution')
    page = undefined
    held ??= []
    frame().update({ gone: false })
    frame().showPage()
  }

  return {
    /** Undefined while there is no page. */
    get guard() {
      return page?.guard
    },

    /** The frame has a new page, which is paused until it is guarded. */
    onPage(session: Session, frameId: string) {
      function onGuard() {
        held ??= []
        sendShortcuts()
      }
      page = guardPage(session, frameId, options, { outFolder: desk.outFolder, theme: desk.theme, requests, onGuard })
      session.on('Page.domContentEventFired', () => {
        if (page?.session !== session) return
        for (const event of held ?? []) page.send(...event)
        held = undefined
      })
      session.on('Page.loadEventFired', () => {
        options.onLoaded?.()
        endLoading()
      })
      whenEnded(session, () => {
        // A page that was replaced or closed has not gone missing.
        if (page?.session !== session || isClosed()) return
        page = undefined
        held = undefined
        frame().update({ gone: true })
        endLoading(new Error(PAGE_GONE))
        options.onPageGone?.()
      })
    },

    /** Resolves when the page has loaded, or the window has closed. */
    load: () =>
      new Promise<void>((resolve, reject) => {
        if (isClosed()) return resolve()
        loading.push({ resolve, reject })
        reload()
      }),
    reload,
    onClosed: () => endLoading(),

    send(channel: string, payload: unknown) {
      if (held) held.push([channel, payload])
      else page?.send(channel, payload)
    },
    followDesk() {
      sendShortcuts()
      page?.setTheme(desk.theme)
    },
  }
}
