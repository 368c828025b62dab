// A review that comes again: opened once more, or returned by an editor who went on in the same copy. A copy is compared
// with the version that was sent each time, and so brings every change anew.

import { allPages, bookPage, type ProjectRecord } from '../../shared/book/project'
import { pageBlocks } from '../../shared/pageHtml/pageBlocks'
import { editsOf } from '../../shared/reviews/conversation'
import { positionalText } from '../../shared/reviews/locate'
import { blocksOf, pageEditsFromCopy } from '../../shared/reviews/pageEdits'
import { partPageMoves } from '../../shared/reviews/pageMoves'
import { placeEdits } from '../../shared/reviews/placeEdits'
import { isChange, type Review, type ReviewPage, type SuggestedEdit } from '../../shared/reviews/review'
import { linesOf } from '../../shared/reviews/suggestionEdits'
import { cached, compact, groupBy, uniqueBy } from '../../shared/values'
import {
  type ArrivedReview,
  isOfReview,
  keyOfReview,
  listEditorReviews,
  type ReviewConversation,
} from './conversations'
import { pageFinder, pagesOfCopy, samePageName } from './reviewedFiles'
import { hasMostOf, linesTaken } from './reviewPages'

/** A Word file has all its tracked changes whenever it is opened. What is accepted is not found in it again. */
function withoutRejected(reviews: ReviewConversation[], { edits, editor, bookVersion }: Review): SuggestedEdit[] {
  const keyOf = ({ page, find, replace }: SuggestedEdit) => JSON.stringify([page, find, replace])
  const earlier = reviews.filter(({ fromEditor: { name, version } }) => name === editor && version === bookVersion)
  const oldestFirst = earlier.toReversed().flatMap(editsOf).filter(isChange)
  const known = new Map(oldestFirst.map((edit) => [keyOf(edit), edit]))
  return edits.map((edit) => {
    const before = isChange(edit) ? known.get(keyOf(edit)) : undefined
    return before?.outcome === 'rejected' ? asDecided(edit, before) : edit
  })
}

/** Nobody can tell which of two editors without a name a copy is from. */
function returnsOfCopy(reviews: ReviewConversation[], { handoffId, editor, bookVersion }: Review) {
  return reviews.filter(({ fromEditor: { sent, name, version } }) =>
    Boolean(handoffId && editor && sent && name === editor && version === bookVersion),
  )
}

/** Those that came before. None where the editor has begun anew in another copy: he has taken nothing back then. */
function earlierReturns(
  returns: ReviewConversation[],
  { returnedAt, edits, pages = [] }: Review,
): ReviewConversation[] {
  const earlier = returns.filter(({ fromEditor }) => fromEditor.returnedAt < returnedAt).reverse()
  const wordsOf = (edit: SuggestedEdit) => linesOf(edit.find)
  const changed = new Set(earlier.flatMap(editsOf).flatMap(wordsOf))
  const added = pagesThatCame(earlier)
  // A page that he had renamed may count as new now.
  const names = [...added.map(({ name }) => name), ...earlier.flatMap(editsOf).map(({ page }) => page)]
  const goesOn =
    edits.flatMap(wordsOf).some((line) => changed.has(line)) ||
    pages.some(
      (page) =>
        names.some((name) => samePageName(name, page.name)) || added.some(({ text }) => hasMostOf(page.text)(text)),
    )
  return goesOn ? earlier : []
}

/** What the author decided or took off keeps its id, by which it was counted. */
function asDecided(edit: SuggestedEdit, { id, outcome }: SuggestedEdit): SuggestedEdit {
  // The words of a change that is gone may be back. A highlight goes only by her hand.
  return outcome && (outcome !== 'gone' || edit.mark) ? { ...edit, id, outcome } : edit
}

const isDecided = (edit: SuggestedEdit) => isChange(edit) && !!edit.outcome && edit.outcome !== 'gone'

/** A page of the copy, as it was when the author got it or sent it, and as the editor returns it now. */
interface CopyPage {
  /** By which its file in the author's book is found. */
  name: string
  /** Its names in the copy, now and earlier. */
  names: string[]
  /** In the author's book. */
  file?: string
  before: string[]
  /** Undefined when he has removed it. */
  now?: string[]
}

interface SentPage extends CopyPage {
  sentName: string
  sentFile: string
}

const paragraphsOf = (text: string, { format }: ProjectRecord) =>
  pageBlocks(text, format).flatMap((block) => block.text.trim() || [])

