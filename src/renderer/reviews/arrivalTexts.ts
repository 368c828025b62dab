// What the author is told when a review has come in.

import { signerName } from '../../shared/ai/aiApps'
import { countsSaid, type OpenedReview } from '../../shared/reviews/conversation'
import { isChange, type SuggestedEdit } from '../../shared/reviews/review'
import { countText, listText } from '../../shared/values'
import { forPlatform } from '../design/platform'
import { letterPlace } from './reviewedPages'

/**
 * What taking in the review did to the author's book and pages. The review itself does not carry
 * these facts, so the caller passes them beside it.
 */
interface Arrival {
  bold: boolean
  /** How many remarks became Notes. */
  notes: number
  /** How many pages were marked for things to do by hand. */
  byHandPages: number
  /** Whether changes of earlier reviews end with it that were still to decide. */
  replaces: boolean
}

/**
 * Each helper gives a whole sentence or something falsy, and the falsy ones are dropped before
 * joining. The summary has to come first, since later sentences say “its changes” and “It
 * replaces” of the review named there.
 */
export function arrivalSays(review: OpenedReview, { bold, notes, byHandPages, replaces }: Arrival): string {
  const who = review.editor || 'your editor'
  const sentences = [
    summarySays(review, who),
    changesSay(review, who, bold),
    replaces && `It replaces what was left to decide of ${who}’s earlier review, whose letter still lists that.`,
    notes === 1 && 'The remark is on the page as Notes.',
    notes > 1 && 'The remarks are on the pages as Notes.',
    review.byHand.length > 0 && byHandSays(review, byHandPages, who),
    review.letterFile && `The letter is under ${letterPlace(review.project, review.letterFile)}.`,
    arrangementSays(review, who),
  ]
  return sentences.filter(Boolean).join(' ')
}

/** Some may be settled, as the review has come before, or their page or words may be gone: those are on no page to decide. */
function changesOf({ edits, lost }: OpenedReview) {
  // Edits to do by hand are left out, as `byHandSays` has a sentence of its own for things that
  // could not be shown as changes.
  const changes = edits.filter((edit) => isChange(edit) && !edit.byHand)
  const isLost = ({ id }: SuggestedEdit) => lost.includes(id)
  // A lost edit that also has an outcome counts as unplaced, not as settled.
  const settled = changes.filter((edit) => edit.outcome && !isLost(edit)).length
  const pageless = changes.filter(({ outcome, file }) => !outcome && file === '').length
  const unplaced = changes.filter(isLost).length
  // Outcomes of accepted, none with an empty file, and none with a file give all 3, settled 1,
  // pageless 1, unplaced 0 and elsewhere 2.
  return { all: changes.length, settled, pageless, unplaced, elsewhere: settled + pageless + unplaced }
}

/** Whether the review has changes, and the author finds each on its page. */
export function isAllOnPages(review: OpenedReview): boolean {
  const { all, elsewhere } = changesOf(review)
  // A review without changes gives false, though nothing of it is elsewhere.
  return all > 0 && elsewhere === 0
}

function changesSay(review: OpenedReview, who: string, bold: boolean): string | undefined {
  const { all, settled, pageless, unplaced, elsewhere } = changesOf(review)
  if (all === 0) return undefined
  // Comes before the sentences on parts, which would otherwise say “2 of its changes are settled
  // already” of a review that has just those 2.
  if (settled === all)
    return 'All of its changes are settled already: you decided them before, or a later review has them.'
  // “Other” appears once some changes have been accounted for by the sentences before. The bold
  // wording goes without it.
  const where = bold
    ? forPlatform(
        'Changes that only add words go into your pages as you open them, the new words in bold (Settings > Editing); a change that takes words out waits on its page for ✓ or ✕. ⌘Z on a page takes them back out.',
      )
    : `Each ${elsewhere > 0 ? 'other ' : ''}change is on its page with ${who}’s name beside it, ✓ to accept, ✕ to reject; pages with changes are red in the sidebar, and Next Change on the review card takes you to each.`
  const ofThem = (count: number) => `${count.toLocaleString()} of its changes ${count === 1 ? 'is' : 'are'}`
  // The last sentence needs at least one change left on a page: with 3 changes and 2 elsewhere it
  // is said, with 1 lost of 1 it is not.
  const sentences = [
    settled > 0 && `${ofThem(settled)} settled already.`,
    pageless > 0 && `${ofThem(pageless)} for a page that is not in your book: the letter has the words.`,
    unplaced > 0 &&
      `${unplaced.toLocaleString()} of its changes could not be placed (the words have changed since, or stand there more than once): the letter has them.`,
    elsewhere < all && where,
  ]
  return sentences.filter(Boolean).join(' ')
}

/**
 * Takes its numbers from the summary and not from the edits, so settled or lost changes are still
 * counted here.
 */
function summarySays({ version, summary }: OpenedReview, who: string): string {
  const { pages, newPages } = summary
  const andPages =
    newPages > 0
      ? `, and ${countText(newPages, 'new page')}, now in your book where ${who} had ${newPages === 1 ? 'it' : 'them'}`
      : ''
  return `Review of version ${version} from ${who}: ${listText(countsSaid(summary))} on ${countText(pages, 'page')}${andPages}.`
}

function byHandSays({ byHand, tellsOfBook }: OpenedReview, pages: number, who: string): string {
  const count = byHand.length
  const why = tellsOfBook ? '' : ` (formatting alone, or a page ${who} removed)`
  // Follows the number of marked pages, not of things: three things on one page give “its page is
  // red too”, and no marked page gives nothing.
  const red = pages === 0 ? '' : pages === 1 ? ', and its page is red too' : ', and their pages are red too'
  return `${countText(count, 'more thing')} could not be shown on a page as a change${why}: the letter lists ${count === 1 ? 'it' : 'them'} under “To do by hand”${red}.`
}

function arrangementSays({ structure, structureTaken }: OpenedReview, who: string): string | undefined {
  // Tested before `structure`, so an arrangement that was taken over is not also reported as left
  // undone.
  if (structureTaken) {
    const what =
      structureTaken.length === 1 ? structureTaken[0] : `${structureTaken.length} changes; the letter lists them`
    return `The chapters are arranged as ${who} had them (${what}).`
  }
  if (structure)
    return `${who} also changed how the chapters are arranged; your book is as it was, and the letter lists what they did.`
}

/** For a review whose changes were all accepted as it came. */
export function directReviewSays({ editor, summary, edits }: OpenedReview, missed: number): string {
  // `missed` must count changes among these edits, as it is subtracted from them: with 5 changes
  // and 1 missed, the text says 4 places and adds that 1 could not be placed.
  const who = signerName(editor)
  const notes = summary.remarks > 0 ? `, and left ${countText(summary.remarks, 'note')}` : ''
  const notPlaced = missed > 0 ? ` ${missed} could not be placed: their words are no longer on the page.` : ''
  return `${who} changed ${countText(edits.filter(isChange).length - missed, 'place')} on ${countText(summary.pages, 'page')} of the Text${notes}. Saving a version or checking in sends it to the house, marked “with AI”.${notPlaced}`
}
