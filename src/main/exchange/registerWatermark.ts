/*
 * Registers the channels for the watermark picture: one taken from a file, the house's seal, and
 * previews of both. A picture that is chosen or sealed is read, stored in the app's data folder
 * and answered as a stored name with a preview; later previews are asked for by that name. The
 * picture in a received copy is read from the copy's own folder instead. Registering also starts a
 * pruning of stored pictures, which nothing waits for.
 */
import { stat } from 'node:fs/promises'
import {
  type MarkPicture,
  ownPicture,
  PICTURE_MAX_BYTES,
  prunePictures,
  readMarkPicture,
  storePicture,
} from '../../core/exchange/watermarkPictures'
import { realPathInside } from '../../core/files/insideFolder'
import { refuse } from '../../shared/errors'
import type { StoredPicture } from '../../shared/exchange/watermark'
import { fileSizeSaid } from '../../shared/values'
import { choosePicture, houseMarkFile } from '../book/pictureCommands'
import type { Host } from '../host'
import { pictureUrl } from '../pictureUrl'

const PREVIEW_MAX_BYTES = 2 * 1024 ** 2
const PICTURE_DIALOG = {
  title: 'Choose the watermark picture',
  filters: [{ name: 'Pictures (PNG or JPEG)', extensions: ['png', 'jpg', 'jpeg'] }],
}

const previewOf = (picture: MarkPicture | undefined) => (picture ? pictureUrl(picture.kind, picture.data) : null)

export function registerWatermark(host: Host): void {
  const { env, book, handle } = host

  async function stored(picture: MarkPicture): Promise<StoredPicture> {
    return { name: await storePicture(env.dataFolder, picture), preview: pictureUrl(picture.kind, picture.data) }
  }

  async function pictureOfCopy(name: unknown): Promise<string | undefined> {
    const copy = book.get()
    // The name must be the very one that the open copy's hand-off records, and the path must lie
    // inside the copy's folder. Other names give undefined, and so a null preview.
    return copy && name === copy.handoff?.watermarkPicture ? realPathInside(copy.folder, name) : undefined
  }

  handle('watermarkPictureChoose', async () => {
    // The switch skips only the dialog; size and type are checked all the same.
    const file = env.switches.MRVA_WATERMARK_PICK || (await choosePicture(host, PICTURE_DIALOG))
    if (!file) return null
    // The size is looked up first, so an oversized file is refused without being read.
    const { size } = await stat(file)
    if (size > PICTURE_MAX_BYTES)
      refuse(
        `This picture is ${fileSizeSaid(size)}: a watermark picture may be 1 MB at most. Save it smaller (about 1,000 pixels across is plenty) and choose it again.`,
      )
    return stored((await readMarkPicture(file)) ?? refuse('This file is not a PNG or JPEG picture.'))
  })

  handle('watermarkPictureSeal', async () => {
    const { signedIn, kind } = await host.accountStatus()
    if (!signedIn || kind !== 'publisher') refuse('The Pellow Press seal is for the publisher account only.')
    const seal = await readMarkPicture(houseMarkFile(env))
    return stored(seal ?? refuse('The Pellow Press seal could not be found in this copy of the app.'))
  })

  handle('watermarkPicturePreview', async (name) => previewOf(await ownPicture(env.dataFolder, name)))

  handle('pageMarkPicture', async (name) => {
    // The word 'seal' is reserved for the house's picture and works without an open copy.
    const file = name === 'seal' ? houseMarkFile(env) : await pictureOfCopy(name)
    return file ? previewOf(await readMarkPicture(file, PREVIEW_MAX_BYTES)) : null
  })

  // It fails, and removes nothing, while the settings cannot be read.
  prunePictures(env.dataFolder).catch(() => {})
}
