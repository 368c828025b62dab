// Finds where the chapters begin in a file that holds a whole book, and cuts it there.

import { looksClassic } from '../book/text/looksClassic'
import { loose } from '../book/text/renamedHeading'
import {
  type Block,
  blocksOf,
  endedLines,
  headingFor,
  headingLevel,
  isBlank,
  maskText,
  plainTextOf,
  trimmedLines,
} from './lines'
import { ALONE_RE, afterNumber, BARE_LABEL_RE, labelOf, numberedHeading, ONCE_RE, readsLikeSubtitle } from './titles'

type Kind = 'chapter' | 'part'

export interface ChapterStart {
  /** The position of the heading's first line, and of the first line after it. */
  line: number
  body: number
  title: string
  kind: Kind
}

export interface DraftSplit {
  /** The text above the first start. */
  front: string
  pages: { title: string; kind: Kind; text: string }[]
  /** Every start is a heading below level 1. */
  subheadings: boolean
}

const MAX_HEADING_LINES = 3
const MAX_HEADING_CHARS = 100
const MAX_MATCH_CHARS = 200
const OPENS_BOOK = /^(prologue|introduction|preface|foreword)\b/i
export const CONTENTS_HEAD = /^(table of )?contents\.?$/i

/** A text, read once for all the ways of finding its chapters. */
interface Source {
  /** Masked. */
  lines: readonly string[]
  /** The plain text of each line that could be a heading, else the empty text. */
  plain: string[]
}

function sourceOf(lines: readonly string[]): Source {
  const couldHead = (line: string) => line.trim().length <= MAX_MATCH_CHARS && !/^\s*<[!\0]/.test(line)
  return { lines, plain: lines.map((line) => (couldHead(line) ? plainTextOf(line) : '')) }
}

export function joinedTitle(label: string, title: string): string {
  return title ? `${label}${/[.:!?—–-]$/.test(label) ? '' : ':'} ${title}` : label
}

function hasBody({ lines }: Source, starts: readonly ChapterStart[], index: number): boolean {
  const end = starts[index + 1]?.line ?? lines.length
  for (let at = starts[index]?.body ?? end; at < end; at++) if (!isBlank(lines[at])) return true
  return false
}

/** The one start that needs no text is a part whose first chapter follows at once. */
function withText(source: Source, starts: readonly ChapterStart[]): ChapterStart[] {
  const opensChapter = (index: number) => starts[index + 1]?.kind === 'chapter' && hasBody(source, starts, index + 1)
  return starts.filter(({ kind }, index) => hasBody(source, starts, index) || (kind === 'part' && opensChapter(index)))
}

// By headings that are known: pasted by the author, or listed under "Contents"

/** A contents entry and its heading share a key, whatever their punctuation, page number and label. */
function keysOf(plain: string): string[] {
  const text = plain.replace(/(?<![\s.·…])[\s.·…]+\d+$/, '')
  const full = loose(text)
  const bare = loose(afterNumber(text))
  return !full ? [] : bare.length > 3 && bare !== full ? [full, bare] : [full]
}

/** The positions of the lines that have each key, in order. */
function indexOf({ plain }: Source): Map<string, number[]> {
  const index = new Map<string, number[]>()
  for (const [at, text] of plain.entries()) {
    for (const key of text ? keysOf(text) : []) {
      if (!index.get(key)?.push(at)) index.set(key, [at])
    }
  }
  return index
}

function contentsEntries({ lines, plain }: Source, index: Map<string, number[]>): { entries: string[]; end: number } {
  const entries: string[] = []
  let end = plain.findIndex((text) => CONTENTS_HEAD.test(text)) + 1
  for (let at = end; end > 0 && at < lines.length; at++) {
    if (isBlank(lines[at])) continue
    const text = plain[at] ?? ''
    // "Chapter 1" shares its key with every later chapter, so the book's first heading would pass for an entry.
    const isFirstAgain = entries[0] !== undefined && loose(text) === loose(entries[0])
    if (isFirstAgain || !keysOf(text).some((key) => (index.get(key)?.at(-1) ?? 0) > at)) break
    entries.push(text)
    end = at + 1
  }
  return { entries, end }
}

