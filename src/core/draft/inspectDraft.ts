// Looks at a draft before anything is made of it.

import { basename, dirname } from 'node:path'
import { isVagueFolderName } from '../../shared/book/folderNames'
import type { BookFormat } from '../../shared/book/formats'
import { nameKey, spacedName } from '../../shared/book/names'
import { hasPictureName } from '../../shared/book/pictures/pictures'
import { FOOTNOTE_MARK } from '../../shared/book/text/footnoteMark'
import { languageOf, lettersOf } from '../../shared/book/text/languageOf'
import { FORMAT_SAMPLE, looksClassic } from '../../shared/book/text/looksClassic'
import { chapterNaming, checkDraftFile, type DraftFinding } from '../../shared/draft/checks'
import { applyCleanup, isForWholeFile, scanCleanup } from '../../shared/draft/cleanup'
import { CLEANUP_RULES, ruleEntries } from '../../shared/draft/cleanupRules'
import { frontInfo, isTitlePage, titlePageOf } from '../../shared/draft/details'
import {
  type ChaptersFound,
  type DraftFile,
  type DraftGroup,
  type DraftInspection,
  filesOf,
  frontKindOf,
  stemOf,
} from '../../shared/draft/draft'
import { titlesByName } from '../../shared/draft/fileTitles'
import { inBookOrder, inBookRole, suggestRoles } from '../../shared/draft/importPlan'
import { typedNumberOf } from '../../shared/draft/incomingPages'
import { countWords } from '../../shared/draft/lines'
import { namedPictures, namesSaid, picturesLeftBehind } from '../../shared/draft/pictures'
import { frontOpening, headingsMissingIn, splitBook } from '../../shared/draft/splitBook'
import { refuse } from '../../shared/errors'
import { compact, countText, onlyTrue, sum } from '../../shared/values'
import { readBookJson } from '../book/settings/bookJsonFile'
import { detectFolders } from '../book/setUp'
import { isFolder } from '../files/folders'
import { namesIn } from '../files/freeName'
import { convertDocx, type DocxConversion, isDocx, removeConversion, type SourceFile } from './convertDocx'
import { draftDetails, draftFilesAmong, draftFolders, type FoundGroup, isPageText, readDraftText } from './draftFiles'
import { findDraftPictures, type PictureSource } from './draftPictures'

/**
 * On success the caller takes over the temporary folder; when inspection throws, `inspectDraft`
 * has already removed it, so there is nothing left to drop.
 */
export interface InspectedDraft {
  inspection: DraftInspection
  /** The temporary folder of its Word chapters. Whoever drops the draft passes it to `removeConversion`. */
  conversion?: string
}

/** What was chosen, before any file is read. */
interface Choice extends Pick<DraftInspection, 'folder' | 'wholeFolder' | 'isBook' | 'details'> {
  /**
   * Paths as chosen, with a Word file still counted as one. `describe` later swaps such a path for
   * its converted chapters.
   */
  groups: FoundGroup[]
  /** Where the chapters would be, were the folder opened as a book. */
  chapters?: string
}

/**
 * Up to three spaces may stand before the mark, since four would make the line a code block in
 * Markdown. The global flag makes `match` return all marks, so its length is the count.
 */
const FOOTNOTE = new RegExp(`^ {0,3}${FOOTNOTE_MARK.source}:`, 'gm')
/** Some highlight their remarks to themselves. */
const HIGHLIGHTED = /^.*<mark>/gm
/**
 * Characters taken from the start of a file, not from the whole draft.
 */
const LANGUAGE_SAMPLE = 10_000
/**
 * Matches `.doc` and `.docm` but not `.docx`, because the pattern is tied to the end of the name
 * and allows only an optional "m" after "doc".
 */
const OTHER_DOCUMENT = /\.(docm?|dotx?|odt|rtf|pages|wpd|pdf)$/i
const SAVE_AS_DOCX = 'Open it in the program that made it, save it as a Word document (.docx), and choose that.'

/**
 * A folder counts as a book when its settings name its folders. Otherwise they are detected, only
 * to learn where the chapters would be.
 */
