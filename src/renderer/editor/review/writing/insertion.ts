// Where a suggestion's added words go now, among those that the author has written in their place.

import type { Node, ResolvedPos } from '@tiptap/pm/model'
import { Selection } from '@tiptap/pm/state'
import { merged } from '../../../../shared/reviews/merge/merge'
import { PARAGRAPH_BREAK } from '../../../../shared/reviews/text/lines'
import { isTelling } from '../../../../shared/reviews/text/phrases'
import { endsSentence, NO_TITLE, STOP } from '../../../../shared/reviews/text/sentenceGaps'
import { startsWithAnd } from '../../../../shared/reviews/text/series'
import type { TextEdit } from '../../../../shared/reviews/text/suggestionEdits'
import { is } from '../../model/nodeQueries'
import { textBetweenBlocks, textsAround } from '../textBlocks'
import { type AddedWords, areIn, LETTER, STARTS_WORD, sentenceAround } from './addedWords'
import { withoutEnds } from './italicEnds'

export const CLAUSE_SIGN = /^[,;:.!?…]$/
const SENTENCE_END = new RegExp(String.raw`${STOP}(?=\s|$)`)
const WHOLE_SENTENCES = new RegExp(String.raw`.*${STOP}\s+`, 's')
/** What ends a word or clause. */
const SIGN = String.raw`(?:${NO_TITLE}[.,:](?![\p{L}\p{N}])|[;!?…—–()\]”’»])`

/** Nothing to put in where the author has written the same words herself. Undefined while they have no word to go with. */
export function insertionOf(doc: Node, added: AddedWords): TextEdit | undefined {
  const { from, to, words, unit, leads, spaces } = added
  const written = textBetweenBlocks(doc, from, to)
  if (isWritten(doc, added)) return { from, to: from, gone: '', insert: '' }
  if (unit === 'paragraph') {
    const joint = jointIn(doc, added)
    const at = leads ? joint?.to : joint?.from
    if (added.parts && at !== undefined) return { from: at, to: at, gone: '', insert: spaces.join(words) }
    if (joint) return { ...joint, insert: PARAGRAPH_BREAK + words + PARAGRAPH_BREAK }
    // What was to begin or end a part of a paragraph is none by itself.
    const side = added.parts ? undefined : besideBlock(doc, added)
    if (!side) return undefined
    const insert = side.leads ? words + PARAGRAPH_BREAK : PARAGRAPH_BREAK + words
    return { from: side.$at.pos, to: side.$at.pos, gone: '', insert }
  }
  const offset = offsetAmong(doc, added, written)
  const at = from + (offset ?? 0)
  const [before, behind] = textsAround(doc, { from: at, to: at })
  const isSign = unit === 'sign' && withoutEnds(words) !== ''
  const hasLostWord = isSign && (leads ? !STARTS_WORD.test(behind) : !/\S$/.test(before))
  const fitting = besideSigns(added, before, behind)
  if (offset === undefined || hasLostWord || !fitting) return undefined
  if (!written.trim() && !fitsHerCut(added, before, behind)) return undefined
  const space = LETTER.test(fitting[0] ?? '') ? ' ' : ''
  const lead = /\S$/.test(before) ? spaces[0] || (fitting === words ? '' : space) : ''
  // She may have taken out the sign that was behind them, too.
  const trail = STARTS_WORD.test(behind) ? spaces[1] || (spaces[0] && LETTER.test(fitting.at(-1) ?? '') ? ' ' : '') : ''
  return { from: at, to: at, gone: '', insert: lead + fitting + trail }
}

/** Whether they fit where the author has cut a word beside them, as if she had done so before the review came. */
function fitsHerCut(
  { words, unit, beside, sentence: { find, replace } }: AddedWords,
  before: string,
  behind: string,
): boolean {
  if (unit === 'sentence' || !withoutEnds(words) || beside.every(({ from, to }) => from < to)) return true
  return !!merged([find], [replace], [sentenceAround(before, behind).join('')])
}

