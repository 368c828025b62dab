// What a draft file becomes once it is fixed and split. The preview and the making of the book both ask here, so
// that what is shown is what comes.

import type { BookFormat } from '../book/formats'
import { type TypedForm, withoutTextNumber } from '../book/numbering/typedNumbers'
import { frontMatterOf } from '../book/text/markdownFrontMatter'
import { type DraftSplit, frontOpening, splitBook } from './chapters'
import { fixDraftText, unindented } from './checks'
import { applyCleanup } from './cleanup'
import type { CleanupRuleId } from './cleanupRules'
import { type DraftFixes, frontKindOfName, isFrontMatterFile, stemOf } from './draft'
import type { FileRole, PlanFile } from './importPlan'
import { blocksOf, endsInBackslash, endsSentence, isBlank, isProseLine, maskText, unmarked } from './lines'
import { fillPage } from './scannedText'
import { headingNumber, labelOf } from './titles'

export interface IncomingPage {
  name: string
  text: string
  isPart?: boolean
  /** How the chapter number was typed that has been taken out. */
  number?: TypedForm
}

export interface Incoming {
  pages: IncomingPage[]
  /** The file was cut into several. */
  isSplit: boolean
  /** The words above the first chapter, when they go to the production notes. */
  frontNotes?: string
}

const USUAL_TAG = String.raw`(?:em|strong|[ibusp]|su[bp]|[bh]r|h\d|div|span|center|small|blockquote)\s*/?>`
const WORDS_IN_BRACKETS = new RegExp(String.raw`(?<!\\)<(?=[a-z][a-z\d-]*[\s>])(?!${USUAL_TAG}|[^<>=]*=)`, 'gi')

const SPEECH = /(?<=^\s*)[-*](?=\s.*\p{L})/u

const MAX_PART_PAGE_CHARS = 120
const MAX_PREVIEW_LINES = 24
const MAX_PREVIEW_PARAGRAPHS = 4
const MAX_PREVIEW_CHARS = 600

export function fixedDraft(
  text: string,
  { path, headings }: Pick<PlanFile, 'path' | 'headings'>,
  format: BookFormat,
  fixes: DraftFixes | null,
): string {
  if (!fixes) return text
  const fixed = fixDraftText(text, { title: fixes.titles.includes(path), unindent: fixes.unindent.includes(path) })
  const rules = fixes.cleanup.filter((id) => id !== 'pageNumbers' || !fixes.withTables?.includes(path))
  return applyCleanup(fixed, format, rules, !isFrontMatterFile(path), headings).text
}

/**
 * The dialog lists the chapters of the unfixed text. Where the fixes would hide or add one (headings are known by the
 * blank lines round them), the text is cut first and each piece fixed by itself.
 */
function splitAsShown(
  source: string,
  fixed: string,
  file: PlanFile,
  format: BookFormat,
  fixes: DraftFixes | null,
): DraftSplit {
  const split = splitBook(fixed, file.headings)
  if (!fixes || fixed === source) return split
  const isForWholeFile = (id: CleanupRuleId) => id === 'gutenberg' || id === 'credits'
  const trimmed = applyCleanup(source, format, fixes.cleanup.filter(isForWholeFile))
  const shown = splitBook(trimmed.text, file.headings)
  if (shown.pages.length === split.pages.length || shown.pages.length < 2) return split

  const others = { ...fixes, titles: [], cleanup: fixes.cleanup.filter((id) => !isForWholeFile(id)) }
  for (const page of shown.pages) page.text = fixedDraft(page.text, file, format, others)
  return { ...shown, front: fixedDraft(shown.front, file, format, others) }
}

/**
 * Markdown takes "<Can you hear me>" for a tag, `this' and whatever follows "~~~" for code, "[TOM]: Yes." for the address
 * of a link, and "- Hello, she said." and "1918. It rained." for lists.
 */
function withSignsEscaped(text: string): string {
  const { lines, unmask } = maskText(text.replace(/^[^\S\n]*(?=~{3})/gm, '$&\\'))
  const escaped = lines.map((line) =>
    line
      .replace(WORDS_IN_BRACKETS, '\\<')
      .replace(/(?<!\\)`/g, '\\`')
      .replace(/^(\s*\d{3,})(?=[.)]\s)/, '$1\\')
      .replace(/^\s*(?=\[[^\]^][^\]]*\]:)/, '$&\\'),
  )
  for (const { at, lines: block } of blocksOf(escaped)) {
    const [first = '', ...others] = block
    const isSpeech = SPEECH.test(first) && endsSentence(others.at(-1) ?? first) && others.every(isProseLine)
    if (isSpeech) escaped[at] = first.replace(SPEECH, '\\$&')
  }
  return unmask(withRowsApart(escaped))
}

/** Right under a paragraph, Markdown would take a scene break for the line that makes a heading of it. */
function withRowsApart(lines: readonly string[]): string[] {
  return lines.flatMap((line, at) => {
    if (!/^([-*=~])(\s*\1){2,}$/.test(unmarked(line))) return line
    const gap = (neighbour?: string) => (isBlank(neighbour) ? [] : [''])
    return [...gap(lines[at - 1]), line, ...gap(lines[at + 1])]
  })
}

/**
 * Markdown runs lines together, and makes one gap of any number of blank lines. The lines of a poem or an address are
 * too short to have been wrapped.
 */
