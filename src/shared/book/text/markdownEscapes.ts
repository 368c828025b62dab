// Escapes text for Markdown, sparingly: the file should stay readable, and other programs' uses of brackets,
// underscores and backslashes should survive.

import { decoded } from '../../values'

/** Where a text stands in its block, and what the block's text needs. */
export interface TextPlace {
  /** Nothing is written before it, or after it, on its line. */
  startsLine: boolean
  endsLine: boolean
  /** The line is the first of a paragraph, or a later one. In a heading or a cell it is neither. */
  paragraphLine?: 'first' | 'later'
  /** White space at the start is written as it is. */
  keepsIndent: boolean
  /** Also escapes characters that are markup only in some contexts. */
  cautious: boolean
}

const MARKUP = /[*`<\n]|\\(?![^\s!-/:-@[-`{-~])|_+|~+|&(?=#?\w+;)|\{(?=\{)/g
const MARKUP_IN_COMPANY = new RegExp(`${MARKUP.source}|[[\\]]|!$|^:`, 'g')
const WORD_CHARACTER = /[\p{L}\p{N}]/u

function backslashed(chars: string): string {
  return chars.replace(/./g, '\\$&')
}

function referenced(chars: string): string {
  return chars.replace(/./gs, (char) => `&#${char.charCodeAt(0)};`)
}

export function escapeText(text: string, place: TextPlace): string {
  let escaped = text.replace(place.cautious ? MARKUP_IN_COMPANY : MARKUP, (found, at: number) => {
    if (found === '\n') return referenced(found)
    return isHarmless(text, at, found, place.cautious) ? found : backslashed(found)
  })
  // The reader trims lines, and a cell of all kinds of white space.
  if (place.endsLine) escaped = referTo(place.paragraphLine ? /[ \t]/ : /\s/, escaped)
  if (!place.startsLine || place.keepsIndent) return escaped
  if (!place.paragraphLine) return escaped.replace(/^\s+/, referenced)
  return escapeLineStart(escaped.replace(/^[ \t\ufeff]+/, referenced), place)
}

/** For a heading's words, already escaped: number signs after them would be read as its closing. */
export function escapeClosing(text: string): string {
  return text.replace(/(?<=^|[ \t])#+$/, '\\$&')
}

/** Whether asterisks or the like round `marked` are read as markup, and not as text between the texts beside them. */
export function readsDelimiters(before: string, marked: string, after: string): boolean {
  const first = (text: string) => [...text.slice(0, 2)][0] ?? ''
  const last = (text: string) => [...text.slice(-2)].at(-1) ?? ''
  // They may not have punctuation on their inside and a letter on their outside.
  const refuses = (inner: string, outer: string) =>
    /[\p{P}\p{S}]/u.test(inner) && /[^\p{P}\p{S}\p{Zs}\t\n]/u.test(outer)
  return !refuses(first(marked), last(before)) && !refuses(last(marked), first(after))
}

/** The text with its trailing white space written as character references. */
function referTo(space: RegExp, text: string): string {
  let end = text.length
  while (space.test(text.charAt(end - 1))) end--
  return text.slice(0, end) + referenced(text.slice(end))
}

function isHarmless(text: string, at: number, found: string, cautious: boolean): boolean {
  const before = text.charAt(at - 1)
  const after = text.charAt(at + found.length)
  if (found === '~') return before !== '' && after !== ''
  if (found[0] === '_' && WORD_CHARACTER.test(before) && WORD_CHARACTER.test(after)) return true
  if (cautious) return false
  if (found === '*') return at >= 2 && /^[^*\s] \* [^*\s]/.test(text.slice(at - 2, at + 3))
  // A line to write on
  return found.startsWith('___') && !before.trim() && !after.trim()
}

function escapeLineStart(text: string, { paragraphLine, endsLine }: TextPlace): string {
  // A rule, the underline of a heading or of a table's header, the fence of front matter
  if (endsLine && /^([-=|: \t]*[-=][|: \t]*|\+\+\+|_[_ \t]*)$/.test(text)) return `\\${text}`
  // In the middle of a paragraph only the number one begins a list.
  const number = paragraphLine === 'first' ? /^\d{1,9}(?=[.)]([ \t]|$))/ : /^0*1(?=[.)]([ \t]|$))/
  return text.replace(/^(>|(#{1,6}|[-+])(?=[ \t]|$))/, '\\$&').replace(number, '$&\\')
}

/** For the parts of a link or a picture, in which escapes and references are read but no other markup. */
function escapeValue(text: string, special: RegExp): string {
  return text
    .replace(/\\|&(?=#?\w+;)/g, '\\$&')
    .replace(special, '\\$&')
    .replaceAll('\n', referenced)
}

/** What follows the brackets of a link. */
export function linkTarget(href: string, title: string | null | undefined): string {
  const address = /^$|[\0- \x7f]|^</.test(href) ? `<${escapeValue(href, /[<>]/g)}>` : escapeValue(href, /[()"]/g)
  return title ? `(${address} "${escapeValue(title, /"/g)}")` : `(${address})`
}

/** In a name that is not encoded, such as "100% cotton.png", a "%" left as it is would keep the rest from being decoded. */
function encodeName(name: string): string {
  const signs = decoded(name) === name ? /[ ()%]/g : /[ ()]/g
  return /[ ()]/.test(name) ? name.replace(signs, (char) => `%${char.charCodeAt(0).toString(16)}`) : name
}

export function pictureMarkdown(
  { src, alt, title }: Record<string, string | null | undefined>,
  reference?: string,
): string {
  const path = (src ?? '').split('/').map(encodeName).join('/')
  return `![${escapeValue(alt ?? '', /[`*[\]<]/g)}${reference ?? `]${linkTarget(path, title)}`}`
}

/** A run of the sign that is longer than any in the code. */
export function fenceFor(code: string, sign: '`' | '~', least: number): string {
  const runs: string[] = code.match(new RegExp(`${sign}+`, 'g')) ?? []
  return sign.repeat(runs.reduce((length, run) => Math.max(length, run.length + 1), least))
}
