/*
 * Tests the `publishKindle` call through a test host, from the job to the file on disk. `open`
 * sets up a temporary book, makes it the host's open one and returns a job that matches it; each
 * test then changes either the project record or the job.
 */
import { existsSync, readFileSync } from 'node:fs'
import { join } from 'node:path'
import { expect, test } from 'vitest'
import { readEpub } from '../../../test/support/readEpub'
import { tempBook } from '../../../test/support/tempBook'
import { testHost } from '../../../test/support/testHost'
import type { ProjectRecord } from '../../shared/book/project'
import type { Handoff } from '../../shared/exchange/handoff'
import { REVIEW_COPY_NO_OUTPUT } from '../../shared/exchange/reviewCopy'
import type { KindleJob } from '../../shared/publish/bookPackage'
import { JOURNAL_PRIVATE } from '../../shared/shelf/journals'

async function open(more: Partial<ProjectRecord> = {}) {
  const { host, api } = await testHost()
  const book = await tempBook({}, { meta: { title: 'Tides', author: 'Ada', fileNamesWithAuthor: true } })
  host.book.set({ ...book.project, ...more })
  const chapters = [{ kind: 'chapter' as const, title: 'Sea', xhtml: '<p>Sea</p>' }]
  const job: KindleJob = {
    folder: book.root,
    meta: book.project.meta,
    titlePage: '<p/>',
    chapters,
    css: '',
    images: [],
  }
  // A function, since the folder has to be looked for after the call and not when the book is set
  // up.
  return { host, api, book, job, published: () => existsSync(join(book.root, 'Publish')) }
}

test('each Kindle file is a new one, and all carry the id that the book is given with the first', async () => {
  const { api, book, job } = await open()
  const made = [await api.publishKindle(job), await api.publishKindle(job)]
  const files = made.map((result) => (result.ok ? result.file : result.error))
  // The dot after `Publish` stands for either system's path separator.
  expect(files[0]).toMatch(/Publish.Tides_Ada_epub_[\d-]+_\d{4}[ap]m\.epub$/)
  expect(files[1]).not.toBe(files[0])
  // The test book's meta names no id, so the one read here was stored by publishing.
  const { id } = book.stored().meta as { id: string }
  for (const file of files) expect((await readEpub(readFileSync(file)))['content.opf']).toContain(`>urn:uuid:${id}<`)
})

// The first object changes the open project, the second the job.
test.each([
  [{ journalOnly: true } as const, {}, JOURNAL_PRIVATE],
  [{}, { folder: '/another/book' }, expect.stringMatching(/^Another book was opened/)],
  [{}, { chapters: [] }, 'This book has no chapters to publish.'],
])('with %j and the job’s %j no file is made', async (book, change, error) => {
  const { api, job, published } = await open(book)
  // `toEqual` compares the whole result, so a refusal has to carry an empty list of warnings too.
  expect(await api.publishKindle({ ...job, ...change })).toEqual({ ok: false, error, warnings: [] })
  expect(published()).toBe(false)
})

// Unlike the refusals above, this one rejects the call instead of returning `ok: false`.
test('a review copy is refused', async () => {
  const { api, job } = await open({ handoff: {} as Handoff })
  await expect(api.publishKindle(job)).rejects.toThrow(REVIEW_COPY_NO_OUTPUT)
})
