// Copies a book into a folder beside it, set up for another language and linked to the original.
import { randomUUID } from 'node:crypto'
import { dirname } from 'node:path'
import { BOOK_FILE, inFolder, META_DIR } from '../../shared/book/folders'
import type { BookFormat } from '../../shared/book/formats'
import {
  isLanguageTag,
  LANGUAGES,
  languageBase,
  ownLanguageName,
  pageLanguage,
  textDirection,
} from '../../shared/book/languages'
import { bookPage, type ProjectRecord, titleOf } from '../../shared/book/project'
import { cleanDesign } from '../../shared/cover/cleanDesign'
import { coverForLanguage } from '../../shared/cover/coverLanguage'
import { COVER_FILE } from '../../shared/cover/design'
import { refuse } from '../../shared/errors'
import { isUnder } from '../../shared/exchange/pack'
import { bundledFont, fontValue } from '../../shared/fonts/fontList'
import { cleanTranslationLink, TRANSLATION_FILE } from '../../shared/translation/link'
import { cannotTranslate } from '../../shared/translation/original'
import { asRecord } from '../../shared/values'
import type { ZipEntry } from '../archive/zipFormat'
import { sealOf } from '../book/translationLink'
import { gatherPack } from '../exchange/packBook'
import { checkNames, recordIn } from '../exchange/readPack'
import { unpackPack } from '../exchange/unpackBook'
import { decodeText } from '../files/decodeText'
import { recordText } from '../files/recordStore'
import { COPIED_FILE, copiedWords } from './copiedWords'

/**
 * Given to a Hebrew translation whose text font is not one of the bundled Hebrew fonts.
 */
const HEBREW_FACE = 'Frank Ruhl Libre'
/** A cover picture or PDF that was exported from the design. */
const EXPORTED_COVER = /_\d{4}-\d\d-\d\d_\d{4}[ap]m( \(\d+\))?\.(jpe?g|png|pdf)$/i

/**
 * A font that the bundled list does not know counts as not Hebrew, so a Hebrew translation
 * replaces it.
 */
const hasHebrew = (font: string) => bundledFont(font)?.script === 'hebrew'

/**
 * Builds on the stored record instead of the loaded project, so that settings this code does not
 * know are carried over too. The project only supplies the title, the language and the fonts to
 * test.
 */
function translatedBookJson(stored: unknown, project: ProjectRecord, to: string): object {
  const { meta, pageSetup, style } = project
  // Named only to be left out of `book`. The rest is a new object, so setting fields on it does
  // not change `stored`.
  const { sentVersion, shelf, challenge, status, named, ...book } = asRecord(stored)
  const { isbn, ebookIsbn, printCoverFor, ...details } = asRecord(book.meta)
  book.meta = {
    ...details,
    id: randomUUID(),
    language: to,
    originalTitle: meta.originalTitle || titleOf(project),
    originalLanguage: pageLanguage(meta.language),
    cover: '',
    printCover: '',
  }
  // The other page settings stay as stored; only the font gives way.
  if (to === 'he' && !hasHebrew(pageSetup.fontFamily))
    book.pageSetup = { ...asRecord(book.pageSetup), fontFamily: fontValue(HEBREW_FACE) }
  // An empty heading font is left alone. One without Hebrew is emptied, not replaced by the Hebrew
  // face.
  if (to === 'he' && style.headingFont && !hasHebrew(style.headingFont))
    book.style = { ...asRecord(book.style), headingFont: '' }
  return book
}

/** For a change of reading direction, after which the right edge has the opposite meaning. */
function withoutRightAlignment(text: string, format: BookFormat): string {
  // The marker counts only at the start of a line or after one longer marker, which `$1` keeps:
  // ":epigraph: :r: Rain" becomes ":epigraph: Rain", but ":c: Mid :r: way" stays.
  if (format === 'classic') return text.replace(/^(:[a-z][a-z_-]+: )?:r: /gm, '$1')
  return text.replace(/ style="([^"]*text-align:\s*right[^"]*)"/g, (_, rules: string) => {
    // "color: red; text-align:right;" first becomes "color: red; " and then "color: red". When no
    // rule remains, the whole attribute goes, with the space before it.
    const left = rules.replace(/text-align:\s*right;?\s*/g, '').replace(/;\s*$/, '')
    return left.trim() ? ` style="${left}"` : ''
  })
}

