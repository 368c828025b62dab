// Paragraphs that an editor moves within their page, while the author writes in them: they go, and come, in her words.

import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { merged } from '../../../../shared/reviews/merge/merge'
import { broughtNow } from '../../../../shared/reviews/moves/pageMoves'
import { isMostLeft } from '../../../../shared/reviews/text/heirs'
import { linesOf, PARAGRAPH_BREAK } from '../../../../shared/reviews/text/lines'
import { withoutNewObjects } from '../../../../shared/reviews/text/suggestionEdits'
import { cached } from '../../../../shared/values'
import { editsAt } from '../accepting/applySuggestion'
import { widened } from '../ranges'
import { isShown, type SuggestionItem } from '../suggestionItem'
import { textBetweenBlocks, textsAround, wordBlocksOf } from '../textBlocks'
import type { CutWords } from './cutWords'
import type { End } from './halfMoves'

/**
 * A paragraph that goes, as she has it now, be it as several, or joined to others. Undefined where it is gone. `isLeft` unless
 * she has written another in its place.
 */
export function paragraphsNow({ doc, mapping }: Transaction, { gone, insert, isBlock, ...was }: CutWords) {
  if (!isBlock || insert) return undefined
  const written = widened({ mapping }, was)
  // Not with what she has put between it and the next one.
  const blocks = wordBlocksOf(doc, mapping.map(was.from, 1), mapping.map(was.to, -1))
  const [first, last] = [blocks[0], blocks.at(-1)]
  if (!first || !last) return undefined
  const [start, to] = [Math.max(first.pos, written.from), Math.min(last.pos + last.text.length, written.to)]
  const all = textBetweenBlocks(doc, start, to)
  const [before, behind] = textsAround(doc, { from: start, to })
  // Between two others, one space stays.
  const own = before.trim() && behind.trim() ? all.trimStart() : all
  const from = to - own.length
  const isLeft = own === gone || isMostLeft(linesOf(gone), linesOf(own))
  return { edit: { from, to, gone: own, insert }, isLeft }
}

const isLive = (now: End['now']): now is SuggestionItem => !!now && now !== 'made' && isShown(now)

/** The paragraphs that it takes out, also where she has joined others to them. */
function taken({ edits, original, places }: SuggestionItem): string {
  const all = linesOf(original)
  const lines = places
    ? places.flatMap((place) =>
        'gone' in place && place.isBlock && !place.insert ? linesOf(original.slice(place.from, place.to)) : [],
      )
    : edits.flatMap(({ gone, insert }) => (insert ? [] : linesOf(gone).filter((line) => all.includes(line))))
  return lines.join(PARAGRAPH_BREAK)
}

/**
 * Where she has written in a paragraph that moves, it comes so. While that does not fit what he has corrected there, the move
 * waits, and the marks of his other paragraphs stay.
 */
export function followMoves({ doc, docChanged }: Transaction, all: readonly End[]): readonly End[] {
  const isRewritten = ({ item, now }: End) =>
    !!item.move && isLive(now) && now.edits !== item.edits && (!isShown(item) || taken(now) !== taken(item))
  const moves = new Set(all.flatMap((end) => (isRewritten(end) ? end.item.move : [])))
  if (moves.size === 0) return all
  const inHers = cached((move: string | undefined) =>
    broughtInHers(
      doc,
      all.flatMap(({ item, now }) => (isLive(now) && item.move === move ? now : [])),
    ),
  )
  return all.map((end) => {
    const { item, now } = end
    if (!moves.has(item.move) || !isLive(now)) return end
    const brought = inHers(item.move)
    if (brought.size > 0) return { item, now: brought.get(now) ?? now }
    if (!isRewritten(end) || !taken(now)) return end
    return { item, now: docChanged ? { ...now, replace: now.original, edits: [] } : undefined }
  })
}

/** For the suggestions of one move that bring its paragraphs, what they are now. */
function broughtInHers(doc: Node, moving: readonly SuggestionItem[]): Map<SuggestionItem, SuggestionItem> {
  const page = ''
  const cuts = moving.map((now) => {
    const [find, own] = [now.asPlaced ?? now, now].map(taken) as [string, string]
    return { page, find, replace: '', rebased: { find: own, replace: '' } }
  })
  const isChanged = cuts.some(({ find, rebased }) => find !== rebased.find)
  return new Map(
    moving.flatMap((now) => {
      const { asPlaced = now, original, emph } = now
      const { original: find, replace } = asPlaced
      const words = isChanged ? broughtNow([], { page, find, replace }, cuts) : replace
      if (words === undefined || emph?.length) return []
      // She may have written beside their new place, too.
      const both = original === find ? words : merged(...sides(find, words, original))?.join(PARAGRAPH_BREAK)
      if (both === undefined) return []
      const wanted = withoutNewObjects(original, both)
      return [[now, { ...now, asPlaced, replace: wanted, edits: editsAt(doc, now, wanted), places: undefined }]]
    }),
  )
}

const sides = (...texts: [string, string, string]) => texts.map(linesOf) as [string[], string[], string[]]
