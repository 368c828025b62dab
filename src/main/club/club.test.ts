/*
 * Runs the club's prompts and ebooks through a whole test host, calling the api as a page would
 * and then looking at the files, opened links and opened paths that result. Prompts come from rows
 * put in the backend's table before the first call. Ebooks come from a procedure that reads a map,
 * which `offer` fills together with the stored bytes. Setting `backend.offline` partway through a
 * test shows what still works from the disk alone.
 */
import { createHash, randomUUID } from 'node:crypto'
import { readdirSync, readFileSync, renameSync, rmSync, symlinkSync } from 'node:fs'
import { join } from 'node:path'
import { describe, expect, test, vi } from 'vitest'
import { onlineHost } from '../../../test/support/backend/onlineHost'
import { tempFolder, writeFiles } from '../../../test/support/tempFolder'
import { testHost } from '../../../test/support/testHost'
import { updateBookJson } from '../../core/book/settings/bookJsonFile'

const PAGE = { markdown: '# Markdown\n', classic: '**Classic**\n' }

/**
 * A row that passes the cleaning as it stands. `more` is spread last, so a test can spoil a single
 * field.
 */
const month = (month: string, more: object = {}) => ({
  id: month,
  month,
  woman: 'Ada: Merrow',
  work: 'Letters',
  prompt: 'Why?',
  ...more,
})

async function club(...rows: Record<string, unknown>[]) {
  const app = await onlineHost()
  app.backend.tables.club_prompts.rows = rows
  return app
}

describe('prompts', () => {
  test('only whole months that have begun are listed, and offline the same ones', async () => {
    // The first row is listed as 2025-05 but loses its year 900 and its plain http link. The
    // second loses a meeting link that carries a password, and its run of blank lines shrinks to
    // one. A blank work drops 2025-07, and 2199-01 has not begun.
    const { api, backend } = await club(
      month('2025-05-01', { year_published: 900, reading_url: 'http://books.example/a' }),
      month('2025-06', {
        year_published: 1884,
        prompt: ' A\r\n\r\n\r\nB\0 ',
        meeting_url: 'https://me:pw@meet.example',
      }),
      month('2025-07', { work: ' ' }),
      month('2199-01'),
    )
    const { prompts, at } = await api.clubPrompts()
    expect(prompts).toMatchObject([
      { month: '2025-06', year: 1884, prompt: 'A\n\nB', meetingUrl: '' },
      { month: '2025-05', year: null, readingUrl: '' },
    ])
    backend.offline = true
    // The same `at` shows that this answer is the cached one and not a new reading.
    expect(await api.clubPrompts()).toEqual({ prompts, at, offline: true })
  })

  test('only a listed link is opened', async () => {
    const { api, shell } = await club(month('2025-05', { reading_url: 'https://books.example/a' }))
    await api.clubPrompts()
    // Only links of the last list can open, so `clubPrompts` has to run first. A message has no
    // answer to await, hence the polling for exactly one address.
    for (const link of ['', 'https://other.example/', 'https://books.example/a']) api.openClubLink(link)
    await vi.waitFor(() => expect(shell.openedAddresses).toEqual(['https://books.example/a']))
  })

  test('a month has one answer, in its year’s journal and in that journal’s format', async () => {
    const { api } = await club(month('2025-05'), month('2025-06'), month('2024-12'))
    // Both requests start before any entry exists. Unless they took turns, each would find none
    // and make its own.
    const [may, twin] = await Promise.all([api.clubAnswer('2025-05', PAGE), api.clubAnswer('2025-05', PAGE)])
    const { folder } = may.project
    expect([may.project.meta.title, may.file, twin.file]).toEqual([
      'Lantern Circle 2025',
      ...Array(2).fill('Journal/2025-05 Ada Merrow.md'),
    ])
    expect(await api.readChapter(may.file)).toBe(PAGE.markdown)

    // The entry is found by its name, so a longer name that keeps the month and the woman must
    // still count as the answer.
    const renamed = await api.forBook(folder).renameChapter(may.file, '2025-05 Ada Merrow, second thoughts')
    expect((await api.clubAnswer('2025-05', PAGE)).file).toBe(renamed.file)

    expect((await api.clubAnswer('2024-12', PAGE)).project.meta.title).toBe('Lantern Circle 2024')
    // Neither a new title nor a new format may send June to another journal: its file must be in
    // the same folder, now with the classic text.
    await api.journalRename(folder, 'Answers')
    await updateBookJson(folder, (book) => ({ ...book, format: 'classic' }))
    const june = await api.clubAnswer('2025-06', PAGE)
    expect(readFileSync(join(folder, june.file), 'utf8')).toBe(PAGE.classic)
    expect((await api.clubAnswer('2025-06', PAGE)).file).toBe(june.file)
    await expect(api.clubAnswer('2020-01', PAGE)).rejects.toThrow('That month’s prompt is not available.')
  })
})

