import { Extension } from '@tiptap/core'
import { Fragment, type Node, Slice } from '@tiptap/pm/model'
import { Plugin } from '@tiptap/pm/state'
import { isWritableLineHeight, isWritableMark } from './formats/classic/classicFromDoc'
import { changeHtml, changeSlice } from './pasting'

/** Stands for a line break between the clipboard's HTML and the slice, where the schema has no node for one. */
const LINE_SEPARATOR = '\u2028'

/** A classic page has no tables, lists or line breaks to paste into: every cell, item and line becomes a paragraph. */
export const classicPasting = Extension.create({
  name: 'classicPasting',
  addProseMirrorPlugins: () => [
    new Plugin({
      props: {
        transformPastedHTML: (html) => changeHtml(html, flatten),
        transformPasted: (slice) => changeSlice(changeSlice(inParagraph(slice), linesOf), asSaved),
      },
    }),
  ],
})

function flatten(root: DocumentFragment): void {
  // Without a table in the schema, the white space between two cells would be a line.
  for (const part of root.querySelectorAll('table, thead, tbody, tfoot, tr')) part.replaceChildren(...part.children)
  for (const item of root.querySelectorAll('li')) markAsListLine(item)
  for (const cell of root.querySelectorAll('td, th, caption')) cell.innerHTML = `<div>${cell.innerHTML}</div>`
  for (const rule of root.querySelectorAll('hr')) rule.outerHTML = '<p style="text-align: center">* * *</p>'
  for (const code of root.querySelectorAll('pre')) code.innerHTML = code.innerHTML.replaceAll('\n', '<br>')
  for (const end of root.querySelectorAll('br:not(.Apple-interchange-newline)')) end.replaceWith(LINE_SEPARATOR)
}

function markAsListLine(item: HTMLLIElement): void {
  const list = item.parentElement
  let indent = ''
  for (let outer = list?.parentElement; outer; outer = outer.parentElement) if (outer.matches('ul, ol')) indent += '  '
  const number =
    list instanceof HTMLOListElement && list.start + [...list.querySelectorAll(':scope > li')].indexOf(item)
  let line = item.querySelector(':scope > p')
  if (!line) {
    line = item.ownerDocument.createElement('p')
    while (item.firstChild && !/^[OU]L$/.test(item.firstChild.nodeName)) line.append(item.firstChild)
    item.prepend(line)
  }
  line.setAttribute('data-marker', number === false ? `${indent}- ` : `${indent}${number}. `)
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
