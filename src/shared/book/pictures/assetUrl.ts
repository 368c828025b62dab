import { decoded } from '../../values'

export const ASSET_SCHEME = 'book-asset'
const ROOT = `${ASSET_SCHEME}://book/`

// An asset URL names no book and no version of a file, and Chromium's image cache would show one book's images/1.png in
// the next, whatever the response headers say. So URLs end in a counter of the books opened, and one of the file's changes.
let booksOpened = 0
const changes = new Map<string, number>()

/** The window calls this for every folder it opens, before it draws any of it. */
export function renewAssetUrls(): void {
  booksOpened++
  changes.clear()
}

/** The file at this path has changed. */
export function renewAssetUrl(path: string): void {
  changes.set(path, (changes.get(path) ?? 0) + 1)
}

export function encodePath(path: string): string {
  return path.split('/').map(encoded).join('/')
}

/** The plain address of a file in the open book, from its path inside the book folder. */
export function assetUrl(path: string): string {
  return ROOT + encodePath(path)
}

/** The address by which a page shows a picture. The path may be percent-encoded, as it is in a page's text. */
export function bookAssetUrl(path: string): string {
  const plain = path.split('/').map(decoded).join('/')
  const changed = changes.get(plain)
  return `${assetUrl(plain)}?${booksOpened}${changed ? `.${changed}` : ''}`
}

/** The same for a path that is not encoded, as in a record. A file's name may hold a "%". */
export function bookFileUrl(path: string): string {
  return bookAssetUrl(encodePath(path))
}

const FOR_SCREEN = '&screen'

/** The address by which the page in the editor shows a picture: of a large photo it gets a copy that is quick to draw. */
export function screenUrl(url: string): string {
  return url.startsWith(ROOT) ? url + FOR_SCREEN : url
}

export function isForScreen(url: string): boolean {
  return url.startsWith(ROOT) && url.includes(FOR_SCREEN)
}

/** The same file under the page's own origin. Drawn from its usual address, it would taint a canvas. */
export function sameOriginUrl(url: string): string {
  return url.replace(ROOT, `/${ASSET_SCHEME}/book/`)
}

function encoded(segment: string): string {
  // Half a surrogate pair would make the encoder throw.
  return encodeURIComponent(segment.replace(/\p{Cs}/gu, '\ufffd'))
}
