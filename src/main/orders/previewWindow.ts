// The window in which an order's files are looked through. Its channels are its own, so no other page can approve.

import type { ShellWindow } from '../../desktop/port'
import { ORDER_PREVIEW_CHANNELS } from '../../shared/channels/orderPreviewWindow'
import { type OrderPreviewJob, type OrderPreviewStatus, PREVIEW_TITLE } from '../../shared/orders/preview'
import { makeChannels, sendEvent } from '../channels'
import type { Host } from '../host'
import { pdfPieces } from '../print/pdfPieces'
import { DESK_BACKGROUND } from '../print/proofWindow'

interface Hooks {
  approve(): void
  checkAgain(): unknown
  /** Called once, however it was closed. */
  closed(): void
}

export type PreviewWindow = ReturnType<typeof openPreviewWindow>

/** One life of the window, from its opening until it is closed. */
export function openPreviewWindow(host: Host, hooks: Hooks) {
  const pieces = pdfPieces()
  let window: ShellWindow | undefined
  let listening = false
  let ended = false
  let job: OrderPreviewJob | undefined
  let status: OrderPreviewStatus | undefined

  function close(): void {
    if (ended) return
    ended = true
    pieces.withdraw()
    hooks.closed()
    window?.close()
  }

  const tellJob = () => listening && job && sendEvent(window, ORDER_PREVIEW_CHANNELS, 'onOrderPreviewJob', job)
  const tellStatus = () =>
    listening && status && sendEvent(window, ORDER_PREVIEW_CHANNELS, 'onOrderPreviewStatus', status)

  const { on, assertAllHandled, dispatch } = makeChannels(ORDER_PREVIEW_CHANNELS)
  on('orderPreviewApprove', () => ended || hooks.approve())
  on('orderPreviewCheckAgain', () => ended || hooks.checkAgain())
  on('orderPreviewExit', close)
  assertAllHandled()

  const loaded = host.shell
    .openWindow({
      page: 'orderPreview',
      title: PREVIEW_TITLE,
      size: { width: 1440, height: 980 },
      leastSize: { width: 900, height: 600 },
      background: DESK_BACKGROUND,
      schemes: pieces.schemes,
      ...dispatch,
      onLoaded() {
        listening = true
        tellJob()
        tellStatus()
      },
      onPageGone: close,
      onClosed: close,
    })
    .then((opened) => {
      window = opened
      return ended ? opened.close() : opened.load()
    })

  return {
    close,
    /** Takes effect at once, and resolves when the window is in front. */
    async show(next: Omit<OrderPreviewJob, 'interior'>, interior: Uint8Array): Promise<void> {
      job = { ...next, interior: pieces.serve(interior) }
      status = undefined
      tellJob()
      await loaded.catch((failure) => {
        if (ended) return
        close()
        throw failure
      })
      if (!window || ended) return
      window.setTitle(`${PREVIEW_TITLE} · ${job.title}`)
      host.showWindow(window)
    },
    tell(next: OrderPreviewStatus): void {
      status = next
      tellStatus()
    },
  }
}
