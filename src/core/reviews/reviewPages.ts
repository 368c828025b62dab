// Puts the pages that an editor added into the author's book.

import { posix } from 'node:path'
import { fileNameOf, inFolder } from '../../shared/book/folders'
import { pageNameOf } from '../../shared/book/names'
import type { PageEntry } from '../../shared/book/pages/pages'
import { bookPage, type ProjectRecord } from '../../shared/book/project'
import { replaceComments } from '../../shared/book/text/delimited'
import type { PlacedPage } from '../../shared/channels/book'
import { namedPictures } from '../../shared/draft/pictures'
import { refuse } from '../../shared/errors'
import type { AssistantConversation } from '../../shared/reviews/conversation'
import type { ReviewPage } from '../../shared/reviews/review'
import { looseText, OBJECT } from '../../shared/reviews/text/locate'
import { hasMostOf, isLong } from '../../shared/reviews/text/phrases'
import { SENTENCE_GAP } from '../../shared/reviews/text/sentenceGaps'
import { decoded, isWhole, squeeze } from '../../shared/values'
import { createPage } from '../book/pages/pageOperations'
import { readPageText } from '../book/pages/pageStore'
import { renamePageFile } from '../book/pages/renamePages'
import { setPageNumbered } from '../book/settings/pageMarks'
import { exists } from '../files/exists'
import { resolveInside } from '../files/insideFolder'
import { changeConversation, loadConversation } from './conversations'
import { samePageName } from './reviewedFiles'

/** Without the title and the Notes. */
function bodyWords(text: string): string {
  return squeeze(replaceComments(text.replace(/^#{1,6} .*/, ''), ' '))
}

export async function hasSameWords(root: string, file: string, { text, ownText = text }: ReviewPage): Promise<boolean> {
  return [text, ownText].map(bodyWords).includes(bodyWords(await readPageText(root, file).catch(() => '')))
}

const listFor = (project: ProjectRecord, page: ReviewPage) =>
  page.section === 'notes' ? project.notes : project.chapters

export function namesakesOf(project: ProjectRecord, page: ReviewPage): PageEntry[] {
  return listFor(project, page).filter(({ name }) => samePageName(name, page.name))
}

/** The file that a new page has in the book already, by its words or its name, unless that is one of the `others`. */
export async function fileOfNewPage(project: ProjectRecord, page: ReviewPage, others: ReadonlySet<string>) {
  const files = listFor(project, page).flatMap(({ file }) => (others.has(file) ? [] : file))
  for (const file of bodyWords(page.text) ? files : []) if (await hasSameWords(project.folder, file, page)) return file
  return namesakesOf(project, page).find(({ file }) => files.includes(file))?.file
}

/** For a page's loose text, which has line breaks and fields otherwise than an edit. */
function standsIn(passage: string): (text: string) => boolean {
  const pieces = passage.split(OBJECT).map(looseText)
  return (text) => pieces.every((piece) => text.includes(piece))
}

/** Returns, of what the editor took from other pages, what he put on a new one and no page of the book has any more. */
export function changedSearch(taken: readonly string[], texts: string[]): (page: ReviewPage) => string[] {
  const linesIn = (text: string) => text.split(/\n\s*\n/).map(looseText)
  const own = texts.flatMap(linesIn)
  const standing = new Set(own)
  const left = taken.filter((line) => !standing.has(looseText(line)))
  return ({ text }) => {
    const sentencesIn = (line: string) => line.split(SENTENCE_GAP).filter(isLong)
    const [his, isHere] = [linesIn(text).flatMap(sentencesIn), hasMostOf(text)]
    // He may have cut most of it, or rewritten all but a sentence.
    const isRestHere = (line: string) => his.some(hasMostOf(line)) || sentencesIn(line).some(isHere)
    // She may only have parted a paragraph.
    return left.filter((line) => (isHere(line) || isRestHere(line)) && !own.some(standsIn(line)))
  }
}

/** A review carries no files, so the book has only the pictures that it had when it was sent. */
export async function missingPictures({ folder, folders }: ProjectRecord, page: ReviewPage): Promise<string[]> {
  const { illus, images } = namedPictures(page.text)
  const files = [
    ...illus.map((name) => inFolder(folders.illustrations, name)),
    ...images.map((source) => posix.join(folders.chapters, decoded(source))),
  ]
  const missing: string[] = []
  for (const file of files) {
    const path = resolveInside(folder, file)
    if (!path || !(await exists(path).catch(() => false))) missing.push(fileNameOf(file))
  }
  return missing
}

async function addPage(project: ProjectRecord, page: ReviewPage): Promise<PlacedPage> {
  const byName = project.chapters.find(({ name }) => name === page.after)
  const after = page.after === null ? '' : (bookPage(project, page.afterFile ?? '') ?? byName)?.file
  const placed = await createPage(project, { ...page, text: page.ownText ?? page.text, after })
  if (!page.unnumbered || page.section !== 'book') return placed
  return { ...placed, project: await setPageNumbered(placed.project, placed.file, false).catch(() => placed.project) }
}

/** How a page of the review came to be in the book. `renamedFrom` is the file of a page that had its words already. */
interface TakenPage extends PlacedPage {
  created?: true
  renamedFrom?: string
}

/** Creates the page unless the book has its words already, under its name or another. */
export async function takePage(project: ProjectRecord, page: ReviewPage, taken: string[]): Promise<TakenPage> {
  for (const { file } of namesakesOf(project, page))
    if (await hasSameWords(project.folder, file, page)) return { project, file }
  for (const { file } of bodyWords(page.text) ? listFor(project, page) : []) {
    if (taken.includes(file) || !(await hasSameWords(project.folder, file, page))) continue
    const renamed = await renamePageFile(project, file, page.name).catch(() => ({ project, file }))
    return renamed.file === file ? renamed : { ...renamed, renamedFrom: file }
  }
  return { ...(await addPage(project, page)), created: true }
}

const messageWithPages = ({ messages }: AssistantConversation) => messages.find(({ pages }) => pages)

export async function markAdded(root: string, conversationId: string, index: number, file: string): Promise<void> {
  await changeConversation(root, conversationId, (conversation) => {
    const page = messageWithPages(conversation)?.pages?.[index]
    if (page) page.added = file
    return conversation
  })
}

/** For a page that could not be created when its review opened. */
export async function addReviewPage(
  project: ProjectRecord,
  conversationId: string,
  index: number,
): Promise<PlacedPage> {
  const conversation = await loadConversation(project.folder, conversationId)
  const pages = conversation && messageWithPages(conversation)?.pages
  const page = (isWhole(index, 0) && pages?.[index]) || refuse('That page is not in this review.')
  if (page.added) refuse(`“${page.name}” is in your book already (as ${pageNameOf(page.added)}).`)
  const placed = await addPage(project, page)
  await markAdded(project.folder, conversationId, index, placed.file)
  return placed
}
