// Words that a suggestion takes out, and where they are once the author has written around them.

import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { merged } from '../../../../shared/reviews/merge/merge'
import { spacesAround, withoutSpaces } from '../../../../shared/reviews/placing/clashingEdits'
import { BREAK } from '../../../../shared/reviews/text/lines'
import { endsSentence, SENTENCE_GAP, STOP } from '../../../../shared/reviews/text/sentenceGaps'
import { jointsAround, STARTS_WITH_JOINT } from '../../../../shared/reviews/text/series'
import type { TextEdit } from '../../../../shared/reviews/text/suggestionEdits'
import { lettersAround } from '../../../../shared/reviews/text/words'
import { inside, type Range, widened, withReplaced } from '../ranges'
import { textBetweenBlocks, textsAround } from '../textBlocks'
import { areIn, LETTER, sentenceAround } from './addedWords'

/** The range is that of the words alone: she may write between them and the space that goes along. */
export interface CutWords extends TextEdit {
  /** They are whole paragraphs. */
  isBlock: boolean
  /** They are whole sentences, or the space between two. */
  isSentence: boolean
  /** Their sentence has other words. */
  isPart: boolean
  /** The whole sentences that they were before the author took those out herself. */
  taken?: string
  /** All of their paragraph goes to another page. */
  leaves?: boolean
  /** The rest of their sentence, before them and behind. Before whole sentences, what the author begins them with. */
  beside: readonly [Range, Range]
}

/** `from` and `to` are positions. */
export function cutWords(doc: Node, edit: TextEdit): CutWords {
  const words = withoutSpaces(edit)
  const [before, behind] = textsAround(doc, words)
  const isSentence = endsSentence(edit.gone) && endsSentence(before)
  const isSpace = !edit.gone.trim()
  const last = isSpace ? before : ((isSentence ? /\s*$/ : /[^.!?…]*$/).exec(before)?.[0] ?? '')
  const next = isSpace ? behind : endsSentence(edit.gone) ? '' : (behind.split(/[.!?…]/, 1)[0] ?? '')
  // On either side of the space, what the author writes there is beside them.
  const [ahead, after] = isSentence || isSpace ? [0, 0] : [last.length - last.trimEnd().length, spacesAround(next)[0]]
  const about: Omit<CutWords, keyof TextEdit> = {
    isBlock: !before.trim() && !behind.trim(),
    isSentence,
    isPart: LETTER.test(last + next),
    beside: [
      { from: words.from - last.length, to: words.from - ahead },
      { from: words.to + after, to: words.to + next.length },
    ],
  }
  // A break that joins two paragraphs must stay between the same words.
  return about.isBlock || !edit.gone.includes('\n') ? { ...words, ...about } : { ...edit, ...about }
}

/** Each sentence of a text, without the space around it. */
export const SENTENCES = new RegExp(String.raw`\S.*?(?=${SENTENCE_GAP.source}|\s*(?:\n|$))`, 'gu')

/** Where whole sentences go, each of them: the author may take out one, or take it elsewhere. */
export function bySentence(doc: Node, edit: TextEdit): TextEdit[] {
  const cut = cutWords(doc, edit)
  const text = textBetweenBlocks(doc, edit.from, edit.to)
  // A break in what goes of two paragraphs joins them, and one that comes parts them.
  const isPlain = !edit.insert.includes('\n') && (cut.isBlock || !text.includes('\n'))
  if (!isLeftOut(cut) || !isPlain || !text.trim()) return [edit]
  return [...text.matchAll(SENTENCES)].map(({ 0: words, index }) => {
    const from = edit.from + index
    // One space goes along, on either side.
    return { from, to: from + words.length + 1, gone: `${words} `, insert: '' }
  })
}

/** With what the author writes in them, so that they are known again once she has taken that back. */
export function followCut(tr: Transaction, cut: CutWords): CutWords {
  const was = textBetweenBlocks(tr.before, cut.from, cut.to)
  const { from, to } = isSame(cut, was) || startOf(cut, was) > 0 ? inside(tr, cut) : withReplaced(tr, cut)
  const [last, next] = cut.beside
  const beside = [
    cut.isSentence ? widened(tr, last) : inside(tr, last),
    !cut.gone.trim() ? widened(tr, next) : next.from < next.to ? inside(tr, next) : behindWritten(tr, next),
  ] as const
  return { ...cut, from: Math.min(from, to), to: Math.max(from, to), beside }
}

