// A chapter's heading follows its name, as far as the author had kept the two alike.

import { numbersOn } from '../../bookStyle/chapterNumbers'
import { nameForDisk, spacedName } from '../names'
import { isNumberOnlyName, titleInName } from '../numbering/typedNumbers'
import type { PageEntry } from '../pages/pages'
import type { ProjectRecord } from '../project'

export interface HeadingChange {
  /** In the list of headings that was given. */
  index: number
  /** Empty for a title that goes. */
  heading: string
}

const LABEL = String.raw`(?:chapter|part|book|section)\s+`
const NUMBER = String.raw`(?:\d{1,3}|[ivxlc]{1,8})`
/** What keeps files in order: "01 ", "3. ", "12) "; but not the half of "24.7 Hours". */
const ORDER_NUMBER = /^(\d{1,3})(?!\.\d)[\s.)-]+(?=\S)/
const NUMBER_LEAD = new RegExp(String.raw`^(?:(?:${LABEL})?${NUMBER}\s*[.:)–—-]\s*|${LABEL}${NUMBER}\s+)(?=\S)`, 'i')
const NUMBER_ALONE = new RegExp(`^(?:${LABEL})?${NUMBER}[.:]?$`, 'i')

/** Equal for two texts that differ only in case and punctuation. */
export function loose(text: string): string {
  return text
    .normalize('NFC')
    .toLowerCase()
    .replace(/[^\p{L}\p{N}]+/gu, ' ')
    .trim()
}

export function withoutOrderNumber(name: string): string {
  return spacedName(name).replace(ORDER_NUMBER, '')
}

/** The "03 " of "03 The Storm". Empty when the name has no such number. */
export function orderPrefixOf(name: string): string {
  return ORDER_NUMBER.exec(spacedName(name))?.[0] ?? ''
}

/** Whether a heading says what a page's name does, if need be without the signs that no file name can have. */
export function readsAs(text: string, name: string): boolean {
  const forms = [name, withoutOrderNumber(name)].map(loose)
  // "Either/Or" is in the file "EitherOr".
  return loose(text) !== '' && [text, nameForDisk(text)].some((heading) => forms.includes(loose(heading)))
}

/** A number that only keeps the files in order stays out of the heading. */
export function headingForName(name: string, oldName = '', oldHeading = ''): string {
  const digits = ORDER_NUMBER.exec(spacedName(name))?.[1]
  const oldDigits = ORDER_NUMBER.exec(spacedName(oldName))?.[1]
  const onlyFilesAreNumbered = oldDigits && oldHeading && !oldHeading.trim().startsWith(oldDigits)
  return digits?.startsWith('0') || onlyFilesAreNumbered ? withoutOrderNumber(name) : spacedName(name)
}

export function renamedHeading(
  headings: readonly { text: string; level: number }[],
  oldName: string,
  newName: string,
): HeadingChange | undefined {
  const listed = headings.map(({ text, level }, index) => ({ text: text.trim(), level, index }))
  const follow = ({ text, level, index }: { text: string; level: number; index: number }) => {
    const heading = headingForName(newName, oldName, text)
    const isKept = heading === text || (!heading && level > 1)
    return isKept ? undefined : { index, heading }
  }

  const named = listed.find(({ text }) => readsAs(text, oldName))
  if (named) return follow(named)
  if (!newName || listed.some(({ text }) => readsAs(text, newName))) return undefined
  for (const { text, index } of listed) {
    const lead = NUMBER_LEAD.exec(text)?.[0]
    if (lead && readsAs(text.slice(lead.length), oldName)) return { index, heading: lead + withoutOrderNumber(newName) }
  }
  const title = listed.find(({ level }) => level === 1)
  return title && !NUMBER_ALONE.test(title.text) ? follow(title) : undefined
}

const isNumberedByBook = ({ style }: ProjectRecord, { kind }: PageEntry) => kind === 'chapter' && numbersOn(style)

/** The title that goes with this name: none where it says only a number, which the book prints itself. */
export function titleForName(project: ProjectRecord, page: PageEntry, name: string): string {
  return isNumberedByBook(project, page) && !page.unnumbered ? titleInName(name) : name
}

/** What the page itself has of its name. */
export function nameOnPage(project: ProjectRecord, page: PageEntry): string {
  return titleForName(project, page, page.name) || page.name
}

/** Where the book draws the numbers, a chapter may have no title. */
function mayLackTitle(project: ProjectRecord, page: PageEntry): boolean {
  return isNumberedByBook(project, page) && project.format !== 'classic'
}

/**
 * The headings as `renamedHeading` and `addedTitle` should see them. In a chapter that is called by its number and does
 * not begin with a title, one further down belongs to the text.
 */
export function asRenamed<Heading extends { level: number }>(
  project: ProjectRecord,
  page: PageEntry,
  headings: readonly Heading[],
  beginsWithTitle: boolean,
): readonly Heading[] {
  if (beginsWithTitle || !mayLackTitle(project, page) || !isNumberOnlyName(page.name)) return headings
  return headings.map((heading) => ({ ...heading, level: Math.max(2, heading.level) }))
}

/** The title that a page gets with its new name, if it has had none so far. */
export function addedTitle(
  project: ProjectRecord,
  page: PageEntry,
  headings: readonly { level: number }[],
  newName: string,
): string | undefined {
  if (!mayLackTitle(project, page) || isNumberOnlyName(newName) || headings.some(({ level }) => level === 1))
    return undefined
  return headingForName(newName, page.name)
}
