// Brings a draft's pictures into its new book. A draft may come from a stranger, so nothing is read from outside
// its folder or written outside the book, whatever its links and pages say, and no file is ever replaced.

import { constants, copyFile, mkdir, readFile, realpath, stat } from 'node:fs/promises'
import { dirname, join, relative, resolve, sep } from 'node:path'
import { NEW_BOOK_FOLDERS } from '../../shared/book/folders'
import { hasPictureName, IMAGES_FOLDER } from '../../shared/book/pictures/pictures'
import { type DraftPicturesReport, type PictureRefusal, partsOf } from '../../shared/draft/pictures'
import { uniqueBy } from '../../shared/values'
import { RECIPE_MAX } from '../book/pictures/pictureEdits'
import { errorCode } from '../files/errorCode'
import { isWithin, realOf, realPathInside } from '../files/insideFolder'
import { entriesOf } from './draftFiles'

export interface PictureSource {
  folder: string | null
  /** The author chose the folder itself. Only then is it searched for the pictures that pages name. */
  named: boolean
  /** The illustrations folder that its book.json names. */
  illustrations?: string
  /** The draft files that were brought, with their `namedPictures`; `book` is false for a note. */
  pages: { file: string; book: boolean; illus: string[]; images: string[] }[]
}

interface Run {
  /** The book's real path. */
  root: string
  report: DraftPicturesReport
  bytes: number
  refused: Set<string>
  /** The original of each picture in the book, by real paths. */
  originals: Map<string, string>
}

/** A folder of the draft, with the folder that links in it must not leave. Both are real paths. */
interface Place {
  folder: string
  limit: string
}

const PICTURE_MAX = 80 * 1024 ** 2
const PICTURES_MAX = 5000
const BYTES_MAX = 1024 ** 3
const DEPTH_MAX = 3

const statOrNone = (path: string) => stat(path).catch(() => undefined)

function leave({ refused, report }: Run, name: string, why: PictureRefusal): void {
  if (!refused.has(name)) report.left.push({ name, why })
  refused.add(name)
}

async function isSame(original: string, size: number, other: string): Promise<boolean> {
  const entry = await statOrNone(other)
  if (!entry?.isFile() || entry.size !== size) return false
  return Promise.all([readFile(original), readFile(other)]).then(
    ([a, b]) => a.equals(b),
    () => false,
  )
}

/** Makes the folder of a file in the book. False when it cannot be made there. */
async function makeFolderFor({ root }: Run, file: string): Promise<boolean> {
  try {
    if (!(await realPathInside(root, relative(root, file).replaceAll(sep, '/')))) return false
    await mkdir(dirname(file), { recursive: true })
    return true
  } catch {
    return false
  }
}

async function whyNotCopied(run: Run, real: string, size: number, to: string): Promise<PictureRefusal | undefined> {
  if (run.originals.get(to) === real) return undefined
  const unlessSame = async () => ((await isSame(real, size, to)) ? undefined : 'taken')
  if (size > PICTURE_MAX) return 'large'
  if (await statOrNone(to)) return unlessSame()
  if (run.report.copied >= PICTURES_MAX || run.bytes + size > BYTES_MAX) return 'many'
  if (!(await makeFolderFor(run, to))) return 'taken'
  try {
    await copyFile(real, to, constants.COPYFILE_EXCL)
  } catch (failure) {
    if (errorCode(failure) === 'EEXIST') return unlessSame()
    throw failure
  }
  run.originals.set(to, real)
  run.report.copied++
  run.bytes += size
  return undefined
}

/** Returns whether there is a file at `from`. One that is not brought goes into the report under `name`. */
async function copyPicture(run: Run, from: string, to: string, name: string, limit: string): Promise<boolean> {
  const real = await realOf(from)
  if (!real) return false
  let why: PictureRefusal | undefined = 'link'
  if (isWithin(limit, real)) {
    const entry = await statOrNone(real)
    if (!entry?.isFile()) return false
    why = hasPictureName(from) && hasPictureName(real) ? await whyNotCopied(run, real, entry.size, to) : 'kind'
  }
  if (why) leave(run, name, why)
  return true
}

