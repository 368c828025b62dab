import { Extension } from '@tiptap/core'
import { keydownHandler } from '@tiptap/pm/keymap'
import { Plugin } from '@tiptap/pm/state'

const MENU_KEYS = ['Mod-Enter', ...[...'bBeEhHjJrR'].map((letter) => `Mod-Shift-${letter}`)]

/**
 * Stops Tiptap from handling the menu's shortcuts. Removing single bindings is not enough: without the blockquote's,
 * Mod-Shift-b falls through to bold. Unlike a keymap, this does not cancel the event, so the menu still gets it.
 */
export const menuKeys = Extension.create({
  name: 'menuKeys',
  addProseMirrorPlugins: () => {
    const keydown = keydownHandler(Object.fromEntries(MENU_KEYS.map((key) => [key, () => true])))
    return [new Plugin({ props: { handleDOMEvents: { keydown } } })]
  },
})
