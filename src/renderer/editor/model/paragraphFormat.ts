/*
 * Adds line height, indent, hanging entries and roles to text blocks, and limits alignment to four
 * values. Each format is an attribute that is read from HTML and written back to it, and the
 * commands only change attributes, by way of `changeBlocks`. Roles and entries belong to
 * paragraphs, so `asParagraphs` converts the selected blocks first and then hands over to
 * `changeBlocks` in the same transaction.
 */
import { type Attribute, type Command, Extension, getStyleProperty } from '@tiptap/core'
import { TextAlign } from '@tiptap/extension-text-align'
import type { Attrs } from '@tiptap/pm/model'
import { ATTRIBUTE } from '../../../shared/book/markup'
import { isParagraphRole } from '../../../shared/book/text/paragraphRoles'
import { clamp } from '../../../shared/values'
import { flagAttribute, styleAttribute } from './attributes'

declare module '@tiptap/core' {
  interface Commands<ReturnType> {
    paragraphFormat: {
      setLineHeight: (lineHeight: string | null) => ReturnType
      indent: () => ReturnType
      outdent: () => ReturnType
      setParagraphRole: (role: string | null) => ReturnType
      /** Makes the selected blocks hanging entries, or ends that. */
      setEntry: (on: boolean) => ReturnType
    }
  }
}

const FORMATTED = ['paragraph', 'heading']
const ALIGNMENTS = ['left', 'center', 'right', 'justify']
const INDENT_INCHES = 0.5
/**
 * Counted in steps, so the widest indent is 4in.
 */
const MOST_INDENT = 8

const indent: Attribute = {
  default: 0,
  parseHTML: (element) => {
    // "1.25in" gives 2.5 steps and is rounded to 3, and "5in" gives 10 and is cut to 8. Another
    // unit, as in "48px", does not match. The result is then NaN, which `|| 0` turns into no
    // indent.
    const inches = /^([\d.]+)in$/.exec(getStyleProperty(element, 'margin-left') ?? '')?.[1]
    return Math.min(MOST_INDENT, Math.round(Number(inches) / INDENT_INCHES)) || 0
  },
  renderHTML: (attrs) => (attrs.indent > 0 ? { style: `margin-left: ${attrs.indent * INDENT_INCHES}in` } : null),
}

const role: Attribute = {
  default: null,
  parseHTML: (element) => roleOrNone(element.getAttribute(ATTRIBUTE.role)),
  renderHTML: (attrs) => (attrs.role ? { [ATTRIBUTE.role]: attrs.role } : null),
}

function roleOrNone(value: unknown): string | null {
  return isParagraphRole(value) ? value : null
}

/** Changes every paragraph and heading that the selection touches, and tells whether there was one. */
function changeBlocks(change: (attrs: Attrs) => Attrs): Command {
  // Without `dispatch` nothing is changed, but the answer is the same, so a caller can ask whether
  // the command applies.
  return ({ tr, dispatch }) => {
    let touched = false
    for (const { $from, $to } of tr.selection.ranges) {
      tr.doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
        // A bare return lets the walk go on into the children, which is how a heading inside a
        // quotation is reached.
        if (!FORMATTED.includes(node.type.name)) return
        touched = true
        // The old attributes are spread first because `setNodeMarkup` resets to its default
        // whatever it is not given.
        if (dispatch) tr.setNodeMarkup(pos, null, { ...node.attrs, ...change(node.attrs) })
      })
    }
    return touched
  }
}

function indentBy(steps: number): Command {
  return changeBlocks((attrs) => ({ indent: clamp(attrs.indent + steps, 0, MOST_INDENT) }))
}

/** Like `changeBlocks`, but the selected text blocks become paragraphs first, each with the format that it had. */
function asParagraphs(attrs: Attrs): Command {
  return (props) => {
    const { tr, state, dispatch } = props
    const { paragraph } = state.schema.nodes
    if (!paragraph) return false
    if (dispatch) {
      for (const { $from, $to } of tr.selection.ranges) {
        tr.doc.nodesBetween($from.pos, $to.pos, (node, pos) => {
          // A note that became a paragraph would be printed.
          if (!node.isTextblock || node.type === paragraph || node.type.name === 'note') return
          // The range must lie inside the block, as an empty range at `pos` would miss it.
          // Attributes that a paragraph does not know, such as a heading's level, are dropped,
          // while alignment and indent stay.
          tr.setBlockType(pos + 1, pos + 1, paragraph, node.attrs)
        })
      }
    }
    return changeBlocks(() => attrs)(props)
  }
}

export const textAlign = TextAlign.extend({
  addGlobalAttributes: () => [{ types: FORMATTED, attributes: styleAttribute('textAlign', 'text-align', ALIGNMENTS) }],
  // Replaces Tiptap's own alignment shortcuts with none.
  addKeyboardShortcuts: () => ({}),
}).configure({ types: FORMATTED, alignments: ALIGNMENTS })

export const paragraphFormat = Extension.create({
  name: 'paragraphFormat',

  addGlobalAttributes: () => [
    {
      types: FORMATTED,
      attributes: {
        ...styleAttribute('lineHeight', 'line-height'),
        ...flagAttribute('hanging', ATTRIBUTE.entry),
        indent,
      },
    },
    { types: ['paragraph'], attributes: { role } },
  ],

  addCommands: () => ({
    setLineHeight: (lineHeight: string | null) => changeBlocks(() => ({ lineHeight: lineHeight || null })),
    indent: () => indentBy(1),
    outdent: () => indentBy(-1),
    // An unknown role counts as null, which clears the role but still makes paragraphs of
    // headings.
    setParagraphRole: (name) => asParagraphs({ role: roleOrNone(name) }),
    // Switching on clears the role as well. Switching off leaves headings as they are.
    setEntry: (on) => (on ? asParagraphs({ role: null, hanging: true }) : changeBlocks(() => ({ hanging: false }))),
  }),
})
