import { act, screen, waitFor } from '@testing-library/react'
import { expect, test, vi } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { chapterFiles, historyOf, pageNames, tempBook } from '../../../test/support/tempBook'
import { DEFAULT_BOOK_STYLE } from '../../shared/bookStyle/bookStyle'
import type { Root } from '../root/store'
import {
  addChapter,
  addFrontPage,
  addFrontPages,
  addPlainPage,
  addProductionNote,
  applyBookSettings,
  rewriteCopyrightPage,
  runChapterNumbering,
} from './actions'
import { showPageMenu } from './pageChoices'

const fileOf = (name: string) => `Chapters/${name}.md`
const textOf = (root: () => Root) => root().editor.state.doc.textContent
const visit = (root: () => Root, name: string) =>
  act(() =>
    root()
      .selectPage(fileOf(name))
      .then(() => root().pageSession.shown),
  )

test.each<[string, string, (root: Root) => Promise<unknown>, string[]]>([
  ['a chapter follows the open one', 'A', addChapter, ['Title', 'A', 'Chapter 2', 'B']],
  ['a chapter goes to the end from the title page', 'Title', addChapter, ['Title', 'A', 'B', 'Chapter 3']],
  [
    'a chapter goes before the one whose menu asked',
    'B',
    (root) => showPageMenu(root, fileOf('A')),
    ['Title', 'Chapter 1', 'A', 'B'],
  ],
  ['a plain page follows any page', 'A', addPlainPage, ['Title', 'A', 'Page', 'B']],
  [
    'front pages find their order',
    'B',
    (root) => addFrontPages(root, ['copyright', 'contents']),
    ['Title', 'Copyright', 'Contents', 'A', 'B'],
  ],
])('%s', async (_, open, add, names) => {
  const keys = { order: ['Title.md', 'A.md', 'B.md'], frontMatter: { 'Title.md': 'title' } }
  const { root, window } = await renderApp({ files: chapterFiles('Title', 'A', 'B'), keys })
  window.popUpChoices.push('New Chapter Before This')
  await visit(root, open)
  await act(() => add(root()))
  expect(pageNames(root().project!)).toEqual(names)
  expect(root().current).toBe(fileOf(names.find((name) => !keys.order.includes(`${name}.md`))!))
})

test.each([[['Chapter 1', 'Chapter 2', 'Chapter 3']], [['1', '2 Ebb', 'CHAPTER III']]])(
  'a chapter between %j takes a number that none has, and says how to put them in order',
  async (names) => {
    const { root } = await renderApp({
      files: chapterFiles(...names),
      keys: { order: names.map((name) => `${name}.md`) },
    })
    await visit(root, names[0]!)
    await act(() => addChapter(root()))
    expect(pageNames(root().project!)).toEqual([names[0], 'Chapter 4', ...names.slice(1)])
    expect(textOf(root)).toBe('Chapter 4')
    expect(root().goodNews).toMatch(/^“Chapter 4” has the first number that was free/)
  },
)

test.each<[string, (root: Root) => Promise<unknown>]>([
  ['Chapter 2', addChapter],
  ['Prologue', (root) => addFrontPage(root, 'prologue')],
  ['Themes', (root) => addProductionNote(root, 'themes')],
])('the first words typed on the new page “%s” do not go into its title', async (title, add) => {
  const { root } = await renderApp({ files: chapterFiles('A') })
  await act(() => add(root()))
  act(() => void root().editor.commands.insertContent('Rain'))
  expect(root().editor.state.doc.firstChild?.textContent).toBe(title)
})

const SWAPPED = {
  files: { [fileOf('Chapter 2')]: '# Chapter 2\n\nEbb\n', [fileOf('Chapter 1')]: '# Chapter 1\n\nFlood\n' },
  keys: { order: ['Chapter 2.md', 'Chapter 1.md'] },
}

test.each([false, true])('chapters that trade names keep their words, open or parked (failing: %s)', async (fails) => {
  const { root, shell, book, type } = await renderApp(SWAPPED)
  await visit(root, 'Chapter 1')
  await visit(root, 'Chapter 2')
  shell.boxAnswers.push('Renumber')
  const { api } = root().bookSession
  const renumber = api.renumberChapters
  if (fails) api.renumberChapters = () => renumber().then(() => Promise.reject(new Error('Half done.')))
  const outcome = await act(() => runChapterNumbering(root(), 'renumber-chapters').catch(String))
  expect(outcome ?? root().goodNews).toMatch(fails ? 'Half done.' : 'Renumbered 2 chapters')
  if (!fails) expect(root().current).toBe(fileOf('Chapter 1'))

  await visit(root, 'Chapter 1')
  expect(textOf(root)).toBe('Chapter 1Ebb')
  await visit(root, 'Chapter 2')
  expect(textOf(root)).toBe('Chapter 2Flood')
  type('x')
  await act(root().beforeLeave)
  expect(book.read(fileOf('Chapter 1'))).toBe('# Chapter 1\n\nEbb\n')
})

