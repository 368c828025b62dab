// The only tools that change a book themselves, and only a translation's words that are still the original's.

import { dirname, join } from 'node:path'
import { findOrMake } from '../core/ai/madeTranslations'
import { wordsInText } from '../core/book/bookWords'
import { changePage } from '../core/book/loadProject'
import { rewritePage } from '../core/book/pages/pageStore'
import { renamePageFiles } from '../core/book/pages/renamePages'
import { readLink } from '../core/book/translationLink'
import { originalPageText, readOriginal } from '../core/book/translationOriginal'
import { namesIn } from '../core/files/freeName'
import { realOf } from '../core/files/insideFolder'
import { recordWritten } from '../core/reviews/aiLedger'
import { readCopied, wordsDigest } from '../core/translation/copiedWords'
import { makeTranslation } from '../core/translation/makeTranslation'
import { detailsToTranslate, noteUnchanged, readUnchanged } from '../core/translation/untranslated'
import { fileNameOf } from '../shared/book/folders'
import { LANGUAGES, languageBase, pageLanguage } from '../shared/book/languages'
import { nameForDisk, spacedName, withoutMd } from '../shared/book/names'
import type { PageEntry } from '../shared/book/pages/pages'
import { bookPage, type ProjectRecord, type TranslatedFrom, titleOf } from '../shared/book/project'
import { errorText, refuse } from '../shared/errors'
import { checkTranslation, joinPage, linesToTranslate, splitPage } from '../shared/translation/lines'
import { cannotTranslate } from '../shared/translation/original'
import { asRecords, asText, plainCountText, plainText } from '../shared/values'
import { languageOf, quoted, sameName } from './books'
import { findPage, listedName, pageNamed, pagesOf, readInside, readOrRefuse } from './pages'
import { asJson, BOOK_ARG, type BookCall, objectOf, onBook, READ, type Tool, WRITE } from './tool'
import { translatePrompt } from './translationPrompts'

/**
 * Counts the characters of the whole page after the lines are joined back in, not just those that
 * were sent.
 */
const MAX_TRANSLATED_PAGE = 2_000_000
const MAX_PAGE_NAME = 80
const MAX_NAMES = 1000
const MAX_PROBLEMS = 40
const MAX_NEIGHBOURS = 500

const TRANSLATION_ARG = { type: 'string', description: 'The translation’s title or folder' }
const PAGE_ARG = { type: 'string', description: 'The page’s name, as translation_status gives it' }

/**
 * Adds the record of the original, already checked, so that the functions behind onTranslation
 * need not ask again whether the book is a translation.
 */
interface TranslationCall extends BookCall {
  original: TranslatedFrom
}

function refuseHouseCopy({ house }: ProjectRecord): void {
  if (house) refuse('This is a publishing house’s book: it is not translated through the connector.')
}

/**
 * Runs after onBook has opened the book and checked private pages. A publishing house's book is
 * turned away first, then a book that is no translation or has a `handoff`. A tool wrapped in this
 * can therefore count on `original`.
 */
function onTranslation(run: (call: TranslationCall) => Promise<string>): Tool['run'] {
  return onBook((call) => {
    const { book } = call
    refuseHouseCopy(book)
    if (!book.translation || book.handoff)
      refuse(
        `“${titleOf(book)}” is not a translation of your own. In Folvane, use File > Make a Translation on the original first, then name that translation here.`,
      )
    return run({ ...call, original: book.translation })
  })
}

/**
 * Throws, so a caller gets no further. Each problem has its own line, and those after the fortieth
 * are left out.
 */
const refuseWith = (lead: string, problems: string[]) => refuse([lead, ...problems.slice(0, MAX_PROBLEMS)].join('\n'))

/**
 * Opens the original once. The result gives a test whether a text of the page is still untranslated, or undefined for a
 * page that has nothing to translate from.
 */
