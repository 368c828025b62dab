// The words with which each page of a translation was made, as digests. While a page still has them it is untranslated,
// even when the original has been edited or moved away since.
import { createHash } from 'node:crypto'
import type { BookFormat } from '../../shared/book/formats'
import { bookPage, type ProjectRecord } from '../../shared/book/project'
import { pageWords } from '../../shared/translation/lines'
import { asRecord, asTextList } from '../../shared/values'
import type { ZipEntry } from '../archive/zipFormat'
import { peekRecord } from '../book/recordsFolder'
import { decodeText } from '../files/decodeText'

export const COPIED_FILE = 'translation-copied.json'

/** Empty for a page without words. */
export function wordsDigest(text: string, format: BookFormat): string {
  const words = pageWords(text, format)
  return words && createHash('sha256').update(words).digest('hex')
}

export function copiedWords(entries: ZipEntry[], original: ProjectRecord): { pages: string[] } {
  const pages = entries.filter(({ name }) => bookPage(original, name))
  return { pages: pages.map(({ data }) => wordsDigest(decodeText(data), original.format)).filter(Boolean) }
}

/** Empty for a translation that an earlier version made. */
export async function readCopied(root: string): Promise<string[]> {
  return asTextList(asRecord(await peekRecord(root, COPIED_FILE)).pages)
}
