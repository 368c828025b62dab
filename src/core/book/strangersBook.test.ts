/*
 * Puts links, FIFOs and a huge file where a book has its records or pages, and checks that
 * opening, saving and renaming neither follow them, wait for them nor replace them. Each trap
 * takes the place of book.json, of the records without which a book must not open, and of those it
 * can do without. The tests after that do the same with a page and with linked page folders.
 */
import { execFileSync } from 'node:child_process'
import { lstatSync, mkdirSync, readdirSync, rmSync, symlinkSync, truncateSync, writeFileSync } from 'node:fs'
import { basename, dirname, join } from 'node:path'
import { describe, expect, test } from 'vitest'
import { chapterFiles, pageNames, tempBook } from '../../../test/support/tempBook'
import { tempFolder } from '../../../test/support/tempFolder'
import { rememberPage } from './lastPage'
import { loadProject } from './loadProject'
import { readChapterFile, saveChapterFile } from './pages/pageStore'
import { renamePageFile } from './pages/renamePages'
import { updateBookJson } from './settings/bookJsonFile'

const A = 'Chapters/A.md'
const outside = (text: string) => join(tempFolder({ secret: text }), 'secret')

const TRAPS: Record<string, (path: string) => void> = {
  'a link to text outside': (path) => symlinkSync(outside('my password'), path),
  'a link to a record outside': (path) => symlinkSync(outside('{"file": "secret.md"}'), path),
  'a link to nothing': (path) => symlinkSync('nowhere', path),
  'a FIFO': (path) => execFileSync('mkfifo', [path]),
  'a file of a gigabyte'(path) {
    // Truncating to a greater length extends the empty file, so the test need not write a billion
    // bytes itself.
    writeFileSync(path, '')
    truncateSync(path, 1e9)
  },
}

describe.skipIf(process.platform === 'win32').each(Object.entries(TRAPS))('%s', (_, layTrap) => {
  async function bookWithTrap(file: string) {
    const book = await tempBook(chapterFiles('A'))
    const path = join(book.root, file)
    mkdirSync(join(book.root, '.kvlettrow/handoff'), { recursive: true })
    // Some of these files exist in a new book and others do not, hence `force`.
    rmSync(path, { force: true })
    layTrap(path)
    // `lstat` looks at the entry itself: a link is not followed, and a FIFO is not opened.
    const { ino } = lstatSync(path)
    // It may be set aside under another name.
    const beside = () => readdirSync(dirname(path)).map((name) => lstatSync(join(dirname(path), name)))
    // A rename within the folder keeps the inode, so a trap that was set aside still counts as
    // untouched, while one that was deleted or written anew does not.
    return { ...book, isUntouched: () => beside().some((entry) => entry.ino === ino) }
  }

  test('as book.json is neither read, copied nor replaced', async () => {
    const { root, isUntouched } = await bookWithTrap('book.json')
    await expect(loadProject(root)).rejects.toThrow('book.json')
    await expect(updateBookJson(root, (book) => book)).rejects.toThrow('book.json')
    // The full listing also shows that no copy or temporary file was left beside the trap.
    expect([isUntouched(), readdirSync(root)]).toEqual([true, ['.kvlettrow', 'Chapters', 'book.json']])
  })

  // If the load passed over a record it could not read, the copy would open as if it had none. It
  // must fail instead, and name the file.
  test.each(['house.json', 'handoff/handoff.json'])('as %s does not make a copy an ordinary book', async (name) => {
    const { root } = await bookWithTrap(`.kvlettrow/${name}`)
    await expect(loadProject(root)).rejects.toThrow(basename(name))
  })

  test.each(['last-page.json', 'moves.json', 'translation.json'])(
    'as %s lets the book open, and stays',
    async (name) => {
      const { root, project, isUntouched } = await bookWithTrap(`.kvlettrow/${name}`)
      expect(await loadProject(root)).toEqual(project)
      await rememberPage(root, A)
      // The rename may succeed or fail, depending on the trap. Either will do, as long as exactly
      // one page is left, under its old or its new name.
      await renamePageFile(project, A, 'B').catch(() => {})
      expect([isUntouched(), readdirSync(join(root, 'Chapters'))]).toEqual([
        true,
        [expect.stringMatching(/^[AB]\.md$/)],
      ])
    },
  )
})

test.skipIf(process.platform === 'win32')(
  'a FIFO in the place of a page is neither waited for nor replaced',
  async () => {
    const { root } = await tempBook(chapterFiles('A'))
    rmSync(join(root, A))
    // Opening a FIFO for reading normally blocks until something writes to it, so a plain read
    // here would hang.
    execFileSync('mkfifo', [join(root, A)])
    await expect(readChapterFile(root, A)).rejects.toThrow('A.md is not an ordinary file')
    // Saving reports the failure in its result, where reading throws.
    expect(await saveChapterFile(root, A, 'New words')).toMatchObject({ ok: false })
    expect(lstatSync(join(root, A)).isFIFO()).toBe(true)
  },
)

test('a linked page folder lists its pages only when it stays inside the book', async () => {
  const { root } = await tempBook({ '_drafts/A.md': '' })
  symlinkSync('_drafts', join(root, 'Chapters'))
  // The book is loaded once just to learn what its notes folder is called. This link leads
  // outside, so its page must not be listed, while the one above stays within the book.
  symlinkSync(tempFolder({ 'Secret.md': '' }), join(root, (await loadProject(root)).folders.notes))
  const project = await loadProject(root)
  expect([pageNames(project), project.notes]).toEqual([['A'], []])
})