async function untranslatedIn(book: ProjectRecord) {
  // Four reads that do not depend on each other. They happen once here, and the function returned
  // below serves each page, so a status on a long book does not repeat them.
  const [link, original, copied, unchanged] = await Promise.all([
    readLink(book.folder),
    readOriginal(book),
    readCopied(book.folder),
    readUnchanged(book.folder),
  ])
  return async ({ file }: PageEntry) => {
    // The link maps a file of the copy to its path in the original. A page that the link does not
    // know, such as one added to the copy later, has no path and so no test.
    const path = link?.pages[file]
    const source = original && (await originalPageText(original, path))
    // A missing original is not enough to give up: the digests taken when the book was copied can
    // still answer for it.
    if (path === undefined || (source === undefined && copied.length === 0)) return undefined
    // A text is untranslated when it matches the words as copied or the original's words as they
    // are now. Editing the original therefore does not make an untouched page look finished.
    const untranslated = [...copied, wordsDigest(source ?? '', book.format)]
    return (text: string) => {
      // The comparison is of digests of the words. A match still counts as finished when the path
      // or the digest is in the unchanged list, which is how a page that is right as it stands
      // leaves the work.
      const digest = wordsDigest(text, book.format)
      return (
        digest !== '' && untranslated.includes(digest) && ![path, digest].some((key) => unchanged.pages.includes(key))
      )
    }
  }
}

/** "01 The Storm" is the number "01" and the words "The Storm". */
function pageNameParts(name: string): { number: string; words: string } {
  // “12b Interlude” gives “12b” and “Interlude”. “1984” has no words after the number, so the
  // pattern fails, and the defaults give no number and the whole name as words.
  const [, number = '', words = name] = /^(\d+[a-z]?)\s+(\S.*)$/i.exec(name) ?? []
  return { number, words }
}

/**
 * A page is offered while its file name is still the one its original has. Renaming it in the copy
 * ends the match, so it is not offered again.
 */
async function pagesToName({ folder, chapters }: ProjectRecord): Promise<PageEntry[]> {
  const link = await readLink(folder)
  return chapters.filter(({ file }) => fileNameOf(link?.pages[file] ?? '') === fileNameOf(file))
}

/**
 * Changes nothing. It tests the chapters one after another in the book's order, leaving out those
 * without lines, and then adds the details, cover words and names that are still the original's.
 * An AI app is told to call it again after its writes, so the answer is worked out afresh from the
 * files each time.
 */
async function translationStatus({ books, book, original }: TranslationCall): Promise<string> {
  const untranslated = await untranslatedIn(book)
  const pages = []
  for (const page of book.chapters) {
    const text = readInside(book, page) ?? ''
    const lines = splitPage(text, book.format).parts.size
    // A page with no original to compare with has no test, and `?.` makes it “done”, since nothing
    // can be translated from.
    const state = (await untranslated(page))?.(text) ? 'to translate' : 'done'
    if (lines > 0) pages.push({ page: listedName(book, page), kind: page.kind, lines, state })
  }
  const { details, coverWords } = await detailsToTranslate(book)
  const pageNames = (await pagesToName(book)).map((page) => ({
    page: listedName(book, page),
    name: pageNameParts(page.name).words,
  }))
  // The same results feed the lists and the rules below, so the steps ask only for work that this
  // answer also shows.
  const work = { details: Object.keys(details), coverWords: coverWords.length, pageNames: pageNames.length }
  // JSON leaves out a key whose value is undefined, so cover words and page names appear only when
  // there are some.
  return asJson({
    book: titleOf(book),
    folder: book.folder,
    into: languageOf(book.meta),
    from: languageOf(original),
    original: original.title,
    left: pages.filter(({ state }) => state !== 'done').length,
    pages,
    details,
    coverWords: work.coverWords ? coverWords : undefined,
    pageNames: work.pageNames ? pageNames : undefined,
    rules: await translatePrompt(books, book, work),
  })
}

/**
 * Used before any work on a page and again at the moment of writing. The return type `never` lets
 * it stand where a text is expected.
 */
function refuseWorkedOn({ name }: PageEntry): never {
  return refuse(
    `“${name}” is not in the original’s words any more: it is translated, or someone has worked on it. It is left as it is. translation_status says which pages are left.`,
  )
}

/**
 * The common gate for reading and writing a page, so a page that cannot be read for translation
 * cannot be written either. It returns `waits` so that the write can put the finished text to the
 * same test.
 */
async function pageToTranslate({ book, args }: BookCall) {
  const page = findPage(book, args.page, false)
  if (!bookPage(book, page.file)) refuse('Only the book’s own pages are translated here (not its production notes).')
  const text = readOrRefuse(book, page)
  // The inner await opens the original and the outer one fetches the test for this page. Undefined
  // means that there is nothing to translate from.
  const waits =
    (await (await untranslatedIn(book))(page)) ??
    refuse(`“${page.name}” has no page in the original to translate from.`)
  if (!waits(text)) refuseWorkedOn(page)
  return { page, text, waits, split: splitPage(text, book.format) }
}

