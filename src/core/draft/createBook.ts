// Makes a new book's folder from its starting pages and a draft, or sets a folder of pages up as a book where it is.

import { cp } from 'node:fs/promises'
import { join } from 'node:path'
import type { BookJson } from '../../shared/book/bookJson'
import { cleanMeta } from '../../shared/book/details/cleanMeta'
import { BOOK_FILE, fileNameOf, inFolder, NEW_BOOK_FOLDERS, partFolders } from '../../shared/book/folders'
import type { BookFormat } from '../../shared/book/formats'
import { cleanName, isWorkingName, nameKey, nameOrUntitled, pageNameOf } from '../../shared/book/names'
import { numberingAfter, usualForm } from '../../shared/book/numbering/autoNumbers'
import { cleanPage } from '../../shared/book/pages/newPage'
import { FRONT_ORDER, type FrontKind, isFrontKind, type NewPage, type PageSection } from '../../shared/book/pages/pages'
import { DEFAULT_PAGE_SETUP } from '../../shared/book/paper/pageSetup'
import { DEFAULT_BOOK_STYLE } from '../../shared/bookStyle/bookStyle'
import { type DraftFixes, type DraftInspection, filesOf } from '../../shared/draft/draft'
import { type ImportPlan, inBookOrder, isSection, roleOfFile, withEndsBelow } from '../../shared/draft/importPlan'
import type { IncomingPage } from '../../shared/draft/incomingPages'
import { type DraftPicturesReport, withMovedPictures } from '../../shared/draft/pictures'
import { errorText, refuse } from '../../shared/errors'
import { asList, compact } from '../../shared/values'
import { makeBookFolder } from '../book/bookPaths'
import { completeBook } from '../book/finishWork'
import { listerOf } from '../book/listing'
import { loadProject } from '../book/loadProject'
import { createPageFile } from '../book/pages/pageOperations'
import { notChanged, readPageText } from '../book/pages/pageStore'
import { readBookJson, writeBookJson } from '../book/settings/bookJsonFile'
import { detectFolders, detectFormat } from '../book/setUp'
import { type SettingUp, writtenDown } from '../book/unfinishedWork'
import { buildBeside } from '../files/buildBeside'
import { shortDigest } from '../files/fitName'
import { isFolder } from '../files/folders'
import { freeName, namesIn } from '../files/freeName'
import { renameOver } from '../files/rename'
import { copyDraftPictures, type FoundPictures, findDraftPictures, type PictureSource } from './draftPictures'
import type { DraftWork } from './draftWork'

/** `meta` and `pages` are cleaned here; `fixes` and `plan` by the caller, against the draft. */
export interface BookOrder {
  meta: unknown
  pages: unknown
  /** Of `pages`, when there is no draft to tell it. Markdown by default. */
  format?: BookFormat
  draft?: DraftInspection
  fixes?: DraftFixes | null
  plan?: ImportPlan
  /** The last step, taken before a new book is in its place. */
  finish?(root: string): Promise<unknown>
}

export interface MadeBook {
  root: string
  /** Only when a draft was brought in. */
  pictures?: DraftPicturesReport
}

interface PageToWrite extends IncomingPage {
  section: PageSection
  front?: FrontKind
  /** The draft file that it comes from. */
  source?: string
}

/** Everything that goes into a new book, read before its first file is written. */
interface Contents {
  pages: PageToWrite[]
  pictures?: FoundPictures
}

function startingPages(raw: unknown): NewPage[] {
  return asList(raw)
    .map(cleanPage)
    .map((page) => ({ ...page, name: cleanName(page.name) }))
}

/** Without a plan, the draft's files come in whole. */
function planOf({ draft, plan }: BookOrder): ImportPlan {
  if (draft && plan) return plan
  const kinds = new Map(filesOf(draft?.groups ?? []).map(({ path, frontKind }) => [path, frontKind]))
  const files = draft?.files.map((path) => ({
    path,
    frontKind: kinds.get(path),
    split: false,
    frontTo: 'notes' as const,
  }))
  return { groups: [{ folder: '', role: 'book', part: '', files: files ?? [] }] }
}