async function chosenFolder(folder: string): Promise<Choice> {
  const { folders } = await readBookJson(folder)
  const groups = await draftFolders(folder)
  const details = await draftDetails(folder, groups)
  return {
    folder,
    wholeFolder: true,
    isBook: folders !== undefined,
    details: Object.keys(details).length > 0 ? details : undefined,
    groups,
    chapters: (folders ?? (await detectFolders(folder))).chapters,
  }
}

async function chosenFiles(paths: readonly string[]): Promise<Choice> {
  const areFolders = await Promise.all(paths.map(isFolder))
  const files = draftFilesAmong(paths.filter((_, at) => !areFolders[at]))
  // The set holds the distinct parent folders. Files in /a alone give `folder` "/a"; files in /a
  // and /b also fill `other`, and then the draft has no common folder. With no files at all the
  // default null stands.
  const [folder = null, other] = new Set(files.map((file) => dirname(file)))
  return {
    folder: other || files.some(isDocx) ? null : folder,
    isBook: false,
    groups: files.length > 0 ? [{ folder: '', files }] : [],
  }
}

/** As the book will have it when the author asks for all fixes. */
function withoutBoilerplate(text: string, format: BookFormat): string {
  // `chaptersOf` and `chaptersIn` both split the text this returns, so the two must keep using it
  // to agree on where chapters begin.
  return applyCleanup(text, format, CLEANUP_RULES.map(({ id }) => id).filter(isForWholeFile)).text
}

function chaptersOf(text: string, format: BookFormat): Partial<DraftFile> {
  const { front, pages, subheadings, maybeSections } = splitBook(withoutBoilerplate(text, format))
  const chapters = pages.filter(({ kind }) => kind === 'chapter').map(({ title }) => title)
  // One chapter is no split. The empty result leaves the defaults of `describeFile` in place: no
  // chapters and no front words.
  if (chapters.length < 2) return {}
  // Undefined when the front has no opening title, and then `hasTitlePage` and `subheadings` are
  // not claimed either. For the parts below, 12 pages with 10 chapters give 2, and 0 becomes
  // undefined.
  const frontTitle = frontOpening(front)
  return {
    chapters,
    parts: pages.length - chapters.length || undefined,
    frontWords: countWords(front),
    front: frontInfo(front),
    frontTitle,
    hasTitlePage: onlyTrue(frontTitle !== undefined && isTitlePage(titlePageOf(front), frontTitle)),
    subheadings: onlyTrue(frontTitle !== undefined && subheadings),
    maybeSections: onlyTrue(maybeSections),
  }
}

/**
 * The order of the fields matters: `chaptersOf` is spread after the empty `chapters`, `frontWords`
 * and `front`, so a file that holds several chapters overrides them. Front matter and title pages
 * skip that step and keep the defaults.
 */
function describeFile(source: SourceFile, text: string, format: BookFormat, name?: string): DraftFile {
  const words = countWords(text)
  const frontKind = frontKindOf(source.path, words)
  const isChapter = !frontKind
  // These three are offered file by file instead.
  const { titles, indents, split, ...found } = scanCleanup(text, format, isChapter)
  // Has to happen before `found` is turned into counts below, so that a file with a table reports
  // no page numbers to clean up.
  if (source.hasTable) found.pageNumbers = undefined
  const { title, author } = frontKind === 'title' ? frontInfo(text) : {}
  return compact({
    ...source,
    name: basename(source.path),
    heading: source.from && frontOpening(text),
    words,
    frontKind,
    chapters: [],
    frontWords: 0,
    front: source.titlePage ? frontInfo(text) : title || author ? compact({ title, author }) : undefined,
    // A title page would pass for two short chapters.
    ...(isChapter && !source.titlePage && chaptersOf(text, format)),
    nameAsTitle: isChapter ? name : undefined,
    typedNumber: isChapter && !source.part ? typedNumberOf(text, name) : undefined,
    cleanup: Object.fromEntries(ruleEntries(found).map(([id, { count }]) => [id, count])),
  })
}

