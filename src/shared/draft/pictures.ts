// The pictures that a draft's pages name, and what became of them when its book was made.

import { unescapeHtml } from '../escapeHtml'
import { countText, decoded } from '../values'
import { labelKey, labelledAddresses } from './linkLabels'

const PICTURE_REFUSALS = {
  kind: 'not a kind of picture a page can show',
  large: 'larger than 80 MB',
  link: 'a link to somewhere outside the draft',
  taken: 'another picture of that name is already in the book',
  many: 'more pictures than a book is given at once',
  place: 'its page points outside the book’s pages and pictures',
  loose: 'choose the draft’s folder, not single files, to bring it',
}
export type PictureRefusal = keyof typeof PICTURE_REFUSALS

export interface DraftPicturesReport {
  copied: number
  /** Named by a page, and found nowhere. */
  missing: string[]
  /** Found, but not brought. */
  left: { name: string; why: PictureRefusal }[]
  /** Why the chosen cover picture could not be copied into the book, which was made all the same. */
  coverFailure?: string
}

const MOST_NAMES = 6

export function namesSaid(names: readonly string[]): string {
  const more = names.length - MOST_NAMES
  return names.slice(0, MOST_NAMES).join(', ') + (more > 0 ? `, and ${more} more` : '')
}

/** What to say of them before there is a book, while the author can still put them right. */
export function picturesLeftBehind({ missing, left }: Omit<DraftPicturesReport, 'copied'>): string {
  const reasons = [
    ...missing.map((name) => `${name} (not found in the draft)`),
    ...left.map(({ name, why }) => `${name} (${PICTURE_REFUSALS[why]})`),
  ]
  return reasons.length > 0
    ? `${countText(reasons.length, 'picture')} cannot be brought in: ${namesSaid(reasons)}.`
    : ''
}

/** The warning to show once the new book is open, if any. */
export function draftPicturesMessage(report: DraftPicturesReport | null): string | null {
  if (!report) return null
  const { missing, left, coverFailure } = report
  const reasons = left.map(({ name, why }) => `${name} (${PICTURE_REFUSALS[why]})`)
  const sentences = [
    missing.length === 1 &&
      `1 picture this draft’s pages show was not found in the draft, so the new book does not have it: ${missing[0]}. Insert it again on its page.`,
    missing.length > 1 &&
      `${missing.length} pictures this draft’s pages show were not found in the draft, so the new book does not have them: ${namesSaid(missing)}. Insert them again on their pages.`,
    left.length > 0 &&
      `${left.length} of this draft’s pictures ${left.length === 1 ? 'was' : 'were'} not brought into the new book: ${namesSaid(reasons)}.`,
    coverFailure && `The book was made without its cover picture; choose it again in Book Details. ${coverFailure}`,
  ]
  return sentences.filter(Boolean).join(' ') || null
}

const ILLUSTRATION = /<!--\s*ILLUS:((?:(?!-->)[^|<])*)/gi
const MARKDOWN_PICTURE =
  /!\[(?:[^[\]\\]|\\.|\[[^[\]]*\])*\]\(\s*(?:<([^<>\n]*)>|((?:[^\s()]|\([^\s()]*\))+))(?:\s+(?:"[^"]*"|'[^']*'|\([^()]*\)))?\s*\)/g
const PICTURE_BY_LABEL = /!\[((?:[^[\]\\]|\\.)*)\](?!\()(?:\[((?:[^[\]\\]|\\.)*)\])?/g
const IMG_TAG = /<img(?:\s[^<>]*?)?\ssrc\s*=\s*(?:"([^"]*)"|'([^']*)'|([^\s<>]+))/gi
const NOT_A_FILE = /^([a-z][a-z\d+.-]*:|\/\/|#)/i

function labelledPictures(text: string): string[] {
  const shown = new Set([...text.matchAll(PICTURE_BY_LABEL)].map(([, alt = '', label]) => labelKey(label || alt)))
  return labelledAddresses(text).flatMap(({ key, address }) => (shown.has(key) ? address : []))
}

/** A picture's address as the page means it. */
function sourceOf(written: string): string {
  return unescapeHtml(written.trim().replace(/\\([!-/:-@[-`{-~])/g, '$1'))
}

/** The illustrations and the pictures that a page shows, as it names them. */
export function namedPictures(text: string): { illus: string[]; images: string[] } {
  const found = (pattern: RegExp) => [...text.matchAll(pattern)].map((match) => match.slice(1).join(''))
  const distinct = (names: string[]) => [...new Set(names)].filter(Boolean)
  const images = [...found(MARKDOWN_PICTURE), ...labelledPictures(text), ...found(IMG_TAG)]
  return {
    illus: distinct(found(ILLUSTRATION).map((name) => name.trim())),
    images: distinct(images.map(sourceOf)).filter((src) => !NOT_A_FILE.test(src)),
  }
}

/** The page with the addresses that its pictures have in the book, where those are others. */
export function withMovedPictures(text: string, addresses: ReadonlyMap<string, string> = new Map()): string {
  if (addresses.size === 0) return text
  const moved = (match: string, ...groups: unknown[]) => {
    const written = String(groups.find((group) => typeof group === 'string'))
    const address = addresses.get(sourceOf(written))
    const at = match.lastIndexOf(written)
    return address ? match.slice(0, at) + address + match.slice(at + written.length) : match
  }
  const labelled = labelledAddresses(text).reduce(
    (text, { line, address }) =>
      text.replace(line, () => line.replace(address, () => addresses.get(sourceOf(address)) ?? address)),
    text,
  )
  return labelled.replace(MARKDOWN_PICTURE, moved).replace(IMG_TAG, moved)
}

/** The decoded segments of a picture's relative path. Undefined when it is absolute, or leads through a hidden name. */
export function partsOf(source: string): string[] | undefined {
  const parts = source
    .split('/')
    .map(decoded)
    .filter((part) => part !== '' && part !== '.')
  const isUnusable = (part: string) => /[/\\\0]/.test(part) || (part.startsWith('.') && part !== '..')
  return /^(\/|[a-z]:)/i.test(source) || parts.length === 0 || parts.some(isUnusable) ? undefined : parts
}
