import { type Editor, Extension } from '@tiptap/core'
import { Fragment, type Mark, type Node, Slice } from '@tiptap/pm/model'
import { type EditorState, Plugin, PluginKey, type Transaction } from '@tiptap/pm/state'
import { curlQuotes, isWithinHebrew, typedQuote } from '../../../shared/book/text/quotes'

const OBJECT = '\ufffc'
const STRAIGHT = /["']/
/** Both quotes that open, and both that close. */
const SIDES = ['‘“', '’”']

/** Holds the straight quote that the last key typed, until the text or the selection changes again. */
const key = new PluginKey<string | null>('curlyQuotes')

/** Curls quotes as they are typed, pasted or dropped. Notes and code keep theirs straight. */
export const curlyQuotes = Extension.create<{ enabled(): boolean }>({
  name: 'curlyQuotes',
  addOptions: () => ({ enabled: () => true }),

  addKeyboardShortcuts: () => ({ Backspace: straightenTypedQuote }),

  addProseMirrorPlugins() {
    const curls = (state: EditorState) => this.options.enabled() && !inCode(state)
    return [
      new Plugin<string | null>({
        key,
        enabled: () => this.options.enabled(),
        state: {
          init: () => null,
          apply: (tr, typed) => tr.getMeta(key) ?? (tr.docChanged || tr.selectionSet ? null : typed),
        },
        props: {
          // Not an input rule of Tiptap, which would end the undo step at every apostrophe.
          handleTextInput(view, from, to, text) {
            if (view.composing || !curls(view.state)) return false
            const curled = straightenWithinWord(view.state, text, from, to) ?? curlTyped(view.state, text, from, to)
            if (curled) view.dispatch(curled)
            return !!curled
          },
          handleDOMEvents: {
            // On many keyboards quotes are dead keys: "'" and "t" arrive together, when a composition ends.
            compositionend(view, { data }) {
              // ProseMirror reads the composed text right after this event.
              setTimeout(() => {
                const { doc, selection } = view.state
                const from = selection.head - data.length
                if (view.composing || !curls(view.state) || !(from > 0)) return
                if (doc.textBetween(from, selection.head) !== data) return
                const curled = curlTyped(view.state, data, from, selection.head)
                if (curled) view.dispatch(curled)
              })
            },
          },
          transformPasted: (slice, { state }) => (curls(state) ? curlPastedSlice(slice) : slice),
        },
      }),
    ]
  },
})

/** What puts `text` there with curly quotes, or nothing if it has no quotes. */
function curlTyped({ doc, tr }: EditorState, text: string, from: number, to: number): Transaction | undefined {
  const { parent, parentOffset } = doc.resolve(from)
  const before = parent.textBetween(0, parentOffset, null, leafText)
  const curled = text.replace(/["']/g, (quote, at: number) => typedQuote(before + text.slice(0, at), quote))
  if (curled === text) return undefined
  tr.insertText(curled, from, to).scrollIntoView()
  return text.length === 1 ? tr.setMeta(key, text) : tr
}

/** Only the letter after it tells that the quote that was just typed stands within a Hebrew word. */
function straightenWithinWord(state: EditorState, text: string, from: number, to: number): Transaction | undefined {
  if (key.getState(state) !== '"') return undefined
  const { parent, parentOffset } = state.doc.resolve(from)
  const before = parent.textBetween(Math.max(0, parentOffset - 2), parentOffset - 1, null, leafText)
  return isWithinHebrew(before, text) ? state.tr.insertText(`"${text}`, from - 1, to).scrollIntoView() : undefined
}

/** The only way to a mark for feet or inches while quotes are curled. */
function straightenTypedQuote({ editor: { state, view } }: { editor: Editor }): boolean {
  const typed = key.getState(state)
  const { head } = state.selection
  if (typed) view.dispatch(state.tr.insertText(typed, head - 1, head))
  return !!typed
}

const leafText = (leaf: Node) => (leaf.type.name === 'hardBreak' ? '\n' : OBJECT)
const isCode = ({ type }: Node | Mark) => !!type.spec.code

function inCode({ selection: { $from } }: EditorState): boolean {
  return isCode($from.parent) || $from.marks().some(isCode)
}

/**
 * A text that is put over this range of a block, curled as if it had been typed there, unless the author has straight
 * quotes in the range, as in 6'. It keeps its length.
 */
export function curledOver(state: EditorState, doc: Node, range: { from: number; to: number }, text: string): string {
  const { from, to } = range
  const { parent, parentOffset } = doc.resolve(from)
  const isProse = !isCode(parent) && !doc.nodeAt(from)?.marks.some(isCode)
  const curls = isProse && !STRAIGHT.test(doc.textBetween(from, to)) && key.get(state)?.spec.enabled()
  if (!STRAIGHT.test(text) || !curls) return text
  // The other quotes of the paragraph may still be double ones, and would make this an apostrophe.
  const side = text.length === 1 && SIDES.find((marks) => marks.includes(doc.textBetween(from, to)))
  if (side) return side.charAt(`'"`.indexOf(text))
  const before = parent.textBetween(0, parentOffset, null, leafText)
  const after = parent.textBetween(parentOffset + to - from, parent.content.size, null, leafText)
  return curlQuotes(before + text + after).slice(before.length, before.length + text.length)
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
