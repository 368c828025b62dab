// Finds the words of a suggested edit on a page.

import { countLeading } from '../../values'
import { type Change, linesOf } from './lines'
import { type TextSearch, textSearch } from './textSearch'
import { meetInWord } from './words'

/** A node with inline content. `text` has one character for each position, so inline objects are `OBJECT`. */
export interface TextBlock {
  /** Where its content starts. */
  readonly pos: number
  readonly text: string
  readonly note?: boolean
}

export const OBJECT = '\ufffc'
export const countObjects = (text: string) => text.split(OBJECT).length - 1
/** Words have no space in its place, as at a footnote's mark before a full stop. */
export const OBJECT_AT_SIGN = /[^\S\n]?\ufffc+(?=[.,;:!?…”»)\]]|’(?!\p{L}))|(?<=[“‘«([—])\ufffc+/gu
/** A text of this many characters does not occur a second time by chance. */
export const LONG_PARAGRAPH = 80
export const HEADING_MARKER = /^#{1,6}\s+/

/** For lines of verse that are quoted with plain line ends. */
export function asVerse({ find, replace }: Change): Change {
  const withBreaks = (text: string) => text.replace(/(?<=\S)\r?\n[^\S\n]*(?=\S)/g, OBJECT)
  return { find: withBreaks(find), replace: withBreaks(replace) }
}

export interface FindPlace {
  from: number
  to: number
  /** The page's own text there, with one line feed for each position between two paragraphs. */
  original: string
}

export type FindResult = { status: 'placed'; at: FindPlace } | { status: 'ambiguous' | 'not_found' }

export function locateFind(blocks: readonly TextBlock[], find: string): FindResult {
  return resultOf(findPlaces(blocks, find))
}

/** For an edit that changes the words: in doubt, it is better not placed than made in another line. */
export function locateChange(blocks: readonly TextBlock[], find: string): FindResult {
  const result = locateFind(blocks, find)
  return result.status === 'placed' && isDoubtful(blocks, find, result.at) ? { status: 'ambiguous' } : result
}

/**
 * Whether a line of the find is only part of a paragraph here, while the paragraph beside the place is that very line.
 * So it is where the author has added “No. Never.” above a “No.”
 */
function isDoubtful(blocks: readonly TextBlock[], find: string, at: FindPlace): boolean {
  const { paragraphs } = proseOf(blocks)
  const [start, end] = paragraphsAt(blocks, at)
  const covered = paragraphs.slice(start, end).map(({ trimmed }) => trimmed)
  const beside = [paragraphs[start - 1]?.trimmed, paragraphs[end]?.trimmed]
  return linesOf(find.trim()).some((line) => beside.includes(line) && !covered.includes(line))
}

/** The paragraphs of a place, from the first to behind the last. */
export function paragraphsAt(blocks: readonly TextBlock[], at: FindPlace): [number, number] {
  const { paragraphs } = proseOf(blocks)
  const first = countLeading(paragraphs, ({ pos, text }) => pos + text.length < at.from)
  return [first, countLeading(paragraphs, ({ pos }) => pos <= at.to)]
}

/** For an edit that changes a style: the whole paragraph that holds the words. */
export function locateParagraph(blocks: readonly TextBlock[], find: string): FindResult {
  const prose = proseOf(blocks)
  const loose = looseText(withoutHeadingMarker(prose, find))
  const holding = loose ? holdingLoosely(prose, loose) : []
  return resultOf(holding.map(({ pos, text }) => placeIn(prose, pos, pos + text.length)))
}

/** Every place of a text in document order: across paragraphs, else as written, else loosely. Never a part of a word. */
export function findPlaces(blocks: readonly TextBlock[], marked: string): FindPlace[] {
  const prose = proseOf(blocks)
  return placesOf(prose, marked).filter(({ from, to }) => !partsWord(prose.text, from) && !partsWord(prose.text, to))
}

function placesOf(prose: Prose, marked: string): FindPlace[] {
  const find = withoutHeadingMarker(prose, marked)
  if (find.includes('\n')) {
    const lines = linesOf(find.trim())
    const spanning = locateMultiParagraph(prose, lines)
    // The loose search would overlook a scene break, and so find the words on one side of it alone.
    if (spanning.length > 0 || lines.some((line) => !looseText(line))) return spanning
  } else if (find.trim()) {
    const exact = prose.search(find)
    if (exact.length > 0) return exact.map((from) => placeIn(prose, from, from + find.length))
  }

  const loose = looseText(find)
  if (!loose) return []
  return holdingLoosely(prose, loose).flatMap((paragraph) => {
    const { text, starts, ends } = normalizedText(paragraph.text)
    const position = (offset = 0) => paragraph.pos + offset
    return textSearch(text)(loose).map((at) =>
      placeIn(prose, position(starts[at]), position(ends[at + loose.length - 1])),
    )
  })
}

/** As `findPlaces`, also where line breaks, fields or footnotes stand among the words. */
export function findWordPlaces(blocks: readonly TextBlock[], words: string): FindPlace[] {
  const places = findPlaces(blocks, words)
  const prose = proseOf(blocks)
  if (places.length > 0) return places
  const withObjects = () => (prose.text.includes(OBJECT) ? prose.paragraphs : [])
  prose.words ??= withObjects().map(({ pos, text }) => ({ pos, text: withoutObjects(text) }))
  return findPlaces(prose.words, withoutObjects(words)).map(({ from, to }) => placeIn(prose, from, to))
}

/** Of the same length: a loose search skips the stars. */
function withoutObjects(text: string): string {
  return text.replace(OBJECT_AT_SIGN, ({ length }) => '*'.repeat(length)).replaceAll(OBJECT, ' ')
}

export function timesWritten(blocks: readonly TextBlock[], words: string): number {
  return words ? proseOf(blocks).search(words).length : 0
}

/** Whether a text has nothing but objects. */
export function isWordless(text: string): boolean {
  return !/[^\s\ufffc]/.test(text)
}

/** The paragraphs as the text blocks of a page that holds nothing else. */
export function blocksOf(texts: readonly string[]): TextBlock[] {
  let end = -1
  return texts.map((text) => {
    const pos = end + 2
    end = pos + text.length
    return { pos, text }
  })
}

/** The blocks as one text in which an offset is a position. Whatever lies between them is line feeds. */
export function positionalText(blocks: readonly TextBlock[], from = 0): string {
  let end = from
  const parts: string[] = []
  for (const { pos, text } of blocks) {
    parts.push('\n'.repeat(pos - end), text)
    end = pos + text.length
  }
  return parts.join('')
}

/**
 * The form in which a text is compared loosely: trimmed, no emphasis markers, straight quotes, single spaces, and accents in
 * one character with their letters.
 */
export function looseText(text: string): string {
  return folded(text).trim()
}

/** The loose form, untrimmed, and where each of its characters starts and ends in the input. */
function normalizedText(input: string): { text: string; starts: number[]; ends: number[] } {
  const starts: number[] = []
  const ends: number[] = []
  const text = withWholeLetters(input)
  let afterSpace = false
  for (let index = 0; index < text.length; index++) {
    const char = text.charAt(index)
    const isSpace = /\s/.test(char)
    if (char === '*' || char === '`' || (isSpace && afterSpace)) {
      // An accent belongs to the letter before it.
      if (char !== input.charAt(index)) ends[ends.length - 1] = index + 1
      continue
    }
    afterSpace = isSpace
    starts.push(index)
    ends.push(index + 1)
  }
  return { text: folded(text), starts, ends }
}

/** Some systems write “é” as two characters, and the letters of Korean and Japanese in parts. */
const PARTED_LETTER = /.[\u0300-\u036f\u1160-\u11ff\u3099\u309a]+/gs

/** Of the same length: a loose search skips the stars. */
function withWholeLetters(text: string): string {
  return text.replace(PARTED_LETTER, (letter) => letter.normalize('NFC').padEnd(letter.length, '*'))
}

function folded(text: string): string {
  if (!/[\u0300-\u036f\u1160-\u11ff\u3099\u309a*`‘’‛′“”‟″]| {2}|[^\S ]/.test(text)) return text
  return withWholeLetters(text)
    .replace(/[*`]/g, '')
    .replace(/[‘’‛′]/g, "'")
    .replace(/[“”‟″]/g, '"')
    .replace(/\s{2,}|[^\S ]/g, ' ')
}

interface Paragraph extends TextBlock {
  index: number
  trimmed: string
  loose?: string
}

/**
 * The paragraphs that have words, ready to be searched; the loose forms are made when they are first needed. Notes are
 * left out: one that quotes the words would make their change ambiguous, or be changed in their place.
 */
export interface Prose {
  paragraphs: Paragraph[]
  text: string
  search: TextSearch
  /** Of the paragraphs' loose forms, one a line. `starts` has the offset of each. */
  loose?: { search: TextSearch; starts: number[] }
  /** The same blocks with nothing but words. None if they have no objects. */
  words?: TextBlock[]
}

// A review searches the same blocks thousands of times.
const proseCache = new WeakMap<readonly TextBlock[], Prose>()

export function proseOf(blocks: readonly TextBlock[]): Prose {
  let prose = proseCache.get(blocks)
  if (!prose) {
    const paragraphs = blocks
      .filter(({ text, note }) => !note && text.trim())
      .map(({ pos, text }, index) => ({ pos, text, index, trimmed: text.trim() }))
    const text = positionalText(paragraphs)
    prose = { paragraphs, text, search: textSearch(text) }
    proseCache.set(blocks, prose)
  }
  return prose
}

function looseOf(paragraph: Paragraph): string {
  paragraph.loose ??= looseText(paragraph.text)
  return paragraph.loose
}

function resultOf([at, second]: FindPlace[]): FindResult {
  if (!at) return { status: 'not_found' }
  return second ? { status: 'ambiguous' } : { status: 'placed', at }
}

/** A find may be quoted from Markdown. The marker stays when it is part of the page's own words. */
function withoutHeadingMarker({ text }: Prose, find: string): string {
  const bare = find.replace(HEADING_MARKER, '')
  return bare !== find && text.includes(find.replace(/\n.*/s, '')) ? find : bare
}

/** The paragraphs in which these offsets lie. Both are in order, and `startOf` gives a paragraph's own offset. */
function paragraphsWith(
  { paragraphs }: Prose,
  offsets: number[],
  startOf = (index: number) => paragraphs[index]?.pos ?? 0,
): Paragraph[] {
  const found: Paragraph[] = []
  let low = 0
  for (const offset of offsets) {
    for (let high = paragraphs.length - 1; low < high; ) {
      const middle = (low + high + 1) >> 1
      if (startOf(middle) <= offset) low = middle
      else high = middle - 1
    }
    const paragraph = paragraphs[low]
    if (paragraph && paragraph !== found.at(-1)) found.push(paragraph)
  }
  return found
}

function holdingLoosely(prose: Prose, loose: string): Paragraph[] {
  if (!prose.loose) {
    const lines = prose.paragraphs.map(looseOf)
    const starts = [0]
    for (const { length } of lines) starts.push((starts.at(-1) ?? 0) + length + 1)
    prose.loose = { search: textSearch(lines.join('\n')), starts }
  }
  const { search, starts } = prose.loose
  return paragraphsWith(prose, search(loose), (index) => starts[index] ?? 0)
}

/** One of a find's lines, and the only paragraphs in which it can stand. */
interface Anchor {
  line: number
  holders: Paragraph[]
}

/** A long line that stands as written saves making the loose form of the whole page. */
function anchorOf(prose: Prose, lines: string[]): Anchor {
  for (const [line, text] of lines.entries()) {
    const exact = text.length >= LONG_PARAGRAPH ? prose.search(text) : []
    if (exact.length > 0) return { line, holders: paragraphsWith(prose, exact) }
  }
  const loose = lines.map(looseText)
  const longest = loose.reduce((best, text) => (text.length > best.length ? text : best), '')
  return longest
    ? { line: loose.indexOf(longest), holders: holdingLoosely(prose, longest) }
    : { line: 0, holders: prose.paragraphs }
}

export function placeIn({ text }: Prose, from: number, to: number): FindPlace {
  return { from, to, original: text.slice(from, to) }
}

/** The first line must end a paragraph, the middle ones fill the next ones, and the last one start the one after. */
function locateMultiParagraph(prose: Prose, texts: string[]): FindPlace[] {
  const [first, ...middle] = texts.map((text) => ({ text, loose: looseText(text) }))
  const last = middle.pop()
  if (!first || !last) return []
  const { paragraphs } = prose
  const { line, holders } = anchorOf(prose, texts)
  const places: FindPlace[] = []
  for (const holder of holders) {
    const index = holder.index - line
    const from = startOfEnding(paragraphs[index], first)
    if (from === undefined) continue
    const to = endOfBeginning(paragraphs[index + texts.length - 1], last)
    if (to === undefined) continue
    if (middle.every((line, k) => fills(paragraphs[index + 1 + k], line))) places.push(placeIn(prose, from, to))
  }
  return places
}

/** As where "The Sea" has become "The Seaside". */
const partsWord = (text: string, position: number) => meetInWord(text.charAt(position - 1), text.charAt(position))

/** Stars that stand alone, as in `* * *`, match only as written, and are never skipped at a paragraph's edge. */
interface Line {
  text: string
  loose: string
}

function startOfEnding(paragraph: Paragraph | undefined, line: Line): number | undefined {
  if (!paragraph) return undefined
  const { pos, text, trimmed } = paragraph
  if (trimmed.endsWith(line.text)) return pos + text.trimEnd().length - line.text.length
  if (!line.loose || !looseOf(paragraph).endsWith(line.loose) || /\s\*+$/.test(trimmed)) return undefined
  const normalized = normalizedText(text)
  return pos + (normalized.starts[normalized.text.trimEnd().length - line.loose.length] ?? 0)
}

function endOfBeginning(paragraph: Paragraph | undefined, line: Line): number | undefined {
  if (!paragraph) return undefined
  const { pos, text, trimmed } = paragraph
  if (trimmed.startsWith(line.text)) return pos + text.indexOf(line.text) + line.text.length
  if (!line.loose || !looseOf(paragraph).startsWith(line.loose) || /^\*+\s/.test(trimmed)) return undefined
  const normalized = normalizedText(text)
  return pos + (normalized.ends[normalized.text.indexOf(line.loose) + line.loose.length - 1] ?? 0)
}

function fills(paragraph: Paragraph | undefined, line: Line): boolean {
  if (!paragraph) return false
  return line.loose ? looseOf(paragraph) === line.loose : paragraph.trimmed === line.text
}