/** Searches below the contents list. */
function headingSearch(source: Source) {
  const { lines, plain } = source
  const index = indexOf(source)
  const { entries, end } = contentsEntries(source, index)

  function startsAt(at: number): ChapterStart[] {
    const above = isBlank(lines[at - 1]) ? at - 2 : at - 1
    const label = plain[above] ?? ''
    const labelled = above >= end && BARE_LABEL_RE.test(label)
    const heading = plain[at] ?? ''
    const start = (line: number, body: number, title: string): ChapterStart => ({
      line,
      body,
      title,
      kind: labelOf(title) ?? 'chapter',
    })
    if (!labelled) return [start(at, at + 1, heading)]
    // "Chapter 1" is not the title of the "Part One" above it.
    if (labelOf(label) === 'part' && labelOf(heading) === 'chapter')
      return [start(above, at, label), start(at, at + 1, heading)]
    return [start(above, at + 1, joinedTitle(label, heading))]
  }

  function find(keys: readonly string[]): ChapterStart[] {
    const matches = new Set([...new Set(keys)].flatMap((key) => index.get(key) ?? []))
    const starts = [...matches]
      .filter((at) => at >= end)
      .sort((a, b) => a - b)
      .flatMap(startsAt)
    // A label is found twice: by itself, and again with the title under it.
    const distinct = starts.filter(({ line }, place) => line !== starts[place + 1]?.line)
    return withText(source, distinct)
  }
  return { entries, find }
}

function keysOfHeading(heading: string): string[] {
  return keysOf(plainTextOf(heading))
}

// By the look of the lines

/** A Markdown heading is one line: what stands right under it is no part of the title. */
function withHeadingApart({ at, gap, lines }: Block): Block[] {
  if (lines.length === 1 || !headingLevel(lines[0])) return [{ at, gap, lines }]
  return [
    { at, gap, lines: lines.slice(0, 1) },
    { at: at + 1, gap: 0, lines: lines.slice(1) },
  ]
}

function headingBlocks({ lines }: Source): Block[] {
  // A comment or code under a heading is no part of it.
  const seen = lines.map((line) => (/^\s*<[!\0]/.test(line) ? '' : line))
  if (!looksClassic([lines.join('\n')])) return blocksOf(seen).flatMap(withHeadingApart)
  return seen.map((line, at) => ({ at, gap: 0, lines: [line] })).filter(({ at }) => !isBlank(seen[at]))
}

/** `kindOf` says which blocks start something. */
function blockStarts(source: Source, blocks: readonly Block[], kindOf: (block: Block) => Kind | undefined) {
  const { plain } = source
  const starts = blocks.flatMap((block, index): ChapterStart[] => {
    const { at, lines } = block
    if (lines.length > MAX_HEADING_LINES || lines.some((line) => line.trim().length > MAX_HEADING_CHARS)) return []
    const kind = kindOf(block)
    if (!kind) return []
    const [label = '', ...others] = plain.slice(at, at + lines.length)
    if (label.endsWith(',') || others.some(labelOf)) return []

    const next = blocks[index + 1]
    const subtitle = next?.lines.length === 1 && !kindOf(next) ? (plain[next.at] ?? '') : ''
    const isBare = BARE_LABEL_RE.test(label) || (numberedHeading(label) !== undefined && !/[—–:-]/.test(label))
    if (next && others.length === 0 && isBare && !subtitle.includes('<') && readsLikeSubtitle(subtitle))
      return [{ line: at, body: next.at + 1, title: joinedTitle(label, subtitle), kind }]
    return [{ line: at, body: at + lines.length, title: joinedTitle(label, others.join(' ')), kind }]
  })
  return withText(source, starts)
}

/** A book has one prologue: the word standing alone twice is a running head, or a heading inside chapters. */
function withoutRepeated(starts: readonly ChapterStart[]): ChapterStart[] {
  const once = starts.map(({ title }) => (ONCE_RE.test(title) ? loose(title) : ''))
  return starts.filter((_, at) => !once[at] || once.indexOf(once[at]) === once.lastIndexOf(once[at]))
}

/** Whether these number chapters. In each part they may begin again at 1. */
function countUp(numbers: readonly (number | 'part' | undefined)[]): boolean {
  const chapters = numbers.filter((number) => typeof number === 'number')
  const [first = 0] = chapters
  let last = first - 1
  let isNewPart = false
  for (const number of numbers) {
    if (number === 'part') isNewPart = true
    if (typeof number !== 'number') continue
    if (number !== last + 1 && !(isNewPart && number === 1)) return false
    last = number
    isNewPart = false
  }
  return chapters.length >= (first === 1 ? 2 : 3)
}

