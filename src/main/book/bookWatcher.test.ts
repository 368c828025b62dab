/*
 * Checks which paths the window hears of when files of the open book change on a real disk. Since
 * reports come late and gathered, a test writes, then waits for the one path it knows must come,
 * and compares everything heard up to then. A path that should stay silent is therefore written
 * before or together with one that is reported. The later tests move whole folders about, and
 * finally the open book itself is changed.
 */
import { renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { openedBook } from '../../../test/support/openedBook'
import { chapterFiles, tempBook } from '../../../test/support/tempBook'
import { type FileTree, tempFolder } from '../../../test/support/tempFolder'
import { openProject } from './openBook'

const ONE = 'Chapters/One.md'

async function watchedBook(files: FileTree) {
  const book = await openedBook(files)
  const heard: string[] = []
  book.api.onBookChanged(({ files }) => heard.push(...files))

  /** Waits until that path is reported, and answers all that was reported since the last time. */
  async function heardUpTo(path: string): Promise<string[]> {
    await expect.poll(() => heard).toContain(path)
    // Empties the array in place, since the listener goes on pushing into this same one.
    return heard.splice(0)
  }
  return { ...book, heardUpTo }
}

test('a save is one change of its page, and so is every later one', async () => {
  const { api, write, heardUpTo } = await watchedBook(chapterFiles('One'))
  // The second round shows that the watch outlasts the first save.
  for (const text of ['first', 'second']) {
    await api.saveChapter(ONE, text)
    expect(await heardUpTo(ONE)).toEqual([ONE])
  }
  write({ [ONE]: 'written in place' })
  expect(await heardUpTo(ONE)).toEqual([ONE])
})

test('a burst is one event that names each path once, and no housekeeping', async () => {
  const { write, window, heardUpTo } = await watchedBook({ ...chapterFiles('One'), '.kvlettrow/pages.json': '' })
  // The first three must stay silent: one lies in the book's records, one is the Finder's, one has
  // the suffix of temporary files.
  write({ '.kvlettrow/pages.json': '1', 'Chapters/.DS_Store': '', 'a.kvl-tmp': '', [ONE]: '1', 'Chapters/Two.md': '' })
  write({ [ONE]: '2', 'last.txt': '' })
  await heardUpTo('last.txt')
  // Counted at the window, because `heard` joins the files of all events and would hide a second
  // one.
  expect(window.events('book-changed')).toEqual([{ files: [ONE, 'Chapters/Two.md', 'last.txt'] }])
})

test('a new folder is reported with what it holds, and watched, also under a new name', async () => {
  const { root, write, heardUpTo } = await watchedBook(chapterFiles('One'))
  // Two folders and a file appear almost at once, so the file may be there before its folder is
  // watched. It has to be reported all the same.
  write({ 'Chapters/Part/Deep/A.md': '' })
  await heardUpTo('Chapters/Part/Deep/A.md')
  renameSync(join(root, 'Chapters/Part'), join(root, 'Chapters/Other'))
  await heardUpTo('Chapters/Other/Deep/A.md')
  // Written after the renaming, so it is heard only if the folder is watched under its new path.
  write({ 'Chapters/Other/Deep/B.md': '' })
  expect(await heardUpTo('Chapters/Other/Deep/B.md')).toEqual(['Chapters/Other/Deep/B.md'])
})

test('a folder that another took the place of is still watched', async () => {
  const { root, write, heardUpTo } = await watchedBook(chapterFiles('One'))
  rmSync(join(root, 'Chapters'), { recursive: true })
  // The path is the same but the folder on disk is another, so a watch that held on to the old
  // folder would miss `Later.md`.
  renameSync(tempFolder({ 'Synced.md': '' }), join(root, 'Chapters'))
  await heardUpTo('Chapters/Synced.md')
  write({ 'Chapters/Later.md': '' })
  await heardUpTo('Chapters/Later.md')
})

test('a book folder that another took the place of is still watched', async () => {
  const { root, write, heardUpTo } = await watchedBook(chapterFiles('One'))
  // Moves the open book's folder away; the next write makes a new one at the old path.
  renameSync(root, `${root} before`)
  write({ 'Chapters/Synced.md': '' })
  await heardUpTo('Chapters/Synced.md')
  write({ 'Chapters/Later.md': '' })
  await heardUpTo('Chapters/Later.md')
})

test('nothing is told of a book once another is open', async () => {
  const { host, write, heardUpTo } = await watchedBook(chapterFiles('One'))
  const other = await tempBook()
  const project = await openProject(host, other.root)
  write({ [ONE]: 'too late' })
  // Serves as the marker: once it is heard, a report of the earlier write to the first book would
  // show up beside it.
  other.write({ 'here.md': '' })
  expect(await heardUpTo('here.md')).toEqual(['here.md'])
  // The very same record is still open, so the change in the first book did not replace it.
  expect(host.book.current()).toBe(project)
})
