// The pictures that an author has chosen as a watermark. They lie in the data folder, and the settings name them.

import { randomUUID } from 'node:crypto'
import { lstat, mkdir, rm } from 'node:fs/promises'
import { join } from 'node:path'
import { pictureKindOf } from '../../shared/book/pictures/pictureKind'
import { DAY_MS } from '../../shared/days'
import { isPictureName } from '../../shared/exchange/watermark'
import { oneOf } from '../../shared/values'
import { namesIn } from '../files/freeName'
import { readPlainFile } from '../files/readPlainFile'
import { createAtomic } from '../files/writeAtomic'

export const PICTURE_MAX_BYTES = 1024 ** 2
/** A picture is stored before the settings name it. */
const PICTURE_GRACE_MS = DAY_MS

export interface MarkPicture {
  kind: 'png' | 'jpeg'
  data: Buffer
}

const storeIn = (dataFolder: string) => join(dataFolder, 'watermarks')

/** Undefined unless the file can be read, is small enough, and is a PNG or JPEG by its bytes. */
export async function readMarkPicture(path: string, mostBytes = PICTURE_MAX_BYTES): Promise<MarkPicture | undefined> {
  const data = await readPlainFile(path, mostBytes).catch(() => undefined)
  const kind = data && oneOf(['png', 'jpeg'] as const, pictureKindOf(data))
  return data && kind && { kind, data }
}

export async function ownPicture(dataFolder: string, name: unknown): Promise<MarkPicture | undefined> {
  return isPictureName(name) ? readMarkPicture(join(storeIn(dataFolder), name)) : undefined
}

/** Returns the picture's new name. */
export async function storePicture(dataFolder: string, { kind, data }: MarkPicture): Promise<string> {
  const name = `${randomUUID()}.${kind === 'png' ? 'png' : 'jpg'}`
  await mkdir(storeIn(dataFolder), { recursive: true })
  await createAtomic(join(storeIn(dataFolder), name), data)
  return name
}

/** Removes the old pictures that no settings file names, and returns their names. Throws when one cannot be read. */
export async function prunePictures(dataFolder: string, now = Date.now()): Promise<string[]> {
  const pictures = (await namesIn(storeIn(dataFolder))).filter(isPictureName)
  if (pictures.length === 0) return []
  const others = (await namesIn(dataFolder)).filter((name) => /^settings.+\.json$/.test(name))
  const settings = await Promise.all(['settings.json', ...others].map((name) => readPlainFile(join(dataFolder, name))))
  const removed: string[] = []
  for (const name of pictures) {
    if (settings.some((text) => text.includes(name))) continue
    const path = join(storeIn(dataFolder), name)
    try {
      const entry = await lstat(path)
      if (!entry.isFile() || now - entry.mtimeMs < PICTURE_GRACE_MS) continue
      await rm(path)
      removed.push(name)
    } catch {
      // The next start tries again.
    }
  }
  return removed
}
