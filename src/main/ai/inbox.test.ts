import { existsSync, readdirSync, rmSync, symlinkSync, truncateSync, utimesSync } from 'node:fs'
import { join } from 'node:path'
import { afterEach, beforeEach, describe, expect, test, vi } from 'vitest'
import { developmentAccount } from '../../../test/support/fakeAccounts'
import { houseCopy } from '../../../test/support/shelvedBooks'
import { tempBook } from '../../../test/support/tempBook'
import { type FileTree, tempFolder } from '../../../test/support/tempFolder'
import { type TestHostOptions, testHost } from '../../../test/support/testHost'
import { openEditorReview } from '../../core/reviews/openReview'
import { fileStampNow, INBOX } from '../../shared/ai/inbox'
import { pageBlocks } from '../../shared/pageHtml/pageBlocks'
import type { OpenedReview } from '../../shared/reviews/conversation'
import { placeEdits } from '../../shared/reviews/placing/placeEdits'
import { openProject } from '../book/openBook'
import { openInboxFile } from './openInboxFile'

vi.mock('./openInboxFile', { spy: true })
vi.mock('../../core/reviews/openReview', { spy: true })

const DAY = 86_400_000
const EDIT = { page: 'Ebb', find: 'Low water', replace: 'Slack water', reason: 'Truer' }
const REVIEW = JSON.stringify({ format: 2, editor: 'Claude', edits: [EDIT] })
const details = (fields: object, from = 'Claude') => JSON.stringify({ format: 'folvane.details/1', from, fields })

const inInbox = (files: Record<string, string>) =>
  Object.fromEntries(Object.entries(files).map(([name, text]) => [`${INBOX}/${name}`, text]))

async function opened(files: FileTree = {}, options?: TestHostOptions) {
  const [book, app] = await Promise.all([tempBook({ 'Chapters/Ebb.md': 'Low water', ...files }), testHost(options)])
  await app.api.accountStatus()
  await openProject(app.host, book.root)
  /** Without their stamps. */
  function namesIn(folder: string): string[] {
    const path = join(book.root, INBOX, folder)
    return existsSync(path) ? readdirSync(path).map((name) => name.replace(/^[\dT-]{19} /, '')) : []
  }
  return { ...book, ...app, namesIn }
}

beforeEach(() => void vi.spyOn(console, 'error').mockImplementation(() => {}))
afterEach(() => {
  vi.useRealTimers()
  vi.restoreAllMocks()
})

test('an inbox that is made later is watched, and is no change of the book', async () => {
  const { write, read, window, namesIn } = await opened()
  for (const name of ['first.kvreview', 'second.KVREVIEW']) {
    write(inInbox({ [name]: REVIEW, 'notes.txt': '' }))
    await expect.poll(() => namesIn('opened')).toContain(name)
  }
  expect(window.events('review-arrived')).toMatchObject([{ edits: [EDIT] }, { edits: [EDIT] }])
  expect(JSON.stringify(window.events('book-changed'))).not.toContain('kvlettrow')
  expect(namesIn('')).toEqual(['notes.txt', 'opened'])
  expect(read('Chapters/Ebb.md')).toBe('Low water')
})

test('a highlight that was taken off stays so when its set comes again without a time, and returns with a new one', async () => {
  const { root, api, write, window } = await opened()
  const arrived = () => window.events('review-arrived') as OpenedReview[]
  async function send(remarks: string[], { letter = 'On the sea.', returnedAt = 0 } = {}) {
    const edits = remarks.map((reason) => ({ page: 'Ebb', find: 'water', reason, mark: true }))
    const name = `${arrived().length}.kvreview`
    write(inInbox({ [name]: JSON.stringify({ format: 2, editor: 'Claude', letter, returnedAt, edits }) }))
    await expect.poll(() => arrived().length).toBe(Number.parseInt(name, 10) + 1)
    return arrived().at(-1)!
  }
  const { conversationId, edits } = await send(['Salt?', 'Whose?'])
  await api.forBook(root).reviewOutcomes(conversationId, { [edits[0]!.id]: 'gone' })
  const again = await send(['Salt?', 'Whose?', 'How low?'])
  expect(again.edits.map(({ outcome }) => outcome)).toEqual(['gone', undefined, undefined])
  for (const more of [{ returnedAt: Date.now() }, { letter: 'On the sea. Once more.' }, { letter: '' }]) {
    const later = await send(['Salt?'], more)
    expect(later.edits.map(({ outcome }) => outcome)).toEqual([undefined])
  }
})

