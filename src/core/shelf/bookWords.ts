import { readsAsChapter } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { COMMENT_RE } from '../../shared/book/text/looksClassic'
import { readPageText } from '../book/pages/pageStore'

function wordsIn(text: string): number {
  const pieces = text
    .replace(COMMENT_RE, ' ')
    .replace(/<[^>]*>/g, ' ')
    .split(/\s+/)
  return pieces.filter((piece) => /[\p{L}\p{N}]/u.test(piece)).length
}

/** The words of the chapters and the prologue. A page that cannot be read has none. */
export async function bookWords({ folder, chapters }: ProjectRecord): Promise<number> {
  const pages = chapters.filter(({ kind }) => readsAsChapter(kind))
  const counts = await Promise.all(pages.map(({ file }) => readPageText(folder, file).then(wordsIn, () => 0)))
  return counts.reduce((sum, count) => sum + count, 0)
}
