// Edits of a review that move words between them, on whatever pages of the book. Each is made with the others or not at
// all.

import { cached, groupBy, groupsOf, tiedTogether, uniqueBy } from '../../values'
import { isChange, type SuggestedEdit } from '../review'
import { linesBrought, linesCut } from '../text/lines'
import type { TextBlock } from '../text/locate'
import { type Edit, isElsewhere, isNewTitle, movedBreaks, movedSentences } from './moves'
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
import {
  correctionSearch,
  isMostMoved,
  keepsMost,
  mayBeMoved,
  type PageTexts,
  rarityInBook,
  rarityOnPage,
  sentenceRarity,
  tellsMove,
} from './tellingPassages'

/** The author may since have put a paragraph on another page, or on the one to which the editor has moved it. */
const pageOf = ({ file = '', page }: SuggestedEdit) => `${page}\n${file}`

interface Side extends Passages {
  edit: SuggestedEdit
  page: string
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
  const page = new Map([['', blocks.flatMap(({ text, note }) => (note ? [] : text)).join('\n')]])
  const all = edits.map((edit, index) => ({ ...edit, id: edit.id ?? `${index}`, page: '', file: '', reason: '' }))
  const indexes = new Map(all.map(({ id }, index) => [id, index]))
  const here = all.filter((edit) => !isElsewhere(edit))
  const found = groupsOf(here, ({ by }) => by).flatMap((own) => withMoves(own, page, { orLikely }))
  // What the page has too often to tell a move may tell one in the book, where both are decided together.
  const pairs = [...all, ...found].flatMap(({ id, movesTo = [] }) =>
    movesTo.filter((to) => indexes.has(to)).map((to) => [indexes.get(id) ?? 0, indexes.get(to) ?? 0] as const),
  )
  const groups = tiedTogether([...pairs, ...movedBreaks(edits), ...(orLikely ? movedSentences(edits) : [])])
  return new Map([...groups].map(([index, group]) => [index, Math.min(...group)]))
}

/** All changes of which one may bring what the other takes out. Two may do so by chance. */
function possibleTies(changes: readonly Side[], texts: PageTexts, orLikely: boolean): Tie<Side>[] {
  const isMove = orLikely ? mayBeMoved : isMostMoved
  const cuts = changes.flatMap((taker) => [...taker.out].map(([key, out]) => ({ taker, key, out })))
  const takers = groupBy(cuts, ({ key }) => key)
  const cutsOn = groupBy(cuts, ({ taker }) => taker.page)
  const takersOn = cached((page: string) => groupBy(cutsOn.get(page) ?? [], ({ key }) => key))
  // Counting takes long, and where all is on one page, nothing asks.
  const rarity = cached((isSentence: boolean) => {
    const search = isSentence ? sentenceRarity : rarityInBook
    const coming = changes.flatMap(({ back }) => [...back].flatMap(([key, one]) => (takers.has(key) ? one : [])))
    return search(
      texts,
      coming.flatMap(({ kind, text }) => ((kind === 'sentence') === isSentence ? text : [])),
    )
  })
  const isRareOn = cached((file: string | undefined) =>
    rarityOnPage(
      texts.get(file ?? '') ?? '',
      changes.flatMap(({ edit, back }) => (edit.file === file ? [...back.values()] : [])),
      orLikely,
    ),
  )

  const isCorrected = correctionSearch((key) => takers.get(key)?.length === 1)
  return changes.flatMap((bringer) => {
    const { edit, page, back } = bringer
    const others = [...back].flatMap(([key, passage]) => {
      // A line that moves on its page does not come from another one that loses it too.
      const near = takersOn(page).get(key)
      const from = near ?? takers.get(key)
      const { kind, text, around: now } = passage
      const isSentence = kind === 'sentence'
      if (!from || !(near && !isSentence ? isRareOn(edit.file)(passage) : rarity(isSentence)(text))) return []
      return from.map(({ taker, out }) => {
        const isPartOfBoth = [out, passage].every(isPartOfSentence)
        return { taker, key, kind, text, was: out.around, now, isPartOfBoth }
      })
    })
    return [...groupBy(others, ({ taker }) => taker)].flatMap(([taker, telling]) => {
      // A word or two that one sentence loses and another gets are a correction of each.
      const areFew = () => new Set(telling.flatMap(({ text }) => text.split(' '))).size < LEAST_WORDS
      const isMovedHere = (one: Shared) => (!one.isPartOfBoth || !areFew()) && isMove(one, telling)
      // What moves on its page is decided at once, and so a new cut is of something else than what came before.
      if (taker.page === page && edit.outcome === 'accepted' && !taker.edit.outcome) return []
      const isTied =
        taker.edit.page === edit.page
          ? telling.some(taker !== bringer && taker.edit.find === edit.find ? keepsMost : isMovedHere)
          : tellsMove(telling, [taker.edit, edit]) || isCorrected(taker, bringer, telling)
      return isTied ? { taker, bringer, telling, shared: [...taker.out.keys()].filter((key) => back.has(key)) } : []
    })
  })
}

