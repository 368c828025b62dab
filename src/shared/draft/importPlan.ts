// What each folder and file of a draft becomes in the new book.

import { fileNameOf } from '../book/folders'
import { isWorkingName, spacedName } from '../book/names'
import type { FrontKind } from '../book/pages/pages'
import { asList, asRecord, asText, compact, oneOf, squeeze, sum } from '../values'
import {
  type ChaptersFound,
  type DraftFile,
  type DraftGroup,
  filesOf,
  frontKindOf,
  IMPORT_ROLES,
  type ImportRole,
  stemOf,
} from './draft'
import { countWords } from './lines'
import { isAtEnd } from './readingOrder'
import { labelOf } from './titles'

const ELSEWHERE = ['journal', 'notes', 'skip'] as const
export type FileRole = 'book' | (typeof ELSEWHERE)[number]

/** Where the words above the first chapter of a split file go. */
export const FRONT_TO = ['page', 'notes', 'skip'] as const
export type FrontTo = (typeof FRONT_TO)[number]

export interface PlanFile {
  path: string
  /** As the draft's file has it. */
  frontKind?: FrontKind
  /** Sends one file elsewhere than its group. */
  role?: (typeof ELSEWHERE)[number]
  /** It becomes a page for each chapter in it. */
  split: boolean
  frontTo: FrontTo
  /** The chapter headings that the author pasted. */
  headings?: string[]
  /** What the author's own search found. Only the dialog reads it. */
  found?: Omit<ChaptersFound, 'missing'>
}

export interface PlanGroup {
  folder: string
  role: ImportRole
  /** The title of the part page that opens a section. Empty for none. */
  part: string
  files: PlanFile[]
}

export interface ImportPlan {
  groups: PlanGroup[]
}

const MAX_PART_NAME = 120
const MAX_HEADINGS = 1000
const MAX_HEADING = 300

const FRONT_DIR = /^(\d+[\s._-]*)?(front[\s._-]*matter|prelims|preliminaries)$/i
const NAMED_DIRS: [ImportRole, RegExp][] = [
  ['book', /^(chapters|manuscript|book|draft|text)$/i],
  ['journal', /^journal$/i],
  ['notes', /^(notes|production[ _-]?notes|research|outlines?)$/i],
  ['skip', /^(private|templates?|archives?|backups?|(old|older|previous)([ _-](drafts?|versions?|chapters))?)$/i],
  ['section', /^(\d+[\s._-]*)?(part|section|book|act|volume)(\b|_)/i],
]

export function inBookRole(role: ImportRole): role is 'front' | 'book' | 'section' {
  return role === 'front' || role === 'book' || role === 'section'
}

export function roleOfFile({ role }: Pick<PlanGroup, 'role'>, file: Pick<PlanFile, 'role'>): FileRole {
  return inBookRole(role) ? (file.role ?? 'book') : role
}

/**
 * One role for each of a chosen folder's groups. `files` are their paths. Loose files are the book, unless the folders
 * beside them hold most of the words.
 */
export function suggestRoles(
  groups: readonly { folder: string; files: readonly string[]; words: number }[],
): ImportRole[] {
  const holdsChapter = groups.map(({ files }) => !files.every((path) => frontKindOf(path)))
  const roles = groups.map(({ folder, files }, at): ImportRole | undefined => {
    const name = fileNameOf(folder)
    if (folder === '') return 'book'
    if (folder.split('/').some(isWorkingName)) return 'skip'
    if (FRONT_DIR.test(name) || (files.length > 0 && !holdsChapter[at])) return 'front'
    return NAMED_DIRS.find(([, names]) => names.test(name))?.[0]
  })
  const isNamed = groups.some(({ folder }, at) => folder && roles[at] === 'book')
  const isChapters = (role: ImportRole | undefined, at: number) =>
    (role === 'book' || role === 'section') && holdsChapter[at] === true
  const wordsOf = (places: (role: ImportRole | undefined, at: number) => boolean) =>
    sum(groups.flatMap(({ words }, at) => (places(roles[at], at) ? words : [])))
  const bookFound =
    roles.includes('book') && roles.some(isChapters) && (isNamed || wordsOf(isChapters) >= wordsOf((role) => !role))
  const inSections = roles.includes('section') || roles.filter((role) => !role).length > 1
  return roles.map((role) => role ?? (bookFound ? 'skip' : inSections ? 'section' : 'book'))
}

