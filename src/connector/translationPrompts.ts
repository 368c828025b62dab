// The instructions by which an AI app translates a book: as prompts, and as the rules in every translation_status.

import { detailsToTranslate } from '../core/translation/untranslated'
import { LANGUAGES } from '../shared/book/languages'
import { type ProjectRecord, titleOf } from '../shared/book/project'
import { refuse } from '../shared/errors'
import { cannotTranslate } from '../shared/translation/original'
import { plainText } from '../shared/values'
import { type Books, languageOf, refOf } from './books'
import type { Params } from './jsonRpc'
import { pageNamed } from './pages'
import { noteOf, type Prompt } from './tool'

const MAX_PAGES = 200
/**
 * Matched anywhere in a note's name and in upper or lower case, so “Names”, “My Glossary” and
 * “Glosario” all count. The pattern has no g flag, so `test` keeps no position from one call to
 * the next.
 */
const GLOSSARY = /glossar|names|terms|glosario|מילון/i

/** What is left to do, and how the author wants it. */
interface Work {
  /** None means all. */
  pages?: string[]
  /**
   * Goes into the translation rules, not the steps. translation_status passes none, so the
   * author's note reaches the AI app through a prompt alone.
   */
  note?: string
  /** The keys of Book Details. */
  details?: string[]
  /**
   * A count, not the words themselves: 0 and undefined both leave the cover out of the steps.
   */
  coverWords?: number
  /**
   * Set by translation_status alone. translatePromptFor leaves it out, so the renaming step comes
   * to the AI app with the rules in the status.
   */
  pageNames?: number
}

/**
 * Builds the list with a falsy entry for each step that does not apply, and numbers it only after
 * those are dropped. The order is the order of work: status and glossary, details and cover,
 * pages, page names. The page step begins “Then, for” when a details step stands before it and
 * “For” when none does, so the two must be changed together.
 */
function steps(book: ProjectRecord, { details = [], coverWords, pageNames }: Work): string[] {
  const into = languageOf(book.meta)
  // The first match in the order of `book.notes` wins. Without a match this is undefined, and step
  // 1 says nothing of a glossary.
  const glossary = book.notes.find(({ name }) => GLOSSARY.test(name))?.name
  // Either part can be missing: no details gives false and a cover count of 0 gives 0, and the
  // filter drops both. An empty `first` therefore means that there is no details step at all.
  const first = [
    details.length > 0 &&
      `the book’s details, which are still the original’s (${details.join(', ')}: translation_status gives them as details)`,
    coverWords && 'the words typed on the cover (translation_status gives them as coverWords, each with its id)',
  ].filter(Boolean)
  const all = [
    `translation_status: the pages and which are still to translate.${glossary ? ` Then read the production note “${glossary}” (read_page) and keep its names and terms exactly.` : ''}`,
    first.length > 0 &&
      `First, before any page: ${first.join(', and ')}. Translate each into ${into}; do not rewrite it. Give a label on the cover in the form that is right for this author (the feminine, where the language has one). Keywords are the exception: choose up to 7 that a reader of ${into} would search for. Translate the author’s bio, keeping its names and places, and leave the categories and the audience out. Send them all at once with suggest_book_details for the same book, the details as fields and the cover words as cover: [{ id, text }] with the same ids, with a line in the note on any choice the author should check. Folvane puts each into the translation at once where it is still the original’s words; where the author has changed one, yours waits in Book Details for them to use or dismiss. Send them once: translation_status no longer lists those that are put in or waiting.`,
    `${first.length > 0 ? 'Then, for' : 'For'} each page still to translate, in order: read_translation_page gives its lines as [{ n, text }]. Translate each line’s text, then call write_translation_page with every line, each as { n, text }: the same numbers, each once, none added.`,
    'One line in, one line out: never put a new line inside a line, and never join or split lines.',
    'A table row comes as its cells’ words with a | between the cells: translate each cell and keep every |. A table in tags (a line that starts <table>) comes whole: translate only the words between the tags, and keep every tag where it is.',
    'Keep every inline mark exactly, translating only the words around and inside it: *italic* and **bold** marks, {{fields}} (never translate a field), footnote marks such as [1], and any tags. Send as many of each as the line had.',
    'When write_translation_page refuses a page, it says what to fix, and nothing was written: fix those lines and send the whole page again.',
    'Go on to the next page until translation_status shows none left, without asking between pages.',
    pageNames &&
      `Last, the pages’ names (translation_status gives them as pageNames, each { page, name }): call name_translation_pages once, with every page whose name is different in ${into}, each as { page, name }. Translate a name as you did the heading on its page (a chapter’s name is the same as its title there), and give only the words: Folvane keeps each page’s order number. Leave out a name that is right as it is.`,
  ]
  // Numbering after the filter leaves no gaps: with details or cover words to do, the pages are
  // step 3, and without them step 2.
  return all.filter(Boolean).map((step, index) => `${index + 1}. ${step}`)
}

