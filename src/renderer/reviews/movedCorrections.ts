// What is corrected or added in paragraphs while another page is to get them, or has them already.

import { inOwnParagraphs } from '../../shared/reviews/merge/rebase'
import { endTaken } from '../../shared/reviews/moves/pageMoves'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import { isMostLeft } from '../../shared/reviews/text/heirs'
import { type Change, linesBrought, linesOf, linesTaken, PARAGRAPH_BREAK } from '../../shared/reviews/text/lines'
import type { TextBlock } from '../../shared/reviews/text/locate'
import { LEAST_LEFT, phraseSearch, phrasesOf } from '../../shared/reviews/text/phrases'
import { cached, groupBy } from '../../shared/values'
import { asItWillStand, type PlaceableEdit } from '../editor/review/placing'
import { withdrawSuggestions } from '../editor/review/suggestions'
import { textBlocksOf } from '../editor/review/textBlocks'
import { latest, type Root, sameBookOpen } from '../root/store'
import {
  changesById,
  editsOf,
  idsOf,
  isBrought,
  isLeaving,
  isReady,
  isUndecided,
  type ProposedChange,
  withStatus,
} from './change'
import { type PageReader, pageReader } from './closedPage'
import { phrasesOnPages, takesLong } from './standingWords'
import { changesNow, marksNotDue, reviewsOf } from './state'
import { comingAsCorrected } from './tiedChanges'

/**
 * What one editor corrects in a paragraph that another moves is to be decided on the page that has it. If both pages have it, that
 * is the new one once its cut from the old one is among the changes `due`, which are about to be made.
 */
export async function followMoved(root: Root, read: PageReader, due: readonly ProposedChange[] = []): Promise<void> {
  const { changes } = reviewsOf(latest(root))
  const all = [...changes.values()]
  const moves = all.filter(({ edit }) => edit.movesTo?.length && linesTaken(edit).length > 0)
  const ends = new Set(moves.flatMap(({ edit }) => [edit.id, ...(edit.movesTo ?? [])]))
  const going = new Set(idsOf(due.filter((change) => isUndecided(change) && isReady({ changes }, change))))
  const canBeMade = async ({ edit }: ProposedChange, file: string) => {
    const doc = await read(file)
    return !!doc && placeEdits(textBlocksOf(doc), [asItWillStand(edit)])[0]?.status === 'placed'
  }
  for (const change of all) {
    const { edit, file = '' } = change
    if (!isUndecided(change) || ends.has(edit.id)) continue
    const move = moves.find((move) => move.edit.by !== edit.by && move.edit.find.includes(edit.find))
    if (!move) continue
    const isGoing = move.file === file && going.has(move.edit.id)
    // It still stands where it was.
    if (move.file === file && move.status !== 'accepted' && !isGoing) continue
    const pages = [move, ...changesById(changes, move.edit.movesTo)].flatMap(({ file }) => file || [])
    if (!pages.includes(file) || (!isGoing && (await canBeMade(change, file)))) continue
    for (const other of pages)
      if (other !== file && (await canBeMade(change, other))) {
        // The author may have decided it meanwhile.
        const left = sameBookOpen(root) ? changesNow(root, [change]).filter(isUndecided) : []
        reviewsOf(latest(root)).followWords(idsOf(left), other)
        reviewsOf(latest(root)).setStatuses(withStatus(left, 'waiting'))
        break
      }
  }
}

/** Returns a passage as it reads with what the author has accepted of these changes. */
function acceptedSearch(changes: readonly ProposedChange[]): (passage: string) => string {
  const corrections = changes.flatMap(({ status, edit }) => {
    const [was, now] = [linesTaken(edit), linesBrought(edit)].map((lines) => lines.join(PARAGRAPH_BREAK))
    return status === 'accepted' && was && now ? [[was, now] as const] : []
  })
  return (passage) => corrections.reduce((text, [was, now]) => text.replace(was, () => now), passage)
}

/**
 * What these changes take to other pages, as the author has it now, with what she has written behind it if the next paragraph
 * goes to the same place. `all` are those of their page.
 */
