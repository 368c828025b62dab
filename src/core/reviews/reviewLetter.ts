// The letter of a review, as a page of the author's book.

import { nameForDisk } from '../../shared/book/names'
import { hasPage, inBookOrder, type ProjectRecord } from '../../shared/book/project'
import { shownNames } from '../../shared/bookStyle/chapterNumbers'
import { changesFrom } from '../../shared/exchange/reviewCopy'
import { PAGE_TOLD } from '../../shared/reviews/byHand'
import { editSaid } from '../../shared/reviews/fromCopy/remarks'
import { letterPageName, letterPageText } from '../../shared/reviews/letter'
import { withShownPages } from '../../shared/reviews/movesSaid'
import { isChange, type Review, type SuggestedEdit } from '../../shared/reviews/review'
import { compact, squeeze } from '../../shared/values'
import { createPage } from '../book/pages/pageOperations'
import { markChangedSeen } from '../exchange/sentPages'
import { displacedRemarks } from './displacedRemarks'
import type { ArrivedReview } from './earlierReturns'
import type { OpeningPlan } from './openingPlan'
import { pageFinder } from './reviewedFiles'
import { changesWithoutPlace } from './wordsOfFiles'

/** The letter quotes the pages, and production notes go to the editor. Of an edit that was left out, a sentence does. */
function quotesPrivatePages({ journal }: ProjectRecord, { edits, notPlaceable }: Review): boolean {
  return journal.some(
    (page) =>
      edits.some(({ file }) => file === page.file) ||
      notPlaceable.some((sentence) => sentence.includes(`“${page.name}”`)),
  )
}

/** The review with each edit marked that no page can show. */
export async function withByHand(
  project: ProjectRecord,
  review: ArrivedReview,
  plan: OpeningPlan,
  fromAiApp = false,
): Promise<ArrivedReview> {
  const { edits } = review
  const remarks = await displacedRemarks(project, edits, review.copy, plan)
  const lost = fromAiApp ? await changesWithoutPlace(project, edits) : new Map()
  // The letter of the first opening stays, and does not list what has lost its place since.
  const isByHand = ({ id, byHand }: SuggestedEdit) =>
    remarks.get(id)?.byHand || (lost.get(id) === '' && (!review.openedBefore || byHand))
  const told = (edit: SuggestedEdit) => ({ ...edit, ...remarks.get(edit.id), byHand: isByHand(edit) || undefined })
  return { ...review, edits: edits.map((edit) => compact(told(edit))) }
}

/** The changes that no page will show, or only in part, as `changesWithoutPlace` gives them. */
export async function lostChanges(project: ProjectRecord, edits: SuggestedEdit[], { isOver }: ArrivedReview) {
  if (isOver) return new Map<string, string>()
  const lost = await changesWithoutPlace(project, edits)
  // What stands on a new page is cut only when it is shown.
  for (const { id, standsOn } of edits) if (standsOn) lost.delete(id)
  for (const edit of edits) if (isChange(edit) && edit.outcome === 'gone') lost.set(edit.id, '')
  return lost
}

/** What its page shows of a change that can be made only `inPart`, and the rest as a change of its own. */
function partsOf(edit: SuggestedEdit, inPart?: string): { shown: SuggestedEdit; lost?: SuggestedEdit } {
  if (!inPart) return { shown: edit, lost: inPart === '' ? edit : undefined }
  // The part has single spaces between its sentences.
  const [find, part, replace] = [edit.find, inPart, edit.replace].map(squeeze) as [string, string, string]
  return {
    shown: { ...edit, find, replace: part },
    lost: { ...edit, id: crypto.randomUUID(), find: part, replace },
  }
}

/** Opening a review again finds its letter, which the author may have written in, and leaves it alone. */
export async function keepLetter(
  project: ProjectRecord,
  review: ArrivedReview,
  plan: OpeningPlan,
  { lost, bold, isPrivate }: { lost: ReadonlyMap<string, string>; bold: boolean; isPrivate: boolean },
) {
  const { edits } = review
  if (hasPage(project, review.knownLetter ?? '')) return review.knownLetter
  const { confirmed, renames, newPages, byHand } = plan
  const nameOf = shownNames(project)
  const { filesOf } = await pageFinder(project, review)
  /** She may have renamed it since. */
  function nameNow(name: string): string {
    const [file] = filesOf(name)
    return nameOf(file ? { file } : { name })
  }
  const inOrder = withShownPages(inBookOrder(project, edits), project)
  const told = inOrder.filter((edit) => !edit.byHand).map((edit) => partsOf(edit, lost.get(edit.id)))
  const done = {
    ...review,
    edits: told.map(({ shown }) => shown),
    pages: newPages.map(({ name, after, ...page }) => ({
      ...page,
      name: nameOf({ name }),
      after: after && nameNow(after),
    })),
    renamed: renames,
    notPlaceable: [
      ...byHand.map((sentence) => sentence.replace(PAGE_TOLD, nameNow)),
      ...inOrder.filter((edit) => edit.byHand).flatMap(editSaid),
    ],
  }
  const notDone = {
    lostChanges: told.flatMap(({ lost }) => lost ?? []),
    ...(!confirmed && { heldPages: review.pages, heldRenames: review.renamed }),
  }
  const text = letterPageText(done, notDone, { bold, format: project.format, from: changesFrom(project) })
  const section = isPrivate || quotesPrivatePages(project, review) ? 'journal' : 'notes'
  const name = nameForDisk(letterPageName(review))
  const { file } = await createPage(project, { section, name, text })
  await markChangedSeen(project.folder, file).catch(() => {})
  return file
}