/** From the path of each file that repeats a kind of front matter to the first file of that kind. */
export function repeatedFront(groups: readonly DraftGroup[]): Map<string, DraftFile> {
  const firsts = new Map<string, DraftFile>()
  const repeated = new Map<string, DraftFile>()
  for (const file of filesOf(groups.filter((group) => inBookRole(group.role)))) {
    const first = file.frontKind && firsts.get(file.frontKind)
    if (first) repeated.set(file.path, first)
    else if (file.frontKind) firsts.set(file.frontKind, file)
  }
  return repeated
}

function partNameOf(folder: string): string {
  const name = spacedName(fileNameOf(folder))
  return name.replace(/^\d+[\s.)-]*/, '') || name
}

/** The one file that goes into the book. */
function onlyFile(groups: readonly DraftGroup[]): DraftFile | undefined {
  const [file, other] = filesOf(groups.filter(({ role }) => inBookRole(role)))
  return other ? undefined : file
}

/** A page with headings in it. A title that has no words of its own above them is the book's, if the file is. */
function isPageWithSections(file: DraftFile, isAlone: boolean): boolean {
  const { frontTitle, frontWords, hasTitlePage, subheadings } = file
  const hasWords = !hasTitlePage && frontWords > countWords(`# ${frontTitle}`)
  return frontTitle !== undefined && subheadings === true && (hasWords || !isAlone)
}

function usualFrontTo(file: DraftFile, isAlone: boolean): FrontTo {
  return isPageWithSections(file, isAlone) ? 'page' : 'notes'
}

export function defaultPlan(groups: readonly DraftGroup[]): ImportPlan {
  const repeated = repeatedFront(groups)
  const only = onlyFile(groups)
  // What a Word file was cut into is not cut again.
  const isOnePiece = (file: DraftFile) =>
    file.from !== undefined ||
    isPageWithSections(file, file === only) ||
    (file.maybeSections && file !== only && labelOf(stemOf(file.name)) !== 'part')
  const planFile = (file: DraftFile) =>
    compact<PlanFile>({
      path: file.path,
      frontKind: file.frontKind,
      role: repeated.has(file.path) ? 'skip' : file.titlePage && 'notes',
      split: file.chapters.length > 1 && !isOnePiece(file),
      frontTo: usualFrontTo(file, file === only),
    })
  return {
    groups: groups.map(({ folder, role, files }) => ({
      folder,
      role,
      part: partNameOf(folder),
      files: files.map(planFile),
    })),
  }
}

export function cleanHeadings(raw: unknown): string[] {
  return asList(raw)
    .map((heading) => asText(heading, MAX_HEADING))
    .filter((heading) => heading.trim())
    .slice(0, MAX_HEADINGS)
}

/** The records of a list by one of their fields. Of two with the same value, the first counts. */
function recordsBy(list: unknown, field: string): Map<unknown, Record<string, unknown>> {
  return new Map(
    asList(list)
      .toReversed()
      .map((entry) => [asRecord(entry)[field], asRecord(entry)]),
  )
}

/**
 * Cleans a plan against the draft's groups; whatever it does not name is left out of the book. `searched` holds the
 * files in which the author's last search found several starts, which may be parts that `chapters` does not list.
 */
export function cleanImportPlan(
  raw: unknown,
  groups: readonly DraftGroup[],
  searched: ReadonlySet<string> = new Set(),
): ImportPlan | undefined {
  const sentGroups = asRecord(raw).groups
  if (!Array.isArray(sentGroups)) return undefined
  const only = onlyFile(groups)

  function cleanFile(file: DraftFile, sent: Record<string, unknown> | undefined): PlanFile {
    const { path, frontKind } = file
    if (!sent) return { path, role: 'skip', split: false, frontTo: 'notes' }
    const headings = cleanHeadings(sent.headings)
    const olderFrontTo = typeof sent.keepFront === 'boolean' && (sent.keepFront ? 'notes' : 'skip')
    return compact({
      path,
      frontKind,
      role: oneOf(ELSEWHERE, sent.role),
      split: sent.split === true && (file.chapters.length > 1 || headings.length > 0 || searched.has(path)),
      frontTo: oneOf(FRONT_TO, sent.frontTo) ?? (olderFrontTo || usualFrontTo(file, file === only)),
      headings: headings.length > 0 ? headings : undefined,
    })
  }

  const byFolder = recordsBy(sentGroups, 'folder')
  return {
    groups: groups.map(({ folder, files }) => {
      const sent = byFolder.get(folder) ?? {}
      const byPath = recordsBy(sent.files, 'path')
      return {
        folder,
        role: IMPORT_ROLES.find(({ id }) => id === sent.role)?.id ?? 'skip',
        part: squeeze(asText(sent.part)).slice(0, MAX_PART_NAME),
        files: files.map((file) => cleanFile(file, byPath.get(file.path))),
      }
    }),
  }
}

