// Words that stand on a page which came with the review. There is nothing to decide there, only whether they leave their old one.

import { shownNames } from '../../shared/bookStyle/chapterNumbers'
import { changesFrom } from '../../shared/exchange/reviewCopy'
import { quote } from '../../shared/reviews/byHand'
import { linesOf } from '../../shared/reviews/text/lines'
import { hasMostOf, isLong } from '../../shared/reviews/text/phrases'
import { SENTENCE_GAP } from '../../shared/reviews/text/sentenceGaps'
import { suggestionEdits } from '../../shared/reviews/text/suggestionEdits'
import { groupBy } from '../../shared/values'
import { latest, type Root, sameBookOpen } from '../root/store'
import { isUndecided, type ProposedChange, standsOnNewPage, withStatus } from './change'
import { changesNow, reviewsOf } from './state'

/** The lines that it takes out, as the author has them by now. */
function linesGone({ edit }: ProposedChange): string[] {
  const { find, replace } = edit.rebased ?? edit
  return suggestionEdits(find, replace).flatMap(({ gone }) => linesOf(gone))
}

/** Those that its new page has got, in the editor's words. */
function linesMoved(change: ProposedChange): string[] {
  const lines = linesOf(change.edit.standsAs ?? '')
  return lines.length > 0 ? lines : linesGone(change)
}

/** Returns the pages that have most of some lines. */
async function pageSearch(root: Root) {
  await root.pageSession.flush()
  const pages = await root.bookSession.api.readAllChapters().catch(() => [])
  const searched = pages.map(({ file, text }) => ({ file, has: hasMostOf(text) }))
  return (...lines: readonly string[]) => searched.flatMap(({ file, has }) => (has(lines.join('\n')) ? file : []))
}

/** Before these are shown or made: what the author has deleted on its new page, or with that, stays on the old one. */
export async function keepDeleted(root: Root, changes: readonly ProposedChange[], quietly = false): Promise<void> {
  // What goes to several pages is on none of them as a whole.
  const due = changes.filter((change) => isUndecided(change) && standsOnNewPage(change))
  if (due.length === 0) return
  const pagesWith = await pageSearch(root)
  const placeOf = ({ edit, file }: ProposedChange) => `${file}\n${edit.standsOn}`
  const together = groupBy(due, placeOf)
  function isThere(change: ProposedChange): boolean {
    const lines = linesMoved(change)
    // A few words may stand anywhere, and are where the others went.
    const all = lines.some(isLong) ? lines : (together.get(placeOf(change))?.flatMap(linesMoved) ?? [])
    return pagesWith(...all).some((file) => file !== change.file)
  }
  const deleted = changesNow(root, due).filter((change) => isUndecided(change) && !isThere(change))
  if (deleted.length === 0 || !sameBookOpen(root)) return
  reviewsOf(latest(root)).setStatuses(withStatus(deleted, 'gone'))
  if (quietly) return
  const { yours } = changesFrom(root.project)
  root.showRefusal(`What ${yours} moved from here to another page stays here, because it is not on that page now.`)
}

/**
 * What stands twice by now: the author has left it on its old page, or has put a sentence of it on a third one before the rest
 * went. With `about`, the notice is over once that change is to be decided again.
 */
export async function doubledIn(
  root: Root,
  changes: readonly ProposedChange[],
): Promise<{ says: string; about: string } | undefined> {
  const ended = changesNow(root, changes).filter((change) => change.edit.standsOn !== undefined && !isUndecided(change))
  if (ended.length === 0) return undefined
  const pagesWith = await pageSearch(root)
  const doubled = ended.flatMap((change) => {
    const { find, rebased } = change.edit
    const isMade = change.status === 'accepted'
    const longIn = (text: string) => text.split(SENTENCE_GAP).filter(isLong)
    const takenOut = rebased ? longIn(find).filter((one) => !rebased.find.includes(one)) : []
    const isElsewhere = pagesWith(...linesMoved(change)).some((file) => file !== change.file)
    const left = isElsewhere ? linesGone(change) : []
    const line = isMade
      ? takenOut.find((words) => pagesWith(words).length > 1)
      : left.find((words) => pagesWith(words).includes(change.file ?? ''))
    return line ? { change, line, isMade } : []
  })
  const [first] = doubled
  if (!first) return undefined
  const { edit } = first.change
  const nameOf = shownNames(root.project)
  const pages = new Set(doubled.map(({ change }) => `“${nameOf(change)}”`))
  const there = nameOf({ name: edit.standsOn })
  const where = first.isMade ? 'on two other pages now' : `on “${there}” now, and was left there too`
  return {
    says: `Some of what ${changesFrom(root.project).yours} took from ${[...pages].join(', ')} stands ${where}, so some words stand twice, as ${quote(first.line, 60)} does.`,
    about: edit.id,
  }
}
