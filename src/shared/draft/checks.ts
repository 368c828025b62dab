// The typewriter habits of a draft file that are fixed file by file: an unmarked title, and typed indents.

import { plainLineText } from '../book/text/classicLines'
import { firstH1 } from '../book/text/headings'
import {
  endsInBackslash,
  headingFor,
  headingLevel,
  isBlank,
  isProseLine,
  marksInRow,
  maskText,
  withoutComments,
} from './lines'
import { readsLikeTitle } from './titles'

export interface DraftFinding {
  file: string
  issue: 'empty' | 'title_unmarked' | 'no_title' | 'many_titles' | 'indented'
  /** The title that is unmarked. */
  line?: string
  /** Of titles, or of indented lines. */
  count?: number
}

const MIN_INDENTED = 3

// Every function that takes lines takes masked ones.

function hasContent(line: string): boolean {
  return !isBlank(withoutComments(line))
}

export function unmarkedTitle(lines: readonly string[]): { line: number; title: string } | undefined {
  const line = lines.findIndex(hasContent)
  const text = withoutComments(lines[line] ?? '')
  if (headingLevel(text) || /^\s*<h1/.test(text) || !readsLikeTitle(text)) return undefined
  // An underlined heading, or the first line of a paragraph that was wrapped or broken by hand
  if (endsInBackslash(text) || /^(=+$|--+$|\p{Ll}(?!y \p{Lu}))/u.test(lines[line + 1] ?? '')) return undefined
  return { line, title: plainLineText(text) }
}

export function withTitleMarked(lines: readonly string[]): readonly string[] {
  const found = unmarkedTitle(lines)
  return found
    ? lines.toSpliced(found.line, 1, ...headingFor(found.title, lines.slice(found.line, found.line + 1)))
    : lines
}

function isProse(line: string): boolean {
  return isProseLine(line) || marksInRow(line) > 0
}

export function isIndented(line: string): boolean {
  return /^(\t| {4})/.test(line) && isProse(line)
}

/** 0 unless indents are the text's habit. */
export function typedIndents(lines: readonly string[]): number {
  const prose = lines.map(withoutComments).filter(isProse)
  const indented = prose.filter(isIndented).length
  return indented >= MIN_INDENTED && 5 * indented >= 3 * prose.length ? indented : 0
}

export function unindented(lines: readonly string[]): string[] {
  return lines.map((line) => (isIndented(line) ? line.replace(/^[ \t]+/, '') : line))
}

export function checkDraftFile(file: string, text: string): DraftFinding[] {
  const { lines } = maskText(text)
  if (!lines.some(hasContent)) return [{ file, issue: 'empty' }]
  const findings: DraftFinding[] = []
  const title = unmarkedTitle(lines)?.title
  if (title) findings.push({ file, issue: 'title_unmarked', line: title })
  else if (!firstH1(lines.join('\n'))) findings.push({ file, issue: 'no_title' })
  const titles = lines.filter((line) => headingLevel(line) === 1 || line.startsWith('<h1')).length
  if (titles > 1) findings.push({ file, issue: 'many_titles', count: titles })
  const indented = typedIndents(lines)
  if (indented > 0) findings.push({ file, issue: 'indented', count: indented })
  return findings
}

export function fixDraftText(text: string, fixes: { title?: boolean; unindent?: boolean }): string {
  const { lines, unmask } = maskText(text)
  const titled = fixes.title ? withTitleMarked(lines) : lines
  return unmask(fixes.unindent ? unindented(titled) : titled)
}
