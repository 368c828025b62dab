// What a change brings from other pages: the words as the author has them there now, and the paragraphs from which they keep
// their looks.

import type { Node } from '@tiptap/pm/model'
import type { EditorState } from '@tiptap/pm/state'
import { mergedTogether } from '../../shared/reviews/merge/merge'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import { linesOf, PARAGRAPH_BREAK } from '../../shared/reviews/text/lines'
import { suggestionEdits, type TextEdit } from '../../shared/reviews/text/suggestionEdits'
import { groupBy } from '../../shared/values'
import type { CutPage } from '../editor/review/accepting/movedWords'
import { suggestionItems } from '../editor/review/liveSuggestions'
import { asItWillStand, type PlaceableEdit } from '../editor/review/placing'
import { shifted } from '../editor/review/ranges'
import { textBlocksOf } from '../editor/review/textBlocks'
import { type Changes, editsOf, type ProposedChange } from './change'
import type { Arriving } from './state'

/** What a change takes out of its page, as that stands. */
export interface Cut extends CutPage {
  words: string
}

const wordsTaken = (edits: readonly TextEdit[]) =>
  linesOf(edits.map(({ gone }) => gone).join('\n')).join(PARAGRAPH_BREAK)

/** By the ids of a page's changes. One that has no place there is missing. */
export function cutsOn(doc: Node, changes: readonly ProposedChange[], state?: EditorState): [string, Cut][] {
  const blocks = textBlocksOf(doc)
  const edits = editsOf(changes)
  const marked = new Map(state && suggestionItems(state).map((item) => [item.id, item]))
  const placements = placeEdits(blocks, edits.map(asItWillStand))
  return edits.flatMap(({ id, movesTo }, index): [string, Cut][] => {
    const [item, placement] = [marked.get(id), placements[index]]
    const cutsAt = (edits: readonly TextEdit[], from: number): [string, Cut][] => [
      [id, { doc, cuts: edits.map((edit) => shifted(edit, from)), words: wordsTaken(edits) }],
    ]
    if (item) return cutsAt(item.edits, item.from)
    if (placement?.status === 'placed')
      return cutsAt(suggestionEdits(placement.at.original, placement.replace), placement.at.from)
    // The author may have put the words there herself.
    return placement?.status === 'accepted' && !movesTo?.length ? cutsAt([], 0) : []
  })
}

/** What a change brings, with what the author has corrected of it on its own page. Undefined where that cannot be told. */
function inHerWords({ rebased, ...edit }: PlaceableEdit, takers: readonly [PlaceableEdit, Cut?][]): string | undefined {
  const { find, replace } = rebased ?? edit
  const taken = takers.map(([taker, cut]) => ({
    was: wordsTaken(suggestionEdits(taker.find, taker.replace)),
    wished: '',
    own: [cut?.words ?? ''],
  }))
  if (taken.every(({ was, own }) => was === own[0])) return replace
  const merged = mergedTogether([{ was: find, wished: replace, own: [find] }, ...taken])
  return merged?.isWhole ? merged.made[0]?.pages[0]?.join(PARAGRAPH_BREAK) : undefined
}

/**
 * What all these moves bring, by the ids of their changes, and those of them that have no place on one of their pages. What she has cut
 * herself does not come.
 */
export function arriving(changes: Changes, moving: readonly ProposedChange[], cuts: ReadonlyMap<string, Cut>) {
  const takers = groupBy(
    [...changes.values()].flatMap(({ edit, file }) => (edit.movesTo ?? []).map((id) => ({ id, edit, file }))),
    ({ id }) => id,
  )
  const words = new Map<string, Arriving>()
  const lost = new Set<string | undefined>()
  for (const { edit, file } of moving) {
    const from = (takers.get(edit.id) ?? []).flatMap((taker): [PlaceableEdit, Cut?][] =>
      taker.file === file ? [] : [[taker.edit, cuts.get(taker.edit.id)]],
    )
    const takenFrom = from.flatMap(([, cut]) => cut ?? [])
    // None takes anything while an undo is on its way to their pages.
    const brings = inHerWords(edit, takenFrom.length > 0 ? from : [])
    if (!cuts.has(edit.id) || brings === undefined) lost.add(edit.decision)
    if (takenFrom.length > 0)
      words.set(edit.id, {
        takenFrom,
        brings: brings === (edit.rebased ?? edit).replace ? undefined : brings,
      })
  }
  return { words, lost }
}
