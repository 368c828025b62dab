// A review names pages as the editor's copy showed them. Both sides may have renamed pages since the book was sent.

import { fileNameOf, folderOf } from '../../shared/book/folders'
import { pageNameOf, samePageName } from '../../shared/book/names'
import type { PageEntry } from '../../shared/book/pages/pages'
import { allPages, hasPage, type ProjectRecord } from '../../shared/book/project'
import { renamedPages } from '../../shared/reviews/merge/samePages'
import type { RenamedPage, Review, SuggestedEdit } from '../../shared/reviews/review'
import { looseText } from '../../shared/reviews/text/locate'
import { readAllChapters, readPageText } from '../book/pages/pageStore'
import { readRenamed, readSendings } from '../exchange/sendings'
import { readSent } from '../exchange/sentPages'

interface PageFinder {
  /** The files that a name may mean, the likeliest first. */
  filesOf(name: string): string[]
  /** The file that a file of the editor's copy is here. Empty when the page is gone. */
  fileNow(file: string): string
  /** The page that the editor renamed, unless the author has renamed or removed it. */
  pageToRename(rename: RenamedPage): PageEntry | undefined
}

/** Exact matches when there are any. */
function named<T>(items: T[], name: string, nameOf: (item: T) => string): T[] {
  const exact = items.filter((item) => nameOf(item) === name)
  return exact.length > 0 ? exact : items.filter((item) => samePageName(nameOf(item), name))
}

interface NamingReview extends Review {
  /** The texts that went out with it, by file, if they are known. */
  asSent?: ReadonlyMap<string, string>
}

/**
 * The file as sent, by the file now. Only the last version sent has a record of that. Of others, and of a house's book, a
 * page that was renamed is known by its words.
 */
async function filesAsSent(project: ProjectRecord, { handoffId, asSent = new Map() }: NamingReview) {
  const root = project.folder
  const [sent, sendings] = await Promise.all([readSent(root), readSendings(root).catch(() => undefined)])
  const [lastId, lastVersion] = [...(sendings ?? [])].at(-1) ?? []
  if (sent && lastId === handoffId && lastVersion === sent.version)
    return new Map(Object.keys(sent.pages).map((file) => [file, sent.renamed[file] ?? file]))
  const gone = [...asSent].filter(([file]) => !hasPage(project, file))
  const added = gone.length > 0 ? [...(await chapterTexts(project))].filter(([file]) => !asSent.has(file)) : []
  return new Map([...renamedPages(gone, added)].map(([file, now]) => [now, file]))
}

/** The pages that went out with a copy, `texts` by their files then, with the names that they have in it now. */
export function pagesOfCopy(texts: ReadonlyMap<string, string>, { renamed }: Pick<Review, 'renamed'>) {
  return [...texts].map(([file, text]) => {
    const sentAs = pageNameOf(file)
    const name = renamed?.find((rename) => rename.file === file)?.to ?? sentAs
    return { name, sentAs, folder: folderOf(file), text }
  })
}

/** By file. */
export async function chapterTexts(project: ProjectRecord): Promise<Map<string, string>> {
  const pages = await readAllChapters(project).catch(() => [])
  return new Map(pages.map(({ file, text }) => [file, text]))
}

/** Valid only until a page is renamed or added. */
export async function pageFinder(project: ProjectRecord, review: NamingReview): Promise<PageFinder> {
  const pages = allPages(project)
  const renames = review.renamed ?? []
  const asSent = await filesAsSent(project, review)
  const earlier = new Map(Object.entries(await readRenamed(project.folder, review.bookVersion)))

  function pageToRename({ file: sentFile }: RenamedPage): PageEntry | undefined {
    const isAnotherPageNow = [...earlier.values()].includes(sentFile)
    const file = earlier.get(sentFile) ?? (isAnotherPageNow ? undefined : sentFile)
    if (!file || (asSent.get(file) ?? sentFile) !== sentFile) return undefined
    return [...project.chapters, ...project.notes].find((page) => page.file === file)
  }

  const editorsName = (sentFile: string) => renames.find(({ file }) => file === sentFile)?.to ?? pageNameOf(sentFile)
  const sentPages = pages.flatMap(({ file }) => {
    const sentFile = asSent.get(file)
    return sentFile ? { file, name: editorsName(sentFile) } : []
  })
  // A page that was sent under another name is not the one meant, even if it has the name now.
  const otherPages = pages.filter(({ file }) => !asSent.has(file))

  function filesOf(name: string): string[] {
    const sent = named(sentPages, name, (page) => page.name)
    if (sent.length > 0) return sent.map(({ file }) => file)
    const renamed = named(renames, name, ({ to }) => to).flatMap((rename) => pageToRename(rename) ?? [])
    const files = [...renamed, ...named(otherPages, name, (page) => page.name)].map(({ file }) => file)
    // An AI app that works in the book's folder may know a page by its file.
    if (files.length > 0 || !/\/|\.md$/i.test(name)) return [...new Set(files)]
    const path = name.replace(/^\.\//, '')
    const isNamed = (file: string) => [file, fileNameOf(file)].some((own) => own === path || own === `${path}.md`)
    return pages.flatMap(({ file }) => (isNamed(file) ? file : []))
  }

  function fileNow(theirs: string): string {
    return filesOf(pageNameOf(theirs)).find((file) => folderOf(file) === folderOf(theirs)) ?? ''
  }

  return { filesOf, fileNow, pageToRename }
}

/**
 * The edits of a review, each with its `file`. Of several pages with one name, that is the one on which the words stand. What
 * was opened before has followed the author's words since.
 */
export async function withFiles(project: ProjectRecord, review: NamingReview): Promise<SuggestedEdit[]> {
  const { edits } = review
  const { filesOf } = await pageFinder(project, review)
  const filesByName = new Map([...new Set(edits.map(({ page }) => page))].map((name) => [name, filesOf(name)]))
  const inBook = new Set(allPages(project).map(({ file }) => file))
  const texts = new Map<string, string>()
  for (const file of [...filesByName.values()].filter((files) => files.length > 1).flat())
    texts.set(file, looseText(await readPageText(project.folder, file).catch(() => '')))
  return edits.map((edit) => {
    if (edit.file && inBook.has(edit.file)) return edit
    const files = filesByName.get(edit.page) ?? []
    const holding = files.find((file) => texts.get(file)?.includes(looseText(edit.find)))
    return { ...edit, file: holding ?? files[0] ?? '' }
  })
}
