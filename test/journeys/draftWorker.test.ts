/*
 * Takes a draft from the file dialog to prepared chapters through the app's `api`, and checks that
 * failures come back as readable sentences. The draft that `chooseDraft` returns feeds the plan
 * and the new book, whose chapters are then read from disk.
 */
import { readFileSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { EMPTY_META } from '../../src/shared/book/details/details'
import { defaultPlan } from '../../src/shared/draft/importPlan'
import { hostWithWorkers } from '../support/hostWithWorkers'
import { tempFolder } from '../support/tempFolder'

test('the built worker makes and prepares a book, and its failures keep their sentences', async () => {
  const { api, shell } = await hostWithWorkers()
  const drafts = tempFolder({ 'novel.md': '# Ebb\n\n"Out."\n\n# Flood\n\n"In."\n', 'broken.docx': 'text' })
  const file = join(drafts, 'novel.md')
  // One answer for each dialog, in order: the first call gets the broken file, the second the good
  // one.
  shell.openAnswers.push([join(drafts, 'broken.docx')], [file])
  await expect(api.chooseDraft()).rejects.toThrow('This Word file could not be opened.')

  const draft = (await api.chooseDraft())!
  const [parent, plan] = [await api.defaultBookLocation(), defaultPlan(draft.groups)]
  const { folder } = await api.createBookIn(parent, 'Tides', EMPTY_META, [], draft, null, null, plan)
  const { project } = await api.forBook(folder).prepareApply(['quotes'])
  const texts = project.chapters.map((page) => readFileSync(join(folder, page.file), 'utf8').trim())
  expect(texts).toEqual(['# Ebb\n\n“Out.”', '# Flood\n\n“In.”'])

  // With the file gone, the next call has to fail on reading it.
  rmSync(file)
  await expect(api.importFindChapters(file, [])).rejects.toThrow('A file or folder is no longer there.')
})
