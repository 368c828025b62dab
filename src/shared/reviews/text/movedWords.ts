// Changes between which words move: one takes out what another brings. Made alone, each would lose or double them.

import { groupBy, tiedTogether } from '../../values'
import { type Change, linesOf } from './lines'
import { bareText, LONG_RUN, phrasesIn, wordsIn } from './phrases'
import { SENTENCE_GAP } from './sentenceGaps'

/** Whole sentences, and so many words in a row that they do not come and go by chance. */
function runsIn(text: string): Set<string> {
  const sentences = linesOf(text).flatMap((line) => line.split(SENTENCE_GAP).flatMap((one) => bareText(one) || []))
  return new Set([...sentences, ...phrasesIn(wordsIn(text), LONG_RUN)])
}

/** For each change that moves words to or from others, all that do so together. What comes or goes twice tells nothing. */
export function movedTogether<T extends Change>(changes: readonly T[]): Map<T, readonly T[]> {
  const runs = changes.map((change) => {
    const [was, now] = [runsIn(change.find), runsIn(change.replace)]
    return { change, gone: [...was].filter((run) => !now.has(run)), come: [...now].filter((run) => !was.has(run)) }
  })
  const by = (side: 'gone' | 'come') =>
    groupBy(
      runs.flatMap((one) => one[side].map((run) => ({ run, change: one.change }))),
      ({ run }) => run,
    )
  const comings = by('come')
  const pairs = [...by('gone')].flatMap(([run, [taker, ...others]]) => {
    const [bringer, ...more] = comings.get(run) ?? []
    return bringer && others.length + more.length === 0 ? [[taker.change, bringer.change] as const] : []
  })
  return tiedTogether(pairs)
}

/** Those of the edits that move words to or from changes which only the author can make. */
export function halfMoves<T extends Change>(edits: readonly T[], byHand: readonly Change[]): Set<T> {
  if (byHand.length === 0) return new Set()
  const moves = movedTogether<Change>([...edits, ...byHand])
  const tied = new Set(byHand.flatMap((change) => moves.get(change) ?? []))
  return new Set(edits.filter((edit) => tied.has(edit)))
}