/** What joins them to the words before. */
const jointOf = (text: string) => STARTS_WITH_JOINT.exec(` ${text}`)?.[0].slice(1) ?? ''

/** Where they start in `text` once she has made “, the fish, the bread” of “, the bread”. */
function startOf({ gone }: CutWords, text: string): number {
  const all = gone.trim()
  return jointOf(all) && text.endsWith(all) ? text.length - all.length : 0
}

/** Of nothing, as at the end of a sentence, where it is once the author has written there, or over what follows. */
function behindWritten(tr: Transaction, { from, to }: Range): Range {
  const written = withReplaced(tr, { from: to, to: from })
  return { from: written.to, to: written.from }
}

/** Whether sentences go, and nothing takes their place. */
export function isLeftOut({ isSentence, insert }: CutWords): boolean {
  return isSentence && !insert.trim()
}

/** Whether the author has taken out a part of whole sentences, at their start or end, and done nothing else. */
function isPartLeft(doc: Node, cut: CutWords): boolean {
  const [left, all] = [textBetweenBlocks(doc, cut.from, cut.to).trim(), cut.gone.trim()]
  return isLeftOut(cut) && left !== '' && left !== all && (all.startsWith(left) || all.endsWith(left))
}

/**
 * Whether the author has taken them out, or the rest of their sentence with them. Where she has made one of two sentences,
 * nothing is left to part or to join.
 */
export function isCutOff(doc: Node, cut: CutWords): boolean {
  if (isLeftOut(cut) && !cut.gone.trim()) return true
  const isEmpty = ({ from, to }: Range) => from >= to || !textBetweenBlocks(doc, from, to).trim()
  return isEmpty(cut) || (cut.isPart && cut.beside.every(isEmpty))
}

export function sameWords(a: string, b: string): boolean {
  return a === b || a.replace(BREAK, '\n') === b.replace(BREAK, '\n')
}

function isSame(cut: CutWords, text: string): boolean {
  const { gone, isBlock } = cut
  // She may have parted sentences that go.
  if (isLeftOut(cut) && gone.trim() && text.trim().replace(BREAK, ' ') === gone.trim()) return true
  // A join needs its break.
  return isBlock || !gone.includes('\n') ? sameWords(text.trim(), gone.trim()) : sameWords(text, gone)
}

/** With the letters that touch it. */
function wordAround(doc: Node, { from, to }: Range): Range {
  const [ahead, after] = lettersAround(...textsAround(doc, { from, to }))
  return { from: from - ahead, to: to + after }
}

/** Whether the author is writing another word there that begins or ends with his. */
function isInWord(doc: Node, cut: CutWords): boolean {
  if (!isSame(cut, textBetweenBlocks(doc, cut.from, cut.to))) return false
  const [own, text] = [wordAround(doc, cut), cut.gone.trim()]
  const isLetter = (edge = '') => LETTER.test(edge)
  return (own.from < cut.from && isLetter(text[0])) || (own.to > cut.to && isLetter(text.at(-1)))
}

/** Whether the author is writing another sentence there that ends with his: “Then, it rained.” */
function isInSentence(doc: Node, cut: CutWords): boolean {
  const [before] = textsAround(doc, cut)
  const previous = before.slice(0, Math.max(0, before.length - (cut.from - cut.beside[0].from)))
  return isLeftOut(cut) && cut.gone.trim() !== '' && endsSentence(previous) && !endsSentence(before)
}

/** Whether the author has taken out all else of their sentence, of which only its last sign would be left. */
function isRest(doc: Node, cut: CutWords): boolean {
  const [before, behind] = textsAround(doc, cut)
  const around = [before.split(/[.!?…]/).at(-1), behind.split(/[.!?…]/, 1)[0]].join('')
  return cut.isPart && !cut.insert.trim() && !LETTER.test(around)
}

/** What stood behind the words before the author went on there. */
const ENDING = new RegExp(String.raw`(?:${STOP})*\s*$`)

/** Such as the "very" of "very old". With more, she may have written the words before them anew. */
const ONE_WORD = /^\s*\p{L}+\s*$/u

/** Nothing where the author has taken out all between the two. */
function textIn(doc: Node, from: number, to: number): string {
  return from < to ? textBetweenBlocks(doc, from, to) : ''
}

