// A review that comes again: opened once more, or returned by an editor who went on in the same copy. That is compared with
// the version that was sent each time, and so brings every change anew. Where the author has decided, only the difference
// between the editor's text as it was then and as it is now is left to decide.

import type { ProjectRecord } from '../../shared/book/project'
import { editsOf } from '../../shared/reviews/conversation'
import { isMostLeft } from '../../shared/reviews/heirs'
import { tellsLetter } from '../../shared/reviews/letter'
import { linesBrought, linesCut, linesOf, linesTaken } from '../../shared/reviews/lines'
import { blocksOf } from '../../shared/reviews/locate'
import { partPageMoves } from '../../shared/reviews/pageMoves'
import { bareText, hasMostOf } from '../../shared/reviews/phrases'
import { placeEdits } from '../../shared/reviews/placeEdits'
import { type DraftEdit, isChange, isUndecided, type Review, type SuggestedEdit } from '../../shared/reviews/review'
import type { PageTexts } from '../../shared/reviews/tellingPassages'
import { cached, compact, groupBy, groupsOf, uniqueBy } from '../../shared/values'
import { changesInWordsOf, withChanges } from './changesInWordsOf'
import { isOfReview, keyOfReview, listEditorReviews, type ReviewConversation } from './conversations'
import { addedPages, type CopyPage, made, paragraphsOf, sentPages } from './copyPages'
import { openedAgain } from './openedAgain'
import { withoutRefused } from './refusedBefore'
import { chapterTexts, samePageName } from './reviewedFiles'

export interface ArrivedReview extends Review {
  /** Tells it from others of the same moment, whatever is left of it to decide. */
  key: string
  openedBefore: boolean
  /** The conversations of the returns of the same copy that were opened before. */
  earlierReturns: string[]
  /** Without the pages that are new with this review. */
  copy: CopyPage[]
}

/** An AI app may have something new to say of words that it has highlighted before. */
const keyOf = ({ page, find, replace, mark, reason }: SuggestedEdit) =>
  JSON.stringify([page, find, replace, mark && reason])

/** The words of a change that is gone may be back, unless it went with the refused end of its move. */
function settledEdits(review: ReviewConversation): SuggestedEdit[] {
  const edits = editsOf(review)
  const refused = new Set(edits.flatMap(({ id, outcome }) => (outcome === 'rejected' ? id : [])))
  // Only the author takes a highlight off.
  return edits.filter(
    ({ outcome, mark, movesTo }) => outcome && (outcome !== 'gone' || mark || movesTo?.some((id) => refused.has(id))),
  )
}

const pagesThatCame = (returns: ReviewConversation[]) =>
  returns.flatMap(({ messages }) => messages.flatMap(({ pages = [] }) => pages))

const renamesOf = (review?: ReviewConversation) => review?.messages.flatMap(({ renamed = [] }) => renamed) ?? []

/** A review tells only what differs from the copy as sent. A page that has its first name back is renamed too. */
function withNamesBack(review: Review, before?: ReviewConversation): Review {
  const renamed = [...(review.renamed ?? [])]
  for (const { file, from, to } of renamesOf(before))
    if (!renamed.some((rename) => rename.file === file)) renamed.push({ file, from: to, to: from })
  return { ...review, renamed }
}

/** What comes again as it was `decided` stays so. It keeps the id by which it was counted. */
function withDecisions(edits: SuggestedEdit[], decided: SuggestedEdit[]): SuggestedEdit[] {
  const known = new Map(decided.map((edit) => [keyOf(edit), edit]))
  return edits.map((edit) => {
    const { id, outcome } = known.get(keyOf(edit)) ?? edit
    return compact({ ...edit, id, outcome })
  })
}