async function draftContents(work: DraftWork, order: BookOrder) {
  const { draft, fixes = null } = order
  const pages: PageToWrite[] = []
  const sources: PictureSource['pages'] = []
  const add = (section: PageSection, page: IncomingPage, source: string, front?: FrontKind) =>
    pages.push({ ...page, name: nameOrUntitled(page.name), section, front, source })
  let splitCount = 0
  const files = new Map(filesOf(draft?.groups ?? []).map((file) => [file.path, file]))

  for (const group of withEndsBelow(inBookOrder(planOf(order).groups))) {
    let part = isSection(group) ? group.part : ''
    for (const file of group.files) {
      const role = roleOfFile(group, file)
      if (role === 'skip') continue
      const front = role === 'book' ? file.frontKind : undefined
      if (part && role === 'book' && !front) {
        add('book', { name: part.replace(/^_+/, ''), text: `# ${part}\n`, isPart: true }, file.path)
        part = ''
      }
      const { from, part: isPart } = files.get(file.path) ?? {}
      // The book numbers its chapters only, so “II” has to stay on a part page.
      const ownFixes = fixes && isPart ? { ...fixes, numbers: undefined } : fixes
      const incoming = await work.readIncoming(file, draft?.format ?? 'markdown', ownFixes, role)
      if (role !== 'journal') sources.push({ file: file.path, book: role === 'book', ...incoming.pictures })
      if (incoming.frontNotes) add('notes', { name: 'Front Matter', text: incoming.frontNotes }, file.path)
      const width = splitCount + incoming.pages.length < 100 ? 2 : 3
      for (const page of incoming.pages) {
        // Among the other chapters of a Word file, a number would say nothing.
        const count = incoming.isSplit && !from ? `${String(++splitCount).padStart(width, '0')} ` : ''
        add(role, { ...page, ...(isPart && { isPart }), name: count + page.name }, file.path, front)
      }
    }
  }
  return { pages, sources }
}

async function contentsOf(work: DraftWork, order: BookOrder): Promise<Contents> {
  const starting = startingPages(order.pages)
  const { pages, sources } = await draftContents(work, order)
  const own = starting
    .map(({ section, name, text, kind }) => ({ section, name, text, front: isFrontKind(kind) ? kind : undefined }))
    .filter(({ front }) => !front || !pages.some((page) => page.front === front))
  const { draft } = order
  const pictures = draft && (await findDraftPictures({ ...draft, pages: sources }))
  return { pages: [...own, ...pages], pictures }
}

/** The book numbers its chapters the way most of them were typed. */
function numberingOf(
  chapters: readonly (PageToWrite & { file: string })[],
): Pick<BookJson, 'style' | 'unnumbered'> | undefined {
  const numbers = chapters.flatMap(({ number }) => number ?? [])
  if (numbers.length === 0) return undefined
  return {
    style: { ...DEFAULT_BOOK_STYLE, ...numberingAfter(usualForm(numbers), DEFAULT_BOOK_STYLE) },
    unnumbered: chapters.filter(({ number }) => !number).map(({ file }) => file),
  }
}

function bookJsonOf(written: readonly (PageToWrite & { file: string })[], order: BookOrder): Omit<BookJson, 'style'> {
  const inBook = written.filter(({ section, file }) => section === 'book' && !isWorkingName(fileNameOf(file)))
  const front = FRONT_ORDER.flatMap((kind) =>
    inBook.filter((page) => page.front === kind).map(({ file }) => [fileNameOf(file), kind] as const),
  )
  const drafted = inBook.filter((page) => page.source && !page.front)
  const names = (pages: typeof inBook) => pages.map(({ file }) => fileNameOf(file))
  const parts = names(drafted.filter((page) => page.isPart))
  return compact({
    version: 1,
    format: order.draft?.format ?? order.format ?? 'markdown',
    folders: NEW_BOOK_FOLDERS,
    order: [
      ...front.map(([name]) => name),
      ...names(drafted),
      ...names(inBook.filter((page) => !page.source && !page.front)),
    ],
    frontMatter: Object.fromEntries(front),
    parts: parts.length > 0 ? parts : undefined,
    ...numberingOf(drafted.filter((page) => !page.isPart)),
    pageSetup: DEFAULT_PAGE_SETUP,
    meta: { ...cleanMeta(order.meta) },
  })
}

/** Without a plan, the journal comes along whole. */
async function copyJournal(root: string, folder: string): Promise<void> {
  const journal = join(folder, (await detectFolders(folder)).journal)
  if (await isFolder(journal))
    await cp(journal, join(root, NEW_BOOK_FOLDERS.journal), { recursive: true, force: false })
}

