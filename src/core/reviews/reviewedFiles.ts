// A review names pages as the editor's copy showed them. Both sides may have renamed pages since the book was sent.

import { fileNameOf, folderOf } from '../../shared/book/folders'
import { displayName, nameKey, spacedName } from '../../shared/book/names'
import type { PageEntry } from '../../shared/book/pages/pages'
import { allPages, type ProjectRecord } from '../../shared/book/project'
import { looseText } from '../../shared/reviews/locate'
import type { RenamedPage, Review, SuggestedEdit } from '../../shared/reviews/review'
import { linesBrought, linesTaken } from '../../shared/reviews/suggestionEdits'
import { cached, groupBy } from '../../shared/values'
import { readAllChapters, readPageText } from '../book/pages/pageStore'
import { readRenamed, readSendings, textsAsSent } from '../exchange/sendings'
import { readSent } from '../exchange/sentPages'

export interface PageFinder {
  /** The files that a name may mean, the likeliest first. */
  filesOf(name: string): string[]
  /** The file that a file of the editor's copy is here. Empty when the page is gone. */
  fileNow(file: string): string
  /** The page that the editor renamed, unless the author has renamed or removed it. */
  pageToRename(rename: RenamedPage): PageEntry | undefined
}

export const samePageName = (a: string, b: string) => nameKey(spacedName(a)) === nameKey(spacedName(b))

/** Exact matches when there are any. */
function named<T>(items: T[], name: string, nameOf: (item: T) => string): T[] {
  const exact = items.filter((item) => nameOf(item) === name)
  return exact.length > 0 ? exact : items.filter((item) => samePageName(nameOf(item), name))
}

/** Only the last version sent has a record of where its pages went: the file as sent, by the file now. */
async function filesAsSent(root: string, { handoffId }: Review): Promise<Map<string, string> | undefined> {
  const [sent, sendings] = await Promise.all([readSent(root), readSendings(root).catch(() => undefined)])
  const [lastId, lastVersion] = [...(sendings ?? [])].at(-1) ?? []
  if (!sent || lastId !== handoffId || lastVersion !== sent.version) return undefined
  return new Map(Object.keys(sent.pages).map((file) => [file, sent.renamed[file] ?? file]))
}

/** The pages that went out with the copy, by their names in it now. Empty when the book has kept nothing of what it sent. */
export async function pagesOfCopy(root: string, { handoffId, renamed }: Review) {
  return [...(await textsAsSent(root, handoffId))].map(([file, text]) => ({
    name: renamed?.find((rename) => rename.file === file)?.to ?? displayName(fileNameOf(file)),
    text,
  }))
}

/** Valid only until a page is renamed or added. */
export async function pageFinder(project: ProjectRecord, review: Review): Promise<PageFinder> {
  const pages = allPages(project)
  const renames = review.renamed ?? []
  const asSent = await filesAsSent(project.folder, review)
  const earlier = new Map(Object.entries(await readRenamed(project.folder, review.bookVersion)))

  function pageToRename({ file: sentFile }: RenamedPage): PageEntry | undefined {
    const isAnotherPageNow = [...earlier.values()].includes(sentFile)
    const file = earlier.get(sentFile) ?? (isAnotherPageNow ? undefined : sentFile)
    if (!file || (asSent?.get(file) ?? sentFile) !== sentFile) return undefined
    return [...project.chapters, ...project.notes].find((page) => page.file === file)
  }

  const editorsName = (sentFile: string) =>
    renames.find(({ file }) => file === sentFile)?.to ?? displayName(fileNameOf(sentFile))
  const sentPages = pages.flatMap(({ file }) => {
    const sentFile = asSent?.get(file)
    return sentFile ? { file, name: editorsName(sentFile) } : []
  })
  // A page that was sent under another name is not the one meant, even if it has the name now.
  const otherPages = pages.filter(({ file }) => !asSent?.has(file))

  function filesOf(name: string): string[] {
    const sent = named(sentPages, name, (page) => page.name)
    if (sent.length > 0) return sent.map(({ file }) => file)
    const renamed = named(renames, name, ({ to }) => to).flatMap((rename) => pageToRename(rename) ?? [])
    const files = [...renamed, ...named(otherPages, name, (page) => page.name)].map(({ file }) => file)
    // An AI app that works in the book's folder may know a page by its file.
    if (files.length > 0 || !/\/|\.md$/i.test(name)) return [...new Set(files)]
    const isNamed = (file: string) => [file, fileNameOf(file)].some((path) => path === name || path === `${name}.md`)
    return pages.flatMap(({ file }) => (isNamed(file) ? file : []))
  }

  function fileNow(theirs: string): string {
    return filesOf(displayName(fileNameOf(theirs))).find((file) => folderOf(file) === folderOf(theirs)) ?? ''
  }

  return { filesOf, fileNow, pageToRename }
}

