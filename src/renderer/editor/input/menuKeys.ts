import { Extension } from '@tiptap/core'
import { keydownHandler } from '@tiptap/pm/keymap'
import { Plugin } from '@tiptap/pm/state'

const MENU_KEYS = ['Mod-Enter', ...[...'bBeEhHjJrR'].map((letter) => `Mod-Shift-${letter}`)]

/** Leaves the menu's shortcuts to the menu. A keymap that took them from Tiptap would also cancel the event. */
export const menuKeys = Extension.create({
  name: 'menuKeys',
  addProseMirrorPlugins: () => {
    const keydown = keydownHandler(Object.fromEntries(MENU_KEYS.map((key) => [key, () => true])))
    return [new Plugin({ props: { handleDOMEvents: { keydown } } })]
  },
})
