import { Extension } from '@tiptap/core'
import { keydownHandler } from '@tiptap/pm/keymap'
import { Plugin } from '@tiptap/pm/state'

const MENU_KEYS = ['Mod-Enter', 'Mod-Shift-b', 'Mod-Shift-B', 'Mod-Shift-h', 'Mod-Shift-H']

/**
 * Keeps the kit from acting on shortcuts that belong to the menu. Taking single bindings away would not do: with
 * the quotation's gone, Mod-Shift-b falls through to bold. A key that is claimed here is not cancelled, as one in
 * a keymap would be, so the menu still gets it.
 */
export const menuKeys = Extension.create({
  name: 'menuKeys',
  addProseMirrorPlugins: () => {
    const keydown = keydownHandler(Object.fromEntries(MENU_KEYS.map((key) => [key, () => true])))
    return [new Plugin({ props: { handleDOMEvents: { keydown } } })]
  },
})
