// Loads a book's picture for editing, and saves the edited copy beside it.
import { bookAssetUrl, sameOriginUrl } from '../../shared/book/pictures/assetUrl'
import type { PictureForEditing, PictureHome } from '../../shared/book/pictures/pictures'
import type { Api, BookApi } from '../../shared/channels/mainWindow'
import { refuse } from '../../shared/errors'
import { decoded } from '../../shared/values'
import { illustrationUrl, pagePictureUrl } from '../editor/pictureAddresses'
import { cleanPictureEdit, drawEditedPicture, type Picture, type PictureEdit } from './pictureEdit'

const JPEG_QUALITY = 0.92
const ADDRESS_OF = { page: pagePictureUrl, illustrations: illustrationUrl, cover: bookAssetUrl }

/** For an edited copy, the picture that it was made from, and the edit that made it. */
interface EditablePicture {
  path: string
  home: PictureHome
  type: PictureForEditing['type']
  picture: Picture
  edit: PictureEdit
}

export function pictureUrl(path: string, home: PictureHome): string {
  return ADDRESS_OF[home](path)
}

/** `written` is the path as a page has it, which may be percent-encoded. */
export async function loadForEditing(api: Api, written: string, home: PictureHome): Promise<EditablePicture> {
  const own = written.split('/').map(decoded).join('/')
  const { type, from: path = own, edit } = await api.readPagePicture(own, home)
  // By its address: over the bridge a large photo would take many seconds.
  const picture = new Image()
  const loaded = await new Promise((resolve) => {
    picture.onload = () => resolve(true)
    picture.onerror = () => resolve(false)
    picture.src = sameOriginUrl(pictureUrl(path, home))
  })
  if (!loaded) refuse('That picture could not be read.')
  return { path, home, type, picture, edit: cleanPictureEdit(edit) }
}

/** Returns the copy's path. */
export async function saveEditedCopy(api: BookApi, source: EditablePicture, edit: PictureEdit): Promise<string> {
  const isPng = source.type === 'image/png'
  const canvas = drawEditedPicture(source.picture, edit)
  const context = canvas.getContext('2d')
  // A JPEG has no transparency, and the encoder would make it black.
  if (context && !isPng) {
    context.globalCompositeOperation = 'destination-over'
    context.fillStyle = 'white'
    context.fillRect(0, 0, canvas.width, canvas.height)
  }
  const file = await new Promise<Blob | null>((resolve) =>
    canvas.toBlob(resolve, isPng ? 'image/png' : 'image/jpeg', JPEG_QUALITY),
  )
  if (!file) refuse('The edited picture could not be made.')
  const bytes = new Uint8Array(await file.arrayBuffer())
  return api.savePagePicture(source.path, bytes, isPng ? 'png' : 'jpg', source.home, edit)
}
