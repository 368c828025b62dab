// Puts the pages that an editor added into the author's book.

import { posix } from 'node:path'
import { fileNameOf, inFolder } from '../../shared/book/folders'
import { pageNameOf, samePageName } from '../../shared/book/names'
import { bookPage, type ProjectRecord } from '../../shared/book/project'
import { replaceComments } from '../../shared/book/text/delimited'
import type { PlacedPage } from '../../shared/channels/book'
import { namedPictures } from '../../shared/draft/pictures'
import { refuse } from '../../shared/errors'
import type { AssistantConversation } from '../../shared/reviews/conversation'
import type { ReviewPage } from '../../shared/reviews/review'
import { decoded, isWhole, squeeze } from '../../shared/values'
import { createPage } from '../book/pages/pageOperations'
import { readPageText } from '../book/pages/pageStore'
import { setPageNumbered } from '../book/settings/pageMarks'
import { exists } from '../files/exists'
import { resolveInside } from '../files/insideFolder'
import { changeConversation, loadConversation } from './conversations'

/**
 * Cuts a heading only at the very start of the text, since the pattern has no `m` flag: “##
 * Storm”, a line break and “Rain” leave the line break and “Rain”. Headings further down stay.
 */
export const withoutTitle = (text: string) => text.replace(/^#{1,6} .*/, '')

/** Without the title and the Notes. */
function bodyWords(text: string): string {
  // Each Note becomes a space, so that the words on either side of it do not run together.
  return squeeze(replaceComments(withoutTitle(text), ' '))
}

/**
 * A file that cannot be read counts as empty, and so equals a page that has nothing but a title.
 */
async function hasSameWords(root: string, file: string, { text }: ReviewPage): Promise<boolean> {
  return bodyWords(text) === bodyWords(await readPageText(root, file).catch(() => ''))
}

/** The file that a new page has in the book already, by its name or its words, unless that is one of the `others`. */
export async function fileOfNewPage(project: ProjectRecord, page: ReviewPage, others: ReadonlySet<string>) {
  const pages = page.section === 'notes' ? project.notes : project.chapters
  const free = pages.filter(({ file }) => !others.has(file))
  // A note that has the name but other words is not taken here. The search by words below still
  // goes through the free pages.
  const namesake = free.find(({ name }) => samePageName(name, page.name))
  // A chapter's words are merged with the author's.
  if (namesake && (page.section === 'book' || (await hasSameWords(project.folder, namesake.file, page))))
    return namesake.file
  // Without words of its own, the page would match the first free one that is empty or unreadable,
  // so nothing is searched then.
  for (const { file } of bodyWords(page.text) ? free : [])
    if (await hasSameWords(project.folder, file, page)) return file
}

/** A review carries no files, so the book has only the pictures that it had when it was sent. */
export async function missingPictures({ folder, folders }: ProjectRecord, page: ReviewPage): Promise<string[]> {
  const { illus, images } = namedPictures(page.text)
  // Image sources are relative to the chapters folder: from `chapters`, `../art/map.png` becomes
  // `art/map.png`.
  const files = [
    ...illus.map((name) => inFolder(folders.illustrations, name)),
    ...images.map((source) => posix.join(folders.chapters, decoded(source))),
  ]
  const missing: string[] = []
  for (const file of files) {
    const path = resolveInside(folder, file)
    // A path that does not resolve, or a check that fails, counts as missing too.
    if (!path || !(await exists(path).catch(() => false))) missing.push(fileNameOf(file))
  }
  return missing
}

export async function addPage(project: ProjectRecord, page: ReviewPage): Promise<PlacedPage> {
  const byName = project.chapters.find(({ name }) => name === page.after)
  // `null` becomes the empty string, while a page that is found neither by file nor by its exact
  // name leaves `after` undefined.
  const after = page.after === null ? '' : (bookPage(project, page.afterFile ?? '') ?? byName)?.file
  const placed = await createPage(project, { ...page, after })
  if (!page.unnumbered || page.section !== 'book') return placed
  // Starts from the project that `createPage` gave back, which has the new page. If this fails,
  // the page still stays in the book.
  return { ...placed, project: await setPageNumbered(placed.project, placed.file, false).catch(() => placed.project) }
}

/**
 * `index` counts within this one message, for `markAdded` as for `addReviewPage`.
 */
const messageWithPages = ({ messages }: AssistantConversation) => messages.find(({ pages }) => pages)

export async function markAdded(root: string, conversationId: string, index: number, file: string): Promise<void> {
  await changeConversation(root, conversationId, (conversation) => {
    const page = messageWithPages(conversation)?.pages?.[index]
    if (page) page.added = file
    // The next return is compared with `copy`, where `knownPages` skips a new page that has no
    // `added` file.
    const returned = conversation.copy?.find(({ name, isNew }) => isNew && name === page?.name)
    if (returned) returned.added = file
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
  // Marked only once the file exists, so a page that could not be created may be tried again.
  await markAdded(project.folder, conversationId, index, placed.file)
  return placed
}
