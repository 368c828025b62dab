// What is left to decide of a copy that comes again, after the author's decisions on one of its earlier returns. What the editor
// had changed by then is left out, and the rest is told in her words. So it is told as it was when he returned the copy next:
// where he has changed nothing since, the very edits come again that she has decided then.

import type { ProjectRecord } from '../../shared/book/project'
import { linesBrought, linesCut, linesOf, linesTaken } from '../../shared/reviews/lines'
import { partPageMoves } from '../../shared/reviews/pageMoves'
import { bareText, hasMostOf } from '../../shared/reviews/phrases'
import {
  type DraftEdit,
  isChange,
  isUndecided,
  type Review,
  type ReviewPage,
  type SuggestedEdit,
} from '../../shared/reviews/review'
import type { PageTexts } from '../../shared/reviews/tellingPassages'
import { compact, groupBy, uniqueBy } from '../../shared/values'
import { changesInWordsOf } from './changesInWordsOf'
import { type CopyPage, made, paragraphsOf } from './copyPages'
import { withoutRefused } from './refusedBefore'

/** What the author has decided on an earlier return, on the copy's pages as they are called now. */
export interface Decisions {
  edits: SuggestedEdit[]
  /** The pages that were new with that return. */
  came: CopyPage[]
  /** Those that were new with a later one, as the editor had them then. */
  comeLater: ReviewPage[]
}

/** An AI app may have something new to say of words that it has highlighted before. */
const keyOf = ({ page, find, replace, mark, reason }: SuggestedEdit) =>
  JSON.stringify([page, find, replace, mark && reason])

/** What comes again as it was `decided` stays so. It keeps the id by which it was counted. */
export function withDecisions(edits: SuggestedEdit[], decided: SuggestedEdit[]): SuggestedEdit[] {
  const known = new Map(decided.map((edit) => [keyOf(edit), edit]))
  return edits.map((edit) => {
    const { id, outcome } = known.get(keyOf(edit)) ?? edit
    return compact({ ...edit, id, outcome })
  })
}

/** The copy without what the author had written in it. */
export function withDecided(copy: CopyPage[], { edits, came }: Decisions): CopyPage[] {
  const editsOn = groupBy(edits, ({ page }) => page)
  return [...copy, ...came].map((page) => {
    const decided = (editsOn.get(page.name) ?? []).map((edit) => ({ ...edit, rebased: undefined }))
    const accepted = decided.filter(({ outcome }) => outcome === 'accepted')
    return { ...page, decided: made(page.decided, decided), accepted: made(page.accepted, accepted) }
  })
}

/** With the text of each page now. Of one that the editor has removed, only what stands elsewhere in his copy is cut. */
function withTexts(copy: CopyPage[], onNewPages: readonly string[]): CopyPage[] {
  const texts = new Map(copy.map((page) => [page, page.now()]))
  // A line break or a field is a space where the editor has put a paragraph elsewhere.
  const standing = new Set([...onNewPages, ...[...texts.values()].flatMap((lines) => lines ?? [])].map(bareText))
  const stays = (line: string) => !bareText(line) || !standing.has(bareText(line))
  return copy.map((page) => {
    const now = texts.get(page) ?? page.decided.filter(stays)
    return { ...page, now: () => now }
  })
}

/** Returns whether the editor has changed anything on a page since the author `decided` these. */
function changeSearch(edits: SuggestedEdit[], decided: SuggestedEdit[]) {
  const [known, comeAgain] = [new Set(decided.map(keyOf)), new Set(edits.map(keyOf))]
  const isNew = (edit: SuggestedEdit) => !known.has(keyOf(edit))
  const bringing = new Set(edits.filter((edit) => isNew(edit) && linesBrought(edit).length > 0).map(({ page }) => page))
  // What he had cut may stand elsewhere on the page now.
  const isAgain = (edit: SuggestedEdit) =>
    comeAgain.has(keyOf(edit)) && !(linesCut(edit).length > 0 && bringing.has(edit.page))
  const changed = new Set(decided.flatMap((edit) => (isAgain(edit) ? [] : edit.page)))
  return ({ name }: CopyPage) => changed.has(name)
}

/** Without what the author must put elsewhere by hand, of which these sentences and texts tell. */
function withoutByHand(edits: SuggestedEdit[], sentences: string[], texts: string[]): SuggestedEdit[] {
  // Sentences have it behind a colon.
  const isByHand = hasMostOf([...sentences.flatMap((sentence) => sentence.split(': “').slice(1)), ...texts].join('\n'))
  return edits.filter((edit) => {
    const [taken, brought] = [linesTaken(edit), linesBrought(edit)]
    // It would be lost if it were cut before, and seems to be back only because its way to its new place is no change.
    return brought.length === 0 ? !taken.some(isByHand) : taken.length > 0 || !brought.every(isByHand)
  })
}

/** A change of what the author has refused to move is on the page where she has that. */
function whereKept(copy: CopyPage[], { accepted }: CopyPage, edit: DraftEdit): SuggestedEdit {
  const lines = linesOf(edit.find)
  const isKept = ({ accepted, decided }: CopyPage) =>
    lines.every((line) => accepted.includes(line) && !decided.includes(line))
  const keeper = lines.every((line) => accepted.includes(line)) ? undefined : copy.find(isKept)
  return { ...edit, id: crypto.randomUUID(), page: keeper?.name ?? edit.page }
}

/**
 * What is left to decide of the review after the author's decisions on one return, in her words. If the editor has changed
 * nothing until the next, these are the edits that she was offered with that.
 */
export function sinceReturn<R extends Review & { copy: CopyPage[] }>(
  project: ProjectRecord,
  texts: PageTexts,
  review: R,
  decisions: Decisions,
): R {
  const newPages = [...(review.pages ?? []), ...decisions.comeLater]
  const onNewPages = newPages.flatMap(({ text }) => paragraphsOf(text, project))
  const asDecided = withTexts(withDecided(review.copy, decisions), onNewPages)
  const { copy, pages } = withoutRefused(project, texts, asDecided, newPages)

  const isChanged = changeSearch(review.edits, decisions.edits)
  const changed = copy.filter((page) => isChanged(page) || page.sent.length === 0 || !asDecided.includes(page))
  const onPages = copy.flatMap(({ accepted }) => accepted)
  const since = changed.map((page) => {
    const { name, decided, accepted } = page
    const changes = changesInWordsOf(name, accepted, decided, page.now() ?? [], onPages)
    return { ...changes, edits: changes.edits.map((edit) => whereKept(copy, page, edit)) }
  })
  const notPlaceable = uniqueBy([...review.notPlaceable, ...since.flatMap((changes) => changes.notPlaceable)], String)
  const inHerWords = withoutByHand(
    since.flatMap(({ edits }) => edits),
    notPlaceable,
    since.flatMap(({ byHand }) => byHand),
  )
  const isAsDecided = (edit: SuggestedEdit) => !isChange(edit) || !changed.some(({ name }) => name === edit.page)
  const edits = [
    ...withDecisions(review.edits.filter(isAsDecided), decisions.edits),
    ...partPageMoves(inHerWords, texts, pages),
  ]
  const left = groupBy(edits.filter(isUndecided), ({ page }) => page)
  return {
    ...review,
    copy: copy.map((page) => ({
      ...page,
      decided: page.accepted,
      now: () => made(page.accepted, left.get(page.name) ?? []),
    })),
    pages: review.pages && pages.slice(0, review.pages.length),
    notPlaceable,
    edits,
  }
}
