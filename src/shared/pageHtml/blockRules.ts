// Our markdown-it block rules. Most of them preserve what the parser would drop.

import MarkdownIt, { type MarkdownIt as Parser, type StateBlock } from 'markdown-it'
import { FOOTNOTE_MARK } from '../book/text/footnoteMark'
import { frontMatterOf } from '../book/text/markdownFrontMatter'
import { readHtmlBlock } from './htmlBlock'
import { isKnownBlockTag, isKnownInlineTag, readTag } from './knownTags'
import { atomBlockHtml, commentBlockHtml } from './specialBlocks'

type Rule = (state: StateBlock, line: number, end: number, silent: boolean) => boolean

const FOOTNOTE = new RegExp(`^${FOOTNOTE_MARK.source}:`)
const ESCAPE_CODE_OR_COMMENT = /\\.|(?<!`)(`+)(?!`).*?(?<!`)\1(?!`)|<!(?=--).*?(?:-->|$)/gs
const OPEN_COMMENT = /^<!--.*(?<!-->)$/s
const COMMENT_END = /-->/
const CODE_INDENT = 4
const YEAR = /^(\d{4})[.)]\s/
// markdown-it silently drops content nested deeper than its `maxNesting` of 100.
const DEEPEST = 80

export function isFootnote(text: string): boolean {
  return FOOTNOTE.test(text)
}

export function isWriteLine(text: string): boolean {
  return /^_{3,}$/.test(text)
}

export function addBlockRules(parser: Parser): void {
  const { ruler } = parser.block
  const interrupts = { alt: ['paragraph', 'reference', 'blockquote'] }
  ruler.before('table', 'front_matter', frontMatter)
  ruler.before('table', 'prose', prose)
  ruler.before('table', 'comment', comment, interrupts)
  ruler.before('table', 'footnote', footnote, interrupts)
  ruler.before('hr', 'write_line', writeLine)
  ruler.at('table', table, { alt: ['paragraph', 'reference'] })
  ruler.at('reference', linkDefinitions)
  ruler.at('html_block', htmlBlock, interrupts)
  ruler.at('paragraph', paragraph)
}

function standardRule(name: string): Rule {
  const { ruler } = new MarkdownIt().block
  ruler.enableOnly(name)
  return ruler.getRules('')[0] as Rule
}

const standard = {
  paragraph: standardRule('paragraph'),
  table: standardRule('table'),
  reference: standardRule('reference'),
  html: standardRule('html_block'),
}

/** The line without its indentation, and without the markers of the quotations and lists that it stands in. */
function textAt(state: StateBlock, line: number): string {
  return state.src.slice((state.bMarks[line] ?? 0) + (state.tShift[line] ?? 0), state.eMarks[line])
}

function indentAt(state: StateBlock, line: number): number {
  return (state.sCount[line] ?? 0) - state.blkIndent
}

function sourceOf(state: StateBlock, from: number, to: number): string {
  return state.getLines(from, to, state.blkIndent, false).trim()
}

const lastSearches = new WeakMap<StateBlock, Map<RegExp, { from: number; found: number }>>()

/** Whether `ending` occurs from `line` up to `end`. Cached, or each of many unclosed blocks would search the whole page. */
function occursIn(state: StateBlock, line: number, end: number, ending: RegExp): boolean {
  const from = state.bMarks[line] ?? 0
  const searches = lastSearches.get(state) ?? new Map()
  let search = searches.get(ending)
  if (!search || from < search.from || from > search.found) {
    const distance = state.src.slice(from).search(ending)
    search = { from, found: distance < 0 ? Infinity : from + distance }
    lastSearches.set(state, searches.set(ending, search))
  }
  return search.found < (state.eMarks[end - 1] ?? 0)
}

/** Ends a block before the line `to`, with the HTML that it stands for. */
function emit(state: StateBlock, to: number, html: string): true {
  state.push('html_block', '', 0).content = html
  state.line = to
  return true
}

function emitRaw(state: StateBlock, from: number, to: number): true {
  return emit(state, to, atomBlockHtml('data-md-raw', sourceOf(state, from, to)))
}

const frontMatter: Rule = (state, line) => {
  if (line > 0 || state.level > 0) return false
  const matter = frontMatterOf(state.src)
  return matter !== undefined && emit(state, matter.split('\n').length, atomBlockHtml('data-md-raw', matter))
}

function startsWithTab(state: StateBlock, line: number): boolean {
  return state.level === 0 && state.src[state.bMarks[line] ?? 0] === '\t'
}

function yearAt(state: StateBlock, line: number): number {
  return Number(YEAR.exec(textAt(state, line))?.[1] ?? 0)
}

/** "1826. Born in Cork." above "1832. At sea." A list would count on from its first year, and change the others. */
function isChronicle(state: StateBlock, line: number, end: number): boolean {
  let year = yearAt(state, line)
  if (!year || state.level > 0 || indentAt(state, line) >= CODE_INDENT) return false
  const [above, closing] = state.tokens.slice(-2)
  if (closing?.type === 'paragraph_close' && YEAR.test(above?.content ?? '')) return true
  for (let at = line + 1; at < end; at++) {
    const next = yearAt(state, at)
    if (next && next !== year + 1) return true
    year = next || year
    if (!next && !state.isEmpty(at) && state.isEmpty(at - 1) && indentAt(state, at) === 0) return false
  }
  return false
}

/** Pushes the three tokens of the paragraph that starts on `line`. */
function readParagraph(state: StateBlock, line: number, end: number): void {
  let next = line + 1
  const isYear = yearAt(state, line) > 0
  // The standard rule looks no further than `next`, and would miss the end of a comment that holds a blank line.
  const goesOn = (at: number) =>
    !state.isEmpty(at) &&
    !startsWithTab(state, at) &&
    !(isYear && yearAt(state, at)) &&
    !comment(state, at, end, true) &&
    !htmlBlock(state, at, end, true)
  while (state.level === 0 && next < end && goesOn(next)) next++
  standard.paragraph(state, line, state.level === 0 ? next : end, false)
}

/** The line that closes a comment which this text, ending before `state.line`, leaves open. Otherwise -1. */
function lineClosingOpenComment(state: StateBlock, text: string, end: number): number {
  if (!text.includes('<!--') || !text.match(ESCAPE_CODE_OR_COMMENT)?.at(-1)?.match(OPEN_COMMENT)) return -1
  for (let at = state.line; at < end && (state.isEmpty(at) || indentAt(state, at) >= 0); at++) {
    // Before another comment the opening was only text, and must not hide the paragraphs in between.
    const [sign] = /<!--|-->/.exec(textAt(state, at)) ?? []
    if (sign) return sign === '-->' ? at : -1
  }
  return -1
}

/** To an author a line that begins with a tab is not code, nor more of the line before: it is a new paragraph. */
const paragraph: Rule = (state, line, end) => {
  const adjoins = state.tokens.at(-1)?.type === 'paragraph_close' && !state.isEmpty(line - 1)
  readParagraph(state, line, end)
  const [opening, inline] = state.tokens.slice(-3)
  // A comment that opens in the middle of a line may hold blank lines too. The paragraph goes on behind it.
  let last = lineClosingOpenComment(state, inline?.content ?? '', end)
  const hasLongComment = last >= 0
  while (last >= 0) {
    readParagraph(state, last, end)
    const rest = state.tokens.splice(-3)[1]?.content ?? ''
    last = lineClosingOpenComment(state, rest.slice(rest.indexOf('-->')), end)
  }
  if (inline && hasLongComment) inline.content = sourceOf(state, line, state.line)
  if (opening && inline && startsWithTab(state, line)) {
    const start = state.bMarks[line] ?? 0
    inline.content = state.src.slice(start, state.skipSpaces(start)) + inline.content
    if (adjoins) opening.attrSet('data-md-adjoins', '')
  }
  return true
}

/** Lines that are a paragraph whatever else they look like. */
const prose: Rule = (state, line, end) =>
  (startsWithTab(state, line) || state.level > DEEPEST || isChronicle(state, line, end)) &&
  paragraph(state, line, end, false)

/** The line on which a comment that opens on `line` closes, or -1. */
function closingLine(state: StateBlock, line: number, end: number): number {
  if (!occursIn(state, line, end, COMMENT_END)) return -1
  // Right under a list's last item, a comment opens further left than that item's text.
  const edge = Math.min(0, indentAt(state, line))
  for (let at = line; at < end && (state.isEmpty(at) || indentAt(state, at) >= edge); at++) {
    if (textAt(state, at).includes('-->', at === line ? 4 : 0)) return at
  }
  return -1
}

/** A comment with words behind it is the start of a paragraph, and one that never closes is text. */
const comment: Rule = (state, line, end, silent) => {
  if (!textAt(state, line).startsWith('<!--') || indentAt(state, line) >= CODE_INDENT) return false
  const last = closingLine(state, line, end)
  if (last < 0) return false
  const source = sourceOf(state, line, last + 1)
  const standsAlone = source.indexOf('-->', 4) === source.length - 3
  if (!standsAlone && last === line) return false
  if (silent) return true
  return standsAlone ? emit(state, last + 1, commentBlockHtml(source)) : emitRaw(state, line, last + 1)
}

/** A footnote goes on to the end of its paragraph, and over the indented blocks after that. */
const footnote: Rule = (state, line, end, silent) => {
  if (!isFootnote(textAt(state, line)) || indentAt(state, line) >= CODE_INDENT) return false
  if (silent) return true
  const enders = state.md.block.ruler.getRules('paragraph')
  const runsOn = (at: number) => isFootnote(textAt(state, at)) || !enders.some((ender) => ender(state, at, end, true))
  let to = line + 1
  for (let at = state.skipEmptyLines(to); at < end; at = state.skipEmptyLines(to)) {
    const indent = indentAt(state, at)
    if (indent < CODE_INDENT && (at > to || indent < 0 || !runsOn(at))) break
    to = at + 1
  }
  return emitRaw(state, line, to)
}

const writeLine: Rule = (state, line) => {
  const text = textAt(state, line).trimEnd()
  return isWriteLine(text) && emit(state, line + 1, atomBlockHtml('data-write-line', text))
}

/** A row with more cells than the header would lose them. */
const table: Rule = (state, line, end, silent) => {
  const tokens = state.tokens.length
  if (!standard.table(state, line, end, silent)) return false
  if (silent) return true
  const cellsAt = (at: number) =>
    textAt(state, at)
      .trim()
      .replace(/^\||\|$/g, '')
      .split(/(?<!\\)\|/).length
  for (let row = line + 2; row < state.line; row++) {
    if (cellsAt(row) <= cellsAt(line)) continue
    state.tokens.length = tokens
    return emitRaw(state, line, state.line)
  }
  return true
}

/** markdown-it consumes link definitions without emitting a token for them. */
const linkDefinitions: Rule = (state, line, end) => {
  const tokens = state.tokens.length
  let to = line
  while (to < end && indentAt(state, to) >= 0 && !isFootnote(textAt(state, to))) {
    if (!standard.reference(state, to, end, false)) break
    to = state.line
  }
  state.tokens.length = tokens
  return to > line && emitRaw(state, line, to)
}

const htmlBlock: Rule = (state, line, end, silent) => {
  const text = textAt(state, line)
  if (!text.startsWith('<') || text.startsWith('<!--') || isInlineTag(text.trimEnd())) return false
  if (neverCloses(state, line, end)) return false
  if (!standard.html(state, line, end, silent)) return false
  if (silent) return true
  state.tokens.pop()
  // A block of ours is one line, and whatever follows it is Markdown again.
  const oneLine = readHtmlBlock(text.trimEnd())
  if (oneLine) return emit(state, line + 1, oneLine)
  const html = readHtmlBlock(sourceOf(state, line, state.line))
  return html ? emit(state, state.line, html) : emitRaw(state, line, state.line)
}

/** A picture, say, is a paragraph even when it has its line to itself. */
function isInlineTag(text: string): boolean {
  const tag = readTag(text)
  return tag !== undefined && !isKnownBlockTag(tag) && isKnownInlineTag(tag)
}

const ENDINGS: [RegExp, RegExp][] = [
  [/^<(script|pre|style|textarea)(\s|>|$)/i, /<\/(script|pre|style|textarea)>/i],
  [/^<\?/, /\?>/],
  [/^<!\[CDATA\[/, /\]\]>/],
  [/^<![a-z]/i, />/],
]

/** Whether the line is text or the start of such a block depends on what follows it, however far down the page. */
export function mayOpenLongBlock(line: string): boolean {
  return ENDINGS.some(([opening]) => opening.test(line))
}

/** These blocks run on over blank lines. Left open, one would swallow all that the author writes below it. */
function neverCloses(state: StateBlock, line: number, end: number): boolean {
  const ending = ENDINGS.find(([opening]) => opening.test(textAt(state, line)))?.[1]
  return ending !== undefined && !occursIn(state, line, end, ending)
}
