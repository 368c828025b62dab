// An AI app may have read the author's private pages. What it writes in a review may tell of them, wherever it stands.

import { isNumberWord } from '../../shared/book/numbering/numerals'
import type { PageEntry } from '../../shared/book/pages/pages'
import { allPages, type ProjectRecord } from '../../shared/book/project'
import { kindOfWord } from '../../shared/draft/titles'
import { mapFew } from '../../shared/queue'
import { isTelling, phraseSearch, phrasesIn, wordsIn } from '../../shared/reviews/moves'
import type { Review } from '../../shared/reviews/review'
import { groupBy } from '../../shared/values'
import { PAGES_AT_ONCE, readPageText } from '../book/pages/pageStore'
import { listEditorReviews } from './conversations'
import { pageFinder, withFiles } from './reviewedFiles'

/** Fewer words in a row than these are in many texts, unless they are a whole sentence. */
const PHRASE = 4
const SHORTEST_SENTENCE = 8
/** Letters without small and capital ones. Some of their languages write a sentence as one word. */
const NO_CAPITALS = /\p{Lo}/u

function phrasesOfSentences(text: string): string[] {
  return text.split(/[.!?…。！？\n]+/).flatMap((sentence) => {
    const words = wordsIn(sentence)
    if (words.length >= PHRASE)
      return [...phrasesIn(words, PHRASE)].filter((phrase) => phrase.split(' ').some(isTelling))
    const whole = words.join(' ')
    const isSentence = words.length > 1 || NO_CAPITALS.test(whole)
    return isSentence && whole.length >= SHORTEST_SENTENCE ? whole : []
  })
}

const CAPITALIZED = /\p{Lu}[\p{L}\p{M}]+/gu
const WITHIN_SENTENCE = /(?<=[\p{L}\p{M},;] )\p{Lu}[\p{L}\p{M}]+/gu
const SMALL = /(?<![\p{L}\p{M}])\p{Ll}[\p{L}\p{M}]+/gu
/** All their words may have a capital. */
const HEADINGS = /^#.*/gm

/** How the words of a text are written, in small letters. */
function spellings(text: string) {
  const wordsLike = (pattern: RegExp, among = text) => groupBy(among.match(pattern) ?? [], (word) => word.toLowerCase())
  return {
    small: wordsLike(SMALL),
    capitalized: wordsLike(CAPITALIZED),
    names: wordsLike(WITHIN_SENTENCE, text.replace(HEADINGS, '')),
  }
}

/** The names that the private pages and the review have, and the pages that are sent have not. "Rose" is not "rose". */
function privateNames(ownText: string, saidText: string, sentText: string): string[] {
  const [own, said, sent] = [spellings(ownText), spellings(saidText), spellings(sentText)]
  const isOwn = (word: string) =>
    own.names.has(word) || (said.names.has(word) && own.capitalized.has(word) && !own.small.has(word))
  // Any word may begin a sentence. One that does so again, and is never small, is a name.
  const isSent = (word: string) =>
    sent.names.has(word) ||
    ((sent.capitalized.get(word)?.length ?? 0) > 1 && ![own, said, sent].some(({ small }) => small.has(word)))
  const isNumbering = (word: string) => kindOfWord(word) !== undefined || isNumberWord(word)
  return [...said.capitalized.keys()].filter((word) => isOwn(word) && !isSent(word) && !isNumbering(word))
}

/** The end of "Tom’s" must not hide his name, nor an accent that is a character of its own. */
const comparable = (text: string) => text.normalize().replace(/['’]/g, ' ')

/** The words of the review that stand on private pages, and on no page that an editor may get. */
export async function privateWordsIn(project: ProjectRecord, review: Review): Promise<string[]> {
  const { folder, journal, meta } = project
  if (journal.length === 0) return []
  // Most letters of an AI app have some phrases in common.
  const letters = (await listEditorReviews(folder)).map(({ fromEditor }) => fromEditor.letterFile)
  async function textOf(pages: PageEntry[]): Promise<string> {
    const read = async ({ name, file }: PageEntry) => `# ${name}\n${await readPageText(folder, file).catch(() => '')}`
    const ownWords = pages.filter(({ file }) => !letters.includes(file))
    return comparable((await mapFew(ownWords, PAGES_AT_ONCE, read)).join('\n'))
  }
  const own = await textOf(journal)
  const sent = await textOf(allPages(project).filter((page) => !journal.includes(page)))

  const { letter, edits, pages, renamed, structure, notPlaceable } = review
  const fields = JSON.stringify({ letter, edits, pages, renamed, structure, notPlaceable })
  const said = comparable(fields.replace(/"\w+":"?|\\[nrt]/g, '\n'))
  const words = wordsIn(said)
  const phrases = new Set([1, 2, 3, PHRASE].flatMap((length) => [...phrasesIn(words, length)]))
  // German nouns all have a capital.
  const names = /^de\b/.test(meta.language) ? [] : privateNames(own, said, sent)
  // The AI app may sign its letter, and greet the author.
  const isOpen = phraseSearch([meta.title, meta.author, review.editor].join(' '))
  const shared = phrasesOfSentences(own).filter((phrase) => phrases.has(phrase))

  // Quoted under a name that no page has, and not exactly, the words may be a private page's.
  const placed = await withFiles(folder, edits, await pageFinder(project, review))
  const unplaced = placed.flatMap(({ file, find }) => (file ? [] : wordsIn(comparable(find)).join(' ') || []))
  const found = [...unplaced, ...shared]
  const isSent = phraseSearch(found.length > 0 ? sent : '')
  return [...found.filter((phrase) => !isSent(phrase)), ...names.filter((name) => !isOpen(name))]
}

/** A remark becomes a note in its page's file, which an editor gets. As a highlight it stays in the review. */
export function withPrivateRemarks<R extends Review>(review: R, privateWords: readonly string[]): R {
  const isPrivate = (text: string) => privateWords.some(phraseSearch(comparable(text)))
  return {
    ...review,
    edits: review.edits.map((edit) =>
      edit.comment && isPrivate(edit.reason) ? { ...edit, comment: undefined, mark: true } : edit,
    ),
  }
}
