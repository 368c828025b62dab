// The headings in a page's text, in either format. Lines end at "\n"; a "\r" before it stays where it is.

import type { BookFormat } from '../formats'
import { FOOTNOTE_MARK } from './footnoteMark'
import { escapeClosing } from './markdownEscapes'
import { frontMatterOf } from './markdownFrontMatter'

export interface HeadingLine {
  /** Counted from 0. */
  line: number
  level: number
  /** Without markup. */
  heading: string
}

const HASH_HEADING = /^(\ufeff? {0,3}(?::[crj]: |:\d(?:\.\d+)?: )*(#{1,6}))[ \t]+(.*?)(\r?)$/s
/** In Markdown, the row under a line that makes a heading of it. Other programs write theirs so. */
const UNDERLINE = /^ {0,3}([=-])\1*\s*$/
const CAN_BE_UNDERLINED = /^\ufeff? {0,3}(?!\s|[>|<]|(?:[-*+]|\d+[.)])\s).*[\p{L}\p{N}]/u
const TAG_HEADING = /^(\ufeff?<h([1-6])(?:\s[^>]*)?>)(.*)(<\/h\2>\s*)$/s
const CLOSING_HASHES = /(?<![\\#])#+$/
/** A picture, a comment or a footnote's mark: none of a heading's words. */
const ASIDE = [/!\[[^[\]]*\]\([^()]*\)/, /<img\s[^<>]*>/, /<!--(?:(?!<!--).)*?-->/, FOOTNOTE_MARK]
  .map(({ source }) => source)
  .join('|')
const ASIDES = new RegExp(ASIDE, 'g')
const ASIDES_BEFORE = new RegExp(`^(?: ?(?:${ASIDE}))+ ?`)
// A stranger's book may have a line of thousands.
const ASIDES_AFTER = new RegExp(` ?(?:(?:${ASIDE}) ?){1,9}$`)
const LINE_BREAK = /<br\s*\/?>/i
const MARKUP = /\\([\\`*_[\]<>#])|\*|__|`|~~|<\/?[a-z][^<>]*>/gi

interface Heading {
  level: number
  content: string
  isUnderlined?: boolean
  /** These words, given line by line, as this kind of heading has them. */
  written(lines: string[], format: BookFormat): string
  withContent(content: string): string
}

function headingMarkdown(...lines: string[]): string {
  return escapeClosing(lines.map((line) => line.replace(/[\\`*_[\]<>]/g, '\\$&')).join('<br>'))
}

function escapeInTag(text: string): string {
  return text.replaceAll('&', '&amp;').replaceAll('<', '&lt;')
}

function headingIn(line: string, below = ''): Heading | undefined {
  const [, lead, hashes, words = '', end] = HASH_HEADING.exec(line) ?? []
  if (hashes) {
    const content = words.trimEnd().replace(CLOSING_HASHES, '')
    return {
      level: hashes.length,
      content,
      written: (lines, format) => (format === 'classic' ? lines.join('<br>') : headingMarkdown(...lines)),
      withContent: (content) => `${lead} ${content}${end}`,
    }
  }
  const [, open, level, content = '', close] = TAG_HEADING.exec(line) ?? []
  if (open)
    return {
      level: Number(level),
      content,
      written: (lines) => lines.map(escapeInTag).join('<br>'),
      withContent: (content) => open + content + close,
    }
  const [, sign] = UNDERLINE.exec(below) ?? []
  if (!sign || !CAN_BE_UNDERLINED.test(line)) return undefined
  const mark = sign === '=' ? '#' : '##'
  return {
    level: mark.length,
    content: line.trim(),
    isUnderlined: true,
    written: (lines) => headingMarkdown(...lines),
    withContent: (content) => line.replace(/[^\ufeff\r]+/, () => `${mark} ${content}`),
  }
}

function plain(lines: string[]): string {
  return lines
    .map((line) => line.trim())
    .join(' ')
    .replace(ASIDES, '')
    .replace(MARKUP, '$1')
    .trim()
}

export function opensComment(line: string): boolean {
  return /^\s*<!--/.test(line)
}

export function closesComment(line: string): boolean {
  return line.includes('-->')
}

export function headingsOf(text: string, format: BookFormat = 'markdown'): HeadingLine[] {
  const headings: HeadingLine[] = []
  const start = frontMatterOf(text)?.split('\n').length ?? 0
  let inComment = false
  let inFence = false
  const lines = text.split('\n')
  for (const [index, line] of lines.entries()) {
    if (index < start) continue
    if (inComment) inComment = !closesComment(line)
    else if (/^\s*(```|~~~)/.test(line)) inFence = !inFence
    else if (inFence) continue
    else if (opensComment(line)) inComment = !closesComment(line)
    else {
      const isAlone = format === 'markdown' && (index === start || !lines[index - 1]?.trim())
      const found = headingIn(line, isAlone ? lines[index + 1] : undefined)
      if (found) headings.push({ line: index, level: found.level, heading: plain(found.content.split(LINE_BREAK)) })
    }
  }
  return headings
}

export function firstH1(text: string): HeadingLine | undefined {
  return headingsOf(text).find(({ level }) => level === 1)
}

/** Whether nothing that prints stands above the page's title. For pages in Markdown. */
export function beginsWithTitle(text: string): boolean {
  const body = text.slice(frontMatterOf(text)?.length ?? 0).replace(/<!--(?:(?!<!--).)*?-->|<p><\/p>/gs, '')
  const [first] = headingsOf(body.trimStart())
  return first?.line === 0 && first.level === 1
}

/**
 * A heading of two lines keeps its break while the new one still ends in the second line. What stands beside its words
 * stays too, and a title that is only a picture gets none. Without a new heading the line goes.
 */
export function withHeadingAt(text: string, index: number, heading: string, format: BookFormat = 'markdown'): string {
  const lines = text.split('\n')
  const old = headingIn(lines[index] ?? '', lines[index + 1])
  if (!old) return text
  const [before = ''] = ASIDES_BEFORE.exec(old.content) ?? []
  if (before && before.length === old.content.length) return text
  const [after = ''] = ASIDES_AFTER.exec(old.content) ?? []
  const tail = plain(old.content.split(LINE_BREAK).slice(1))
  const head = tail && heading.endsWith(` ${tail}`) ? heading.slice(0, -tail.length).trimEnd() : ''
  const written = old.written(head ? [head, tail] : [heading], format)
  const content = before + written + after
  const below = index + (old.isUnderlined ? 2 : 1)
  if (content) lines.splice(index, below - index, old.withContent(content))
  else lines.splice(index, below - index + (lines[below]?.trim() ? 0 : 1))
  return lines.join('\n')
}

/** For pages in Markdown. Front matter stays on top: anywhere else it would be read as text, and printed. */
export function withTitleLine(text: string, title: string): string {
  const matter = frontMatterOf(text) ?? ''
  const body = text.slice(matter.length).replace(/^\s*\n|^\ufeff/, '')
  return `${matter && `${matter}\n\n`}# ${headingMarkdown(title)}\n\n${body}`
}
