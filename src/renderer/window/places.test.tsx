// The frame, with sample lines in its tables in place of the real areas.
import { act, fireEvent, screen, within } from '@testing-library/react'
import userEvent from '@testing-library/user-event'
import { expect, onTestFinished, test, vi } from 'vitest'
import { fakeAccounts } from '../../../test/support/fakeAccounts'
import { renderWindow } from '../../../test/support/renderWindow'
import type { AreaNav } from '../root/navigation'
import { viewOf } from '../root/view'
import { AREAS, BOOK_TABS, PANE_TABS } from './places'

function fill<Table extends object>(table: Table, lines: Partial<Table>): void {
  const real = { ...table }
  Object.assign(table, lines)
  onTestFinished(() => void Object.assign(table, real))
}

const says = (text: string) => () => <p>{text}</p>
const tab = (name: string | RegExp) => screen.getByRole('tab', { name })
const tabs = (list: string) =>
  within(screen.getByRole('tablist', { name: list }))
    .getAllByRole('tab')
    .map((tab) => tab.textContent?.trim())

async function framed() {
  const pick = vi.fn()
  const shelf: AreaNav = {
    tab: () => ({ label: 'Bookshelf', title: 'Your books' }),
    offered: () => true,
    rows: () => [
      { id: 'draft', label: 'Drafts', count: 2 },
      { id: 'proof', label: 'Proofs', count: 0 },
    ],
    children: { list: (_, row) => [{ id: `/${row}`, label: `A ${row}` }], pick },
  }
  const editing: AreaNav = {
    tab: () => ({ label: 'Editing', title: 'Reviews', badge: 3 }),
    offered: (root) => viewOf(root) !== 'author',
    instead: (root) => (viewOf(root) === 'author' ? 'bookshelf' : undefined),
    rows: () => [{ id: 'sent-to-me', label: 'Sent to Me' }],
  }
  const Screen = ({ row }: { row: string }) => <p>Screen of {row}</p>
  const absent = { nav: { ...shelf, offered: () => false }, Screen }
  fill(AREAS, {
    dashboard: absent,
    journals: absent,
    club: absent,
    editing: { nav: editing, Screen },
    bookshelf: { nav: shelf, Screen },
  })
  fill(BOOK_TABS, { details: { Screen: says('Fields') }, cover: { Screen: says('Canvas'), Controls: says('Layers') } })
  fill(PANE_TABS, {
    settings: { Body: says('Fonts') },
    publishing: { Body: says('Margins') },
    templates: { Body: says('Layouts') },
  })
  const main = fakeAccounts()
  main.answer({ setLayout: () => {} })
  return { main, pick, ...(await renderWindow(main)) }
}

test('areas, rows and the book’s pages lead to their screens, and the sidebar follows', async () => {
  const { root, pick } = await framed()
  expect(tabs('Areas')).toEqual(['Bookshelf', 'Editing 3'])
  expect(tabs('Tides: its pages')).toEqual(['Chapters', 'Details', 'Cover', 'Challenge'])

  await userEvent.click(tab('Cover'))
  expect(screen.getByLabelText('Sidebar')).toHaveTextContent('Layers')
  screen.getByRole('button', { name: 'Show Templates' })

  await userEvent.click(screen.getByRole('button', { name: 'Drafts: show the shelves' }))
  expect(tab('Drafts 2')).toHaveFocus()
  await userEvent.keyboard('{ArrowRight}')
  screen.getByText('Canvas')
  await userEvent.keyboard('{Enter}')
  screen.getByText('Screen of proof')
  await userEvent.click(screen.getByRole('button', { name: 'A proof' }))
  expect(pick.mock.calls[0]?.slice(1)).toEqual(['proof', '/proof'])

  act(() => root().setAreaRow('editing', 'a row that has gone'))
  await userEvent.click(tab('Editing (3 waiting)'))
  screen.getByText('Screen of sent-to-me')
  screen.getByText('The open book, “Tides”, is under Bookshelf.')
  await userEvent.click(screen.getByRole('radio', { name: 'Author' }))
  expect([root().area, tabs('Areas')]).toEqual(['bookshelf', ['Bookshelf']])
})

test('without room the last pages move into More, but never the one in front', async () => {
  vi.spyOn(Element.prototype, 'scrollWidth', 'get').mockImplementation(function (this: Element) {
    return this.querySelectorAll('[data-page]:not([hidden])').length > 2 ? 100 : 0
  })
  onTestFinished(() => void vi.restoreAllMocks())
  await framed()
  expect(tabs('Tides: its pages')).toEqual(['Chapters', 'Details'])
  await userEvent.click(screen.getByRole('button', { name: 'More' }))
  await userEvent.click(screen.getByRole('menuitem', { name: 'Cover' }))
  expect(tabs('Tides: its pages')).toEqual(['Chapters', 'Cover'])
})

test('the right pane takes the room there is, and folds at a resize without room and with the area', async () => {
  const { root, main, menu } = await framed()
  const width = () => screen.queryByLabelText('Right sidebar')?.style.getPropertyValue('--right-pane-width')
  function resize(innerWidth: number): void {
    Object.assign(window, { innerWidth })
    fireEvent(window, new Event('resize'))
  }
  resize(1200)
  await userEvent.click(screen.getByRole('button', { name: 'Show Publishing' }))
  expect(width()).toBe('340px')
  screen.getByText('Margins')
  await act(() => root().chooseView('author'))
  screen.getByText('Fonts')

  within(screen.getByLabelText('Right sidebar')).getByRole('separator').focus()
  await userEvent.keyboard('{ArrowRight}')
  expect(main.calls('setLayout').at(-1)).toEqual([{ rightPaneWidth: 324 }])

  resize(1100)
  expect(width()).toBeUndefined()
  await menu('toggle-right-pane')
  expect(width()).toBe('280px')
  await userEvent.click(tab('Details'))
  expect(width()).toBeUndefined()
})

test('Check Now asks afresh for everything, whatever fails', async () => {
  const { main } = await framed()
  const before = main.calls('accountStatus').length
  await userEvent.click(screen.getByRole('button', { name: 'Check for updates' }))
  expect(main.calls('accountStatus')).toHaveLength(before + 1)
  expect([main.calls('printSpecs').at(-1), main.calls('appSwitches').at(-1)]).toEqual([[true], [true]])
  expect(main.calls('updatesCheck')).toHaveLength(1)
  expect(screen.getByRole('button', { name: 'Check for updates' })).toBeEnabled()
})
