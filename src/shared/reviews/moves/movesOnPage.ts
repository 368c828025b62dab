// Edits of a page that move words between them. Each is made with the others or not at all.

import { groupBy, groupsOf, tiedTogether } from '../../values'
import type { TextBlock } from '../text/locate'
import { type Edit, isElsewhere, movedBreaks, movedSentences } from './moves'
import {
  isPartOfSentence,
  LEAST_WORDS,
  likestFirst,
  type Passages,
  passagesOf,
  quotesPartSearch,
  type Shared,
  type Tie,
  withoutChance,
} from './passages'
import { isMostMoved, keepsMost, mayBeMoved, rarityOnPage, sentenceRarity } from './tellingPassages'

interface Side extends Passages {
  index: number
  edit: Edit
}

/**
 * For each edit of a page that moves words to or from others, the index of the first of them. `orLikely` takes those that may
 * do so, too: where one of them cannot be made, the other might lose or double words.
 */
export function movesOf(
  blocks: readonly TextBlock[],
  edits: readonly Edit[],
  { orLikely = false } = {},
): Map<number, number> {
  const page = blocks.flatMap(({ text, note }) => (note ? [] : text)).join('\n')
  const isPart = quotesPartSearch(page.split('\n'))
  const here = edits.flatMap((edit, index): Side | [] =>
    isElsewhere(edit) ? [] : { index, edit, ...passagesOf(edit, isPart) },
  )
  const found = groupsOf(here, ({ edit }) => edit.by).flatMap((own) => tiesAmong(own, page, orLikely))
  // What the page has too often to tell a move may tell one in the book, where both are decided together.
  const indexes = new Map(edits.map(({ id }, index) => [id, index]))
  const known = edits.flatMap(({ movesTo = [] }, index) =>
    movesTo.flatMap((id) => [indexes.get(id) ?? []].flat().map((to) => [index, to] as const)),
  )
  const groups = tiedTogether([
    ...known,
    ...found.map(({ taker, bringer }) => [taker.index, bringer.index] as const),
    ...movedBreaks(edits),
    ...(orLikely ? movedSentences(edits) : []),
  ])
  return new Map([...groups].map(([index, group]) => [index, Math.min(...group)]))
}

/** The changes of one person that take words out, each with those that bring them back. */
function tiesAmong(changes: readonly Side[], page: string, orLikely: boolean): Tie<Side>[] {
  const ties = possibleTies(changes, page, orLikely).sort(likestFirst)
  return [...(orLikely ? tiesOfCopies(ties) : []), ...withoutChance(ties)]
}

/** All changes of which one may bring what the other takes out. Two may do so by chance. */
function possibleTies(changes: readonly Side[], page: string, orLikely: boolean): Tie<Side>[] {
  const isMove = orLikely ? mayBeMoved : isMostMoved
  const takers = groupBy(
    changes.flatMap((taker) => [...taker.out].map(([key, out]) => ({ taker, key, out }))),
    ({ key }) => key,
  )
  const coming = changes.flatMap(({ back }) => [...back.values()])
  const isRare = rarityOnPage(page, coming, orLikely)
  const isRareSentence = sentenceRarity(
    page,
    coming.flatMap(({ kind, text }) => (kind === 'sentence' ? text : [])),
  )
  return changes.flatMap((bringer) => {
    const others = [...bringer.back].flatMap(([key, passage]) => {
      const { kind, text, around: now } = passage
      const from = takers.get(key)
      if (!from || !(kind === 'sentence' ? isRareSentence(text) : isRare(passage))) return []
      return from.map(({ taker, out }) => {
        const isPartOfBoth = [out, passage].every(isPartOfSentence)
        return { taker, key, kind, text, was: out.around, now, isPartOfBoth }
      })
    })
    return [...groupBy(others, ({ taker }) => taker)].flatMap(([taker, telling]) => {
      // A word or two that one sentence loses and another gets are a correction of each.
      const areFew = () => new Set(telling.flatMap(({ text }) => text.split(' '))).size < LEAST_WORDS
      const isMovedHere = (one: Shared) => (!one.isPartOfBoth || !areFew()) && isMove(one, telling)
      const areAlike = taker !== bringer && taker.edit.find === bringer.edit.find
      const isTied = telling.some(areAlike ? keepsMost : isMovedHere)
      return isTied
        ? { taker, bringer, telling, shared: [...taker.out.keys()].filter((key) => bringer.back.has(key)) }
        : []
    })
  })
}

/**
 * Of a line that goes once and comes twice, or the other way round, the author may have changed any. One that does both several
 * times is a refrain, and each of them as good as the next.
 */
function tiesOfCopies(pairs: readonly Tie<Side>[]): Tie<Side>[] {
  const ofLines = pairs.flatMap((tie) =>
    tie.taker === tie.bringer ? [] : tie.telling.flatMap(({ kind, key }) => (kind === 'line' ? { key, tie } : [])),
  )
  return [...groupBy(ofLines, ({ key }) => key).values()].flatMap((all) => {
    const ties = all.map(({ tie }) => tie)
    const [takers, bringers] = [new Set(ties.map(({ taker }) => taker)), new Set(ties.map(({ bringer }) => bringer))]
    return (takers.size === 1) === (bringers.size === 1) ? [] : ties
  })
}
