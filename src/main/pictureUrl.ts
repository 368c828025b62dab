/** A `data:` URL, so that a page can show the picture without file access. */
export function pictureUrl(type: 'png' | 'jpeg' | 'webp', bytes: Uint8Array): string {
  return `data:image/${type};base64,${Buffer.from(bytes).toString('base64')}`
}
