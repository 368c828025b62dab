// The book goes out as a Word manuscript, and an editor's Word file comes back. Load this file with `import()`.

import type { Node } from '@tiptap/pm/model'
import { type BookValues, fieldValues } from '../../shared/book/details/fieldValues'
import type { PageWithText } from '../../shared/book/pages/pages'
import type { ProjectRecord } from '../../shared/book/project'
import { chapterLabel, chapterNumberMap, shownNames } from '../../shared/bookStyle/chapterNumbers'
import { refuse } from '../../shared/errors'
import { madeFileName } from '../../shared/publish/bookPackage'
import { missingPagesMessage } from '../../shared/publish/pageChecks'
import type { OpenedReview } from '../../shared/reviews/conversation'
import type { DocxBlock } from '../../shared/word/docxBook'
import { shownDetails } from '../details/state'
import { parsePageText } from '../editor/formats/pageText'
import { isField, valueOfField } from '../editor/model/nodeQueries'
import { schemaFor } from '../editor/model/schema'
import { shownContents } from '../editor/shownFields'
import { timeSliced } from '../editor/timeSliced'
import type { Root } from '../root/store'
import { type FieldReader, wordBlocksFromPage, wordPiecesFromPage } from './wordBlocks'

/** The open book, with the Book Details that were just typed. */
function openBook(root: Root): ProjectRecord {
  const project = root.project ?? refuse('No book folder is open.')
  const meta = shownDetails(root)
  return { ...project, meta: { ...meta, title: meta.title.trim() || project.title } }
}

/** The titles as in print, but without page numbers, which only Word will know. */
async function contentsLines(book: ProjectRecord, values: BookValues, all: PageWithText[]): Promise<string> {
  const entries = await shownContents({ ...book, values }, all)
  return (entries ?? []).map(({ title, byline }) => (byline ? `${title} — ${byline}` : title)).join('\n')
}

async function fieldReader(book: ProjectRecord, pages: PageWithText[], all: PageWithText[]): Promise<FieldReader> {
  const values = fieldValues(book.meta)
  // Every page is parsed for them, so only when they are shown: "{{contents}}", or an element with that field.
  if (pages.some(({ text }) => /contents(\}\}|")/.test(text))) values.contents = await contentsLines(book, values, all)
  return (field) => {
    const value = valueOfField(field, values)
    // A slash tells the path of a picture, such as the publisher's mark.
    return isField(field, 'title', 'contents') || !/[/\\]/.test(value) ? value : ''
  }
}

/**
 * `pages` are those of `all` that are wanted. A chapter's number is not in its text, and may be all the heading that it has: `convert`
 * gets it as `label`.
 */
async function convertPages<T>(
  book: ProjectRecord,
  all: PageWithText[],
  pages: PageWithText[],
  convert: (name: string, label: string, doc: Node, readField: FieldReader) => T,
): Promise<T[]> {
  const [schema, readField] = [schemaFor(book.format), await fieldReader(book, pages, all)]
  const numbers = chapterNumberMap(book.chapters)
  const converted: T[] = []
  for await (const { file, name, text } of timeSliced(pages)) {
    const number = numbers.get(file)
    const label = number ? chapterLabel(number, book.style) : ''
    converted.push(convert(name, label, parsePageText(text, book.format, schema), readField))
  }
  return converted
}

export interface WordExportChoice {
  files: string[]
  wholeBook: boolean
}

/**
 * `isWanted` is asked before the first question appears: the dialog may have been cancelled meanwhile. Resolves to whether
 * a file was saved.
 */
export async function exportAsWord(root: Root, choice: WordExportChoice, isWanted: () => boolean): Promise<boolean> {
  const book = openBook(root)
  const { title, author } = book.meta
  await root.beforeLeave()
  const all = await root.api.readAllChapters()
  const chosen = all.filter(({ file }) => choice.files.includes(file))
  const missing = book.chapters.filter(
    ({ file }) => choice.files.includes(file) && !all.some((page) => page.file === file),
  )
  const problem = missingPagesMessage(missing.map(({ name }) => name))
  if (problem) refuse(problem)
  const [first, second] = chosen
  if (!first) refuse('There is nothing to export.')
  const pages = await convertPages(book, all, chosen, (name, label, doc, readField) => {
    const head: DocxBlock[] = label ? [{ style: 'h1', runs: [{ text: label }] }] : []
    return { name, blocks: [...head, ...wordBlocksFromPage(doc, readField)] }
  })
  const path = isWanted() && (await root.api.exportDocx({ title, author, pages }))
  if (!path) return false

  const some = second ? `${pages.length} pages of “${title}” are` : `“${shownNames(book)(first)}” from “${title}” is`
  root.showGoodNews(
    `${choice.wholeBook ? `“${title}” is` : some} saved as a Word document, “${madeFileName(path)}”: a manuscript an editor can open in Word, Pages or Google Docs. Their changes come back in Word; your Notes and journal are not in it.`,
  )
  return true
}

/** Save the open page first. The main process cannot parse a page, so it is given them all as the export writes them. */
export async function openWordReview(root: Root): Promise<OpenedReview | null> {
  const book = openBook(root)
  const all = await root.api.readAllChapters()
  const pages = await convertPages(book, all, all, (name, label, doc, readField) => ({
    name,
    paragraphs: [[{ page: '', word: label }], ...wordPiecesFromPage(doc, readField)],
  }))
  return root.api.forBook(book.folder).openWordReview(pages)
}
