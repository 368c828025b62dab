import { expect, test } from 'vitest'
import { findItem, menuEntries } from '../../../test/support/memoryShell'
import type { MenuEntry } from '../../desktop/menu'
import { cleanMenuView, EVERYTHING } from '../../shared/shell/menu'
import { buildMenu, type MenuActions, type MenuState } from './buildMenu'

function menuOf(state: Partial<MenuState>) {
  return buildMenu({} as MenuActions, {
    view: EVERYTHING,
    theme: 'system',
    textSize: 1.3,
    platform: 'windows',
    packaged: false,
    ...state,
  })
}

/** The commands that a view adds to an author's plain menu, and those that it disables. */
function difference(view: unknown, noOutput = false) {
  const plain = menuOf({ view: cleanMenuView({}) })
  const items = menuEntries(menuOf({ view: { ...cleanMenuView(view), noOutput } }))
  const ids = (chosen: MenuEntry[]) => chosen.map((item) => item.id).join(' ')
  return [ids(items.filter(({ id }) => id && !findItem(plain, id))), ids(items.filter((item) => item.disabled))]
}

const SENDING = 'send-to-editor sent-copies open-word-review'

test.each([
  [undefined, '', ''],
  [{ edition: 'Editor', publisher: 1, received: 'yes', noOutput: true }, '', ''],
  [EVERYTHING, 'merge-author-names prepare return-to-author send-to-author', ''],
  [{ received: true }, 'return-to-author', SENDING],
  [
    { received: true, returnClosed: true, publisher: true, translate: true, requestEditing: true },
    'publish-template make-translation submit-for-review editing-requests return-to-author',
    `publish-template make-translation submit-for-review ${SENDING} return-to-author`,
  ],
  [{ requestEditing: true, house: true }, 'submit-for-review editing-requests', 'submit-for-review'],
  [{ editingRequests: true, chooseView: true }, 'editing-requests toggle-edition', ''],
  [{ translate: true, compare: true }, 'make-translation compare-original', 'compare-original'],
  [{ translate: true, compare: true, translation: true }, 'make-translation compare-original', 'make-translation'],
])('the view %j', (view, added, disabled) => {
  expect(difference(view)).toEqual([added, disabled])
})

test('without output, only what makes files is disabled', () => {
  expect(difference({}, true)).toEqual(['', 'print proof kindle-proof export-docx publish'])
})

test.each([
  [' Oak\n& Ivy ', 'Return to Oak && Ivy…'],
  ['', 'Return to Pellow Press…'],
])('a copy of the house %j', (houseName, label) => {
  const view = cleanMenuView({ received: true, house: true, houseName })
  expect(findItem(menuOf({ view }), 'return-to-author')?.label).toBe(label)
})

test.each([
  [{}, 'Note (yours only)'],
  [{ received: true }, 'Note (goes back with your changes)'],
])('whose a Note is in a book with %j', (view, label) => {
  expect(findItem(menuOf({ view: cleanMenuView(view) }), 'insert-note')?.label).toBe(label)
})

test.each([
  ['mac', 'Folvane Penmark', 'Mod+Shift+Z', 'Mod+Shift+H'],
  ['windows', 'File', 'Mod+Y', 'Mod+H'],
] as const)('on %s', (platform, first, redo, replace) => {
  const menus = menuOf({ platform, view: { ...EVERYTHING, chooseView: true } })
  expect(menus[0]).toMatchObject({ label: first })
  expect(findItem(menus, first)?.submenu?.slice(-2)).toEqual(['separator', { role: 'quit' }])
  expect([findItem(menus, 'redo')?.shortcut, findItem(menus, 'replace')?.shortcut]).toEqual([redo, replace])
  const shortcuts = menuEntries(menus).flatMap((item) => item.shortcut ?? [])
  expect([...new Set(shortcuts)]).toEqual(shortcuts)
})

test('only a development build has the developer tools', () => {
  expect([true, false].map((packaged) => !!findItem(menuOf({ packaged }), 'toggleDevTools'))).toEqual([false, true])
})

test.each([
  [1, 'Smaller', 'Standard (100%)'],
  [1.75, 'Bigger', 'Largest (175%)'],
])('at text size %d', (textSize, disabled, checked) => {
  const items = menuEntries(findItem(menuOf({ textSize }), 'Text Size')!.submenu!)
  expect(items.filter((item) => item.disabled || item.checked).map((item) => item.label)).toEqual([disabled, checked])
})
