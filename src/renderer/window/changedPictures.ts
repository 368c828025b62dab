import { bookFileUrl, renewAssetUrl, screenUrl } from '../../shared/book/pictures/assetUrl'
import { hasPictureName } from '../../shared/book/pictures/pictures'

/** Shows pictures as they are now, after another program has saved them anew. */
export function showChangedPictures(files: string[]): void {
  for (const file of files.filter(hasPictureName)) {
    const before = bookFileUrl(file)
    renewAssetUrl(file)
    const now = bookFileUrl(file)
    for (const picture of document.images) {
      const shown = picture.getAttribute('src')
      if (shown === before) picture.src = now
      if (shown === screenUrl(before)) picture.src = screenUrl(now)
    }
  }
}