/** The paragraphs with these edits made. Those that quote the same words are made one after the other. */
function made(paragraphs: string[], edits: readonly SuggestedEdit[]): string[] {
  let [texts, left] = [paragraphs, edits]
  while (left.length > 0) {
    const blocks = blocksOf(texts)
    const placements = placeEdits(blocks, left)
    const placed = left.flatMap((edit, index) => {
      const placement = placements[index]
      return placement?.status === 'placed' ? { edit, ...placement } : []
    })
    const later: SuggestedEdit[] = []
    let text = positionalText(blocks)
    let end = text.length
    for (const { edit, at, replace } of placed.sort((a, b) => b.at.from - a.at.from)) {
      if (at.to > end) later.push(edit)
      else {
        text = text.slice(0, at.from) + replace + text.slice(at.to)
        end = at.from
      }
    }
    ;[texts, left] = [linesOf(text), later]
  }
  return texts
}

/** None when the book has kept no copy of what it sent. */
async function sentPages(project: ProjectRecord, review: Review): Promise<SentPage[]> {
  const sent = await pagesOfCopy(project.folder, review).catch(() => [])
  const { filesOf } = await pageFinder(project, review)
  const changes = [...groupBy(review.edits.filter(isChange), ({ page }) => page)]
  return sent.map(({ name, sentName, sentFile, text }) => {
    const before = paragraphsOf(text, project)
    const edits = changes.flatMap(([page, ofPage]) => (samePageName(page, name) ? ofPage : []))
    const isRemoved = review.notPlaceable.some((sentence) => sentence.includes(`the page “${name}”`))
    const now = isRemoved ? undefined : made(before, edits)
    return { name, names: [name, sentName], sentName, sentFile, file: filesOf(name)[0], before, now }
  })
}

const asPage = (texts: string[]) => texts.map((text) => ({ text }))

const pagesThatCame = (earlier: ReviewConversation[]) =>
  earlier.flatMap(({ messages }) => messages.flatMap(({ pages = [] }) => pages))

/**
 * Of a page that the editor has split, the part with most of its words counts as the page that was sent, and the other as
 * new. Where the two have changed places since his last return, this one is told as the book has them. `partsNow` are the
 * texts, by name, of those that came as new.
 */
async function withPartsAsBefore(project: ProjectRecord, received: Review, earlier: ReviewConversation[]) {
  const partsNow = new Map<string, string[]>()
  const came = pagesThatCame(earlier).filter(({ added }) => added && bookPage(project, added))
  const others = project.chapters.filter(({ file }) => !came.some(({ added }) => added === file))
  const namedAsOther = (received.pages ?? []).filter(
    (page) => page.section === 'book' && others.some(({ name }) => samePageName(name, page.name)),
  )
  let review = received
  if (came.length === 0 || namedAsOther.length === 0) return { review, partsNow }

  for (const { name, sentName, sentFile, file, before, now } of await sentPages(project, received)) {
    const nameInBook = others.find((page) => page.file === file)?.name
    const part = namedAsOther.find((page) => nameInBook && samePageName(page.name, nameInBook))
    const cameAsNew = came.find((page) => samePageName(page.name, name))
    if (!now || !part || !cameAsNew) continue
    partsNow.set(cameAsNew.name, now)
    const changes = pageEditsFromCopy(part.name, asPage(before), asPage(paragraphsOf(part.text, project)))
    const renamed = review.renamed?.filter((rename) => rename.file !== sentFile) ?? []
    review = {
      ...review,
      notPlaceable: [...review.notPlaceable, ...changes.notPlaceable],
      edits: [
        ...review.edits.filter((edit) => !isChange(edit) || !samePageName(edit.page, name)),
        ...changes.edits.map((edit) => ({ ...edit, id: crypto.randomUUID() })),
      ],
      pages: review.pages?.filter((page) => page !== part),
      renamed: part.name === sentName ? renamed : [...renamed, { file: sentFile, from: sentName, to: part.name }],
    }
  }
  return { review, partsNow }
}