/** Whether the editor went on in the copy of these returns. Who has begun anew in another has taken nothing back. */
function goesOn(returns: ReviewConversation[], { edits, pages = [] }: Review): boolean {
  const [earlier, wordsOf] = [returns.flatMap(editsOf), (edit: SuggestedEdit) => linesOf(edit.find)]
  const changed = new Set(earlier.flatMap(wordsOf))
  return (
    edits.flatMap(wordsOf).some((line) => changed.has(line)) ||
    // What the editor added may come beside another line now, or on a new page.
    earlier
      .flatMap(linesBrought)
      .some(hasMostOf([...edits.map(({ replace }) => replace), ...pages.map(({ text }) => text)].join('\n'))) ||
    pagesThatCame(returns).some(({ name, text }) =>
      pages.some((page) => samePageName(page.name, name) || hasMostOf(page.text)(text)),
    )
  )
}

/** The editor's changes as edits of the author's text. One that it has already was rejected, and then taken back. */
function forAuthorsText({ accepted }: CopyPage, edits: DraftEdit[], copy: CopyPage[]): SuggestedEdit[] {
  const placements = placeEdits(blocksOf(accepted), edits)
  return edits.flatMap((edit, index) => {
    const [placement, id] = [placements[index], crypto.randomUUID()]
    if (placement?.status === 'accepted') return []
    if (placement?.status === 'placed' && !placement.inPart)
      return { ...edit, id, find: placement.at.original, replace: placement.replace }
    // What the author has refused to move is still on its first page.
    const lines = linesOf(edit.find)
    const isKept = ({ accepted, decided }: CopyPage) =>
      lines.every((line) => accepted.includes(line) && !decided.includes(line))
    return { ...edit, id, page: copy.find(isKept)?.name ?? edit.page }
  })
}

const removedSaid = ({ name }: CopyPage) =>
  `Your editor removed the page “${name}”, which came with an earlier review. Take it off from its … menu if you do not want it.`

type Decided = SuggestedEdit & { returned: ReviewConversation }

/**
 * The changes that the author has decided in these returns, on the copy's pages as they are called now. The copy has none of
 * the words that she had written there.
 */
function decidedIn(returns: ReviewConversation[], pages: CopyPage[]): Decided[] {
  const decided = returns.flatMap((returned) =>
    onPagesNow(settledEdits(returned), returned, pages).map((edit) => ({ ...edit, returned, rebased: undefined })),
  )
  return uniqueBy(decided, keyOf)
}

/** Two pages may have exchanged their names since. */
function onPagesNow(edits: SuggestedEdit[], returned: ReviewConversation, pages: CopyPage[]): SuggestedEdit[] {
  const renames = renamesOf(returned)
  return edits.map((edit) => {
    const name = renames.find(({ to }) => samePageName(to, edit.page))?.from ?? edit.page
    const page =
      pages.find(({ sentAs }) => samePageName(sentAs, name)) ??
      pages.find(({ file }) => file !== '' && file === edit.file)
    return { ...edit, page: page?.name ?? edit.page }
  })
}

/** The editor's page with the edits of one return, which may quote the author's words where she had rejected his. */
function withEdits({ decided, accepted }: CopyPage, edits: Decided[]): string[] {
  const isHers = edits.every(({ find }) => linesOf(find).every((line) => accepted.includes(line)))
  if (!isHers) return made(decided, edits)
  return withChanges(decided, accepted, made(accepted, edits), true)
}

/** The pages with the edits of one return, which were made on texts that have the earlier ones. */
function withDecided(pages: CopyPage[], edits: Decided[]): CopyPage[] {
  // What the author has refused to move is on another page here than in the editor's copy.
  const pageInCopy = ({ page, find }: Decided) => {
    const lines = linesOf(find)
    const holders = pages.filter(({ decided }) => lines.every((line) => decided.includes(line)))
    return holders.some(({ name }) => name === page) ? page : (holders[0]?.name ?? page)
  }
  const inCopy = groupBy(edits, pageInCopy)
  const accepted = groupBy(
    edits.filter(({ outcome }) => outcome === 'accepted'),
    ({ page }) => page,
  )
  return pages.map((page) => ({
    ...page,
    decided: withEdits(page, inCopy.get(page.name) ?? []),
    accepted: made(page.accepted, accepted.get(page.name) ?? []),
  }))
}

