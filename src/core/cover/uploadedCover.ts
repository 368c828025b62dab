// A finished cover that was made elsewhere. Only the window can draw a PDF, so it stores a PNG of it beside the file.

import { lstat, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { ProjectRecord } from '../../shared/book/project'
import { isPdf, uploadPictureOf } from '../../shared/cover/printedCover'
import { refuse } from '../../shared/errors'
import { inBookTurn } from '../book/bookTurn'
import { ifThere } from '../files/errorCode'
import { realPathInside } from '../files/insideFolder'
import { readPlainFile } from '../files/readPlainFile'
import { writeAtomic } from '../files/writeAtomic'

const MAX_PDF_BYTES = 200 * 1024 * 1024
const MAX_PICTURE_BYTES = 120 * 1024 * 1024

/** The absolute path of a file of the book, when it lies in the cover folder. It need not exist. */
export async function inCoverFolder({ folder, folders }: ProjectRecord, file: unknown): Promise<string | undefined> {
  if (typeof file !== 'string' || file.length > 1000 || !file.startsWith(`${folders.cover}/`)) return undefined
  const cover = await ifThere(realPathInside(folder, folders.cover))
  const inside = cover && (await ifThere(realPathInside(cover, file.slice(folders.cover.length + 1))))
  return inside ? join(folder, file) : undefined
}

async function coverPdfPath(project: ProjectRecord, file: string): Promise<string> {
  const path = await inCoverFolder(project, file)
  return path && isPdf(path) ? path : refuse("That is not a cover PDF in this book's Cover folder.")
}

export async function readCoverPdf(project: ProjectRecord, file: string): Promise<Uint8Array> {
  const path = await coverPdfPath(project, file)
  if ((await stat(path)).size > MAX_PDF_BYTES) refuse('This PDF is over 200 MB: too large to read here.')
  return readPlainFile(path)
}

/** Returns the picture's path in the book. */
export async function savePdfPicture(project: ProjectRecord, file: string, png: unknown): Promise<string> {
  const path = uploadPictureOf(await coverPdfPath(project, file))
  const isPng = png instanceof Uint8Array && png[0] === 137 && png[1] === 80
  if (!isPng || png.length < 8 || png.length > MAX_PICTURE_BYTES) refuse('The picture of the PDF could not be kept.')
  await inBookTurn(project.folder, async () => {
    if ((await ifThere(lstat(path)))?.isFile() === false)
      refuse('The picture of the PDF could not be kept: something else is in its place.')
    await writeAtomic(path, png)
  })
  return uploadPictureOf(file)
}
