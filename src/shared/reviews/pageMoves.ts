// Paragraphs that one edit takes from its page and another brings to its own. Those on one page are in `moves.ts`.

import { alignedStretches, PARAGRAPH_BREAK } from './align'
import { wordsIn } from './moves'
import type { SuggestedEdit } from './review'
import { linesOf } from './suggestionEdits'

type Edit = Pick<SuggestedEdit, 'page' | 'find' | 'replace' | 'style'>

interface PageMove {
  /** The paragraph's words, by which `wordsOf` knows it. */
  words: string
  /** The indexes of the two edits. */
  taker: number
  bringer: number
}

const wordsOf = (line: string) => wordsIn(line).join(' ')

function pageMovesOf(edits: readonly Edit[]): PageMove[] {
  const [takers, bringers] = [new Map<string, number[]>(), new Map<string, number[]>()]
  for (const [index, { find, replace, style }] of edits.entries()) {
    if (style !== undefined) continue
    const [was, now] = [new Set(linesOf(find).map(wordsOf)), new Set(linesOf(replace).map(wordsOf))]
    for (const words of was) if (words && !now.has(words)) takers.set(words, [...(takers.get(words) ?? []), index])
    for (const words of now) if (words && !was.has(words)) bringers.set(words, [...(bringers.get(words) ?? []), index])
  }
  return [...takers].flatMap(([words, [taker = -1, ...others]]) => {
    const [bringer = -1, ...more] = bringers.get(words) ?? []
    const isMove = bringer >= 0 && others.length + more.length === 0 && edits[taker]?.page !== edits[bringer]?.page
    return isMove ? { words, taker, bringer } : []
  })
}

/**
 * For each edit that takes a paragraph away, the edits by which that comes in on other pages. An edit never waits for
 * one that itself waits for others.
 */
export function movesBetweenPages(edits: readonly Edit[]): Map<number, number[]> {
  const waiting = new Map<number, number[]>()
  for (const { taker, bringer } of pageMovesOf(edits)) {
    const isAwaited = [...waiting.values()].some((awaited) => awaited.includes(taker))
    if (!waiting.has(bringer) && !isAwaited) waiting.set(taker, [...(waiting.get(taker) ?? []), bringer])
  }
  return waiting
}

/**
 * Where pages have exchanged paragraphs, one edit takes one away and puts another in its place. It is parted in two, the
 * first of which only brings: or no page could wait until its paragraph stands on the other.
 */
export function partExchanges(edits: readonly SuggestedEdit[]): SuggestedEdit[] {
  const moves = pageMovesOf(edits)
  return edits.flatMap((edit, index) => {
    const brought = new Set(moves.flatMap(({ words, bringer }) => (bringer === index ? words : [])))
    if (brought.size === 0 || !moves.some(({ taker }) => taker === index)) return edit
    const [was, now] = [linesOf(edit.find), linesOf(edit.replace)]
    const isBrought = (line: string) => brought.has(wordsOf(line))
    const withBoth = alignedStretches(was, now).flatMap(({ gone, came }) => [
      ...now.slice(...came).filter(isBrought),
      ...was.slice(...gone),
    ])
    const rest = now.filter((line) => !isBrought(line))
    return [
      { ...edit, replace: withBoth.join(PARAGRAPH_BREAK) },
      { ...edit, id: crypto.randomUUID(), replace: rest.join(PARAGRAPH_BREAK) },
    ]
  })
}
