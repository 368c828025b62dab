// Sentences that pages exchange or pass round, each within a paragraph that stays.

import { groupBy } from '../../values'
import { merged } from '../merge/merge'
import type { SuggestedEdit } from '../review'
import { linesBrought, linesTaken } from '../text/lines'
import { bareText, hasPhrase } from '../text/phrases'
import { SENTENCE_GAP } from '../text/sentenceGaps'
import { isNewTitle } from './moves'

const sentencesOf = (text: string) => text.split(SENTENCE_GAP)

function isWithinParagraph(edit: SuggestedEdit): boolean {
  const isParagraph = (text: string) => {
    const sentences = sentencesOf(text)
    return sentences.length > 1 && sentences.join(' ') === text && !text.includes('\n')
  }
  return isParagraph(edit.find) && isParagraph(edit.replace) && edit.style === undefined && !isNewTitle(edit)
}

interface Move {
  from: SuggestedEdit
  to: SuggestedEdit
  /** As it stands on its old page. */
  sentence: string
}

/** Of sentences that one edit takes from its page, and one of another page brings. */
function movesOfSentences(edits: readonly SuggestedEdit[]): Move[] {
  const ends = (linesOf: typeof linesTaken) => {
    const all = edits.flatMap((edit) => {
      const [find, replace] = [edit.find, edit.replace].map((text) => sentencesOf(text).join('\n')) as [string, string]
      return linesOf({ find, replace }).flatMap((sentence) => (hasPhrase(sentence) ? { edit, sentence } : []))
    })
    return groupBy(all, ({ sentence }) => bareText(sentence))
  }
  const coming = ends(linesBrought)
  return [...ends(linesTaken)].flatMap(([words, [{ edit: from, sentence }, ...others]]) => {
    const [to, ...more] = coming.get(words) ?? []
    const isMove = to && to.edit.page !== from.page && others.length + more.length === 0
    return isMove ? { from, to: to.edit, sentence } : []
  })
}

/** Those between edits that each take a sentence and bring one, so that none of them can be made first. */
function goingRound(moves: readonly Move[]): readonly Move[] {
  const [takers, bringers] = [new Set(moves.map(({ from }) => from)), new Set(moves.map(({ to }) => to))]
  const left = moves.filter(({ from, to }) => bringers.has(from) && takers.has(to))
  return left.length < moves.length ? goingRound(left) : moves
}

/**
 * By the edits that exchange sentences, what comes and what goes as changes of their own. By one change each, a page would
 * have to let its sentence go before the other has it.
 */
export function partedExchanges(edits: readonly SuggestedEdit[]): Map<SuggestedEdit | undefined, SuggestedEdit[]> {
  const moves = movesOfSentences(edits.filter(isWithinParagraph))
  const [goings, comings] = [groupBy(moves, ({ from }) => from), groupBy(moves, ({ to }) => to)]
  const parts = new Map<SuggestedEdit | undefined, SuggestedEdit[]>()
  for (const edit of new Set(goingRound(moves).map(({ from }) => from))) {
    const both = parted(edit, goings.get(edit) ?? [], comings.get(edit) ?? [])
    if (both) parts.set(edit, both)
  }
  return parts
}

/** What comes, with all else that the edit does, and what goes. Undefined if that is all, or could not go afterwards. */
function parted(edit: SuggestedEdit, going: readonly Move[], coming: readonly Move[]): SuggestedEdit[] | undefined {
  const [was, now] = [sentencesOf(edit.find), sentencesOf(edit.replace)]
  const goes = (sentence: string) => going.some((move) => move.sentence === sentence)
  const comes = new Set(coming.map(({ sentence }) => bareText(sentence)))
  const staying = now.filter((sentence) => !comes.has(bareText(sentence)))
  const withBoth = [...now]
  for (const [at, sentence] of [...was.entries()].reverse()) {
    if (!goes(sentence)) continue
    const before = was.slice(0, at).filter((one) => !goes(one)).length
    const next = now.indexOf(staying[before] ?? '')
    // What comes stands beside what stays, and so has its place when the other is gone.
    withBoth.splice(before === 0 ? 0 : next < 0 ? now.length : next, 0, sentence)
  }
  const comesFirst = { ...edit, replace: withBoth.join(' ') }
  const left = was.filter((sentence) => !goes(sentence)).join(' ')
  if (!left || !merged([edit.find], [left], [comesFirst.replace])) return undefined
  return [comesFirst, { ...edit, id: crypto.randomUUID(), replace: left }]
}
