import type { Attributes } from '@tiptap/core'
import { CodeBlock } from '@tiptap/extension-code-block'
import type { EditorState } from '@tiptap/pm/state'

/** `language` is all that stands after the opening fence, which may be more than the one word that a class holds. */
export const codeBlock = CodeBlock.extend({
  addAttributes() {
    const { language }: Attributes = this.parent?.() ?? {}
    return {
      language: {
        default: null,
        parseHTML: (element) => element.getAttribute('data-language') || language?.parseHTML?.(element),
        renderHTML: (attrs) => (/\s/.test(attrs.language ?? '') ? { 'data-language': attrs.language } : null),
      },
    }
  },

  // A code block holds only text, so Tiptap's toggle would delete the block's pictures, fields and raw pieces.
  addKeyboardShortcuts() {
    return {
      ...this.parent?.(),
      'Mod-Alt-c': ({ editor }) => touchesMoreThanText(editor.state) || editor.commands.toggleCodeBlock(),
    }
  },
})

function touchesMoreThanText({ doc, selection }: EditorState): boolean {
  let found = false
  doc.nodesBetween(selection.from, selection.to, (block) => {
    found ||= block.isTextblock && block.children.some((child) => !child.isText && child.type.name !== 'hardBreak')
  })
  return found
}
