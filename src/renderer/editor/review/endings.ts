// Which changes of the page ended suggestions. The history knows only text, so this is how undo brings suggestions back
// and redo takes them off again.

import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Slice } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { SuggestionItem } from './applySuggestion'
import { widened } from './followText'
import type { SuggestionOutcome } from './liveSuggestions'

const MOST_ENDINGS = 100

/** A change that ended some suggestions, remembered so that undo brings them back and redo takes them off again. */
export interface Ending {
  outcome: 'accepted' | 'gone'
  from: number
  to: number
  before: Slice
  /** While it is undone, what a redo will put there. */
  undone?: Slice
  /** With positions that count from `from`. */
  items: readonly SuggestionItem[]
  /** What it did to edits that had no mark, because one of `items` overlapped them. */
  unmarked: readonly SuggestionOutcome[]
}

/** The endings after a change of the page, and those of them that it has undone or redone. */
export function followEndings(tr: Transaction, endings: readonly Ending[]) {
  const changed = tr.changedRange()
  const replayed: Ending[] = []
  const followed = endings.map((earlier) => {
    const { outcome, before, undone } = earlier
    const ending = { ...earlier, ...widened(tr, earlier) }
    const { from, to } = ending
    // What was typed into a suggestion's words is often taken back with Backspace.
    const isRetyped = outcome === 'gone' && changed && changed.from <= to && from <= changed.to
    if (!isRetyped && !isHistoryTransaction(tr)) return ending
    if (!tr.doc.slice(from, to, true).eq(undone ?? before)) return ending
    const now = { ...ending, undone: undone ? undefined : tr.before.slice(earlier.from, earlier.to, true) }
    replayed.push(now)
    return now
  })
  return { endings: followed, replayed }
}

/** `items` have their positions from before the transaction. Without any, there is nothing to remember. */
export function withEnding(
  endings: readonly Ending[],
  tr: Transaction,
  outcome: Ending['outcome'],
  items: readonly SuggestionItem[],
  unmarked: readonly SuggestionOutcome[] = [],
): readonly Ending[] {
  if (items.length === 0) return endings
  const all = { from: Math.min(...items.map(({ from }) => from)), to: Math.max(...items.map(({ to }) => to)) }
  const own = widened(tr, all)
  // Whole paragraphs come and go outside the items' own ranges.
  const changed = tr.changedRange() ?? own
  const range = { from: Math.min(own.from, changed.from), to: Math.max(own.to, changed.to) }
  const { from, to } = widened({ mapping: tr.mapping.invert() }, range)
  const before = tr.before.slice(from, to, true)
  const ending = { outcome, ...range, before, items: items.map((item) => moved(item, -from)), unmarked }
  return [...endings, ending].slice(-MOST_ENDINGS)
}

/** For edits without a mark that the last change has ended as well. */
export function withUnmarked(endings: readonly Ending[], unmarked: readonly SuggestionOutcome[]): readonly Ending[] {
  const last = endings.at(-1)
  if (!last || last.undone) return endings
  return [...endings.slice(0, -1), { ...last, unmarked: [...last.unmarked, ...unmarked] }]
}

/** The suggestions of an ending that is undone, where they are on the page again. */
export function returnedItems({ from, items }: Ending): SuggestionItem[] {
  return items.map((item) => moved(item, from))
}

function moved(item: SuggestionItem, by: number): SuggestionItem {
  return { ...item, from: item.from + by, to: item.to + by }
}
