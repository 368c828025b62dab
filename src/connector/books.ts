// Which books the AI app may reach. No other folder can be named in a call.

import { lstat } from 'node:fs/promises'
import { basename, isAbsolute, join } from 'node:path'
import { type ConnectorPrefs, connectorPrefs } from '../core/ai/connectorFile'
import { madeFolders } from '../core/ai/madeTranslations'
import { loadProject } from '../core/book/loadProject'
import { bookName } from '../core/book/readProject'
import { peekBookJson } from '../core/book/settings/bookJsonFile'
import { isSetUp } from '../core/book/setUp'
import { setTranslationKeyDirs } from '../core/book/translationLink'
import { clearHalfMade } from '../core/files/buildBeside'
import { realOf } from '../core/files/insideFolder'
import { translationOf } from '../core/shelf/summary'
import { cleanBookJson } from '../shared/book/cleanBookJson'
import { metaWithDefaults } from '../shared/book/details/cleanMeta'
import { BOOK_FILE } from '../shared/book/folders'
import { languageLabel, pageLanguage } from '../shared/book/languages'
import { nameKey } from '../shared/book/names'
import { type ProjectRecord, type TranslatedFrom, titleOf } from '../shared/book/project'
import { refuse } from '../shared/errors'
import { mapBooks } from '../shared/queue'
import { plainText, uniqueBy } from '../shared/values'

const MAX_BOOK_JSON = 20 * 1024 * 1024

/** Made afresh for each message, so that a change of the shelf or the rights needs no restart. */
export interface Books {
  dataFolder: string
  prefs: ConnectorPrefs
  /** Each with its real path as its folder. */
  list(): Promise<ProjectRecord[]>
  /** By title or folder. Refuses when no such book can be reached. */
  open(name: unknown): Promise<ProjectRecord>
}

/** A folder that holds a book. Only the loaded book tells whether it may be reached. */
interface Candidate {
  folder: string
  title: string
  admits(book: ProjectRecord): boolean
}

export function sameName(one: string, other: string): boolean {
  return nameKey(one.trim()) === nameKey(other.trim())
}

/** The book's folder, when its title alone could mean another book. */
export async function refOf(books: Books, book: ProjectRecord): Promise<string | undefined> {
  const namesakes = (await books.list()).filter((other) => sameName(titleOf(other), titleOf(book)))
  return namesakes.length > 1 ? book.folder : undefined
}

/** The language's name. A book that names none is in English. */
export function languageOf({ language }: ProjectRecord['meta'] | TranslatedFrom): string {
  return languageLabel(pageLanguage(language))
}

/** A name from the AI app, for a refusal. */
export function quoted(name: string): string {
  return `“${name.slice(0, 200)}”`
}

/** Reads book.json alone: loading a folder that is not set up would make a book of it. */
async function candidateAt(path: string, admits: Candidate['admits']): Promise<Candidate | undefined> {
  const folder = isAbsolute(path) && (await realOf(path))
  if (!folder) return undefined
  const entry = await lstat(join(folder, BOOK_FILE)).catch(() => undefined)
  if (!entry?.isFile() || entry.size >= MAX_BOOK_JSON) return undefined
  const stored = cleanBookJson(await peekBookJson(folder))
  if (!isSetUp(stored)) return undefined
  return { folder, title: metaWithDefaults(stored.meta, bookName(folder)).title.trim() || basename(folder), admits }
}

async function candidatesAt(paths: string[], admits: Candidate['admits']): Promise<Candidate[]> {
  const found = await mapBooks(paths, (path) => candidateAt(path, admits))
  return found.filter((candidate) => candidate !== undefined)
}

/** The connector's own translations of shelf books, which the application has not shelved yet. */
async function madeCandidates(dataFolder: string, shelf: Candidate[]): Promise<Candidate[]> {
  const shelved = new Set<string | undefined>(shelf.map(({ folder }) => folder))
  const made = await candidatesAt((await madeFolders(dataFolder)) ?? [], (book) => !book.handoff && !book.house)
  const links = await Promise.all(made.map(({ folder }) => translationOf(folder)))
  const originals = await Promise.all(links.map((link) => link && realOf(link.ofFolder)))
  return made.filter(({ folder }, place) => !shelved.has(folder) && shelved.has(originals[place]))
}

/** Journals never come here: the main process, which knows where they lie, leaves them out of `books`. */
async function candidates(dataFolder: string, prefs: ConnectorPrefs): Promise<Candidate[]> {
  const [shelf, houseCopies] = await Promise.all([
    candidatesAt(prefs.books, ({ house, handoff }) => !house && !handoff?.house && (!handoff || prefs.editor)),
    candidatesAt(prefs.houseAi, ({ house, handoff }) => !!house && !handoff),
  ])
  return [...shelf, ...houseCopies, ...(prefs.translateMake ? await madeCandidates(dataFolder, shelf) : [])]
}

async function admitted({ folder, admits }: Candidate): Promise<ProjectRecord | undefined> {
  const book = await loadProject(folder).catch(() => undefined)
  return book && admits(book) ? book : undefined
}

export async function readBooks(dataFolder: string): Promise<Books> {
  // Its own key alone: the connector trusts no link that another build has sealed.
  setTranslationKeyDirs(dataFolder)
  void clearHalfMade(dataFolder)
  const prefs = await connectorPrefs(dataFolder)
  return {
    dataFolder,
    prefs,

    async list() {
      const books = await mapBooks(await candidates(dataFolder, prefs), admitted)
      return uniqueBy(
        books.filter((book) => book !== undefined),
        ({ folder }) => folder,
      )
    },

    async open(given) {
      const name = plainText(given).trim() || refuse('Say which book: its title or folder, as list_books gives them.')
      const [all, path] = await Promise.all([candidates(dataFolder, prefs), isAbsolute(name) && realOf(name)])
      const byFolder = all.filter(({ folder }) => folder === path)
      for (const candidate of [...byFolder, ...all.filter(({ title }) => sameName(title, name))]) {
        const book = await admitted(candidate)
        if (book) return book
      }
      return refuse(`No book called ${quoted(name)} is on the Folvane Bookshelf. list_books names them.`)
    },
  }
}