/** The headings of the level that "Prologue" or "Part One" has, and of the next when that level has only such words. */
function headingsBeside(source: Source, blocks: readonly Block[], frame: readonly ChapterStart[]): ChapterStart[] {
  const { lines, plain } = source
  const [first] = frame
  const level = first ? headingLevel(lines[first.line]) : 0
  // Above them stands the book's title at most. Else "Introduction" is a section of a chapter.
  const isSection = lines.filter((line) => headingLevel(line) > 0 && headingLevel(line) < level).length > 1
  if (!first || level === 0 || isSection) return []
  const from = OPENS_BOOK.test(plain[first.line] ?? '') ? first.line : 0
  const downTo = (deepest: number) =>
    blockStarts(source, blocks, ({ at }) => {
      const own = headingLevel(lines[at])
      return at >= from && own >= level && own <= deepest ? (labelOf(plain[at] ?? '') ?? 'chapter') : undefined
    })
  const beside = downTo(level)
  return beside.length > frame.length || !frame.some(({ kind }) => kind === 'part') ? beside : downTo(level + 1)
}

function startsByLook(source: Source): ChapterStart[] {
  const { lines, plain } = source
  const blocks = headingBlocks(source)
  const labelAt = (at: number) => labelOf(plain[at] ?? '')
  const numberAt = (at: number) => numberedHeading(plain[at] ?? '')
  const chapterCount = (starts: ChapterStart[]) => starts.filter(({ kind }) => kind === 'chapter').length

  const labelled = withoutRepeated(blockStarts(source, blocks, ({ at }) => labelAt(at)))
  const hasChapters = chapterCount(labelled) > 1
  // A prologue, an epilogue and parts are only the frame of chapters that have a number or a title without a label.
  const isFrame = labelled.every(({ line, kind }) => kind === 'part' || ALONE_RE.test(plain[line] ?? ''))
  if (hasChapters && !isFrame) return labelled
  const beside = isFrame ? headingsBeside(source, blocks, labelled) : []
  if (chapterCount(beside) > Math.max(1, chapterCount(labelled))) return beside

  const numbered = withoutRepeated(
    blockStarts(source, blocks, ({ at, lines }) => {
      const label = isFrame ? labelAt(at) : undefined
      return label ?? (lines.length === 1 && numberAt(at) !== undefined ? 'chapter' : undefined)
    }),
  )
  if (countUp(numbered.map(({ line, kind }) => (kind === 'part' ? kind : numberAt(line))))) return numbered
  if (hasChapters) return labelled

  const titled = blockStarts(source, blocks, ({ at }) =>
    headingLevel(lines[at]) === 1 ? (labelAt(at) ?? 'chapter') : undefined,
  )
  return chapterCount(titled) > 1 || labelled.length === 0 ? titled : labelled
}

/** Takes masked lines. With `headings`, only those are looked for. */
export function findChapters(lines: readonly string[], headings: readonly string[] = []): ChapterStart[] {
  const source = sourceOf(lines)
  if (!headings.every(isBlank)) return headingSearch(source).find(headings.flatMap(keysOfHeading))
  if (source.plain.some((text) => CONTENTS_HEAD.test(text))) {
    const { entries, find } = headingSearch(source)
    const listed = entries.length > 1 ? find(entries.flatMap(keysOf)) : []
    if (listed.length > 1) return listed
  }
  return startsByLook(source)
}

/** Those of the headings that start nothing in the text. */
export function missingHeadings(text: string, headings: readonly string[]): string[] {
  const { find } = headingSearch(sourceOf(maskText(text).lines))
  // A thousand headings of the form "Chapter 7" are one search.
  const searched = new Map<string, boolean>()
  return headings.filter((heading) => {
    const keys = keysOfHeading(heading)
    const missing = searched.get(keys.join()) ?? find(keys).length === 0
    searched.set(keys.join(), missing)
    return missing && !isBlank(heading)
  })
}

/** Takes a text whose lines end in "\n" alone. Without a start there is no front and no page. */
export function splitBook(text: string, headings: readonly string[] = []): DraftSplit {
  const { lines, unmask } = maskText(text)
  const starts = findChapters(lines, headings)
  return {
    front: unmask(trimmedLines(lines.slice(0, starts[0]?.line ?? 0))),
    pages: starts.map(({ line, body, title, kind }, index) => {
      const page = [...headingFor(title, lines.slice(line, body)), ...lines.slice(body, starts[index + 1]?.line)]
      return { title, kind, text: unmask(endedLines(page)) }
    }),
    subheadings: starts.length > 0 && starts.every(({ line }) => headingLevel(lines[line]) > 1),
  }
}

/** The level-1 heading that the text above the first chapter opens with. */
export function frontOpening(front: string): string | undefined {
  const first = maskText(front).lines.find((line) => !isBlank(line)) ?? ''
  return headingLevel(first) === 1 ? plainTextOf(first) : undefined
}