/**
 * `into` and `from` are language names for use in sentences, not codes. The rules for one language
 * compare `into` with an exact name, so another spelling from languageOf would drop such a rule
 * without an error.
 */
function translationRules(into: string, from: string, note?: string): string[] {
  const rules = [
    `Translate from the ${from} words you are given, never from a published translation of the book (it may still be under copyright), and do not look one up.`,
    `Write natural, literary ${into} that keeps the author’s voice, period and tone. Do not explain, shorten, modernise or add.`,
    'Give names, places and terms the same way every time, and never change one once it is chosen.',
    `Leave nothing in ${from} but names and titles. Give a term that was newly made in ${from} in ${into}’s own words (its established term, or a short description), never with the ${from} term after it in brackets, and take such glosses out where the copy has them. An acronym becomes ${into}’s own, spelled out where the book first explains it. Where ${into} has a word of its own beside a borrowed one, use its own.`,
    'These stay as they are: names of people, places, organisations, hotlines and programmes; titles of books, films, laws and court cases; web and e-mail addresses, phone numbers and words that a reader must type or text exactly; names of therapies that are used as names the world over.',
    `Headings, epigraphs, poems (line by line), notes and lists are translated too. A line that is only a name or a date may stay when that is right in ${into}.`,
    into === 'Hebrew' &&
      'No vowel points (niqqud) unless a word would be misread without them. A narrator’s or speaker’s gender follows the original.',
    into === 'Spanish' && 'Use the inverted ¿ and ¡ where they belong.',
    note && `From the author: ${note}`,
  ]
  // An empty note and the rules of other languages are falsy, so they leave no empty dash behind.
  return rules.filter(Boolean).map((rule) => `- ${rule}`)
}

/**
 * Serves translatePromptFor, and also translation_status, which returns this text as its `rules`.
 * It checks no right itself, so a caller must have done that. Blank lines part the paragraphs,
 * while the steps and the rules each stay one block under their heading.
 */
export async function translatePrompt(books: Books, book: ProjectRecord, work: Work): Promise<string> {
  // `refuse` does not return, so `original` is defined from here on. Both callers have already
  // turned away a book that is not a translation, with a sentence that also says how to make one.
  const original = book.translation ?? refuse(`“${titleOf(book)}” is not a translation.`)
  // The target language is the copy's own; the source language comes from the copy's record of its
  // original, so the original need not be opened here.
  const [into, from] = [languageOf(book.meta), languageOf(original)]
  // An empty list counts as no list: its length of 0 is falsy, and every page is asked for.
  const which = work.pages?.length ? `these pages: ${work.pages.join(', ')}` : 'every page still to translate, in order'
  // The folder tells the copy from an original of the same title. When refOf gives none, the title
  // stands in and the words about the original are left out.
  const folder = await refOf(books, book)
  const done = work.details?.length || work.coverWords ? 'the details and the pages are done' : 'none is left'
  return [
    `Translate “${titleOf(book)}” in Folvane into ${into}, from its ${from} original (“${original.title}”): ${which}.`,
    `The book is a translation, made as a copy of the original, and its pages still hold the ${from} words. Fill them in ${into}, page by page, through Folvane’s translation tools. Folvane keeps the book’s structure (headings, quotations, lists, breaks, pictures, notes): you give only the words.`,
    `In every call, name the book as book: “${folder ?? titleOf(book)}”${folder ? ' (its folder: the original has the same title and must not be changed)' : ''}.`,
    ['How:', ...steps(book, work)].join('\n'),
    ['The translation:', ...translationRules(into, from, work.note)].join('\n'),
    `When ${done}, tell the author the book is translated and anything the reviewer should look at (a name, a pun, a period expression), with a list of every term and acronym that you had to make, so that a native reviewer can check it. The translation is then a normal book, which the author edits and sends to a reviewer, with Compare beside the original.`,
  ].join('\n\n')
}

/**
 * The right is checked before the book is looked up, so an account without it gets the same answer
 * whatever book it names.
 */
