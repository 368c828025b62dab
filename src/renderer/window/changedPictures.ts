import { bookFileUrl, renewAssetUrl } from '../../shared/book/pictures/assetUrl'
import { hasPictureName } from '../../shared/book/pictures/pictures'

/** Shows pictures as they are now, after another program has saved them anew. */
export function showChangedPictures(files: string[]): void {
  for (const file of files.filter(hasPictureName)) {
    const before = bookFileUrl(file)
    renewAssetUrl(file)
    for (const picture of document.images) if (picture.getAttribute('src') === before) picture.src = bookFileUrl(file)
  }
}
