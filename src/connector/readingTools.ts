// The tools that only read: the shelf, a book's outline, a page, a search.

import { join } from 'node:path'
import { type TranslatedFrom, titleOf } from '../shared/book/project'
import { refuse } from '../shared/errors'
import { findFolded, foldCase } from '../shared/foldCase'
import type { HouseCopy } from '../shared/house/houseCopy'
import { clamp, plainText } from '../shared/values'
import { languageOf } from './books'
import { findPage, listedName, pagesOf, readInside, readOrRefuse, sectionsOf } from './pages'
import { asJson, BOOK_ARG, type BookCall, objectOf, onBook, READ, type Tool } from './tool'

const MAX_HITS = 50
/**
 * Counted after folding. A longer query is cut, not refused, so only its beginning is looked for.
 */
const MAX_QUERY = 500
const MAX_SHOWN = 400

const PRIVATE_ARG = {
  type: 'boolean',
  description:
    'Also the author’s private pages (their journal in this book). Only when the author has asked for them, and only once they have allowed it in Folvane’s Settings; until then the call is refused.',
}

function houseSays({ held }: HouseCopy): string {
  // A part that is not checked out is falsy and drops out. With both held, the two phrases are
  // joined by “and”; with neither, the second sentence below is used.
  const parts = [held.text && 'its pages (the Text)', held.details && 'its Book Details'].filter(Boolean)
  return parts.length > 0
    ? `A publishing house’s book: your changes go straight into ${parts.join(' and ')}, which the person has checked out. Nothing else of it can be changed.`
    : 'A publishing house’s book: it can be read. Nothing of it can be changed until the person checks out its Text or Book Details in Folvane.'
}

export const LIST_BOOKS: Tool = {
  listed: {
    name: 'list_books',
    title: 'List books',
    description: 'The books on the author’s Folvane Bookshelf: their titles, authors and folders.',
    inputSchema: objectOf({}),
    annotations: READ,
  },
  async run({ books }) {
    // For a book that is no house copy, `house` stays undefined, and JSON leaves such a key out.
    const listed = (await books.list()).map((book) => ({
      title: titleOf(book),
      author: book.meta.author,
      folder: book.folder,
      house: book.house && houseSays(book.house),
    }))
    return listed.length > 0
      ? asJson(listed)
      : 'No books are on the Folvane Bookshelf. The author opens Folvane, signs in, and opens or makes a book there first.'
  },
}

function translationFacts(language: string, original: TranslatedFrom) {
  const from = languageOf(original)
  const note = `This book is a translation into ${language} of “${original.title}” (${from}). Its pages hold the original’s words until they are translated. To translate, follow the translate_book prompt’s rules: one paragraph for one paragraph, never a new line in the new words.`
  return { language, from, original: original.title, note }
}

/**
 * Reads each listed page from disk to count its words. A page that cannot be read counts as 0 and
 * does not fail the outline.
 */
function outline({ book, books, withPrivate }: BookCall): string {
  const { meta, format, translation } = book
  // Empty details become undefined so that they vanish from the JSON. The translation's facts need
  // both a translation and the right to translate.
  return asJson({
    title: titleOf(book),
    subtitle: meta.subtitle || undefined,
    author: meta.author || undefined,
    language: languageOf(meta),
    format,
    translation: translation && books.prefs.translate ? translationFacts(languageOf(meta), translation) : undefined,
    sections: sectionsOf(book, withPrivate).map(({ section, pages }) => ({
      section,
      pages: pages.map((page) => ({
        page: listedName(book, page),
        kind: page.kind,
        // With the combining marks, or each vowel point of a Hebrew word would start a new word.
        words: readInside(book, page)?.match(/[\p{L}\p{N}’'-][\p{L}\p{M}\p{N}’'-]*/gu)?.length ?? 0,
        leftOut: page.leftOut,
      })),
    })),
  })
}

