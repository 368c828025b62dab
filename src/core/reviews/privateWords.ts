// An AI app may have read the author's private pages. What it writes in a review may tell of them, wherever it stands.

import type { PageEntry } from '../../shared/book/pages/pages'
import { allPages, type ProjectRecord } from '../../shared/book/project'
import { mapFew } from '../../shared/queue'
import { looseText } from '../../shared/reviews/locate'
import { isTelling, phrasesIn, wordsIn } from '../../shared/reviews/moves'
import type { Review } from '../../shared/reviews/review'
import { PAGES_AT_ONCE, readPageText } from '../book/pages/pageStore'
import { listEditorReviews } from './conversations'

/** In the middle of a sentence, where other words have no capital. */
const NAME = /(?<=[\p{L}\p{M},;] )\p{Lu}[\p{L}\p{M}]{2,}/gu

const namesIn = (text: string): string[] => wordsIn((text.match(NAME) ?? []).join(' '))

/** Three words in a row, or one that is a name. */
function tellingWords(text: string, names: ReadonlySet<string>): Set<string> {
  const words = wordsIn(text).map((word) => word.replace(/'s$/, ''))
  const phrases = [...phrasesIn(words)].filter((phrase) => phrase.split(' ').some(isTelling))
  return new Set([...phrases, ...words.filter((word) => names.has(word))])
}

function saidIn({ letter, edits, notPlaceable, pages = [], renamed = [] }: Review): string {
  return [
    letter,
    ...edits.flatMap(({ page, find, replace, reason }) => [page, find, replace, reason]),
    ...pages.flatMap(({ name, text }) => [name, text]),
    ...renamed.map(({ to }) => to),
    ...notPlaceable,
  ].join('\n')
}

/** Whether the review has words of a private page that stand on no page which an editor gets. */
export async function tellsPrivateWords(project: ProjectRecord, review: Review): Promise<boolean> {
  const { folder, journal } = project
  if (journal.length === 0) return false
  const textsOf = (pages: PageEntry[]) =>
    mapFew(
      pages,
      PAGES_AT_ONCE,
      async ({ name, file }) => `${name}\n${await readPageText(folder, file).catch(() => '')}`,
    )
  const sent = await textsOf(allPages(project).filter((page) => !journal.includes(page)))
  // Quoted under a name that no page has, and not exactly, the words may be a private page's.
  const unplaced = review.edits.flatMap(({ file, find }) => (file ? [] : looseText(find)))
  const sentWords = unplaced.length > 0 ? sent.map(looseText) : []
  if (unplaced.some((find) => !sentWords.some((text) => text.includes(find)))) return true

  // Most letters of an AI app have some phrases in common.
  const letters = (await listEditorReviews(folder)).map(({ fromEditor }) => fromEditor.letterFile)
  const own = (await textsOf(journal.filter(({ file }) => !letters.includes(file)))).join('\n')
  const said = saidIn(review)
  const names = new Set([...namesIn(own), ...namesIn(said)])
  const inReview = tellingWords(said, names)
  const shared = [...tellingWords(own, names)].filter((words) => inReview.has(words))
  const inSent = shared.length > 0 ? sent.map((text) => tellingWords(text, names)) : []
  return shared.some((words) => !inSent.some((page) => page.has(words)))
}