async function fill(root: string, { pages, pictures }: Contents, order: BookOrder): Promise<MadeBook['pictures']> {
  const folders = { ...NEW_BOOK_FOLDERS, book: NEW_BOOK_FOLDERS.chapters }
  await makeBookFolder(root, folders.chapters)
  await makeBookFolder(root, folders.journal)
  const written = []
  for (const page of pages) {
    const text = withMovedPictures(page.text, pictures?.addresses.get(page.source ?? ''))
    written.push({ ...page, file: await createPageFile(root, folders[page.section], page.name, text) })
  }
  if (order.draft?.folder && !order.plan) await copyJournal(root, order.draft.folder)
  const report = pictures && (await copyDraftPictures(pictures, root))
  await writeBookJson(root, bookJsonOf(written, order))
  await order.finish?.(root)
  return report
}

/**
 * Makes the book in a new folder of `parent`, which gets a number when its name is taken. Any folder of pages opens as a
 * book, so one whose making was cut off would pass for the whole.
 */
export async function createBookIn(
  work: DraftWork,
  parent: string,
  name: unknown,
  order: BookOrder,
): Promise<MadeBook> {
  const stem = nameOrUntitled(cleanName(name))
  const contents = await contentsOf(work, order)
  const root = join(parent, freeName(await namesIn(parent), stem, ''))
  return { root, pictures: await buildBeside(root, (staging) => fill(staging, contents, order)) }
}

async function createAmongLooseFiles(work: DraftWork, root: string, order: BookOrder): Promise<MadeBook> {
  const needed = Object.values(NEW_BOOK_FOLDERS).flat().map(nameKey)
  const taken = (await namesIn(root)).find((name) => needed.includes(nameKey(name)))
  if (taken) refuse(`This folder already has a “${taken}” folder. Choose an empty folder for the new book instead.`)
  const contents = await contentsOf(work, order)

  /** Cut off between two of these, the folder is an empty book still, or has every chapter. */
  async function place(staging: string): Promise<void> {
    for (const name of new Set([BOOK_FILE, NEW_BOOK_FOLDERS.chapters, ...(await namesIn(staging))]))
      await renameOver(join(staging, name), join(root, name))
  }

  return {
    root,
    pictures: await buildBeside(join(root, BOOK_FILE), (staging) => fill(staging, contents, order), place),
  }
}

/** Each chapter that `fixes` change, as they leave it, with the digest of its text before. */
async function cleanedTexts(
  work: DraftWork,
  root: string,
  format: BookFormat,
  files: string[],
  fixes: DraftFixes | null,
) {
  const changed = []
  for (const file of files) {
    const lead = notChanged(pageNameOf(file))
    const text = await readPageText(root, file).catch((failure) => refuse(lead + errorText(failure)))
    const fixed = await work.fixedDraft(text, join(root, file), format, fixes)
    if (fixed !== text) changed.push({ file, fixed, digest: shortDigest(text) })
  }
  return {
    cleaned: Object.fromEntries(changed.map(({ file, fixed }) => [file, fixed])),
    digests: Object.fromEntries(changed.map(({ file, digest }) => [file, digest])),
  }
}

/** A folder without pages is filled like a new one. One with pages gets the fixes and the pages that it lacks. */
export async function setUpBookInPlace(work: DraftWork, root: string, order: BookOrder): Promise<MadeBook> {
  const { draft, fixes = null, meta } = order
  const stored = await readBookJson(root)
  const list = listerOf(root)
  const folders = stored.folders ?? (await detectFolders(root, list))
  const pagesIn = async (folder: string) => (await list(folder)).pages.map((name) => inFolder(folder, name))
  const pages = (await Promise.all([folders.chapters, ...partFolders(folders)].map(pagesIn))).flat()
  if (pages.length + (await pagesIn(folders.journal)).length === 0) return createAmongLooseFiles(work, root, order)
  if (draft?.files.length)
    refuse(
      'This folder already has chapters, so a draft cannot be brought into it. Start a new book from the draft instead (File ▸ New Book).',
    )

  const format = stored.format ?? (await detectFormat(root, folders.chapters, list))
  const chapters = fixes ? pages.filter((file) => !isWorkingName(fileNameOf(file))) : []
  const task: SettingUp = {
    is: 'setting up',
    ...(await cleanedTexts(work, root, format, chapters, fixes)),
    ordered: stored.folders !== undefined || stored.order.length > 0,
    pages: startingPages(order.pages),
    meta,
    numbers: fixes?.numbers === true,
  }
  // Loading the folder begins to make a book of it.
  await writtenDown(root, task, async () => completeBook(await loadProject(root), task))
  await order.finish?.(root)
  return { root }
}