/**
 * Drops findings that are normal for the file: indented lines in the classic format, and a missing
 * or unmarked title in front matter. `isNamed` must already be set on the file, as it is passed on
 * to the check.
 */
function findingsOf({ path, frontKind, isNamed }: DraftFile, text: string, format: BookFormat): DraftFinding[] {
  return checkDraftFile(path, text, isNamed).filter(({ issue }) => {
    if (issue === 'indented') return format !== 'classic'
    return !(frontKind && (issue === 'no_title' || issue === 'title_unmarked'))
  })
}

function cleanupTotals(files: readonly DraftFile[]): DraftInspection['cleanup'] {
  const totals: DraftInspection['cleanup'] = {}
  // A rule adds its count and one file. Counts of 3 and 4 in two files become a count of 7 in 2
  // files.
  for (const [id, count] of files.flatMap((file) => ruleEntries(file.cleanup)))
    totals[id] = { count: (totals[id]?.count ?? 0) + count, files: (totals[id]?.files ?? 0) + 1 }
  return totals
}

/** As the title page says, or Word, or else the name of the only file. */
function titleOf({ groups, wholeFolder }: Choice, files: readonly DraftFile[], wordTitle = ''): string | undefined {
  // What stands above the sections of a chapter's own file is that chapter's title.
  const hasTitlePage = ({ titlePage, frontKind }: DraftFile) => files.length === 1 || titlePage || frontKind === 'title'
  const onPage = files.filter(hasTitlePage).find(({ front }) => front?.title)?.front?.title
  // These are the chosen paths, not the converted chapters, so a single Word file cut into twenty
  // chapters still lends its name. With a second file, or a whole folder, no file name is used.
  const [only = '', other] = wholeFolder ? [] : groups.flatMap(({ files }) => files)
  const name = other ? '' : spacedName(stemOf(only))
  // Uses `||` because an empty string means "no title here" and must fall through to the next
  // source.
  return onPage || wordTitle || (isVagueFolderName(name) ? '' : name) || undefined
}

/**
 * `chapters` is taken out of the choice here so that it does not end up in the inspection. The
 * found `groups` are replaced by the described ones, which come after the spread in the result.
 */
