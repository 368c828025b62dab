/** A picture in the form in which a page can show it without reaching a file. */
export function pictureUrl(type: 'png' | 'jpeg', bytes: Uint8Array): string {
  return `data:image/${type};base64,${Buffer.from(bytes).toString('base64')}`
}
