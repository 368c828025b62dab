// Finds a draft's pictures and gives each its place in the new book, before anything is copied: so the author is told
// what cannot come while she can still do something about it. A draft may come from a stranger, so nothing is read from
// outside its folder, whatever its links and pages say.

import { constants, copyFile, lstat, mkdir, readFile, stat } from 'node:fs/promises'
import { basename, dirname, join, parse, posix, resolve } from 'node:path'
import { NEW_BOOK_FOLDERS } from '../../shared/book/folders'
import { nameKey } from '../../shared/book/names'
import { hasPictureName, IMAGES_FOLDER } from '../../shared/book/pictures/pictures'
import type { DraftInspection } from '../../shared/draft/draft'
import { type DraftPicturesReport, type PictureRefusal, partsOf } from '../../shared/draft/pictures'
import { uniqueBy } from '../../shared/values'
import { RECIPE_MAX, recipePath } from '../book/pictures/pictureEdits'
import { nameGiver } from '../files/freeName'
import { isWithin, realOf } from '../files/insideFolder'
import { draftOwnIllustrations, entriesOf } from './draftFiles'

export interface PictureSource extends Pick<DraftInspection, 'folder' | 'wholeFolder'> {
  /** The draft files that are brought, with their `namedPictures`; `book` is false for a note. */
  pages: { file: string; book: boolean; illus: string[]; images: string[] }[]
}

interface Picture {
  from: string
  /** Where its links lead. */
  real: string
  size: number
}

export interface FoundPictures {
  /** By its path in the book. */
  copies: Map<string, Picture>
  /** By draft file: what its page has to call the pictures that cannot lie where it says. */
  addresses: Map<string, Map<string, string>>
  report: Omit<DraftPicturesReport, 'copied'>
}

/** A folder of the draft, with the folder that links in it must not leave. Both are real paths. */
interface Place {
  folder: string
  limit: string
}

const { chapters: CHAPTERS, illustrations: ILLUSTRATIONS } = NEW_BOOK_FOLDERS
const IMAGES = `${CHAPTERS}/${IMAGES_FOLDER}`

const PICTURE_MAX = 80 * 1024 ** 2
const PICTURES_MAX = 5000
const BYTES_MAX = 1024 ** 3
const DEPTH_MAX = 3

const statOrNone = (path: string) => stat(path).catch(() => undefined)

/** Undefined where there is no file. */
async function pictureAt(from: string, limit: string): Promise<Picture | PictureRefusal | undefined> {
  const real = await realOf(from)
  if (!real) return undefined
  if (!isWithin(limit, real)) return 'link'
  const entry = await statOrNone(real)
  if (!entry?.isFile()) return undefined
  if (!hasPictureName(from) || !hasPictureName(real)) return 'kind'
  return entry.size > PICTURE_MAX ? 'large' : { from, real, size: entry.size }
}

async function areSame(one: Picture, other: Picture): Promise<boolean> {
  if (one.real === other.real) return true
  if (one.size !== other.size) return false
  return Promise.all([readFile(one.real), readFile(other.real)]).then(
    ([a, b]) => a.equals(b),
    () => false,
  )
}

/** The pictures of a folder and its subfolders, by their paths in it. */
async function picturesIn({ folder, limit }: Place, prefix = '', depth = 0): Promise<[name: string, from: string][]> {
  const entries = (await entriesOf(folder)).filter(({ name }) => !name.startsWith('.'))
  const found = entries
    .sort((a, b) => (a.name < b.name ? -1 : 1))
    .map(async (entry): Promise<[string, string][]> => {
      const { name } = entry
      const from = join(folder, name)
      if (hasPictureName(name)) return [[prefix + name, from]]
      const real = !entry.isFile() && depth < DEPTH_MAX && (await realOf(from))
      return real && isWithin(limit, real) ? picturesIn({ folder: real, limit }, `${prefix}${name}/`, depth + 1) : []
    })
  return (await Promise.all(found)).flat()
}

async function subfolder({ folder, limit }: Place, path: string | undefined): Promise<Place[]> {
  const real = path && (await realOf(join(folder, path)))
  return real && isWithin(limit, real) ? [{ folder: real, limit }] : []
}

async function illustrationsIn(place: Place): Promise<Place[]> {
  const entry = (await entriesOf(place.folder)).find((entry) => /^illustrations$/i.test(entry.name) && !entry.isFile())
  return subfolder(place, entry?.name)
}

/** Every picture of the folders that come along whole, with its place in the book. Some are not named by any page. */
async function picturesOfFolders(tops: readonly Place[], bookFolders: readonly Place[], ownIllustrations?: string) {
  const art = await Promise.all([
    ...tops.map((place) => subfolder(place, ownIllustrations)),
    ...[...tops, ...bookFolders].map(illustrationsIn),
  ])
  const images = await Promise.all(bookFolders.map((place) => subfolder(place, IMAGES_FOLDER)))
  const found = []
  for (const [folders, home, prefix] of [
    [art, ILLUSTRATIONS, ''] as const,
    [images, IMAGES, `${IMAGES_FOLDER}/`] as const,
  ])
    for (const place of uniqueBy(folders.flat(), ({ folder }) => folder))
      for (const [path, from] of await picturesIn(place))
        found.push({ name: prefix + path, to: `${home}/${path}`, from, limit: place.limit })
  return found
}

