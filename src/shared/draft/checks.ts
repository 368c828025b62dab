// The typewriter habits of a draft file that are fixed file by file: an unmarked title, and typed indents.

import { firstH1 } from '../book/text/headings'
import { isBroken, isTight, type Layout, layoutOf } from './layout'
import {
  endsInBackslash,
  endsSentence,
  headingFor,
  headingLevel,
  isBlank,
  isProseLine,
  isRowOfMarks,
  maskText,
  plainTextOf,
  withoutComments,
} from './lines'
import { couldBeTitle, headingForm, joinedTitle, readsLikeSubtitle, readsLikeTitle } from './titles'

export interface DraftFinding {
  file: string
  issue: 'empty' | 'title_unmarked' | 'no_title' | 'many_titles' | 'indented'
  /** The title that is unmarked. */
  line?: string
  /** Of titles, or of indented lines. */
  count?: number
}

const MIN_INDENTED = 3
const MAX_VERSE_CHARS = 60

// Every function that takes lines takes masked ones.

function hasContent(line: string): boolean {
  return !isBlank(withoutComments(line))
}

interface UnmarkedTitle {
  /** The position of its first line, and of the first line after it. */
  line: number
  body: number
  title: string
}

/**
 * A title at the top that is an ordinary paragraph. With "Chapter One", the name under it belongs to the title. Where
 * `areNamed`, as the other chapters are, it may also be a question, or somebody's words.
 */
export function unmarkedTitle(lines: readonly string[], layout: Layout, areNamed = false): UnmarkedTitle | undefined {
  const line = lines.findIndex(hasContent)
  const text = withoutComments(lines[line] ?? '')
  const next = lines[line + 1] ?? ''
  const label = plainTextOf(text)
  const form = headingForm(label)
  const nameAt = lines.findIndex((below, at) => at > line && hasContent(below))
  const name = plainTextOf(lines[nameAt] ?? '')
  // The first of several headings is that of a section.
  const level = headingLevel(lines[nameAt])
  const isSection = level > 0 && lines.filter((below) => headingLevel(below) === level).length > 1
  const isExpected = areNamed || level > 0 || nameAt === line + 1
  const readsLikeName = isExpected ? couldBeTitle : readsLikeSubtitle
  const isNamed = form?.name === '' && !isSection && readsLikeName(name) && isBlank(lines[nameAt + 1])
  if (headingLevel(text) && !(isNamed && isExpected)) return undefined
  if (!readsLikeTitle(label) && !(form && isBlank(next))) return undefined
  // An underlined heading, or the first line of a paragraph that was wrapped or broken by hand
  if (endsInBackslash(text) || /^(=+$|--+$|\p{Ll}(?!y \p{Lu}))/u.test(next) || isBroken(text, next, layout))
    return undefined
  if (isNamed) return { line, body: nameAt + 1, title: joinedTitle(label, name) }
  // Verse has no title right above it, but a first paragraph may be as short. "Oslo, 1940" is a part of it.
  const isSentence = endsSentence(next) && isBlank(lines[line + 2]) && readsLikeSubtitle(label) && !label.includes(',')
  const isVerse = !isBlank(next) && next.length <= MAX_VERSE_CHARS && !form && !isSentence
  return isVerse ? undefined : { line, body: line + 1, title: label }
}

export function withTitleMarked(lines: readonly string[], layout: Layout, isNamed = false): readonly string[] {
  const found = unmarkedTitle(lines, layout, isNamed)
  if (!found) return lines
  const { line, body, title } = found
  return lines.toSpliced(line, body - line, ...headingFor(title, lines.slice(line, body)))
}

/** Whether a file that begins with a chapter's label also has its name, which "perhaps" only the other files can tell. */
export function chapterNaming(text: string): 'named' | 'perhaps' | 'nameless' | undefined {
  const { lines } = maskText(text)
  const layout = layoutOf(lines)
  const first = plainTextOf(lines.find(hasContent) ?? '')
  const nameIn = (title = '') => headingForm(title)?.name
  if (!headingForm(first)) return undefined
  if (nameIn(first) || nameIn(unmarkedTitle(lines, layout)?.title)) return 'named'
  return nameIn(unmarkedTitle(lines, layout, true)?.title) ? 'perhaps' : 'nameless'
}

function isProse(line: string): boolean {
  return isProseLine(line) || isRowOfMarks(line)
}

export function hasTypedIndent(line: string): boolean {
  return /^(\t| {4})/.test(line) && isProse(line)
}

/** 0 unless indents are the text's habit. */
export function typedIndents(lines: readonly string[]): number {
  const prose = lines.map(withoutComments).filter(isProse)
  const indented = prose.filter(hasTypedIndent).length
  return indented >= MIN_INDENTED && 5 * indented >= 3 * prose.length ? indented : 0
}

export function unindented(lines: readonly string[]): string[] {
  return lines.map((line) => (hasTypedIndent(line) ? line.replace(/^[ \t]+/, '') : line))
}

export function checkDraftFile(file: string, text: string, isNamed = false): DraftFinding[] {
  const { lines } = maskText(text)
  if (!lines.some(hasContent)) return [{ file, issue: 'empty' }]
  const findings: DraftFinding[] = []
  const title = unmarkedTitle(lines, layoutOf(lines), isNamed)?.title
  if (title) findings.push({ file, issue: 'title_unmarked', line: title })
  else if (!hasTitle(lines)) findings.push({ file, issue: 'no_title' })
  const titles = lines.filter((line) => headingLevel(line) === 1).length
  if (titles > 1) findings.push({ file, issue: 'many_titles', count: titles })
  const indented = typedIndents(lines)
  if (indented > 0) findings.push({ file, issue: 'indented', count: indented })
  return findings
}

/** A single heading at the top is the title, whatever its level. */
function hasTitle(lines: readonly string[]): boolean {
  const level = headingLevel(lines.find(hasContent))
  return (
    firstH1(lines.join('\n')) !== undefined ||
    (level > 0 && lines.filter((line) => headingLevel(line) === level).length === 1)
  )
}

/** Without a title on it, a page would be listed by its first section. */
function withHeading(lines: readonly string[], title: string): readonly string[] {
  const top = lines.findIndex(hasContent)
  if (top < 0 || hasTitle(lines)) return lines
  return lines.toSpliced(top, 0, `# ${title}`, ...(isTight(layoutOf(lines)) ? [] : ['']))
}

export function titledText(text: string, title: string): string {
  const { lines, unmask } = maskText(text)
  return unmask(withHeading(lines, title))
}

export interface TextFixes {
  /** The title comes from the first line, or else is `name`. */
  title?: boolean
  name?: string
  isNamed?: boolean
  unindent?: boolean
}

export function fixDraftText(text: string, { title, name, isNamed, unindent }: TextFixes): string {
  const { lines, unmask } = maskText(text)
  const marked = title ? withTitleMarked(lines, layoutOf(lines), isNamed) : lines
  const titled = title && name ? withHeading(marked, name) : marked
  return unmask(unindent ? unindented(titled) : titled)
}
