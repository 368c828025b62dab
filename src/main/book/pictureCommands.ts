/*
 * Lets the author pick pictures and covers, has them copied into the book, and reads, saves and
 * checks the pictures there. The imports that open a dialog share one course: pin the book, ask
 * for a file, then import it; a cancelled dialog answers null. Some cover imports are also
 * remembered, one at a time, so that an unwanted copy can be deleted again.
 */
import { existsSync } from 'node:fs'
import { rm } from 'node:fs/promises'
import { dirname, join } from 'node:path'
import { checkPictures } from '../../core/book/pictures/checkPictures'
import { importCoverFile, importImage } from '../../core/book/pictures/importPicture'
import { readPagePicture, savePagePicture } from '../../core/book/pictures/pictureEdits'
import type { OpenDialog } from '../../desktop/port'
import { hasPictureName, IMAGE_EXTS } from '../../shared/book/pictures/pictures'
import type { ProjectRecord } from '../../shared/book/project'
import { refuse } from '../../shared/errors'
import { asText, oneOf } from '../../shared/values'
import type { Environment } from '../environment'
import type { Host } from '../host'
import { logFailure } from '../logFailure'
import { chooseOne, existingDirOrAbove } from './dialogs'

type PictureDialog = Pick<OpenDialog, 'title' | 'message' | 'filters'>

const SEAL = 'brand/kv-seal-mono.png'
const NOT_A_MARK = 'An ornament must be a PNG, JPEG, GIF, WebP or SVG picture.'
/**
 * The dialog's filters take extensions without the dot: `.png` becomes `png`.
 */
const PICTURES = IMAGE_EXTS.map((extension) => extension.slice(1))

const PAGE_PICTURE: PictureDialog = { title: 'Insert Picture', filters: [{ name: 'Images', extensions: PICTURES }] }

const COVER_PICTURE: PictureDialog = {
  title: 'Choose Cover Image',
  filters: [{ name: 'Pictures or a PDF', extensions: [...PICTURES, 'pdf'] }],
}

const PRINTED_COVER: PictureDialog = {
  title: 'Choose the Printed Cover',
  message: 'The full cover as it goes to the printer: back, spine and front in one PDF, or a picture of the same',
  filters: [{ name: 'Cover files', extensions: ['pdf', 'png', 'jpg', 'jpeg'] }],
}

/** The maker's seal: among the built pages, or before the first build among their sources. */
export function houseMarkFile({ outFolder }: Environment): string {
  const built = join(outFolder, 'pages', SEAL)
  return existsSync(built) ? built : join(outFolder, '../src/renderer/public', SEAL)
}

/**
 * The picture dialogs share one remembered folder, whatever the picture is for. Cancelling leaves
 * that folder as it was, and a failure to store it is logged without losing the choice.
 */
export async function choosePicture(host: Host, dialog: PictureDialog): Promise<string | undefined> {
  const { lastImageDir } = await host.settings.get()
  const startAt = await existingDirOrAbove(lastImageDir, host.env.paths.pictures)
  const file = await chooseOne(host, { ...dialog, pick: 'file', startAt })
  if (file) await host.settings.update({ lastImageDir: dirname(file) }).catch(logFailure)
  return file
}

/** The two places for pictures other than those on pages. */
function specialPlace(where: unknown): 'illustrations' | 'cover' | undefined {
  return oneOf(['illustrations', 'cover'] as const, where)
}

export function registerPictureCommands(host: Host): void {
  const { book, handle } = host
  /** The absolute path of the only file that `discardCoverImport` may delete. */
  let lastImport: string | undefined

  // Records the path only after the copy has succeeded, so a failed import leaves the earlier path
  // in place. The next import that succeeds replaces it.
  async function remembered({ folder }: ProjectRecord, copying: Promise<string>): Promise<string> {
    const file = await copying
    lastImport = join(folder, file)
    return file
  }

  handle('importImage', async (target) => {
    // Pinned before the dialog, which can stay open for long, so that the picture is tied to the
    // book the request was made for.
    const current = book.pin()
    const file = await choosePicture(host, target === 'cover' ? COVER_PICTURE : PAGE_PICTURE)
    if (!file) return null
    const copying = importImage(current(), file, specialPlace(target) ?? 'images')
    return target === 'cover' ? remembered(current(), copying) : copying
  })

  handle('importMarkPicture', async (target) => {
    const current = book.pin()
    const file = await choosePicture(host, { ...PAGE_PICTURE, title: 'Choose a Picture' })
    if (!file) return null
    // The filter belongs to the dialog alone, so the name is tested again before anything is
    // copied.
    if (!hasPictureName(file)) refuse(NOT_A_MARK)
    return importImage(current(), file, target === 'cover' ? 'cover' : 'images')
  })

  handle('importCoverFile', async () => {
    const current = book.pin()
    const file = await choosePicture(host, PRINTED_COVER)
    return file ? remembered(current(), importCoverFile(current(), file)) : null
  })

  handle('discardCoverImport', async (file) => {
    const path = join(book.folder(), asText(file))
    // The path must be the last one remembered, and it is built from the folder of the book open
    // now. After a change of book the two differ, and the request is passed over in silence.
    if (path !== lastImport) return
    // Cleared first, so a repeated request deletes nothing. With `force`, a file that is already
    // gone is no error.
    lastImport = undefined
    await rm(path, { force: true })
  })

  handle('houseMark', () => importImage(book.current(), houseMarkFile(host.env), 'cover'))
  handle('checkPictures', () => (book.get() ? checkPictures(book.current()) : null))
  handle('readPagePicture', (src, where) => readPagePicture(book.current(), asText(src), specialPlace(where)))
  // Any kind but `png` is saved as `jpg`.
  handle('savePagePicture', (src, bytes, kind, where, edit) =>
    savePagePicture(book.current(), asText(src), bytes, kind === 'png' ? 'png' : 'jpg', specialPlace(where), edit),
  )
}
