// Words that a suggestion takes out, and where they are once the author has written around them.

import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import { BREAK, type TextEdit } from '../../../shared/reviews/suggestionEdits'
import { inside } from './ranges'
import { textBetweenBlocks, textsAround } from './textBlocks'

/** The range is that of the words alone: she may write between them and the space that goes along. */
export interface CutWords extends TextEdit {
  /** They are whole paragraphs. */
  isBlock: boolean
}

/** `from` and `to` are positions. */
export function cutWords(doc: Node, edit: TextEdit): CutWords {
  const [lead, trail] = spacesAround(edit.gone)
  const words = { ...edit, from: edit.from + lead, to: edit.to - trail }
  const isBlock = textsAround(doc, words).every((text) => !text.trim())
  // A break that joins two paragraphs must stay between the same words.
  return isBlock || !edit.gone.includes('\n') ? { ...words, isBlock } : { ...edit, isBlock }
}

/** How many of its first and last characters are white space. */
function spacesAround(text: string): [number, number] {
  return text.trim() ? [text.length - text.trimStart().length, text.length - text.trimEnd().length] : [0, 0]
}

export function followCut(tr: Transaction, cut: CutWords): CutWords {
  const { from, to } = inside(tr, cut)
  return { ...cut, from: Math.min(from, to), to: Math.max(from, to) }
}

export function sameWords(a: string, b: string): boolean {
  return a === b || a.replace(BREAK, '\n') === b.replace(BREAK, '\n')
}

/** The edit as it is now. Undefined where the author has changed the words. */
export function cutAt(doc: Node, { isBlock, ...cut }: CutWords): TextEdit | undefined {
  if (!cut.gone.trim()) return spaceAt(doc, cut)
  const [before, behind] = textsAround(doc, cut)
  for (const [left, right] of sidesOf(cut, isBlock, before, behind)) {
    const [from, to] = [cut.from - left, cut.to + right]
    const gone = textBetweenBlocks(doc, from, to)
    // She may have parted the paragraph before the words, which then begin one.
    const isOver = gone.includes('\n') && !cut.gone.includes('\n')
    if (isOver || !sameWords(gone.trim(), cut.gone.trim())) continue
    // Her comma before them would meet the full stop behind.
    const comma = !cut.insert && /^\s*[.!?…]/.test(behind) ? (/[,;:]\s*$/.exec(before)?.[0] ?? '') : ''
    const start = comma ? cut.from - comma.length : from
    return { ...cut, from: start, to, gone: textBetweenBlocks(doc, start, to) }
  }
  return undefined
}

/** How much white space may go along, before the words and behind. */
function sidesOf({ gone, insert }: TextEdit, isBlock: boolean, before: string, behind: string): [number, number][] {
  if (!isBlock && gone.includes('\n')) return [[0, 0]]
  const [lead, trail] = spacesAround(gone)
  const [ahead, after] = [before.length - before.trimEnd().length, behind.length - behind.trimStart().length]
  const joined = gone.startsWith('\n') ? behind : gone.endsWith('\n') ? before : ''
  // Of a paragraph that she has joined to another, only the words go.
  if (joined.trim()) return [[0, after]]
  if (!insert && before.trim() && !behind.trim()) return [[ahead, after]]
  // The author has put them in brackets, or in quotation marks.
  if (!insert && /["“‘«„‚([]$/.test(before) && /^["”’“»)\]]/.test(behind)) return []
  // The space on their other side goes where theirs is no longer there.
  return [
    [lead, trail],
    [trail, lead],
    [0, 0],
  ]
}

/** The space or break between two words may be another one now. Nothing happens where she has taken it out herself. */
function spaceAt(doc: Node, cut: TextEdit): TextEdit | undefined {
  const [before, behind] = textsAround(doc, cut)
  const place = {
    from: cut.from - (before.length - before.trimEnd().length),
    to: cut.to + (behind.length - behind.trimStart().length),
  }
  const gone = textBetweenBlocks(doc, place.from, place.to)
  if (gone.trim()) return undefined
  const isMade = cut.insert.includes('\n')
    ? !before.trim() || !behind.trim()
    : cut.gone.includes('\n') && !gone.includes('\n')
  return { ...cut, ...place, gone, insert: isMade ? gone : cut.insert }
}
