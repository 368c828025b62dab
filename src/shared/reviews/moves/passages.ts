// What an edit takes out and brings, in passages by which another edit that brings or takes out the same is told.

import { cached } from '../../values'
import { BREAK } from '../text/lines'
import { isTelling, LONG_RUN, wordsIn } from '../text/phrases'
import { endsSentence, SENTENCE_GAP, SMALL_SENTENCE_GAP } from '../text/sentenceGaps'
import { joinedEdits, suggestionEdits, type TextEdit } from '../text/suggestionEdits'
import type { Edit } from './moves'

/** So many words of a short line, if they are all but one, do not come and go by chance. */
export const LEAST_WORDS = 3
/** How much punctuation may stand between a change and the end of its line. */
const NEAR = 10
/** The lengths of both texts, multiplied. With more, they are a stranger's, and would take minutes to compare. */
const LONGEST = 40_000 ** 2

/** Words that an edit takes out or brings. */
export interface Passage {
  /**
   * A whole line or `LONG_RUN` words in a row, a whole sentence, the words of a short line but for one that may have been
   * corrected, two words side by side, or one.
   */
  kind: 'line' | 'sentence' | 'corrected' | 'pair' | 'word'
  text: string
  /** The words of its line or sentence that go or come with it. */
  around: readonly string[]
  /** Whether those are all words of their sentence. */
  isSentence: boolean
  /** How often the edit takes it out, or brings it. */
  times: number
}

/** By keys that are the same for the same words of one kind. */
export interface Passages {
  out: ReadonlyMap<string, Passage>
  back: ReadonlyMap<string, Passage>
}

export const isLine = ({ kind }: Pick<Passage, 'kind'>) => kind !== 'pair' && kind !== 'word'

export function passagesOf(edit: Edit, isPart: (edit: Edit) => boolean): Passages {
  // The next word, which then begins the sentence, has not changed.
  const [find, replace] = [edit.find.toLowerCase(), edit.replace.toLowerCase()]
  const [out, back] = [new Map<string, Passage>(), new Map<string, Passage>()]
  if (edit.style !== undefined || find.length * replace.length > LONGEST) return { out, back }
  const hasLines = !isPart(edit)
  const edits = wholeEdits(find, replace)
  for (const { from, to, gone, insert } of edits) {
    // But for punctuation.
    const [before, behind] = [find.slice(Math.max(0, from - NEAR), from), find.slice(to, to + NEAR)]
    const startsLine = /(^|\n)[^\p{L}\p{N}\n]*$/u.test(before)
    const endsLine = /^[^\p{L}\p{N}\n]*($|\n)/u.test(behind)
    const isBegun = /[\p{L}\p{N}][^.!?…\n]*$/u.test(before)
    const goesOn = /^[^.!?…\n]*[\p{L}\p{N}]/u.test(behind)
    for (const [text, passages, other] of [
      [gone, out, insert],
      [insert, back, gone],
    ] as const) {
      const lines = text.split(BREAK)
      for (const [k, line] of lines.entries()) {
        const isWhole = hasLines && (k > 0 || startsLine) && (k < lines.length - 1 || endsLine)
        // What takes the place of other words may have been set there for their sake.
        const isAlone = isWhole || !/[\p{L}\p{N}]/u.test(other)
        const isWithin = (k === 0 && isBegun) || (k === lines.length - 1 && goesOn && !endsSentence(line))
        const isSentence = !isWithin && (hasLines || endsSentence(line))
        for (const passage of passagesIn(line, { isWhole, isAlone, isSentence, isNew: passages === back })) {
          const key = `${passage.kind} ${passage.text}`
          const known = passages.get(key)
          const shorter = known && known.around.length <= passage.around.length ? known : passage
          passages.set(key, known ? { ...shorter, times: known.times + 1 } : passage)
        }
      }
    }
  }
  for (const [passages, text, other, changed] of [
    [out, edit.find, edit.replace, edits.map(({ gone }) => gone)],
    [back, edit.replace, edit.find, edits.map(({ insert }) => insert)],
  ] as const)
    for (const words of sentencesWithin(text, other, changed)) {
      const text = words.join(' ')
      passages.set(`sentence ${text}`, { kind: 'sentence', text, around: words, isSentence: true, times: 1 })
    }
  return { out, back }
}

export const sentencesOf = (text: string) => text.split(BREAK).flatMap((line) => line.split(SENTENCE_GAP))

/**
 * The words of each sentence that the other text is without, unless it has only been corrected. Beside the one that it gives
 * way to, or whose place it takes, a short one may look like several changes: both may have "at" or "was".
 */
function sentencesWithin(text: string, other: string, changed: readonly string[]): string[][] {
  const words = changed.flatMap(wordsIn)
  if (words.length < LEAST_WORDS) return []
  const [known, left] = [new Set(words), new Set(sentencesOf(other))]
  return sentencesOf(text).flatMap((sentence) => {
    const own = left.has(sentence) || !endsSentence(sentence) ? [] : wordsIn(sentence)
    const times = own.filter((word) => known.has(word)).length
    return times >= LEAST_WORDS && times * 2 >= own.length ? [own] : []
  })
}