/** The places in the new book, each for one picture. */
function makePlaces() {
  const copies: FoundPictures['copies'] = new Map()
  const taken = new Map<string, Picture>()
  let bytes = 0

  async function add(to: string, picture: Picture): Promise<PictureRefusal | undefined> {
    const there = taken.get(nameKey(to))
    if (there) return (await areSame(there, picture)) ? undefined : 'taken'
    if (copies.size >= PICTURES_MAX || bytes + picture.size > BYTES_MAX) return 'many'
    bytes += picture.size
    taken.set(nameKey(to), picture)
    copies.set(to, picture)
    return undefined
  }

  return { copies, add, isTaken: (to: string) => taken.has(nameKey(to)) }
}

/** A picture that is refused or missing only goes into the report. */
export async function findDraftPictures(source: PictureSource): Promise<FoundPictures> {
  const { copies, add, isTaken } = makePlaces()
  const addresses: FoundPictures['addresses'] = new Map()
  const report: FoundPictures['report'] = { missing: [], left: [] }

  function leave(name: string, why: PictureRefusal): void {
    if (!report.left.some((picture) => picture.name === name)) report.left.push({ name, why })
  }

  const top = source.folder && (await realOf(source.folder))
  const tops = top ? [{ folder: top, limit: top }] : []
  const pages: (Place & PictureSource['pages'][number])[] = []
  for (const page of source.pages) {
    const folder = await realOf(dirname(page.file))
    if (folder) pages.push({ ...page, folder, limit: top && isWithin(top, folder) ? top : folder })
  }
  const bookFolders = uniqueBy(
    pages.filter(({ book }) => book),
    ({ folder }) => folder,
  )
  // A book.json that merely lies beside the chosen files names no folder to bring.
  const ownIllustrations = source.folder && source.wholeFolder ? await draftOwnIllustrations(source.folder) : undefined

  const displaced: { name: string; real: string }[] = []
  for (const { name, to, from, limit } of await picturesOfFolders(tops, bookFolders, ownIllustrations)) {
    const picture = await pictureAt(from, limit)
    const why = typeof picture === 'object' ? await add(to, picture) : picture
    if (why === 'taken' && typeof picture === 'object') displaced.push({ name, real: picture.real })
    else if (why) leave(name, why)
  }

  /** Note-taking programs find a picture by its name alone, wherever it lies. */
  let byName: Map<string, string> | undefined
  async function anywhere(name: string): Promise<string | undefined> {
    const all = byName ? [] : (await Promise.all(tops.map((place) => picturesIn(place)))).flat()
    byName ??= new Map(all.map(([path, from]) => [nameKey(basename(path)), from]))
    return byName.get(nameKey(name))
  }

  /** Where the book has a picture already, only one beside the page can be another. */
  async function lookUp({ folder, limit }: Place, parts: string[], isThere: boolean) {
    const own = resolve(folder, ...parts)
    const named = parts.length === 1 && !isThere ? await anywhere(basename(own)) : undefined
    for (const from of isThere ? [own] : [own, resolve(limit, ...parts), named ?? own]) {
      const picture = isWithin(limit, from) ? await pictureAt(from, limit) : undefined
      if (picture) return picture
    }
    return undefined
  }

  const nameFor = nameGiver([...copies.keys()].flatMap((to) => (dirname(to) === IMAGES ? basename(to) : [])))
  const moved = new Map<string, string>()
  /** For a picture that cannot lie where its page says. */
  function newAddress({ real }: Picture): string {
    const { name, ext } = parse(real)
    const file = moved.get(real) ?? nameFor(name.replace(/[^\p{L}\p{N}_.-]+/gu, '-'), ext, '-')
    moved.set(real, file)
    return `${IMAGES_FOLDER}/${file}`
  }

  async function bring(page: (typeof pages)[number], written: string, isIllustration: boolean): Promise<void> {
    const parts = partsOf(written)
    const name = parts?.join('/') ?? written
    const to = posix.join(isIllustration ? ILLUSTRATIONS : CHAPTERS, name)
    const hasPlace = to.startsWith(`${ILLUSTRATIONS}/`) || (!isIllustration && to.startsWith(`${CHAPTERS}/`))
    const isInDraft = parts && !isIllustration && isWithin(page.limit, resolve(page.folder, ...parts))
    const isThere = isTaken(to)
    if (isThere && (isIllustration || !source.wholeFolder)) return
    if (!parts || !(hasPlace || isInDraft)) return leave(name, 'place')
    if (!source.wholeFolder) return leave(name, 'loose')
    const picture = await lookUp(page, parts, isThere)
    if (typeof picture === 'string') return leave(name, picture)
    if (!picture) {
      if (!isThere && !report.missing.includes(name)) report.missing.push(name)
      return
    }
    let why = hasPlace ? await add(to, picture) : 'taken'
    if (why === 'taken' && !isIllustration) {
      const address = newAddress(picture)
      why = await add(`${CHAPTERS}/${address}`, picture)
      addresses.set(page.file, (addresses.get(page.file) ?? new Map()).set(written, address))
    }
    if (why) leave(name, why)
  }

  for (const page of pages) {
    for (const written of page.illus) await bring(page, written, true)
    for (const written of page.book ? page.images : []) await bring(page, written, false)
  }
  for (const { name, real } of displaced) if (!moved.has(real)) leave(name, 'taken')
  return { copies, addresses, report }
}

export async function copyDraftPictures({ copies, report }: FoundPictures, root: string): Promise<DraftPicturesReport> {
  for (const [to, { from, real }] of copies) {
    const target = join(root, to)
    await mkdir(dirname(target), { recursive: true })
    await copyFile(real, target, constants.COPYFILE_EXCL)
    const recipe = recipePath(from)
    const entry = await lstat(recipe).catch(() => undefined)
    if (entry?.isFile() && entry.size <= RECIPE_MAX) await copyFile(recipe, recipePath(target)).catch(() => {})
  }
  return { copied: copies.size, ...report }
}
