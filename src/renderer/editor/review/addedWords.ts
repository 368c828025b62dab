// Words that a suggestion adds, and where they go once the author has written in that place, too.

import type { Node } from '@tiptap/pm/model'
import type { Transaction } from '@tiptap/pm/state'
import type { TextEdit } from '../../../shared/reviews/suggestionEdits'
import { beginsItalics, withoutEnds } from './italicEnds'
import { type Range, widened } from './ranges'
import { textBetweenBlocks, textsAround } from './textBlocks'

/** With the place where they go, and what the author has written there. */
export interface AddedWords extends Range {
  words: string
  /** Sentences and paragraphs go beside others. */
  unit: 'word' | 'sentence' | 'paragraph'
  /** They belong to what is behind them, as an adjective does, and not to what is before. */
  leads: boolean
  /** What parts them from other words before and behind. Nothing where they touch one, as a comma does. */
  spaces: readonly [string, string]
  /** The words near them, as they were. */
  beside: readonly string[]
}

const SIGNS = '.,;:!?…—–)\\]”’»'
const ENDS_SENTENCE = /[.!?…][”’»)]*$/

export function addedWords(doc: Node, at: number, insert: string): AddedWords {
  const words = insert.trim() || insert
  const [lead = '', trail = ''] = insert.split(words)
  const text = withoutEnds(words)
  const unit = (lead + trail).includes('\n')
    ? 'paragraph'
    : /\p{L}/u.test(text) && ENDS_SENTENCE.test(text)
      ? 'sentence'
      : 'word'
  const leads = !lead && (trail !== '' || /[“‘«([]$/.test(words) || beginsItalics(words))
  const place = { from: at, to: at, unit, leads } as const
  const [before, behind] = textsAround(doc, place)
  const space = text && unit !== 'paragraph' ? ' ' : ''
  const spaces = [lead || (/\S$/.test(before) ? '' : space), trail || (/^\S/.test(behind) ? '' : space)] as const
  return { ...place, words, spaces, beside: nearestWords(doc, place) }
}

/** After a change of the page. Undefined when the author has taken out the words to which they belong. */
export function followAdded(tr: Transaction, added: AddedWords): AddedWords | undefined {
  const now = { ...added, ...widened(tr, added) }
  const ends = [tr.mapping.mapResult(added.from, -1), tr.mapping.mapResult(added.to, 1)]
  if (!ends.some(({ deleted }) => deleted)) return now
  // What is left of a word that she writes anew is a part of it.
  const isLeft = (word: string) => added.beside.some((was) => was.includes(word))
  return nearestWords(tr.doc, now).some(isLeft) && !isStray(tr.doc, now) ? now : undefined
}

/** A comma whose word has gone, with the space behind it. */
function isStray(doc: Node, { unit, leads, spaces, ...place }: AddedWords): boolean {
  const [before, behind] = textsAround(doc, place)
  return unit === 'word' && !leads && !spaces[0] && !/\S$/.test(before) && /^[\p{L}\p{N}]/u.test(behind)
}

const wordsOf = (text = '') => text.match(/[\p{L}\p{N}'’]+/gu) ?? []

/** Two on each side that are in their sentence. Beside a new sentence or paragraph, all of the next one. */
function nearestWords(
  doc: Node,
  { unit, leads, ...place }: Pick<AddedWords, 'from' | 'to' | 'unit' | 'leads'>,
): string[] {
  const [before, behind] = textsAround(doc, place)
  if (unit === 'paragraph') return wordsOf(`${before} ${behind}`)
  const next = wordsOf(behind.split(/[.!?…]/, 1)[0])
  if (unit === 'word') return [...wordsOf(before.split(/[.!?…]/).at(-1)).slice(-2), ...next.slice(0, 2)]
  return leads
    ? next
    : wordsOf(
        before
          .replace(/[^\p{L}\p{N}]+$/u, '')
          .split(/[.!?…]/)
          .at(-1),
      )
}

/** It puts nothing in where the author has written the same words herself. */
export function insertionOf(doc: Node, added: AddedWords): TextEdit {
  const { from, to, words, unit, spaces } = added
  const written = textBetweenBlocks(doc, from, to)
  if (written.trim() && written.trim() === withoutEnds(words)) return { from, to: from, gone: '', insert: '' }
  const at = unit === 'paragraph' ? besideBlock(doc, added) : from + offsetAmong(doc, added, written)
  const [before, behind] = textsAround(doc, { from: at, to: at })
  const lead = unit === 'paragraph' || /\S$/.test(before) ? spaces[0] : ''
  const trail = unit === 'paragraph' || /^[^\s.,;:!?…)\]”’»]/.test(behind) ? spaces[1] : ''
  return { from: at, to: at, gone: '', insert: lead + words + trail }
}

/** She may have written on there, or joined another paragraph to it. */
function besideBlock(doc: Node, { from, to, leads }: AddedWords): number {
  return leads ? doc.resolve(to).start() : doc.resolve(from).end()
}

/** Where they go among those that the author has `written` in their place. */
function offsetAmong(doc: Node, { unit, leads, ...place }: AddedWords, written: string): number {
  const [before, behind] = textsAround(doc, place)
  // She may have parted the paragraph there.
  const first = written.split('\n', 1)[0] ?? ''
  if (!leads) return unit === 'sentence' ? behindSentence(before, first) : behindWord(before, first)
  const last = written.slice(written.lastIndexOf('\n') + 1)
  return written.length - last.length + (unit === 'sentence' ? beforeSentence(last) : beforeWord(last, behind))
}

function behindSentence(before: string, written: string): number {
  if (/^\s/.test(written) && ENDS_SENTENCE.test(before)) return 0
  const end = /[.!?…][”’»)]*(?=\s|$)/.exec(written)
  return end ? end.index + end[0].length : written.trimEnd().length
}

/** Of a word that she writes anew, nothing is left before it. */
function behindWord(before: string, written: string): number {
  const end = /\S$/.test(before) ? `[\\s${SIGNS}]` : `\\s*([(${SIGNS}]|$)`
  return new RegExp(end).exec(written)?.index ?? written.length
}

function beforeSentence(written: string): number {
  return /.*[.!?…][”’»)]*\s+/s.exec(written)?.[0].length ?? 0
}

function beforeWord(written: string, behind: string): number {
  const start = /^[\p{L}\p{N}]/u.test(behind) ? /\S*$/ : new RegExp(`(?<=^[\\s${SIGNS}]*)(?![\\s${SIGNS}])`)
  return start.exec(written)?.index ?? 0
}
