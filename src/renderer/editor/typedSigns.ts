// Markdown's signs as shortcuts: `*word*` turns italic as it is typed or pasted. Tiptap's own rules are too eager for
// prose. They take the asterisks out of "2 * 3 * 4", and make a list of the scene break "* * *", of a line "1." and of
// a sentence that begins with a year.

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
import { Plugin } from '@tiptap/pm/state'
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

/**
 * Enter ends a line like "1." or "#", as a section's number or a scene break, and does not begin a block with it. Nor
 * does the year in "1984. We moved to Cork."
 */
function withStrictRules(block: Node): Node {
  return block.extend({
    addInputRules() {
      const rules = this.parent?.() ?? []
      return rules.map(
        (rule) => new InputRule({ ...rule, find: new RegExp(`(?!\\d{3}|.*\n)${(rule.find as RegExp).source}`) }),
      )
    },
  })
}

/** A year, or one line that begins with an initial: "M. Renard smiled." */
const PASTED_SENTENCE = /^(?:\d{3}|[a-z]+[.)].*$)/i

/** Tiptap makes a list of pasted lines that have numbers or letters before them, also of a single one. */
function withStrictPaste(orderedList: Node): Node {
  return orderedList.extend({
    addProseMirrorPlugins() {
      const plugins = this.parent?.() ?? []
      return plugins.map(({ spec, props }) => {
        const handlePaste: typeof props.handlePaste = function (view, event, slice) {
          const isSentence = PASTED_SENTENCE.test(event.clipboardData?.getData('text/plain').trim() ?? '')
          return !isSentence && props.handlePaste?.call(this, view, event, slice)
        }
        return new Plugin({ ...spec, props: { ...props, handlePaste } })
      })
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
  if (extension.name === 'orderedList') return withStrictPaste(withStrictRules(extension as Node))
  if (['heading', 'blockquote'].includes(extension.name)) return withStrictRules(extension as Node)
  return extension.name in SIGNS ? withStrictSigns(extension as Mark) : extension
}

export const starterKit = StarterKit.extend({
  addExtensions() {
    return this.parent?.().map(withOurRules) ?? []
  },
})