/** Whether the author has written words beside them that need them: “home in the rain without a hat”. */
function leavesHers(doc: Node, cut: CutWords): boolean {
  const { from, to, insert, isPart, beside } = cut
  const [last, next] = beside
  const [ahead, words, after] = [textIn(doc, last.to, from), textIn(doc, from, to), textIn(doc, to, next.from)]
  const isHers = after.trim() || ONE_WORD.test(ahead)
  if (!isPart || insert.trim() || !isHers || (ahead + after).includes('\n') || !isSame(cut, words)) return false
  const [before, behind] = sentenceAround(...textsAround(doc, { from: from - ahead.length, to: next.from }))
  const rest = (ENDING.exec(after)?.[0] ?? '') + behind
  const find = before + ahead.slice(ahead.trimEnd().length) + words + rest
  return !merged([find], [before + rest], [before + ahead + words + after + behind])
}

/** Whether the author is writing another thing of a series before the one that goes. */
function isInSeries(doc: Node, { from, to, gone }: CutWords): boolean {
  const [text, all] = [textBetweenBlocks(doc, from, to), gone.trim()]
  const joint = jointOf(all)
  return joint !== '' && text.length > all.length && text.startsWith(joint) && text.endsWith(all.slice(joint.length))
}

/**
 * Whether she may not be done: they are a part of what she is writing, or she is taking them out letter by letter, or
 * writing the rest of their sentence anew, or on behind them.
 */
export function isUnfinished(doc: Node, cut: CutWords): boolean {
  const isBegun = isInWord(doc, cut) || isInSentence(doc, cut) || isPartLeft(doc, cut) || isRest(doc, cut)
  return isBegun || isInSeries(doc, cut) || leavesHers(doc, cut)
}

/** With what she has begun to write before them. */
export function withBegun(cut: CutWords): Range {
  const [last, next] = cut.beside
  if (cut.isPart && !cut.insert.trim())
    return { from: Math.min(last.from, cut.from), to: Math.max(cut.to, next.from, next.to) }
  return { from: isLeftOut(cut) && cut.gone.trim() ? last.from : cut.from, to: cut.to }
}

/** The edit as it is now. Undefined where the author has changed the words. */
export function cutAt(doc: Node, place: CutWords): TextEdit | undefined {
  const words = { ...place, from: place.from + startOf(place, textBetweenBlocks(doc, place.from, place.to)) }
  const { isBlock, isSentence, beside } = words
  const whole: TextEdit = { from: words.from, to: words.to, gone: words.gone, insert: words.insert }
  // She has taken them out before.
  if (!whole.gone) return whole
  if (!whole.gone.trim()) return spaceAt(doc, whole, isSentence, beside)
  const [before, behind] = textsAround(doc, whole)
  const cut = withoutBreaks(whole, before, behind)
  const [text, insert] = [textBetweenBlocks(doc, cut.from, cut.to), cut.insert.trim()]
  // She has taken them out herself.
  if (!insert && !text.trim()) return { ...cut, gone: '', insert: '' }
  const own = wordAround(doc, cut)
  const written = textBetweenBlocks(doc, own.from, own.to)
  // She has corrected the word as he did.
  const isHis = [written, text].includes(insert) || (!isSame(words, text) && areIn(doc, cut, insert))
  if (isHis) return { ...own, gone: written, insert: written }
  const spaces = isUnfinished(doc, words) ? undefined : spacesAlong(cut, isBlock, before, behind)
  if (!spaces) return undefined
  const [from, to] = [Math.max(0, cut.from - spaces[0]), Math.min(cut.to + spaces[1], doc.content.size)]
  if (!isSame(words, textBetweenBlocks(doc, from, to))) return undefined
  const joined = isSentence ? undefined : withJoint(doc, words)
  if (joined) return joined
  // Her comma before them would meet another sign, and his own sign the space of a word that she has taken out.
  const isBeforeSign = /^\s*[.,;:!?…]/.test(cut.insert || behind)
  const joint = /^[.,;:!?…]/.test(cut.insert) ? /[,;:]?\s*$/ : /[,;:]\s*$/
  const lead = isBeforeSign ? (joint.exec(before)?.[0] ?? '') : ''
  const start = lead ? cut.from - lead.length : from
  return { ...cut, from: start, to, gone: textBetweenBlocks(doc, start, to) }
}

