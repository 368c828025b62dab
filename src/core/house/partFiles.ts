// A house stores a book as four part files. This splits a book folder into them and assembles one from them.

import { createHash } from 'node:crypto'
import { readdir, realpath, rm } from 'node:fs/promises'
import { join, relative, sep } from 'node:path'
import { cleanBookJson } from '../../shared/book/cleanBookJson'
import {
  BOOK_FILE,
  type BookFolders,
  inFolder,
  NEW_BOOK_FOLDERS,
  partFolders,
  safeFolder,
} from '../../shared/book/folders'
import { isAiGuide } from '../../shared/book/names'
import { hasPictureName, IMAGES_FOLDER } from '../../shared/book/pictures/pictures'
import type { ProjectRecord } from '../../shared/book/project'
import { errorText, refuse } from '../../shared/errors'
import { isPageEntry, isPrivateFile, isUnder, REAL_GUIDE } from '../../shared/exchange/pack'
import { COVER_META, FILE_NAME, HOUSE_PARTS, type HousePart } from '../../shared/house/vocabulary'
import { mapFew } from '../../shared/queue'
import { asRecord, asText, asTexts, compact, isRecord } from '../../shared/values'
import { createZip } from '../archive/createZip'
import { readZip } from '../archive/readZip'
import { inBookTurn } from '../book/bookTurn'
import { takeSnapshot } from '../book/pages/snapshots'
import { updateBookJson } from '../book/settings/bookJsonFile'
import { privatePictures } from '../exchange/privatePages'
import { contentDigest, isAllowedName } from '../exchange/readPack'
import { replacedStamp, replaceFile } from '../exchange/replaceFile'
import { shownElsewhere } from '../exchange/shownPictures'
import { errorCode, ifThere } from '../files/errorCode'
import { exists } from '../files/exists'
import { makeFolders } from '../files/folders'
import { realPathInside } from '../files/insideFolder'
import { readPlainFile } from '../files/readPlainFile'
import { parseRecord } from '../files/recordStore'
import { TEMP_SUFFIX } from '../files/tempName'

const PART_JSON = 'part.json'
const PART_LIMITS = { entries: 20_000, bytes: 1024 ** 3 }
/** These are stored beside the part files, once per book, under their hash. */
const PICTURE = /\.(png|jpe?g|gif|webp|pdf)$/i

/** Keys of book.json that belong to one computer. */
const LOCAL_KEYS = ['challenge', 'sentVersion', 'shelf']
const LOOK_KEYS = ['pageSetup', 'style']

type Json = Record<string, unknown>
/** The other two parts live in book.json. */
const FILE_PARTS = ['text', 'cover'] as const
type FilePart = (typeof FILE_PARTS)[number]

/** A part file, unzipped. */
export interface Part {
  part: HousePart
  json: Json
  entries: { name: string; data: Buffer }[]
}

/** By stored name. */
export type Pictures = Map<string, Buffer>

/** A part that was split from a folder, with the bytes of its pictures. */
export interface SplitPart extends Part {
  pictures: Pictures
}

/** A book in memory, with everything fetched, so that writing it needs no network. */
export interface WholeBook {
  json: Json
  files: { part: FilePart; name: string; data: Buffer }[]
}

interface PartFolders extends BookFolders {
  publisherMark: string
}

const only = (json: unknown, keys: readonly string[]) =>
  Object.fromEntries(Object.entries(asRecord(json)).filter(([key]) => keys.includes(key)))
const without = (json: unknown, keys: readonly string[]) =>
  Object.fromEntries(Object.entries(asRecord(json)).filter(([key]) => !keys.includes(key)))

const textKeys = (book: unknown) => without(book, [...LOOK_KEYS, ...LOCAL_KEYS, 'meta'])
const detailsKeys = (meta: unknown) => without(meta, [...COVER_META, 'id'])

function foldersOf(book: Json): PartFolders {
  const stored = asRecord(book.folders)
  if (typeof stored.chapters !== 'string')
    refuse('This book has not been opened in Folvane yet (its book.json does not say where its pages are).')
  const outside = () => refuse('This book names a folder outside itself, so it was not opened.')
  const safe = (name: unknown) => (name && safeFolder(name) === name ? asText(name) : outside())
  const named = (key: keyof Omit<BookFolders, 'parts'>) => safe(stored[key] ?? NEW_BOOK_FOLDERS[key])
  const parts = Array.isArray(stored.parts) ? stored.parts.map(safe) : []
  if (parts.some((part) => part.includes('/'))) outside()
  return {
    chapters: stored.chapters && named('chapters'),
    journal: named('journal'),
    notes: named('notes'),
    illustrations: named('illustrations'),
    cover: named('cover'),
    parts,
    publisherMark: asText(asRecord(book.meta).publisherMark),
  }
}

