// Which passages tell that words have moved from one page of the book to another, and which are there by chance.

import { cached, uniqueBy } from '../values'
import { lcsPairs } from './lcs'
import { LONG_RUN, type Passages, phrasesIn, wordsIn } from './moves'
import type { SuggestedEdit } from './review'
import { endsSentence } from './sentenceGaps'
import { suggestionEdits } from './suggestionEdits'

/** The book's pages, by file. */
export type PageTexts = ReadonlyMap<string, string>

interface Side extends Passages {
  edit: SuggestedEdit
}

/**
 * Of an editor's many changes in a book, two may well have a word or a pair of words in common. Those that only put words in
 * the place of others may have more, as where each date becomes the next one.
 */
export function tellsMove(passages: readonly string[], ends: readonly SuggestedEdit[]): boolean {
  const whole = passages.filter((key) => key.startsWith(' '))
  if (whole.some((key) => key.trim().split(' ').length >= LONG_RUN)) return true
  const isTold = whole.length > 0 || passages.filter((key) => key.includes(' ')).length > 1
  return isTold && !ends.every(onlyReplaces)
}

/** Returns whether a short passage has gone from one edit to another and was corrected: at least half of it is left. */
export function correctionSearch(changes: readonly Side[]) {
  const times = new Map<string, number>()
  for (const { out } of changes) for (const passage of out.keys()) times.set(passage, (times.get(passage) ?? 0) + 1)
  const longestIn = cached(longestByWord)
  const replacesPhrase = cached((edit: SuggestedEdit) => onlyReplaces(edit) && !endsSentence(edit.find))
  return (taker: Side, bringer: Side, shared: readonly string[]): boolean => {
    if (replacesPhrase(taker.edit) && replacesPhrase(bringer.edit)) return false
    return shared.some((passage) => {
      // What several edits take out tells of none.
      if (times.get(passage) !== 1) return false
      const words = passage.trim().split(' ')
      // Either may stand in the place of other words.
      const [was, now] = [taker.out, bringer.back].map((keys) => longestIn(keys).get(words[0] ?? ''))
      const whole = was ?? now
      if (whole && words.length > 1 && words.length * 2 >= whole.length) return true
      return !!was && !!now && lcsPairs(was, now).length * 2 >= Math.max(was.length, now.length)
    })
  }
}

/** For each word of these passages, the longest with it. */
function longestByWord(passages: Passages['out']): Map<string, readonly string[]> {
  const whole = [...passages.keys()].filter((key) => key.startsWith(' ')).sort((a, b) => a.length - b.length)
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
