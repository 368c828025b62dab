import { act, screen } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, test } from 'vitest'
import { fakeBook } from '../../../test/support/fakeBooks'
import { renderWindow } from '../../../test/support/renderWindow'
import type { ProjectRecord } from '../../shared/book/project'

const book = (more?: Partial<ProjectRecord>) => fakeBook({ 'Ebb.md': 'Low water\n' }, more)

test('behind an area the page is saved, hidden and out of the menu’s reach, and comes back as it was', async () => {
  const main = book()
  const { root, type, menu } = await renderWindow(main)
  const page = screen.getByLabelText('Page text')
  type('A')
  await act(() => root().goToArea('details'))
  expect(main.disk['Ebb.md']).toBe('ALow water\n')
  expect(page).toBeInTheDocument()
  expect(page).not.toBeVisible()
  expect([screen.queryByRole('toolbar'), screen.queryByText('Pick a page')]).toEqual([null, null])
  await menu('undo')

  await userEvent.click(screen.getByRole('button', { name: 'Ebb' }))
  expect(page).toBeVisible()
  expect(page).toHaveTextContent('ALow water')
  await menu('undo')
  expect(page).not.toHaveTextContent('ALow water')
})

test.each([
  ['history', 'find'],
  ['help', 'replace'],
  ['help', 'find-next'],
] as const)('what %s opens keeps the keyboard when %s is chosen', async (opener, command) => {
  const main = book()
  main.answer({ listSnapshots: () => [] })
  const { menu } = await renderWindow(main)
  await menu(opener)
  const dialog = await screen.findByRole('dialog')
  await menu(command)
  expect(dialog).toContainElement(document.activeElement as HTMLElement)
})

test('a page that cannot be saved stays in front', async () => {
  const main = book()
  const { root, type } = await renderWindow(main)
  main.answer({ saveChapter: () => ({ ok: false, error: 'The disk is full.' }) })
  type('A')
  await act(() => expect(root().goToArea('club')).rejects.toThrow('so it stays open'))
  expect(root().area).toBeNull()
})

test.each([
  ['draft', {}],
  ['proof', { shelf: { is: 'proof' } }],
  ['translations', { shelf: { is: 'proof' }, translation: {} }],
  ['archived', { shelf: { is: 'archived' }, translation: {} }],
  ['draft', { shelf: { is: 'proof' }, journalOnly: true }],
])('the Bookshelf opens on the row %s for the book %j', async (row, more) => {
  const { root } = await renderWindow(book(more as Partial<ProjectRecord>))
  await act(() => root().chooseArea('bookshelf'))
  expect([root().area, root().rowsByArea.bookshelf]).toEqual(['bookshelf', row])
  await act(() => root().showBookPage())
  expect(root().area).toBeNull()
})

test('the rows are there at the next start, but for the house’s', async () => {
  const { root } = await renderWindow(book())
  root().setAreaRow('club', 'earlier')
  root().setAreaRow('managed', 'team')
  const { club, managed } = (await renderWindow(book())).root().rowsByArea
  expect([club, managed]).toEqual(['earlier', undefined])
})
