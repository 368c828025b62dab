// What opening a review will do to the book's pages, and what it leaves for the author to do by hand.

import { pageNameOf } from '../../shared/book/names'
import type { PageEntry } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { changesFrom } from '../../shared/exchange/reviewCopy'
import { isReadOnly } from '../../shared/house/houseCopy'
import { quote, saidWhole } from '../../shared/reviews/byHand'
import { idsOfMoving } from '../../shared/reviews/conversation'
import type { RenamedPage, Review, ReviewPage, ReviewStructure } from '../../shared/reviews/review'
import type { Change } from '../../shared/reviews/text/lines'
import { asWords } from '../../shared/reviews/text/suggestionEdits'
import { capitalized, firstFew, listText } from '../../shared/values'
import type { ArrivedReview } from './again/returnedAgain'
import { type CopyPage, withNewPages } from './copyPages'
import { afterMovedParagraphs } from './movedSince'
import { withOwnParagraphs } from './newPages/correctedPages'
import { type DoubledSentence, doubledSearch } from './newPages/doubledSentences'
import { chapterTexts, pageFinder, samePageName, withFiles } from './reviewedFiles'
import { hasSameWords, missingPictures, namesakesOf } from './reviewPages'
import { undecidedChanges } from './undecided'

export interface PlannedRename extends RenamedPage {
  page: PageEntry
}