async function describe({ chapters, ...choice }: Choice, conversion: DocxConversion): Promise<DraftInspection> {
  // A Word file becomes its converted chapters and another path stands for itself. A conversion
  // without chapters contributes nothing, and a group left without sources disappears, which
  // `inspectDraft` recognises by an empty `groups`.
  const converted = choice.groups
    .map(({ folder, files }) => ({
      folder,
      found: files,
      sources: files.flatMap<SourceFile>((path) => conversion.chapters.get(path) ?? { path }),
    }))
    .filter(({ sources }) => sources.length > 0)
  // Keyed by the source object itself, so later steps must pass on these same objects and not
  // copies. A file that cannot be read counts as empty text instead of failing the whole
  // inspection.
  const texts = new Map<SourceFile, string>()
  for (const source of converted.flatMap(({ sources }) => sources))
    texts.set(source, await readDraftText(source.path).catch(() => ''))
  const textOf = (source: SourceFile) => texts.get(source) ?? ''
  const roles = suggestRoles(
    converted.map(({ folder, sources }) => ({
      folder,
      files: sources.map(({ path }) => path),
      words: sum(sources.map((source) => countWords(textOf(source)))),
    })),
  )
  // Roles are matched by position, so `converted` must not be filtered or sorted between the
  // suggestion and this line.
  const found = converted.map((group, at) => ({ ...group, role: roles[at] ?? 'book' }))
  // Book order decides the list of files and the samples below, while the described groups keep
  // the order in which they were found.
  const inBook = inBookOrder(found.filter(({ role }) => inBookRole(role)))
  const bookSources = inBook.flatMap(({ sources }) => sources)

  // Word chapters are Markdown however they look: the lines of a poem would pass for the classic format.
  const plain = bookSources.filter(({ from }) => !from)
  // Only a clear majority of files that did not come from Word is sampled: 3 of 5 is enough (6 >
  // 5), 2 of 4 is not (4 > 4 fails).
  const formatSample = 2 * plain.length > bookSources.length ? plain.slice(0, FORMAT_SAMPLE) : []
  const format: BookFormat = looksClassic(formatSample.map(textOf)) ? 'classic' : 'markdown'

  const openings = bookSources.slice(0, FORMAT_SAMPLE).map((source) => textOf(source).slice(0, LANGUAGE_SAMPLE))
  const sample = openings.join('\n')

  // Above the chapters, "Chapter 1 ... 11" may be a line of the contents list.
  const namings = bookSources.map((source) => (source.titlePage ? undefined : chapterNaming(textOf(source))))
  const labelled = namings.filter(Boolean)
  // Half is enough: with 3 named and 3 perhaps, 6 >= 6 holds and the doubtful ones count as named
  // too; with 2 and 3, 4 >= 5 fails and they stay doubtful.
  const areNamed = 2 * labelled.filter((naming) => naming === 'named').length >= labelled.length
  const named = new Set(bookSources.filter((_, at) => areNamed && namings[at] === 'perhaps'))

  const findings: DraftFinding[] = []
  let footnotes = 0
  let highlights = 0
  const groups: DraftGroup[] = []
  const shown: PictureSource['pages'] = []
  for (const { folder, role, found: chosen, sources } of found) {
    const alone = chosen.length === 1 && chosen[0]
    const files: DraftFile[] = []
    // Worked out from all names of the group together, and matched to the sources by position.
    const titles = titlesByName(sources.map(({ path }) => stemOf(path)))
    for (const [at, source] of sources.entries()) {
      const text = textOf(source)
      // A chapter that was cut from a Word file has only its first words for a name.
      const isOwnName = !source.from || stemOf(source.from) === stemOf(source.path)
      const described = describeFile(source, text, format, isOwnName ? titles[at] : undefined)
      const file = { ...described, ...(named.has(source) && { isNamed: true as const }) }
      findings.push(...findingsOf(file, text, format))
      files.push(file)
      // Findings and the file's description are kept for all roles, but pictures, footnotes and
      // highlights are gathered only from what goes into the book.
      if (!inBookRole(role)) continue
      shown.push({ file: source.path, book: true, ...namedPictures(text) })
      if (format === 'markdown') footnotes += text.match(FOOTNOTE)?.length ?? 0
      highlights += text.match(HIGHLIGHTED)?.length ?? 0
    }
    groups.push({
      folder,
      name: folder || (choice.folder ? basename(choice.folder) : alone ? basename(alone) : 'The files you chose'),
      role,
      files,
    })
  }

  const notPrinted = footnotes > 0 && `Kept in the pages, but not printed: ${countText(footnotes, 'footnote')}.`
  const printed = highlights > 0 && `Highlighted, and will print so: ${countText(highlights, 'paragraph')}.`
  const pictures = await findDraftPictures({ ...choice, pages: shown })
  const [only, other] = inBook
  // Individually chosen files never pass: their group's folder is an empty string, while
  // `chapters` is undefined for them.
  const isOneFolder = !other && only?.role === 'book' && only.folder === chapters
  const areMarkdown = isOneFolder && only.found.every((path) => /\.md$/i.test(path))
  // The files are read only if their names already qualify. One that cannot be read does not count
  // against the folder.
  const arePages =
    areMarkdown && !(await Promise.all(only.found.map((path) => isPageText(path).catch(() => true)))).includes(false)
  return compact({
    ...choice,
    files: bookSources.map(({ path }) => path),
    format,
    inPlace: arePages && pictures.addresses.size === 0,
    title: titleOf(choice, filesOf(groups.filter(({ role }) => inBookRole(role))), conversion.title),
    language: choice.isBook ? undefined : languageOf(sample),
    letters: lettersOf(sample),
    findings,
    cleanup: cleanupTotals(filesOf(groups.filter(({ role }) => inBookRole(role)))),
    groups,
    notBroughtIn:
      [conversion.notBroughtIn, notPrinted, printed, picturesLeftBehind(pictures.report)].filter(Boolean).join(' ') ||
      undefined,
  })
}