/** Adds the fields for the translator's credit and the original's title to a copyright page. */
function withTranslationLines(text: string, format: BookFormat): string {
  // Either field is enough to leave the page as it is, so none is put in twice.
  if (/\{\{(translation|original)\}\}/.test(text)) return text
  const gap = format === 'classic' ? '\n' : '\n\n'
  const block = `{{translation}}${gap}{{original}}`
  // Matches from the start of the line, so that the fields go above all of "By {{publisher}}" and
  // not into the middle of it. Without such a line they go to the end.
  const publisher = text.search(/^.*\{\{publisher\}\}/m)
  if (publisher < 0) return `${text.trimEnd()}\n\n${block}\n`
  return text.slice(0, publisher) + block + gap + text.slice(publisher)
}

function translatedEntries(entries: ZipEntry[], project: ProjectRecord, to: string): ZipEntry[] {
  const { meta, format, folders } = project
  const from = pageLanguage(meta.language)
  const designFile = inFolder(folders.cover, COVER_FILE)
  const design = cleanDesign(recordIn(entries, designFile))
  // Pictures that the design uses stay in the copy even when they are named like an exported
  // cover, since the design would lose them otherwise.
  const used = design?.layers.flatMap((layer) => (layer.kind === 'image' ? layer.file : [])) ?? []
  // They show the original's words, and cannot be edited.
  const isFinishedCover = (name: string) =>
    isUnder(name, folders.cover) &&
    !used.includes(name) &&
    (name === meta.cover || name === meta.printCover || EXPORTED_COVER.test(name))

  // The new text of an entry, or undefined when it goes into the copy as it is. A design that
  // could not be read also goes unchanged.
  function translated({ name, data }: ZipEntry): string | undefined {
    if (name === BOOK_FILE) return recordText(translatedBookJson(recordIn(entries, name), project, to))
    if (name === designFile && design) return recordText(coverForLanguage(design, from, to))
    const page = bookPage(project, name)
    if (!page) return undefined
    const was = decodeText(data)
    let text = textDirection(from) === textDirection(to) ? was : withoutRightAlignment(was, format)
    if (page.kind === 'copyright') text = withTranslationLines(text, format)
    // Unchanged pages keep their own bytes. Decoding them and writing them as UTF-8 could change
    // the file.
    return text === was ? undefined : text
  }

  return entries
    .filter(({ name }) => !isFinishedCover(name))
    .map((entry) => {
      const text = translated(entry)
      // Compared with undefined because an empty text is a real result: a classic page with
      // nothing but ":r: " becomes empty.
      return text === undefined ? entry : { name: entry.name, data: Buffer.from(text) }
    })
}

/** Returns the new book's folder. When it fails, no folder is left. */
export async function makeTranslation(book: ProjectRecord, language: string): Promise<string> {
  const why = cannotTranslate(book)
  if (why) refuse(why)
  // Regions are dropped, so "es-MX" makes a book in "es", and "EN-gb" is refused for an English
  // original.
  const to = languageBase(language)
  if (!LANGUAGES.some(({ code }) => code === to)) refuse('Choose one of the languages listed.')
  const from = pageLanguage(book.meta.language)
  if (languageBase(from) === to) refuse('The book is already in that language. Choose another.')

  const { handoff, entries, project } = await gatherPack(book, { version: 1, given: true })
  checkNames(entries.map(({ name }) => name))
  const title = titleOf(project)
  // Cleaned before it is sealed, since readers check the seal of the cleaned link.
  const link = cleanTranslationLink({
    version: 1,
    of: { id: project.bookId, title, language: isLanguageTag(from) ? from : 'en', folder: project.folder },
    language: to,
    madeAt: Date.now(),
    pages: Object.fromEntries(project.chapters.map(({ file }) => [file, file])),
  })
  if (!link) refuse('This book’s folder cannot be named in a translation. Move the book, and try again.')

  const files = translatedEntries(entries, project, to)
  const record = (name: string, content: object) => ({
    name: `${META_DIR}/${name}`,
    data: Buffer.from(recordText(content)),
  })
  const records = [
    record(TRANSLATION_FILE, { ...link, seal: await sealOf(link) }),
    record(COPIED_FILE, copiedWords(files, project)),
  ]
  const copy = { handoff: { ...handoff, title }, entries: [...files, ...records] }
  // The copy goes beside the original, as "Rain Why (Español)" for instance.
  return unpackPack(copy, dirname(project.folder), { own: true, suffix: ` (${ownLanguageName(to)})` })
}
