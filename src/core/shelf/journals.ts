// The author's journals: private books that hold only entries, each a folder of the journals folder.

import { constants, copyFile, mkdir, readdir, stat } from 'node:fs/promises'
import { dirname, join, posix } from 'node:path'
import { NEW_BOOK_FOLDERS } from '../../shared/book/folders'
import { nameForDisk, nameOrUntitled } from '../../shared/book/names'
import { hasPictureName } from '../../shared/book/pictures/pictures'
import type { ProjectRecord } from '../../shared/book/project'
import { CLUB_NAME } from '../../shared/club/prompts'
import { titledText } from '../../shared/draft/checks'
import { namedPictures, partsOf } from '../../shared/draft/pictures'
import { refuse } from '../../shared/errors'
import { makeQueue, mapBooks } from '../../shared/queue'
import { cleanJournalName, entryTitles, type JournalSummary, sameJournalName } from '../../shared/shelf/journals'
import { cutToBytes } from '../../shared/values'
import { wordsInText } from '../book/bookWords'
import { isJournalFolder, journalsRoot } from '../book/journalsFolder'
import { loadProject } from '../book/loadProject'
import { readPageText } from '../book/pages/pageStore'
import { readBookJson, updateBookJson } from '../book/settings/bookJsonFile'
import { createBookIn } from '../draft/createBook'
import { draftWork } from '../draft/draftWork'
import { exists } from '../files/exists'
import { makeFolders } from '../files/folders'
import { freeName, MAX_NEW_NAME_BYTES, namesIn } from '../files/freeName'
import { realPathInside } from '../files/insideFolder'
import { type BookPlace, takenNameProblem } from './bookPlace'

const MY_JOURNAL_TITLE = 'My Journal'
const MAX_FOLDER_NAME = 100

/** From the check of a name to its use, so that two requests at once cannot make two journals of one name. */
const oneAtATime = makeQueue()

async function madeRoot(): Promise<string> {
  const root = journalsRoot() ?? refuse('Where your journals are kept is not known yet.')
  await makeFolders(root)
  return root
}

async function summaryOf(folder: string): Promise<JournalSummary> {
  const { meta, journal } = await loadProject(folder)
  const summary = { folder, title: meta.title, entries: journal.length, words: 0, changedAt: 0 }
  for (const { file } of journal) {
    const [text, stats] = await Promise.all([
      readPageText(folder, file).catch(() => ''),
      stat(join(folder, file)).catch(() => undefined),
    ])
    summary.words += wordsInText(text)
    summary.changedAt = Math.max(summary.changedAt, stats?.mtimeMs ?? 0)
  }
  return summary
}

/** May be empty. It has no dot in front, where it would hide the folder, nor at the end, which Windows cannot open. */
function folderNameFor(name: string): string {
  const cut = [...nameForDisk(name)].slice(0, MAX_FOLDER_NAME).join('')
  return cutToBytes(cut, MAX_NEW_NAME_BYTES).replace(/[.\s]+$/, '')
}

/** The one that was written in last comes first. A folder that does not load is left out. */
export async function listJournals(): Promise<JournalSummary[]> {
  const root = await madeRoot()
  const entries = await readdir(root, { withFileTypes: true }).catch(() => [])
  const folders = entries.filter((entry) => entry.isDirectory()).map(({ name }) => join(root, name))
  const found = await mapBooks(folders.filter(isJournalFolder), (folder) => summaryOf(folder).catch(() => []))
  return found.flat().sort((a, b) => b.changedAt - a.changedAt || a.title.localeCompare(b.title))
}

/** Why a new journal, or the one in `renamed`, cannot have this name. Empty when it can. */
export async function journalNameProblem(name: unknown, renamed?: string): Promise<string> {
  const folderName = folderNameFor(cleanJournalName(name))
  if (!folderName) return 'Give the journal a name.'
  const twin = (await listJournals()).find(({ folder, title }) => folder !== renamed && sameJournalName(title, name))
  if (twin) return `You already have a journal named “${twin.title}”. Choose another name.`
  // A renamed journal stays in its folder.
  if (!renamed && (await exists(join(await madeRoot(), folderName))))
    return `There is already a folder named “${folderName}” where your journals are kept. Choose another name.`
  return ''
}

function refuseIf(problem: string): void {
  if (problem) refuse(problem)
}