/** Whether the author has written the same words there, or on the other side of the space. */
function isWritten(doc: Node, { from, to, words, beside }: AddedWords): boolean {
  const text = withoutEnds(words)
  const [before, behind] = beside.toSorted((a, b) => a.from - b.from)
  const isBetween = before && behind && before.to <= from && to <= behind.from
  return areIn(doc, isBetween ? { from: before.to, to: behind.from } : { from, to }, text)
}

/** Without the comma or stop that the author has put there herself. */
function besideSigns({ words, spaces }: AddedWords, before: string, behind: string): string {
  const fitting = spaces[1] && /^[.,;:!?…—–]/.test(behind) ? words.replace(/[.,;:!?…]$/, '') : words
  return /[.,;:!?…—–]$/.test(before) ? fitting.replace(/^[.,;:!?…]\s*/, '') : fitting
}

/** The space between the sentences where it parts a paragraph, or where she has joined the two that it parts. */
function jointIn(doc: Node, { from, to, leads, parts }: AddedWords): Omit<TextEdit, 'insert'> | undefined {
  const isWithin = textsAround(doc, { from, to }).every((text) => text.trim())
  if (!isWithin || textBetweenBlocks(doc, from, to).includes('\n')) return undefined
  // Not every sentence begins with a capital, or ends with a stop that is known here.
  const [last, next] = parts ?? []
  // What she has written there may belong to either of the sentences that it parts.
  for (const at of !parts ? [to] : leads ? [from, to] : [to, from]) {
    const [before, behind] = textsAround(doc, { from: at, to: at })
    const isBehindOne = endsSentence(before) || (last && before.trimEnd().endsWith(last))
    const isBeforeOne = /^\s*[^\s\p{Ll}]/u.test(behind) || (next && behind.trimStart().startsWith(next))
    const [start, end] = [at - before.length + before.trimEnd().length, at + behind.search(/\S/)]
    if (isBehindOne && isBeforeOne) return { from: start, to: end, gone: textBetweenBlocks(doc, start, end) }
  }
  return undefined
}

interface Side {
  /** The end of the paragraph before, or the start of the next one. */
  $at: ResolvedPos
  leads: boolean
}

/** By which paragraph a new one goes. None comes into a table. */
function besideBlock(doc: Node, { from, to, leads }: AddedWords): Side | undefined {
  const $place = doc.resolve(leads ? to : from)
  // She may have written on there, or joined another paragraph to it.
  if ($place.parent.isTextblock) return { $at: doc.resolve(leads ? $place.start() : $place.end()), leads }
  const sides = (leads ? [-1, 1] : [1, -1]).flatMap((side): Side | [] => {
    const $at = nearestText($place, side)
    return $at && !is($at.node(1), 'table') ? { $at, leads: side > 0 } : []
  })
  // Beside a paragraph rather than in the next list, and in its own list rather than outside.
  const isSibling = ({ $at }: Side) => $at.depth === $place.depth + 1
  const isWithin = ({ $at }: Side) => $at.sharedDepth($place.pos) === $place.depth
  return sides.find(isSibling) ?? sides.find(isWithin) ?? sides[0]
}

/** Not in a Note. */
function nearestText($from: ResolvedPos, side: number): ResolvedPos | undefined {
  const $at = Selection.findFrom($from, side, true)?.$from
  if (!$at || !is($at.parent, 'note')) return $at
  return nearestText($at.doc.resolve(side > 0 ? $at.after() : $at.before()), side)
}

/** Where they go among those that the author has `written` in their place. Undefined where nothing holds them. */
function offsetAmong(doc: Node, added: AddedWords, written: string): number | undefined {
  const around = textsAround(doc, added)
  if (added.unit === 'sentence') return offsetOfSentence(added, written, around)
  return added.leads ? offsetBeforeNext(doc, added, written, around[1]) : offsetBehindLast(added, written, around)
}

