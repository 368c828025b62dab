import { cleanMeta } from '../../shared/book/details/cleanMeta'
import { type BookMeta, EMPTY_META } from '../../shared/book/details/details'
import { entryOf } from '../../shared/book/folders'
import { cleanPage } from '../../shared/book/pages/newPage'
import { CHANGED_ELSEWHERE, isFrontKind, type NewPage } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { draftOrder } from '../../shared/draft/readingOrder'
import { refuse } from '../../shared/errors'
import { shortDigest } from '../files/fitName'
import { createPage } from './pages/pageOperations'
import { notChanged, readPageText, replacePageText } from './pages/pageStore'
import {
  finishUnnumbering,
  numberChaptersAutomatically,
  renumberChapters,
  titleUntitledChapters,
} from './pages/renumbering'
import { updateBookJson } from './settings/bookJsonFile'
import { setBookMeta } from './settings/bookSettings'
import { type LongWork, type SettingUp, writtenDown } from './unfinishedWork'

async function lacks({ folder, ...project }: ProjectRecord, { section, kind, text }: NewPage): Promise<boolean> {
  if (section === 'book') return isFrontKind(kind) && !project.chapters.some((page) => page.kind === kind)
  const texts = await Promise.all(project[section].map(({ file }) => readPageText(folder, file).catch(() => '')))
  return !texts.includes(text)
}

/** The dialog asks for only a few details and sends the others blank, which must not wipe an ISBN or a cover. */
function mergedMeta(own: BookMeta, raw: unknown): BookMeta {
  const sent = cleanMeta(raw)
  const isAnswered = ([field, value]: [string, unknown]) =>
    String(value).trim() !== String(EMPTY_META[field as keyof BookMeta])
  const { subtitle, publicDomain } = sent
  return { ...own, ...Object.fromEntries(Object.entries(sent).filter(isAnswered)), subtitle, publicDomain }
}

/** Cleans the texts of a folder of pages that becomes a book, and gives it its details and the first pages it lacks. */
export async function completeBook(project: ProjectRecord, task: SettingUp, isCutOff = false): Promise<void> {
  const { folder: root, chapters, folders } = project
  const { ordered, pages, meta, numbers, cleaned, digests } = task
  for (const { file, name } of chapters) {
    const text = cleaned[file]
    if (text === undefined) continue
    const now = await readPageText(root, file)
    if (shortDigest(now) === digests[file]) await replacePageText(root, file, now, text, notChanged(name))
    else if (!isCutOff) refuse(notChanged(name) + CHANGED_ELSEWHERE)
  }
  // As the dialog listed them. By name alone, "Chapter Two" would follow "Chapter Three".
  const order = draftOrder(chapters.map(({ file }) => entryOf(folders.chapters, file)))
  if (!ordered) await updateBookJson(root, (book) => (book.order.length > 0 ? book : { ...book, order }))
  for (const page of pages.map(cleanPage)) if (await lacks(project, page)) await createPage(project, page)
  const detailed = await setBookMeta(root, mergedMeta(project.meta, meta))
  if (numbers) await numberChaptersAutomatically(detailed, true)
}

/** Ends the work that a crash has cut off. */
export async function finishWork(project: ProjectRecord, work: LongWork): Promise<void> {
  const { folder: root } = project
  await writtenDown(root, work, async () => {
    if (work.is === 'renumbering') await renumberChapters(project, true)
    else if (work.is === 'titling') await titleUntitledChapters(project, true)
    else if (work.is === 'unnumbering') await finishUnnumbering(root, work)
    else await completeBook(project, work, true)
  })
}
