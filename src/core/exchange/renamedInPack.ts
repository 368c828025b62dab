// An editor may have renamed a chapter in the book that he gives back, or the author since it went to him. It is one page
// all the same, and would stand in her book twice.

import { fileNameOf, folderOf } from '../../shared/book/folders'
import { nameKey, withoutMd } from '../../shared/book/names'
import type { PageMove } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { isPageEntry } from '../../shared/exchange/pack'
import { isLong, LEAST_STANDING, shareOn } from '../../shared/reviews/text/phrases'
import type { ZipEntry } from '../archive/zipFormat'
import { changePages } from '../book/loadProject'
import { readPageText } from '../book/pages/pageStore'
import { renameInPlace } from '../book/pages/renamePages'
import { privacyOf } from './privatePages'
import type { Pack } from './readPack'

interface Page {
  file: string
  text: string
}

/** How much of each page the other has. Any page may have the words of one that is hardly begun. */
function likeness({ text }: Page, other: Page): number {
  return isLong(text) ? Math.min(shareOn(other.text)(text), shareOn(text)(other.text)) : 0
}

/** The pages that only the pack has, and that the author's book may get. */
async function addedPages(project: ProjectRecord, entries: readonly ZipEntry[], own: readonly string[]) {
  const { sharedPath } = await privacyOf(project)
  const added: Page[] = []
  for (const { name, data } of entries)
    if (isPageEntry(name) && !own.includes(name) && (await sharedPath(name)))
      added.push({ file: name, text: data.toString() })
  return added
}

/** Gives the pages of the book the names that they have in the pack. */
export function renameAsInPack(root: string, { entries }: Pack): Promise<PageMove[]> {
  return changePages(root, async (project) => {
    const own = [...project.chapters, ...project.notes].map(({ file }) => file)
    const added = await addedPages(project, entries, own)
    const names = new Set(added.length > 0 ? entries.map(({ name }) => name) : own)
    const pairs: { file: string; to: string; alike: number }[] = []
    for (const file of own.filter((file) => !names.has(file))) {
      const page = { file, text: await readPageText(root, file).catch(() => '') }
      for (const other of added) {
        const alike = nameKey(file) === nameKey(other.file) ? 1 : likeness(page, other)
        if (alike >= LEAST_STANDING) pairs.push({ file, to: other.file, alike })
      }
    }
    const renamed = new Map<string, string>()
    for (const { file, to } of pairs.sort((a, b) => b.alike - a.alike))
      if (!renamed.has(file) && ![...renamed.values()].includes(to)) renamed.set(file, to)
    const wanted = [...renamed].map(([file, to]) => ({ file, stem: withoutMd(fileNameOf(to)), folder: folderOf(to) }))
    return renameInPlace(project, wanted, {})
  })
}