describe('ebooks', () => {
  // The signature's 4 bytes and 26 zeros put the media type at byte 30, where the download check
  // looks for it.
  const epub = (text: string) => Buffer.from(`PK\x03\x04${'\0'.repeat(26)}mimetypeapplication/epub+zip${text}`)

  async function library() {
    const app = await onlineHost()
    const rows = new Map<string, object>()
    app.backend.procedures.my_club_ebooks = { run: () => ({ ebooks: [...rows.values()] }) }
    await app.signIn('author@example.com')

    // Size and hash describe `bytes`, while the download returns `served`, so a test can promise
    // one file and send another. A repeated id replaces the earlier row.
    function offer(bytes: Buffer, { id = randomUUID() as string, version = 1, served = bytes } = {}) {
      const [file_path, sha256] = [`${id}/v${version}.epub`, createHash('sha256').update(bytes).digest('hex')]
      rows.set(id, {
        id,
        title: 'A/B',
        subtitle: 'C',
        author: 'Ada',
        version,
        size_bytes: bytes.length,
        sha256,
        file_path,
      })
      app.backend.objects.set(`ebooks/${file_path}`, { type: 'application/epub+zip', bytes: served })
      return id
    }
    const kept = async () => (await app.api.ebooksList()).ebooks.map(({ keptVersion }) => keptVersion)
    return { ...app, offer, kept, folder: join(app.home, 'Documents/Folvane/Club Books') }
  }

  test('a download replaces only its own earlier version, and still opens offline', async () => {
    const { api, backend, shell, offer, kept, folder } = await library()
    // The title A/B and subtitle C give this same file name, so the ebook has to settle for "(2)".
    writeFiles(folder, { 'A B - C.epub': 'the author’s own' })
    const id = offer(epub('one'))
    await api.ebookDownload(id)
    offer(epub('two'), { id, version: 2 })
    // This also refreshes the list that the main process holds. Without it, the next download
    // would find version 1 still listed and fetch that again.
    expect(await kept()).toEqual([1])
    await api.ebookDownload(id)
    const file = join(folder, 'A B - C (2).epub')
    expect([readdirSync(folder).length, readFileSync(file)]).toEqual([2, epub('two')])

    backend.offline = true
    // Offline, the entry comes from the index, which stores no file path.
    expect(await api.ebooksList()).toMatchObject({ offline: true, ebooks: [{ id, keptVersion: 2, filePath: '' }] })
    await api.ebookOpen(id)
    expect(shell.openedPaths).toEqual([file])
    rmSync(file)
    await expect(api.ebookOpen(id)).rejects.toThrow('Download it again.')
  })

  test('the name of a deleted file goes to another ebook alone', async () => {
    const { api, offer, kept, folder } = await library()
    await api.ebookDownload(offer(epub('one')))
    rmSync(join(folder, 'A B - C.epub'))
    // The second ebook takes the freed name. Had the first kept its index entry, both would point
    // to this file and count as downloaded.
    await api.ebookDownload(offer(epub('other')))
    expect(await kept()).toEqual([null, 1])
  })

  // Each case gets past the checks before it: one byte too many fails on size, "two" has the right
  // size but another hash, and the 80 zero bytes match both but are no EPUB.
  test.each([
    ['longer', epub('one'), epub('one!')],
    ['different', epub('one'), epub('two')],
    ['no EPUB', Buffer.alloc(80), Buffer.alloc(80)],
  ])('a file that is %s is not saved', async (_, promised, served) => {
    const { api, offer, kept, home } = await library()
    await expect(api.ebookDownload(offer(promised, { served }))).rejects.toThrow('Nothing was saved.')
    // Not even the folder is made, since saving starts only after the checks.
    expect([await kept(), readdirSync(join(home, 'Documents'))]).toEqual([[null], []])
  })

  test('an index that cannot be read just now is not wiped', async () => {
    const { api, offer, kept, dataFolder } = await library()
    await api.ebookDownload(offer(epub('one')))
    // A link in the index's place makes reading it fail. If that counted as an empty index, the
    // second download would write one without the first ebook.
    const [index, away] = [join(dataFolder, 'club-books.json'), join(tempFolder(), 'index.json')]
    renameSync(index, away)
    symlinkSync(away, index)
    await expect(api.ebookDownload(offer(epub('other')))).rejects.toThrow('could not be read just now')
    renameSync(away, index)
    expect(await kept()).toEqual([1, null])
  })

  test('the development months have ebooks that download into the data folder', async () => {
    const { api, dataFolder } = await testHost({ variables: { MRVA_CLUB_FAKE: '1', MRVA_EBOOKS_FAKE: '1' } })
    const [{ prompts }, { ebooks }] = await Promise.all([api.clubPrompts(), api.ebooksList()])
    expect(ebooks.map(({ months }) => months)).toEqual(prompts.map(({ month }) => [month]))
    expect(await api.ebookDownload(ebooks[1]!.id)).toMatchObject({ folder: join(dataFolder, 'Club Books') })
  })
})