/** Also what joins the author's words beside them to these. Undefined where nothing does. */
function withJoint(doc: Node, { insert, beside: [last, next], ...place }: CutWords): TextEdit | undefined {
  // She may have written a space of her own with them.
  const [left, right] = spacesAround(textIn(doc, place.from, place.to))
  const [from, to] = [place.from + left, place.to - right]
  const [gone, ahead, after] = [textIn(doc, from, to), textIn(doc, last.to, from), textIn(doc, to, next.from)]
  if ((ahead + gone + after).includes('\n')) return undefined
  // Behind his comma she may have written the "and" that he puts in its place.
  if (!LETTER.test(gone) && after.trim() && after.trim() === insert.trim()) return { from, to, gone, insert: '' }
  const [before, behind] = textsAround(doc, { from: from - ahead.length, to: to + after.length })
  const [lead, trail] = jointsAround({ before, ahead, gone, insert, after, behind })
  const cut = { from: from - lead.length, to: to + trail.length }
  const now = insert.trim() && `${insert.trim()} `
  return lead || trail ? { ...cut, gone: textIn(doc, cut.from, cut.to), insert: now } : undefined
}

/** Without those with which he parts the paragraph where the author has parted it herself. */
function withoutBreaks(cut: TextEdit, before: string, behind: string): TextEdit {
  let { gone, insert } = cut
  if (!before.trim() && /^\s*\n/.test(insert)) [gone, insert] = [gone.trimStart(), insert.trimStart()]
  if (!behind.trim() && /\n\s*$/.test(insert)) [gone, insert] = [gone.trimEnd(), insert.trimEnd()]
  return { ...cut, gone, insert }
}

/** How much white space goes along, before the words and behind. Undefined where they cannot go. */
function spacesAlong(
  { gone, insert }: TextEdit,
  isBlock: boolean,
  before: string,
  behind: string,
): [number, number] | undefined {
  if (!isBlock && gone.includes('\n')) return !insert || (before.trim() && behind.trim()) ? [0, 0] : undefined
  const [lead, trail] = spacesAround(gone)
  const [ahead, after] = [before.length - before.trimEnd().length, behind.length - behind.trimStart().length]
  if (!insert && before.trim() && !behind.trim()) return [ahead, after]
  // Of a paragraph that she has joined to another, or continued, only the words go.
  if (isBlock && (before + behind).trim()) return [0, insert ? 0 : after]
  // The author has put them in brackets, or in quotation marks.
  if (!insert && /["“‘«„‚([]$/.test(before) && /^["”’“»)\]]/.test(behind)) return undefined
  if (gone.includes('\n')) return [lead, trail]
  // The space on their other side goes where theirs is no longer there. What comes in their place needs its own.
  const others: [number, number][] = [
    [trail, lead],
    [0, 0],
  ]
  const sides: [number, number][] = [[lead, trail], ...(insert.trim() ? [] : others)]
  return sides.find(([left, right]) => left <= ahead && right <= after)
}

/** The space or break between two words may be another one now. Nothing happens where she has taken it out herself. */
function spaceAt(doc: Node, cut: TextEdit, partsSentences: boolean, beside: readonly Range[]): TextEdit | undefined {
  const [before, behind] = textsAround(doc, cut)
  // She has made one of the two sentences that were to be two paragraphs.
  if (partsSentences && /^\s*\p{Ll}/u.test(behind) && !endsSentence(before)) return undefined
  const place = {
    from: cut.from - (before.length - before.trimEnd().length),
    to: cut.to + (behind.length - behind.trimStart().length),
  }
  const gone = textBetweenBlocks(doc, place.from, place.to)
  if (gone.trim()) return undefined
  const isAlone = !before.trim() || !behind.trim()
  // One of the two paragraphs that were to be joined has no words any more, or has gone.
  if ((isAlone || beside.some(({ from, to }) => from >= to)) && cut.gone.includes('\n')) return undefined
  const isJoined = cut.gone.includes('\n') && !gone.includes('\n')
  // Words that he puts between the two are still to come.
  const isMade = !cut.insert.trim() && (cut.insert.includes('\n') ? isAlone : isJoined)
  return { ...cut, ...place, gone, insert: isMade ? gone : cut.insert }
}

/** Whether the author has written on in a paragraph that goes, or has made one sentence of it and another. */
export function isContinued(doc: Node, { from, to, isBlock, leaves, beside: [last, next] }: CutWords): boolean {
  const [before, behind] = textsAround(doc, { from, to })
  const isJoined = !endsSentence(before) || (behind.trim() !== '' && !endsSentence(textIn(doc, from, to)))
  // A paragraph of her own before it is no part of it.
  const [start, end] = [textIn(doc, last.from, from).split('\n').at(-1), textIn(doc, to, next.from)]
  return (isBlock || !!leaves) && (isJoined || `${start}${end}`.trim() !== '')
}