function foldersIn(part: FilePart, folders: BookFolders): string[] {
  if (part === 'cover') return [folders.cover]
  const pages = folders.chapters ? [folders.chapters] : [IMAGES_FOLDER, ...partFolders(folders)]
  return [...pages, folders.notes, folders.illustrations]
}

/** The one judge of what is split, written and cleared. Were they to differ, a refresh would delete what never left. */
function belongsTo(part: FilePart, name: string, folders: PartFolders): boolean {
  if (!isAllowedName(name) || name.endsWith(TEMP_SUFFIX) || isAiGuide(name) || isPrivateFile(folders, name))
    return false
  if (isUnder(name, BOOK_FILE) || (part === 'text' && isUnder(name, folders.cover))) return false
  if (foldersIn(part, folders).some((folder) => isUnder(name, folder))) return true
  const isTopPage = !folders.chapters && !name.includes('/') && isPageEntry(name)
  const isMark = name === folders.publisherMark && (PICTURE.test(name) || /\.svg$/i.test(name))
  return part === 'text' && (isTopPage || isMark)
}

/** Nothing lies below a file. A version that says otherwise must not keep everyone out of the book. */
const belowFile = (failure: unknown) => (errorCode(failure) === 'ENOTDIR' ? undefined : Promise.reject(failure))

/** Skipping a file that is merely unreadable would leave it out of the version, and so delete it from every copy. */
function unlessGone<T>(name: string, reading: Promise<T>): Promise<T | undefined> {
  return ifThere(reading)
    .catch(belowFile)
    .catch((failure) => refuse(`“${name}” could not be read: ${errorText(failure)}`))
}

/** Without links and hidden names. */
async function filesIn(root: string, folder: string, deep = true): Promise<string[]> {
  const files: string[] = []
  for (const entry of (await unlessGone(folder, readdir(join(root, folder), { withFileTypes: true }))) ?? []) {
    const name = inFolder(folder, entry.name)
    if (entry.isFile()) files.push(name)
    else if (deep && entry.isDirectory() && !entry.name.startsWith('.')) files.push(...(await filesIn(root, name)))
  }
  return files
}

/** Undefined when a link leads out of the book or to something private. */
async function pathIn(root: string, name: string, folders: BookFolders): Promise<string | undefined> {
  const path = await realPathInside(root, name).catch(belowFile)
  if (!path) return undefined
  const real = relative(await realpath(root), path).replaceAll(sep, '/')
  return isAllowedName(real) && !isPrivateFile(folders, real) ? path : undefined
}

/** The part's files in a book folder, in name order. */
async function listPart(root: string, part: FilePart, folders: PartFolders): Promise<string[]> {
  const found = await Promise.all([
    filesIn(root, '', false),
    ...foldersIn(part, folders).map((folder) => filesIn(root, folder)),
  ])
  return [...new Set([...found.flat(), folders.publisherMark])].filter((name) => belongsTo(part, name, folders)).sort()
}

async function readFiles(root: string, names: string[], folders: PartFolders) {
  const files = await mapFew(names, 8, async (name) => {
    const path = await unlessGone(name, pathIn(root, name, folders))
    const data = path && (await unlessGone(name, readPlainFile(path)))
    return path && data ? [{ name, path, data }] : []
  })
  return files.flat()
}

async function readFilesOf(root: string, part: FilePart, folders: PartFolders) {
  return readFiles(root, await listPart(root, part, folders), folders)
}

/**
 * Whether the text may bring this picture, which its pages show from a folder of no part. A refresh never removes such
 * a file, as the folder does not tell whose it is.
 */
function mayBeShown(name: string, folders: PartFolders): boolean {
  const isOther = !isUnder(name, folders.cover) && !isPrivateFile(folders, name)
  return isOther && hasPictureName(name) && isAllowedName(name)
}

