// Classes that follow from what a block holds, so that the book's stylesheet sets it on screen as it does in print.
// A workbook has no markup of its own: its boxes, labels and check lists are told from how they are typed.
import { Extension } from '@tiptap/core'
import type { Node } from '@tiptap/pm/model'
import { Plugin, PluginKey } from '@tiptap/pm/state'
import { Decoration, DecorationSet } from '@tiptap/pm/view'
import { CLASS } from '../../../shared/book/markup'
import { isPictureLine } from '../model/nodeQueries'

const MAX_LABEL = 90
const CHECK_BOX = /^[□☐☑✓]\s/
const CAPS_LABEL = /^[\p{Lu}\p{Nd}✏][\p{Lu}\p{Nd}\s.,:;'’“”"/&!?()✏—–-]{2,}$/u
const CAPS_LEAD = /^(✏\s*)?\p{Lu}[\p{Lu}\p{Nd}\s'’/&-]{2,}[:.—–-]\s/u
const CONTAINERS = new Set(['blockquote', 'listItem', 'bulletList', 'orderedList', 'table'])

const isBoldText = (node: Node) => node.isText && node.marks.some((mark) => mark.type.name === 'bold')

/** The classes that the workbook look styles on this block; the empty text for none. */
export function workbookClass(node: Node): string {
  switch (node.type.name) {
    case 'listItem':
      return CHECK_BOX.test(node.textContent) ? CLASS.check : ''
    case 'blockquote':
      return calloutClass(boldLead(node.child(0)))
    case 'paragraph':
      if (node.childCount === 0 || node.content.size > MAX_LABEL || !node.children.every(isBoldText)) return ''
      return CAPS_LABEL.test(node.textContent.trim()) ? CLASS.labelCaps : CLASS.label
    default:
      return ''
  }
}

function boldLead(block: Node): string {
  let lead = ''
  for (const piece of block.children) {
    if (!isBoldText(piece)) break
    lead += piece.text
  }
  return lead.trim()
}

function calloutClass(lead: string): string {
  if (CAPS_LABEL.test(lead)) {
    return `${CLASS.callout} ${lead.startsWith('DEFINITION') ? CLASS.calloutDefinition : CLASS.calloutNote}`
  }
  return CAPS_LEAD.test(lead) ? `${CLASS.callout} ${CLASS.calloutLead}` : ''
}

function classDecorations(doc: Node): DecorationSet {
  const marks: Decoration[] = []
  doc.descendants((node, start) => {
    const classes = isPictureLine(node) ? CLASS.picture : workbookClass(node)
    if (classes) marks.push(Decoration.node(start, start + node.nodeSize, { class: classes }))
    return CONTAINERS.has(node.type.name)
  })
  return DecorationSet.create(doc, marks)
}

export const blockClasses = Extension.create({
  name: 'blockClasses',
  addProseMirrorPlugins: () => [
    new Plugin<DecorationSet>({
      key: new PluginKey('blockClasses'),
      state: {
        init: (_, state) => classDecorations(state.doc),
        apply: (tr, marks) => (tr.docChanged ? classDecorations(tr.doc) : marks),
      },
      props: {
        decorations(state) {
          return this.getState(state)
        },
      },
    }),
  ],
})
