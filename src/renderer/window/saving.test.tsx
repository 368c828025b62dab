import { readdirSync, renameSync, rmSync } from 'node:fs'
import { join } from 'node:path'
import { act, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { settling } from '../../../test/support/renderWindow'
import { historyOf, tempBook } from '../../../test/support/tempBook'
import { testHost } from '../../../test/support/testHost'
import { inBookTurn } from '../../core/book/bookTurn'
import type { BookMeta } from '../../shared/book/details/details'

const ONE = 'Chapters/One.md'
const TWO = 'Chapters/Two.md'
const files = { [ONE]: 'Alpha\n' }

test('another book opens only once all unsaved work is in the book that it belongs to', async () => {
  const [{ root, shell, book }, other] = await Promise.all([renderApp({ files }), tempBook(files)])
  const refusal = vi.fn().mockRejectedValueOnce(new Error('The disk is full.'))
  const details = root().unsavedWork.autosave<BookMeta>('details', book.root, {
    delay: 60_000,
    save: async (meta, api) => (await refusal()) ?? api.setBookMeta(meta),
  })
  details.set({ ...book.project.meta, title: 'Tides' })
  shell.openAnswers.push([other.root])

  await expect(root().openFolder()).rejects.toThrow('so the book stays open. The disk is full.')
  expect(root().project?.folder).toBe(book.root)
  await act(root().openFolder)
  expect(root().project).toMatchObject({ folder: other.root, meta: other.project.meta })
  expect(book.stored().meta).toMatchObject({ title: 'Tides' })
})

test('words in conflict with their file are in History before the author is asked to close anyway', async () => {
  const { shell, window, book, type } = await renderApp({ files })
  type('Mine. ')
  book.write({ [ONE]: 'Theirs\n' })
  shell.boxAnswers.push('Close Anyway')
  window.close()
  await vi.waitFor(() => expect(window.closed).toBe(true))
  expect([book.read(ONE), await historyOf(book.root, ONE)]).toEqual(['Theirs\n', ['Mine. Alpha\n']])
  expect(shell.boxes[0]?.detail).toContain('Your version is kept in the page’s History.')
})

test.each(['a dialog', 'another window'])('under %s the menu saves the page, but changes no page', async (cover) => {
  const { root, shell, window, book, type } = await renderApp({ files })
  type('Mine. ')
  const front = cover === 'a dialog' ? window : await shell.openWindow({ ...window.options, page: 'proof' })
  if (cover === 'a dialog') await settling(() => root().openDialog('profile'))
  for (const item of ['Undo', 'New Chapter', 'New Journal Entry', 'Save'])
    await settling(() => shell.chooseMenuItem(item, front))
  await expect.poll(() => book.read(ONE)).toBe('Mine. Alpha\n')
  await act(() => root().bookSession.refresh())
  expect(root().project).toMatchObject({ chapters: [{ file: ONE }], journal: [] })

  act(root().closeDialog)
  await settling(() => shell.chooseMenuItem('Undo', window))
  expect(root().editor.state.doc.textContent).toBe('Alpha')
})

test.each(['open', 'parked'])(
  'saved words go to History when another program overwrites their %s page',
  async (how) => {
    const { root, book, type } = await renderApp({ files: { ...files, [TWO]: '' } })
    type('Mine. ')
    await act(() => (how === 'open' ? root().beforeLeave() : root().selectPage(TWO)))
    book.write({ [ONE]: 'Theirs\n' })
    await act(() => root().pageSession.checkDisk())
    const history = ['Mine. Alpha\n', 'Alpha\n']
    await waitFor(async () => expect(await historyOf(book.root, ONE)).toEqual(history))

    await act(() => root().selectPage(ONE))
    await waitFor(() => expect(root().editor.state.doc.textContent).toBe('Theirs'))
    expect(await historyOf(book.root, ONE)).toEqual(history)
  },
)

test('an author who writes in a page that another computer renames is told that the book has it twice', async () => {
  const { root, book, type } = await renderApp({ files })
  type('Mine. ')
  renameSync(join(book.root, ONE), join(book.root, TWO))
  await act(() => root().bookSession.refresh())
  expect([book.read(ONE), book.read(TWO)]).toEqual(['Mine. Alpha\n', 'Alpha\n'])
  expect(root().notice).toMatch(
    /^The page “One” was moved, renamed or deleted outside .* your book now has it twice\.$/,
  )
})

test('a page whose file has gone is told of by the number that its chapter has in the sidebar', async () => {
  const order = ['1.md', '3.md', '2.md']
  const chapters = Object.fromEntries(order.map((name) => [`Chapters/${name}`, 'Alpha\n']))
  const json = JSON.stringify({ order, style: { chapterNumbers: 'number' } })
  const { root, book } = await renderApp({ files: { ...chapters, 'book.json': json } })
  await act(() => root().selectPage('Chapters/2.md'))
  rmSync(join(book.root, 'Chapters/2.md'))
  await act(() => root().bookSession.refresh())
  expect(root().notice).toMatch(/^The page “Chapter 3” \(the file “2”\) is gone/)
})

test('a damaged book.json is told once, with the name of its copy', async () => {
  const { root, book } = await renderApp({ files })
  book.write({ 'book.json': '{ "order": [' })
  await act(() => root().bookSession.refresh())
  const copy = readdirSync(book.root).find((name) => name.includes('unreadable'))
  expect(screen.getByRole('alert')).toHaveTextContent(`as “${copy}”`)
  act(() => root().showNotice(null))
  await act(() => root().bookSession.setPageStatus(ONE, 'done'))
  expect(root().notice).toBeNull()
})

test('the reason of a failed save stands over the page until it is saved', async () => {
  const { root, book, type } = await renderApp({ files })
  book.write({ '.kvlettrow/recovery': 'in the way' })
  type('Mine. ')
  await act(() => root().pageSession.flush())
  expect(screen.getByRole('alert')).toHaveTextContent(`The app keeps trying. ${root().saveError}`)
  rmSync(join(book.root, '.kvlettrow/recovery'))
  await act(() => root().pageSession.flush())
  expect(screen.queryByRole('alert')).toBeNull()
})

test('after a start without the last book’s folder, its author is told where it was', async () => {
  const [last, book] = await Promise.all([testHost(), tempBook(files)])
  await last.host.settings.update({ lastFolder: book.root, shelf: [book.root] })
  renameSync(book.root, `${book.root} moved`)

  const { root } = await renderApp({ home: last.home })
  expect(await screen.findByRole('alert')).toHaveTextContent(`not where it was (${book.root})`)
  expect(root().project).toBeNull()
})

test('a last book that takes long to open is told of until it is there', async () => {
  const [last, book] = await Promise.all([testHost(), tempBook(files)])
  await last.host.settings.update({ lastFolder: book.root })
  book.write({ '.kvlettrow/unfinished.json': '{ "is": "renumbering" }' })
  let goOn = () => {}
  void inBookTurn(book.root, () => new Promise<void>((resolve) => (goOn = resolve)))

  const started = renderApp({ home: last.home })
  expect(await screen.findByRole('alert')).toHaveTextContent('still being opened')
  goOn()
  const { root } = await started
  await waitFor(() => expect([root().project?.folder, root().notice]).toEqual([book.root, null]))
})

test('after a start that never drew its page the book stays closed, until it has been opened by hand', async () => {
  const [hung, book] = await Promise.all([testHost(), tempBook(files)])
  await hung.host.settings.update({ lastFolder: book.root })
  await hung.api.reopenLastFolder()

  const { root, shell, api } = await renderApp({ home: hung.home })
  expect(await screen.findByRole('alert')).toHaveTextContent('did not finish opening last time')
  expect(root().project).toBeNull()
  shell.openAnswers.push([book.root])
  await act(root().openFolder)
  await waitFor(() => api.reopenLastFolder())
})
