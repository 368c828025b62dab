import type { Attributes } from '@tiptap/core'
import { CodeBlock } from '@tiptap/extension-code-block'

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
})
