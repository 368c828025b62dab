// Prepare Manuscript: the clean-up rules over every page of a book.

import { nameForDisk } from '../../shared/book/names'
import type { PageEntry } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { applyCleanup, scanCleanup, splitChapters } from '../../shared/draft/cleanup'
import {
  type ByRule,
  type CleanupRuleId,
  type PrepareOutcome,
  type PrepareScan,
  ruleEntries,
} from '../../shared/draft/cleanupRules'
import { errorText, refuse } from '../../shared/errors'
import { inPageTurn } from '../book/bookTurn'
import { loadProject } from '../book/loadProject'
import { createPage } from '../book/pages/pageOperations'
import { ChangedElsewhere, notChanged, readPageText, rewritePage } from '../book/pages/pageStore'
import { inSlices } from './inSlices'

const MAX_SAMPLES = 6

function isChapter({ kind }: PageEntry): boolean {
  return kind === 'chapter' || kind === 'part'
}

/** Reads each page when its turn comes, and passes over one that cannot be read. */
async function* pagesOf({ folder, chapters }: ProjectRecord): AsyncGenerator<[PageEntry, string]> {
  for (const page of chapters) {
    const text = await readPageText(folder, page.file).catch(() => undefined)
    if (text !== undefined) yield [page, text]
  }
}

export async function scanBook(project: ProjectRecord): Promise<PrepareScan> {
  const scan: PrepareScan = { pages: 0, rules: {} }
  for await (const [page, text] of pagesOf(project)) {
    scan.pages++
    for (const [id, found] of ruleEntries(await inSlices(scanCleanup(text, project.format, isChapter(page))))) {
      const { count = 0, pages = 0, samples = [] } = scan.rules[id] ?? {}
      const more = found.samples.map((text) => ({ page: page.name, text }))
      scan.rules[id] = {
        count: count + found.count,
        pages: pages + 1,
        samples: [...samples, ...more].slice(0, MAX_SAMPLES),
      }
    }
  }
  return scan
}

export async function cleanBook(project: ProjectRecord, rules: readonly CleanupRuleId[]): Promise<PrepareOutcome> {
  const { folder: root, format } = project
  const changed: string[] = []
  const created: string[] = []
  const counts: ByRule<number> = {}

  async function piecesOf(page: PageEntry, text: string): Promise<{ title: string; text: string }[]> {
    async function clean(text: string, ids: readonly CleanupRuleId[]): Promise<string> {
      const cleaned = await inSlices(applyCleanup(text, format, ids, isChapter(page)))
      for (const [id, count] of ruleEntries(cleaned.counts)) counts[id] = (counts[id] ?? 0) + count
      return cleaned.text
    }
    if (!rules.includes('split') || !isChapter(page)) return [{ title: '', text: await clean(text, rules) }]
    // A chapter's start is known by the blank lines round it, so they go only after the cut.
    const early = rules.filter((id) => id !== 'blankLines')
    const pieces = splitChapters(await clean(text, early), format)
    if (rules.includes('blankLines')) for (const piece of pieces) piece.text = await clean(piece.text, ['blankLines'])
    return pieces
  }

  for await (const [page, text] of pagesOf(project)) {
    const [first = { text }, ...extras] = await piecesOf(page, text)
    const lead = notChanged(page.name)
    // The new pages first: whatever fails, every word is still in the book.
    let after = page.file
    for (const extra of extras) {
      const name = nameForDisk(extra.title.replace(/^[_.\s]+/, '')) || 'Untitled'
      const made = await createPage(project, { section: 'book', kind: 'chapter', name, text: extra.text, after }).catch(
        (failure) => refuse(lead + errorText(failure)),
      )
      after = made.file
      created.push(made.file)
    }
    if (first.text === text) continue
    const cut = (now: string) => {
      if (now !== text) throw new ChangedElsewhere()
      return first.text
    }
    await inPageTurn(root, page.file, (file) => rewritePage(root, file, cut, lead))
    changed.push(page.file)
  }
  if (created.length > 0) counts.split = created.length
  return { project: await loadProject(root), changed, created, counts }
}
