/*
 * Checks how texts written with Mac key signs and Finder names read on each platform. The table
 * runs every row twice, for Windows and for the Mac, and the other tests cover the lone Return
 * sign and Linux.
 */
import { expect, test } from 'vitest'
import { platformWords } from './platformWords'

test.each([
  ['Bold (⌘B)', 'Bold (Ctrl+B)'],
  ['⇧⌥⌘N or ⌘↩', 'Ctrl+Alt+Shift+N or Ctrl+Enter'],
  ['Zoom in (⌘+), out (⌘−), back (⇧Tab)', 'Zoom in (Ctrl++), out (Ctrl+−), back (Shift+Tab)'],
  ['Redo (⌘⇧Z), Replace (⌘⇧H)', 'Redo (Ctrl+Y), Replace (Ctrl+H)'],
  ['Hold ⌥ or ⇧-click (⌘)', 'Hold Alt or Shift-click (Ctrl)'],
  ['Show Published File in Finder', 'Show Published File in Folder'],
  ['Drag it there in the Finder', 'Drag it there in File Explorer'],
  ['Press Show\n  in Finder, or look in the\nFinder', 'Press Show in Folder, or look in File Explorer'],
])('words “%s” for Windows, and leaves it on a Mac', (mac, windows) => {
  expect(platformWords(mac, 'windows')).toBe(windows)
  // A row must come back unchanged here, so a Return sign without a modifier cannot stand in the
  // table.
  expect(platformWords(mac, 'mac')).toBe(mac)
})

test('names the Return key when it stands alone', () => {
  // On a Mac only the lone sign becomes a word.
  expect(platformWords('Press ↩ or ⇧↩', 'mac')).toBe('Press Return or ⇧↩')
  expect(platformWords('Press ↩ or ⇧↩', 'linux')).toBe('Press Enter or Shift+Enter')
})

test('names no particular file manager on Linux', () => {
  expect(platformWords('Its files, in Finder', 'linux')).toBe('Its files, in the file manager')
})