async function readShownElsewhere(root: string, files: { name: string; data: Buffer }[], folders: PartFolders) {
  const known = files.map(({ name }) => name)
  const names = shownElsewhere(files, folders.chapters, known).filter((name) => mayBeShown(name, folders))
  return readFiles(root, names, folders)
}

async function readRawBook(root: string): Promise<Json> {
  return asRecord(JSON.parse((await readPlainFile(join(root, BOOK_FILE))).toString()))
}

export function pictureName(name: string, data: Uint8Array): string {
  return `${createHash('sha256').update(data).digest('hex')}.${PICTURE.exec(name)?.[1]?.toLowerCase() ?? 'png'}`
}

function statusesOf(book: Json, keep: (file: string) => boolean): Json {
  return Object.fromEntries(Object.entries(asRecord(book.status)).filter(([file]) => keep(file)))
}

/** Without the files that are `leftOut`. Takes the book's turn. */
export function splitPart(root: string, part: HousePart, leftOut: readonly string[] = []): Promise<SplitPart> {
  return inBookTurn(root, async () => {
    const book = await readRawBook(root)
    const entries: Part['entries'] = []
    const pictures: Pictures = new Map()
    const withJson = (json: Json) => ({ part, json: { kind: part, ...json }, entries, pictures })
    if (part === 'look') return withJson({ book: only(book, LOOK_KEYS) })
    if (part === 'details') return withJson({ meta: detailsKeys(book.meta) })

    const folders = foldersOf(book)
    const files: Record<string, string> = {}
    const own = await readFilesOf(root, part, folders)
    const shown = part === 'text' ? await readShownElsewhere(root, own, folders) : []
    for (const { name, data } of [...own, ...shown]) {
      if (leftOut.includes(name)) continue
      const inner = part === 'cover' ? name.slice(folders.cover.length + 1) : name
      if (PICTURE.test(name)) {
        files[inner] = pictureName(name, data)
        pictures.set(files[inner], data)
      } else entries.push({ name: `${part}/${inner}`, data })
    }
    if (part === 'cover') return withJson({ meta: only(book.meta, COVER_META), files })
    // A status would give away the name of a private page.
    const status = book.status && statusesOf(book, (file) => !isPrivateFile(folders, file))
    return withJson({ book: compact({ ...textKeys(book), status }), files })
  })
}

/** The files among the text's that only these private pages show. */
export async function privatePicturesOf(project: ProjectRecord, pages = project.journal): Promise<string[]> {
  const folders = { ...project.folders, publisherMark: '' }
  const names = await Promise.all(FILE_PARTS.map((part) => listPart(project.folder, part, folders)))
  return privatePictures(project, [BOOK_FILE, ...names.flat()], pages)
}

/** The paths in the book of a text's files and pictures. */
export function filesOfText({ entries, json }: Part): string[] {
  return [...entries.map(({ name }) => name.slice('text/'.length)), ...Object.keys(asRecord(json.files))]
}

/** Refuses a text that lacks one of the book's pages, such as one that another program has named "Agents.md". */
export function assertHasEveryPage(text: Part, { chapters, notes }: ProjectRecord): void {
  const names = new Set(filesOfText(text))
  const left = [...chapters, ...notes].find(({ file }) => !names.has(file) && !REAL_GUIDE.test(file))
  if (left) refuse(`“${left.file}” cannot go into the House Library under that name. Rename the page, and try again.`)
}

export function partDigest({ json, entries }: Part): string {
  return contentDigest(json, entries)
}

export function zipPart({ json, entries }: Part): Promise<Buffer> {
  return createZip([{ name: PART_JSON, data: Buffer.from(JSON.stringify(json, null, 2)) }, ...entries])
}

export async function readPart(part: HousePart, data: Uint8Array): Promise<Part> {
  const all = await readZip(data, PART_LIMITS).catch(() => [])
  const json = parseRecord(all.find(({ name }) => name === PART_JSON)?.data)
  if (!isRecord(json)) refuse(`The ${part} on the server is not a part of a Folvane book.`)
  if (json.kind !== part) refuse(`The ${part} on the server says it is the ${asText(json.kind, 40)}.`)
  return { part, json, entries: all.filter(({ name }) => name.startsWith(`${part}/`)) }
}

/** The stored names of the pictures that a part uses. */
export function picturesOf({ json }: Part): string[] {
  return [...new Set(Object.values(asTexts(json.files)))]
}

