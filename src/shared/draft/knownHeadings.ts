// Headings that are known: listed under "Contents", or pasted by the author.

import { loose } from '../book/text/renamedHeading'
import { CONTENTS } from './headingWords'
import { charsBetween, isBare, isHeading, type Manuscript, type Paragraph } from './manuscript'
import { headingForm } from './titles'

export const CONTENTS_HEAD = new RegExp(`^(?:${CONTENTS})[.:]?$`, 'i')
const PAGE_NUMBER = /(?<![\s.·…])[\s.·…]+\d+$/
const LEADER = /[.·…]\s*\d+$/

/** An entry and its heading share a key, whatever their punctuation, page number and label. */
function keysOf(plain: string): string[] {
  const name = loose(headingForm(plain)?.name ?? '')
  return [loose(plain), name.length > 3 ? name : ''].filter(Boolean)
}

function keysOfEntry(entry: string): string[] {
  const bare = entry.replace(PAGE_NUMBER, '')
  return bare === entry ? keysOf(entry) : [...keysOf(bare), ...keysOf(entry)]
}

/** The heads that have each key, in order. Any other short line counts as one too. */
export function headsByKey({ lines, heads }: Manuscript): Map<string, Paragraph[]> {
  const index = new Map<string, Paragraph[]>()
  const add = (plain: string, head: Paragraph) => {
    for (const key of keysOf(plain)) if (!index.get(key)?.push(head)) index.set(key, [head])
  }
  const byLine = new Map(
    heads.flatMap((head) => lines.slice(head.line, head.body).map((_, at) => [head.line + at, head])),
  )
  for (const [line, { plain }] of lines.entries()) {
    const head = byLine.get(line)
    if (plain) add(plain, head ?? { line, body: line + 1, apart: 0, canHead: true, label: plain, name: '' })
    // Somebody's words right below a label may be its name.
    const name = head && (head.name || (isBare(head) && lines[head.body]?.plain))
    if (head?.line === line && name) add(`${head.label} ${name}`, head)
  }
  return index
}

/** Those that an entry or a heading names from a line on. Somebody may also say the words aloud in the story. */
export function headsNamed(entry: string, from: number, index: Map<string, Paragraph[]>): Paragraph[] {
  const matches = keysOfEntry(entry).map((key) => (index.get(key) ?? []).filter(({ line }) => line >= from))
  const found = matches.find(({ length }) => length > 0) ?? []
  const headings = found.filter(isHeading)
  return headings.length > 0 ? headings : found
}

export interface Contents {
  /** The positions of its first line, and of the line after it. */
  from: number
  to: number
  listed: Paragraph[]
}

/** What stands below a line, an entry on each. In the text of a PDF, the number of its page may stand below it. */
function entriesBelow({ lines }: Manuscript, from: number): { plain: string; at: number }[] {
  const filled = lines.flatMap(({ plain, length }, at) => (at > from && length > 0 ? { plain, at } : []))
  const arePairs = [0, 1, 2, 3].every((n) => /^\d+$/.test(filled[n]?.plain ?? '') === n % 2 > 0)
  return arePairs
    ? filled.flatMap(({ plain, at }, n) => (n % 2 > 0 ? { plain: `${filled[n - 1]?.plain} … ${plain}`, at } : []))
    : filled
}

export function contentsList(manuscript: Manuscript): Contents {
  const { lines } = manuscript
  const from = lines.findIndex(({ plain }) => CONTENTS_HEAD.test(plain))
  if (from < 0) return { from, to: from, listed: [] }
  const index = headsByKey(manuscript)
  // In many languages, the list is a book's last page.
  const isLast = 2 * charsBetween(manuscript, from) < charsBetween(manuscript, 0)
  const isElsewhere = (line: number, at: number) => line > at || (isLast && line < from)
  const entries: string[] = []
  let to = from + 1
  for (const { plain, at } of entriesBelow(manuscript, from)) {
    const isListed =
      LEADER.test(plain) || keysOfEntry(plain).some((key) => index.get(key)?.some(({ line }) => isElsewhere(line, at)))
    // "Chapter 1" shares its key with every later chapter, so the book's first heading would pass for an entry.
    const isFirstAgain = keysOfEntry(entries[0] ?? '').includes(loose(plain))
    if (isFirstAgain || !isListed) break
    entries.push(plain)
    to = at + 1
  }
  return { from, to, listed: listedHeads(entries, to, index) }
}

/** One for each entry. A title may also be said aloud in the story, but is not set apart there. */
function listedHeads(entries: readonly string[], to: number, index: Map<string, Paragraph[]>): Paragraph[] {
  const found: Paragraph[] = []
  for (const entry of entries) {
    const [first, ...others] = headsNamed(entry, found.at(-1)?.body ?? to, index)
    if (first) found.push(others.reduce((best, head) => (head.apart > best.apart ? head : best), first))
  }
  return 2 * found.length > entries.length ? found : []
}

/** With the "Chapter One" right above each. */
export function withLabels({ paragraphs, heads }: Manuscript, named: readonly Paragraph[]): Paragraph[] {
  const known = new Set(named)
  // The last line of a contents list may read like a label: "Rain 63".
  const canHead = new Set(heads)
  const labels = paragraphs.filter((label, at) => {
    const below = paragraphs[at + 1]
    return (
      isBare(label) && canHead.has(label) && !known.has(label) && below !== undefined && known.has(below) && !below.form
    )
  })
  return [...named, ...labels].sort((a, b) => a.line - b.line)
}
