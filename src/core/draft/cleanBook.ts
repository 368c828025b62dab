// Prepare Manuscript: the clean-up rules over every page of a book.

import { nameForDisk } from '../../shared/book/names'
import type { PageEntry } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { shownNames } from '../../shared/bookStyle/chapterNumbers'
import {
  type ByRule,
  type CleanupRuleId,
  type PrepareOutcome,
  type PrepareScan,
  ruleEntries,
} from '../../shared/draft/cleanupRules'
import { errorText, refuse } from '../../shared/errors'
import { readsAsSpread } from '../../shared/spread/spreadText'
import { loadProject } from '../book/loadProject'
import { createPage, takeBackPage } from '../book/pages/pageOperations'
import { notChanged, readPageText, replacePageText } from '../book/pages/pageStore'
import { followSplit } from '../reviews/undecided'
import type { DraftWork } from './draftWork'

const MAX_SAMPLES = 6

function isChapter({ kind }: PageEntry): boolean {
  return kind === 'chapter' || kind === 'part'
}

/** A spread's boxes count the page's paragraphs, so on its page only the letters change. */
const FOR_SPREADS: readonly CleanupRuleId[] = ['quotes', 'dashes', 'underscores']

function rulesFor(text: string, { meta }: ProjectRecord): (id: CleanupRuleId) => boolean {
  const spread = readsAsSpread(text, meta)
  return (id) => !spread || FOR_SPREADS.includes(id)
}

/** Reads each page when its turn comes, and passes over one that cannot be read. */
async function* pagesOf({ folder, chapters }: ProjectRecord): AsyncGenerator<[PageEntry, string]> {
  for (const page of chapters) {
    const text = await readPageText(folder, page.file).catch(() => undefined)
    if (text !== undefined) yield [page, text]
  }
}

export async function scanBook(work: DraftWork, project: ProjectRecord): Promise<PrepareScan> {
  const scan: PrepareScan = { pages: 0, rules: {} }
  const nameOf = shownNames(project)
  for await (const [page, text] of pagesOf(project)) {
    scan.pages++
    const mayApply = rulesFor(text, project)
    for (const [id, found] of ruleEntries(await work.scanCleanup(text, project.format, isChapter(page)))) {
      if (!mayApply(id)) continue
      const { count = 0, pages = 0, samples = [] } = scan.rules[id] ?? {}
      const more = found.samples.map((text) => ({ page: nameOf(page), text }))
      scan.rules[id] = {
        count: count + found.count,
        pages: pages + 1,
        samples: [...samples, ...more].slice(0, MAX_SAMPLES),
      }
    }
  }
  return scan
}

interface Piece {
  file: string
  text: string
}

/** The first of `extras`, as far as a clean-up that was cut off has left them behind the page that still has them. */
async function leftBehind({ folder, chapters }: ProjectRecord, page: PageEntry, extras: { text: string }[]) {
  const left: Piece[] = []
  for (const { text } of extras) {
    const file = chapters[chapters.indexOf(page) + left.length + 1]?.file
    if (!file || (await readPageText(folder, file).catch(() => undefined)) !== text) break
    left.push({ file, text })
  }
  return left
}

/** Returns the new pages that `extras` became, which follow the page. */
async function replaceByPieces(
  project: ProjectRecord,
  page: PageEntry,
  old: string,
  text: string,
  extras: { title: string; text: string }[],
) {
  const lead = notChanged(page.name)
  const left = await leftBehind(project, page, extras)
  const made: Piece[] = []
  try {
    // The new pages first: whatever fails, every word is still in the book.
    for (const { title, text } of extras.slice(left.length)) {
      const name = nameForDisk(title.replace(/^[_.\s]+/, '')) || 'Untitled'
      const after = (made.at(-1) ?? left.at(-1) ?? page).file
      const { file } = await createPage(project, { section: 'book', kind: 'chapter', name, text, after }).catch(
        (failure) => refuse(lead + errorText(failure)),
      )
      made.push({ file, text })
    }
    if (text !== old) await replacePageText(project.folder, page.file, old, text, lead)
    return [...left, ...made]
  } catch (failure) {
    const now = await readPageText(project.folder, page.file).catch(() => undefined)
    // The page still has these chapters. With each further try the book would have them once more.
    if (now === old) for (const { file, text } of made) await takeBackPage(project, file, text).catch(() => {})
    throw failure
  }
}

export async function cleanBook(
  work: DraftWork,
  project: ProjectRecord,
  rules: readonly CleanupRuleId[],
): Promise<PrepareOutcome> {
  const { folder: root, format } = project
  const changed: string[] = []
  const created: string[] = []
  const counts: ByRule<number> = {}
  let movedEdits: PrepareOutcome['movedEdits']

  for await (const [page, text] of pagesOf(project)) {
    const asked = rules.filter(rulesFor(text, project))
    const cleaned = await work.cleanedPieces(text, format, asked, isChapter(page))
    for (const [id, count] of ruleEntries(cleaned.counts)) counts[id] = (counts[id] ?? 0) + count
    const [first = { text }, ...extras] = cleaned.pieces
    const made = await replaceByPieces(project, page, text, first.text, extras)
    if (first.text === text) continue
    changed.push(page.file)
    if (made.length === 0) continue
    created.push(...made.map(({ file }) => file))
    // A review that cannot be rewritten must not stop the clean-up half-way.
    const pieces = [{ file: page.file, text: first.text }, ...made]
    const moved = await followSplit(root, page.file, () => pieces).catch(() => ({}))
    if (Object.keys(moved).length > 0) movedEdits = { ...movedEdits, ...moved }
  }
  if (created.length > 0) counts.split = created.length
  return { project: await loadProject(root), changed, created, counts, movedEdits }
}
