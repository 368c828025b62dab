// Whether the words that changes take to other pages stand there. On both pages they would be doubled, on neither lost.

import { pageNameOf } from '../../shared/book/names'
import { hasPage } from '../../shared/book/project'
import { changesFrom } from '../../shared/exchange/reviewCopy'
import type { SuggestedEdit } from '../../shared/reviews/review'
import { linesBrought, linesTaken } from '../../shared/reviews/text/lines'
import {
  hasPhrase,
  isLong,
  LEAST_LEFT,
  LEAST_STANDING,
  phraseSearch,
  phrasesIn,
  phrasesOf,
  sentencesWithPhrase,
  wordsIn,
} from '../../shared/reviews/text/phrases'
import { SENTENCE_GAP } from '../../shared/reviews/text/sentenceGaps'
import { cached, groupBy } from '../../shared/values'
import { asItWillStand } from '../editor/review/placing'
import { withdrawSuggestions } from '../editor/review/suggestions'
import { latest, type Root, sameBookOpen } from '../root/store'
import {
  type Changes,
  changesById,
  dueChanges,
  editsOf,
  isBrought,
  isLeaving,
  isOpen,
  isUndecided,
  type ProposedChange,
  withStatus,
} from './change'
import { changesNow, marksNotDue, reviewsOf, type TakenWords } from './state'

/**
 * What the author has accepted on its new page she may have deleted there since, or another review may take it off. Then
 * it stays on the old one, or it would be on neither. Call it when such cuts are shown on `file`, when the book loses a page
 * meanwhile, and before they are made on any page.
 */
export async function keepDeletedMoves(root: Root, { file = '', quietly = false } = {}): Promise<void> {
  const { changes } = reviewsOf(latest(root))
  const due = dueChanges({ changes }).filter((change) => isLeaving(change) && (!file || change.file === file))
  if (due.length === 0) return
  const { doc } = latest(root).editor.state
  const pages = await phrasesOnPages(root)
  // An undo may have taken them out meanwhile, and a redo may bring them back.
  if (!latest(root).editor.state.doc.eq(doc)) return keepDeletedMoves(root, { file, quietly })
  const { project } = latest(root)
  const stillDue = changesNow(root, due).filter(isUndecided)
  const dueOn = groupBy(dueChanges(reviewsOf(latest(root))), (change) => change.file)
  /** As they will be with the changes of other reviews than this one. */
  const pagesAfter = cached((review: string) =>
    [...pages].map(([file, has]) => {
      const others = dueOn.get(file)?.filter(({ record }) => record.conversationId !== review)
      return { file, has: others?.length ? onceMade(others, has) : has }
    }),
  )
  const isElsewhere = withLongLines(stillDue, (change) => {
    const others = pagesAfter(change.record.conversationId).flatMap(({ file, has }) =>
      file === change.file ? [] : has,
    )
    // What only comes in together with such a cut takes nothing that could be missing there.
    return (partStanding(changes, change, others) ?? 1) >= LEAST_LEFT || isCorrectedThere(changes, change)
  })
  const deleted = stillDue.filter((change) => {
    const files = changesById(changes, change.waitsFor).map(({ file = '' }) => file)
    // In the Trash there is nothing to read.
    const isRead = files.every((file) => pages.has(file) || (project && !hasPage(project, file)))
    return isRead && !isElsewhere(change)
  })
  if (deleted.length === 0 || !sameBookOpen(root)) return
  reviewsOf(latest(root)).setStatuses(withStatus(deleted, 'gone'))
  withdrawSuggestions(root.editor, marksNotDue(latest(root)))
  if (!quietly)
    root.showRefusal(
      `What ${changesFrom(root.project).yours} moved from here to another page stays here, because it is not on that page now, or is marked to go.`,
    )
}

/** What these `changes` have left on no page or on two. That some words stand nowhere is the greater news. */
export async function findMisplaced(root: Root, changes: readonly ProposedChange[]): Promise<TakenWords | undefined> {
  const all = reviewsOf(latest(root)).changes
  const ended = changesNow(root, changes).filter((change) => !isOpen(change) && isLeaving(change))
  const left = ended.filter(({ status }) => status !== 'accepted')
  const takenOut = ended.flatMap(({ status, edit }) => (status === 'accepted' ? sentencesTakenOut(edit) : []))
  if (left.length + takenOut.length === 0) return
  // What is still to be taken from a page does not stand twice for long, and what is rejected is told of then.
  const leaving = groupBy(dueChanges(reviewsOf(latest(root))).filter(isLeaving), ({ file }) => file)
  const pages = [...(await phrasesOnPages(root))].map(([file, has]): [string, HasPhrase] => {
    const going = leaving.get(file)
    return [file, going ? onceMade(going, has) : has]
  })
  return (
    onNoPage(all, left, pages) ??
    onBothPages(all, left, pages) ??
    partOnBothPages(all, left, pages) ??
    onTwoOthers(takenOut, pages)
  )
}

type Pages = readonly [file: string, has: HasPhrase][]

