import { realPathInside } from '../../core/files/insideFolder'
import type { SchemeHandler } from '../../desktop/port'

/** Serves the open book's files and nothing else. The folder is looked up for every request. */
export function assetHandler(bookFolder: () => string | undefined): SchemeHandler {
  return async (address) => {
    const folder = bookFolder()
    if (!folder) return { status: 404 }
    const path = pathOf(address)
    if (path === undefined) return { status: 400 }
    return realPathInside(folder, path).then(
      (file) => (file ? { file } : { status: 403 }),
      () => ({ status: 404 }),
    )
  }
}

function pathOf(address: string): string | undefined {
  try {
    return decodeURIComponent(new URL(address).pathname).replace(/^\/+/, '')
  } catch {
    return undefined
  }
}
