// What an author or her editor does to a text at the keyboard, in which every word can be told from every other.

import type { Node } from '@tiptap/pm/model'
import { canSplit, Transform } from '@tiptap/pm/transform'
import fc from 'fast-check'
import { textBlocksOf } from '../../src/renderer/editor/review/textBlocks'
import type { Change } from '../../src/shared/reviews/text/lines'
import { capitalized } from '../../src/shared/values'

/** A single word that two sentences exchange is a correction of each. */
const PHRASE = /[a-z]\d+(?: [a-z]\d+){2}/i

export const sentenceLength = fc.integer({ min: 1, max: 9 })
export const CHANGE_KINDS = [
  'reword',
  'insert',
  'extend',
  'trim',
  'rewrite',
  'cut',
  'add',
  'move',
  'swap',
  'split',
  'merge',
  'repeat',
] as const
export interface KeyboardChange {
  kind: (typeof CHANGE_KINDS)[number]
  at: number
  to: number
  length: number
}

export type NewWords = (length: number) => string

/** They begin with a capital, as a sentence does. */
export function newWords(side: string): NewWords {
  let count = 0
  return (length: number) => capitalized(Array.from({ length }, () => `${side}${++count}`).join(' '))
}

/** In small letters. */
export const wordsIn = (text: string): string[] => text.toLowerCase().match(/(?<![</])\b[a-z]\d+\b/g) ?? []

type Counts = (word: string) => number

function countsOf(words: string[]): Counts {
  const times = new Map<string, number>()
  for (const word of words) times.set(word, (times.get(word) ?? 0) + 1)
  return (word) => times.get(word) ?? 0
}

interface BothSides {
  /** As it was sent, as the author has it, as the editor has returned it, and what came of that. */
  base: string
  hers: string
  copy: string
  result: string
  /** The editor's changes that were accepted. */
  made: readonly Change[]
  /** Those that he had made before, and that had no place in her text. They may come again. */
  gone?: readonly Change[]
  letter: string
}

/** The words that are lost or doubled, and those of the editor that are neither in the result nor in the letter. */
export function wrongWords({ base, hers, copy, result, made, gone = [], letter }: BothSides) {
  const ofChanges = [made, gone].flatMap((all) => [all.map(({ find }) => find), all.map(({ replace }) => replace)])
  const texts = [base, hers, copy, result, letter, ...ofChanges]
  const [before, author, sent, now, inLetter, cut, put, notCut, notPut] = texts.map((text) =>
    countsOf(wordsIn(String(text))),
  ) as Counts[]
  const wrong = { lost: [] as string[], doubled: [] as string[], unread: [] as string[] }
  for (const word of new Set(wordsIn(`${base} ${hers} ${copy}`))) {
    const [was, mine, is] = [before!(word), author!(word), sent!(word)]
    const wanted = Math.max(0, mine + is - was)
    const again = Math.max(Math.min(mine, is), mine + is - was + notPut!(word) - notCut!(word))
    // Of a line that stands twice, one may be changed and the other not.
    const told = Math.max(was, mine, is) > 1 ? mine + put!(word) - cut!(word) : mine
    if (now!(word) < Math.min(mine, wanted, again, told)) wrong.lost.push(word)
    if (now!(word) > Math.max(mine, wanted, again, told)) wrong.doubled.push(word)
    if (is > was && now!(word) < Math.min(is, wanted) && !inLetter!(word)) wrong.unread.push(word)
  }
  return wrong
}

/** The blocks whose words may be changed. */
export function writtenBlocks(doc: Node) {
  return textBlocksOf(doc).filter(({ note, text }) => !note && text.trim())
}

export function changed(doc: Node, change: KeyboardChange, words: NewWords, blocks = writtenBlocks(doc)): Node {
  const tr = new Transform(doc)
  makeChange(tr, change, words, blocks)
  return tr.doc
}

export function makeChange(
  tr: Transform,
  { kind, at, to, length }: KeyboardChange,
  words: NewWords,
  blocks = writtenBlocks(tr.doc),
): void {
  const { doc } = tr
  const { schema } = doc.type
  const [block, other] = [blocks[at % blocks.length], blocks[to % blocks.length]]
  if (!block || !other) return
  const $start = doc.resolve(block.pos)
  const end = $start.end()
  const spans = [...block.text.matchAll(/[a-z]\d+/gi)].map(({ 0: { length }, index }) => [index, index + length])
  const [from = end, upTo = end] = spans[to % spans.length]?.map((offset) => block.pos + offset) ?? []
  const next = blocks[blocks.indexOf(block) + 1]
  const after = doc.resolve(other.pos).after(1)
  if (kind === 'reword') tr.replaceWith(from, upTo, schema.text(words(1)))
  else if (kind === 'swap') {
    const [first, second] = [PHRASE.exec(block.text), PHRASE.exec(other.text)]
    if (!first || !second || other === block) return
    for (const [{ pos }, { 0: was, index }, [now]] of [
      [block, first, second],
      [other, second, first],
    ] as const) {
      const at = tr.mapping.map(pos + index)
      tr.replaceWith(at, at + was.length, schema.text(now))
    }
  } else if (kind === 'insert') tr.insert(from, schema.text(`${words(length)} `))
  else if (kind === 'extend') tr.insert(end, schema.text(` ${words(length)}.`))
  else if (kind === 'trim') tr.delete(from, end)
  else if (kind === 'rewrite') tr.replaceWith(block.pos, end, schema.text(`${words(length)}.`))
  else if (kind === 'cut') tr.deleteRange($start.before(), $start.after())
  else if (kind === 'add') tr.insert(after, schema.node('paragraph', null, schema.text(`${words(length)}.`)))
  else if (kind === 'repeat') tr.insert(after, block.node)
  else if (kind === 'split' && canSplit(doc, from)) tr.split(from)
  else if (kind === 'merge' && next?.pos === end + 2) tr.delete(end, next.pos).insert(end, schema.text(' '))
  else if (kind === 'move') {
    tr.insert(after, block.node)
    tr.deleteRange(tr.mapping.map($start.before()), tr.mapping.map($start.after(), -1))
  }
}
