// The Bookshelf corrects the author's name in books that are not open. Nothing else in their files is touched.

import { MAX_META_LINE } from '../../../shared/book/details/cleanMeta'
import { NOT_SET_UP } from '../../../shared/book/folders'
import { refuse } from '../../../shared/errors'
import { asRecord, isRecord, parseJson, plainText, squeeze } from '../../../shared/values'
import { recordText } from '../../files/recordStore'
import { writeAtomic } from '../../files/writeAtomic'
import { holdingBookJson, readBookFile } from './bookJsonFile'

export function withAuthorName(text: string, name: string): string {
  const book = parseJson(text)
  if (!isRecord(book)) refuse('Its book.json could not be read, so nothing in it was changed.')
  return recordText({ ...book, meta: { ...asRecord(book.meta), author: squeeze(name).slice(0, MAX_META_LINE) } })
}

export function setAuthorName(root: string, expected: string, name: string): Promise<void> {
  return holdingBookJson(root, async (path) => {
    const text = (await readBookFile(root).catch(() => undefined))?.toString() ?? refuse(NOT_SET_UP)
    const now = squeeze(plainText(asRecord(asRecord(parseJson(text)).meta).author))
    if (now !== squeeze(expected)) {
      refuse(`Its author is “${now || 'not named'}” now, not “${squeeze(expected)}”: nothing was changed.`)
    }
    await writeAtomic(path, withAuthorName(text, name))
  })
}
