import { act, fireEvent, screen, waitFor } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test, vi } from 'vitest'
import { renderApp } from '../../../test/support/renderApp'
import { chapterFiles, pageNames } from '../../../test/support/tempBook'
import { addFrontPages } from '../pages/actions'
import { namesOf } from '../pages/state'

const NAMES = ['Title', 'Contents', 'Part One', 'Ebb', 'Flood', 'Part Two', 'Chapter 9']
const keys = {
  order: NAMES.map((name) => `${name}.md`),
  frontMatter: { 'Title.md': 'title', 'Contents.md': 'contents' },
  parts: ['Part One.md', 'Part Two.md'],
}

function arranging(stored = '{"front":false,"book":false}', more = {}) {
  localStorage.setItem('sidebar.collapsed', stored)
  return renderApp({ files: chapterFiles(...NAMES), keys: { ...keys, ...more } })
}

const button = (name: string) => screen.getByRole('button', { name })
const listed = () => [...document.querySelectorAll('.sidebar .name')].map((name) => name.textContent)

const startDrag = (name: string) => fireEvent.dragStart(button(name), { dataTransfer: { setData() {} } })

/** jsdom gives every row a height of 0, so a drop lands after the row. */
function dropOn(name: string): void {
  for (const type of ['dragover', 'drop'])
    fireEvent(button(name), new MouseEvent(type, { bubbles: true, cancelable: true, clientY: 1 }))
}

function drag(name: string, over: string): void {
  startDrag(name)
  dropOn(over)
  fireEvent.dragEnd(button(name))
}

test('broken storage gives the starting folds; a folded part hides its pages but the open one', async () => {
  const { book } = await arranging('{"book":', { style: { chapterNumbers: 'roman', chapterNumberLabel: true } })
  expect(listed()).toEqual([])
  await userEvent.click(button('Chapters'))
  await userEvent.click(button('Fold Part One shut'))
  expect(listed()).toEqual(['Part One', 'Ebb', 'Part Two', 'Chapter III'])
  expect(localStorage.getItem('sidebar.collapsed')).toBe('{"book":false}')
  expect(localStorage.getItem(`sidebar.folded:${book.root}`)).toBe('["Chapters/Part One.md"]')
})

test('pages are dragged only among their like, and a refused order springs back', async () => {
  const { root } = await arranging()
  const send = vi.spyOn(root().bookSession.api, 'reorderChapters')
  drag('Ebb', 'Title')
  drag('Flood', 'Ebb')
  expect(send).not.toHaveBeenCalled()

  drag('Ebb', 'Part Two')
  const order = ['Title', 'Contents', 'Part One', 'Flood', 'Part Two', 'Ebb', 'Chapter 9']
  await waitFor(() => expect(listed()).toEqual(order))
  expect(pageNames(await act(() => send.mock.results[0]!.value))).toEqual(order)

  send.mockRejectedValue(new Error('The disk is full.'))
  const reversed = root()
    .project!.chapters.map(({ file }) => file)
    .reverse()
  await act(() => expect(root().bookSession.reorder(reversed)).rejects.toThrow('The disk is full.'))
  expect(listed()).toEqual(order)
})

test('a page that is renamed keeps its row, with the focus and the drag on it', async () => {
  const { book, root } = await arranging()
  act(() => button('Ebb').focus())
  startDrag('Ebb')
  await act(() => root().bookSession.renameChapter('Chapters/Ebb.md', 'Neap'))
  expect(button('Neap')).toHaveFocus()
  // It gets another name as it is dropped.
  const renamed = namesOf(root()).renameWithHeading('Chapters/Neap.md', 'Spring')
  dropOn('Part Two')
  await act(() => renamed)
  const order = ['Title', 'Contents', 'Part One', 'Flood', 'Part Two', 'Spring', 'Chapter 9']
  await waitFor(() => expect(JSON.parse(book.read('book.json')).order).toEqual(order.map((name) => `${name}.md`)))
  await waitFor(() => expect(listed()).toEqual(order))
})

test('the line that shows where a page would go leaves the list with the pointer', async () => {
  await arranging()
  startDrag('Ebb')
  fireEvent(button('Flood'), new MouseEvent('dragover', { bubbles: true, clientY: 1 }))
  const line = () => document.querySelector('.sidebar .drop-after')
  expect(line()).toHaveTextContent('Flood')
  fireEvent(button('Flood'), new MouseEvent('dragleave', { bubbles: true, relatedTarget: document.body }))
  expect(line()).toBeNull()
})