async function readTranslationPage(call: TranslationCall): Promise<string> {
  const { page, split } = await pageToTranslate(call)
  const [into, from] = [languageOf(call.book.meta), languageOf(call.original)]
  return asJson({ page: listedName(call.book, page), into, from, lines: linesToTranslate(split) })
}

/**
 * Goes through the gate, checks the lines, joins them into the page, writes under the lock, and
 * only then notes the result. Every refusal comes before the file is changed.
 */
async function writeTranslationPage(call: TranslationCall): Promise<string> {
  const { book, args } = call
  const { page, text, waits, split } = await pageToTranslate(call)
  // Checked before the pages' lock is taken, since the author's saves wait for that lock.
  const checked = checkTranslation(split, args.lines)
  if (!checked.ok)
    return refuseWith(`Nothing was written to “${page.name}”. Fix these and send the page again:`, checked.problems)
  // The texts go back into the same split that they were checked against, so what is not a line to
  // translate comes from the page as it was read.
  const joined = joinPage(split, checked.texts)
  if (joined.length > MAX_TRANSLATED_PAGE) refuse('That page is too long to write.')

  // Compares the whole text, not the digest, so even a changed space since the page was read stops
  // the write. `now` must be what the file holds at that moment, or a save by the author in
  // between would be lost.
  const unlessSavedSince = (now: string) => (now === text ? joined : refuseWorkedOn(page))
  await changePage(book.folder, page.file, ({ folder }, file) => rewritePage(folder, file, unlessSavedSince, ''))
  const lines = [...checked.texts.values()]
  // If the new text still passes as untranslated, its words are the original's, as with a heading
  // “Paris”. Its digest is noted, or the status would offer the page for ever. Otherwise the words
  // are counted in the ledger. A failure there is ignored, because the page is already written and
  // an error would tell the AI app otherwise.
  if (waits(joined)) await noteUnchanged(book.folder, 'pages', [wordsDigest(joined, book.format)])
  else await recordWritten(book.folder, 'draft', page.name, wordsInText(lines.join(' '))).catch(() => {})
  return `Written: “${page.name}”, ${plainCountText(lines.length, 'line')}, every heading, quotation and mark kept. translation_status says what is left.`
}

/** The page's new name with its order number, or a refusal. */
function translatedName(page: PageEntry, given: unknown): string {
  // Line breaks are looked for after trimming, so one at the end of the name does no harm.
  if (typeof given !== 'string' || /[\r\n]/.test(given.trim()))
    refuse(`“${page.name}”: its name must be one line of words.`)
  const { number } = pageNameParts(page.name)
  // Only the whole number: page 1 may be named "1984".
  const ownNumber = number ? new RegExp(`^${number}(?![\\p{L}\\p{N}])[\\s.:)–—-]*`, 'iu') : ''
  // For the page “01 The Storm”, “01: La_tormenta” loses its underscore and its number and becomes
  // “La tormenta”. The page's number is put back at the end, so the AI app can neither change nor
  // double it.
  const words = nameForDisk(spacedName(withoutMd(given.trim())).replace(ownNumber, '')).replace(/^[~\s]+/, '')
  if (!words) refuse(`“${page.name}”: no name was given for it.`)
  // The limit is for the words alone; the number and its space come on top.
  if (words.length > MAX_PAGE_NAME)
    refuse(`“${page.name}”: its name is too long (${words.length} characters; at most ${MAX_PAGE_NAME}).`)
  return number ? `${number} ${words}` : words
}