/** The pages that earlier returns have brought into the book, with what is left of the review's new and renamed ones. */
function addedPages(
  project: ProjectRecord,
  { pages = [], renamed = [] }: Review,
  earlier: ReviewConversation[],
  partsNow: ReadonlyMap<string, string[]>,
) {
  const inBook = new Map(allPages(project).map(({ file, name }) => [file, name]))
  const came = pagesThatCame(earlier)
  const added = uniqueBy(came, (page) => page.added).filter((page) => inBook.has(page.added ?? ''))
  const isNamed = (name: string) => added.some((page) => samePageName(page.name, name))
  const left = new Set(pages)
  const renames = [...renamed]
  const copyPages = added.map((page): CopyPage => {
    const part = partsNow.get(page.name)
    const ofSection = part ? [] : [...left].filter(({ section }) => section === page.section)
    const now =
      ofSection.find(({ name }) => samePageName(name, page.name)) ??
      ofSection.find((other) => !isNamed(other.name) && hasMostOf(other.text)(page.text))
    if (now) left.delete(now)
    const [file = '', name = page.name] = [page.added, inBook.get(page.added ?? '')]
    const isRenamed = now && now.name !== page.name && name === page.name
    if (isRenamed) renames.push({ file, from: name, to: now.name })
    return {
      name: isRenamed ? now.name : name,
      names: [],
      file,
      before: paragraphsOf(page.text, project),
      now: part ?? (now && paragraphsOf(now.text, project)),
    }
  })
  // The author has deleted it.
  const isDeleted = (page: ReviewPage) =>
    came.some(({ added, name, text }) => added && !inBook.has(added) && name === page.name && text === page.text)
  return { copyPages, came, newPages: [...left].filter((page) => !isDeleted(page)), renames }
}

const newLinesOf = ({ find, replace }: SuggestedEdit) => linesTaken({ find: replace, replace: find })

const removedSaid = (name: string) =>
  `Your editor removed the page “${name}”, which came with an earlier review. Take it off from its … menu if you do not want it.`

interface ChangedPage {
  page: CopyPage
  /** The text with all that the author has decided, as the editor had it then. */
  his: string[]
  /** With what she has accepted of it. */
  hers: string[]
}

/** `rounds` are the edits that she has decided, by return. Each return's were made on a text that has the earlier ones. */
function textsSince({ before }: CopyPage, rounds: readonly SuggestedEdit[][]): Omit<ChangedPage, 'page'> {
  const accepted = rounds.map((edits) => edits.filter(({ outcome }) => outcome === 'accepted'))
  return { his: rounds.reduce(made, before), hers: accepted.reduce(made, before) }
}

/** What the editor has changed on these pages since, in the author's words. `elsewhere` is all that he has on pages. */
function changesSince(pages: readonly ChangedPage[], elsewhere: ReadonlySet<string>, byHand: string[]) {
  const changesOf = ({ page, his, hers }: ChangedPage, now: string[]) => {
    const changes = pageEditsFromCopy(page.name, asPage(his), asPage(now))
    const placements = placeEdits(blocksOf(hers), changes.edits)
    const edits = changes.edits.flatMap((edit, index): SuggestedEdit[] => {
      const placement = placements[index]
      // He has taken back what she rejected.
      if (placement?.status === 'accepted') return []
      const inHerWords = placement?.status === 'placed' && { find: placement.at.original, replace: placement.replace }
      return [{ ...edit, ...inHerWords, id: crypto.randomUUID() }]
    })
    return { ...changes, edits }
  }
  const onPages = pages.flatMap((changed) => (changed.page.now ? changesOf(changed, changed.page.now) : []))
  // Of a page that he has removed, only what he has on others is cut.
  const onRemoved = pages.flatMap((changed) =>
    changed.page.now
      ? []
      : changesOf(
          changed,
          changed.his.filter((line) => !elsewhere.has(line)),
        ),
  )
  const all = [...onPages, ...onRemoved]
  const notPlaceable = all.flatMap((changes) => changes.notPlaceable)
  // What she must put elsewhere by hand would be lost if it were cut before.
  const isByHand = hasMostOf([...byHand, ...notPlaceable, ...all.flatMap((changes) => changes.byHand)].join('\n'))
  const losesWords = (edit: SuggestedEdit) => newLinesOf(edit).length === 0 && linesTaken(edit).some(isByHand)
  return { notPlaceable, edits: all.flatMap(({ edits }) => edits).filter((edit) => !losesWords(edit)) }
}

/** An edit of a review that was opened before. */
function openedAgain(stored: SuggestedEdit, added: CopyPage[]): SuggestedEdit {
  const page = added.find(({ file }) => file === stored.file)?.name ?? stored.page
  const edit = { ...stored, page, id: crypto.randomUUID(), outcome: undefined, movesTo: undefined, standsOn: undefined }
  return asDecided(compact(edit), stored)
}

