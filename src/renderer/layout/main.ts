// The hidden page in which a book is laid out. The main process prints it once measured, and again once settled.

import { pageLanguage, textDirection } from '../../shared/book/languages'
import { PIXELS_PER_INCH } from '../../shared/book/paper/pageSizes'
import { languageToDivide } from '../../shared/book/text/languageOf'
import type { BookToLay, LayoutPage, LoadedBook, Marks, PageGeometry } from '../../shared/print/survey'
import { hyphenate } from './hyphenate'
import { fontsSettled, loadFonts, loadPictures } from './loading'
import { breakLongUrls } from './longAddresses'
import { markBook } from './marks'
import { fitToPage, shrinkWideTables, squeezeWideTables } from './measure'
import { settleOpenings } from './openings'
import { pageGeometry } from './pageGeometry'
import { closeFrames, settlePicturePages } from './picturePages'
import {
  boxMarkers,
  clearLineEnds,
  groupFilledPages,
  groupHeadingRows,
  joinMarks,
  keepLastLines,
  movePageBreaks,
  unlinkForPaper,
  unwrapKept,
} from './prepare'
import { addStyle, hideForFirstPass, leaveScreen, settleBook } from './settle'
import { laySpreads } from './spreads'
import { breakWideWords, divideLongWords } from './wideWords'

/**
 * Works in two stages. The text is first prepared in a detached template, where changes cost no
 * layout; then it goes into the page, where pictures, fonts and real widths decide the rest. The
 * steps that measure have to come after the append.
 */
async function loadBook(job: BookToLay): Promise<LoadedBook> {
  const { title, html, css, fontCss, language, readingCopy } = job
  document.title = title
  document.documentElement.lang = pageLanguage(language)
  document.documentElement.dir = textDirection(language)
  addStyle(fontCss)
  const geometry = pageGeometry(addStyle(css))

  // The content of a template is inert: its pictures do not start to load until it is appended to
  // the page.
  const book = Object.assign(document.createElement('template'), { innerHTML: html }).content
  const wordsLanguage = languageToDivide(book.textContent, pageLanguage(language))
  // Detached elements have no computed style, so the body's style tells whether to hyphenate.
  await hyphenate(book, document.body, wordsLanguage)
  breakLongUrls(book)
  await divideLongWords(book, wordsLanguage)
  joinMarks(book)
  clearLineEnds(book)
  boxMarkers(book)
  keepLastLines(book)
  unwrapKept(book)
  groupHeadingRows(book)
  if (!readingCopy) groupFilledPages(book)
  await laySpreads(book, job.pageSetup, job.pod)
  unlinkForPaper(book)

  // With the fonts at hand before the text arrives, the text is set only once.
  await loadFonts(css + html)
  // As in print, where the page area is widened to whole pixels.
  addStyle(`@media screen { body { width: ${Math.ceil(geometry.area.width * PIXELS_PER_INCH)}px; } }`)
  // Appending a fragment moves its nodes out and leaves `book` empty, so from here on the steps
  // work on the document.
  document.body.append(book)
  if (!readingCopy) movePageBreaks(document.body)
  // Pictures and late fonts both move the text, so both are waited for before any word or table is
  // measured.
  const missingPictures = await loadPictures(document.body, css)
  await fontsSettled()
  await breakWideWords(document.body, wordsLanguage)
  // Goes down to 65% at the least. In a reading copy, the tables that are still too wide are then
  // allowed to break inside words.
  shrinkWideTables()
  if (readingCopy) squeezeWideTables()
  else {
    settleOpenings(geometry)
    settlePicturePages(geometry)
  }
  closeFrames()
  return { ...geometry, missingPictures }
}

/**
 * Follows `loadBook`, whose geometry it takes. The order matters: `fitToPage` changes styles that
 * move the text, and `markBook` then measures the links, so both must be done before the screen
 * layout is left and the first pass hides anything.
 */
function measureBook(geometry: PageGeometry): Marks {
  const marks = markBook(fitToPage(geometry))
  leaveScreen()
  hideForFirstPass()
  return marks
}

const page: LayoutPage = { loadBook, measureBook, settleBook }
// Names in a module are not global, so they are put there for the main process to call.
Object.assign(globalThis, page)