/** The page of a change, or all others. */
const searched = (pages: Pages, { file }: ProposedChange, isOwn: boolean) =>
  pages.flatMap(([other, has]) => ((other === file) === isOwn ? has : []))

/** The first of those that were not made though another page has their words now too, and the `pages` of all. */
function onBothPages(changes: Changes, left: readonly ProposedChange[], pages: Pages) {
  const stands = (change: ProposedChange, isOwn: boolean) =>
    (partStanding(changes, change, searched(pages, change, isOwn)) ?? 0) >= LEAST_LEFT
  const brought = left.filter((change) => isBrought(changes, change))
  const isElsewhere = withLongLines(brought, (change) => stands(change, false))
  const doubled = editsOf(brought.filter((change) => stands(change, true) && isElsewhere(change)))
  return doubled[0] && { ...doubled[0], pages: [...new Set(doubled.map(({ page }) => page))] }
}

/** Some of a change's sentences may be on a new page, and the others have waited for a change that was not made. */
function partOnBothPages(changes: Changes, left: readonly ProposedChange[], pages: Pages): TakenWords | undefined {
  for (const change of left) {
    const [own, others] = [searched(pages, change, true), searched(pages, change, false)]
    const comes = changesById(changes, change.waitsFor).map(({ edit }) => edit.replace)
    const apart = () => (comes.length > 0 ? sentenceApart(change, comes.join('\n'), own, others) : undefined)
    const find = sentencesOnBoth(change, own, others) ?? apart()
    if (!find) continue
    const [there, second] = pages.filter(([file, has]) => file !== change.file && hasMost(has, find))
    const standsOn = there && !second ? pageNameOf(there[0]) : undefined
    const { id, page } = change.edit
    return { id, page, find, replace: '', standsOn }
  }
}

/** A sentence that the author has put on a third page before its paragraph went. */
function onTwoOthers(takenOut: ReturnType<typeof sentencesTakenOut>, pages: Pages): TakenWords | undefined {
  const onOthers = takenOut.find(({ find, left }) => {
    const having = pages.flatMap(([, has]) => (hasAll(has, find) ? has : []))
    const phrases = phrasesOf(left)
    // Where its paragraph has not come with it, it stood there before, as a refrain does.
    return having.length > 1 && having.some((has) => phrases.filter(has).length >= phrases.length * LEAST_LEFT)
  })
  return onOthers && { page: onOthers.page, find: onOthers.find, replace: '', isOnOthers: true }
}

/** Whether the passage is there, if corrected. */
function hasMost(has: HasPhrase, passage: string): boolean {
  const phrases = phrasesOf(passage)
  return phrases.filter(has).length >= phrases.length * LEAST_STANDING
}

/** The first sentence that an accepted change has taken out for one of those that have `ended` to bring. */
function onNoPage(changes: Changes, ended: readonly ProposedChange[], pages: Pages): TakenWords | undefined {
  const gone = new Map(ended.flatMap(({ status, edit }) => (status === 'gone' ? [[edit.id, edit] as const] : [])))
  for (const { status, edit } of gone.size > 0 ? changes.values() : []) {
    const bringers = status === 'accepted' ? (edit.movesTo ?? []).flatMap((id) => gone.get(id) ?? []) : []
    const comes = bringers.map(({ replace }) => phraseSearch(replace))
    const find = linesTaken(edit)
      .flatMap(sentencesWithPhrase)
      .find((one) => comes.some((has) => hasMost(has, one)) && !pages.some(([, has]) => hasMost(has, one)))
    if (find) return { page: edit.page, find, replace: '', isOnNone: true }
  }
}

/** Those that the author has taken out of a paragraph before it went, with what was `left` of that. */
function sentencesTakenOut({ page, rebased, ...edit }: SuggestedEdit) {
  const left = rebased?.find
  if (left === undefined) return []
  const sentences = linesTaken(edit).flatMap((line) => line.split(SENTENCE_GAP))
  return sentences.flatMap((find) => (isLong(find) && !left.includes(find) ? { page, find, left } : []))
}

const sentencesTaken = ({ edit }: ProposedChange) =>
  linesTaken(edit)
    .flatMap(sentencesWithPhrase)
    .filter((sentence) => !edit.replace.includes(sentence))

/** Whether the `other` takes all that a change was to take to another page, and would not have corrected there. */
export function takesAllOf(other: ProposedChange, change: ProposedChange, changes: Changes): boolean {
  const { find, replace } = other.edit.rebased ?? other.edit
  const comes = editsOf(changesById(changes, change.waitsFor))
  const sentences = sentencesTaken(change)
  const isTaken = (sentence: string) =>
    find.includes(sentence) && !replace.includes(sentence) && comes.some(({ replace }) => replace.includes(sentence))
  return other.file === change.file && sentences.length > 0 && sentences.every(isTaken)
}

const hasAll = (has: HasPhrase, passage: string) => phrasesOf(passage).every(has)

