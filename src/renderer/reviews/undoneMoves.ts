// Paragraphs that had come to the open page from others, and are taken out of it again, as by an undo: they go back to
// where they stood. A redo takes them from there once more.

import type { Node } from '@tiptap/pm/model'
import { hasPage } from '../../shared/book/project'
import { changesFrom } from '../../shared/exchange/reviewCopy'
import { makeQueue } from '../../shared/queue'
import { quote } from '../../shared/reviews/byHand'
import { capitalized, groupBy } from '../../shared/values'
import { forPlatform } from '../design/platform'
import { earlierWithout } from '../editor/review/accepting/putBack'
import type { SuggestionOutcome } from '../editor/review/liveSuggestions'
import { acceptInDoc } from '../editor/review/placing'
import { areaState, perArrival } from '../root/areaState'
import { latest, type Root, sameBookOpen } from '../root/store'
import { type Changes, changesById, editsOf, idsOf, isOpen, isReady, type ProposedChange, withStatus } from './change'
import { changeClosedPage, readSavedPage } from './closedPage'
import { decideChanges } from './decideAll'
import { prepareMoves } from './movedParagraphs'
import { changesNow, firstBrought, reviewsOf, tellMisplaced } from './state'

/** By the ids of the changes that had taken paragraphs from them, the pages as they are since they have these again. */
const putBackIn = areaState(() => ({ pages: new Map<string, Node>() }), perArrival)

/** What a warning is about that is over once they are on one. */
const ON_NEITHER = 'words on neither page'

const oneByOne = makeQueue()

/** `before` are the changes as they were when those on the open page had these outcomes. */
export async function followOutcomes(
  root: Root,
  outcomes: readonly SuggestionOutcome[],
  before: Changes,
): Promise<void> {
  const changes = [...reviewsOf(root).changes.values()]
  // What is tied to them has ended with them, on whatever page.
  const ended = changes.filter((change) => {
    const was = before.get(change.edit.id)
    return was && isOpen(was) && !isOpen(change) && change.status !== 'accepted'
  })
  const decided = new Set([...outcomes.map(({ id }) => id), ...idsOf(ended)])
  const takers = changes.filter(({ edit }) => edit.movesTo?.some((id) => decided.has(id)))
  if (takers.length === 0) return
  const why = 'Paragraphs are still being moved between pages. Wait a moment, then try again.'
  const letGo = root.unsavedWork.hold('undone-moves', why, root.project?.folder)
  await oneByOne(() => follow(root, idsOf(takers), before)).finally(letGo)
}

async function follow(root: Root, ids: readonly string[], before: Changes): Promise<void> {
  if (!sameBookOpen(root)) return
  const { pages } = putBackIn(latest(root))
  const reviews = reviewsOf(latest(root))
  const takers = changesById(reviews.changes, ids)
  for (const [page, fromIt] of groupBy(takers, ({ edit }) => pages.get(edit.id))) {
    const again = fromIt.filter((taker) => isReady(reviews, taker))
    const [first] = again
    if (!page || !first) continue
    const now = await readSavedPage(latest(root), first.file ?? '').catch(() => undefined)
    // What she has written there since, she should see go.
    const isChanged = !now?.eq(page)
    if (isChanged) tellMisplaced(latest(root), first.edit)
    else await decideChanges(latest(root), again, 'accepted')
    // Another undo may have come first, and another redo may follow.
    for (const { edit, status } of changesNow(root, again))
      if (isChanged || status === 'accepted') pages.delete(edit.id)
  }

  const isMissing = ({ status }: ProposedChange) => status !== 'accepted'
  const isLost = ({ status, edit }: ProposedChange) =>
    status === 'accepted' && changesById(reviews.changes, edit.movesTo).some(isMissing)
  const lost = takers.filter(isLost)
  if (lost.length === 0) {
    if (![...reviews.changes.values()].some(isLost)) latest(root).dropNotice(ON_NEITHER)
    return
  }
  const onNoPage: ProposedChange[] = []
  for (const [stood, fromIt] of groupBy(lost, (taker) => pageBefore(before, taker))) {
    const page = stood && (await putBackOn(root, fromIt, stood).catch(() => undefined))
    if (page) for (const id of idsOf(fromIt)) pages.set(id, page)
    else onNoPage.push(...fromIt)
  }
  if (!sameBookOpen(root)) return
  // A redo may bring them once more.
  await prepareMoves(latest(root), { file: latest(root).pageSession.openFile, quietly: true })
  const now = reviewsOf(latest(root)).changes
  for (const { edit } of onNoPage) {
    const missing = changesById(now, edit.movesTo).filter(isMissing)
    const [first] = missing
    if (!first) continue
    const where = first.file === latest(root).pageSession.openFile ? 'here' : `to “${first.edit.page}”`
    const words = firstBrought(edit, missing)
    const which = words ? `: ${quote(words, 60)}` : ''
    // She may have rejected it, or corrected what it was to replace.
    const what = isOpen(first)
      ? 'Accept the change, or they are on neither page.'
      : `Without the change, they are on neither page. ${forPlatform('⌘Z')} brings it back.`
    const { yours } = changesFrom(root.project)
    return root.showRefusal(
      `${capitalized(yours)} moved words ${where} from a page that does not have them any more${which}. ${what}`,
      ON_NEITHER,
    )
  }
}

/** The page from which a change takes paragraphs, as it was when they came to their new one. */
function pageBefore(changes: Changes, { edit, waitsFor }: ProposedChange): Node | undefined {
  // What it has brought there would be lost in its turn.
  if (editsOf([...changes.values()]).some(({ movesTo }) => movesTo?.includes(edit.id))) return undefined
  const pages = changesById(changes, waitsFor).flatMap(({ edit }) => edit.takenFrom ?? [])
  return pages.find(({ takenBy }) => takenBy === edit.id)?.doc
}

/** What the author has written on that page since stays. Returns the page if it has the paragraphs again. */
async function putBackOn(root: Root, takers: readonly ProposedChange[], stood: Node): Promise<Node | undefined> {
  await root.pageSession.released()
  const now = latest(root)
  const edits = editsOf(takers)
  const file = changesNow(root, takers)[0]?.file
  if (!file || !sameBookOpen(root) || !now.project || !hasPage(now.project, file)) return
  if (file === now.pageSession.openFile) return
  const { isBack } = await changeClosedPage(now, now.bookSession.api, file, (doc) => {
    const back = earlierWithout(acceptInDoc(stood, edits).tr, doc)
    // She may have put them there herself.
    const isBack =
      acceptInDoc(doc, edits).applied.length === 0 && acceptInDoc(back, edits).applied.length === edits.length
    return { doc: isBack ? back : doc, isBack }
  })
  if (!isBack) return
  await now.pageSession.rewritten(file)
  reviewsOf(latest(root)).setStatuses(withStatus([...takers], 'waiting'))
  await now.bookSession.refresh()
  return readSavedPage(latest(root), file)
}
