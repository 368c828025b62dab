/*
 * Checks which page a session shows and in what order it tells the editor, against a fake main
 * process. Each session test starts from the same open book, then reads back one shared list to
 * which the page hooks and the change callback both add, so their relative order can be compared.
 * Answers can be held back, which lets a test switch books or create a page while a request is
 * still under way. The choice of a first page is tested directly, without a session.
 */
import { expect, test, vi } from 'vitest'
import { chapterEntry, fakeBook, projectRecord } from '../../../../test/support/fakeBooks'
import { refuse } from '../../../shared/errors'
import { BookSession, type PageHooks } from './bookSession'
import { pageToOpen } from './pageToOpen'

const OTHER = projectRecord(['x', 'y'], { folder: '/books/Other', lastPage: 'y' })

/**
 * Gives a session that has already opened its book on page b. Tests may replace hooks on the
 * returned `page` afterwards, because the session holds that same object.
 */
async function reading() {
  const main = fakeBook({ a: '', b: '', c: '' }, { lastPage: 'b' })
  const told: string[] = []
  const page: PageHooks = {
    beforeLeave: async () => {},
    leave: (step) => step(),
    leaveBook: (step) => page.leave(step),
    renamed: (moves) => told.push(...moves.map(({ from, to }) => `renamed ${from} ${to}`)),
    retitled: async (file) => void told.push(`retitled ${file}`),
    forget: (file) => told.push(`forget ${file}`),
  }
  const session = new BookSession({ api: main.api, page, onChange: ({ current }) => told.push(`show ${current}`) })
  await session.start()
  // Emptied in place, since the hooks keep adding to this very array. What the start itself told
  // is thereby left out.
  told.length = 0
  const order = () => session.state.project?.chapters.map(({ file }) => file).join('')
  return { main, page, told, session, order }
}

const title = chapterEntry('title', { kind: 'title' })

// Only the first record has a page called "wanted". The others show what is chosen when the page
// asked for is missing; notes alone give null.
test.each([
  ['the page wanted', { notes: [chapterEntry('wanted')] }, 'wanted'],
  ['the first chapter, not the last page', { chapters: [title, chapterEntry('a')], lastPage: 'title' }, 'a'],
  ['the first page of a book without chapters', { chapters: [title], journal: [chapterEntry('entry')] }, 'title'],
  ['the first entry of a journal', { journal: [chapterEntry('entry')] }, 'entry'],
  ['nothing', { notes: [chapterEntry('note')] }, null],
])('a book opens on %s', (_, pages, file) => {
  expect(pageToOpen(projectRecord([], pages), 'wanted')).toBe(file)
})

test('a book opens on its last page, keeps its page when opened again, and remembers each page once', async () => {
  const { main, session } = await reading()
  await session.select('c')
  await session.open(async () => main.project())
  await session.open(async () => null)
  expect(session.state.current).toBe('c')
  expect(main.calls('rememberPage')).toEqual([['b'], ['c']])
})

test('a page that cannot be saved stops whatever would leave it, before anything is sent', async () => {
  const { main, page, session } = await reading()
  // `leaveBook` goes through `page.leave`, so this one replacement stops `openFolder` as well.
  page.leave = async () => refuse('It stays open.')
  const steps = [session.select('a'), session.openFolder(), session.deleteChapter('b'), session.renameChapter('b', 'd')]
  for (const step of steps) await expect(step).rejects.toThrow('It stays open.')
  expect([session.state.current, main.calls('openFolder'), main.calls('deleteChapter')]).toEqual(['b', [], []])
})

test('the editor hears of a rename or a deletion before it is asked for another page', async () => {
  const { main, told, session } = await reading()
  main.answer({
    renameChapter: () => ({ project: projectRecord(['a', 'd']), file: 'd', retitled: true }),
    deleteChapter: () => projectRecord(['a']),
  })
  // The record that comes back after the deletion lacks the current page d, so the session falls
  // back to a.
  await session.renameChapter('b', 'd')
  await session.deleteChapter('d')
  expect(told).toEqual(['renamed b d', 'show d', 'retitled d', 'forget d', 'show a'])
})

test.each([
  ['setPageStatus', (session: BookSession) => session.setPageStatus('a', 'done')],
  ['refreshProject', (session: BookSession) => session.refresh()],
  ['renameChapter', (session: BookSession) => session.renameChapter('x', 'z')],
  ['renameBookFolder', (session: BookSession) => session.renameBookFolder('New')],
  ['reorderChapters', (session: BookSession) => session.reorder(['c']).catch(() => {})],
  ['reopenLastFolder', (session: BookSession) => session.start()],
] as const)('a late answer to %s leaves another book alone', async (channel, ask) => {
  const { main, told, session } = await reading()
  main.answer({
    setPageStatus: main.project,
    renameChapter: () => ({ project: main.project(), file: 'z', retitled: true }),
    renameBookFolder: () => projectRecord(['a'], { folder: '/books/New' }),
  })
  // Held before the request is sent, so that the other book is open by the time the answer
  // arrives.
  const letGo = main.hold(channel)
  const asked = ask(session)
  await session.open(async () => OTHER)
  told.length = 0
  letGo()
  await asked
  expect([session.state, told]).toEqual([{ project: OTHER, current: 'y' }, []])
})

test('a renamed folder stays open on the same page', async () => {
  const { main, session } = await reading()
  main.answer({ renameBookFolder: () => projectRecord(['a', 'b'], { folder: '/books/New' }) })
  await session.renameBookFolder('New')
  expect(session.state).toMatchObject({ project: { folder: '/books/New' }, current: 'b' })
})

test('a new order shows at once, and the old one comes back when it is refused', async () => {
  const { main, session, order } = await reading()
  main.answer({
    reorderChapters: () => refuse('Invalid page order'),
    createPage: () => ({ project: projectRecord(['a', 'b', 'c', 'new']), file: 'new' }),
  })
  const letGo = main.hold('reorderChapters')
  // Listed files take their index and unlisted ones come last: c is 0, a is 2, b is 3, and
  // "unknown" matches no page.
  const asked = session.reorder(['c', 'unknown', 'a'])
  expect(order()).toBe('cab')
  // The book gains a page while the order is pending. The refusal must bring back only the order,
  // so "new" stays, and stays current.
  await session.createPage({ section: 'book', name: 'new', kind: 'chapter', text: '' })
  letGo()
  await expect(asked).rejects.toThrow('Invalid page order')
  expect([order(), session.state.current]).toEqual(['abcnew', 'new'])
})

test('a refresh that finds nothing new changes nothing, and one that misses the open page saves it first', async () => {
  const { main, page, told, session } = await reading()
  await session.refresh()
  expect(told).toEqual([])

  const leave = vi.spyOn(page, 'leave')
  // The hook `beforeLeave` writes nothing here, so the second look misses b too and the session
  // goes on to leave the page.
  delete main.disk.b
  await session.refresh()
  expect(leave).toHaveBeenCalledOnce()
  expect(told).toEqual(['forget b', 'show a'])
})