type Around = readonly [before: string, behind: string]

/** She may have parted the paragraph there. */
const firstLine = (written: string) => written.split('\n', 1)[0] ?? ''
const lastLine = (written: string) => written.slice(written.lastIndexOf('\n') + 1)

function offsetOfSentence({ words, leads }: AddedWords, written: string, [before, behind]: Around): number | undefined {
  const [first, last] = [firstLine(written), lastLine(written)]
  const at = leads ? beforeSentence(before, last) : behindSentence(before, first)
  if (at !== undefined) return leads ? written.length - last.length + at : at
  if (first !== written || !/^\s*\p{Ll}/u.test(behind)) return first.trimEnd().length
  // She has joined the sentences between which it was.
  const end = LETTER.test(words) && SENTENCE_END.exec(behind)
  return end ? written.length + end.index + end[0].length : undefined
}

/** For words that belong to the next one. */
function offsetBeforeNext(doc: Node, { words, from, beside }: AddedWords, written: string, behind: string): number {
  const last = lastLine(written)
  const isArticle = STARTS_WORD.test(behind.trimStart()) && /^\p{L}+$/u.test(words) && !isTelling(words)
  if (!isArticle) return written.length - last.length + beforeWord(last, behind)
  // It comes before the adjective that she has put there, on either side of the space.
  const [next, ahead] = beside
  const gap = next && ahead && ahead.to <= next.from ? textBetweenBlocks(doc, ahead.to, next.from) : ''
  if (ahead && /^\s.*$/.test(gap)) return ahead.to - from + (startsWithAnd(gap) ? gap.length : 1)
  return written.length - last.length + last.search(/\S|$/)
}

/** For words that belong to the one before. */
function offsetBehindLast({ words, unit }: AddedWords, written: string, [before, behind]: Around): number | undefined {
  const first = firstLine(written)
  // The word that she is writing may go on behind.
  const whole = first.slice(0, LETTER.test(behind[0] ?? '') ? first.search(/\S*$/) : undefined).trimEnd()
  const isOnlySign = /^[,;:]$/.test(words)
  // She may have joined the next sentence to the one that the clause ends, and rewritten its last word at once.
  const isJoined = first === written && !/[.!?…]/.test(first) && STARTS_WORD.test(behind.trimStart())
  if (unit === 'clause' && isJoined && !/\S$/.test(before)) return undefined
  const isBehindAll = unit === 'clause' ? !isJoined : /^[,;:(—–]/.test(words) && /[,)—–]$/.test(words)
  if (!isOnlySign) return Math.min(behindWord(before, first, isBehindAll), whole.length)
  // A comma goes behind all that she has added to the clause.
  return /[.!?…]/.test(first) ? undefined : whole.length
}

function behindSentence(before: string, written: string): number | undefined {
  if (/^(\s|$)/.test(written) && endsSentence(before)) return 0
  const end = SENTENCE_END.exec(written)
  return end ? end.index + end[0].length : undefined
}

function beforeSentence(before: string, written: string): number | undefined {
  const end = WHOLE_SENTENCES.exec(written)
  return end ? end[0].length : endsSentence(before) ? written.search(/\S|$/) : undefined
}

/** Of a word that she writes anew, nothing is left before it. A clause is not added to the word alone. */
function behindWord(before: string, written: string, isBehindAll: boolean): number {
  const end = /\S$/.test(before) && !isBehindAll ? String.raw`\s|${SIGN}` : String.raw`\s*(\(|${SIGN}|$)`
  return new RegExp(end, 'u').exec(written)?.index ?? written.length
}

function beforeWord(written: string, behind: string): number {
  if (STARTS_WORD.test(behind)) return /\S*$/.exec(written)?.index ?? 0
  return /^[\s.,;:!?…—–)\]”’»]*(?=[^\s.,;:!?…—–)\]”’»])/.exec(written)?.[0].length ?? 0
}
