// A page with unsaved changes is closed or reloaded only after it has saved them, or after the author has said so.

import type { Shell, ShellWindow } from '../../desktop/port'
import { MAIN_CHANNELS } from '../../shared/channels/mainWindow'
import { sendEvent } from '../channels'
import { logFailure } from '../logFailure'

export const CLOSE_WAIT_MS = 4000

const ANYWAY = { close: 'Close Anyway', reload: 'Reload Anyway' }
const ADVICE = 'Keep the window open to try again (File > Save), or copy your latest writing somewhere safe first.'

type Purpose = keyof typeof ANYWAY

export interface CloseProtocol {
  setDirty(dirty: boolean): void
  mayClose(): boolean
  reload(): void
  /** The page's answer to `flush-and-close`. */
  closeReady(ok: boolean, error: string): void
  /** The window has closed. */
  end(): void
}

export function closeProtocol(shell: Shell, window: ShellWindow, onStay: () => void): CloseProtocol {
  let dirty = false
  let closing = false
  /**
   * What the pending flush is for. Once this is cleared, a late `close-ready` is ignored: the author may be typing
   * again.
   */
  let pending: Purpose | undefined
  let timer: NodeJS.Timeout | undefined
  let asking = false

  function setDirty(value: boolean): void {
    dirty = value
    window.setEdited(value)
  }

  function stopWaiting(): void {
    clearTimeout(timer)
    timer = undefined
  }

  function end(): void {
    stopWaiting()
    pending = undefined
  }

  function flushFor(purpose: Purpose): void {
    if (pending !== 'close') pending = purpose
    if (!asking) timer ??= setTimeout(() => ask('The page did not finish saving in time.'), CLOSE_WAIT_MS)
    sendEvent(window, MAIN_CHANNELS, 'onFlushAndClose', undefined)
  }

  function carryOut(purpose: Purpose): void {
    end()
    if (purpose === 'close') {
      closing = true
      window.close()
    } else {
      setDirty(false)
      window.reload()
    }
  }

  async function ask(reason: string): Promise<void> {
    stopWaiting()
    const purpose = pending
    if (asking || !purpose) return
    asking = true
    const anyway = await confirmUnsaved(shell, window, reason, purpose)
    asking = false
    if (window.closed) return
    end()
    if (!anyway || purpose === 'reload') onStay()
    if (anyway) carryOut(purpose)
  }

  return {
    setDirty,
    end,
    mayClose() {
      if (closing || !dirty) return true
      flushFor('close')
      return false
    },
    reload() {
      if (dirty || pending) flushFor('reload')
      else carryOut('reload')
    },
    closeReady(ok, error) {
      if (!ok) void ask(error || 'The page could not be saved.')
      // A message box closes with its window but survives a reload, so for a reload its answer decides.
      else if (pending === 'close' || (pending && !asking)) carryOut(pending)
    },
  }
}

/** True when the author gives the changes up. A box that could not be shown keeps them. */
async function confirmUnsaved(shell: Shell, window: ShellWindow, reason: string, purpose: Purpose): Promise<boolean> {
  const texts = { message: 'Your latest changes could not be saved.', detail: `${reason}\n\n${ADVICE}` }
  const buttons = { buttons: ['Keep Window Open', ANYWAY[purpose]], defaultButton: 0, cancelButton: 0 }
  const answer = await shell.showBox({ kind: 'warning', ...texts, ...buttons }, window).catch(logFailure)
  return answer?.button === 1
}
