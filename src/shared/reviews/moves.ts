// Words that one edit takes out and another brings back are one decision: made alone, either would lose or double them.

import { cached, groupsOf } from '../values'
import { looseText } from './locate'
import { endsSentence } from './sentenceGaps'
import {
  BREAK,
  type Change,
  isSceneBreak,
  linesBrought,
  linesOf,
  linesTaken,
  suggestionEdits,
  type TextEdit,
} from './suggestionEdits'

export interface Edit {
  id?: string
  find: string
  replace: string
  style?: string
  /** Edits of different people are never linked, nor are two of the same words. */
  by?: string
  /** What stands on a new page, and by `movesTo` nowhere else, has only words in common with what comes in here. */
  standsOn?: string
  movesTo?: string[]
  rebased?: Change
}

/** So many words in a row do not come and go by chance. */
export const LONG_RUN = 5
/** Nor do so many of a short line that are all but one of its words. */
const LEAST_LEFT = 3
/** What parts two sentences. */
const SENTENCE_GAP = /(?<=[.!?…]["”’“»')\]]*)\s+/
/** How much punctuation may stand between a change and the end of its line. */
const NEAR = 10
/** Anything longer is a stranger's, and would take minutes. */
const LONGEST = 80_000

export const isElsewhere = ({ standsOn, movesTo }: Edit) => standsOn !== undefined && !movesTo?.length

/** A passage that goes and comes. `was` and `now` are the words that do so with it. */
export interface Shared extends Omit<Passage, 'around'> {
  key: string
  was: readonly string[]
  now: readonly string[]
}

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
export function withoutChance<T>(ties: readonly Tie<T>[]): Tie<T>[] {
  const settled = cached((_: T) => ({ out: new Set<string>(), back: new Set<string>() }))
  const kept: Tie<T>[] = []
  for (const tie of ties) {
    const [{ out }, { back }] = [settled(tie.taker), settled(tie.bringer)]
    if (tie.telling.every(({ key }) => out.has(key) || back.has(key))) continue
    if (tie.taker !== tie.bringer) kept.push(tie)
    for (const key of tie.shared) {
      out.add(key)
      back.add(key)
    }
  }
  return kept
}

/** A page's scene breaks are alike. One that goes is taken for the nearest that comes, be it before or after. */
export function movedBreaks(edits: readonly Edit[]): [number, number][] {
  const ends = edits.flatMap((edit, index) => {
    if (edit.style !== undefined || isElsewhere(edit)) return []
    const breaksIn = (lines: string[], comes: boolean) =>
      lines.filter(isSceneBreak).map((line) => ({ index, line, comes }))
    return [...breaksIn(linesTaken(edit), false), ...breaksIn(linesBrought(edit), true)]
  })
  const pairs: [number, number][] = []
  for (const alike of groupsOf(ends, ({ index, line }) => `${edits[index]?.by}\n${line}`)) {
    const single: typeof ends = []
    for (const end of alike) {
      const last = single.at(-1)
      if (!last || last.comes === end.comes) single.push(end)
      else {
        single.pop()
        pairs.push([last.index, end.index])
      }
    }
  }
  return pairs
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

/** For each item of the pairs, all that are tied to it, be it by way of others. */
export function joined<T>(pairs: readonly (readonly [T, T])[]): Map<T, readonly T[]> {
  const groups = new Map<T, readonly T[]>()
  for (const [one, other] of pairs) {
    const group = groups.get(one) ?? [one]
    if (groups.has(one) && group.includes(other)) continue
    const all = [...new Set([...group, ...(groups.get(other) ?? [other])])]
    for (const item of all) groups.set(item, all)
  }
  return groups
}

/** Short words such as "the" are in every sentence, and come and go for its sake. */
export const isTelling = (word: string) => word.length > 3 || /\d/.test(word)

/** In small letters: a word that is moved may begin a sentence there. */
export const wordsIn = (text: string): string[] =>
  looseText(text)
    .toLowerCase()
    .match(/[\p{L}\p{N}\p{M}]+(?:'[\p{L}\p{N}\p{M}]+)*/gu) ?? []

/** Every run of so many words. */
export function phrasesIn(words: readonly string[], length = 3): Set<string> {
  return new Set(words.slice(length - 1).map((_, index) => words.slice(index, index + length).join(' ')))
}

/** Of a text that is shorter than a phrase, all its words. */
export function phrasesOf(text: string): string[] {
  const words = wordsIn(text)
  return [...phrasesIn(words, Math.min(3, words.length))]
}

/** Returns whether a phrase, as `phrasesOf` gives them, stands in the text. */
export function phraseSearch(text: string): (phrase: string) => boolean {
  const words = ` ${wordsIn(text).join(' ')} `
  return (phrase) => words.includes(` ${phrase} `)
}

/** A page is named after its title. Two that exchange theirs move no words between them. */
export function isNewTitle({ page, find, replace }: Edit & { page: string }): boolean {
  const words = (text: string) => wordsIn(text).join(' ')
  return linesOf(find).length === 1 && linesOf(replace).length === 1 && words(replace) === words(page)
}

/**
 * Returns whether an edit quotes and keeps only a part of a line. So an AI app quotes a page; a copy's paragraph may since
 * be joined.
 */
export function partSearch(lines: readonly string[]): (edit: Edit) => boolean {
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

/** Words that an edit takes out or brings. */
export interface Passage {
  /** Many words in a row are like a whole line, and so are all but one of a `corrected` one. */
  kind: 'line' | 'corrected' | 'pair' | 'word'
  text: string
  /** The words of its line or sentence that go or come with it. */
  around: readonly string[]
}

/** By keys that are the same for the same words of one kind. */
export interface Passages {
  out: ReadonlyMap<string, Passage>
  back: ReadonlyMap<string, Passage>
}

export const isLine = ({ kind }: Pick<Passage, 'kind'>) => kind === 'line' || kind === 'corrected'

export function passagesOf(edit: Edit, isPart: (edit: Edit) => boolean): Passages {
  // The next word, which then begins the sentence, has not changed.
  const [find, replace] = [edit.find.toLowerCase(), edit.replace.toLowerCase()]
  const [out, back] = [new Map<string, Passage>(), new Map<string, Passage>()]
  if (edit.style !== undefined || find.length + replace.length > LONGEST) return { out, back }
  const hasLines = !isPart(edit)
  for (const { from, to, gone, insert } of wholeEdits(find, replace)) {
    // But for punctuation.
    const startsLine = /(^|\n)[^\p{L}\p{N}\n]*$/u.test(find.slice(Math.max(0, from - NEAR), from))
    const endsLine = /^[^\p{L}\p{N}\n]*($|\n)/u.test(find.slice(to, to + NEAR))
    for (const [text, passages, other] of [
      [gone, out, insert],
      [insert, back, gone],
    ] as const) {
      function add(kind: Passage['kind'], words: readonly string[], around: readonly string[]) {
        const text = words.join(' ')
        const key = `${kind} ${text}`
        // A scene break has no words, and comes and goes by itself.
        if (text && around.length < (passages.get(key)?.around.length ?? Infinity))
          passages.set(key, { kind, text, around })
      }
      const lines = text.split(BREAK)
      for (const [k, line] of lines.entries()) {
        const words = wordsIn(line)
        const isWhole = hasLines && (k > 0 || startsLine) && (k < lines.length - 1 || endsLine)
        for (let end = LONG_RUN; end <= words.length; end++) add('line', words.slice(end - LONG_RUN, end), words)
        // What takes the place of other words may have been set there for their sake.
        const isAlone = isWhole || !other.trim()
        if (isAlone && (isWhole || words.length > 1)) add('line', words, words)
        // With one corrected, the others still tell the line. If they are many, they have a long run.
        if ((isWhole || (isAlone && endsSentence(line))) && words.length < 2 * LONG_RUN)
          for (const left of [words, ...words.map((_, k) => words.toSpliced(k, 1))])
            if (left.length >= LEAST_LEFT) add('corrected', left, words)
        for (const sentence of line.split(SENTENCE_GAP).map(wordsIn))
          for (const [k, word] of sentence.entries()) {
            if ((isAlone && words.length === 1) || passages === back || isTelling(word)) add('word', [word], sentence)
            if (k > 0) add('pair', sentence.slice(k - 1, k + 1), sentence)
          }
      }
    }
  }
  return { out, back }
}

export const isReplacement = ({ gone, insert }: TextEdit) => gone.trim() !== '' && insert.trim() !== ''

/** Where most of a sentence is replaced, the short words that it had and has again do not part it. */
function wholeEdits(find: string, replace: string): TextEdit[] {
  const edits: TextEdit[] = []
  for (const edit of suggestionEdits(find, replace)) {
    const last = edits.at(-1)
    const kept = find.slice(last?.to, edit.from)
    const isParted = /[.!?…\n]/.test(kept) || wordsIn(kept).some(isTelling)
    if (!last || isParted || ![last, edit].every(isReplacement)) edits.push(edit)
    else {
      const [gone, insert] = [last.gone + kept + edit.gone, last.insert + kept + edit.insert]
      edits[edits.length - 1] = { from: last.from, to: edit.to, gone, insert }
    }
  }
  return edits
}
