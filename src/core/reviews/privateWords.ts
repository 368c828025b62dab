// An AI app may have read the author's private pages. What it writes in a review may tell of them, wherever it stands.

import { samePageName } from '../../shared/book/names'
import type { PageEntry } from '../../shared/book/pages/pages'
import { allPages, type ProjectRecord } from '../../shared/book/project'
import { mapFew } from '../../shared/queue'
import type { Review, SuggestedEdit } from '../../shared/reviews/review'
import { bareText, isTelling, phraseSearch, phrasesIn, wordsIn } from '../../shared/reviews/text/phrases'
import { PAGES_AT_ONCE, readPageText } from '../book/pages/pageStore'
import { listEditorReviews } from './conversations'
import { privateNames } from './privateNames'
import { withFiles } from './reviewedFiles'

/** Fewer words in a row than these are in many texts, unless they are a whole sentence. */
const PHRASE = 4
const LEAST_TELLING = 2
const SHORTEST_SENTENCE = 8
/** In words. Any part of a longer one has telling words. */
const LONGEST_SENTENCE = 12
/** Letters without small and capital ones. Some of their languages write a sentence as one word. */
const NO_CAPITALS = /\p{Lo}/u

/** What the application calls them. A remark that does so may tell of them in words of its own. */
const CALLED = ['private page', 'private pages']

const BETWEEN_SENTENCES = /(?<=[.!?…。！？])|\n+/
/** A date, behind which a diary's first sentence stands. */
const DATE = /^.{0,20}\d.{0,20}?(?:[:–—-]|\*\*) /

function phrasesOfSentences(text: string): string[] {
  const sentences = text.split(BETWEEN_SENTENCES)
  return [...sentences, ...sentences.flatMap((sentence) => sentence.split(DATE).slice(1))].flatMap((sentence) => {
    const words = wordsIn(sentence)
    const whole = words.join(' ')
    // Headings and items of lists, such as "Loose ends", are in many texts.
    const isSentence = NO_CAPITALS.test(whole) || (words.length > 1 && /[.!?…]$/.test(sentence))
    const isTold = isSentence && words.length <= LONGEST_SENTENCE && whole.length >= SHORTEST_SENTENCE
    const phrases = [...phrasesIn(words, PHRASE)].filter(
      (phrase) => phrase.split(' ').filter(isTelling).length >= LEAST_TELLING,
    )
    return isTold ? [whole, ...phrases] : phrases
  })
}

/** An AI app tells the author what she wrote, "I was never there", as "you were never there". */
const TOLD_BACK: Record<string, string> = { i: 'you', me: 'you', my: 'your', mine: 'yours', am: 'are', was: 'were' }

/** The end of "Tom’s" must not hide his name, nor an accent that is a character of its own. "Don’t" is one word. */
const comparable = (text: string) =>
  text
    .normalize()
    .replace(/['’]\p{Ll}(?!\p{L})/gu, '')
    .replace(/['’]/g, ' ')
    .replace(/\b(?:i|me|my|mine|am|was)\b/gi, (word) => TOLD_BACK[word.toLowerCase()] ?? word)

/** Those that an editor may get. */
const sentPages = (project: ProjectRecord) => allPages(project).filter((page) => !project.journal.includes(page))

/** The words of the review that stand on private pages, and on no page that is sent. */
async function privateWordsIn(project: ProjectRecord, review: Review): Promise<string[]> {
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
  const sent = await textOf(sentPages(project))

  const { letter, edits, pages, renamed, structure, notPlaceable } = review
  const fields = JSON.stringify({ letter, edits, pages, renamed, structure, notPlaceable })
  const said = comparable(fields.replace(/"\w+":"?|\\[nrt]/g, '\n'))
  const words = wordsIn(said)
  const lengths = Array.from({ length: LONGEST_SENTENCE }, (_, index) => index + 1)
  const phrases = new Set(lengths.flatMap((length) => [...phrasesIn(words, length)]))
  // German nouns all have a capital.
  const names = /^de\b/.test(meta.language) ? [] : privateNames(own, said, sent)
  // The AI app may sign its letter, and greet the author.
  const isOpen = phraseSearch([meta.title, meta.author, review.editor].join(' '))
  const shared = phrasesOfSentences(own).filter((phrase) => phrases.has(phrase))

  // Quoted under a name that no page has, and not exactly, the words may be a private page's.
  const placed = await withFiles(project, review)
  const unplaced = placed.flatMap(({ file, find }) => (file ? [] : bareText(comparable(find)) || []))
  const called = CALLED.filter(phraseSearch(edits.map(({ reason }) => reason).join('\n')))
  const found = [...unplaced, ...shared, ...called]
  const isSent = phraseSearch(found.length > 0 ? sent : '')
  return [...found.filter((phrase) => !isSent(phrase)), ...names.filter((name) => !isOpen(name))]
}

/**
 * Whether a review tells of private pages, and the review without the remarks that do: a remark becomes a note in its page's file,
 * which an editor gets. As a highlight it stays in the review.
 */
export async function withoutPrivateRemarks<R extends Review>(project: ProjectRecord, review: R) {
  const { withPrivate = false, edits } = review
  // An app that asked for the private pages may tell of them in any words.
  const words = withPrivate ? [] : await privateWordsIn(project, review)
  const sent = sentPages(project)
  const isPrivate = ({ page, reason }: SuggestedEdit) =>
    withPrivate ? sent.some(({ name }) => samePageName(name, page)) : words.some(phraseSearch(comparable(reason)))
  return {
    isPrivate: withPrivate || words.length > 0,
    review: {
      ...review,
      edits: edits.map((edit) =>
        edit.comment && isPrivate(edit) ? { ...edit, comment: undefined, mark: true } : edit,
      ),
    },
  }
}
