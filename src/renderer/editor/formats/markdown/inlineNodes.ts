// The content of a text block, brought into a shape that Markdown can hold.

import { Fragment, type Mark, type Node } from '@tiptap/pm/model'
import { isWrapMark } from '../../model/foreignMarkdown'

/** The marks that Markdown has delimiters for. Those do not work beside white space. */
export const DELIMITERS: Readonly<Record<string, string>> = { bold: '**', italic: '*', strike: '~~' }

export function isHardBreak(node: Node | undefined): boolean {
  return node?.type.name === 'hardBreak'
}

/** In the result of `inlineNodes`, a text node of one line feed is a soft line break in the file. */
export function isWrap(node: Node | undefined): boolean {
  return node?.text === '\n' && node.marks.some(isWrapMark)
}

/** With `oneLine`, soft line breaks become spaces. */
export function inlineNodes(block: Node, oneLine: boolean): readonly Node[] {
  const { children } = block
  const nodes = block.type.name === 'heading' ? children : children.slice(0, children.findLastIndex(isNoBreak) + 1)
  return trimMarks(settleWraps(nodes, oneLine))
}

function isNoBreak(node: Node): boolean {
  return !isHardBreak(node)
}

/** A line can end only between two things that are not white space, which the reader would trim. */
function settleWraps(nodes: readonly Node[], oneLine: boolean): readonly Node[] {
  const mayWrap = (node: Node) => hasLineFeed(node) || node.marks.some(isWrapMark)
  if (!nodes.some(mayWrap)) return nodes
  const pieces = nodes.some(hasLineFeed) ? nodes.flatMap(splitLines) : nodes
  const isSolid = (node: Node | undefined, at: number) => node && !isHardBreak(node) && node.text?.at(at)?.trim() !== ''
  const settled = pieces.map((node, index) => {
    if (!mayWrap(node)) return node
    const { schema } = node.type
    const marks = node.marks.filter((mark) => !isWrapMark(mark))
    const wraps =
      (node.text === '\n' || (node.text === ' ' && marks.length < node.marks.length)) &&
      !oneLine &&
      !marks.some((mark) => mark.type.spec.code) &&
      isSolid(pieces[index - 1], -1) &&
      isSolid(pieces[index + 1], 0)
    return wraps ? schema.text('\n', [...marks, schema.mark('lineWrap')]) : node.mark(marks)
  })
  return Fragment.fromArray(settled).content
}

function hasLineFeed(node: Node): boolean {
  return node.text?.includes('\n') === true
}

function splitLines(node: Node): Node[] {
  return node.text?.split(/(\n)/).flatMap(withText(node)) ?? [node]
}

function withText(node: Node): (text: string) => Node[] {
  return (text) => (text ? [node.type.schema.text(text, node.marks)] : [])
}

/** Takes bold, italic and strike off the white space at the edges of what they mark. */
function trimMarks(nodes: readonly Node[]): readonly Node[] {
  const isDelimited = (mark: Mark) => mark.type.name in DELIMITERS
  const hasLooseEdge = (node: Node) => node.marks.some(isDelimited) && (isHardBreak(node) || isSpaced(node))
  if (!nodes.some(hasLooseEdge)) return nodes
  const pieces = nodes.flatMap((node) => (node.text && hasLooseEdge(node) ? splitEdges(node, node.text) : node))
  const trimForwards = (list: Node[]) => {
    let before: readonly Mark[] = []
    return list.map((node) => {
      const isBlank = isHardBreak(node) || (node.text?.trim() === '' && isSpaced(node))
      before = isBlank ? node.marks.filter((mark) => !isDelimited(mark) || mark.isInSet(before)) : node.marks
      return node.mark(before)
    })
  }
  return Fragment.fromArray(trimForwards(trimForwards(pieces).reverse()).reverse()).content
}

/** Spaces in code are inside its backticks. */
function isSpaced(node: Node): boolean {
  return node.text !== node.text?.trim() && !node.marks.some((mark) => mark.type.spec.code)
}

function splitEdges(node: Node, text: string): Node[] {
  const start = text.length - text.trimStart().length
  const end = Math.max(start, text.trimEnd().length)
  return [text.slice(0, start), text.slice(start, end), text.slice(end)].flatMap(withText(node))
}