/** Gives each edit its `file`. Of several pages with one name it takes the one on which the words stand. */
export async function withFiles(root: string, edits: SuggestedEdit[], finder: PageFinder): Promise<SuggestedEdit[]> {
  const filesByName = new Map([...new Set(edits.map(({ page }) => page))].map((name) => [name, finder.filesOf(name)]))
  const texts = new Map<string, string>()
  for (const file of [...filesByName.values()].filter((files) => files.length > 1).flat())
    texts.set(file, looseText(await readPageText(root, file).catch(() => '')))
  return edits.map((edit) => {
    const files = filesByName.get(edit.page) ?? []
    const holding = files.find((file) => texts.get(file)?.includes(looseText(edit.find)))
    return { ...edit, file: holding ?? files[0] ?? '' }
  })
}

/**
 * Moves an edit to the page to which the author has moved its paragraph since, as by splitting a chapter or joining two.
 * The words alone would not do: they may be gone from their page and occur on another by chance. So the whole paragraph
 * must have been on the edit's page, and on no other, in the version that was sent. On `newPages`, which the editor has
 * made too, it stands where he put it.
 */
export async function afterMovedParagraphs(
  project: ProjectRecord,
  review: Review,
  edits: SuggestedEdit[],
  newPages: ReadonlySet<string>,
) {
  if (!review.handoffId) return edits
  const pages = new Map((await readAllChapters(project)).map(({ file, text }) => [file, text]))
  const now = new Map([...pages].map(([file, text]) => [file, looseText(text)]))
  const isAstray = ({ file, find }: SuggestedEdit) => !file || now.get(file)?.includes(looseText(find)) === false
  const pagesWith = (find: string) => [...now].flatMap(([file, text]) => (text.includes(find) ? file : []))
  const isSomewhere = ({ find }: SuggestedEdit) => pagesWith(looseText(find)).length > 0
  const astray = new Set(edits.filter((edit) => isAstray(edit) && (!edit.file || isSomewhere(edit))))
  if (astray.size === 0) return edits

  const linesOf = (text = '') => text.split('\n').map(looseText)
  const sent = (await pagesOfCopy(project.folder, review)).map(({ name, text }) => ({
    name,
    paragraphs: linesOf(text),
  }))
  /** The page that has most of one that is gone. All its edits go there, or a move would be made by half. */
  const heirOf = cached((own: (typeof sent)[number]) => {
    const others = new Set(sent.flatMap((page) => (page === own ? [] : page.paragraphs)))
    const telling = own.paragraphs.filter((paragraph) => paragraph && !others.has(paragraph))
    const holdsMost = (text: string) => {
      const lines = new Set(linesOf(text))
      const held = telling.filter((paragraph) => lines.has(paragraph))
      return held.length > 0 && held.length * 2 >= telling.length
    }
    return [...pages].find(([, text]) => holdsMost(text))?.[0] ?? ''
  })
  const inPlace = edits.filter((edit) => !astray.has(edit))
  const onPages = groupBy(inPlace, ({ file }) => file)
  /** Where the editor has put the paragraph there himself, or cuts it there too, the edit is not for that page. */
  const movedTo = (file: string, edit: SuggestedEdit) => {
    const taken = linesTaken(edit)
    const isHis = (other: SuggestedEdit) =>
      linesBrought(other).some((line) => taken.includes(line)) ||
      (!edit.replace && !other.replace && other.find === edit.find)
    return onPages.get(file)?.some(isHis) ? edit : { ...edit, file }
  }
  return edits.map((edit) => {
    if (!astray.has(edit)) return edit
    const find = looseText(edit.find)
    const own = sent.find(({ name }) => samePageName(name, edit.page))
    const isOfGonePage = !edit.file && own?.paragraphs.filter(Boolean).join(' ').includes(find)
    const heir = own && isOfGonePage ? heirOf(own) : ''
    if (heir) return newPages.has(heir) ? edit : movedTo(heir, edit)
    const [paragraph, twin] = own?.paragraphs.filter((paragraph) => paragraph.includes(find)) ?? []
    if (!paragraph || twin || sent.some((page) => page !== own && page.paragraphs.includes(paragraph))) return edit
    const [file, other] = pagesWith(paragraph).filter((file) => linesOf(pages.get(file)).includes(paragraph))
    return file && !other && !newPages.has(file) ? movedTo(file, edit) : edit
  })
}
