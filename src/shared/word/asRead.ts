// A paragraph reads differently in Word than on its page: a field has become its value, a row of cells one line, and
// what is hidden is gone. This translates a change of the one into a change of the other.

import { lcsPairs } from '../reviews/text/lcs'
import { OBJECT } from '../reviews/text/locate'
import { wordTokens } from '../reviews/text/wordDiff'
import { withoutNonXml } from './docxBook'

/**
 * Text that is the same on both sides, or what the export writes for one character of the page, or for none. Of a footnote it writes
 * nothing.
 */
export type Piece = string | { page: string; word: string; isFootnote?: boolean }

/** A page as the export writes it, less its list markers. */
export interface ExportedPage {
  name: string
  paragraphs: Piece[][]
}

/** As a piece's `page`: the end of a text block that shares its Word paragraph with the next, as cells do. */
export const BLOCK_END = '\0'

/** A character of the page, and its stretch of the text as read. The spaces of one run share theirs. */
interface Span {
  char: string
  start: number
  end: number
  isFootnote?: boolean
}

/** Word processors turn these two hyphens into elements, which come back as a plain hyphen and as nothing. */
export function plainHyphens(text: string): string {
  return text.replaceAll('\u2011', '-').replaceAll('\xad', '')
}

export function oneLine(text: string): string {
  return text.replace(/\s+/g, ' ')
}

/** The export types a list's markers, and the page has none. */
export function withoutMarker(text: string): string {
  return text.replace(/^(?:•|\d+[.)])\s/, '')
}

/** What a text block has for the white space by which a Word file tells of it. */
const SIGNS = new Map([
  ['\n', OBJECT],
  ['\t', BLOCK_END],
])

/** A paragraph that no page has as it was sent, with its line breaks, and parted where a row's cells are. */
export const piecesIn = (text: string): Piece[] =>
  text.split(/([\n\t])/).map((part) => {
    const page = SIGNS.get(part)
    return page ? { page, word: part } : part
  })

/** The words by which a paragraph is known. */
export const keyOf = (text: string) => withoutMarker(oneLine(text))

function shown(text: string): string {
  return oneLine(plainHyphens(withoutNonXml(text)))
}

/** The words that a reader of the Word file sees. */
export function asRead(paragraph: Piece[]): string {
  return shown(paragraph.map((piece) => (typeof piece === 'string' ? piece : piece.word)).join('')).trim()
}

/** The texts that the page has for it: one, or a row's cells. */
export function pageTexts(paragraph: Piece[]): string[] {
  const whole = paragraph.map((piece) => (typeof piece === 'string' ? piece : piece.page)).join('')
  return whole.split(BLOCK_END).map((text) => text.trim())
}

function spansOf(paragraph: Piece[]): Span[] {
  const spans: Span[] = []
  let end = 0
  let afterSpace = true
  function add(char: string, word: string, isFootnote?: boolean): void {
    const text = shown(word)
    const joins = afterSpace && text.startsWith(' ')
    const start = joins ? Math.max(0, end - 1) : end
    end += text.length - Number(joins)
    if (text) afterSpace = text.endsWith(' ')
    spans.push({ char, start, end, isFootnote })
  }
  for (const piece of paragraph) {
    if (typeof piece === 'string') for (const char of piece) add(char, char)
    else add(piece.page, piece.word, piece.isFootnote)
  }
  return spans
}

/** The page's characters behind a stretch of the text as read. None when it ends inside a field or made-up words. */
function spansWithin(paragraph: Piece[], from: number, length: number): Span[] | undefined {
  const spans = spansOf(paragraph).filter(({ start, end }) => start >= from && end <= from + length)
  const fits = spans[0]?.start === from && spans.at(-1)?.end === from + length
  return fits && spans.every(({ char }) => char) ? spans : undefined
}

/** The page's own text for a stretch of the text as read, as far as the end of its first block. */
export function pageWords(paragraph: Piece[], from: number, length: number): string | undefined {
  const text = spansWithin(paragraph, from, length)?.map(({ char }) => char)
  return text
    ?.join('')
    .split(BLOCK_END)
    .find((block) => block.trim())
    ?.trim()
}

/** For each character of `was` whether it stays, and for each place in it what is inserted there. */
function changesOf(was: string, now: string): { stays: boolean[]; inserted: string[] } {
  const [before, after] = [wordTokens(was), wordTokens(now)]
  const stays: boolean[] = []
  const inserted: string[] = []
  const pass = (text = '', kept = false) => {
    for (let index = 0; index < text.length; index++) stays.push(kept)
  }
  let [fromBefore, fromAfter] = [0, 0]
  for (const [i, j] of [...lcsPairs(before, after), [before.length, after.length] as const]) {
    inserted[stays.length] = after.slice(fromAfter, j).join('')
    pass(before.slice(fromBefore, i).join(''))
    pass(before[i], true)
    fromBefore = i + 1
    fromAfter = j + 1
  }
  return { stays, inserted }
}

export interface PageChange {
  /** One for each text block that changes. `block` counts from the first that `was` touches. */
  edits: { block: number; find: string; replace: string }[]
  /** The editor inserted a line break, and it has become a space. */
  lostBreak: boolean
}

/**
 * `was` is the whole text as read. Whatever the editor left alone stays as the page has it, and so does whatever the editor could not
 * see, but for a footnote's mark in a paragraph that is cut. Undefined when the change has no words of the page to stand on.
 */
export function changeOnPage(paragraph: Piece[], was: string, now: string): PageChange | undefined {
  const spans = spansWithin(paragraph, 0, was.length)
  if (!spans) return undefined
  const { stays, inserted } = changesOf(was, now)
  const lostBreak = inserted.some((text) => text.includes('\n'))
  const insertedAt = (at: number) => oneLine(inserted[at] ?? '')
  const isCut = !now.trim()

  let [find, replace, passed] = ['', '', 0]
  for (const { char, start, end, isFootnote } of spans) {
    let [words, untouched] = ['', !(isFootnote && isCut)]
    for (let at = start; at < end; at++) {
      const added = at >= passed ? insertedAt(at) : ''
      if (at === start) replace += added
      else words += added
      if (stays[at]) words += oneLine(was.charAt(at))
      untouched &&= !!stays[at] && (at === start || !added)
    }
    passed = Math.max(passed, end)
    find += char
    replace += untouched || char === BLOCK_END ? char : words
  }

  const replacements = (replace + insertedAt(was.length)).split(BLOCK_END)
  const edits = find
    .split(BLOCK_END)
    .map((text, block) => ({ block, find: text.trim(), replace: replacements[block]?.trim() ?? '' }))
    .filter(({ find, replace }) => find !== replace)
  return edits.every(({ find }) => find) ? { edits, lostBreak } : undefined
}
