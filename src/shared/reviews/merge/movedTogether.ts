// Changes between which words move: one takes out what another brings. Made alone, each would lose or double them.

import { groupBy, tiedTogether } from '../../values'
import { type Change, linesOf } from '../text/lines'
import { bareText, isTelling, LONG_RUN, phraseSearch, phrasesIn, wordsIn } from '../text/phrases'
import { sameSentences, sentencesOf, textsIn } from './passages'

/** Passages that have no three words in a row in common may be others. */
export const shareWords = (one: string, other: string) => [...phrasesIn(wordsIn(one))].some(phraseSearch(other))

/** Whole sentences, and runs of words that do not come and go by chance. */
function runsIn(text: string): string[] {
  const words = wordsIn(text)
  const runs = words.slice(LONG_RUN - 1).map((_, index) => words.slice(index, index + LONG_RUN))
  const telling = runs.flatMap((run) => (run.some(isTelling) ? run.join(' ') : []))
  // Not to be taken for a run of the same words in a longer one.
  const sentences = textsIn(text).map((sentence) => `${bareText(sentence) || sentence.trim()}.`)
  return [...sentences, ...telling]
}

/** Sentences that go from one change to another, and may be corrected. */
function movedSentences<T extends Change>(changes: readonly T[]): [T, T][] {
  const [was, now] = [changes.map(({ find }) => linesOf(find)), changes.map(({ replace }) => linesOf(replace))]
  return sameSentences(sentencesOf(was), sentencesOf(now)).flatMap(([one, same]): [T, T][] => {
    const isMove = one.page !== same.page && shareWords(one.text, same.text)
    return isMove ? [[changes[one.page] as T, changes[same.page] as T]] : []
  })
}

const countsOf = (parts: readonly string[]) =>
  new Map([...groupBy(parts, (part) => part)].map(([part, { length }]) => [part, length]))

/** What one change loses and another gets of the parts of their texts. What comes or goes twice tells nothing. */
function exchanged<T extends Change>(changes: readonly T[], partsIn: (text: string) => string[]): [T, T][] {
  const parts = changes.map((change) => {
    const [was, now] = [countsOf(partsIn(change.find)), countsOf(partsIn(change.replace))]
    const moreIn = (one: typeof was, other: typeof was) =>
      [...one].flatMap(([part, times]) => (times > (other.get(part) ?? 0) ? part : []))
    return { change, gone: moreIn(was, now), come: moreIn(now, was) }
  })
  const by = (side: 'gone' | 'come') =>
    groupBy(
      parts.flatMap((one) => one[side].map((part) => ({ part, change: one.change }))),
      ({ part }) => part,
    )
  const comings = by('come')
  return [...by('gone')].flatMap(([part, [taker, ...others]]): [T, T][] => {
    const [bringer, ...more] = comings.get(part) ?? []
    return bringer && others.length + more.length === 0 ? [[taker.change, bringer.change]] : []
  })
}

/** Of the words that one change loses, or of those that the other gets, this share must be the same. */
const LEAST_MOVED = 0.25

/**
 * The changes between which words move, in pairs of the one that loses them and the one that gets them. Given their page, those
 * between which a single word may: one that stands there once can be told from all others. But some word of a long paragraph is
 * in any new one.
 */
export function movesBetween<T extends Change>(changes: readonly T[], page?: string): [T, T][] {
  if (changes.length < 2) return []
  if (page === undefined) return [...movedSentences(changes), ...exchanged(changes, runsIn)]
  const times = countsOf(wordsIn(page))
  const words = exchanged(changes, (text) =>
    wordsIn(text).filter((word) => isTelling(word) && (times.get(word) ?? 0) < 2),
  )
  return [...groupBy(words, ([taker]) => taker).values()].flatMap((ofTaker) =>
    [...groupBy(ofTaker, ([, bringer]) => bringer).values()].flatMap((pairs) => {
      const [taker, bringer] = pairs[0] as [T, T]
      const [gone, come] = [wordsLost(taker), wordsLost({ find: bringer.replace, replace: bringer.find })]
      return pairs.length >= Math.min(gone, come) * LEAST_MOVED ? [[taker, bringer]] : []
    }),
  )
}

/** For each change that moves words to or from others, all that do so together. */
export const movedTogether = <T extends Change>(changes: readonly T[]): Map<T, readonly T[]> =>
  tiedTogether(movesBetween(changes))

/** Those of the edits that move words to or from changes which only the author can make. */
export function halfMoves<T extends Change>(edits: readonly T[], byHand: readonly Change[]): Set<T> {
  if (byHand.length === 0) return new Set()
  const moves = movedTogether<Change>([...edits, ...byHand])
  const tied = new Set(byHand.flatMap((change) => moves.get(change) ?? []))
  return new Set(edits.filter((edit) => tied.has(edit)))
}

/**
 * Whether edits that move words between them would lose or double some, made in the author's `own` words. Where she has
 * joined what the editor moves to the place to which he moves it, it looks as if it had been brought there already; and where
 * she has taken it out, his other changes beside it can still be made.
 */
export function losesOrDoubles(ends: readonly { edit: Change; own: Change }[]): boolean {
  const lost = lostWords(ends.map(({ edit }) => edit))
  return [...lostWords(ends.map(({ own }) => own))].some(([word, here]) => {
    const times = lost.get(word) ?? 0
    return here > Math.max(0, times) || here < Math.min(0, times)
  })
}

const wordsLost = (edit: Change) => [...lostWords([edit]).values()].filter((times) => times > 0).length

/** How often each word goes. Below zero, it comes. */
function lostWords(edits: readonly Change[]): Map<string, number> {
  const lost = new Map<string, number>()
  const count = (text: string, times: number) => {
    for (const word of wordsIn(text)) lost.set(word, (lost.get(word) ?? 0) + times)
  }
  for (const { find, replace } of edits) {
    count(find, 1)
    count(replace, -1)
  }
  return lost
}
