/*
 * Turns stored Book Details of unknown shape into a list of gaps, some required and some only
 * advice. The values are trimmed and blank entries dropped before anything is counted. The same
 * list then decides whether the details may be marked done, and supplies the sentence that refuses
 * it.
 */
import { KEYWORD_LIMITS, keywordProblem } from '../book/details/keywords'
import { asList, asRecord, asText } from '../values'

/**
 * The messages below spell out 4,000, 3, 7 and 200 themselves, so a changed limit needs its
 * message changed too.
 */
const DETAIL_LIMITS = { ...KEYWORD_LIMITS, description: 4000, subtitle: 200 }

/** Something that a store would miss or turn down in the Book Details. */
export interface DetailsGap {
  field: 'title' | 'author' | 'description' | 'categories' | 'keywords' | 'subtitle'
  said: string
  /** It keeps the details from being marked done. */
  required: boolean
}

/**
 * Being required, it makes `detailsReady` false for a list that holds it.
 */
export const NO_DETAILS_SAVED: DetailsGap = {
  field: 'title',
  said: 'No Book Details saved to the House Library yet: check them in first.',
  required: true,
}

const text = (value: unknown) => asText(value).trim()
const list = (value: unknown) => asList(value).map(text).filter(Boolean)

export function detailsGaps(stored: unknown): DetailsGap[] {
  const meta = asRecord(stored)
  const names = { title: text(meta.title), subtitle: text(meta.subtitle), author: text(meta.author) }
  const keywords = list(meta.keywords)
  const categories = list(meta.categories)
  const gaps: DetailsGap[] = []
  const need = (field: DetailsGap['field'], said: string) => gaps.push({ field, said, required: true })
  const advise = (field: DetailsGap['field'], said: string) => gaps.push({ field, said, required: false })

  if (!names.title) need('title', 'No title.')
  if (!names.author) need('author', 'No author.')

  const kindle = text(meta.kindleDescription)
  // One description is measured: the Kindle one if it has text, else the back cover’s. Exactly
  // 4,000 characters pass; 4,001 give a required gap.
  const { length } = kindle || text(meta.description)
  if (length === 0) need('description', 'No description.')
  if (length > DETAIL_LIMITS.description) {
    const which = kindle ? 'Kindle' : 'back cover'
    need('description', `The ${which} description is ${length.toLocaleString('en-US')} characters; KDP takes 4,000.`)
  }

  if (categories.length === 0) need('categories', 'No category.')
  if (categories.length > DETAIL_LIMITS.categories)
    advise('categories', `${categories.length} categories; KDP takes 3.`)

  if (keywords.length === 0) advise('keywords', 'No keywords (KDP allows it, but the book is harder to find).')
  if (keywords.length > DETAIL_LIMITS.keywords) advise('keywords', `${keywords.length} keywords; KDP has 7 boxes.`)
  for (const keyword of keywords) {
    // The keyword is judged against the trimmed title, subtitle and author, and each one with a
    // problem adds its own gap.
    const problem = keywordProblem(keyword, names)
    if (problem) advise('keywords', `Keyword “${keyword}”: ${problem}`)
  }

  // No separator is counted between the two.
  const together = names.title.length + names.subtitle.length
  if (together > DETAIL_LIMITS.subtitle)
    advise('subtitle', `The title and subtitle together are ${together} characters; KDP takes about 200.`)
  return gaps
}

export function detailsReady(gaps: readonly DetailsGap[]): boolean {
  // Advice never blocks, and an empty list is ready.
  return !gaps.some(({ required }) => required)
}

export function detailsNotDoneSaid(gaps: readonly DetailsGap[]): string {
  // Each gap loses its final full stop so that several can be joined: “No title.” and “No
  // category.” become “No title; No category”.
  const missing = gaps.flatMap(({ said, required }) => (required ? said.replace(/\.$/, '') : []))
  return `Book Details can be marked done once these are filled in: ${missing.join('; ')}. A project manager can still mark it done, in Folvane Typhane.`
}
