// What opening a review will do to the book's pages, and what it leaves for the author to do by hand.

import { samePageName } from '../../shared/book/names'
import type { PageEntry } from '../../shared/book/pages/pages'
import { type ProjectRecord, pageOf } from '../../shared/book/project'
import { isReadOnly } from '../../shared/house/houseCopy'
import type { RenamedPage, ReviewPage, ReviewStructure } from '../../shared/reviews/review'
import { capitalized, firstFew } from '../../shared/values'
import type { ArrivedReview } from './earlierReturns'
import { pageFinder } from './reviewedFiles'
import { fileOfNewPage, missingPictures } from './reviewPages'

export interface PlannedRename extends RenamedPage {
  page: PageEntry
}

/** `missed` are the renames of pages that the author has renamed or removed since. */
async function planRenames(project: ProjectRecord, review: ArrivedReview) {
  const finder = await pageFinder(project, review)
  const renames: PlannedRename[] = []
  const missed: RenamedPage[] = []
  for (const rename of review.renamed ?? []) {
    const page = finder.pageToRename(rename)
    if (page && page.name !== rename.to) renames.push({ ...rename, page })
    else if (!page && ![...project.chapters, ...project.notes].some(({ name }) => name === rename.to))
      missed.push(rename)
  }
  return { renames, missed }
}

/** A page that the author has already is not new, but gets the editor's name. */
async function planNewPages(project: ProjectRecord, pages: readonly ReviewPage[], { copy }: ArrivedReview) {
  const newPages: ReviewPage[] = []
  const renames: PlannedRename[] = []
  const known = new Set<string>()
  for (const page of pages) {
    const { name, section } = page
    const isNote = section === 'notes'
    const chapter = copy.find((one) => one.comes && one.name === name)
    const own = pageOf(project, isNote ? await fileOfNewPage(project, page, known) : chapter?.file)
    if (!own) {
      newPages.push(page)
      continue
    }
    known.add(own.file)
    if (!samePageName(own.name, name)) renames.push({ file: own.file, from: own.name, to: name, page: own })
  }
  return { newPages, renames }
}

/** What the letter lists under "To do by hand". `they` are whoever made the review. */
const byHandTexts = (they: string) => ({
  missed: ({ from, to }: RenamedPage) =>
    `${capitalized(they)} renamed “${from}” to “${to}”. You have renamed or removed that page since, so it was left as it is.`,
  pictures: ({ name }: ReviewPage, pictures: string[]) =>
    `On “${name}”, a new page, ${they} put in pictures, which a review cannot carry: ${firstFew(pictures, 10)}. Ask ${they} for them.`,
  numberingWaits: `${capitalized(they)} changed how the chapters are numbered. That is part of the Layout, which you are not editing, so it was left as it is.`,
})

export interface OpeningPlan {
  confirmed: boolean
  renames: PlannedRename[]
  /** With the words of both. */
  newPages: ReviewPage[]
  /** The review's things to do by hand, and those that the plan adds. */
  byHand: string[]
  /** What is left to propose of the review's. */
  structure?: ReviewStructure
}

export async function planOpening(
  project: ProjectRecord,
  review: ArrivedReview,
  { confirmed, pages }: { confirmed: boolean; pages: readonly ReviewPage[] },
): Promise<OpeningPlan> {
  const { newPages, renames: ofOwn } = await planNewPages(project, pages, review)
  const { renames, missed } = confirmed ? await planRenames(project, review) : { renames: [], missed: [] }
  const said = byHandTexts(review.sender)
  // The first letter stays, and does not list what the author has renamed since.
  const byHand = [...review.notPlaceable, ...(review.openedBefore ? [] : missed.map(said.missed))]
  let { structure } = review
  // In a house copy without the Layout, the next refresh would silently undo the numbering.
  if (structure?.numbering && isReadOnly(project, 'look')) {
    byHand.push(said.numberingWaits)
    structure = { ...structure, numbering: undefined }
  }
  for (const page of newPages) {
    const pictures = await missingPictures(project, page)
    if (pictures.length > 0) byHand.push(said.pictures(page, pictures))
  }
  return { confirmed, renames: [...renames, ...ofOwn], newPages, byHand, structure }
}
