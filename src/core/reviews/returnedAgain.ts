// A review that comes again: opened once more, or returned by an editor who went on in the same copy. That is compared with
// the version that was sent each time, and so brings every change anew. Where the author has decided, only the difference
// between his text as it was then and his text now is left to decide.

import type { ProjectRecord } from '../../shared/book/project'
import { editsOf } from '../../shared/reviews/conversation'
import { wordsIn } from '../../shared/reviews/moves'
import { blocksOf, pageEditsFromCopy } from '../../shared/reviews/pageEdits'
import { partPageMoves } from '../../shared/reviews/pageMoves'
import { placeEdits } from '../../shared/reviews/placeEdits'
import { type DraftEdit, isChange, type Review, type SuggestedEdit } from '../../shared/reviews/review'
import { linesBrought, linesOf, linesTaken } from '../../shared/reviews/suggestionEdits'
import { cached, compact, groupsOf, uniqueBy } from '../../shared/values'
import {
  type ArrivedReview,
  isOfReview,
  keyOfReview,
  listEditorReviews,
  type ReviewConversation,
} from './conversations'
import { addedPages, type CopyPage, made, paragraphsOf, sentPages } from './copyPages'
import { openedAgain } from './openedAgain'
import { samePageName } from './reviewedFiles'
import { hasMostOf } from './reviewPages'

const keyOf = ({ page, find, replace }: SuggestedEdit) => JSON.stringify([page, find, replace])

/** The words of a change that is gone may be back. A highlight goes only by her hand. */
const isSettled = ({ outcome, mark }: SuggestedEdit) => !!outcome && (outcome !== 'gone' || !!mark)

const pagesThatCame = (returns: ReviewConversation[]) =>
  returns.flatMap(({ messages }) => messages.flatMap(({ pages = [] }) => pages))

/** What comes again as it was `decided` stays so. It keeps the id by which it was counted. */
function withDecisions(edits: SuggestedEdit[], decided: SuggestedEdit[]): SuggestedEdit[] {
  const known = new Map(decided.map((edit) => [keyOf(edit), edit]))
  return edits.map((edit) => {
    const { id, outcome } = known.get(keyOf(edit)) ?? edit
    return compact({ ...edit, id, outcome })
  })
}

/** Whether he went on in the copy of these returns. Where he has begun anew in another, he has taken nothing back. */
function goesOn(returns: ReviewConversation[], { edits, pages = [] }: Review): boolean {
  const wordsOf = (edit: SuggestedEdit) => linesOf(edit.find)
  const changed = new Set(returns.flatMap(editsOf).flatMap(wordsOf))
  return (
    edits.flatMap(wordsOf).some((line) => changed.has(line)) ||
    pagesThatCame(returns).some(({ name, text }) =>
      pages.some((page) => samePageName(page.name, name) || hasMostOf(page.text)(text)),
    )
  )
}

/** For her text, edits of his. What it has already he has taken back after she rejected it. */
function forHerText(hers: string[], edits: DraftEdit[]): SuggestedEdit[] {
  const placements = placeEdits(blocksOf(hers), edits)
  return edits.flatMap((edit, index) => {
    const placement = placements[index]
    if (placement?.status === 'accepted') return []
    const inHerWords = placement?.status === 'placed' && { find: placement.at.original, replace: placement.replace }
    return { ...edit, ...inHerWords, id: crypto.randomUUID() }
  })
}

const asPage = (paragraphs: string[]) => paragraphs.map((text) => ({ text }))

const removedSaid = ({ name }: CopyPage) =>
  `Your editor removed the page “${name}”, which came with an earlier review. Take it off from its … menu if you do not want it.`

/** The changes of the copy's pages that the author has decided in `earlier` returns, and the pages with them. */
function decidedPages(pages: CopyPage[], earlier: ReviewConversation[]) {
  const pageNamed = cached((name: string) => pages.find((page) => samePageName(page.name, name)))
  const pageOf = ({ page, file }: SuggestedEdit) =>
    pageNamed(page) ?? pages.find((other) => file && other.file === file)
  const named = (edit: SuggestedEdit) => ({ ...edit, page: pageOf(edit)?.name ?? edit.page })
  const decidedIn = (returned: ReviewConversation) =>
    editsOf(returned).flatMap((edit) => (isSettled(edit) ? { ...named(edit), returned } : []))
  const decided = uniqueBy(earlier.flatMap(decidedIn), keyOf)
  // Each return's edits were made on a text that has the earlier ones.
  const textWith = (edits: typeof decided) => (page: CopyPage) => {
    const ofPage = edits.filter((edit) => edit.page === page.name)
    return groupsOf(ofPage, ({ returned }) => returned).reduce(made, page.before)
  }
  const textAccepted = cached(textWith(decided.filter(({ outcome }) => outcome === 'accepted')))
  return { pages, named, decided, textThen: textWith(decided), textAccepted }
}

