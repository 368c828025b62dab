import { join } from 'node:path'
import { NEW_BOOK_FOLDERS } from '../../src/shared/book/folders'
import type { Handoff } from '../../src/shared/exchange/handoff'
import { type FileTree, tempFolder, writeFiles } from './tempFolder'

export interface BookFiles {
  /** Book Details. The title is the folder's name. */
  meta?: object
  /** Other keys of book.json. */
  keys?: object
  files?: FileTree
}

/** Writes books that are set up, each with a chapter of three words. Returns their folders by name. */
export function writeBooks<Name extends string>(books: Record<Name, BookFiles>, parent = tempFolder()) {
  const folders = Object.entries<BookFiles>(books).map(([name, { meta, keys, files }]) => {
    const stored = { format: 'markdown', folders: NEW_BOOK_FOLDERS, meta, ...keys }
    writeFiles(join(parent, name), {
      'book.json': JSON.stringify(stored),
      'Chapters/One.md': 'The tide came.',
      ...files,
    })
    return [name, join(parent, name)]
  })
  return Object.fromEntries(folders) as Record<Name, string>
}

export function editorsCopy(version: unknown, meta: object = {}, more: Partial<Handoff> = {}): BookFiles {
  const manifest = JSON.stringify({ id: crypto.randomUUID(), title: 'Tides', author: 'Ann', version, ...more })
  return { meta, files: { '.kvlettrow/handoff/handoff.json': manifest } }
}

export function translationOf(folder: string, language: string): BookFiles {
  const link = { version: 1, language, of: { title: 'Original', language: 'en', folder } }
  return { files: { '.kvlettrow/translation.json': JSON.stringify(link) } }
}

/** A publishing house's copy, with this part checked out. */
export function houseCopy(part: string): BookFiles {
  const record = { bookId: crypto.randomUUID(), held: { [part]: crypto.randomUUID() } }
  return { files: { '.kvlettrow/house.json': JSON.stringify(record) } }
}