/** Whole sentences that a change takes out, and that its own page and another have. A few words may be on any. */
function sentencesOnBoth(change: ProposedChange, own: readonly HasPhrase[], others: readonly HasPhrase[]) {
  const standing = own.flatMap((has) => sentencesTaken(change).filter((one) => hasAll(has, one)))
  return others.map((has) => standing.filter((one) => hasAll(has, one)).join(' ')).find(isLong)
}

/** One of which these pages have what does not come with the rest. That is no refrain, be it ever so short. */
function sentenceApart(change: ProposedChange, comes: string, ...pages: (readonly HasPhrase[])[]) {
  const isComing = phraseSearch(comes)
  return sentencesTaken(change).find((sentence) => {
    const words = wordsIn(sentence)
    const coming = words
      .slice(2)
      .flatMap((_, at) => (isComing(words.slice(at, at + 3).join(' ')) ? [at, at + 1, at + 2] : []))
    const part = words.filter((_, at) => !coming.includes(at)).join(' ')
    return hasPhrase(part) && pages.every((having) => having.some((has) => hasAll(has, part)))
  })
}

/** Those whose page is gone, but not the words that they take from it: the author has put them on others. */
export async function standingElsewhere(root: Root, lost: ProposedChange[]): Promise<ProposedChange[]> {
  const pages = lost.length > 0 ? [...(await phrasesOnPages(root)).values()] : []
  const { changes } = reviewsOf(latest(root))
  return lost.filter((change) => (partStanding(changes, change, pages) ?? 0) >= LEAST_LEFT)
}

export const takesLong = ({ edit }: ProposedChange) => linesTaken(edit).some(isLong)

/**
 * A few words may be on any page, or be reworded whole, so a short line is where one of the long ones is that went along. What
 * she has deleted there, she does not want here.
 */
function withLongLines(changes: readonly ProposedChange[], isThere: (change: ProposedChange) => boolean) {
  const stands = cached(isThere)
  const placeOf = ({ edit, record }: ProposedChange) => `${record.conversationId} ${edit.standsOn ?? edit.movesTo}`
  const long = groupBy(changes.filter(takesLong), placeOf)
  return (change: ProposedChange) => ((!takesLong(change) && long.get(placeOf(change))) || [change]).some(stands)
}

/**
 * Whether another editor corrects what a change takes away where it stands now. Of a short line, little may be left. What he
 * has cut on its old page he does not want there either.
 */
function isCorrectedThere(changes: Changes, { edit, file }: ProposedChange): boolean {
  return [...changes.values()].some(
    (other) =>
      other.file !== file &&
      (isOpen(other) || other.status === 'accepted') &&
      (linesBrought(other.edit).length > 0 || other.edit.page === edit.page) &&
      edit.find.includes(other.edit.find),
  )
}

type HasPhrase = ReturnType<typeof phraseSearch>

/** By file. */
export async function phrasesOnPages(root: Root): Promise<Map<string, HasPhrase>> {
  await root.pageSession.flush()
  const pages = await root.bookSession.api.readAllChapters().catch(() => [])
  return new Map(pages.map(({ file, text }) => [file, phraseSearch(text)]))
}

/** For a page, whether it will have a phrase once the changes are made. */
function onceMade(changes: readonly ProposedChange[], has: HasPhrase): HasPhrase {
  const edits = changes.map(({ edit }) => asItWillStand(edit))
  const taken = phraseSearch(edits.map(({ find }) => find).join('\n'))
  const left = phraseSearch(edits.map(({ replace }) => replace).join('\n'))
  return (phrase) => left(phrase) || (has(phrase) && !taken(phrase))
}

/** How much of what a change takes to other pages stands on one of these. Undefined if it takes nothing there. */
function partStanding(changes: Changes, { edit, waitsFor }: ProposedChange, pages: readonly HasPhrase[]) {
  const { find, replace } = edit.rebased ?? edit
  const left = phrasesIn(wordsIn(replace))
  // What the editor has corrected on the way never stood there. What the author has corrected came in her words.
  const came = changesById(changes, waitsFor).map(({ edit }) => edit.replace)
  const brought = [...came, replace ? '' : (edit.rebased?.find ?? '')].map(phraseSearch)
  const isTaken = (phrase: string) =>
    !left.has(phrase) && (edit.standsOn !== undefined || brought.some((has) => has(phrase)))
  const lines = linesTaken({ find, replace })
  // A sentence may have gone alone. Of short ones that were corrected, only what goes over their ends may be left.
  const shares = [lines.flatMap((line) => line.split(SENTENCE_GAP)), lines].flatMap((passages) => {
    const taken = passages.flatMap(phrasesOf).filter(isTaken)
    // All pages together have many a common phrase of a paragraph that is on none.
    return taken.length > 0 ? Math.max(0, ...pages.map((has) => taken.filter(has).length)) / taken.length : []
  })
  const corrected = phrasesOf(edit.standsAs ?? '')
  if (corrected.length > 0) shares.push(...pages.map((has) => corrected.filter(has).length / corrected.length))
  return shares.length > 0 ? Math.max(...shares) : undefined
}
