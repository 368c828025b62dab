// What other programs put on the clipboard, made fit for a page.

import { Extension } from '@tiptap/core'
import { Fragment, type Mark, type Node, Slice } from '@tiptap/pm/model'
import { type NodeSelection, Plugin } from '@tiptap/pm/state'
import type { EditorProps } from '@tiptap/pm/view'
import { oneOf } from '../../shared/values'
import { dropPicturesOfOthers, FROM_BOOK } from './copiedPictures'
import { tidyForeignHtml } from './foreignHtml'
import { fitIntoLine, putOnOwnLines, withLineEnd } from './pastedLines'

const PICTURES_LEFT_OUT = 'Pictures can’t be pasted. Save each one as a file, then add it with Insert > Picture…'
const NOT_BY_DROPPING = 'A picture can’t be dropped onto the page. Add it with Insert > Picture…'

interface PastingOptions {
  bookTitle?(): string | undefined
  onNotice?(text: string): void
}

interface PastingStorage {
  /** The last paste or drop. */
  wasPlainText: boolean
}

declare module '@tiptap/core' {
  interface Storage {
    pasting: PastingStorage
  }
}

export const pasting = Extension.create<PastingOptions, PastingStorage>({
  name: 'pasting',
  addStorage: () => ({ wasPlainText: false }),
  addProseMirrorPlugins() {
    const { storage, options } = this
    let isForeign = false
    function tidy(root: DocumentFragment): void {
      const leftOut = isForeign ? tidyForeignHtml(root) : dropPicturesOfOthers(root, options.bookTitle?.())
      if (leftOut > 0) options.onNotice?.(PICTURES_LEFT_OUT)
    }
    const props: EditorProps = {
      // Word processors end lines and pages with these. A null would make other programs take the file for binary.
      transformPastedText: (text) => text.replace(/[\v\f\u2028\u2029]/g, '\n').replaceAll('\0', ''),
      transformPastedHTML(html) {
        isForeign = !html.includes('data-pm-slice')
        return isForeign || html.includes(FROM_BOOK) ? changeHtml(html, tidy) : html
      },
      // The source's look is taken off the nodes, for the HTML has many ways to say the same.
      transformPasted(pasted, view, isPlainText) {
        const slice = isForeign ? changeSlice(pasted, withoutSourceLook) : pasted
        // Text that is dragged within the page comes here without passing through HTML.
        isForeign = false
        storage.wasPlainText = isPlainText
        const marked = changeSlice(slice, (node) => node.mark(node.marks.filter(doesSomething)))
        return fitIntoLine(marked, view.state.selection)
      },
      handlePaste(view, { clipboardData }, slice) {
        const isPicture = isPictureFile(slice, clipboardData)
        if (isPicture) options.onNotice?.(PICTURES_LEFT_OUT)
        const { selection } = view.state
        const lines = withLineEnd(slice, selection.$from, clipboardData)
        // What is selected stays, if nothing comes in its place.
        const brings = slice.content.textBetween(0, slice.content.size, '', 'leaf')
        const isLeftOut = !brings && clipboardData?.getData('text/html').includes(FROM_BOOK)
        return isPicture || isLeftOut || putOnOwnLines(view, selection.$from, lines, selection.empty ? null : selection)
      },
      handleDrop(view, { clientX, clientY, dataTransfer }, slice, moved) {
        if (isPictureFile(slice, dataTransfer)) {
          options.onNotice?.(NOT_BY_DROPPING)
          return true
        }
        const pointer = view.posAtCoords({ left: clientX, top: clientY })
        // ProseMirror's types leave out the object that is dragged, which need not be selected.
        const { node } = (view.dragging ?? {}) as { node?: NodeSelection }
        const taken = moved ? (node ?? view.state.selection) : null
        return !!pointer && putOnOwnLines(view, view.state.doc.resolve(pointer.pos), slice, taken)
      },
    }
    return [new Plugin({ props })]
  },
})

function isPictureFile(slice: Slice, data: DataTransfer | null): boolean {
  return slice.size === 0 && data?.files[0]?.type.startsWith('image/') === true
}

export function changeHtml(html: string, change: (root: DocumentFragment) => void): string {
  // Nothing in a template runs or is fetched.
  const template = Object.assign(document.createElement('template'), { innerHTML: html })
  change(template.content)
  return template.innerHTML
}

export function changeSlice({ content, openStart, openEnd }: Slice, change: (node: Node) => Node | Node[]): Slice {
  const changed = (nodes: Fragment): Fragment =>
    Fragment.from(nodes.content.flatMap((node) => change(node.isLeaf ? node : node.copy(changed(node.content)))))
  return new Slice(changed(content), openStart, openEnd)
}

/** Type and spacing come from the book's style. Set by hand on every pasted paragraph, they would override it. */
function withoutSourceLook(node: Node): Node {
  // The others are how a program sets all its text, not the writer's choice.
  const chosen = (align: unknown) => oneOf(['center', 'right'], align) ?? null
  const textAlign = chosen(node.attrs.textAlign)
  if (node.isTextblock) {
    const content = node.type.name === 'heading' ? withoutHeadingBold(node.content) : node.content
    return node.type.create({ ...node.attrs, textAlign, lineHeight: null }, content)
  }
  if (node.attrs.align) return node.type.create({ ...node.attrs, align: chosen(node.attrs.align) }, node.content)
  const plain = (mark: Mark) =>
    mark.type.name === 'textStyle' ? mark.type.create({ ...mark.attrs, fontFamily: null, fontSize: null }) : mark
  return node.mark(node.marks.map(plain))
}

/** A heading that is bold from end to end is so by its style. */
function withoutHeadingBold(content: Fragment): Fragment {
  const isBold = (node: Node) => node.marks.some(({ type }) => type.name === 'bold')
  if (!content.content.every((node) => isBold(node) || node.text?.trim() === '')) return content
  return Fragment.from(content.content.map((node) => node.mark(node.marks.filter(({ type }) => type.name !== 'bold'))))
}

/** Any span with a style is read as a text style, and would stand in the file as a bare tag. */
function doesSomething({ type, attrs }: Mark): boolean {
  return type.name !== 'textStyle' || Object.values(attrs).some(Boolean)
}
