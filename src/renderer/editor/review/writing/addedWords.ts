// Words that a suggestion adds, and what they belong to.

import type { Node, ResolvedPos } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { Change } from '../../../../shared/reviews/text/lines'
import { endsSentence, SENTENCE_GAP } from '../../../../shared/reviews/text/sentenceGaps'
import { meetInWord } from '../../../../shared/reviews/text/words'
import { inside, type Range, withReplaced } from '../ranges'
import { textBetweenBlocks, textsAround } from '../textBlocks'
import { beginsItalics, withoutEnds } from './italicEnds'

/** With the place where they go, and what the author has written there since she came to it. */
export interface AddedWords extends Range {
  words: string
  /** Signs by themselves go with the word or sentence that they touch. A clause is set off, and no word follows. */
  unit: 'sign' | 'word' | 'clause' | 'sentence' | 'paragraph'
  /** They belong to what is behind them, as an adjective does, and not to what is before. */
  leads: boolean
  /** What parts them from other words before and behind. Nothing where they touch one, as a comma does. */
  spaces: readonly [string, string]
  /** What they belong to, and what is next to it, as they were when she came there. They go with both. */
  beside: readonly Neighbour[]
  /** Of a new paragraph that parts another one: the signs or letters between which it does so. */
  parts?: readonly [string, string]
  /** Their sentence without them and with them, as it was when the change was placed. */
  sentence: Change
}

interface Neighbour extends Range {
  length: number
}

