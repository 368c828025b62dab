// Where the pictures of the open book's pages are. The root sets both folders whenever a book opens.

import { inFolder, NEW_BOOK_FOLDERS } from '../../shared/book/folders'
import { bookAssetUrl, sameOriginUrl } from '../../shared/book/pictures/assetUrl'

declare global {
  interface Window {
    __folvaneAssetBase?: string
    __folvaneIllusFolder?: string
  }
}

/** The folder that the `src` of a page's picture starts from. */
export function setAssetBase(chaptersFolder: string): void {
  window.__folvaneAssetBase = chaptersFolder
}

export function setIllustrationsFolder(folder: string): void {
  window.__folvaneIllusFolder = folder
}

export function hasScheme(path: string): boolean {
  return /^[a-z][a-z\d+.-]*:/i.test(path)
}

export function assetPath(path: string): string {
  return inFolder(window.__folvaneAssetBase ?? '', path)
}

export function pagePictureUrl(path: string): string {
  return !path || hasScheme(path) ? path : bookAssetUrl(assetPath(path))
}

export function illustrationPath(file: string): string {
  return inFolder(window.__folvaneIllusFolder ?? NEW_BOOK_FOLDERS.illustrations, file)
}

export function illustrationUrl(file: string): string {
  return bookAssetUrl(illustrationPath(file))
}

/** In pixels. Nothing for a picture that does not load. */
export async function pictureSize(address: string): Promise<{ width: number; height: number } | undefined> {
  const picture = new Image()
  await new Promise((settled) => Object.assign(picture, { onload: settled, onerror: settled, src: address }))
  const { naturalWidth: width, naturalHeight: height } = picture
  return width && height ? { width, height } : undefined
}

/** Whether no picture came from this address because its file is larger than the shell can serve. */
export async function isTooLarge(address: string): Promise<boolean> {
  const { href } = new URL(sameOriginUrl(address), location.href)
  await pictureSize(href)
  // An image keeps the status of its response to itself.
  const requests = performance.getEntriesByName(href) as PerformanceResourceTiming[]
  return requests.some(({ responseStatus }) => responseStatus === 413)
}
