/*
 * Checks that requests bound to one book's folder by `api.forBook` are refused while that book is
 * not the open one, and that they follow it through renames. The two books hold a chapter at the
 * same path, so a request that went to the wrong book would show in its text.
 */
import { expect, test, vi } from 'vitest'
import { openedBook } from '../../../test/support/openedBook'
import { tempBook } from '../../../test/support/tempBook'
import { writeFiles } from '../../../test/support/tempFolder'

const ONE = 'Chapters/One.md'
const REFUSED = 'another book is open now'

/**
 * `open` goes through the Open Book dialog with the folder queued as its answer. `first` stays
 * bound to the first book's folder, whatever is open later.
 */
async function opened() {
  const app = await openedBook({ [ONE]: 'A' })
  const open = (folder: string) => {
    app.shell.openAnswers.push([folder])
    return app.api.openFolder()
  }
  return { ...app, open, first: app.api.forBook(app.root) }
}

test('a request for a book is refused while another is open, or none', async () => {
  const [{ api, first, open, root, read }, other] = await Promise.all([opened(), tempBook({ [ONE]: 'B' })])
  await open(other.root)
  await expect(first.saveChapter(ONE, 'A, revised')).rejects.toThrow(REFUSED)
  await api.closeBook()
  await expect(first.saveChapter(ONE, 'A, revised')).rejects.toThrow('No book folder is open.')
  expect([read(ONE), other.read(ONE)]).toEqual(['A', 'B'])

  await open(root)
  await first.saveChapter(ONE, 'A, revised')
  expect(read(ONE)).toBe('A, revised')
})

test('a question that is answered after another book was opened changes neither', async () => {
  const [{ first, open, shell, read }, other] = await Promise.all([opened(), tempBook({ [ONE]: 'B' })])
  // The yes arrives after the other book is open, so `deleteChapter` gets past its question and is
  // refused when it asks the pinned function for the record again.
  shell.boxAnswers.push(
    vi
      .waitUntil(() => shell.boxes.length > 0)
      .then(() => open(other.root))
      .then(() => 'Move to Trash'),
  )
  await expect(first.deleteChapter(ONE)).rejects.toThrow(REFUSED)
  expect([read(ONE), other.read(ONE)]).toEqual(['A', 'B'])
})

test('a renamed book answers to its old folder, until another book has that name', async () => {
  const { first, open, root } = await opened()
  // Two renames in a row: the entry for the first folder must be moved on from “Second” to
  // “Third”, or `first` would lose its book.
  await first.renameBookFolder('Second')
  const { folder } = await first.renameBookFolder('Third')
  expect(await first.readChapter(ONE)).toBe('A')

  // Another book now lies at the first path. Opening it deletes that path's entry among the
  // renames, so even with “Third” open again, a request for the old path is refused.
  writeFiles(root, { [ONE]: 'B', 'book.json': '{ "folders": { "chapters": "Chapters" } }' })
  await open(root)
  await open(folder)
  await expect(first.saveChapter(ONE, 'B, revised')).rejects.toThrow(REFUSED)
})
