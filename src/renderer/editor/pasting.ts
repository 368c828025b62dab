// What other programs put on the clipboard, made fit for a page.

import { Extension } from '@tiptap/core'
import { Fragment, type Mark, type Node, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { isWritableLineHeight, isWritableMark } from './formats/classic/classicFromDoc'

/** Stands for a line break between the clipboard's HTML and the slice, where the schema has no node for one. */
const LINE_SEPARATOR = '\u2028'

export const pasting = Extension.create({
  name: 'pasting',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        // Word processors end lines and pages with these. A null would make other programs take the file for binary.
        transformPastedText: (text) => text.replace(/[\v\f\u2028\u2029]/g, '\n').replaceAll('\0', ''),
        transformPastedHTML: (html) => (html.includes('data-pm-slice') ? html : changeHtml(html, dropInk)),
        transformPasted: (slice) => changeSlice(slice, (node) => node.mark(node.marks.filter(doesSomething))),
      },
    }),
  ],
})

/** A classic page has neither tables nor line breaks to paste into: every cell and every line becomes a paragraph. */
export const classicPasting = Extension.create({
  name: 'classicPasting',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformPastedHTML: (html) => changeHtml(html, keepLinesApart),
        transformPasted: (slice) => changeSlice(changeSlice(inParagraph(slice), linesOf), asSaved),
      },
    }),
  ],
})

function changeHtml(html: string, change: (root: DocumentFragment) => void): string {
  // Nothing in a template runs or is fetched.
  const template = Object.assign(document.createElement('template'), { innerHTML: html })
  change(template.content)
  return template.innerHTML
}

function changeSlice({ content, openStart, openEnd }: Slice, change: (node: Node) => Node | Node[]): Slice {
  const changed = (nodes: Fragment): Fragment =>
    Fragment.from(nodes.content.flatMap((node) => change(node.isLeaf ? node : node.copy(changed(node.content)))))
  return new Slice(changed(content), openStart, openEnd)
}

/** Pasted text carries its source's text colour. Black would vanish on a dark page, and white in print. */
function dropInk(root: DocumentFragment): void {
  for (const { style } of root.querySelectorAll<HTMLElement>('span[style]')) {
    const channels = /^rgba?\((\d+), (\d+), (\d+)/.exec(style.color)?.slice(1).map(Number)
    const isNearlyBlackOrWhite = channels?.every((value) => value < 80) || channels?.every((value) => value > 200)
    if (isNearlyBlackOrWhite || /^(black|white|windowtext)$/.test(style.color)) style.removeProperty('color')
  }
}

/** Any span with a style is read as a text style, and would stand in the file as a bare tag. */
function doesSomething({ type, attrs }: Mark): boolean {
  return type.name !== 'textStyle' || Object.values(attrs).some(Boolean)
}

function keepLinesApart(root: DocumentFragment): void {
  for (const cell of root.querySelectorAll('td, th, caption')) cell.innerHTML = `<div>${cell.innerHTML}</div>`
  for (const code of root.querySelectorAll('pre')) code.innerHTML = code.innerHTML.replaceAll('\n', '<br>')
  for (const end of root.querySelectorAll('br:not(.Apple-interchange-newline)')) end.replaceWith(LINE_SEPARATOR)
}

/** Lines that came without a block round them. */
function inParagraph(slice: Slice): Slice {
  const { content } = slice
  const first = content.firstChild
  if (!first?.isInline || !content.textBetween(0, content.size).includes(LINE_SEPARATOR)) return slice
  return new Slice(Fragment.from(first.type.schema.node('paragraph', null, content)), 1, 1)
}

function linesOf(block: Node): Node | Node[] {
  if (!block.isTextblock || block.type.spec.code) return block
  const text = block.textBetween(0, block.content.size, null, '\ufffc')
  const lines: Node[] = []
  let start = 0
  // As in HTML, a space after a break is nothing, and a break at the block's end begins no line.
  for (const { index, 0: end } of text.matchAll(new RegExp(`${LINE_SEPARATOR} ?`, 'g'))) {
    lines.push(block.cut(start, index))
    start = index + end.length
  }
  return start > 0 && start === text.length ? lines : [...lines, block.cut(start)]
}

/** Without the formats that would show until the page is next opened, and then be gone. */
function asSaved(node: Node): Node {
  if (node.isInline) return node.mark(node.marks.filter(isWritableMark))
  if (!node.attrs.indent && !node.attrs.lineHeight) return node
  const lineHeight = isWritableLineHeight(node.attrs.lineHeight) ? node.attrs.lineHeight : null
  return node.type.create({ ...node.attrs, indent: 0, lineHeight }, node.content)
}
