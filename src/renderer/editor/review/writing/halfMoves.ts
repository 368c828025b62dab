// Changes that move words between them, while the author writes: all of those stay on the page, or none.

import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { movesOf } from '../../../../shared/reviews/moves/bookMoves'
import { losesOrDoubles } from '../../../../shared/reviews/moves/moves'
import type { Change } from '../../../../shared/reviews/text/lines'
import { bareText, wordsIn } from '../../../../shared/reviews/text/phrases'
import { SENTENCE_GAP } from '../../../../shared/reviews/text/sentenceGaps'
import { groupsOf } from '../../../../shared/values'
import { widened } from '../ranges'
import { isShown, type SuggestionItem } from '../suggestionItem'
import { textBetweenBlocks, textBlocksOf } from '../textBlocks'

/** A suggestion, and what a change of the page has made of it. */
export interface End {
  item: SuggestionItem
  now: SuggestionItem | 'made' | undefined
}

export function withoutHalfMoves(tr: Transaction, all: readonly End[]): End[] {
  const isEnded = (ends: readonly End[]) => endsMove(tr, ends)
  // She may be writing what he wrote.
  const isOpen = ({ now }: End) => !!now && now !== 'made' && !isShown(now)
  const moving = all.filter(({ item }) => item.move)
  const ended = new Set(
    groupsOf(moving, ({ item }) => item.move)
      .filter((ends) => !ends.some(isOpen) && isEnded(ends))
      .flat(),
  )
  const ends = all.map((end) => (ended.has(end) ? { ...end, now: undefined } : end))
  const likely = likelyMoves(tr.before, ends).filter(isEnded)
  const moveOf = new Map(likely.flatMap((halves) => halves.map((end) => [end, halves[0].item.id])))
  // From now on, they are one decision.
  return ends.map((end) => {
    const move = moveOf.get(end)
    return move ? { item: { ...end.item, move }, now: undefined } : end
  })
}

/**
 * Two changes that may move a sentence are decided one by one. But where the author has ended one of them, or a part of it,
 * the other would lose or double that sentence.
 */
function likelyMoves(doc: Node, ends: readonly End[]): [End, ...End[]][] {
  const changed = new Set(ends.filter(hasLost))
  if (changed.size === 0) return []
  const edits = ends.map(({ item }) => {
    const { id, by, style, original, replace } = item.asPlaced ?? item
    return { id, by, style, find: original, replace }
  })
  const moves = movesOf(textBlocksOf(doc), edits, { orLikely: true })
  const moveOf = new Map(ends.map((end, index) => [end, moves.get(index)]))
  const moving = ends.filter((end) => moveOf.get(end) !== undefined)
  return groupsOf(moving, (end) => moveOf.get(end)).filter((all) => all.some((end) => changed.has(end)))
}

/** A cut that she has made herself does not bring its words back. */
function hasLost({ item, now }: End): boolean {
  if (now === 'made') return onlyCuts(item)
  // What she takes out at one end of a move is not brought by the other, and while she writes there, none is accepted.
  if (!now || !isShown(now) || item.move) return !now || !item.move
  const goneIn = (all: SuggestionItem['edits']) => all.map(({ gone }) => gone.trim()).join('\n')
  const [was, last, left] = [(item.asPlaced ?? item).edits, item.edits, now.edits].map(goneIn)
  return left !== last && left !== was
}

/** Whether the author has put the words that move elsewhere, or has taken them out. */
function endsMove(tr: Transaction, ends: readonly End[]): boolean {
  if (ends.every(({ now }) => now === 'made')) return false
  if (ends.some(({ item, now }) => (!now || now === 'made') && onlyCuts(item))) return true
  const changes = ends.map(({ item, now }) => {
    const was = item.asPlaced ?? item
    // Of a word that he replaces, she may have put another in the place.
    const own = now ? changeOf(now === 'made' ? was : now) : madeBy(tr, item)
    return { edit: changeOf(was), own, isChanged: !now || (now !== 'made' && was.original !== now.original) }
  })
  return changes.some(({ isChanged }) => isChanged) && losesOrDoubles(changes)
}

const changeOf = ({ original, replace }: Pick<SuggestionItem, 'original' | 'replace'>) => ({ find: original, replace })

const onlyCuts = ({ asPlaced, edits }: SuggestionItem) =>
  (asPlaced?.edits ?? edits).every(({ insert }) => !insert.trim())

/** A word that she has taken out herself, as it would. More of them, or all of a sentence, were to move. */
function madeBy(tr: Transaction, item: SuggestionItem): Change {
  const { from, to } = widened(tr, item)
  const left = new Set(wordsIn(textBetweenBlocks(tr.doc, from, to)))
  const gone = item.edits.flatMap((edit) => wordsIn(edit.gone)).filter((word) => !left.has(word))
  const sentences = (item.asPlaced ?? item).original.split(SENTENCE_GAP)
  const isWord = gone.length === 1 && !sentences.some((sentence) => bareText(sentence) === gone[0])
  return { find: isWord ? gone.join() : '', replace: '' }
}