function takenNow(
  blocks: readonly TextBlock[],
  takers: readonly ProposedChange[],
  all: readonly ProposedChange[],
): [PlaceableEdit, string][] {
  const lines = blocks.flatMap(({ text, note }) => (note ? [] : text.trim() || []))
  const standing = new Set(lines)
  const stands = (passage: string) => linesOf(passage).every((line) => standing.has(line))
  const withAccepted = acceptedSearch(all)
  /** Of a few words that she has corrected, too little may be left to tell them by, so what is known of them comes first. */
  function ownOf({ find, replace }: Change, lookalikes?: readonly string[]): string | undefined {
    if (replace) return undefined
    return [find, withAccepted(find)].find(stands) ?? inOwnParagraphs(blocks, find, lookalikes)
  }
  const own = editsOf(takers).flatMap((edit): [PlaceableEdit, string[]][] => {
    const { rebased, lookalikes } = edit
    // Among others, a line that it takes may stand there twice. What she had made of one she may have undone.
    const passage = (rebased && ownOf(rebased, lookalikes)) ?? ownOf(edit, lookalikes)
    return passage ? [[edit, linesOf(passage)]] : []
  })
  const placeOf = ({ movesTo }: PlaceableEdit) => movesTo?.join()
  const going = cached((place?: string) => new Set(own.flatMap(([edit, all]) => (placeOf(edit) === place ? all : []))))
  const known = editsOf(all).flatMap(({ find, replace, lookalikes = [] }) => [
    ...linesOf(find),
    ...linesOf(replace),
    ...lookalikes,
  ])
  const isKnown = (line: string) => known.some((other) => other === line || isMostLeft([other], [line]))
  return own.map(([edit, passage]) => {
    const start = lines.lastIndexOf(passage.at(-1) ?? '') + 1
    const next = lines.findIndex((line, index) => index >= start && going(placeOf(edit)).has(line))
    const between = start > 0 && next > start ? lines.slice(start, next) : []
    return [edit, [...passage, ...(between.some(isKnown) ? [] : between)].join(PARAGRAPH_BREAK)]
  })
}

/**
 * What the author has corrected in a paragraph that is still to come to its new page, or written behind it, comes along, and goes
 * with it.
 */
export async function followCorrections(root: Root, takers: ProposedChange[], read: PageReader): Promise<void> {
  const corrected = new Map<string, Change>()
  const all = groupBy([...reviewsOf(latest(root)).changes.values()], ({ file }) => file ?? '')
  for (const [file, ofPage] of groupBy(takers.filter(isUndecided), (change) => change.file ?? '')) {
    const doc = await read(file)
    // Where she has made one of two, that goes once.
    const going = new Set(ofPage.map(({ edit }) => edit.rebased?.find))
    for (const [edit, find] of takenNow(doc ? textBlocksOf(doc) : [], ofPage, all.get(file) ?? [])) {
      if (find === linesTaken(edit.rebased ?? edit).join(PARAGRAPH_BREAK) || going.has(find)) continue
      corrected.set(edit.id, { find, replace: '' })
      going.add(find)
    }
  }
  if (corrected.size === 0 || !sameBookOpen(root)) return
  const reviews = reviewsOf(latest(root))
  void reviews.noteRebased(comingAsCorrected(reviews.changes, corrected))
  // Accepted now, they would bring what stood there before.
  withdrawSuggestions(root.editor, marksNotDue(latest(root)))
}

/**
 * Where the author has corrected a paragraph that stands on its new page, its cut ended. It is back once she has done the same
 * there, as by replacing a word on both pages.
 */
export async function returnCuts(root: Root, file = ''): Promise<void> {
  const { changes } = reviewsOf(latest(root))
  const ended = [...changes.values()].filter(
    (change) =>
      change.status === 'gone' &&
      change.file &&
      (!file || change.file === file) &&
      takesLong(change) &&
      isLeaving(change) &&
      (change.edit.replace ? isReady({ changes }, change) && endTaken(change.edit) : isBrought(changes, change)),
  )
  if (ended.length === 0) return
  const read = pageReader(root)
  const pages = [...(await phrasesOnPages(root))]
  const corrected = new Map<string, Change>()
  for (const { edit, file = '' } of ended) {
    const doc = await read(file)
    const hers = doc && inOwnParagraphs(textBlocksOf(doc), edit.find, edit.lookalikes)
    const own = edit.replace ? endTaken(edit, hers)?.own : hers
    const phrases = phrasesOf(own ?? '')
    const wasSent = phraseSearch(edit.find)
    // There, the editor may have corrected others of its words.
    const hasHers = (has: (phrase: string) => boolean) =>
      phrases.every((phrase) => wasSent(phrase) || has(phrase)) &&
      phrases.filter(has).length >= phrases.length * LEAST_LEFT
    const isThere = ([other, has]: (typeof pages)[number]) => other !== file && hasHers(has)
    if (own && own !== edit.find && pages.some(isThere)) corrected.set(edit.id, { find: own, replace: '' })
  }
  if (corrected.size === 0 || !sameBookOpen(root)) return
  const reviews = reviewsOf(latest(root))
  void reviews.noteRebased(corrected)
  reviews.setStatuses(
    withStatus(
      changesNow(root, ended).filter(({ edit }) => corrected.has(edit.id)),
      'waiting',
    ),
  )
}
