// What new pages begin with.
import type { BookFormat } from '../../shared/book/formats'
import type { NewPage } from '../../shared/book/pages/pages'
import { serializePageText } from './formats/pageText'
import { schemaFor } from './model/schema'

/** The sample lines of new pages. One that the author has not replaced is left out of the book. */
export const TEMPLATE_PLACEHOLDERS: readonly string[] = [
  'For …',
  'Type the quotation here.',
  '— Its author, Source',
  'Cover design by …',
]

/** For a book whose style gives the chapters their numbers. */
export function untitledChapterTemplate(): NewPage {
  return { section: 'book', kind: 'chapter', name: 'Untitled', text: '' }
}

export function numberedChapterTemplate(number: number, format: BookFormat): NewPage {
  const name = `Chapter ${number}`
  const schema = schemaFor(format)
  const doc = schema.node('doc', null, [
    schema.node('heading', { level: 1 }, schema.text(name)),
    schema.node('paragraph'),
  ])
  return { section: 'book', kind: 'chapter', name, text: serializePageText(doc, format) }
}

/** Named by the local time, such as 2026-03-05_091500. */
export function journalEntryTemplate(time = new Date()): NewPage {
  const padded = (...parts: number[]) => parts.map((part) => String(part).padStart(2, '0'))
  const day = padded(time.getFullYear(), time.getMonth() + 1, time.getDate()).join('-')
  const clock = padded(time.getHours(), time.getMinutes(), time.getSeconds()).join('')
  return { section: 'journal', kind: 'chapter', name: `${day}_${clock}`, text: '' }
}