test.each([
  {
    what: 'a paragraph that is added behind a quoted sentence parts the sentences there',
    text: 'The *water* fell. Gulls came. Night.',
    changes: [
      ['water fell.', 'water fell.\n\nNobody spoke.', 'The water fell.\n\nNobody spoke. Gulls came. Night.'],
      ['Gulls came', 'Nobody spoke.\n\nGulls came', 'The water fell. Nobody spoke.\n\nGulls came. Night.'],
      ['Night.', 'Night.\n\nDawn.', 'The water fell. Gulls came. Night.\n\nDawn.'],
    ],
  },
  {
    what: 'a word that is quoted alone is still found when the author has written it once more',
    text: 'Jon rang, and nobody came for Jon. It was *late*.\n\n“Jon!”\n\n“Jon!”\n\n“Yes?”',
    typed: '\n\nLater, Jon was late.',
    changes: [
      ['Jon', 'John', 'John rang, and nobody came for'],
      ['Jon', 'John', 'rang, and nobody came for John. It was'],
      ['Jon', 'John', 'Jon rang, and nobody came for Jon. It was late.\n\n“John!”\n\n“Jon!”'],
      ['Jon', 'John', '“Jon!”\n\n“John!”\n\n“Yes?”'],
      ['late', 'dark', '. It was dark.'],
    ],
  },
])('$what', async ({ text, typed = '', changes }) => {
  const edits = changes.map(([find, replace]) => ({ page: 'Ebb', find, replace }))
  const file = inInbox({ 'a.kvreview': JSON.stringify({ format: 2, edits }) })
  const { window } = await opened({ 'Chapters/Ebb.md': text, ...file })
  await expect.poll(() => window.events('review-arrived')).toHaveLength(1)
  const [review] = window.events('review-arrived') as [OpenedReview]
  const blocks = pageBlocks(text + typed, 'markdown')
  const become = review.edits.map((edit) => placeEdits(blocks, [edit])[0])
  expect(become).toMatchObject(changes.map(([, , replace]) => ({ status: 'placed', replace })))
})

test('of equal words in a row, none is quoted with the others, since accepting one would change the next', async () => {
  const edit = { page: 'Ebb', find: 'knock', replace: 'tap' }
  const file = inInbox({ 'a.kvreview': JSON.stringify({ format: 2, edits: [edit, edit, edit] }) })
  const { window } = await opened({ 'Chapters/Ebb.md': 'She heard it, knock knock knock, and rose.', ...file })
  await expect.poll(() => window.events('review-arrived')).toMatchObject([{ edits: [edit, edit, edit] }])
})

test('a page that is renamed while a review of it is opened keeps its changes', async () => {
  const { root, write, host, api, window } = await opened()
  const { openEditorReview: open } = await vi.importActual<typeof import('../../core/reviews/openReview')>(
    '../../core/reviews/openReview',
  )
  vi.mocked(openEditorReview).mockImplementationOnce(async (...args) => {
    const review = await open(...args)
    await api.forBook(root).renameChapter('Chapters/Ebb.md', 'Neap')
    return review
  })
  write(inInbox({ 'a.kvreview': REVIEW }))
  await expect.poll(() => window.events('review-arrived')).toHaveLength(1)
  const file = 'Chapters/Neap.md'
  expect(window.events('review-arrived')).toMatchObject([{ edits: [{ file }], project: { chapters: [{ file }] } }])
  expect(host.book.get()).toMatchObject({ chapters: [{ file }] })
})

test('what waited is taken at the opening: bad files fail, proposals merge, and old opened files go', async () => {
  const old = fileStampNow(Date.now() - 31 * DAY)
  const { root, api, window, namesIn } = await opened(
    inInbox({
      '1.kvreview': '{"format": 2, "edi',
      '2.kvdetails': details({ tagline: 'First', audience: 'All' }),
      '3.kvdetails': details({ title: 'Only for a translation' }),
      '4.kvreview': REVIEW,
      '6.kvdetails': details({ tagline: 'Second' }, 'Zed'),
      [`opened/${old} old.kvreview`]: '',
      [`failed/${old} 0.kvreview`]: '',
    }),
  )
  truncateSync(join(root, INBOX, '4.kvreview'), 50 * 1024 * 1024 + 1)
  symlinkSync(join(tempFolder({ review: REVIEW }), 'review'), join(root, INBOX, '5.kvreview'))
  await expect.poll(() => namesIn('opened')).toEqual(['2.kvdetails', '6.kvdetails'])
  expect(namesIn('failed')).toEqual(['0.kvreview', '1.kvreview', '3.kvdetails', '4.kvreview', '5.kvreview'])
  expect(console.error).toHaveBeenCalledWith('inbox: 4.kvreview could not be opened:', 'too large')
  const merged = { from: 'Zed', fields: { tagline: 'Second', audience: 'All' } }
  expect(window.events('details-arrived')).toMatchObject([{ from: 'Claude' }, merged])
  expect(await api.detailsSuggested()).toMatchObject(merged)
})

test('of two proposals sent in one second, the later one stands', async () => {
  const [earlier, later] = [`${fileStampNow(0)} details ffff.kvdetails`, `${fileStampNow(0)} details 0000.kvdetails`]
  const { root, api, namesIn } = await opened(
    inInbox({ [earlier]: details({ tagline: 'Draft' }), [later]: details({ tagline: 'Corrected' }) }),
  )
  utimesSync(join(root, INBOX, earlier), 0, 0)
  await expect.poll(() => namesIn('opened')).toHaveLength(2)
  expect(await api.detailsSuggested()).toMatchObject({ fields: { tagline: 'Corrected' } })
})

