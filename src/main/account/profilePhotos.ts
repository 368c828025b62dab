/*
 * Turns a chosen picture into a small square JPEG in the profile folder, under a fresh id, and
 * serves or deletes such files by that id. A new photo lasts only if a saved profile comes to name
 * it, because keepOnlyPhotos removes those whose ids it is not given.
 */
import { mkdir, readdir, readFile, rm, stat } from 'node:fs/promises'
import { join } from 'node:path'
import { ifThere } from '../../core/files/errorCode'
import { createAtomic } from '../../core/files/writeAtomic'
import type { Pictures } from '../../desktop/port'
import type { ChosenPhoto } from '../../shared/account/profile'
import { refuse } from '../../shared/errors'
import { asId } from '../../shared/ids'
import { pictureUrl } from '../pictureUrl'

const SIDE = 256
const QUALITY = 88
const MAX_BYTES = 40 * 1024 * 1024

const photoFolder = (dataFolder: string) => join(dataFolder, 'profile')

function photoFile(dataFolder: string, id: string): string {
  // The id becomes part of a path, so one that asId turns down is refused before a path is built.
  return join(photoFolder(dataFolder), `${asId(id) ?? refuse('Unknown photo')}.jpg`)
}

/** Stores the centred square of a picture as a small JPEG. */
export async function makePhoto(dataFolder: string, pictures: Pictures, path: string): Promise<ChosenPhoto> {
  // Checked before reading, so an oversized file is never loaded; exactly 40 MB still passes.
  if ((await stat(path)).size > MAX_BYTES) refuse('That picture is too large (over 40 MB). Choose a smaller one.')
  const bytes = await readFile(path)
  const { width, height } =
    (await pictures.size(bytes)) ?? refuse('That file could not be read as a picture. Choose a JPEG or PNG photo.')
  const side = Math.min(width, height)
  // A picture of 400 by 301 gives side 301 and a crop from x 49, y 0.
  const crop = { x: Math.floor((width - side) / 2), y: Math.floor((height - side) / 2), width: side, height: side }
  const jpeg = await pictures.toJpeg(bytes, { crop, size: { width: SIDE, height: SIDE }, quality: QUALITY })
  const id = crypto.randomUUID()
  await mkdir(photoFolder(dataFolder), { recursive: true })
  await createAtomic(photoFile(dataFolder, id), jpeg)
  return { id, url: pictureUrl('jpeg', jpeg) }
}

export function photoUrl(dataFolder: string, id: string): Promise<string | null> {
  return readFile(photoFile(dataFolder, id)).then(
    (jpeg) => pictureUrl('jpeg', jpeg),
    () => null,
  )
}

export async function keepOnlyPhotos(dataFolder: string, ids: string[]): Promise<void> {
  for (const name of (await ifThere(readdir(photoFolder(dataFolder)))) ?? []) {
    // A name without .jpg, or whose stem is no id, is left alone.
    const id = asId(/^(.*)\.jpg$/.exec(name)?.[1])
    if (id && !ids.includes(id)) await rm(photoFile(dataFolder, id), { force: true })
  }
}