/** Without the names that pages have already. One bad name refuses all, with every problem listed. */
async function checkedRenames(book: ProjectRecord, names: Record<string, unknown>[]) {
  const toName = await pagesToName(book)
  // Pages are compared as objects, here and in `toName.includes`. This works only while the
  // lookups return the very entries of `book.chapters` and not copies.
  const named = new Set<PageEntry>()
  const renames: (PageEntry & { to: string })[] = []
  const problems: string[] = []
  for (const item of names) {
    try {
      const given = asText(item.page)
      const page =
        pageNamed(book, pagesOf(book, false), given) ?? refuse(`${quoted(given)} is not a page of this book.`)
      if (!toName.includes(page))
        refuse(
          `“${page.name}” is not a page to name: it is no page of the book itself, or it does not carry its original’s name any more. Leave it out.`,
        )
      if (named.has(page)) refuse(`“${page.name}” is named twice. Give each page once.`)
      named.add(page)
      const to = translatedName(page, item.name)
      // Compared with the present name in its spaced form. A name that changes nothing is left out
      // without counting as a problem.
      if (to !== spacedName(page.name)) renames.push({ ...page, to })
    } catch (failure) {
      // Keeps the refusal as a line of text, so the loop goes on and the AI app can mend all its
      // names in one go.
      problems.push(errorText(failure))
    }
  }
  if (problems.length > 0) refuseWith('No page was renamed. Fix these and send the names again:', problems)
  return renames
}

async function nameTranslationPages({ book, args }: TranslationCall): Promise<string> {
  const names = asRecords(args.names, MAX_NAMES)
  if (names.length === 0)
    refuse('Give the names as names: [{ page, name }], the pages as translation_status gives them (pageNames).')
  const renames = await checkedRenames(book, names)
  if (renames.length === 0) return 'No page was renamed: every name given is the name the page has.'

  // `files` answers `renames` by position, so the index joins each page as it was to the page as
  // it is now in the new project.
  const { project, files } = await renamePageFiles(book, renames)
  const done = renames.map((was, index) => ({ was, now: bookPage(project, files[index] ?? '') }))
  const pairs = done.map(({ was, now }) => `“${was.name}” is now “${now?.name ?? '?'}”`)
  // A page can count as another kind under its new name. The comparison finds these, and the
  // answer asks the AI app to tell the author.
  const otherKind = done.filter(({ was, now }) => now && now.kind !== was.kind).map(({ was }) => was.name)
  const aboutKinds = ` Tell the author: these pages may show as a different kind of page under their new names, and are set right in Folvane (the page’s kind): ${otherKind.join(', ')}.`
  return `Named ${plainCountText(done.length, 'page')} in ${languageOf(book.meta)}: ${pairs.join('; ')}. The original is as it was. Name the pages as translation_status gives them now.${otherKind.length > 0 ? aboutKinds : ''}`
}

/** On the shelf, or beside the original. */
async function existingTranslation({ books, book }: BookCall, code: string): Promise<string | undefined> {
  // The shelf is searched before the neighbours, so a translation that was moved elsewhere is
  // still found, and so is one that lies beside the original but is on no shelf. The first 500
  // neighbours are taken before hidden names are dropped, so hidden ones count towards that
  // number.
  const parent = dirname(book.folder)
  const beside = (await namesIn(parent)).slice(0, MAX_NEIGHBOURS).filter((name) => !name.startsWith('.'))
  for (const folder of [...books.prefs.books, ...beside.map((name) => join(parent, name))]) {
    const link = await readLink(folder)
    // All three must hold: there is a link, its language has the same base, and its original is
    // this very folder once the path is resolved. A link to “es-MX” thus answers a request for
    // “es”.
    if (link && languageBase(link.language) === code && (await realOf(link.of.folder)) === book.folder)
      return realOf(folder)
  }
}

/**
 * Every check on the book and the language comes before findOrMake, so a refused request makes no
 * folder.
 */
async function makeOrFindTranslation(call: BookCall): Promise<string> {
  const { books, book, args, now } = call
  refuseHouseCopy(book)
  const asked = plainText(args.language)
  // “es-MX” matches by its base, “Spanish” by the label and “español” by the language's own name.
  // What goes on from here is the code in the list, not what was typed.
  const { code, label: into } =
    LANGUAGES.find(
      ({ code, label, ownName }) => code === languageBase(asked) || sameName(label, asked) || sameName(ownName, asked),
    ) ??
    refuse(
      `Folvane translates into: ${LANGUAGES.map(({ code, label }) => `${label} (${code})`).join(', ')}. Name one of those.`,
    )
  const why = cannotTranslate(book)
  if (why) refuse(why)
  // Bases are compared, so a book in one variety of a language is not translated into the same
  // language.
  if (languageBase(pageLanguage(book.meta.language)) === code)
    refuse(`“${titleOf(book)}” is in ${into} already. Name another language.`)

  // Searching and making are handed over as functions, to be run by findOrMake as one piece.
  // Searching here first would let two connectors both find nothing and both make a copy. They
  // meet through the data folder, which they share.
  const { made, folder } = await findOrMake(books.dataFolder, now, {
    find: () => existingTranslation(call, code),
    make: () => makeTranslation(book, code),
  })
  const said = made
    ? `Made: “${folder}”, a ${into} copy of “${titleOf(book)}” beside it, its pages still in the original’s words. It goes on the author’s Folvane Bookshelf. Next: translation_status with book: “${folder}”, and follow its rules to the end.`
    : `A ${into} translation of this book is there already: it is given, to be picked up where it stopped. Next: translation_status with book: “${folder}”.`
  return asJson({ made, folder, into, said })
}