const without = (lines: readonly string[], others: readonly string[]) => {
  const known = new Set(others)
  return lines.filter((line) => !known.has(line))
}

/**
 * What the author has refused to move, and the editor has taken off its new page since, counts as if it had never left the old one:
 * he may have put it back, and in her book the new page has nothing to lose.
 */
function withRefusedBack(copy: CopyPage[], leftOn: (page: CopyPage) => string[]): CopyPage[] {
  const kept = new Set(copy.flatMap(({ accepted, decided }) => without(accepted, decided)))
  const back = new Set(
    copy.flatMap((page) => {
      const refused = without(page.decided, page.accepted).filter((line) => kept.has(line))
      const his = refused.length > 0 ? without(leftOn(page), page.accepted) : []
      return without(refused, his).filter((line) => !his.some((other) => isMostLeft([line], [other])))
    }),
  )
  return copy.map((page) => {
    const { decided, accepted } = page
    const isBack = (line: string) => back.has(line) && accepted.includes(line) !== decided.includes(line)
    if (![...accepted, ...decided].some(isBack)) return page
    const [his, hers] = [decided, accepted].map((lines) => lines.filter((line) => !isBack(line))) as [
      string[],
      string[],
    ]
    return { ...page, decided: withChanges(his, hers, accepted, true), now: () => leftOn(page) }
  })
}

/** The review with what is left to decide, of which its copy's pages tell. */
function sinceDecided(
  project: ProjectRecord,
  texts: PageTexts,
  review: ArrivedReview,
  decided: Decided[],
): ArrivedReview {
  const { edits } = review
  const { copy: inHerWords, pages } = withoutRefused(project, texts, review.copy, review.pages)
  const newLines = pages.flatMap(({ text }) => paragraphsOf(text, project))
  const nowOf = cached((page: CopyPage) => page.now())
  // A line break or a field is a space where the editor has put a paragraph elsewhere.
  const standing = new Set([...newLines, ...inHerWords.flatMap((page) => nowOf(page) ?? [])].map(bareText))
  // Of a page that the editor has removed, only what other pages of the copy have is cut.
  const leftOn = (page: CopyPage) =>
    nowOf(page) ?? page.decided.filter((line) => !bareText(line) || !standing.has(bareText(line)))
  const copy = withRefusedBack(inHerWords, leftOn)

  const [known, comeAgain] = [new Set(decided.map(keyOf)), new Set(edits.map(keyOf))]
  const isNew = (edit: SuggestedEdit) => !known.has(keyOf(edit))
  const bringing = new Set(edits.filter((edit) => isNew(edit) && linesBrought(edit).length > 0).map(({ page }) => page))
  // What he had cut may stand elsewhere on the page now.
  const isAgain = (edit: Decided) =>
    comeAgain.has(keyOf(edit)) && !(linesCut(edit).length > 0 && bringing.has(edit.page))
  const notAsDecided = new Set(decided.flatMap((edit) => (isAgain(edit) ? [] : edit.page)))
  const changed = copy.filter(
    (page) => notAsDecided.has(page.name) || page.sent.length === 0 || !review.copy.includes(page),
  )
  const isAsDecided = (edit: SuggestedEdit) => !isChange(edit) || !changed.some(({ name }) => name === edit.page)

  const onPages = copy.flatMap(({ accepted }) => accepted)
  const since = changed.map((page) => {
    const { name, decided: then, accepted } = page
    const changes = changesInWordsOf(name, accepted, then, leftOn(page), onPages)
    return { ...changes, edits: forAuthorsText(page, changes.edits, copy) }
  })

  const notPlaceable = uniqueBy([...review.notPlaceable, ...since.flatMap((changes) => changes.notPlaceable)], String)
  // What the author must put elsewhere by hand would be lost if it were cut before. Sentences have it behind a colon.
  const quoted = notPlaceable.flatMap((sentence) => sentence.split(': “').slice(1))
  const isByHand = hasMostOf([...quoted, ...since.flatMap(({ byHand }) => byHand)].join('\n'))
  const losesWords = (edit: SuggestedEdit) => linesBrought(edit).length === 0 && linesTaken(edit).some(isByHand)
  // It seems to be back only because its way to its new place is no change.
  const isLeftByHand = (edit: SuggestedEdit) => {
    const [taken, brought] = [linesTaken(edit), linesBrought(edit)]
    return taken.length === 0 && brought.length > 0 && brought.every(isByHand)
  }
  return {
    ...review,
    copy,
    pages: review.pages && pages,
    notPlaceable: [
      ...notPlaceable,
      ...copy.flatMap((page) => (page.sent.length > 0 || nowOf(page) || !page.file ? [] : removedSaid(page))),
    ],
    edits: [
      ...withDecisions(edits.filter(isAsDecided), decided),
      ...partPageMoves(
        since.flatMap(({ edits }) => edits).filter((edit) => !losesWords(edit) && !isLeftByHand(edit)),
        texts,
        pages,
      ),
    ],
  }
}

