// A Word file has all its tracked changes whenever it is opened. Which of them the author has decided is known from the
// reviews of earlier openings. The book alone does not tell it where words like the old ones stand elsewhere.

import { plainLine } from '../reviews/byHand'
import { type Change, linesBrought, linesOf, linesTaken } from '../reviews/lines'
import { isChange, type SuggestedEdit } from '../reviews/review'
import { groupBy } from '../values'
import { keyOf } from './asRead'
import type { TrackedParagraph } from './trackedChanges'

/** `reviews` has the edits of each, the oldest first: a later one was made for a book with the earlier decisions. */
export function asDecided(paragraphs: TrackedParagraph[], reviews: SuggestedEdit[][]): TrackedParagraph[] {
  return reviews.reduce(afterReview, paragraphs)
}

function afterReview(paragraphs: TrackedParagraph[], edits: SuggestedEdit[]): TrackedParagraph[] {
  const outcomes = new Map<TrackedParagraph, SuggestedEdit['outcome']>()
  const isOpen = (one: TrackedParagraph) => one.was !== one.now && !one.refused && !outcomes.has(one)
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
    for (const paragraph of changed) outcomes.set(paragraph, outcome)
    return changed.length > 0
  }
  const others = edits.filter((edit) => isChange(edit) && !isFound(edit, edit))
  // The lines by which an edit tells its own from like ones may be the author's, or changed by now.
  for (const edit of others)
    isFound(edit, { find: linesTaken(edit).join('\n'), replace: linesBrought(edit).join('\n') })

  return paragraphs.map((paragraph) => {
    const outcome = outcomes.get(paragraph)
    if (outcome === 'accepted') return { ...paragraph, was: paragraph.now }
    return outcome === 'rejected' ? { ...paragraph, refused: true } : paragraph
  })
}

const firstWord = (text = '') => text.split(' ', 1)[0]

const joined = (texts: string[]) => texts.filter(Boolean).join(' ')

const textOf = (passage: string) => joined(linesOf(passage).map((line) => keyOf(plainLine(line))))
