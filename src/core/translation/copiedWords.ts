// The words with which each page of a translation was made, as digests. While a page still has them it is untranslated,
// even when the original has been edited or moved away since.
import { createHash } from 'node:crypto'
import { bookPage, type ProjectRecord } from '../../shared/book/project'
import { pageWords } from '../../shared/translation/lines'
import { asRecord } from '../../shared/values'
import type { ZipEntry } from '../archive/zipFormat'
import { peekRecord } from '../book/recordsFolder'
import { decodeText } from '../files/decodeText'

export const COPIED_FILE = 'translation-copied.json'

const digestOf = (words: string) => createHash('sha256').update(words).digest('hex')

/** By the pages' paths in the original, which a rename in the translation does not change. */
export function copiedWords(entries: ZipEntry[], original: ProjectRecord): Record<string, string> {
  const pages = entries
    .filter(({ name }) => bookPage(original, name))
    .map(({ name, data }) => [name, pageWords(decodeText(data), original.format)] as const)
  return Object.fromEntries(pages.filter(([, words]) => words).map(([name, words]) => [name, digestOf(words)]))
}

/** Whether a text has the words with which the page was made. Undefined when those are not known. */
export async function readCopied({ folder, format }: ProjectRecord) {
  const copied = new Map(Object.entries(asRecord(await peekRecord(folder, COPIED_FILE))))
  return (path: string) => {
    const digest = copied.get(path)
    return digest === undefined ? undefined : (text: string) => digestOf(pageWords(text, format)) === digest
  }
}