export const LETTER = /[\p{L}\p{N}]/u
export const STARTS_WORD = /^[\p{L}\p{N}“‘«„‚([]/u

export function addedWords(doc: Node, at: number, insert: string): AddedWords {
  const words = insert.trim() || insert
  let [lead = '', trail = ''] = insert.split(words)
  const text = withoutEnds(words)
  const [before, behind] = textsAround(doc, { from: at, to: at })
  // "cold {and wet }; then" is "cold{ and wet} ; then".
  const isBeforeSign = !lead && trail === ' ' && before.endsWith(' ') && behind !== '' && !STARTS_WORD.test(behind)
  if (isBeforeSign) [lead, trail] = [trail, lead]
  const place = { from: isBeforeSign ? at - 1 : at, to: isBeforeSign ? at - 1 : at }
  const touchesNext = beginsItalics(words) || (LETTER.test(behind[0] ?? '') && !LETTER.test(before.at(-1) ?? ''))
  const leads = !lead && (trail !== '' || touchesNext)
  const isSentence = endsSentence(LETTER.test(text) ? text : before)
  const unit: AddedWords['unit'] = (lead + trail).includes('\n')
    ? 'paragraph'
    : isSentence
      ? 'sentence'
      : !LETTER.test(text)
        ? 'sign'
        : /^[,;:(—–]/.test(words) && !STARTS_WORD.test(behind.trimStart())
          ? 'clause'
          : 'word'
  const space = text && unit !== 'paragraph' ? ' ' : ''
  const spaces = [lead || (/\S$/.test(before) ? '' : space), trail || (/^\S/.test(behind) ? '' : space)] as const
  const [head, tail] = sentenceAround(before, behind)
  const sentence = { find: head + tail, replace: head + insert + tail }
  const [last, next] = [before.trimEnd().slice(-1), behind.trimStart().slice(0, 1)]
  const parts = unit === 'paragraph' && last && next ? ([last, next] as const) : undefined
  const added: AddedWords = { ...place, words, unit, leads, spaces, beside: [], parts, sentence }
  return { ...added, beside: neighbours(doc, added) }
}

/** What a sentence has before a place and behind it, of what its paragraph has there. */
export const sentenceAround = (before: string, behind: string): [string, string] => [
  before.split(SENTENCE_GAP).at(-1) ?? '',
  behind.split(SENTENCE_GAP, 1)[0] ?? '',
]

/** Whether these words stand there, and not only as parts of others. */
export function areIn(doc: Node, { from, to }: Range, words: string): boolean {
  const [before, behind] = textsAround(doc, { from, to })
  const pieces = `${before.slice(-1)}${textBetweenBlocks(doc, from, to)}${behind.slice(0, 1)}`.split(words)
  const isWhole = (piece: string, index: number) =>
    index > 0 && !meetInWord(pieces[index - 1] ?? '', words) && !meetInWord(words, piece)
  return LETTER.test(words) && pieces.some(isWhole)
}

const WORD = /[\p{L}\p{N}'’]+/gu

/**
 * Where a new paragraph stands between two others once the one by which it had its place has gone, be it with another
 * change. Undefined while that is left.
 */
export function gapOf(tr: Transaction, { from, to, leads }: AddedWords): number | undefined {
  const { doc, before } = tr
  const now = withReplaced(tr, { from, to })
  const $own = before.resolve(leads ? to : from)
  const hadOwn = $own.parent.isTextblock
  if (hadOwn && isLeft(tr, $own)) return undefined
  // Of several in one gap, those that are accepted first stand first.
  const $at = doc.resolve(hadOwn && leads ? now.from : now.to)
  if (!$at.parent.isTextblock) return $at.pos
  // The author has taken out the break with the words, or has joined the two others.
  const [hasBefore, hasBehind] = textsAround(doc, now).map((text) => text.trim() !== '')
  if (hasBefore && hasBehind) return undefined
  return (leads ? hasBefore : !hasBehind) ? $at.after() : $at.before()
}

/** Whether the paragraph is still there, or some of its words are in another one. */
function isLeft(tr: Transaction, $in: ResolvedPos): boolean {
  const [start, end] = [tr.mapping.mapResult($in.before(), 1), tr.mapping.mapResult($in.after(), -1)]
  if (!start.deletedAfter && !end.deletedBefore) return true
  const { from, to } = inside(tr, { from: $in.start(), to: $in.end() })
  return from < to && textBetweenBlocks(tr.doc, from, to).trim() !== ''
}

/** For a word, the one to which it belongs and the next one of the sentence. */
export function neighbours(doc: Node, { from, to, unit, leads }: AddedWords, onBothSides = true): Neighbour[] {
  if (unit === 'paragraph') return []
  const [before, behind] = textsAround(doc, { from, to })
  const start = from - before.length
  if (unit === 'sentence') {
    const last = before.replace(/[^\p{L}\p{N}]+$/u, '')
    const next = behind.split(/[.!?…]/, 1)[0] ?? ''
    const sentences = [
      { from: start + last.search(/[^.!?…]*$/), to: start + last.length },
      { from: to, to: to + next.length },
    ]
    return measured(leads ? sentences.reverse() : sentences)
  }
  const [last = '', next = ''] = [before.split(/[.!?…]/).at(-1), behind.split(/[.!?…]/, 1)[0]]
  // At the end of a sentence, it belongs to all of it.
  if (unit === 'clause' && !next.trim()) return measured([{ from: from - last.trim().length, to: from }])
  const wordsIn = (text: string, offset: number): Range[] =>
    [...text.matchAll(WORD)].map(({ 0: { length }, index }) => ({ from: offset + index, to: offset + index + length }))
  const [ahead, after] = [wordsIn(last, from - last.length).reverse(), wordsIn(next, to)]
  const [own, other] = leads ? [after, ahead] : [ahead, after]
  const isParted = !onBothSides || /[^\s\p{L}\p{N}]\s*$/u.test(leads ? last : next.slice(0, next.search(LETTER)))
  return measured([own[0], (!isParted && other[0]) || own[1] || other[0]])
}

export function withNeighbours(doc: Node, { from, to, beside, parts }: AddedWords): Range {
  // Of a paragraph that they part, the author may write any sentence anew.
  const [before, behind] = parts ? textsAround(doc, { from, to }) : ['', '']
  return {
    from: Math.min(from - before.length, ...beside.map((one) => one.from)),
    to: Math.max(to + behind.length, ...beside.map((one) => one.to)),
  }
}

export function measured(ranges: readonly (Range | undefined)[]): Neighbour[] {
  return ranges.flatMap((range) => (range && range.from < range.to ? { ...range, length: range.to - range.from } : []))
}
