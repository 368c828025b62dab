// Pages name their pictures from the chapters folder, so when another folder becomes that, the pictures must follow.

import { readdir, readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { folderOf, inFolder } from '../../../shared/book/folders'
import { nameKey, pageNameOf } from '../../../shared/book/names'
import { encodePath } from '../../../shared/book/pictures/assetUrl'
import { IMAGES_FOLDER } from '../../../shared/book/pictures/pictures'
import type { ProjectRecord } from '../../../shared/book/project'
import { ifThere } from '../../files/errorCode'
import { freeName, namesIn } from '../../files/freeName'
import { createAtomic } from '../../files/writeAtomic'
import { makeBookFolder, realPathInBook } from '../bookPaths'
import { notChanged, rewritePage } from '../pages/pageStore'

/** From a picture's old path to its new one, both as a page names them. */
type NewPaths = Map<string, string>

/**
 * Copies rather than moves: the old files are in use until book.json is written, and other programs still look for them
 * beside the pages.
 */
async function copyFolder(root: string, from: string, to: string, folder: string, newPaths: NewPaths): Promise<void> {
  const source = await realPathInBook(root, inFolder(from, folder))
  const entries = (await ifThere(readdir(source, { withFileTypes: true })))?.filter(({ name }) => !name.startsWith('.'))
  if (!entries?.length) return
  const target = await makeBookFolder(root, inFolder(to, folder))
  for (const entry of entries) {
    if (entry.isDirectory()) await copyFolder(root, from, to, inFolder(folder, entry.name), newPaths)
    if (!entry.isFile()) continue
    const bytes = await readFile(join(source, entry.name))
    const there = await namesIn(target)
    let name = entry.name
    const isTaken = there.some((other) => nameKey(other) === nameKey(name))
    const isThere = isTaken && (await readFile(join(target, name)).catch(() => undefined))?.equals(bytes)
    if (isTaken && !isThere) {
      const extension = extname(name)
      const others = [...there, ...entries.map(({ name }) => name)]
      name = freeName(others, name.slice(0, name.length - extension.length), extension, '-')
    }
    newPaths.set(inFolder(folder, entry.name), inFolder(folder, name))
    if (!isThere) await createAtomic(join(target, name), bytes)
  }
}

/** In one pass, since a picture may take a name that another one has given up. */
function withNewPaths(text: string, newPaths: [string, string][]): string {
  const spellings = [String, encodeURI, encodePath]
  const spelled = new Map(newPaths.flatMap(([from, to]) => spellings.map((spell) => [spell(from), spell(to)] as const)))
  const old = Array.from(spelled.keys(), (path) => path.replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')).join('|')
  const named = new RegExp(`(?<=[("'<](\\./)?)(?:${old})(?=[)"'>\\s])`, 'g')
  return text.replace(named, (path) => spelled.get(path) ?? path)
}

/**
 * `pages` are all that may show these pictures. File names stay; where one clashes with another picture, the pages are
 * rewritten to the new name.
 */
export async function bringImagesAlong(
  { folder: root, folders: { chapters } }: ProjectRecord,
  newChapters: string,
  partFolders: string[],
  pages: Iterable<string>,
): Promise<void> {
  const brought = new Map<string, NewPaths>()
  for (const folder of new Set([chapters, ...partFolders])) {
    const newPaths: NewPaths = new Map()
    if (folder !== newChapters) await copyFolder(root, folder, newChapters, IMAGES_FOLDER, newPaths)
    brought.set(folder, newPaths)
  }
  for (const file of pages) {
    // A page shows the pictures beside it. Those inserted here stood in the old chapters folder.
    const newPaths = new Map([...(brought.get(chapters) ?? []), ...(brought.get(folderOf(file)) ?? [])])
    const changed = [...newPaths].filter(([from, to]) => from !== to)
    const lead = notChanged(pageNameOf(file))
    if (changed.length > 0) await rewritePage(root, file, (text) => withNewPaths(text, changed), lead)
  }
}
