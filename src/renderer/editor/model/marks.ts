// The kit's marks, where what they read back would differ from what they wrote.

import type { Attributes } from '@tiptap/core'
import { Code } from '@tiptap/extension-code'
import { Highlight } from '@tiptap/extension-highlight'
import { Link } from '@tiptap/extension-link'
import { Color, FontFamily, FontSize } from '@tiptap/extension-text-style'
import { styleAttribute, textAttribute } from './attributes'

// The kit reads a property that is not there as empty, and sets it to none: two marks for one look.
function textStyleProperty(name: string, property: string) {
  return { addGlobalAttributes: () => [{ types: ['textStyle'], attributes: styleAttribute(name, property) }] }
}

export const fontFamily = FontFamily.extend(textStyleProperty('fontFamily', 'font-family'))
export const fontSize = FontSize.extend(textStyleProperty('fontSize', 'font-size'))
export const color = Color.extend(textStyleProperty('color', 'color'))

export const highlight = Highlight.extend({
  addAttributes() {
    const { color }: Attributes = this.parent?.() ?? {}
    return { color: { ...color, parseHTML: (element) => color?.parseHTML?.(element) || null } }
  },
}).configure({ multicolor: true })

/** The kit's code shuts out every other mark, which would take the address from a link whose text is code. */
export const code = Code.extend({ excludes: 'code' })

export const link = Link.extend({
  addAttributes() {
    // A page cannot hold these, so a pasted link does not bring its own.
    const fixed = (name: string) => ({ default: this.options.HTMLAttributes[name] ?? null, parseHTML: () => null })
    return {
      ...textAttribute('href'),
      target: fixed('target'),
      rel: fixed('rel'),
      class: fixed('class'),
      ...textAttribute('title'),
    }
  },
}).configure({ openOnClick: false, autolink: true, linkOnPaste: true, defaultProtocol: 'https' })
