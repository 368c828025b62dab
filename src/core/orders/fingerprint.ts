// Tells later whether a book has changed since an order was made from it.

import { createHash } from 'node:crypto'
import { readdir, stat } from 'node:fs/promises'
import { join } from 'node:path'
import type { ProjectRecord } from '../../shared/book/project'
import { COVER_FILE } from '../../shared/cover/design'
import { isRecord, parseJson } from '../../shared/values'
import { readRecordFile } from '../files/readPlainFile'

const PICTURE_ENDING = String.raw`\.(?:png|jpe?g|gif|webp|svg|tiff?|bmp|heic)`
const PICTURE = new RegExp(`${PICTURE_ENDING}$`, 'i')
/** A design names its pictures by their path in the book, mostly "Cover/…". */
const QUOTED_PICTURE = new RegExp(String.raw`(?<=")[^"\\]+${PICTURE_ENDING}(?=")`, 'gi')

/** What the designer works out by itself. An order's cover has the printer's own figures. */
const WORKED_OUT = ['pages', 'target', 'custom', 'fitted']

/** In any order of its keys: that tells only which program wrote the file last. */
function designDrawn(text: string): string {
  const drawnKeys = (value: object) =>
    Object.keys(value)
      .filter((key) => !WORKED_OUT.includes(key))
      .sort()
  const drawn = (_key: string, value: unknown) =>
    isRecord(value) ? Object.fromEntries(drawnKeys(value).map((key) => [key, value[key]])) : value
  return JSON.stringify(parseJson(text), drawn) ?? text
}

/** Pictures are too large to read for this. */
async function stampOf(root: string, file: string): Promise<string> {
  const found = await stat(join(root, file)).catch(() => undefined)
  return `${file}:${found ? `${found.size}:${Math.round(found.mtimeMs)}` : 'missing'}`
}

async function picturesBelow(root: string, folder: string): Promise<string[]> {
  const entries = await readdir(join(root, folder), { withFileTypes: true }).catch(() => [])
  const found = entries.map((entry) => {
    const path = folder ? `${folder}/${entry.name}` : entry.name
    if (entry.name.startsWith('.')) return []
    return entry.isDirectory() ? picturesBelow(root, path) : PICTURE.test(path) ? [path] : []
  })
  return (await Promise.all(found)).flat().sort()
}

export async function bookFingerprint(project: ProjectRecord): Promise<string> {
  const { folder, folders, chapters, pageSetup, style, meta } = project
  const hash = createHash('sha256')
  const add = (label: string, value: string | Buffer) => hash.update(`\n§${label}\n`).update(value)
  const read = (...path: string[]) => readRecordFile(folder, join(folder, ...path)).catch(() => undefined)

  add('setup', JSON.stringify({ pageSetup, style, meta }))
  // With the pages' marks: leaving a page out changes the printed book.
  add('order', JSON.stringify(chapters.map(({ status: _, ...marks }) => marks)))
  for (const { file } of chapters) add(`page ${file}`, (await read(file)) ?? '(missing)')
  for (const below of [folders.chapters, folders.illustrations])
    for (const file of await picturesBelow(folder, below)) add('picture', await stampOf(folder, file))
  const design = String((await read(folders.cover, COVER_FILE)) ?? '')
  add('cover', designDrawn(design))
  const coverPictures = new Set([...(design.match(QUOTED_PICTURE) ?? []), meta.printCover || []].flat())
  for (const file of [...coverPictures].sort()) add('cover picture', await stampOf(folder, file))
  return hash.digest('hex')
}
