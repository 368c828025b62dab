// Paragraphs that an editor moves within their page, while the author writes in them: they go, and come, in her words.

import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { keptShare } from '../../../shared/reviews/heirs'
import { linesOf, PARAGRAPH_BREAK } from '../../../shared/reviews/lines'
import { merged } from '../../../shared/reviews/merge'
import { broughtNow } from '../../../shared/reviews/pageMoves'
import { LEAST_STANDING } from '../../../shared/reviews/phrases'
import { withoutNewObjects } from '../../../shared/reviews/suggestionEdits'
import { cached } from '../../../shared/values'
import { editsAt } from './applySuggestion'
import type { CutWords } from './cutWords'
import type { End } from './halfMoves'
import { type Range, widened } from './ranges'
import { isShown, type SuggestionItem } from './suggestionItem'
import { textBetweenBlocks, textsAround } from './textBlocks'

/** Whole paragraphs that go, as she has them now. Undefined if they are as they were, or no paragraphs by themselves. */
export function paragraphsNow({ doc, mapping }: Transaction, was: Range, cut: CutWords): CutWords | undefined {
  const isWhole = cut.isBlock && !cut.insert && !textsAround(doc, widened({ mapping }, was)).join('').trim()
  // Not with what she has put between them and the next ones.
  const [$from, $to] = [doc.resolve(mapping.map(was.from, 1)), doc.resolve(mapping.map(was.to, -1))]
  if (!isWhole || !$from.parent.isTextblock || !$to.parent.isTextblock || $from.pos > $to.pos) return undefined
  const [from, to] = [$from.start(), $to.end()]
  const [words, own] = [cut.gone.trim(), textBetweenBlocks(doc, from, to)]
  return own && own !== words ? { ...cut, from, to, gone: cut.gone.replace(words, () => own) } : undefined
}

/** Whether she has only corrected them, and not written others in their place. */
export const isStill = (was: CutWords, own: CutWords) =>
  keptShare(linesOf(was.gone), linesOf(own.gone)) >= LEAST_STANDING

const isLive = (now: End['now']): now is SuggestionItem => !!now && now !== 'made' && isShown(now)

/** The paragraphs that it takes out. */
function taken({ edits, original }: SuggestionItem): string {
  const whole = edits.filter(({ gone, insert }) => !insert && (gone.includes('\n') || gone === original))
  return whole.flatMap(({ gone }) => linesOf(gone)).join(PARAGRAPH_BREAK)
}

/**
 * With the words that they bring as she has them where they go. While those do not fit what he has corrected in them, the
 * move waits.
 */
export function withOwnWords({ doc, docChanged }: Transaction, all: readonly End[]): readonly End[] {
  const isRewritten = ({ item, now }: End) =>
    !!item.move && isLive(now) && now.edits !== item.edits && taken(now) !== taken(item)
  const moves = new Set(all.flatMap((end) => (isRewritten(end) ? end.item.move : [])))
  if (moves.size === 0) return all
  const inHers = cached((move: string | undefined) =>
    broughtInHers(
      doc,
      all.flatMap(({ now }) => (isLive(now) && now.move === move ? now : [])),
    ),
  )
  return all.map((end) => {
    const { item, now } = end
    if (!moves.has(item.move) || !isLive(now)) return end
    const brought = inHers(item.move)
    if (brought.size > 0) return { item, now: brought.get(now) ?? now }
    return taken(now) ? { item, now: docChanged ? { ...now, replace: now.original, edits: [] } : undefined } : end
  })
}

/** Of the suggestions of one move, those that bring something. */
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
