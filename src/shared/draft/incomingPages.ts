// What a draft file becomes once it is fixed and split. The preview and the making of the book both ask here, so
// that what is shown is what comes.

import type { BookFormat } from '../book/formats'
import { withoutTextNumber } from '../book/numbering/typedNumbers'
import type { Steps } from '../steps'
import { frontOpening, splitBook } from './chapters'
import { fixDraftText } from './checks'
import { applyCleanup } from './cleanup'
import { type DraftFixes, frontKindOfName, isFrontMatterFile, stemOf } from './draft'
import type { FileRole, PlanFile } from './importPlan'
import { isBlank } from './lines'
import { headingNumber, type TypedForm } from './titles'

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

const MAX_PREVIEW_LINES = 24
const MAX_PREVIEW_PARAGRAPHS = 4
const MAX_PREVIEW_CHARS = 600

export function* fixedDraft(
  text: string,
  { path, headings }: Pick<PlanFile, 'path' | 'headings'>,
  format: BookFormat,
  fixes: DraftFixes | null,
): Steps<string> {
  if (!fixes) return text
  const fixed = fixDraftText(text, { title: fixes.titles.includes(path), unindent: fixes.unindent.includes(path) })
  return (yield* applyCleanup(fixed, format, fixes.cleanup, !isFrontMatterFile(path), headings)).text
}

function wholePage(name: string, text: string, takeNumber: boolean): IncomingPage {
  const removal = takeNumber ? withoutTextNumber(text) : undefined
  if (!removal?.sure) return { name, text }
  return { name, text: removal.text, number: { roman: removal.roman, word: removal.word, spelled: false } }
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

export function* incomingPages(
  source: string,
  file: PlanFile,
  format: BookFormat,
  fixes: DraftFixes | null,
  role: FileRole = 'book',
): Steps<Incoming> {
  const text = yield* fixedDraft(source, file, format, fixes)
  const name = stemOf(file.path)
  const isChapter = role === 'book' && !frontKindOfName(file.path)
  const takeNumbers = isChapter && fixes?.numbers === true
  const { front = '', pages = [] } = isChapter && file.split ? splitBook(text, file.headings) : {}
  if (pages.length < 2) return { pages: [wholePage(name, text, takeNumbers)], isSplit: false }

  const chapters = pages.map(({ title, kind, text }) =>
    kind === 'part' ? { name: title, text, isPart: true } : titledPage(title, text, takeNumbers),
  )
  if (isBlank(front) || file.frontTo === 'skip') return { pages: chapters, isSplit: true }
  if (file.frontTo === 'notes') return { pages: chapters, isSplit: true, frontNotes: front }
  const title = frontOpening(front)
  return { pages: [title ? titledPage(title, front, takeNumbers) : { name, text: front }, ...chapters], isSplit: true }
}

/** The first few paragraphs of a page. */
export function previewLines(text: string, format: BookFormat): string[] {
  const lines = text.replace(/^\s*\n/, '').split('\n', MAX_PREVIEW_LINES + 1)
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