async function translatePromptFor(books: Books, args: Params): Promise<string> {
  if (!books.prefs.translateAi)
    refuse(
      'Filling a translation with an AI app is for accounts Pellow Press has assigned it to (AI translator). This account does not have it.',
    )
  const book = await books.open(args.book)
  if (!book.translation)
    refuse(
      `“${titleOf(book)}” is not a translation. In Folvane, open the book and use File > Make a Translation first, then ask for the translation by that book’s title.`,
    )
  // “01 The Storm, , 02 Paris” gives two names: the empty piece becomes an empty list, which
  // flatMap drops. The first 200 names are kept.
  const pages = plainText(args.pages)
    .split(',')
    .flatMap((name) => name.trim() || [])
    .slice(0, MAX_PAGES)
  // Names are looked up among the chapters alone, so a production note counts as unknown. One
  // unknown name refuses the whole request, and the answer quotes at most five.
  const unknown = pages.filter((name) => !pageNamed(book, book.chapters, name))
  if (unknown.length > 0) refuse(`Not pages of this book: ${unknown.slice(0, 5).join(', ')}. book_outline names them.`)
  const note = noteOf(args)
  // Once pages are named, the details and the cover are not looked up, so the steps go straight to
  // those pages.
  if (pages.length > 0) return translatePrompt(books, book, { pages, note })
  // The keys and the count are enough here, because the AI app gets the words themselves from
  // translation_status.
  const { details, coverWords } = await detailsToTranslate(book)
  return translatePrompt(books, book, { note, details: Object.keys(details), coverWords: coverWords.length })
}

/**
 * Makes no translation itself. It returns instructions in the author's own voice, by which the AI
 * app calls make_translation and then the other tools. `code` goes into the tool call and `into`
 * into the sentences.
 */
async function translateIntoPromptFor(books: Books, code: string, into: string, args: Params): Promise<string> {
  if (!books.prefs.translateMake)
    refuse(
      'Making and filling a translation from an AI app is for accounts Pellow Press has assigned translations to (Translator and AI translator).',
    )
  const named = plainText(args.book).trim()
  // Without a name, the first listed book for which cannotTranslate gives no reason is taken. The
  // refusal is reached only when there is none.
  const book =
    (named ? await books.open(named) : (await books.list()).find((book) => !cannotTranslate(book))) ??
    refuse('No book on the Folvane Bookshelf can be translated. Open the book in Folvane first, or name it.')
  const guessed =
    ' (It is the book I opened last in Folvane. Say its title first; if it is not the one I mean, I will stop you.)'
  const note = noteOf(args)
  // Step 1 names the original by its folder, and the later steps use the folder that
  // make_translation answers with, so the two books are not confused by their title. The rules of
  // style are left to translation_status. The note has to stand here, since translation_status is
  // never given it.
  return [
    `Translate my Folvane book “${titleOf(book)}” into ${into}: the whole book, start to finish, without stopping to ask.${named ? '' : guessed}`,
    '',
    `1. make_translation with book: “${book.folder}” and language: “${code}”. It makes the copy beside the original, or gives the one made already, and says its folder. Never change the original.`,
    '2. translation_status with book: that folder. Follow its rules exactly: the book’s details and the cover’s own words first, with suggest_book_details, then every page.',
    '3. Keep going until translation_status shows nothing left, without stopping to ask between pages.',
    '4. Then say that it is done, where the copy is (on my Folvane Bookshelf), and anything a reviewer should look at.',
    ...(note ? ['', `From me: ${note}`] : []),
  ].join('\n')
}

const NOTE_ARG = { name: 'note', description: 'Names and terms to keep, the tone, who will read it', required: false }

export const TRANSLATE_PROMPT: Prompt = {
  listed: {
    name: 'translate_book',
    title: 'Folvane: translate a book',
    description:
      'Fills a translation page by page from its original, keeping every heading, quotation and mark. Needs the AI translator permission.',
    arguments: [
      {
        name: 'book',
        description: 'The translation’s title, as on your Bookshelf (made with File > Make a Translation)',
        required: true,
      },
      {
        name: 'pages',
        description: 'Which pages, separated by commas, as book_outline names them. Left empty: every page, in order.',
        required: false,
      },
      NOTE_ARG,
    ],
  },
  needs: 'translateAi',
  summary: 'A first draft of a translation, paragraph by paragraph, as changes to accept or reject',
  build: translatePromptFor,
}

/**
 * Built once, when the module loads, with one prompt for each language. The prompt's name is the
 * label in lower case, as Hebrew gives translate_hebrew, so changing a label also changes the name
 * by which an AI app asks for the prompt.
 */
export const TRANSLATE_INTO_PROMPTS = LANGUAGES.map<Prompt>(({ code, label }) => ({
  listed: {
    name: `translate_${label.toLowerCase()}`,
    title: `Folvane: translate a book into ${label}`,
    description: `Translates a whole book into ${label}: makes the copy, fills in its Book Details and cover words (put in at once), then every page. The original is never changed.`,
    arguments: [
      {
        name: 'book',
        description: 'The book to translate, as on your Bookshelf. Left empty: the book you opened last.',
        required: false,
      },
      NOTE_ARG,
    ],
  },
  needs: 'translateMake',
  // Binds the language here, because a prompt's `build` is handed only the books and the
  // arguments.
  build: (books, args) => translateIntoPromptFor(books, code, label, args),
}))