/** Whether the plan names files, and none of them is one of these groups'. */
export function isForOtherFiles(raw: unknown, groups: readonly DraftGroup[]): boolean {
  const named = recordsBy(
    asList(asRecord(raw).groups).flatMap((group) => asList(asRecord(group).files)),
    'path',
  )
  return named.size > 0 && !filesOf(groups).some(({ path }) => named.has(path))
}

/** Front matter comes first, wherever its folder sorts. */
export function inBookOrder<Group extends { role: ImportRole }>(groups: readonly Group[]): Group[] {
  return groups.toSorted((a, b) => Number(b.role === 'front') - Number(a.role === 'front'))
}

/** A folder's own epilogue and back matter come below the folders in it. */
export function withEndsBelow(groups: readonly PlanGroup[]): PlanGroup[] {
  const ends = groups.map(({ folder }) => {
    const above = folder && `${folder}/`
    return groups.findLastIndex((other) => other.folder !== folder && other.folder.startsWith(above))
  })
  const isMoved = (at: number, { path }: PlanFile) => (ends[at] ?? 0) > at && isAtEnd(path)
  return groups.flatMap((group, place) => {
    const own = { ...group, files: group.files.filter((file) => !isMoved(place, file)) }
    const moved = groups.flatMap((above, at) =>
      ends[at] === place ? { ...above, part: '', files: above.files.filter((file) => isMoved(at, file)) } : [],
    )
    return [own, ...moved.reverse()]
  })
}

function bookFilesOfGroup(group: PlanGroup): PlanFile[] {
  return group.files.filter((file) => roleOfFile(group, file) === 'book')
}

export function bookFilesOfPlan(plan: ImportPlan): PlanFile[] {
  return plan.groups.flatMap(bookFilesOfGroup)
}

/** Whether the group is a section with a chapter in it. It opens with a part page if it has a `part`. */
export function isSection(group: PlanGroup): boolean {
  return group.role === 'section' && bookFilesOfGroup(group).some(({ frontKind }) => !frontKind)
}

/** How many pages of the book the plan makes: part pages and pages of opening words too, but no working pages. */
export function plannedPages(plan: ImportPlan, groups: readonly DraftGroup[]): number {
  const drafted = new Map(filesOf(groups).map((file) => [file.path, file]))
  function pagesOf({ path, split, frontTo, found }: PlanFile): number {
    const file = drafted.get(path)
    if (!file) return 0
    const starts = found?.chapters.length ?? file.chapters.length + (file.parts ?? 0)
    if (split && starts > 1) return starts + Number(frontTo === 'page' && (found ?? file).frontWords > 0)
    return Number(!isWorkingName(file.name))
  }
  const partPages = plan.groups.filter((group) => isSection(group) && group.part.trim()).length
  return bookFilesOfPlan(plan).reduce((count, file) => count + pagesOf(file), partPages)
}

/** Whether the plan asks for more than the draft's one folder of chapters as it lies. Then it needs a copy. */
export function planChanged(plan: ImportPlan, groups: readonly DraftGroup[]): boolean {
  const [planned, ...morePlanned] = plan.groups.filter((group) => inBookRole(group.role))
  const [suggested, ...moreSuggested] = groups.filter((group) => inBookRole(group.role))
  if (planned?.role !== 'book' || planned.folder !== suggested?.folder) return true
  return morePlanned.length + moreSuggested.length > 0 || planned.files.some((file) => file.split || file.role)
}
