// Pages name their pictures from the chapters folder, so when another folder becomes that, the pictures must follow.

import { readdir, readFile } from 'node:fs/promises'
import { extname, join } from 'node:path'
import { inFolder } from '../../../shared/book/folders'
import { nameKey } from '../../../shared/book/names'
import { encodePath } from '../../../shared/book/pictures/assetUrl'
import { IMAGES_FOLDER } from '../../../shared/book/pictures/pictures'
import { allPages, type ProjectRecord } from '../../../shared/book/project'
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
    if (there.some((other) => nameKey(other) === nameKey(name))) {
      if ((await readFile(join(target, name)).catch(() => undefined))?.equals(bytes)) continue
      const extension = extname(name)
      name = freeName(
        [...there, ...entries.map(({ name }) => name)],
        name.slice(0, name.length - extension.length),
        extension,
        '-',
      )
      newPaths.set(inFolder(folder, entry.name), inFolder(folder, name))
    }
    await createAtomic(join(target, name), bytes)
  }
}

function withNewPaths(text: string, newPaths: NewPaths): string {
  let changed = text
  for (const [from, to] of newPaths) {
    for (const spell of [String, encodeURI, encodePath]) {
      const literal = spell(from).replace(/[\\^$.*+?()[\]{}|]/g, '\\$&')
      changed = changed.replace(new RegExp(`(?<=[("'<](\\./)?)${literal}(?=[)"'>\\s])`, 'g'), () => spell(to))
    }
  }
  return changed
}

/** File names stay; where one clashes with another picture, the pages are rewritten to the new name. */
export async function bringImagesAlong(project: ProjectRecord, newChapters: string): Promise<void> {
  const newPaths: NewPaths = new Map()
  await copyFolder(project.folder, project.folders.chapters, newChapters, IMAGES_FOLDER, newPaths)
  if (newPaths.size === 0) return
  for (const { file, name } of allPages(project)) {
    await rewritePage(project.folder, file, (text) => withNewPaths(text, newPaths), notChanged(name))
  }
}