/** A return that is opened after a later one has nothing to decide that the later one has otherwise, or no more. */
function withoutOvertaken(edits: SuggestedEdit[], review: Review, returns: ReviewConversation[]): SuggestedEdit[] {
  const later = returns.filter(({ fromEditor }) => fromEditor.returnedAt > review.returnedAt)
  if (later.length === 0) return edits
  const keyOf = ({ page, find, replace }: SuggestedEdit) => JSON.stringify([page, find, replace])
  const stillWanted = new Set(later.flatMap(editsOf).map(keyOf))
  const isOvertaken = (edit: SuggestedEdit) => isChange(edit) && !edit.outcome && !stillWanted.has(keyOf(edit))
  return edits.map((edit) => (isOvertaken(edit) ? { ...edit, outcome: 'gone' } : edit))
}

/** The review with the author's decisions on it. Of what the editor has changed once more, only that is left to decide. */
export async function sinceEarlierReturns(
  project: ProjectRecord,
  arrived: Review,
  fromWord = false,
): Promise<ArrivedReview> {
  const reviews = await listEditorReviews(project.folder).catch(() => [])
  const returns = returnsOfCopy(reviews, arrived)
  const earlier = earlierReturns(returns, arrived)
  const { review: received, partsNow } = await withPartsAsBefore(project, arrived, earlier)
  const edits = partPageMoves(received.edits)
  const { copyPages, came, newPages, renames } = addedPages(project, received, earlier, partsNow)
  const review = {
    ...received,
    pages: received.pages && newPages,
    renamed: renames.length > 0 ? renames : undefined,
    edits,
    key: keyOfReview(arrived),
    earlierPages: came,
    earlierReturns: earlier.map(({ id }) => id),
  }
  const last = reviews.find((opened) => isOfReview(opened, review))
  if (last) {
    const stored = editsOf(last).map((edit) => openedAgain(edit, copyPages))
    return { ...review, edits: withoutOvertaken(stored, received, returns) }
  }
  if (fromWord) return { ...review, edits: withoutRejected(reviews, review) }
  if (returns.length === 0) return review

  const pages = [...(await sentPages(project, received)), ...copyPages]
  const pageNamed = cached((wanted: string) =>
    pages.find(({ names }) => names.some((name) => samePageName(name, wanted))),
  )
  const pageOf = ({ page, file }: SuggestedEdit) =>
    pageNamed(page) ?? pages.find((other) => file && other.file === file)
  const keyOf = (edit: SuggestedEdit) =>
    JSON.stringify([pageOf(edit)?.name ?? edit.page, edit.find, edit.replace, edit.reason])
  const known = new Map<string, SuggestedEdit[]>()
  for (const returned of returns)
    for (const [key, same] of groupBy(editsOf(returned), keyOf)) if (!known.has(key)) known.set(key, [...same])
  const asBefore = edits.map((edit) => asDecided(edit, known.get(keyOf(edit))?.shift() ?? edit))

  const seen = new Set<string>()
  const rounds = earlier.map((returned) => {
    const decided = editsOf(returned).filter((edit) => isDecided(edit) && !seen.has(keyOf(edit)))
    for (const edit of decided) seen.add(keyOf(edit))
    return groupBy(decided, pageOf)
  })
  const comeAgain = new Set(edits.map(keyOf))
  const changed = pages.flatMap((page) => {
    const decided = rounds.map((ofPages) => ofPages.get(page) ?? [])
    const isAsBefore = !copyPages.includes(page) && decided.flat().every((edit) => comeAgain.has(keyOf(edit)))
    return isAsBefore ? [] : { page, ...textsSince(page, decided) }
  })
  const left = asBefore.filter((edit) => !isChange(edit) || !changed.some(({ page }) => page === pageOf(edit)))
  const { edits: since, notPlaceable } = changesSince(
    changed,
    new Set([...pages.flatMap(({ now = [] }) => now), ...newPages.flatMap(({ text }) => paragraphsOf(text, project))]),
    received.notPlaceable,
  )
  const removed = copyPages.flatMap(({ name, now }) => (now ? [] : removedSaid(name)))
  return {
    ...review,
    notPlaceable: [...new Set([...received.notPlaceable, ...notPlaceable, ...removed])],
    edits: [...withoutOvertaken(left, received, returns), ...partPageMoves(since)],
  }
}