/** `missed` are the renames of pages that the author has renamed or removed since. */
async function planRenames(project: ProjectRecord, review: Review) {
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

/** The new pages under whose names the book will have other words, once the renames are made. */
async function clashingPages(project: ProjectRecord, pages: ReviewPage[], renames: PlannedRename[]) {
  const renamed = (page: PageEntry) => ({ ...page, name: renames.find((one) => one.page === page)?.to ?? page.name })
  const after = { ...project, chapters: project.chapters.map(renamed), notes: project.notes.map(renamed) }
  const clashing: ReviewPage[] = []
  for (const page of pages) {
    const same = await Promise.all(namesakesOf(after, page).map(({ file }) => hasSameWords(project.folder, file, page)))
    if (same.length > 0 && !same.includes(true)) clashing.push(page)
  }
  return clashing
}

/** What is on a page that is not added stands, if anywhere, on the one that has its name, be it one that was sent. */
function withNamesakes(project: ProjectRecord, copy: CopyPage[], clashing: readonly ReviewPage[]): CopyPage[] {
  const fileFor = ({ name }: CopyPage) =>
    clashing.flatMap((page) => (page.name === name ? namesakesOf(project, page) : []))[0]?.file ?? ''
  return copy.map((page) => (!page.isNew || page.file ? page : { ...page, file: fileFor(page) }))
}

async function planNewPages(project: ProjectRecord, review: Review, pages: ReviewPage[], copy: CopyPage[]) {
  const both = { project, texts: await chapterTexts(project), copy }
  const named = await withFiles(project, review)
  const edits = afterMovedParagraphs(both, named)
  // What she has put on such a page herself stands there.
  const isThere = ({ name }: ReviewPage) =>
    copy.some((page) => page.isNew && page.file && samePageName(page.name, name))
  const { planned, rebased } = withOwnParagraphs(both, edits, pages)
  const newPages = planned.flatMap(({ page }) => (isThere(page) ? [] : page))
  const others = (await undecidedChanges(project.folder)).filter(({ by }) => by !== review.editor)
  // What another moves to a page that is there already goes to one of the two.
  const moving = idsOfMoving(others)
  const leaving = others.filter(({ id, standsOn }) => standsOn || !moving.has(id))
  const doubledOn = doubledSearch(both, { edits, rebased, leaving }, newPages)
  return {
    planned: planned.map((one) => {
      if (isThere(one.page)) return { ...one, changed: [], refused: [], doubled: [] }
      const isTold = (sentence: string) => [...one.changed, ...one.refused].some((line) => line.includes(sentence))
      return { ...one, doubled: doubledOn(one.page).filter(({ sentence }) => !isTold(sentence)) }
    }),
    rebased,
  }
}

/** What the letter lists under "To do by hand". `they` are whoever made the review. */
const byHandTexts = (they: string) => ({
  missed: ({ from, to }: RenamedPage) =>
    `${capitalized(they)} renamed “${from}” to “${to}”. You have renamed or removed that page since, so it was left as it is.`,
  pictures: ({ name }: ReviewPage, pictures: string[]) =>
    `On “${name}”, a new page, ${they} put in pictures, which a review cannot carry: ${firstFew(pictures, 10)}. Ask ${they} for them.`,
  bothChanged: ({ name }: ReviewPage, paragraphs: string[]) =>
    `${capitalized(they)} put paragraphs on a new page, “${name}”, that you have changed since: ${firstFew(
      paragraphs.map((text) => quote(text)),
      10,
    )}. Yours were left where you have them, so see which you want to keep.`,
  doubled: ({ name }: ReviewPage, sentences: DoubledSentence[]) =>
    `Sentences that ${they} put on a new page, “${name}”, may stand in your book twice, ${listText([
      'there',
      ...new Set(sentences.flatMap(({ files }) => files.map((file) => `on “${pageNameOf(file)}”`))),
    ])}: ${firstFew(
      sentences.map(({ sentence }) => quote(sentence)),
      10,
    )}. See where you want to keep them.`,
  refused: ({ name }: ReviewPage, words: string) =>
    saidWhole(
      `On “${name}”, a new page, ${they} corrected words that you have changed or deleted since. They were left as you have them. With the correction, the paragraph was`,
      words,
    ),
  numberingWaits: `${capitalized(they)} changed how the chapters are numbered. That is part of the Layout, which you are not editing, so it was left as it is.`,
  clash: ({ name }: ReviewPage) =>
    `${capitalized(they)} added a page “${name}”, and your book has one of that name. It was not added: the letter has its text.`,
})

export interface OpeningPlan {
  confirmed: boolean
  renames: PlannedRename[]
  missed: RenamedPage[]
  newPages: ReviewPage[]
  /** The pages of the editor's copy, with those that are new in it. */
  copy: CopyPage[]
  /** Those of `newPages` that are not added, because their names are taken. */
  clashing: ReviewPage[]
  /** In the author's words, the edits that take paragraphs to new pages, by id. */
  rebased: ReadonlyMap<string, Change>
  /** The review's things to do by hand, and those that the plan adds. */
  byHand: string[]
  /** One more for each of `clashing`, once it is known whether the letter has its text. */
  clashesSaid: string[]
  /** What is left to propose of the review's. */
  structure?: ReviewStructure
}

export async function planOpening(
  project: ProjectRecord,
  review: ArrivedReview,
  confirmed: boolean,
): Promise<OpeningPlan> {
  const { renames, missed } = confirmed ? await planRenames(project, review) : { renames: [], missed: [] }
  const added = (confirmed && review.pages) || []
  const copy = await withNewPages(project, review.copy, review)
  const { planned, rebased } =
    added.length > 0
      ? await planNewPages(project, review, added, copy)
      : { planned: [], rebased: new Map<string, Change>() }
  const newPages = planned.map(({ page }) => page)
  const clashing = await clashingPages(project, newPages, renames)
  const said = byHandTexts(changesFrom(project).yours)
  // The first letter stays, and does not list what the author has renamed, or let go to a new page, since.
  const toldBefore = review.openedBefore
  const byHand = [...review.notPlaceable, ...(toldBefore ? [] : missed.map(said.missed))]
  let { structure } = review
  // In a house copy without the Layout, the next refresh would silently undo the numbering.
  if (structure?.numbering && isReadOnly(project, 'look')) {
    byHand.push(said.numberingWaits)
    structure = { ...structure, numbering: undefined }
  }
  for (const { page, changed, refused, doubled } of planned) {
    if (!toldBefore && !clashing.includes(page)) {
      if (changed.length > 0) byHand.push(said.bothChanged(page, changed))
      if (doubled.length > 0) byHand.push(said.doubled(page, doubled))
      byHand.push(...refused.flatMap((words) => said.refused(page, asWords(words))))
    }
    const pictures = await missingPictures(project, page)
    if (pictures.length > 0) byHand.push(said.pictures(page, pictures))
  }
  const clashesSaid = clashing.map(said.clash)
  return {
    confirmed,
    renames,
    missed,
    newPages,
    copy: withNamesakes(project, copy, clashing),
    clashing,
    rebased,
    byHand,
    clashesSaid,
    structure,
  }
}
