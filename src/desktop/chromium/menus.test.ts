import { expect, test } from 'vitest'
import type { MenuItem } from '../menu'
import { chordOf, chordsOf, type KeyPress } from './chords'
import { drawMenu } from './menus'

test('a menu is drawn with single ampersands, its roles, and separators only between items', () => {
  const items: MenuItem[] = [
    { role: 'services' },
    'separator',
    { label: 'Oak && &Ivy', shortcut: 'Mod+Shift+Enter' },
    'separator',
    { role: 'hide' },
    'separator',
    { role: 'copy' },
    'separator',
  ]
  expect(drawMenu(items, false).views).toMatchObject([
    { label: 'Oak & Ivy', shortcut: 'Ctrl+Shift+Enter' },
    'separator',
    { label: 'Copy', shortcut: 'Ctrl+C' },
  ])
  expect(drawMenu(items, true).views[0]).toMatchObject({ shortcut: '⇧⌘↩' })
})

test('only what is enabled can be chosen, and the clipboard’s keys stay the browser’s', () => {
  const { byKey, byChord } = drawMenu(
    [
      { label: 'Same', id: 'first', shortcut: 'Mod+S' },
      { label: 'Same', id: 'second' },
      { label: 'Off', disabled: true, submenu: [{ label: 'Below', id: 'below', shortcut: 'Mod+B' }] },
      { role: 'paste', id: 'paste' },
    ],
    false,
  )
  expect([...byKey.values()].map(({ id }) => id)).toEqual(['first', 'second', 'paste'])
  expect([...byChord.keys()]).toEqual(['Ctrl+S'])
})

test.each<[string, Partial<KeyPress>, string, boolean]>([
  ['Caps Lock', { key: 'S', code: 'KeyS' }, 'Mod+S', true],
  ['Shift as well', { key: 'S', code: 'KeyS', shiftKey: true }, 'Mod+S', false],
  ['a Hebrew keyboard', { key: 'ד', code: 'KeyS' }, 'Mod+S', true],
  ['a German Z', { key: 'z', code: 'KeyY' }, 'Mod+Y', false],
  ['a French zero', { key: '0', code: 'Digit0', shiftKey: true }, 'Mod+0', true],
  ['the plus key', { key: '+', code: 'NumpadAdd' }, 'Mod+=', true],
  ['a dead key under Option', { key: 'Dead', code: 'KeyN', altKey: true }, 'Mod+Alt+N', true],
])('keys and shortcuts: %s', (_, press, shortcut, matches) => {
  const plain = { key: '', code: '', ctrlKey: true, altKey: false, shiftKey: false, metaKey: false }
  expect(chordsOf({ ...plain, ...press }).includes(chordOf(shortcut, false))).toBe(matches)
})