interface Line {
  /** With no other words of its paragraph beside it. */
  isWhole: boolean
  /** It is whole, or takes the place of no other words. */
  isAlone: boolean
  isSentence: boolean
  /** It comes, and does not go. */
  isNew: boolean
}

function* passagesIn(line: string, { isWhole, isAlone, isSentence, isNew }: Line): Generator<Passage> {
  const words = wordsIn(line)
  const passage = (kind: Passage['kind'], words: readonly string[], around: readonly string[]) => ({
    kind,
    text: words.join(' '),
    around,
    isSentence,
    times: 1,
  })
  for (let end = LONG_RUN; end <= words.length; end++) yield passage('line', words.slice(end - LONG_RUN, end), words)
  // A scene break has no words, and comes and goes by itself.
  if (words.length > (isWhole ? 0 : 1) && isAlone) yield passage('line', words, words)
  // With one corrected, the others still tell the line. If they are many, they have a long run.
  if ((isWhole || (isAlone && endsSentence(line))) && words.length < 2 * LONG_RUN)
    for (const left of [words, ...words.map((_, k) => words.toSpliced(k, 1))])
      if (left.length >= LEAST_WORDS) yield passage('corrected', left, words)
  for (const sentence of line.split(SMALL_SENTENCE_GAP).map(wordsIn))
    for (const [k, word] of sentence.entries()) {
      if (isNew || isTelling(word) || (isAlone && words.length <= LEAST_WORDS)) yield passage('word', [word], sentence)
      if (k > 0) yield passage('pair', sentence.slice(k - 1, k + 1), sentence)
    }
}

export const isReplacement = ({ gone, insert }: TextEdit) => gone.trim() !== '' && insert.trim() !== ''

/** Where most of a sentence is replaced, the short words that it had and has again do not part it. */
function wholeEdits(find: string, replace: string): TextEdit[] {
  return joinedEdits(suggestionEdits(find, replace), find, (last, edit, kept) => {
    const isParted = /[.!?…\n]/.test(kept) || wordsIn(kept).some(isTelling)
    return !isParted && [last, edit].every(isReplacement)
  })
}

/**
 * Returns whether an edit quotes only a part of one of these lines. An AI app's may, and so does an editor's once the author
 * has joined its paragraph to another.
 */
export function quotesPartSearch(lines: readonly string[]): (edit: Edit) => boolean {
  const [whole, text] = [new Set(lines), lines.join('\n')]
  return ({ find, replace }) => {
    if (!find.trim() || `${find}${replace}`.includes('\n') || whole.has(find)) return false
    const at = text.indexOf(find)
    if (at < 0) return false
    const end = at + find.length
    const lineEnd = text.indexOf('\n', end)
    const rest = [text.slice(text.lastIndexOf('\n', at) + 1, at), text.slice(end, lineEnd < 0 ? undefined : lineEnd)]
    return rest.some((words) => /\p{L}/u.test(words))
  }
}

/** A passage that goes and comes. `was` and `now` are the words that do so with it. */
export interface Shared extends Pick<Passage, 'kind' | 'text'> {
  key: string
  was: readonly string[]
  now: readonly string[]
  /** Whether it is only a word or two of a sentence at both ends. A sentence of one word may go into another. */
  isPartOfBoth: boolean
}

/** Whether it is only a word or two of a sentence that goes on standing. */
export const isPartOfSentence = ({ around, isSentence }: Passage) => around.length < LEAST_WORDS && !isSentence

/** Two edits, or one, that take out words and bring them back. */
export interface Tie<T> {
  taker: T
  bringer: T
  /** The keys of all passages that they share. */
  shared: readonly string[]
  /** Those that tell a move. */
  telling: readonly Shared[]
}

export const likestFirst = <T>(a: Tie<T>, b: Tie<T>) => b.shared.length - a.shared.length

/** Two passages may have a few words in common. Each goes with the first that has them. */
export function withoutChance<T extends Passages>(ties: readonly Tie<T>[]): Tie<T>[] {
  const timesIn = (passages: Passages['out']) => new Map([...passages].map(([key, { times }]) => [key, times]))
  const leftOf = cached(({ out, back }: T) => ({ out: timesIn(out), back: timesIn(back) }))
  const kept: Tie<T>[] = []
  for (const tie of ties) {
    const [{ out }, { back }] = [leftOf(tie.taker), leftOf(tie.bringer)]
    if (!tie.telling.some(({ key }) => out.get(key) && back.get(key))) continue
    if (tie.taker !== tie.bringer) kept.push(tie)
    for (const key of tie.shared) for (const left of [out, back]) left.set(key, Math.max(0, (left.get(key) ?? 0) - 1))
  }
  return kept
}
