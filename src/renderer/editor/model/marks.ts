// Tiptap's marks, patched where they would not round-trip.

import type { Attributes } from '@tiptap/core'
import { Code } from '@tiptap/extension-code'
import { Highlight } from '@tiptap/extension-highlight'
import { Link, type LinkOptions } from '@tiptap/extension-link'
import { Color, FontFamily, FontSize, TextStyle } from '@tiptap/extension-text-style'
import { completeFontList } from '../../../shared/fonts/fontList'
import { isKnownAddress } from '../../../shared/pageHtml/knownTags'
import { styleAttribute, textAttribute } from './attributes'

// Tiptap parses a missing property as "" but unsets it to null, which gives two unequal marks for one look.
function textStyleProperty(name: string, property: string) {
  return { addGlobalAttributes: () => [{ types: ['textStyle'], attributes: styleAttribute(name, property) }] }
}

/** As in print, what a font set by hand has no letters for comes from one of ours. The page keeps the font alone. */
export const textStyle = TextStyle.extend({
  addMarkView:
    () =>
    ({ HTMLAttributes }) => {
      const dom = document.createElement('span')
      dom.style.cssText = HTMLAttributes.style ?? ''
      dom.style.fontFamily = completeFontList(dom.style.fontFamily)
      return { dom }
    },
})

export const fontFamily = FontFamily.extend(textStyleProperty('fontFamily', 'font-family'))
export const fontSize = FontSize.extend(textStyleProperty('fontSize', 'font-size'))
export const color = Color.extend(textStyleProperty('color', 'color'))

export const highlight = Highlight.extend({
  addAttributes() {
    const { color }: Attributes = this.parent?.() ?? {}
    return { color: { ...color, parseHTML: (element) => color?.parseHTML?.(element) || null } }
  },
}).configure({ multicolor: true })

/** Tiptap's code mark excludes all others, which would strip the link from linked code. */
export const code = Code.extend({ excludes: 'code' })

export const link = Link.extend({
  // What is typed or pasted right behind a link is no part of it.
  inclusive: false,
  addOptions() {
    const options = this.parent?.() as LinkOptions
    // In "She left.So did he." only a space is missing, though .so is a domain.
    const missesSpace = (address: string) => /^[^/:]*\.\p{Lu}[^.]*$/u.test(address)
    return { ...options, shouldAutoLink: (address) => !missesSpace(address) && options.shouldAutoLink(address) }
  },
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
}).configure({
  openOnClick: false,
  autolink: true,
  linkOnPaste: true,
  defaultProtocol: 'https',
  isAllowedUri: (address) => !address || isKnownAddress(address),
})
