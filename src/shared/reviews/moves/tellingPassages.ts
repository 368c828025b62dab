// Which passages tell that words have moved, and which an edit has in common with another by chance.

import { lcsPairs } from '../text/lcs'
import { bareText, isTelling, phrasesIn, wordsIn } from '../text/phrases'
import { SENTENCE_GAP } from '../text/sentenceGaps'
import { isLine, type Passage, type Shared, sentencesOf } from './passages'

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

/** Whether the page has a sentence at most once. Others may begin with its words. */
export function sentenceRarity(page: string, sentences: readonly string[]): (sentence: string) => boolean {
  const counts = new Map(sentences.map((sentence) => [sentence, 0]))
  for (const sentence of counts.size > 0 ? sentencesOf(page) : []) {
    const words = bareText(sentence)
    const count = counts.get(words)
    if (count !== undefined) counts.set(words, count + 1)
  }
  return (sentence) => (counts.get(sentence) ?? 0) <= 1
}
