// What to offer when a new book's title, its draft's title and its folder's name have come apart.
import { isVagueFolderName } from '../folderNames'
import { nameForDisk, nameOrUntitled } from '../names'
import type { ProjectRecord } from '../project'

type TitleOffer = { draftTitle: string } | { folderName: string }

export function titleOffer(
  { named, title: folder }: Pick<ProjectRecord, 'named' | 'title'>,
  title: string,
): TitleOffer | undefined {
  if (named?.draft && named.draft !== title.trim()) return { draftTitle: named.draft }
  const folderName = nameForDisk(title) && nameOrUntitled(title)
  // It has a number at its end because another folder has the title's name.
  const isNumbered = folder.startsWith(`${folderName} `) && /^\d+$/.test(folder.slice(folderName.length + 1))
  // A folder that the author has renamed herself is left alone.
  if (named?.folder === folder && folderName && folderName !== folder && !isNumbered && !isVagueFolderName(title))
    return { folderName }
  return undefined
}