/**
 * Wrapped in onBook and not onTranslation, because the book named here is the original. Asking
 * twice gives the same folder, hence the idempotent hint in spite of WRITE.
 */
export const MAKE_TOOL: Tool = {
  listed: {
    name: 'make_translation',
    title: 'Make a translation',
    description:
      'Makes a copy of a book beside it, set to another language and still in the original’s words, and gives its folder. When that translation is there already, it gives that one. The original is never changed. Go on with translation_status.',
    inputSchema: objectOf(
      { book: BOOK_ARG, language: { type: 'string', description: 'The language’s code or name' } },
      ['book', 'language'],
    ),
    annotations: { ...WRITE, idempotentHint: true },
  },
  needs: 'translateMake',
  run: onBook(makeOrFindTranslation),
}

/**
 * The schema tells the AI app what to send. The lines that do arrive are still checked by
 * checkTranslation.
 */
const LINE = objectOf({ n: { type: 'integer' }, text: { type: 'string' } }, ['n', 'text'])
const NAME = objectOf(
  { page: PAGE_ARG, name: { type: 'string', description: 'Its name in the new language, without its order number' } },
  ['page', 'name'],
)

/**
 * All four need the same right and pass through onTranslation. The prompts and refusals name these
 * tools and their fields in plain text, so a tool renamed here must be renamed there too.
 */
export const TRANSLATION_TOOLS: Tool[] = [
  {
    listed: {
      name: 'translation_status',
      title: 'Translation status',
      description:
        'Says which pages, Book Details, cover words and page names of a translation are still in the original’s words, and gives the rules for translating them. Call it first, and follow its rules.',
      inputSchema: objectOf({ book: TRANSLATION_ARG }, ['book']),
      annotations: READ,
    },
    needs: 'translateAi',
    run: onTranslation(translationStatus),
  },
  {
    listed: {
      name: 'read_translation_page',
      title: 'Read a page to translate',
      description:
        'Gives the lines of a translation’s page as [{ n, text }]: only their words and inline marks. A page that is translated already, or that someone has worked on, is refused.',
      inputSchema: objectOf({ book: TRANSLATION_ARG, page: PAGE_ARG }, ['book', 'page']),
      annotations: READ,
    },
    needs: 'translateAi',
    run: onTranslation(readTranslationPage),
  },
  {
    listed: {
      name: 'write_translation_page',
      title: 'Write a translated page',
      description:
        'Writes the translated lines into a page that is still in the original’s words. Send every line that read_translation_page gave, each once. Folvane keeps the headings, quotations, lists, pictures and notes. When a line is missing, or has lost or gained a mark, nothing is written and every problem is named.',
      inputSchema: objectOf({ book: TRANSLATION_ARG, page: PAGE_ARG, lines: { type: 'array', items: LINE } }, [
        'book',
        'page',
        'lines',
      ]),
      annotations: WRITE,
    },
    needs: 'translateAi',
    run: onTranslation(writeTranslationPage),
  },
  {
    listed: {
      name: 'name_translation_pages',
      title: 'Name a translation’s pages',
      description:
        'Renames a translation’s pages into its language, all or none. Each keeps its order number. Only pages that still carry their original’s name (pageNames of translation_status) can be named.',
      inputSchema: objectOf({ book: TRANSLATION_ARG, names: { type: 'array', items: NAME } }, ['book', 'names']),
      annotations: WRITE,
    },
    needs: 'translateAi',
    run: onTranslation(nameTranslationPages),
  },
]
