// A draft's text as lines. Lines end at "\n"; a "\r" before it counts as white space.

import { plainLineText } from '../book/text/classicLines'
import { frontMatterOf } from '../book/text/markdownFrontMatter'
import { PARAGRAPH_ROLES } from '../book/text/paragraphRoles'

const PREFIX = String.raw`:(?:[crj]|\d(?:\.\d+)?):`
const ROLE_OR_ENTRY = `:(?:(?:${PARAGRAPH_ROLES.join('|')}):)?`
const PREFIXES = new RegExp(String.raw`^(?:${PREFIX}\s+)+`)
const CLASSIC_MARK = new RegExp(String.raw`^\s*${ROLE_OR_ENTRY}(?:\s|$)`)
const NOT_PROSE = new RegExp(String.raw`^(?:[>|<]|(?:#{1,6}|[-*+]|\d+[.)])\s|(?:${PREFIX}|${ROLE_OR_ENTRY})(?:\s|$))`)
/** Everything that says what kind of line this is, before its words begin. */
export const LINE_MARKS = new RegExp(String.raw`^\s*(?:(?:${PREFIX}|${ROLE_OR_ENTRY}|#{1,6}|[-*+>]|\d+[.)])\s+)+`)
export const LIST_ITEM = /^\s*([-*+]|\d+[.)])\s/
const HTML_HEADING = /^<h([1-6])(?:\s[^>]*)?>(.*\S.*)<\/h\1>$/i
/** As Word files come in. */
const ALIGNED = /^<p style="text-align: \w+">(.*)<\/p>$/
const LINK = /(?<!!)\[([^[\]]*)\]\([^()]*\)/g
const MAX_MARKS = 130
const TERMINAL = /([.!?:;"”’'*_)\]…»«“。！？」』।۔؟]|<\/(em|strong)>)$/
/** "Mr." */
const BEFORE_NAME = /(?<!\p{L})(mrs?|ms|dr|st|mme)\.$/iu

export function isBlank(line = ''): boolean {
  return !/\S/.test(line)
}

export function lengthOf(line: string): number {
  return line.trimEnd().length
}

export function indentOf(line: string): string {
  return /^[ \t]*/.exec(line)?.[0] ?? ''
}

function withoutPrefixes(line: string): string {
  return withoutAlignment(line.trim()).replace(PREFIXES, '')
}

function withoutAlignment(line: string): string {
  return (
    ALIGNED.exec(line)?.[1]
      ?.replace(/<\/?(em|strong)>/g, '')
      .replace(/<br>/g, ' ') ?? line
  )
}

/** Trimmed, without the classic format's alignment and line height, and without the backslashes before signs. */
export function unmarked(line: string): string {
  return withoutPrefixes(line).replace(/\\([!-/:-@[-`{-~])/g, '$1')
}

/** The line's words, without prefixes, heading marks, comments, links and emphasis round the whole. */
export function plainTextOf(line: string): string {
  const words = withoutAlignment(withoutComments(line).trim()).replace(HTML_HEADING, '$2').replace(LINK, '$1')
  const text = plainLineText(plainLineText(words).replace(/^#{1,6}\s+/, ''))
  // Markdown writes "1\. The Storm" where no list begins.
  return text.replace(/^(\d+)\\(?=[.)])/, '$1')
}

export function hasRoleOrEntryMark(line: string): boolean {
  return CLASSIC_MARK.test(line)
}

export function isProseLine(line = ''): boolean {
  const text = line.trim()
  return text !== '' && !NOT_PROSE.test(text)
}

/** 0 for a line that is no heading. "# # #" is a scene break. */
export function headingLevel(line = ''): number {
  const text = withoutPrefixes(line)
  return /^(#{1,6})\s+(?![\s#]*$)/.exec(text)?.[1]?.length ?? Number(HTML_HEADING.exec(text)?.[1] ?? 0)
}

export function endsSentence(line: string): boolean {
  const end = withoutComments(line).trimEnd().slice(-9)
  return TERMINAL.test(end) && !BEFORE_NAME.test(end)
}

export function endsInBackslash(line: string): boolean {
  return /(?<!\\)(\\\\)*\\\r?$/.test(line.slice(-20))
}

/** A row such as "* * *", a lone "#", or a rule of hyphens. Some e-texts type them as wide as the page. */
export function isRowOfMarks(text: string): boolean {
  // "oOo" is one, too.
  const marks = text.replace(/\s/g, '').replace(/^(\P{L}*)o+[O0]o+(?=\P{L}*$)/u, '$1*')
  if (marks.length > MAX_MARKS || /[\p{L}\p{N}.,!?…"'“”‘’():;<>|\\]/u.test(marks)) return false
  return /^[-_=+\u2010-\u2015]+$/.test(marks) ? marks.length > 2 : marks !== ''
}

/** In a workbook, a row of underscores is a line to write on, and no scene break. */
export function isWriteIn(text: string): boolean {
  return /^_+$/.test(text.trim())
}

export function countWords(text: string): number {
  let count = 0
  const words = text.replace(/<\/?[a-z][^<>]*>/gi, '')
  for (const word = /\S+/g; word.test(words); ) count++
  return count
}

/** Without blank lines at the end, and ending in one line break. */
export function endedLines(lines: readonly string[]): string[] {
  return [...lines.slice(0, lines.findLastIndex((line) => !isBlank(line)) + 1), '']
}

/** As `endedLines`, and without blank lines at the top. */
export function trimmedLines(lines: readonly string[]): string[] {
  const first = lines.findIndex((line) => !isBlank(line))
  return endedLines(lines.slice(Math.max(0, first)))
}

/** A run of lines that are not blank. */
export interface Block {
  at: number
  /** The blank lines above it. */
  gap: number
  lines: string[]
}

export function blocksOf(lines: readonly string[]): Block[] {
  const blocks: Block[] = []
  let gap = 0
  for (const [at, line] of lines.entries()) {
    if (isBlank(line)) gap++
    else {
      if (gap > 0 || at === 0) blocks.push({ at, gap, lines: [line] })
      else blocks.at(-1)?.lines.push(line)
      gap = 0
    }
  }
  return blocks
}

// Comments, fenced code and the keys that other programs put at the top are masked while a text is worked on, so no
// rule can take them for prose or change them.
// Each of their lines becomes a numbered stand-in that looks like a tag, and every line keeps its position.

const COMMENT_MASK = /<!--\d+-->/g
const ANY_MASK = /<!--(\d+)-->|<\0(\d+)>/g

export interface MaskedText {
  lines: string[]
  /** Joins lines into a text, with the comments and the code put back. */
  unmask(lines: readonly string[]): string
}

/** Where the fenced block ends whose opening line is given. A row of tildes is more often a typed scene break. */
function fenceEnd(text: string, fence: string, info: string, from: number): number | undefined {
  const isTildes = fence.startsWith('~')
  if (!isTildes && info.includes('`')) return undefined
  if (
    isTildes &&
    ((info.trim() && isRowOfMarks(info)) || (isBlank(info) && /^\n[^\S\n]*(\n|$)/.test(text.slice(from, from + 80))))
  )
    return undefined
  const closing = new RegExp(String.raw`^[ \t]*${fence[0]}{${fence.length},}[ \t]*$`, 'gm')
  closing.lastIndex = from
  if (closing.test(text)) return closing.lastIndex
  return isTildes && isBlank(info) ? undefined : text.length
}

export function maskText(text: string): MaskedText {
  const hidden: string[] = []
  const lastClosing = text.lastIndexOf('-->')
  const opening = /<!--|^[ \t]*(`{3,}|~{3,})([^\n]*)/gm
  let masked = ''
  let done = 0
  function hide(from: number, end: number, isCode: boolean): void {
    const masks = text
      .slice(from, end)
      .split('\n')
      .map((line) => (isCode ? `<\0${hidden.push(line) - 1}>` : `<!--${hidden.push(line) - 1}-->`))
    masked += text.slice(done, from) + masks.join('\n')
    done = opening.lastIndex = end
  }
  const matter = frontMatterOf(text)
  if (matter) hide(0, matter.length, false)
  for (let found = opening.exec(text); found; found = opening.exec(text)) {
    const [, fence, info = ''] = found
    const commentEnd = () => (opening.lastIndex <= lastClosing ? text.indexOf('-->', opening.lastIndex) + 3 : undefined)
    const end = fence ? fenceEnd(text, fence, info, opening.lastIndex) : commentEnd()
    if (end === undefined) {
      opening.lastIndex -= info.length
      continue
    }
    hide(found.index, end, fence !== undefined)
  }
  return {
    lines: (masked + text.slice(done)).split('\n'),
    unmask: (lines) => lines.join('\n').replace(ANY_MASK, (mask, comment, code) => hidden[comment ?? code] ?? mask),
  }
}

/** For a masked line. */
export function withoutComments(line: string): string {
  return line.includes('<!--') ? line.replace(COMMENT_MASK, '') : line
}

/** The lines that take the place of masked lines which held a title: a heading, and their comments around it. */
export function headingFor(title: string, replaced: readonly string[]): string[] {
  const [first = '', ...others] = replaced
  const above = /^(\s*<!--\d+-->)*/.exec(first)?.[0] ?? ''
  const below = [first.slice(above.length), ...others].map((line) => line.match(COMMENT_MASK)?.join(' ') ?? '')
  return [above, `# ${title}`, ...below].filter(Boolean)
}
