export const ASSET_SCHEME = 'book-asset'

// An address names no book, and a page that has shown one book's images/1.png shows it again for the next book,
// whatever the answer's headers say. So addresses end in a count of the books opened, which lives here alone.
let booksOpened = 0

/** The window calls this for every folder it opens, before it draws any of it. */
export function renewAssetUrls(): void {
  booksOpened++
}

/** The plain address of a file in the open book, from its path inside the book folder. */
export function assetUrl(path: string): string {
  return addressOf(path.split('/'))
}

/** The address by which a page shows a picture. The path may be percent-encoded, as it is in a page's text. */
export function bookAssetUrl(path: string): string {
  return `${addressOf(path.split('/').map(decoded))}?${booksOpened}`
}

function addressOf(segments: string[]): string {
  // Half a surrogate pair would make the encoder throw.
  const encoded = segments.map((segment) => encodeURIComponent(segment.replace(/\p{Cs}/gu, '\ufffd')))
  return `${ASSET_SCHEME}://book/${encoded.join('/')}`
}

function decoded(segment: string): string {
  try {
    return decodeURIComponent(segment)
  } catch {
    return segment
  }
}
