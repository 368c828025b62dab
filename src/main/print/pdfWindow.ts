import type { ShellWindow, WindowOptions } from '../../desktop/port'
import type { Host } from '../host'
import { pdfPieces } from './pdfPieces'

/** The desk on which the pages lie, until the window's page is drawn. */
const DESK_BACKGROUND = { light: '#e7e3db', dark: '#1c1b18' }

/** One life of a window that shows finished PDFs, from its opening until it is closed. `onEnd` is called once. */
export function openPdfWindow(
  host: Host,
  options: Omit<WindowOptions, 'background' | 'schemes' | 'onClosed'>,
  onEnd: () => void,
) {
  const { schemes, serve, withdraw } = pdfPieces()
  let window: ShellWindow | undefined
  let ended = false

  function close(): void {
    if (ended) return
    ended = true
    withdraw()
    onEnd()
    window?.close()
  }

  const loaded = host.shell
    .openWindow({ ...options, background: DESK_BACKGROUND, schemes, onClosed: close })
    .then((opened) => {
      window = opened
      return ended ? opened.close() : opened.load()
    })

  return {
    serve,
    withdraw,
    close,
    get ended() {
      return ended
    },
    /** Undefined while it is being opened. */
    get window() {
      return window
    },
    async bringForward(title: string): Promise<void> {
      await loaded.catch((failure) => {
        if (ended) return
        close()
        throw failure
      })
      if (!window || ended) return
      window.setTitle(title)
      host.showWindow(window)
    },
  }
}
