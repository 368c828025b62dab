/*
 * Answers the commands that read, save and restore the text of single pages. Those that take a
 * path go through `folderWith` first, so that the page store only gets paths that belong to the
 * open book.
 */
import { assertBookFile } from '../../core/book/bookPaths'
import { inPageTurn } from '../../core/book/bookTurn'
import { rememberPage } from '../../core/book/lastPage'
import {
  changedOnDisk,
  readAllChapters,
  readChapterFile,
  readPageText,
  restoreSnapshot,
  saveChapterFile,
  showChapter,
} from '../../core/book/pages/pageStore'
import { listSnapshots, takeSnapshot } from '../../core/book/pages/snapshots'
import { ifThere } from '../../core/files/errorCode'
import { isFolder } from '../../core/files/folders'
import { folderGoneOnOpen } from '../../shared/book/folders'
import { refuse } from '../../shared/errors'
import { asText } from '../../shared/values'
import type { Host } from '../host'

const PAGE_GONE = 'Its file is no longer in the book’s folder.'

/** Reading and saving the text of pages, and their earlier texts. */
export function registerTextCommands({ book, handle }: Host): void {
  /** The open book's folder, once the file has proved to be a page of it. */
  function folderWith(file: unknown): string {
    // Throws for a path that is no page, and also narrows `file` to a type that the page store
    // accepts.
    assertBookFile(book.current(), file)
    return book.folder()
  }

  handle('readChapter', async (file, remember) => {
    const folder = folderWith(file)
    // Only a literal `false` reads without remembering. If the argument is left out, the text
    // counts as the one that the author is editing.
    const text = await ifThere((remember === false ? readPageText : readChapterFile)(folder, file))
    // With `??`, an empty page is still answered as ''. The folder is looked up only when the text
    // is absent, to choose the message.
    return text ?? refuse((await isFolder(folder)) ? PAGE_GONE : folderGoneOnOpen(folder))
  })
  handle('readAllChapters', () => readAllChapters(book.current()))
  handle('rememberPage', (file) => rememberPage(folderWith(file), file))
  handle('chapterChangedOnDisk', (file) => changedOnDisk(folderWith(file), file))
  handle('chapterShown', (file, text) => showChapter(folderWith(file), file, asText(text)))
  handle('listSnapshots', (file) => listSnapshots(folderWith(file), file))
  handle('restoreSnapshot', (file, id) => restoreSnapshot(folderWith(file), file, asText(id)))

  handle('saveChapter', (file, content, keepMine) => {
    const folder = folderWith(file)
    if (typeof content !== 'string') refuse('Invalid content')
    // Anything but `true` leaves the check for foreign changes in force.
    return saveChapterFile(folder, file, content, keepMine === true)
  })

  handle('keepCopy', async (file, content) => {
    const folder = folderWith(file)
    // Waits for the page's turn, and uses the path that the turn hands over.
    if (asText(content).trim()) await inPageTurn(folder, file, (page) => takeSnapshot(folder, page, content))
  })
}
