// How many pages a book had when it was last laid out. The cover's spine and the book's progress go by it.

import { peekRecord, replaceRecord } from '../../core/book/recordsFolder'
import { asRecord, isWhole } from '../../shared/values'

const PAGES_FILE = 'pages.json'

/** Also serves a book whose folder can't be written. */
const counts = new Map<string, number>()

export async function lastPageCount(bookFolder: string): Promise<number | undefined> {
  if (counts.has(bookFolder)) return counts.get(bookFolder)
  const { pages } = asRecord(await peekRecord(bookFolder, PAGES_FILE))
  return isWhole(pages, 1) ? pages : undefined
}

export async function keepPageCount(bookFolder: string, pages: number): Promise<void> {
  counts.set(bookFolder, pages)
  const record = `${JSON.stringify({ pages, at: new Date().toISOString() })}\n`
  // The next layout counts again, so a failure costs nothing.
  await replaceRecord(bookFolder, PAGES_FILE, record).catch(() => {})
}