/** Ties each edit that takes words out to those that bring them back. */
export function withMoves(
  edits: readonly SuggestedEdit[],
  texts: PageTexts,
  { orLikely = false } = {},
): SuggestedEdit[] {
  const isPartOn = cached((file: string) =>
    quotesPartSearch((texts.get(file) ?? '').replace(/<[^<>]*>/g, '').split('\n')),
  )
  const changes = edits
    .filter((edit) => isChange(edit) && !isNewTitle(edit))
    .map((edit) => ({ edit, page: pageOf(edit), ...passagesOf(edit, isPartOn(edit.file ?? '')) }))
  const pairs = possibleTies(changes, texts, orLikely)
  // An editor may move a paragraph on that the author has taken from its first page already, or removed with it.
  const isOver = ({ taker: { edit } }: Tie<Side>) => Number(!!edit.outcome || !edit.file)
  // Two pages may have the same paragraph, and each move its own.
  const isFar = ({ taker, bringer }: Tie<Side>) => Number(taker.page !== bringer.page)
  pairs.sort((a, b) => isOver(a) - isOver(b) || likestFirst(a, b) || isFar(a) - isFar(b))
  const ties = [...(orLikely ? tiesOfCopies(pairs) : []), ...withoutChance(pairs)]
  const movesTo = new Map<SuggestedEdit, string[]>()
  for (const { taker, bringer } of [...ties, ...linesAlong(changes, ties)])
    movesTo.set(taker.edit, [...new Set([...(movesTo.get(taker.edit) ?? []), bringer.edit.id])])
  return edits.map((edit) => {
    const ids = movesTo.get(edit)
    return ids ? { ...edit, movesTo: ids } : edit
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

/**
 * What goes along with paragraphs that move from one page to another: the lines that the book has elsewhere too, such as
 * “Yes.”. By themselves, they would be cut from a dialogue that has stayed.
 */
function linesAlong(changes: readonly Side[], ties: readonly Tie<Side>[]) {
  const between = ties.filter(({ taker, bringer }) => taker.page !== bringer.page)
  if (between.length === 0) return []
  const byLine = (linesOf: (edit: SuggestedEdit) => string[]) => {
    const lines = changes.flatMap((change) => linesOf(change.edit).map((line) => ({ change, line, page: change.page })))
    return groupBy(lines, ({ page, line }) => `${page}\n${line}`)
  }
  const going = byLine(linesCut)
  const coming = byLine(linesBrought)
  const tied = new Set(between.map(({ taker }) => taker))
  return uniqueBy(between, ({ taker, bringer }) => `${taker.page}\n${bringer.page}`).flatMap(({ taker, bringer }) =>
    [...going].flatMap(([key, cuts]) => {
      const [{ page, line }] = cuts
      // One that moves on its page does not go to another.
      if (page !== taker.page || coming.has(key)) return []
      const places = coming.get(`${bringer.page}\n${line}`) ?? []
      return cuts.flatMap(({ change }) => {
        const place = places.shift()
        return place && !tied.has(change) ? { taker: change, bringer: place.change } : []
      })
    }),
  )
}
