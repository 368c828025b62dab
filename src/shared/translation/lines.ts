// An AI app translates a page line by line and sees only the words. Whatever gives the page its form is kept here.
import type { BookFormat } from '../book/formats'
import { FOOTNOTE_MARK } from '../book/text/footnoteMark'
import { TEMPLATE_PLACEHOLDERS } from '../book/text/sampleLines'
import { asRecord, plainText } from '../values'

// A role has two letters or more, or `:c: ` would be one.
const CLASSIC_HEAD = /^[ \t]*(:[a-z][a-z_-]+: )?(:[crj]: )?(:\d(\.\d\d?)?: )?([>:] )?(#{1,6} )?(([-*+•]|\d+[.)]) +)?/
const MARKDOWN_HEAD = /^[ \t]*(> )*(#{1,6} )?(([-*+]|\d+[.)]) +)?/
const SIMPLE_HTML = /^(\s*<(p|h[1-6]|li|blockquote)(?:\s[^>]*)?>)(.*)(<\/\2>)\s*$/i
const TABLE_ROW = /^(\s*\|\s*)(\S(?:.*\S)?)(\s*\|\s*)$/
const HTML_TABLE = /^<table[\s>]/i
// A tag or comment is given up at the next opening, or a line of unclosed ones would be scanned once for each.
const INLINE_TAG = /<\/?(?:mark|span|u|s|em|strong|sup|sub)(?:\s[^<>]*)?>/i
const TAG = /<\/?[a-z!][^<>]*>/gi
const COMMENT = /<!--(?:(?!<!--).)*?-->/
/** Where a link or a picture leads. Translated, it would lead nowhere. */
const ADDRESS = /\]\((?:<[^<>]*>|[^\s()]*)/
const INLINE = new RegExp(
  [/\*\*|__|~~|\*/, INLINE_TAG, ADDRESS, /\{\{\w+\}\}|\[\d+\]/, FOOTNOTE_MARK, COMMENT]
    .map(({ source }) => source)
    .join('|'),
  'gi',
)
/** As at the end of a poem's line. */
const LINE_BREAK = /(?<!\\)\\$/
/** Also in a quotation. */
const COMMENT_START = /^[\s>]*<!--/
const COMMENT_ENDS = /<!--|-->/g
const PIPES = /(?<!\\)\|/g
/** What the page's reader would take for a heading, a quotation, a list or a prefix. */
const LEAD = /^([>|<#]|---|```|~~~|[-*+•] |\d+[.)] |:[a-z\d._-]+: |: )/

interface Part {
  head: string
  words: string
  tail: string
  kind?: 'row' | 'table'
}

export interface SplitPage {
  lines: string[]
  /** The lines to translate, by their numbers from 1. */
  parts: Map<number, Part>
}

/** Sample lines are none: in another language nothing would know them as such, and they would be printed. */
function hasWords(text: string): boolean {
  const words = text.replace(INLINE, '').trim()
  return /\p{L}/u.test(words) && !TEMPLATE_PLACEHOLDERS.includes(words)
}

function around(line: string, head: string): Part {
  const rest = line.slice(head.length)
  const words = rest.trim().replace(LINE_BREAK, '').trimEnd()
  const start = line.length - rest.trimStart().length
  return { head: line.slice(0, start), words, tail: line.slice(start + words.length) }
}

function partOf(line: string, format: BookFormat): Part | undefined {
  const start = line.trimStart()
  if (start.startsWith('|')) {
    const [, head = '', words = '', tail = ''] = TABLE_ROW.exec(line) ?? []
    return hasWords(words) ? { head, words, tail, kind: 'row' } : undefined
  }
  if (HTML_TABLE.test(start)) {
    const table = around(line, line.slice(0, -start.length))
    return hasWords(start.replace(TAG, '')) ? { ...table, kind: 'table' } : undefined
  }
  // A paragraph may begin with an underlined or coloured word.
  if (start.startsWith('<') && start.search(INLINE_TAG) !== 0) {
    const [, head = '', , words = '', tail = ''] = SIMPLE_HTML.exec(line) ?? []
    return hasWords(words.replace(TAG, '')) ? { head, words, tail } : undefined
  }
  const part = around(line, (format === 'classic' ? CLASSIC_HEAD : MARKDOWN_HEAD).exec(line)?.[0] ?? '')
  return hasWords(part.words) ? part : undefined
}

export function splitPage(text: string, format: BookFormat): SplitPage {
  const lines = text.split('\n')
  const lastCommentEnd = lines.findLastIndex((line) => line.includes('-->'))
  const parts = new Map<number, Part>()
  let inComment = false
  for (const [index, line] of lines.entries()) {
    if (inComment || COMMENT_START.test(line)) {
      // In a classic page a comment that is never closed is only its own line.
      inComment = !line.includes('-->') && (format !== 'classic' || index < lastCommentEnd)
      continue
    }
    const part = partOf(line, format)
    if (part) parts.set(index + 1, part)
  }
  return { lines, parts }
}

export function linesToTranslate({ parts }: SplitPage): { n: number; text: string }[] {
  return [...parts].map(([n, { words }]) => ({ n, text: words }))
}

/** How a translated line would change the page's form, as the end of a sentence that begins "Line 3". */
function formProblem({ words, kind }: Part, text: string): string | undefined {
  const found = (pattern: RegExp, line: string) => line.match(pattern) ?? []
  const sorted = (pattern: RegExp, line: string) => found(pattern, line).sort().join(' ')
  const differ = (pattern: RegExp) => sorted(pattern, words) !== sorted(pattern, text)
  if (differ(INLINE))
    return `: its marks (${sorted(INLINE, words) || 'none'}) must come back as they were; they came back as (${sorted(INLINE, text) || 'none'}). Keep each *…*, **…**, {{field}}, [1] and tag, translating only the words.`
  if (differ(COMMENT_ENDS) || differ(TAG))
    return ": it brings a tag or comment mark (<…>, <!--, -->) the original line does not have. Send only the words, with the line's own marks."
  if (kind === 'row' && differ(PIPES))
    return ` is a table row of ${found(PIPES, words).length + 1} cells: keep every | between them, translating only the words in each cell.`
  if (kind === 'table' && found(TAG, words).join() !== found(TAG, text).join())
    return ' is a table: keep every tag (<tr>, <td>, <p>…) exactly as and where it was, translating only the words between them.'
  const lead = LEAD.exec(text.trim())?.[0]
  // Another word order may bring one of the line's own inline tags to its start.
  if (lead && text.trim().search(INLINE_TAG) !== 0 && lead !== LEAD.exec(words.trim())?.[0])
    return `: it starts with "${lead.trim()}", which Folvane would read as a heading, quotation, list or other mark. Start the line with its words (a dash in dialogue: —).`
}

type Checked = { ok: true; texts: Map<number, string> } | { ok: false; problems: string[] }

export function checkTranslation({ parts }: SplitPage, lines: unknown): Checked {
  if (!Array.isArray(lines) || lines.length === 0) {
    const problem = 'No lines were given. Send every line read_translation_page gave, each as { n, text }.'
    return { ok: false, problems: [problem] }
  }
  const problems: string[] = []
  const given = new Set<number>()
  const texts = new Map<number, string>()
  for (const { n: number, text } of lines.map(asRecord)) {
    const n = typeof number === 'object' ? Number.NaN : Number(number)
    const part = parts.get(n)
    if (!part) problems.push(`Line ${plainText(number).slice(0, 10)} is not one to translate on this page.`)
    else if (given.has(n)) problems.push(`Line ${n} was given twice.`)
    else if (typeof text !== 'string' || !text.trim()) problems.push(`Line ${n} came back empty.`)
    else if (/[\r\n]/.test(text)) problems.push(`Line ${n} has a new line inside it: one line in, one line out.`)
    else {
      const problem = formProblem(part, text)
      if (problem) problems.push(`Line ${n}${problem}`)
      texts.set(n, text.trim())
    }
    given.add(n)
  }
  for (const n of parts.keys()) if (!given.has(n)) problems.push(`Line ${n} is missing.`)
  return problems.length > 0 ? { ok: false, problems } : { ok: true, texts }
}

export function joinPage({ lines, parts }: SplitPage, texts: Map<number, string>): string {
  const joined = lines.map((line, index) => {
    const [part, text] = [parts.get(index + 1), texts.get(index + 1)]
    return part && text !== undefined ? part.head + text + part.tail : line
  })
  return joined.join('\n')
}

/** All that there is to translate, without the page's form. While a page has the original's, it is untranslated. */
export function pageWords(text: string, format: BookFormat): string {
  return [...splitPage(text, format).parts.values()].map(({ words }) => words.trim()).join('\n')
}
