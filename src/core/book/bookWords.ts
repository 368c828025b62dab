import { stat } from 'node:fs/promises'
import { join } from 'node:path'
import { type PageEntry, readsAsChapter } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { replaceComments } from '../../shared/book/text/delimited'
import { mapFew } from '../../shared/queue'
import { PAGES_AT_ONCE, readPageText } from './pages/pageStore'
import { untilChanged } from './pages/untilChanged'

const withoutComments = (text: string) => replaceComments(text, ' ')

/** Outside comments. A word has a letter or a digit. */
export function wordsInText(text: string): number {
  const pieces = withoutComments(text).split(/\s+/)
  return pieces.filter((piece) => /[\p{L}\p{N}]/u.test(piece)).length
}

/** Unescaped, and a bare name or one with attributes. Prose has angle brackets too, and the words in them count. */
const TAG = /(?<!\\)<\/?[a-z][a-z\d]*(?:\s[^<>\n=]*=[^<>\n]*| ?\/)?>/gi

const wordsIn = (page: string) => wordsInText(withoutComments(page).replace(TAG, ' '))

const wordsOfPage = untilChanged(async (root, file) => wordsIn(await readPageText(root, file)))

type Pages = Pick<ProjectRecord, 'folder' | 'chapters'>

interface Measure {
  words: number
  /** The latest modification time of the pages; 0 without any. */
  changed: number
  /** False when a page could not be read. */
  complete: boolean
}

export async function measurePages({ folder, chapters }: Pages): Promise<Measure> {
  let [words, changed] = [0, 0]

  async function measure({ file, kind }: PageEntry): Promise<void> {
    const stats = await stat(join(folder, file))
    changed = Math.max(changed, stats.mtimeMs)
    if (!readsAsChapter(kind)) return
    const ofPage = await wordsOfPage(folder, file, stats)
    words += ofPage
  }

  const isMeasured = (page: PageEntry) =>
    measure(page).then(
      () => true,
      () => false,
    )
  const results = await mapFew(chapters, PAGES_AT_ONCE, isMeasured)
  return { words, changed, complete: !results.includes(false) }
}

/** The words of the chapters and the prologue. A page that cannot be read has none. */
export async function bookWords(book: Pages): Promise<number> {
  return (await measurePages(book)).words
}
