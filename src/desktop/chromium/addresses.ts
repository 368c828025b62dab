// Invented origins: requests to them are answered over the pipe, and ".invalid" can never be a real host.
// They are two sites, so the browser keeps the frame and the application's page in different processes.

import type { PageName } from '../port'

export const FRAME_ORIGIN = 'https://frame.invalid'
export const PAGE_ORIGIN = 'https://application.invalid'

export const FRAME_ADDRESS = `${FRAME_ORIGIN}/desktop/chromium/page/index.html`

const PAGE_FOLDERS: Record<PageName, string> = {
  main: 'window',
  proof: 'proof',
  orderPreview: 'orderPreview',
  layout: 'layout',
  cover: 'coverSheet',
}

export function pageAddress(page: PageName): string {
  return `${PAGE_ORIGIN}/renderer/${PAGE_FOLDERS[page]}/index.html`
}

/** Chromium loads no fonts or fetches from an unknown scheme, so those are served under the page's own origin. */
export function detourOf(scheme: string): string {
  return `${PAGE_ORIGIN}/${scheme}/`
}

export const FONT_SCHEME = 'book-font://'

export function withFontDetour(css: string): string {
  return css.replace(new RegExp(`(url\\(\\s*["']?)${FONT_SCHEME}`, 'g'), `$1${detourOf('book-font')}`)
}
