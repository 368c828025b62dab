import { groupBy } from '../../values'
import { commonEnds, lcsPairs, MOST_CELLS, type Pair } from './lcs'
import { endsSentence, STOP } from './sentenceGaps'
import { leavingWhole } from './wholeChanges'
import { wordsBy } from './words'

/** The `same` and `del` parts of a diff join to the old text, the `same` and `ins` parts to the new one. */
export interface DiffPart {
  type: 'same' | 'del' | 'ins'
  text: string
}

/** From this many words on, a passage that keeps less than half of them reads better as one rewrite. */
const REWRITE_WORDS = 8

const TOKEN = /\s+|[\p{L}\p{N}\p{M}]+(?:['’][\p{L}\p{N}\p{M}]+)*|./gsu

/** A word includes its combining marks, such as the vowel points of Hebrew. */
export function wordTokens(text: string): string[] {
  return wordsBy(TOKEN, text)
}

export function wordDiff(before: string, after: string): DiffPart[] {
  const [a, b] = comparableTokens(before, after)
  const ends = commonEnds(a, b)
  const { head } = ends
  // A full stop belongs to the words before it, and they may have changed.
  let { tail } = ends
  while (/^[^\p{L}\p{N}\s]$/u.test(a[a.length - tail] ?? '')) tail--
  // What came or went may begin with a sentence, so many tokens earlier.
  const start = Math.max(0, 2 * head + tail - Math.max(a.length, b.length))
  const parts = mergeDiffRuns([
    part('same', a.slice(0, start)),
    ...middleDiff(a.slice(start, a.length - tail), b.slice(start, b.length - tail), head - start),
    part('same', a.slice(a.length - tail)),
  ])
  return mergeDiffRuns(withWholeSentences(parts))
}

/** A word that a paragraph break parts in one of the texts is two in both. */
export function comparableTokens(before: string, after: string): [string[], string[]] {
  const [was, now] = [wordTokens(before), wordTokens(after)]
  return /\n/.test(before + after) ? [partedAsIn(now, was), partedAsIn(was, now)] : [was, now]
}

/** With two tokens for each word that only a paragraph break parts in the other text, so that its letters are the same. */
function partedAsIn(other: string[], tokens: string[]): string[] {
  const parted = new Map<string, string[]>()
  for (const [index, token] of other.entries()) {
    const [head, tail] = [other[index - 1], other[index + 1]]
    if (token.includes('\n') && head && tail) parted.set(head + tail, [head, tail])
  }
  return parted.size > 0 ? tokens.flatMap((token) => parted.get(token) ?? token) : tokens
}

/** Whether the change adds words and cuts nothing but white space. */
export function onlyInserts(original: string, replace: string): boolean {
  const changes = wordDiff(original, replace).filter(({ type, text }) => type !== 'same' && text.trim())
  return changes.length > 0 && changes.every(({ type }) => type === 'ins')
}

function part(type: DiffPart['type'], tokens: string[]): DiffPart {
  return { type, text: tokens.join('') }
}

function countWords(tokens: string[]): number {
  return tokens.filter((token) => /[\p{L}\p{N}]/u.test(token)).length
}

/** The first `head` tokens are the same. */
function middleDiff(a: string[], b: string[], head: number): DiffPart[] {
  const same = a.slice(0, head).map((_, index): Pair => [index, index])
  const changed = pairsOf(a.slice(head), b.slice(head)).map(([i, j]): Pair => [head + i, head + j])
  const parts: DiffPart[] = []
  let [fromA, fromB] = [0, 0]
  for (const [i, j] of [...leavingWhole([...same, ...changed], a, b, startsSentence), [a.length, b.length] as const]) {
    parts.push(part('del', a.slice(fromA, i)), part('ins', b.slice(fromB, j)), part('same', a.slice(i, i + 1)))
    fromA = i + 1
    fromB = j + 1
  }
  return parts
}

function pairsOf(a: string[], b: string[]): Pair[] {
  const pairs = keptInLong(a, b, keptPairs)
  const words = Math.min(countWords(a), countWords(b))
  const isRewrite = words >= REWRITE_WORDS && countWords(pairs.map(([i]) => a[i] ?? '')) < words / 2
  return isRewrite ? [] : pairs
}

/** To compare a long passage as one would be slow, so it is parted at words that stand only once in both. */
export function keptInLong(a: string[], b: string[], kept: typeof keptPairs = lcsPairs): Pair[] {
  if (a.length * b.length <= MOST_CELLS) return kept(a, b)
  const [inA, inB] = [placesOfSingles(a), placesOfSingles(b)]
  const [ofA, ofB] = [[...inA.keys()], [...inB.keys()]]
  const anchors = lcsPairs(ofA, ofB)
    .map(([i, j]): Pair => [inA.get(ofA[i] ?? '') ?? 0, inB.get(ofB[j] ?? '') ?? 0])
    .filter(([i, j]) => i > 0 && j > 0)
  if (anchors.length === 0) return []
  return [[0, 0] as Pair, ...anchors].flatMap(([startA, startB], k) => {
    const [endA, endB] = anchors[k] ?? []
    return keptInLong(a.slice(startA, endA), b.slice(startB, endB), kept).map(
      ([i, j]): Pair => [startA + i, startB + j],
    )
  })
}

/** In order. */
function placesOfSingles(tokens: readonly string[]): Map<string, number> {
  const places = groupBy([...tokens.keys()], (index) => tokens[index] ?? '')
  return new Map([...places].flatMap(([token, [first = 0, ...others]]) => (others.length > 0 ? [] : [[token, first]])))
}

/** A space stays only beside a word that does. Compared as words are, it could be kept in the place of one. */
function keptPairs(a: string[], b: string[]): Pair[] {
  const [ofA, ofB] = [withoutSpaces(a), withoutSpaces(b)]
  const pairs: Pair[] = []
  for (const [k, l] of lcsPairs(ofA.words, ofB.words))
    for (const by of [-1, 0, 1]) {
      const [i, j] = [(ofA.indexes[k] ?? 0) + by, (ofB.indexes[l] ?? 0) + by]
      const [lastI, lastJ] = pairs.at(-1) ?? [-1, -1]
      if (i > lastI && j > lastJ && i < a.length && a[i] === b[j]) pairs.push([i, j])
    }
  return pairs
}

function withoutSpaces(tokens: string[]) {
  const indexes = [...tokens.keys()].filter((index) => !/^[^\S\n]+$/.test(tokens[index] ?? ''))
  return { indexes, words: indexes.map((index) => tokens[index]) }
}

/** Also before the space that leads to it. */
function startsSentence(tokens: readonly string[], index: number): boolean {
  const [before = '', token = ''] = [tokens[index - 1], tokens[index]]
  if (index > 0 && !/\s/.test(before + token)) return false
  return before.includes('\n') || endsSentence(tokens.slice(Math.max(0, index - 5), index).join(''))
}

/** What ends a sentence before another. */
const STOPS = new RegExp(String.raw`(?<=[\p{L}\p{N}]{2})${STOP}(?=\s+[^\s\p{Ll}])`, 'gu')

/** With which a text begins that has the end of a sentence. */
const FIRST_STOP = new RegExp(String.raw`^${STOP}(?=\s|$)`, 'u')

/**
 * "It was hot[ and dry. A cat slept]." has lost the end of a sentence and a whole one, "[ and dry].[ A cat slept.]": each
 * is a change of its own. Another word may have taken the place of that end.
 */
function withWholeSentences(parts: readonly DiffPart[]): DiffPart[] {
  const result: DiffPart[] = []
  for (const part of parts) {
    const changed = part.type === 'same' ? result.splice(result.findLastIndex(({ type }) => type === 'same') + 1) : []
    const last = FIRST_STOP.exec(part.text)?.[0]
    const [longer, other] = changed.filter(({ text }) => text.search(STOPS) >= 0)
    const first = last && !other ? [...(longer?.text.matchAll(STOPS) ?? [])].find(([stop]) => stop === last) : undefined
    if (!last || !longer || !first) {
      result.push(...changed, part)
      continue
    }
    const { type, text } = longer
    result.push(
      ...changed.map((one) => (one === longer ? { type, text: text.slice(0, first.index) } : one)),
      { type: 'same', text: last },
      { type, text: text.slice(first.index + last.length) + last },
      { type: 'same', text: part.text.slice(last.length) },
    )
  }
  return result
}

/** Leaves at most one deletion and then one insertion between two unchanged parts. */
function mergeDiffRuns(parts: DiffPart[]): DiffPart[] {
  const merged: DiffPart[] = []
  const pending = { same: '', del: '', ins: '' }
  function flush(...types: DiffPart['type'][]) {
    for (const type of types) {
      if (pending[type]) merged.push({ type, text: pending[type] })
      pending[type] = ''
    }
  }
  for (const { type, text } of parts) {
    if (!text) continue
    if (type === 'same') flush('del', 'ins')
    else flush('same')
    pending[type] += text
  }
  flush('same', 'del', 'ins')
  return merged
}
