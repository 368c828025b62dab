// Turns a book with one folder per part into a single book with a section heading before each part.

import type { BookJson } from '../../../shared/book/bookJson'
import { entryOf, fileNameOf, inFolder } from '../../../shared/book/folders'
import { nameForDisk } from '../../../shared/book/names'
import { frontMatterKindOf } from '../../../shared/book/pages/frontMatter'
import { inOrder, rekeyPlaces, withKind, withListed } from '../../../shared/book/pages/pageRecords'
import { allPages, type FoundPartFolder, type ProjectRecord } from '../../../shared/book/project'
import { withTitleLine } from '../../../shared/book/text/headings'
import { findPartFolders } from '../findFolders'
import { bookPagesIn, listerOf } from '../listing'
import { changePages } from '../loadProject'
import { bringImagesAlong } from '../pictures/bringImages'
import { readProject } from '../readProject'
import { readBookJson, updateBookJson } from '../settings/bookJsonFile'
import { createPageFile } from './pageOperations'

/** The pages of one folder, as entries from the new chapters folder. */
interface Group {
  entries: string[]
  /** The page that becomes its section heading, when it had none. */
  heading?: string
  front?: boolean
}

/**
 * A page already named like the part's title is reused, as "02_Endings/Endings.md" is for
 * "Endings"; otherwise a page with just the title line is created.
 */
async function headingFor(root: string, chapters: string, part: FoundPartFolder, entries: string[]): Promise<string> {
  const stem = nameForDisk(part.title) || part.folder
  const own = entries.find((entry) => fileNameOf(entry) === `${stem}.md`)
  const text = `${withTitleLine('', part.title).trimEnd()}\n`
  return own ?? entryOf(chapters, await createPageFile(root, inFolder(chapters, part.folder), stem, text))
}

/**
 * A stored kind goes before one told by the file name, and a page that is a part heading stays as
 * it is. Kinds are keyed by the entry from the chapters folder, but `unnumbered` holds paths from
 * the book's folder.
 */
function withFrontPage(book: BookJson, chapters: string, entry: string): BookJson {
  const kind = book.frontMatter[entry] ?? frontMatterKindOf(fileNameOf(entry))
  if (kind) return withKind(book, entry, kind)
  if (book.parts?.includes(entry)) return book
  return { ...book, unnumbered: withListed(book.unnumbered, inFolder(chapters, entry), true) }
}

function withGroups(book: BookJson, chapters: string, groups: Group[]): BookJson {
  const order = groups.flatMap(({ entries, heading }) => [
    ...(heading ? [heading] : []),
    ...inOrder(book.order, entries),
  ])
  // A reused heading is also among its group's entries. The set keeps the first occurrence, so
  // heading Endings with entries B and Endings gives Endings, B.
  let adopted = { ...book, order: [...new Set(order)] }
  for (const { entries, heading, front } of groups) {
    if (heading) adopted = withKind(adopted, heading, 'part')
    for (const entry of front ? entries : []) adopted = withFrontPage(adopted, chapters, entry)
  }
  return adopted
}

/**
 * Headings and pictures are dealt with first and book.json is updated after them, so a failure
 * before that leaves the old folders on record.
 */
export function adoptPartFolders({ folder: root }: ProjectRecord): Promise<ProjectRecord> {
  return changePages(root, async (project) => {
    // A book whose pages lie only in part folders has not been set up: its folders are known from loading alone.
    const { folders, format } = project
    const stored = await readBookJson(root)
    const list = listerOf(root)
    const offer = await findPartFolders(list, { ...stored, folders })
    if (!offer) return project

    const { parent: chapters, found } = offer
    // Stored entries count from the old chapters folder. When "1 One" gives way to its parent,
    // "Z.md" becomes "1 One/Z.md".
    const fromNewFolder = (entry: string) => entryOf(chapters, inFolder(folders.chapters, entry))
    const headings = (stored.parts ?? []).map(fromNewFolder)
    // Pages directly in the new chapters folder form the first group, without a heading, and so
    // come before every part.
    const groups: Group[] = [{ entries: await bookPagesIn(list, chapters) }]
    // Front folders go first; the sort is stable, so the rest keep the order in which they were
    // found.
    for (const part of found.toSorted((a, b) => Number(b.front) - Number(a.front))) {
      const entries = (await bookPagesIn(list, inFolder(chapters, part.folder))).map((name) =>
        inFolder(part.folder, name),
      )
      const needsHeading = !part.front && !entries.some((entry) => headings.includes(entry))
      groups.push({
        entries,
        front: part.front,
        heading: needsHeading ? await headingFor(root, chapters, part, entries) : undefined,
      })
    }
    const parts = found.map((part) => inFolder(chapters, part.folder))
    const pages = groups.flatMap(({ entries }) => entries.map((entry) => inFolder(chapters, entry)))
    await bringImagesAlong(project, chapters, parts, new Set([...allPages(project).map(({ file }) => file), ...pages]))

    // Entries are rekeyed before `withGroups`, which compares them with entries from the new
    // folder. The spread lets a format already in the book replace the project's, while `folders`
    // comes last and replaces the stored ones.
    await updateBookJson(root, (book) => ({
      format,
      ...withGroups({ ...book, ...rekeyPlaces(book, fromNewFolder) }, chapters, groups),
      folders: { ...folders, chapters, parts: found.map((part) => part.folder) },
    }))
    return readProject(root)
  })
}
