// An editor may have renamed a chapter in the book that he gives back, or the author since it went to him. It is one page
// all the same, and would stand in her book twice.

import { fileNameOf, folderOf } from '../../shared/book/folders'
import { withoutMd } from '../../shared/book/names'
import type { PageMove } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { isPageEntry } from '../../shared/exchange/pack'
import { renamedPages } from '../../shared/reviews/merge/samePages'
import type { ZipEntry } from '../archive/zipFormat'
import { changePages } from '../book/loadProject'
import { readPageText } from '../book/pages/pageStore'
import { renameInPlace } from '../book/pages/renamePages'
import { privacyOf } from './privatePages'
import type { Pack } from './readPack'

/** The pages that only the pack has, and that the author's book may get. */
async function addedPages(project: ProjectRecord, entries: readonly ZipEntry[], own: readonly string[]) {
  const { sharedPath } = await privacyOf(project)
  const added: [file: string, text: string][] = []
  for (const { name, data } of entries)
    if (isPageEntry(name) && !own.includes(name) && (await sharedPath(name))) added.push([name, data.toString()])
  return added
}

/** Gives the pages of the book the names that they have in the pack. */
export function renameAsInPack(root: string, { entries }: Pack): Promise<PageMove[]> {
  return changePages(root, async (project) => {
    const own = [...project.chapters, ...project.notes].map(({ file }) => file)
    const added = await addedPages(project, entries, own)
    const names = new Set(added.length > 0 ? entries.map(({ name }) => name) : own)
    const gone: [file: string, text: string][] = []
    for (const file of own.filter((file) => !names.has(file)))
      gone.push([file, await readPageText(root, file).catch(() => '')])
    const renamed = [...renamedPages(gone, added)]
    const wanted = renamed.map(([file, to]) => ({ file, stem: withoutMd(fileNameOf(to)), folder: folderOf(to) }))
    return renameInPlace(project, wanted, {})
  })
}
