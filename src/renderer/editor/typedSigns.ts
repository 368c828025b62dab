// Markdown's signs as shortcuts: `*word*` turns italic as it is typed or pasted. Tiptap's own rules are too eager for
// prose. They take the asterisks out of "2 * 3 * 4", and make a list of the scene break "* * *" and of a line "1.".

import {
  type AnyExtension,
  InputRule,
  type Mark,
  markInputRule,
  markPasteRule,
  type Node,
  nodeInputRule,
  wrappingInputRule,
} from '@tiptap/core'
import { StarterKit } from '@tiptap/starter-kit'

const SIGNS: Readonly<Record<string, string[]>> = {
  bold: ['**', '__'],
  italic: ['*', '_'],
  strike: ['~~'],
  highlight: ['=='],
  code: ['`'],
}

/** Words between two signs, with no space on the inner side of either. */
function signedWords(sign: string): string {
  const edge = `[^\\s${sign[0]}]`
  const pattern = sign.replaceAll('*', '\\*')
  const before = sign === '`' ? '(?<!`)' : '(?<!\\S)'
  return `${before}${pattern}(${edge}(?:[^${sign[0]}]*${edge})?)${pattern}`
}

export function withStrictSigns(mark: Mark): Mark {
  const patterns = (SIGNS[mark.name] ?? []).map(signedWords)
  return mark.extend({
    addInputRules() {
      return patterns.map((pattern) => markInputRule({ find: new RegExp(`${pattern}$`), type: this.type }))
    },
    addPasteRules() {
      // Rich text brings its formats as formats, so a sign in it is meant as a sign.
      const getAttributes = () => (this.editor.storage.pasting.wasPlainText ? {} : false)
      return patterns.map((pattern) =>
        markPasteRule({ find: new RegExp(`${pattern}(?!\\w)`, 'g'), type: this.type, getAttributes }),
      )
    },
  })
}

function withoutAsteriskRule(bulletList: Node): Node {
  return bulletList.extend({
    addInputRules() {
      return [wrappingInputRule({ find: /^\s*[-+] $/, type: this.type })]
    },
  })
}

/** Enter ends a line like "1." or "#", as a section's number or a scene break, and does not begin a block with it. */
function withoutEnterRule(block: Node): Node {
  return block.extend({
    addInputRules() {
      const rules = this.parent?.() ?? []
      return rules.map(
        (rule) => new InputRule({ ...rule, find: new RegExp(`(?!.*\n)${(rule.find as RegExp).source}`) }),
      )
    },
  })
}

/** Tiptap makes the rule at the third dash, so a longer row becomes several, and Enter adds an empty paragraph. */
function ruledByEnter(horizontalRule: Node): Node {
  return horizontalRule.extend({
    addInputRules() {
      // Backspace would put the row back with a line feed at its end.
      return [nodeInputRule({ find: /^(?:-{3,}|_{3})\n$/, type: this.type, undoable: false })]
    },
  })
}

function withOurRules(extension: AnyExtension): AnyExtension {
  if (extension.name === 'bulletList') return withoutAsteriskRule(extension as Node)
  if (extension.name === 'horizontalRule') return ruledByEnter(extension as Node)
  if (['heading', 'blockquote', 'orderedList'].includes(extension.name)) return withoutEnterRule(extension as Node)
  return extension.name in SIGNS ? withStrictSigns(extension as Mark) : extension
}

export const starterKit = StarterKit.extend({
  addExtensions() {
    return this.parent?.().map(withOurRules) ?? []
  },
})
