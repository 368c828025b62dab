// The names of the files that leave the application: interiors, e-books, covers, Word files.

import { withoutForbiddenSigns } from './book/names'
import { dayString } from './days'
import { squeeze } from './values'

/** The longest title, or author, in a file's name. */
const TITLE_CHARS = 40

/** A long title ends at a word, unless hardly anything would be left of it. */
export function shortTitle(title: string): string {
  const plain = squeeze(withoutForbiddenSigns(title)).replace(/^[. ]+/, '')
  if (plain.length <= TITLE_CHARS) return plain || 'Untitled'
  const cut = plain.slice(0, TITLE_CHARS).replace(/\p{Surrogate}$/u, '')
  const lastSpace = cut.lastIndexOf(' ')
  return (lastSpace >= 8 ? cut.slice(0, lastSpace) : cut).trim()
}

/** Any text as one word of a name: "6 × 9 in" is "6-9-in". */
export function namePart(text: string): string {
  const word = text.toLowerCase().replace(/[^a-z0-9]+/g, '-')
  return word.replace(/^-|-$/g, '').slice(0, 24) || 'x'
}

/** Local time, as the author's own clock shows it: 2026-11-10 and 0305pm. */
export function stamp(when: Date): { day: string; time: string } {
  const two = (figure: number) => String(figure).padStart(2, '0')
  const hour = when.getHours()
  return {
    day: dayString(when),
    time: `${two(hour % 12 || 12)}${two(when.getMinutes())}${hour < 12 ? 'am' : 'pm'}`,
  }
}

/** The author's name where Book Details want it in the names of files; else the empty text. */
export function fileAuthor(meta: { author: string; fileNamesWithAuthor?: boolean }): string {
  return meta.fileNamesWithAuthor ? meta.author.trim() : ''
}

/** "My Book_interior_pb_2026-11-10_0305pm". The caller adds the extension. */
export function exportName(title: string, parts: string[], when = new Date(), author = ''): string {
  const { day, time } = stamp(when)
  return [shortTitle(title), author.trim() && shortTitle(author), ...parts, day, time].filter(Boolean).join('_')
}

/** "cover" or "ebook" for a cover image that was made from the design. Undefined for a picture of the author's own. */
export function madeCoverPart(file: string): string | undefined {
  return /_(cover|ebook)_\d{4}-\d\d-\d\d_\d{4}[ap]m\.jpg$/.exec(file)?.[1]
}