test('turning the numbers off offers titles once, and the last of the settings made meanwhile holds', async () => {
  const { root, shell, book } = await renderApp({
    files: chapterFiles('Ebb', 'Flood'),
    keys: { style: { chapterNumbers: 'number' } },
  })
  const { pageSetup, style } = root().project!
  const off = { ...style, chapterNumbers: 'none' as const }
  shell.boxAnswers.push('Write Their Names In')
  await act(() =>
    Promise.all([
      applyBookSettings(root(), pageSetup, off),
      applyBookSettings(root(), { ...pageSetup, fontSize: '14pt' }, off),
    ]),
  )
  expect(shell.boxes).toHaveLength(1)
  expect(root().goodNews).toMatch('2 chapters took their names as their titles')
  expect(textOf(root)).toBe('Ebbtext of Ebb')
  expect(book.stored().pageSetup).toMatchObject({ fontSize: '14pt' })
})

test('titles that cannot be written are told of, and the settings hold all the same', async () => {
  const { root } = await renderApp({ files: chapterFiles('Ebb'), keys: { style: { chapterNumbers: 'number' } } })
  const failure = '“Ebb” could not be given its title: the disk is full.'
  vi.spyOn(root().bookSession.api, 'titleUntitledChapters').mockRejectedValue(new Error(failure))
  const { pageSetup, style } = root().project!
  await act(() => applyBookSettings(root(), pageSetup, { ...style, chapterNumbers: 'none' }))
  expect(root().project?.style.chapterNumbers).toBe('none')
  expect(root().notice).toBe(failure)
})

test('settings that are applied after another book has opened change neither book', async () => {
  const files = chapterFiles('Ebb')
  const other = await tempBook(files)
  const { root, shell, book } = await renderApp({ files, keys: { style: { chapterNumbers: 'number' } } })
  const { pageSetup, style } = root().project!
  let answer!: (button: string) => void
  shell.boxAnswers.push(new Promise((resolve) => (answer = resolve)))
  const applied = applyBookSettings(root(), pageSetup, { ...style, chapterNumbers: 'none', dropCap: 3 })
  await waitFor(() => expect(shell.boxes).toHaveLength(1))
  shell.openAnswers.push([other.root])
  await act(() => root().openFolder())
  answer('Write Their Names In')
  await act(() => expect(applied).rejects.toThrow())
  expect(root().project?.folder).toBe(other.root)
  expect(JSON.stringify([root().project?.style, other.stored(), book.stored()])).not.toMatch('dropCap')
})

function withCopyright(text: string) {
  const files = { [fileOf('Copyright')]: text, ...chapterFiles('Ebb') }
  return renderApp({ files, keys: { frontMatter: { 'Copyright.md': 'copyright' } } })
}

test.each([
  ['All rights reserved.', true],
  ['{{copyright}} All rights reserved.', false],
  ['Printed in Leith.', false],
])('a change of the public-domain mark over “%s” rewrites: %s', async (text, rewrites) => {
  const { root, book } = await withCopyright(text)
  await visit(root, 'Copyright')
  await visit(root, 'Ebb')
  await act(() => rewriteCopyrightPage(root(), true))
  expect(book.read(fileOf('Copyright')) !== text).toBe(rewrites)
  expect((await historyOf(book.root, fileOf('Copyright'))).includes(text)).toBe(rewrites)
  await visit(root, 'Copyright')
  expect(textOf(root) === 'All rights reserved.').toBe(false)
})

test('a copyright page that cannot be written says so, and no good news', async () => {
  const { root } = await withCopyright('Mine.')
  vi.spyOn(root().bookSession.api, 'saveChapter').mockResolvedValue({ ok: false, error: 'The disk is full.' })
  await act(() => expect(rewriteCopyrightPage(root())).rejects.toThrow('The disk is full.'))
  expect(root().goodNews).toBeNull()
})

test('Move to Trash asks twice, names the file beside its number now, and either no keeps the page', async () => {
  const keys = { order: ['Chapter Two.md', 'Flood.md'], style: { ...DEFAULT_BOOK_STYLE, chapterNumbers: 'number' } }
  const { root, shell, menu } = await renderApp({ files: chapterFiles('Chapter Two', 'Flood'), keys })
  for (const [first, second] of [['Cancel'], ['Move to Trash', 'Cancel'], ['Move to Trash', 'Move to Trash']]) {
    expect(shell.trashed).toEqual([])
    await menu('trash-page')
    expect(screen.getByRole('dialog')).toHaveTextContent(
      '“Chapter 1” goes to this computer’s Trash, where its file is called “Chapter Two”.',
    )
    if (second) shell.boxAnswers.push(second)
    await act(async () => screen.getByRole('button', { name: first }).click())
    await waitFor(() => expect([shell.boxAnswers.length, root().editor.isEditable]).toEqual([0, true]))
  }
  await waitFor(() => expect(textOf(root)).toBe('text of Flood'))
  expect(shell.boxes.at(-1)?.message).toBe('Move “Chapter Two” to the Trash?')
})
