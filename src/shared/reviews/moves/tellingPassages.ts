// Which passages tell that words have moved, and which an edit has in common with another by chance.

import { cached, uniqueBy } from '../../values'
import type { SuggestedEdit } from '../review'
import { lcsPairs } from '../text/lcs'
import { bareText, isTelling, LONG_RUN, phrasesIn, wordsIn } from '../text/phrases'
import { endsSentence, SENTENCE_GAP } from '../text/sentenceGaps'
import { suggestionEdits } from '../text/suggestionEdits'
import { isLine, isReplacement, type Passage, type Passages, type Shared, sentencesOf } from './passages'

/** The book's pages, by file. */
export type PageTexts = ReadonlyMap<string, string>

interface Side extends Passages {
  edit: SuggestedEdit
}

/**
 * A sentence that goes, and a new one, may have a rare word in common by chance. Of one that moves, most is left, or half
 * of its telling words, if several are `rare`. It may have been a part of another, or be one now: then most of its words
 * still stand side by side.
 */
export function isMostMoved(passage: Shared, rare: readonly Shared[]): boolean {
  const { was, now } = passage
  if (isLine(passage)) return true
  const telling = [was, now].map((words) => words.filter(isTelling)) as [string[], string[]]
  const fewest = Math.min(...telling.map(({ length }) => length))
  const left = rareIn(passage, rare)
  if (left > 1 && 2 * left >= fewest) return true
  // A single word is not a sentence that has lost the others.
  if (Math.min(was.length, now.length) === 1) return Math.max(was.length, now.length) < 3
  // Two clauses may both begin with "and went to the".
  if (fewest > 0 && 2 * lcsPairs(...telling).length <= fewest) return false
  if (keepsMost(passage)) return true
  const length = Math.ceil((2 * Math.min(was.length, now.length)) / 3)
  const runs = phrasesIn(was, length)
  return [...phrasesIn(now, length)].some((run) => runs.has(run))
}

/** Of two like sentences in one place, one may go to another page, and the other come from there. */
export function keepsMost({ was, now }: Shared): boolean {
  return 2 * lcsPairs(was, now).length > Math.max(was.length, now.length)
}

/**
 * Whether a sentence may be one that goes, largely rewritten, or a new one. Rewritten, most begin as they did. A short one has
 * a word in common with many a long one.
 */
export function mayBeMoved(passage: Shared, rare: readonly Shared[]): boolean {
  const { was, now } = passage
  const isBegun = was[0] === now[0]
  const left = rareIn(passage, rare)
  // The editor may have left its first words, and cut the others.
  if (isMostMoved(passage, rare) || (isBegun && left === now.length)) return true
  return (isBegun ? 5 : 3) * left >= Math.max(was.length, now.length)
}

const rareIn = ({ was, now }: Shared, rare: readonly Shared[]) =>
  rare.filter(({ kind, text }) => kind === 'word' && was.includes(text) && now.includes(text)).length

/**
 * A few words tell a passage only where the page has them no second time, but for a copy of the same words. If copies may
 * `differ`, it is enough that the words before them, or those behind, are the same.
 */
export function rarityOnPage(page: string, passages: Passage[], differ: boolean): (passage: Passage) => boolean {
  const few = passages.filter((passage) => !isLine(passage))
  const fewWords = new Set(few.flatMap(({ text }) => text.split(' ')))
  const neighbours = new Map([...fewWords].map((word) => [word, { before: new Set(), after: new Set() }]))
  const sentences = neighbours.size > 0 ? page.split('\n').flatMap((line) => line.split(SENTENCE_GAP)) : []
  for (const words of sentences.map(wordsIn))
    for (const [k, word] of words.entries()) {
      neighbours.get(word)?.before.add(words[k - 1])
      neighbours.get(word)?.after.add(words[k + 1])
    }
  const isRare = (word: string) => {
    const { before, after } = neighbours.get(word) ?? { before: new Set(), after: new Set() }
    return (differ ? Math.min(before.size, after.size) : Math.max(before.size, after.size)) <= 1
  }
  return (passage) => isLine(passage) || passage.text.split(' ').some(isRare)
}

/**
 * Of an editor's many changes in a book, two may well have a word or a pair of words in common. Those that only put words in
 * the place of others may have more, as where each date becomes the next one.
 */
export function tellsMove(
  passages: readonly Pick<Passage, 'kind' | 'text'>[],
  ends: readonly SuggestedEdit[],
): boolean {
  const whole = passages.filter(isLine)
  if (whole.some(({ kind, text }) => kind === 'sentence' || text.split(' ').length >= LONG_RUN)) return true
  const isTold = whole.length > 0 || passages.filter(({ kind }) => kind === 'pair').length > 1
  return isTold && !ends.every(onlyReplaces)
}

/**
 * Returns whether a short passage has gone from one edit to another and was corrected: at least half of it is left. What
 * several edits take out tells of none.
 */
export function correctionSearch(isTakenOnce: (key: string) => boolean) {
  const longestIn = cached(longestByWord)
  const replacesPhrase = cached((edit: SuggestedEdit) => onlyReplaces(edit) && !endsSentence(edit.find))
  return (taker: Side, bringer: Side, shared: readonly Shared[]): boolean => {
    if (replacesPhrase(taker.edit) && replacesPhrase(bringer.edit)) return false
    return shared.some(({ key, text }) => {
      if (!isTakenOnce(key)) return false
      const words = text.split(' ')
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
  const whole = [...passages.values()].filter(isLine)
  return new Map(
    whole
      .sort((a, b) => a.text.length - b.text.length)
      .flatMap(({ text }) => {
        const words = text.split(' ')
        return words.map((word) => [word, words] as const)
      }),
  )
}

function onlyReplaces({ find, replace }: SuggestedEdit): boolean {
  return suggestionEdits(find, replace).every(isReplacement)
}

/** Whether the book has a passage at most once. A long line and its copies count as one. */
export function rarityInBook(texts: PageTexts, passages: readonly string[]): (passage: string) => boolean {
  if (passages.length === 0) return () => true
  // Longer ones are told by the runs of words in them.
  const runsOf = (passage: string) => {
    const words = passage.split(' ')
    return words.length > LONG_RUN ? [...phrasesIn(words, LONG_RUN)] : [passage]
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

/** Whether the book has a sentence at most once. Others may begin with its words. */
export function sentenceRarity(texts: PageTexts, sentences: readonly string[]): (sentence: string) => boolean {
  const counts = new Map(sentences.map((sentence) => [sentence, 0]))
  for (const text of texts.values())
    for (const sentence of sentencesOf(text.replace(/<[^<>]*>/g, ''))) {
      const words = bareText(sentence)
      const count = counts.get(words)
      if (count !== undefined) counts.set(words, count + 1)
    }
  return (sentence) => (counts.get(sentence) ?? 0) <= 1
}
