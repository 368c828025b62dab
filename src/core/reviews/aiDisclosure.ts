// How much of a book an AI wrote, by its ledger.

import type { ProjectRecord } from '../../shared/book/project'
import type { AiDisclosure } from '../../shared/exchange/aiDisclosure'
import { editsOf } from '../../shared/reviews/conversation'
import { compact, isNumber, sum } from '../../shared/values'
import { bookWords } from '../book/bookWords'
import { readLedger } from './aiLedger'
import { listEditorReviews } from './conversations'

/**
 * The ids of the ledger's edits that put no AI's words into the book itself: those of private pages and notes, and a
 * person's, which earlier versions put into the ledger too.
 */
async function notOfTheBook(project: ProjectRecord): Promise<Set<string | undefined>> {
  const { folder, sentVersion = 0, journal, notes } = project
  const besideTheBook = new Set<string | undefined>([...journal, ...notes].map(({ file }) => file))
  const edits = (await listEditorReviews(folder)).flatMap((review) => {
    const { sent, version } = review.fromEditor
    const isPersons = sent ?? version <= sentVersion
    return editsOf(review).filter(({ file }) => isPersons || besideTheBook.has(file))
  })
  return new Set(edits.map(({ id }) => id))
}

export async function disclosureOf(project: ProjectRecord): Promise<AiDisclosure> {
  const { folder, meta, chapters, translation } = project
  const [ledger, others, total] = await Promise.all([readLedger(folder), notOfTheBook(project), bookWords(project)])
  const entries = ledger.filter(({ kind, editId }) => kind !== 'edit' || !others.has(editId))
  const byPage = new Map<string, number>()
  for (const { page, words } of entries) byPage.set(page, (byPage.get(page) ?? 0) + words)
  const times = entries.map(({ at }) => at).filter(isNumber)
  return compact({
    generated: sum(entries.map(({ words }) => words)),
    total,
    byPage: [...byPage].map(([page, words]) => ({ page, words })).sort((a, b) => b.words - a.words),
    entries: entries.length,
    since: times.length > 0 ? times.reduce((first, at) => Math.min(first, at)) : null,
    translation: translation && {
      into: meta.language || 'en',
      from: translation.language,
      checked: chapters.filter(({ file }) => translation.checked?.includes(file)).length,
      pages: chapters.length,
    },
  })
}
