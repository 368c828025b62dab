import { Extension } from '@tiptap/core'
import { Fragment, type Mark, type Node, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin } from '@tiptap/pm/state'
import { curlQuotes, typedQuote } from '../../../shared/book/text/quotes'

const OBJECT = '\ufffc'

/** Curls quotes as they are typed, pasted or dropped. Notes and code keep theirs straight. */
export const curlyQuotes = Extension.create<{ enabled(): boolean }>({
  name: 'curlyQuotes',
  addOptions: () => ({ enabled: () => true }),

  addProseMirrorPlugins() {
    const curls = (state: EditorState) => this.options.enabled() && !inCode(state)
    return [
      new Plugin({
        props: {
          // Not an input rule of the kit, which would end the undo step at every apostrophe.
          handleTextInput(view, from, to, text) {
            if ((text !== '"' && text !== "'") || view.composing || !curls(view.state)) return false
            const { parent, parentOffset } = view.state.doc.resolve(from)
            const previous = parent.textBetween(Math.max(0, parentOffset - 1), parentOffset, null, leafText)
            view.dispatch(view.state.tr.insertText(typedQuote(previous, text), from, to).scrollIntoView())
            return true
          },
          transformPasted: (slice, { state }) => (curls(state) ? curlPastedSlice(slice) : slice),
        },
      }),
    ]
  },
})

const leafText = (leaf: Node) => (leaf.type.name === 'hardBreak' ? '\n' : OBJECT)
const isCode = ({ type }: Node | Mark) => !!type.spec.code

function inCode({ selection: { $from } }: EditorState): boolean {
  return isCode($from.parent) || $from.marks().some(isCode)
}

function curlPastedSlice({ content, openStart, openEnd }: Slice): Slice {
  return new Slice(curled(content), openStart, openEnd)
}

function curled(nodes: Fragment): Fragment {
  if (!nodes.firstChild?.isInline)
    return Fragment.from(
      nodes.content.map((node) => (node.isLeaf || isCode(node) ? node : node.copy(curled(node.content)))),
    )

  const isProse = (node: Node) => node.isText && !node.marks.some(isCode)
  const text = curlQuotes(
    nodes.content.map((node) => (isProse(node) ? node.text : leafText(node).repeat(node.nodeSize))).join(''),
  )
  const pieces: Node[] = []
  nodes.forEach((node, at) => {
    pieces.push(isProse(node) ? node.type.schema.text(text.slice(at, at + node.nodeSize), node.marks) : node)
  })
  return Fragment.from(pieces)
}
