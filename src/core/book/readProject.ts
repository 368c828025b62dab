/*
 * Builds the full record of a book from its folder on disk. The settings and side records are read
 * together first; then the folders are settled, by setting the book up if need be and matching
 * names to the disk, and only then are pages listed, because their paths are built from those
 * folders. Marks in the settings are laid over each page as its entry is made. One lister is
 * passed through all these steps. A journals folder takes a shorter way out and carries no
 * chapters or notes.
 */
import { basename, dirname, resolve } from 'node:path'
import type { PageMarks } from '../../shared/book/bookJson'
import { metaWithDefaults } from '../../shared/book/details/cleanMeta'
import { saysNoTitle } from '../../shared/book/folderNames'
import { fileNameOf, inFolder, META_DIR } from '../../shared/book/folders'
import { isConflictedCopy, isWorkingName, pageNameOf } from '../../shared/book/names'
import { inOrder, kindOf } from '../../shared/book/pages/pageRecords'
import {
  PAGE_START_KINDS,
  type PageEntry,
  type PageKind,
  readsAsChapter,
  SIDE_KINDS,
} from '../../shared/book/pages/pages'
import type { ProjectRecord, TranslatedFrom } from '../../shared/book/project'
import { cleanHandoff, HANDOFF_DIR, HANDOFF_FILE, type Handoff } from '../../shared/exchange/handoff'
import { cleanHouseCopy, HOUSE_FILE, type HouseCopy } from '../../shared/house/houseCopy'
import { cleanStartedFrom, TEMPLATE_FILE } from '../../shared/shelf/startedFrom'
import { cleanTranslationLink, ORIGINAL_HOME, renamedPages, TRANSLATION_FILE } from '../../shared/translation/link'
import { asText, compact } from '../../shared/values'
import { realFolder } from '../files/folders'
import { extraFolders, findPartFolders } from './findFolders'
import { isJournalFolder } from './journalsFolder'
import { lastPage } from './lastPage'
import { type Lister, listerOf } from './listing'
import { withNamesOnDisk } from './namesOnDisk'
import { peekRecord, readRecord } from './recordsFolder'
import { damagedCopyOf, readBookJson } from './settings/bookJsonFile'
import { isSetUp, type SetUpBook, setUpBook } from './setUp'

export function bookName(root: string): string {
  // Where the folder's own name says nothing of a title, the name of the folder around it is used,
  // unless that is empty, as at the top of a disk.
  const own = basename(resolve(root))
  return (saysNoTitle(own) && basename(dirname(resolve(root)))) || own
}

/** This and `readHouseCopy` throw on a record that cannot be read: someone's copy must not pass for the author's own. */
export async function readHandoff(root: string): Promise<Handoff | undefined> {
  // Read outside the `try`, so a failure to read reaches the caller. Only content that cannot be
  // made into a handoff counts as none.
  const stored = await readRecord(root, HANDOFF_DIR, HANDOFF_FILE)
  try {
    // Not the current time: an unchanged book must load to an equal record.
    return stored === undefined ? undefined : cleanHandoff(stored, 0)
  } catch {
    return undefined
  }
}

export async function readHouseCopy(root: string): Promise<HouseCopy | undefined> {
  return cleanHouseCopy(await readRecord(root, HOUSE_FILE))
}

function translatedFrom(root: string, stored: unknown, isReceived: boolean): TranslatedFrom | undefined {
  const link = cleanTranslationLink(stored)
  if (!link) return undefined
  const renamed = renamedPages(link)
  // The original counts as sent along only if the link points into this book's own records folder,
  // the book was received from someone, and the folder is really there.
  const isOwnOriginal = resolve(link.of.folder) === resolve(root, META_DIR, ORIGINAL_HOME)
  return compact({
    title: link.of.title,
    language: link.of.language,
    renamed: renamed.length > 0 ? renamed : undefined,
    checked: link.checked && Object.keys(link.checked),
    withOriginal: (isReceived && isOwnOriginal && realFolder(root, META_DIR, ORIGINAL_HOME)) || undefined,
  })
}

/**
 * `file` must be the path from the book folder, since the marks are looked up by exactly that.
 */
function pageEntry(marks: PageMarks, file: string, kind: PageKind = 'chapter'): PageEntry {
  const page: PageEntry = { file, name: pageNameOf(file), kind }
  const [status, start, side] = [marks.status?.[file], marks.starts?.[file], marks.sides?.[file]]
  if (status) page.status = status
  if (marks.leftOut?.includes(file)) page.leftOut = true
  if (marks.unnumbered?.includes(file)) page.unnumbered = true
  // A start or side stored for a kind of page that has no use for it is left off the entry; the
  // stored mark itself is untouched.
  if (start !== undefined && PAGE_START_KINDS.includes(kind)) page.start = start
  if (side && SIDE_KINDS.includes(kind)) page.side = side
  if (readsAsChapter(kind) && marks.spaced?.includes(file)) page.spaced = true
  return page
}

