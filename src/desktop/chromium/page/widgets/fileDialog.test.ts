import { posix } from 'node:path'
import { fireEvent, screen } from '@testing-library/dom'
import user from '@testing-library/user-event'
import { afterEach, beforeAll, expect, test } from 'vitest'
import type { OpenDialog } from '../../../port'
import type { Disk } from '../../frameView'
import { showOpenDialog, showSaveDialog } from './fileDialog'

/**
 * `Book 10` comes before `Book 2`, and the disk lists files before folders: any other order on
 * screen is the dialog's work.
 */
const FOLDERS = ['/home', '/home/Book 10', '/home/Book 2']
const FILES = ['/home/a.png', '/home/b.png', '/home/notes.txt', '/home/Book 2/c.png']

const disk: Disk = {
  places: async () => [{ name: 'Home', path: '/home' }],
  list: async (folder) => ({
    trail: [{ name: posix.basename(folder), path: folder }],
    entries: [...FILES, ...FOLDERS]
      .filter((path) => posix.dirname(path) === folder)
      .map((path) => ({ name: posix.basename(path), path, isFolder: FOLDERS.includes(path), modified: 0, bytes: 1 })),
  }),
  // `~` becomes `/home` in both parts, and a typed path that is absolute replaces the folder.
  async find(folder, typed) {
    const path = posix.resolve(...[folder, typed].map((part) => part.replace(/^~/, '/home')))
    const is = FOLDERS.includes(path) ? 'folder' : FILES.includes(path) ? 'file' : 'nothing'
    return { path, parent: posix.dirname(path), name: posix.basename(path), is }
  },
  makeFolder: async (parent, name) => `${parent}/${name}`,
}

const filters = [{ name: 'Images', extensions: ['png'] }]

beforeAll(() => {
  // jsdom has no modal dialogs and no layout.
  HTMLDialogElement.prototype.showModal = function () {
    this.open = true
    // A browser focuses the `autofocus` element of a modal dialog. Without this, `user.keyboard`
    // would not type into the name.
    for (const element of this.querySelectorAll<HTMLElement>('input, button')) if (element.autofocus) element.focus()
  }
  HTMLDialogElement.prototype.close = () => {}
  Element.prototype.scrollIntoView = () => {}
})

// A dialog left in the body would give the next `findByText` two matches, and it would fail.
afterEach(() => document.body.replaceChildren())

/**
 * From the name past New Folder and Cancel to Open. With filters, their select would be one more
 * stop.
 */
const OPEN = '{Tab}{Tab}{Tab}{Enter}'

// In the row with `Book 2`, the first Enter walks into the folder and empties the name, so `c.png`
// starts afresh.
test.each<[string, Partial<OpenDialog>, string, string[]]>([
  ['the folder in view', { pick: 'folder' }, '{Enter}', ['/home']],
  ['a typed path', { pick: 'folder' }, '~/Book 2{Enter}', ['/home/Book 2']],
  ['the selected folder, numbers in order', { pick: 'folder' }, `{ArrowDown}{ArrowDown}{Tab}${OPEN}`, ['/home/Book 2']],
  ['a file in a typed folder', { pick: 'file' }, 'Book 2{Enter}c.png{Enter}', ['/home/Book 2/c.png']],
  [
    'several files, only of the filter',
    { pick: 'file', many: true, filters },
    '{ArrowDown}{End}{Shift>}{ArrowUp}{/Shift}{Enter}',
    ['/home/a.png', '/home/b.png'],
  ],
])('opening answers %s', async (_, options, keys, paths) => {
  // `/gone` is not on this disk, so the dialog falls back to `/home`.
  const answer = showOpenDialog({ title: 'Open', pick: 'file', startAt: '/gone', ...options }, disk)
  await screen.findByText('Book 10')
  await user.keyboard(keys)
  expect(await answer).toEqual(paths)
})

test('saving adds the ending, and asks before it replaces a file', async () => {
  const answer = showSaveDialog({ title: 'Save', path: '/home/new.png', filters }, disk)
  await screen.findByText('Book 10')
  await user.clear(screen.getByLabelText('Name'))
  // `a` becomes `a.png`, which exists. Keeping that file leaves the dialog open with `a` in the
  // field.
  await user.keyboard('a{Enter}')
  await user.click(await screen.findByRole('button', { name: 'Keep It' }))
  // This makes the name `a/z`, and there is no folder `/home/a`.
  await user.type(screen.getByLabelText('Name'), '/z{Enter}')
  expect(await screen.findByRole('alert')).toHaveTextContent('The folder in that name is not there.')
  await user.keyboard('{Backspace}{Backspace}2')
  expect(screen.queryByRole('alert')).toBeNull()
  await user.keyboard('{Enter}')
  expect(await answer).toBe('/home/a2.png')
})

test('the arrows by which an input method offers its words leave the name alone', async () => {
  void showSaveDialog({ title: 'Save', path: '/home/new.png', filters }, disk)
  await screen.findByText('Book 10')
  const name = screen.getByLabelText('Name')
  // Outside a composition, ArrowDown would move the focus to the list and Enter would accept the
  // name.
  for (const key of ['ArrowDown', 'Enter']) fireEvent.keyDown(name, { key, isComposing: true })
  expect(name).toHaveFocus()
})