async function copyPictureFolder(
  run: Run,
  { folder, limit }: Place,
  to: string,
  prefix = '',
  depth = 0,
): Promise<void> {
  const entries = (await entriesOf(folder)).filter(({ name }) => !name.startsWith('.'))
  for (const entry of entries.sort((a, b) => (a.name < b.name ? -1 : 1))) {
    const [from, target, name] = [join(folder, entry.name), join(to, entry.name), prefix + entry.name]
    const real = await realOf(from)
    const kind = real && (await statOrNone(real))
    if (!real || !kind) continue
    if (!isWithin(limit, real)) leave(run, name, 'link')
    else if (kind.isDirectory()) {
      if (depth < DEPTH_MAX) await copyPictureFolder(run, { folder: real, limit }, target, `${name}/`, depth + 1)
    } else if (hasPictureName(name)) await copyPicture(run, from, target, name, limit)
    else if (
      /\.edit\.json$/i.test(name) &&
      entry.isFile() &&
      kind.size <= RECIPE_MAX &&
      (await makeFolderFor(run, target))
    )
      await copyFile(from, target, constants.COPYFILE_EXCL).catch(() => {})
  }
}

async function subfolder({ folder, limit }: Place, path: string | undefined): Promise<Place[]> {
  const real = path && (await realOf(join(folder, path)))
  return real && isWithin(limit, real) ? [{ folder: real, limit }] : []
}

async function illustrationsIn(place: Place): Promise<Place[]> {
  const entry = (await entriesOf(place.folder)).find((entry) => /^illustrations$/i.test(entry.name) && !entry.isFile())
  return subfolder(place, entry?.name)
}

function distinct(places: readonly Place[]): Place[] {
  return uniqueBy(places, ({ folder }) => folder)
}

/** `root` is the new book's folder. A picture that is refused or missing only goes into the report. */
export async function bringDraftPictures(source: PictureSource, root: string): Promise<DraftPicturesReport> {
  const report: DraftPicturesReport = { copied: 0, missing: [], left: [] }
  const run: Run = { root: await realpath(root), report, bytes: 0, refused: new Set(), originals: new Map() }
  const chapters = join(run.root, NEW_BOOK_FOLDERS.chapters)
  const illustrations = join(run.root, NEW_BOOK_FOLDERS.illustrations)
  const top = source.folder && (await realOf(source.folder))

  const pages: (Place & PictureSource['pages'][number])[] = []
  for (const page of source.pages) {
    const folder = await realOf(dirname(page.file))
    if (folder) pages.push({ ...page, folder, limit: top && isWithin(top, folder) ? top : folder })
  }

  // Whole folders first: then most pictures that pages name are there already.
  const tops = top ? [{ folder: top, limit: top }] : []
  const bookFolders = distinct(pages.filter(({ book }) => book))
  const found = await Promise.all([
    ...tops.map((place) => subfolder(place, source.illustrations)),
    ...[...tops, ...bookFolders].map(illustrationsIn),
  ])
  for (const place of distinct(found.flat())) await copyPictureFolder(run, place, illustrations)
  for (const place of (await Promise.all(bookFolders.map((place) => subfolder(place, IMAGES_FOLDER)))).flat())
    await copyPictureFolder(run, place, join(chapters, IMAGES_FOLDER), `${IMAGES_FOLDER}/`)

  async function lookUp({ folder, limit }: Place, parts: string[], to: string, missingAs: string): Promise<void> {
    const name = parts.join('/')
    if (run.refused.has(name) || (await statOrNone(to))) return
    if (!source.named) return leave(run, name, 'loose')
    for (const from of new Set([folder, limit].map((base) => resolve(base, ...parts))))
      if (isWithin(limit, from) && (await copyPicture(run, from, to, name, limit))) return
    if (!report.missing.includes(missingAs)) report.missing.push(missingAs)
  }

  for (const page of pages) {
    for (const written of page.illus) {
      const parts = partsOf(written)
      if (!parts || parts.includes('..')) leave(run, written, 'place')
      else await lookUp(page, parts, join(illustrations, ...parts), written)
    }
    for (const written of page.book ? page.images : []) {
      const parts = partsOf(written)
      const name = parts?.join('/') ?? written
      const to = resolve(chapters, ...(parts ?? []))
      if (!parts || ![chapters, illustrations].some((home) => to !== home && isWithin(home, to)))
        leave(run, name, 'place')
      else {
        await lookUp(page, parts, to, name)
        // Of two folders' pictures of one name the book has the first, and this page would show that unsaid.
        const own = resolve(page.folder, ...parts)
        if (source.named && isWithin(page.limit, own) && (await statOrNone(to)))
          await copyPicture(run, own, to, name, page.limit)
      }
    }
  }
  return report
}
