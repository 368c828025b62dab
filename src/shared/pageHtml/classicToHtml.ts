/*
 * Converts the line-based classic text to HTML. The text is split into lines, each line is read
 * into a kind and its finished text, and neighbours of the same kind are then gathered into one
 * table or quotation. Inline markers are replaced per line, after escaping, so the marker patterns
 * have to match escaped text.
 */
import { FIELD_RE } from '../book/details/fields'
import { replaceDelimited } from '../book/text/delimited'
import { PARAGRAPH_ROLES } from '../book/text/paragraphRoles'
import { elementHtml } from '../elementHtml'
import { escapeHtml } from '../escapeHtml'
import { ALIGNMENT_LETTERS, FONT_FAMILY, isAsteriskRow, LINE_HEIGHT } from './classicGrammar'
import { atomBlockHtml, commentBlockHtml, fieldHtml } from './specialBlocks'

/**
 * Order matters: role, alignment, line height, then at most one of quote, entry, heading or list
 * marker. ':c: ## Title' gives the letter c and two hashes. Every part is optional, so a plain
 * line matches with an empty prefix.
 */
const PREFIXES = new RegExp(
  `^(?::(?<role>${PARAGRAPH_ROLES.join('|')}): )?(?::(?<letter>[crj]): )?(?::(?<lineHeight>${LINE_HEIGHT.source}): )?` +
    '(?:(?<quoted>\\s*> )|(?<entry>: )|(?<hashes>#{1,6}) |(?<marker>[ \\t]*(?:[-*+]|\\d+[.)]) +))?',
)
const FONT_SPAN = new RegExp(`&lt;span style="font-family: (${FONT_FAMILY.source})"&gt;(.+?)&lt;/span&gt;`, 'gsu')

/** The markers besides asterisks, as they read once the line is escaped. */
const MARKERS: [pattern: RegExp, closing: string, html: string][] = [
  [/&lt;u&gt;(.+?)&lt;\/u&gt;/gs, '&lt;/u&gt;', '<u>$1</u>'],
  [/~~(.+?)~~/gs, '~~', '<s>$1</s>'],
  [/&lt;mark( data-color="[^"<{]*")?&gt;(.+?)&lt;\/mark&gt;/gs, '&lt;/mark&gt;', '<mark$1>$2</mark>'],
  [FONT_SPAN, '&lt;/span&gt;', '<span style="font-family: $1">$2</span>'],
]

/** A line as a part of the page: table rows that follow each other make one table, quoted lines one quotation. */
interface Line {
  kind: 'block' | 'quoted' | 'row'
  text: string
}

/** HTML for the classic schema's parser. */
export function classicToHtml(text: string): string {
  // One final line feed is dropped, or it would add an empty paragraph at the end.
  const lines = splitLines(text.replace(/\n$/, '')).map(readLine)
  let html = ''
  let group: string[] = []
  for (const [index, { kind, text }] of lines.entries()) {
    group.push(text)
    // Keeps gathering until the next line is of another kind or there is none. The last line thus
    // always closes its group.
    if (lines[index + 1]?.kind === kind) continue
    // Rows are joined with line feeds because they are still source text; the other kinds are
    // already HTML.
    if (kind === 'row') html += atomBlockHtml('data-table', group.join('\n'))
    else html += kind === 'quoted' ? `<blockquote>${group.join('')}</blockquote>` : group.join('')
    group = []
  }
  return html
}

/** A line feed inside a comment ends no line. */
function splitLines(text: string): string[] {
  const lines: string[] = []
  // An opening with no closing behind it is plain text, and line feeds after it still end lines.
  // Without this check `indexOf` would give -1 and send the scan back to the start, over and over.
  const lastClosing = text.lastIndexOf('-->')
  const stops = /\n|<!--/g
  let start = 0
  for (let stop = stops.exec(text); stop; stop = stops.exec(text)) {
    if (stop[0] === '\n') {
      lines.push(text.slice(start, stop.index))
      start = stops.lastIndex
    } else if (stops.lastIndex <= lastClosing) {
      // Jumps past the whole comment, so the line feeds in it are never seen.
      stops.lastIndex = text.indexOf('-->', stops.lastIndex) + 3
    }
  }
  return [...lines, text.slice(start)]
}

function readLine(line: string): Line {
  if (isOneComment(line.trim())) return { kind: 'block', text: commentBlockHtml(line.trim()) }
  if (line.startsWith('|')) return { kind: 'row', text: line }

  const prefixes = PREFIXES.exec(line)
  const { role, letter, lineHeight, quoted, entry, hashes, marker = '' } = prefixes?.groups ?? {}
  const rest = line.slice(prefixes?.[0].length)
  // The first asterisk of such a row is no bullet.
  const isRow = isAsteriskRow(marker + rest)
  // Without a letter nothing is found, and the paragraph gets no `text-align`.
  const alignment = Object.keys(ALIGNMENT_LETTERS).find((name) => ALIGNMENT_LETTERS[name] === letter)
  const style = [alignment && `text-align: ${alignment}`, lineHeight && `line-height: ${lineHeight}`]
  const attributes = {
    'data-role': hashes ? null : role,
    style: style.filter(Boolean).join('; ') || null,
    'data-entry': entry && '',
    'data-marker': isRow ? null : marker || null,
  }
  // For '* * *' the prefix has taken the first asterisk as a marker, so it is put back here.
  const content = markersToHtml(isRow ? marker + rest : rest)
  const text = elementHtml(hashes ? `h${hashes.length}` : 'p', attributes, content)
  return { kind: quoted ? 'quoted' : 'block', text }
}

function isOneComment(text: string): boolean {
  // Searching from 4 keeps the dashes of the opening from counting as the closing. Words behind
  // the comment make it an ordinary line.
  return text.startsWith('<!--') && text.indexOf('-->', 4) === text.length - 3
}

/** Bold and italic may close in crossed order. The HTML parser sets that right. */
function markersToHtml(text: string): string {
  // Escaping has to come first: later it would also escape the tags added below.
  const html = escapeHtml(text)
  // Bold goes before italic, which would otherwise take the inner asterisks of '**a**'.
  const emphasised = isAsteriskRow(text)
    ? html
    : html.replace(/\*\*(.+?)\*\*/gs, '<b>$1</b>').replace(/\*([^*\n]+)\*/g, '<i>$1</i>')
  const marked = MARKERS.reduce((line, marker) => replaceDelimited(line, ...marker), emphasised)
  // Fields come last, so no marker pattern runs over the HTML made for them.
  return marked.replace(FIELD_RE, (_, name: string) => fieldHtml(name))
}
