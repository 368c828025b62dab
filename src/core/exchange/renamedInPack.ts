// An editor may have renamed a chapter in the book that he gives back, or the author since it went to him. It is one page
// all the same, and would stand in her book twice.

import { fileNameOf, folderOf } from '../../shared/book/folders'
import { nameKey, withoutMd } from '../../shared/book/names'
import type { ProjectRecord } from '../../shared/book/project'
import { isPageEntry } from '../../shared/exchange/pack'
import { LEAST_STANDING, shareOn } from '../../shared/reviews/phrases'
import type { ZipEntry } from '../archive/zipFormat'
import type { WantedName } from '../book/pages/movePlan'
import { readPageText } from '../book/pages/pageStore'
import { privacyOf } from './privatePages'

/** The pages of the book that the pack has under other names, with those. */
export async function renamedInPack(project: ProjectRecord, entries: readonly ZipEntry[]): Promise<WantedName[]> {
  const pages = [...project.chapters, ...project.notes]
  const [own, theirs] = [pages.map(({ file }) => file), entries.map(({ name }) => name)].map(
    (names) => new Set(names.map(nameKey)),
  )
  const { sharedPath } = await privacyOf(project)
  const added: ZipEntry[] = []
  for (const entry of entries)
    if (isPageEntry(entry.name) && !own?.has(nameKey(entry.name)) && (await sharedPath(entry.name))) added.push(entry)
  const wanted: WantedName[] = []
  for (const { file } of pages.filter((page) => !theirs?.has(nameKey(page.file)))) {
    if (added.length === 0) break
    const text = await readPageText(project.folder, file).catch(() => '')
    const shares = added.map(({ data }) => shareOn(data.toString())(text))
    const most = Math.max(...shares)
    const [renamed] = most < LEAST_STANDING ? [] : added.splice(shares.indexOf(most), 1)
    if (renamed) wanted.push({ file, stem: withoutMd(fileNameOf(renamed.name)), folder: folderOf(renamed.name) })
  }
  return wanted
}