async function setUpJournal(folderName: string, title: string): Promise<string> {
  const folder = join(await madeRoot(), folderName)
  await mkdir(folder)
  await mkdir(join(folder, NEW_BOOK_FOLDERS.journal))
  await updateBookJson(folder, (book) => ({ ...book, folders: NEW_BOOK_FOLDERS, format: 'markdown', meta: { title } }))
  return folder
}

/** Returns its folder. */
export function newJournal(name: unknown): Promise<string> {
  return oneAtATime(async () => {
    refuseIf(await journalNameProblem(name))
    const title = cleanJournalName(name)
    return setUpJournal(folderNameFor(title), title)
  })
}

export function renameJournal(folder: string, name: unknown): Promise<void> {
  return oneAtATime(async () => {
    refuseIf(await journalNameProblem(name, folder))
    await updateBookJson(folder, (book) => ({ ...book, meta: { ...book.meta, title: cleanJournalName(name) } }))
  })
}

/** Nobody can be asked for another name here, so a folder that is taken (by a renamed journal) gives a numbered one. */
async function findOrMake(journals: JournalSummary[], title: string): Promise<string> {
  const found = journals.find((journal) => sameJournalName(journal.title, title))
  return found?.folder ?? setUpJournal(freeName(await namesIn(await madeRoot()), title, ''), title)
}

export function myJournalFolder(): Promise<string> {
  return oneAtATime(async () => findOrMake(await listJournals(), MY_JOURNAL_TITLE))
}

/** The club's journal for the year of `month` (2026-02). Its mark in book.json finds it again under any title. */
export function clubJournalFolder(month: string): Promise<string> {
  return oneAtATime(async () => {
    const year = Number(/^\d{4}/.exec(month)?.[0] ?? refuse('That month is not known.'))
    const journals = await listJournals()
    for (const { folder } of journals) {
      const book = await readBookJson(folder).catch(() => undefined)
      if (book?.club?.year === year) return folder
    }
    const folder = await findOrMake(journals, `${CLUB_NAME} ${year}`)
    await updateBookJson(folder, (book) => ({ ...book, club: { year } }))
    return folder
  })
}

/** Why a book made from a journal cannot have this name. Empty when it can. */
export async function bookNameProblem(place: BookPlace, name: unknown): Promise<string> {
  const folderName = folderNameFor(cleanJournalName(name))
  return folderName ? takenNameProblem(place, name, folderName) : 'Give the book a name.'
}

/** Only those that the text names: the journal's other pictures are private, and a book's may be sent to others. */
async function copyNamedPictures(journal: ProjectRecord, book: string, text: string): Promise<void> {
  const { illus, images } = namedPictures(text)
  const bases = [['illustrations', illus] as const, ['chapters', images] as const]
  for (const [base, names] of bases) {
    for (const name of names) {
      const path = partsOf(name)?.join('/')
      if (!path || !hasPictureName(path)) continue
      try {
        const from = await realPathInside(journal.folder, posix.join(journal.folders[base], path))
        const to = await realPathInside(book, posix.join(NEW_BOOK_FOLDERS[base], path))
        if (!from || !to) continue
        await makeFolders(dirname(to))
        await copyFile(from, to, constants.COPYFILE_EXCL)
      } catch {
        // A picture that the book lacks is reported when it opens.
      }
    }
  }
}

/** Makes a new book whose chapters are the entries, and returns its folder. The journal is only read. */
export async function journalToBook(
  journal: ProjectRecord,
  place: BookPlace,
  name: unknown,
  author: string,
): Promise<string> {
  refuseIf(await bookNameProblem(place, name))
  if (journal.journal.length === 0)
    refuse('This journal has no entries yet. Write one first, then make it into a book.')
  const titles = entryTitles(journal.journal.map((entry) => entry.name))
  const pages: { name: string; text: string }[] = []
  for (const [at, { file }] of journal.journal.entries()) {
    const title = titles[at] ?? ''
    const text = titledText(await readPageText(journal.folder, file), title)
    pages.push({ name: nameOrUntitled(title.replace(':', '.')), text })
  }
  const title = cleanJournalName(name)
  async function finish(book: string): Promise<void> {
    for (const { text } of pages) await copyNamedPictures(journal, book, text)
  }
  const order = { meta: { title, author }, pages, format: journal.format, finish }
  return (await createBookIn(draftWork, place.parent, title, order)).root
}
