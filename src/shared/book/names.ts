import { refuse } from '../errors'
import { squeeze, withoutOverrides } from '../values'
import { fileNameOf } from './folders'

const MAX_NAME_LENGTH = 120
/** Windows keeps these for devices, also with an extension. */
const DEVICE = /^(con|prn|aux|nul|com\d|lpt\d)(?=\.|$)/i

/** Written into a book folder for AI apps. They are not pages. */
export const AI_GUIDE_FILES: readonly string[] = ['AGENTS.md', 'CLAUDE.md']
const AI_GUIDE_KEYS = ['agents.md', 'claude.md', 'claude.local.md', 'agents.override.md']

/** Without the signs that some system does not allow in names. */
export function withoutForbiddenSigns(name: string, instead = ''): string {
  return name.replace(/[\\/:*?"<>|\x00-\x1f]/g, instead)
}

/** A name that is fit for a file or folder on every system. It may come out empty. */
export function nameForDisk(name: string): string {
  return (
    withoutForbiddenSigns(name)
      .replace(/^[\s.]+/, '')
      .slice(0, MAX_NAME_LENGTH)
      // Removes lone surrogates, also one left by the cut: the disk would store another name.
      .replace(/\p{Cs}/gu, '')
      .trimEnd()
      // An underscore is shown as a space.
      .replace(DEVICE, '$&_')
  )
}

/** Never empty, and without a dot at the end: Windows cannot open a folder whose name ends in one. */
export function nameOrUntitled(name: string): string {
  return nameForDisk(name).replace(/[.\s]+$/, '') || 'Untitled'
}

export function cleanName(name: unknown): string {
  return nameForDisk(typeof name === 'string' ? name : '') || refuse('Please enter a name.')
}

export function withoutMd(fileName: string): string {
  return fileName.replace(/\.md$/i, '')
}

export function displayName(fileName: string): string {
  return withoutOverrides(withoutMd(fileName)).replaceAll('_', ' ').trim()
}

/** What a page is called, by its file's path. */
export function pageNameOf(file: string): string {
  return displayName(fileNameOf(file))
}

/** A name as words, with one space between them. */
export function spacedName(name: string): string {
  return squeeze(name.replaceAll('_', ' '))
}

/** Whether a file of this name is a page. */
export function isMd(fileName: string): boolean {
  return /^[^.].*\.md$/is.test(fileName) && !AI_GUIDE_FILES.includes(fileName)
}

/** AI apps obey such files, so no page gets such a name, and one that comes from another person is never written. */
export function isAiGuide(path: string): boolean {
  const fileName = fileNameOf(path)
  // A page may well be called “Gemini”.
  return AI_GUIDE_KEYS.includes(nameKey(fileName)) || fileName === 'GEMINI.md'
}

/** A working page lies among the book's pages, but is listed with the private ones. */
export function isWorkingName(fileName: string): boolean {
  return fileName.startsWith('_')
}

/** Whether a sync service has made this page of another one: "Ebb (Ann's conflicted copy 2025-03-04).md" of "Ebb.md". */
export function isConflictedCopy(fileName: string, others: readonly string[]): boolean {
  // The beginning of the word in the languages that such services write.
  if (!/[ck]onfli/i.test(fileName)) return false
  const stems = others.map(withoutMd).filter((stem) => fileName.startsWith(stem))
  return stems.some((stem) => /^( \(|[._-]).*[ck]onfli/i.test(fileName.slice(stem.length)))
}

/** Equal for names that some file system treats as the same: case-folded and Unicode-normalised. */
export function nameKey(name: string): string {
  return name.normalize('NFC').toUpperCase().toLowerCase().normalize('NFC')
}

/** Whether two names are one for whoever reads them, as those of a page on two computers. */
export const samePageName = (a: string, b: string) => nameKey(spacedName(a)) === nameKey(spacedName(b))

/** By code units, except that runs of digits compare as numbers: "Chapter 2" comes before "Chapter 10". */
export function inNameOrder(names: readonly string[]): string[] {
  const byUnits = (x: string, y: string) => (x < y ? -1 : x > y ? 1 : 0)
  return names
    .map((name) => ({ name, padded: name.replace(/\d+/g, (digits) => digits.padStart(20, '0')) }))
    .sort((a, b) => byUnits(a.padded, b.padded) || byUnits(a.name, b.name))
    .map(({ name }) => name)
}
