// Edits of a review that move words between them, on whatever pages of the book. Each is made with the others or not at
// all.

import { cached, groupBy, uniqueBy } from '../values'
import { lcsPairs } from './lcs'
import {
  isNewTitle,
  joined,
  LONG_RUN,
  likestFirst,
  partSearch,
  passagesOf,
  phrasesIn,
  rarityOn,
  type Tie,
  withoutChance,
  wordsIn,
} from './moves'
import { type DraftEdit, isChange, type SuggestedEdit } from './review'
import { endsSentence } from './sentenceGaps'
import { type Change, linesBrought, linesTaken, suggestionEdits } from './suggestionEdits'

/** The book's pages, by file. */
export type PageTexts = ReadonlyMap<string, string>

/** The author may since have put a paragraph on another page, or on the one to which the editor has moved it. */
const pageOf = ({ file = '', page }: SuggestedEdit) => `${page}\n${file}`

interface Side {
  edit: SuggestedEdit
  page: string
  /** What it takes out, and what it brings back. */
  out: ReadonlySet<string>
  back: ReadonlySet<string>
}

/** Ties each edit that takes words out to those that bring them back, be it a `loneWord` that stays on its page. */
export function withMoves(
  edits: readonly SuggestedEdit[],
  texts: PageTexts,
  { loneWord = true } = {},
): SuggestedEdit[] {
  const isPartOn = cached((file: string) => partSearch((texts.get(file) ?? '').replace(/<[^>]*>/g, '').split('\n')))
  const changes = edits
    .filter((edit) => isChange(edit) && !isNewTitle(edit))
    .map((edit) => ({ edit, page: pageOf(edit), ...passagesOf(edit, isPartOn(edit.file ?? '')) }))
  const cuts = changes.flatMap((taker) => [...taker.out].map((passage) => ({ taker, passage })))
  const takers = groupBy(cuts, ({ passage }) => passage)
  const takersOn = groupBy(cuts, ({ taker, passage }) => `${taker.page}\n${passage}`)
  const isRareInBook = rarityInBook(
    texts,
    changes.flatMap(({ back }) => [...back].filter((passage) => takers.has(passage))),
  )
  const isRareOn = cached((file: string | undefined) =>
    rarityOn(
      (texts.get(file ?? '') ?? '').split('\n').map((text) => ({ pos: 0, text })),
      changes.flatMap(({ edit, back }) => (edit.file === file ? [...back] : [])),
    ),
  )

  const longestIn = cached(longestByWord)
  const replacesPhrase = cached((edit: SuggestedEdit) => onlyReplaces(edit) && !endsSentence(edit.find))
  /** Whether a short passage has gone to another page and was corrected: at least half of it is left. */
  function isCorrected(taker: Side, bringer: Side, passages: readonly string[]): boolean {
    if (replacesPhrase(taker.edit) && replacesPhrase(bringer.edit)) return false
    return passages.some((passage) => {
      // What several edits take out tells of none.
      if (takers.get(passage)?.length !== 1) return false
      const words = passage.trim().split(' ')
      // Either may stand in the place of other words.
      const [was, now] = [taker.out, bringer.back].map((keys) => longestIn(keys).get(words[0] ?? ''))
      const whole = was ?? now
      if (whole && words.length > 1 && words.length * 2 >= whole.length) return true
      return !!was && !!now && lcsPairs(was, now).length * 2 >= Math.max(was.length, now.length)
    })
  }

  const pairs = changes.flatMap((bringer) => {
    const { edit, page, back } = bringer
    const others = [...back].flatMap((passage) => {
      if (!takers.has(passage)) return []
      // A line that moves on its page does not come from another one that loses it too.
      const near = takersOn.get(`${page}\n${passage}`)
      if (near && isRareOn(edit.file)(passage)) return near
      return (isRareInBook(passage) && takers.get(passage)) || []
    })
    return [...groupBy(others, ({ taker }) => taker)].flatMap(([taker, telling]) => {
      const passages = telling.map(({ passage }) => passage)
      const isOnPage = taker.edit.page === edit.page && (loneWord || passages.some((key) => key.includes(' ')))
      const isTied =
        isOnPage ||
        tellsMove(passages, [taker.edit, edit]) ||
        (taker.edit.page !== edit.page && isCorrected(taker, bringer, passages))
      const shared = [...taker.out].filter((passage) => back.has(passage))
      return isTied ? { taker, bringer, telling: passages, shared } : []
    })
  })
  const movesTo = new Map<SuggestedEdit, string[]>()
  // An editor may move a paragraph on that the author has taken from its first page already, or removed with it.
  const isOver = ({ taker: { edit } }: (typeof pairs)[number]) => Number(!!edit.outcome || !edit.file)
  // Two pages may have the same paragraph, and each move its own.
  const isFar = ({ taker, bringer }: (typeof pairs)[number]) => Number(taker.page !== bringer.page)
  pairs.sort((a, b) => isOver(a) - isOver(b) || likestFirst(a, b) || isFar(a) - isFar(b))
  const ties = withoutChance(pairs)
  for (const { taker, bringer } of [...ties, ...linesAlong(changes, ties)])
    movesTo.set(taker.edit, [...new Set([...(movesTo.get(taker.edit) ?? []), bringer.edit.id])])
  return edits.map((edit) => {
    const ids = movesTo.get(edit)
    return ids ? { ...edit, movesTo: ids } : edit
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
  const going = byLine((edit) => (linesBrought(edit).length > 0 ? [] : linesTaken(edit)))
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

/** The edits that move words to or from changes which only the author can make. Made alone, they would lose or double them. */
export function halfMoves(edits: readonly DraftEdit[], byHand: readonly Change[], texts: PageTexts): Set<DraftEdit> {
  if (byHand.length === 0) return new Set()
  const changes = [...edits, ...byHand.map(({ find, replace }) => ({ find, replace, page: '', reason: '' }))]
  const tied = withMoves(
    changes.map((change, index) => ({ ...change, id: `${index}` })),
    texts,
  )
  const isByHand = (id: string) => Number(id) >= edits.length
  const comesFromHand = new Set(tied.slice(edits.length).flatMap(({ movesTo = [] }) => movesTo))
  const isHalf = (_: unknown, index: number) => !!tied[index]?.movesTo?.some(isByHand) || comesFromHand.has(`${index}`)
  const halves = edits.filter(isHalf)
  const left = edits.filter((edit) => !halves.includes(edit))
  // What moves between those and others is to do by hand, too.
  return new Set([...halves, ...halfMoves(left, halves, texts)])
}

/**
 * Of an editor's many changes in a book, two may well have a word or a pair of words in common. Those that only put words in
 * the place of others may have more, as where each date becomes the next one.
 */
export function tellsMove(passages: readonly string[], ends: readonly SuggestedEdit[]): boolean {
  const whole = passages.filter((key) => key.startsWith(' '))
  if (whole.some((key) => key.split(' ').length > LONG_RUN)) return true
  const isTold = whole.length > 0 || passages.filter((key) => key.includes(' ')).length > 1
  return isTold && !ends.every(onlyReplaces)
}

/** For each word of these passages, the longest with it. */
function longestByWord(passages: ReadonlySet<string>): Map<string, readonly string[]> {
  const whole = [...passages].filter((key) => key.startsWith(' ')).sort((a, b) => a.length - b.length)
  return new Map(
    whole.flatMap((key) => {
      const words = key.trim().split(' ')
      return words.map((word) => [word, words] as const)
    }),
  )
}

function onlyReplaces({ find, replace }: SuggestedEdit): boolean {
  return suggestionEdits(find, replace).every(({ gone, insert }) => gone.trim() && insert.trim())
}

/** Whether the book has a passage at most once. A long line and its copies count as one. */
export function rarityInBook(texts: PageTexts, passages: readonly string[]): (passage: string) => boolean {
  if (passages.length === 0) return () => true
  // Longer ones are told by the runs of words in them.
  const runsOf = (passage: string) => {
    const words = passage.trim().split(' ')
    return words.length > LONG_RUN ? [...phrasesIn(words, LONG_RUN)] : [words.join(' ')]
  }
  const counts = new Map(passages.flatMap(runsOf).map((run) => [run, 0]))
  const firstWords = new Set([...counts.keys()].map((run) => run.replace(/ .*/, '')))
  const lines = [...texts.values()].flatMap((text) => text.split('\n')).map(wordsIn)
  for (const words of uniqueBy(lines, (words) => (words.length < LONG_RUN ? words : words.join(' '))))
    for (const [start, first] of words.entries()) {
      if (!firstWords.has(first)) continue
      const most = Math.min(words.length, start + LONG_RUN)
      for (let end = start + 1, run = first; end <= most; run += ` ${words[end++]}`) {
        const count = counts.get(run)
        if (count !== undefined) counts.set(run, count + 1)
      }
    }
  return (passage) => runsOf(passage).some((run) => (counts.get(run) ?? 0) <= 1)
}

/**
 * By the ids of edits that take words away, those of the edits that must bring them to other pages first. Edits of one
 * page that move words between them wait together, and never for one that itself waits.
 */
export function awaitedEdits(edits: readonly SuggestedEdit[]): Map<string, readonly string[]> {
  const byId = new Map(edits.map((edit) => [edit.id, edit]))
  const moves = edits.flatMap((from) =>
    (from.movesTo ?? []).flatMap((id) => {
      const to = byId.get(id)
      return to ? { from, to, isOnPage: pageOf(from) === pageOf(to) } : []
    }),
  )
  const groups = joined(moves.flatMap(({ from, to, isOnPage }) => (isOnPage ? [[from, to] as const] : [])))
  const groupOf = (edit: SuggestedEdit) => groups.get(edit) ?? [edit]
  const waiting = new Map<string, readonly string[]>()
  const awaited = new Set<string>()
  for (const { from, to, isOnPage } of moves) {
    if (isOnPage || waiting.has(to.id) || awaited.has(from.id)) continue
    for (const { id } of groupOf(to)) awaited.add(id)
    for (const { id } of groupOf(from)) waiting.set(id, [...new Set([...(waiting.get(id) ?? []), to.id])])
  }
  return waiting
}
