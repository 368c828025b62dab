// Finds and reads the files of a draft. Nothing here writes, and what cannot be listed counts as empty.

import type { Dirent } from 'node:fs'
import { lstat, readdir, readFile } from 'node:fs/promises'
import { basename, join } from 'node:path'
import { BOOK_FILE, inFolder, safeFolder } from '../../shared/book/folders'
import { AI_GUIDE_FILES } from '../../shared/book/names'
import { type AgreedDetails, agreedDetails } from '../../shared/draft/details'
import { withoutNoteMarks } from '../../shared/draft/noteMarks'
import { draftOrder, folderOrder } from '../../shared/draft/readingOrder'
import { sourceText } from '../../shared/draft/sourceText'
import { asRecord, isRecord, parseJson } from '../../shared/values'
import { readBookJson } from '../book/settings/bookJsonFile'
import { decodeText } from '../files/decodeText'
import { readPlainFile } from '../files/readPlainFile'

export interface FoundGroup {
  /** From the chosen folder, with "/". */
  folder: string
  files: string[]
}

const NOT_DRAFT_DIRS = /^(\..*|images|illustrations|cover|publish|node_modules)$/is
const MAX_DEPTH = 2
const DRAFT_BOOK_JSON_MAX = 1024 ** 2

/** Its lines end in "\n" and its headings begin with "#", whatever wrote it. */
export async function readDraftText(path: string): Promise<string> {
  return sourceText(decodeText(await readPlainFile(path)), /\.txt$/i.test(path))
}

/** Whether a page can hold the text as it is, without what a note-taking program alone understands. */
export async function isPageText(path: string): Promise<boolean> {
  const text = decodeText(await readPlainFile(path))
  return withoutNoteMarks(text) === text
}

export function entriesOf(folder: string): Promise<Dirent[]> {
  return readdir(folder, { withFileTypes: true }).catch(() => [])
}

/** The draft files among these paths, in reading order. Names that begin with "~$" are Word's locks. */
export function draftFilesAmong(paths: readonly string[]): string[] {
  const isDraft = (name: string) => /^(?!~\$).+\.(md|txt|docx)$/is.test(name) && !AI_GUIDE_FILES.includes(name)
  return draftOrder(paths.filter((path) => isDraft(basename(path))).sort())
}

/** A group for each folder that holds draft files, a folder's own before those of its subfolders. */
export async function draftFolders(root: string, folder = '', depth = 0): Promise<FoundGroup[]> {
  const entries = await entriesOf(join(root, folder))
  const names = (keep: (entry: Dirent) => boolean) => entries.filter(keep).map(({ name }) => name)
  const visible = names((entry) => entry.isFile() && !entry.name.startsWith('.'))
  const files = draftFilesAmong(visible.map((name) => join(root, folder, name)))
  const groups = files.length > 0 ? [{ folder, files }] : []
  if (depth === MAX_DEPTH) return groups
  for (const name of folderOrder(names((entry) => entry.isDirectory() && !NOT_DRAFT_DIRS.test(entry.name))))
    groups.push(...(await draftFolders(root, inFolder(folder, name), depth + 1)))
  return groups
}

/** False for a folder that is a book already, or has no draft file. */
export async function holdsDraft(folder: string): Promise<boolean> {
  return !(await readBookJson(folder)).folders && (await draftFolders(folder)).length > 0
}

/** A book.json that came with a draft is only a hint, so one that is odd in any way is passed over. */
async function draftBookJson(folder: string): Promise<Record<string, unknown>> {
  const path = join(folder, BOOK_FILE)
  const entry = await lstat(path).catch(() => undefined)
  if (!entry?.isFile() || entry.size > DRAFT_BOOK_JSON_MAX) return {}
  return asRecord(parseJson(await readFile(path, 'utf8').catch(() => '')))
}

/** Reads the chosen folder and every folder on the way to a group. */
export async function draftDetails(root: string, groups: readonly FoundGroup[]): Promise<AgreedDetails> {
  const onTheWay = groups.flatMap(({ folder }) =>
    folder.split('/').map((_, last, all) => all.slice(0, last + 1).join('/')),
  )
  const books = await Promise.all([...new Set(['', ...onTheWay])].map((folder) => draftBookJson(join(root, folder))))
  return agreedDetails(books.map(({ meta }) => meta).filter(isRecord))
}

export async function draftOwnIllustrations(root: string): Promise<string | undefined> {
  return safeFolder(asRecord((await draftBookJson(root)).folders).illustrations) || undefined
}