/** The pages of the chapters folder and its parts: the book's own in their order, and the working pages. */
export async function readChapters(
  book: SetUpBook,
  list: Lister,
): Promise<Record<'chapters' | 'working', PageEntry[]>> {
  // Entries are paths from the chapters folder, such as `Part 1/One.md`, and get that folder in
  // front only when they become pages. The empty part stands for the chapters folder itself, whose
  // pages come before those of the parts.
  const { chapters, parts = [] } = book.folders
  const entriesIn = async (part: string) =>
    (await list(part ? inFolder(chapters, part) : chapters)).pages.map((name) => inFolder(part, name))
  const entries = (await Promise.all(['', ...parts].map(entriesIn))).flat()
  const isWorking = (entry: string) => isWorkingName(fileNameOf(entry))
  const own = entries.filter((entry) => !isWorking(entry))
  // Of a book that was never arranged, or not since all its files were renamed, only a name can tell of a stranger.
  const isArranged = own.some((entry) => book.order.includes(entry))
  // With an order of A and B, a file C beside them is not placed and gets marked so below. If no
  // file on disk is in the order, all are placed except conflicted copies.
  const placed = isArranged ? book.order : own.filter((entry) => !isConflictedCopy(entry, own))
  const isPlaced = new Set(placed)
  const order = inOrder(placed, own)
  const bookPage = (entry: string): PageEntry => {
    const page = pageEntry(book, inFolder(chapters, entry), kindOf(book, entry))
    return isPlaced.has(entry) ? page : { ...page, unplaced: true }
  }
  return {
    chapters: order.map(bookPage),
    working: entries.filter(isWorking).map((entry) => pageEntry(book, inFolder(chapters, entry))),
  }
}

async function readPages(book: SetUpBook, list: Lister) {
  const { chapters, journal, notes } = book.folders
  const pagesOf = (folder: string, names: string[]) => names.map((name) => pageEntry(book, inFolder(folder, name)))
  // Folders may coincide. A shared one is listed for the first of chapters, journal and notes that
  // uses it, so no page appears twice.
  const pagesIn = async (folder: string, isShared: boolean) =>
    isShared ? [] : pagesOf(folder, (await list(folder)).pages)
  const [bookPages, journalPages, notesPages, extras] = await Promise.all([
    readChapters(book, list),
    pagesIn(journal, journal === chapters),
    pagesIn(notes, notes === chapters || notes === journal),
    extraFolders(list, book.folders),
  ])
  return {
    ...bookPages,
    journal: journalPages,
    notes: notesPages,
    extras: extras.map(({ folder, pages }) => ({ folder, name: fileNameOf(folder), pages: pagesOf(folder, pages) })),
  }
}

/** The book as it lies on the disk just now. Outside a page operation, use `loadProject`. */
export async function readProject(root: string, list = listerOf(root)): Promise<ProjectRecord> {
  // If the handoff or the house copy cannot be read, the whole load fails with it.
  const [stored, last, handoff, house, template, link] = await Promise.all([
    readBookJson(root),
    lastPage(root),
    readHandoff(root),
    readHouseCopy(root),
    peekRecord(root, TEMPLATE_FILE),
    peekRecord(root, TRANSLATION_FILE),
  ])
  const book = await withNamesOnDisk(isSetUp(stored) ? stored : await setUpBook(root, stored, list), list)
  const { chapters, journal, working, notes, extras } = await readPages(book, list)
  const { format, folders, pageSetup, style } = book
  const title = basename(resolve(root))
  const head = { folder: root, title, format, folders, damagedCopy: damagedCopyOf(root) }

  // In a journals folder, chapters, working pages, notes and extras are dropped from the record
  // even if files for them exist.
  if (isJournalFolder(root)) {
    const meta = metaWithDefaults(book.meta, title)
    const lists = { chapters: [], journal, notes: [], extras: [] }
    return compact<ProjectRecord>({ ...head, ...lists, pageSetup, style, meta, lastPage: last, journalOnly: true })
  }

  const startedFrom = cleanStartedFrom(template)
  // Working pages are shown after the journal's own. Part folders are not searched for in a book
  // that was handed over, and a title from the house copy goes before the folder's name as the
  // default.
  return compact<ProjectRecord>({
    ...head,
    chapters,
    journal: [...journal, ...working],
    notes,
    extras,
    partFoldersFound: handoff ? undefined : (await findPartFolders(list, book))?.found,
    pageSetup,
    style,
    meta: metaWithDefaults(book.meta, house?.title || bookName(root)),
    challenge: book.challenge,
    named: book.named,
    handoff,
    house,
    sentVersion: book.sentVersion,
    shelf: book.shelf,
    bookId: asText(book.meta.id) || undefined,
    startedFrom: startedFrom && { templateId: startedFrom.templateId, version: startedFrom.version },
    translation: translatedFrom(root, link, handoff !== undefined),
    lastPage: last,
  })
}