/** The review with the author's decisions on it. Of what the editor has changed once more, only that is left to decide. */
export async function sinceEarlierReturns(
  project: ProjectRecord,
  arrived: Review,
  { fromWord, untimed }: { fromWord?: boolean; untimed?: boolean },
): Promise<ArrivedReview> {
  const reviews = await listEditorReviews(project.folder).catch(() => [])
  const { handoffId, editor, bookVersion, returnedAt } = arrived
  const ofEditor = reviews.filter(({ fromEditor: { name, version } }) => name === editor && version === bookVersion)
  // Nobody can tell which of two editors without a name a copy is from.
  const sent = handoffId && editor ? ofEditor.filter(({ fromEditor }) => fromEditor.sent).reverse() : []
  const returns = goesOn(sent, arrived) ? sent : []
  const earlier = returns.filter(({ fromEditor }) => fromEditor.returnedAt < returnedAt)
  const key = keyOfReview(arrived)
  const openings = reviews.filter((opened) => isOfReview(opened, { ...arrived, key }))
  const [last] = openings
  const { added, review: received } = addedPages(
    project,
    withNamesBack(arrived, earlier.at(-1)),
    pagesThatCame([...earlier, ...openings]),
  )
  const pages = [...(await sentPages(project, received)), ...added]
  const texts = await chapterTexts(project)
  const decided = decidedIn(last ? [...earlier, last] : earlier, pages)
  const ofLetter = ofEditor.filter(({ messages }) => tellsLetter(messages[0]?.text ?? '', arrived.letter))
  const marksOff = untimed ? ofLetter.flatMap(settledEdits).filter(({ mark }) => mark) : []
  const review = {
    ...received,
    // An AI app quotes words from the middle of paragraphs, which are no paragraphs that move.
    edits: withDecisions(
      handoffId || fromWord ? partPageMoves(arrived.edits, texts, arrived.pages) : arrived.edits,
      marksOff,
    ),
    key,
    openedBefore: last !== undefined,
    earlierReturns: earlier.map(({ id }) => id),
    copy: groupsOf(decided, ({ returned }) => returned).reduce(withDecided, pages),
  }
  if (last) review.edits = onPagesNow(await openedAgain(project, last, reviews), last, pages)
  // A later return has all that the editor still wants, and his new pages.
  if (returns.some(({ fromEditor }) => fromEditor.returnedAt > returnedAt))
    return {
      ...review,
      pages: undefined,
      edits: review.edits.map((edit) => (isUndecided(edit) ? { ...edit, outcome: 'gone' } : edit)),
    }
  if (fromWord && !last) return { ...review, edits: withDecisions(review.edits, ofEditor.flatMap(settledEdits)) }
  return last || earlier.length === 0 ? review : sinceDecided(project, texts, review, decided)
}