/** The review with what is left to decide after earlier returns, which have brought the `added` pages. */
function sinceDecided(
  project: ProjectRecord,
  review: ArrivedReview,
  added: CopyPage[],
  { pages, named, decided, textThen, textAccepted }: ReturnType<typeof decidedPages>,
): ArrivedReview {
  const edits = review.edits.map(named)
  const comeAgain = new Set(edits.map(keyOf))
  const notAsDecided = new Set(decided.flatMap((edit) => (comeAgain.has(keyOf(edit)) ? [] : edit.page)))
  const changed = pages.filter((page) => notAsDecided.has(page.name) || added.includes(page))
  const isAsDecided = (edit: SuggestedEdit) => !isChange(edit) || !changed.some(({ name }) => name === edit.page)

  const newLines = (review.pages ?? []).flatMap(({ text }) => paragraphsOf(text, project))
  // A line break or a field is a space where he has put a paragraph elsewhere.
  const wordsOf = (line: string) => wordsIn(line).join(' ')
  const standing = new Set([...newLines, ...pages.flatMap(({ now = [] }) => now)].map(wordsOf))
  const since = changed.map((page) => {
    const his = textThen(page)
    // Of a page that he has removed, only what he has on others is cut.
    const now = page.now ?? his.filter((line) => !wordsOf(line) || !standing.has(wordsOf(line)))
    const changes = pageEditsFromCopy(page.name, asPage(his), asPage(now))
    return { ...changes, edits: forHerText(textAccepted(page), changes.edits) }
  })

  const notPlaceable = uniqueBy([...review.notPlaceable, ...since.flatMap((changes) => changes.notPlaceable)], String)
  // What she must put elsewhere by hand would be lost if it were cut before. Sentences have it behind a colon.
  const quoted = notPlaceable.flatMap((sentence) => sentence.split(': “').slice(1))
  const isByHand = hasMostOf([...quoted, ...since.flatMap(({ byHand }) => byHand)].join('\n'))
  // And so would be what he has moved, if she has refused it at its new place.
  const comes = new Set([...newLines, ...since.flatMap((changes) => changes.edits.flatMap(linesBrought))])
  const refused = new Set(decided.flatMap((edit) => (edit.outcome === 'rejected' ? linesBrought(edit) : [])))
  const isRefused = (line: string) => refused.has(line) && standing.has(wordsOf(line)) && !comes.has(line)
  const losesWords = (edit: SuggestedEdit) =>
    linesBrought(edit).length === 0 && linesTaken(edit).some((line) => isByHand(line) || isRefused(line))
  // It seems to be back only because its way to its new place is no change.
  const isLeftByHand = (edit: SuggestedEdit) => {
    const [taken, brought] = [linesTaken(edit), linesBrought(edit)]
    return taken.length === 0 && brought.length > 0 && brought.every(isByHand)
  }
  return {
    ...review,
    notPlaceable: [...notPlaceable, ...added.flatMap((page) => (page.now ? [] : removedSaid(page)))],
    edits: [
      ...withDecisions(edits.filter(isAsDecided), decided),
      ...partPageMoves(since.flatMap(({ edits }) => edits).filter((edit) => !losesWords(edit) && !isLeftByHand(edit))),
    ],
  }
}

/** The review with the author's decisions on it. Of what the editor has changed once more, only that is left to decide. */
export async function sinceEarlierReturns(
  project: ProjectRecord,
  arrived: Review,
  fromWord = false,
): Promise<ArrivedReview> {
  const reviews = await listEditorReviews(project.folder).catch(() => [])
  const { handoffId, editor, bookVersion, returnedAt } = arrived
  const ofEditor = reviews.filter(({ fromEditor: { name, version } }) => name === editor && version === bookVersion)
  // Nobody can tell which of two editors without a name a copy is from.
  const sent = handoffId && editor ? ofEditor.filter(({ fromEditor }) => fromEditor.sent).reverse() : []
  const returns = goesOn(sent, arrived) ? sent : []
  const earlier = returns.filter(({ fromEditor }) => fromEditor.returnedAt < returnedAt)
  const earlierPages = pagesThatCame(earlier)
  const { added, review: received } = addedPages(project, arrived, earlierPages)
  const review = {
    ...received,
    edits: partPageMoves(arrived.edits),
    key: keyOfReview(arrived),
    earlierPages,
    earlierReturns: earlier.map(({ id }) => id),
  }
  const last = reviews.find((opened) => isOfReview(opened, review))
  // Its pages may have other names now.
  const nameNow = ({ page, file }: SuggestedEdit) => added.find((other) => other.file === file)?.name ?? page
  if (last) review.edits = (await openedAgain(project, last, reviews)).map((edit) => ({ ...edit, page: nameNow(edit) }))
  // A later return has all that he still wants.
  if (returns.some(({ fromEditor }) => fromEditor.returnedAt > returnedAt))
    return {
      ...review,
      edits: review.edits.map((edit) => (isChange(edit) && !edit.outcome ? { ...edit, outcome: 'gone' } : edit)),
    }
  // A Word file has all its tracked changes whenever it is opened.
  if (fromWord && !last)
    return { ...review, edits: withDecisions(review.edits, ofEditor.flatMap(editsOf).filter(isSettled)) }
  if (earlier.length === 0) return review
  const copy = decidedPages([...(await sentPages(project, received)), ...added], earlier)
  const accepted = copy.pages.map((page) => ({ ...page, paragraphs: copy.textAccepted(page) }))
  return { ...(last ? review : sinceDecided(project, review, added, copy)), accepted }
}