/**
 * What another program has to save first, beside the draft's files. One that has been saved as a draft file too is only
 * an older copy, and a PDF is hardly ever a chapter.
 */
async function otherDocuments(paths: readonly string[], { wholeFolder, groups }: Choice): Promise<string[]> {
  const drafts = groups.flatMap(({ files }) => files)
  const folders = new Set([...paths, ...drafts.map((path) => dirname(path))])
  // For a whole folder, the places searched are that folder and those where its draft files lie.
  // Otherwise only the chosen names are considered.
  const names = wholeFolder
    ? (await Promise.all([...folders].map(namesIn))).flat()
    : paths.map((path) => basename(path))
  const keyOf = (path: string) => nameKey(stemOf(path))
  const saved = new Set(drafts.map(keyOf))
  // Names that begin with "~" or "." are skipped along with PDFs. "Chapter 3.doc" is left out when
  // a draft file named "Chapter 3" exists.
  return names.filter((name) => OTHER_DOCUMENT.test(name) && !/^[~.]|\.pdf$/i.test(name) && !saved.has(keyOf(name)))
}

/** Takes one folder, or any number of files. */
export async function inspectDraft(paths: readonly string[]): Promise<InspectedDraft> {
  const [first = ''] = paths
  const choice = paths.length === 1 && (await isFolder(first)) ? await chosenFolder(first) : await chosenFiles(paths)
  const conversion = await convertDocx(choice.groups.flatMap(({ files }) => files))
  try {
    const inspection = await describe(choice, conversion)
    // Chosen files that yield nothing are refused, as is a folder whose conversion left no
    // chapters. The refusal happens inside the `try`, so the temporary folder is removed as well.
    if ((conversion.folder || !choice.wholeFolder) && inspection.groups.length === 0) {
      const names = paths.map((path) => basename(path))
      const hint = names.some((name) => OTHER_DOCUMENT.test(name)) ? ` ${SAVE_AS_DOCX}` : ''
      refuse(`Nothing in ${names.join(', ')} could be brought in as a chapter.${hint}`)
    }
    // An empty folder is not an error, since the author may start fresh in it. A document that
    // could be saved as Word is mentioned before pictures are.
    if (choice.wholeFolder && inspection.groups.length === 0) {
      const names = await namesIn(first)
      const other = names.find((name) => OTHER_DOCUMENT.test(name))
      const pictures = names.filter(hasPictureName).length
      if (other) inspection.notBroughtIn = `“${other}” cannot be brought in. ${SAVE_AS_DOCX}`
      else if (pictures > 0)
        inspection.notBroughtIn = `There is no text here, only ${countText(pictures, 'picture')}. Go back and start fresh, then put them on the pages with Insert ▸ Picture…`
    } else {
      const others = await otherDocuments(paths, choice)
      const say = `${namesSaid(others)} cannot be brought in. Save each as a Word document (.docx) in the program that made it, and choose the draft again.`
      // Appended, so that what `describe` had to say about footnotes, highlights and pictures is
      // kept.
      if (others.length > 0) inspection.notBroughtIn = [inspection.notBroughtIn, say].filter(Boolean).join(' ')
    }
    return { inspection, conversion: conversion.folder }
  } catch (failure) {
    // The caller never learns of the folder when this throws, so it has to be removed here before
    // the failure is passed on.
    await removeConversion(conversion.folder)
    throw failure
  }
}

/**
 * Splits one file again with the given headings. Unlike `chaptersOf` it lists the titles of all
 * pages, parts included, accepts fewer than two, and lets a failed read reach the caller.
 */
export async function chaptersIn(
  file: string,
  format: BookFormat,
  headings: readonly string[],
): Promise<ChaptersFound> {
  const text = withoutBoilerplate(await readDraftText(file), format)
  const { front, pages } = splitBook(text, headings, true)
  return compact({
    chapters: pages.map(({ title }) => title),
    frontWords: countWords(front),
    frontTitle: frontOpening(front),
    missing: headingsMissingIn(text, headings),
  })
}
