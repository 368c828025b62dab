/*
 * Drives a menu bar with two menus by keyboard and pointer, and checks what it reports. Leaving
 * and choosing are written into one list, so the expected arrays also prove their order: 'left'
 * comes before the chosen key, and just once even when the keys pass through both menus.
 */
import { screen } from '@testing-library/dom'
import user from '@testing-library/user-event'
import { afterEach, expect, test } from 'vitest'
import type { MenuView } from '../../frameView'
import { menuBar } from './menuBar'

const item = (label: string, more = {}) => ({ key: label, label, ...more })
const MENUS: MenuView[] = [
  item('File', { submenu: [item('Open'), 'separator', item('Print', { disabled: true }), item('Save')] }),
  item('View', { submenu: [item('Theme', { submenu: [item('Light'), item('Dark')] }), item('Reload')] }),
]

function setUp() {
  const told: string[] = []
  const bar = menuBar(
    (key) => told.push(key),
    () => told.push('left'),
  )
  bar.setMenus(MENUS)
  document.body.append(bar.element)
  return { bar, told }
}

afterEach(() => document.body.replaceChildren())

// Each case starts on Open, the first item of File. In the fifth, ArrowLeft goes round from File
// to View, Enter opens Theme, Escape returns to Theme, and ArrowDown reaches Reload.
test.each([
  ['passes over what is disabled', '{ArrowDown}{Enter}', ['left', 'Save']],
  ['goes round', '{ArrowUp}{ArrowDown}{Enter}', ['left', 'Open']],
  ['finds an item by its letter', 's{Enter}', ['left', 'Save']],
  ['reaches a submenu of the next menu', '{ArrowRight}{ArrowRight}{ArrowDown}{Enter}', ['left', 'Dark']],
  ['leaves only the submenu at Escape', '{ArrowLeft}{Enter}{Escape}{ArrowDown}{Enter}', ['left', 'Reload']],
  ['chooses nothing at Escape', '{Escape}', ['left']],
])('the keyboard %s', async (_, keys, expected) => {
  const { bar, told } = setUp()
  bar.focus()
  await user.keyboard(keys)
  expect(told).toEqual(expected)
  expect(screen.queryByRole('menu')).toBeNull()
})

test('new menus wait until the open one has closed', async () => {
  const { bar, told } = setUp()
  await user.click(screen.getByRole('menuitem', { name: 'File' }))
  bar.setMenus([item('Help', { submenu: [] })])
  await user.click(screen.getByRole('menuitem', { name: 'Save' }))
  expect(told).toEqual(['left', 'Save'])
  // A plain string would match any part of the text; the anchors prove that File and View are
  // gone.
  expect(bar.element).toHaveTextContent(/^Help$/)
})
