/*
 * Checks that renaming a page also updates the link kept in a translation that only the
 * connector's list knows.
 */
import { expect, test, vi } from 'vitest'
import { openedBook } from '../../../test/support/openedBook'
import { chapterFiles } from '../../../test/support/tempBook'
import { writeFiles } from '../../../test/support/tempFolder'
import { readLink } from '../../core/book/translationLink'
import { makeTranslation } from '../../core/translation/makeTranslation'

test('a translation that the connector made follows its original’s pages before it is on the shelf', async () => {
  const { api, host, dataFolder } = await openedBook(chapterFiles('One'))
  const folder = await makeTranslation(host.book.current(), 'es')
  // Stands in for the connector's own record, which is read along with the shelf.
  writeFiles(dataFolder, { 'connector-made.json': JSON.stringify([{ folder, at: 1 }]) })
  await api.renameChapter('Chapters/One.md', 'Ebb')
  // The links are updated in a queue that the rename does not wait for.
  await vi.waitFor(async () => expect(Object.values((await readLink(folder))!.pages)).toEqual(['Chapters/Ebb.md']))
})
