// The window in which an order's files are looked through. Its channels are its own, so no other page can approve.

import { ORDER_PREVIEW_CHANNELS } from '../../shared/channels/orderPreviewWindow'
import { type OrderPreviewJob, type OrderPreviewStatus, PREVIEW_TITLE } from '../../shared/orders/preview'
import { makeChannels, sendEvent } from '../channels'
import type { Host } from '../host'
import { openPdfWindow } from '../print/pdfWindow'

interface Hooks {
  approve(): void
  checkAgain(): unknown
  /** Called once, however it was closed. */
  closed(): void
}

export type PreviewWindow = ReturnType<typeof openPreviewWindow>

/**
 * Jobs and statuses may arrive before the page can hear them. The latest of each is kept, and
 * `onLoaded` delivers them.
 */
export function openPreviewWindow(host: Host, hooks: Hooks) {
  let listening = false
  let job: OrderPreviewJob | undefined
  let status: OrderPreviewStatus | undefined

  // `view` is declared further down. That works because these functions and the handlers run only
  // after it is set; calling one earlier would throw.
  const tellJob = () => listening && job && sendEvent(view.window, ORDER_PREVIEW_CHANNELS, 'onOrderPreviewJob', job)
  const tellStatus = () =>
    listening && status && sendEvent(view.window, ORDER_PREVIEW_CHANNELS, 'onOrderPreviewStatus', status)

  const { on, assertAllHandled, dispatch } = makeChannels(ORDER_PREVIEW_CHANNELS)
  // A message that arrives after the window has ended is dropped, so it cannot approve an order.
  on('orderPreviewApprove', () => view.ended || hooks.approve())
  on('orderPreviewCheckAgain', () => view.ended || hooks.checkAgain())
  on('orderPreviewExit', () => view.close())
  assertAllHandled()

  const view = openPdfWindow(
    host,
    {
      page: 'orderPreview',
      title: PREVIEW_TITLE,
      size: { width: 1440, height: 980 },
      leastSize: { width: 900, height: 600 },
      ...dispatch,
      onLoaded() {
        listening = true
        // The job goes first, since the status speaks of its files.
        tellJob()
        tellStatus()
      },
      onPageGone: () => view.close(),
    },
    hooks.closed,
  )

  return {
    close: view.close,
    /** Takes effect at once, and resolves when the window is in front. */
    show(next: Omit<OrderPreviewJob, 'interior'>, interior: Uint8Array): Promise<void> {
      // The page gets what `serve` returns in place of the bytes.
      job = { ...next, interior: view.serve(interior) }
      // The old status belonged to the former files. Callers follow `show` with `tell`, as the
      // order session does.
      status = undefined
      tellJob()
      return view.bringForward(`${PREVIEW_TITLE} · ${job.title}`)
    },
    tell(next: OrderPreviewStatus): void {
      status = next
      tellStatus()
    },
  }
}