describe('the hourly limit', () => {
  const three = () =>
    inInbox({
      [`opened/${fileStampNow()} 0.kvdetails`]: '',
      ...Object.fromEntries([1, 2, 3].map((number) => [`${number}.kvdetails`, details({ tagline: `${number}` })])),
    })

  test('leaves the newest files waiting, and they are taken when the hour is over', async () => {
    vi.useFakeTimers({ toFake: ['Date', 'setTimeout', 'clearTimeout'], shouldAdvanceTime: true })
    const { namesIn, host } = await opened(three(), { settings: { accounts: { local: { aiPerHour: 3 } } } })
    const looks = vi.spyOn(host.settings, 'get')
    await expect.poll(() => namesIn('')).toEqual(['3.kvdetails', 'opened'])
    // Moving the files brings one more look, which must find no room either.
    await expect.poll(() => looks.mock.calls.length).toBeGreaterThan(1)
    await vi.advanceTimersByTimeAsync(30 * 60_000)
    expect(namesIn('')).toContain('3.kvdetails')
    await expect.poll(() => vi.advanceTimersByTimeAsync(10 * 60_000).then(() => namesIn(''))).toEqual(['opened'])
  })

  test('does not hold for an editor’s account, which never chose a view', async () => {
    const email = 'ed@saltmarsh.example'
    const variables = developmentAccount(email, 'editor')
    const { namesIn } = await opened(three(), { variables, settings: { accounts: { [email]: { aiPerHour: 1 } } } })
    await expect.poll(() => namesIn('')).toEqual(['opened'])
  })
})

test('a file that cannot be moved is opened once, and moved as soon as it can be', async () => {
  const { root, write, window, namesIn } = await opened(inInbox({ opened: 'A file in the way', '1.kvreview': REVIEW }))
  await expect.poll(() => window.events('review-arrived')).toHaveLength(1)
  write(inInbox({ '2.kvreview': 'broken' }))
  await expect.poll(() => namesIn('failed')).toEqual(['2.kvreview'])
  rmSync(join(root, INBOX, 'opened'))
  write(inInbox({ '3.kvreview': 'broken' }))
  await expect.poll(() => namesIn('opened')).toEqual(['1.kvreview'])
  expect(window.events('review-arrived')).toHaveLength(1)
})

test('a set without a time that is taken again after a kill has one letter', async () => {
  const { root, window } = await opened(inInbox({ opened: 'A file in the way', '1.kvreview': REVIEW }))
  await expect.poll(() => window.events('review-arrived')).toHaveLength(1)
  const { host, window: next } = await testHost()
  await openProject(host, root)
  await expect.poll(() => next.events('review-arrived')).toHaveLength(1)
  expect(readdirSync(join(root, 'Production Notes'))).toHaveLength(1)
})

test('a file that meets a full disk waits for the next look', async () => {
  const full = Object.assign(new Error('no space left on device'), { code: 'ENOSPC' })
  vi.mocked(openInboxFile).mockClear().mockRejectedValueOnce(full)
  const { write, namesIn } = await opened(inInbox({ '1.kvreview': REVIEW }))
  await vi.waitFor(() => expect(openInboxFile).toHaveBeenCalled())
  write(inInbox({ '2.kvreview': REVIEW }))
  await expect.poll(() => namesIn('opened')).toEqual(['1.kvreview', '2.kvreview'])
})

test('a quit waits until the file being opened is filed away', async () => {
  const { write, host, shell, window, namesIn } = await opened()
  const filedAtClose = new Promise((resolve) => host.window.onClosed(() => resolve(namesIn('opened'))))
  vi.spyOn(window, 'send').mockImplementation((event) => void (event === 'review-arrived' && shell.quit()))
  write(inInbox({ '1.kvreview': REVIEW }))
  expect(await filedAtClose).toEqual(['1.kvreview'])
})

test('a house copy takes a file only with the house’s leave and the part checked out, and then straight in', async () => {
  const files = { 'a.kvdetails': details({ tagline: 'T', audience: 'All' }, 'Claude (your AI)'), 'b.kvreview': REVIEW }
  const folder = tempFolder(files)
  const open = (app: typeof text, name: string, allowed = true) =>
    openInboxFile(app.host, app.project, join(folder, name), async () => allowed)
  const [text, meta] = await Promise.all([opened(houseCopy('text').files), opened(houseCopy('details').files)])

  await expect(open(text, 'b.kvreview', false)).rejects.toThrow('AI is not allowed')
  await expect(open(text, 'a.kvdetails')).rejects.toThrow('You are not editing the Details')
  await open(text, 'b.kvreview')
  expect(text.window.events('review-arrived')).toMatchObject([{ direct: true, project: { house: { ai: ['text'] } } }])

  await open(meta, 'a.kvdetails')
  const project = { meta: { tagline: 'T' }, house: { ai: ['details'] } }
  expect(meta.window.events('house-ai-arrived')).toMatchObject([
    { project, said: 'Claude changed 2 of the Book Details.' },
  ])
})
