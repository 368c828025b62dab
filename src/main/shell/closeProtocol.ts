// A page with unsaved changes is closed or reloaded only after it has saved them, or after the author has said so. Nor
// does a window close while its book is being changed, or is on its way to somebody.

import { booksAtRest } from '../../core/book/bookTurn'
import type { Box, Shell, ShellWindow } from '../../desktop/port'
import { MAIN_CHANNELS } from '../../shared/channels/mainWindow'
import { sendEvent } from '../channels'
import { logFailure } from '../logFailure'
import type { OnItsWay } from './onItsWay'

export const CLOSE_WAIT_MS = 4000
/** How long work may hold the window open without a word. */
const UNSAID_WAIT_MS = 1000

const ANYWAY = { close: 'Close Anyway', reload: 'Reload Anyway' }
const ADVICE = 'Keep the window open to try again (File > Save), or copy your latest writing somewhere safe first.'

const waitingBox = (message: string, detail: string): Box => ({
  kind: 'info',
  message,
  detail,
  buttons: ['Keep Window Open', 'Close Anyway'],
})

/** What the window waits for, and what it says meanwhile. */
interface Work {
  done: Promise<unknown>
  says: Box
}

/** A renumbering that is cut off would leave half of its chapters with the old numbers. */
function workUnderWay(onItsWay: OnItsWay): Work | undefined {
  const changing = booksAtRest()
  if (changing) {
    const detail = 'The window closes by itself as soon as that is done.'
    return { done: changing, says: waitingBox('Your book is still being changed.', detail) }
  }
  const sending = onItsWay.first()
  if (!sending) return undefined
  const detail =
    'The window closes by itself as soon as everything has arrived. If you close it before, it has to be sent again.'
  return { done: sending.arrival, says: waitingBox(`${sending.what} is still on its way.`, detail) }
}

type Purpose = keyof typeof ANYWAY

export interface CloseProtocol {
  setDirty(dirty: boolean): void
  mayClose(): boolean
  reload(): void
  /** The page's answer to `onFlushAndClose`. */
  closeReady(ok: boolean, error: string): void
  /** The window has closed. */
  end(): void
}

export function closeProtocol(
  shell: Shell,
  window: ShellWindow,
  onItsWay: OnItsWay,
  onStay: () => void,
): CloseProtocol {
  let dirty = false
  let closing = false
  /**
   * What the pending flush is for. Once this is cleared, a late `closeReady` is ignored: the author may be typing
   * again.
   */
  let pending: Purpose | undefined
  let timer: NodeJS.Timeout | undefined
  let asking = false
  /** The window closes once the work under way is done, unless the author has said not to wait. */
  let finishing = false
  let impatient = false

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

  async function closeAfter({ done, says }: Work): Promise<void> {
    if (finishing) return
    finishing = true
    const saying = setTimeout(() => void sayFinishing(says), UNSAID_WAIT_MS)
    const isDone = await done.then(
      () => true,
      () => false,
    )
    clearTimeout(saying)
    const mayGo = finishing
    finishing = false
    if (!mayGo) return
    if (isDone) window.close()
    // The page says what has failed.
    else onStay()
  }

  async function sayFinishing(says: Box): Promise<void> {
    const answer = await shell.showBox(says, window).catch(logFailure)
    if (window.closed || !answer || answer.button < 0) return
    impatient = answer.button === 1
    if (!finishing && !impatient) return
    finishing = false
    if (impatient) window.close()
    else onStay()
  }

  return {
    setDirty,
    end,
    mayClose() {
      if (closing) return true
      const work = impatient ? undefined : workUnderWay(onItsWay)
      impatient = false
      if (work) {
        void closeAfter(work)
        return false
      }
      if (!dirty) return true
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
