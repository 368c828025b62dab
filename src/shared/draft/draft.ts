// What the main process found in a draft, and what the author asks to have done with it.

import { baseName } from '../book/folders'
import type { BookFormat } from '../book/formats'
import { frontMatterKindOf } from '../book/pages/frontMatter'
import type { FrontKind } from '../book/pages/pages'
import type { FontSubset } from '../fonts/catalogue'
import { asList, asRecord, compact, onlyTrue } from '../values'
import type { DraftFinding } from './checks'
import { type ByRule, type CleanupRuleId, cleanRules } from './cleanupRules'
import type { AgreedDetails, FrontInfo } from './details'
import { unmarked } from './lines'

/** What a folder of the draft can become. */
export const IMPORT_ROLES = [
  { id: 'front', label: 'Front matter (title page, copyright…)' },
  { id: 'book', label: 'Chapters of the book' },
  { id: 'section', label: 'A section of the book' },
  { id: 'journal', label: 'Journal' },
  { id: 'notes', label: 'Production Notes' },
  { id: 'skip', label: 'Not included' },
] as const
export type ImportRole = (typeof IMPORT_ROLES)[number]['id']

/** A Word file stands as one of these for each of its chapters. */
export interface DraftFile {
  /** Absolute. A Word chapter lies in a temporary folder. */
  path: string
  name: string
  words: number
  /** The titles of the chapters in it. Empty unless there are several. */
  chapters: string[]
  /** How many parts begin among those chapters. Each becomes a page too when the file is split. */
  parts?: number
  /** The words above the first of several chapters. */
  frontWords: number
  front?: FrontInfo
  /** The level-1 heading that those words open with. */
  frontTitle?: string
  /** Those words are no more than a title page. */
  hasTitlePage?: true
  /** The chapters are lower headings under `frontTitle`: this is one piece with sections. */
  subheadings?: true
  /** In one of several files, these chapters are no more than the sections of one. */
  maybeSections?: true
  /** The name of the Word file that it came from. */
  from?: string
  /** What a Word file's chapter opens with. */
  heading?: string
  pictures?: { count: number; soft: number }
  /** The kind of front page that it becomes. */
  frontKind?: FrontKind
  /** Word had a table here. Its cells are paragraphs now, and those with a number look like page numbers. */
  hasTable?: true
  /** A Word manuscript's own. The new book has one already. */
  titlePage?: true
  /** In the Word manuscript, it opens a part. */
  part?: true
  /** Below its "Chapter Two" stands its name, as in the other chapters' files, though it could also be the story. */
  isNamed?: true
  /** What its page is called where the text has no title. */
  nameAsTitle?: string
  /** The chapter's, in its title or its name. */
  typedNumber?: number
  cleanup: ByRule<number>
}

export interface DraftGroup {
  /** From the chosen folder, with "/". Empty for that folder itself, and for files chosen one by one. */
  folder: string
  name: string
  /** As suggested. */
  role: ImportRole
  files: DraftFile[]
}

export interface DraftInspection {
  folder: string | null
  /** A folder was chosen, not files. */
  wholeFolder?: true
  /** Those that go into the book by the suggested roles, in order. */
  files: string[]
  format: BookFormat
  isBook: boolean
  /** The folder can become a book where it is. */
  inPlace: boolean
  /** What the draft itself calls the book. */
  title?: string
  /** Only when its words leave no doubt. */
  language?: string
  /** Beyond Latin, which every font has. */
  letters?: FontSubset[]
  details?: AgreedDetails
  findings: DraftFinding[]
  cleanup: ByRule<{ count: number; files: number }>
  groups: DraftGroup[]
  /** Says what the Word files hold and pages cannot, or only as something else. Show it before the book is made. */
  notBroughtIn?: string
}

export interface DraftFixes {
  /** The files whose first line becomes their title, or else what `names` has. */
  titles: string[]
  /** The files whose typed indents come off. */
  unindent: string[]
  /** For every file. */
  cleanup: CleanupRuleId[]
  /** Typed chapter numbers give way to the book's own numbering. */
  numbers?: true
  /** The files that the rule `pageNumbers` must not touch. The draft says which, not the author. */
  withTables?: string[]
  /** The files whose title has a name below its label. The draft says which, too. */
  named?: string[]
  /** By file, the title where its text has none. */
  names?: Record<string, string>
}

export interface ChaptersFound {
  /** The titles of chapters and of parts. */
  chapters: string[]
  frontWords: number
  frontTitle?: string
  /** The headings that were asked for and are not in the file. */
  missing: string[]
}

/** A story may well be called "Dedication". */
const MAX_FRONT_PAGE_WORDS = 1500

/** The base name without its extension. */
export function stemOf(path: string): string {
  return baseName(path).replace(/\.[a-z]+$/i, '')
}

/** The kind of front page that a file with this name becomes, if it is no longer than one. */
export function frontKindOf(name: string, words = 0): FrontKind | undefined {
  return words > MAX_FRONT_PAGE_WORDS ? undefined : frontMatterKindOf(`${stemOf(name)}.md`)
}

/** A Word file's chapters are files only on the way into the book, and no file's name holds a colon. */
export function shownName({ name, from, heading }: Pick<DraftFile, 'name' | 'from' | 'heading'>): string {
  return from ? unmarked(heading ?? stemOf(name)) : name
}

export function unitOf(files: readonly DraftFile[]): 'page' | 'file' {
  return files.every(({ from }) => from) ? 'page' : 'file'
}

export function filesOf(groups: readonly DraftGroup[]): DraftFile[] {
  return groups.flatMap((group) => group.files)
}

/** Cleans fixes against the draft's files. Null when they ask for nothing. */
export function draftFixes(raw: unknown, groups: readonly DraftGroup[]): DraftFixes | null {
  const sent = asRecord(raw)
  const known = new Set<unknown>(filesOf(groups).map((file) => file.path))
  const paths = (list: unknown) => asList(list).filter((path): path is string => known.has(path))
  const where = (has: (file: DraftFile) => boolean | undefined) => {
    const paths = filesOf(groups).filter(has)
    return paths.length > 0 ? paths.map(({ path }) => path) : undefined
  }
  const fixes = compact({
    titles: paths(sent.titles),
    unindent: paths(sent.unindent),
    cleanup: cleanRules(sent.cleanup),
    numbers: onlyTrue(sent.numbers),
    withTables: where(({ hasTable }) => hasTable),
    named: where(({ isNamed }) => isNamed),
    names: Object.fromEntries(
      filesOf(groups).flatMap(({ path, nameAsTitle }) => (nameAsTitle ? [[path, nameAsTitle]] : [])),
    ),
  })
  return fixes.titles.length || fixes.unindent.length || fixes.cleanup.length || fixes.numbers ? fixes : null
}