/** Joins the four parts. `picture` returns the bytes for a stored name, and is asked once for each. */
export async function gatherBook(
  bookId: string,
  parts: readonly Part[],
  picture: (name: string) => Promise<Buffer>,
): Promise<WholeBook> {
  const find = (wanted: HousePart) =>
    parts.find(({ part }) => part === wanted) ?? refuse(`The ${wanted} of this book is not on the server yet.`)
  const [text, look, cover, details] = HOUSE_PARTS.map((part) => find(part).json)
  const meta = { ...detailsKeys(details?.meta), ...only(cover?.meta, COVER_META), id: bookId }
  const json = { ...textKeys(text?.book), ...only(look?.book, LOOK_KEYS), meta }
  const folders = foldersOf(json)

  const named = FILE_PARTS.flatMap((part) => {
    const { entries, json } = find(part)
    const pictures = Object.entries(asTexts(json.files)).filter(([, stored]) => FILE_NAME.test(stored))
    return [...entries.map(({ name, data }) => [name.slice(part.length + 1), data] as const), ...pictures]
      .map(([inner, source]) => ({ part, name: part === 'cover' ? inFolder(folders.cover, inner) : inner, source }))
      .filter(({ name }) => belongsTo(part, name, folders) || (part === 'text' && mayBeShown(name, folders)))
  })
  const fetched = new Map<string, Promise<Buffer>>()
  const files = await mapFew(named, 4, async ({ source, ...file }) => {
    if (typeof source !== 'string') return { ...file, data: source }
    const data = fetched.get(source) ?? picture(source)
    fetched.set(source, data)
    return { ...file, data: await data }
  })
  return { json, files }
}

/** The book with what never left the copy in `root`: its own keys of book.json, and its private pages' statuses. */
export async function withLocalKeys(book: WholeBook, root: string): Promise<WholeBook> {
  const local = await readRawBook(root).catch((): Json => ({}))
  const folders = foldersOf(book.json)
  const status = { ...asRecord(book.json.status), ...statusesOf(local, (file) => isPrivateFile(folders, file)) }
  return { ...book, json: { ...book.json, ...only(local, LOCAL_KEYS), status } }
}

/** A version brings its own folders, and with the wrong ones the next check-in would send the private pages along. */
export function assertStaysPrivate(book: WholeBook, { journal, folders }: ProjectRecord): void {
  const next = foldersOf(book.json)
  const exposed = journal.find(({ file }) => isPrivateFile(folders, file) && !isPrivateFile(next, file))
  if (exposed)
    refuse(
      `In the newest version of this book your page “${exposed.file}” would no longer be private, so your copy was not changed. Move that file out of the copy, and open the book again.`,
    )
}

/** Removes the part's files, but for those that `stay`. A page goes into History. */
async function clearPart(root: string, part: FilePart, stay: Set<string>): Promise<void> {
  const book = await readRawBook(root).catch(() => undefined)
  if (!book?.folders) return
  for (const { name, path, data } of await readFilesOf(root, part, foldersOf(book))) {
    if (stay.has(name)) continue
    if (isPageEntry(name)) await takeSnapshot(root, name, data)
    await rm(path, { force: true })
  }
}

interface Assembly {
  /** The parts that came from this very folder. None of their files is replaced or removed. */
  kept?: readonly HousePart[]
  /** Files that no version has. They stay, or go into the records folder when the new version has one of their name. */
  spared?: readonly string[]
}

/** Makes a folder, new or not, hold this book. Every page that is replaced goes into History. Takes the book's turn. */
export function assembleBook(root: string, book: WholeBook, { kept = [], spared = [] }: Assembly = {}): Promise<void> {
  const folders = foldersOf(book.json)
  const stamp = replacedStamp()
  return inBookTurn(root, async () => {
    await makeFolders(root)
    // First: on a disk that ignores case, a page that was renamed only in case would be removed after it is written.
    const stay = new Set([...book.files.map(({ name }) => name), ...spared])
    for (const part of FILE_PARTS) if (!kept.includes(part)) await clearPart(root, part, stay)

    for (const { part, name, data } of book.files) {
      const path = await pathIn(root, name, folders)
      if (!path || (kept.includes(part) && (await exists(join(root, name))))) continue
      await replaceFile(root, path, { name, data }, spared.includes(name) ? stamp : undefined)
    }
    await updateBookJson(root, () => cleanBookJson(book.json))
  })
}
