// What a draft file becomes once it is fixed and split. The preview and the making of the book both ask here, so
// that what is shown is what comes.

import type { BookFormat } from '../book/formats'
import { isNumberOnlyName, type TypedForm } from '../book/numbering/typedNumbers'
import { frontMatterOf } from '../book/text/markdownFrontMatter'
import { fixDraftText } from './checks'
import { applyCleanup, isForWholeFile } from './cleanup'
import type { CleanupRuleId } from './cleanupRules'
import { type DraftFixes, frontKindOf, stemOf } from './draft'
import type { FileRole, PlanFile } from './importPlan'
import { isTight, layoutOf } from './layout'
import { countWords, isBlank, maskText } from './lines'
import { labelledAddresses, withAddresses } from './linkLabels'
import { fromPlainText, withLineBreaks } from './plainText'
import { frontOpening, splitBook } from './splitBook'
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

const MAX_PART_PAGE_CHARS = 120
const MAX_PREVIEW_LINES = 24
const MAX_PREVIEW_PARAGRAPHS = 4
const MAX_PREVIEW_CHARS = 600

function rulesFor(fixes: DraftFixes | null, path: string): CleanupRuleId[] {
  return (fixes?.cleanup ?? []).filter((id) => id !== 'pageNumbers' || !fixes?.withTables?.includes(path))
}

function titleFix(fixes: DraftFixes | null, path: string) {
  return { title: fixes?.titles.includes(path), name: fixes?.names?.[path], isNamed: fixes?.named?.includes(path) }
}

export function fixedDraft(text: string, path: string, format: BookFormat, fixes: DraftFixes | null): string {
  if (!fixes) return text
  const fixed = fixDraftText(text, { ...titleFix(fixes, path), unindent: fixes.unindent.includes(path) })
  return applyCleanup(fixed, format, rulesFor(fixes, path), !frontKindOf(path, countWords(text))).text
}

/** Word makes a file of every Heading 1, also of a "Part One" that has no more than a subtitle under it. */
function isPartTitle(text: string): boolean {
  return text.length <= MAX_PART_PAGE_CHARS && labelOf(frontOpening(text) ?? '') === 'part'
}

/** A name that is known to say no more than the number: "Chapter One" for "One" and for "Ch. One". */
function numberName(title: string): string {
  return isNumberOnlyName(title) ? title : `Chapter ${title.replace(/^ch(ap)?\b\.?\s*/i, '')}`
}

/** The text begins with the title's line. */
function titledPage(title: string, text: string, takeNumber: boolean): IncomingPage {
  const number = takeNumber ? headingNumber(title) : undefined
  if (!number) return { name: title, text }
  // The line may end in a comment of the author's.
  const [line = '', comments = ''] = /^[^\n]*?(<!--[^\n]*)?(?:\n|$)/.exec(text) ?? []
  const body = (comments && `${comments}\n`) + text.slice(line.length)
  if (!number.rest) return { name: numberName(title), text: body.replace(/^[^\S\n]*\n/, ''), number }
  return { name: number.rest, text: `# ${number.rest}\n${body}`, number }
}

/** The chapter number of a file that becomes one page, in what will be its title. */
export function typedNumberOf(text: string, name?: string): number | undefined {
  return headingNumber(frontOpening(fixDraftText(text, { title: true, name })) ?? '')?.value
}

/** A file that becomes one page keeps its name, unless that has a number that the book writes, or is no more than one. */
function wholePage(stem: string, text: string, takeNumber: boolean): IncomingPage {
  const title = frontOpening(text)
  if (!title) return { name: stem, text }
  const page = titledPage(title, text, takeNumber)
  const typed = headingNumber(stem)
  const isNumber = typed?.rest === '' || (page.number && (typed || isNumberOnlyName(page.name)))
  // By its name alone, the book would take "Dedication" for that page.
  return { ...page, name: isNumber && !frontKindOf(page.name) ? page.name : stem }
}

export function incomingPages(
  source: string,
  file: PlanFile,
  format: BookFormat,
  fixes: DraftFixes | null,
  role: FileRole = 'book',
): Incoming {
  const { path, frontKind, frontTo } = file
  const asked = rulesFor(fixes, path)
  const whole = applyCleanup(source, format, asked.filter(isForWholeFile)).text
  const rules = asked.filter((id) => !isForWholeFile(id))
  const layout = layoutOf(maskText(whole).lines)
  const isPlain = format === 'markdown' && /\.txt$/i.test(path)
  const addresses = format === 'markdown' && !isPlain ? labelledAddresses(whole) : []
  /** What was judged from the whole file holds for each of its pages. */
  function finished(cut: string): string {
    const isChapter = !frontKind
    // Where a page was begun. No book can hold that sign.
    const text = cut.replaceAll('\f', '')
    if (isPlain) return fromPlainText(text, rules, isChapter, layout)
    const linked = withAddresses(text, addresses)
    const parted = format === 'markdown' && isTight(layout) ? withLineBreaks(linked, layout) : linked
    return applyCleanup(parted, format, rules, isChapter, layout).text
  }

  const isChapter = role === 'book' && !frontKind
  const takeNumbers = isChapter && fixes?.numbers === true
  const { front, pages } = isChapter && file.split ? splitBook(whole, file.headings, true) : { front: '', pages: [] }
  if (pages.length < 2) {
    const titled = finished(fixDraftText(whole, titleFix(fixes, path)))
    const text = fixDraftText(titled, { unindent: fixes?.unindent.includes(path) })
    const name = stemOf(path)
    const page = isChapter && isPartTitle(text) ? { name, text, isPart: true } : wholePage(name, text, takeNumbers)
    return { pages: [page], isSplit: false }
  }

  const chapters = pages.map(({ title, kind, text: cut }): IncomingPage => {
    const text = finished(cut)
    // In the classic format, empty lines under the title would be printed.
    const page = format === 'classic' ? text.replace(/^(.*\n)\s*\n/, '$1') : text
    return kind === 'part' ? { name: title, text: page, isPart: true } : titledPage(title, page, takeNumbers)
  })
  if (isBlank(front) || frontTo === 'skip') return { pages: chapters, isSplit: true }
  if (frontTo === 'notes') return { pages: chapters, isSplit: true, frontNotes: finished(front) }
  const title = frontOpening(front)
  const opening = title
    ? titledPage(title, finished(front), takeNumbers)
    : { name: stemOf(path), text: finished(front) }
  return { pages: [opening, ...chapters], isSplit: true }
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
