// Which changes of the page ended suggestions. The history knows only text, so this is how undo brings suggestions back
// and redo takes them off again.

import { isHistoryTransaction } from '@tiptap/pm/history'
import type { Node, Slice } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { SuggestionOutcome } from '../liveSuggestions'
import { type Range, shifted, widened } from '../ranges'
import { type ItemOnPage, isShown, reachOf, type SuggestionItem } from '../suggestionItem'
import { textBetweenBlocks } from '../textBlocks'
import { areIn, LETTER } from './addedWords'
import { sameWords } from './cutWords'
import { cutsSentence } from './pastedWords'

const MOST_ENDINGS = 100

/** A change that ended some suggestions, remembered so that undo brings them back and redo takes them off again. */
interface Ending extends Range {
  outcome: 'accepted' | 'gone'
  /** By a decision, not by what the author has written. */
  isDecided: boolean
  before: Slice
  /** The whole page before, and where `before` starts on it. */
  page: Node
  start: number
  /** While it is undone, what a redo will put there. */
  undone?: Slice
  /** With positions that count from `from`. */
  items: readonly SuggestionItem[]
  /** What it did to edits that had no mark, because one of `items` overlapped them. */
  unmarked: readonly SuggestionOutcome[]
}

export interface Endings {
  all: readonly Ending[]
  /** Rejected or withdrawn suggestions. They do not come back with an earlier page, nor with their words. */
  settled: ReadonlySet<string>
  /** Those that were withdrawn. They do come back with their words from another page, to which they may have gone. */
  withdrawn: ReadonlySet<string>
}

export const NO_ENDINGS: Endings = { all: [], settled: new Set(), withdrawn: new Set() }

export function withSettled(endings: Endings, items: readonly SuggestionItem[]): Endings {
  return { ...endings, settled: new Set([...endings.settled, ...items.map(({ id }) => id)]) }
}

export function withWithdrawn(endings: Endings, ids: ReadonlySet<string>): Endings {
  return {
    ...endings,
    settled: new Set([...endings.settled, ...ids]),
    withdrawn: new Set([...endings.withdrawn, ...ids]),
  }
}

/** These can be decided once more. */
export function withoutSettled(endings: Endings, items: readonly SuggestionItem[]): Endings {
  if (!items.some(({ id }) => endings.settled.has(id))) return endings
  const [settled, withdrawn] = [new Set(endings.settled), new Set(endings.withdrawn)]
  for (const { id } of items) for (const all of [settled, withdrawn]) all.delete(id)
  return { ...endings, settled, withdrawn }
}

/**
 * The endings after a change of the page, those of them that it has undone or redone, and those for which the author has now
 * written what was suggested, or has written on in it. `reached` is the page to which undo or redo has led.
 */
export function followEndings(
  endings: Endings,
  tr: Transaction,
  reached: { doc: Node; endings: Endings } | undefined,
  isDecision: boolean,
) {
  // What a decision takes out again is not the author's typing.
  const changed = isDecision ? undefined : tr.changedRange()
  const replayed: Ending[] = []
  const rewritten: Ending[] = []
  const there = new Map(reached?.endings.all.map((ending) => [ending.items, ending]))
  const isSamePage = reached?.doc.eq(tr.doc)
  const all = endings.all.map((earlier) => {
    const { isDecided, before, undone, items } = earlier
    const known = there.get(items)
    const isMadeThere = known !== undefined && !known.undone
    // The place of what was cut and is back cannot be told from where it is now.
    const { from, to } = (isSamePage && known) || widened(tr, earlier)
    const ending = { ...earlier, from, to }
    // What was typed into a suggestion's words is often taken back with Backspace. A decision is taken back only by the
    // history: an earlier text of the page brings the same words, too.
    const isReplayed = isHistoryTransaction(tr) && isMadeThere === Boolean(undone)
    const isRetyped = !isDecided && !undone && changed && changed.from <= to && from <= changed.to
    if (!isReplayed && !isRetyped) return ending
    const text = tr.doc.slice(from, to, true)
    if (!text.eq(undone ?? before)) {
      // Undo and redo lead back to what had become of it there.
      const isKnown = isSamePage && isMadeThere && !undone
      const outcome = isKnown ? known.outcome : isRetyped ? outcomeOf(tr, earlier, ending) : ending.outcome
      if (outcome === ending.outcome) return ending
      const now = { ...ending, outcome }
      rewritten.push(now)
      return now
    }
    const now = { ...ending, undone: undone ? undefined : tr.before.slice(earlier.from, earlier.to, true) }
    replayed.push(now)
    return now
  })
  // A redo also puts in what she has rejected since the undo.
  const remade = replayed.flatMap(({ undone, outcome, items }) => (!undone && outcome === 'accepted' ? items : []))
  return { endings: withoutSettled({ ...endings, all }, remade), replayed, rewritten }
}