export const BOOK_OUTLINE: Tool = {
  listed: {
    name: 'book_outline',
    title: 'Book outline',
    description:
      'A book’s details and its pages in order (the book, then its production notes), with each page’s kind and word count. Use these page names with read_page and suggest_edits.',
    inputSchema: objectOf({ book: BOOK_ARG, include_private: PRIVATE_ARG }, ['book']),
    annotations: READ,
  },
  run: onBook(outline),
}

export const READ_PAGE: Tool = {
  listed: {
    name: 'read_page',
    title: 'Read a page',
    description: 'The text of one page as it is saved: Markdown, or plain text in a classic book.',
    inputSchema: objectOf(
      {
        book: BOOK_ARG,
        page: { type: 'string', description: 'The page’s name, as book_outline gives it' },
        include_private: PRIVATE_ARG,
      },
      ['book', 'page'],
    ),
    annotations: READ,
  },
  run: onBook(({ book, args, withPrivate, privateRead, pagesRead }) => {
    const page = findPage(book, args.page, withPrivate)
    // Noted before the text is read, so a journal page counts as asked for even if reading it is
    // then refused.
    if (book.journal.includes(page)) privateRead.add(book.folder)
    const text = readOrRefuse(book, page)
    // Keeps the very text that was handed out, under the file's full path. Reading the page again
    // replaces it.
    pagesRead.set(join(book.folder, page.file), text)
    return text
  }),
}

/** The paragraph's start when that shows the hit, else the part around it. */
function shownOf(paragraph: string, at: number, length: number): string {
  // Half of the spare room goes before the hit. For 5 characters at 1404 that is 197, so the
  // window starts at 1207.
  const centred = at - Math.max(0, (MAX_SHOWN - length) >> 1)
  // A hit that ends within the first 400 characters shows the paragraph from its start. Near the
  // end the window is pushed back to stay full: in 1000 characters, a hit at 990 shows 600 to
  // 1000.
  const start = at + length <= MAX_SHOWN ? 0 : clamp(centred, 0, Math.max(0, paragraph.length - MAX_SHOWN))
  return paragraph.slice(start, start + MAX_SHOWN)
}

function search({ book, args }: BookCall): string {
  // An empty query has to stop here, because an empty string is included in each text and would
  // match everywhere.
  const query = foldCase(plainText(args.query).trim()).slice(0, MAX_QUERY) || refuse('Say what to search for.')
  // A classic book has one paragraph to a line. In Markdown a paragraph ends at a blank line, even
  // one that holds spaces, so a single line break stays inside it.
  const paragraphBreak = book.format === 'classic' ? '\n' : /\n\s*\n/
  const hits: { page: string; text: string }[] = []
  // The false keeps private pages out whatever the call asked for.
  for (const page of pagesOf(book, false)) {
    const text = readInside(book, page)
    // Passes over unreadable, empty and unmatched pages before any splitting. Words that run
    // across a paragraph break pass this test but give no hit below.
    if (!text || !foldCase(text).includes(query)) continue
    for (const paragraph of text.split(paragraphBreak).map((part) => part.trim())) {
      // Only the first place in a paragraph is used, so a paragraph is listed once however often
      // it has the words.
      const [hit] = findFolded(paragraph, query)
      if (hit) hits.push({ page: listedName(book, page), text: shownOf(paragraph, hit.from, hit.to - hit.from) })
      // Checked after each paragraph, so the answer never exceeds the limit. It does not say
      // whether more places would follow.
      if (hits.length === MAX_HITS) return asJson(hits)
    }
  }
  // Quotes the folded and trimmed query: a search for “ Tern” is answered with “tern”.
  return hits.length > 0 ? asJson(hits) : `“${query}” does not appear in the book’s pages.`
}

export const SEARCH_BOOK: Tool = {
  listed: {
    name: 'search_book',
    title: 'Search a book',
    description:
      'Where words appear in a book’s pages and production notes (never its private pages): each place’s page, and the paragraph around it.',
    inputSchema: objectOf({ book: BOOK_ARG, query: { type: 'string' } }, ['book', 'query']),
    annotations: READ,
  },
  run: onBook(search),
}
