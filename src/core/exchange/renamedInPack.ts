// An editor may have renamed a chapter in the book that he gives back, or the author since it went to him. It is one page
// all the same, and would stand in her book twice.

import { fileNameOf, folderOf } from '../../shared/book/folders'
import { nameKey, withoutMd } from '../../shared/book/names'
import type { PageMove } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { isPageEntry } from '../../shared/exchange/pack'
import { samePages } from '../../shared/reviews/merge/samePages'
import { linesOf } from '../../shared/reviews/text/lines'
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

/** Without its title, which may be another now. */
const bodyOf = ({ text }: Page) => linesOf(text).filter((line) => !line.startsWith('#'))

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
    const gone: Page[] = []
    for (const file of own.filter((file) => !names.has(file)))
      gone.push({ file, text: await readPageText(root, file).catch(() => '') })
    const sameNames = gone.flatMap((page, index) => {
      const other = added.findIndex(({ file }) => nameKey(file) === nameKey(page.file))
      return other < 0 ? [] : [[index, other] as const]
    })
    const renamed = new Map<string, string>()
    for (const [index, other] of [...sameNames, ...samePages(gone.map(bodyOf), added.map(bodyOf))]) {
      const [from = '', to = ''] = [gone[index]?.file, added[other]?.file]
      if (!renamed.has(from) && ![...renamed.values()].includes(to)) renamed.set(from, to)
    }
    const wanted = [...renamed].map(([file, to]) => ({ file, stem: withoutMd(fileNameOf(to)), folder: folderOf(to) }))
    return renameInPlace(project, wanted, {})
  })
}
