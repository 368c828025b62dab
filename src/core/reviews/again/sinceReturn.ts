// What is left to decide of a copy that comes again, after the author's decisions on one of its earlier returns. What the editor
// had changed by then is left out, and the rest is told in her words. So it is told as it was when he returned the copy next:
// where he has changed nothing since, the very edits come again that she has decided then.

import type { ProjectRecord } from '../../../shared/book/project'
import { tellsOfNewObject } from '../../../shared/reviews/byHand'
import { pageEditsFromCopy } from '../../../shared/reviews/fromCopy/pageEdits'
import { partPageMoves } from '../../../shared/reviews/moves/pageMoves'
import type { PageTexts } from '../../../shared/reviews/moves/tellingPassages'
import { isChange, isUndecided, type Review, type ReviewPage, type SuggestedEdit } from '../../../shared/reviews/review'
import { linesBrought, linesCut, linesTaken, PARAGRAPH_BREAK } from '../../../shared/reviews/text/lines'
import { bareText, hasMostOf, isLong } from '../../../shared/reviews/text/phrases'
import { compact, groupBy, uniqueBy } from '../../../shared/values'
import { type CopyPage, made } from '../copyPages'
import { paragraphReader } from '../newPages/wordsOfBoth'
import { pagesWithChanges } from './pagesWithChanges'
import { rewritten } from './rewrittenPage'
import { withChanges } from './withChanges'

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
  function leftOf(page: CopyPage): string[] {
    // A “Yes.” that another page had before tells of no move. But on a page of his own, he may have put back what it took.
    const before = new Set(copy.flatMap((other) => (other === page ? [] : other.decided.map(bareText))))
    const isMoved = (line: string) => !stays(line) && (!before.has(bareText(line)) || (page.isNew && isLong(line)))
    const { decided, sent, takenElsewhere } = page
    // He may have corrected there what he has taken.
    const left = takenElsewhere?.length ? withChanges(decided, sent, made(sent, takenElsewhere)) : decided
    const isDropped = takenElsewhere?.length === 0
    return isDropped || !decided.some(isMoved) ? left : left.filter(stays)
  }
  return copy.map((page) => {
    const now = texts.get(page) ?? leftOf(page)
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

const asPage = (lines: readonly string[]) => lines.map((text) => ({ text }))
/** Each with the words that it touches. */
const objectsIn = (line: string) => line.match(/\S*\ufffc\S*/g) ?? []
const areSame = (...sides: [readonly string[], readonly string[]]) =>
  sides[0].length === sides[1].length && sides[0].every((line, index) => line === sides[1][index])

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
  const read = paragraphReader(project)
  const newPages = [...(review.pages ?? []), ...decisions.comeLater]
  const linesOn = new Map(newPages.map((page) => [page, read(page.text).flatMap(({ words }) => words || [])]))
  const copy = withTexts(withDecided(review.copy, decisions), [...linesOn.values()].flat())
  const asNow = new Map<CopyPage | ReviewPage, string[]>(linesOn)
  for (const page of copy) asNow.set(page, page.now() ?? [])
  const inHerWords = pagesWithChanges(
    new Map(copy.map((page) => [page, page.accepted])),
    new Map(copy.map((page) => [page, page.decided])),
    asNow,
  )
  const pages = newPages.map((page) => {
    const [was, now] = [linesOn.get(page) ?? [], inHerWords.get(page) ?? []]
    // A title with no empty line behind it is one with the text below.
    if (areSame(was, now) || was.some((line) => line.includes('\n'))) return page
    const between = project.format === 'classic' ? '\n' : PARAGRAPH_BREAK
    const text = rewritten(read(page.text), now, [...texts.values()].flatMap(read), read, between)
    return { ...page, text, returned: page.returned ?? page.text }
  })

  const open = groupBy(withDecisions(review.edits, decisions.edits).filter(isUndecided), ({ page }) => page)
  const isChanged = changeSearch(review.edits, decisions.edits)
  const changed = copy.filter((page) => {
    const lines = inHerWords.get(page) ?? []
    if (isChanged(page) || page.isNew) return true
    return !areSame(lines, made(page.accepted, open.get(page.name) ?? []))
  })
  const objects = new Set(copy.flatMap(({ accepted }) => accepted.flatMap(objectsIn)))
  const since = changed.map((page) => {
    const lines = inHerWords.get(page) ?? []
    const changes = pageEditsFromCopy(page.name, asPage(page.accepted), asPage(lines))
    // What stands among words that move comes along.
    const hasNew = !lines.flatMap(objectsIn).every((words) => objects.has(words))
    return {
      ...changes,
      notPlaceable: changes.notPlaceable.filter((sentence) => hasNew || !tellsOfNewObject(sentence)),
      edits: changes.edits.map((edit): SuggestedEdit => ({ ...edit, id: crypto.randomUUID() })),
    }
  })
  const notPlaceable = uniqueBy([...review.notPlaceable, ...since.flatMap((changes) => changes.notPlaceable)], String)
  const edited = withoutByHand(
    since.flatMap(({ edits }) => edits),
    notPlaceable,
    since.flatMap(({ byHand }) => byHand),
  )
  const isAsDecided = (edit: SuggestedEdit) => !isChange(edit) || !changed.some(({ name }) => name === edit.page)
  const edits = [
    ...withDecisions(review.edits.filter(isAsDecided), decisions.edits),
    ...partPageMoves(edited, texts, pages),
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