function withLineBreaks(text: string): string {
  const { lines: typed, unmask } = maskText(text)
  // Markdown takes a typed indent for code.
  const lines = unindented(typed)
  const blocks = blocksOf(lines)
  const gaps = blocks.slice(1).map(({ gap }) => gap)
  const usualGap = gaps.sort((a, b) => a - b)[gaps.length >> 1] ?? 0
  const isWords = (line = '') => isProseLine(line) && /\p{L}/u.test(line)
  for (const [index, { at, gap, lines: block }] of blocks.entries()) {
    // Many an author sets scenes apart by no more than this.
    if (gap > usualGap && isWords(blocks[index - 1]?.lines.at(-1)) && isWords(block[0])) lines[at - 1] = '<p></p>\n'
    if (fillPage(block.slice(0, -1))) continue
    for (const [n, line] of block.entries()) {
      if (isProseLine(line) && isProseLine(block[n + 1]) && !endsInBackslash(line))
        lines[at + n] = `${line.trimEnd()}\\`
    }
  }
  return unmask(lines)
}

/** Word makes a file of every Heading 1, also of a "Part One" that has no more than a subtitle under it. */
function isPartTitle(text: string): boolean {
  return text.length <= MAX_PART_PAGE_CHARS && labelOf(frontOpening(text) ?? '') === 'part'
}

function wholePage(name: string, text: string, takeNumber: boolean): IncomingPage {
  const removal = takeNumber ? withoutTextNumber(text) : undefined
  if (!removal?.sure) return { name, text }
  const { roman, word, spelled } = removal
  return { name, text: removal.text, number: { roman, word, spelled } }
}

/** The text begins with the title's line. */
function titledPage(title: string, text: string, takeNumber: boolean): IncomingPage {
  const number = takeNumber ? headingNumber(title) : undefined
  if (!number) return { name: title, text }
  // The line may end in a comment of the author's.
  const [line = '', comments = ''] = /^[^\n]*?(<!--[^\n]*)?(?:\n|$)/.exec(text) ?? []
  const body = (comments && `${comments}\n`) + text.slice(line.length)
  if (!number.rest) return { name: title, text: body.replace(/^[^\S\n]*\n/, ''), number }
  return { name: number.rest, text: `# ${number.rest}\n${body}`, number }
}

function pagesOf(
  source: string,
  file: PlanFile,
  format: BookFormat,
  fixes: DraftFixes | null,
  role: FileRole,
): Incoming {
  const text = fixedDraft(source, file, format, fixes)
  const name = stemOf(file.path)
  const isChapter = role === 'book' && !frontKindOfName(file.path)
  const takeNumbers = isChapter && fixes?.numbers === true
  const { front = '', pages = [] } = isChapter && file.split ? splitAsShown(source, text, file, format, fixes) : {}
  if (pages.length < 2) {
    const page = isChapter && isPartTitle(text) ? { name, text, isPart: true } : wholePage(name, text, takeNumbers)
    return { pages: [page], isSplit: false }
  }

  const chapters = pages.map(({ title, kind, text: whole }) => {
    // In the classic format, empty lines under the title would be printed.
    const text = format === 'classic' ? whole.replace(/^(.*\n)\s*\n/, '$1') : whole
    return kind === 'part' ? { name: title, text, isPart: true } : titledPage(title, text, takeNumbers)
  })
  if (isBlank(front) || file.frontTo === 'skip') return { pages: chapters, isSplit: true }
  if (file.frontTo === 'notes') return { pages: chapters, isSplit: true, frontNotes: front }
  const title = frontOpening(front)
  return { pages: [title ? titledPage(title, front, takeNumbers) : { name, text: front }, ...chapters], isSplit: true }
}

export function incomingPages(
  source: string,
  file: PlanFile,
  format: BookFormat,
  fixes: DraftFixes | null,
  role: FileRole = 'book',
): Incoming {
  if (format !== 'markdown' || !/\.txt$/i.test(file.path)) return pagesOf(source, file, format, fixes, role)
  const { pages, frontNotes, isSplit } = pagesOf(withSignsEscaped(source), file, format, fixes, role)
  return {
    pages: pages.map((page) => ({ ...page, text: withLineBreaks(page.text) })),
    isSplit,
    frontNotes: frontNotes && withLineBreaks(frontNotes),
  }
}

/** The first few paragraphs of a page. */
export function previewLines(text: string, format: BookFormat): string[] {
  const lines = text
    .slice(frontMatterOf(text)?.length ?? 0)
    .replace(/^\s*\n/, '')
    .split('\n', MAX_PREVIEW_LINES + 1)
  const shown: string[] = []
  let paragraphs = 0
  for (const [at, line] of lines.entries()) {
    if (at === MAX_PREVIEW_LINES || paragraphs === MAX_PREVIEW_PARAGRAPHS) break
    shown.push(line.length > MAX_PREVIEW_CHARS ? `${line.slice(0, MAX_PREVIEW_CHARS)}…` : line)
    const isText = !isBlank(line) && !/^\s*(#|:[a-z_]+:\s)/.test(line)
    if (isText && (format === 'classic' || isBlank(lines[at + 1]))) paragraphs++
  }
  return shown.slice(0, shown.findLastIndex((line) => !isBlank(line)) + 1)
}
