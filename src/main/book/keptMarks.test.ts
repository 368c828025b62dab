/*
 * Checks which “left out” and “unnumbered” marks are restored after another program has rewritten
 * book.json. The tests make their changes through `api`, so that the marks are remembered, then
 * let `putBackAfter` write a file that lacks some. It waits for the warning and returns the marks
 * named there, which are compared along with the stored file.
 */
import { renameSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, expect, test, vi } from 'vitest'
import { openedBook } from '../../../test/support/openedBook'
import { chapterFiles } from '../../../test/support/tempBook'

const [ONE, TWO, GUARD] = ['Chapters/1 Day.md', 'Chapters/2 Day.md', 'Chapters/Guard.md']

// The warning is the sign that a check has run, so it is recorded, and kept out of the test
// output.
beforeEach(() => void vi.spyOn(console, 'warn').mockImplementation(() => {}))
afterEach(() => void vi.restoreAllMocks())

async function markedBook(keys?: object) {
  const book = await openedBook(chapterFiles('1 Day', '2 Day', 'Guard'), keys)
  await book.api.setPageNumbered(GUARD, false)

  /** Another program rewrites book.json. It always loses the guard's mark, so the check has something to tell. */
  async function putBackAfter(keys: object = {}): Promise<string[]> {
    // `keys` is spread last, so a test can replace the emptied `unnumbered` list as well.
    book.write({ 'book.json': JSON.stringify({ ...book.stored(), unnumbered: [], ...keys }) })
    // Expects one call in all, so a test that comes here twice must clear the mock in between.
    await expect.poll(() => console.warn).toHaveBeenCalledOnce()
    const [, lost] = /^book.json was rewritten by another program without (.*); put back\.$/.exec(
      vi.mocked(console.warn).mock.calls[0]![0],
    )!
    // The guard's mark is taken out of the result: an empty list means that nothing else was put
    // back.
    return lost!.split(', ').filter((mark) => mark !== `unnumbered:${GUARD}`)
  }
  return { ...book, putBackAfter }
}

test('what the author chose is put back, either way, and the rest of the other program’s file stays', async () => {
  const { api, host, stored, putBackAfter } = await markedBook()
  await api.setPageLeftOut(ONE, true)
  // TWO is numbered anyway, so this does not alter book.json, but the choice is remembered and
  // later takes TWO out of the other program's `unnumbered`.
  await api.setPageNumbered(TWO, true)
  const theirs = { leftOut: [TWO], unnumbered: [TWO], meta: { author: 'Liv' } }
  expect(await putBackAfter(theirs)).toEqual([`leftOut:${ONE}`, `unnumbered:${TWO}`])
  // TWO stays in `leftOut`, because no choice about it was made for that list, and ONE is added
  // after it.
  expect(stored()).toMatchObject({ leftOut: [TWO, ONE], unnumbered: [GUARD], meta: { author: 'Liv' } })
  expect(host.book.current().chapters[0]).toMatchObject({ file: ONE, leftOut: true })
})

test('when two chapters trade names, the mark stays with its chapter', async () => {
  // With 2 Day first in the order, renumbering gives each chapter the other's name.
  const { api, shell, stored, read, putBackAfter } = await markedBook({ order: ['2 Day.md', '1 Day.md'] })
  await api.setPageLeftOut(ONE, true)
  // Remembered as a “no” for TWO. Both marks must change places in one step, or one would
  // overwrite the other.
  await api.setPageLeftOut(TWO, false)
  shell.boxAnswers.push('Renumber')
  await api.renumberChapters()
  expect(await putBackAfter({ leftOut: [] })).toEqual([`leftOut:${TWO}`])
  expect([stored().leftOut, read(TWO)]).toEqual([[TWO], 'text of 1 Day'])
})

test.each(['renamed', 'trashed', 'moved'])('a new page is not left out for the one that was %s', async (fate) => {
  const { api, shell, stored, write, putBackAfter } = await markedBook()
  await api.setPageLeftOut(ONE, true)
  // Meant for the trashed case, which asks before it deletes.
  shell.boxAnswers.push('Move to Trash')
  if (fate === 'renamed') await api.renameChapter(ONE, 'Night')
  if (fate === 'trashed') await api.deleteChapter(ONE)
  if (fate === 'moved') await api.movePage(ONE, 'notes')
  // Another chapter now lies at the old path, where a mark kept by name alone would catch it.
  write({ [ONE]: 'another chapter' })
  expect(await putBackAfter()).toEqual([])
  expect(stored().leftOut).toEqual(fate === 'renamed' ? ['Chapters/Night.md'] : undefined)
})

test('a mark that the application itself takes off is not put back', async () => {
  const { api, putBackAfter } = await markedBook()
  await api.setPageNumbered(ONE, false)
  // The new kind takes the mark off in a write of our own, so `follow` remembers it as off.
  await api.setPageKind(ONE, 'prologue')
  expect(await putBackAfter()).toEqual([])
})

test('a change of our own does not make a loss before it final', async () => {
  const { api, stored, write, putBackAfter } = await markedBook()
  await api.setPageLeftOut(ONE, true)
  // The mark is lost here, and the rename follows before the delayed check can run. The list is
  // then empty both before and after our write, so `follow` sees no difference and just carries
  // the remembered mark to the new name.
  write({ 'book.json': JSON.stringify({ ...stored(), leftOut: [] }) })
  await api.renameChapter(ONE, 'Night')
  await putBackAfter()
  expect(stored().leftOut).toEqual(['Chapters/Night.md'])
})

test('a mark outlives our own saves, but is put back only once', async () => {
  const { api, stored, putBackAfter } = await markedBook()
  await api.setPageLeftOut(ONE, true)
  await api.saveChapter(ONE, 'more words')
  expect(await putBackAfter({ leftOut: [] })).toEqual([`leftOut:${ONE}`])

  vi.mocked(console.warn).mockClear()
  // The first restoring used up the guard's mark too, so it is set again to give the second check
  // something to report.
  await api.setPageNumbered(GUARD, false)
  expect(await putBackAfter({ leftOut: [] })).toEqual([])
  expect(stored().leftOut).toBeUndefined()
})

test('another program’s renumbering is no damage, even after a save of ours under the old name', async () => {
  const { api, root, stored, putBackAfter } = await markedBook()
  await api.setPageLeftOut(ONE, true)
  const rename = (from: string, to: string) => renameSync(join(root, from), join(root, to))
  // The three renames swap the files behind the application's back, so each path now holds the
  // other page.
  rename(ONE, 'parked')
  rename(TWO, ONE)
  rename('parked', TWO)
  await api.saveChapter(ONE, 'more words')
  // The page at ONE has another identity than the one remembered, so the mark is dropped instead
  // of being forced onto the wrong chapter.
  expect(await putBackAfter({ leftOut: [TWO] })).toEqual([])
  expect(stored().leftOut).toEqual([TWO])
})
