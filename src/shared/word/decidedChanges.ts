// A Word file has all its tracked changes whenever it is opened. Which of them the author has decided is known from the
// reviews of earlier openings. The book alone does not tell it where words like the old ones stand elsewhere. Of a
// paragraph that the editor has changed once more, only that is left to decide.

import { plainLine } from '../reviews/byHand'
import { isChange, type SuggestedEdit } from '../reviews/review'
import { type Change, linesBrought, linesOf, linesTaken } from '../reviews/text/lines'
import { suggestionEdits, type TextEdit, withEditsMade } from '../reviews/text/suggestionEdits'
import { groupBy } from '../values'
import { keyOf } from './asRead'
import type { TrackedParagraph } from './trackedChanges'

/** `reviews` has the edits of each, the oldest first: a later one was made for a book with the earlier decisions. */
export function asDecided(paragraphs: TrackedParagraph[], reviews: SuggestedEdit[][]): TrackedParagraph[] {
  return reviews.reduce(afterReview, paragraphs)
}

function afterReview(
  paragraphs: TrackedParagraph[],
  edits: SuggestedEdit[],
  index: number,
  reviews: SuggestedEdit[][],
): TrackedParagraph[] {
  const decided = new Map<TrackedParagraph, TrackedParagraph>()
  const isFree = (one: TrackedParagraph) => one.rejected !== one.now && !decided.has(one)
  const isOpen = (one: TrackedParagraph) => one.was !== one.now && isFree(one)
  const known = paragraphs.flatMap((one) => (one.was ? { one, was: keyOf(one.was), now: keyOf(one.now) } : []))
  const starts = groupBy([...known.keys()], (at) => firstWord(known[at]?.was))

  /** The first paragraphs with this change that no other edit has taken. */
  function changedBy({ find, replace }: Change): TrackedParagraph[] {
    const [was, now] = [textOf(find), textOf(replace)]
    for (const start of starts.get(firstWord(was)) ?? []) {
      let [end, text] = [start + 1, known[start]?.was ?? '']
      while (end < known.length && text.length < was.length && was.startsWith(text)) text += ` ${known[end++]?.was}`
      if (text !== was) continue
      const stretch = known.slice(start, end)
      const open = stretch.flatMap(({ one }) => (isOpen(one) ? one : []))
      if (open.length > 0 && joined(stretch.map((paragraph) => paragraph.now)) === now) return open
    }
    return []
  }
  /** Of equal changes each takes its own, in their order, also one that is left to decide. */
  function isFound({ outcome }: SuggestedEdit, change: Change): boolean {
    const changed = changedBy(change)
    for (const paragraph of changed) decided.set(paragraph, withOutcome(paragraph, outcome))
    return changed.length > 0
  }
  const changes = edits.filter(isChange)
  const others = changes.filter((edit) => !isFound(edit, edit))
  // The lines by which an edit tells its own from like ones may be the author's, or changed by now.
  const changedSince = others.filter((edit) => !isFound(edit, ownLines(edit)))

  // An older file, or one begun anew, has nothing that was new in this review, and so takes nothing back.
  const earlier = new Set(reviews.slice(0, index).flatMap((review) => review.map(keyOfChange)))
  const goesOn = changes.some((edit) => !changedSince.includes(edit) && !earlier.has(keyOfChange(edit)))
  const byWords = groupBy(known, ({ was }) => was)
  for (const edit of changedSince) {
    const { find, replace } = ownLines(edit)
    const [only, another] = byWords.get(textOf(find)) ?? []
    if (!only || another || linesOf(replace).length !== 1) continue
    if (goesOn ? isFree(only.one) : isOpen(only.one))
      decided.set(only.one, sinceDecided(only.one, textOf(replace), edit.outcome))
  }
  return paragraphs.map((paragraph) => decided.get(paragraph) ?? paragraph)
}

function withOutcome(paragraph: TrackedParagraph, outcome: SuggestedEdit['outcome']): TrackedParagraph {
  if (outcome === 'accepted') return { ...paragraph, was: paragraph.now }
  return outcome === 'rejected' ? { ...paragraph, rejected: paragraph.now } : paragraph
}

/** For one that read `then` when the author decided, and that the editor has changed since. */
function sinceDecided(paragraph: TrackedParagraph, then: string, outcome: SuggestedEdit['outcome']): TrackedParagraph {
  const [was, now] = [keyOf(paragraph.was), keyOf(paragraph.now)]
  if (outcome === 'accepted') return { ...paragraph, was: then, now }
  if (outcome !== 'rejected') return paragraph
  // The same change may take the space before its words or the one behind them.
  const placeOf = ({ from, gone, insert }: TextEdit) =>
    JSON.stringify([was.slice(0, from).trimEnd().length, gone.trim(), insert.trim()])
  const refused = new Set(suggestionEdits(was, then).map(placeOf))
  const left = suggestionEdits(was, now).filter((edit) => !refused.has(placeOf(edit)))
  return { ...paragraph, was, now: withEditsMade(was, left).trim(), rejected: then }
}

const ownLines = (edit: Change): Change => ({
  find: linesTaken(edit).join('\n'),
  replace: linesBrought(edit).join('\n'),
})

const keyOfChange = ({ find, replace }: Change) => JSON.stringify([find, replace])

const firstWord = (text = '') => text.split(' ', 1)[0]

const joined = (texts: string[]) => texts.filter(Boolean).join(' ')

const textOf = (passage: string) => joined(linesOf(passage).map((line) => keyOf(plainLine(line))))