/** Of a change that the author has ended in a single place: she may write his words there letter by letter. */
function outcomeOf(tr: Transaction, was: Ending, now: Range): Ending['outcome'] {
  const { items, page, start, before, outcome } = was
  const [item, other] = items
  const [edit, next] = item?.edits ?? []
  if (!item || !edit || other || next || item.move || item.emph?.length) return outcome
  // She may be taking what she has made of it elsewhere.
  if (cutsSentence(edit)) return outcome
  const text = textBetweenBlocks(page, start, start + before.size)
  const [from, to] = [item.from + edit.from, item.from + edit.to]
  const wanted = text.slice(0, from) + edit.insert + text.slice(to)
  const isMade = (doc: Node, range: Range) => sameWords(textBetweenBlocks(doc, range.from, range.to), wanted)
  if (isMade(tr.doc, now)) return 'accepted'
  if (!isMade(tr.before, was) || !LETTER.test(edit.insert)) return outcome
  // His “had” is no longer there once it is “hadn’t”.
  const place = { from: was.from + from, to: was.from + from + edit.insert.length }
  return areIn(tr.doc, widened(tr, place), edit.insert.trim()) ? outcome : 'gone'
}

/** `items` have their positions from before the transaction. Without any, there is nothing to remember. */
export function withEnding(
  endings: Endings,
  tr: Transaction,
  outcome: Ending['outcome'],
  items: readonly SuggestionItem[],
  isDecided = false,
  unmarked: readonly SuggestionOutcome[] = [],
): Endings {
  if (items.length === 0) return endings
  const reached = items.map(reachOf)
  const all = { from: Math.min(...reached.map(({ from }) => from)), to: Math.max(...reached.map(({ to }) => to)) }
  const own = widened(tr, all)
  // Whole paragraphs come and go outside the items' own ranges.
  const changed = tr.changedRange() ?? own
  const range = { from: Math.min(own.from, changed.from), to: Math.max(own.to, changed.to) }
  const { from, to } = widened({ mapping: tr.mapping.invert() }, range)
  const before = tr.before.slice(from, to, true)
  const counted = items.map((item) => shifted(item, -from))
  const ending = { outcome, isDecided, ...range, before, page: tr.before, start: from, items: counted, unmarked }
  return { ...endings, all: [...endings.all, ending].slice(-MOST_ENDINGS) }
}

/** For edits without a mark that the last change has ended as well. */
export function withUnmarked(endings: Endings, unmarked: readonly SuggestionOutcome[]): Endings {
  const last = endings.all.at(-1)
  if (!last || last.undone) return endings
  const ending = { ...last, unmarked: [...last.unmarked, ...unmarked] }
  return { ...endings, all: [...endings.all.slice(0, -1), ending] }
}

export interface GoneItem extends ItemOnPage {
  /** The edits without a mark that ended with it. */
  unmarked?: readonly SuggestionOutcome[]
}

/** The suggestions that ended as the author changed or cut their words, but for those that were accepted after an undo. */
export function goneItems({ all }: Endings): GoneItem[] {
  const last = new Map<string, GoneItem | undefined>()
  for (const { outcome, isDecided, undone, items, page, start, unmarked } of all)
    for (const item of undone ? [] : items) {
      // With a cut that she has made, she may have taken the words elsewhere.
      const isCut = !isDecided && !item.edits.some(({ insert }) => insert.trim())
      // It may have been waiting for what she would write in the place of its words.
      const asWhole = isShown(item) ? undefined : item.asWhole
      const mayReturn = outcome === 'gone' || isCut
      last.set(item.id, mayReturn ? { ...(asWhole ?? { item: shifted(item, start), page }), unmarked } : undefined)
    }
  return [...last.values()].flatMap((one) => one ?? [])
}

/** The suggestions of an ending that is undone, where they are on the page again. */
export function returnedItems({ from, items }: Ending): SuggestionItem[] {
  return items.map((item) => shifted(item, from))
}