test.each([
  ['Neap{Escape}', 'Ebb'],
  ['   {Enter}', 'Ebb'],
  [' Neap {Tab}', 'Neap'],
])('typing “%s” over a name leaves “%s”', async (typed, name) => {
  const { root } = await arranging()
  await userEvent.dblClick(button('Ebb'))
  await waitFor(() => expect(screen.getByLabelText('Page name')).toHaveFocus())
  await userEvent.keyboard(typed)
  await screen.findByRole('button', { name })
  await act(root().beforeLeave)
  expect(root().current).toBe(`Chapters/${name}.md`)
})

test.each<[string, (app: Awaited<ReturnType<typeof arranging>>) => unknown, string]>([
  ['a new section is asked for', ({ menu }) => menu('new-section'), 'Ebb,New Section,Neap'],
  ['a new chapter is asked for', ({ menu }) => menu('new-chapter'), 'Neap,Chapter 3,Part Two'],
  ['the dashboard comes', ({ menu }) => menu('dashboard'), 'Ebb,Neap,Part Two'],
  ['the sidebar goes', ({ root }) => act(() => root().toggleSidebar()), 'Ebb,Neap,Part Two'],
  ['the window closes', ({ host }) => act(async () => host.window.send('onFlushAndClose', undefined)), 'Ebb,Neap,Part'],
  [
    'its page goes to the Trash',
    async ({ menu, shell }) => {
      shell.boxAnswers.push('Move to Trash')
      await menu('trash-page')
      await userEvent.click(button('Move to Trash'))
    },
    'Ebb,Part Two',
  ],
])('a name half typed is taken when %s', async (_, happens, pages) => {
  const app = await arranging()
  await userEvent.dblClick(button('Flood'))
  await waitFor(() => expect(screen.getByLabelText('Page name')).toHaveFocus())
  await userEvent.keyboard('Neap')
  await happens(app)
  await waitFor(() => expect(pageNames(app.root().project!).join()).toContain(pages))
  if (pages.includes('Section')) await waitFor(() => expect(screen.getByLabelText('Page name')).toHaveFocus())
})

test('a new section stands before the open chapter with its name ready to type, also in a folded sidebar', async () => {
  const { root, menu } = await arranging('{"printed":true}')
  await menu('new-section')
  await waitFor(() => expect(screen.getByLabelText('Page name')).toHaveFocus())
  await userEvent.keyboard('Slack{Enter}')
  await waitFor(() => expect(listed().slice(0, 3)).toEqual(['Part One', 'Slack', 'Ebb']))
  expect(root().editor.getText()).toMatch(/^Slack/)
})

test('a page shows in its new place, also when that was folded', async () => {
  const { root } = await arranging('{"book":false}')
  await act(() => root().bookSession.setPageKind('Chapters/Ebb.md', 'prologue'))
  await act(() => root().bookSession.movePage('Chapters/Flood.md', 'notes'))
  expect(listed()).toEqual(['Flood', 'Title', 'Contents', 'Ebb', 'Part One', 'Part Two', 'Chapter 9'])
})

test('the front pages that are missing are offered, and only those', async () => {
  await arranging()
  await userEvent.click(button('Add a front-matter page'))
  expect(screen.getAllByRole('menuitem').map((item) => item.textContent)).toEqual([
    'Copyright',
    'Dedication',
    'Epigraph',
    'Prologue',
  ])
  screen.getByText(/^This book has no Copyright or Epigraph page yet/)
  await userEvent.click(button('Add These Pages'))
  await waitFor(() => expect(screen.getByRole('button', { current: 'page' })).toHaveTextContent('Copyright'))
  await waitFor(() => expect(listed().slice(0, 4)).toEqual(['Title', 'Copyright', 'Epigraph', 'Contents']))
})

test('of a single missing page it is not said that they fill themselves in', async () => {
  const { root } = await arranging()
  await act(() => addFrontPages(root(), ['copyright']))
  screen.getByText('This book has no Epigraph page yet.')
  button('Add This Page')
})

// The last one: the window remembers that the author has an input method.
test('a name that is opened for typing stays open for an input method while its page is still on its way', async () => {
  const { root, type, window } = await arranging()
  fireEvent.compositionStart(document.body)
  type('A')
  const { request } = window.transport
  let letSave = () => {}
  const late = new Promise<void>((resolve) => (letSave = resolve))
  const send = vi.spyOn(window.transport, 'request').mockImplementation(async (channel, args) => {
    if (args[1] === 'save-chapter') await late
    return request(channel, args)
  })
  await userEvent.dblClick(button('Flood'))
  await waitFor(() => expect(send.mock.calls.map(([, args]) => args[1])).toContain('save-chapter'))
  await act(async () => letSave())
  await act(() => root().pageSession.released())
  await waitFor(() => expect(screen.getByLabelText('Page name')).toHaveFocus())
})
